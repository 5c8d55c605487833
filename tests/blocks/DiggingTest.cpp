/*
 * Checks how long a block takes to dig and whether it then drops anything, for different tools,
 * held items and states of the player. The time is the hardness times 1.5 if the block drops with
 * that tool and times 5 if not, divided by the speed of a fitting tool. Effects on the player then
 * change this result.
 */
#include <gtest/gtest.h>

#include "blocks/BlockSet.h"
#include "items/ItemSet.h"

namespace Qel::Quarvo {
namespace {

using enum ItemMaterial;
// Plain None means ItemMaterial::None through the using above, so the empty tool and weapon get
// names of their own.
constexpr auto NO_TOOL = ToolType::None;
constexpr auto NO_WEAPON = WeaponType::None;

TEST(Digging, TakesItsTimeAndYieldsItsLoot) {
  struct Case {
    const char* Name;
    ItemId Block;
    ToolType Tool;
    WeaponType Weapon;
    ItemMaterial Material;
    float Seconds;
    bool Drops;
  };
  // Stone has hardness 1.5: by hand that is 1.5 * 5 = 7.5 seconds, with an iron pickaxe 1.5 * 1.5
  // / 6 = 0.375. A fast tool that is too weak still speeds up the work but yields nothing, as with
  // the golden pickaxe. The torch has hardness 0 and takes 0.05 seconds rather than none.
  constexpr Case CASES[] = {
      {"stone by hand", ItemId::Stone, NO_TOOL, NO_WEAPON, None, 7.5f, false},
      {"stone, iron pickaxe", ItemId::Stone, ToolType::Pickaxe, NO_WEAPON, Iron, 0.375f, true},
      {"sand by hand", ItemId::Sand, NO_TOOL, NO_WEAPON, None, 0.75f, true},
      {"sand with a pickaxe is as by hand", ItemId::Sand, ToolType::Pickaxe, NO_WEAPON, Iron, 0.75f, true},
      {"obsidian, iron pickaxe", ItemId::Obsidian, ToolType::Pickaxe, NO_WEAPON, Iron, 50 * 5 / 6.0f, false},
      {"diamond ore, golden pickaxe", ItemId::Diamond_Ore, ToolType::Pickaxe, NO_WEAPON, Golden, 15 / 12.0f, false},
      {"cobweb, sword", ItemId::Cobweb, NO_TOOL, WeaponType::Sword, Stone, 4 * 1.5f / 15, true},
      {"wool, shears", ItemId::Wool, ToolType::Shears, NO_WEAPON, Iron, 0.8f * 1.5f / 5, true},
      {"torch", ItemId::Torch, NO_TOOL, NO_WEAPON, None, 0.05f, true},
      {"water", ItemId::Flowing_Water, NO_TOOL, NO_WEAPON, None, 150, false},
  };
  for (const Case& c : CASES) {
    const Block& block = BlockSet::GetBlock(c.Block, 0);
    EXPECT_FLOAT_EQ(block.DiggingTime(nullptr, c.Tool, c.Weapon, c.Material), c.Seconds) << c.Name;
    EXPECT_EQ(block.CanDrop(c.Tool, c.Weapon, c.Material), c.Drops) << c.Name;
    EXPECT_EQ(block.IsBreakingInstantly(nullptr, c.Tool, c.Weapon, c.Material), block.Hardness() == 0) << c.Name;
  }
}

TEST(Digging, LooksAtTheItemInTheHand) {
  const Block& ore = BlockSet::GetBlock(ItemId::Diamond_Ore, 0);
  EXPECT_TRUE(ore.CanDrop(ItemSet::GetItem(ItemId::Iron_Pickaxe, 0)));
  EXPECT_FALSE(ore.CanDrop(ItemSet::GetItem(ItemId::Stone_Pickaxe, 0)));
  EXPECT_FALSE(ore.CanDrop(ItemSet::GetItem(ItemId::Apple, 0)));
  EXPECT_FALSE(ore.CanDrop(nullptr));
}

TEST(Digging, DependsOnTheStateOfThePlayer) {
  const Block &stone = BlockSet::GetBlock(ItemId::Stone, 0), &torch = BlockSet::GetBlock(ItemId::Torch, 0);
  auto dig = [](const Block& block, DiggingEffects effects, ItemMaterial material = Iron) {
    return block.DiggingTime(&effects, ToolType::Pickaxe, NO_WEAPON, material);
  };
  EXPECT_FLOAT_EQ(dig(stone, {.IsHeadInWater = true}), 5 * 0.375f);
  EXPECT_FLOAT_EQ(dig(stone, {.IsHeadInWater = true, .AquaAffinity = true}), 0.375f);
  // The bonus is added to the tool's speed: 1.5 * 1.5 / (6 + 3) = 0.25 seconds.
  EXPECT_FLOAT_EQ(dig(stone, {.DigMultiplayer = 3}), 2.25f / 9);
  // The same bonus changes nothing where the pickaxe is too weak for the block.
  EXPECT_FLOAT_EQ(dig(BlockSet::GetBlock(ItemId::Obsidian, 0), {.DigMultiplayer = 3}), 50 * 5 / 6.0f);
  EXPECT_FLOAT_EQ(dig(stone, {.HasteFactor = 0.5f}), 0.1875f);
  // Water makes the torch take 5 * 0.05 = 0.25 seconds, and the haste that halves the time for
  // stone has no effect here.
  EXPECT_FLOAT_EQ(dig(torch, {.IsHeadInWater = true, .HasteFactor = 0.5f}), 0.25f);
}

}  // namespace
}  // namespace Qel::Quarvo
