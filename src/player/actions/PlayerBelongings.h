// What the player owns: how things get into his backpack. Main thread.
#pragma once

#include <string>

namespace Qel::Quarvo {

class DropableItem;
class IPlayerController;
class IServiceLocator;

class PlayerBelongings {
 public:
  PlayerBelongings(IPlayerController& player, IServiceLocator& container) : _player(player), _container(container) {}

  void PickUp(DropableItem& item, const std::string& playerId);  // as much as fits; the rest stays where it is

 private:
  IPlayerController& _player;
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
