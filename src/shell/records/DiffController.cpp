#include "shell/records/DiffController.h"

#include <algorithm>
#include <array>
#include <bit>

#include "native/Section.h"

namespace Qel::Quarvo {

namespace {

ChunkDiff MakeDiff(Vector3i worldPos, DimensionType dimension, BlockData block) {
  return {.WorldPos = worldPos,
          .ChunkPos = {worldPos.x & ~15, worldPos.z & ~15, dimension},
          .InChunkPos = {worldPos.x & 15, worldPos.y, worldPos.z & 15},
          .Block = block};
}

size_t ReadEntries(ByteReader& in, size_t entrySize) {
  const auto count = in.Read<int32_t>();
  return count > 0 ? in.CheckCount(count, entrySize) : 0;
}

}  // namespace

void DiffController::Add(Vector3i worldPos, DimensionType dimension, BlockData block) {
  Blocks.push_back(MakeDiff(worldPos, dimension, block));
}

std::vector<ChunkDiff> DiffController::GetDiffs(const Chunk2i& chunkPos) const {
  std::vector<ChunkDiff> diffs;
  std::ranges::copy_if(Blocks, std::back_inserter(diffs),
                       [&](const ChunkDiff& diff) { return diff.ChunkPos == chunkPos; });
  return diffs;
}

void DiffController::ResetDiffs(const Chunk2i& chunkPos) {
  std::erase_if(Blocks, [&](const ChunkDiff& diff) { return diff.ChunkPos == chunkPos; });
}

void DiffController::WriteDiff(ByteWriter& out, const ChunkDiff& diff) {
  out(diff.WorldPos);
  out.WriteBytes(std::bit_cast<std::array<uint8_t, 8>>(diff.Block));
}

ChunkDiff DiffController::ReadDiff(ByteReader& in, DimensionType dimension) {
  const auto place = in.Read<Vector3i>();
  std::array<uint8_t, 8> block;
  in.ReadInto(block);
  return MakeDiff(place, dimension, std::bit_cast<BlockData>(block));
}

void DiffController::Serialize(ByteWriter& out) const {
  out(int32_t(Blocks.size()));
  for (const ChunkDiff& diff : Blocks) WriteDiff(out, diff);
}

void DiffController::Deserialize(ByteReader& in) {
  for (size_t left = ReadEntries(in, DIFF_SIZE); left > 0; --left) {
    ChunkDiff diff = ReadDiff(in);
    if (Native::InColumn(diff.InChunkPos.x, diff.InChunkPos.y, diff.InChunkPos.z)) Blocks.push_back(diff);
  }
}

void DiffController::SerializeTileEntities(ByteWriter& out) const {
  out(int32_t(Tiles.size()));
  for (const auto& [place, record] : Tiles) {
    out(place, int32_t(record.size()));
    out.WriteBytes(record);
  }
}

void DiffController::DeserializeTileEntities(ByteReader& in) {
  for (size_t left = ReadEntries(in, 16); left > 0; --left) {
    const auto place = in.Read<Vector3i>();
    const std::span<const uint8_t> record = in.ReadBytes(ReadEntries(in, 1));
    Tiles[place].assign(record.begin(), record.end());
  }
}

}  // namespace Qel::Quarvo
