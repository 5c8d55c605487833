/*
 * Lets a creature do one action at a time, and passes plain questions and orders on to its body,
 * which must be set first. Init opens a life in the world; after that OnTick advances a blow,
 * plans an action if there is none, ticks it and plans the next when it breaks, while
 * UpdateCreature runs its per-frame part. Every change of action goes through SetActiveAction, and
 * Dispose shuts the way for new ones until the next Init.
 */
#include "entities/ai/CreatureBrains.h"

#include <utility>

#include "entities/CreatureInfo.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/AnimatorUser.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IPlayerController.h"
#include "shell/records/EntityData.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

CreatureBrains::CreatureBrains(IServiceLocator& container) : _container(container) {}
CreatureBrains::~CreatureBrains() = default;

// --- Its body

const CreatureInfo& CreatureBrains::Info() const { return _creature->Info(); }
Vec3 CreatureBrains::Position() const { return _creature->Position(); }
bool CreatureBrains::IsDead() const { return _creature->IsDead(); }
bool CreatureBrains::IsInLove() const { return _creature->IsInLove(); }
bool CreatureBrains::CanLove() const { return _creature->AgeLove() == LivingCreature::AdultDelimiter; }
bool CreatureBrains::IsAdult() const { return _creature->IsAdult(); }
bool CreatureBrains::HasOwner() const { return _creature->HasOwner(); }
const std::string& CreatureBrains::OwnerId() const { return _creature->OwnerId; }
float CreatureBrains::MaxHealth() const { return Info().MaxHealth; }
int CreatureBrains::GetArmor() const { return Info().Armor; }
void CreatureBrains::Move(Vec2 input, bool needRun) { _creature->Move(input, needRun); }
void CreatureBrains::LookAtTarget(Vec3 point) { _creature->LookAtTarget(point, 1); }
void CreatureBrains::EnableLoveMode() { _creature->EnableLoveMode(); }
void CreatureBrains::SetMoveOnTargetInput(Vec3) { _creature->Input = {0, 1, 0}; }
void CreatureBrains::Moved(Vec3 position, bool isNewVoxelPosition) { _creature->Moved(position, isNewVoxelPosition); }
UIElement CreatureBrains::GetUsableActionCore(const std::shared_ptr<Item>&, IPlayerController*) {
  return UIElement::None;
}

// Chooses no place, yet still overwrites pos with zero, so a caller must look at the answer before
// using it.
bool CreatureBrains::ForceMoveTo(Vector3i& pos, bool) {
  pos = {};
  return false;
}

// The clip's length is divided by the speed of its state: a clip of 3 s at speed 2 lasts 1.5 s.
float CreatureBrains::StateLength(std::string_view name) const {
  const auto animator = _creature->AnimatorUser().Get();
  if (!animator || !animator->Graph()) return 0;
  const Engine::AnimatorGraph& graph = *animator->Graph();
  const int state = graph.Find(Engine::StateNamed(name));
  if (state < 0 || graph.States[size_t(state)].Clip < 0) return 0;
  return graph.Clips[size_t(graph.States[size_t(state)].Clip)].Length / graph.States[size_t(state)].Speed;
}

// --- Actions

class CreatureBrains::ActionCall {
 public:
  explicit ActionCall(CreatureBrains& brains) : _brains(brains) { ++_brains._callDepth; }
  // Only the outermost call empties the list. An action that replaces itself inside Tick is still
  // running its own code, so resetting it or handing it out again must wait until that code has
  // returned.
  ~ActionCall() {
    if (--_brains._callDepth > 0) return;
    while (!_brains._replaced.empty()) {
      std::unique_ptr<CreatureAction> action = std::move(_brains._replaced.back());
      _brains._replaced.pop_back();
      CreatureAction::Release(std::move(action));
    }
  }

 private:
  CreatureBrains& _brains;
};

// The old action leaves the slot before Exit, so ActiveAction is null there, but it keeps its
// controller until Exit is done. The new one gets its controller before Enter, which may already
// use the body.
void CreatureBrains::SetActiveAction(std::unique_ptr<CreatureAction> action) {
  const ActionCall call(*this);
  if (std::unique_ptr<CreatureAction> old = std::move(_activeAction)) {
    old->Exit();
    old->_controller = nullptr;
    _replaced.push_back(std::move(old));
  }
  if (!action || !_isInWorld) return;
  _activeAction = std::move(action);
  _activeAction->_controller = this;
  _activeAction->Enter();
}

void CreatureBrains::PlanAction() {
  // A passenger in a boat cannot steer, so it idles; the driver plans like a creature on foot.
  if (_creature->IsInBoat() && !_creature->Vehicle()->IsDriver(*_creature))
    CreatureActions::PlayIdle(*this);
  else if (!TrySetFollowAction())
    Roam();
}

void CreatureBrains::Roam() { CreatureActions::PlayRoam(*this); }

void CreatureBrains::OnTick(int64_t) {
  AttackSequenceTick();
  if (!_isInWorld || IsDead()) return;
  if (!_activeAction) PlanAction();
  CreatureAction* const action = _activeAction.get();
  if (!action) return;
  {
    const ActionCall call(*this);
    // Compared while the call is still open: a replaced action is not back in the pool yet, so the
    // same address cannot belong to a new use of it.
    if (action->Tick() != CreatureAction::TickResult::Break || action != _activeAction.get()) return;
  }
  ReleaseAction();
  // Asked again, because the tick or Exit may have killed the creature or taken it out of the
  // world.
  if (_isInWorld && !IsDead()) PlanAction();
}

void CreatureBrains::UpdateCreature() {
  if (!_activeAction) return;
  const ActionCall call(*this);
  _activeAction->Update();
}

// --- Its life

EntityId CreatureBrains::SettingsId(const EntityData&) { return _creature->Id(); }

void CreatureBrains::Init(Chunk*, const EntityData& data, bool) {
  _killed.Clear();
  // Far below zero, so that even at tick 0 a new life counts its last hit and attack as a million
  // ticks old.
  constexpr int64_t LONG_AGO = -1'000'000;
  _isInWorld = true;
  StopAttack();
  _death.Stop();
  _lastAttackTime = _lastDamageTick = LONG_AGO;
  _creature->LastPlayerHitTime = LONG_AGO;
  _player.Clear();
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->UpdateEntityPosition(data.Pos, *_creature);
  for (PlayerMob* player : PlayerBodies(_container)) OnEntityPositionUpdated(player->VoxelPosition(), *player);
}

void CreatureBrains::Dispose() {
  // Cleared first: whatever Exit tries to start is then refused by SetActiveAction.
  _isInWorld = false;
  ReleaseAction();
  StopAttack();
  _death.Stop();
}

void CreatureBrains::VehicleChanged() {
  // A chase goes on through the change; anything else is planned anew, since the seat decides
  // whether it may roam.
  if (_isInWorld && !IsDead() && !Active<ChaseAndAttackCreatureAction>()) PlanAction();
}

}  // namespace Qel::Quarvo
