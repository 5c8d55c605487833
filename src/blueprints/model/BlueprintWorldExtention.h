// Writes the blocks of building plans into the world: as ghosts, which read as air and hold nothing, or as real blocks.
// Main thread.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "blueprints/model/Blueprint.h"
#include "kitlo/records/NetRecords.h"
#include "world/EvolvedBlocks.h"

namespace Qel::Quarvo {

class GameData;
class INetworkPlayer;
class IPlayerController;

// Writes many cells of building plans together: they are lit, drawn and announced once. The blocks are written as they
// are, without the rules for placing them, and nothing drops.
class BlueprintBatch {
 public:
  explicit BlueprintBatch(IServiceLocator& container) : _container(container) {}

  // Writes a block of a plan; `instant`: as a real block, else as a ghost. True: it is a ghost, which must still be
  // built.
  bool PlaceBlueprintBlock(const BlockDataPosition& place, BlockData block, bool instant, bool isBlueprintVisible);
  void Write(const BlockDataPosition& place, BlockData block);
  void Apply();  // must be called once, at the end

  bool IsEmpty() const { return _updated.IsEmpty(); }

 private:
  struct Cell {
    DimensionType Dimension;
    Vector3i Place;
    BlockData Block;
  };
  void Clear(const BlockDataPosition& place, BlockData old);
  void RegisterContents();

  IServiceLocator& _container;
  EvolvedBlocks _updated;
  std::vector<Cell> _withContents, _lostFrames;  // cells with contents; replaced cells of portal frames
};

namespace BlueprintWorldExtention {

// Building plans can only be used in creative worlds without other players.
bool MayUsePlans(const GameData& game);

// Turns a ghost into a real block by the rules of its kind, as if the player had placed it. `updated` collects the
// change, which its owner announces; with null it is announced at once, and the ghosts around appear. `checkOnly`
// changes nothing.
KitloCore::NetBuildResult BuildBlock(IPlayerController& player, DimensionType dimension, Vector3i worldPos,
                                     IServiceLocator& container, EvolvedBlocks* updated, bool checkOnly);
bool CanBuildBlock(IServiceLocator& container, DimensionType dimension, Vector3i worldPos);  // also hidden ghosts
bool IsPlayerThere(INetworkPlayer& player, DimensionType dimension, Vector3i worldPos);      // with feet or head

bool TryTakeOneItem(IPlayerController& player, ItemId itemId, uint8_t decorId);
void ShowAdjucentBlocks(DimensionType dimension, Vector3i worldPos, IServiceLocator& container);
// Joins rails at the corners of a new building to those around it.
void MergeWithWorld(IServiceLocator& container, DimensionType dimension, Vector3i pos, Vector3i size,
                    Blueprint::Rotation dir);
void BlueprintWasBuilt();  // remembers that the player has ever built a plan
// Gives the blocks of a plan that was built at `pos` the contents that plans of older versions keep for them, such as
// the texts of signs. `isBuilt` tells whether a place has just got its block.
void LayContents(IServiceLocator& container, const Blueprint& plan, DimensionType dimension, Vector3i pos,
                 Blueprint::Rotation dir, const std::function<bool(Vector3i worldPos)>& isBuilt);
bool HasContentsInPlans(ItemId id);  // older plans keep contents for this kind
// Reads contents of blocks one after another, for the blocks at these places. Those for the place 0, 0, 0 are left out.
void DeserializeTileEntites(IServiceLocator& container, DimensionType dimension,
                            std::span<const uint8_t> additionalData, const std::vector<Vector3i>& tileItems);
void EraceBlueprintBlocks(DimensionType dimension, Vector3i position, Vector3i size, IServiceLocator& container);

// --- Beds, doors and pistons have two halves. A delegate gets the place of one half twice, and moves one of the two to
// the other half.
using CorrectPositionDelegate = void (*)(BlockData block, Vector3i& first, Vector3i& second);

void ClearBlueprintFlags(DimensionType dimension, Vector3i pos, IServiceLocator& container);  // a ghost becomes real
// Makes both halves real, and shows the ghosts around them.
void BuildTileEntity(DimensionType dimension, Vector3i worldPos, BlockData block,
                     CorrectPositionDelegate correctPosition, IServiceLocator& container);
// Turns a half into air if one of the two lies outside a box of that size.
void ZeroIfOutOfBounds(Vector3i size, Vector3i pos, BlockData& block, CorrectPositionDelegate correctPosition);

}  // namespace BlueprintWorldExtention
}  // namespace Qel::Quarvo
