/*
 * Rewrites what blocks held in older builds into the payloads of today's records. Read parses the
 * record's head, finds the row of KINDS for the block, writes version and place, and lets the
 * row's converter carry the body over field by field. What the head's Count means depends on the
 * kind: a number of items with a name flag in its sign, a bit for each slot, a length of text, or
 * whether there is an item. ReadLoad uses the same item code for the load of a cart.
 */
#include "persistence/legacy/LegacyTiles.h"

#include <array>

#include "core/DebugQel.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "shell/IServiceLocator.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"
#include "world/records/DataMapper.h"

namespace Qel::Quarvo::LegacyTiles {

using enum ItemId;

namespace {

constexpr int BOX = 27, DISPENSER = 9, HOPPER = 5;  // slots

std::string ReadName(ByteReader& in, const TileCfg& tile) {
  // A negative Count says that a name stands before the contents. Callers must read it even if
  // they don't want it, or the next field would be read from the name's bytes.
  if (tile.Count >= 0) return {};
  in.Skip(2);
  return ReadText(in);
}

// Reads an item as today's catalogue has it. Null: there is no such item any more.
ItemPtr ReadItem(ByteReader& in) {
  const ItemPtr old = ItemRecord::Read(in);
  if (!old || old->StackCount() < 1) return nullptr;
  // The item passes through ItemData because RenameOldItem works on that form; the second
  // conversion looks it up under its new name.
  ItemData item = DataMapper::Convert(old);
  ItemSerializerExtensions::RenameOldItem(item);
  return DataMapper::Convert(item);
}

// Reads items into the first slots that take them. Where one breaks off, those before it count.
void ReadItems(ByteReader& in, const TileCfg& tile, ItemsHolder<Item>& items) try {
  // The mask removes the name flag: 0x80000003 is a named box with three items.
  for (int left = tile.Count & INT32_MAX; left > 0; --left)
    if (const ItemPtr item = ReadItem(in)) items.Add(item, item->StackCount(), false);
} catch (const RecordError& error) {
  Core::DebugQel::LogError("A thing in the block at " + tile.Position.ToString() + ": " + error.what());
}

// --- The contents of each kind, in the form that its manager reads

template <int SLOTS>
void ConvertBox(ByteReader& in, const TileCfg& tile, ByteWriter& out) {
  const std::string name = ReadName(in, tile);
  ItemsHolder<Item> items(SLOTS);
  ReadItems(in, tile, items);
  out.Write(name);
  BackpackSerializerExtensions::Serialize(out, items);
}

void ConvertSlots(ByteReader& in, const TileCfg& tile, ByteWriter& out) {  // reads those of four slots whose bit is set
  for (int slot = 0; slot < 4; ++slot) {
    // Count 5, binary 0101, reads slots 0 and 2. The other slots are written as null items, so the
    // output keeps four entries. A RecordError is not caught here and costs the whole block its
    // contents, unlike in ReadItems.
    const ItemPtr item = tile.Count >> slot & 1 ? ReadItem(in) : nullptr;
    ItemSerializerExtensions::SerializeItem(out, DataMapper::Convert(item));
  }
}

void ConvertFurnace(ByteReader& in, const TileCfg& tile, ByteWriter& out) {
  out.Write(ReadName(in, tile));
  const auto burning = in.Read<int32_t>(), cooking = in.Read<int32_t>();
  out(burning, int32_t(0), cooking, in.Read<int64_t>());  // how long its fuel burns was not kept
  ConvertSlots(in, tile, out);
}

void ConvertBrewingStand(ByteReader& in, const TileCfg& tile, ByteWriter& out) {
  out.Write(ReadName(in, tile));
  out.Write(in.Read<int32_t>());
  in.Skip(4);
  out.Write(in.Read<int64_t>());
  ConvertSlots(in, tile, out);
}

void ConvertEnchantmentTable(ByteReader& in, const TileCfg& tile, ByteWriter& out) { out.Write(ReadName(in, tile)); }

void ConvertSign(ByteReader& in, const TileCfg& tile, ByteWriter& out) {
  in.Skip(4);
  // For a sign, Count is the length of its text in bytes.
  out.Write(in.ReadText(in.CheckCount(tile.Count, 1)));
}

void ConvertSpawner(ByteReader& in, const TileCfg&, ByteWriter& out) {
  // Both are read into variables first, because C++ does not fix the order in which the arguments
  // of a call are evaluated.
  const auto ticksLeft = in.Read<int32_t>(), creature = in.Read<int32_t>();
  out(ticksLeft, creature, false);
}

void ConvertCauldron(ByteReader& in, const TileCfg&, ByteWriter& out) {
  const auto level = in.Read<uint8_t>(), color = in.Read<uint8_t>();
  in.Skip(2);
  const auto potion = in.ReadLittle<int32_t>();
  const bool isSplash = in.Read<uint8_t>() != 0;
  in.Skip(1);
  // Two more bytes follow if this number is 1: the potion's level, then a flag. Otherwise they are
  // written as 0 and false without being read.
  const bool hasMore = in.Read<int32_t>() == 1;
  const uint8_t potionLevel = hasMore ? in.Read<uint8_t>() : 0;
  out(level, color, potion, potionLevel, isSplash, hasMore && in.Read<uint8_t>() == 1);
}

void ConvertFrame(ByteReader& in, const TileCfg& tile, ByteWriter& out) {
  in.Skip(4);
  out.Write(in.Read<uint8_t>());
  ItemSerializerExtensions::SerializeItem(out, DataMapper::Convert(tile.Count != 0 ? ReadItem(in) : nullptr));
}

// Version goes into the payload ahead of what Convert writes, so a change to a converter's output
// has to agree with it.
struct Kind {
  std::array<ItemId, 2> Blocks;  // that share their contents
  uint8_t Version;               // of today's record
  void (*Convert)(ByteReader& in, const TileCfg& tile, ByteWriter& out);
};
// Kinds with one block name it twice, as FindKind compares both entries; one left out would be
// zero and match the item with id 0.
constexpr Kind KINDS[] = {
    {{Chest, Chest}, 1, ConvertBox<BOX>},
    {{Dispenser, Dispenser}, 1, ConvertBox<DISPENSER>},
    {{Dropper, Dropper}, 1, ConvertBox<DISPENSER>},
    {{Hopper, Hopper}, 1, ConvertBox<HOPPER>},
    {{Furnace, Burning_Furnace}, 3, ConvertFurnace},
    {{Brewing_stand, Brewing_stand}, 2, ConvertBrewingStand},
    {{Enchantment_Table, Enchantment_Table}, 1, ConvertEnchantmentTable},
    {{Standing_Sign, Wall_Sign}, 1, ConvertSign},
    {{Monster_Spawner, Monster_Spawner}, 2, ConvertSpawner},
    {{Cauldron, Cauldron}, 1, ConvertCauldron},
    {{Item_Frame, Item_Frame}, 2, ConvertFrame},
};

const Kind* FindKind(ItemId block) {
  for (const Kind& kind : KINDS)
    if (kind.Blocks[0] == block || kind.Blocks[1] == block) return &kind;
  return nullptr;
}

}  // namespace

std::optional<TileEntityRecord> Read(ByteReader record, Vector3i place, Native::BlockData block) {
  const TileCfg tile = TileCfg::Deserialize_TC(record);
  const Kind* kind = FindKind(block.ItemId());
  // Rows are compared, not ids, so a record of a Furnace still fits a block that is now a
  // Burning_Furnace. The result carries the id of the block in the world.
  if (!kind || kind != FindKind(tile.Id)) return {};
  ByteWriter payload;
  payload(kind->Version, place);
  kind->Convert(record, tile, payload);
  return TileEntityRecord{.Block = block.ItemId(), .Payload = payload.Take()};
}

std::shared_ptr<ItemsHolder<Item>> ReadLoad(ByteReader& record) {
  const TileCfg tile = TileCfg::Deserialize_TC(record);
  auto load = std::make_shared<ItemsHolder<Item>>(BOX);  // the cart takes what it has room for
  // The name is dropped, but reading it brings the reader to the items.
  ReadName(record, tile);
  ReadItems(record, tile, *load);
  return load;
}

std::string ReadText(ByteReader& in) { return in.ReadText(in.Read<uint16_t>()); }

void TileReader::DeserializeTileEntity(ByteReader record, DimensionType dimension, Vector3i worldPos,
                                       IServiceLocator& container) {
  const BlockData block = container.World()->GetBlock(dimension, worldPos);
  const auto contents = Read(record, worldPos, block);
  // If the record does not fit the block, what is registered there stays as it is.
  if (!contents) return;
  container.TileEntityManager()->UnregisterTileEntity(dimension, block, worldPos);  // drops its new, empty contents
  container.TileEntityManager()->Load(dimension, *contents);
}

}  // namespace Qel::Quarvo::LegacyTiles
