/*
 * Checks the bounding box that a block's data yields, from its kind, height, width, facing and
 * additional data. Boxes are measured from the centre of a cell that reaches from -0.5 to 0.5,
 * while Top() counts from the cell's floor. A height or width of n stands for (n + 1) / 16 of a
 * cell, so a slab of height 7 is 0.5 high.
 */
#include <gtest/gtest.h>

#include "blocks/BlockSet.h"

namespace Qel::Quarvo {
namespace {

void ExpectBox(const char* name, BlockBox box, Engine::Vec3 center, Engine::Vec3 size) {
  EXPECT_TRUE(Engine::Same(box.Center, center))
      << name << ": centre " << box.Center.x << ' ' << box.Center.y << ' ' << box.Center.z;
  EXPECT_TRUE(Engine::Same(box.Size, size))
      << name << ": size " << box.Size.x << ' ' << box.Size.y << ' ' << box.Size.z;
}

TEST(BlockBox, FollowsShapeAndFacing) {
  BlockData slab = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
  // Half a cell high and resting on the floor, the slab has its centre at -0.5 + 0.25 = -0.25.
  ExpectBox("lower slab", slab.GetBoundBox(), {0, -0.25f, 0}, {1, 0.5f, 1});
  ExpectBox("upper slab", slab.WithAdditional(1).GetBoundBox(), {0, 0.25f, 0}, {1, 0.5f, 1});
  BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(3);
  ExpectBox("trapdoor at the top", trapdoor.GetBoundBox(), {0, 0.375f, 0}, {1, 0.25f, 1});
  // Additional data 2 puts a trapdoor at the bottom and none leaves it at the top, whereas a slab
  // lies low without any and high with 1.
  ExpectBox("trapdoor at the bottom", trapdoor.WithAdditional(2).GetBoundBox(), {0, -0.375f, 0}, {1, 0.25f, 1});
  ExpectBox("ladder", BlockData(ItemId::Ladder, 0).WithWidth(3).WithOverlay(Direction::West).GetBoundBox(),
            {-0.375f, 0, 0}, {0.25f, 1, 1});
  ExpectBox("stone", BlockData(ItemId::Stone, 0).GetBoundBox(), {0, 0, 0}, {1, 1, 1});
  // The height is 11/16. Along x the cake reaches from -0.46875 to 0.09375, along z from -0.46875
  // to 0.46875, so only its east side has been eaten away.
  ExpectBox("half-eaten cake", BlockData(ItemId::Cake_Block, 3).WithHeight(10).GetBoundBox(), {-0.1875f, -0.15625f, 0},
            {0.5625f, 0.6875f, 0.9375f});
  ExpectBox("anvil", BlockData(ItemId::Anvil, 0).WithFace(Direction::East).GetBoundBox(), {0, 0, 0},
            {0.7f, 1.01f, 1.01f});
  ExpectBox("button on a wall", BlockData(ItemId::Stone_Button, 0).WithOverlay(Direction::East).GetBoundBox(),
            {0.4f, 0, 0}, {0.2f, 0.2f, 0.325f});
  // South is towards negative z. The box runs from -0.8 to 0 there and so sticks out of the cell.
  ExpectBox("torch on a wall", BlockData(ItemId::Torch, 1).WithOverlay(Direction::South).GetBoundBox(),
            {0, -0.03f, -0.4f}, {0.21f, 0.48f, 0.8f});
  ExpectBox("hook", BlockData(ItemId::Tripwire_Hook, 0).WithWidth(1).WithOverlay(Direction::West).GetBoundBox(),
            {0, 0, 0}, {1, 1, 1});
}

TEST(BlockBox, ReachesAsHighAsTheBlockLooks) {
  struct Case {
    const char* Name;
    BlockData Block;
    float Top;
  };
  const BlockData slab = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
  const BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2);
  const Case cases[] = {
      {"carpet", BlockData(ItemId::Carpet, 0).WithHeight(1), 2 / 16.f},
      {"pressure plate", BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2), 3 / 16.f},
      {"low trapdoor", trapdoor.WithAdditional(2), 3 / 16.f},
      {"high trapdoor", trapdoor, 1},
      {"lower slab", slab, 0.5f},
      {"upper slab", slab.WithAdditional(1), 1},
      {"stone", BlockData(ItemId::Stone, 0), 1},
  };
  // Exact comparison works because sixteenths have exact float values.
  for (const Case& c : cases) EXPECT_EQ(c.Top, c.Block.GetBoundBox().Top()) << c.Name;
}

}  // namespace
}  // namespace Qel::Quarvo
