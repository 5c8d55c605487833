// Hunts in the dark only, unless a player has made it angry. Main thread.
#pragma once

#include "entities/species/foes/AngryFoe.h"

namespace Qel::Quarvo {

class Spider final : public AngryFoe {
 public:
  explicit Spider(IServiceLocator& container);

  bool WillAttack(LivingCreature& who) override;
  void OnHit(float damage, KitloCore::DamageType type, Engine::Vec3 direction, Entity* attacker) override;
};

}  // namespace Qel::Quarvo
