// The one implementation of INetworkContainer; see there. A game of one player has what is written here.
#pragma once

#include "network/PlayerManager.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/ports/INetworkContainer.h"

namespace Qel::Quarvo {

class IServiceLocator;

class NetworkContainer final : public INetworkContainer {
 public:
  explicit NetworkContainer(IServiceLocator& container) : _container(container), _players(container) {}

  IPlayerManager& PlayerManager() override { return _players; }
  const std::string& UserId() const override { return _user.Id(); }
  const LocalUser* User() const override { return &_user; }

  void CreateWorld(GameData& gameData) override;

 private:
  IServiceLocator& _container;
  LocalUser _user;
  Quarvo::PlayerManager _players;
};

}  // namespace Qel::Quarvo
