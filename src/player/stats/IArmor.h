// The armour that a body wears: five slots with copies of the items. Main thread.
#pragma once

#include <array>
#include <memory>

#include "engine/base/Event.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

class Item;

class IArmor {
 public:
  using ItemPtr = std::shared_ptr<Item>;
  enum Slot { BOOTS = 0, LEGGINGS = 1, CHESTPLATE = 2, HELMET = 3, LEFT_SHIELD = 4, SLOTS = 5 };

  virtual ~IArmor() = default;

  Engine::Event<const ItemPtr&, const ItemPtr&, bool, bool> OnArmorEquip;  // old, new, from a save, to be sent
  Engine::Event<const ItemPtr&> OnDurabilityChange;

  virtual const std::array<ItemPtr, SLOTS>& ArmorItems() const = 0;
  virtual void EquipArmor(const ItemPtr& armor, bool fromSave, bool send) = 0;
  virtual void RemoveArmor(int slot) = 0;  // even a cursed piece, which players cannot take off
  virtual void Disarm(KitloCore::ArmorType armorType, bool send, bool fromSave) = 0;
  virtual void Disarm(const ItemPtr& armor, bool send, bool fromSave) = 0;
  virtual void Hit(KitloCore::DamageType damageType) = 0;  // wears the armour out

  virtual int GetSlotByType(const Item& armor) const = 0;
  virtual int GetSlotByType(KitloCore::ArmorType armorType) const = 0;  // -1: none
  virtual ItemPtr GetArmorItemFromType(KitloCore::ArmorType type) const = 0;
  ItemPtr Boots() const { return ArmorItems()[BOOTS]; }
  ItemPtr Leggings() const { return ArmorItems()[LEGGINGS]; }
  ItemPtr Chestplate() const { return ArmorItems()[CHESTPLATE]; }
  ItemPtr Helmet() const { return ArmorItems()[HELMET]; }
  ItemPtr LeftShield() const { return ArmorItems()[LEFT_SHIELD]; }
};

}  // namespace Qel::Quarvo
