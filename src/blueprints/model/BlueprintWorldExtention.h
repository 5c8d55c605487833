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

// Many cells, written, lit, drawn and announced together: as they are, past the rules of their kinds, and without
// drops.
class BlueprintBatch {
 public:
  explicit BlueprintBatch(IServiceLocator& container) : _container(container) {}

  // A block of a plan, `instant`: as a real one. False: nothing of it is left to build there.
  bool PlaceBlueprintBlock(const BlockDataPosition& place, BlockData block, bool instant, bool isBlueprintVisible);
  void Write(const BlockDataPosition& place, BlockData block);
  void Apply();  // once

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
  std::vector<Cell> _withContents, _lostFrames;  // of portals
};

namespace BlueprintWorldExtention {

// In a creative world that nobody else plays in.
bool MayUsePlans(const GameData& game);

// Makes a ghost real by the rules of its kind, as if the player had placed it. `updated`: the change goes there, for
// its owner to announce; null: it is announced at once, and the ghosts beside it show. `checkOnly` changes and shows
// nothing.
KitloCore::NetBuildResult BuildBlock(IPlayerController& player, DimensionType dimension, Vector3i worldPos,
                                     IServiceLocator& container, EvolvedBlocks* updated, bool checkOnly);
bool CanBuildBlock(IServiceLocator& container, DimensionType dimension, Vector3i worldPos);  // whether it shows or not
bool IsPlayerThere(INetworkPlayer& player, DimensionType dimension, Vector3i worldPos);      // feet or head

bool TryTakeOneItem(IPlayerController& player, ItemId itemId, uint8_t decorId);
void ShowAdjucentBlocks(DimensionType dimension, Vector3i worldPos, IServiceLocator& container);
// Joins rails at the corners of a new box to those around it.
void MergeWithWorld(IServiceLocator& container, DimensionType dimension, Vector3i pos, Vector3i size,
                    Blueprint::Rotation dir);
void BlueprintWasBuilt();  // ever
// Contents that plans of older builds brought along, one after another, for blocks at these places.
void DeserializeTileEntites(IServiceLocator& container, DimensionType dimension,
                            std::span<const uint8_t> additionalData, const std::vector<Vector3i>& tileItems);
void EraceBlueprintBlocks(DimensionType dimension, Vector3i position, Vector3i size, IServiceLocator& container);

}  // namespace BlueprintWorldExtention
}  // namespace Qel::Quarvo
