/*
 * Moves the player's body by input and keeps its view, pose and exhaustion in step with it. Input
 * methods only collect what is wanted; OnUpdate consumes it once a frame, moves the body, counts
 * the way and picks the pose, and UpdateView afterwards places eyes and view. While he sits in a
 * vehicle, input goes there and OnUpdate does not move him. Steps and pushes shift the body at
 * once, while _glideLeft holds the view back and shrinks frame by frame. Health, damage and
 * exhaustion are passed on to the player controller. OnDeath stops the ticks, and OnResurrect
 * starts them again.
 */
#include "input/body/PlayerMob.h"

#include <algorithm>
#include <cmath>

#include "blocks/Is.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Globals.h"
#include "engine/scene/SceneObject.h"
#include "entities/EntitySettings.h"
#include "entities/damage/DamageController.h"
#include "entities/effects/IEffectManager.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/Boat.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/FireParticleSystemComponent.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/ShaderProperties.h"
#include "input/body/PlayerGo.h"
#include "input/body/StepSpeed.h"
#include "input/hands/HandsController.h"
#include "items/Item.h"
#include "mechanics/circuits/PressurePlateManager.h"
#include "player/stats/Armor.h"
#include "player/stats/IPlayerStats.h"
#include "shell/EventManager.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "simulation/environment/EnvironmentManager.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr float EYES = 1.12f, EYES_SNEAKING = 0.97f;  // above his view's position, which is half a block over the soles
constexpr float STANDING = 0.1f;                      // blocks a second, and below
constexpr float SUDDEN = 15;                          // blocks a second: a faster rise is a step or a push, not a jump
constexpr float STEP = 0.1f;                          // blocks; lower ones need no gliding

// Takes the player off a pressure plate. To be called before the land there is saved: nobody would release it later.
void LeavePlate(const PlayerMob& body) {
  if (PressurePlateManager* plates = body.Container().PressurePlateManager()) plates->Unregister(body);
}

bool IsWildPlant(ItemId id) {
  return Is::Flower(id) || Is::Mushroom(id) || Is::OneOf<ItemId::Shrub, ItemId::Dead_Bush>(id);
}

// How high a rider's eyes can be: in a tunnel two blocks high, he would look into the ceiling from a cart.
float RoomForEyes(const PlayerMob& body) {
  constexpr float GAP = 0.2f;  // blocks below the ceiling
  const Vec3 place = body.Position();
  const VoxelPtr above(*body.Container().World(), body.Dimension(), ToV3i(place + Vec3(0, EYES + GAP, 0)));
  // Cut off at 0, so that even a very low ceiling does not press the eyes below the view's
  // position.
  return above.IsCollider() ? std::max(ToCentred(float(above.WorldPos().y)) - GAP - place.y, 0.0f) : EYES;
}

// Turns a share meant for 1/60 of a second into one for this frame, so that easing takes the same
// time at any frame rate. With 0.2, a frame of 1/30 second gives 1 - 0.8 * 0.8 = 0.36, just what
// two short frames add up to.
float Share(float inFrame) { return 1 - std::pow(1 - inFrame, 60 * Engine::Time::Delta()); }

}  // namespace

PlayerMob::PlayerMob(IClientPlayerController& player, IServiceLocator& container)
    : LivingCreature(container, EntityId::Player), _player(player), _armor(std::make_unique<Quarvo::Armor>()) {
  RemoveQelComponent<FireParticleSystemComponent>();
  AddQelComponent(std::make_unique<PlayerFireParticleSystemComponent>(container, *this), false);
  SetInfo(EntitySettings::GetInfo(Id()));
  MakeMovementController();
  _eyeHeight = EYES;
  _head = Engine::SceneObject::Create("PlayerHead");
  if (EventManager* events = container.EventManager())
    _subscriptions.Add<&PlayerMob::OnRulesChanged>(events->GameRulesChanged, this);
}

PlayerMob::~PlayerMob() {
  _effects->Dispose();
  if (_go) {
    // The view is an engine object with a life of its own; it must let go of this entity before
    // the entity is gone.
    _go->SetEntity(nullptr);
    Engine::Destroy(Engine::ObjectRef(&_go->Object()));
  }
  if (_head) Engine::Destroy(_head);
}

void PlayerMob::Init(const std::string& view) {
  // A second call replaces the view: the old one is detached and loses its entity before it is
  // destroyed.
  if (_go) {
    DetachGo();
    _go->SetEntity(nullptr);
    Engine::Destroy(Engine::ObjectRef(&_go->Object()));
  }
  _go = Engine::SceneObject::Create("PlayerBody")->Add<Quarvo::PlayerGo>();
  _go->Init(_container, view);
  AttachGo(_go.Get());  // before SetEntity, which may attach flames to the view
  _go->SetEntity(this);
  // Asks for the view at each use instead of keeping the animator, since another Init puts a new
  // view in its place.
  AnimatorUser().Init([this] { return View() ? View()->Animator() : Engine::Ref<Engine::Animator>(); });
}

void PlayerMob::Dispose() {}

// --- Input

void PlayerMob::Move(Vec2 direction) {
  if (IVehicle* vehicle = Vehicle()) {
    // A passenger's input in a boat is dropped: it neither steers the boat nor makes him walk.
    // Other vehicles get it from whoever sits in them.
    if (!IsInBoat() || (IsBoatDriving() && _player.CanDriveBoatVehicle)) vehicle->Move(direction);
    return;
  }
  Input = {direction.x, direction.y, 0};
}

void PlayerMob::MoveVertical(float direction) {
  if (IVehicle* vehicle = Vehicle())
    vehicle->MoveVertical(direction);
  else
    LivingCreature::MoveVertical(direction);
}

void PlayerMob::Jump() {
  if (IVehicle* vehicle = Vehicle()) return vehicle->Jump();
  // Only the change into the jump state costs exhaustion; a jump that is refused, or asked for
  // again while he is in one, is free.
  const bool wasJumping = InJumpState();
  LivingCreature::Jump();
  if (!wasJumping && InJumpState())
    IncreaseExhaustion(IsRunning() ? ExhaustionType::JumpingWhileSprinting : ExhaustionType::Jumping);
}

void PlayerMob::JumpRelease() {
  LivingCreature::JumpRelease();  // he may have pressed jump before he got into the vehicle
  if (IVehicle* vehicle = Vehicle()) vehicle->JumpRelease();
}

void PlayerMob::CancelJump() {
  LivingCreature::JumpRelease();
  if (IVehicle* vehicle = Vehicle()) vehicle->CancelJump();
}

void PlayerMob::EnableFly(bool enable) {
  _movementController->EnableFly(enable);
  _player.TriggerEnableFlyEvent(enable);
}

void PlayerMob::EnableRun(bool enable) { _movementController->EnableRunning(enable && !Vehicle()); }

bool PlayerMob::IsBoatDriving() const { return IsInBoat() && Vehicle()->IsDriver(*this); }

// --- Frames and ticks

void PlayerMob::OnUpdate() {
  if (IsDead()) return;
  // Done before the movement below, so that he moves by himself again in this same frame.
  if (Vehicle() && Vehicle()->IsCrashed()) SetVehicle(nullptr);
  const MovementUpdateData input = MovementData();  // in any case, or it would count in a later frame
  // Updated in every frame, also in a vehicle or in bed, so that a key held down is not taken for
  // a new press later.
  const bool wasSinking = std::exchange(_isSinking, input.VerticalInput < 0);
  if (!Vehicle() && !_player.InBed() && !IsCarried) {
    const Vec3 from = Position();
    _movementController->Move(input);
    CountExhaustion(from);
    // Whoever has come down goes on flying until he presses down once more: that cannot lead him anywhere else.
    const bool isOnGround = InSoarState() && Position() == from && !InWater() && !InLava();
    if (_isSinking && !wasSinking && isOnGround) _player.EnableFly(false);
  }
  UpdatePose();
}

// In a shared world no button offers to get off.
void PlayerMob::OnRulesChanged() {
  if (!RulesOf(_container).CreaturesServe) SetVehicle(nullptr);
}

void PlayerMob::CountExhaustion(Vec3 from) {
  const Vec3 way = Position() - from;
  // Whoever has risen and stands on the ground has taken a step, however long the frame was.
  const bool isStep = _movementController->State() == StateKind::OnGround || way.y > SUDDEN * Engine::Time::Delta();
  // The view starts where it was and glides up: after a step of 0.5 blocks the offset is -0.5. At
  // 60 frames a second, a rise off the ground counts as sudden above 15 / 60 = 0.25 blocks; slower
  // ones are jumps, which need no smoothing.
  if (way.y > STEP && isStep) _glideLeft.y -= way.y;
  const bool isSwimming = InLiquid();
  if (!isSwimming && !IsRunning()) return;
  // Swimming counts the way up and down too, running only the way over the ground.
  _travelled += isSwimming ? Engine::Length(way) : std::hypot(way.x, way.z);
  // Each whole block costs once and the rest is kept: 2.3 blocks cost twice and leave 0.3 for
  // later frames.
  for (; _travelled >= 1; --_travelled)
    IncreaseExhaustion(isSwimming ? ExhaustionType::Swimming : ExhaustionType::Sprinting);
  if (IsRunning()) EnableRun(true);  // EnableRun refuses when he has become too hungry, which ends the run
}

void PlayerMob::Propel(Vec3 direction, float force) {
  const Vec3 from = Position();
  LivingCreature::Propel(direction, force);
  // Takes off just the way that the push really moved him, so the view stays in place at first. In
  // a vehicle the view follows at once.
  if (!Vehicle()) _glideLeft -= Position() - from;
}

void PlayerMob::UpdatePose() {
  if (!_go) return;
  const Vec3 velocity = _movementController->PrevVelocity();
  const float speed = StepSpeed(velocity, Rotation());
  const bool isMoving = std::abs(speed) > STANDING;
  // The first case that fits wins: vehicle, flight, liquid, ground. Whoever is in the air without
  // flying, as in a jump, keeps Idle, and so does one who stands still without sneaking.
  auto state = MoveAnimState::Idle;
  if (Vehicle()) {
    state = IsInBoat() ? BoatState() : SeatState();
  } else if (InSoarState()) {
    state = MoveAnimState::Fly;
  } else if (InLiquid()) {
    state = MoveAnimState::Swim;
  } else if (IsGrounded() && (isMoving || IsSneaking())) {
    state = IsSneaking() ? MoveAnimState::Sneak : IsRunning() ? MoveAnimState::Run : MoveAnimState::Walk;
  }
  _go->SetMoveState(state, isMoving ? speed : 0, StepSide(velocity, Rotation()));
}

MoveAnimState PlayerMob::SeatState() const {
  constexpr float BROAD = 1.5f;  // blocks: legs do not reach around a wider animal
  const Quarvo::Entity& seat = Vehicle()->Entity();
  if (IsCart(seat.Id())) return MoveAnimState::Sit;
  return seat.BoundBox().Size().x > BROAD ? MoveAnimState::RideBroad : MoveAnimState::Ride;
}

MoveAnimState PlayerMob::BoatState() const {
  // The cast holds because IsBoatDriving implies that he sits in a boat. A passenger has no stroke
  // and gets the idle pose.
  const Vec2 stroke = IsBoatDriving() ? static_cast<const Boat&>(Vehicle()->Entity()).Stroke() : Vec2(0);
  // Turning goes before rowing: a stroke of (-1, 1) shows InBoatLeft.
  if (stroke.x != 0) return stroke.x < 0 ? MoveAnimState::InBoatLeft : MoveAnimState::InBoatRight;
  return std::abs(stroke.y) < 0.001f ? MoveAnimState::InBoatIdle : MoveAnimState::InBoatRun;
}

void PlayerMob::OnTick(int64_t tick) {
  // False from OnDeath to OnResurrect, so effects and night vision stand still in between.
  if (!_isTicking) return;
  LivingCreature::OnTick(tick);
  const bool isNight = Effects()->IsNightVision();
  // The environment hears of night vision only when it changes, whereas the shader value below is
  // written on every tick.
  if (std::exchange(_hasNightVision, isNight) != isNight)
    if (EnvironmentManager* environment = _player.EnvironmentManager()) environment->SetNightVison(isNight);
  Engine::Globals::Set(Constants::IlluminateBlockLightPropId, isNight ? 1.0f : 0.0f);
}

void PlayerMob::JumpToPosition() {
  // An offset left over from a step or push would shift the view at the new place.
  _glideLeft = Vec3(0);
  LeavePlate(*this);
  _movementController->UpdateInPlace();
  _head->Pose.SetPosition(Position() + Vec3(0, _eyeHeight, 0));
  if (View()) View()->JumpToPosition();
}

Vec3 PlayerMob::UpdateView() {
  _glideLeft -= _glideLeft * Share(0.2f);
  _eyeHeight += ((IsSneaking() ? EYES_SNEAKING : EYES) - _eyeHeight) * Share(0.2f);
  // Applied after the easing: a low ceiling takes effect at once, while the eyes rise again
  // smoothly when there is room.
  if (Vehicle()) _eyeHeight = std::min(_eyeHeight, RoomForEyes(*this));
  const Vec3 head(0, _eyeHeight, 0);
  // Only sideways offsets are tested against walls; that of a plain step up is purely vertical and
  // glides on.
  const bool isPushed = _glideLeft.x != 0 || _glideLeft.z != 0;
  if (isPushed && VoxelPtr(*_container.World(), Dimension(), ToV3i(Position() + _glideLeft + head)).IsCollider())
    _glideLeft = Vec3(0);  // no smooth push through the corner of a wall
  _shown = Position() + _glideLeft;
  const Vec3 eye = _shown + head;
  _head->Pose.SetPosition(eye);
  _head->Pose.SetRotation(Rotation());
  if (!_go) return eye;
  const EntityGo* seat = Vehicle() ? Vehicle()->Entity().View() : nullptr;  // the body turns with it, the head does not
  _go->PlaceAt(_shown, seat ? seat->Rotation() : Rotation());
  return eye;
}

// --- Life

float PlayerMob::CurHealth() const {
  const IPlayerStats* stats = _player.PlayerStats();
  return stats ? stats->Health() : 20;
}

void PlayerMob::SetCurHealth(float value) {
  IPlayerStats* stats = _player.PlayerStats();
  // RestoreHealth takes an amount, not a level: going from 12 to 15 restores 3. A lower value
  // changes nothing, and the dead are not healed.
  if (stats && !stats->IsDead() && value > stats->Health()) stats->RestoreHealth(value - stats->Health());
}

IArmor* PlayerMob::Armor() const { return _armor.get(); }
int PlayerMob::ArmorPoints() const { return _player.PlayerStats() ? _player.PlayerStats()->Armor() : 0; }

Engine::Bounds PlayerMob::BoundBoxHead() const { return Engine::Bounds::Around({0, 1.62f, 0}, Vec3(0.5f)); }

bool PlayerMob::ProduceImpact(float value, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                              Entity* who) {
  if (!IsDead()) _player.ProduceImpactInternal(value, direction, item, type, who);
  return false;
}

void PlayerMob::IncreaseExhaustion(ExhaustionType type) {
  if (!IsDead()) _player.IncreaseExhaustionInternal(type);
}

// OnUpdate returns at once for the dead, so whatever must end with his life is ended here: plate,
// vehicle, sneaking, ticks and the hands in view.
void PlayerMob::OnDeath() {
  LeavePlate(*this);
  SetVehicle(nullptr);
  _player.EnableSneaking(false);
  _isTicking = false;
  if (HandsController* hands = _player.HandsController()) hands->SetIsShown(false);
  PlayDeathAnimation();
}

void PlayerMob::PlayDeathAnimation() {
  if (_go) _go->PlayDeath({});
}

void PlayerMob::OnResurrect() {
  _isTicking = true;
  if (HandsController* hands = _player.HandsController()) hands->SetIsShown(true);
  ResetParameters();
  ResetFireState();
  ResetDamageFromFalling();
  Effects()->ResetPotionEffects(true);  // those of beacons also reach the dead
  Effects()->Init();
  // Effects have just been reset, so each worn piece is reported anew, with nullptr for the piece
  // before it.
  for (const auto& piece : _armor->ArmorItems())
    if (piece) Effects()->UpdateArmor(nullptr, piece, {});
  if (_go) _go->ResetAnimations();
}

void PlayerMob::ResetFireState() { StopBurning(true); }
void PlayerMob::ResetDamageFromFalling() { DamageController().ResetDamageFromFalling(); }

void PlayerMob::OnCamTypeChanged(int) {
  if (_go) _go->ChangeLayer();
  GetQelComponent<FireParticleSystemComponent>()->UpdateFireState(InFire() != FireState::None);
}

// --- The world around

void PlayerMob::Moved(Vec3 position, bool isNewVoxelPosition) {
  LivingCreature::Moved(position, isNewVoxelPosition);
  if (IBuildManager* builds = _container.GeneralBuildManager())
    builds->CheckGroundPtr(_movementController->GroundPtr());
}
void PlayerMob::GroundedChanged() { LivingCreature::GroundedChanged(); }

void PlayerMob::OnVoxelPositionChanged(Vector3i pos) {
  Entity::OnVoxelPositionChanged(pos);
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->UpdateEntityPosition(pos, *this);
}

const std::vector<SurroundingBlock>& PlayerMob::GetDigBlocks(const Engine::Ray& ray, float distance) {
  constexpr float SHORT = 16;  // blocks: the line lies in four columns at most
  IWorld& world = *_container.World();
  // Key of the cached list. The frame number limits its life to one frame, and the column versions
  // reveal a block changed within that frame.
  Aim aim{.Frame = Engine::Time::Frame(), .Start = ray.Origin, .End = ray.At(distance)};
  for (size_t i = 0; i < aim.Columns.size(); ++i) {
    // The two bits of i pair the x and z of both ends: 0 is the start, 1 the end's x with the
    // start's z, 2 the reverse, 3 the end. A column that is not loaded keeps version 0.
    const Vector3i corner(i & 1 ? aim.End.x : aim.Start.x, 0.0f, i & 2 ? aim.End.z : aim.Start.z);
    if (const Quarvo::Chunk* column = world.GetChunk(Dimension(), corner)) aim.Columns[i] = column->Version();
  }
  // A longer ray may cross columns that are not among the four, so its list is made anew each
  // time.
  if (distance <= SHORT && aim == _aim) return _digBlocks;
  _aim = aim;
  AABBHelper::GetDigBlocks(world, Dimension(), ray, distance, _digBlocks);
  // Plants around his legs would cover all that is beside his feet.
  const Vector3i feet = _movementController->FeetPtr().WorldPos(), head = _movementController->HeadPtr().WorldPos();
  // Removed from the stored list itself, so a repeated call gets it without these plants too.
  std::erase_if(_digBlocks, [&](const SurroundingBlock& block) {
    return (block.Position() == feet || block.Position() == head) && IsWildPlant(block.BlockData().ItemId());
  });
  return _digBlocks;
}

void PlayerMob::OnVehicleChanged() { _player.VehicleChanged(); }
void PlayerMob::InvisiblityChangedCore() {
  if (!_go) return;
  _go->ChangeLayer();
  // The true asks for the hair to be shown; CheckHairVisibility still hides it while he is
  // invisible or under a helmet that covers it.
  _go->CheckHairVisibility(true);
  if (HandsController* hands = _player.HandsController()) hands->SetInvisible(Effects()->IsInvisible());
}

// With night vision both this and SetLight use 255, the most that a uint8_t holds, so dark
// surroundings do not dim him.
uint8_t PlayerMob::CurrentLightLevel() const { return _hasNightVision ? 255 : Entity::CurrentLightLevel(); }
void PlayerMob::SetLight(uint8_t value) { Entity::SetLight(_hasNightVision ? 255 : value); }

UIElement PlayerMob::GetUsableActionCore(const std::shared_ptr<Item>&, IPlayerController*) { return UIElement::None; }

}  // namespace Qel::Quarvo
