/*
 * Shapes that several maps can share, drawn block by block into a MapCanvas. Raise makes the
 * ground, PutCrown adds leaves where there is still air, and Sow scatters plants over grass. Sow
 * looks at the finished surface, so it belongs after the ground, buildings and chests.
 */
#include "content/rounds/Islands.h"

#include <algorithm>
#include <cmath>

namespace Qel::Quarvo {

using Native::Mark;

namespace {

// Whether a chest stands near a cell. Plants there would be in the way of every hand, and near a start nobody can pull
// them out.
bool IsByChest(const MapCanvas& map, int x, int y, int z) {
  constexpr int REACH = 3;
  for (int dx = -REACH; dx <= REACH; ++dx)
    for (int dz = -REACH; dz <= REACH; ++dz)
      if (map.Get(x + dx, y, z + dz).ItemId() == ItemId::Chest) return true;
  return false;
}

}  // namespace

// Builds a floating island: round at the corners, uneven at the rim, and hanging down towards its middle.
void Raise(MapCanvas& map, const Island& island, int seed) {
  const int reach = island.Radius;
  const float radius = float(reach) + 0.5f;
  for (int x = -reach; x <= reach; ++x)
    for (int z = -reach; z <= reach; ++z) {
      const int longer = std::max(std::abs(x), std::abs(z)), shorter = std::min(std::abs(x), std::abs(z));
      // Mixes the distance in a square with that in a circle. With a radius of 10, the cell (8, 8)
      // gives 9.82 / 10.5 = 0.94 and stays, though a circle would cut it.
      const float away = (0.45f * float(longer) + 0.55f * std::sqrt(float(x * x + z * z))) / radius;
      // The middle five rows of each side stay even and keep their full reach.
      const float ragged = shorter <= 2 ? 0 : 0.09f * HillsAt(island.X + x, island.Z + z, 7, seed) + 0.04f;
      if (away + ragged > 1) continue;
      const float hang =
          float(island.Depth) * (1 - away * away) + 2.5f * HillsAt(island.X + x, island.Z + z, 5, seed + 1);
      // At least one block hangs below the top, and about one column in 11 gets 3 more.
      const int bottom = island.Top - std::max(int(hang), 1) - (ChanceAt(x, z, 11, uint32_t(seed)) == 0 ? 3 : 0);
      const int cx = island.X + x, cz = island.Z + z;
      map.Put(cx, island.Top, cz, island.Ground);
      map.Fill(cx, island.Top - 1, cz, cx, std::max(bottom, island.Top - 3), cz, island.Under);
      if (bottom < island.Top - 3) map.Fill(cx, island.Top - 4, cz, cx, bottom, cz, island.Deep);
    }
}

void PutCrown(MapCanvas& map, int x, int y, int z, int radius, int decor) {
  for (int dx = -radius; dx <= radius; ++dx)
    for (int dy = -radius; dy <= radius; ++dy)
      for (int dz = -radius; dz <= radius; ++dz) {
        // Counting the height twice flattens the ball. About a third of its outermost cells are
        // left out.
        const int far = dx * dx + dz * dz + 2 * dy * dy, edge = radius * radius;
        if (far > edge || (far > edge - radius && ChanceAt(x + dx * 7 + dy, z + dz * 5 - dy, 3) == 0)) continue;
        if (map.IsAir(x + dx, y + dy, z + dz)) map.Put(x + dx, y + dy, z + dz, Native::Marks::Hedge(decor));
      }
}

void Sow(MapCanvas& map, int x, int z, int radius, int rarity, std::span<const Mark> kinds) {
  for (int cx = x - radius; cx <= x + radius; ++cx)
    for (int cz = z - radius; cz <= z + radius; ++cz) {
      // Zero is the one draw in `rarity` that plants.
      if (ChanceAt(cx, cz, rarity, 21)) continue;
      const int top = map.Top(cx, cz);
      if (map.Get(cx, top, cz).ItemId() == ItemId::Grass_Block && !IsByChest(map, cx, top + 1, cz))
        map.Put(cx, top + 1, cz, kinds[size_t(ChanceAt(cx, cz, int(kinds.size()), 22))]);
    }
}

}  // namespace Qel::Quarvo
