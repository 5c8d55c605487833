// Changes that peers made in columns which this device had not loaded, and the contents of blocks there. They are kept
// with the world until the column is loaded, and sent along with it. So are changes that liquids have not looked at,
// which stay here. Main thread.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct ChunkDiff {
  Vector3i WorldPos;
  Chunk2i ChunkPos;     // corner of the column
  Vector3i InChunkPos;  // inside it
  BlockData Block;
};

struct WaitingFlow {  // a change that a liquid must look at once more
  ItemId Liquid = {};
  DimensionType Dimension = {};
  Vector3i Place;
  BlockData OldBlock;
};

class DiffController {
 public:
  using TileRecords = std::unordered_map<Vector3i, std::vector<uint8_t>>;  // contents of blocks, by their places

  static constexpr size_t DIFF_SIZE = 20;  // bytes
  // Limits for what peers send. Honest ones stay far below, because the host loads the land around them.
  static constexpr size_t MOST_BLOCKS = 200'000, MOST_TILE_BYTES = 4 << 20, TILE_COST = 100;

  // The last change of each cell counts. Nothing is added where the limits are reached, except in a column that is
  // about to be loaded: what strangers left elsewhere stays for good, and must not keep it out.
  void Add(Vector3i worldPos, DimensionType dimension, BlockData block, bool isLoading = false);
  void Add(const ChunkDiff& diff);
  std::vector<ChunkDiff> GetDiffs(const Chunk2i& chunkPos) const;  // in no order
  void ResetDiffs(const Chunk2i& chunkPos);
  size_t BlocksCount() const { return _blocksCount; }

  void AddTile(Vector3i place, std::vector<uint8_t> record);
  const std::vector<uint8_t>* FindTile(Vector3i place) const;  // null: there is none
  bool HasTiles(const Chunk2i& chunkPos) const { return _tiles.contains(chunkPos); }
  TileRecords TakeTiles(const Chunk2i& chunkPos);
  size_t TilesCount() const;

  std::vector<WaitingFlow> Flows;  // of this device's liquids

  // The place and the block only: readers know the column, or take it for one of the first dimension.
  static void WriteDiff(ByteWriter& out, const ChunkDiff& diff);
  static ChunkDiff ReadDiff(ByteReader& in, DimensionType dimension = DimensionType::Upper);

  void Serialize(ByteWriter& out) const;
  void Deserialize(ByteReader& in);  // adds to what is there
  void SerializeTileEntities(ByteWriter& out) const;
  void DeserializeTileEntities(ByteReader& in);

 private:
  using Cells = std::unordered_map<Vector3i, ChunkDiff>;

  void Put(const ChunkDiff& diff);
  void PutTile(Vector3i place, std::vector<uint8_t> record);

  std::unordered_map<Chunk2i, Cells> _blocks;
  std::unordered_map<Chunk2i, TileRecords> _tiles;
  size_t _blocksCount = 0, _tileBytes = 0;
};

}  // namespace Qel::Quarvo
