// Ties animals on leads to fences and walls, and shows the knots of the leads there. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

namespace BlockFence {

// Frees the animals that are tied there. If there are none, ties all that the player leads. False: it did neither.
// `player` may be null.
bool UseStatic(IPlayerController* player, DimensionType dimension, Vector3i fence, IServiceLocator& container);

// A fence has one knot, however many animals are tied to it. It is heard when it appears and when it goes.
void AddLeadKnot(const KitloCore::Vector3iD& fence, IServiceLocator& container);
void RemoveLeadKnot(const KitloCore::Vector3iD& fence, IServiceLocator& container);
bool LeadKnotIsEmpty(const KitloCore::Vector3iD& fence, IServiceLocator& container);  // nobody is tied there

}  // namespace BlockFence
}  // namespace Qel::Quarvo
