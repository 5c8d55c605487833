// See IArmor.
#pragma once

#include "player/stats/IArmor.h"

namespace Qel::Quarvo {

// Whatever changes a slot goes through Put, so that OnArmorEquip is raised. Both Disarm overloads
// respect the binding curse; RemoveArmor does not look at it.
class Armor final : public IArmor {
 public:
  const std::array<ItemPtr, SLOTS>& ArmorItems() const override { return _armor; }
  void EquipArmor(const ItemPtr& armor, bool fromSave, bool send) override;
  void RemoveArmor(int slot) override;
  void Disarm(KitloCore::ArmorType armorType, bool send, bool fromSave) override;
  void Disarm(const ItemPtr& armor, bool send, bool fromSave) override;
  void Hit(KitloCore::DamageType damageType) override;

  int GetSlotByType(const Item& armor) const override;
  int GetSlotByType(KitloCore::ArmorType armorType) const override;
  ItemPtr GetArmorItemFromType(KitloCore::ArmorType type) const override;

 private:
  void Put(int slot, ItemPtr item, bool fromSave, bool send);

  // Null marks an empty slot. Worn pieces are clones, so they are not the objects that callers
  // passed in.
  std::array<ItemPtr, SLOTS> _armor;
};

}  // namespace Qel::Quarvo
