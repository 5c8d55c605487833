// Bone meal: plants grow by some stages, and grass and flowers spread over the ground. Main thread.
#pragma once

#include <vector>

#include "world/BlockDataPosition.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;
class Item;

namespace FarmHelper {

// Lets some of the plants grow on free ground in the box around `middle`.
EvolvedBlocks Plant(const BlockDataPosition& middle, Vector3i box, const std::vector<BlockData>& plants);
bool IsBoneMeal(const Item* item);                                                        // null: it is none
bool ApplyBoneMeal(DimensionType dimension, Vector3i place, IServiceLocator& container);  // one dose; true: it worked
// Uses the held bone meal. It is used up if something grew, and on saplings with every try.
bool TryUseBoneMeal(IPlayerController* player, DimensionType dimension, Vector3i place, IServiceLocator& container);

}  // namespace FarmHelper
}  // namespace Qel::Quarvo
