// A walled garden in deep winter: paths lead from four summer houses to a frozen pond, with hedges and snow forts for
// cover. Behind the wall the woods climb.
#include <cmath>

#include "content/rounds/MapCanvas.h"
#include "content/rounds/RoundMaps.h"
#include "native/BlockDatas.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo::GardenMap {

using namespace Native::Marks;
using Native::Mark;
using Native::TreeKind;

namespace {

// FLOOR is the y of the ground one walks on, and WALL the distance of the garden wall from the
// middle.
constexpr int FLOOR = 40, WALL = 34;
constexpr Mark SNOW = Plain(ItemId::Snow_Block), BRICKS = Plain(ItemId::Stone_Bricks), STONE = Plain(ItemId::Stone),
               PLANKS = Plain(ItemId::Wooden_Planks, 1), LOG = Plain(ItemId::Wood, 1), HEDGE = Hedge(1),
               FENCE = BlockData(ItemId::Oak_Fence, 1);

Mark PathAt(int x, int z) {
  const int kind = ChanceAt(x, z, 12);
  return kind < 7    ? BRICKS
         : kind < 9  ? Plain(ItemId::Stone_Bricks, 2)
         : kind < 11 ? Plain(ItemId::Cobblestone)
                     : Plain(ItemId::Gravel);
}

// Replaces the ground instead of lying on it. Both corners are included, and the first must be the
// smaller one, or nothing is laid.
void Pave(MapCanvas& map, int x, int z, int toX, int toZ) {
  for (int cx = x; cx <= toX; ++cx)
    for (int cz = z; cz <= toZ; ++cz) map.Put(cx, FLOOR, cz, PathAt(cx, cz));
}

void PutLamp(MapCanvas& map, int x, int z) {
  map.Fill(x, FLOOR + 1, z, x, FLOOR + 3, z, FENCE);
  map.Put(x, FLOOR + 4, z, Lantern());
}

void PutHedge(MapCanvas& map, int x, int z, int toX, int toZ) { map.Fill(x, FLOOR + 1, z, toX, FLOOR + 2, toZ, HEDGE); }

void PutSnowman(MapCanvas& map, int x, int z, Direction front) {
  map.Fill(x, FLOOR + 1, z, x, FLOOR + 2, z, SNOW);
  map.Put(x, FLOOR + 3, z, Facing(ItemId::Pumpkin, front, 1));
}

// A snow fort: low walls with gaps to throw through, on a mound with steps of snow.
void BuildFort(MapCanvas& map, int x, int z, int colour) {
  // The mound fills 9 by 9 blocks up to FLOOR + 2. The wall on its rim is one block high with a
  // second on every even offset. Corners are set twice, but both times with the same even offset,
  // so the result agrees.
  constexpr int R = 4;
  map.Fill(x - R, FLOOR + 1, z - R, x + R, FLOOR + 2, z + R, SNOW);
  for (int i = -R; i <= R; ++i) {
    const bool isHigh = (i & 1) == 0;
    for (auto [cx, cz] : {std::pair{i, -R}, {i, R}, {-R, i}, {R, i}}) {
      map.Put(x + cx, FLOOR + 3, z + cz, SNOW);
      if (isHigh) map.Put(x + cx, FLOOR + 4, z + cz, SNOW);
    }
  }
  // Ways into the fort, towards the middle and along the wall.
  for (int i = -1; i <= 1; ++i) {
    // Each opening is cut after the rim is built, 3 blocks wide. The stairs outside rise from
    // FLOOR + 1 to FLOOR + 2, level with the top of the mound.
    map.Fill(x + i, FLOOR + 3, z - R, x + i, FLOOR + 4, z - R, AIR);
    map.Put(x + i, FLOOR + 1, z - R - 2, Stairs(ItemId::Snow_Stairs, North));
    map.Put(x + i, FLOOR + 1, z - R - 1, SNOW),
        map.Put(x + i, FLOOR + 2, z - R - 1, Stairs(ItemId::Snow_Stairs, North));
    map.Fill(x - R, FLOOR + 3, z + i, x - R, FLOOR + 4, z + i, AIR);
    map.Put(x - R - 2, FLOOR + 1, z + i, Stairs(ItemId::Snow_Stairs, East));
    map.Put(x - R - 1, FLOOR + 1, z + i, SNOW), map.Put(x - R - 1, FLOOR + 2, z + i, Stairs(ItemId::Snow_Stairs, East));
  }
  map.Put(x, FLOOR + 3, z, LOG), map.Fill(x, FLOOR + 4, z, x, FLOOR + 7, z, FENCE);
  map.Fill(x, FLOOR + 6, z + 1, x, FLOOR + 7, z + 2, Plain(ItemId::Wool, colour));  // a flag
}

// The floor is laid from the outside in, each layer over the last: bricks, planks, then a 3 by 3
// patch of wool, where the team starts. The side towards the pond has no fence, and the two flanks
// have a gap in the middle.
void BuildSummerHouse(MapCanvas& map, int z, int colour) {
  map.Fill(-4, FLOOR, z - 4, 4, FLOOR, z + 4, BRICKS);
  map.Fill(-3, FLOOR, z - 3, 3, FLOOR, z + 3, PLANKS);
  for (int x = -1; x <= 1; ++x)
    for (int dz = -1; dz <= 1; ++dz) map.Put(x, FLOOR, z + dz, Plain(ItemId::Wool, colour));
  for (int x : {-3, 3}) {
    for (int dz : {-3, 3}) map.Fill(x, FLOOR + 1, z + dz, x, FLOOR + 4, z + dz, LOG);
    map.Fill(x, FLOOR + 1, z - 2, x, FLOOR + 1, z - 1, FENCE),
        map.Fill(x, FLOOR + 1, z + 1, x, FLOOR + 1, z + 2, FENCE);
  }
  map.Fill(-2, FLOOR + 1, z + 3, 2, FLOOR + 1, z + 3, FENCE);
  // Square rings of stairs with a reach from 4 down to 0. The rows along x own the corners, so the
  // other two sides leave them out. The last ring is a single block at FLOOR + 9, which the wool
  // below replaces.
  for (int step = 0; step < 5; ++step) {  // the roof
    const int r = 4 - step, y = FLOOR + 5 + step;
    for (int i = -r; i <= r; ++i) {
      map.Put(i, y, z - r, Stairs(ItemId::Spruce_Wood_Stairs, North)),
          map.Put(i, y, z + r, Stairs(ItemId::Spruce_Wood_Stairs, South));
      if (i != -r && i != r)
        map.Put(-r, y, z + i, Stairs(ItemId::Spruce_Wood_Stairs, East)),
            map.Put(r, y, z + i, Stairs(ItemId::Spruce_Wood_Stairs, West));
    }
  }
  map.Put(0, FLOOR + 9, z, Plain(ItemId::Wool, colour));
  map.Put(0, FLOOR + 10, z, Lantern());
  const Mark awning = Plain(ItemId::Wool, colour);
  map.Fill(-2, FLOOR + 4, z - 3, 2, FLOOR + 4, z - 3, awning);
  for (int x : {-3, 3}) map.Fill(x, FLOOR + 4, z - 2, x, FLOOR + 4, z + 2, awning);
  map.Put(0, FLOOR + 4, z + 3, Lantern(true));
}

// Squared distances: ice up to 84, then a ring of bricks up to 122. The slabs on its outer part
// leave gaps 3 blocks wide on both axes, where the paths arrive.
void BuildPond(MapCanvas& map) {
  for (int x = -11; x <= 11; ++x)
    for (int z = -11; z <= 11; ++z) {
      const int far = x * x + z * z;
      if (far > 122) continue;
      if (far > 84) {
        map.Put(x, FLOOR, z, BRICKS);
        const bool isGap = std::abs(x) <= 1 || std::abs(z) <= 1;
        if (!isGap && far > 100) map.Put(x, FLOOR + 1, z, Slab(ItemId::Stone_Slab, 5));
      } else {
        map.Put(x, FLOOR, z, Plain(ChanceAt(x, z, 9) ? ItemId::Ice : ItemId::Packed_Ice));
        map.Put(x, FLOOR - 1, z, Plain(ItemId::Packed_Ice));
      }
    }
}

void PutBench(MapCanvas& map, int x, int z) {
  map.Fill(x, FLOOR + 1, z, x + 2, FLOOR + 1, z, Stairs(ItemId::Spruce_Wood_Stairs, North));
}

// Draws one side, and Draw calls it for all four turns. The core is centred, so each turn sets the
// same bricks again, and none of them reaches the ice that earlier turns hung at a distance of 2.
void BuildFountain(MapCanvas& map) {
  map.Fill(-2, FLOOR + 1, -2, 2, FLOOR + 1, 2, BRICKS);
  for (int x : {-1, 0, 1}) map.Put(x, FLOOR + 1, 3, Stairs(ItemId::Stone_Brick_Stairs, South));
  map.Put(1, FLOOR + 2, 2, Plain(ItemId::Packed_Ice)), map.Put(-1, FLOOR + 2, 2, Plain(ItemId::Packed_Ice));
  map.Put(1, FLOOR + 3, 2, Plain(ItemId::Ice)), map.Put(-1, FLOOR + 3, 2, Plain(ItemId::Ice));
  map.Fill(-1, FLOOR + 2, -1, 1, FLOOR + 3, 1, BRICKS);
  for (int x = -2; x <= 2; ++x) map.Put(x, FLOOR + 4, 2, Stairs(ItemId::Stone_Brick_Stairs, South, true));
  map.Fill(-1, FLOOR + 4, -1, 1, FLOOR + 4, 1, BRICKS);
  map.Fill(0, FLOOR + 5, 0, 0, FLOOR + 8, 0, Plain(ItemId::Packed_Ice));
  map.Put(0, FLOOR + 5, 1, Plain(ItemId::Ice)), map.Put(0, FLOOR + 6, 1, Plain(ItemId::Ice));
}

// One side of the wall, at positive z; neighbouring sides share the corner columns. Pillars with
// lamps stand where x is 4, 12, 20 or 28 on either side of the middle.
void BuildWall(MapCanvas& map) {
  for (int x = -WALL; x <= WALL; ++x) {
    for (int y = FLOOR - 1; y <= FLOOR + 4; ++y)
      map.Put(x, y, WALL, Plain(ItemId::Stone_Bricks, ChanceAt(x, y, 7) ? 0 : 1));
    const bool isPillar = std::abs(x) % 8 == 4;
    if (isPillar) {
      map.Fill(x, FLOOR + 1, WALL - 1, x, FLOOR + 4, WALL - 1, BRICKS);
      map.Put(x, FLOOR + 5, WALL, BRICKS), map.Put(x, FLOOR + 6, WALL, Lantern());
    } else if (ChanceAt(x, WALL, 5, 1) == 0) {
      // Vines hang from FLOOR + 4 and are 1 to 3 blocks long: a draw of 0 ends them at FLOOR + 2,
      // a draw of 2 at FLOOR + 4.
      for (int y = FLOOR + 4; y > FLOOR + 1 + ChanceAt(x, WALL, 3, 2); --y) map.Put(x, y, WALL - 1, Vines(North));
    }
  }
}

// Everything that repeats in each quarter, given for one turn. Parts must not reach into places
// that another turn fills, for instance x 23 to 31 at negative z, where a neighbour's fort stands.
void DrawQuarter(MapCanvas& map, int colour) {
  BuildWall(map);
  Pave(map, -2, 11, 2, 26);
  // Two sides of the square path round the pond; the four turns close it and lay each side twice.
  Pave(map, -20, 18, 20, 20), Pave(map, 18, -20, 20, 20);
  // Comes after the paving, as its floor replaces the end of the path from z 24 on.
  BuildSummerHouse(map, 28, colour);
  for (int x : {-4, 4}) PutLamp(map, x, 13), PutLamp(map, x, 22);

  // Hedges between the pond and the path round it.
  PutHedge(map, 5, 16, 11, 16), PutHedge(map, 16, 5, 16, 11), PutHedge(map, 14, 16, 16, 16),
      PutHedge(map, 16, 14, 16, 15);
  PutHedge(map, 11, 12, 12, 12), PutHedge(map, 12, 11, 12, 11);
  // Hedges outside that path.
  PutHedge(map, 7, 23, 13, 23), PutHedge(map, 13, 24, 13, 26), PutHedge(map, 23, 7, 23, 12),
      PutHedge(map, 24, 7, 27, 7);
  PutHedge(map, 8, 29, 15, 29), PutHedge(map, 29, 11, 29, 16);
  PutHedge(map, -13, 23, -8, 23), PutHedge(map, -8, 24, -8, 26);
  BuildFort(map, 27, 27, colour);
  PutBench(map, 6, 15), PutBench(map, -8, 22);
  PutSnowman(map, 6, 22, South), PutSnowman(map, 21, 15, West);
  map.Plant(TreeKind::Spruce, 0, 18, FLOOR + 1, 30);
}

// How far the ground lies above FLOOR outside the wall: 10 blocks out it is 5.5 + 1 = 6.5, before
// the hills are added.
float RiseAt(int x, int z) {
  const int beyond = std::max(std::abs(x), std::abs(z)) - WALL;
  return float(beyond) * 0.55f + 2.2f * HillsAt(x, z, 9, 3) + 1;
}

void DrawWoods(MapCanvas& map) {
  const int edge = map.Middle();
  for (int x = -edge; x < edge; ++x)
    for (int z = -edge; z < edge; ++z) {
      // The garden and its wall keep the ground that Draw has laid.
      if (std::max(std::abs(x), std::abs(z)) <= WALL) continue;
      const int top = FLOOR + std::max(int(std::lround(RiseAt(x, z))), 0);
      map.Fill(x, FLOOR - 3, z, x, top - 1, z, STONE);
      const int kind = ChanceAt(x / 2, z / 2, 9, 4);
      map.Put(x, top, z, kind < 7 ? SNOW : kind < 8 ? STONE : Plain(ItemId::Cobblestone));
    }
  for (int x = -edge + 2; x < edge - 2; x += 6)
    for (int z = -edge + 2; z < edge - 2; z += 6) {
      // Moves of 0 to 3 in cells of 6 keep trunks at least 3 blocks apart.
      const int tx = x + ChanceAt(x, z, 4, 5), tz = z + ChanceAt(x, z, 4, 6);
      if (std::max(std::abs(tx), std::abs(tz)) < WALL + 4 || ChanceAt(x, z, 8, 7) == 0) continue;
      // Kind 7 is listed twice and so comes up twice as often as the others.
      constexpr int KINDS[] = {1, 4, 5, 7, 7, 2, 3};
      map.Plant(TreeKind::Spruce, KINDS[ChanceAt(x, z, int(std::size(KINDS)), 8)], tx, map.Top(tx, tz) + 1, tz,
                ChanceAt(x, z, 4, 9));
    }
}

}  // namespace

MapCanvas Draw(WorldData& records) {
  MapCanvas map(6, Native::BiomeId::taiga_cold);
  const int edge = map.Middle();
  // The base and the snow go first, since everything later is cut into them or stands on them.
  map.Fill(-edge, FLOOR - 4, -edge, edge - 1, FLOOR - 1, edge - 1, STONE);
  map.Fill(-WALL, FLOOR, -WALL, WALL, FLOOR, WALL, SNOW);
  DrawWoods(map);

  constexpr Team TEAMS[] = {Team::Team_1, Team::Team_3, Team::Team_2, Team::Team_4};  // 1 stands opposite 2
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) DrawQuarter(map, ToDecorColor(TEAMS[map.Turns]));
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) {
    records.TeamSpawnPoints[TEAMS[map.Turns]] = map.PlaceOf(0, FLOOR + 1, 28);
    // Two points for each turn make eight in all, and they belong to no team.
    for (const auto& [x, z] : {std::pair{9, 10}, {25, 18}})
      records.DropPoints.push_back({Team::None, map.PlaceOf(x, FLOOR + 1, z)});
  }
  // The loop ends at 4; the pond and the calls after the next loop are meant unturned.
  map.Turns = 0;
  BuildPond(map);
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) BuildFountain(map);
  map.Turns = 0;
  // Only after all building, so that the snow finds the finished surfaces.
  map.SnowOver(-edge, -edge, edge - 1, edge - 1, FLOOR + 1);
  records.WorldSpawnPosition = map.PlaceOf(0, FLOOR + 1, 14);
  records.LoadWholeWorld = true;
  map.Finish();
  return map;
}

}  // namespace Qel::Quarvo::GardenMap
