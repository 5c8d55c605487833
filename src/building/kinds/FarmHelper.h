// Bone meal: plants grow by some stages, and grass and flowers spread over the ground. Main thread.
#pragma once

#include <vector>

#include "world/BlockDataPosition.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

namespace FarmHelper {

// Some of these come up where the ground is free, so far around.
EvolvedBlocks Plant(const BlockDataPosition& middle, Vector3i box, const std::vector<BlockData>& plants);
bool ApplyBoneMeal(DimensionType dimension, Vector3i place, IServiceLocator& container);  // one dose; did it work?
// With what the player holds. He pays when it worked, and for every try with a sapling.
bool TryUseBoneMeal(IPlayerController* player, DimensionType dimension, Vector3i place, IServiceLocator& container);

}  // namespace FarmHelper
}  // namespace Qel::Quarvo
