// Ruins of an old temple, each on a rock of red sand that floats low in the sky. Chests stand where the altars were.
#include <cmath>
#include <tuple>

#include "content/rounds/Islands.h"
#include "content/rounds/RoundMaps.h"
#include "native/BlockDatas.h"
#include "shell/Tiers.h"

namespace Qel::Quarvo::SkyMap {

using namespace Native::Marks;
using Native::Mark;
using Native::TreeKind;

namespace {

// TOP is the layer of the ground itself, and STAND the first free layer above it.
constexpr int TOP = 36, STAND = TOP + 1;
// Distances are counted from the middle of the map. A home reaches from z 27 to 49 and the middle
// ends at 14, so about 13 blocks of air lie between them.
constexpr int HOME = 38, HOME_RADIUS = 11, BETWEEN = 25, MIDDLE_RADIUS = 14;
constexpr Mark SAND = Plain(ItemId::Sand, 1), GRASS = Plain(ItemId::Grass_Block, 2),
               STONE = Plain(ItemId::Red_Sandstone), CLAY = Plain(ItemId::Hardened_Clay),
               QUARTZ = Plain(ItemId::Block_of_Quartz), CARVED = Plain(ItemId::Block_of_Quartz, 1),
               COLUMN = Plain(ItemId::Block_of_Quartz, 2), GOLD = Plain(ItemId::Block_of_Gold);
constexpr Mark PLANTS[] = {Native::BlockDatas::TallGrassWarmBlock, Native::BlockDatas::TallGrassWarmBlock,
                           Plain(ItemId::Dead_Bush), Native::BlockDatas::OrangeTulipBlock};

// With height 5 the foot is at layer 37 and the shaft at 38 to 41; a whole column also gets a cap
// at 42, so it is one block taller than its height says. A broken one ends with the shaft.
void PutColumn(MapCanvas& map, int x, int z, int height, bool isWhole) {
  map.Put(x, STAND, z, CARVED);
  map.Fill(x, STAND + 1, z, x, STAND + height - 1, z, COLUMN);
  if (isWhole) map.Put(x, STAND + height, z, CARVED);
}

// Puts a chest on a step before a wall with a niche.
void PutChest(MapCanvas& map, WorldData& records, int x, int y, int z, Direction front, ChestRarity rarity) {
  map.Put(x, y, z, Facing(ItemId::Chest, front));
  // The record is made from the same coordinates as the block, so both land in the same place
  // whichever way the canvas is turned.
  records.Chests[map.PlaceOf(x, y, z)] = rarity;
}

void BuildHome(MapCanvas& map, WorldData& records, int colour) {
  Raise(map, {0, HOME, TOP, HOME_RADIUS, 15, GRASS, SAND, STONE}, 31);
  for (int x = -4; x <= 4; ++x)
    for (int z = -4; z <= 4; ++z) {
      // Squared distance from the centre: up to 2 is the team's wool, 4 to 11 stone, 12 to 18 a
      // ring of quartz, and beyond that the ground stays. So 1, 1 is wool, 2, 2 stone and 3, 3
      // quartz.
      const int far = x * x + z * z;
      if (far <= 18) map.Put(x, TOP, HOME + z, far > 11 ? QUARTZ : far < 3 ? Plain(ItemId::Wool, colour) : STONE);
    }
  // A path three blocks wide from the rock's edge at z 27 to 33, passing under the gate at 31 and
  // meeting the round floor at 34.
  map.Fill(-1, TOP, HOME - HOME_RADIUS, 1, TOP, HOME - 5, STONE);
  for (int side : {-1, 1}) {
    for (int z : {-3, 3}) {
      const int x = 8 * side;
      // Each chest gets a quartz block below it and a wall with a slab on top behind it, on the
      // outer side, and so it faces inwards.
      map.Put(x, TOP, HOME + z, QUARTZ), map.Put(x + side, STAND, HOME + z, QUARTZ);
      map.Put(x + side, STAND + 1, HOME + z, Slab(ItemId::Stone_Slab, 7));
      PutChest(map, records, x, STAND, HOME + z, side > 0 ? West : East, ChestRarity::Low);
    }
    PutColumn(map, 8 * side, HOME, side > 0 ? 5 : 3, side > 0);
    PutColumn(map, 5 * side, HOME + 7, side > 0 ? 4 : 5, side < 0);
    // Both are whole because they carry the gate: their caps end at STAND + 5, and the beam lies
    // right on them at STAND + 6.
    PutColumn(map, 5 * side, HOME - 7, 5, true);
  }
  map.Fill(-5, STAND + 6, HOME - 7, 5, STAND + 6, HOME - 7, QUARTZ);  // the gate towards the middle
  map.Fill(-2, STAND + 7, HOME - 7, 2, STAND + 7, HOME - 7, CARVED),
      map.Put(0, STAND + 8, HOME - 7, Plain(ItemId::Wool, colour));
  // Wool and lantern sit directly under the beam.
  for (int x : {-3, 3}) map.Fill(x, STAND + 4, HOME - 7, x, STAND + 5, HOME - 7, Plain(ItemId::Wool, colour));
  map.Put(0, STAND + 5, HOME - 7, Lantern(true));
  map.Plant(TreeKind::Savanna, 1, 0, STAND, HOME + 8);
  Sow(map, 0, HOME, HOME_RADIUS, 4, PLANTS);
}

void BuildBetween(MapCanvas& map, WorldData& records) {
  // The ground here is two layers higher than TOP, so everything on it starts at STAND + 2.
  // PutColumn always starts at STAND, and therefore the columns are drawn by hand.
  Raise(map, {BETWEEN, BETWEEN, TOP + 2, 5, 10, GRASS, SAND, CLAY}, 47);
  map.Fill(BETWEEN - 1, TOP + 2, BETWEEN - 1, BETWEEN + 1, TOP + 2, BETWEEN + 1, QUARTZ);
  for (const auto& [x, z, height] : {std::tuple{-2, 2, 4}, {2, -2, 2}, {2, 2, 5}}) {
    map.Put(BETWEEN + x, STAND + 2, BETWEEN + z, CARVED);
    map.Fill(BETWEEN + x, STAND + 3, BETWEEN + z, BETWEEN + x, STAND + 1 + height, BETWEEN + z, COLUMN);
  }
  // On top of the tallest of the three, whose shaft ends at STAND + 6.
  map.Put(BETWEEN + 2, STAND + 7, BETWEEN + 2, Lantern());
  PutChest(map, records, BETWEEN, STAND + 2, BETWEEN, South, ChestRarity::Middle);
  Sow(map, BETWEEN, BETWEEN, 5, 3, PLANTS);
}

void BuildTempleQuarter(MapCanvas& map, WorldData& records) {
  constexpr int COLUMNS = 6;
  // Three columns in one quarter become twelve after the four turns in Draw.
  for (const auto& [x, z] : {std::pair{3, 9}, {-3, 9}, {6, 7}}) PutColumn(map, x, z, COLUMNS, true);
  // Steps up to the altars
  map.Fill(-1, TOP, 6, 1, TOP, 12, CARVED);
  map.Fill(-1, STAND, 8, 1, STAND, 9, QUARTZ);
  // Stairs on both sides of the quartz step, facing opposite ways, so that one can climb it from
  // the middle and from outside.
  for (int x = -1; x <= 1; ++x)
    map.Put(x, STAND, 7, Stairs(ItemId::Quartz_Stairs, North)),
        map.Put(x, STAND, 10, Stairs(ItemId::Quartz_Stairs, South));
  PutChest(map, records, 0, STAND + 1, 9, South, ChestRarity::High);
  map.Put(-1, STAND + 1, 9, Lantern()), map.Put(1, STAND + 1, 9, Lantern());
  map.Plant(TreeKind::Savanna, 0, 9, STAND, 10);
}

// The dome of the temple, open above the middle, so that light falls in.
void BuildDome(MapCanvas& map) {
  for (int x = -11; x <= 11; ++x)
    for (int z = -11; z <= 11; ++z)
      for (int y = 0; y <= 10; ++y) {
        // The height counts a little more than the width, which makes the dome flatter than a
        // ball. Blocks lie where the sum is 93 to 118: at the rim that is about 10 blocks from the
        // middle, and the highest layer is y 9, as y 10 already gives 125. Leaving out distances
        // below 7 makes the opening.
        const int far = x * x + z * z, out = far + y * y * 5 / 4;
        if (far < 7 || out > 118 || out <= 92) continue;
        // Holes make it a ruin, but the rim stays closed.
        const bool isRim = y == 0, isHole = ChanceAt(x * 3 + y, z * 3 - y, 17) == 0 && !isRim;
        if (!isHole) map.Put(x, STAND + 7 + y, z, isRim ? CARVED : far < 14 ? GOLD : (x + z + y) % 5 ? QUARTZ : STONE);
      }
}

}  // namespace

// Fills the canvas and, along with it, the records: chests, team spawn points and the world's
// spawn point. Homes, rocks between them and temple parts are drawn for one quarter only and
// repeated by turning the canvas.
MapCanvas Draw(WorldData& records) {
  MapCanvas map(8, Native::BiomeId::savanna_rock);
  constexpr Team TEAMS[] = {Team::Team_1, Team::Team_3, Team::Team_2, Team::Team_4};  // 1 stands opposite 2
  Raise(map, {0, 0, TOP, MIDDLE_RADIUS, 20, GRASS, SAND, STONE}, 5);
  for (int x = -5; x <= 5; ++x)
    for (int z = -5; z <= 5; ++z)
      if (x * x + z * z < 30) map.Put(x, TOP, z, (x + z) % 2 ? QUARTZ : STONE);
  // The canvas's own turn is the loop counter, so every Put and PlaceOf inside follows it.
  for (map.Turns = 0; map.Turns < 4; ++map.Turns) {
    BuildHome(map, records, ToDecorColor(TEAMS[map.Turns]));
    BuildBetween(map, records), BuildTempleQuarter(map, records);
    records.TeamSpawnPoints[TEAMS[map.Turns]] = map.PlaceOf(0, STAND, HOME);
  }
  // The loop leaves 4 here. The dome and what follows cover the whole map by themselves and are
  // drawn unturned.
  map.Turns = 0;
  BuildDome(map);
  Sow(map, 0, 0, MIDDLE_RADIUS, 4, PLANTS);
  records.WorldSpawnPosition = map.PlaceOf(0, STAND, 0);
  map.Finish();
  return map;
}

}  // namespace Qel::Quarvo::SkyMap
