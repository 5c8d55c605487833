// Bone meal: plants grow by some stages, and grass and flowers spread over the ground. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

namespace FarmHelper {

bool ApplyBoneMeal(DimensionType dimension, Vector3i place, IServiceLocator& container);  // one dose; did it work?
// With what the player holds. He pays when it worked, and for every try with a sapling.
bool TryUseBoneMeal(IPlayerController* player, DimensionType dimension, Vector3i place, IServiceLocator& container);

}  // namespace FarmHelper
}  // namespace Qel::Quarvo
