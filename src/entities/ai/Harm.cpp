// What hits do to creatures, and how they die.
#include <algorithm>

#include "core/RandomManager.h"
#include "entities/CreatureInfo.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/LivingCreature.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/damage/DamageCalculator.h"
#include "entities/damage/DamageController.h"
#include "entities/effects/IEffectManager.h"
#include "entities/vehicles/IVehicle.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/EntityGo.h"
#include "helpers/game/EntityKinds.h"
#include "input/body/PlayerMob.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "mechanics/potions/PotionSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/SoundEntityType.h"

namespace Qel::Quarvo {

using Engine::Vec3;
using ItemPtr = std::shared_ptr<Item>;

namespace {

constexpr int IMMUNITY = 10;       // ticks between two hits of the same kind
constexpr double CREDIT_TIME = 5;  // s after a player's hit in which the death counts as his

// Tells ProduceImpact whether the one who hit stays out of the list of enemies. Kinds not named
// here, None among them, give false, so a plain blow without a potion makes an enemy too.
bool IsPositivePoition(PotionType type) {
  using enum KitloCore::PotionType;
  switch (type) {
    case Regeneration:
    case Swiftness:
    case FireResistance:
    case Healing:
    case NightVision:
    case Strength:
    case Leaping:
    case WaterBreathing:
    case Invisibility:
    case Luck:
    case Experience:
      return true;
    default:
      return false;
  }
}

// Shots and arrows share the damage type with thrown potions, so both are ruled out first: an
// arrow that carries a potion type still goes through the usual damage.
bool IsThrownPotion(const Item* item, DamageType type) {
  return item && type == DamageType::PlayerProjectile && !IsRangedWeapons(item->ItemId) &&
         item->ItemId != ItemId::Arrow && item->ItemProperties.Potion.PotionType != PotionType::None;
}

// The weapon as the statistics name it.
std::string WeaponText(const Item* item, PlayerMob* player, const IServiceLocator& container) {
  const ILocalizationController* texts = container.LocalizationController();
  if (!item || !texts) return "Punch";
  // An arrow counts as shot only while the player holds something else. With the arrow itself in
  // his hand it was a blow, which ends as "Punch" unless the item has a weapon or tool type.
  const bool isShot =
      item->ItemId == ItemId::Arrow && player && player->ItemInHand && player->ItemInHand->ItemId != ItemId::Arrow;
  if (!isShot && item->ItemProperties.Weapon.WeaponType == WeaponType::None &&
      item->ItemProperties.Tool.ToolType == ToolType::None)
    return "Punch";
  return GetDescription(*item, *texts, CustomItemDescriptionType::OneEnchantsInDescription);
}

}  // namespace

// --- Hits

bool CreatureBrains::ProduceImpact(float damage, Vec3 direction, const ItemPtr& item, DamageType type, Entity* who) {
  // The method answers true only for a thrown potion; every other way out, a deadly hit included,
  // answers false.
  if (EntityDummyBehaviour::TellHit(*_creature, damage, direction, item, type)) return false;
  if (!_isInWorld || IsDead()) return false;
  const bool hasFireResistance = _creature->Effects()->IsFireResistance();
  if (type == DamageType::Magma && (IsFireresistant() || hasFireResistance)) return false;
  const int64_t now = _container.VantorEvents()->Time();
  // Only the same kind of hit is held back: after one at tick 100, the next of its kind is dropped
  // up to tick 110 and counts from 111, while another kind gets through at once.
  if (now - _lastDamageTick <= IMMUNITY && type == _creature->LastHitType) return false;

  auto* attacker = dynamic_cast<LivingCreature*>(who);
  auto* player = dynamic_cast<PlayerMob*>(who);
  const PotionType potion = item ? item->ItemProperties.Potion.PotionType : PotionType::None;
  // Stands before the check for flames, so an attacker is remembered even when fire resistance
  // then cancels the harm.
  if (!IsPositivePoition(potion)) _creature->AddEnemy(attacker);
  const bool isFlame = type == DamageType::Fire || type == DamageType::Lava || type == DamageType::AfterBurning;
  if (isFlame && hasFireResistance) return false;
  if (player && IsThrownPotion(item.get(), type)) {
    // A potion without an effect in the set changes nothing, yet the hit still ends here as a
    // potion: no damage, no push and no new immunity.
    if (auto effect = PotionSet::GetPotion(potion, item->ItemProperties.Potion.Lvl))
      _creature->Effects()->AddPotion(std::move(effect));
    return true;
  }

  _creature->LastHitType = type;
  const bool isCredited = type == DamageType::PlayerProjectile || DamageCalculator::IsPlayersDoing(type, who);
  if (isCredited) {
    _creature->LastPlayerHitTime = _container.VantorEvents()->VantorTime();
    // A credited hit that does not come from a PlayerMob, such as a pet's, stores null here.
    // WasHitByPlayer then holds, so experience can drop, but Killer answers null.
    _player = player;
  }
  EntityDummyBehaviour::ShowHit(*_creature, damage, direction, item, type);
  // Flames hurt all burning creatures at the same moment, second after second, so only some of them cry.
  if (!isFlame || Core::RandomManager::Next(10) < 3) _creature->PlaySound(SoundEntityType::Hurt);

  const float taken = DamageCalculator::CalculateDamageWithArmor(
      GetArmor(), damage, type, player ? &player->PlayerController() : nullptr, *_creature);
  const float health = _creature->CurHealth() - taken;
  // Written as a negation so that a health of NaN also counts as death.
  if (!(health > 0)) {
    _creature->SetCurHealth(0);
    const EntityId victim = _creature->Id();
    OnDead();
    // The journal counts only a kill whose last hit came from a PlayerMob itself; a pet's kill
    // reaches the statistics alone.
    if (QuestsJournal* journal = player ? player->PlayerController().QuestsJournal() : nullptr)
      journal->ProcessKill(victim);
    IAnalyticsReporter* statistic = _container.AnalyticsReporter();
    if (!statistic) return false;
    const std::string name = KitloCore::ToString(victim);
    if (isCredited)
      statistic->SendMobKill(name, DamageCalculator::IsPet(who) ? KitloCore::ToString(attacker->Id())
                                                                : WeaponText(item.get(), player, _container));
    else if (type == DamageType::Poison || type == DamageType::Potion)
      statistic->SendMobKill(name, type == DamageType::Poison ? "Poison" : "Potion");
    return false;
  }

  // The cap matters when the calculated damage is below zero and would lift the health above its
  // maximum.
  _creature->SetCurHealth(std::min(health, MaxHealth()));
  // Only a hit that was survived and went through the damage starts the time of immunity.
  _lastDamageTick = now;
  SufferHit(player, direction, type);
  // The state is read again because SufferHit has set fire and pushed in the meantime, and the
  // species shall react only while it lives in the world.
  if (_isInWorld && !IsDead()) OnHit(taken, type, direction, attacker);
  return false;
}

// Burns by the enchantments of the player's weapon, and is pushed back.
void CreatureBrains::SufferHit(PlayerMob* player, Vec3 direction, DamageType type) {
  const bool isShot = type == DamageType::PlayerProjectile;
  if (player && !IsFireresistant()) {
    // A shot passes both tests, so when both enchantments are present the ticks for arrows are set
    // last.
    if (const int ticks = player->Effects()->FireTicks(); ticks > 0) _creature->SetFire(ticks);
    if (const int ticks = isShot ? player->Effects()->FireArrowTicks() : 0; ticks > 0) _creature->SetFire(ticks);
  }
  float strength = Info().KnockBackStrength;
  // Without a knock back strength the creature is neither lifted nor pushed, but the fire above
  // has already been set.
  if (!(strength > 0)) return;
  if (isShot || type == DamageType::Player) _creature->Propel({0, 1, 0}, 2 / 3.0f);
  // Normalizing a zero vector would divide by zero. The lift above needs no direction and has
  // happened by now.
  if (direction == Vec3(0) || !_isInWorld) return;
  // Doubling comes before the enchantment is added: a strength of 1 with a knock back of 2 makes 1
  // * 2 + 2 = 4 for a shot, and 3 for a blow.
  if (isShot) strength *= 2;
  if (player) strength += float(player->Effects()->KnockBack());
  const Vec3 way = Engine::Normalize(direction);
  // The height is dropped after normalizing, so a steep hit pushes less: a direction of (3, 4, 0)
  // leaves 0.6 of the strength along x.
  _creature->Propel(Vec3(way.x, 0, way.z) * strength, 1 / 3.0f);
}

// --- Death

IPlayerController* CreatureBrains::Killer() const {
  // Null when the player's body is gone, when the last credited hit was not his own, or when
  // CREDIT_TIME has passed since.
  PlayerMob* player = _player.Get();
  return player && WasHitByPlayer() ? &player->PlayerController() : nullptr;
}

bool CreatureBrains::WasHitByPlayer() const {
  return _container.VantorEvents()->VantorTime() - _creature->LastPlayerHitTime < CREDIT_TIME;
}

// Ends what the creature was doing, lets things fall, and only then starts the routine that plays
// the animation and removes the body. The active action hears of the death first, so that it can
// free others, as breeding does with the partner.
void CreatureBrains::OnDead() {
  StopAttack();
  if (IVehicle* vehicle = _creature->Vehicle()) vehicle->RemoveCreature(*_creature);
  _creature->DamageController().ResetParameters();
  if (_activeAction) _activeAction->OnDead();
  // Loot counts as burning only after Fire or AfterBurning; a last hit by Lava does not make it
  // so.
  if (DropsLoot())
    DoDeathDrop(_creature->LastHitType == DamageType::Fire || _creature->LastHitType == DamageType::AfterBurning);
  // Young ones leave loot if DropsLoot allows it, but no experience.
  if (IsAdult()) {
    if (WasHitByPlayer()) DropExperience();
    _creature->DisableLoveMode();
  }
  if (auto* lifeCycle = _container.EntityLifeCycleSystem())
    lifeCycle->UpdateEntityPosition(_creature->VoxelPosition(), *_creature);
  _creature->StopBurning(true);
  if (EntityGo* view = _creature->View()) view->ChangeLayer();
  if (auto* lifeCycle = _container.EntityLifeCycleSystem(); lifeCycle && RulesOf(_container).AnnouncesCreatures)
    lifeCycle->CreatureDeathSent.Raise(*_creature);
  _death.Start(_container, DeathCoroutine());
}

void CreatureBrains::DropExperience() {
  const Vector2i range = Info().ExperienceRange;
  // The second number of the pair is called z. A range that does not rise, such as (5, 5), gives
  // its first number without a draw.
  const int experience = range.z > range.x ? Core::RandomManager::Next(range.x, range.z) : range.x;
  if (experience > 0 && RulesOf(_container).CreaturesLeaveThings) Drop(ItemSet::GetXpOrbItem(experience));
  // The score does not depend on the orb: it is told even when the experience was 0 or the rules
  // forbid drops.
  if (!_container.GameData()->WorldData.WasCreative && _container.GameServicesController())
    _container.GameServicesController()->UpdateKillScore(false);
}

void CreatureBrains::DoDeathDrop(bool isBurning) {
  // The killer may be null here, as after a fall with no recent hit by a player.
  if (IDropManager* drops = _container.DropManager(); drops && RulesOf(_container).CreaturesLeaveThings)
    drops->DropItem(_creature->Dimension(), _creature->VoxelPosition(), _creature->Id(), Killer(), 0, isBurning);
  DropLead();
}

void CreatureBrains::Drop(const ItemPtr& item) {
  if (IDropManager* drops = _container.DropManager())
    drops->DropItem(_creature->Dimension(), _creature->VoxelPosition(), item);
}

void CreatureBrains::DropLead() {
  if (!_creature->LeadKnot) return;
  // The line is removed in any case; only the item on the ground depends on who decides for
  // creatures.
  _creature->RemoveLeadLine(false);
  if (RulesOf(_container).DecidesForCreatures) Drop(ItemSet::GetItemClone(ItemId::Lead, 0));  // else the host drops it
}

Engine::Routine CreatureBrains::DeathCoroutine() {
  constexpr float SHORTEST = 1.5f;  // s
  // The creature is marked at the start, while its body still lies there for the animation;
  // DisposeEntity follows in FinishDeath.
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->MarkDisposed(_creature->Chunk(), *_creature);
  _creature->PlayAnimation(AnimantionType::Dead);
  co_await Engine::NextFrame();
  // An animation of 0.8 s is stretched to 1.5 s, one of 2.2 s keeps its length. Without an
  // animator the body goes after the single frame above.
  if (_creature->AnimatorUser().Get()) co_await Engine::Seconds(std::max(SHORTEST, StateLength("Death")));
  FinishDeath();
}

void CreatureBrains::FinishDeath() {
  // Raised before DisposeEntity, so listeners are told before the life cycle is asked to dispose
  // of the creature.
  _creature->RaiseDeathDisposedAction();
  if (auto* lifeCycle = _container.EntityLifeCycleSystem()) lifeCycle->DisposeEntity(_creature->Chunk(), *_creature);
}

}  // namespace Qel::Quarvo
