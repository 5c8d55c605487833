// Worlds and buildings from elsewhere.
#include "tools/import/Converter.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "benchmarks/ForeignWorld.h"
#include "blocks/Is.h"
#include "blueprints/files/BlueprintHelper.h"
#include "building/kinds/BlockRail.h"
#include "content/packs/PackController.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "tests/support/ExpectedLog.h"
#include "tools/import/BlockFactory.h"
#include "tools/import/BlueprintsConverter.h"
#include "tools/import/StringToBlockMap.h"
#include "tools/import/WorldRepacker.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo::Converter {
namespace {

namespace fs = std::filesystem;
using Bytes = std::vector<uint8_t>;
using KitloCore::Direction;

// value() throws when the file cannot be read, so a column that was not written fails the test
// instead of passing as empty bytes.
std::vector<uint8_t> ReadAll(const fs::path& file) {
  const auto bytes = Engine::Files::Read(file).value();
  const auto* data = reinterpret_cast<const uint8_t*>(bytes.data());
  return {data, data + bytes.size()};
}

// The folder is emptied before and after each test, so Worlds counts only what the running test
// has made, even after a run that was stopped.
class Import : public testing::Test {
 protected:
  Import() {
    fs::remove_all(Folder);
    Engine::Paths::Choose("quarvo", Folder);
  }
  ~Import() override { fs::remove_all(Folder); }

  ConvertedWorld Convert(const Bytes& stream) {
    const fs::path file = Folder / "stream";
    Engine::Files::Write(file, std::as_bytes(std::span(stream)));
    const int handle = open(file.c_str(), O_RDONLY);
    // Closes the descriptor when ConvertWorld throws as well, which it must do for each broken
    // stream.
    struct Closer {
      int Handle;
      ~Closer() { close(Handle); }
    } const closer{handle};
    return ConvertWorld(handle, "Hill$7", [] { return true; });
  }
  size_t Worlds() {
    size_t count = 0;
    for (const auto& entry : fs::directory_iterator(Folder)) count += entry.path().filename().string().starts_with('$');
    return count;
  }

  const fs::path Folder = fs::path(testing::TempDir()) / "quarvo_import";
};

TEST_F(Import, MakesAWorldWhoseBlocksFitTogether) {
  const ConvertedWorld world = Convert(MakeForeignHill().Stream());
  EXPECT_EQ(world.Unknown, "");
  std::map<std::pair<int, int>, NewColumn> columns;
  // The foreign z runs the other way: z = -4 becomes 15 + 4 = 19, which lies in the column with
  // the corner 16, at 3 within it. `& ~15` rounds down below zero as well, so x = -7 belongs to
  // the corner -16, at 9.
  const auto at = [&](int x, int y, int z) {  // a block at its place in the foreign world
    const int ours = 15 - z, cornerX = x & ~15, cornerZ = ours & ~15;
    auto [column, isNew] = columns.try_emplace({cornerX, cornerZ});
    if (isNew) {
      const Chunk2i place(cornerX, cornerZ, DimensionType::Upper);
      const fs::path file = PathHelper::WorldPath({}, world.Id) / (PathHelper::GetChunkName(place) + ".scs");
      column->second = SafeChunkSerializer::Deserialize(ReadAll(file), place);
    }
    // The upper part of the index picks a section of 4096 cells, and the lower 12 bits the cell in
    // it: index 4100 is cell 4 of section 1.
    const int index = Native::CellIndex(x & 15, y, ours & 15);
    return column->second.Cells[size_t(index >> 12)][index & 4095];
  };
  const int up = ForeignWorld::GROUND + 6;
  const BlockData door = at(0, up, 4), above = at(0, up + 1, 4);
  EXPECT_EQ(door.ItemId(), ItemId::Wooden_door);
  EXPECT_EQ(above.ItemId(), ItemId::Wooden_door);
  EXPECT_EQ(above.DecorId(), door.DecorId() + 1);
  EXPECT_EQ(above.FaceDirection(), door.FaceDirection());
  EXPECT_EQ(at(0, up + 1, -4).AdditionalData(), 5) << "a pane between two";
  EXPECT_EQ(at(-7, up, -7).AdditionalData(), 4 | 8) << "the corner of a fence";
  EXPECT_NE(at(-5, up + 3, -5).AdditionalData(), at(0, up + 3, -5).AdditionalData()) << "stairs turn at a corner";
  using enum BlockRail::RailDir;
  EXPECT_EQ(at(-26, ForeignWorld::GROUND + 1, 0).AdditionalData(), NORTH_SOUTH);
  EXPECT_EQ(at(-26, ForeignWorld::GROUND + 1, -26).AdditionalData(), SOUTH_EAST);
  GameData game;
  WorldSerializer::Deserialize(ReadAll(PathHelper::WorldPath({}, world.Id) / "level"), game);
  EXPECT_TRUE(game.IsCreative());
  EXPECT_EQ(game.WorldData.WorldName, "Hill$" + std::to_string(world.Id));
  EXPECT_EQ(Convert(MakeForeignHill().Stream()).Id == world.Id, false) << "each run makes a world of its own";
  EXPECT_EQ(Worlds(), 2u);
}

// A number without a block is named by itself, a known block by its name and the variant that is
// missing. What could be converted must not turn up in the text.
TEST_F(Import, NamesWhatTheGameDoesNotHave) {
  ForeignWorld land;
  land.Set(0, 5, 0, 253);
  land.Set(1, 5, 0, 5, 13);
  land.Set(2, 5, 0, 31, 1);  // tall grass, a kind of its own among the shrubs
  const std::string unknown = Convert(land.Stream()).Unknown;
  EXPECT_NE(unknown.find("253"), std::string::npos) << unknown;
  EXPECT_NE(unknown.find("Wooden_Planks in the variants 13"), std::string::npos) << unknown;
  EXPECT_EQ(unknown.find("Shrub"), std::string::npos) << unknown;
}

TEST_F(Import, LeavesNothingOfABrokenStream) {
  ForeignWorld far;
  far.Set(0, 0, 0, 1);
  Bytes outside = far.Stream();
  outside[3] = 0x7F;
  const Bytes sound = MakeForeignHill().Stream();
  // In turn: nothing at all, a stream without its last 12 bytes, its first 5000, its last 12
  // alone, and a whole one with its fourth byte overwritten. A world begun before the fault shows
  // must be gone afterwards.
  for (const Bytes& stream :
       {Bytes(), Bytes(sound.begin(), sound.end() - 12), Bytes(sound.begin(), sound.begin() + 5000),
        Bytes(sound.end() - 12, sound.end()), outside})
    EXPECT_THROW(Convert(stream), std::runtime_error);
  EXPECT_EQ(Worlds(), 0u);
}

TEST(BlockFactory, TakesOneBuilderForANumber) {
  const auto build = [](ItemId item, uint8_t) { return BlockData(item, 0); };
  // Both builders claim the number 8, which the constructor has to refuse. The braces in the next
  // line matter: with parentheses it would declare a variable called `items` instead of using the
  // list.
  const BlockFactory::Items items[] = {{build, {7, 8}}, {build, {8}}};
  EXPECT_THROW(BlockFactory{items}, std::logic_error);
  EXPECT_EQ(BlockFactory().Create(157, 2), BlockData(ItemId::Wooden_Planks, 2));
  EXPECT_EQ(BlockFactory().Create(180, 6).FaceDirection(), Direction::North);
}

// --- Buildings of web pages

TEST(CompassController, TurnsTwiceIntoTheSame) {
  // Turning is its own inverse for each of the four norths, and also for those of the eight values
  // that are no points of the compass.
  for (const Direction north : {Direction::South, Direction::East, Direction::North, Direction::West}) {
    const CompassController compass(north);
    for (int d = 0; d < 8; ++d) EXPECT_EQ(compass.Rotate(compass.Rotate(Direction(d))), Direction(d));
  }
  EXPECT_EQ(CompassController('N').Rotate(Direction::East), Direction::West);
  EXPECT_EQ(CompassController('W').Rotate(Direction::South), Direction::West);
  for (const char wrong : {'n', 'U', ' '}) EXPECT_THROW(CompassController{wrong}, std::invalid_argument);
  // The field can be changed after the constructor has checked its letter, so Rotate has to check
  // it again.
  CompassController tilted('N');
  tilted.Direction = Direction::Up;
  EXPECT_THROW(tilted.Rotate(Direction::East), std::logic_error);
}

TEST(StringToBlockMap, FindsBlocksByTheirNames) {
  const Testing::ExpectedLog log("value >= 250");
  const StringToBlockMap map{CompassController(Direction::North)};
  // Height is 15 for a whole block, 7 for a slab and 1 for a carpet. Additional is 1 for the upper
  // slab and for leaves that do not decay, and 0 for the rest.
  const struct {
    const char* Name;
    ItemId Id;
    int Decor, Height, Additional;
  } cases[] = {
      {"stairs WOOD oak (upside-down, east)", ItemId::Oak_Wood_Stairs, 0, 15, 0},
      {"Red  Carpet", ItemId::Carpet, 14, 1, 0},
      {"Stone Bricks", ItemId::Stone_Bricks, 0, 15, 0},
      {"Stone Slab", ItemId::Stone_Slab, 0, 7, 0},
      {"Still Water", ItemId::Flowing_Water, 0, 15, 0},
      {"Quartz Slab (Upper)", ItemId::Stone_Slab, 7, 7, 1},
      {"Oak Leaves", ItemId::Leaves, 0, 15, 0},
      {"Oak Leaves (No Decay)", ItemId::Leaves, 0, 15, 1},  // as those that a player has placed
      {"Birch Leaves (No Decay and Check Decay)", ItemId::Leaves, 2, 15, 1},
  };
  for (const auto& one : cases) {
    const BlockData block = map.Block(one.Name);
    EXPECT_EQ(block.ItemId(), one.Id) << one.Name;
    EXPECT_EQ(block.DecorId(), one.Decor) << one.Name;
    EXPECT_EQ(block.GetHeight(), one.Height) << one.Name;
    EXPECT_EQ(block.AdditionalData(), one.Additional) << one.Name;
  }
  // Though the stairs above are found with their words in mixed case, `stone bricks` is refused.
  // 65537 is too large for 16 bits: cut to them it would become 1.
  for (const char* wrong : {"stone bricks", "Iron Shovel", "Nobody knows", "65537"})
    EXPECT_THROW(map.Block(wrong), std::invalid_argument) << wrong;
}

// Only the src of the first script leads to layers; the second has such a name in its text and
// must be passed over.
constexpr const char* PAGE = R"(<html>
  <script type="text/javascript" src="LayerMap_7.js"></script>
  <script>show("LayerMap_of_this_page");</script>
  <span id="north" class="pull-left">N</span>)";
// The layers of a drawn building. Cells lie 16 apart, in three columns and two rows.
constexpr const char* LAYERS =
    R"(var layerMap = {"1": [{"x": 10, "y": 5, "h": "Stone"}, {"x": 42, "y": 5, "h": "Oak Wood"},
  {"x": 26, "y": 21, "h": "Unheard of"}], "2": [{"x": 10, "y": 21, "h": "Red Wool"}]})";

TEST_F(Import, MakesPlansOfPages) {
  const Testing::ExpectedLog log("Can't convert string 'Unheard of'");
  const fs::path pages = Folder / "pages";
  fs::create_directories(pages / "Tower files");
  Engine::Files::WriteText(pages / "Tower files" / "LayerMap_7.js", LAYERS);
  // Replacing no characters at the first "Layer" inserts the folder into the src. Its space is
  // written as %20, so the reference must be decoded before the file can be found.
  Engine::Files::WriteText(pages / "Tower - a fine one.html",
                           std::string(PAGE).replace(std::string(PAGE).find("Layer"), 0, "Tower%20files/"));
  Engine::Files::WriteText(pages / "LayerMap_7.js", LAYERS);  // a script, which is no page itself
  Engine::Files::WriteText(pages / "Secret.html", std::string(PAGE).replace(std::string(PAGE).find("Layer"), 0, "../"));
  std::map<std::string, std::string> told;
  BlueprintsConverter converter({}, {});
  // An empty fault means success. A plan goes by the part of the page's name before the " - ", a
  // failure by the whole file name.
  converter.Convert(pages, [&](const std::string& name, const std::string& fault) { told[name] = fault; });
  ASSERT_EQ(told.size(), 3u);
  EXPECT_EQ(told["Tower"], "");
  EXPECT_NE(told["LayerMap_7.js"], "");
  EXPECT_NE(told["Secret.html"], "");
  const auto plans = BlueprintHelper::GetBlueprints(true);
  ASSERT_EQ(plans.size(), 1u);
  const BlueprintPtr plan = BlueprintHelper::GetLocalBlueprintById(plans.begin()->first);
  // x = 10, 26 and 42 make columns 0, 1 and 2, y = 5 and 21 rows 0 and 1, and the layers "1" and
  // "2" the heights 0 and 1. Sizes and places are given as column, height, row.
  ASSERT_EQ(plan->Size, Vector3i(3, 2, 2));
  EXPECT_EQ(plan->Items[plan->IndexOf(0, 0, 0)].ItemId(), ItemId::Stone);
  EXPECT_EQ(plan->Items[plan->IndexOf(2, 0, 0)].ItemId(), ItemId::Wood);
  // A name that is not known leaves air and a line in the log, but does not spoil the plan.
  EXPECT_EQ(plan->Items[plan->IndexOf(1, 0, 1)].ItemId(), ItemId::Air);
  EXPECT_EQ(plan->Items[plan->IndexOf(0, 1, 1)], BlockData(ItemId::Wool, 14));
}

TEST_F(Import, FetchesPagesWithTheirLayersAndTurnsThem) {
  std::vector<std::string> asked;
  // The first request gets the page, each later one the layers, which begin here with the UTF-8
  // byte order mark.
  const auto fetch = [&](const std::string& address) {
    asked.push_back(address);
    return asked.size() == 1 ? std::string(PAGE) : "\xEF\xBB\xBF" + std::string(LAYERS);
  };
  const Testing::ExpectedLog log("Can't convert string");
  std::vector<std::string> names;
  BlueprintsConverter converter({.AllDirections = true}, fetch);
  converter.Convert("127.0.0.1/blueprint/12345/tower?x=/1",
                    [&](const std::string& name, const std::string& fault) { names.push_back(name + fault); });
  // Two requests are enough for four plans. The address without a scheme gets http, and the slash
  // in the query does not count when the folder of the page is worked out.
  EXPECT_EQ(asked, (std::vector<std::string>{"http://127.0.0.1/blueprint/12345/tower?x=/1",
                                             "http://127.0.0.1/blueprint/12345/LayerMap_7.js"}));
  // Names and faults are joined, so a fault would show here too. The plan with the page's own
  // north comes first.
  EXPECT_EQ(names,
            (std::vector<std::string>{"12345_North", "12345_extra_South", "12345_extra_East", "12345_extra_West"}));
  EXPECT_EQ(BlueprintsConverter::Resolve("https://a.org/b/c", "/d.js"), "https://a.org/d.js");
  EXPECT_EQ(BlueprintsConverter::Resolve("https://a.org", "d.js"), "https://a.org/d.js");
  EXPECT_EQ(BlueprintsConverter::Resolve("https://a.org/b/c", "//e.org/d.js"), "https://e.org/d.js");
}

TEST(BlueprintsConverter, RefusesBuildingsThatMakeNoSense) {
  BlueprintsConverter converter({}, {});
  const CompassController north(Direction::North);
  // Takes the place of `var layerMap = `, which is 15 characters long.
  const std::string head(15, ' ');
  // In turn: no layers, layers that do not start at 1, broken JSON, a cell without y and name, a
  // number with letters behind it that std::stoi would read as 1, a drawing 2000000001 cells wide
  // at a step of 1, and two blocks in one place.
  for (const char* script :
       {"{}", "{\"2\": [{\"x\": 0, \"y\": 0, \"h\": \"Stone\"}]}", "[", "{\"1\": [{\"x\": 0}]}",
        "{\"1st\": [{\"x\": 0, \"y\": 0, \"h\": \"Stone\"}]}",
        "{\"1\": [{\"x\": 0, \"y\": 0, \"h\": \"Stone\"}, {\"x\": 1, \"y\": 0, \"h\": \"Stone\"}, "
        "{\"x\": 2000000000, \"y\": 0, \"h\": \"Stone\"}]}",
        "{\"1\": [{\"x\": 0, \"y\": 0, \"h\": \"Stone\"}, {\"x\": 0, \"y\": 0, \"h\": \"Stone\"}]}"})
    EXPECT_ANY_THROW(converter.Process(head + script, north)) << script;
}

// --- Packs

TEST_F(Import, PacksWorldsAnew) {
  const fs::path packs = Folder / "packs", world = Folder / "made", target = Folder / "new";
  fs::create_directories(world);
  GameData game;
  game.WorldData.WorldName = "Old$3";
  // The renewed record must have no players, although this one has been asked for here.
  game.GetPlayerData("somebody");
  const Bytes record = WorldSerializer::Serialize(game);
  Engine::Files::Write(world / "level", std::as_bytes(std::span(record)));
  Engine::Files::WriteText(world / "level_buff", "damaged");  // the valid record in `level` is used instead
  Engine::Files::WriteText(world / "c.0.0.scs", "land");
  PackHelper::StartPack(packs / "pak-33");
  PackHelper::PackFiles(world, packs / "pak-33", PackHelper::DATA);
  Engine::Files::WriteText(packs / "pak-33" / "icon.png", "picture");
  const Testing::ExpectedLog damaged("level_buff cannot be read");
  WorldRepacker::Convert(packs, target, Folder / "tmp", [](const std::string& name) { EXPECT_EQ(name, "pak-33"); });

  const fs::path out = Folder / "out";
  Engine::Files::CreateFolder(out);
  PackHelper::Unpack(target / "pak-33", [&](const std::string&, const std::string& file) { return out / file; });
  GameData renewed;
  WorldSerializer::Deserialize(ReadAll(out / "level"), renewed);
  EXPECT_TRUE(renewed.GetPlayers().empty());
  EXPECT_EQ(renewed.WorldData.WorldSpawnPosition, Vector3i(4, 73, 8));
  EXPECT_EQ(Engine::Files::ReadText(out / "c.0.0.scs"), "land");
  EXPECT_TRUE(fs::exists(target / "pak-33" / "icon.png"));
  EXPECT_THROW(WorldRepacker::Convert(packs, target, Folder / "tmp", [](const std::string&) {}), std::runtime_error)
      << "it is there already";
}

}  // namespace
}  // namespace Qel::Quarvo::Converter
