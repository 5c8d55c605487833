// The creatures that the player leads. They report when they are tied to him and set free. Main thread.
#pragma once

#include <vector>

#include "entities/EntityRef.h"

namespace Qel::Quarvo {

class LivingCreature;

class PlayerLeashController {
 public:
  const std::vector<EntityRef<LivingCreature>>& LeashedCreatures();  // good until one comes or goes
  void LeadKnotUpdated(LivingCreature& creature);
  void LeadKnotRemove(LivingCreature& creature);
  void UnleashAll();  // their leads fall to the ground

 private:
  std::vector<EntityRef<LivingCreature>> _leashedCreatures;
};

}  // namespace Qel::Quarvo
