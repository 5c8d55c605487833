/*
 * Keeps a list of led creatures without stale or double entries. Each reading first sweeps out
 * those that are gone or no longer tied to a player, and a newly reported knot replaces the
 * creature's old entry.
 */
#include "player/life/PlayerLeashController.h"

#include <algorithm>

#include "entities/LivingCreature.h"
#include "shell/records/LeadData.h"

namespace Qel::Quarvo {

const std::vector<EntityRef<LivingCreature>>& PlayerLeashController::LeashedCreatures() {
  std::erase_if(_leashedCreatures, [](const EntityRef<LivingCreature>& led) {
    const LivingCreature* creature = led.Get();
    return !creature || !creature->LeadKnot || creature->LeadKnot->PlayerId.empty();
  });
  return _leashedCreatures;
}

void PlayerLeashController::LeadKnotUpdated(LivingCreature& creature) {
  LeadKnotRemove(creature);
  _leashedCreatures.emplace_back(&creature);
}

void PlayerLeashController::LeadKnotRemove(LivingCreature& creature) {
  std::erase_if(_leashedCreatures, [&](const EntityRef<LivingCreature>& c) { return c.Get() == &creature; });
}

void PlayerLeashController::UnleashAll() {
  // The sweep runs before each round, so the last entry refers to a living creature.
  while (!LeashedCreatures().empty()) {
    LivingCreature* creature = _leashedCreatures.back().Get();
    // Taken off before the lead is removed, as that call may report back and change the list.
    _leashedCreatures.pop_back();
    creature->RemoveLeadLine(true);
  }
}

}  // namespace Qel::Quarvo
