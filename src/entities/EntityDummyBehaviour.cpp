/*
 * Lets a replica follow the place and turn kept in its Net fields, and passes hits between
 * devices. DummyUpdate reads those fields each frame, then relights the view while it is visible.
 * TellHit and TellKill go through RaiseHit, which raises the event on the victim, while ShowHit
 * raises one on the life cycle system. HitData packs the same record for both.
 */
#include "entities/EntityDummyBehaviour.h"

#include "entities/LivingCreature.h"
#include "entities/movement/Surroundings.h"
#include "entities/views/EntityGo.h"
#include "items/Item.h"
#include "kitlo/records/NetRecords.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

EntityDummyBehaviour::EntityDummyBehaviour(Entity& entity) : _entity(entity) { _entity.IsDummy = true; }

// Living creatures walk to the place that the driving device has sent; everything else is put there at once.
void EntityDummyBehaviour::DummyUpdate() {
  // Compared with a squared length, so it stands for about 0.32 blocks: at 0.4 blocks (0.16) the
  // creature walks, at 0.3 (0.09) it stands.
  constexpr float FAR_ENOUGH = 0.1f;  // blocks, squared
  auto* creature = dynamic_cast<LivingCreature*>(&_entity);
  const Engine::Vec3 target = _entity.NetTrPosition;
  // A dead creature no longer walks, so its body is put in place like a thing.
  if (!creature || creature->IsDead()) {
    _entity.SetPosition(target);
    // Pitch and roll stay: a rocket lies along its way. A cart ignores SetLook.
    const Engine::Vec3 angles = Engine::ToEuler(_entity.Rotation());
    _entity.SetRotation(Engine::FromEuler({angles.x, _entity.NetRotY, angles.z}));
  } else if (Engine::SquaredLength(target - creature->Position()) > FAR_ENOUGH) {
    creature->MoveOnTarget(target, creature->NetNeedRun, false, 1);
  } else {
    creature->LookAtTarget(target, 1);
    creature->Move({0, 0}, false);  // it stands, and falls where it has no ground
  }
  if (_entity.IsVisible()) SetLight();
}

void EntityDummyBehaviour::SetLight() {
  if (EntityGo* view = _entity.View()) view->SetLight();
}

static KitloCore::NetHitData HitData(float damage, Engine::Vec3 direction, const std::shared_ptr<Item>& item,
                                     KitloCore::DamageType type) {
  KitloCore::NetHitData hit;
  hit.Damage = damage;
  hit.Dir = {direction.x, direction.y, direction.z};
  // A hit may come without an item, as from TellKill; it then travels as Void with zeros.
  hit.ItemId = item ? item->ItemId : ItemId::Void;
  hit.DecorId = uint8_t(item ? item->DecorId : 0);
  hit.PotionLvl = item ? item->ItemProperties.Potion.Lvl : 0;
  hit.DamageType = type;
  return hit;
}

bool EntityDummyBehaviour::TellHit(DamageableEntity& victim, float damage, Engine::Vec3 direction,
                                   const std::shared_ptr<Item>& item, KitloCore::DamageType type) {
  // False leaves the hit to the caller. True means that it must not be applied here, even when the
  // damage type is neither of the two below and nothing was raised.
  if (RulesOf(victim.Container()).DecidesForCreatures) return false;
  if (type == DamageType::Player || type == DamageType::PlayerProjectile)
    RaiseHit(victim, damage, direction, item, type);
  return true;
}

bool EntityDummyBehaviour::TellKill(DamageableEntity& victim) {
  // The type must be one of the two that TellHit passes on, or the kill would not be raised.
  return TellHit(victim, victim.MaxHealth(), Engine::Vec3(0), nullptr, DamageType::PlayerProjectile);
}

void EntityDummyBehaviour::ShowHit(DamageableEntity& victim, float damage, Engine::Vec3 direction,
                                   const std::shared_ptr<Item>& item, KitloCore::DamageType type) {
  if (EntityGo* view = victim.View()) view->PlayBlinkOnHit();
  IEntityLifeCycleSystem* lifeCycle = victim.Container().EntityLifeCycleSystem();
  if (lifeCycle && RulesOf(victim.Container()).AnnouncesCreatures)
    lifeCycle->EntityHitSent.Raise(victim, HitData(damage, direction, item, type));
}

void EntityDummyBehaviour::RaiseHit(DamageableEntity& victim, float damage, Engine::Vec3 direction,
                                    const std::shared_ptr<Item>& item, KitloCore::DamageType type) {
  victim.RaiseHited(HitData(damage, direction, item, type));
}

VoxelPtr EntityDummyBehaviour::LitCell(const Entity& replica) {
  // Looks at NetPosition, not at the place the replica has reached so far. In a liquid the cell
  // above is taken, one step up and no further.
  const VoxelPtr place(*replica.Container().World(), replica.Dimension(), replica.NetPosition);
  return IsLiquid(place) ? place.GetUp() : place;
}

}  // namespace Qel::Quarvo
