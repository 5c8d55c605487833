/*
 * Runs a wolf, wild or tame: whom it fights, when it sits and what a player can do with it. A tame
 * one hears of its owner's fights in two ways, through the global hit event for hits he deals and
 * through OnOwnerWasAttacked for hits he takes, and both can end in AddEnemy and StartAttack.
 * StandUp interrupts sitting and leaves a mark in _wasSit; OnTick seats the wolf again once chase,
 * flight and liquid are behind it. Both subscription sets hold a pointer to the wolf, so they are
 * cleared before it goes to the pool.
 */
#include "entities/species/tame/Wolf.h"

#include <algorithm>

#include "core/RandomManager.h"
#include "entities/CreatureInfo.h"
#include "entities/LivingCreature.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/species/Habits.h"
#include "input/body/PlayerMob.h"
#include "items/Item.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

constexpr float TAME_HEALTH = 20;
constexpr int STROLLS_WITHIN = 5;  // blocks of its owner
// The draw must be above this: 0.66 itself fails, 0.67 tames.
constexpr float REFUSES = 0.66f;   // share of the bones that do not tame it

bool IsFeared(EntityId id) { return id == EntityId::Creeper || id == EntityId::Ghast; }

}  // namespace

void Wolf::SetIsAngry(bool value) {
  if (IsAngry() != value) SetFlags(Angry, value ? Angry : 0);
}

bool Wolf::CanEat(ItemId item) const {
  using enum KitloCore::ItemId;
  static constexpr ItemId MEAT[] = {Raw_Porkchop,   Cooked_Porkchop, Raw_Beef,   Steak,         Raw_Chicken,
                                    Cooked_Chicken, Rotten_Flesh,    Raw_Rabbit, Cooked_Rabbit, Raw_Salmon,
                                    Cooked_Salmon,  Raw_Bear,        Raw_Lion,   Cooked_Bear,   Cooked_Lion};
  return std::ranges::count(MEAT, item) > 0;
}

float Wolf::MaxHealth() const { return HasOwner() ? TAME_HEALTH : Tameable::MaxHealth(); }

// --- Its life

void Wolf::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  // A pooled wolf can be set up again, so the mark and the subscription of its former life go
  // first; otherwise a death would be heard twice.
  _wasSit = false;
  _subscriptions.Clear();
  IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  if (player && player->PlayerStats()) _subscriptions.Add<&Wolf::OnPlayerDied>(player->PlayerStats()->PlayerDied, this);
  Tameable::Init(chunk, data, loaded);
  const bool isSurvival = _container.GameData()->IsSurvival();
  // A wolf that starts out angry takes up the chase at once, but only in survival, when the local
  // player has a body and is not its owner.
  if (IsAngry() && isSurvival && player && player->PlayerMob() && !IsOwner(*player))
    PlayChaseAndAttackAction(*player->PlayerMob(), true);
}

void Wolf::InitOwner(const std::string& ownerId) {
  // Cleared before adding, so that a second call does not make the wolf hear each hit twice. With
  // an empty id it listens to no fights.
  _ownersFights.Clear();
  if (!ownerId.empty()) _ownersFights.Add<&Wolf::ReactOwnerAttack>(GlobalHitEvent, this);
  Tameable::InitOwner(ownerId);
}

void Wolf::OnPutToPool() {
  _subscriptions.Clear();
  _ownersFights.Clear();
  Tameable::OnPutToPool();
}

void Wolf::StandUp() {
  SetIsSitting(false);
  ShowSitting(false);
  _wasSit = true;
}

void Wolf::OnTick(int64_t tick) {
  Tameable::OnTick(tick);
  // While one of these conditions holds, the mark stays set and a later tick tries again.
  if (!_wasSit || IsDead() || !Creature()->Chunk() || !RulesOf(_container).CreaturesHaveHabits) return;
  if (Active<ChaseAndAttackCreatureAction>() || Active<GoFromHazardCreatureAction>() || Creature()->InLiquid()) return;
  _wasSit = false;
  SetIsSitting(true);
}

void Wolf::PlanAction() {
  PlayerMob* owner = Owner();
  if (IsSitting() && HasOwner()) {
    // A wolf that has to leave liquid gets no idle action, which would hold it there; the mark
    // brings it back to sitting later.
    if (LeaveLiquid()) {
      _wasSit = true;
    } else {
      ShowSitting(true);
      CreatureActions::PlayIdle(*this);
    }
    return;
  }
  ShowSitting(false);
  // An owner who is absent or in another dimension gives no point to stroll around, so the common
  // plan takes over.
  if (owner && owner->Dimension() == Creature()->Dimension())
    CreatureActions::Play<RoamCreatureActionExt>(*this, owner, STROLLS_WITHIN);
  else
    Tameable::PlanAction();
}

void Wolf::RaiseInWaterStateChanged(InLiquidState state) {
  if (HasOwner() && IsSitting()) StandUp();
  Tameable::RaiseInWaterStateChanged(state);
}

void Wolf::RaiseInLavaStateChanged(InLiquidState state) {
  Tameable::RaiseInLavaStateChanged(state);
  if (state == InLiquidState::None || !IsSitting()) return;
  // Unlike StandUp, this sets no mark: water interrupts the sitting, lava ends it.
  SetSitMode(SitModeType::None);
  ShowSitting(false);
}

// --- Whom it fights

bool Wolf::CanAttackTaget(const LivingCreature& target) const {
  return !IsFeared(target.Id()) && !(target.Id() == EntityId::Horse && target.HasOwner());
}

// The order counts. Prey of wild wolves and skeletons are accepted before the enemy test, so they
// need not have done anything. Whatever is left must be an enemy and allowed by CanAttackTaget;
// for a tame wolf facing a player, the difficulty and the ownership decide as well.
bool Wolf::WillAttack(LivingCreature& who) {
  if (IsSitting()) return false;
  if (!HasOwner() && (who.Id() == EntityId::Rabbit || who.Id() == EntityId::Sheep)) return true;
  if (who.Id() == EntityId::Skeleton || who.Id() == EntityId::BlackSkeleton) return true;
  if (!CanAttackTaget(who) || !Creature()->IsEnemy(who)) return false;
  auto* player = dynamic_cast<PlayerMob*>(&who);
  return !player || !HasOwner() ||
         (_container.GameSettings()->Difficulty() != LevelDifficulty::Peaceful && !IsOwner(player->PlayerController()));
}

bool Wolf::WillHitBack(IPlayerController* player) {
  return _container.GameSettings()->Difficulty() != LevelDifficulty::Peaceful &&
         !(player && HasOwner() && IsOwner(*player));
}

void Wolf::PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility) {
  // A calm wolf does not chase players, even when another method asks for it; SetIsAngry has to
  // come first.
  if (IsAngry() || target.Id() != EntityId::Player) Tameable::PlayChaseAndAttackAction(target, checkVisibility);
}

void Wolf::Attack(LivingCreature& target) {
  Tameable::Attack(target);
  Habits::Strike(*this, target, DamageType::Wolf);
}

void Wolf::OnHit(float damage, DamageType type, Engine::Vec3 direction, Entity* attacker) {
  // Anger is set before the common reaction, so that a chase of a player started from there is not
  // refused by PlayChaseAndAttackAction.
  if (Habits::IsPlayersAttack(*Creature(), type, attacker)) SetIsAngry(true);
  Tameable::OnHit(damage, type, direction, attacker);
}

void Wolf::ReactOwnerAttack(IPlayerController* who, DamageType, float, LivingCreature& target) {
  // The event is global, so hits by strangers arrive here too and are dropped, as are those the
  // owner deals to himself.
  if (!who || IsDead() || target.IsDead() || !IsOwner(*who) || &target == who->PlayerMob()) return;
  if (IsSitting()) {
    // A seated wolf stays out of its owner's attacks; only being struck by him gets it up.
    if (&target == Creature()) StandUp();
    return;
  }
  // Creatures of the same owner are spared, even when he hits them himself.
  if (target.OwnerId == OwnerId() || !CanAttackTaget(target)) return;
  Creature()->AddEnemy(&target);
  StartAttack(target);
}

void Wolf::OnOwnerWasAttacked(IPlayerController& owner, DamageType, float, LivingCreature& attacker) {
  if (IsDead() || attacker.IsDead() || !IsOwner(owner) || &attacker == owner.PlayerMob()) return;
  if (attacker.Dimension() != Creature()->Dimension()) return;  // the attacker is out of reach
  if (IsSitting()) {
    const auto reach = float(Info().MaxChaseDistance);
    // Squares are compared, which saves a root: with a reach of 16, an attacker 17 blocks away
    // gives 289 > 256 and the wolf stays seated.
    if (Engine::SquaredLength(attacker.Position() - Position()) > reach * reach) return;  // it guards its home
    StandUp();
  }
  TryTeleportToOwner();
  Creature()->AddEnemy(&attacker);
  StartAttack(attacker);
}

// --- What players do with it

UIElement Wolf::GetUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  if (!player || !RulesOf(_container).CreaturesServe || Active<PanicCreatureAction>()) return UIElement::None;
  const bool isOwner = IsOwner(*player);
  if (item) {
    if (!isOwner) {
      if (IsAngry() && _container.GameData()->IsSurvival()) return UIElement::None;
      if (item->ItemId == ItemId::Bone) return UIElement::UseMobTame;
    }
    if (CanEat(item->ItemId) && (HasOwner() || !IsAdult())) return UIElement::UseMobFeed;
    if (item->ItemId == ItemId::Dye && HasOwner()) return UIElement::UsePaint;
  }
  // Reached with an empty hand or an item that has no use here. A wolf that sat down by itself
  // offers its owner neither order.
  if (!isOwner || SitMode() == SitModeType::Self) return UIElement::None;
  return IsSitting() ? UIElement::UseMobFollow : UIElement::UseMobSit;
}

void Wolf::DoUsableActionCore(const std::shared_ptr<Item>& item, IPlayerController* player) {
  switch (GetUsableActionCore(item, player)) {
    case UIElement::UsePaint:
      return Dye(*item, *player);
    case UIElement::UseMobSit:
    case UIElement::UseMobFollow:
      // A direct order cancels a pending return to sitting; otherwise a wolf told to follow could
      // sit down again in a later tick.
      _wasSit = false;
      return SetIsSitting(!IsSitting());
    case UIElement::UseMobFeed:
      return Feed(*item, *player);
    case UIElement::UseMobTame:
      return TryTame(*item, *player);
    default:
      return;
  }
}

void Wolf::TryTame(const Item& bone, IPlayerController& player) {
  const bool success = Core::RandomManager::NextFloat() > REFUSES;
  // Win comes before the healing because MaxHealth depends on having an owner: once tame, the wolf
  // is filled up to 20.
  Win(bone, player, success);
  if (!success) return;
  Creature()->SetCurHealth(MaxHealth());
  SetIsSitting(true);
}

}  // namespace Qel::Quarvo
