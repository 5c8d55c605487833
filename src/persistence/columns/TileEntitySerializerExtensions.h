// What blocks hold beyond their eight bytes, as a section of a column file and as peers send it. Any thread.
#pragma once

#include <span>
#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "kitlo/math/Chunk2i.h"
#include "world/NewColumn.h"
#include "world/tiles/TileEntityRecord.h"

namespace Qel::Quarvo::TileEntitySerializerExtensions {

// Writes the contents of blocks. Records of blocks that have been dug away are left out.
void SerializeTileEntities(ByteWriter& out, std::span<const TileEntityRecord> records, const ColumnCells& cells);

// Appends the contents, without records that make no sense. Throws RecordError where the section breaks off.
void DeserializeTileEntities(ByteReader& in, const Chunk2i& column, std::vector<TileEntityRecord>& records);

}  // namespace Qel::Quarvo::TileEntitySerializerExtensions
