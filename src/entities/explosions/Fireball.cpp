/*
 * Moves a fireball along its stored direction and turns the first thing in its way into a blast.
 * OnUpdate does the flight each frame and asks Hit about bodies, while OnTick looks up the owner
 * by guid until it is found or the time for it runs out. A blow in ProduceImpact replaces the
 * direction, and the next frame flies the new way.
 */
#include "entities/explosions/Fireball.h"

#include "blocks/Block.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "entities/LivingCreature.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "entities/views/FireParticleSystemComponent.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

Vec3 Middle(Vec3 position) { return position + Vec3(0, ToCentred(0.25f), 0); }  // of its bounding box

}  // namespace

Fireball::Fireball(IServiceLocator& container) : Entity(container, EntityId::Fireball) {
  AddQelComponent(std::make_unique<FireParticleSystemComponent>(container, *this), false);
}

void Fireball::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  // The deadline is an absolute tick: a fireball set up at tick 5000 still looks for its owner at
  // 5100, but not at 5101.
  _stopOwnerResolveTime = _container.VantorEvents()->Time() + ResolveOwnerTimeout;
  _ownerGuid = data.OwnerGuid;
  // Without a stored vector the direction is zero, and the first OnUpdate disposes of the
  // fireball.
  _dir = data.VectorsData.empty() ? Vec3(0) : Engine::Normalize(data.VectorsData.front());
  _timeLeft = LIFE_TIME;
  Entity::Init(chunk, data, loaded, manualContinuation);
  EnableFly(true);
  if (auto* flames = GetQelComponent<FireParticleSystemComponent>()) flames->UpdateFireState(true);
}

void Fireball::OnPutToPool() {
  Entity::OnPutToPool();
  _owner.Clear();
  // Init doesn't reset this flag. Left true beside a cleared owner, it would make OnUpdate dispose
  // of the reused fireball at once.
  _isOwnerFound = false;
  _stopOwnerResolveTime = 0;
  _ownerGuid = KitloCore::Guid::Empty;
}

void Fireball::OnTick(int64_t tick) {
  Entity::OnTick(tick);
  if (_ownerGuid == KitloCore::Guid::Empty || _isOwnerFound || tick > _stopOwnerResolveTime) return;
  auto* owner = dynamic_cast<LivingCreature*>(_container.EntityLifeCycleSystem()->GetEntity(_ownerGuid));
  if (!owner) return;
  _owner = owner;
  _isOwnerFound = true;
  if (owner->Id() != EntityId::Ghast) Core::DebugQel::LogError("Fireball owner should be Ghast");
}

// A fireball burns out when its ghast dies, when its time is over, and when it has no direction.
void Fireball::OnUpdate() {
  _timeLeft -= Engine::Time::Delta();
  const LivingCreature* owner = _owner.Get();
  // A missing owner counts as dead only after it was found once; a fireball whose owner never
  // turned up flies on.
  if ((_isOwnerFound && (!owner || owner->IsDead())) || _timeLeft <= 0 || _dir == Vec3(0))
    return _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
  const Vec3 next = Position() + _dir * (Speed * Engine::Time::Delta());
  // Tested before SetPosition, so the blast starts from the last place reached and not from inside
  // the block.
  if (_container.World()->GetBlock(Dimension(), RoundToV3i(Middle(next))).Block().IsCollider()) return Explode();
  if (Hit()) return Explode();
  SetPosition(next);
  if (EntityGo* view = View()) view->JumpToPosition();
  _movementController->UpdateInPlace();
  Moved(next, true);
}

bool Fireball::Hit() {
  const Engine::Bounds box = RealBoundBox();
  for (PlayerMob* body : PlayerBodies(_container)) {
    if (body->Dimension() != Dimension() || !body->RealBoundBox().Overlaps(box)) continue;
    body->ProduceImpact(AttackDamage, _dir, nullptr, DamageType::Fireball, nullptr);
    return true;
  }
  for (Entity* entity : _container.EntityLifeCycleSystem()->GetNearbyEntities(Dimension(), VoxelPosition())) {
    // The owner is told by its guid, so it is spared even before OnTick has found it.
    if (entity == this || entity->Guid() == _ownerGuid || entity->IsFallen()) continue;
    if (!entity->RealBoundBox().Overlaps(box)) continue;
    entity->ProduceImpact(AttackDamage, _dir, nullptr, DamageType::Fireball, nullptr);
    return true;
  }
  return false;
}

void Fireball::Explode() {
  const Vec3 position = Middle(Position());
  _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
  // A quarter of the power of lit TNT, but with the flammable flag set.
  _container.ExplosionManager()->ActivateController().Explosion(Dimension(), position, 1, true, nullptr, this);
}

void Fireball::GetEntityData(EntityData& record) const {
  Entity::GetEntityData(record);
  // Init takes the direction back from the first vector, so a loaded fireball keeps its course.
  record.VectorsData = {_dir};
  record.OwnerGuid = _ownerGuid;
}

bool Fireball::ProduceImpact(float value, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                             Entity* who) {
  // A blow without direction leaves the course alone, as a zero direction would end the flight.
  if (direction != Vec3(0)) _dir = Engine::Normalize(direction);
  return Entity::ProduceImpact(value, direction, item, type, who);
}

void Fireball::Moved(Vec3, bool isNewVoxelPosition) {
  StepOnPlates();
  if (isNewVoxelPosition) OnVoxelPositionChanged(_movementController->FeetPtr().WorldPos());
}

}  // namespace Qel::Quarvo
