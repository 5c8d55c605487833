/*
 * Scatters lumps and veins through a column's host rock, and single emeralds under mountains.
 * PlaceOres replays the dice of this column and its eight neighbours, so a deposit that starts
 * next door is worked out again here and its part inside this column is written. That works
 * because positions and walks come from the dice alone, not from what the canvas holds. Lumps go
 * in before veins, and both replace nothing but the host block.
 */
#include "native/terrain/Ores.h"

#include <algorithm>

#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

constexpr Lump STONE_LUMPS[] = {
    {{ItemId::Stone, 1}, 2, 4, 6, 84}, {{ItemId::Stone, 3}, 2, 4, 6, 84},  {{ItemId::Stone, 5}, 2, 4, 6, 84},
    {{ItemId::Dirt, 0}, 1, 3, 16, 90}, {{ItemId::Gravel, 0}, 1, 3, 6, 90},
};
constexpr Vein STONE_VEINS[] = {
    {{ItemId::Coal_Ore, 0}, 13, 13, 8, 112},      {{ItemId::Iron_Ore, 0}, 12, 8, 4, 66},
    {{ItemId::Gold_Ore, 0}, 2, 8, 4, 32},         {{ItemId::Redstone_Ore, 0}, 5, 7, 3, 18},
    {{ItemId::Lapis_Lazuli_Ore, 0}, 1, 7, 8, 32}, {{ItemId::Diamond_Ore, 0}, 1, 7, 3, 17},
};
constexpr Lump NETHER_LUMPS[] = {{{ItemId::Magma_Block, 0}, 2, 3, 26, 36},
                                 {{ItemId::Gravel, 0}, 1, 3, 20, 60},
                                 {{ItemId::Soul_Sand_Block, 0}, 1, 3, 30, 90}};
constexpr Vein NETHER_VEINS[] = {{{ItemId::Nether_Quartz_Ore, 0}, 16, 13, 8, 118}};

constexpr int VEIN_REACH = 6;

void FillLump(const Rock& rock, const Lump& lump, int x, int y, int z, int low, Canvas& canvas) {
  int r = lump.Radius;
  bool falls = lump.Block.ItemId() == ItemId::Gravel;
  // Starting at height 1 leaves a cell below for the gravel test. Going upwards matters too:
  // gravel already placed in this lump supports the gravel above it.
  for (int cy = std::max(1, y - low); cy <= y + low; ++cy)
    for (int cx = std::max(0, x - r); cx <= std::min(15, x + r); ++cx)
      for (int cz = std::max(0, z - r); cz <= std::min(15, z + r); ++cz) {
        // An ellipsoid test, multiplied out to stay in integers. With r = 3 and low = 2 the limit
        // is 36: a cell 2 across and 1 up gives 16 + 9 = 25 and is filled, one straight up by 2
        // gives 36 and is not.
        int across = (cx - x) * (cx - x) + (cz - z) * (cz - z), up = (cy - y) * (cy - y);
        if (across * low * low + up * r * r >= r * r * low * low || !canvas.Is(cx, cy, cz, rock.Host)) continue;
        if (falls && canvas.IsAir(cx, cy - 1, cz)) continue;
        canvas.Put(cx, cy, cz, lump.Block);
      }
}

void FollowVein(const Rock& rock, const Vein& vein, int x, int y, int z, uint32_t way, Canvas& canvas) {
  for (int i = 0; i < vein.Length; ++i) {
    // Cells outside the column or not of host rock are passed over, but the walk goes on, so that
    // neighbours which replay it follow the same path.
    if (InColumn(x, y, z) && canvas.Is(x, y, z, rock.Host)) canvas.Put(x, y, z, vein.Block);
    way = way * 0x2C1B3C6Du + 12345;
    // Bit 19 gives the direction, bits 20 and 21 the axis; the fourth case moves diagonally in x
    // and z.
    int step = way & 0x80000 ? 1 : -1;
    switch (way >> 20 & 3) {
      case 0:
        x += step;
        break;
      case 1:
        z += step;
        break;
      case 2:
        y += step;
        break;
      default:
        x -= step, z -= step;
        break;
    }
  }
}

}  // namespace

const Rock STONE_ROCK{ItemId::Stone, STONE_LUMPS, STONE_VEINS};
const Rock NETHER_ROCK{ItemId::Netherrack, NETHER_LUMPS, NETHER_VEINS};

void PlaceOres(uint32_t seed, int cornerX, int cornerZ, const Rock& rock, Canvas& canvas) {
  for (int i = 0; i < 9; ++i) {
    int dx = (i / 3 - 1) * COLUMN_WIDTH, dz = (i % 3 - 1) * COLUMN_WIDTH;
    Dice dice(HashOf(seed + 181, uint32_t(cornerX + dx), uint32_t(cornerZ + dz)));
    auto away = [](int x, int z, int reach) { return std::min(x, z) < -reach || std::max(x, z) > 15 + reach; };
    for (const Lump& lump : rock.Lumps)
      for (int n = 0; n < lump.Count; ++n) {
        // The draws come before the distance check: leaving them out for a far lump would shift
        // the dice for all that follows, and neighbours would disagree.
        int x = dice.Below(16) + dx, y = lump.From + dice.Below(lump.To - lump.From), z = dice.Below(16) + dz;
        int low = 2 + dice.Below(2);
        if (!away(x, z, lump.Radius)) FillLump(rock, lump, x, y, z, low, canvas);
      }
    for (const Vein& vein : rock.Veins)
      for (int n = 0; n < vein.Count; ++n) {
        int x = dice.Below(16) + dx, y = vein.From + dice.Below(vein.To - vein.From), z = dice.Below(16) + dz;
        auto way = uint32_t(dice.Below(1 << 30));
        if (!away(x, z, VEIN_REACH)) FollowVein(rock, vein, x, y, z, way, canvas);
      }
  }
}

void PlaceEmeralds(uint32_t seed, int cornerX, int cornerZ, std::span<const BiomeId, COLUMN_AREA> biomes,
                   Canvas& canvas) {
  using enum BiomeId;
  constexpr BiomeId MOUNTAINS[] = {extreme_hills, extreme_hills_with_trees, smaller_extreme_hills,
                                   mutated_extreme_hills, ice_mountains};
  constexpr int TRIES = 4, LOWEST = 8, HIGHEST = 80;
  // A lone block reaches into no neighbour, so this column's own dice are enough. Heights run from
  // 8 to 79.
  Dice dice(HashOf(seed + 187, uint32_t(cornerX), uint32_t(cornerZ)));
  for (int i = 0; i < TRIES; ++i) {
    const int x = dice.Below(16), y = LOWEST + dice.Below(HIGHEST - LOWEST), z = dice.Below(16);
    if (std::ranges::find(MOUNTAINS, biomes[std::size_t(PlaneIndex(x, z))]) != std::end(MOUNTAINS) &&
        canvas.Is(x, y, z, ItemId::Stone))
      canvas.Put(x, y, z, {ItemId::Emerald_Ore, 0});
  }
}

}  // namespace Qel::Native
