/*
 * Checks that a column survives the way to bytes and back, that older layouts are still read, and
 * that cut or altered bytes end in a column or in a RecordError. The fixture installs one prepared
 * column; a test turns it into a ColumnSave, serializes that, deserializes the bytes for the same
 * place and puts the result back with Reload. Reload empties the world first, so whatever a test
 * needs from Column has to be taken before. Contents, items and entities travel as records in
 * WaitingRecords, since nothing in this world claims them.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "core/DebugQel.h"
#include "native/Packer.h"
#include "persistence/columns/ColumnRecords.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/records/ItemSerializerExtensions.h"
#include "shell/records/DiffController.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

// With a negative x, a different z and a dimension other than Upper, a swapped coordinate or a
// lost dimension gives another place.
const Chunk2i PLACE(-16, 32, DimensionType::Nether);
constexpr Vector3i CHEST(3, 7, 5);  // in the column

// The payload holds the position in the world, not the one in the column: for CHEST, x 3 becomes
// -13 and z 5 becomes 37.
TileEntityRecord Contents(ItemId block, Vector3i place) {
  ByteWriter payload;
  payload(uint8_t(1), place + PLACE.Pos, std::string_view("Mine"), int32_t(0));
  return {.Block = block, .Payload = payload.Take()};
}

// A count of 0 is allowed here and makes an item that has to be gone after reading.
DroppedItemRecord Dropped(int count) {
  DroppedItemRecord item;
  item.ItemPosition = {1.5f, 7, 2};
  item.Age = 30;
  item.DropType = DropType::Throw;
  item.Item.ItemId = ItemId::Dirt;
  item.Item.StackCount = count;
  return item;
}

// A column with a chest, a torch, lava, thin ice over water, and contents for which this test has no managers.
class ColumnFiles : public testing::Test {
 protected:
  // Two of the records must not come back: no furnace block stands at (1, 1, 1), and the second
  // item has a count of 0. The rest has to return unchanged.
  ColumnFiles() {
    NewColumn land = TestWorld::MakeColumn(PLACE);
    land.BiomeId = 7;
    Column = World.World.InstallColumn(PLACE, std::move(land));
    Column->SetBlock(CHEST, BlockData(ItemId::Chest, 0), true);
    Column->SetBlock({1, 40, 1}, BlockData(ItemId::Flowing_Lava, 0), true);
    Column->SetBlock({9, 7, 9}, BlockDatas::SandBlock, true);
    // Pivots are positions in the world: x -10 lies in the column's -16 to -1, and z 33 in its 32
    // to 47.
    Column->RedstoneComponentPivots = {{-10, 5, 33}};
    auto records = std::make_shared<ColumnRecords>();
    records->TileEntities = {Contents(ItemId::Chest, CHEST), Contents(ItemId::Furnace, {1, 1, 1})};
    records->Items = {Dropped(5), Dropped(0)};
    records->EntityCount = 1;
    records->Entities = {0, 0, 0, 3, 1, 2, 3};
    Column->WaitingRecords = records;
  }

  // Puts a column back into the world, in place of the one that was there.
  Chunk& Reload(NewColumn&& column) {
    World.World.DestroyAllChunk();
    return *World.World.InstallColumn(PLACE, std::move(column));
  }

  TestWorld World{-1};
  Chunk* Column;
};

// Takes the column back in three ways: through bytes, straight from the save, and through bytes
// again after a Restore. The save is used for each of them, so neither Serialize nor Restore may
// use it up.
TEST_F(ColumnFiles, GiveBackTheColumn) {
  const ColumnSave save(*Column);
  // Held apart from the world, because the first Reload destroys the column they are compared
  // with.
  const Native::ColumnSections cells = Column->Sections();
  const auto read = [](const ColumnSave& written) {
    return SafeChunkSerializer::Deserialize(SafeChunkSerializer::Serialize(written), PLACE);
  };
  NewColumn ways[] = {read(save), save.Restore(), read(ColumnSave(save.Restore(), PLACE))};
  for (NewColumn& way : ways) {
    Chunk& column = Reload(std::move(way));
    for (int i = 0; i < Native::COLUMN_CELLS; ++i) ASSERT_TRUE(column.GetBlockUnsafe(i).SameBytes(cells.Cell(i))) << i;
    // A column fresh from its save has nothing to write; if it counted as changed, merely visiting
    // it would write its file again.
    EXPECT_FALSE(column.IsChanged());
    EXPECT_EQ(int(column.BiomeId()), 7);
    EXPECT_NE(column.HasVillage(), 1);
    // The sand at (9, 7, 9) is the topmost block there, so the height has to match the blocks that
    // were read.
    EXPECT_EQ(column.GetHeight(9, 9), 7);
    // GetChunklet takes a height. The lava lies at y 40, and the stretch around y 0 must not be
    // marked for it.
    EXPECT_TRUE(column.GetChunklet(40).HasFlowingLava());
    EXPECT_FALSE(column.GetChunklet(0).HasFlowingLava());
    EXPECT_EQ(column.RedstoneComponentPivots.size(), 1u);
  }
}

// Records that nobody picks up stay with the column and go into its next save. Without that, a
// single load and save would delete them.
TEST_F(ColumnFiles, WriteBackWhatNobodyLooksAfter) {
  std::vector<uint8_t> bytes = SafeChunkSerializer::Serialize(ColumnSave(*Column));
  for (int i = 0; i < 2; ++i) {
    Chunk& column = Reload(SafeChunkSerializer::Deserialize(bytes, PLACE));
    ASSERT_TRUE(column.WaitingRecords);
    const ColumnRecords& records = *column.WaitingRecords;
    ASSERT_EQ(records.TileEntities.size(), 1u) << "no furnace stands there";
    EXPECT_EQ(records.TileEntities[0], Contents(ItemId::Chest, CHEST));
    ASSERT_EQ(records.Items.size(), 1u);
    EXPECT_EQ(records.Items[0].Item.StackCount, 5);
    EXPECT_EQ(records.Items[0].DropType, DropType::Throw);
    EXPECT_EQ(records.Entities, (std::vector<uint8_t>{0, 0, 0, 3, 1, 2, 3}));
    // Equal sizes show that a second save neither loses a record nor adds one twice.
    EXPECT_EQ(SafeChunkSerializer::Serialize(ColumnSave(column)).size(), bytes.size());
  }
}

// Contents received from peers wait in Diffs under their position in the world. Loading a column
// takes those that lie in it and joins them with the records from its own file.
TEST_F(ColumnFiles, TakeContentsThatPeersSentMeanwhile) {
  const Chunk2i upper(PLACE.Pos.x, PLACE.Pos.z, DimensionType::Upper);
  Chunk& column = *World.AddColumn(upper);
  column.SetBlock(CHEST, BlockData(ItemId::Chest, 0), true);
  column.SetBlock({1, 1, 1}, BlockData(ItemId::Chest, 0), true);
  auto own = std::make_shared<ColumnRecords>();
  // The file already has contents for the chest at (1, 1, 1). A peer sends some for the same chest
  // below, and the two must end as one record.
  own->TileEntities = {Contents(ItemId::Chest, {1, 1, 1})};
  column.WaitingRecords = own;

  // A message is a count, then for each record the block, the payload length and the payload. Only
  // one record is ever written, so a count above 1 promises more than follows.
  const auto send = [&](Vector3i place, int count) {
    const TileEntityRecord record = Contents(ItemId::Chest, place);
    ByteWriter bytes;
    bytes(int32_t(count), int16_t(record.Block), int32_t(record.Payload.size()));
    bytes.WriteBytes(record.Payload);
    World.Game.Diffs->AddTile(place + PLACE.Pos, bytes.Take());
  };
  send(CHEST, 1);
  send({1, 1, 1}, 1);
  send({2, 2, 2}, 7);   // breaks off
  send({30, 7, 5}, 1);  // in another column
  const auto bytes = SafeChunkSerializer::Serialize(ColumnSave(column));
  World.World.DestroyAllChunk();
  const Testing::ExpectedLog damaged("Contents of the block at");
  // Four messages were sent. Two match chests, the one with count 7 is logged as damaged, and the
  // one at x 30 (14 in the world) lies outside -16 to -1 and stays in Diffs.
  const Chunk& loaded = *World.World.InstallColumn(upper, SafeChunkSerializer::Deserialize(bytes, upper));
  ASSERT_TRUE(loaded.WaitingRecords);
  EXPECT_EQ(loaded.WaitingRecords->TileEntities.size(), 2u) << "one for each chest";
  EXPECT_EQ(World.Game.Diffs->TilesCount(), 1u);
  EXPECT_TRUE(loaded.MustBeSaved()) << "the next save of the world does not hold them any more";
}

// A section of one repeated block must be listed cell by cell. The air around it adds nothing, so
// the number of places is exactly that of one section.
TEST(FindSpecialBlocks, MissesNoneWhereASectionIsFullOfThem) {
  ColumnCells cells;
  cells.fill(Native::SectionCells::Uniform(BlockDatas::AirBlock));
  cells[1] = Native::SectionCells::Uniform(BlockData(ItemId::Crafting_Table, 0));
  EXPECT_EQ(FindSpecialBlocks(cells).Places.size(), size_t(Native::SECTION_CELLS));
}

// Thin ice turns to air on loading, and water right below it becomes full ice: the water at y 20
// is ice afterwards and y 21 is empty. Thin ice at (4, 21, 4) has no water below and just goes,
// while ordinary ice stays.
TEST_F(ColumnFiles, ThinIceFreezesTheWaterBelow) {
  Column->SetBlock({2, 20, 2}, BlockData(ItemId::Flowing_Water, 0), true);
  Column->SetBlock({2, 21, 2}, BlockDatas::IceBlockThin, true);
  Column->SetBlock({4, 21, 4}, BlockDatas::IceBlockThin, true);
  Column->SetBlock({5, 21, 5}, BlockDatas::IceBlock, true);
  const Chunk& column =
      Reload(SafeChunkSerializer::Deserialize(SafeChunkSerializer::Serialize(ColumnSave(*Column)), PLACE));
  EXPECT_EQ(column.GetBlock(2, 20, 2), BlockDatas::IceBlock);
  EXPECT_EQ(column.GetBlockId(2, 21, 2), ItemId::Air);
  EXPECT_EQ(column.GetBlockId(4, 21, 4), ItemId::Air);
  EXPECT_EQ(column.GetBlockId(5, 21, 5), ItemId::Ice);
}

// The file of a column as older versions wrote it.
std::vector<uint8_t> OldFile(int32_t version) {
  // Fields are written in the order the reader expects, and the version decides which of them
  // exist. A field added for a later version must stay behind its own check, or the files of the
  // earlier ones shift.
  ByteWriter out;
  out(version, int32_t(15), int32_t(1), int32_t(7), int64_t(5), PLACE.Pos, PLACE.Dimension, int32_t(3), true);
  std::array<Native::SectionCells, 8> cells;
  cells.fill(Native::SectionCells::Uniform(BlockDatas::SandBlock));
  std::vector<std::byte> packed;
  Native::PackCells(cells, packed);
  out.Write(int32_t(packed.size()));
  out.WriteBytes({reinterpret_cast<const uint8_t*>(packed.data()), packed.size()});
  out.Write(int32_t(0));        // light: never looked at
  out.WriteZeros(1024 + 256);   // heights, biomes
  out(int32_t(0), int32_t(1));  // no contents, one item
  // The length is known only after the item is written, so its place is reserved and filled in by
  // Patch. The 4 bytes of the length itself do not count: with the field at 100 and the end at
  // 160, it becomes 56.
  const size_t length = out.Reserve<int32_t>();
  out.WriteZeros(36);
  out(true, int16_t(9));
  if (version >= 8) out.Write(false);
  if (version >= 9) out.Write(DropType::Throw);
  ItemSerializerExtensions::SerializeItem(out, Dropped(2).Item, version < 7 ? 1 : 2);
  out.Patch(length, int32_t(out.Size() - length - 4));
  out.Write(int32_t(0));  // entities
  if (version >= 10) out.WriteZeros(1024);
  if (version >= 11) out(int32_t(1), Vector3i(1, 2, 3));
  return out.Take();
}

// A field that a version lacks must get its default: before 8 the item can be picked up, though
// later files here say false, and before 9 its drop type is InstantPlace. Pivots exist from 11 on.
TEST_F(ColumnFiles, ReadOlderVersions) {
  for (int32_t version = 6; version <= 11; ++version) {
    const Chunk& column = Reload(SafeChunkSerializer::Deserialize(OldFile(version), PLACE));
    // All eight sections are sand, so y 127, the top layer, shows that the last one was unpacked
    // too.
    EXPECT_EQ(column.GetBlockId(0, 127, 0), ItemId::Sand) << version;
    EXPECT_EQ(column.HasVillage(), 1);
    ASSERT_TRUE(column.WaitingRecords) << version;
    const DroppedItemRecord& item = column.WaitingRecords->Items.at(0);
    EXPECT_EQ(item.Item.StackCount, 2) << version;
    EXPECT_EQ(item.CanBeAddedToInventory, version < 8) << version;
    EXPECT_EQ(item.DropType, version < 9 ? DropType::InstantPlace : DropType::Throw) << version;
    EXPECT_EQ(column.RedstoneComponentPivots.size(), size_t(version >= 11)) << version;
  }
}

TEST_F(ColumnFiles, StandAnyBytes) {
  const std::vector<uint8_t> bytes = SafeChunkSerializer::Serialize(ColumnSave(*Column));
  // The bytes name their own place, and a file that belongs to another column is refused as a
  // whole.
  EXPECT_THROW(SafeChunkSerializer::Deserialize(bytes, {0, 0, DimensionType::Upper}), RecordError);
  EXPECT_THROW(SafeChunkSerializer::Deserialize(std::vector<uint8_t>(40), PLACE), RecordError);

  Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::Exceptions);
  // Cuts the file at each length short of the full one. Either the start is too short and
  // RecordError is thrown with isDamaged still false, or the column comes back with its blocks and
  // isDamaged is set.
  for (size_t length = 0; length < bytes.size(); ++length) {
    const std::vector<uint8_t> cut(bytes.begin(), bytes.begin() + ptrdiff_t(length));
    bool isDamaged = false;
    try {
      const NewColumn column = SafeChunkSerializer::Deserialize(cut, PLACE, &isDamaged);
      EXPECT_TRUE(isDamaged) << length;
      EXPECT_EQ(column.Cells[0][Native::CellIndex(9, 7, 9)], BlockDatas::SandBlock) << "what was built is not lost";
    } catch (const RecordError&) {
      EXPECT_FALSE(isDamaged) << length;
    }
  }
  // Any single byte may be anything: the column may then be read or not, and be brought into the world.
  for (size_t i = 39; i < bytes.size(); ++i)
    for (uint8_t value : {0x00, 0x7F, 0x80, 0xFF}) {
      std::vector<uint8_t> bad = bytes;
      bad[i] = value;
      try {
        // Installing is part of the test, since a value that passes the reader may still upset the
        // world. Only RecordError is caught; another exception fails the test.
        Reload(SafeChunkSerializer::Deserialize(bad, PLACE));
      } catch (const RecordError&) {
      }
    }
}

}  // namespace
}  // namespace Qel::Quarvo
