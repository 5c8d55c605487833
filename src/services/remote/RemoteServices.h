// What the outside service of the player's system offers besides adverts and scores: values that its owner sets for all
// players, push messages, and links that invite friends. Started once, about two seconds after the game. Main thread.
#pragma once

#include <string>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class IServiceLocator;

class RemoteConfig {
 public:
  // The value as it is now, and whether it counts: else wait for ConfigsReceived, and keep what you have.
  bool TryGetConfig(const std::string& key, std::string& value) const;
  Engine::Event<> ConfigsReceived;

  void Init() { _configsReceived = true; }
  void LoadConfig();  // asks for new values

 private:
  bool _configsReceived = false;
  Engine::Life _life;
};

class PushMessages {  // they are heard, and nothing follows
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
