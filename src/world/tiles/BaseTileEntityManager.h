// Looks after the contents of all blocks of one kind: chests, or doors, or signs. Keyed by dimension and place.
// Main thread.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "kitlo/messages/MinigameRecords.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class IComparatorInput;
class ITileEntity;
struct TileEntityRecord;
struct TileOperation;

class BaseTileEntityManager {
 public:
  virtual ~BaseTileEntityManager() = default;

  // Registers the block now in the world. False when the place is taken.
  virtual bool RegisterEntity(DimensionType dimension, Vector3i worldPos, const std::string& blockName) = 0;
  // Registers a block's contents that a piston brought here. False when the place is taken; it is then not touched.
  virtual bool RegisterEntity(std::shared_ptr<ITileEntity> /*entity*/, DimensionType /*dimension*/,
                              Vector3i /*worldPos*/) {
    return false;
  }
  // Takes the contents of a block out, with all that they hold; null when there are none.
  virtual std::shared_ptr<ITileEntity> UnregisterEntity(DimensionType dimension, Vector3i worldPos) = 0;
  virtual ITileEntity* GetEntity(DimensionType dimension, Vector3i worldPos) = 0;
  // Registers missing contents of a block, and returns what is there then.
  virtual ITileEntity* Repair(DimensionType dimension, Vector3i worldPos, const std::string& blockName) {
    RegisterEntity(dimension, worldPos, blockName);
    return GetEntity(dimension, worldPos);
  }
  virtual void UpdateTileEntityData(DimensionType /*dimension*/, Vector3i /*worldPos*/, BlockData /*data*/) {}
  virtual IComparatorInput* GetComparatorInput(DimensionType /*dimension*/, Vector3i /*worldPos*/) { return nullptr; }
  // Called when the block is gone. Kinds of more than one block take their other half along.
  virtual void DestroyEntity(DimensionType dimension, Vector3i worldPos) { UnregisterEntity(dimension, worldPos); }

  virtual bool Repeat(const TileOperation& /*operation*/) { return false; }  // see ITileEntityManager

  // --- Saves. Kinds without records need neither.
  virtual void Save(const Chunk2i& /*chunkPos*/, std::vector<TileEntityRecord>& /*records*/) const {}  // appends
  // Registers what a record says for the block now in the world. False: this manager reads no records, and the column
  // keeps it as it is.
  virtual bool Load(DimensionType /*dimension*/, const TileEntityRecord& /*record*/) { return false; }
  virtual bool Replace(DimensionType /*dimension*/, const TileEntityRecord& /*record*/) { return false; }
  // Called when all records of a column are there: contents may look at their neighbours, and make up for lost time.
  virtual void FinishLoading(const Chunk2i& /*chunkPos*/) {}

  // --- Worlds on a server: the items of a chest, the text of a sign. Other kinds stay as each device has them.
  virtual std::optional<KitloCore::MinigameTileEntityData> GetMinigameData(DimensionType, Vector3i) { return {}; }
  virtual void SetMinigameData(DimensionType, Vector3i, const KitloCore::MinigameTileEntityData&) {}

  virtual void UnregisterAllEntity() = 0;
  virtual void UnregisterEntitiesOnChunk(const Chunk2i& chunkPos) = 0;
};

}  // namespace Qel::Quarvo
