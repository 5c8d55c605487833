// What a body wears, as it is seen: pieces of its model that are shown and given the material of the armour. Main
// thread.
#pragma once

#include <bitset>

#include "engine/gfx/BodyRenderer.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

class EntityGo;

struct Equipment {
  Engine::ObjectRef HandHolderR, HandHolderL;  // held items are attached to these
  Engine::PieceRef AllBody, Helmet, Chestplate, Leggins, Boots, Shield, Hair, Quiver;
  Engine::MaterialPtr Leather, Iron, Golden, Diamond;

  static Equipment FindIn(const Engine::SceneObject& view);
};

class EquipmentManager {
 public:
  EquipmentManager(EntityGo& view, Quarvo::Equipment equipment) : _entityGO(view), _equipment(std::move(equipment)) {}

  const Quarvo::Equipment& Equipment() const { return _equipment; }
  Engine::MaterialPtr ChestplateArmorMaterial() const;  // null: none is shown
  Engine::MaterialPtr GetArmorMaterial(KitloCore::ArmorType armorType) const;
  void EnableArmor(KitloCore::ArmorType type, KitloCore::ItemMaterial material, bool enchanted, bool enable);
  void ShowWorn() const;  // shows the worn armour while the body is visible, and hides all other pieces

 private:
  const Engine::PieceRef* PieceOf(KitloCore::ArmorType type) const;
  Engine::MaterialPtr MaterialOf(KitloCore::ItemMaterial material) const;

  EntityGo& _entityGO;
  Quarvo::Equipment _equipment;
  std::bitset<8> _worn;  // by ArmorType
};

}  // namespace Qel::Quarvo
