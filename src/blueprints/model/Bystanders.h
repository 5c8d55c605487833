// The creatures that are where many blocks are built at once. Made before the blocks change. Main thread.
#pragma once

#include <span>
#include <vector>

#include "engine/base/Vec.h"
#include "entities/EntityRef.h"
#include "entities/ai/paths/LeePathfinder.h"

namespace Qel::Quarvo {

class IServiceLocator;
class LivingCreature;

class Bystanders {
 public:
  Bystanders(const IServiceLocator& container, DimensionType dimension, Vector3i corner, Vector3i size);
  Bystanders(const IServiceLocator& container, DimensionType dimension, std::span<const Vector3i> places);

  // Puts whoever is inside a block now, or high above the ground, to the nearest free place: to one where it could have
  // walked before, so that it stays in its pen, else to any that is not down in a cave.
  void StepAside() const;

 private:
  struct Bystander {
    EntityRef<LivingCreature> Who;
    PathfindingSettings Walk;
    PathGround Ground;  // as it was before
  };
  std::vector<Bystander> _all;
};

}  // namespace Qel::Quarvo
