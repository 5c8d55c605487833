/*
 * Draws building plans and writes each as a blueprint asset. Small ones are text drawings whose
 * letters a key turns into blocks; larger ones are functions that fill a Sketch, mostly through a
 * Pen. WriteBuildingPlans collects them in order, and PlanOf turns each into the block list of a
 * Blueprint. In a Sketch a later mark replaces an earlier one, and the functions rely on it: solid
 * shapes come first, then openings, doors and ladders are cut into them. x runs East, y up and z
 * North, from 0.
 */
#include "tools/content/BuildingPlans.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/files/GamePlans.h"
#include "native/places/Houses.h"
#include "native/places/Sketch.h"
#include "tools/content/AssetTarget.h"

namespace Qel::Quarvo {
namespace BuildingPlans {

using namespace Native::Marks;
using Native::Drawing;
using Native::Key;
using Native::Mark;
using Native::Sketch;

constexpr int RED = 14, WHITE = 0, BLUE = 11, YELLOW = 4;  // colours of wool
constexpr int OAK = 0, SPRUCE = 1, BIRCH = 2, DARK_OAK = 5;

// clang-format off
constexpr Key SMALL[] = {
    {'g', Plain(ItemId::Oak_Fence)}, {'s', Plain(ItemId::Oak_Fence, SPRUCE)},
    {'u', Slab(ItemId::Wood_Slab, SPRUCE, true)},
    {'P', Pot(1)}, {'K', Plain(ItemId::Pumpkin)}, {'M', Plain(ItemId::Melon_block)}, {'C', Plain(ItemId::Cake_Block)},
    {'r', Ramp(ItemId::SlopeWool, North, RED)}, {'w', Ramp(ItemId::SlopeWool, North, WHITE)},
    {'R', Ramp(ItemId::SlopeWool, South, RED)}, {'W', Ramp(ItemId::SlopeWool, South, WHITE)},
    {'x', Plain(ItemId::Wool, RED)}, {'y', Plain(ItemId::Wool, WHITE)},
    {'c', Plain(ItemId::Cobblestone)}, {'m', Plain(ItemId::Moss_Stone)}, {'~', Plain(ItemId::Flowing_Water)},
    {'v', Plain(ItemId::Cobblestone_Wall)}, {'i', Lantern(true)},
    {'n', Stairs(ItemId::Spruce_Wood_Stairs, North)}, {'e', Stairs(ItemId::Spruce_Wood_Stairs, East)},
    {'o', Stairs(ItemId::Spruce_Wood_Stairs, South)}, {'a', Stairs(ItemId::Spruce_Wood_Stairs, West)},
    {'=', Plain(ItemId::Wooden_Planks, SPRUCE)}, {'t', Slab(ItemId::Wood_Slab, SPRUCE)},
};

// Layers follow from the ground up with an empty line between them. The first row of each is its
// northern edge, so the last row holds z = 0. The roof stripes keep their colour across all three
// rows.
constexpr Drawing STALL(SMALL, R"(
g...g
.....
guuug

g...g
.....
gK.Mg

g...g
.....
g...g

RWRWR
xyxyx
rwrwr
)");

// The stone ring holds in two by two cells of water. Posts stand on its corners, and the roof
// draws in by one cell per layer: a ring of stairs six wide, one of four around planks, then
// slabs.
constexpr Drawing WELL(SMALL, R"(
_tttt_
tcmcct
tc~~mt
tm~~ct
tccmct
_tttt_

......
.s..s.
......
......
.s..s.
......

......
.s..s.
......
......
.s..s.
......

oooooo
e....a
e....a
e....a
e....a
nnnnnn

......
.oooo.
.e==a.
.e==a.
.nnnn.
......

......
......
..tt..
..tt..
......
......
)");

constexpr Key GARDEN[] = {
    {'L', Plain(ItemId::Wood)}, {'f', Plain(ItemId::Farmland)}, {'~', Plain(ItemId::Flowing_Water)},
    {'c', Plain(ItemId::Crops)}, {'C', Plain(ItemId::Carrot_Block)}, {'B', Plain(ItemId::Beetroot_Block)},
    {'g', Plain(ItemId::Oak_Fence)}, {'G', Gate(South)}, {'i', Lantern()}, {'H', Plain(ItemId::Hay_Bale)},
    {'P', Plain(ItemId::Pumpkin)}, {'W', Plain(ItemId::Wool, RED)}, {'n', Stairs(ItemId::Oak_Wood_Stairs, North)},
};
// The water channel lies in the middle, with three rows of farmland on either side. The gate and
// the step before it share column 5, so they must be moved together.
constexpr Drawing FIELD(GARDEN, R"(
LLLLLLLLLLL
LfffffffffL
LfffffffffL
LfffffffffL
L~~~~f~~~~L
LfffffffffL
LfffffffffL
LfffffffffL
LLLLLLLLLLL
_____n_____

ggggggggggg
gcccc.CCCCg
gcccc.CCCCg
gcccc.CCCCg
g.........g
gBBBB.ccccg
gBBBB.ccccg
gBBBB.ccccg
gggggGggggg
...........

i.........i
...........
...........
...........
.....g.....
...........
...........
...........
i.........i
...........

...........
...........
...........
...........
....gHg....
...........
...........
...........
...........
...........

...........
...........
...........
...........
.....P.....
...........
...........
...........
...........
...........
)");
// clang-format on

// --- Larger buildings, drawn by code

struct Pen {
  Sketch& To;
  void Box(int x, int y, int z, int toX, int toY, int toZ, const Mark& mark) const {
    To.Fill(x, y, z, toX, toY, toZ, mark);
  }
  void Walls(int x, int y, int z, int toX, int toY, int toZ, const Mark& mark) const {
    // Floor and inside stay as they are. With y equal to toY this is a flat ring, as used for the
    // rims of floors and for fences.
    Box(x, y, z, toX, toY, z, mark), Box(x, y, toZ, toX, toY, toZ, mark);
    Box(x, y, z, x, toY, toZ, mark), Box(toX, y, z, toX, toY, toZ, mark);
  }
  // A round disc or ring, with its middle on a cell.
  void Disc(int x, int y, int z, float radius, const Mark& mark, float hole = -1) const {
    for (int dx = -int(radius) - 1; dx <= int(radius) + 1; ++dx)
      for (int dz = -int(radius) - 1; dz <= int(radius) + 1; ++dz) {
        // Measured from the middle of one cell to that of another. With radius 3.3 and hole 2.5
        // the cells (3, 0), (3, 1) and (2, 2) are drawn, at 3, 3.16 and 2.83, while (2, 1) at 2.24
        // is left open. The default hole of -1 leaves none, since even the middle is 0 away.
        const float away = std::hypot(float(dx), float(dz));
        if (away <= radius && away > hole) To.Put(x + dx, y, z + dz, mark);
      }
  }
  // A hip roof: four slopes that meet in the middle, from the outer edge upwards.
  void Hip(int x, int y, int z, int toX, int toZ, ItemId steps, const Mark& top) const {
    for (; x <= toX && z <= toZ; ++x, ++z, --toX, --toZ, ++y) {
      // Each round steps one cell in and one up, and the shorter side decides the end. An odd one
      // ends in a single row or block of top: 0 to 8 gives four rings of stairs and a cap on the
      // fifth level. An even one ends in a closed ring two wide and never uses top: 0 to 5 gives
      // three levels.
      if (x == toX || z == toZ) return Box(x, y, z, toX, y, toZ, top);
      Box(x, y, z, toX, y, z, Stairs(steps, North)), Box(x, y, toZ, toX, y, toZ, Stairs(steps, South));
      Box(x, y, z, x, y, toZ, Stairs(steps, East)), Box(toX, y, z, toX, y, toZ, Stairs(steps, West));
      // The boxes for East and West have just overwritten the corners; this gives them back to the
      // front and back slopes.
      To.Put(x, y, z, Stairs(steps, North)), To.Put(toX, y, z, Stairs(steps, North));
      To.Put(x, y, toZ, Stairs(steps, South)), To.Put(toX, y, toZ, Stairs(steps, South));
    }
  }
};

Sketch Bridge() {
  constexpr int LENGTH = 17, WIDTH = 5;
  // One entry for each distance from an end up to the middle, so there must be LENGTH / 2 + 1 = 9.
  constexpr int RISE[] = {0, 1, 2, 3, 3, 4, 4, 4, 4};  // height of the way, from either end to the middle
  Sketch bridge(LENGTH, 8, WIDTH);
  const Pen pen{bridge};
  for (int x = 0; x < LENGTH; ++x) {
    const bool isWest = x <= LENGTH / 2;
    // Both halves share the table by counting from the nearer end: x = 16 gives step 0, like x =
    // 0. The -1 before the first step makes it a rise too, so the way begins with stairs.
    const int step = isWest ? x : LENGTH - 1 - x, y = RISE[step], before = step ? RISE[step - 1] : -1;
    const Mark way =
        y > before ? Stairs(ItemId::Stone_Brick_Stairs, isWest ? East : West) : Plain(ItemId::Stone_Bricks);
    pen.Box(x, y, 1, x, y, WIDTH - 2, way);
    // The lowest stone of the bridge at this step; below it stays open. Steps 0 to 2 are solid
    // down to the ground, and from step 5 on three cells are free to pass under.
    const int arch = step < 3 ? 0 : step == 3 ? 1 : step == 4 ? 2 : 3;
    for (int z : {0, WIDTH - 1}) {
      pen.Box(x, arch, z, x, y, z, Plain(ItemId::Stone_Bricks, (x * 7 + z) % 5 == 0 ? 1 : 0));
      bridge.Put(x, y + 1, z, Plain(ItemId::Cobblestone_Wall));
      if (step == 0 || step == LENGTH / 2) bridge.Put(x, y + 2, z, Lantern());
    }
    if (arch < y) pen.Box(x, arch, 1, x, y - 1, WIDTH - 2, Plain(ItemId::Stone_Bricks));
  }
  return bridge;
}

Sketch GardenHouse() {
  constexpr int EDGE = 9;
  Sketch house(EDGE, 9, EDGE);
  const Pen pen{house};
  pen.Box(1, 0, 1, 7, 0, 7, Plain(ItemId::Wooden_Planks, BIRCH));
  pen.Walls(1, 0, 1, 7, 0, 7, Plain(ItemId::Stone_Bricks));
  house.Put(4, 0, 0, Stairs(ItemId::Stone_Brick_Stairs, North));
  house.Put(4, 0, 8, Stairs(ItemId::Stone_Brick_Stairs, South));
  pen.Walls(1, 1, 1, 7, 1, 7, Plain(ItemId::Oak_Fence, BIRCH));
  // Opens three cells in the front and back railing; the posts set below at x = 3 and 5 take the
  // outer two back, so x = 4 stays open before the steps.
  for (int z : {1, 7}) pen.Box(3, 1, z, 5, 1, z, AIR);
  for (int x : {1, 7})
    for (int z : {1, 7}) pen.Box(x, 1, z, x, 3, z, Plain(ItemId::Wood, BIRCH));
  for (int x : {3, 5})
    for (int z : {1, 7}) pen.Box(x, 1, z, x, 3, z, Plain(ItemId::Oak_Fence, BIRCH));
  const Mark hedge = Plain(ItemId::Leaves).With([](Mark& m) { m.Block.SetAdditionalData(1); });  // it does not wither
  for (int z : {2, 4, 6})
    for (int x : {0, 8}) house.Put(x, 0, z, hedge), house.Put(x, 1, z, Plain(ItemId::Flower, z));
  pen.Hip(0, 4, 0, 8, 8, ItemId::Birch_Wood_Stairs, Plain(ItemId::Glowstone));
  pen.Box(2, 1, 3, 2, 1, 5, Stairs(ItemId::Birch_Wood_Stairs, West));
  pen.Box(6, 1, 3, 6, 1, 5, Stairs(ItemId::Birch_Wood_Stairs, East));
  house.Put(4, 1, 4, Plain(ItemId::Oak_Fence, BIRCH));
  house.Put(4, 2, 4, Plain(ItemId::Wooden_Pressure_Plate));
  house.Put(4, 2, 4, Pot(2));
  return house;
}

// A house of the villages, out of the ground: a step leads to its door.
Sketch House(int design, Native::VillageStyle style, int colour) {
  const auto model = Native::HouseModel(design, style, colour, false, 0);
  Sketch house(model->SizeX, model->SizeY, model->SizeZ);
  for (int y = 0; y < model->SizeY; ++y)
    for (int x = 0; x < model->SizeX; ++x)
      for (int z = 0; z < model->SizeZ; ++z) house.Put(x, y, z, model->At(x, y, z));
  const int door = Native::HouseDesignOf(design).DoorX + Native::HOUSE_RIM;
  house.Put(door, 0, 0, Stairs(ItemId::Cobblestone_Stairs, North));
  return house;
}

Sketch Watchtower() {
  constexpr int EDGE = 9, FLOOR = 11;
  Sketch tower(EDGE, 20, EDGE);
  const Pen pen{tower};
  pen.Walls(2, 0, 2, 6, 3, 6, Plain(ItemId::Cobblestone));
  pen.Box(3, 0, 3, 5, 0, 5, Plain(ItemId::Cobblestone));
  pen.Walls(2, 4, 2, 6, FLOOR - 1, 6, Plain(ItemId::Wooden_Planks, SPRUCE));
  for (int x : {2, 6})
    for (int z : {2, 6}) pen.Box(x, 0, z, x, FLOOR + 4, z, Plain(ItemId::Wood, SPRUCE));
  // Two cells are cleared, but the door is put into the lower one only; the one above is left as
  // air.
  pen.Box(4, 1, 2, 4, 2, 2, AIR);
  tower.Put(4, 1, 2, Door(North));
  tower.Put(4, 0, 1, Stairs(ItemId::Cobblestone_Stairs, North));
  for (int y : {5, 8}) tower.Put(4, y, 2, Plain(ItemId::Glass_Pane)), tower.Put(4, y, 6, Plain(ItemId::Glass_Pane));
  for (int y : {6, 9}) tower.Put(2, y, 4, Plain(ItemId::Glass_Pane)), tower.Put(6, y, 4, Plain(ItemId::Glass_Pane));
  tower.Put(4, 4, 1, Torch(North));
  // The platform, on beams.
  for (int x : {2, 6})
    tower.Put(x, FLOOR - 1, 1, Stairs(ItemId::Spruce_Wood_Stairs, North, true)),
        tower.Put(x, FLOOR - 1, 7, Stairs(ItemId::Spruce_Wood_Stairs, South, true));
  for (int z : {2, 6})
    tower.Put(1, FLOOR - 1, z, Stairs(ItemId::Spruce_Wood_Stairs, East, true)),
        tower.Put(7, FLOOR - 1, z, Stairs(ItemId::Spruce_Wood_Stairs, West, true));
  pen.Box(1, FLOOR, 1, 7, FLOOR, 7, Plain(ItemId::Wooden_Planks, DARK_OAK));
  pen.Walls(1, FLOOR + 1, 1, 7, FLOOR + 1, 7, Plain(ItemId::Oak_Fence, SPRUCE));
  for (int x : {2, 6})
    for (int z : {2, 6}) pen.Box(x, FLOOR + 1, z, x, FLOOR + 4, z, Plain(ItemId::Oak_Fence, SPRUCE));
  pen.Hip(0, FLOOR + 4, 0, 8, 8, ItemId::Dark_Oak_Wood_Stairs, Plain(ItemId::Wooden_Planks, DARK_OAK));
  // Comes after the platform, since its top cell at FLOOR cuts the hatch into the planks.
  pen.Box(4, 1, 5, 4, FLOOR, 5, Ladder(North));
  tower.Put(4, FLOOR + 3, 4, Lantern(true));
  return tower;
}

Sketch Greenhouse() {
  constexpr int WIDTH = 9, LENGTH = 13;
  Sketch house(WIDTH, 8, LENGTH);
  const Pen pen{house};
  const Mark frame = Plain(ItemId::Wood, BIRCH), glass = Plain(ItemId::Glass);
  pen.Box(1, 0, 1, 7, 0, 11, Plain(ItemId::Farmland));
  pen.Walls(1, 0, 1, 7, 0, 11, Plain(ItemId::Bricks));
  pen.Box(4, 0, 1, 4, 0, 10, Plain(ItemId::Bricks));
  house.Put(4, 0, 0, Stairs(ItemId::Brick_Stairs, North));
  // One water cell in the middle of each half: no crop is more than four rows away from it, and
  // row 6 stays unplanted.
  for (int x : {2, 6}) house.Put(x, 0, 6, Plain(ItemId::Flowing_Water));
  for (int z = 2; z <= 10; ++z) {
    if (z == 6) continue;
    pen.Box(2, 1, z, 3, 1, z, Plain(z < 6 ? ItemId::Crops : ItemId::Carrot_Block));
    pen.Box(5, 1, z, 6, 1, z, Plain(z < 6 ? ItemId::Beetroot_Block : ItemId::Potato_Block));
  }
  pen.Walls(1, 1, 1, 7, 3, 11, glass);
  for (int z : {1, 6, 11})
    for (int x : {1, 7}) pen.Box(x, 1, z, x, 3, z, frame);
  for (int z = 1; z <= 11; ++z)
    for (int side = 0; side < 3; ++side) {
      // True for z = 1, 6 and 11, the rows that have wall posts as well, so the wooden frames of
      // walls and roof line up.
      const bool isFrame = z % 5 == 1;
      house.Put(1 + side, 4 + side, z,
                isFrame ? Stairs(ItemId::Birch_Wood_Stairs, East) : Ramp(ItemId::SlopeGlass, East));
      house.Put(7 - side, 4 + side, z,
                isFrame ? Stairs(ItemId::Birch_Wood_Stairs, West) : Ramp(ItemId::SlopeGlass, West));
      if (z == 1 || z == 11) pen.Box(2 + side, 4 + side, z, 6 - side, 4 + side, z, glass);
    }
  pen.Box(4, 7, 1, 4, 7, 11, Slab(ItemId::Wood_Slab, BIRCH));
  pen.Box(4, 1, 1, 4, 2, 1, AIR);
  house.Put(4, 1, 1, Door(North));
  house.Put(4, 6, 6, Lantern(true));
  return house;
}

Sketch Windmill() {
  constexpr int MIDDLE = 6;
  Sketch mill(13, 21, 14);
  const Pen pen{mill};
  const auto walls = [&](int y, int half, const Mark& mark) {
    pen.Walls(MIDDLE - half, y, 7 - half, MIDDLE + half, y, 7 + half, mark);
  };
  pen.Box(3, 0, 4, 9, 0, 10, Plain(ItemId::Cobblestone));
  for (int y = 1; y <= 13; ++y) {
    const int half = y < 7 ? 3 : 2;
    walls(y, half, y < 3 ? Plain(ItemId::Cobblestone) : Plain(ItemId::Concrete, WHITE));
    for (int x : {-half, half})
      for (int z : {-half, half}) mill.Put(MIDDLE + x, y, 7 + z, Plain(ItemId::Wood, DARK_OAK));
  }
  for (int side = -3; side <= 3; ++side) {  // a ledge where the tower becomes narrower
    mill.Put(MIDDLE + side, 7, 4, Stairs(ItemId::Dark_Oak_Wood_Stairs, North));
    mill.Put(MIDDLE + side, 7, 10, Stairs(ItemId::Dark_Oak_Wood_Stairs, South));
    if (std::abs(side) == 3) continue;
    mill.Put(3, 7, 7 + side, Stairs(ItemId::Dark_Oak_Wood_Stairs, East));
    mill.Put(9, 7, 7 + side, Stairs(ItemId::Dark_Oak_Wood_Stairs, West));
  }
  pen.Box(4, 6, 5, 8, 6, 9, Plain(ItemId::Wooden_Planks, OAK));
  // Must follow the floor at y = 6, through which its last cell makes the way up.
  pen.Box(MIDDLE, 1, 9, MIDDLE, 6, 9, Ladder(North));
  pen.Hip(3, 14, 4, 9, 10, ItemId::Dark_Oak_Wood_Stairs, Plain(ItemId::Wooden_Planks, DARK_OAK));
  mill.Put(MIDDLE, 1, 4, Door(North)), mill.Put(MIDDLE, 2, 4, AIR);
  mill.Put(MIDDLE, 0, 3, Stairs(ItemId::Cobblestone_Stairs, North));
  for (int x : {3, 9}) mill.Put(x, 4, 7, Plain(ItemId::Glass_Pane));
  for (int x : {4, 8}) mill.Put(x, 10, 7, Plain(ItemId::Glass_Pane));
  mill.Put(MIDDLE, 4, 10, Plain(ItemId::Glass_Pane)), mill.Put(MIDDLE, 10, 9, Plain(ItemId::Glass_Pane));
  mill.Put(5, 1, 9, Plain(ItemId::Hay_Bale)), mill.Put(4, 1, 9, Plain(ItemId::Hay_Bale));
  mill.Put(4, 2, 9, Plain(ItemId::Hay_Bale)), mill.Put(8, 1, 9, Facing(ItemId::Crafting_Table, South));
  // The sails, before the wall.
  pen.Box(MIDDLE, 12, 3, MIDDLE, 12, 4, Plain(ItemId::Wood, DARK_OAK));
  for (int away = 1; away <= 6; ++away) {
    const Mark beam = Plain(ItemId::Oak_Fence, DARK_OAK), cloth = Plain(ItemId::Wool, WHITE);
    mill.Put(MIDDLE + away, 12, 3, beam), mill.Put(MIDDLE - away, 12, 3, beam);
    mill.Put(MIDDLE, 12 + away, 3, beam), mill.Put(MIDDLE, 12 - away, 3, beam);
    if (away < 2) continue;
    // Each arm carries its cloth as a quarter turn of its neighbour would: above the eastern one,
    // below the western, west of the upper, east of the lower. The cells around the hub stay free.
    mill.Put(MIDDLE + away, 13, 3, cloth), mill.Put(MIDDLE - away, 11, 3, cloth);
    mill.Put(MIDDLE - 1, 12 + away, 3, cloth), mill.Put(MIDDLE + 1, 12 - away, 3, cloth);
  }
  return mill;
}

Sketch Lighthouse() {
  constexpr int MIDDLE = 5, LAMP = 18;
  Sketch tower(11, 25, 11);
  const Pen pen{tower};
  pen.Disc(MIDDLE, 0, MIDDLE, 4.5f, Plain(ItemId::Stone_Bricks));
  // Bands of three: y = 1 to 3 is red, 4 to 6 white, and the last, white, has only y = 16 and 17.
  for (int y = 1; y < LAMP; ++y)
    pen.Disc(MIDDLE, y, MIDDLE, 3.3f, Plain(ItemId::Concrete, (y - 1) / 3 % 2 ? WHITE : RED), 2.5f);
  // No cell lies between 2.24 and 2.83 from the middle, so a radius of 2.4 fills the inside right
  // up to the wall.
  for (int y : {6, 12}) pen.Disc(MIDDLE, y, MIDDLE, 2.4f, Plain(ItemId::Wooden_Planks, SPRUCE));
  pen.Disc(MIDDLE, LAMP, MIDDLE, 4.3f, Plain(ItemId::Stone_Bricks));
  pen.Disc(MIDDLE, LAMP + 1, MIDDLE, 4.3f, Plain(ItemId::Iron_Bars), 3.3f);
  for (int y = LAMP + 1; y <= LAMP + 3; ++y) pen.Disc(MIDDLE, y, MIDDLE, 2.3f, Plain(ItemId::Glass), 1.5f);
  pen.Disc(MIDDLE, LAMP + 2, MIDDLE, 1, Plain(ItemId::Glowstone));
  pen.Box(MIDDLE, LAMP + 1, MIDDLE, MIDDLE, LAMP + 3, MIDDLE, Plain(ItemId::Glowstone));
  pen.Disc(MIDDLE, LAMP + 4, MIDDLE, 3.2f, Plain(ItemId::Concrete, RED));
  pen.Disc(MIDDLE, LAMP + 5, MIDDLE, 1.5f, Plain(ItemId::Concrete, RED));
  tower.Put(MIDDLE, LAMP + 6, MIDDLE, Plain(ItemId::Oak_Fence, DARK_OAK));
  tower.Put(MIDDLE, 1, 2, Door(North)), tower.Put(MIDDLE, 2, 2, AIR);
  tower.Put(MIDDLE, 0, 0, Stairs(ItemId::Stone_Brick_Stairs, North));
  // Drawn late, so that it cuts through both floors and the gallery at LAMP.
  pen.Box(MIDDLE, 1, 7, MIDDLE, LAMP, 7, Ladder(North));
  for (int y : {4, 9, 15})
    for (int side : {-3, 3}) tower.Put(MIDDLE + side, y, MIDDLE, Plain(ItemId::Glass_Pane));
  return tower;
}

// A sailing ship whose bow points north.
Sketch Ship() {
  constexpr int MIDDLE = 5, LENGTH = 24, DECK = 4;
  // Half the width of the deck for each z, from the stern to the bow. The Sketch has four rows
  // more than LENGTH, for the bowsprit.
  constexpr int HALF[LENGTH] = {3, 3, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 4, 3, 3, 3, 2, 2, 1, 1, 0};
  Sketch ship(11, 24, LENGTH + 4);
  const Pen pen{ship};
  const Mark hull = Plain(ItemId::Wooden_Planks, SPRUCE), rim = Plain(ItemId::Wooden_Planks, DARK_OAK);
  for (int z = 0; z < LENGTH; ++z)
    for (int y = 0; y <= DECK; ++y) {
      // The hull narrows toward the keel: at z = 21 the deck has half 1, layer 1 has 0, and layer
      // 0 would have -1 and is skipped.
      const int half = HALF[z] - (y == 0 ? 2 : y == 1 ? 1 : 0);
      if (half < 0) continue;
      const bool isFloor = y == 0 || y == DECK || half < 1 || z == 0;
      pen.Box(MIDDLE - half, y, z, MIDDLE + half, y, z, isFloor ? hull : AIR);
      for (int side : {-half, half}) ship.Put(MIDDLE + side, y, z, y == DECK ? rim : hull);
      // Layer 1 is the floor of the hold; layers 2 and 3 above it are hollow between their sides.
      if (y == 1 && half >= 1) pen.Box(MIDDLE - half, y, z, MIDDLE + half, y, z, hull);
    }
  const auto isEnd = [&](int z) { return z == 0 || z == LENGTH - 1; };
  // The rail stands on the outermost cells, on the whole first and last row, and on cells that the
  // next row toward the bow no longer has. Taking at most LENGTH - 1 keeps the last row from
  // reading past HALF.
  for (int z = 0; z < LENGTH; ++z)
    for (int x = -HALF[z]; x <= HALF[z]; ++x)
      if (std::abs(x) == HALF[z] || isEnd(z) || std::abs(x) > HALF[std::min(z + 1, LENGTH - 1)])
        ship.Put(MIDDLE + x, DECK + 1, z, Plain(ItemId::Oak_Fence, SPRUCE));
  // The captain's cabin, with the wheel on its roof.
  pen.Box(2, DECK, 0, 8, DECK + 3, 5, AIR), pen.Box(1, DECK, 0, 9, DECK, 5, hull);
  pen.Walls(2, DECK + 1, 0, 8, DECK + 3, 5, hull);
  for (int x : {2, 8})
    for (int z : {0, 5}) pen.Box(x, DECK + 1, z, x, DECK + 3, z, Plain(ItemId::Wood, DARK_OAK));
  for (int x : {3, 5, 7}) ship.Put(x, DECK + 2, 0, Plain(ItemId::Glass_Pane));
  for (int z : {2, 3})
    for (int x : {2, 8}) ship.Put(x, DECK + 2, z, Plain(ItemId::Glass_Pane));
  pen.Box(1, DECK + 4, 0, 9, DECK + 4, 5, rim);
  pen.Walls(1, DECK + 5, 0, 9, DECK + 5, 5, Plain(ItemId::Oak_Fence, SPRUCE));
  ship.Put(MIDDLE, DECK + 1, 5, Door(South)), ship.Put(MIDDLE, DECK + 2, 5, AIR);
  ship.Put(3, DECK + 1, 1, Bed(East, RED)), ship.Put(7, DECK + 1, 1, Facing(ItemId::Crafting_Table, North));
  ship.Put(7, DECK + 1, 3, Plain(ItemId::Bookshelf)), ship.Put(3, DECK + 1, 4, Lantern());
  for (int y = 0; y < 4; ++y) ship.Put(8, DECK + 1 + y, 6, Ladder(South));
  // Opens the rail at the head of the ladder, so that one can step onto the roof.
  ship.Put(8, DECK + 5, 5, AIR);
  for (int x : {1, 9}) ship.Put(x, DECK + 6, 0, Lantern());
  // Masts and sails.
  const auto mast = [&](int z, int top, int half) {
    pen.Box(MIDDLE, DECK + 1, z, MIDDLE, top, z, Plain(ItemId::Wood, SPRUCE));
    // The sail hangs one cell before the mast, between two yards, and its upper three rows are one
    // cell narrower on each side. With top 19 and half 4, rows 8 to 15 are nine wide and 16 to 18
    // seven.
    for (int y = DECK + 4; y < top; ++y) {
      const bool isYard = y == DECK + 4 || y == top - 1;
      const int wide = half - (y > top - 4 ? 1 : 0);
      pen.Box(MIDDLE - wide, y, z + 1, MIDDLE + wide, y, z + 1,
              isYard ? Plain(ItemId::Oak_Fence, DARK_OAK) : Plain(ItemId::Wool, (y - DECK) / 3 % 2 ? WHITE : RED));
    }
    ship.Put(MIDDLE, top + 1, z, Plain(ItemId::Oak_Fence, SPRUCE));
    pen.Box(MIDDLE, top + 2, z, MIDDLE, top + 2, z + 1, Plain(ItemId::Wool, BLUE));
  };
  mast(10, 19, 4), mast(16, 16, 3);
  for (int i = 0; i < 4; ++i) ship.Put(MIDDLE, DECK + 1, LENGTH + i, Plain(ItemId::Oak_Fence, DARK_OAK));
  ship.Put(MIDDLE, DECK + 1, LENGTH - 1, Plain(ItemId::Wood, DARK_OAK));
  return ship;
}

Sketch Castle() {
  constexpr int EDGE = 23, WALL = 6, TOWER = 10;
  Sketch castle(EDGE, 17, EDGE);
  const Pen pen{castle};
  const Mark stone = Plain(ItemId::Stone_Bricks), old = Plain(ItemId::Stone_Bricks, 1);
  const int last = EDGE - 1;
  // Walls with a walk behind their teeth.
  pen.Walls(3, 0, 3, last - 3, WALL, last - 3, stone);
  pen.Walls(4, WALL - 1, 4, last - 4, WALL - 1, last - 4, Slab(ItemId::Stone_Slab, 5, true));
  // From 6 to 16, between the towers, which take 0 to 5 and 17 to 22; every second cell stays
  // open.
  for (int i = 6; i <= last - 6; i += 2)
    for (int side : {3, last - 3}) castle.Put(i, WALL + 1, side, stone), castle.Put(side, WALL + 1, i, stone);
  // Towers with pointed roofs.
  for (int x : {0, last - 5})
    for (int z : {0, last - 5}) {
      pen.Walls(x, 0, z, x + 5, TOWER, z + 5, stone);
      // The castle wall was drawn straight through the place of each tower; the air takes it out
      // of the room inside.
      pen.Box(x + 1, 0, z + 1, x + 4, 0, z + 4, old), pen.Box(x + 1, 1, z + 1, x + 4, TOWER - 1, z + 4, AIR);
      pen.Walls(x, TOWER, z, x + 5, TOWER, z + 5, old);
      pen.Hip(x, TOWER + 1, z, x + 5, z + 5, ItemId::Brick_Stairs, Plain(ItemId::Bricks));
      // The walls that face the yard: 5 for a tower at 0, 17 for one at 17.
      const int inX = x ? x : x + 5, inZ = z ? z : z + 5;
      pen.Box(inX, 1, z ? z + 1 : z + 4, inX, 2, z ? z + 1 : z + 4, AIR);
      pen.Box(x ? x + 2 : x + 3, WALL, inZ, x ? x + 2 : x + 3, WALL + 1, inZ, AIR);
      for (int y : {4, 8}) {
        castle.Put(x + 2, y, z ? z + 5 : z, Plain(ItemId::Iron_Bars));
        castle.Put(x ? x + 5 : x, y, z + 3, Plain(ItemId::Iron_Bars));
      }
    }
  // The gate, with its house above.
  const int middle = last / 2;
  // A solid block first, then the passage, three wide and four high with one more cell in the
  // middle.
  pen.Box(middle - 3, 0, 2, middle + 3, WALL + 3, 4, stone);
  pen.Box(middle - 1, 0, 2, middle + 1, 3, 4, AIR), castle.Put(middle, 4, 2, AIR),
      pen.Box(middle, 4, 3, middle, 4, 4, AIR);
  pen.Box(middle - 1, 3, 3, middle + 1, 4, 3, Plain(ItemId::Iron_Bars));
  for (int x = middle - 3; x <= middle + 3; x += 2)
    castle.Put(x, WALL + 4, 2, stone), castle.Put(x, WALL + 4, 4, stone);
  for (int x : {middle - 2, middle + 2}) {
    castle.Put(x, 3, 1, Torch(North));
    pen.Box(x, 5, 1, x, 8, 1, Plain(ItemId::Wool, x < middle ? RED : YELLOW));
  }
  // A well and a stall in the yard.
  castle.Draw(WELL, middle - 2, 0, middle, 0);
  castle.Draw(STALL, last - 9, 0, 6, 1);
  return castle;
}

// --- Files

// Unlike a piece of the land, a plan has air where nothing is drawn, and ends with its highest block.
Blueprint PlanOf(const Sketch& sketch) {
  const auto model = sketch.Finish();
  std::vector<BlockData> blocks;
  size_t last = 0;
  for (const uint8_t cell : model->Cells) {
    // A cell is an index into Marks, not a block itself.
    const Mark& mark = model->Marks[cell];
    blocks.push_back(mark.What == Mark::Use::Place ? mark.Block : BlockData());
    if (blocks.back().ItemId() != ItemId::Air) last = blocks.size() - 1;
  }
  // Cells run layer by layer from the ground, so the last solid block gives the height. The bridge
  // has 17 x 5 = 85 cells a layer and its highest lantern at y = 6, so last / 85 + 1 = 7, and the
  // eighth layer is dropped. Without any block one layer of air remains.
  const size_t area = size_t(model->SizeX * model->SizeZ), height = last / area + 1;
  blocks.resize(height * area);
  return Blueprint(std::move(blocks), {}, {model->SizeX, int(height), model->SizeZ});
}

}  // namespace BuildingPlans

// All building plans, the smallest first, since beginners begin there. blueprints.tsv of each language names them in
// this order. The number stands for the plan in saved worlds, for ever: a new plan takes the next one that is free.
void WriteBuildingPlans(AssetTarget& assets) {
  using namespace BuildingPlans;
  using enum Native::VillageStyle;
  const std::pair<int, Sketch> plans[] = {
      {0, Sketch(STALL)},        {1, Sketch(WELL)},     {2, Sketch(FIELD)},     {3, Bridge()},     {4, GardenHouse()},
      {5, House(0, Timber, 0)},  {6, House(1, Log, 0)}, {7, House(2, Clay, 0)}, {8, Watchtower()}, {9, Greenhouse()},
      {10, House(3, Timber, 1)}, {11, Windmill()},      {12, Lighthouse()},     {13, Ship()},      {14, Castle()}};
  // The index picks the asset and follows the order of the list, while the number goes into the
  // id. They agree as long as plans are added at the end; one put in between shifts every later
  // index, but no number.
  int index = 0;
  for (const auto& [number, sketch] : plans) {
    Blueprint plan = PlanOf(sketch);
    char id[40];
    // Two hex digits of the number end the id, 14 becoming 0e. Up to 255 it keeps its 36
    // characters, which fit with the closing zero.
    std::snprintf(id, sizeof id, "9d2c4a10-51b7-4e0f-8a63-0000000000%02x", unsigned(number));
    plan.LocalId = id;
    const std::vector<uint8_t> bytes = BlueprintSerializationExtentions::ToBytes(plan);
    assets.Write(GamePlans::AssetOf(index++), std::as_bytes(std::span(bytes)));
  }
}

}  // namespace Qel::Quarvo
