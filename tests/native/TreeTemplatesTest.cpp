/*
 * Compares the stored trees with a table of their sizes and cell counts, in all four quarter
 * turns. The table is read from top to bottom, and a counter for each kind gives the index of the
 * tree that a row describes, so the rows of one kind must keep the order of the templates. A
 * search outward from the wood then makes sure that no leaf hangs too far from it. In the end the
 * counters must equal the number of templates, so a tree without a row fails as well.
 */
#include "native/trees/TreeTemplates.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <deque>

namespace Qel::Native {
namespace {

struct Size {
  TreeKind Kind;
  int X, Y, Z, Wood, Leaves, Vines;
};
constexpr Size SIZES[] = {
    {TreeKind::Standard, 5, 8, 5, 6, 58, 0},     {TreeKind::Standard, 7, 9, 7, 9, 103, 0},
    {TreeKind::Standard, 5, 8, 5, 7, 61, 0},     {TreeKind::Standard, 5, 9, 5, 9, 61, 0},
    {TreeKind::Standard, 4, 7, 6, 7, 38, 0},     {TreeKind::Spruce, 5, 5, 5, 3, 34, 0},
    {TreeKind::Spruce, 9, 10, 9, 6, 100, 0},     {TreeKind::Spruce, 12, 15, 12, 40, 276, 0},
    {TreeKind::Spruce, 10, 10, 9, 9, 196, 0},    {TreeKind::Spruce, 7, 9, 7, 6, 95, 0},
    {TreeKind::Spruce, 5, 14, 5, 13, 48, 0},     {TreeKind::Spruce, 5, 7, 5, 6, 41, 0},
    {TreeKind::Spruce, 7, 14, 7, 11, 71, 0},     {TreeKind::Birch, 5, 7, 5, 5, 62, 0},
    {TreeKind::Birch, 5, 8, 5, 5, 35, 0},        {TreeKind::Birch, 7, 12, 7, 8, 108, 0},
    {TreeKind::Birch, 3, 6, 3, 4, 18, 0},        {TreeKind::Birch, 5, 9, 5, 5, 64, 0},
    {TreeKind::Jungle, 10, 14, 11, 51, 137, 59}, {TreeKind::Jungle, 15, 14, 10, 56, 185, 35},
    {TreeKind::Jungle, 12, 11, 10, 38, 116, 32}, {TreeKind::Savanna, 5, 8, 7, 9, 38, 0},
    {TreeKind::Savanna, 6, 7, 9, 9, 52, 0},      {TreeKind::Savanna, 12, 8, 7, 17, 60, 0},
    {TreeKind::Savanna, 7, 8, 7, 6, 42, 0},      {TreeKind::Savanna, 12, 8, 15, 31, 127, 0},
    {TreeKind::DarkOak, 6, 6, 6, 8, 92, 0},      {TreeKind::DarkOak, 12, 12, 11, 54, 234, 0},
    {TreeKind::DarkOak, 7, 8, 6, 4, 83, 0},      {TreeKind::DarkOak, 9, 14, 11, 43, 247, 0},
    {TreeKind::DarkOak, 5, 8, 5, 6, 71, 0},
};

// Leaves that are further than seven steps from wood would wither.
int CountWithering(const TreeTemplate& tree) {
  std::vector<int> steps(tree.Cells.size(), -1);
  std::deque<std::array<int, 3>> open;
  // The layout is private to this array, as the tree itself is read through At. With SizeY 8 and
  // SizeZ 5 the cell (1, 2, 3) gets (1 * 8 + 2) * 5 + 3 = 53.
  auto at = [&](int x, int y, int z) -> int& { return steps[std::size_t((x * tree.SizeY + y) * tree.SizeZ + z)]; };
  int withering = 0;
  for (int x = 0; x < tree.SizeX; ++x)
    for (int y = 0; y < tree.SizeY; ++y)
      for (int z = 0; z < tree.SizeZ; ++z) {
        if (tree.At(x, y, z) == TreeCell::Wood) at(x, y, z) = 0, open.push_back({x, y, z});
        withering += tree.At(x, y, z) == TreeCell::Leaves;
      }
  for (; !open.empty(); open.pop_front()) {
    auto [x, y, z] = open.front();
    for (auto [dx, dy, dz] : {std::array{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}}) {
      // The tree has to be asked first, because neighbours beyond its edge come here too, and `at`
      // checks no bounds.
      if (tree.At(x + dx, y + dy, z + dz) != TreeCell::Leaves || at(x + dx, y + dy, z + dz) >= 0) continue;
      at(x + dx, y + dy, z + dz) = at(x, y, z) + 1;
      // A leaf beside a cell of step 6 gets step 7 and is taken off the count. Beside step 7 it
      // gets 8 and stays counted, like a leaf that is never reached.
      withering -= at(x, y, z) < 7;
      open.push_back({x + dx, y + dy, z + dz});
    }
  }
  return withering;
}

TEST(TreeTemplates, HaveTheirSizesAndHoldTogether) {
  int next[TREE_KINDS] = {};
  for (const Size& size : SIZES) {
    int index = next[int(size.Kind)]++;
    SCOPED_TRACE(testing::Message() << "kind " << int(size.Kind) << " tree " << index);
    for (int turns = 0; turns < 4; ++turns) {
      const TreeTemplate& tree = TurnedTree(size.Kind, index, turns);
      EXPECT_EQ(tree.SizeX, turns & 1 ? size.Z : size.X);
      EXPECT_EQ(tree.SizeY, size.Y);
      EXPECT_EQ(tree.SizeZ, turns & 1 ? size.X : size.Z);
      auto count = [&](TreeCell cell) { return std::count(tree.Cells.begin(), tree.Cells.end(), cell); };
      EXPECT_EQ(count(TreeCell::Wood), size.Wood);
      EXPECT_EQ(count(TreeCell::Leaves), size.Leaves);
      EXPECT_EQ(count(TreeCell::Vine), size.Vines);
      EXPECT_EQ(tree.At(tree.TrunkX, 0, tree.TrunkZ), TreeCell::Wood);
      EXPECT_EQ(CountWithering(tree), 0);
    }
  }
  for (int kind = 0; kind < TREE_KINDS; ++kind)
    EXPECT_EQ(TreeTemplates(TreeKind(kind)).size(), std::size_t(next[kind]));
}

}  // namespace
}  // namespace Qel::Native
