// Green islands in the air around a great hollow tree. Each team has an island with a market, one for its egg behind
// it, and one on the way to the middle. The records are much like the template that editors of maps start from, but
// whoever turns round where he starts sees his egg.
#include <cmath>
#include <tuple>

#include "content/rounds/Islands.h"
#include "content/rounds/RoundMaps.h"
#include "native/BlockDatas.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo::IslandsMap {

using namespace Native::Marks;
using Native::Mark;
using Native::TreeKind;

namespace {

// All places here are in the canvas's numbers before its turn, with 0, 0 in the middle of the map.
constexpr int TOP = 54, STAND = TOP + 1;
// The gaps between islands are 17 cells each: home with radius 23 ends at -89 and -135, the egg's
// island at -153, the halfway one at -71 and -57, the middle one at -39. The egg's far rim at -167
// is the last row that stays on the map in each turn.
constexpr int BASE = -112, EGG = -160, HALFWAY = -64;  // on the way from the middle
constexpr Mark GRASS = Plain(ItemId::Grass_Block), DIRT = Plain(ItemId::Dirt), ROCK = Plain(ItemId::Stone),
               PATH = Plain(ItemId::Grass_Path), BRICKS = Plain(ItemId::Stone_Bricks), OAK = Plain(ItemId::Wood),
               RAIL = BlockData(ItemId::Oak_Fence, 0), MOSS = Plain(ItemId::Moss_Stone);
constexpr Mark FLOWERS[] = {Native::BlockDatas::TallGrassBlock,  Native::BlockDatas::TallGrassBlock,
                            Native::BlockDatas::TallGrassBlock,  Native::BlockDatas::DandelionBlock,
                            Native::BlockDatas::PoppyBlock,      Native::BlockDatas::OxeyeDaisyBlock,
                            Native::BlockDatas::AzureBluetBlock, Native::BlockDatas::OrangeTulipBlock};

constexpr Island LAND(int z, int radius, int depth) { return {0, z, TOP, radius, depth, GRASS, DIRT, ROCK}; }

// Paves only where there is ground, so a path ends at the rim and must follow Raise. About one
// cell in eight, where ChanceAt gives 0, becomes gravel. The numbers are unturned, so the four
// quarters look alike.
void Walk(MapCanvas& map, int x, int z, int toX, int toZ) {
  for (int cx = std::min(x, toX); cx <= std::max(x, toX); ++cx)
    for (int cz = std::min(z, toZ); cz <= std::max(z, toZ); ++cz)
      if (!map.IsAir(cx, TOP, cz)) map.Put(cx, TOP, cz, ChanceAt(cx, cz, 8) ? PATH : Plain(ItemId::Gravel));
}

// The end of a bridge on a team's island.
void PutBridgeHead(MapCanvas& map, int z, int outwards, int colour) {
  // `outwards` is the step in z that leaves the island. For z = -89 and 1 the bricks cover rows
  // -89 and -90, with the posts on the rim and the wool one row further in.
  map.Fill(-2, TOP, z, 2, TOP, z - outwards, BRICKS);
  for (int x : {-2, 2}) {
    map.Fill(x, STAND, z, x, STAND + 1, z, Plain(ItemId::Cobblestone_Wall));
    map.Put(x, STAND + 2, z, Lantern());
    map.Put(x, STAND, z - outwards, Plain(ItemId::Wool, colour));
  }
}

// An open shed of three walls in which a figure stands and hands something out.
void BuildMine(MapCanvas& map, int x, int z, ItemId ore) {
  // The figure stands at x, z, which has to agree with the distributors in Draw. The walls lie at
  // z - 1 and z - 2, so the shed opens towards greater z.
  map.Fill(x - 2, TOP, z - 1, x + 2, TOP, z + 2, BRICKS);
  map.Fill(x - 2, STAND, z - 2, x + 2, STAND + 2, z - 2, ROCK);
  for (int side : {-2, 2}) map.Fill(x + side, STAND, z - 1, x + side, STAND + 2, z - 1, ROCK);
  map.Fill(x - 1, STAND + 3, z - 2, x + 1, STAND + 3, z - 1, ROCK);
  // These cells lie in the walls and roof just built and replace them, so the order matters. The
  // first entry names the type that the bare braces take.
  for (const auto& [dx, dy, dz] : {std::tuple{-1, 1, -2}, {1, 0, -2}, {0, 2, -2}, {2, 1, -1}, {-2, 0, -1}, {0, 3, -1}})
    map.Put(x + dx, STAND + dy, z + dz, Plain(ore));
  map.Put(x - 2, STAND + 3, z - 2, MOSS), map.Put(x + 2, STAND + 3, z - 1, Slab(ItemId::Stone_Slab, 3));
  map.Put(x, STAND + 2, z - 1, Lantern(true));
}

// A stall with an awning in the team's colour, open towards the spawn point.
void BuildStall(MapCanvas& map, int x, int z, int colour) {
  const Mark plank = Plain(ItemId::Wooden_Planks);
  map.Fill(x - 2, TOP, z - 2, x + 2, TOP, z + 2, plank);
  for (int dx : {-2, 2})
    for (int dz : {-2, 2}) map.Fill(x + dx, STAND, z + dz, x + dx, STAND + 2, z + dz, RAIL);
  // Rows -1 to 1 lie one higher, which leaves room for the lantern under the middle. Odd rows,
  // also negative ones, take colour 0 and even rows the team's.
  for (int i = -3; i <= 3; ++i)
    for (int dx = -3; dx <= 3; ++dx)
      map.Put(x + dx, STAND + 3 + (std::abs(i) < 2), z + i, Plain(ItemId::Wool, i & 1 ? 0 : colour));
  map.Fill(x - 2, STAND, z - 1, x - 2, STAND, z + 1, Plain(ItemId::Bookshelf));
  map.Put(x - 1, STAND, z - 2, Plain(ItemId::Hay_Bale)), map.Put(x - 1, STAND, z + 2, Facing(ItemId::Pumpkin, East));
  map.Put(x, STAND + 3, z, Lantern(true));
}

// Raise comes first, since Walk needs ground to pave, and Sow last, since it takes only bare
// ground. The square overwrites the paths that cross there.
void BuildHome(MapCanvas& map, int colour) {
  Raise(map, LAND(BASE, 23, 17), 5);
  Walk(map, -1, BASE - 23, 1, BASE + 23), Walk(map, -16, BASE - 1, 0, BASE + 1),
      Walk(map, -17, BASE - 13, 17, BASE - 11);
  // Squared distances shape it: up to 2 is a patch of 3 by 3 under the spawn point, above 16 the
  // rim. Cell 5, 1 gives 26 and belongs to it.
  for (int x = -5; x <= 5; ++x)  // the square
    for (int z = -5; z <= 5; ++z)
      if (const int far = x * x + z * z; far <= 27)
        map.Put(x, TOP, BASE + z, far > 16 ? BRICKS : far <= 2 ? Plain(ItemId::Wool, colour) : PATH);
  PutBridgeHead(map, BASE + 23, 1, colour), PutBridgeHead(map, BASE - 23, -1, colour);
  BuildStall(map, -16, BASE, colour);
  BuildMine(map, 16, BASE - 16, ItemId::Iron_Ore), BuildMine(map, 8, BASE - 16, ItemId::Gold_Ore),
      BuildMine(map, -16, BASE - 16, ItemId::Diamond_Ore);

  map.Plant(TreeKind::Standard, 1, 14, STAND, BASE + 12), map.Plant(TreeKind::Standard, 2, 17, STAND, BASE - 2);
  map.Plant(TreeKind::Birch, 1, -14, STAND, BASE + 13), map.Plant(TreeKind::Birch, 0, 8, STAND, BASE + 17);
  // The pond's middle, 10.5 and 0.5, lies between cells, so all is doubled to stay in whole
  // numbers. Column 8 gives 25 and keeps only rows 0 and 1, since row -1 adds 9 and reaches 34.
  for (int y = 0; y < 2; ++y)  // a little pond
    for (int x = 8; x <= 13; ++x)
      for (int z = -2; z <= 3; ++z)
        if ((2 * x - 21) * (2 * x - 21) + (2 * z - 1) * (2 * z - 1) < 34)
          map.Put(x, TOP - y, BASE + z, y ? Plain(ItemId::Sand) : Mark(Native::BlockDatas::WaterBlock));
  map.Put(10, STAND, BASE, Plain(ItemId::Lily_Pad));
  for (int x : {-8, 8}) {
    map.Fill(x, STAND, BASE + 8, x, STAND + 5, BASE + 8, RAIL);  // flags
    map.Fill(x, STAND + 4, BASE + 9, x, STAND + 5, BASE + 11, Plain(ItemId::Wool, colour));
  }
  Sow(map, 0, BASE, 24, 5, FLOWERS);
}

void BuildNest(MapCanvas& map, int colour) {
  Raise(map, LAND(EGG, 7, 9), 8);
  for (int x = -3; x <= 3; ++x)
    for (int z = -3; z <= 3; ++z)
      if (x * x + z * z <= 12)
        map.Put(x, TOP, EGG + z,
                x * x + z * z < 3   ? Plain(ItemId::Wool, 0)
                : x * x + z * z < 6 ? Plain(ItemId::Wool, colour)
                                    : BRICKS);
  map.Put(0, TOP, EGG, Plain(ItemId::Hay_Bale));
  for (int x : {-4, 4})
    for (int z : {-4, 4}) {
      map.Fill(x, STAND, EGG + z, x, STAND + 2, EGG + z, BRICKS);
      map.Put(x, STAND + 3, EGG + z, Lantern());
    }
  // Rows 4 and 5 join the round floor, which ends at row 3, to the bridge head on rows 6 and 7.
  map.Fill(-1, TOP, EGG + 4, 1, TOP, EGG + 5, BRICKS);  // no flower hides the egg from its team
  PutBridgeHead(map, EGG + 7, 1, colour);
  Sow(map, 0, EGG, 8, 4, FLOWERS);
}

void BuildHalfway(MapCanvas& map, int colour) {
  Raise(map, LAND(HALFWAY, 7, 10), 11);
  Walk(map, -1, HALFWAY - 7, 1, HALFWAY + 7);
  map.Fill(-1, TOP, HALFWAY - 2, 1, TOP, HALFWAY + 1, BRICKS);
  for (int x : {-2, 2}) {
    map.Fill(x, STAND, HALFWAY, x, STAND + 3, HALFWAY, BRICKS);
    map.Put(x, STAND + 1, HALFWAY, Plain(ItemId::Gold_Ore));
  }
  map.Fill(-2, STAND + 4, HALFWAY, 2, STAND + 4, HALFWAY, Slab(ItemId::Stone_Slab, 5));
  map.Put(0, STAND + 3, HALFWAY, Lantern(true));
  map.Plant(TreeKind::Birch, 3, 4, STAND, HALFWAY + 4), map.Put(-4, STAND, HALFWAY - 3, MOSS);
  PutBridgeHead(map, HALFWAY - 7, -1, colour);
  Sow(map, 0, HALFWAY, 8, 4, FLOWERS);
}

// A hollow trunk with a way in from each side, and a hall inside.
void BuildTreeQuarter(MapCanvas& map) {
  constexpr int HEIGHT = 24;
  for (int y = 0; y < HEIGHT; ++y) {
    const int out = y < 2 ? 10 : y < 5 ? 9 : 8, in = 6;
    for (int x = -out; x <= out; ++x)
      for (int z = 0; z <= out; ++z) {
        const int far = x * x + z * z;
        // Each turn draws the wedge around its own side, overlapping the next at the diagonals.
        // The + 2 rounds the outline: with 8, cell 8, 1 gives 65 and still counts.
        if (far > out * out + 2 || std::abs(x) > z + 1) continue;
        const bool isDoor = std::abs(x) <= (y < 4 ? 2 : 1) && y < 5;
        if (far > in * in && !isDoor) map.Put(x, STAND + y, z, OAK);
      }
  }
  map.Fill(-2, STAND + 10, 3, 2, STAND + 10, 6, Plain(ItemId::Wooden_Planks));  // a gallery
  map.Fill(-2, STAND + 11, 3, 2, STAND + 11, 3, RAIL);
  // This must follow the trunk, since the four cells of air cut a way from the gallery out through
  // its wall at z 7 and 8.
  map.Put(0, STAND + 9, 5, Lantern(true)), map.Put(0, STAND + 12, 7, AIR), map.Put(0, STAND + 11, 7, AIR),
      map.Put(0, STAND + 12, 8, AIR), map.Put(0, STAND + 11, 8, AIR);
  // step / 2 rises one cell for every two steps, so this branch climbs from 17 to 21 above STAND
  // while it goes 9 cells out, into the first crown.
  for (int step = 0; step < 9; ++step) {  // a branch
    map.Fill(-1, STAND + 17 + step / 2, 7 + step, 1, STAND + 18 + step / 2, 7 + step, OAK);
    map.Fill(5 + step / 2, STAND + 15 + step / 2, 5 + step / 2, 6 + step / 2, STAND + 16 + step / 2, 6 + step / 2, OAK);
  }
  PutCrown(map, 0, STAND + 24, 16, 9, 0), PutCrown(map, 11, STAND + 22, 11, 8, 0),
      PutCrown(map, 4, STAND + 29, 7, 9, 0);
  // x % 3 keeps the sign, so -4 gives -1, 3 gives 0 and 7 gives 1: the fences are 1, 2 and 3 cells
  // long.
  for (int x : {-4, 3, 7}) map.Fill(x, STAND + 16, 19, x, STAND + 17 + x % 3, 19, Plain(ItemId::Oak_Fence));
  map.Put(3, STAND + 15, 19, Lantern(true)), map.Put(-4, STAND + 15, 19, Lantern(true));
}

void BuildMiddleQuarter(MapCanvas& map, int colour) {
  Walk(map, -1, -39, 1, -9);
  BuildMine(map, 0, -16, ItemId::Diamond_Ore);
  PutBridgeHead(map, -39, -1, colour);
  map.Plant(TreeKind::Standard, 0, 21, STAND, -20), map.Plant(TreeKind::Birch, 4, 29, STAND, -9),
      map.Plant(TreeKind::Standard, 3, 11, STAND, -29);
  // A boulder is r + 1 high in its middle and r around it, since (dx || dz) counts as 1. With r =
  // 1 the corners belong to it too.
  for (const auto& [x, z, r] : {std::tuple{-14, -24, 2}, {17, -31, 1}, {-25, -15, 2}})  // boulders
    for (int dx = -r; dx <= r; ++dx)
      for (int dz = -r; dz <= r; ++dz)
        if (dx * dx + dz * dz <= r * r + 1)
          map.Fill(x + dx, STAND, z + dz, x + dx, STAND + r - (dx || dz), z + dz,
                   ChanceAt(x + dx, z + dz, 3) ? MOSS : ROCK);
}

}  // namespace

MapCanvas Draw(WorldData& records) {
  MapCanvas map(21, Native::BiomeId::mutated_forest);
  constexpr Team TEAMS[] = {Team::Team_1, Team::Team_3, Team::Team_2, Team::Team_4};  // 1 stands opposite 2
  Raise(map, LAND(0, 39, 26), 2);
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) {
    const int colour = ToDecorColor(TEAMS[map.Turns]);
    BuildHome(map, colour), BuildNest(map, colour), BuildHalfway(map, colour), BuildMiddleQuarter(map, colour);
    BuildTreeQuarter(map);
  }
  map.Turns = 0;
  Sow(map, 0, 0, 40, 6, FLOWERS);

  using enum EntityId;
  const auto distributor = [&](EntityId id, int tier, int x, int z, int towards) {
    records.Distributors.push_back({.Id = id,
                                    .Tier = uint8_t(tier),
                                    .Position = map.PlaceOf(x, STAND, z),
                                    .DropPosition = map.PlaceOf(x, STAND, z + towards)});
  };
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) {
    const Team team = TEAMS[map.Turns];
    // The turn carries these places along: Team_1 starts at 168, 55, 56 in the world and Team_3,
    // one turn on, at 56, 55, 168.
    records.TeamSpawnPoints[team] = map.PlaceOf(0, STAND, BASE);
    records.TeamSacredObjectPoints[team] = map.PlaceOf(0, STAND, EGG);
    records.Traders.push_back({ShopkeeperEggWars, team, map.PlaceOf(-16, STAND, BASE)});
    distributor(DistributorIron, 1, 16, BASE - 16, 1), distributor(DistributorGold, 0, 8, BASE - 16, 1),
        distributor(DistributorDiamond, 0, -16, BASE - 16, 1), distributor(DistributorGold, 1, 0, HALFWAY, -1);
  }
  // A loop of its own puts these four after the sixteen of the teams in the list.
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) distributor(DistributorDiamond, 1, 0, -16, -1);
  map.Turns = 0;
  records.WorldSpawnPosition = map.PlaceOf(0, STAND, 0);
  records.LoadWholeWorld = true;
  map.Finish();
  return map;
}

}  // namespace Qel::Quarvo::IslandsMap
