// Moves an entity that is driven from elsewhere to where it was last heard of, and lights it as it would be there. Main
// thread.
#pragma once

#include <memory>

#include "engine/base/Vec.h"
#include "kitlo/enums/DamageType.h"

namespace Qel::Quarvo {

class DamageableEntity;
class Entity;
class Item;
class VoxelPtr;

class EntityDummyBehaviour {
 public:
  explicit EntityDummyBehaviour(Entity& entity);

  void DummyUpdate();  // every frame
  void SetLight();     // nothing changes while its land is not loaded
  // Whoever drives it decides what a hit does, and is told of those by the player here. False: this device drives it.
  static bool TellHit(DamageableEntity& victim, float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                      KitloCore::DamageType type);
  static void RaiseHit(DamageableEntity& victim, float damage, Engine::Vec3 direction,
                       const std::shared_ptr<Item>& item, KitloCore::DamageType type);
  static void ShowHit(DamageableEntity& victim);   // it blinks, here and wherever friends see it
  static VoxelPtr LitCell(const Entity& replica);  // whose light falls on it

 private:
  Entity& _entity;
};

}  // namespace Qel::Quarvo
