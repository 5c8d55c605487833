// The creatures that the player leads. Each reports when it is tied to him and when it is set free. Main thread.
#pragma once

#include <vector>

#include "entities/EntityRef.h"

namespace Qel::Quarvo {

class LivingCreature;

class PlayerLeashController {
 public:
  const std::vector<EntityRef<LivingCreature>>& LeashedCreatures();  // valid until a creature is tied or freed
  void LeadKnotUpdated(LivingCreature& creature);
  void LeadKnotRemove(LivingCreature& creature);
  void UnleashAll();  // the leads fall to the ground

 private:
  std::vector<EntityRef<LivingCreature>> _leashedCreatures;
};

}  // namespace Qel::Quarvo
