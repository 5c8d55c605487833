/*
 * Keeps a trader roaming near its place, drives it out of flowing liquids and wears it down in
 * water. Each tick runs the common trader work, then the water check, and then plans anew if it
 * neither roams nor panics.
 */
#include "entities/species/village/CookieGood.h"

#include "entities/LivingCreature.h"
#include "entities/ai/actions/FlightActions.h"
#include "entities/ai/actions/RoamActions.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/IVehicle.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

void CookieGood::Init(Chunk* chunk, const EntityData& data, bool loaded) {
  _startWaterTime = -1;
  _prevWater = false;
  Trader::Init(chunk, data, loaded);
}

void CookieGood::PlanAction() {
  const MovementController* movement = Creature()->MovementController();
  // Without a movement controller the feet count as in air, so it roams.
  const ItemId feet = movement ? movement->FeetPtr().BlockData().ItemId() : ItemId::Air;
  if (!Creature()->Vehicle() && (feet == ItemId::Flowing_Water || feet == ItemId::Flowing_Lava))
    CreatureActions::PlayGoFromHazard(*this, feet == ItemId::Flowing_Water ? HazardKind::Water : HazardKind::Lava);
  else
    CreatureActions::Play<RoamCreatureActionExt>(*this, nullptr, 5);
}

void CookieGood::OnTick(int64_t tick) {
  Trader::OnTick(tick);
  if (IsDead() || !Creature()->Chunk()) return;
  CheckWater(tick);
  // Death is asked about again because CheckWater may just have killed it.
  if (!IsDead() && RulesOf(_container).CreaturesHaveHabits && !Active<RoamCreatureActionExt>() &&
      !Active<PanicCreatureAction>())
    PlanAction();
}

void CookieGood::CheckWater(int64_t tick) {
  constexpr int HURTS_EVERY = 10;  // ticks
  const bool isWet = Creature()->InWater();
  if (!isWet)
    _startWaterTime = -1;
  else if (!_prevWater)
    _startWaterTime = tick;
  _prevWater = isWet;
  // The count starts at the first wet tick: wet from 105, it is hurt at 105, 115 and 125. A boat
  // prevents the harm but does not restart the count.
  if (!isWet || (tick - _startWaterTime) % HURTS_EVERY != 0 || Creature()->IsInBoat()) return;
  CreatureActions::PlayGoFromHazard(*this, HazardKind::Water);
  ProduceImpact(1, Engine::Vec3(0), nullptr, DamageType::Natural, nullptr);
}

}  // namespace Qel::Quarvo
