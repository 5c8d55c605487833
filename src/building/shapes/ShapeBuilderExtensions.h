// Sets or removes single blocks without the player's hand: for shapes, and for commands that change many blocks. The
// caller collects the changes and applies them together. Main thread.
#pragma once

#include "engine/base/Vec.h"
#include "kitlo/enums/Direction.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class Block;
class EvolvedBlocks;
class IPlayerController;
class IServiceLocator;
class IWorld;

namespace ShapeBuilderExtensions {

// Removes a block, also bedrock. Only the contents of containers drop.
void BuildAir(BlockData oldBlock, EvolvedBlocks& evolved, const BlockDataPosition& place, IPlayerController* player,
              IServiceLocator& container);
// Places a chest. Items stay in a chest that was there before.
void BuildChest(const Block& kind, const BlockDataPosition& place, Engine::Vec3 look, ItemId item, int decorId,
                EvolvedBlocks& evolved, IServiceLocator& container);
// Places a block that Block::Construct has made. False: it cannot be there, and the old block keeps its contents.
bool BuildBlock(BlockData oldBlock, const BlockDataPosition& place, BlockData newBlock, EvolvedBlocks& evolved,
                IServiceLocator& container);
KitloCore::Direction FindAdheredBlock(const Block& kind, const BlockDataPosition& place);  // its wall; Down: none
bool HasSupport(const Block& kind, const BlockDataPosition& place);  // by a wall or ground; true if it needs none
// Lights, draws and announces the changes with the present blocks, because later blocks may have changed the shape of
// earlier ones.
void Apply(EvolvedBlocks& evolved, IWorld& world);

}  // namespace ShapeBuilderExtensions
}  // namespace Qel::Quarvo
