/*
 * Decides which held things get the loot out of a block and how many seconds digging takes. The
 * time is hardness times a low or a high factor, depending on whether the block suits what is
 * held, and is then scaled by water and haste. Type and material are checked apart, because a
 * right tool of the wrong material still digs with its own speed.
 */
#include <cmath>

#include "blocks/Block.h"
#include "items/Item.h"

namespace Qel::Quarvo {

// A tool decides alone, and the weapon is looked at only without one. The bare hand needs None in
// both sets.
bool Block::IsCanDropByType(ToolType tool, WeaponType weapon) const {
  if (tool != ToolType::None) return HarvestTools().Contains(tool);
  if (weapon != WeaponType::None) return HarvestWeapons().Contains(weapon);
  return HarvestTools().Contains(ToolType::None) && HarvestWeapons().Contains(WeaponType::None);
}

bool Block::IsCanDropByMaterial(ItemMaterial material) const {
  return HarvestMaterials().Contains(ItemMaterial::None) || HarvestMaterials().Contains(material);
}

bool Block::CanDrop(ToolType tool, WeaponType weapon, ItemMaterial material) const {
  if (_kind->NeverDrops) return false;
  if (HarvestTools().Contains(ToolType::None)) return true;
  bool isRightType = HarvestTools().Contains(tool) || (weapon != WeaponType::None && HarvestWeapons().Contains(weapon));
  return isRightType && HarvestMaterials().Contains(material);
}

bool Block::CanDrop(const Item* itemInHand) const {
  if (!itemInHand) return CanDrop(ToolType::None, WeaponType::None, ItemMaterial::None);
  const ItemProperties& held = itemInHand->ItemProperties;
  return CanDrop(held.Tool.ToolType, held.Weapon.WeaponType, held.ItemMaterial());
}

float Block::GetMultiplier(ToolType tool, WeaponType weapon, ItemMaterial material) {
  if (tool == ToolType::None) return 1;
  if (tool == ToolType::Shears) return 15;
  if (weapon == WeaponType::Sword) return 1.5f;
  switch (material) {
    case ItemMaterial::Wooden:
      return 2;
    case ItemMaterial::Stone:
      return 4;
    case ItemMaterial::Iron:
      return 6;
    case ItemMaterial::Dimond:
      return 8;
    case ItemMaterial::Golden:
      return 12;
    default:
      return 1;
  }
}

float Block::DiggingTime(const DiggingEffects* effects, ToolType tool, WeaponType weapon, ItemMaterial material) const {
  constexpr float RIGHT = 1.5f, WRONG = 5;  // seconds for hardness 1
  float water = effects && effects->IsHeadInWater && !effects->AquaAffinity ? 5.0f : 1.0f;
  // Such blocks take 0.05 s, or 0.25 s under water, whatever is held; haste has no part in it.
  if (std::abs(Hardness()) < 0.001) return water * 0.05f;

  float seconds;
  if (IsCanDropByType(tool, weapon)) {
    float speed = GetMultiplier(tool, weapon, material);
    if (_kind->SwordSpeed > 0 && weapon == WeaponType::Sword) {
      speed = _kind->SwordSpeed;
    } else if (_kind->ShearsSpeed > 0 && tool == ToolType::Shears) {
      speed = _kind->ShearsSpeed;
    }
    float bonus = effects ? float(effects->DigMultiplayer) : 0;
    // Hardness 2 at speed 6 takes 2 * 1.5 / 6 = 0.5 s if the material fits, else 2 * 5 / 6, about
    // 1.7 s. The bonus counts only for a fitting material.
    seconds = IsCanDropByMaterial(material) ? Hardness() * RIGHT / (speed + bonus) : Hardness() * WRONG / speed;
  } else {
    // A tool of the wrong type may still get the loot where the bare hand does: hardness 2 then
    // takes 3 s instead of 10 s.
    seconds = Hardness() * (CanDrop(tool, weapon, material) ? RIGHT : WRONG);
  }
  return water * seconds * (effects ? effects->HasteFactor : 1);
}

bool Block::IsBreakingInstantly(const DiggingEffects* effects, ToolType tool, WeaponType weapon,
                                ItemMaterial material) const {
  return DiggingTime(effects, tool, weapon, material) > Hardness() * 30;
}

}  // namespace Qel::Quarvo
