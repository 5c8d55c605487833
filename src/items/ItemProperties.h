// What an item can do besides lying in a slot: tool, armour, weapon, food, enchantments and potion. Every item has all
// six parts; one that does not apply has the type None. A plain value; Item changes the durability and tells about it.
#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "kitlo/enums/DamageType.h"
#include "kitlo/enums/ItemTypes.h"
#include "kitlo/records/ItemData.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

QEL_ENUM(ItemAction, int32_t, None = 0, Breaking = 1, Tilling = 2, Hitting = 3, Shearing = 4, Using = 5, Firing = 6,
         Milking = 7)

struct ToolProperties {
  KitloCore::ToolType ToolType = ToolType::None;
  KitloCore::ItemMaterial ItemMaterial = ItemMaterial::None;
  float Damage = 1, MaxDamage = 1;
  float Durability = 0, MaxDurability = 0;
  float UnbreakingChance = 0;  // that a use costs nothing
};

struct ArmorProperties {
  KitloCore::ArmorType ArmorType = ArmorType::None;
  KitloCore::ItemMaterial ItemMaterial = ItemMaterial::None;
  float Durability = 0, MaxDurability = 0;
  int DefensePoints = 0;
  float UnbreakingChance = 0;
};

struct WeaponProperties {
  KitloCore::WeaponType WeaponType = WeaponType::None;
  KitloCore::ItemMaterial ItemMaterial = ItemMaterial::None;
  float Damage = 0, MaxDamage = 0;
  float Durability = 0, MaxDurability = 0;
  float UnbreakingChance = 0;
};

struct FoodProperties {
  int FoodPoints = 0;
  float SaturationPoints = 0;
  bool IgnoreHungerLevel = false;  // may be eaten when full
};

struct PotionProperties {
  KitloCore::PotionType PotionType = PotionType::None;
  int Lvl = 0;

  Engine::Rgba8 Color() const;   // white for a potion without one
  std::string ToString() const;  // "Healing#2"
  bool operator==(const PotionProperties&) const = default;
};

struct EnchantProperties {
  std::vector<EnchantElement> Enchantments;  // in the order in which they were added
  int WorkPenalty = 0;                       // of repairs on an anvil

  bool IsActive() const { return !Enchantments.empty(); }
  // The damage that the part itself does: what enchantments add comes when somebody is hit.
  float ModifiedDemage(const ToolProperties& tool) const { return tool.Damage; }
  float ModifiedDemage(const WeaponProperties& weapon) const { return weapon.Damage; }
  bool Contains(EnchantmentType type) const;
  bool IsSame(const std::vector<EnchantElement>& other) const;  // in any order
  std::string ToString() const;                                 // "+Sharpness#2+Unbreaking#1"
};

struct ItemProperties {
  ToolProperties Tool;
  ArmorProperties Armor;
  WeaponProperties Weapon;
  FoodProperties Food;
  EnchantProperties Enchantment;
  PotionProperties Potion;

  // The values of the tool, else of the weapon, else the armour; 1 or None for anything else.
  float Durability() const;
  float MaxDurability() const;
  KitloCore::ItemMaterial ItemMaterial() const;
  float Damage() const;
  float MaxDamage() const;
  float UnbreakingChance() const;

  bool SetDurability(float value);  // of a tool, weapon or armour; false for anything else

  // Durability lost by one use on a block, or by one hit that worn armour takes; chance not considered.
  float WearOfUse(ItemAction action, BlockData block) const;
  float WearOfHit(DamageType damage) const;
};

}  // namespace Qel::Quarvo
