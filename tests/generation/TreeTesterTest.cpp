#include "generation/trees/TreeTester.h"

#include <gtest/gtest.h>

namespace Qel::Quarvo {
namespace {

using enum KitloCore::ItemId;
using namespace TreeTester;

TEST(TreeTester, FourQuarterTurnsGiveTheTreeBack) {
  TreeBlocks crooked(2, 1, 3);
  crooked.At(0, 0, 2) = Wood;
  crooked.At(1, 0, 0) = Leaves;
  TreeBlocks turned = crooked;
  for (int times = 0; times < 4; ++times) {
    EXPECT_EQ(turned, RotateBlocks(crooked, times)) << times;
    turned = RotateBlocks(turned, 1);
  }
  EXPECT_EQ(turned, crooked);
  EXPECT_EQ(RotateBlocks(crooked, 1).At(0, 0, 0), Wood);
}

TEST(TreeTester, PartsAreJoinedAroundTheTrunk) {
  const TreeBlocks tree = MergeTree(Body(), Header());
  EXPECT_EQ(tree.Size(), Vector3i(9, 14, 9));
  EXPECT_EQ(GetTrunkOffset(tree), Vector3i(-4, 0, -4));
  for (int y = 0; y < 7; ++y) EXPECT_EQ(tree.At(4, y, 4), Wood) << y;
  EXPECT_EQ(tree.At(1, 7, 4), Leaves);
  EXPECT_EQ(tree.At(0, 7, 4), Air);
  EXPECT_THROW(GetTrunkOffset(TreeBlocks(2, 2, 2)), std::invalid_argument);
}

TEST(TreeTester, ATrunkAtTheEdgeComesIntoTheMiddle) {
  struct Case {
    int Trunk, Side;
  };
  for (const auto& [trunk, side] : {Case{0, 9}, {2, 7}, {4, 9}}) {
    TreeBlocks row(5, 1, 1);
    row.At(trunk, 0, 0) = Wood;
    const TreePart tree = CreateRotatableTree(row);
    EXPECT_EQ(tree.Blocks.Size(), Vector3i(side, 1, side));
    EXPECT_EQ(GetTrunkOffset(tree.Blocks), tree.Offset);
  }
}

TEST(TreeTester, ATemplateIsPrintedAsSource) {
  TreeBlocks one(1, 1, 1);
  one.At(0, 0, 0) = Wood;
  EXPECT_EQ(PrintBlocksMatrix(one), "{{{ItemId.Wood,},},}");
  EXPECT_EQ(PrintBlocksCutMatrix(one, {1, 0, 0}, {}), "{}");
}

}  // namespace
}  // namespace Qel::Quarvo
