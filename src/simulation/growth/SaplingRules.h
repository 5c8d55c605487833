// Turns a sapling into its tree. Main thread.
#pragma once

#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

class Chunk;
class IServiceLocator;

namespace Growing {

// With that chance (0..1). Nothing is written yet: a batch with Success is to be applied.
EvolvedBlocks GrowingSapling(Chunk& chunk, Vector3i localPosition, BlockData block, IServiceLocator& container,
                             float chance);

}  // namespace Growing
}  // namespace Qel::Quarvo
