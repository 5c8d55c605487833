#include "native/terrain/Pools.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "native/terrain/Caves.h"

namespace Qel::Native {
namespace {

constexpr int POOL_REGION = 64;

struct Pool {
  int X, Y, Z;  // the middle of its surface
  int Radius, Depth, Dome;
  Ground Liquid;
};

std::optional<Pool> PoolIn(uint32_t seed, LakeOptions lakes, int regionX, int regionZ) {
  uint32_t hash = HashOf(seed + 221, uint32_t(regionX), uint32_t(regionZ));
  bool lava = (hash & 3) == 0;
  if ((hash >> 2 & 7) > 4 || !(lava ? lakes.Lava : lakes.Water)) return {};
  constexpr int ROOM = 16;  // a pool never leaves its region
  int x = regionX * POOL_REGION + ROOM + int(hash >> 5 & 31), z = regionZ * POOL_REGION + ROOM + int(hash >> 11 & 31);
  return Pool{x,
              14 + int(hash >> 17 & 15),
              z,
              6 + int(hash >> 21 & 7),
              2 + int(hash >> 24 & 1),
              4 + int(hash >> 25 & 3),
              lava ? Ground::Lava : Ground::Water};
}

// A cavern with a bowl of rock around its lake, so that tunnels which meet it below the surface do not drain it.
void Hollow(const Pool& pool, int cornerX, int cornerZ, Shape& out) {
  int inner = pool.Radius * pool.Radius, outer = (pool.Radius + 3) * (pool.Radius + 3);
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int dx = cornerX + (i >> 4) - pool.X, dz = cornerZ + (i & 15) - pool.Z, away = dx * dx + dz * dz;
    if (away >= outer) continue;
    for (int y = pool.Y - pool.Depth - 2; y <= pool.Y + pool.Dome; ++y) {
      Ground& cell = out.Cells[std::size_t(y * COLUMN_AREA + i)];
      int up = y - pool.Y;
      if (up > 0) {
        if (away * pool.Dome * pool.Dome + up * up * inner < inner * pool.Dome * pool.Dome) cell = Ground::Air;
      } else if (-up * inner < pool.Depth * (inner - away)) {
        cell = pool.Liquid;
      } else if (IsOpen(cell)) {
        cell = Ground::Stone;
      }
    }
  }
}

// Finds out how near a great hall is, in which the pool's bowl would hang in the air.
void LookForHalls(uint32_t seed, const Pool& pool, float& most) {
  constexpr F8 DX = {0, 1, 0.7f, 0, -0.7f, -1, 0, 0}, DZ = {0, 0, 0.7f, 1, 0.7f, 0, -1, 0},
               DY = {0, 0, 0, 0, 0, 0, 0, -5};
  float reach = float(pool.Radius);
  F8 noise = HallNoise(seed, pool.X, pool.Z).At(DX * reach, DY + float(pool.Y), DZ * reach);
  for (int i = 0; i < 8; ++i) most = std::max(most, noise[i]);
}

}  // namespace

void MakePool(uint32_t seed, LakeOptions lakes, int x, int z, Shape& out) {
  auto region = [](int block) { return block / POOL_REGION - (block % POOL_REGION < 0); };
  auto pool = PoolIn(seed, lakes, region(x), region(z));
  if (!pool || std::max(std::abs(pool->X - x - 8), std::abs(pool->Z - z - 8)) > 11 + pool->Radius) return;
  float hall = 0;
  LookForHalls(seed, *pool, hall);
  if (hall > HALL - 0.25f) return;
  if (Survey(seed, pool->X, pool->Z, float(pool->Radius)).Lowest > float(pool->Y + pool->Dome + 12))
    Hollow(*pool, x, z, out);
}

}  // namespace Qel::Native
