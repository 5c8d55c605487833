/*
 * Seats one rider on a creature and keeps the two together. SetRider and ResetRider change the
 * seat, the mount's agent height and the player's action button, and both let go of the old rider
 * through Unseat. While he sits there, an update of the mount's view puts him back on the saddle,
 * and Moved passes the step on to him. OnMounted and OnDismounted are the hooks for what a kind
 * adds.
 */
#include "entities/species/tame/Mount.h"

#include "engine/scene/SceneObject.h"
#include "entities/LivingCreature.h"
#include "entities/movement/MovementController.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/LocalPlayer.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

using Engine::Vec3;

constexpr float SEAT_HEIGHT = 0.2f;  // above the saddle, blocks

// --- Getting on and off

void Mount::SetRider(LivingCreature& rider) {
  // A creature cannot ride itself, and seating the same rider twice changes nothing.
  if (Rider() == &rider || &rider == Creature()) return;
  // Unseat and not ResetRider: a mere change of riders must not run OnDismounted or make new plans
  // in between.
  Unseat();
  if (rider.Id() == EntityId::Player) rider.EnableFly(false);
  // Set before SetVehicle, so that an AddCreature coming back from there finds the seat taken and
  // does nothing.
  _rider = &rider;
  rider.SetVehicle(this);
  if (MovementController* movement = Creature()->MovementController()) movement->SetAgentHeight(SadledAgentHeight());
  OnMounted();
  IClientPlayerController* player = LocalPlayer(_container);
  if (player && HasPlayerDriver()) player->UpdateActionButton();
}

void Mount::ResetRider() {
  if (!Rider()) return;
  // Asked before Unseat, since afterwards there is no rider left to tell.
  const bool hadPlayer = HasPlayerDriver();
  Unseat();
  if (MovementController* movement = Creature()->MovementController())
    movement->SetAgentHeight(Creature()->BoundBox().Size().y);
  OnDismounted();
  if (!IsDead()) PlanAction();
  IClientPlayerController* player = LocalPlayer(_container);
  if (player && hadPlayer) player->UpdateActionButton();
}

// The seat is cleared first, since SetVehicle calls back.
void Mount::Unseat() {
  LivingCreature* rider = Rider();
  _rider.Clear();
  if (!rider) return;
  const MovementController* movement = rider->MovementController();
  if (movement && movement->SuffocatingInSolid()) rider->SetTransform(Position());  // in a cave that is too low
  rider->SetVehicle(nullptr);
}

void Mount::AddCreature(LivingCreature& passenger) {
  if (!Rider() && !IsDead()) SetRider(passenger);
}
void Mount::RemoveCreature(LivingCreature& passenger) {
  if (Rider() == &passenger) ResetRider();
}

bool Mount::HasPlayerDriver() const { return Rider() && Rider()->Id() == EntityId::Player; }
Entity& Mount::Entity() { return *Creature(); }
void Mount::SetLook(float yaw) { Creature()->SetLook(yaw); }
void Mount::MoveVertical(float direction) { Creature()->MoveVertical(direction); }

bool Mount::IsHeadInLiquid() const {
  const MovementController* movement = Creature()->MovementController();
  return movement && movement->IsHeadInLiquid();
}

// --- On its way

Vec3 Mount::SaddlePlace() const {
  const EntityGo* view = Creature()->View();
  const Engine::PieceRef body =
      view && !view->EntityRenderers.empty() ? view->EntityRenderers.front() : Engine::PieceRef();
  const Engine::ObjectRef saddle = body ? body.Body()->Object().Child("SaddleBone") : Engine::ObjectRef();
  // Without a saddle bone he sits at three quarters of the body's height: 1.5 blocks up on one
  // that is 2 high.
  if (!saddle) return Position() + Vec3(0, Creature()->BoundBox().Size().y * 0.75f, 0);
  return saddle->Pose.Position() + Vec3(0, SEAT_HEIGHT - ToCentred(0), 0);  // bodies are drawn lower than they stand
}

void Mount::OnViewTransformUpdated() {
  LivingCreature* rider = Rider();
  if (!rider) return;
  // A player keeps his own look; other riders face where the mount faces.
  if (rider->Id() != EntityId::Player) rider->SetLook(Creature()->Yaw());
  rider->SetTransform(SaddlePlace());
  const EntityGo *view = Creature()->View(), *body = rider->View();
  if (view && body) body->Pose().SetRotation(view->Rotation());  // SetTransform has turned it to where he looks
  if (MovementController* movement = rider->MovementController()) {
    movement->UpdateInPlace();
    // Forced after the update, so that the rider counts as standing whatever is below him.
    movement->SetMoveState(StateKind::OnGround);
  }
}

void Mount::Moved(Vec3 position, bool isNewVoxelPosition) {
  CreatureBrains::Moved(position, isNewVoxelPosition);
  if (LivingCreature* rider = Rider()) rider->Moved(rider->Position(), isNewVoxelPosition);
}

// With a rider on it, the mount's own reaction to water, and below to suffocation, is held back.
void Mount::RaiseInWaterStateChanged(InLiquidState state) {
  if (!Rider()) CreatureBrains::RaiseInWaterStateChanged(state);
}
void Mount::RaiseSuffocatingStateChanged(bool state) {
  if (!Rider()) CreatureBrains::RaiseSuffocatingStateChanged(state);
}

// --- Its life

void Mount::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _rider.Clear();
  CreatureBrains::Init(chunk, data, loaded);
}

void Mount::OnDead() {
  ResetRider();
  CreatureBrains::OnDead();
}

void Mount::OnPutToPool() {
  CreatureBrains::OnPutToPool();
  // Unseat alone: on the way to the pool it needs neither OnDismounted nor new plans.
  Unseat();
}

}  // namespace Qel::Quarvo
