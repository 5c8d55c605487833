// What the server of visited worlds keeps of a world: limits for what signs and chests hold, and its file.
#include "tools/standin/RoundsWorld.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>

#include "engine/platform/Files.h"

namespace Qel::Tools {
namespace {

using KitloCore::EnchantmentType;
using KitloCore::ItemId;
using KitloCore::MinigameItem;
using KitloCore::SetBlockMessage;
using KitloCore::UpdateChestMessage;
using KitloCore::Vector3i;

// Checks what RoundsWorld keeps, without any server or connection. The small functions first make
// the messages that a player's game would send, the tests pass them to Set and Apply, and the
// results are read back through Diff, as blocks or as the size of a serialized column. The tests
// of files also save a world, load it into a fresh one and compare, in a folder that is emptied
// before and removed after each test.
SetBlockMessage Block(Vector3i place, ItemId kind) {
  SetBlockMessage change{.UserId = 1, .WorldPos = place};
  change.CurrentBlock.BlockData = {.ItemId = uint8_t(kind)};
  return change;
}

SetBlockMessage Text(Vector3i place, const std::string& text) {
  SetBlockMessage change{.UserId = 1, .WorldPos = place};
  change.CurrentBlock.TileEntityData.emplace().Serialize(ItemId::Standing_Sign, text);
  return change;
}

// The enchantments get the numbers from 0 up, all different, so 256 of them use each value that a
// byte can have. That makes one sword as large as this function's callers need.
UpdateChestMessage Put(Vector3i place, int slot, int enchantments) {
  MinigameItem sword;
  sword.ItemId = ItemId::Diamond_Sword;
  sword.SetStackCount(1);
  sword.SetBackpackId(slot);
  for (int i = 0; i < enchantments; ++i) sword.Enchants[EnchantmentType(i)] = 5;
  return {.UserId = 1, .WorldPos = place, .Items = {sword}};
}

// Counts along x, then z, then y: 1023 is {15, 3, 15}, and 5000 is {8, 19, 8}.
Vector3i Cell(int number) { return {number % 16, number / 256, number / 16 % 16}; }  // all in one column

// Measures the column as it would go out in one message. The key is left at its default, so
// whatever is to be counted must lie in that column, as the places from Cell do.
size_t SizeOfColumn(const RoundsWorld& world) { return world.Diff({}).Serialize(RoundsWorld::VERSION).size(); }

// Both attacks made a column that no longer fitted into its message, and was lost with all houses in it.
TEST(RoundsWorld, WhatSignsAndChestsHoldIsLimitedAndThoseThatStandCanBeChanged) {
  struct Case {
    const char* Name;
    ItemId Kind;
    // A plain function pointer is enough because the lambdas capture nothing, and it lets the
    // table be constexpr.
    void (*Fill)(RoundsWorld& world, Vector3i place);
  };
  constexpr Case CASES[] = {
      {"signs", ItemId::Standing_Sign,
       [](RoundsWorld& world, Vector3i place) {
         // Results are ignored, since refusals are expected here. Even the short text alone would
         // come to 1022 * 250 = 255,500 characters in the column.
         for (const int length : {60'000, 250}) world.Set(Text(place, std::string(size_t(length), 'x')));
       }},
      {"chests that are filled when all stand", ItemId::Chest,
       [](RoundsWorld& world, Vector3i place) {
         for (int slot = 0; slot < 27; ++slot) world.Apply(Put(place, slot, 256));
       }},
  };
  for (const Case& c : CASES) {
    RoundsWorld world;
    const Vector3i sign = Cell(0), chest = Cell(1);
    // These two stand before the column fills up. Below they must still take a text and 27 swords,
    // however much the others have tried to use.
    ASSERT_TRUE(world.Set(Block(sign, ItemId::Wall_Sign)) && world.Set(Block(chest, ItemId::Chest)));
    // All blocks are placed before the first is filled, so a limit that is checked only when a
    // block is placed would not be enough.
    for (int i = 2; i < 1024; ++i) world.Set(Block(Cell(i), c.Kind));
    for (int i = 2; i < 1024; ++i) c.Fill(world, Cell(i));
    EXPECT_LT(SizeOfColumn(world), 1u << 20) << c.Name;
    EXPECT_TRUE(world.Set(Text(sign, "Home"))) << c.Name;
    for (int slot = 0; slot < 27; ++slot) EXPECT_TRUE(world.Apply(Put(chest, slot, 8))) << c.Name << slot;
    // A block without contents is still accepted, above the four layers that are filled.
    EXPECT_TRUE(world.Set(Block(Cell(5000), ItemId::Bricks))) << c.Name;
  }
}

TEST(RoundsWorld, AFullWorldTakesNoMoreSignsUntilSomeAreDug) {
  RoundsWorld world;
  // Number 300 is {16, 44, 0}. Spreading the signs over many columns lets the limit of the world
  // be reached before that of a column.
  const auto place = [](int i) { return Vector3i(i / 256 * 16, i % 128, i % 256 / 128); };  // 256 in each column
  int count = 0;
  while (count < 100'000 && world.Set(Block(place(count), ItemId::Standing_Sign))) ++count;
  // Even a sign without text counts as LEAST_CONTENTS. The count is also the number of the first
  // place that was refused, which is tried again below.
  EXPECT_EQ(size_t(count), RoundsWorld::MOST_IN_WORLD / RoundsWorld::LEAST_CONTENTS);
  EXPECT_TRUE(world.Set(Block(place(0), ItemId::Air)));
  EXPECT_TRUE(world.Set(Block(place(count), ItemId::Standing_Sign)));
}

class RoundsFileTest : public testing::Test {
 protected:
  RoundsFileTest() {
    std::filesystem::remove_all(Folder);
    std::filesystem::create_directories(Folder);
  }
  ~RoundsFileTest() override { std::filesystem::remove_all(Folder); }

  // Air also means that the world has no change at this place. An entry that is found must have
  // its BlockData, which is read without a check.
  static ItemId At(const RoundsWorld& world, Vector3i place) {
    const auto diff = world.Diff(RoundsWorld::ColumnOf(place, KitloCore::DimensionType::Upper));
    const auto found = diff.Blocks.find(place);
    return found == diff.Blocks.end() ? ItemId::Air : ItemId(found->second.CurrentBlock.BlockData->ItemId);
  }

  // The process number keeps test programs that run at the same time apart. Folder must stay above
  // File, which is built from it.
  const std::filesystem::path Folder =
      std::filesystem::temp_directory_path() / ("quarvo-changes-" + std::to_string(getpid()));
  const std::filesystem::path File = Folder / "world.changes";
};

TEST_F(RoundsFileTest, AFileThatCannotBeReadWholeIsSetAside) {
  RoundsWorld world;
  for (int x = 0; x < 64; ++x) world.Set(Block({x, 5, 0}, ItemId::Bricks));
  world.Save(File);
  const auto whole = Engine::Files::Read(File);
  ASSERT_TRUE(whole);
  // The 64 bricks lie in four columns of 16. The cut leaves two of them whole, hence the 32 bricks
  // below.
  const auto half = std::span(*whole).first(whole->size() / 2 + 3);
  ASSERT_TRUE(Engine::Files::Write(File, half));

  const auto countBricks = [](const RoundsWorld& read) {
    int bricks = 0;
    for (int x = 0; x < 64; ++x) bricks += At(read, {x, 5, 0}) == ItemId::Bricks;
    return bricks;
  };
  // LoadOlder must come before Load and Save here, because it has to leave the damaged file where
  // it is.
  EXPECT_EQ(countBricks(*RoundsWorld::LoadOlder(File)), 32);
  EXPECT_FALSE(std::filesystem::exists(File.string() + ".damaged1")) << "other worlds begin with it, too";
  RoundsWorld later;
  later.Load(File);
  EXPECT_TRUE(later.IsChanged) << "what could be read is saved again";
  later.Save(File);
  const auto aside = Engine::Files::Read(File.string() + ".damaged1");
  ASSERT_TRUE(aside);
  EXPECT_TRUE(std::ranges::equal(*aside, half));
  RoundsWorld last;
  last.Load(File);
  EXPECT_FALSE(last.IsChanged);
  EXPECT_EQ(countBricks(last), 32);
}

// Worlds that differ in their start only share the file of an earlier version. Each writes what differs from it.
TEST_F(RoundsFileTest, AFileOfAnEarlierVersionIsReadAndStays) {
  const std::filesystem::path file = Folder / "older.changes";
  RoundsWorld world;
  for (int x = 0; x < 64; ++x) world.Set(Block({x, 5, 0}, ItemId::Bricks));
  world.Save(file);
  const auto older = RoundsWorld::LoadOlder(file);
  // The passes put glass at x = 0, 17 and 34, each in another column, and each pass sees the glass
  // of those before it. The brick at 60 comes from the older file every time.
  for (int visit = 0; visit < 3; ++visit) {
    RoundsWorld next;
    next.Load(File);
    next.Older = older;
    // Neither a file that does not exist yet, as in the first pass, nor the older world counts as
    // a change.
    EXPECT_FALSE(next.IsChanged);
    EXPECT_EQ(At(next, {0, 5, 0}), visit > 0 ? ItemId::Glass : ItemId::Bricks);
    EXPECT_EQ(At(next, {17, 5, 0}), visit > 1 ? ItemId::Glass : ItemId::Bricks);
    EXPECT_EQ(At(next, {60, 5, 0}), ItemId::Bricks);
    next.Set(Block({17 * visit, 5, 0}, ItemId::Glass));
    next.Save(File);
  }
  EXPECT_LT(Engine::Files::Size(File), Engine::Files::Size(file));
}

}  // namespace
}  // namespace Qel::Tools
