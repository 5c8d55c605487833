#include "benchmarks/native/Ground.h"

#include <cmath>

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

const std::vector<BlockTraits>& Table() {
  static const std::vector<BlockTraits> table = [] {
    std::vector<BlockTraits> rows(BlockTraitsView::ROWS);
    auto set = [&](ItemId id, int flags, int loss, int level) {
      for (int decor = 0; decor < 256; ++decor) {
        BlockTraits& row = rows[std::size_t(BlockTraitsView::Row(int(id), decor))];
        row.Flags = uint16_t(flags);
        row.SkyLightReduction = row.BlockLightReduction = uint8_t(loss);
        row.LightLevel = uint8_t(level);
      }
    };
    constexpr int CLEAR = BlockTraits::LightTransparent | BlockTraits::PassesLight;
    set(ItemId::Air, CLEAR, 0, 0);
    set(ItemId::Torch, CLEAR, 0, 14);
    set(ItemId::Leaves, BlockTraits::PassesLight, 1, 0);
    set(ItemId::Flowing_Water, BlockTraits::PassesLight | BlockTraits::Liquid, 2, 0);
    set(ItemId::Flowing_Lava, BlockTraits::Liquid, 0, 15);
    return rows;
  }();
  return table;
}

uint32_t Hash(int x, int y, int z) {
  uint32_t h = uint32_t(x) * 0x8DA6B343u ^ uint32_t(y) * 0xD8163841u ^ uint32_t(z) * 0xCB1AB31Fu;
  h = (h ^ h >> 13) * 0x5BD1E995u;
  return h ^ h >> 15;
}

}  // namespace

Ground::Ground() : Traits(Table().data()) {
  for (ColumnSections& column : Columns) column.Cells.fill(SectionCells::Uniform(BlockData()));
  for (int x = 0; x < SIZE * 16; ++x) {
    for (int z = 0; z < SIZE * 16; ++z) {
      double hill = 62 + 6 * std::sin(x * 0.05) + 5 * std::cos(z * 0.043 + x * 0.02) + 1.5 * std::sin(z * 0.21);
      int height = int(hill);
      for (int y = 0; y < height; ++y) {
        double cave = std::sin(x * 0.11 + y * 0.07) + std::sin(y * 0.17 + z * 0.09) + std::cos(z * 0.13 - x * 0.05);
        if (y > 0 && y < height - 2 && cave > 2.0) {
          if (y < 9) Set(x, y, z, BlockData(ItemId::Flowing_Lava, 0));
          continue;
        }
        uint32_t lot = Hash(x / 2, y / 2, z / 2) % 97;
        ItemId id = y == 0            ? ItemId::Bedrock
                    : y == height - 1 ? (height < 58 ? ItemId::Sand : ItemId::Grass_Block)
                    : y >= height - 4 ? ItemId::Dirt
                    : lot == 0        ? ItemId::Iron_Ore
                    : lot < 3         ? ItemId::Coal_Ore
                                      : ItemId::Stone;
        Set(x, y, z, BlockData(id, 0));
      }
      for (int y = height; y < 58; ++y) Set(x, y, z, BlockData(ItemId::Flowing_Water, 0));
      if (height >= 58 && x % 16 > 2 && x % 16 < 13 && z % 16 > 2 && z % 16 < 13 && Hash(x, 0, z) % 120 == 0) {
        for (int y = height; y < height + 5; ++y) Set(x, y, z, BlockData(ItemId::Wood, 0));
        for (int i = 0; i < 75; ++i) {
          int a = x + i % 5 - 2, b = z + i / 5 % 5 - 2, y = height + 3 + i / 25;
          if (Cell(a, y, b).Bits() == 0) Set(a, y, b, BlockData(ItemId::Leaves, 0));
        }
      }
    }
  }
  for (int x = 1; x < SIZE - 1; ++x) {
    for (int z = 1; z < SIZE - 1; ++z) FirstLight(Around(x, z), Traits, Rules, At(x, z).Light);
  }
}

Ground& Ground::Get() {
  static Ground ground;
  return ground;
}

ColumnNeighbourhood Ground::Around(int x, int z) {
  ColumnNeighbourhood around;
  for (int dz = -1; dz <= 1; ++dz) {
    for (int dx = -1; dx <= 1; ++dx) around.At(dx, dz) = &At(x + dx, z + dz);
  }
  return around;
}

ColumnSections* Ground::Find(int x, int z) {
  return x > 0 && z > 0 && x < SIZE - 1 && z < SIZE - 1 ? &At(x, z) : nullptr;
}

void Ground::Set(int x, int y, int z, BlockData block) {
  At(x >> 4, z >> 4).Cells[std::size_t(y >> 4)].Writable()[CellIndex(x & 15, y & 15, z & 15)] = block;
}

}  // namespace Qel::Native
