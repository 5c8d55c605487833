// The one implementation of INetworkContainer; see there. A game of one player has what is written here.
#pragma once

#include "network/PlayerManager.h"
#include "network/link/lan/LanWorldsController.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/ports/INetworkContainer.h"

namespace Qel::Quarvo {

class IServiceLocator;

class NetworkContainer final : public INetworkContainer {
 public:
  explicit NetworkContainer(IServiceLocator& container)
      : _container(container), _players(container), _lanWorlds(container) {}

  IPlayerManager& PlayerManager() override { return _players; }
  const std::string& UserId() const override { return _user.Id(); }
  const LocalUser* User() const override { return &_user; }
  LanWorldsController* LanWorlds() override { return &_lanWorlds; }
  IMultiplayerMode* MultiplayerManager() override { return _mode; }
  void SetMultiplayerManager(IMultiplayerMode* mode) override { _mode = mode; }

  void CreateWorld(GameData& gameData) override;

 private:
  IServiceLocator& _container;
  LocalUser _user;
  IMultiplayerMode* _mode = nullptr;
  Quarvo::PlayerManager _players;
  LanWorldsController _lanWorlds;
};

}  // namespace Qel::Quarvo
