// Sets or empties single cells without a hand that does it: for shapes, and for commands that fill many cells. The
// caller gathers the changes and applies them together. Main thread.
#pragma once

#include "kitlo/enums/Direction.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class Block;
class EvolvedBlocks;
class IPlayerController;
class IServiceLocator;
class IWorld;

namespace ShapeBuilderExtensions {

// Only what a container holds drops. Bedrock goes too.
void BuildAir(BlockData oldBlock, EvolvedBlocks& evolved, const BlockDataPosition& place, IPlayerController* player,
              IServiceLocator& container);
// Whatever stood there; what lay in a chest before stays in it.
void BuildChest(const Block& kind, const BlockDataPosition& place, ItemId item, int decorId, EvolvedBlocks& evolved,
                IServiceLocator& container);
// Takes what the block's kind has constructed. False: it may not stand there, and what is there keeps its contents.
bool BuildBlock(BlockData oldBlock, const BlockDataPosition& place, BlockData newBlock, EvolvedBlocks& evolved,
                IServiceLocator& container);
KitloCore::Direction FindAdheredBlock(const Block& kind, const BlockDataPosition& place);  // the wall; Down: none
bool HasSupport(const Block& kind, const BlockDataPosition& place);  // a wall, ground, or it needs none
// Lights, draws and announces all that was set, as it stands by now: later blocks may have joined earlier ones.
void Apply(EvolvedBlocks& evolved, IWorld& world);

}  // namespace ShapeBuilderExtensions
}  // namespace Qel::Quarvo
