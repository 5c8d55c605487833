/*
 * Writes dropped items as a count followed by records that each carry their own length, and reads
 * them back so that one broken record costs only itself. Writing uses a single layout, while
 * reading follows the version of the file. ReadDropableItemCfg reads a different layout, which has
 * no lengths.
 */
#include "persistence/columns/ChunkItemsSerializerExtensions.h"

#include <bit>

#include "core/DebugQel.h"
#include "items/ItemRecord.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "persistence/records/Lists.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo::ChunkItemsSerializerExtensions {

using Core::DebugQel::LogError;
using Core::DebugQel::LogException;

namespace {

// Fields that the version lacks keep a default: a file of version 8 has CanBeAddedToInventory, but
// its DropType follows from OnGround, and its item is read in form 2.
DroppedItemRecord DeserializeChunkItem(ByteReader& in, int version) {
  DroppedItemRecord item;
  in(item.ItemPosition, item.ItemRotation, item.ItemMeshRotation, item.OnGround, item.Age);
  if (version >= 8) in(item.CanBeAddedToInventory);
  item.DropType = item.OnGround ? DropType::InstantPlace : DropType::Fall;
  if (version >= 9) in(item.DropType);
  item.Item = ItemSerializerExtensions::DeserializeItem(in, version < 7 ? 1 : 2);
  return item;
}

}  // namespace

void SerializeChunkItems(ByteWriter& out, std::span<const DroppedItemRecord> items) {
  const size_t count = out.Reserve<int32_t>();
  int32_t written = 0;
  for (const DroppedItemRecord& item : items) {
    if (item.Item.StackCount <= 0) continue;
    const size_t length = out.Reserve<int32_t>();
    out(item.ItemPosition, item.ItemRotation, item.ItemMeshRotation, item.OnGround, item.Age);
    out(item.CanBeAddedToInventory, item.DropType);
    ItemSerializerExtensions::SerializeItem(out, item.Item);
    // The length leaves out its own 4 bytes: a slot at 100 and an end at 150 give 46.
    out.Patch(length, int32_t(out.Size() - length - 4));
    ++written;
  }
  out.Patch(count, written);
}

void DeserializeChunkItems(ByteReader& in, int version, std::vector<DroppedItemRecord>& items) {
  for (size_t left = ReadSectionCount(in, 4, "chunk items"); left > 0; --left) {
    // The record gets a reader of its own, so `in` already stands at the next one if this one
    // fails. A bad length throws outside the try and ends the section.
    ByteReader record = in.ReadPart(in.ReadCount(1));
    if (record.Left() == 0) continue;  // one that could not be written
    try {
      items.push_back(DeserializeChunkItem(record, version));
      if (record.Left() > 0) LogError("SCS: ChunkItemsSerializer deserialize wrong size");
    } catch (const RecordError& error) {
      LogException(error);
    }
  }
}

std::optional<DroppedItemRecord> ReadDropableItemCfg(ByteReader& in) {
  const ItemPtr stack = ItemRecord::Read(in);
  DroppedItemRecord item;
  for (Vector3f* vector : {&item.ItemPosition, &item.ItemRotation, &item.ItemMeshRotation})
    for (float* part : {&vector->x, &vector->y, &vector->z}) *part = std::bit_cast<float>(in.Read<int32_t>());
  in(item.Age);
  item.OnGround = in.Read<uint8_t>() != 0;
  // Judged only after all fields are read, so that the reader stands behind the item even when
  // none is returned.
  if (!stack || stack->StackCount() < 1 || NameOf(stack->ItemId).empty()) return {};
  item.DropType = item.OnGround ? DropType::InstantPlace : DropType::Fall;
  item.Item = DataMapper::Convert(stack);
  ItemSerializerExtensions::RenameOldItem(item.Item);
  return item;
}

}  // namespace Qel::Quarvo::ChunkItemsSerializerExtensions
