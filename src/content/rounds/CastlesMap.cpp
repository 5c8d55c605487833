// Four castles look at each other across a lake. On its isle stands a lighthouse, and between the castles lie woods
// with old watchtowers. Hills close the valley.
#include <algorithm>
#include <cmath>

#include "content/rounds/Islands.h"
#include "content/rounds/RoundMaps.h"
#include "native/BlockDatas.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo::CastlesMap {

using namespace Native::Marks;
using Native::Mark;
using Native::TreeKind;

namespace {

// Heights and radii: WATER is the y of the lake's surface and YARD that of a castle's floor, while
// SHORE and ISLE are distances from the middle.
constexpr int WATER = 42, YARD = 45, SHORE = 31, ISLE = 12;
constexpr int GATE = 48, BACK = 76, SIDE = 14;  // the walls of a castle
constexpr int EDGE = 84;                        // of the valley
constexpr Mark GRASS = Plain(ItemId::Grass_Block), DIRT = Plain(ItemId::Dirt), ROCK = Plain(ItemId::Stone),
               BRICKS = Plain(ItemId::Stone_Bricks), PATH = Plain(ItemId::Grass_Path),
               PLANKS = Plain(ItemId::Wooden_Planks, 1), FENCE = BlockData(ItemId::Oak_Fence, 1),
               LOG = Plain(ItemId::Wood, 1);
constexpr Mark PLANTS[] = {Native::BlockDatas::TallGrassBlock, Native::BlockDatas::TallGrassBlock,
                           Native::BlockDatas::TallGrassBlock, Native::BlockDatas::FernBlock,
                           Native::BlockDatas::DandelionBlock, Native::BlockDatas::PoppyBlock,
                           Native::BlockDatas::AlliumBlock};

// The height goes into both coordinates, so that the pattern changes from one layer to the next.
// Of 14 draws, 11 give plain bricks, two give data 2 and one gives data 1.
Mark Masonry(int x, int y, int z) {
  const int kind = ChanceAt(x + 3 * y, z - 5 * y, 14);
  return kind < 11 ? BRICKS : Plain(ItemId::Stone_Bricks, kind < 13 ? 2 : 1);
}

// The y of the topmost solid block, with x and z counted from the middle. Lake, yards and ways
// depend only on the distance and on the longer and shorter coordinate, so they are alike on all
// four sides; only the hills differ. The branches go from the middle outwards, and the first match
// wins.
int GroundAt(int x, int z) {
  const float far = std::sqrt(float(x * x + z * z));
  const int longer = std::max(std::abs(x), std::abs(z)), shorter = std::min(std::abs(x), std::abs(z));
  if (far < float(SHORE)) {
    constexpr float STRIP = 1.5f;  // of sand level with the water: nobody could climb a higher bank
    if (far > float(SHORE) - STRIP || (far >= float(ISLE) + 0.5f && far < float(ISLE) + 0.5f + STRIP)) return WATER;
    // The bed sinks by half a block for each block from the shore, at most 6, and by 1.5 for each
    // block from the isle; the higher of the two counts. At a distance of 25 the shore gives 41 -
    // 3 = 38, at 16 the isle gives 42 - 5.25, cut to 36.
    const float isle = float(ISLE) + 0.5f - far, bed = float(WATER) - 1 - std::min((float(SHORE) - far) * 0.5f, 6.0f);
    return isle > 0 ? WATER + 1 + (isle > 2) : int(std::max(bed, float(WATER) + 1.5f * isle));
  }
  // Level ground for a castle and its corner towers, which reach 3 blocks beyond the walls:
  // sideways to 17, and from 45 to 79 along the axis.
  if (shorter <= SIDE + 3 && longer >= GATE - 4 && longer <= BACK + 3) return YARD;
  // Climbs one block in six: 43 at the shore, 44 from 37 on and 45 from 43 on, which meets the
  // yard without a step. The lake branch has already taken what lies nearer, so the division never
  // sees a negative number.
  if (shorter <= 4 && longer < GATE) return WATER + 1 + (longer - SHORE) / 6;  // the way to the lake
  const float hills = 1.8f * HillsAt(x, z, 14, 9) + std::min((far - float(SHORE)) * 0.2f, 2.0f);
  const int beyond = longer - EDGE;
  const float rise = beyond > 0 ? float(beyond) * 1.1f + 2 * HillsAt(x, z, 6, 10) : 0;
  // Land outside the lake stays above the water, even where the hills dip. DrawLand relies on this
  // when it takes each top up to WATER for lake bed.
  return std::max(int(std::lround(float(WATER) + 1 + std::max(hills, 0.0f) + rise)), WATER + 1);
}

void DrawLand(MapCanvas& map) {
  const int edge = map.Middle();
  for (int x = -edge; x < edge; ++x)
    for (int z = -edge; z < edge; ++z) {
      const int top = GroundAt(x, z);
      // The beach test also catches the low rim of the isle, whose top is WATER + 1 as well. Its
      // middle is one higher and gets grass.
      const bool isBed = top <= WATER,
                 isBeach = !isBed && top == WATER + 1 && x * x + z * z < (SHORE + 3) * (SHORE + 3);
      // The deepest bed lies at 35, so at least three layers of rock, 30 to 32, remain below its
      // dirt.
      map.Fill(x, WATER - 12, z, x, top - 3, z, ROCK);
      map.Fill(x, top - 2, z, x, top - 1, z, DIRT);
      map.Put(x, top, z,
              isBed || isBeach                                     ? Plain(ItemId::Sand)
              : top > WATER + 13 && ChanceAt(x / 2, z / 2, 3) == 0 ? ROCK
                                                                   : GRASS);
      // The strips of sand that lie level with the water have nothing to fill.
      if (top < WATER) map.Fill(x, top + 1, z, x, WATER, z, Native::BlockDatas::WaterBlock);
    }
}

// One tree at most for each 7 by 7 cell, moved by 0 to 4 blocks each way, so trunks in
// neighbouring cells are at least 3 blocks apart. Needs the finished land, since map.Top gives the
// height to plant at.
void PlantWoods(MapCanvas& map) {
  const int edge = map.Middle();
  for (int x = -edge + 3; x < edge - 3; x += 7)
    for (int z = -edge + 3; z < edge - 3; z += 7) {
      const int tx = x + ChanceAt(x, z, 5, 1), tz = z + ChanceAt(x, z, 5, 2);
      const int longer = std::max(std::abs(tx), std::abs(tz)), shorter = std::min(std::abs(tx), std::abs(tz));
      // Trees grow on the hills beyond EDGE and in the four corners between the castles. The belt
      // from 81 to 84 stays bare, and so does everything within 23 blocks of an axis, which keeps
      // them off the castle walls.
      const bool isWild = longer > EDGE,
                 isWood = longer < EDGE - 3 && shorter > SIDE + 9 && tx * tx + tz * tz > 42 * 42;
      // Keeps 46 to 58 free around each watchtower. The 52 must match TOWER in Draw.
      const bool isTower = std::abs(std::abs(tx) - 52) < 7 && std::abs(std::abs(tz) - 52) < 7;
      if ((!isWild && !isWood) || isTower || ChanceAt(x, z, 5, 3) == 0) continue;
      const int y = map.Top(tx, tz) + 1, kind = ChanceAt(x, z, 8, 4);
      if (kind < 3)
        map.Plant(TreeKind::Standard, kind, tx, y, tz);
      else if (kind < 5)
        map.Plant(TreeKind::Birch, kind - 2, tx, y, tz);
      else
        map.Plant(TreeKind::Spruce, kind, tx, y, tz);
    }
}

// A round tower from squared distances: up to 13 belongs to it, and above 5 is wall. Inside, only
// the foundation and the top floor are set; whatever stands between them stays.
void BuildTower(MapCanvas& map, int x, int z, int height, int colour) {
  constexpr int R = 3;
  for (int dx = -R; dx <= R; ++dx)
    for (int dz = -R; dz <= R; ++dz) {
      const int far = dx * dx + dz * dz;
      if (far > 13) continue;
      for (int y = YARD - 2; y <= YARD + height; ++y)
        if (far > 5 || y <= YARD || y == YARD + height) map.Put(x + dx, y, z + dz, Masonry(x + dx, y, z + dz));
      // Only the outer ring, with every second block left open. The posts of the roof stand at a
      // squared distance of 8, just within it.
      if (far > 8) map.Put(x + dx, YARD + height + 1, z + dz, (dx + dz) & 1 ? AIR : BRICKS);
    }
  for (int y = 0; y < 8; ++y) {  // a pointed roof
    // The square of half the rows left: 16, 12, 9, 6, 4, 2, 1 and 0. The roof thus shrinks from a
    // radius of 4 to a single block at height + 11, and the pole starts right above that.
    const int reach = (8 - y) * (8 - y) / 4;
    for (int dx = -4; dx <= 4; ++dx)
      for (int dz = -4; dz <= 4; ++dz)
        if (dx * dx + dz * dz <= reach) map.Put(x + dx, YARD + height + 4 + y, z + dz, Plain(ItemId::Wool, colour));
  }
  for (int dx : {-2, 2})
    for (int dz : {-2, 2}) map.Fill(x + dx, YARD + height + 1, z + dz, x + dx, YARD + height + 3, z + dz, LOG);
  map.Fill(x, YARD + height + 12, z, x, YARD + height + 14, z, FENCE);
}

void BuildWalls(MapCanvas& map, int colour) {
  constexpr int HIGH = 7;
  // One column of wall with two planks of walk behind it; inX and inZ point into the yard. The
  // battlements leave out every third block.
  const auto wall = [&](int x, int z, bool hasWalk, int inX, int inZ) {
    for (int y = YARD - 2; y <= YARD + HIGH; ++y) map.Put(x, y, z, Masonry(x, y, z));
    if ((x + z) % 3) map.Put(x, YARD + HIGH + 1, z, BRICKS);
    if (hasWalk)
      map.Put(x + inX, YARD + HIGH - 1, z + inZ, PLANKS), map.Put(x + 2 * inX, YARD + HIGH - 1, z + 2 * inZ, PLANKS);
  };
  for (int x = -SIDE; x <= SIDE; ++x) wall(x, GATE, true, 0, 1), wall(x, BACK, true, 0, -1);
  // Must follow the front and back walls: their walks also lay planks into the ends of the side
  // walls, and the masonry put here covers them.
  for (int z = GATE + 1; z < BACK; ++z) wall(-SIDE, z, true, 1, 0), wall(SIDE, z, true, -1, 0);
  map.Fill(-2, YARD + 1, GATE, 2, YARD + 4, GATE, AIR), map.Fill(-1, YARD + 5, GATE, 1, YARD + 5, GATE, AIR);
  for (int x : {-6, 6}) map.Fill(x - 1, YARD + 2, GATE - 1, x + 1, YARD + 6, GATE - 1, Plain(ItemId::Wool, colour));
  for (int x : {-3, 3}) map.Put(x, YARD + 3, GATE - 1, Torch(North)), map.Put(x, YARD + 3, GATE + 1, Torch(South));
  // Six steps lead outwards from x 4 to 9 and end at YARD + 6, the height of the walk. They run at
  // GATE + 3, right beside its two rows of planks.
  for (int step = 0; step < HIGH - 1; ++step) {  // up to the walk, on both sides of the gate
    for (int side : {-1, 1}) {
      const int x = side * (4 + step);
      map.Fill(x, YARD + 1, GATE + 3, x, YARD + step, GATE + 3, BRICKS);
      map.Put(x, YARD + 1 + step, GATE + 3, Stairs(ItemId::Stone_Brick_Stairs, side > 0 ? East : West));
      map.Fill(x, YARD + 2 + step, GATE + 3, x, YARD + 8, GATE + 3, AIR);
    }
  }
}

// Comes after the walls, because the hall takes the place of the walk along the back wall, at z 74
// and 75. Each cell inside is set to air, which clears that walk away.
void BuildKeep(MapCanvas& map, int colour) {
  constexpr int FRONT = 66, END = 75, HALF = 6, HIGH = 6;
  for (int x = -HALF; x <= HALF; ++x)
    for (int z = FRONT; z <= END; ++z) {
      const bool isWall = std::abs(x) == HALF || z == FRONT || z == END;
      map.Put(x, YARD, z, isWall ? BRICKS : std::abs(x) < 2 ? Plain(ItemId::Wool, colour) : PLANKS);
      for (int y = 1; y <= HIGH; ++y) {
        const bool isWindow =
            y > 2 && y < 5 && ((z == FRONT && std::abs(x) == 4) || (std::abs(x) == HALF && z % 4 == 2));
        map.Put(x, YARD + y, z, !isWall ? AIR : isWindow ? Plain(ItemId::Glass_Pane) : Masonry(x, y, z));
      }
    }
  map.Fill(-1, YARD + 1, FRONT, 1, YARD + 3, FRONT, AIR);
  for (int step = 0; step <= HALF + 1; ++step)  // the roof
    for (int z = FRONT - 1; z <= END; ++z) {
      // Starts one block outside the walls and moves in by one with each layer. At x 0 both slopes
      // would meet in one cell, so a plank forms the ridge. The roof juts out in front but not
      // behind, where the castle wall stands.
      const int x = HALF + 1 - step, y = YARD + HIGH + 1 + step;
      if (x == 0) {
        map.Put(0, y, z, Plain(ItemId::Wooden_Planks, 5));
        continue;
      }
      map.Put(-x, y, z, Stairs(ItemId::Dark_Oak_Wood_Stairs, East)),
          map.Put(x, y, z, Stairs(ItemId::Dark_Oak_Wood_Stairs, West));
      if (z == FRONT || z == END) map.Fill(1 - x, y, z, x - 1, y, z, PLANKS);
    }
  for (int x : {-4, 4})
    map.Put(x, YARD + 5, 70, Lantern()), map.Put(x, YARD + 6, 70, PLANKS), map.Put(x, YARD + 5, 70, Lantern(true));
  map.Fill(-5, YARD + 1, 74, -4, YARD + 2, 74, Plain(ItemId::Bookshelf)),
      map.Fill(4, YARD + 1, 74, 5, YARD + 2, 74, Plain(ItemId::Bookshelf));
}

// An open shed; `ore` shows what one gets there.
void BuildShed(MapCanvas& map, int x, int z, ItemId ore) {
  // The back wall is on the side away from the castle's axis, so the shed opens towards the path.
  // Draw sets the distributors at the middle of the sheds and their drops 2 blocks nearer to the
  // axis, on the open edge; move them together.
  const int back = x > 0 ? 2 : -2;
  map.Fill(x - 2, YARD, z - 2, x + 2, YARD, z + 2, BRICKS);
  map.Fill(x + back, YARD + 1, z - 2, x + back, YARD + 3, z + 2, ROCK);
  for (int i : {-1, 1})
    map.Put(x + back, YARD + 2 + (i > 0), z + i, Plain(ore)),
        map.Fill(x - back, YARD + 1, z + 2 * i, x - back, YARD + 3, z + 2 * i, LOG);
  map.Fill(x - 2, YARD + 4, z - 2, x + 2, YARD + 4, z + 2, Slab(ItemId::Wood_Slab, 1));
  map.Put(x + back, YARD + 1, z, Plain(ore));
}

// Later parts overwrite earlier ones: grass first, then paths, walls, towers at the corners of the
// walls, and the keep over the end of the path.
void BuildCastle(MapCanvas& map, int colour) {
  map.Fill(-SIDE, YARD, GATE, SIDE, YARD, BACK, GRASS);
  map.Fill(-2, YARD, GATE - 3, 2, YARD, 66, PATH), map.Fill(-9, YARD, 57, 9, YARD, 59, PATH);
  BuildWalls(map, colour);
  for (int x : {-SIDE, SIDE}) BuildTower(map, x, GATE, 11, colour), BuildTower(map, x, BACK, 14, colour);
  BuildKeep(map, colour);
  BuildShed(map, 10, 56, ItemId::Iron_Ore), BuildShed(map, 10, 63, ItemId::Gold_Ore),
      BuildShed(map, -10, 63, ItemId::Diamond_Ore);
  map.Fill(-12, YARD, 54, -8, YARD, 58, PLANKS);  // the market
  for (int x : {-12, -8})
    for (int z : {54, 58}) map.Fill(x, YARD + 1, z, x, YARD + 3, z, FENCE);
  for (int x = -12; x <= -8; ++x) map.Fill(x, YARD + 4, 54, x, YARD + 4, 58, Plain(ItemId::Wool, x & 1 ? 0 : colour));
  map.Put(-12, YARD + 1, 55, Plain(ItemId::Hay_Bale)), map.Put(-12, YARD + 1, 57, Facing(ItemId::Pumpkin, East));
  // Takes the height from the land, so the way follows its slope. It has to be laid before the
  // bridge, whose rails and posts reach over its first rows.
  for (int z = SHORE + 1; z < GATE - 3; ++z)  // down to the lake
    for (int x = -2; x <= 2; ++x) map.Put(x, map.Top(x, z), z, ChanceAt(x, z, 7) ? PATH : Plain(ItemId::Gravel));
  for (int z : {SHORE + 6, GATE - 5})
    for (int x : {-4, 4}) {
      const int y = map.Top(x, z);
      map.Fill(x, y + 1, z, x, y + 2, z, FENCE), map.Put(x, y + 3, z, Lantern());
    }
}

// A bridge that has lost its middle.
void BuildBridge(MapCanvas& map) {
  // The deck lies at WATER + 1, level with the shore and the rim of the isle. Rows 18 to 24 are
  // missing, and 17 and 25 keep about half their planks.
  for (int z = ISLE - 1; z <= SHORE + 2; ++z) {
    const bool isGone = z >= 18 && z <= 24, isRagged = z == 17 || z == 25;
    if (isGone) continue;
    for (int x = -2; x <= 2; ++x)
      if (!isRagged || ChanceAt(x, z, 2)) map.Put(x, WATER + 1, z, PLANKS);
    if (z % 4 == 0)
      for (int x : {-2, 2}) map.Fill(x, WATER - 6, z, x, WATER + 2, z, LOG);
    else if (!isRagged)
      for (int x : {-2, 2}) map.Put(x, WATER + 2, z, FENCE);
  }
}

void BuildLighthouse(MapCanvas& map) {
  constexpr int HIGH = 22, FOOT = WATER + 2;
  for (int y = 0; y <= HIGH; ++y) {
    // Squared radii of the outside and the hollow; the tower narrows at heights 7 and 16.
    const int out = y < 7 ? 30 : y < 16 ? 20 : 13, in = y < 7 ? 17 : y < 16 ? 9 : 5;
    for (int x = -6; x <= 6; ++x)
      for (int z = -6; z <= 6; ++z) {
        const int far = x * x + z * z;
        // Doorways on all four sides, 3 wide and 4 high. The floor at y 0 stays whole, since
        // players enter the world on it.
        const bool isDoor = y > 0 && y < 5 && (std::abs(x) <= 1 || std::abs(z) <= 1);
        if (far > out || isDoor) continue;
        if (far > in || y == 0) map.Put(x, FOOT + y, z, y == 0 ? BRICKS : Plain(ItemId::Concrete, y / 4 % 2 ? 14 : 0));
      }
  }
  map.Fill(-4, FOOT + HIGH + 1, -4, 4, FOOT + HIGH + 1, 4, Slab(ItemId::Stone_Slab, 5));
  // Has to follow the gallery, whose middle slabs it replaces.
  map.Fill(-1, FOOT + HIGH + 1, -1, 1, FOOT + HIGH + 4, 1, Plain(ItemId::Glowstone));
  for (int x : {-3, 3})
    for (int z : {-3, 3}) map.Fill(x, FOOT + HIGH + 2, z, x, FOOT + HIGH + 4, z, FENCE);
  for (int step = 0; step < 5; ++step)
    map.Fill(step - 4, FOOT + HIGH + 5 + step, step - 4, 4 - step, FOOT + HIGH + 5 + step, 4 - step,
             Plain(ItemId::Concrete, 14));
}

void BuildWatchtower(MapCanvas& map, int x, int z) {
  const int ground = GroundAt(x, z);
  for (int dx = -3; dx <= 3; ++dx)
    for (int dz = -3; dz <= 3; ++dz) {
      const bool isWall = std::max(std::abs(dx), std::abs(dz)) == 3, isDoor = std::abs(dx) <= 1 || std::abs(dz) <= 1;
      // Walls are 7 to 10 high, but 3 to 6 where dx + dz exceeds 3, so one corner looks fallen in.
      // The draw uses offsets from the tower, which gives all four the same outline.
      const int height = 7 + ChanceAt(dx, dz, 4) - (dx + dz > 3 ? 4 : 0);
      map.Fill(x + dx, ground - 2, z + dz, x + dx, ground, z + dz, BRICKS);
      map.Fill(x + dx, ground + 1, z + dz, x + dx, ground + 12, z + dz, AIR);
      for (int y = 1; isWall && y <= height; ++y)
        if (!isDoor || y > 3)
          map.Put(x + dx, ground + y, z + dz,
                  ChanceAt(x + dx, z + dz + y, 3) ? Masonry(dx, y, dz) : Plain(ItemId::Moss_Stone));
    }
}

}  // namespace

MapCanvas Draw(WorldData& records) {
  MapCanvas map(13, Native::BiomeId::forest_hills);
  constexpr Team TEAMS[] = {Team::Team_1, Team::Team_3, Team::Team_2, Team::Team_4};  // 1 stands opposite 2
  constexpr int TOWER = 52;
  DrawLand(map);
  PlantWoods(map);
  using enum EntityId;
  // The castle is described once, on the side of positive z, and map.Turns turns it to each team's
  // side. PlaceOf has to be called within the same turn, or the points would land in another
  // castle.
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) {
    const Team team = TEAMS[map.Turns];
    BuildCastle(map, ToDecorColor(team)), BuildBridge(map);
    records.TeamSpawnPoints[team] = map.PlaceOf(0, YARD + 1, 56);
    records.TeamSacredObjectPoints[team] = map.PlaceOf(0, YARD + 1, 72);
    records.Traders.push_back({ShopkeeperEggWars, team, map.PlaceOf(-10, YARD + 1, 56)});
    const auto distributor = [&](EntityId id, int tier, Vector3i place, Vector3i drop) {
      records.Distributors.push_back({.Id = id, .Tier = uint8_t(tier), .Position = place, .DropPosition = drop});
    };
    const auto at = [&](int x, int y, int z) { return map.PlaceOf(x, y, z); };
    distributor(DistributorIron, 1, at(10, YARD + 1, 56), at(8, YARD + 1, 56));
    distributor(DistributorGold, 0, at(10, YARD + 1, 63), at(8, YARD + 1, 63));
    distributor(DistributorDiamond, 0, at(-10, YARD + 1, 63), at(-8, YARD + 1, 63));
  }
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) {
    Vector3i tower = map.PlaceOf(TOWER, 0, TOWER);
    const int ground = GroundAt(tower.x - map.Middle(), tower.z - map.Middle());
    // The tower's place is already turned. Drawing with the turn still set would turn it a second
    // time, so it is put aside and restored for the PlaceOf calls below.
    const int turns = std::exchange(map.Turns, 0);
    BuildWatchtower(map, tower.x - map.Middle(), tower.z - map.Middle());
    map.Turns = turns;
    tower.y = ground + 1;
    records.Distributors.push_back(
        {.Id = DistributorGold, .Tier = 1, .Position = tower, .DropPosition = tower + Vector3i::Back});
    records.Distributors.push_back({.Id = DistributorDiamond,
                                    .Tier = 1,
                                    .Position = map.PlaceOf(4, WATER + 3, 9),
                                    .DropPosition = map.PlaceOf(5, WATER + 3, 9)});
  }
  // The loop leaves 4 behind.
  map.Turns = 0;
  BuildLighthouse(map);
  // Sown last, so that plants only take the grass which the buildings have left.
  Sow(map, 0, 0, map.Middle() - 1, 7, PLANTS);
  records.WorldSpawnPosition = map.PlaceOf(0, WATER + 3, 0);
  map.Finish();
  return map;
}

}  // namespace Qel::Quarvo::CastlesMap
