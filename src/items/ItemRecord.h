// The records in which older worlds keep item stacks, and the header before the contents of a block. Big-endian.
#pragma once

#include "items/Item.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/bytes/ByteWriter.h"

namespace Qel::Quarvo {

namespace ItemRecord {

// Reads a stack. Null for a record that makes no sense inside: the reader stands behind it. Throws RecordError where
// the end is unknown.
ItemPtr Read(ByteReader& in);
void Write(ByteWriter& out, const Item& item);

}  // namespace ItemRecord

struct TileCfg {  // what stands before the contents of a chest, furnace or other block with things inside
  static constexpr size_t SIZE = 18;

  KitloCore::ItemId Id;  // of the block
  Vector3i Position;
  int32_t Count;  // meaning by kind

  static TileCfg Deserialize_TC(ByteReader& in);
};

}  // namespace Qel::Quarvo
