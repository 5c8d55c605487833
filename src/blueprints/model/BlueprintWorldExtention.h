// Writes the blocks of building plans into the world: as ghosts, which read as air and hold nothing, or as real blocks.
// Main thread.
#pragma once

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
// Reads the contents of blocks from a plan of an older version, one after another, for the blocks at these places.
void DeserializeTileEntites(IServiceLocator& container, DimensionType dimension,
                            std::span<const uint8_t> additionalData, const std::vector<Vector3i>& tileItems);
void EraceBlueprintBlocks(DimensionType dimension, Vector3i position, Vector3i size, IServiceLocator& container);

}  // namespace BlueprintWorldExtention
}  // namespace Qel::Quarvo
