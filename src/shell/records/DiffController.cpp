/*
 * Keeps two maps by column, one of changed cells and one of block contents, and carries both
 * through byte streams. New entries normally pass a limit check in Add and AddTile, while loading
 * and deserializing go straight to Put and PutTile, which insert them and update the running
 * totals. ResetDiffs and TakeTiles remove a whole column and subtract what it held. The limits
 * rest on those totals, so a change of either map must adjust its total too.
 */
#include "shell/records/DiffController.h"

#include <algorithm>
#include <array>
#include <bit>
#include <ranges>

#include "native/Section.h"

namespace Qel::Quarvo {

namespace {

// Clearing the low four bits rounds down for negative places as well: x = -1 gives column -16 and
// inner x 15.
ChunkDiff MakeDiff(Vector3i worldPos, DimensionType dimension, BlockData block) {
  return {.WorldPos = worldPos,
          .ChunkPos = {worldPos.x & ~15, worldPos.z & ~15, dimension},
          .InChunkPos = {worldPos.x & 15, worldPos.y, worldPos.z & 15},
          .Block = block};
}

// A place carries no dimension, so contents are always filed under the first one.
Chunk2i ColumnOf(Vector3i place) { return {place.x & ~15, place.z & ~15, DimensionType::Upper}; }

// Zero and negative counts mean no entries. The entry size is the least number of bytes that one
// entry takes.
size_t ReadEntries(ByteReader& in, size_t entrySize) {
  const auto count = in.Read<int32_t>();
  return count > 0 ? in.CheckCount(count, entrySize) : 0;
}

}  // namespace

// --- Changes of blocks

void DiffController::Add(Vector3i worldPos, DimensionType dimension, BlockData block, bool isLoading) {
  const ChunkDiff diff = MakeDiff(worldPos, dimension, block);
  isLoading ? Put(diff) : Add(diff);
}

void DiffController::Add(const ChunkDiff& diff) {
  const auto column = _blocks.find(diff.ChunkPos);
  // At the limit a cell that already has a change can still be overwritten, because the count does
  // not grow.
  if (_blocksCount < MOST_BLOCKS || (column != _blocks.end() && column->second.contains(diff.WorldPos))) Put(diff);
}

void DiffController::Put(const ChunkDiff& diff) {
  // The flag is true only for a new cell, so replacing a change adds 0.
  _blocksCount += _blocks[diff.ChunkPos].insert_or_assign(diff.WorldPos, diff).second;
}

std::vector<ChunkDiff> DiffController::GetDiffs(const Chunk2i& chunkPos) const {
  std::vector<ChunkDiff> diffs;
  if (const auto column = _blocks.find(chunkPos); column != _blocks.end())
    std::ranges::copy(column->second | std::views::values, std::back_inserter(diffs));
  return diffs;
}

void DiffController::ResetDiffs(const Chunk2i& chunkPos) {
  if (const auto column = _blocks.extract(chunkPos)) _blocksCount -= column.mapped().size();
}

// --- Contents of blocks

void DiffController::AddTile(Vector3i place, std::vector<uint8_t> record) {
  const std::vector<uint8_t>* old = FindTile(place);
  // The old record is taken out first: with 1000 bytes held, 200 + 100 of them for this place, a
  // new record of 300 makes 700 + 300 + 100.
  const size_t others = old ? _tileBytes - old->size() - TILE_COST : _tileBytes;
  if (others + record.size() + TILE_COST <= MOST_TILE_BYTES) PutTile(place, std::move(record));
}

void DiffController::PutTile(Vector3i place, std::vector<uint8_t> record) {
  const auto [kept, isNew] = _tiles[ColumnOf(place)].try_emplace(place);
  // Must come before the move, which leaves the record's size unspecified. A shorter record wraps
  // the unsigned sum, and the addition wraps it back.
  _tileBytes += record.size() + (isNew ? TILE_COST : 0) - kept->second.size();
  kept->second = std::move(record);
}

const std::vector<uint8_t>* DiffController::FindTile(Vector3i place) const {
  const auto column = _tiles.find(ColumnOf(place));
  if (column == _tiles.end()) return nullptr;
  const auto found = column->second.find(place);
  return found == column->second.end() ? nullptr : &found->second;
}

DiffController::TileRecords DiffController::TakeTiles(const Chunk2i& chunkPos) {
  auto column = _tiles.extract(chunkPos);
  if (!column) return {};
  for (const auto& [_, record] : column.mapped()) _tileBytes -= record.size() + TILE_COST;
  return std::move(column.mapped());
}

size_t DiffController::TilesCount() const {
  size_t count = 0;
  for (const auto& [_, tiles] : _tiles) count += tiles.size();
  return count;
}

// --- As bytes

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
  out(int32_t(_blocksCount));
  for (const auto& [_, cells] : _blocks)
    for (const auto& [place, diff] : cells) WriteDiff(out, diff);
}

void DiffController::Deserialize(ByteReader& in) {
  for (size_t left = ReadEntries(in, DIFF_SIZE); left > 0; --left) {
    ChunkDiff diff = ReadDiff(in);
    // A refused entry has been read in full, so the next one still starts at the right byte.
    if (Native::InColumn(diff.InChunkPos.x, diff.InChunkPos.y, diff.InChunkPos.z)) Put(diff);
  }
}

void DiffController::SerializeTileEntities(ByteWriter& out) const {
  out(int32_t(TilesCount()));
  for (const auto& [column, tiles] : _tiles)
    for (const auto& [place, record] : tiles) {
      out(place, int32_t(record.size()));
      out.WriteBytes(record);
    }
}

void DiffController::DeserializeTileEntities(ByteReader& in) {
  // 12 bytes of place and 4 of length: an entry with an empty record.
  for (size_t left = ReadEntries(in, 16); left > 0; --left) {
    const auto place = in.Read<Vector3i>();
    const std::span<const uint8_t> record = in.ReadBytes(ReadEntries(in, 1));
    PutTile(place, {record.begin(), record.end()});
  }
}

}  // namespace Qel::Quarvo
