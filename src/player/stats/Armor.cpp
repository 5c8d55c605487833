/*
 * Holds one item per armour slot and tells the listeners of OnArmorEquip about each change. An
 * item's armour type picks its slot, and equipping, removing and disarming all end in Put, which
 * alone writes the array. Hit wears the pieces down and hands those that are used up to Disarm.
 */
#include "player/stats/Armor.h"

#include <cmath>
#include <utility>

#include "core/DebugQel.h"
#include "items/Item.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogError;

int Armor::GetSlotByType(ArmorType type) const {
  switch (type) {
    case ArmorType::Boots:
      return BOOTS;
    case ArmorType::Leggings:
      return LEGGINGS;
    case ArmorType::Chestplate:
      return CHESTPLATE;
    case ArmorType::Helmet:
      return HELMET;
    case ArmorType::Shield:
      return LEFT_SHIELD;
    case ArmorType::None:
    case ArmorType::InHand:
      break;
  }
  return -1;
}

int Armor::GetSlotByType(const Item& armor) const {
  const ArmorProperties& properties = armor.ItemProperties.Armor;
  const int slot = GetSlotByType(properties.ArmorType);
  if (slot < 0) {
    LogError("Armor: Wrong armor type!");
    LogError("Armor: IndexOutOfRange! Id - " + KitloCore::ToString(armor.ItemId) + ", durability - " +
             std::to_string(armor.ItemProperties.Durability()) + ", armor type - " +
             KitloCore::ToString(properties.ArmorType));
  }
  return slot;
}

IArmor::ItemPtr Armor::GetArmorItemFromType(ArmorType type) const {
  const int slot = GetSlotByType(type);
  if (slot >= 0) return _armor[size_t(slot)];
  LogError("No Armor of type: " + KitloCore::ToString(type));
  return nullptr;
}

void Armor::Put(int slot, ItemPtr item, bool fromSave, bool send) {
  // The slot already holds the new piece when the listeners run, and `old` keeps the former one
  // alive until they return. The index must be 0 to 4.
  const ItemPtr old = std::exchange(_armor[size_t(slot)], item);
  OnArmorEquip.Raise(old, item, fromSave, send);
}

void Armor::EquipArmor(const ItemPtr& armor, bool fromSave, bool send) {
  const int slot = armor ? GetSlotByType(*armor) : -1;
  if (slot < 0) return;
  const ItemPtr worn = _armor[size_t(slot)];
  // Equipping an equal piece again raises no event. A durability that differs by 0.05 still counts
  // as equal, one that differs by 1 does not.
  const bool isSame = worn && worn->ItemId == armor->ItemId &&
                      std::abs(worn->ItemProperties.Durability() - armor->ItemProperties.Durability()) < 0.1f &&
                      worn->IsEnchantEqual(*armor);
  if (!isSame) Put(slot, armor->Clone(), fromSave, send);
}

void Armor::RemoveArmor(int slot) { Put(slot, nullptr, false, true); }

void Armor::Disarm(ArmorType armorType, bool send, bool fromSave) {
  Disarm(GetArmorItemFromType(armorType), send, fromSave);
}

// Goes by the slot of the item's type, not by identity, so a different item of that type also
// takes the worn piece off. `send` comes before `fromSave` here, the reverse of EquipArmor, and
// the compiler does not notice a swap.
void Armor::Disarm(const ItemPtr& armor, bool send, bool fromSave) {
  const int slot = armor ? GetSlotByType(*armor) : -1;
  const ItemPtr worn = slot < 0 ? nullptr : _armor[size_t(slot)];
  if (worn && !worn->ItemProperties.Enchantment.Contains(EnchantmentType::BindingCurse))
    Put(slot, nullptr, fromSave, send);
}

void Armor::Hit(DamageType damageType) {
  const std::array<ItemPtr, SLOTS> worn = _armor;  // a copy: listeners may change armour when a piece breaks
  for (const ItemPtr& item : worn) {
    if (!item || item->ItemId == ItemId::Shield) continue;
    item->OnRecieveHit(damageType);
    if (item->ItemProperties.Durability() <= 0) Disarm(item, true, false);
  }
}

}  // namespace Qel::Quarvo
