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
  static constexpr size_t DIFF_SIZE = 20;  // bytes

  std::vector<ChunkDiff> Blocks;                             // oldest first; a place may occur more than once
  std::unordered_map<Vector3i, std::vector<uint8_t>> Tiles;  // contents of blocks, as their records

  void Add(Vector3i worldPos, DimensionType dimension, BlockData block);
  void Add(const ChunkDiff& diff) { Blocks.push_back(diff); }
  std::vector<ChunkDiff> GetDiffs(const Chunk2i& chunkPos) const;
  void ResetDiffs(const Chunk2i& chunkPos);

  std::vector<WaitingFlow> Flows;  // of this device's liquids

  // The place and the block only: readers know the column, or take it for one of the first dimension.
  static void WriteDiff(ByteWriter& out, const ChunkDiff& diff);
  static ChunkDiff ReadDiff(ByteReader& in, DimensionType dimension = DimensionType::Upper);

  void Serialize(ByteWriter& out) const;
  void Deserialize(ByteReader& in);  // adds to what is there
  void SerializeTileEntities(ByteWriter& out) const;
  void DeserializeTileEntities(ByteReader& in);
};

}  // namespace Qel::Quarvo
