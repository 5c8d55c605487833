/*
 * Moves one body through the world of blocks: it turns a wish, or a given way, into short steps,
 * pushes each out of the walls, and keeps what lasts between frames in `_body`. Move() opens the
 * cells around the body with Attach(), lets MoveCircle() ask for the wished way, add gravity and
 * walk it with Advance(), and puts the cells back with Detach(). On the way CheckState(),
 * LeaveGround() and TouchGround() decide whether it swims, climbs, falls or stands. The new place
 * is then reported at once, or stashed until ConfirmMove() accepts it or restores the former
 * state. InstantFly() takes the same steps without wishes or gravity.
 */
#include "entities/movement/MovementController.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "entities/IMovable.h"
#include "entities/LivingCreature.h"
#include "entities/effects/IEffectManager.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/movement/Ladders.h"
#include "entities/movement/Wishes.h"
#include "entities/vehicles/Boat.h"
#include "helpers/game/BlockIds.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "kitlo/Utils.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

bool IsNewBlock(Vec3 a, Vec3 b) { return Vector3i(a.x, a.y, a.z) != Vector3i(b.x, b.y, b.z); }

// The corner of a wide body that goes first; straight on counts as to the East and North.
Dir9 CornerOf(Place way) {
  if (way.z < 0) return way.x < 0 ? Dir9::BackLeft : Dir9::BackRight;
  return way.x < 0 ? Dir9::ForwardLeft : Dir9::ForwardRight;
}

}  // namespace

// The casts yield null for a movable of another kind, so the code tests these pointers before it
// uses them. Being the player implies a set `_entity`, and later code casts `_creature` to
// PlayerMob on the strength of `_isPlayer`.
MovementController::MovementController(IMovable& movable, const MovementBaseData& baseData, IServiceLocator& container,
                                       bool isFat)
    : _container(container),
      _movable(movable),
      _entity(dynamic_cast<Entity*>(&movable)),
      _damageable(dynamic_cast<DamageableEntity*>(&movable)),
      _creature(dynamic_cast<LivingCreature*>(&movable)),
      _isPlayer(_entity && _entity->Id() == EntityId::Player),
      _baseData(baseData) {
  const Vec3 extents = movable.BoundBox().Extents();
  const float half = std::max(extents.x, extents.z);
  _collider.IsSquare = isFat;
  _collider.Height = extents.y * 2;
  // A round body is at most 0.96 wide, so that it still fits through a gap of one block. What is
  // cut off goes into the offset of the circle: with a half width of 0.7 the radius is 0.48 and
  // the offset (0.7 - 0.48) * 1.5 = 0.33. A square one keeps its full half width, and thus an
  // offset of 0.
  _collider.Radius = isFat ? half : std::min(0.48f, half);
  if (!_isPlayer) {
    _mainCircleOffset = (half - _collider.Radius) * 1.5f;  // a long body collides as a circle at its front
  } else if (IGameSettings* settings = _container.GameSettings()) {
    _autoJumpEnabled = settings->AutoJump();
    _subscriptions.Add<&MovementController::OnAutoJumpChanged>(settings->OnAutoJumpChange, this);
  }
}

MovementController::~MovementController() = default;

// --- Cursors

VoxelPtr MovementController::Find(const CellPlace& cell) const {
  IWorld* world = _container.World();
  return world ? cell.In(*world, _movable.Dimension()) : VoxelPtr();
}

// Nearly always these cells lie in one column.
Surroundings MovementController::Around() const {
  // The cell of the feet is looked up in the world, and a neighbour in the same chunk is then
  // reached by its index there. One outside that chunk, or any if the feet have no chunk, goes the
  // longer way through Find().
  const VoxelPtr feet = FeetPtr();
  auto find = [&](const CellPlace& cell) {
    const Vector3i local = cell.Pos - feet.ChunkPos().Pos;
    return cell.HasValue && feet.HasValue() && Quarvo::Chunk::IsInRange(local)
               ? VoxelPtr(*feet.Chunk(), Native::CellIndex(local.x, local.y, local.z))
               : Find(cell);
  };
  return {find(_body.Ground), feet, find(_body.Head), find(_body.LastMain)};
}

// Opens the cells stored in `_body` as pointers in `_around`, for the length of one operation.
// Whatever later calls Detach(), also by way of RaiseGroundedChanged(), needs this first: else old
// pointers would overwrite the stored cells. Fences() comes last, since it reads the ground from
// `_around`.
void MovementController::Attach() {
  _collider.World = _container.World();
  _collider.Dimension = _movable.Dimension();
  _delta = Engine::Time::Delta();
  _around = Around();
  _collider.Fences = Fences();
}

// Livestock that has come to stand on a fence gets down by itself, and a mount jumps over it.
FenceRule MovementController::Fences() const {
  if (!_entity) return FenceRule::AsTheyLook;
  // The class of the ground is asked, so the rule changes as soon as the animal stands on a fence:
  // were fences still walls to it then, it would be stuck up there.
  const bool isKept = SpawnManagerExtentions::IsLivestock(_entity->Id()) &&
                      !(_creature && _creature->HasPlayerDriver()) &&
                      _collider.Collisions.Of(_around.Ground.BlockData().ItemId()) != CollisionClass::Fence;
  return isKept ? FenceRule::Walls : FenceRule::HalfHigher;
}

// The counterpart of Attach(): writes the four cells back into `_body`, where they outlast the
// frame. It leaves `_around` as it is, so a move may call it halfway and go on.
void MovementController::Detach() {
  _body.Ground = _around.Ground;
  _body.Feet = _around.Feet;
  _body.Head = _around.Head;
  _body.LastMain = _around.LastMain;
}

// The movable holds its position in floats, the controller in doubles. If the float is still the
// one reported last, the move goes on from the exact place, and tiny steps are not lost to
// rounding. If it differs, somebody else has set the body down elsewhere, and the given position
// counts.
Place MovementController::Start(Vec3 position) { return position == _reported ? _exact : Place(position); }

// The old position must be read before anybody is told of the new one, or no change of block would
// be seen. `_exact` and `_reported` are set together, as Start() relies on the pair. A creature
// with a controller is told through that one instead of directly.
void MovementController::Report(Place position) {
  const Vec3 before = _movable.Position(), now = position;
  _exact = position;
  _reported = now;
  const bool isNew = IsNewBlock(before, now);
  if (ICreatureController* brains = _creature ? _creature->Controller() : nullptr)
    brains->Moved(now, isNew);
  else
    _movable.Moved(now, isNew);
}

void MovementController::RaiseGroundedChanged() {
  Detach();  // listeners use the block cursors, too
  // A listener that throws must not break off a move halfway, with the cells and the state of the
  // body half updated; so the exception is logged and the move goes on.
  try {
    _movable.GroundedChanged();
  } catch (...) {
    Core::DebugQel::LogCaught("GroundedChanged");
  }
}

Vec3 MovementController::ColliderPosition() const {
  return _movable.Position() + _body.LastForward * _mainCircleOffset;
}

bool MovementController::HasRoom(Vec3 position) const {
  // Works on a copy with the present world and dimension, so that it can be asked outside a move
  // without touching the collider. The fence rule is the one from the last Attach().
  BodyCollider body = _collider;
  body.World = _container.World();
  body.Dimension = _movable.Dimension();
  return body.HasRoom(position);
}

// Takes the position of the movable as it is, without a move, and finds cells and state anew.
// `LastMain` has to be set before CheckState(), which starts from it, and the ground is then taken
// from the feet found there. `FallTop` starts at this height, so that the way here does not count
// as a fall.
void MovementController::UpdateInPlace() {
  if (!_container.World()) return;
  Attach();
  const Place place = _exact = _reported = _movable.Position();
  const VoxelsQuad quad = _collider.Cast(place, _collider.Radius);
  _body.LastDirection = quad.QuadDir;
  _around.LastMain = quad.Main;
  CheckState(place.y);
  _around.Ground = _around.Feet.GetDown();
  _body.FallTop = place.y;
  _body.LastForward = Vec3(0);  // the front of a long body moves out from its middle, and so into no wall
  Detach();
}

// --- States and speeds

void MovementController::EnableRunning(bool enable) {
  if (_isPlayer) {
    // Sneaking wins over running for a player, who has to end it first. For other bodies running
    // simply replaces it.
    if (_body.Speed == SpeedKind::Sneaking) return;
    const IPlayerStats* stats = static_cast<PlayerMob*>(_creature)->PlayerController().PlayerStats();
    // Too little hunger turns the wish into its opposite instead of ignoring it, so a run already
    // under way ends here as well.
    if (enable && stats && stats->Hunger() < 6) enable = false;
  }
  if (enable)
    _body.Speed = SpeedKind::Run;
  else if (_body.Speed == SpeedKind::Run)
    _body.Speed = SpeedKind::Walk;
}

void MovementController::EnableSneaking(bool enable) {
  if (enable)
    _body.Speed = SpeedKind::Sneaking;
  else if (_body.Speed == SpeedKind::Sneaking)
    _body.Speed = SpeedKind::Walk;
}

// Whoever stops flying counts as on the ground even in mid-air. The next move finds nothing below
// him, and LeaveGround() makes him fall from there.
void MovementController::EnableFly(bool enable) {
  if (enable)
    _body.State = StateKind::Soar;
  else if (_body.State == StateKind::Soar)
    _body.State = StateKind::OnGround;
}

void MovementController::EnableEat(bool enable) {
  if (enable)
    _body.Hands = HandsState::Eat;
  else if (_body.Hands == HandsState::Eat)
    _body.Hands = HandsState::Other;
}

void MovementController::EnableShoot(bool enable) {
  if (enable)
    _body.Hands = HandsState::Shoot;
  else if (_body.Hands == HandsState::Shoot)
    _body.Hands = HandsState::Other;
}

// The order of the cases is their rank: swimming and flying come before the ground, soul sand
// before what the hands do, and the hands before sneaking and running. So whoever eats while he
// runs has the eating speed. A running creature with a lead knot gets its fixed speed before all
// this, and no cobweb slows it.
float MovementController::GetSpeed(const VoxelPtr& feetPtr, const VoxelPtr& headPtr) const {
  if (_body.Speed == SpeedKind::Run && _creature && _creature->LeadKnot) return 8;
  const ItemId feet = feetPtr.BlockData().ItemId();
  float speed = _baseData.WalkSpeed;
  if (_body.State == StateKind::Swimming) {
    speed = feet == ItemId::Flowing_Lava ? _baseData.LavaSpeed : _baseData.WaterSpeed;
    if (_body.Speed == SpeedKind::Sneaking) speed *= 0.5f;
    const IEffectManager* effects = _damageable ? _damageable->Effects() : nullptr;
    // The boost leads from the speed in the liquid towards that of walking: with 2 in water, 4 on
    // land and a boost of 0.5 it gives 3. Sneaking has halved the first of them before.
    if (effects) speed = std::lerp(speed, _baseData.WalkSpeed, effects->UnderwaterMovementSpeedBoost());
  } else if (_body.State == StateKind::Soar) {
    speed = _body.Speed == SpeedKind::Run ? _baseData.RunSpeed : _baseData.FlySpeed;
    if (_isPlayer && _body.Speed == SpeedKind::Run) speed = std::max(speed, _baseData.FlySpeed);
  } else if (_body.SoulSand && _creature && !_creature->Vehicle()) {
    speed = _baseData.WaterSpeed;
  } else if (_body.Surface == SurfaceKind::Ice && _entity && _entity->Id() == EntityId::Boat) {
    speed = Boat::IceSpeed;
  } else if (_body.Hands == HandsState::Shoot) {
    speed = _baseData.ShootingSpeed;
  } else if (_body.Hands == HandsState::Eat) {
    speed = _baseData.EatingSpeed;
  } else if (_body.Speed == SpeedKind::Sneaking) {
    speed = _baseData.SneakSpeed;
  } else if (_body.Speed == SpeedKind::Run) {
    speed = _baseData.RunSpeed;
  }
  const bool isInCobweb = feet == ItemId::Cobweb || headPtr.BlockData().ItemId() == ItemId::Cobweb;
  return isInCobweb && !(_entity && _entity->Id() == EntityId::Spider) ? speed * 0.15f : speed;
}

// Finds the cells of feet and head from `LastMain`, then the state that follows from them. Where
// the land is not loaded, cells and state stay as they were. Climbing is not ended here: Climb()
// does that once it finds no rung.
void MovementController::CheckState(double y) {
  VoxelPtr ptr = _around.LastMain;
  if (!ptr.HasValue()) return;
  // Rounding may leave a body a hair below the top of a block on which it stands; from 0.999 on
  // its feet count as in the cell above.
  if (y >= ptr.LocalY() + 0.999) ptr.GoUp();
  _around.Feet = ptr;
  // The height of the head above the floor of the feet's cell. A body of 1.8 at 64.5 has 1.8 + 0.5
  // - 0.001 = 2.299, so its head is two cells up, in 66. The small deduction keeps one of exactly
  // 2 blocks within two cells when it stands on a full block.
  const double top = _collider.Height + (y - ptr.LocalY()) - 0.001;
  if (top > 1) ptr.GoUp();
  if (top > 2) ptr.GoUp();
  _around.Head = ptr;
  // A flying player keeps his state in water and at ladders. The cells are already updated by
  // then, since others read them.
  if (_isPlayer && _body.State == StateKind::Soar) return;
  const BlockData feet = _isPlayer ? RungAt(_around.Feet) : _around.Feet.BlockData();
  if (IsLiquid(_around.AboveGround()) || IsLiquid(_around.Feet)) {
    _body.State = StateKind::Swimming;
  } else if (feet.ItemId() == ItemId::Vines || feet.ItemId() == ItemId::Ladder) {
    if (!_baseData.IsAbleToClimb) return;
    if (feet.ItemId() == ItemId::Vines) {
      // Vines carry a body only if the block on which they hang is not passable. So the cell
      // behind them is looked up on the side to which they are turned; without a hold there the
      // state stays as it is.
      VoxelPtr behind = _around.Feet;
      switch (feet.OverlayDirection()) {
        case Direction::South:
          behind.GoBack();
          break;
        case Direction::East:
          behind.GoRight();
          break;
        case Direction::North:
          behind.GoForward();
          break;
        case Direction::West:
          behind.GoLeft();
          break;
        default:
          break;
      }
      if (_collider.Collisions.Of(behind.BlockData().ItemId()) == CollisionClass::Passable) return;
    }
    _body.State = StateKind::Climb;
  } else if (_body.State == StateKind::Swimming) {
    _body.State = StateKind::OnGround;
  }
}

void MovementController::CheckSurfaceState() {
  _body.Surface = SurfaceKind::Usual;
  // In the air the flag `SoulSand` keeps its last value, for it is set further down: whoever jumps
  // off such ground stays slow until he stands on another. `Surface` by contrast is usual as soon
  // as he leaves the ground.
  if (_body.State != StateKind::OnGround) return;
  const BlockData ground = _around.Ground.BlockData();
  // A slope counts as the block of which it is made, so that one of ice is as slippery as the full
  // block. Ice needs air at the feet: whatever lies on it ends the sliding.
  uint8_t decor = ground.DecorId();
  const ItemId id = ConvertSlopeIdToDefaultId(ground.ItemId(), decor);
  _body.SoulSand = id == ItemId::Slime || id == ItemId::Soul_Sand_Block;
  if (_body.SoulSand)
    _body.Surface = SurfaceKind::SoulSand;
  else if ((id == ItemId::Ice || id == ItemId::Packed_Ice) && _around.Feet.BlockData().ItemId() == ItemId::Air)
    _body.Surface = SurfaceKind::Ice;
}

bool MovementController::IsHeadInWater() const {
  const VoxelPtr head = HeadPtr();
  // A head pressed into a solid block while the feet are in water counts as under water, too:
  // there is no air for it.
  return head.BlockData().ItemId() == ItemId::Flowing_Water ||
         (FeetPtr().BlockData().ItemId() == ItemId::Flowing_Water && head.IsCollider());
}

bool MovementController::IsHeadInLava() const { return HeadPtr().BlockData().ItemId() == ItemId::Flowing_Lava; }

// Riders duck under low ceilings: only a block at their seat chokes them. What they ride counts as high as both. A boat
// that turns in a narrow ditch swings its seats into the banks, though their heads are in the open air.
bool MovementController::SuffocatingInSolid(const VoxelPtr& ptr) const {
  if (_creature && _creature->IsInBoat()) return false;
  const bool isRide = _creature && (_creature->Vehicle() || _creature->HasPlayerDriver());
  const BlockData head = (isRide ? FeetPtr() : ptr).BlockData();
  return _collider.Collisions.Of(head.ItemId()) == CollisionClass::Solid && SuffocatingBlock(head.ItemId()) &&
         head.HeightRaw() >= 8;
}

bool MovementController::SuffocatingInLiquid(const VoxelPtr& ptr) const {
  const BlockData head = ptr.BlockData();
  // Lava chokes everybody, and bodies without a controller are choked by nothing else here. For
  // the others it depends on their native block: water chokes those not at home in it, and air, as
  // a block that lets light through, those not at home in air, such as a fish on land.
  if (!ptr.HasValue() || head.HeightRaw() < 8) return false;
  if (head.ItemId() == ItemId::Flowing_Lava) return true;
  const ICreatureController* brains = _creature ? _creature->Controller() : nullptr;
  if (!brains) return false;
  return (head.ItemId() == ItemId::Flowing_Water && brains->NativeBlock() != ItemId::Flowing_Water) ||
         (head.Block().IsTransparentForLight() && head.ItemId() != ItemId::Flowing_Water &&
          brains->NativeBlock() != ItemId::Air);
}

// --- Up and down

Vec3 MovementController::DesiredMove(Place center) {
  // Gathers what the rules of wishing need to know and lets them work out the way for this frame.
  // They get `_body` itself and may change it, as when Climb() finds no more rungs and puts the
  // body on the ground. Surface and cells must therefore be up to date before, and gravity comes
  // after.
  const IEffectManager* effects = _damageable ? _damageable->Effects() : nullptr;
  const EntityId id = _entity ? _entity->Id() : EntityId::NotSet;
  const bool isFish = id == EntityId::PeacefulFish || id == EntityId::AggressiveFish;
  const ICreatureController* brains = _creature ? _creature->Controller() : nullptr;
  const Wishes wishes{.Data = _data,
                      .Base = _baseData,
                      .Around = _around,
                      .Is = {.IsPlayer = _isPlayer,
                             .IsBoat = id == EntityId::Boat,
                             .IsWitch = id == EntityId::Witch,
                             .Sinks = id == EntityId::IronGolem || isFish || id == EntityId::PrimedTNT,
                             .IsHeavy = id == EntityId::IronGolem || isFish,
                             .CanFlyInWater = brains && brains->CanFlyInWater(),
                             .IsCinematic = _isPlayer && _container.GameSettings()->CinematographicCameraMode()},
                      .Speed = (effects ? effects->AccumulatedSpeedBoost() : 1) * GetSpeed(_around.Feet, _around.Head) *
                               _data.RunSpeedUp,
                      .AgentHeight = _collider.Height,
                      .Delta = _delta,
                      .LookDirection = [this] {
                        // The cast holds for a player only, so the look direction must not be
                        // asked for any other body.
                        CameraController* camera = static_cast<PlayerMob*>(_creature)->PlayerController().Camera();
                        return camera ? camera->LookDirection() : _data.Forward;
                      }};
  return wishes.Get(_body, center);
}

void MovementController::ApplyGravity(Vec3& way, double y) {
  switch (_body.State) {
    case StateKind::Soar:
    case StateKind::Climb:
      // Flying and climbing wipe out the fall speed, so that whoever lets go starts to fall from
      // rest. Otherwise the speed from before would come back.
      _body.FallSpeed = 0;
      break;
    case StateKind::Jump:
    case StateKind::Falling: {
      const bool isInCobweb =
          _around.Feet.BlockData().ItemId() == ItemId::Cobweb || _around.Head.BlockData().ItemId() == ItemId::Cobweb;
      if (isInCobweb) {
        // A cobweb lets the body sink by one block per second, and ends a jump that is still
        // rising. The fall is counted anew from the present height, so what lay above the web no
        // longer adds to the landing.
        _body.FallSpeed = 1;
        _body.FallTop = y;
        way.y -= _delta;
      } else {
        way.y -= float(Fall(_body.FallSpeed, _delta));
      }
      break;
    }
    case StateKind::OnGround: {  // a tiny step down, so that a body that stands still notices when its ground goes
      // The ground height is measured from the floor of the cell below the feet. If the body has
      // sunk to the floor of that cell or below it, as at y = 64 with the ground cell 64, the next
      // lower one is needed.
      if (y <= _around.Ground.LocalY()) _around.Ground.GoDown();
      if (!_around.Ground.HasValue()) break;
      const double ground =
          _collider.MakeColumns(0).FindGroundHeight(_around.Ground, {_data.Position.x, y, _data.Position.z}) +
          _around.Ground.LocalY();
      if (y > ground) way.y -= 0.001f;
      break;
    }
    case StateKind::Swimming:
      break;
  }
}

void MovementController::Jump(float jumpIncrease) {
  // The exchange must stand first: it notes the key as pressed even if nobody can jump now, and
  // StepFromLiquid() reads that in the water. While the key is noted as pressed, further calls
  // start no second jump.
  if (std::exchange(_body.JumpPressed, true) || _body.State != StateKind::OnGround) return;
  const IEffectManager* effects = _damageable ? _damageable->Effects() : nullptr;
  _body.State = StateKind::Jump;
  // Fall speeds count downwards, so a jump is a negative one. A boost of 1 makes it -7.4 * 1.3 =
  // -9.62.
  _body.FallSpeed = -7.4f * jumpIncrease * (1 + 0.3f * (effects ? effects->JumpBoost() : 0));
  Attach();
  RaiseGroundedChanged();
  if (ISoundManager* sounds = _isPlayer ? _container.SoundsManager() : nullptr) sounds->PlayJump(ColliderPosition());
}

bool MovementController::IsSlime(const VoxelPtr& ground) {
  using enum KitloCore::ItemId;
  const ItemId id = ground.BlockData().ItemId();
  if (id == Slime) return true;
  static constexpr ItemId THIN[] = {Carpet,
                                    Stone_Pressure_Plate,
                                    Wooden_Pressure_Plate,
                                    Weighted_Pressure_Plate_Light,
                                    Weighted_Pressure_Plate_Heavy,
                                    Redstone_Repeater_inactive,
                                    Redstone_Repeater_active,
                                    Redstone_Comparator,
                                    Wooden_Trapdoor,
                                    Iron_Trapdoor};
  // Thin things that lie on slime do not hide it: then the block below them decides.
  return (IsRail(id) || std::ranges::count(THIN, id)) && ground.GetDown().BlockData().ItemId() == Slime;
}

// `overshoot`: how far below the ground the frame would have ended. Without it a landing would be harder in a longer
// one.
void MovementController::Land(double overshoot) {
  if (_body.FallSpeed > 0) {
    // The speed at the ground instead of that at the end of the frame: the square of the speed
    // shrinks in proportion to the height that was too much. With a speed of 10 and an overshoot
    // of 0.5 it is the root of 100 - 20, about 8.94. The hardest landing of the move counts.
    const double squared = double(_body.FallSpeed) * _body.FallSpeed - 40 * std::max(overshoot, 0.0);
    _landingSpeed = std::max(_landingSpeed, float(std::sqrt(std::max(squared, 0.0))));
  }
  _body.FallSpeed = 0;
  if (_body.State == StateKind::Jump) {
    _body.State = StateKind::OnGround;
  } else if (_body.State == StateKind::Falling) {
    _body.State = StateKind::OnGround;
    RaiseGroundedChanged();
  }
}

float MovementController::GetBounceMultiplier() const {
  if (OnSlime()) return 0.9f;
  return GroundPtr().BlockData().ItemId() == ItemId::Bed ? 0.66f : 0;
}

// Throws a body that has just landed up again, with a share of its landing speed: 10 becomes 9 on
// slime and 6.6 on a bed. As each bounce is weaker, the lower limit of 0.5 brings it to rest in
// the end. It raises an event that stores the cells, so they must be attached.
void MovementController::Bounce() {
  if (!_baseData.CanBouncing || _body.State != StateKind::OnGround || _landingSpeed <= 0.5f) return;
  if (_isPlayer && _body.Speed == SpeedKind::Sneaking) return;
  const float share = GetBounceMultiplier();
  if (share == 0) return;
  _body.State = StateKind::Jump;
  _body.FallSpeed = -_landingSpeed * share;
  RaiseGroundedChanged();
}

// --- The move

constexpr float STEP_ON_LAND = 1.252f;  // blocks, and so high above the surface a bank may be
constexpr float LOW_STEP = 0.51f;       // without automatic jumps
constexpr float STEP_IN_THE_AIR = 0.05f;

// Players who hold jump, what they ride, villagers and golems get out of pools with a rim. Everybody else needs a level
// bank, so that ditches serve as fences.
float MovementController::StepFromLiquid(Place center) const {
  constexpr float FROM_FEET = 1.65f;
  const EntityId id = _entity ? _entity->Id() : EntityId::NotSet;
  if (id == EntityId::Boat) return 0.05f;
  bool climbs = SpawnManagerExtentions::IsTrader(id) || (_creature && _creature->HasPlayerDriver());
  if (_isPlayer) climbs = _body.JumpPressed;
  if (id == EntityId::IronGolem)  // it cannot swim, and streams carry it away
    climbs =
        CurrentOf(_around.Stream()) == Vec3(0) && _collider.SupportBelow(center, 0) >= center.y - BodyCollider::GAP;
  if (!climbs) return FROM_FEET;
  const double surface = SurfaceAbove(_around.Feet);
  const bool isDiving = center.y + _collider.Height <= surface;
  // The step is measured from the feet, the bank from the surface, hence the difference. With the
  // feet at 63.5 and the surface at 64.9 it is 64.9 + 1.252 - 63.5 = 2.652. A body wholly under
  // water gets no such help, or it could rise along a wall from the depth.
  return isDiving ? FROM_FEET : std::max(FROM_FEET, float(surface + STEP_ON_LAND - center.y));
}

float MovementController::StepUpBase(Place center) const {
  if (_around.Head.HasValue() && _around.Head.LocalY() >= 126) return 0.05f;
  switch (_body.State) {
    case StateKind::Jump:
    case StateKind::Falling:
      return STEP_IN_THE_AIR;
    case StateKind::Swimming:
      return StepFromLiquid(center);
    case StateKind::Climb:  // nobody can jump there, and a hatch lies a whole block above the last rung
      return STEP_ON_LAND;
    default:
      break;
  }
  // Whoever walks backwards or sneaks does not climb whole blocks by himself, but half ones remain
  // possible, since the low step is a little more than 0.5.
  const bool isAutoJump = _autoJumpEnabled && _data.Input.y >= 0 && _body.Speed != SpeedKind::Sneaking;
  return isAutoJump ? STEP_ON_LAND : LOW_STEP;
}

// A ceiling ends the way up, and a wall ends running.
void MovementController::Feel(const Footing& footing) {
  if (footing.HitCeiling && _body.FallSpeed < 0) _body.FallSpeed = 0.001f;
  if (footing.HitWall && _isPlayer) EnableRunning(false);
}

Footing MovementController::Push(VoxelsQuad& quad, Place before, Place& position, float maxStepUp) {
  const bool isSneaking = _body.Speed == SpeedKind::Sneaking;
  // The square body is pushed by way of the place from which it comes, the round one by the
  // columns around it. Both change `position` itself, and what they hit reaches the state through
  // Feel().
  const Footing footing = _collider.IsSquare ? _collider.PushSquare(quad.Main, before, position, maxStepUp, isSneaking)
                                             : _collider.PushCircle(quad, position, maxStepUp, _data.Position.y);
  Feel(footing);
  return footing;
}

// Whether the body falls from a low step, as from a block to a slab.
bool MovementController::IsOnSmallDrop(Place center) const {
  return _body.State == StateKind::Falling && _collider.IsHeldAt({center.x, _body.FallTop, center.z});
}

// A given `move` replaces the body's own wish and is carried out even in a frame without duration;
// a wish needs time to pass. The landing speed starts at 0, for Bounce() must see the landings of
// this move alone.
void MovementController::Move(const MovementUpdateData& data, const Vec3* move, bool needConfirm) {
  if (!_container.World()) return;
  Attach();
  _data = data;
  _landingSpeed = 0;
  if (_delta > 0 || move) MoveCircle(move, needConfirm);
  Detach();
}

// A move, cut into steps that are too short to miss a wall.
struct MovementController::Walk {
  Place Offset;       // from the body to the circle that walks
  Place Center;       // of that circle
  double Ground = 0;  // the height at which the body was last carried
  Place Step;
  float StepTime = 0;  // s
  int StepsLeft = 0;   // after this one
  float StepUp = 0;    // how high a level step may lead
  // While he sneaks by his own will; a given move may push him over an edge.
  bool IsHeldAtEdges = false;
};

// Whoever jumps before a low passage, such as a doorway with a carpet, goes in with his head down. Its floor may be as
// high as he could have stepped from where he jumped.
void MovementController::DuckBelowLintel(Walk& walk, Place& wished, Place& next, VoxelsQuad& quad, Footing& footing) {
  if (!_isPlayer || _body.State != StateKind::Jump || walk.Step.y <= 0) return;
  const auto push = [&](Place& place, VoxelsQuad& around) {
    around = _collider.Cast(place, _collider.Radius + float(BodyCollider::GAP));
    // During a jump `FallTop` still is the height from which he jumped, unless a cobweb has reset
    // it. From 64, and now at 64.3, the floor may lie 64 + 0.51 - 64.3 = 0.21 higher.
    const float stepUp = std::max(STEP_IN_THE_AIR, float(_body.FallTop + LOW_STEP - place.y));
    return _collider.PushCircle(around, place, stepUp, _data.Position.y);
  };
  const auto left = [&](Place place) { return std::hypot(place.x - wished.x, place.z - wished.z); };
  // Tries the step twice on copies, as wished and at the present height, and compares how far each
  // ends from the wished place. Ducking must gain more than the gap on both the actual and the
  // high result; if he gets over the obstacle anyway, he keeps his jump. The trials do not call
  // Feel(), so a rejected one leaves no trace.
  Place high = wished, low(wished.x, walk.Center.y, wished.z);
  VoxelsQuad above, below;
  push(high, above);
  const Footing level = push(low, below);
  if (left(low) + BodyCollider::GAP >= std::min(left(next), left(high))) return;
  // Place, columns and footing belong together, since Advance() goes on with them. The jump ends
  // here, too: without a level step the remaining ones would lift his head into the lintel again.
  wished.y = walk.Center.y;
  next = low;
  quad = below;
  footing = level;
  walk.Step.y = 0;
  _body.FallSpeed = 0.001f;
}

// One step of a walk. False: the loaded land ends here for now.
bool MovementController::Advance(Walk& walk) {
  Place wished = walk.Center + walk.Step;
  const bool isHeld = walk.IsHeldAtEdges && (_body.State == StateKind::OnGround || IsOnSmallDrop(walk.Center)) &&
                      _collider.IsHeldAt(walk.Center);
  if (isHeld) wished = _collider.HoldAtEdge(walk.Center, wished);
  Place next = wished;
  VoxelsQuad quad = _collider.Cast(next, _collider.IsSquare ? 0 : _collider.Radius + float(BodyCollider::GAP));
  if (_collider.IsSquare) {
    // The cast of a square body covers just its middle. So its leading corner is looked up as
    // well, lest it enter land that is not loaded.
    const float r = _collider.Radius;
    const Place corner = next + Place(walk.Step.x < 0 ? -r : r, 0, walk.Step.z < 0 ? -r : r);
    if (!_collider.Cast(corner, 0).Main.HasValue()) return false;
    quad.QuadDir = CornerOf(walk.Step);
  }
  if (!quad.Main.HasValue()) return false;
  // The place to be pushed already includes the vertical part of the step, the limit does not.
  // With a limit of 0.51 and a step of -0.1 it is 0.61 from the lowered feet, and so the same
  // height as before.
  const float maxStepUp = walk.StepUp - float(walk.Step.y);
  Footing footing = Push(quad, walk.Center, next, maxStepUp);
  if (footing.HitWall) DuckBelowLintel(walk, wished, next, quad, footing);
  if (isHeld && !_collider.IsHeldAt(next)) {  // a wall beside a low step would push him over the edge
    next = {walk.Center.x, wished.y, walk.Center.z};
    quad = _collider.Cast(next, _collider.Radius);
    if (!quad.Main.HasValue()) return false;
    footing = Push(quad, walk.Center, next, maxStepUp);
  }
  walk.Center = next;
  _around.Ground = footing.Ground;
  _body.LastDirection = quad.QuadDir;
  _around.LastMain = quad.Main;
  if (_mainCircleOffset > 0 && _data.Input.x != 0) {  // the back of a long body
    // The offset leads from the body to the front circle, so twice that back lies its mirror image
    // at the rear: for a body at 10 with an offset of 0.33 the circles are at 10.33 and 9.67.
    Place rear = wished - 2.0 * walk.Offset;
    VoxelsQuad rearQuad = _collider.Cast(rear, _collider.Radius);
    if (!rearQuad.Main.HasValue()) return false;
    Feel(_collider.PushCircle(rearQuad, rear, maxStepUp, _data.Position.y));
    walk.Center = rear + 2.0 * walk.Offset;
  }
  // Has to follow the new `LastMain` and precede the comparison below, because whether the body
  // swims or climbs decides what leaving or touching the ground means. If the wished height equals
  // that of the footing, neither happens.
  CheckState(walk.Center.y);
  if (wished.y > footing.Highest)
    LeaveGround(walk, wished);
  else if (wished.y < footing.Highest)
    TouchGround(walk, wished.y, footing.Highest);
  return true;
}

void MovementController::LeaveGround(Walk& walk, Place wished) {
  if (_mainCircleOffset > 0) {  // its front hangs over an edge, but does the body itself?
    const double support = _collider.SupportBelow(wished - walk.Offset, walk.Step.y);
    if (support >= wished.y) {
      walk.Center.y = support;
      if (walk.Step.y < 0) TouchGround(walk, wished.y, support);
      return;
    }
  }
  // Swimming, climbing, flying and falling bodies go on as they are. A jump turns into a fall once
  // its step no longer rises, and its peak is then the top of the fall; from an edge it is the
  // height that last carried the body.
  const bool isAtEdge = _body.State == StateKind::OnGround;
  if (!isAtEdge && (_body.State != StateKind::Jump || walk.Step.y > 0)) return;
  _body.FallTop = isAtEdge ? walk.Ground : walk.Center.y;
  _body.State = StateKind::Falling;
  // Who runs down steps would miss the next one if he began to fall only in the next frame.
  if (isAtEdge && walk.StepsLeft > 0)
    walk.Step.y -= Fall(_body.FallSpeed, walk.StepTime * float(walk.StepsLeft)) / walk.StepsLeft;
  RaiseGroundedChanged();
}

void MovementController::TouchGround(Walk& walk, double wished, double ground) {
  // The remaining steps would have led still deeper, so they count as well. With the ground at 64,
  // a wished height of 63.9 and two more steps of -0.2 it is 0.1 + 0.4 = 0.5.
  const double overshoot = ground - wished - walk.Step.y * walk.StepsLeft;
  // Must come before Land(), which ends the state Falling. A landing not yet collected gives way
  // only to one from a greater height.
  if (_body.State == StateKind::Falling && (!_landing || _landing->Height < _body.FallTop - ground))
    _landing = Landing{float(_body.FallTop - ground), _around.Ground.BlockData().ItemId(), IsSlime(_around.Ground)};
  Land(overshoot);
  walk.Ground = ground;
  // The rest of the walk stays level instead of pressing into the ground at each step; a way up is
  // kept.
  walk.Step.y = std::max(walk.Step.y, 0.0);
}

void MovementController::MoveCircle(const Vec3* move, bool needConfirm) {
  _stash.reset();
  // A copy from before any change, for ConfirmMove() to restore if the move is refused. A move
  // still waiting for its answer is dropped by the reset above.
  const BodyState before = _body;
  const Place start = Start(_data.Position);
  const bool isBackwards = _data.Input.y < 0;
  // A long body has no front before the land around is drawn: that counts as walls until then, and it could not turn.
  const bool isDrawn = !_around.Feet.HasValue() || _around.Feet.IsChunkRendered();
  const Vec3 forward = isDrawn ? _data.Forward : Vec3(0);
  // Whoever walks backwards collides with his rear, so the circle changes to the end that goes
  // first.
  Place offset = Place(forward) * double(isBackwards ? -_mainCircleOffset : _mainCircleOffset);
  Place center = start + offset;
  if (!_around.Ground.HasValue()) {
    VoxelsQuad quad = _collider.Cast(center, _collider.Radius);
    if (!quad.Main.HasValue()) return;
    // Finds the ground with a copy, since the body itself shall not move yet. Without loaded land
    // the frame ends here, and nothing is reported.
    Place probe = center;
    const Footing footing = _collider.PushCircle(quad, probe, 0.51f, _data.Position.y);
    Feel(footing);
    _around.Ground = footing.Ground;
    if (!_around.Ground.HasValue()) return;
    _body.LastDirection = quad.QuadDir;
    _around.LastMain = quad.Main;
    CheckState(center.y);
  }
  // Comes before the wish, whose speed depends on the surface. Gravity comes after it, as it adds
  // to the height of the way, and it applies to a given move as well.
  CheckSurfaceState();
  Vec3 way = move ? *move : DesiredMove(center);
  ApplyGravity(way, start.y);

  if (_mainCircleOffset > 0 && forward != _body.LastForward) {  // the circle swings round with the body
    const Vec3 turn = glm::abs(forward - _body.LastForward);
    if (turn.x > 0.001f || turn.z > 0.001f) {
      // Without this the front would jump to its new place and might end in a wall. Instead it
      // walks there from the old one: on a turn from +z to +x with an offset of 0.33 the way gains
      // 0.33 in x and loses 0.33 in z. The body's place is later found with the new offset.
      const Place old = start + Place(_body.LastForward) * double(_mainCircleOffset);
      way = Vec3(center + Place(way) - old);
      center = old;
    }
  }
  _body.LastForward = forward;
  if (way == Vec3(0)) {
    _body.PrevVelocity = Vec3(0);
    // Even a body at rest may be flooded or lose its ladder. Its place is reported at once,
    // without a stash, so there is nothing to confirm.
    CheckState(start.y);
    Detach();
    Report(start);
    return;
  }

  const float longest = std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)});
  const bool isSneaking = _body.Speed == SpeedKind::Sneaking;
  const float stepLength = _creature && _creature->CanSoar() ? 0.15f
                           : isSneaking                      ? _collider.Radius / 6
                                                             : _collider.Radius * 0.5f;
  // The added 1 yields at least one step and keeps each shorter than the limit on every axis. A
  // radius of 0.3 allows 0.15, so a way of 0.4 takes int(2.67) + 1 = 3 steps. Sneaking takes finer
  // ones, to stop close to the edge.
  const int count = int(longest / stepLength) + 1;
  Walk walk{.Offset = offset, .Center = center, .Ground = start.y, .Step = Place(way) / double(count)};
  walk.StepTime = _delta / float(count);
  walk.StepUp = StepUpBase(center);
  walk.IsHeldAtEdges = isSneaking && !move;
  // If the loaded land ends, the walk breaks off, and the body keeps the place it has reached.
  for (walk.StepsLeft = count - 1; walk.StepsLeft >= 0 && Advance(walk); --walk.StepsLeft) {
  }
  center = walk.Center;
  // A fall keeps its highest point, and a jump the height where it began, which DuckBelowLintel()
  // needs. In the other states the top follows the body, so that a later fall is measured from
  // there.
  if (_body.State == StateKind::Falling)
    _body.FallTop = std::max(_body.FallTop, center.y);
  else if (_body.State != StateKind::Jump)
    _body.FallTop = center.y;

  const Place place = center - offset;
  // Taken from the way really covered, not from the wished one, so a wall shows in it. A given
  // move may come in a frame of length 0, by which nothing can be divided.
  if (_delta > 0) _body.PrevVelocity = Vec3((place - start) / double(_delta));
  Detach();
  if (needConfirm) {
    // The body already has its new state, but the movable has heard nothing yet. The landing speed
    // goes along for the bounce, which waits for the answer.
    _stash = MoveDataStash{before, place, _data.Position, _landingSpeed};
  } else {
    Report(place);
    Bounce();
  }
}

bool MovementController::PositionWillChange(Vec3& newPos) const {
  if (!_stash) return false;
  // Filled in whenever a move waits, even if the result is false because the body stays within its
  // block.
  newPos = _stash->NewPos;
  return IsNewBlock(_stash->PrevPos, newPos);
}

void MovementController::ConfirmMove(bool confirmed) {
  // Emptied first, so that a second answer to the same move does nothing. A refusal brings back
  // the whole earlier state, with its fall speed and cells.
  const std::optional<MoveDataStash> stash = std::exchange(_stash, {});
  if (!stash) return;
  if (!confirmed) {
    _body = stash->Before;
    return;
  }
  // Bounce() may raise an event that stores the cells, so they are opened again from the accepted
  // state.
  Attach();
  _landingSpeed = stash->LastFallSpeed;
  Report(stash->NewPos);
  Bounce();
}

InstantFlyResult MovementController::InstantFly(Vec3 velocity, float force, Vec3 forward, float maxStepUp,
                                                bool stopOnCollide) {
  if (!_container.World()) return {};
  Attach();
  const Place way = Place(velocity) * double(force);
  const double longest = std::max({std::abs(way.x), std::abs(way.y), std::abs(way.z)});
  // An infinite way has no number of steps, and its conversion to an integer would be undefined.
  if (!std::isfinite(longest)) return {};
  const int count = int(longest / std::min(_collider.Radius, 0.48f)) + 1;  // steps too short to pass through a wall
  const Place step = way / double(count), offset = Place(forward) * double(_mainCircleOffset);
  Place center = Start(_movable.Position()) + offset, test = center;
  // Push() passes this height to the collider; without it the one of the last ordinary move would
  // be used.
  _data.Position = center;
  InstantFlyResult result;
  for (int i = 0; i < count; ++i) {
    test = center + step;
    Place next = test;
    VoxelsQuad quad = _collider.Cast(next, _collider.IsSquare ? 0 : _collider.Radius);
    if (!quad.Main.HasValue()) break;
    const Footing footing = Push(quad, center, next, maxStepUp);
    center = next;
    _around.Ground = footing.Ground;
    _around.LastMain = quad.Main;
    _body.LastDirection = quad.QuadDir;
    // Any correction by the push counts as a hit, even a small step up. The body stays where it
    // was pushed to, while `test` keeps the place it was meant to reach, which the caller gets as
    // the last tested position.
    if (stopOnCollide && next != test) {
      result.ConstrainPtr = footing.Constrain;
      break;
    }
    CheckState(center.y);
  }
  if (_body.State != StateKind::Soar) {
    // A fall that began higher up keeps its top; otherwise it starts at the end of the flight.
    // Apart from flying bodies, whatever was moved this way falls afterwards, and the next
    // ordinary move finds out whether something carries it.
    if (_body.State != StateKind::Falling || center.y > _body.FallTop) _body.FallTop = center.y;
    _body.State = StateKind::Falling;
  }
  Detach();
  result.LastTestPosition = test - offset;
  Report(center - offset);
  return result;
}

}  // namespace Qel::Quarvo
