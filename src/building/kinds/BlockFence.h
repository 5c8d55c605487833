// Ties animals on leads to fences and walls, and shows the knots of the leads there. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Vector3i.h"
#include "kitlo/math/Vector3iD.h"

namespace Qel::Quarvo {

class IPlayerController;
class IServiceLocator;

namespace BlockFence {

// Ties all animals that the player leads. If he leads none, frees those that are tied there. False: it did neither.
// `player` may be null.
bool UseStatic(IPlayerController* player, DimensionType dimension, Vector3i fence, IServiceLocator& container);

// A fence has one knot, however many animals are tied to it. It is heard when it appears and when it goes.
void AddLeadKnot(const KitloCore::Vector3iD& fence, IServiceLocator& container);
void RemoveLeadKnot(const KitloCore::Vector3iD& fence, IServiceLocator& container);
bool LeadKnotIsEmpty(const KitloCore::Vector3iD& fence, IServiceLocator& container);  // nobody is tied there

}  // namespace BlockFence
}  // namespace Qel::Quarvo
