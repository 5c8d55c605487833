// What the player owns: what he holds and wears, how things get into his backpack and out of it. Main thread.
//
// What he holds is the very stack that lies in his backpack.
#pragma once

#include <memory>
#include <string>

#include "core/signals/Subscriptions.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo {

class DropableItem;
class IClientPlayerController;
class IServiceLocator;
class Item;
enum class ShieldType : int32_t;

class PlayerBelongings {
 public:
  using ItemPtr = std::shared_ptr<Item>;

  PlayerBelongings(IClientPlayerController& player, IServiceLocator& container)
      : _player(player), _container(container) {}

  void Follow();  // his backpack, hotbar and armour, once he has them

  void TakeItemInHand(const ItemPtr& item);                      // null: nothing
  void PickUp(DropableItem& item, const std::string& playerId);  // as much as fits; the rest stays where it is
  void ThrowItemsFromInventory();                                // all of it, around him
  void ClearInventory();                                         // what he wears, too
  void SelectItemInCreativeBackpack(const ItemPtr& item);        // a full stack of it, into his hand
  ItemPtr GetShootingItem(ItemId projectile, ItemId other);      // one piece of ammunition, still in the backpack

 private:
  void OnSlotSelected(const ItemPtr& item, int slot);
  void OnItemRemoved(const ItemPtr& item, int count, bool sendToNetwork);
  void OnItemThrown(const ItemPtr& item, int count);
  void OnItemBroken(Item& item);
  void OnShieldBroken(ShieldType type, const ItemPtr& item);
  void OnArmorEquiped(const ItemPtr& removed, const ItemPtr& equiped, bool fromSave, bool send);
  void UpdateBackpackOnEquipArmor(const ItemPtr& removed, const ItemPtr& equiped);

  IClientPlayerController& _player;
  IServiceLocator& _container;
  ItemPtr _held;  // as long as it is listened to
  Core::Subscriptions _heldEvents, _subscriptions;
};

}  // namespace Qel::Quarvo
