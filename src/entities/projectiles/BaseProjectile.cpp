/*
 * Flies a thrown or shot item along a ballistic curve from launch to landing. `Shoot` and
 * `ShootEntity` record whom to spare and hand over to `Launch`, which sets up the view, subscribes
 * to the frame event and makes a first step of no length. From then on `OnFrame` cuts each frame
 * into short calls of `Step`, which moves the body, tests the cells it passed for entities and
 * either goes on or passes to `Land`. While it flies the object owns itself through
 * `Flight::Self`, so each way out has to go through `EndFlight` or `Dispose`. `TravelTime` and
 * `Flight::Start` determine the place on the curve; `_chunk` tells which column saves it.
 */
#include "entities/projectiles/BaseProjectile.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "blocks/Block.h"
#include "core/signals/Subscriptions.h"
#include "engine/frame/Time.h"
#include "entities/Entity.h"
#include "entities/EntityRef.h"
#include "entities/IMovable.h"
#include "entities/drops/ItemGO.h"
#include "entities/movement/MovementController.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "kitlo/Utils.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/pools/IPoolManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "world/BlockHelper.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float GRAVITY = 9.81f, BOBBER_GRAVITY = 40;  // blocks a second squared
constexpr float BOBBER_ANGLE = 0.75f;                  // share of the angle; with the whole one it would fall short
constexpr float MIDDLE = 0.49f;                        // blocks from the view up to the middle of the moved body
constexpr float LONGEST_STEP = 0.9f;                   // blocks; so that nobody is passed unseen
constexpr float BETWEEN_TESTS = 0.1f;                  // blocks
constexpr float SAFE_WAY = 6;                          // squared blocks; farther away it may hit its shooter
constexpr int TOP = 126;

float Radians(float degrees) { return degrees * std::numbers::pi_v<float> / 180; }
float Degrees(float radians) { return radians * 180 / std::numbers::pi_v<float>; }

}  // namespace

// The movement code sees a body whose middle lies `MIDDLE` above the view's root. `Position` adds
// that offset and `Moved` takes it off again, so both must change together or the projectile would
// drift upwards or downwards with every move.
class BaseProjectile::Flight final : public IMovable {
 public:
  Flight(BaseProjectile& owner, IServiceLocator& container)
      : Mover(*this, MovementBaseData{.FlySpeed = 25}, container, false), _owner(owner), _container(container) {
    Mover.SetMoveState(StateKind::Soar);
  }

  Engine::Bounds BoundBox() const override { return Engine::Bounds::Around(Vec3(0), {0.25f, 0.1f, 0.25f}); }
  Vec3 Position() const override { return _owner._view->Root.Position + Vec3(0, MIDDLE, 0); }
  DimensionType Dimension() const override { return _owner.Dimension; }
  void GroundedChanged() override {}
  void Moved(Vec3 position, bool) override {
    const Vec3 old = _owner._view->Root.Position, place = position - Vec3(0, MIDDLE, 0);
    _owner.SetItemGoPosition(place);
    const KitloCore::ItemId now = _container.World()->GetBlock(_owner.Dimension, RoundToV3i(place)).ItemId();
    // The cell is remembered before the tests, so that every move updates it, also one without a
    // splash. `_liquid` starts as `Void`, so the first move makes no splash, even when the launch
    // was under water.
    const KitloCore::ItemId before = std::exchange(_liquid, now);
    if (now != ItemId::Flowing_Water || before == ItemId::Flowing_Water || before == ItemId::Void) return;
    const Vec3 surface((old.x + place.x) / 2, std::round(place.y), (old.z + place.z) / 2);
    if (IParticleManager* particles = _container.ParticleManager()) particles->ShowWaterSplash(surface);
    if (ISoundManager* sounds = _container.SoundsManager()) sounds->PlayItemSplash(surface);
  }

  MovementController Mover;
  // While this is set, projectile and flight own each other. `EndFlight` or `Dispose` has to break
  // the circle, or the object would never be freed.
  std::shared_ptr<BaseProjectile> Self;  // nobody else holds it while it flies
  Core::Subscriptions Events;
  Vec3 Start{0}, Direction{0};
  float Speed = 0, Elevation = 0, Gravity = GRAVITY;  // the elevation in degrees
  EntityRef<> Exclude1, Exclude2;
  std::vector<EntityRef<>> Excludes;  // entities that it went through
  bool FirstBlocks = false;
  int PiercingLeft = 0;
  // The cell that was tested last; many test points fall into one cell, and it is handled once for
  // each entry.
  std::optional<Vector3i> PreviousBlock;
  Vector3i Constrain;  // the block that stopped it

 private:
  BaseProjectile& _owner;
  IServiceLocator& _container;
  KitloCore::ItemId _liquid = KitloCore::ItemId::Void;
};

BaseProjectile::BaseProjectile(IServiceLocator& container, DimensionType dimension, Vec3 position, const Item& item,
                               int16_t age)
    : DropableItem(container, dimension, position, item, age, nullptr), _flight(new Flight(*this, container)) {
  SetStackCount(1);
  // It can't be drawn to a player until `StayWhereItIs` turns it into a lying item.
  CanBeMovedToPlayer = false;
}

// `InFlight` holds bare pointers, so no object may go while it is still listed.
BaseProjectile::~BaseProjectile() { std::erase(InFlight, this); }

MovementController& BaseProjectile::Mover() { return _flight->Mover; }

// --- Launching

void BaseProjectile::Shoot(float speed, Vec3 angle, Vec3 direction, bool isBobber, Entity* exclude1, Entity* exclude2,
                           bool firstBlocks, bool canDrop, int piercing, bool canBeAddedToInventory) {
  Flight& flight = *_flight;
  flight.Exclude1 = Shooter = exclude1;
  flight.Exclude2 = exclude2;
  flight.FirstBlocks = firstBlocks;
  flight.Excludes.clear();
  // These are set before `Launch`, because it copies `Piercing` into the flight, `MarkColumn`
  // reads `CanDrop`, and the first step may already end the flight.
  Piercing = piercing;
  CanDrop = canDrop;
  CanBeAddedToInventory = canBeAddedToInventory;
  // Turns a pitch where down is positive into an elevation where up is positive: 30 (down) becomes
  // -30, and 330 (up) becomes 360 - 330 = 30.
  Launch(speed, (angle.x > 90 ? 360 : 0) - angle.x, isBobber ? angle.y : angle.y - 90, direction, isBobber);
}

bool BaseProjectile::ShootEntity(float speed, Vec3 start, Vec3 finish, Entity* exclude1, Entity* exclude2,
                                 bool firstBlocks) {
  // Solves the throwing parabola for the launch angle, with x the distance over the ground and s
  // the squared speed. The root has two solutions, a flat and a steep one, and the smaller angle
  // is taken. For speed 20 and a target 20 blocks away at the same height, s is 400, the root
  // about 348.6, and the angles are about 14.7 and 75.3 degrees, so it shoots at 14.7. `start`
  // serves only for aiming; the flight begins at `ItemPosition`.
  const Vec3 delta = finish - start, level(delta.x, 0, delta.z);
  const double x = glm::length(level), s = double(speed) * speed;
  const double under = s * s - GRAVITY * (GRAVITY * x * x + 2 * delta.y * s);
  // Negative means that no angle reaches the target at this speed. The negated test also refuses
  // NaN, and it comes before any state is changed.
  if (!(under >= 0)) return false;
  const double root = std::sqrt(under);
  // Also works for a target straight above or below.
  const float angle = float(std::min(std::atan2(s + root, GRAVITY * x), std::atan2(s - root, GRAVITY * x)));
  const Vec3 direction =
      Engine::Normalize(level) * std::cos(angle) + Vec3(0, std::copysign(std::sin(angle), delta.y), 0);
  Flight& flight = *_flight;
  flight.Exclude1 = Shooter = exclude1;
  flight.Exclude2 = exclude2;
  flight.FirstBlocks = firstBlocks;
  Launch(speed, Degrees(angle), Degrees(std::atan2(direction.x, direction.z)) - 90, direction, false);
  return true;
}

void BaseProjectile::Launch(float speed, float elevation, float yaw, Vec3 direction, bool isBobber) {
  OnGround = false;
  _view = GetItemGo();
  _view->Init(_container, Dimension, ItemPosition, *this, false, Direction::None, false);
  _view->Root.Position = ItemPosition;
  _view->Root.Rotation = Engine::FromEuler({0, yaw, 0});
  _view->MeshTr().Scale = MeshScale();
  _view->MeshTr().Rotation = Engine::FromEuler(MeshRotation());
  Flight& flight = *_flight;
  flight.Speed = speed;
  // A bobber looked up at 40 degrees starts at 30.
  flight.Elevation = isBobber ? elevation * BOBBER_ANGLE : elevation;
  // A bobber keeps the length of `direction` over the ground: with x 0.6 and z 0 it gets only 0.6
  // of the way that a normalised direction would give. The others cover the full way whatever the
  // height part of `direction` is.
  flight.Direction = isBobber ? direction : Engine::Normalize(Vec3(direction.x, 0, direction.z));
  flight.Gravity = isBobber ? BOBBER_GRAVITY : GRAVITY;
  flight.Start = ItemPosition;
  flight.PreviousBlock.reset();
  flight.PiercingLeft = Piercing;
  TravelTime = 0;
  // Needs an owner: a projectile that no `shared_ptr` holds yet makes `shared_from_this` throw, so
  // launching from a constructor is impossible.
  flight.Self = std::static_pointer_cast<BaseProjectile>(shared_from_this());
  // Cleared first, so that a second launch does not step twice in each frame.
  flight.Events.Clear();
  flight.Events.Add<&BaseProjectile::OnFrame>(_container.VantorEvents()->OnUpdate, this);
  flight.Events.Add<&BaseProjectile::OnEjectedGame>(_container.EjectedGame, this);
  InFlight.push_back(this);
  MarkColumn();
  // With no time passed the target is the start itself, so this tests the starting cell and
  // whoever stands in it before the first frame.
  if (!Step(0)) EndFlight();
}

Vec3 BaseProjectile::GetProjectileStep(float speed, float angle, Vec3 direction, double gravity, float travelTime) {
  // The place is computed from the whole time since the launch, not added up step by step, so the
  // curve does not depend on the frame rate. Speed 20 at 30 degrees with gravity 9.81 gives after
  // 1 s about 17.3 blocks over the ground and 10 - 4.9 = 5.1 blocks up.
  const float a = Radians(angle), level = std::cos(a) * speed * travelTime;
  return {level * direction.x, std::sin(a) * speed * travelTime - float(gravity * travelTime * travelTime / 2),
          level * direction.z};
}

// --- In flight

void BaseProjectile::OnFrame() {
  // Ending the flight lets go of `Self`, which may be the last owner; this keeps the object until
  // the method returns.
  const std::shared_ptr<DropableItem> alive = shared_from_this();
  const float delta = Engine::Time::Delta();
  const float fastest = _flight->Speed + _flight->Gravity * (TravelTime + delta);  // it may have fallen for long
  // At speed 25 after 1 s, a frame of 0.1 s gives a top speed of 35.8 and a way of 3.58 blocks,
  // hence 3 + 1 = 4 steps below 0.9 blocks each. The cap of 100 bounds the work of a very long
  // frame, and its steps may then be longer.
  const int steps = std::clamp(int(fastest * delta / LONGEST_STEP) + 1, 1, 100);
  try {
    for (int i = 0; i < steps; ++i)
      if (!Step(delta / float(steps))) return EndFlight();
  } catch (...) {  // disposed of, since it would throw again in every frame
    Core::DebugQel::LogCaught("A projectile's flight");
    Dispose();
  }
}

bool BaseProjectile::Step(float seconds) {
  // Handlers called in an earlier step may have disposed of it.
  if (_isDisposed || !_view) return false;
  Flight& flight = *_flight;
  TravelTime += seconds;
  // At the bottom of the world it ends without `Land` or `FallDown`, so no item is dropped from
  // here.
  if (_view->Root.Position.y <= 0) return Dispose(), false;

  const float a = Radians(flight.Elevation), rise = flight.Speed * std::sin(a) - flight.Gravity * TravelTime;
  // Tilts the model along the curve. Speed 20 at 30 degrees has after 1 s a rise of 10 - 9.81 =
  // 0.19 against 17.3 forwards, so it lies almost level. The lower bound keeps a shot straight up
  // from dividing by zero.
  const float slope = Degrees(std::atan(rise / std::max(flight.Speed * std::cos(a), 0.001f)));
  _view->MeshTr().Rotation = Engine::FromEuler(MeshRotation() + Vec3(0, 0, slope));
  const Vec3 way = GetProjectileStep(flight.Speed, flight.Elevation, flight.Direction, flight.Gravity, TravelTime);
  const Vec3 target = flight.Start + way, delta = target - _view->Root.Position;
  // A step without movement, such as the first one, has no direction; the old one stays.
  if (Engine::SquaredLength(delta) > 0) LastDirection = Engine::Normalize(delta);
  const Vec3 from = _view->Root.Position;
  // The move reaches the view through `Flight::Moved`, so afterwards the view's position tells how
  // far it really came.
  const InstantFlyResult moved = flight.Mover.InstantFly(delta, 1, LastDirection, 0, true);
  VoxelPtr holder = moved.ConstrainPtr;  // for a wall this is its block at the level of the ground in front
  if (const VoxelPtr above = holder.GetUp(); above.HasValue() && above.IsCollider()) holder = above;
  flight.Constrain = holder.WorldPos();
  const Vec3 lastTest = moved.LastTestPosition - Vec3(0, 0.5f, 0);
  const VoxelPtr voxel(*_container.World(), Dimension, RoundToV3i(lastTest));

  const ProcessPositionResultType verdict = ProcessPosition(voxel, target);
  // With `Break` the kind has settled the end itself, and nothing lands. `ReachedDestination` goes
  // on through the entity tests and then lands, even if the way is free.
  if (verdict == ProcessPositionResultType::Break || _isDisposed) return false;
  // Measured from the start: 6 squared blocks are about 2.45 blocks. `Exclude2` stays spared for
  // the whole flight.
  if (flight.FirstBlocks && Engine::SquaredLength(way) > SAFE_WAY) {
    flight.FirstBlocks = false;
    flight.Exclude1.Clear();  // and not what carries him, which may be as large as an elephant
  }
  // Entities are hit also where the flight only cuts the corner of a cell, however long the frame is.
  const Vec3 passed = _view->Root.Position - from;
  // A way of 0.85 blocks gives 8 + 1 = 9 points about 0.094 apart. The first lies past `from`, and
  // the last is the place reached.
  const int points = int(Engine::Length(passed) / BETWEEN_TESTS) + 1;
  for (int i = 1; i <= points; ++i) {
    const HitEntityResult hit = HitEntity(RoundToV3i(from + passed * (float(i) / float(points))));
    if (hit == HitEntityResult::FlyFinish || _isDisposed) return false;
    // `HitEntity` only reads this count. With `Piercing` 1 the first entity brings it to 0 and the
    // second one stops the flight.
    if (hit == HitEntityResult::EntityHit) --flight.PiercingLeft;
  }

  ItemPosition = _view->Root.Position;
  // The limit is 0.05 blocks, squared. Ending 0.04 short of the target still counts as free
  // flight, while 0.06 means that something held it up.
  const bool isFree = Engine::SquaredLength(target - ItemPosition) <= 0.0025f;
  if (isFree && verdict == ProcessPositionResultType::Continue) {
    SetItemGoPosition(target);
    ItemPosition = target;
    const Chunk2i column = BlockHelper::WorldToChunk2iPosition(RoundToV3i(target), Dimension);
    if (column != _chunk) {
      // `MarkColumn` works on `_chunk`, so it runs before and after the change: the old column
      // must be saved without the projectile and the new one with it.
      MarkColumn();
      _chunk = column;
      MarkColumn();
    }
    return true;
  }
  Land(holder, lastTest, target, CheckReachedDestination(voxel));
  return false;
}

void BaseProjectile::Land(const VoxelPtr& constrain, Vec3 lastTest, Vec3 target, bool hasArrived) {
  if (_view->Root.Position.y > TOP) {  // above the highest cell nothing would fall
    _view->Root.Position.y = TOP;
    return FallDown(Vec3(0));
  }
  const Vec3 seen = _view->Root.Position;
  // The last row before land that is not drawn yet stops it as a wall would.
  const VoxelPtr ahead(*_container.World(), Dimension, RoundToV3i(lastTest + LastDirection * 1.5f));
  // `FallDown` adds its direction to the position, so the item appears one block back along the
  // way it came, not in the land that is not drawn.
  if (!ahead.IsChunkRendered() || CheckIfNeedToBeDisposedWhenFinished(constrain)) return FallDown(-LastDirection);
  Vec3 place = lastTest;
  if (hasArrived) {
    const PositionKind kind = GetPossitionToUse(lastTest);
    // `Unconstrained` keeps the last tested point, `Final` takes the end of the step on the curve,
    // and `Constrained` takes the place where the view stopped.
    if (kind != PositionKind::Unconstrained) place = kind == PositionKind::Final ? target : seen;
  } else {
    const IWorld& world = *_container.World();
    const auto isSolid = [&](int y) {
      return world.GetBlock(Dimension, {RoundToV3i(lastTest).x, y, RoundToV3i(lastTest).z}).Block().IsCollider();
    };
    // Goes down to the first solid cell and then up to the first free one, so it ends on top of
    // the ground. From 70 over ground at 64 it stops at 64 and climbs to 65; from inside a wall
    // the way down is empty and it only climbs. Both loops stay within 0 and `TOP`.
    int y = std::clamp(RoundToV3i(lastTest).y, 0, TOP);
    while (y > 0 && !isSolid(y)) --y;
    while (y < TOP && isSolid(y)) ++y;
    place = {std::round(lastTest.x), float(y), std::round(lastTest.z)};
  }
  // All three positions are set before `OnFlyFinished`, because the kinds read them there.
  DestinationPos = place;
  SetItemGoPosition(place);
  ItemPosition = place;
  OnFlyFinished(hasArrived, nullptr, RoundToV3i(place));
}

BaseProjectile::HitEntityResult BaseProjectile::HitEntity(Vector3i block) {
  Flight& flight = *_flight;
  Quarvo::Chunk* chunk = _container.World()->GetChunk(Dimension, block);
  // Without a loaded chunk there is nobody to test, and the cell is not remembered, so it is tried
  // again at the next point.
  if (!chunk || flight.PreviousBlock == block) return HitEntityResult::None;
  flight.PreviousBlock = block;
  EnterBlock(block);
  // Entities are met by cell: their box is compared with this one around the cell, not with the
  // small body of the projectile.
  const Engine::Bounds box = Engine::Bounds::Around(ToV3(block), Vec3(1));
  // A handle whose entity is gone gives null, which matches no entity.
  const Entity *exclude1 = flight.Exclude1.Get(), *exclude2 = flight.Exclude2.Get();
  const auto meets = [&](Entity& entity) {
    return &entity != exclude1 && &entity != exclude2 && entity.RealBoundBox().Overlaps(box);
  };
  const auto stopsAt = [&](Entity& entity) {
    DestinationPos = ItemPosition = _view->Root.Position;
    OnFlyFinished(true, &entity, block);
    return HitEntityResult::FlyFinish;
  };
  // Players are tested before other entities, and they stop it whatever `PiercingLeft` says.
  for (PlayerMob* player : PlayerBodies(_container))
    if (!player->PlayerController().Deceased() && player->Dimension() == Dimension && meets(*player))
      return stopsAt(*player);
  const std::vector<Entity*> entities = chunk->Entities;  // a hit may change the list
  for (Entity* entity : entities) {
    if (!entity || entity->IsFallen() || !meets(*entity)) continue;
    if (std::ranges::count(flight.Excludes, EntityRef<>(entity))) continue;  // it was hit before, in another cell
    if (flight.PiercingLeft <= 0) return stopsAt(*entity);
    // Noted before the handlers run, so that one that throws does not lead to a second hit on the
    // same entity.
    flight.Excludes.emplace_back(entity);
    try {
      OnEntityHit.Raise(*entity);
    } catch (...) {  // it flies on
      Core::DebugQel::LogCaught("A projectile's hit");
    }
    return HitEntityResult::EntityHit;
  }
  return HitEntityResult::None;
}

void BaseProjectile::FallDown(Vec3 direction) {
  DropInstead(Quarvo::DropType::Fall, _view->Root.Position + direction, direction);
}

void BaseProjectile::DropInstead(Quarvo::DropType dropType, Vec3 position, Vec3 direction) {
  // Servers do not know of things that nobody may keep: there, an endless bow would fill the land with real arrows.
  if (CanDrop && (CanBeAddedToInventory || !RulesOf(_container).ServerDropsThings))
    _container.DropManager()->Drop(Dimension, position, shared_from_this(), dropType, {}, false, direction);
  // Reached also when nothing was dropped: the flight ends in either case.
  Dispose();
}

void BaseProjectile::MarkColumn() {
  // A projectile that can't drop is not saved, as `IsSavedWith` shows, so its column has not
  // changed.
  if (!CanDrop || !_container.World()) return;
  if (Quarvo::Chunk* column = _container.World()->GetChunk(_chunk)) column->SetIsChanged(true);
}

void BaseProjectile::LeaveList() {
  // Marks the column only when it was really listed, so a second call does nothing.
  if (std::erase(InFlight, this) > 0) MarkColumn();
}

void BaseProjectile::EndFlight() {
  LeaveList();
  _flight->Events.Clear();
  // Moved into a local variable so that the last reference goes at the end of the method, when no
  // member is needed any more.
  const std::shared_ptr<BaseProjectile> last = std::move(_flight->Self);
}

void BaseProjectile::OnEjectedGame() {
  const std::shared_ptr<DropableItem> alive = shared_from_this();
  LeaveWithColumn();
  EndFlight();
}

void BaseProjectile::Dispose() {
  // Unlike `shared_from_this`, this gives null and does not throw when nobody owns the object.
  const std::shared_ptr<DropableItem> alive = weak_from_this().lock();
  _flight->Events.Clear();
  LeaveList();
  DropableItem::Dispose();
  _flight->Self.reset();
}

void BaseProjectile::StayWhereItIs(bool isStuck) {
  if (!CanDrop) return Dispose();
  if (RulesOf(_container).ServerDecidesPickUps)  // the server keeps the item that can be picked up; this is only a copy
    return DropInstead(Quarvo::DropType::InstantPlace, ItemPosition, Vec3(0));
  // `Constrain` comes from the latest `Step`, so a stuck item has to be settled before another
  // step overwrites it.
  if (isStuck) SetArrowAnchor(_flight->Constrain);
  ItemPosition = _view->Root.Position;
  ItemRotation = Engine::ToEuler(_view->Root.Rotation);
  ItemMeshRotation = Engine::ToEuler(_view->MeshTr().Rotation);
  DropType = Quarvo::DropType::ProjectileStuckInBlock;
  // Undoes what the constructor set: from here on it is an ordinary lying item with an identity of
  // its own.
  CanBeMovedToPlayer = true;
  Guid = KitloCore::Guid::NewGuid();
  _chunk = BlockHelper::WorldToChunk2iPosition(RoundToV3i(ItemPosition), Dimension);
  UpdateCurrentChunk();
  // Moving to its chunk may have disposed of it, and then it must not be registered.
  if (!_isDisposed) _container.DropManager()->RegisterExistingItem(shared_from_this(), false);
}

// --- What most kinds do

BaseProjectile::ProcessPositionResultType BaseProjectile::ProcessPosition(const VoxelPtr&, Vec3) {
  return ProcessPositionResultType::Continue;
}
BaseProjectile::PositionKind BaseProjectile::GetPossitionToUse(Vec3) { return PositionKind::Unconstrained; }
bool BaseProjectile::CheckReachedDestination(const VoxelPtr& testPos) {
  return testPos.HasValue() && testPos.BlockData().ItemId() != ItemId::Void;
}
bool BaseProjectile::CheckIfNeedToBeDisposedWhenFinished(const VoxelPtr& position) {
  return !position.IsChunkRendered();
}
// Moves in flight and the final place both pass through here, so a kind that overrides it sees
// them all.
void BaseProjectile::SetItemGoPosition(Vec3 position) { _view->Root.Position = position; }
Core::Pooled<ItemGO> BaseProjectile::GetItemGo() { return _container.PoolManager()->Get<Quarvo::ItemGO>(); }

void BaseProjectile::OnFlyFinished(bool reachDestination, Entity* entity, Vector3i blockWorldPos) {
  OnFlyFinish.Raise(reachDestination, entity, blockWorldPos);
  // A handler may have disposed of it; then there is no position to report and no effect to show.
  if (_isDisposed) return;
  _container.DropManager()->DroppableItemPositionChanged(*this, false, true);
  IParticleManager* particles = _container.ParticleManager();
  if (particles && ItemId == ItemId::Egg) particles->ShowEggHit(ItemPosition);
  if (particles && ItemId == ItemId::Snowball) particles->ShowSnowballHit(ItemPosition);
}

}  // namespace Qel::Quarvo
