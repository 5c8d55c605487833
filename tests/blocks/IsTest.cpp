/*
 * Checks the predicates that sort blocks into groups or read their orientation, mostly at the
 * places where two similar answers part. Orientation comes from the additional data for stairs and
 * from the facing for slopes.
 */
#include "blocks/Is.h"

#include <gtest/gtest.h>

#include "world/AABBRaycastResult.h"

namespace Qel::Quarvo {
namespace {

TEST(Is, KnowsWhichWayUpStairsAndSlopesAre) {
  struct Case {
    const char* Name;
    BlockData Block;
    bool UpsideDown, OldAnswer;
  };
  const BlockData stairs(ItemId::Stone_Stairs, 0), slope(ItemId::SlopeStone, 0);
  // 5 and 0x85 differ only in the bit 0x80, yet the first is upside down and the second upright,
  // so the low bits mean nothing without that one. 0x85 is also the one row where the two
  // functions disagree. Stone shows that the shape is asked first.
  const Case CASES[] = {
      {"made with the land, upright", stairs.WithAdditional(4), false, false},
      {"made with the land, upside down", stairs.WithAdditional(5), true, true},
      {"placed upright", stairs.WithAdditional(0x85), false, true},
      {"placed upside down", stairs.WithAdditional(0x90), true, true},
      {"slope", slope.WithFace(Direction::East), false, false},
      {"slope under a ceiling", slope.WithFace(Direction::Up), true, true},
      {"no such shape", BlockData(ItemId::Stone, 0).WithAdditional(0x90), false, false},
  };
  for (const Case& c : CASES) {
    EXPECT_EQ(Is::UpsideDown(c.Block), c.UpsideDown) << c.Name;
    EXPECT_EQ(Is::StairsLikeBlockUpsideDown(c.Block), c.OldAnswer) << c.Name;
  }
}

TEST(Is, GroupsThatDifferInOneMember) {
  EXPECT_TRUE(Is::FenceWall(ItemId::Nether_Brick_Fence));
  EXPECT_FALSE(Is::FenceWallPane(ItemId::Nether_Brick_Fence));
  EXPECT_TRUE(Is::FanceAdhesive(ItemId::Piston));
  EXPECT_FALSE(Is::FanceAdhesive(ItemId::Sticky_Piston));
  EXPECT_FALSE(Is::Ore(ItemId::Glowing_Redstone_Ore));
  EXPECT_TRUE(Is::FernOrTallGrass(BlockData(ItemId::Shrub, 1)));
  EXPECT_FALSE(Is::FernOrTallGrass(BlockData(ItemId::Shrub, 0)));
  EXPECT_FALSE(Is::FernOrTallGrass(BlockData(ItemId::Sunflower, 1)));
  EXPECT_TRUE(Is::TrapDoorType(BlockData(ItemId::Iron_Trapdoor, 0)));
  // A hit exactly at the height of the position counts as the upper part, one 0.1 below it does
  // not.
  EXPECT_TRUE(Is::UpperPartOfTheBlock({.Point = {0, 64, 0}}, {0, 64, 0}));
  EXPECT_FALSE(Is::UpperPartOfTheBlock({.Point = {0, 63.9f, 0}}, {0, 64, 0}));
}

}  // namespace
}  // namespace Qel::Quarvo
