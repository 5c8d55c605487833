// Ties animals on leads to fences and walls. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

namespace BlockFence {

// Frees the animals that are tied there. If there are none, ties all that the player leads. False: it did neither.
// `player` may be null.
bool UseStatic(IPlayerController* player, DimensionType dimension, Vector3i fence, IServiceLocator& container);

}  // namespace BlockFence
}  // namespace Qel::Quarvo
