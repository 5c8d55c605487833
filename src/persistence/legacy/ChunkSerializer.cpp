/*
 * Turns a column of an older world into a NewColumn. The bytes are opened as a store, from which
 * Reader takes numbered sections, either whole or record by record. Head and biomes come first,
 * then the blocks, without which it throws. Items, entities and tiles follow; tiles need the
 * finished cells, as their contents are matched with the block at their place.
 * SafeChunkSerializer::Complete then finishes the column. Apart from this, PortalEntitiesLoad
 * tries to open another store of the world and reports the outcome.
 */
#include "persistence/legacy/ChunkSerializer.h"

#include <algorithm>
#include <cstring>

#include "core/DebugQel.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/columns/ChunkItemsSerializerExtensions.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/legacy/LegacyEntities.h"
#include "persistence/legacy/LegacyTiles.h"
#include "persistence/legacy/Store.h"
#include "persistence/records/EntitySerializerExtensions.h"
#include "shell/GameData.h"

namespace Qel::Quarvo::ChunkSerializer {

using Core::DebugQel::LogError;
using Native::BlockData;

namespace {

constexpr size_t RECORD = 4096;  // bytes of the largest
constexpr size_t OLD_BLOCK = 6;  // bytes
enum Section : int32_t { Head = 0, Biomes = 1, OldBlocks = 3, Blocks = 100, Counters = 101, Biome = 102 };

class Reader {
 public:
  explicit Reader(std::span<const uint8_t> bytes) {
    if (bytes.size() > _buffer.size()) throw RecordError("a store of this size was never written");
    std::ranges::copy(bytes, _buffer.begin());
    // The buffer keeps its full STORE_BUFFER length whatever the file's size; StoreSize tells how
    // much of it is filled.
    _store = {.StorePtr = _buffer, .StoreSize = int32_t(bytes.size())};
    if (OpenStore(_store, nullptr) < 0) throw RecordError("its store cannot be opened");
  }

  bool Take(std::span<uint8_t> destination, Section section) {
    // A section that yields fewer bytes than the destination holds counts as missing, so callers
    // can try another form or keep a default.
    return DecodeData(_store, destination, section) == int(destination.size());
  }

  // Reads the records of a section, each with zeros behind it. One that makes no sense is left out.
  template <class F>
  void ForEach(int32_t section, const Chunk2i& place, F read) {
    std::vector<uint8_t> record(RECORD);
    for (int more = 1; more > 0;) {
      // One buffer serves all records. Without the zeros, a short record would be followed by the
      // tail of a longer one before it.
      std::ranges::fill(record, uint8_t(0));
      // Above zero means that another record follows. Zero still delivers this record and then
      // ends the loop; a negative result ends it at once.
      more = DecodeData(_store, record, section);
      if (more < 0) return;
      try {
        read(ByteReader(record));
      } catch (const std::exception& error) {
        LogError("A record of the old column " + place.ToString() + ": " + error.what());
      }
    }
  }

 private:
  std::vector<uint8_t> _buffer = std::vector<uint8_t>(STORE_BUFFER);
  StoreXCfg _store;
};

void ReadBlocks(Reader& in, ColumnCells& cells) {
  std::vector<BlockData> blocks(Native::COLUMN_CELLS);
  const std::span bytes(reinterpret_cast<uint8_t*>(blocks.data()), blocks.size() * sizeof(BlockData));
  // The older form has six bytes a cell, packed into the front of the buffer. FormatBlockData2
  // gets the whole span, as the finished cells need the full size of BlockData.
  if (in.Take(bytes.first(blocks.size() * OLD_BLOCK), OldBlocks))
    FormatBlockData2(bytes);
  else if (!in.Take(bytes, Blocks))
    throw RecordError("it has no blocks");
  const BlockData* block = blocks.data();
  for (Native::SectionCells& section : cells) {
    // A section whose cells all equal its first one is kept as that single block; storage for
    // separate cells is made just for mixed ones.
    if (std::all_of(block, block + Native::SECTION_CELLS, [&](BlockData other) { return other == *block; })) {
      section = Native::SectionCells::Uniform(*block);
    } else {
      section = Native::SectionCells::New();
      std::memcpy(section.Writable(), block, Native::SectionCells::BYTES);
    }
    block += Native::SECTION_CELLS;
  }
}

void ReadHead(Reader& in, NewColumn& column) {
  // The three sections share this array, so each is parsed before the next Take writes over it.
  std::array<uint8_t, 25> head;
  if (in.Take(std::span(head).first(8), Counters)) {
    ByteReader counters(head);
    counters.Skip(4);
    column.HasVillage = counters.Read<int32_t>() > 0;
  }
  if (in.Take(std::span(head).first(4), Biome)) column.BiomeId = ByteReader(head).Read<int32_t>();
  if (in.Take(head, Head)) {
    ByteReader rest(head);
    rest.Skip(20);
    rest(column.WaterHeight);
  }
  // Filled before the section is read, because the result of that Take is ignored: a column
  // without stored biomes has its one biome everywhere. A negative id becomes 0, where the cast
  // alone would turn -1 into 255.
  column.Biomes.fill(uint8_t(std::max(column.BiomeId, 0)));
  in.Take(column.Biomes, Biomes);
}

std::shared_ptr<const ColumnRecords> ReadRecords(Reader& in, const Chunk2i& place, const ColumnCells& cells,
                                                 const std::string& player) {
  auto records = std::make_shared<ColumnRecords>();
  in.ForEach(SECTION_ITEMS, place, [&](ByteReader record) {
    if (auto item = ChunkItemsSerializerExtensions::ReadDropableItemCfg(record)) records->Items.push_back(*item);
  });
  std::vector<EntityData> entities;
  in.ForEach(SECTION_ENTITIES, place, [&](ByteReader record) {
    auto entity = LegacyEntities::Read(record, player);
    if (!entity) return;
    // In the column at x = 32, an entity at 48 is moved to 47.
    entity->Pos.x = std::clamp(entity->Pos.x, place.Pos.x, place.Pos.x + 15);  // some stood just beyond the border
    entity->Pos.z = std::clamp(entity->Pos.z, place.Pos.z, place.Pos.z + 15);
    entities.push_back(std::move(*entity));
  });
  ByteWriter frames;
  records->EntityCount = EntitySerializerExtensions::SerializeEntities(frames, place, entities);
  records->Entities = frames.Take();
  in.ForEach(SECTION_TILES, place, [&](ByteReader record) {
    // The position is parsed from a copy, so that `record` still stands at its head when
    // LegacyTiles::Read parses it again.
    ByteReader head = record;
    const Vector3i at = TileCfg::Deserialize_TC(head).Position;
    // Must precede the lookup in the cells: a height out of range would give an index outside the
    // column.
    if (Vector2i(at.x & ~15, at.z & ~15) != place.Pos || at.y < 0 || at.y >= Native::COLUMN_HEIGHT) return;
    const int index = Native::CellIndex(at.x & 15, at.y, at.z & 15);
    auto tile = LegacyTiles::Read(record, at, cells[size_t(index >> 12)][index & 4095]);
    if (tile) records->TileEntities.push_back(std::move(*tile));
  });
  return records->IsEmpty() ? nullptr : records;
}

}  // namespace

NewColumn Deserialize(std::span<const uint8_t> bytes, const Chunk2i& place, const std::string& player) {
  Reader in(bytes);
  NewColumn column;
  ReadHead(in, column);
  ReadBlocks(in, column.Cells);
  auto living = std::make_unique<LivingRecords>();
  // ReadBlocks has to run before this, since the tiles are compared with the cells.
  living->Records = ReadRecords(in, place, column.Cells, player);
  SafeChunkSerializer::Complete(column, std::move(living));
  return column;
}

bool PortalEntitiesLoad(const WorldData& world) {
  std::vector<uint8_t> buffer(STORE_BUFFER);
  StoreXCfg store{.StorePtr = buffer};
  const std::filesystem::path file = PathHelper::WorldPath(world.WorldName, world.WorldId) / "pe";
  // Nothing is decoded from the store, and its buffer goes when this returns.
  return OpenStore(store, &file) >= 0;
}

}  // namespace Qel::Quarvo::ChunkSerializer
