/*
 * Flies a rocket from launch to burst and shares out the harm at its end. Init reads kind, colour
 * and direction from the record, then ticks and frames split the work: OnTick raises the speed and
 * counts the life time down, while OnUpdate moves the rocket and calls Explode once no ticks are
 * left. Explode plays the effects, hurts those near, raises ExplosionFinished and hands the rocket
 * to the life cycle system. The flag _isExploded, cleared by InitRocket, keeps later ticks and
 * frames from moving or bursting it again before it is disposed.
 */
#include "entities/explosions/Rocket.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "core/RandomManager.h"
#include "engine/frame/Time.h"
#include "entities/CreatureInfo.h"
#include "entities/DamageableEntity.h"
#include "entities/EntityRef.h"
#include "entities/EntitySettings.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "entities/views/FireParticleSystemComponent.h"
#include "helpers/values/ColorExtra.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISoundManager.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Core::RandomManager::Next;
using Engine::Vec3;

namespace {

constexpr float LONGEST_DIRECTION = 2;  // those of crossbows are not quite 1 long; a damaged record may hold any

Engine::Color ColorOf(std::optional<KitloCore::ColorId> color) {
  return color ? Engine::Color(ColorExtra::ToColor32(*color)) : Engine::Color{1, 1, 1, 1};
}

}  // namespace

Rocket::Rocket(IServiceLocator& container) : Entity(container, EntityId::Rocket) {
  AddQelComponent(std::make_unique<FireParticleSystemComponent>(container, *this), false);
}

Engine::Bounds Rocket::BoundBox() const {
  return Engine::Bounds::Around(ToV3(Info().BoxCenter), ToV3(Info().BoxExtents) * 2.0f);
}

// Sets all that depends on the record's decor byte and direction. SetLifeTime reads _type, so the
// type has to be set before it.
void Rocket::InitRocket(uint8_t itemDecorId, Vec3 direction) {
  _isExploded = false;
  _type = Rockets::DecorToType(itemDecorId);
  SetLifeTime();
  _color = Rockets::RocketDecorToColorId(itemDecorId);
  _itemDecorId = itemDecorId;
  // A direction of length 2 or more becomes zero, and so does one with a NaN, because the
  // comparison is then false. OnUpdate disposes of a rocket with a zero direction instead of
  // flying it.
  _dir = Engine::Length(direction) < LONGEST_DIRECTION ? direction : Vec3(0);
}

// Each step of the type adds 30 ticks to a base of 20. Two small rolls are added rather than one
// large one, so middling times come up more often than the shortest and longest.
void Rocket::SetLifeTime() { _curLifeTime = 20 + 30 * int(_type) + Next(6) + Next(7); }

// Missing record parts are allowed: without additional data the decor is 0, and without vectors
// the direction is zero, which ends the rocket at its first update. The time left is not part of
// the record, so a rocket that is loaded again starts with a new life time.
void Rocket::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  InitRocket(data.AdditionalData.empty() ? uint8_t(0) : uint8_t(data.AdditionalData.front()),
             data.VectorsData.empty() ? Vec3(0) : data.VectorsData.front());
  Entity::Init(chunk, data, loaded, manualContinuation);
  if (data.VectorsData.size() > 1)  // the saved position is the middle of the rocket, not its lower end
    SetPosition(data.VectorsData[1] - Vec3(0, ToCentred(BoundBox().Extents().y), 0));
  EnableFly(true);
  _speed = Info().MovementData.JumpSpeed;
  _lifeTimeSecs = 0;
  // A zero vector has no direction to look in, so the turn is left out for it.
  if (_dir != Vec3(0)) {
    Vec3 turn = Engine::ToEuler(Engine::LookRotation(_dir));
    turn.x += 90;  // the model stands upright
    SetRotation(Engine::FromEuler(turn));
  }
  if (EntityGo* view = View()) {
    view->SetAdditionalColor(ColorOf(_color));
    view->JumpToPosition();
  }
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayRocketTakeoff(Position());
  // A random phase keeps rockets that start together from circling in step.
  _wobblePhase = Core::RandomManager::NextFloat() * Engine::PI;
  if (auto* flames = GetQelComponent<FireParticleSystemComponent>()) flames->UpdateFireState(true);
}

// The object is used again for another rocket, so listeners of this one must not hear of the next
// one's burst.
void Rocket::OnPutToPool() {
  Entity::OnPutToPool();
  ExplosionFinished.Clear();
}

void Rocket::OnTick(int64_t tick) {
  Entity::OnTick(tick);
  if (_isExploded) return;
  // Speed grows by a fixed amount each tick and has no upper bound here; OnUpdate clamps it before
  // it is used.
  _speed += Info().MovementData.GravityMultiplier;
  // Stops at 0 and does not burst the rocket itself: the next OnUpdate sees a value below 1 and
  // does so.
  if (_curLifeTime >= 1) --_curLifeTime;
}

// Runs in the game that decides for creatures; elsewhere the life cycle system moves the rocket
// through EntityDummyBehaviour. IsAlwaysVisible keeps it from being idle when out of sight, else
// it would never reach its burst.
void Rocket::OnUpdate() {
  if (_isExploded) return;
  if (_dir == Vec3(0)) return _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
  const float delta = Engine::Time::Delta();
  const MovementBaseData& settings = Info().MovementData;
  _lifeTimeSecs += delta;
  const bool isInCobweb = _movementController->HeadPtr().BlockData().ItemId() == ItemId::Cobweb;
  // The first match wins, so cobweb counts before lava and lava before water. The factor scales
  // the top speed: with a RunSpeed of 20 and a factor of 0.5, a rocket at 18 drops to 10 at once.
  const float medium = isInCobweb                             ? settings.ClimbingSpeed
                       : _movementController->IsHeadInLava()  ? settings.LavaSpeed
                       : _movementController->IsHeadInWater() ? settings.WaterSpeed
                                                              : 1;
  _speed = std::clamp(_speed, 0.0f, medium * settings.RunSpeed);

  Vec3 next = Position() + _dir * (delta * _speed);
  // Positions lie at the feet: from the middle, one that flies sideways does not take the ground for an obstacle.
  const float half = BoundBox().Extents().y;
  // The tested point is half a body ahead of the middle, so the block is noticed before the
  // rocket's front enters it.
  const Vec3 tip = next + Vec3(0, half, 0) + _dir * half;
  if (_container.World()->GetBlock(Dimension(), RoundToV3i({tip.x, ToCentred(tip.y), tip.z})).Block().IsCollider())
    next = Position();  // it waits until the way is free, or its time is over
  if (!isInCobweb) {
    // Leaves the axes across the flight. Straight up, (0, 1, 0), gives side (1, 0, 1) and a wobble
    // of (sin, 0, cos), a circle around the path; along x it is (0, sin, cos).
    const Vec3 side = Vec3(1) - Vec3(std::abs(_dir.x), std::abs(_dir.y), std::abs(_dir.z));
    const float angle = _wobblePhase + _lifeTimeSecs * settings.WalkSpeed, s = std::sin(angle), c = std::cos(angle);
    const Vec3 wobble = _dir.y != 0   ? Vec3(s * side.x, side.y, c * side.z)
                        : _dir.x != 0 ? Vec3(side.x, s * side.y, c * side.z)
                                      : Vec3(s * side.x, c * side.y, side.z);
    next += wobble * (delta * settings.FlySpeed);
  }
  SetPosition(next);
  if (EntityGo* view = View()) view->JumpToPosition();
  // The medium for the next frame is read from this controller, so it has to learn of the new
  // place.
  _movementController->UpdateInPlace();
  if (_curLifeTime < 1) Explode();
}

// The flag comes first, so that nothing called from here can start a second burst.
// ExplosionFinished is raised before disposal, since OnPutToPool clears its listeners.
void Rocket::Explode() {
  _isExploded = true;
  _speed = 0;
  if (auto* flames = GetQelComponent<FireParticleSystemComponent>()) flames->UpdateFireState(false);
  PlayExplosion();
  // A rocket without a colour ends quietly: PlayExplosion returns at once and nobody is hurt.
  if (_color) HurtAround();
  ExplosionFinished.Raise();
  _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
}

void Rocket::PlayExplosion() {
  if (!_color) return;
  if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayRocketExplosion(Position());
  if (IParticleManager* particles = _container.ParticleManager()) particles->ShowFireworks(Position(), ColorOf(_color));
}

void Rocket::HurtAround() {
  const int damage = Rockets::AttackDamage(_type);
  const Vector3i here = VoxelPosition();
  const int reach = int(Rockets::BlastRad(_type));
  // Compares squares of whole blocks, so no root is needed. With a reach of 3, an offset of (2, 2,
  // 0) gives 8 and is hit, while (3, 1, 0) gives 10 and is not.
  const auto isNear = [&](Vector3i pos) { return (pos - here).sqrMagnitude() <= reach * reach; };
  // Victims are gathered first and held by EntityRef, because an impact may remove entities,
  // including others in this list.
  std::vector<EntityRef<DamageableEntity>> near;
  for (Entity* entity : _container.EntityLifeCycleSystem()->GetNearbyEntities(Dimension(), here))
    if (auto* victim = dynamic_cast<DamageableEntity*>(entity); victim && isNear(victim->VoxelPosition()))
      near.emplace_back(victim);
  for (const EntityRef<DamageableEntity>& ref : near)
    if (DamageableEntity* victim = ref.Get())
      victim->ProduceImpact(float(damage), Engine::Normalize(victim->Position() - Position()), nullptr,
                            DamageType::RocketBlast, nullptr);
  // Players are looked for apart from the entities, and just when the rocket is in the dimension
  // that the world shows now.
  if (Dimension() != _container.World()->CurrentDimension()) return;
  const std::vector<INetworkPlayer*> players = _container.Network()->PlayerManager().GetPlayers();
  for (INetworkPlayer* player : players) {
    if (!isNear(player->CurrentPosWorld())) continue;
    const Vec3 way = Engine::Normalize(player->TrPosition() - Position());
    // The local player takes the impact here. For another player the hit is raised as an event
    // with its damage and direction.
    if (auto* local = dynamic_cast<IPlayerController*>(player))
      local->ProduceImpactInternal(float(damage), way, nullptr, DamageType::RocketBlast, nullptr);
    else
      _container.EntityLifeCycleSystem()->PlayerHitSent.Raise(*player, float(damage), way, DamageType::RocketBlast);
  }
}

// Writes the decor byte and direction in the places where Init looks for them. Type and colour are
// left out, since InitRocket derives both from the decor.
void Rocket::GetEntityData(EntityData& record) const {
  Entity::GetEntityData(record);
  record.AdditionalData = {_itemDecorId};
  record.VectorsData = {_dir};
}

}  // namespace Qel::Quarvo
