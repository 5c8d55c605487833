/*
 * Runs a creeper's fuse, from lighting to the blast, and its fear of ocelots. Word 0 of the
 * additional data holds the ticks left and word 1 whether it was lit by hand; both are changed
 * with an event. Attacking, lighting and loading all lead to Fuse, whose delegate action counts
 * down in FuseActionTick and ends in Explode or in a reset. Once it is lit by hand, the chase and
 * movement hooks do nothing, so they cannot replace that action.
 */
#include "entities/species/foes/Creeper.h"

#include <algorithm>

#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/SimpleActions.h"
#include "entities/explosions/ExplosionManager.h"
#include "entities/species/Habits.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/SoundEntityType.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float WAITING_RANGE = 7, OCELOT_SCARE_DIST = 10;  // blocks
constexpr int LOOK_EVERY = 6;                               // ticks
constexpr FoeKind CREEPER{.Id = EntityId::Creeper, .Blow = DamageType::Blast};

float PowerOn(LevelDifficulty difficulty) {
  // Easy gives 3 * 0.5 = 1.5 and Hard 3 * 1.33 = 3.99; every other difficulty gets the plain 3.
  return difficulty == LevelDifficulty::Easy   ? Creeper::EXPLOSION_POWER * Creeper::EASY_DIF_COEF_EXPLOSION
         : difficulty == LevelDifficulty::Hard ? Creeper::EXPLOSION_POWER * Creeper::HARD_DIF_COEF_EXPLOSION
                                               : Creeper::EXPLOSION_POWER;
}

}  // namespace

Creeper::Creeper(IServiceLocator& container) : Foe(container, CREEPER) {}

void Creeper::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  Habits::FillWords(*Creature(), {DEFAULT_FUSE_TIME, 0});
  int32_t& fuse = Creature()->AdditionalData[0];
  // FuseLeft() reads this word as a uint8_t, so a value out of range would come back as a wrong
  // number of ticks. Such a value is treated as a fuse that is not lit.
  if (fuse < 0 || fuse > DEFAULT_FUSE_TIME) fuse = DEFAULT_FUSE_TIME;
  _divTick = 0;
  _isFused = false;
  Foe::Init(chunk, data, loaded);
  // A fuse that had begun to burn goes on from the ticks it had left instead of starting anew.
  if (FuseLeft() < DEFAULT_FUSE_TIME) Fuse(FuseLeft());
}

void Creeper::OnPutToPool() {
  _isFused = false;
  Foe::OnPutToPool();
}

// --- The fuse

void Creeper::SetFuse(int ticks) {
  Creature()->AdditionalData[0] = ticks;
  Creature()->RaiseAdditionalDataChanged();
}

void Creeper::Fuse(int ticks) {
  // An attack passes 0 and makes no sound here, since Think has already played the hiss when the
  // attack state began.
  if (ticks > 0) Creature()->PlaySound(SoundEntityType::Fuse);
  SetFuse(ticks);
  CreatureActions::PlayDelegateAction(*this, [this] { return FuseActionTick(); });
}

CreatureAction::TickResult Creeper::FuseActionTick() {
  // The tick is taken off before the tests, so a fuse of 1 bursts in this very call, and a fuse of
  // 0 stays at 0 and bursts too.
  SetFuse(std::clamp(FuseLeft() - 1, 0, DEFAULT_FUSE_TIME));
  // A fuse that an attack started goes out when no player is within range. One lit by hand burns
  // on without anybody near.
  if (!IsIgnited() && !IsPlayerNear()) {
    _isFused = false;
    SetFuse(DEFAULT_FUSE_TIME);
    return CreatureAction::TickResult::Break;
  }
  if (FuseLeft() > 0) return CreatureAction::TickResult::Yield;
  Explode();
  return CreatureAction::TickResult::Break;
}

bool Creeper::IsPlayerNear() const {
  return std::ranges::any_of(PlayerBodies(_container), [&](const PlayerMob* body) {
    // Squares are compared to spare a root, and the limit itself is outside: a player at exactly 7
    // blocks does not count as near.
    return body->Dimension() == Creature()->Dimension() &&
           Engine::SquaredLength(body->Position() - Position()) < WAITING_RANGE * WAITING_RANGE;
  });
}

void Creeper::Explode() {
  LivingCreature& creature = *Creature();
  // Place and dimension are copied before the creature is disposed of, because the explosion needs
  // them afterwards.
  const Vec3 place = creature.Position();
  const DimensionType dimension = creature.Dimension();
  SetFuse(DEFAULT_FUSE_TIME);  // the fuse has burnt down
  creature.RaiseDeathDisposedAction();
  _container.EntityLifeCycleSystem()->DisposeEntity(creature.Chunk(), creature);
  // Without an explosion manager the creeper just vanishes.
  if (!_container.ExplosionManager()) return;
  _container.ExplosionManager()->ActivateController().Explosion(
      dimension, place, PowerOn(_container.GameSettings()->Difficulty()), false, nullptr, &creature);
}

void Creeper::Think(int64_t) {
  // A flight from fire, or a ride, only interrupts a burning fuse.
  if (FuseLeft() < DEFAULT_FUSE_TIME && !Active<DelegateCreatureAction>())
    CreatureActions::PlayDelegateAction(*this, [this] { return FuseActionTick(); });
  // The look round happens on every sixth call: it leaves 5 in the counter, five calls take that
  // down to 0, and the next one looks again.
  if (_divTick-- > 0) return;
  _divTick = LOOK_EVERY - 1;
  const auto* chase = Active<ChaseAndAttackCreatureAction>();
  // _isFused holds the hiss to one per attack, as the state stays on Attack over many looks.
  // FuseActionTick clears it when the fuse goes out.
  if (chase && chase->CreatureState() == ChaseAndAttackCreatureAction::State::Attack && !_isFused) {
    _isFused = true;
    Creature()->PlaySound(SoundEntityType::Fuse);
  }
  TryRunAwayFromOcelot(nullptr);
}

// --- Attacks and hits

void Creeper::Attack(LivingCreature& target) {
  CreatureBrains::Attack(target);
  Fuse(0);
}

bool Creeper::ProduceImpact(float damage, Vec3 direction, const std::shared_ptr<Item>& item, DamageType type,
                            Entity* who) {
  if (who && who->Id() == EntityId::Creeper) damage = Creature()->CurHealth();  // one creeper sets off the next
  return Foe::ProduceImpact(damage, direction, item, type, who);
}

void Creeper::PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility) {
  if (!IsIgnited()) Foe::PlayChaseAndAttackAction(target, checkVisibility);
}

void Creeper::OnEntityPositionUpdated(Vector3i pos, LivingCreature& entity) {
  if (!IsIgnited() && !TryRunAwayFromOcelot(&entity)) Foe::OnEntityPositionUpdated(pos, entity);
}

void Creeper::OnVoxelPositionChanged(Vector3i pos) {
  if (!IsIgnited() && !TryRunAwayFromOcelot(nullptr)) Foe::OnVoxelPositionChanged(pos);
}

UIElement Creeper::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  return player && item && item->ItemId == ItemId::Flint_and_Steel && RulesOf(_container).CreaturesServe
             ? UIElement::UseMobFire
             : UIElement::None;
}

void Creeper::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  // The conditions are tested again here, so a call without the right item or against the game
  // rules lights nothing.
  if (GetUsableActionCore(item, player) != UIElement::None) ExplodeCreeper();
}

void Creeper::ExplodeCreeper() {
  Creature()->AnimatorUser().SetBool(AnimProp().AttackId, true);
  Creature()->AdditionalData[1] = 1;
  Creature()->RaiseAdditionalDataChanged();
  // Lighting a creeper whose fuse already burns does not start the count again; the word set above
  // only keeps it from going out.
  if (FuseLeft() == DEFAULT_FUSE_TIME) Fuse(DEFAULT_FUSE_TIME);
}

// --- Ocelots. True: it runs.

bool Creeper::TryRunAwayFromOcelot(LivingCreature* mover) {
  if (Active<RunAwayCreatureAction>()) return true;
  const IEntityLifeCycleSystem* lifeCycle = _container.EntityLifeCycleSystem();
  if (!ActiveAction() || !lifeCycle) return false;
  auto isScary = [&](const Entity& other) {
    return other.Id() == EntityId::Ocelot && other.Dimension() == Creature()->Dimension() &&
           Engine::SquaredLength(other.Position() - Position()) <= OCELOT_SCARE_DIST * OCELOT_SCARE_DIST;
  };
  const Entity* ocelot = mover && isScary(*mover) ? mover : nullptr;
  // On weaker devices the search through nearby entities is left out, and an ocelot is noticed
  // just when it moves itself and is passed in as the mover.
  if (!mover && _container.GameSettings()->GetPerformance() >= DevicePerformance::Medium)
    for (const Entity* other : lifeCycle->GetNearbyEntities(Creature()->Dimension(), Creature()->VoxelPosition()))
      if (isScary(*other)) ocelot = other;
  if (!ocelot) return false;
  const Vec3 way = Position() - ocelot->Position();
  Creature()->AnimatorUser().SetBool(AnimProp().AttackId, false);
  // The fuse must be reset before the flight starts. Think takes a partly burnt fuse without a
  // delegate action for an interrupted one and would start it again, which would end the flight.
  SetFuse(DEFAULT_FUSE_TIME);
  // A creeper at the very same spot as the ocelot has no direction to run in, and a zero vector
  // cannot be normalized, so it takes +z.
  CreatureActions::Play<RunAwayCreatureAction>(*this, way == Vec3(0) ? Vec3(0, 0, 1) : Engine::Normalize(way),
                                               OCELOT_SCARE_DIST);
  return true;
}

}  // namespace Qel::Quarvo
