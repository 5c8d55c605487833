#include "persistence/columns/ColumnRecords.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "shell/IServiceLocator.h"
#include "world/Chunk.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

using Core::DebugQel::LogError;
using Core::DebugQel::LogException;
using enum ItemId;

namespace {

// --- Contents of blocks

// The block is still there: what was dug away takes its contents along.
bool IsPresent(const TileEntityRecord& record, const std::array<Native::SectionCells, 8>& cells) {
  const Vector3i place = record.Place();
  if (place.y < 0 || place.y >= Native::COLUMN_HEIGHT) return false;
  const int index = Native::CellIndex(place.x & 15, place.y, place.z & 15);
  return cells[size_t(index >> 12)][index & 4095].InnerItemId() == record.Block;
}

void WriteTileEntities(ByteWriter& out, const ColumnRecords& records,
                       const std::array<Native::SectionCells, 8>& cells) {
  const size_t count = out.Reserve<int32_t>();
  int32_t written = 0;
  for (const TileEntityRecord& record : records.TileEntities) {
    if (!IsPresent(record, cells)) continue;
    out(int16_t(record.Block), int32_t(record.Payload.size()));
    out.WriteBytes(record.Payload);
    ++written;
  }
  out.Patch(count, written);
}

void ReadTileEntities(ByteReader& in, const Chunk2i& column, ColumnRecords& records) {
  for (size_t left = in.ReadCount(6); left > 0; --left) {
    const auto block = in.Read<ItemId>();
    const auto bytes = in.ReadBytes(in.ReadCount(1));
    if (bytes.size() < TileEntityRecord::HEAD) continue;  // nothing was there to be saved
    TileEntityRecord record{.Block = block, .Payload = {bytes.begin(), bytes.end()}};
    const Vector3i place = record.Place();
    if (Vector2i(place.x & ~15, place.z & ~15) == column.Pos)
      records.TileEntities.push_back(std::move(record));
    else
      LogError("SCS: Contents of " + KitloCore::ToString(block) + " at " + place.ToString() +
               " stand in another column");
  }
}

// --- Dropped items

void WriteItems(ByteWriter& out, const std::vector<DroppedItemRecord>& items) {
  const size_t count = out.Reserve<int32_t>();
  int32_t written = 0;
  for (const DroppedItemRecord& item : items) {
    if (item.Item.StackCount <= 0) continue;
    const size_t length = out.Reserve<int32_t>();
    out(item.ItemPosition, item.ItemRotation, item.ItemMeshRotation, item.OnGround, item.Age);
    out(item.CanBeAddedToInventory, item.DropType);
    ItemSerializerExtensions::SerializeItem(out, item.Item);
    out.Patch(length, int32_t(out.Size() - length - 4));
    ++written;
  }
  out.Patch(count, written);
}

DroppedItemRecord ReadItem(ByteReader& in, int version) {
  DroppedItemRecord item;
  in(item.ItemPosition, item.ItemRotation, item.ItemMeshRotation, item.OnGround, item.Age);
  if (version >= 8) in(item.CanBeAddedToInventory);
  item.DropType = item.OnGround ? DropType::InstantPlace : DropType::Fall;
  if (version >= 9) in(item.DropType);
  item.Item = ItemSerializerExtensions::DeserializeItem(in, version < 7 ? 1 : 2);
  return item;
}

void ReadItems(ByteReader& in, ColumnRecords& records, int version) {
  for (size_t left = in.ReadCount(4); left > 0; --left) {
    ByteReader record = in.ReadPart(in.ReadCount(1));
    if (record.Left() == 0) continue;  // one that could not be written
    try {
      records.Items.push_back(ReadItem(record, version));
      if (record.Left() > 0) LogError("SCS: ChunkItemsSerializer deserialize wrong size");
    } catch (const RecordError& error) {
      LogException(error);
    }
  }
}

// --- Creatures

void ReadEntities(ByteReader& in, ColumnRecords& records) {
  for (size_t left = in.ReadCount(4); left > 0; --left) {
    ByteReader frame = in;
    const size_t length = in.ReadCount(1);
    in.Skip(length);
    const auto bytes = frame.ReadBytes(sizeof(int32_t) + length);
    records.Entities.insert(records.Entities.end(), bytes.begin(), bytes.end());
    ++records.EntityCount;
  }
}

}  // namespace

void WriteRecords(ByteWriter& out, const ColumnRecords& records, const std::array<Native::SectionCells, 8>& cells) {
  WriteTileEntities(out, records, cells);
  WriteItems(out, records.Items);
  out.Write(records.EntityCount);
  out.WriteBytes(records.Entities);
}

void ReadRecords(ByteReader& in, const Chunk2i& column, int version, ColumnRecords& records) {
  ReadTileEntities(in, column, records);
  ReadItems(in, records, version);
  ReadEntities(in, records);
}

std::shared_ptr<const ColumnRecords> CollectRecords(const Chunk& chunk) {
  std::vector<TileEntityRecord> contents;
  if (const ITileEntityManager* hub = chunk.Container().TileEntityManager()) hub->Save(chunk.WorldPos(), contents);
  if (contents.empty()) return chunk.WaitingRecords;
  auto all =
      chunk.WaitingRecords ? std::make_shared<ColumnRecords>(*chunk.WaitingRecords) : std::make_shared<ColumnRecords>();
  std::ranges::move(contents, std::back_inserter(all->TileEntities));
  return all;
}

// --- Blocks that others want to know of

namespace {

// These are registered with the hub of block contents, which needs no record for them.
constexpr ItemId REGISTERED[] = {
    Bed,    Wooden_door,   Iron_Door,        Crafting_Table,       Torch, Redstone_Torch_inactive,
    Piston, Sticky_Piston, Piston_Extension, Redstone_Torch_active};

enum class Special : uint8_t { None, Registered, Fire, Lava, Ice };

constexpr std::array<Special, 256> KINDS = [] {
  std::array<Special, 256> kinds{};
  for (ItemId id : REGISTERED) kinds[size_t(id)] = Special::Registered;
  kinds[size_t(Fire)] = Special::Fire;
  kinds[size_t(Flowing_Lava)] = Special::Lava;
  kinds[size_t(Ice)] = Special::Ice;
  return kinds;
}();

}  // namespace

SpecialBlocks FindSpecialBlocks(const std::array<Native::SectionCells, 8>& cells) {
  SpecialBlocks found;
  for (int section = 0; section < Native::SECTIONS; ++section) {
    const BlockData* data = cells[size_t(section)].Data();
    const int count = cells[size_t(section)].IsUniform() ? 1 : Native::SECTION_CELLS;
    for (int i = 0; i < count; ++i) {
      const Special kind = KINDS[uint8_t(data[i].InnerItemId())];
      if (kind == Special::None) [[likely]]
        continue;
      const auto index = uint16_t(section << 12 | i);
      if (kind == Special::Registered) found.Places.push_back(index);
      if (kind == Special::Fire) found.Fire |= uint8_t(1 << section);
      if (kind == Special::Lava) found.FlowingLava |= uint8_t(1 << section);
      if (kind == Special::Ice && data[i].GetHeight() == 0) found.ThinIce.push_back(index);
    }
  }
  return found;
}

void LivingRecords::Register(Chunk& chunk) {
  for (Chunklet& chunklet : chunk.Chunklets()) {
    if (Blocks.Fire >> chunklet.Index() & 1) chunklet.SetHasFire();
    if (Blocks.FlowingLava >> chunklet.Index() & 1) chunklet.SetHasFlowingLava();
  }
  chunk.RedstoneComponentPivots = std::move(RedstoneComponentPivots);

  const DimensionType dimension = chunk.WorldPos().Dimension;
  ITileEntityManager* hub = chunk.Container().TileEntityManager();
  for (int index : Blocks.Places) {
    if (!hub) break;
    const Vector3i place = Vector3i(index >> 4 & 15, index >> 8, index & 15) + chunk.WorldPos().Pos;
    try {
      hub->RegisterTileEntity(dimension, chunk.GetBlockUnsafe(index).ItemId(), place, "");
    } catch (...) {
      Core::DebugQel::LogCaught("The block at " + place.ToString());
    }
  }

  if (!Records) return;
  // One that cannot be brought to life waits like those that nobody looks after.
  auto isLiving = [&](const TileEntityRecord& record) {
    try {
      return hub && hub->Load(dimension, record);
    } catch (...) {
      Core::DebugQel::LogCaught("Contents of the block at " + record.Place().ToString());
      return false;
    }
  };
  std::vector<TileEntityRecord> waiting;
  std::ranges::copy_if(Records->TileEntities, std::back_inserter(waiting),
                       [&](const TileEntityRecord& record) { return !isLiving(record); });
  if (waiting.size() < Records->TileEntities.size()) {
    auto rest = std::make_shared<ColumnRecords>(*Records);
    rest->TileEntities = std::move(waiting);
    Records = std::move(rest);
  }
  if (!Records->IsEmpty()) chunk.WaitingRecords = std::move(Records);
}

}  // namespace Qel::Quarvo
