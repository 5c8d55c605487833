// A column as a file. Any thread.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/math/Vector3i.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

class LivingRecords;
struct ColumnRecords;
struct EntityData;
struct NewColumn;

// All that a save needs to know of a column, taken from a living one on the main thread in a microsecond.
struct ColumnSave {
  explicit ColumnSave(const Chunk& chunk);
  // For land that is written without a world. Things made when the column is installed, such as loot, are lost.
  ColumnSave(const NewColumn& column, const Chunk2i& place);

  ChunkSnapshot Column;
  int BiomeInitedCounter = 0, WaterHeight = 0;
  bool IsLightReady = false;
  int64_t Time = 0;                              // ticks
  std::shared_ptr<const ColumnRecords> Records;  // may be null
  std::vector<Vector3i> RedstoneComponentPivots;

  NewColumn Restore() const;  // back into the world without a file
};

namespace SafeChunkSerializer {

inline constexpr int DATA_VERSION = 11;

std::vector<uint8_t> Serialize(const ColumnSave& save);

// Reads a column of any version. Throws RecordError when these bytes do not hold the blocks of the column at `place`.
// Where they break off later, the blocks and what else came before are good; `isDamaged` tells it.
NewColumn Deserialize(std::span<const uint8_t> bytes, const Chunk2i& place, bool* isDamaged = nullptr);

// Completes a column whose cells have been read: adds what is made from them, and the blocks that services look for.
void Complete(NewColumn& column, std::unique_ptr<LivingRecords> living);

// What only the store of older builds has: these throw std::logic_error.
bool IsSaved(const std::string& worldPath, const Chunk2i& chunkPos);
bool PortalEntitiesLoad();
void PortalEntitiesSave();
int DeserializeMobEntityData(std::span<const uint8_t> source, int offset, EntityData& entity);
void DeserializeTileEntity(ByteReader record, Vector3i worldPos, Chunk& chunk, IServiceLocator& container);

}  // namespace SafeChunkSerializer
}  // namespace Qel::Quarvo
