// One blast: rays that eat into the blocks around, and hits for whoever stands near. It is over when the call returns,
// with all that it drops, so that blocks and drops are in one save. Main thread.
//
// Whoever explodes asks the manager for a controller at that moment and keeps none.
#pragma once

#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class Entity;
class EvolvedBlocks;
class INetworkPlayer;
class IServiceLocator;

class ExplosionController {
 public:
  static constexpr int RaysCount = 1352;
  static constexpr float StepLength = 0.3f, DamageMultiplier = 0.5f;

  explicit ExplosionController(IServiceLocator& container) : _container(container) {}

  // `causer`: the player it counts for, or null; `source`: what has exploded, or null.
  void Explosion(DimensionType dimension, Engine::Vec3 position, float power, bool isFlamable, INetworkPlayer* causer,
                 Entity* source);
  // Makes room for a portal. The changes are only written and gathered.
  void ExcavateSemisphere(DimensionType dimension, Engine::Vec3 position, EvolvedBlocks& updated);
  void PlayExplosion(Engine::Vec3 position);  // only heard and seen

 private:
  IServiceLocator& _container;
  std::vector<Vector3i> _destroyedBlocksPositions, _destroyedTNTBlocks;  // in the order in which rays reached them
};

}  // namespace Qel::Quarvo
