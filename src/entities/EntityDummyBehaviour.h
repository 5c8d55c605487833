// Moves an entity that another device drives to the place that was heard of last, and lights it as it would be there.
// Main thread.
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
  void SetLight();     // keeps the old light while the replica's chunk is not loaded
  // Tells the device that drives the victim of a hit by the player here; that device decides what the hit does. False:
  // the victim is driven here.
  static bool TellHit(DamageableEntity& victim, float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                      KitloCore::DamageType type);
  static bool TellKill(DamageableEntity& victim);  // TellHit with a fishing line's hit that kills the victim
  static void RaiseHit(DamageableEntity& victim, float damage, Engine::Vec3 direction,
                       const std::shared_ptr<Item>& item, KitloCore::DamageType type);
  // The victim blinks, here and wherever friends see it.
  static void ShowHit(DamageableEntity& victim, float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                      KitloCore::DamageType type);
  static VoxelPtr LitCell(const Entity& replica);  // the cell whose light falls on the replica

 private:
  Entity& _entity;
};

}  // namespace Qel::Quarvo
