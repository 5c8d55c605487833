/*
 * Finds the armour pieces of a model, then shows, hides and dresses them as armour is put on or
 * taken off. EnableArmor records in _worn what is worn, and ShowWorn combines that record with the
 * visibility of the view, so armour comes back after the body was hidden. The getters read the
 * material that a piece has now.
 */
#include "entities/views/EquipmentManager.h"

#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Material.h"
#include "engine/scene/SceneObject.h"
#include "entities/views/EntityGo.h"

namespace Qel::Quarvo {

// Without a body renderer every reference stays empty, so users must test a piece first.
Equipment Equipment::FindIn(const Engine::SceneObject& view) {
  Quarvo::Equipment found;
  const Engine::Ref<Engine::BodyRenderer> body = view.Find<Engine::BodyRenderer>(true);
  if (!body) return found;
  found.HandHolderR = body->Object().Child("HandHolderR");
  found.HandHolderL = body->Object().Child("HandHolderL");
  found.AllBody = body->Piece("Body");
  found.Helmet = body->Piece("Helmet");
  found.Chestplate = body->Piece("Chestplate");
  found.Leggins = body->Piece("Leggins");
  found.Boots = body->Piece("Boots");
  found.Shield = body->Piece("Shield");
  found.Hair = body->Piece("Hair");
  found.Quiver = body->Piece("Quiver");
  auto load = [](const char* name) {
    return Engine::Resources::Load<Engine::Material>(std::string("Materials/Armor/") + name);
  };
  found.Leather = load("Leather");
  found.Iron = load("Iron");
  found.Golden = load("Golden");
  found.Diamond = load("Diamond");
  return found;
}

// Null means that the type has no piece at all; a piece that is pointed to can still be empty, so
// there are two things to test.
const Engine::PieceRef* EquipmentManager::PieceOf(ArmorType type) const {
  switch (type) {
    case ArmorType::Helmet:
      return &_equipment.Helmet;
    case ArmorType::Chestplate:
      return &_equipment.Chestplate;
    case ArmorType::Leggings:
      return &_equipment.Leggins;
    case ArmorType::Boots:
      return &_equipment.Boots;
    case ArmorType::Shield:
      return &_equipment.Shield;
    default:
      return nullptr;
  }
}

Engine::MaterialPtr EquipmentManager::MaterialOf(ItemMaterial material) const {
  switch (material) {
    case ItemMaterial::Iron:
      return _equipment.Iron;
    case ItemMaterial::Dimond:
      return _equipment.Diamond;
    case ItemMaterial::Golden:
      return _equipment.Golden;
    case ItemMaterial::Leather:
      return _equipment.Leather;
    default:
      return nullptr;
  }
}

// Unlike GetArmorMaterial, which also answers for a hidden piece, this gives null unless the
// chestplate is shown.
Engine::MaterialPtr EquipmentManager::ChestplateArmorMaterial() const {
  const Engine::PieceRef& piece = _equipment.Chestplate;
  return piece && piece.IsShown() ? piece.Material() : nullptr;
}

Engine::MaterialPtr EquipmentManager::GetArmorMaterial(ArmorType armorType) const {
  const Engine::PieceRef* piece = PieceOf(armorType);
  if (!piece) Core::DebugQel::LogWarning("No material is found for armor type " + KitloCore::ToString(armorType));
  return piece && *piece ? piece->Material() : nullptr;
}

void EquipmentManager::ShowWorn() const {
  const bool isVisible = _entityGO.IsVisible();
  // PieceOf has a case for these four types, so only the piece itself is tested. Another type in
  // this list needs a case there first.
  for (ArmorType type : {ArmorType::Helmet, ArmorType::Chestplate, ArmorType::Leggings, ArmorType::Boots})
    if (const Engine::PieceRef& piece = *PieceOf(type)) piece.SetShown(isVisible && _worn[size_t(type)]);
}

void EquipmentManager::EnableArmor(ArmorType type, ItemMaterial material, bool enchanted, bool enable) {
  // A shield has a piece, but it is not switched here and counts as having none.
  const Engine::PieceRef* piece = type == ArmorType::Shield ? nullptr : PieceOf(type);
  if (!piece || !*piece) return;
  // A material that MaterialOf does not know leaves the piece with the one it had.
  if (Engine::MaterialPtr chosen = MaterialOf(material)) piece->SetMaterial(std::move(chosen));
  piece->SetEnchantment(enchanted && enable);
  // Set before ShowWorn, which reads it.
  _worn[size_t(type)] = enable;
  ShowWorn();
  if (type == ArmorType::Helmet) _entityGO.CheckHairVisibility(true);
}

}  // namespace Qel::Quarvo
