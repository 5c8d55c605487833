/*
 * Keeps a foe's anger in the first word of its additional data, where a change is announced
 * through an event. AngryFoe drops the anger when the local player dies; ShyFoe decides when it
 * starts, by a hit or a look in the face, and lets no chase of a player begin without it.
 */
#include "entities/species/foes/AngryFoe.h"

#include "entities/species/Habits.h"
#include "helpers/game/LocalPlayer.h"
#include "input/body/PlayerMob.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

bool AngryFoe::IsAngry() const { return !Creature()->AdditionalData.empty() && Creature()->AdditionalData[0] == 1; }

void AngryFoe::SetIsAngry(bool value) {
  if (IsAngry() == value) return;
  // Init has to have filled the words before anger can be set, as this write does not check for an
  // empty list.
  Creature()->AdditionalData[0] = value;
  Creature()->RaiseAdditionalDataChanged();
}

void AngryFoe::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  Habits::FillWords(*Creature(), {0});
  // A repeated Init would otherwise leave the earlier subscription in place beside the new one.
  _subscriptions.Clear();
  IPlayerController* player = _container.Network()->PlayerManager().GetLocalPlayer();
  if (player && player->PlayerStats())
    _subscriptions.Add<&AngryFoe::OnPlayerDied>(player->PlayerStats()->PlayerDied, this);
  Foe::Init(chunk, data, loaded);
}

void AngryFoe::OnPutToPool() {
  _subscriptions.Clear();
  Foe::OnPutToPool();
}

void ShyFoe::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  AngryFoe::Init(chunk, data, loaded);
  // A foe that comes back still angry takes up the hunt at once, except in creative mode.
  if (!IsAngry() || _container.GameData()->IsCreative()) return;
  if (PlayerMob* player = LocalBody(_container)) PlayChaseAndAttackAction(*player, true);
}

void ShyFoe::CheckPlayersLookAtHead() {
  IClientPlayerController* player = LocalPlayer(_container);
  if (!player || !player->PlayerMob() || Creature()->IsEnemy(*player->PlayerMob())) return;
  if (!Habits::IsLookedInTheFace(*Creature(), *player)) return;
  SetIsAngry(true);
  Creature()->AddEnemy(player->PlayerMob());
}

void ShyFoe::OnPlayerDied(DamageType type) {
  Creature()->ClearEnemyData();
  AngryFoe::OnPlayerDied(type);
}

void ShyFoe::OnHit(float damage, DamageType type, Engine::Vec3 direction, Entity* attacker) {
  // Anger comes before the base call, because a chase started in there would be refused by
  // PlayChaseAndAttackAction while the foe is calm.
  if (Habits::IsPlayersAttack(*Creature(), type, attacker)) SetIsAngry(true);
  AngryFoe::OnHit(damage, type, direction, attacker);
}

void ShyFoe::PlayChaseAndAttackAction(LivingCreature& target, bool checkVisibility) {
  if (IsAngry() || target.Id() != EntityId::Player) AngryFoe::PlayChaseAndAttackAction(target, checkVisibility);
}

}  // namespace Qel::Quarvo
