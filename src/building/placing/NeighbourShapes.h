// Blocks that take their shape from their neighbours: fences and walls, panes and bars, stairs, tripwire. The shape is
// stored in the additional byte of the block. Each function writes at once, and adds its changes to a batch that the
// caller announces. Blocks stay joined to neighbours that are not loaded. Main thread.
#pragma once

#include "kitlo/enums/Enum.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;

QEL_ENUM(FenceType, int32_t, None = 0, Fence = 1, Wall = 2, Nether = 3, End = 4)

namespace FenceHelper {
FenceType GetType(ItemId id);  // fences only join those of the same type
}

namespace FenceBuilder {
// False only if the place is not loaded.
bool Build(BlockData newBlock, const BlockDataPosition& place, FenceType fenceType, EvolvedBlocks& updated,
           bool checkOnly);
bool Build(BlockData newBlock, const BlockDataPosition& place, bool checkOnly);  // also announces the change
// A gate can only be built on ground.
bool BuildGate(const BlockDataPosition& place, BlockData fencegate, EvolvedBlocks& updated, bool checkOnly);
void CheckFenceNearFenceGate(const BlockDataPosition& gate, EvolvedBlocks& updated, bool checkOnly);
}  // namespace FenceBuilder

namespace GlassPaneIronBarBuilder {
bool Build(BlockData newBlock, const BlockDataPosition& place, EvolvedBlocks& updated, bool checkOnly);
bool CanChangePane(BlockData block);  // whether panes and bars join this block
}  // namespace GlassPaneIronBarBuilder

namespace StairsBuilder {
// Stairs turn a corner with those before and behind them.
bool Build(BlockData blockToBuild, const BlockDataPosition& place, bool checkNeighbours, EvolvedBlocks& updated,
           bool checkOnly);
void UpdateStairsNeighbours(const BlockDataPosition& place, EvolvedBlocks& updated);
}  // namespace StairsBuilder

namespace TripwireBuilder {
constexpr bool IsTripwire(ItemId id) { return id == ItemId::Tripwire || id == ItemId::Tripwire_Hook; }
bool Build(EvolvedBlocks& updated, BlockData blockToBuild, const BlockDataPosition& place, bool checkNeighbors);
void UpdateNeighbours(EvolvedBlocks& updated, const BlockDataPosition& place);
}  // namespace TripwireBuilder

}  // namespace Qel::Quarvo
