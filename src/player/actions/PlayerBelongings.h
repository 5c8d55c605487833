// What the player owns: the held item, his armour, and how things get into his backpack and out of it. Main thread.
//
// The held item is the same object as the stack in the backpack.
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

  void Follow();  // listens to backpack, hotbar and armour, which must exist

  void TakeItemInHand(const ItemPtr& item);                      // null: nothing
  void PickUp(DropableItem& item, const std::string& playerId);  // as much as fits; the rest stays on the ground
  void ThrowItemsFromInventory();                                // the whole backpack falls around the player
  void ClearInventory();                                         // and his armour
  void SelectItemInCreativeBackpack(const ItemPtr& item);        // puts a full stack of it into his hand
  ItemPtr GetShootingItem(ItemId projectile, ItemId other);      // one piece of ammunition, which stays in the backpack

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
  ItemPtr _held;  // the held item, to whose events this listens
  Core::Subscriptions _heldEvents, _subscriptions;
};

}  // namespace Qel::Quarvo
