// Building templates: how they turn, their files, and what the exporter writes.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <optional>

#include "engine/platform/Files.h"
#include "engine/scene/SceneObject.h"
#include "kitlo/bytes/ByteReader.h"
#include "native/BlockDatas.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/TestPlay.h"
#include "tools/templates/ExporterBlockData.h"

namespace Qel::Quarvo {
namespace {

namespace fs = std::filesystem;

// Tests building templates from the generators' tables to the text that the exporter writes.
// TestTemplate opens up the list of pieces, so that tests can fill it with pieces of their own and
// compare it after loading. The first tests work in memory on sizes, turns and the choice of a
// piece. Those of TemplateFiles write and read under relative names, and so depend on the fixture
// having changed the current folder first.
struct TestTemplate : HouseGenerator {
  using HouseGenerator::Container;
};
// The cells stay as their constructor leaves them, for tests in which only the size and the door
// matter.
BaseGenerator::Data Piece(int x, int y, int z, Direction door) {
  return {std::make_shared<BaseGenerator::Cells>(x, y, z), door};
}

// The built-in templates have the sizes and numbers of blocks of their tables.
TEST(Templates, BuiltInOnesAreWhole) {
  struct Case {
    const char* Name;
    BaseGenerator::Data Piece;
    // Kinds includes air. The well has 7 * 7 * 7 = 343 cells, of which 207 are air, so 136 cells
    // share the other 20 kinds.
    int X, Y, Z, Air, Kinds;
    Direction Door;
  };
  const Case CASES[] = {
      {"well", WellGenerator().GetData(0), 7, 7, 7, 207, 21, Direction::None},
      {"small field", FieldGenerator().GetData(0), 10, 2, 8, 16, 8, Direction::South},
      {"large field", FieldGenerator().GetData(1), 19, 2, 10, 31, 11, Direction::South},
      {"garden house", GardenHouseGenerator().GetData(0), 11, 7, 9, 360, 27, Direction::West},
  };
  for (const Case& c : CASES) {
    ASSERT_TRUE(c.Piece.Blocks) << c.Name;
    const BaseGenerator::Cells& cells = *c.Piece.Blocks;
    EXPECT_TRUE(cells.X == c.X && cells.Y == c.Y && cells.Z == c.Z) << c.Name;
    std::map<uint64_t, int> kinds;
    // The key is the whole cell, so the same item with another direction or variant is a kind of
    // its own.
    for (BlockData cell : cells.All) ++kinds[cell.Bits()];
    // Looking up air would add an entry if there were none, and the number of kinds below would be
    // one too high. Each piece in the table has some.
    EXPECT_EQ(kinds[BlockDatas::AirBlock.Bits()], c.Air) << c.Name;
    EXPECT_EQ(int(kinds.size()), c.Kinds) << c.Name;
    EXPECT_EQ(c.Piece.DoorDirection, c.Door) << c.Name;
  }
}

TEST(Templates, TurnWithTheirDoor) {
  using namespace TemplateTurns;
  // The sides differ in length, so a turn that forgets to swap X and Z is noticed. The torch and
  // the fence stand in opposite corners.
  auto cells = std::make_shared<BaseGenerator::Cells>(3, 1, 2);
  cells->At(0, 0, 0) = BlockData(ItemId::Torch, 1).WithOverlay(Direction::East);
  cells->At(2, 0, 1) = BlockData(ItemId::Oak_Fence, 0).WithAdditional(0x15);
  const BaseGenerator::Data piece{cells, Direction::West};
  struct Case {
    Direction Door, Torch;
    int X, Z, Fence;  // place of the torch, and the sides that the fence joins
  };
  // From West to North the piece of 3 by 2 becomes 2 by 3, the torch goes from (0, 0) to (0, 2),
  // and its East becomes South. The fence's 0x15 has the low bits 0101: a quarter turn makes them
  // 1010, which is 10, and a half turn leaves 5. The bit above them is gone after a turn.
  for (const Case& c : {Case{Direction::North, Direction::South, 0, 2, 10},
                        {Direction::South, Direction::North, 1, 0, 10},
                        {Direction::East, Direction::West, 2, 1, 5}}) {
    const BaseGenerator::Data turned = RotateDataTo(piece, c.Door);
    EXPECT_EQ(turned.DoorDirection, c.Door);
    const BlockData torch = turned.Blocks->At(c.X, 0, c.Z);
    EXPECT_EQ(torch.ItemId(), ItemId::Torch) << int(c.Door);
    EXPECT_EQ(torch.OverlayDirection(), c.Torch);
    // The corner opposite the torch, where the fence must be after any turn. For the door to the
    // North that is (1, 2 - 2) = (1, 0).
    const int farX = turned.Blocks->X - 1 - c.X, farZ = turned.Blocks->Z - 1 - c.Z;
    EXPECT_EQ(turned.Blocks->At(farX, 0, farZ).AdditionalData(), c.Fence);
    EXPECT_EQ(RotateDataTo(turned, Direction::West).Blocks->At(0, 0, 0).ItemId(), ItemId::Torch);  // turned back
  }
  // This compares pointers: without a direction the piece keeps the same cells and no copy is
  // made.
  EXPECT_EQ(RotateDataTo(piece, Direction::None).Blocks, cells);
}

TEST(Templates, ArePickedAmongThoseThatFitIntoAColumn) {
  TestTemplate houses;
  // The first piece is 17 wide, more than the 16 of a column, and must never be picked at random.
  // The other three are told apart by their heights.
  houses.Container = {Piece(17, 1, 1, Direction::None), Piece(16, 2, 16, Direction::None),
                      Piece(1, 3, 1, Direction::None), Piece(1, 4, 1, Direction::None)};
  const struct {
    float Random;
    int Height;
  } CASES[] = {{0, 2}, {0.5f, 3}, {1, 4}, {7, 4}};
  // 0.5 gives the middle one of the three that fit. 1 and more must give the last one instead of
  // reading past the end.
  for (auto [random, height] : CASES) EXPECT_EQ(houses.GetData(nullptr, random).Blocks->Y, height) << random;
  // A number outside the list gives a piece without blocks and does not throw, so callers have to
  // check Blocks.
  EXPECT_FALSE(houses.GetData(4).Blocks);
  EXPECT_FALSE(houses.GetData(-1).Blocks);
  // An empty list of directions leaves nothing to choose from and throws, unlike a call without a
  // list.
  const std::vector<Direction> nowhere;
  EXPECT_THROW(houses.GetData(0, &nowhere), std::out_of_range);
}

class TemplateFiles : public testing::Test {
 protected:
  void SetUp() override {
    // The folder must exist before it becomes the current one, or current_path throws.
    fs::remove_all(_folder), fs::create_directories(_folder);
    fs::current_path(_folder);
  }
  // The current folder belongs to the whole process, so later tests would otherwise run in this
  // one. The files stay until the next SetUp.
  void TearDown() override { fs::current_path(_before); }

 private:
  const fs::path _before = fs::current_path(), _folder = fs::path(testing::TempDir()) / "quarvo_templates";
};

TEST_F(TemplateFiles, ComeBackAsTheyWere) {
  TestTemplate houses;
  ASSERT_EQ(houses.Count(), HouseGenerator::SHIPPED);
  for (const BaseGenerator::Data& house : houses.Container) EXPECT_LE(std::max(house.Blocks->X, house.Blocks->Z), 16);
  Engine::Files::WriteText("HouseGenerator_0.data", std::string(1'000'000, 'x'));  // an older and longer file
  houses.Save();
  // Save writes over the start of the file and does not shorten it. Loading must therefore cope
  // with old bytes behind the piece.
  EXPECT_EQ(fs::file_size("HouseGenerator_0.data"), 1'000'000u);
  TestTemplate read;
  read.Container.clear();
  static_cast<HouseGenerator&>(read).Load();
  ASSERT_EQ(read.Count(), houses.Count());
  for (size_t i = 0; i < read.Container.size(); ++i) {
    const auto &was = houses.Container[i].Blocks->All, &is = read.Container[i].Blocks->All;
    EXPECT_TRUE(std::ranges::equal(was, is, [](BlockData a, BlockData b) { return a.SameBytes(b); })) << i;
  }
  Engine::Files::WriteText("HouseGenerator_old.bak", "x");
  // A file with this beginning is read in spite of its ending, and a single byte is no whole
  // piece. The list must come through the failure unchanged, as the count shows.
  EXPECT_THROW(static_cast<HouseGenerator&>(read).Load(), KitloCore::RecordError);
  EXPECT_EQ(read.Count(), houses.Count());
}

TEST_F(TemplateFiles, AreRefusedWhenTheyAreDamaged) {
  const std::vector<uint8_t> whole = HouseGenerator::ToBytes(Piece(3, 2, 1, Direction::North));
  ASSERT_EQ(whole.size(), 68u);
  // Every shorter beginning must be refused, the empty one included.
  for (size_t length = 0; length < whole.size(); ++length)
    EXPECT_THROW(HouseGenerator::Load({whole.data(), length}), KitloCore::RecordError) << length;
  // The three sizes stand here, as numbers of four bytes. A product of sizes must not be trusted
  // before it is checked: with 0x10000000 in place of the 3, twice that many cells of 8 bytes come
  // to 2^32, which is 0 in 32 bits.
  for (int at : {8, 12, 16})
    for (int32_t size : {-1, 0x10000000, 0x7FFFFFFF}) {
      std::vector<uint8_t> damaged = whole;
      std::memcpy(damaged.data() + at, &size, sizeof size);
      EXPECT_THROW(HouseGenerator::Load(damaged), KitloCore::RecordError) << at << ' ' << size;
    }
  std::vector<uint8_t> odd = whole;
  odd[5] = 1;  // the number becomes 258, of which only the low byte is read
  EXPECT_EQ(HouseGenerator::Load(odd).DoorDirection, Direction::North);
}

TEST_F(TemplateFiles, CanBeWrittenFromTheWorld) {
  TestPlay play;
  const Vector3i at = TestPlay::START + Vector3i(0, 3, 0);
  play.Set(at, BlockData(ItemId::Cobblestone, 0).WithFace(Direction::West));
  const auto exporter = Engine::SceneObject::Create("Templates")->Add<ExporterBlockData>(play.Services());
  exporter->File = "box.txt";
  // The end is not included: from at to at + (1, 1, 2) there are two cells along z, the stone and
  // the air beside it. The indices in the text are in the order x, y, z.
  exporter->ExportData(at, at + Vector3i(1, 1, 2));
  EXPECT_EQ(*Engine::Files::ReadText("box.txt"),
            "Data data;\n"
            "data = new Data { DoorDirection = Direction.None };\n"
            "data.Blocks = new BlockData[1][][]; \n"
            "data.Blocks[0] = new BlockData[1][]; \n"
            "data.Blocks[0][0] = new BlockData[2]; \n"
            "data.Blocks[0][0][0] = new BlockData(ItemId.Cobblestone, 0, Direction.West, 15, 15, Direction.None, 0); \n"
            "data.Blocks[0][0][1] = BlockDatas.AirBlock; \n"
            "\n\n\n");

  play.Stand({20, TestPlay::GROUND + 1, 20});
  play.Tick(2);
  // After the ticks the field for the start holds the player's place, as text.
  EXPECT_EQ(exporter->StartPos().X, "20");
  struct Case {
    Vector3String Size;
    bool IsWritten;
    const char* Log;
  };
  // Zero and negative sizes are written, and what is no number is refused without a word. 2000 *
  // 100 * 200 would be 40 million cells, and 2147483647 is the largest int, so adding it to the
  // start at 20 would overflow.
  const Case CASES[] = {{{"2", "0", "5"}, true, ""},
                        {{"-3", "1", "1"}, true, ""},
                        {{"12a", "1", "1"}, false, ""},
                        {{"", "1", "1"}, false, ""},
                        {{"2000", "100", "200"}, false, "Nothing is exported"},
                        {{"2147483647", "1", "1"}, false, "Nothing is exported"}};
  for (const Case& c : CASES) {
    // The log is expected only in the cases that name a message, and until the end of the pass, so
    // that it covers the export.
    std::optional<Testing::ExpectedLog> log;
    if (*c.Log) log.emplace(c.Log);
    // Otherwise the file of the case before would still be there, and a refused export would look
    // like a written one.
    fs::remove("box.txt");
    exporter->OffsetPos() = c.Size;
    EXPECT_EQ(exporter->TryExportData(), c.IsWritten) << c.Size.X;
    EXPECT_EQ(fs::exists("box.txt"), c.IsWritten) << c.Size.X;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
