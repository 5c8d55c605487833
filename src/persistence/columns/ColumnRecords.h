// What lives in a column beyond its cells, as plain records: workers read and write them, the main thread makes living
// things of them. What nobody in this build looks after stays with the column (Chunk::WaitingRecords) and is saved as
// it came, so that no world loses anything.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "items/DropType.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/records/ItemData.h"
#include "native/Section.h"
#include "world/NewColumn.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo {

class ITileEntityManager;
struct EntityData;

struct DroppedItemRecord {
  Vector3f ItemPosition, ItemRotation, ItemMeshRotation;
  bool OnGround = false;
  int16_t Age = 0;  // ticks
  bool CanBeAddedToInventory = true;
  Quarvo::DropType DropType = DropType::InstantPlace;
  ItemData Item;
};

struct ColumnRecords {
  std::vector<TileEntityRecord> TileEntities;
  std::vector<DroppedItemRecord> Items;
  int32_t EntityCount = 0;
  std::vector<uint8_t> Entities;  // that many frames; see EntitySerializerExtensions

  bool IsEmpty() const { return TileEntities.empty() && Items.empty() && EntityCount == 0; }
};

// --- The three sections of a column file. Reading leaves out single records that make no sense, and throws RecordError
// where a section breaks off; `records` has what came before. `version` is that of the file.
void WriteRecords(ByteWriter& out, const ColumnRecords& records, const ColumnCells& cells);
void ReadRecords(ByteReader& in, const Chunk2i& column, int version, ColumnRecords& records);

// --- Main thread
// The records of everything that lives in the column now. Null: nothing does.
std::shared_ptr<const ColumnRecords> CollectRecords(const Chunk& chunk);
// Tries once more to load the entities that could not live when the column came.
void LoadWaitingEntities(Chunk& chunk);
void AddWaitingEntities(Chunk& chunk, const std::vector<EntityData>& entities);  // adds them to chunk.WaitingRecords

// Blocks that some service wants to know of, found on a worker.
struct SpecialBlocks {
  uint8_t Fire = 0, FlowingLava = 0;  // a bit for each section
  std::vector<uint16_t> Places;       // of kinds with contents; indices of cells
  std::vector<uint16_t> Circuits;     // of kinds that can be parts of circuits
  std::vector<uint16_t> ThinIce;
  std::vector<uint16_t> Furniture;
};
SpecialBlocks FindSpecialBlocks(const ColumnCells& cells);

// Brings a column to life when it has been placed in the world.
class LivingRecords : public IColumnRecords {
 public:
  void Register(Chunk& chunk) override;

  std::shared_ptr<const ColumnRecords> Records;  // may be null
  SpecialBlocks Blocks;
  std::vector<Vector3i> RedstoneComponentPivots;

 private:
  void AddContentsOfPeers(Chunk& chunk);
  void LoadContents(Chunk& chunk, ITileEntityManager* hub);
};

}  // namespace Qel::Quarvo
