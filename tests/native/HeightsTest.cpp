/*
 * Fills one column by hand, lets MakeMaps derive its maps, and compares five places and the two
 * values kept for the whole column. The trait table is almost empty: three items get a flag, so a
 * cell counts only through the flag under test.
 */
#include "native/Heights.h"

#include <gtest/gtest.h>

#include <vector>

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

TEST(Heights, ReadFromTheCells) {
  std::vector<BlockTraits> rows(BlockTraitsView::ROWS);
  auto set = [&](ItemId id, int flags) { rows[std::size_t(BlockTraitsView::Row(int(id), 0))].Flags = uint16_t(flags); };
  set(ItemId::Stone, BlockTraits::Collider);
  set(ItemId::Flowing_Water, BlockTraits::Liquid);
  set(ItemId::Leaves, BlockTraits::CanEvolve);

  std::array<SectionCells, SECTIONS> cells;
  cells.fill(SectionCells::Uniform(BlockData()));
  cells[0] = SectionCells::Uniform(BlockData(ItemId::Stone, 0));
  auto put = [&](int x, int y, int z, ItemId id) {
    // The mask keeps the index within the section: y = 127 goes to section 7, layer 15.
    cells[std::size_t(y / 16)].Writable()[CellIndex(x, y, z) & 4095] = BlockData(id, 0);
  };
  put(1, 0, 1, ItemId::Air);
  put(2, 16, 2, ItemId::Flowing_Water);
  put(3, 127, 3, ItemId::Stone);
  put(4, 80, 4, ItemId::Leaves);
  BlockData blueprint(ItemId::Stone, 0);
  blueprint.SetIsBlueprint(true);
  // This cell is (0, 32, 0). The expected height there stays 15, the top of the stone in section
  // 0, so a blueprint must not count as ground.
  cells[2].Writable()[0] = blueprint;

  ColumnMaps maps;
  MakeMaps(cells, BlockTraitsView(rows.data()), maps);
  struct Case {
    int X, Z, Height, Liquid, Reverse;
  };
  for (Case c : {Case{0, 0, 15, -1, 0}, {1, 1, 15, -1, 1}, {2, 2, 15, 16, 0}, {3, 3, 127, -1, 0}, {4, 4, 15, -1, 0}}) {
    auto i = std::size_t(PlaneIndex(c.X, c.Z));
    EXPECT_EQ(maps.Height[i], c.Height) << c.X;
    EXPECT_EQ(maps.LiquidHeight[i], c.Liquid) << c.X;
    EXPECT_EQ(maps.ReverseHeight[i], c.Reverse) << c.X;
  }
  EXPECT_EQ(maps.MaxHeight, 127);
  EXPECT_EQ(maps.CanEvolve, 1 | 1 << 5);  // open ground, leaves; nothing stands above the world's last cell
}

}  // namespace
}  // namespace Qel::Native
