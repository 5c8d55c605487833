/*
 * Lets a spider choose its victims by light, and lets a player's blow override that. A hit goes
 * through the base class first and may then set the angry state, which WillAttack reads before it
 * looks at the light.
 */
#include "entities/species/foes/Spider.h"

#include "entities/CreatureInfo.h"
#include "entities/ai/actions/ChaseAndAttackCreatureAction.h"
#include "entities/species/Habits.h"
#include "input/body/PlayerMob.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

namespace {

constexpr int LIGHTING_LEVEL_FOR_ATTACK = 187;  // light, 0..255: from this level on it attacks only when provoked
constexpr FoeKind SPIDER{.Id = EntityId::Spider, .Blow = DamageType::Spider, .AttacksGolems = true};

}  // namespace

Spider::Spider(IServiceLocator& container) : AngryFoe(container, SPIDER) {}

// Light counts at both places: with 186 at the spider and 186 at the victim it attacks, with 186
// and 187 it does not. An angry spider skips these tests for players only.
bool Spider::WillAttack(LivingCreature& who) {
  if (who.Id() == EntityId::Player && IsAngry()) return true;
  return AngryFoe::WillAttack(who) && Habits::LightOn(*Creature()) < LIGHTING_LEVEL_FOR_ATTACK &&
         Habits::LightOn(who) < LIGHTING_LEVEL_FOR_ATTACK;
}

void Spider::OnHit(float damage, DamageType type, Engine::Vec3 direction, Entity* attacker) {
  // Null when there is no attacker or it is no player.
  const EntityRef<PlayerMob> player = dynamic_cast<PlayerMob*>(attacker);
  AngryFoe::OnHit(damage, type, direction, attacker);
  if (!player.Get() || IsDead() || _container.GameData()->IsCreative() ||
      !WillHitBack(&player.Get()->PlayerController()))
    return;
  SetIsAngry(true);
  CreatureActions::Play<SpiderOnHitCreatureAction>(*this, *player.Get(), float(Info().MaxChaseDistance),
                                                   Info().AttackRange);
}

}  // namespace Qel::Quarvo
