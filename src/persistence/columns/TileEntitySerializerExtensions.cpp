/*
 * Writes the contents of a column's blocks as a count, then block id, length and payload for each,
 * and reads that section back. The place has no field of its own; both ways get it from the
 * record's Place(). The writer drops records whose block is no longer in the cells, the reader
 * those that belong to another column.
 */
#include "persistence/columns/TileEntitySerializerExtensions.h"

#include "core/DebugQel.h"
#include "persistence/records/Lists.h"

namespace Qel::Quarvo::TileEntitySerializerExtensions {

using Core::DebugQel::LogError;

namespace {

bool IsPresent(const TileEntityRecord& record, const ColumnCells& cells) {
  const Vector3i place = record.Place();
  if (place.y < 0 || place.y >= Native::COLUMN_HEIGHT) return false;
  // The height is tested first because it feeds the index. The index then splits into section and
  // cell: 5000 is cell 904 of section 1.
  const int index = Native::CellIndex(place.x & 15, place.y, place.z & 15);
  return cells[size_t(index >> 12)][index & 4095].InnerItemId() == record.Block;
}

}  // namespace

void SerializeTileEntities(ByteWriter& out, std::span<const TileEntityRecord> records, const ColumnCells& cells) {
  const size_t count = out.Reserve<int32_t>();
  int32_t written = 0;
  for (const TileEntityRecord& record : records) {
    if (!IsPresent(record, cells)) continue;
    out(int16_t(record.Block), int32_t(record.Payload.size()));
    out.WriteBytes(record.Payload);
    ++written;
  }
  out.Patch(count, written);
}

void DeserializeTileEntities(ByteReader& in, const Chunk2i& column, std::vector<TileEntityRecord>& records) {
  for (size_t left = ReadSectionCount(in, 6, "tile entities"); left > 0; --left) {
    const auto block = in.Read<ItemId>();
    const auto bytes = in.ReadBytes(in.ReadCount(1));
    // This has to come before Place(), which needs the head of the payload.
    if (bytes.size() < TileEntityRecord::HEAD) continue;  // a block without contents
    TileEntityRecord record{.Block = block, .Payload = {bytes.begin(), bytes.end()}};
    const Vector3i place = record.Place();
    // Clearing the low four bits rounds down for negative numbers too, so x = -3 belongs to the
    // column at -16.
    if (Vector2i(place.x & ~15, place.z & ~15) == column.Pos)
      records.push_back(std::move(record));
    else
      LogError("SCS: Contents of " + KitloCore::ToString(block) + " at " + place.ToString() +
               " stand in another column");
  }
}

}  // namespace Qel::Quarvo::TileEntitySerializerExtensions
