// Blocks that take their shape from their neighbours: fences and walls, panes and bars, stairs, tripwire. The shape is
// stored in the additional byte of the block. Each function writes at once, and adds its changes to a batch that the
// caller announces. Blocks stay joined to neighbours that are not loaded. Main thread.
#pragma once

#include "kitlo/enums/Enum.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;

QEL_ENUM(FenceType, int32_t, None = 0, Fence = 1, Wall = 2, Nether = 3, End = 4)

// The sides to which a wire runs, one bit each; those with "Up" for one that also climbs the block there.
QEL_ENUM(MeshBuilderDirection, uint8_t, None = 0, West = 1, North = 2, East = 4, South = 8, WestUp = 16, NorthUp = 32,
         EastUp = 64, SouthUp = 128)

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

Direction RotateDirection(Direction direction);    // South, West, North, East; up and down stay
int DirectionAngle(Direction from, Direction to);  // such turns from one to the other; 0 for up and down
Direction NormalizeDirectionToSouth(Direction direction, int angle);  // turns it so many times
}  // namespace StairsBuilder

namespace TripwireBuilder {
constexpr bool IsTripwire(ItemId id) { return id == ItemId::Tripwire || id == ItemId::Tripwire_Hook; }
bool Build(EvolvedBlocks& updated, BlockData blockToBuild, const BlockDataPosition& place, bool checkNeighbors);
void UpdateNeighbours(EvolvedBlocks& updated, const BlockDataPosition& place);
MeshBuilderDirection DirectionToMeshBuilderDirection(Direction direction);  // None for up and down
}  // namespace TripwireBuilder

}  // namespace Qel::Quarvo
