// Where fire may sit, for those who light it; how it spreads is in the random ticks. Main thread.
#pragma once

#include "kitlo/enums/DimensionType.h"
#include "native/BlockData.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;
class IServiceLocator;

namespace Burning {

struct FireNeighbour {  // a place with what is around it: can it burn?
  struct Side {
    BlockDataPosition Position;
    BlockData Block;
    bool IsFlammable = false;
  };
  BlockDataPosition Origin;
  Side Up, Down, Forward, Backward, Right, Left;
};

FireNeighbour GetFireNeighbour(DimensionType dimension, Vector3i worldPos, IServiceLocator& container);
bool CanSpread(const FireNeighbour& neighbour);  // something burns around it, and there is no water
// Writes a fire that knows what it clings to, and tells the fires around it.
void SetOrUpdateFire(EvolvedBlocks& evolved, const BlockDataPosition& place, BlockData fire, BlockData oldBlock);
void UpdateFireNeighbors(EvolvedBlocks& evolved, const BlockDataPosition& place);

}  // namespace Burning
}  // namespace Qel::Quarvo
