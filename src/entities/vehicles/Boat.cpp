/*
 * Runs a two-seat boat: who sits where, how it is steered, where riders and oars are shown, and
 * how it takes damage and dies. Move() notes the input and turns the hull; OnUpdate() then hands
 * the frame's input to the movement controller and clears it, so steering has to be given anew
 * each frame. Once the view has its new place, OnViewTransformUpdated() carries riders and oars
 * along. Seats change through AddCreature() and RemoveCreature(), which share one cooldown and
 * fill the driver's seat first.
 */
#include "entities/vehicles/Boat.h"

#include <algorithm>
#include <cmath>

#include "core/DebugQel.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/LivingCreature.h"
#include "entities/ai/ICreatureController.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/damage/DamageController.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "entities/views/EquipmentManager.h"
#include "helpers/game/LocalPlayer.h"
#include "helpers/values/VectorExtension.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/EntityData.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

namespace {

// A hit counts only when more than this many ticks have passed: after damage at tick 100, tick 110
// is still ignored and 111 counts.
constexpr int BOAT_PROTECTION = 10;             // ticks
constexpr float TURN = 180;                     // degrees a second
constexpr float REACH = 2;                      // blocks
// TurnPaddles() mirrors x for the left oar, which gives (-0.5, -0.025, 0.375).
constexpr Vec3 ROWLOCK{0.5f, -0.025f, 0.375f};  // of the right oar, in the view

// The opening of the hull, which keeps the water out of sight.
Engine::ObjectRef MakeHold(Engine::SceneObject& body) {
  // A flat sheet, 0.8 wide and 2.08 long, made of two triangles that share the diagonal from
  // corner 0 to corner 2.
  constexpr float SIDE = 0.4f, STERN = -0.68f, PROW = 1.4f, HEIGHT = 0.42f;
  const Vec3 corners[] = {{-SIDE, HEIGHT, STERN}, {-SIDE, HEIGHT, PROW}, {SIDE, HEIGHT, PROW}, {SIDE, HEIGHT, STERN}};
  const uint32_t indices[] = {0, 1, 2, 0, 2, 3};
  // As a child of the hull it moves along with it, and InitView() finds it again by this name.
  const Engine::ObjectRef hold = Engine::SceneObject::Create("Hold", Engine::ObjectRef(&body));
  hold->Pose.SetLocal(Vec3(0), Engine::NO_ROTATION);
  hold->Add<Engine::MeshRenderer>(
      Engine::Mesh::Create({.Positions = corners, .Colors = {}, .Uvs = {}, .Submeshes = {indices}}),
      std::vector{Engine::Material::Create("Hollow")});
  return hold;
}

// No thumb pushes a stick straight ahead: a boat that followed each push would go in circles. Keys turn it fully.
float TurningShare(Vec2 push) {
  // A push of (0.5, 1) lies 26.6 degrees aside and turns with (26.6 - 17) / 28 = 0.34 of full
  // strength. A sideways key gives 90 degrees, clamped to 1; no push at all gives 0. Backward
  // pushes count like forward ones, as both parts are taken without sign.
  constexpr float STRAIGHT = 17, FULL = 45;  // degrees from straight
  const float aside = std::atan2(std::abs(push.x), std::abs(push.y)) * Engine::RADIANS_TO_DEGREES;
  return std::clamp((aside - STRAIGHT) / (FULL - STRAIGHT), 0.0f, 1.0f);
}

// Takes null, so an empty seat simply is no player.
bool IsPlayer(const LivingCreature* creature) { return creature && creature->Id() == EntityId::Player; }

}  // namespace

int64_t Boat::Now() const { return _container.VantorEvents()->Time(); }

void Boat::UpdateActionButton() const {
  if (IClientPlayerController* player = LocalPlayer(_container)) player->UpdateActionButton();
}

// --- Life

void Boat::Init(Quarvo::Chunk* chunk, const EntityData& data, bool loaded, bool manualContinuation) {
  // The base comes first; what follows resets the state that a boat from the pool still has from
  // its last use.
  DamageableEntity::Init(chunk, data, loaded, manualContinuation);
  // A saved health of zero or less means full health, and a larger one is cut to the maximum.
  _curHealth = data.HealF > 0 ? std::min(data.HealF, MaxHealth()) : MaxHealth();
  _movementController->EnableStepUp(false);
  _forwardPressed = IsMoving = false;
  _stroke = _steered = Vec2(0);
  // Without this the first view update would turn a player's look by the whole angle since the
  // last use.
  _shownYaw = Yaw();
  _addPassengerCooldown = 0;
  // Puts the last hit 11 ticks before tick 0, so that even a hit at tick 0 gets past the
  // protection.
  _lastDamageTick = -BOAT_PROTECTION - 1;
  // StrData names the player who sat at the oars when the record was written. This comes last,
  // because AddCreature() reads the cooldown and hands the boat's yaw to the player.
  PlayerMob* body = data.StrData.empty() ? nullptr : LocalBody(_container);
  if (body && SeatsAgain(*body)) AddCreature(*body);
}

void Boat::OnPutToPool() {
  // The passenger goes first: removing the driver moves the passenger into his seat, where the
  // question for Passenger() would no longer find him.
  if (LivingCreature* passenger = Passenger()) RemoveCreature(*passenger);
  if (LivingCreature* driver = Driver()) RemoveCreature(*driver);
  DamageableEntity::OnPutToPool();
}

void Boat::GetEntityData(EntityData& record) const {
  DamageableEntity::GetEntityData(record);
  // Only players are noted. For a creature or an empty seat the cast gives null, and the string
  // stays as the base left it.
  if (const auto* driver = dynamic_cast<const PlayerMob*>(Driver()))
    record.StrData = driver->PlayerController().PlayerId();
  if (const auto* passenger = dynamic_cast<const PlayerMob*>(Passenger()))
    record.StrData2 = passenger->PlayerController().PlayerId();
}

// --- Seats

bool Boat::HasPlayerDriver() const { return IsPlayer(Driver()) || IsPlayer(Passenger()); }

// Links both sides, seat and creature; RemoveCreature() has to undo both.
void Boat::Seat(EntityRef<LivingCreature>& seat, LivingCreature& creature) {
  seat = &creature;
  creature.SetVehicle(this);
}

void Boat::AddCreature(LivingCreature& creature) {
  // Every refusal is silent, so a caller that must know the outcome has to look at the seats
  // afterwards.
  if (Now() < _addPassengerCooldown || IsFull() || IsDead() || Driver() == &creature || Passenger() == &creature)
    return;
  // Leaves the other vehicle first, so that its seat does not go on pointing to this creature.
  if (IVehicle* other = creature.Vehicle()) other->RemoveCreature(creature);
  LivingCreature* driver = Driver();
  if (IsPlayer(&creature)) {
    creature.EnableFly(false);
    creature.SetLook(Yaw());
    // The second seat is free here, since a full boat was refused above. The creature keeps its
    // vehicle and only changes seats; clearing `driver` makes Seat() below choose the oars for the
    // player.
    if (driver && !IsPlayer(driver)) {  // the player takes the oars
      _passenger = driver;
      driver = nullptr;
    }
  }
  Seat(driver ? _passenger : _driver, creature);
  // Holds for both seats and for anyone, so two cannot board within one pause.
  _addPassengerCooldown = Now() + BoardingPause;
  // A held jump belongs to the former driver and must not row on for the next one.
  _forwardPressed = false;
  if (HasPlayerDriver()) UpdateActionButton();
}

void Boat::RemoveCreature(LivingCreature& creature) {
  const bool wasDriver = Driver() == &creature;
  if (!wasDriver && Passenger() != &creature) return;
  // Asked before the seats change, because afterwards a player who leaves no longer counts.
  const bool hadPlayer = HasPlayerDriver();
  if (wasDriver) {  // the passenger moves over to the oars
    // With no passenger this copies an empty reference, and both seats end up free.
    _driver = _passenger;
    _passenger.Clear();
  } else {
    _passenger.Clear();
  }
  creature.SetVehicle(nullptr);
  _forwardPressed = false;
  // Also keeps TakeAboardOrLand() from pulling the same creature straight back in.
  _addPassengerCooldown = Now() + BoardingPause;
  if (hadPlayer) UpdateActionButton();
}

UIElement Boat::GetUsableActionCore(const std::shared_ptr<Item>&, IPlayerController* player) {
  if (!player || !player->PlayerMob()) return UIElement::None;
  const LivingCreature* body = player->PlayerMob();
  // Asked before sneaking, so whoever is aboard can leave while sneaking too; sneaking only hides
  // the offer to board.
  if (body == Driver() || body == Passenger()) return UIElement::UseVehicleLeave;
  return IsFull() || body->IsSneaking() ? UIElement::None : UIElement::UseVehicleBoard;
}

void Boat::DoUsableActionCore(const std::shared_ptr<Item>&, IPlayerController* player) {
  if (!player || !player->PlayerMob() || !TakesPlayers()) return;
  PlayerMob& body = *player->PlayerMob();
  // The same action boards and leaves. AddCreature() checks for itself whether a seat is free.
  Driver() == &body || Passenger() == &body ? RemoveCreature(body) : AddCreature(body);
}

// The hull as it lies, up to its rim. Whoever sits in it looks past it at what lies around.
std::optional<float> Boat::MeetLook(const Engine::Ray& ray) const {
  constexpr Engine::Bounds HULL{{-0.55f, -0.5f, -0.8f}, {0.55f, 0, 1.75f}};  // in the view
  const EntityGo* view = View();
  // Without a view there is no pose to measure against, so the base decides, as it does while a
  // player is aboard.
  if (!view || HasPlayerDriver()) return DamageableEntity::MeetLook(ray);
  const Engine::Transform& pose = view->Pose();
  // The ray is brought into the space of the view, so the box can stay fixed and still fits a boat
  // that is turned or tilted.
  return HULL.Hit({pose.InverseTransformPoint(ray.Origin), pose.InverseTransformDirection(ray.Direction)});
}

// --- On its way

void Boat::Move(Vec2 input) {
  const LivingCreature* driver = Driver();
  if (!driver) return Core::DebugQel::LogError("Input without driver currently isn't supported");
  // Scaled before it is stored, so Stroke() reports the turn that really took effect.
  if (IsPlayer(driver)) input.x *= TurningShare(input);
  _steered = input;
  if (IsPlayer(driver)) {
    Input = {0, input.y, 0};
    // A player's sideways push turns the hull instead of moving it aside: at full push a frame of
    // 0.02 s turns it by 3.6 degrees. Repeat() keeps the yaw within one circle.
    SetLook(Engine::Repeat(Yaw() + input.x * TURN * Engine::Time::Delta(), 360));
  } else {
    Input = {input.x, input.y, 0};
  }
  if (input != Vec2(0)) ProgressStepCycle();  // the oars are heard
}

void Boat::OnUpdate() {
  if (IsDead() || !_movementController) return;
  // A held jump rows straight ahead. It replaces the input of an earlier Move() in this frame,
  // though a turn made there stays.
  if (_forwardPressed && Driver()) Move({0, 1});
  // Publishes this frame's steering and empties the collector, so a frame without Move() yields a
  // stroke of zero.
  _stroke = std::exchange(_steered, Vec2(0));
  DestroyLilyPad();
  if (LivingCreature* driver = Driver(); driver && driver->IsDead()) RemoveCreature(*driver);
  TakeAboardOrLand();
  // Has to be read before Input is cleared below.
  IsMoving = std::abs(Input.y) > 0.001f;
  _movementController->Move(MovementData());
  // Input left standing would keep the boat going after the driver let go.
  Input = Vec3(0);
}

// Creatures climb in from the water, and out on land and while the world is shared. Pets are aboard with a player only:
// alone they would row his boat away.
void Boat::TakeAboardOrLand() {
  // The rule counts like water: while it is off, creatures are put out and none are taken in, even
  // on a lake.
  const bool isAfloat = InLiquid() && RulesOf(_container).CreaturesServe;
  // Both riders are read before the loop starts, passenger first, so the move to the oars inside
  // RemoveCreature() makes the loop miss nobody.
  if (!HasPlayerDriver())
    for (LivingCreature* rider : {Passenger(), Driver()})
      if (rider && (!isAfloat || rider->HasOwner())) RemoveCreature(*rider);
  if (!isAfloat) return;
  if (IsFull() || Now() < _addPassengerCooldown) return;
  // The first creature that fits ends the search, so one boards at most, and the next has to wait
  // for the pause. Owned ones qualify only while a player is aboard.
  for (Quarvo::Entity* entity : _container.EntityLifeCycleSystem()->GetNearbyEntities(Dimension(), VoxelPosition())) {
    auto* creature = dynamic_cast<LivingCreature*>(entity);
    if (creature && !creature->Vehicle() && !creature->IsDead() && !creature->CanSoar() &&
        (HasPlayerDriver() || !creature->HasOwner()) &&
        Engine::SquaredLength(creature->Position() - Position()) <= REACH * REACH)
      return AddCreature(*creature);
  }
}

void Boat::DestroyLilyPad() {
  const VoxelPtr ground = _movementController->GroundPtr();
  if (!ground.HasValue()) return;
  // Looks at the cell below and the one ahead, each with the cell above it. Rounding picks the
  // neighbour: a heading of (0.92, 0, 0.38) gives (1, 0, 0), and (0.7, 0, 0.7) the diagonal (1, 0,
  // 1).
  const Vector3i here = ground.WorldPos(), ahead = here + RoundToV3i(Forward());
  for (const Vector3i& pos : {here, here + Vector3i::Up, ahead, ahead + Vector3i::Up}) {
    if (_container.World()->GetBlock(Dimension(), pos).ItemId() != ItemId::Lily_Pad) continue;
    _container.World()->Apply(
        BlockChangedDataItem(_container.World()->GetBlockDataPosition(Dimension(), pos), BlockDatas::AirBlock));
    if (_container.DropManager())
      _container.DropManager()->DropItem(Dimension(), pos + Vector3i::Up, ItemSet::GetItemClone(ItemId::Lily_Pad, 0));
  }
}

void Boat::Moved(Vec3 position, bool isNewVoxelPosition) {
  // Height is held between 1 and 125, so a boat at 0.4 is set to 1.
  position.y = std::clamp(position.y, 1.0f, 125.0f);
  SetPosition(position);
  StepOnPlates();
  if (isNewVoxelPosition) OnVoxelPositionChanged(_movementController->FeetPtr().WorldPos());
  // Riders report the place that OnViewTransformUpdated() gave them, so their own checks go on
  // while they sit.
  for (LivingCreature* rider : {Driver(), Passenger()})
    if (rider) rider->Moved(rider->Position(), isNewVoxelPosition);
}

void Boat::OnViewTransformUpdated() {
  const EntityGo* view = View();
  if (!view) return;
  const Vec3 seat = view->Position(), ahead = view->Rotation() * Vec3(0, 0, 1);
  // exchange() returns the yaw shown last and stores the new one, so `turn` is the change since
  // the last frame. DeltaAngle() takes the short way: from 350 to 10 it is 20 degrees.
  const float yaw = Engine::ToEuler(view->Rotation()).y, turn = Engine::DeltaAngle(std::exchange(_shownYaw, yaw), yaw);
  const auto place = [&](LivingCreature* rider, Vec3 position) {
    if (!rider) return;
    // A player looks around freely, and the boat carries his look round with it.
    rider->SetLook(IsPlayer(rider) ? Engine::Repeat(rider->Yaw() + turn, 360) : Yaw());
    rider->SetTransform(position);
    if (auto* movement = rider->MovementController()) {
      movement->UpdateInPlace();
      // Set on every update, so that a rider counts as standing, whatever lies under the boat.
      movement->SetMoveState(StateKind::OnGround);
    }
  };
  place(Driver(), seat);
  if (const LivingCreature* driver = Driver(); driver && driver->View())
    driver->View()->Pose().SetRotation(view->Rotation());  // at the oars only his head turns
  // One block ahead of the driver, along the hull.
  place(Passenger(), seat + ahead);
  // Comes last, because the oars are aimed at the hands of a rower who has just been placed.
  TurnPaddles();
}

void Boat::InitView() {
  DamageableEntity::InitView();
  // Cleared before the early return, so that a boat without a view does not hold parts of an
  // earlier one.
  _leftPaddle = _rightPaddle = _hold = {};
  EntityGo* view = View();
  if (!view || view->EntityRenderers.empty()) return;
  Engine::SceneObject& body = view->EntityRenderers.front().Body()->Object();
  _leftPaddle = body.Child("PaddleL");
  _rightPaddle = body.Child("PaddleR");
  _hold = body.Child("Hold");
  // A view that was used before may still have its hold; only a missing one is made.
  if (!_hold) _hold = MakeHold(body);
}

void Boat::SetMeshRendererVisibility(bool value, EntityGo* view, bool first) {
  DamageableEntity::SetMeshRendererVisibility(value, view, first);
  // The hold is an object of its own, added by InitView(), so it is switched separately.
  if (_hold) _hold->SetActive(value);
}

// The oars follow the hands of who rows. His body sits as the boat lies, so places in the one are places in the other,
// and nothing trembles on the way.
void Boat::TurnPaddles() {
  // A creature at the oars, or nobody, gives null, and both oars return to their rest position.
  const auto* rower = dynamic_cast<const PlayerMob*>(Driver());
  const PlayerGo* body = rower ? rower->PlayerGo() : nullptr;
  const auto turn = [&](const Engine::ObjectRef& paddle, Engine::ObjectRef Equipment::*hand, float side) {
    if (!paddle) return;
    Engine::Quat rotation = Engine::NO_ROTATION;
    if (const Engine::ObjectRef holder = body ? body->Equipment().*hand : Engine::ObjectRef()) {
      const Vec3 grip = body->Pose().InverseTransformPoint(holder->Pose.Position());
      // Points the oar along the line from its rowlock to the hand. A `side` of -1 mirrors the
      // rowlock for the left oar.
      rotation = Engine::LookRotation(grip - ROWLOCK * Vec3(side, 1, 1));
    }
    paddle->Pose.SetLocalRotation(rotation);
  };
  turn(_leftPaddle, &Equipment::HandHolderL, -1);
  turn(_rightPaddle, &Equipment::HandHolderR, 1);
}

// --- Harm

bool Boat::ProduceImpact(float value, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                         Quarvo::Entity* who) {
  // When this returns true the hit is dealt with, and neither health nor the protection time
  // changes.
  if (EntityDummyBehaviour::TellHit(*this, value, direction, item, type)) return false;
  // A value that is not finite must not reach the health: NaN would survive the clamp and make the
  // test for death false from then on.
  if (IsDead() || type == DamageType::Falling || Now() - _lastDamageTick <= BOAT_PROTECTION || !std::isfinite(value))
    return false;
  auto* attacker = dynamic_cast<PlayerMob*>(who);
  // In creative one blow of a player takes the whole health; otherwise damage is worked out with
  // an armor of 0.
  if (_container.GameData()->IsCreative() && DamageCalculator::IsPlayersDoing(type, who))
    value = MaxHealth();
  else
    value = DamageCalculator::CalculateDamageWithArmor(0, value, type,
                                                       attacker ? &attacker->PlayerController() : nullptr, *this);
  // With damage of 1.5 a hit, health goes 4, 2.5, 1, 0, and the third hit destroys the boat.
  _curHealth = std::clamp(_curHealth - value, 0.0f, MaxHealth());
  _lastDamageTick = Now();
  if (_curHealth <= 0) OnDead(type);
  return false;
}

void Boat::KnockByBobber(Vec3 pos) {
  if (_container.GameData()->IsSurvival()) return DamageableEntity::KnockByBobber(pos);
  // Outside survival the bobber destroys the boat at once, unless this call takes the kill over.
  if (EntityDummyBehaviour::TellKill(*this)) return;
  _curHealth = 0;
  OnDead(DamageType::Player);
}

void Boat::OnDead(DamageType type) {
  // Passenger first, for the same reason as in OnPutToPool(). Both must be out before the boat is
  // disposed of, or they would keep it as their vehicle.
  if (LivingCreature* passenger = Passenger()) RemoveCreature(*passenger);
  if (LivingCreature* driver = Driver()) RemoveCreature(*driver);
  DamageController().ResetParameters();
  const bool isBurning = type == DamageType::Fire || type == DamageType::AfterBurning;
  // Only survival leaves a drop, so the kill by a bobber, which happens outside it, leaves none.
  if (_container.GameData()->IsSurvival() && _container.DropManager())
    _container.DropManager()->DropItem(Dimension(), VoxelPosition(), Id(), nullptr, 0, isBurning);
  RaiseDeathDisposedAction();
  _container.EntityLifeCycleSystem()->DisposeEntity(Chunk(), *this);
  // RemoveCreature() refreshes the button only if a player was aboard; this covers one who stands
  // outside.
  UpdateActionButton();
}

}  // namespace Qel::Quarvo
