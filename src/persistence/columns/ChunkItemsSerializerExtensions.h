// Items that lie about, as a section of a column file. Any thread.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"
#include "persistence/columns/ColumnRecords.h"

namespace Qel::Quarvo::ChunkItemsSerializerExtensions {

void SerializeChunkItems(ByteWriter& out, std::span<const DroppedItemRecord> items);  // empty stacks are left out

// Reads and appends items, without single records that make no sense. Throws RecordError where the section breaks off.
// `version` is that of the file.
void DeserializeChunkItems(ByteReader& in, int version, std::vector<DroppedItemRecord>& items);

// Reads an item from the column of an older build: its stack, then where it lay. None when the stack makes no sense.
std::optional<DroppedItemRecord> ReadDropableItemCfg(ByteReader& in);

}  // namespace Qel::Quarvo::ChunkItemsSerializerExtensions
