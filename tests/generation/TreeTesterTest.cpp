/*
 * Checks tree templates as plain block grids first, then as objects in a scene. The grid tests
 * build small arrays of blocks by hand, pass them through turning, joining, centring and printing,
 * and compare the results as cells or as text. The last test works offscreen, where the tester
 * draws its blocks as children of the object it is added to.
 */
#include "generation/trees/TreeTester.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/scene/SceneObject.h"
#include "tests/support/Offscreen.h"

namespace Qel::Quarvo {
namespace {

using enum KitloCore::ItemId;
using TreeBlocks = TreeTester::TreeBlocks;
using TreePart = TreeTester::TreePart;

TEST(TreeTester, FourQuarterTurnsGiveTheTreeBack) {
  TreeBlocks crooked(2, 1, 3);
  crooked.At(0, 0, 2) = Wood;
  crooked.At(1, 0, 0) = Leaves;
  TreeBlocks turned = crooked;
  for (int times = 0; times < 4; ++times) {
    EXPECT_EQ(turned, TreeTester::RotateBlocks(crooked, times)) << times;
    turned = TreeTester::RotateBlocks(turned, 1);
  }
  EXPECT_EQ(turned, crooked);
  // With a depth of 3, a quarter turn takes z to x = 2 - z and x to z, so the wood at (0, 0, 2)
  // lands at (0, 0, 0).
  EXPECT_EQ(TreeTester::RotateBlocks(crooked, 1).At(0, 0, 0), Wood);
}

TEST(TreeTester, PartsAreJoinedAroundTheTrunk) {
  const TreeBlocks tree = TreeTester::MergeTree(TreeTester::Body(), TreeTester::Header());
  EXPECT_EQ(tree.Size(), Vector3i(9, 14, 9));
  // The offset is the negated position of the trunk's foot: wood at (4, 0, 4) gives (-4, 0, -4). A
  // grid without a trunk has none and throws.
  EXPECT_EQ(TreeTester::GetTrunkOffset(tree), Vector3i(-4, 0, -4));
  for (int y = 0; y < 7; ++y) EXPECT_EQ(tree.At(4, y, 4), Wood) << y;
  EXPECT_EQ(tree.At(1, 7, 4), Leaves);
  EXPECT_EQ(tree.At(0, 7, 4), Air);
  EXPECT_THROW(TreeTester::GetTrunkOffset(TreeBlocks(2, 2, 2)), std::invalid_argument);
}

TEST(TreeTester, ATrunkAtTheEdgeComesIntoTheMiddle) {
  struct Case {
    int Trunk, Side;
  };
  // A trunk already in the middle of the 5 still gets a wider grid, of 7.
  for (const auto& [trunk, side] : {Case{0, 9}, {2, 7}, {4, 9}}) {
    TreeBlocks row(5, 1, 1);
    row.At(trunk, 0, 0) = Wood;
    TreePart tree{.Blocks = row, .Offset = TreeTester::GetTrunkOffset(row)};
    TreeTester::ConvertToRotatableTree(tree);
    EXPECT_EQ(tree.Blocks.Size(), Vector3i(side, 1, side));
    EXPECT_EQ(TreeTester::GetTrunkOffset(tree.Blocks), tree.Offset);
  }
}

TEST(TreeTester, ATemplateIsPrintedAsSource) {
  TreeBlocks one(1, 1, 1);
  one.At(0, 0, 0) = Wood;
  EXPECT_EQ(TreeTester::PrintBlocksMatrix(one), "{{{ItemId.Wood,},},}");
  EXPECT_EQ(TreeTester::PrintBlocksCutMatrix(one, {1, 0, 0}, {}), "{}");
}

class DrawnTreeTest : public Testing::Offscreen {};

TEST_F(DrawnTreeTest, EachBlockIsACopyOfTheCubeAndTheFootStandsAtTheObject) {
  const auto cube = Engine::Template::FromCode(
      "Cube", [](Engine::ObjectRef parent) { return Engine::SceneObject::Create("Cube", parent); });
  const Engine::ObjectRef place = Engine::SceneObject::Create("Tree");
  place->Pose.SetPosition({10, 20, 30});
  const Engine::Ref<TreeTester> tester = place->Add<TreeTester>(cube, 1);
  const int blocks = place->ChildCount();
  EXPECT_GT(blocks, 6);
  const auto isTaken = [&](Engine::Vec3 position) {
    for (int i = 0; i < place->ChildCount(); ++i)
      if (place->ChildAt(i)->Pose.Position() == position) return true;
    return false;
  };
  EXPECT_TRUE(isTaken({10, 20, 30}));
  EXPECT_FALSE(isTaken({11, 20, 30}));

  tester->MergeAndPrintTreeArrays(TreeTester::Footer(), TreeTester::Body());
  // Drawing again adds to the children already there instead of replacing them.
  EXPECT_EQ(place->ChildCount(), blocks + 7);
}

}  // namespace
}  // namespace Qel::Quarvo
