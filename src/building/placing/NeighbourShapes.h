// Blocks that take their shape from their neighbours: fences and walls, panes and bars, stairs, tripwire. The shape
// lies in the additional byte of the block. Each operation writes at once, and adds what it wrote to a batch whose
// owner announces it. A neighbour that is not loaded changes nothing: what was joined to it stays joined. Main thread.
#pragma once

#include "kitlo/enums/Enum.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;

QEL_ENUM(FenceType, int32_t, None = 0, Fence = 1, Wall = 2, Nether = 3, End = 4)

namespace FenceHelper {
FenceType GetType(ItemId id);  // fences join those of their own type
}

namespace FenceBuilder {
// False only where nothing is loaded.
bool Build(BlockData newBlock, const BlockDataPosition& place, FenceType fenceType, EvolvedBlocks& updated,
           bool checkOnly);
bool Build(BlockData newBlock, const BlockDataPosition& place, bool checkOnly);  // and announces it
// A gate needs a floor.
bool BuildGate(const BlockDataPosition& place, BlockData fencegate, EvolvedBlocks& updated, bool checkOnly);
void CheckFenceNearFenceGate(const BlockDataPosition& gate, EvolvedBlocks& updated, bool checkOnly);
}  // namespace FenceBuilder

namespace GlassPaneIronBarBuilder {
bool Build(BlockData newBlock, const BlockDataPosition& place, EvolvedBlocks& updated, bool checkOnly);
bool CanChangePane(BlockData block);  // panes and bars join it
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
