/*
 * Moves a one-seat cart along rails, and off them, in fixed steps of a thirtieth of a second,
 * whatever the frame rate. Once a frame, the first cart whose OnUpdate() runs steps all carts. A
 * step reads the blocks around, derives speed and direction from rail, rider and slope, and ends
 * in SetPosition(), where walls, boarding and collisions are settled. _cartPosition is the place
 * that movement reckons with; the position of the entity lies slightly above it. A pressed
 * detector rail has to be released when the cart leaves it, dies or goes to the pool.
 */
#include "entities/vehicles/Cart.h"

#include <algorithm>
#include <cmath>

#include "blocks/Block.h"
#include "building/kinds/BlockRail.h"
#include "engine/frame/Time.h"
#include "engine/scene/Transform.h"
#include "entities/CreatureInfo.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/LivingCreature.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/damage/DamageController.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerMob.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IRedstoneManager.h"
#include "shell/records/EntityData.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/NearColumns.h"

namespace Qel::Quarvo {

using Engine::Normalize;
using Engine::SquaredLength;
using Engine::Vec2;
using Engine::Vec3;

namespace {

// A long frame counts as 0.1 s, so it brings about three steps at most and the cart does not leap
// after a stall.
constexpr float STEP = 1.0f / 30, LONGEST_FRAME = 0.1f;  // s
// Added whole in each step, not scaled by its length: after three steps without support a cart
// that started at rest falls at 6 blocks a second.
constexpr Vec3 GRAVITY(0, -2, 0);
constexpr float PUSHED = 2.5f;                       // how many times faster an empty cart starts
constexpr float TAKES_ABOARD = 1;                    // blocks a second; a slower cart waits for whoever boards it
constexpr float ON_RAIL = 0.02f, ON_SLOPE = 0.644f;  // how high the view stands above the middle of its cell

// Players board by themselves.
bool CanTake(const LivingCreature& creature) {
  // The last test leaves out a creature that a player is riding.
  return creature.Id() != EntityId::Player && !creature.Vehicle() && !creature.IsDead() && !creature.CanSoar() &&
         !creature.HasPlayerDriver();
}

float YawOf(Vec3 direction) {
  // Zero looks along +z and 90 along +x; (-1, 0, 0) gives -90, which becomes 270. Height plays no
  // part.
  return Engine::Repeat(std::atan2(direction.x, direction.z) * Engine::RADIANS_TO_DEGREES, 360);
}

}  // namespace

// --- Life

void Cart::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  DamageableEntity::Init(chunk, data, loaded, manualContinuation);
  _curHealth = data.HealF > 0 ? std::min(data.HealF, MaxHealth()) : MaxHealth();
  _baseSpeed = RailSpeed;
  _speed = PrevSpeed = _moveDirection = Vec3(0);
  _requestedInput = _input = Vec2(0);
  _railStep = _prevRailStep = {};
  _railType = RailType::None;
  _isAboveRail = IsAboveCollider = WasAboveCollider = IsAboveDetector = _isForwardPressed = _isPlayerOff = false;
  _isLookForward = true;
  _addPassengerCooldown = _shakingCounter = 0;
  FallingDistance = _brunt = 0;
  _yaw = Engine::Repeat(data.Rotation, 360);
  // Set before UpdateSurrounding(), which looks for the rail around this place.
  _cartPosition = ToV3(data.Pos);
  // IsAboveDetector was cleared above, so a cart that is loaded on a detector rail presses it anew
  // here.
  UpdateSurrounding();
  SetPosition(_cartPosition);
  CartVoxelPosition = RoundToV3i(_cartPosition);
  PrevCartVoxelPosition = CartVoxelPosition + Vector3i(0, 0, -1000);  // far away, so that the first step is a move
  _movementController->UpdateInPlace();
  _movementController->EnableStepUp(false);
  // Only a player who sat in the cart is named in the record; creatures are found by SeatAgain().
  PlayerMob* body = data.StrData.empty() || !TakesRiders() ? nullptr : LocalBody(_container);
  if (body && SeatsAgain(*body)) AddCreature(*body);
  // From here on StepAll() includes the cart. _isNew makes its first OnUpdate() look for the
  // creature that sat in it.
  EnableUpdate = _isNew = true;
}

void Cart::OnPutToPool() {
  if (LivingCreature* driver = Driver()) RemoveCreature(*driver);
  // Must happen while the last detector position still belongs to this use of the cart.
  Withdraw();
  EnableUpdate = false;
  DamageableEntity::OnPutToPool();
}

void Cart::Withdraw() {
  // The exchange lets the release happen once only, so OnDead() and OnPutToPool() can both call
  // this. Without it the rail would stay powered with no cart on it.
  if (std::exchange(IsAboveDetector, false)) ActivateDetector(false);
}

void Cart::GetEntityData(EntityData& record) const {
  DamageableEntity::GetEntityData(record);
  // Stores the cell rather than the raised position of the view, since Init() takes it as the
  // place on the rail.
  record.Pos = CartVoxelPosition;
  record.Rotation = _yaw;
  if (const auto* rider = dynamic_cast<const PlayerMob*>(Driver()))
    record.StrData = rider->PlayerController().PlayerId();
}

// --- Frames and ticks

// The first cart that a frame reaches steps for all, so that they meet at the same moment. It may be any of them:
// others may stand where there is no light yet.
void Cart::OnUpdate() {
  // Static, so shared by all carts: the frame that was stepped last, and the time not yet used up.
  static uint64_t frame = 0;
  static float sinceStep = 0;  // s
  // This and the next line concern each cart by itself, so they stand before the return that all
  // but the first cart take.
  if (std::exchange(_isNew, false)) SeatAgain();
  // Input lasts for one update; if it was not renewed since, the cart counts as no longer steered.
  if (!std::exchange(_isInputFresh, false)) _requestedInput = Vec2(0);
  // The first cart finds an older number and goes on; the others find the current one and stop.
  if (std::exchange(frame, Engine::Time::Frame()) == Engine::Time::Frame()) return;
  sinceStep += std::min(Engine::Time::Delta(), LONGEST_FRAME);
  // The rest is carried over: a frame of 0.05 s gives one step and leaves 0.0167 s for the next
  // frame.
  for (; sinceStep >= STEP; sinceStep -= STEP) StepAll(_container.EntityLifeCycleSystem()->GetCartEntities());
}

void Cart::StepAll(const std::vector<Cart*>& carts) {
  static std::vector<EntityRef<Cart>> all;  // weak references, since a step can destroy carts
  all.assign(carts.begin(), carts.end());
  for (const EntityRef<Cart>& ref : all)
    if (Cart* cart = ref.Get(); cart && cart->EnableUpdate && cart->Chunk() && cart->IsLandAround()) {
      cart->ApplyCartMovement();
      // Asked again, because the step itself may have destroyed the cart, for example by a hard
      // landing.
      if (ref) cart->OnStepped();
    }
}

// Whether everything that a step may read is loaded. At the end of the land a cart waits, and keeps its speed: the
// blocks that are missing there would stop it for good.
bool Cart::IsLandAround() const {
  constexpr int REACH = 2;  // blocks
  const Vector3i here = RoundToV3i(_cartPosition);
  for (const int x : {-REACH, REACH})
    for (const int z : {-REACH, REACH}) {
      // Asks for the columns at the four corners of a square around the cart; one that is absent
      // or has no light yet is enough to wait.
      const Quarvo::Chunk* column = _container.World()->GetChunk(Dimension(), here + Vector3i(x, 0, z));
      if (!column || !column->State().IsHasLight()) return false;
    }
  return true;
}

void Cart::OnTick(int64_t tick) {
  DamageableEntity::OnTick(tick);
  // The limit is squared: wheels are heard above 0.2 blocks a second, and only on rails.
  if (_isAboveRail && SquaredLength(_speed) > 0.04f) ProgressStepCycle();
}

// --- One step

void Cart::ApplyCartMovement() {
  // A held forward press outranks the requested direction.
  _input = _isForwardPressed ? Vec2(0, 1) : _requestedInput;
  // The old state is kept before anything changes; landing, take-off, bends and hard stops are all
  // found by comparing with it.
  PrevCartVoxelPosition = CartVoxelPosition;
  PrevSpeed = _speed;
  _prevRailStep = _railStep;
  WasAboveCollider = IsAboveCollider;
  if (LivingCreature* driver = Driver(); driver && (driver->IsDead() || !RulesOf(_container).CreaturesServe))
    RemoveCreature(*driver);

  // Must precede the next test and the speed rules, which rely on the rail type and support found
  // here.
  UpdateSurrounding();
  if (LivingCreature* driver = Driver(); driver && _railType == RailType::Activated) RemoveCreature(*driver);
  ApplyLiquid();
  // Applied once a step. On the ground without rails 10 becomes 7 and then 4.9; in the air nothing
  // slows the cart.
  if (_isAboveRail)
    _speed *= GetSpeedRailMultiplier();
  else if (IsAboveCollider)
    _speed *= 0.7f;
  // An empty cart without input keeps its former base speed.
  if (Driver())
    _baseSpeed = GetSpeed();
  else if (HasInput())
    _baseSpeed = GetSpeed() * PUSHED;
  UpdateIsLookForward();
  UpdateSpeedAndRotation();
  // Takes the part of gravity that lies along the rail. Uphill (0, 0.71, 0.71) gives the impulse
  // (0, -1, -1), so both ways of a slope pull downhill.
  if (!HasInput() && _isAboveRail && !IsHorizontalDirection())
    AddImpulse(_moveDirection * glm::dot(_moveDirection, GRAVITY));
  if (!IsAboveCollider) AddImpulse(GRAVITY);
  // Shortens the speed and keeps its direction. Off the rails there is no such limit.
  if (_isAboveRail && SquaredLength(_speed) > RailMaxSpeed * RailMaxSpeed) _speed = Normalize(_speed) * RailMaxSpeed;
  // A change of more than 16 blocks a second within one supported step counts as a crash. The
  // larger of both speeds is kept, and a weaker crash does not lower an earlier value.
  if (IsAboveCollider && WasAboveCollider && SquaredLength(_speed - PrevSpeed) > 16 * 16)
    _brunt = std::max({_brunt, Engine::Length(_speed), Engine::Length(PrevSpeed)});

  const bool hasLanded = IsAboveCollider && !WasAboveCollider;
  // Off the rails a supported cart rests at a whole height: 63.8 becomes 64.
  if (IsAboveCollider && !_isAboveRail) {
    _speed.y = 0;
    _cartPosition.y = std::nearbyint(_cartPosition.y);
  }
  // Holds the height where the fall began until FinishFalling() turns it into a distance.
  if (!IsAboveCollider && WasAboveCollider) FallingDistance = _cartPosition.y;
  if (hasLanded) {
    // Places the cart itself, so a step that ends in a landing makes no further way.
    FinishFalling();
    if (!EnableUpdate) return;  // it broke
  } else if (_isAboveRail && _railStep != _prevRailStep && _railStep != -_prevRailStep) {
    // At a bend, as from (1, 0, 0) to (0, 0, 1), the cart is put on the middle of the rail; else
    // it would carry its offset from the old direction along. Mere reversal keeps its place.
    _cartPosition = ToV3(GetNearestRailPosition());
    SetPosition(_cartPosition);
  } else {
    Vec3 way = _speed * STEP;
    // Limits the way of one step, also for the huge speeds that a collision on a slope can give.
    if (SquaredLength(way) > MaxMovementPerFrame * MaxMovementPerFrame) way = Normalize(way) * MaxMovementPerFrame;
    SetPosition(_cartPosition + way);
  }
  // Read only now, since SetPosition() may have stopped the cart or moved it elsewhere.
  CartVoxelPosition = RoundToV3i(_cartPosition);
  _movementController->UpdateInPlace();
  Moved(_cartPosition, true);
}

BlockData Cart::BlockAt(Vector3i pos) const { return _container.World()->GetBlock(Dimension(), pos); }

Vector3i Cart::GetNearestRailPosition() const {
  const Vector3i here = RoundToV3i(_cartPosition);
  // The own cell wins, then the one above, then the one below. Without a rail the own cell is
  // returned, so callers must test the block themselves.
  for (const Vector3i& pos : {here, here + Vector3i::Up, here + Vector3i::Down})
    if (IsRail(BlockAt(pos).ItemId())) return pos;
  return here;
}

RailType Cart::GetRailType() const {
  const bool isOn = _currentBlock.RedstonePower() > PowerThreshold;
  switch (_currentBlock.ItemId()) {
    case ItemId::Powered_Rail:
      return isOn ? RailType::Powered : RailType::UnPowered;
    case ItemId::Activator_Rail:
      return isOn ? RailType::Activated : RailType::InActivated;
    case ItemId::Detector_Rail:
      return RailType::Detector;
    case ItemId::Rail:
      return RailType::Rail;
    default:
      return RailType::None;
  }
}

float Cart::GetSpeedRailMultiplier() const {
  // Factors for one step: an unpowered rail brings 10 down to 2 and then 0.4, a powered one raises
  // 5 to 6 and then 7.2 until the limit for rails applies. A cart at rest gains nothing from the
  // factor. With a rider and at moderate speed a plain rail slows least.
  if (_railType == RailType::UnPowered) return 0.2f;
  if (_railType == RailType::Powered) return 1.2f;
  return SquaredLength(_speed) <= RailSpeed * RailSpeed && Driver() ? 0.993f : 0.98f;
}

float Cart::GetSpeed() const {
  return _railType == RailType::UnPowered ? RailPowSpeedLow
         : _railType == RailType::Powered ? RailPowSpeedHi
                                          : RailSpeed;
}

void Cart::UpdateSurrounding() {
  const Vector3i rail = GetNearestRailPosition();
  _currentBlock = BlockAt(rail);
  _downBlock = BlockAt(rail + Vector3i::Down);
  // Support is the block under the rail that was found, which can lie one cell above or below the
  // cart's own.
  IsAboveCollider = _downBlock.Block().IsCollider();
  _isInLiquid = _currentBlock.Block().IsLiquid();
  _isAboveRail = IsRail(_currentBlock.ItemId());
  _railType = GetRailType();
  // Acts only on the change, so a cart that stays on the rail does not switch it again in each
  // step.
  if (_railType == RailType::Detector && !IsAboveDetector) {
    // Kept for the release, when the cart already stands elsewhere.
    _lastDetectorPosition = rail;
    IsAboveDetector = true;
    ActivateDetector(true);
  } else if (_railType != RailType::Detector && IsAboveDetector) {
    IsAboveDetector = false;
    ActivateDetector(false);
  }
}

void Cart::ActivateDetector(bool isOn) {
  if (IRedstoneManager* circuits = _container.RedstoneManager())
    circuits->Activate(Dimension(), _lastDetectorPosition, GetActivationData(isOn));
}

RedstoneActivationData Cart::GetActivationData(bool isOn) const {
  return {.Data = RedstoneActivationData::ActivationPower(isOn)};
}

void Cart::ApplyLiquid() {
  if (!_isInLiquid) return;
  const bool isLava = _currentBlock.ItemId() == ItemId::Flowing_Lava;
  const MovementBaseData& settings = Info().MovementData;
  // Scaled by the length of a step, so the settings act as a gain of speed per second.
  _speed += CurrentOf(_currentBlock) * (STEP * (isLava ? settings.FlowingLavaSpeed : settings.FlowingWaterSpeed));
}

void Cart::UpdateIsLookForward() {
  constexpr float SLOW = 3.6225f;  // squared
  const LivingCreature* driver = Driver();
  // A cart with a rider takes a new direction only below about 1.9 blocks a second, so looking
  // around at speed does not turn it back. An empty one follows its input at any speed.
  if (!HasInput() || (driver && SquaredLength(PrevSpeed) >= SLOW)) return;
  const float wanted = driver ? driver->Yaw() : YawOf({_input.x, 0, _input.y});
  // Tells whether the cart travels the way its front points: with a yaw of 0 and a rider who looks
  // to 200, the difference is 160 and it runs backwards.
  _isLookForward = std::abs(Engine::DeltaAngle(_yaw, wanted)) < 90;
}

void Cart::UpdateSpeedAndRotation() {
  IWorld& world = *_container.World();
  const Vector3i rail = GetNearestRailPosition();
  const float heading = Engine::Repeat(_isLookForward ? _yaw : _yaw + 180, 360);
  // Angles just short of a full circle are passed as small negative ones, 355 as -5, so that they
  // lie next to 0.
  const Vector3i look = BlockRail::LookAngle2Dir(heading > 350 ? heading - 360 : heading);
  const Vector3i step = BlockRail::GetDir(world, Dimension(), rail, look);
  // Still uses the direction of the previous step, as _moveDirection changes only below.
  _isPassable = !BlockAt(rail + RoundToV3i(_moveDirection)).Block().IsCollider();
  _railStep = step;
  // No step means that no rail leads on: the cart keeps its yaw and its direction follows its
  // speed.
  if (step == Vector3i()) {
    // Only an empty cart can be pushed about off the rails; a rider's input does nothing there.
    if (!Driver() && _isPassable) _speed += Vec3(_input.x, 0, _input.y) * (_baseSpeed * 0.3f);
    _moveDirection = Normalize(_speed);
    SetRotation(Engine::FromEuler({0, _yaw, 0}));
    return;
  }
  _moveDirection = Normalize(ToV3(step));
  // A connected rail ahead, level or one block up or down, makes the way free, even where the
  // block ahead is solid, as at the foot of a slope.
  for (int up : {0, 1, -1}) _isPassable |= BlockRail::IsConnect(world, Dimension(), rail, step + Vector3i(0, up, 0));
  // Up to RailSpeed input sets the speed outright: with a base of 8 it is 8 on the level, about
  // 7.7 uphill and 8.3 downhill. Faster carts, and those without input, keep their speed and only
  // have it turned along the rail.
  if (HasInput() && _isPassable && SquaredLength(_speed) <= RailSpeed * RailSpeed)
    _speed = _moveDirection * (_baseSpeed + glm::dot(_moveDirection, GRAVITY) * 0.2f);
  else
    _speed = _moveDirection * Engine::Length(_speed);
  // A cart that runs backwards keeps its front against the way, so the heading worked out in the
  // next step again points where it travels.
  SetRotationAlong(_isLookForward ? _moveDirection : -_moveDirection);
}

void Cart::SetRotationAlong(Vec3 direction) {
  _yaw = YawOf(direction);
  // A climb of 45 degrees has y = 0.71 and gives a pitch of -45. The clamp guards asin() against
  // rounding just beyond 1.
  Vec3 angles(-std::asin(std::clamp(direction.y, -1.0f, 1.0f)) * Engine::RADIANS_TO_DEGREES, _yaw, 0);
  if (_railType == RailType::Activated && Id() == EntityId::Cart) {  // it shakes off whoever sits in it
    const auto count = float(++_shakingCounter);
    angles.z = std::abs(std::sin(count * 0.1f) * 45) * std::sin(count);
  }
  SetRotation(Engine::FromEuler(angles));
}

bool Cart::IsHorizontalDirection() const { return std::abs(_moveDirection.y) < 0.1f; }

void Cart::AddImpulse(Vec3 impulse) {
  const Vec3 old = _speed;
  _speed += impulse;
  // A negative product means that the speed has turned round, as from (1, 0, 0) to (-2, 0, 0). The
  // flag must turn with it: UpdateSpeedAndRotation() keeps only the length of the speed and would
  // send the cart the old way.
  if (glm::dot(old, _speed) >= 0) return;
  _isLookForward = !_isLookForward;
  UpdateSpeedAndRotation();
}

// --- Position

void Cart::ShowAt(Vec3 position) {
  // Calls the base and not the own SetPosition(), so the added height never gets into
  // _cartPosition.
  DamageableEntity::SetPosition(position + Vec3(0, IsHorizontalDirection() ? ON_RAIL : ON_SLOPE, 0));
}

void Cart::SetPosition(Vec3 position) {
  // Looks 0.35 blocks further on, so the cart stops with its front at a wall and not with its
  // middle.
  const Vec3 ahead = Normalize(position - _cartPosition) * 0.35f;
  const auto isSolid = [&](Vec3 place) { return BlockAt(RoundToV3i(place)).Block().IsCollider(); };
  if (isSolid(position) || isSolid(position + ahead)) {
    // When the way is blocked, the neighbouring cell on the same level is tried. If that is solid
    // too, the cart halts where it is; else all its speed is turned level.
    const Vec3 level = Normalize(Vec3(ahead.x, 0, ahead.z));
    const Vec3 beside = ToV3(RoundToV3i(_cartPosition) + RoundToV3i(level));
    if (isSolid(beside)) {
      _speed = Vec3(0);
      return ShowAt(_cartPosition);
    }
    _speed = level * Engine::Length(_speed);
    position = beside;
  }
  TakeAboard();
  // After a collision the cart stays where it was, and only the speeds have changed.
  if (!BumpIntoOthers(position)) _cartPosition = position;
  ShowAt(_cartPosition);
}

// Calls `call` for all entities of the columns around, in order, also while they change seats and speeds.
template <class F>
void Cart::ForEachNear(Vec3 place, float reach, F&& call) const {
  // `reach` only chooses the columns, and all their entities are passed on, so each caller has to
  // measure the distance itself.
  const Vector3i from = RoundToV3i(place - Vec3(reach)), to = RoundToV3i(place + Vec3(reach));
  ForColumns(*_container.World(), Dimension(), from, to, [&](const Quarvo::Chunk& column) {
    // Goes by index and asks the size each time, so a list that changes during a call leaves no
    // stale iterator.
    for (size_t i = 0; i < column.Entities.size(); ++i) call(*column.Entities[i]);
  });
}

void Cart::TakeAboard() {
  const bool isSlow = SquaredLength(_speed) < TAKES_ABOARD * TAKES_ABOARD;
  // After a player has got off, creatures are kept out until the cart has once been slow.
  if (isSlow) _isPlayerOff = false;
  if (!TakesRiders() || !EnableUpdate || Driver() || _railType == RailType::Activated || isSlow || _isPlayerOff ||
      _container.VantorEvents()->Time() < _addPassengerCooldown)
    return;
  constexpr float REACH = 1.5f;
  // Once one has boarded, AddCreature() refuses the others, so the search need not be cut short.
  ForEachNear(Position(), REACH, [&](Quarvo::Entity& entity) {
    auto* creature = dynamic_cast<LivingCreature*>(&entity);
    if (creature && CanTake(*creature) && SquaredLength(creature->Position() - Position()) <= REACH * REACH)
      AddCreature(*creature);
  });
}

// Whoever sat in it comes back one block above it. Who stands in its cell has only come by.
void Cart::SeatAgain() {
  constexpr float REACH = 0.5f;  // blocks; it may have begun to fall
  // One block up, because a rider stands half a block above the cart's view.
  const Vec3 seat = _cartPosition + Vec3(0, 1, 0);
  ForEachNear(seat, REACH, [&](Quarvo::Entity& entity) {
    auto* creature = dynamic_cast<LivingCreature*>(&entity);
    if (creature && CanTake(*creature) && SquaredLength(creature->Position() - seat) < REACH * REACH)
      AddCreature(*creature);
  });
}

bool Cart::BumpIntoOthers(Vec3 position) {
  if (!EnableUpdate) return false;
  constexpr int MOST = 8;  // more do not fit around it: else each cart of a heap would push all others
  int met = 0;
  ForEachNear(position, 1, [&](Quarvo::Entity& entity) {
    if (met == MOST || !IsCart(entity.Id())) return;
    // Rests on the IsCart() test above, so that test has to stay in front.
    auto* other = static_cast<Cart*>(&entity);
    if (other == this || !other->EnableUpdate) return;
    const Vec3 delta = other->_cartPosition - position;
    // Carts meet when their middles are less than one block apart.
    if (SquaredLength(delta) >= 1) return;
    // At bends and slopes carts get into each other, and out again.
    if (SquaredLength(delta) > SquaredLength(other->_cartPosition - _cartPosition)) return;
    ApplyElasticImpact(*other, delta);
    ++met;
  });
  return met > 0;
}

void Cart::ApplyElasticImpact(Cart& other, Vec3 delta) {
  // Two carts in the same spot have no direction to push each other in, so both just lose half
  // their speed.
  if (delta == Vec3(0)) {
    _speed *= 0.5f;
    other._speed *= 0.5f;
    return;
  }
  const Vec3 towards = Normalize(delta);
  // How fast they approach: 5 towards the other and 3 against it make 8. Carts that drift apart
  // get 0, and 10 is the most.
  const float closing = std::clamp(glm::dot(_speed, towards) - glm::dot(other._speed, towards), 0.0f, 10.0f);
  const bool areOnRails = _isAboveRail && other._isAboveRail;
  Vec3 own, others;
  if (std::abs(towards.y) > 0.001f) {  // on a slope
    // On rails only this cart is thrown back, with up to 1000, reached from a closing speed of
    // 0.1; the speed limit for rails cuts that down in its next step. Off rails both get the plain
    // closing speed.
    own = areOnRails ? -towards * (std::clamp(closing * 100, 0.0f, 10.0f) * 100) : -towards * closing;
    others = areOnRails ? Vec3(0) : towards * closing;
  } else {
    // On level rails a closing speed of 4 pushes each cart away with 5.
    const float strength = areOnRails ? 1.25f : 1;
    own = -towards * (strength * closing);
    others = towards * (strength * closing);
  }
  if (!IsAboveCollider) _speed.y = own.y = others.y = 0;
  const auto take = [](Cart& cart, Vec3 impulse) {
    // A cart that is being steered or whose way is blocked takes no push.
    if (!cart.HasInput() && cart._isPassable) cart.AddImpulse(impulse);
  };
  take(*this, own);
  take(other, others);
}

void Cart::FinishFalling() {
  _speed.y = 0;
  // Turns the height where the fall began into a distance: from 70 down to 64 makes 6.
  FallingDistance -= _cartPosition.y;
  _cartPosition = ToV3(GetNearestRailPosition());
  SetPosition(_cartPosition);
  // The rider is given the full distance, and only in survival and off the rails.
  if (LivingCreature* driver = Driver(); driver && !_isAboveRail && _container.GameData()->IsSurvival())
    driver->ProduceImpact(FallingDistance, {0, -1, 0}, nullptr, DamageType::Falling, nullptr);
  // The first three blocks are free for the cart: a fall of 5 counts as 2. This stands last, as it
  // may destroy the cart.
  if (FallingDistance >= 3) ProduceImpact(FallingDistance - 3, {0, -1, 0}, nullptr, DamageType::Falling, nullptr);
}

void Cart::Moved(Vec3, bool isNewVoxelPosition) {
  StepOnPlates();
  // Uses the feet of the movement controller and not the argument, so the controller must have
  // been updated in place before.
  if (isNewVoxelPosition) OnVoxelPositionChanged(_movementController->FeetPtr().WorldPos());
  if (LivingCreature* driver = Driver()) driver->Moved(driver->Position(), isNewVoxelPosition);
}

// --- The rider

void Cart::OnViewTransformUpdated() {
  LivingCreature* driver = Driver();
  const EntityGo* view = View();
  if (!driver || !view) return;
  if (driver->Id() != EntityId::Player) driver->SetLook(_yaw);
  // Half a block up in the tilt of the view, so the rider leans with the cart on slopes.
  driver->SetTransform(view->Position() + view->Rotation() * Vec3(0, 0.5f, 0));
  if (EntityGo* body = driver->View(); body && HasPlayerDriver())
    body->Pose().SetRotation(view->Rotation());  // SetTransform has turned it to where he looks
  if (auto* movement = driver->MovementController()) {
    movement->UpdateInPlace();
    movement->SetMoveState(StateKind::OnGround);
  }
}

bool Cart::HasPlayerDriver() const {
  const LivingCreature* driver = Driver();
  return driver && driver->Id() == EntityId::Player;
}

void Cart::AddCreature(LivingCreature& passenger) {
  // The rule holds for players as well as creatures, and the one seat must be free.
  if (!TakesRiders() || !RulesOf(_container).CreaturesServe || Driver() || IsDead() ||
      _container.VantorEvents()->Time() < _addPassengerCooldown)
    return;
  // Gets the rider out of another vehicle before this seat is linked to him.
  if (IVehicle* other = passenger.Vehicle()) other->RemoveCreature(passenger);
  IClientPlayerController* player = LocalPlayer(_container);
  if (passenger.Id() == EntityId::Player) passenger.EnableFly(false);
  _driver = &passenger;
  passenger.SetVehicle(this);
  if (HasPlayerDriver() && player) player->UpdateActionButton();
}

void Cart::RemoveCreature(LivingCreature& passenger) {
  if (Driver() != &passenger) return;
  // Asked before the seat is cleared. A leaving player sets the mark that holds creatures off in
  // TakeAboard(); a leaving creature clears it.
  const bool wasPlayer = _isPlayerOff = HasPlayerDriver();
  _driver.Clear();
  passenger.SetVehicle(nullptr);
  _isForwardPressed = false;
  // Input left over would drive the empty cart on.
  _requestedInput = _input = Vec2(0);
  _addPassengerCooldown = _container.VantorEvents()->Time() + BoardingPause;
  if (IClientPlayerController* player = LocalPlayer(_container); player && wasPlayer) player->UpdateActionButton();
}

UIElement Cart::GetUsableActionCore(const std::shared_ptr<Item>&, IPlayerController* player) {
  // Sneaking hides the action altogether, also from the one who sits in the cart.
  if (!player || !player->PlayerMob() || player->PlayerMob()->IsSneaking()) return UIElement::None;
  if (Driver() == player->PlayerMob()) return UIElement::UseVehicleLeave;
  return Driver() ? UIElement::None : UIElement::UseVehicleBoard;
}

void Cart::DoUsableActionCore(const std::shared_ptr<Item>&, IPlayerController* player) {
  if (!player || !player->PlayerMob() || !TakesPlayers()) return;
  PlayerMob& body = *player->PlayerMob();
  Driver() == &body ? RemoveCreature(body) : AddCreature(body);
}

// --- Harm

void Cart::ProduceImpactInternal(float value, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                                 Quarvo::Entity* who) {
  if (EntityDummyBehaviour::TellHit(*this, value, direction, item, type)) return;
  // NaN would pass the clamp below and leave a cart that no damage can destroy.
  if (IsDead() || !std::isfinite(value)) return;
  auto* attacker = dynamic_cast<PlayerMob*>(who);
  // In creative falls do nothing, a player's blow takes the whole health, and other harm counts at
  // its raw value.
  if (_container.GameData()->IsCreative()) {
    if (type == DamageType::Falling) return;
    if (type == DamageType::Player) value = MaxHealth();
  } else {
    value = DamageCalculator::CalculateDamageWithArmor(0, value, type,
                                                       attacker ? &attacker->PlayerController() : nullptr, *this);
  }
  _curHealth = std::clamp(_curHealth - value, 0.0f, MaxHealth());
  if (_curHealth <= 0) OnDead(type);
}

void Cart::KnockByBobber(Vec3 pos) {
  if (_container.GameData()->IsSurvival()) {
    const Vec3 way = pos - _cartPosition;
    // A way of 2.5 blocks becomes three steps of 0.83. Each starts from where the last one ended.
    const int count = int(Engine::Length(way)) + 1;  // in short steps, so that walls stop the cart
    for (int i = 0; i < count; ++i) SetPosition(_cartPosition + way / float(count));
    return;
  }
  if (EntityDummyBehaviour::TellKill(*this)) return;
  _curHealth = 0;
  OnDead(DamageType::Player);
}

void Cart::OnDead(DamageType type) {
  // First of all, so that the cart is no longer stepped or bumped into, and ApplyCartMovement()
  // can tell that a landing broke it.
  EnableUpdate = false;
  Withdraw();
  // The rider is set free before the disposal, so that he does not keep a cart that is gone as his
  // vehicle.
  if (LivingCreature* driver = Driver()) RemoveCreature(*driver);
  DamageController().ResetParameters();
  DoDeathDrop(type == DamageType::Fire || type == DamageType::AfterBurning);
  RaiseDeathDisposedAction();
  _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
  if (IClientPlayerController* player = LocalPlayer(_container)) player->UpdateActionButton();
}

void Cart::DoDeathDrop(bool isBurning) {
  // Drops at the cell of the last step, and only in survival.
  if (_container.GameData()->IsSurvival() && _container.DropManager())
    _container.DropManager()->DropItem(Dimension(), CartVoxelPosition, Id(), nullptr, 0, isBurning);
}

}  // namespace Qel::Quarvo
