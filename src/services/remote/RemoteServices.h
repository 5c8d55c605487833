// What the service of the player's system offers besides adverts and scores: a remote configuration that is the same
// for all players, push messages, and links that invite friends. Started once, about two seconds after the game. Main
// thread.
#pragma once

#include <string>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class IServiceLocator;

class RemoteConfig {
 public:
  // Gives the present value. False: the configuration has not arrived; keep your own value until ConfigsReceived.
  bool TryGetConfig(const std::string& key, std::string& value) const;
  Engine::Event<> ConfigsReceived;

  void Init() { _configsReceived = true; }
  void LoadConfig();  // asks for new values

 private:
  bool _configsReceived = false;
  Engine::Life _life;
};

class PushMessages {  // receives push messages and ignores them
 public:
  void Init();

 private:
  Engine::Subscription _tokens, _messages;
};

class InviteLinks {
 public:
  explicit InviteLinks(IServiceLocator& container) : _container(container) {}
  void Init();
  std::string GetMultiplayerLink(const std::string& gameId) const;  // leads a friend into that game
  void LoadFromMainMenu(const std::string& link);                   // joins the game that it names

 private:
  IServiceLocator& _container;
  Engine::Subscription _links;
};

class RemoteServices {
 public:
  explicit RemoteServices(IServiceLocator& container);

  RemoteConfig Config;
  PushMessages Messages;
  InviteLinks Links;

 private:
  Engine::Routine Start();
  void ApplyConfig();

  IServiceLocator& _container;
  Engine::Subscription _configs;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
