// Two wings and a hall around a court that the forest has taken back.
#include <tuple>

#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

using Loot = KitloCore::LootTableList;

constexpr int STOREY = 5, EAVES = 2 * STOREY, CELLAR = 5;
// WEST and EAST are distances from the middle line, used with both signs: the wings stand at x 12
// to 22 and -22 to -12, the hall between them from z 6 to 16, and the court is what stays open
// south of it.
constexpr int WEST = 12, EAST = 22, SOUTH = -16, NORTH = 16, HALL = 6;  // walls; the wings mirror each other

constexpr Mark POST = Plain(ItemId::Wood, 5), PLANKS = Plain(ItemId::Wooden_Planks, 5),
               FLOOR = Plain(ItemId::Wooden_Planks, 1), PLASTER = Plain(ItemId::Stained_Clay, 0),
               PANE = BlockData(ItemId::Glass_Pane, 0), FENCE = BlockData(ItemId::Oak_Fence, 5),
               WEB = Plain(ItemId::Cobweb);
constexpr Mark PLINTH[] = {Plain(ItemId::Cobblestone), Plain(ItemId::Cobblestone), Plain(ItemId::Moss_Stone)};
constexpr Mark PAVING[] = {Plain(ItemId::Stone_Bricks), Plain(ItemId::Stone_Bricks, 1), Plain(ItemId::Stone_Bricks, 2),
                           Plain(ItemId::Grass_Block)};

// --- Rooms. The middle stays free to walk through.

constexpr Key FURNITURE[] = {
    {'b', Plain(ItemId::Bookshelf)},
    {'s', Slab(ItemId::Wood_Slab, 5, true)},
    {'t', FENCE},
    {'c', Carpet(14)},
    {'g', Carpet(13)},
    {'w', Bed(West)},
    {'e', Bed(East)},
    {'<', Stairs(ItemId::Dark_Oak_Wood_Stairs, West)},
    {'>', Stairs(ItemId::Dark_Oak_Wood_Stairs, East)},
    {'C', Chest(East, Loot::WoodlandMansion)},
    {'D', Chest(West, Loot::WoodlandMansion)},
    {'K', Plain(ItemId::Crafting_Table)},
    {'F', Facing(ItemId::Furnace, East)},
    {'G', Facing(ItemId::Furnace, South)},
    {'O', Plain(ItemId::Cauldron)},
    {'p', Pot(1)},
    {'W', WEB},
    {'H', Plain(ItemId::Hay_Bale)},
    {'L', Lantern()},
    {'a', Plain(ItemId::Anvil)},
    {'x', Plain(ItemId::Wool, 7)},
    {'P', Facing(ItemId::Pumpkin, South)},
};

// The drawings are nine by nine, the inside of a room, and their layers go upwards from the floor,
// parted by an empty line. The fifth cell of the first and last row must stay passable, as
// FurnishWings opens its doorways in line with it: in the east wing x 13 + 4 = 17.
constexpr Drawing LIBRARY(FURNITURE, R"(
bb.bcbb.b
........c
bb.bcbb.b
....c....
bb.bcbb.b
....c....
bb.bcbb.b
....c....
C.<tct>.b

bb.b.bb.b
.........
bb.b.bb.b
.........
bb.b.bb.b
.........
bb.b.bb.b
.........
...L.p..b

bb.b.bb.b
.W.......
b..b.bb.b
.........
bb.b.b..b
......W..
bb.b.bb.b
.........
........b
)");
constexpr Drawing BEDROOM(FURNITURE, R"(
b...c...b
b.ccccc..
.w.ccc.e.
..ccccc..
b..ccc..s
..ccccc..
.w.ccc.e.
...ccc...
K.......D

p.......W
b........
.........
.........
L.......p
.........
.........
.........
.........
)");
constexpr Drawing CHAMBER(FURNITURE, R"(
bbb.g.sss
...ggg...
..ggggg.t
.w.ggg.<t
..ggggg.t
b..ggg...
...ggg...
b...g...b
b.......b

b.b...p.p
.........
........s
........L
........s
L........
.........
b.......b
W.......b
)");
constexpr Drawing DINING(FURNITURE, R"(
sss.c.sss
....c....
>t<.c.>t<
>t<.c.>t<
>t<.c.>t<
>t<.c.>t<
....c....
F...c...b
O.......b

p.p...W.p
.........
.s.....s.
.s.....s.
.s.....s.
.s.....s.
.........
.........
........b
)");
constexpr Drawing KITCHEN(FURNITURE, R"(
GGs...KHH
........H
O.......H
s..tt....
s..tt...D
s........
O.......s
........s
HH..g..ss

..p.....H
.........
.........
...ss....
.........
p........
........p
.........
H........
)");
constexpr Drawing STUDY(FURNITURE, R"(
bbbb.bbbb
b.......b
b..ggg..b
..>tgt<..
...ggg...
a.......x
s..ggg..x
...ggg...
b...g...P

bbbb.bbbb
b.......b
b.......W
...L.s...
.........
.........
p........
.........
b........
)");

// --- Walls and roofs

void BuildStorey(Scaffold& out, int x, int z, int toX, int toZ, int y, const Stones& plinth) {
  out.Fill(x, y, z, toX, y, toZ, FLOOR);
  out.Fill(x + 1, y + 1, z + 1, toX - 1, y + STOREY - 1, toZ - 1, AIR);
  // `along` counts cells from the corner: posts at 0, 4, 8, windows at 2, 6, 10, infill between
  // them.
  auto wall = [&](int cx, int cz, int along) {
    const bool isPost = along % 4 == 0;
    for (int up = 0; up < STOREY; ++up) {
      const Mark& infill = up == 0 ? PLANKS : y == 0 && up == 1 ? plinth() : PLASTER;
      out.Put(cx, y + up, cz, isPost ? POST : along % 4 == 2 && (up == 2 || up == 3) ? PANE : infill);
    }
  };
  for (int cx = x; cx <= toX; ++cx) wall(cx, z, cx - x), wall(cx, toZ, cx - x);
  // Has to come second. At x 22 in the east wing the first loop counts 10 and leaves panes in the
  // corners; this one counts 0 or 32 there and sets posts.
  for (int cz = z; cz <= toZ; ++cz) wall(x, cz, cz - z), wall(toX, cz, cz - z);
  if (y == 0) out.Ring(x, 0, z, toX, 0, toZ, Plain(ItemId::Cobblestone).Rooted());
}

// A roof over the rectangle of its walls, with one cell of overhang on all sides. It rises one per
// cell from both eaves to a ridge along x or z.
struct Gable {
  int X, Z, ToX, ToZ;
  bool IsAlongX;

  int HeightAt(int x, int z) const {  // 0: no roof
    if (x < X - 1 || x > ToX + 1 || z < Z - 1 || z > ToZ + 1) return 0;
    // The distance to the nearer eave decides. For the west wing x -23 gives 10, the wall at x -22
    // gives 11, and the middle at x -17 gives 10 + min(6, 6) = 16.
    return EAVES + (IsAlongX ? std::min(z - Z + 1, ToZ + 1 - z) : std::min(x - X + 1, ToX + 1 - x));
  }
};
constexpr Gable GABLES[] = {
    {-EAST, SOUTH, -WEST, NORTH, false}, {WEST, SOUTH, EAST, NORTH, false}, {-WEST, HALL, WEST, NORTH, true}};

// The higher roof wins, which forms the valleys where hall and wings meet. A real height is never
// below EAVES, so 0 is free to mean open sky.
int RoofAt(int x, int z) {
  int height = 0;
  for (const Gable& gable : GABLES) height = std::max(height, gable.HeightAt(x, z));
  return height;
}

void BuildRoof(Scaffold& out, Dice& chance) {
  constexpr int STEEP = 1;
  for (int x = -EAST - 1; x <= EAST + 1; ++x)
    for (int z = SOUTH - 1; z <= NORTH + 1; ++z) {
      const int y = RoofAt(x, z);
      if (!y) continue;
      const bool isInside = RoofAt(x - 1, z) && RoofAt(x + 1, z) && RoofAt(x, z - 1) && RoofAt(x, z + 1);
      const bool isHole = isInside && chance.Below(70) == 0;
      // The slab stays where no neighbour is exactly one higher, as on a ridge; elsewhere a stair
      // climbs towards the higher neighbour, and the last match in the list decides.
      Mark tile = Slab(ItemId::Wood_Slab, 5);
      for (auto [dx, dz, climbs] : {std::tuple{1, 0, East}, {-1, 0, West}, {0, 1, North}, {0, -1, South}})
        if (RoofAt(x + dx, z + dz) == y + STEEP) tile = Stairs(ItemId::Dark_Oak_Wood_Stairs, climbs);
      out.Put(x, y, z, isHole ? AIR : tile);
      const bool isUnder =
          std::ranges::any_of(GABLES, [&](const Gable& g) { return x > g.X && x < g.ToX && z > g.Z && z < g.ToZ; });
      const bool isWall =
          std::ranges::any_of(GABLES, [&](const Gable& g) { return x >= g.X && x <= g.ToX && z >= g.Z && z <= g.ToZ; });
      // Strictly within the walls the attic gets its floor and is cleared up to the tiles. On the
      // line of the walls the next statement closes the gable instead, also at x 12 and -12, where
      // it keeps the attics of hall and wings apart.
      if (isUnder) out.Fill(x, EAVES, z, x, EAVES, z, FLOOR), out.Fill(x, EAVES + 1, z, x, y - 1, z, AIR);
      if (isWall && !isUnder) out.Fill(x, EAVES, z, x, y - 1, z, (x + z) % 4 ? PLASTER : POST);
    }
  for (int side : {-1, 1}) {  // round windows in the gables
    const int x = side * (WEST + EAST) / 2;
    // Glazed after the loop, which would otherwise fill these cells with plaster or posts.
    for (int z : {SOUTH, NORTH}) out.Fill(x, EAVES + 2, z, x, EAVES + 3, z, PANE);
  }
}

// A tower over the door of the hall, to be seen from far over the trees.
void BuildTower(Scaffold& out, const Stones& plinth) {
  constexpr int SIDE = 4, FRONT = 0, BACK = HALL + 2, TOP = 17;
  // These storeys replace the parts of the hall and its roof that stand in their way, so the tower
  // has to follow both.
  for (int y = 0; y < 3 * STOREY; y += STOREY) BuildStorey(out, -SIDE, FRONT, SIDE, BACK, y, plinth);
  out.Fill(-SIDE, 3 * STOREY, FRONT, SIDE, TOP - 1, BACK, PLANKS);
  for (int i = 0; i <= SIDE + 1; ++i)
    for (int twice = 0; twice < 2; ++twice) {
      // Two layers per step inwards make this twice as steep as the other roofs. It starts one
      // cell outside the walls at y 17 and 18 and closes to a ring three wide at y 25 and 26; the
      // pole begins at 27.
      const int y = TOP + 2 * i + twice, x = SIDE + 1 - i, z = FRONT - 1 + i, toZ = BACK + 1 - i;
      for (int cx = -x; cx <= x; ++cx) {
        out.Put(cx, y, z, twice ? Stairs(ItemId::Dark_Oak_Wood_Stairs, North) : PLANKS);
        out.Put(cx, y, toZ, twice ? Stairs(ItemId::Dark_Oak_Wood_Stairs, South) : PLANKS);
      }
      for (int cz = z; cz <= toZ; ++cz) {
        out.Put(-x, y, cz, twice ? Stairs(ItemId::Dark_Oak_Wood_Stairs, East) : PLANKS);
        out.Put(x, y, cz, twice ? Stairs(ItemId::Dark_Oak_Wood_Stairs, West) : PLANKS);
      }
    }
  out.Fill(0, TOP + 2 * SIDE + 2, (FRONT + BACK) / 2, 0, TOP + 2 * SIDE + 4, (FRONT + BACK) / 2, FENCE);
  // A porch that leads straight into the hall.
  out.Fill(-SIDE + 1, 1, FRONT + 1, SIDE - 1, STOREY - 1, BACK, AIR);
  // BuildStorey has set a post at x 0, four cells from the corner; planks take its place so that
  // the door can be cut there.
  out.Fill(-1, 1, FRONT, 1, 3, FRONT, PLANKS);
  out.Put(0, 1, FRONT, Door(North)), out.Put(0, 2, FRONT, AIR);
  out.Put(-1, 1, FRONT - 1, Plain(ItemId::Leaves, 5).With([](Mark& m) { m.Block.SetAdditionalData(1); }));
  out.Put(1, 1, FRONT - 1, Plain(ItemId::Leaves, 5).With([](Mark& m) { m.Block.SetAdditionalData(1); }));
}

// --- Inside

void BuildHall(Scaffold& out) {
  constexpr int SIDE = WEST - 1, BACK = NORTH - 1, GALLERY = BACK - 2;
  out.Fill(-SIDE, STOREY, HALL + 1, SIDE, STOREY, GALLERY - 1, AIR);  // the hall is open up to the attic
  out.Fill(-SIDE, STOREY + 1, GALLERY - 1, SIDE, STOREY + 1, GALLERY - 1, FENCE);
  for (int i = 0; i < STOREY; ++i) {
    // The five steps climb from y 1 at z 8 to y 5 at z 12, where the gallery's floor follows at z
    // 13.
    const int z = GALLERY - STOREY + i;
    out.Fill(-1, 1, z, 1, i, z, PLANKS),
        out.Fill(-1, i + 1, z, 1, i + 1, z, Stairs(ItemId::Dark_Oak_Wood_Stairs, North));
    // At the last step this clears y 6 to 9 and so cuts the gap in the gallery's fence, which
    // therefore has to be there first.
    out.Fill(-1, i + 2, z, 1, i + 5, z, AIR);
  }
  for (int z = 1; z < GALLERY - STOREY; ++z) out.Fill(-1, 1, z, 1, 1, z, Carpet(14));
  for (int side : {-1, 1}) {
    out.Fill(side * 7, 1, HALL + 2, side * 7, 1, GALLERY - 2, FENCE);  // long tables
    out.Fill(side * 7, 2, HALL + 2, side * 7, 2, GALLERY - 2, Carpet(0));
    out.Fill(side * 6, 1, HALL + 2, side * 6, 1, GALLERY - 2,
             Stairs(ItemId::Spruce_Wood_Stairs, side < 0 ? East : West));
    out.Fill(side * 4, 1, GALLERY - 1, side * 4, EAVES - 1, GALLERY - 1, POST);
    out.Put(side * 4, STOREY - 1, GALLERY, Lantern(true));
    for (int y : {0, STOREY}) {  // doors to the wings
      const int z = y ? GALLERY + 1 : HALL + 2, x = side * WEST;
      out.Fill(x, y + 1, z, x, y + 2, z, AIR), out.Put(x, y + 1, z, Door(side < 0 ? West : East));
      // Makes a way through the furniture as far as the middle of the wing, which is why
      // FurnishWings has to run before this.
      out.Fill(side * (WEST + 1), y + 1, z, side * (WEST + 5), y + 3, z, AIR);
    }
  }
  // A ladder up to the attic, and the chest that is kept there.
  out.Fill(4, STOREY + 1, GALLERY, 4, EAVES, GALLERY, Ladder(South));
  out.Put(-SIDE + 1, EAVES + 1, 11, Chest(East, Loot::WoodlandMansion));
  out.Put(-2, EAVES + 1, 11, Spawner(KitloCore::SpawnTableList::WoodlandMansion));
  for (int x : {-6, -5, 3, 6, 8}) out.Put(x, EAVES + 1, x % 2 ? 9 : 13, x % 2 ? WEB : Plain(ItemId::Hay_Bale));
}

void BuildCellar(Scaffold& out, const Stones& stone) {
  constexpr int SIDE = 9, BACK = NORTH - 1, LOW = -CELLAR;
  out.Fill(-SIDE - 1, LOW, HALL, SIDE + 1, -1, NORTH, stone);
  out.Fill(-SIDE, LOW + 1, HALL + 1, SIDE, -1, BACK, AIR);
  for (int x : {-6, -2, 2, 6}) out.Fill(x, LOW + 1, 10, x, -1, 10, POST);
  // From x -3 to -7 the stair drops from the hall's floor to y -4. The air above the steps opens
  // that floor at x -4 to -6, so laying the floor afterwards would shut the cellar.
  for (int i = 0; i < CELLAR; ++i) {  // stairs to the cellar, under the gallery
    const int x = -3 - i;
    out.Fill(x, -i, BACK - 1, x, -i, BACK, Stairs(ItemId::Cobblestone_Stairs, East));
    out.Fill(x, LOW + 1, BACK - 1, x, -i - 1, BACK, stone), out.Fill(x, 1 - i, BACK - 1, x, 3 - i, BACK, AIR);
  }
  for (int x = 2; x <= 8; x += 2) {  // casks
    out.Fill(x, LOW + 1, HALL + 1, x, LOW + 2, HALL + 1, Plain(ItemId::Wood, 1));
    out.Put(x, LOW + 3, HALL + 1, Slab(ItemId::Wood_Slab, 1));
  }
  out.Put(SIDE, LOW + 1, BACK - 2, Chest(West, Loot::WoodlandMansion));
  out.Put(SIDE - 4, LOW + 1, 12, Spawner(KitloCore::SpawnTableList::WoodlandMansion));
  for (auto [x, z] : {std::pair{-9, 7}, {9, 7}, {0, 15}}) out.Put(x, -1, z, WEB);
}

void FurnishWings(Scaffold& out, Dice& chance) {
  constexpr const Drawing* GROUND[] = {&LIBRARY, &STUDY, &DINING, &KITCHEN, &STUDY, &CHAMBER};
  constexpr const Drawing* UPPER[] = {&BEDROOM, &CHAMBER, &CHAMBER, &CHAMBER, &BEDROOM, &STUDY};
  // Three rooms of nine and two partitions of two add up to the 31 cells between the end walls;
  // the rooms begin at z -15, -4 and 7.
  constexpr int ROOMS[] = {SOUTH + 1, SOUTH + 12, SOUTH + 23}, DEEP = 9;
  const int first = chance.Below(6);
  for (int i = 0; i < 6; ++i) {
    const int side = i < 3 ? -1 : 1, z = ROOMS[i % 3], x = side < 0 ? -EAST + 1 : WEST + 1,
              middle = side * (WEST + EAST) / 2;
    for (int y : {0, STOREY}) {
      // The shift turns the list without using a place twice, so each house has one library, one
      // dining room and one kitchen. The upper list keeps pace: a library always has a bedroom
      // above it.
      const int kind = (i + first) % 6;
      out.Draw(y ? *UPPER[kind] : *GROUND[kind], x, y + 1, z);
      if (i % 3 == 2) continue;
      const int wall = z + DEEP;
      out.Fill(x, y + 1, wall, x + 8, y + STOREY - 1, wall + 1, PLANKS);
      out.Fill(middle, y + 1, wall, middle, y + 2, wall + 1, AIR);
    }
    // Each wing has a way out into the court.
    if (i % 3 == 1) {
      const int out2 = side * WEST;
      out.Fill(out2, 1, z + 4, out2, 2, z + 4, AIR), out.Put(out2, 1, z + 4, Door(side < 0 ? West : East));
      out.Fill(side * (WEST + 1), 1, z + 4, middle, 3, z + 4, AIR);
    }
  }
}

// --- Outside

void BuildCourt(Scaffold& out, Dice& chance) {
  constexpr int SIDE = WEST - 1, MIDDLE = -8;
  const Stones paving{chance, PAVING}, stone{chance, PLINTH};
  for (int z = SOUTH; z < 0; ++z) out.Fill(-1, 0, z, 1, 0, z, paving);
  out.Fill(-SIDE, 0, MIDDLE, SIDE, 0, MIDDLE, paving);
  // A fountain that has not run for long.
  out.Fill(-3, 0, MIDDLE - 3, 3, 0, MIDDLE + 3, paving), out.Fill(-2, 0, MIDDLE - 2, 2, 0, MIDDLE + 2, stone);
  out.Ring(-2, 1, MIDDLE - 2, 2, 1, MIDDLE + 2, stone);
  out.Fill(-1, 1, MIDDLE - 1, 1, 1, MIDDLE + 1, BlockData(ItemId::Flowing_Water, 0));
  out.Fill(0, 1, MIDDLE, 0, 3, MIDDLE, BlockData(ItemId::Cobblestone_Wall, 1)), out.Put(0, 1, MIDDLE, stone);
  out.Put(0, 4, MIDDLE, Pot(2));
  // A wall with a gate towards the forest.
  for (int x = -SIDE; x <= SIDE; ++x) {
    if (std::abs(x) <= 1) continue;
    const bool isPillar = std::abs(x) % 4 == 2;
    out.Fill(x, 0, SOUTH, x, isPillar ? 3 : 1, SOUTH, stone), out.Put(x, 0, SOUTH, stone().Rooted());
    if (!isPillar && chance.Below(5)) out.Put(x, 2, SOUTH, BlockData(ItemId::Iron_Bars, 0));
    if (isPillar) out.Put(x, 4, SOUTH, std::abs(x) == 2 ? Lantern() : Slab(ItemId::Stone_Slab, 3));
  }
  // Bushes have grown over the beds.
  for (int i = 0; i < 40; ++i) {
    const int x = chance.Below(2 * SIDE - 1) - SIDE + 1, z = SOUTH + 2 + chance.Below(14);
    if (std::abs(x) < 4 || out.At(x, 0, z).What != Mark::Use::Leave) continue;
    const int height = 1 + (chance.Below(3) == 0);
    out.Fill(x, 1, z, x, height, z, Hedge(chance.Below(3) ? 5 : 0));
  }
  for (int side : {-1, 1}) {  // and two trees
    const int x = side * 7, z = SOUTH + 4 + chance.Below(3);
    // A flattened ball around y 6. Cells measuring up to 8 are always leaves, those over 11 never,
    // and a fresh roll for each cell between frays the edge: dx 3 at y 6 measures 9 and stays in
    // three of four cases.
    for (int dx = -3; dx <= 3; ++dx)
      for (int dz = -3; dz <= 3; ++dz)
        for (int y = 4; y <= 8; ++y)
          if (dx * dx + dz * dz + 2 * (y - 6) * (y - 6) <= 8 + chance.Below(4)) out.Put(x + dx, y, z + dz, Hedge(5));
    // Comes after the crown, which reaches down to y 4 and would replace the trunk there.
    out.Fill(x, 1, z, x, 5, z, POST);
  }
}

void BuildChimneys(Scaffold& out, const Stones& stone) {
  for (int side : {-1, 1}) {
    const int x = side * (EAST - 3);
    // Starts on the attic's floor and breaks through the tiles to y 19, three above the ridge, so
    // the roof has to be there already.
    out.Fill(x, EAVES + 1, 8, x + 1, EAVES + 9, 9, stone);
    out.Fill(x, EAVES + 10, 8, x + 1, EAVES + 10, 9, Slab(ItemId::Stone_Slab, 3));
  }
}

void Age(Scaffold& out, Dice& chance) {
  for (int x = -EAST; x <= EAST; ++x)
    for (int z = SOUTH; z <= NORTH; ++z)
      for (int y = 1; y < EAVES; ++y) {
        const Mark& here = out.At(x, y, z);
        if (here.Holds(ItemId::Glass_Pane) && chance.Below(5) == 0) out.Put(x, y, z, AIR);
        if (!here.Holds(ItemId::Stained_Clay) && !here.Holds(ItemId::Wood)) continue;
        // Only untouched cells take vines. The rooms were cleared with AIR, which counts as
        // touched, so the growth stays outside. A vine runs down until it meets the ground, a
        // touched cell or a wall that is not whole, and at each cell there is one chance in six
        // that it ends.
        for (auto [dx, dz, wall] : {std::tuple{-1, 0, East}, {1, 0, West}, {0, -1, North}, {0, 1, South}})
          if (out.At(x + dx, y, z + dz).What == Mark::Use::Leave && chance.Below(9) == 0)
            for (int down = y; down > 0 && out.At(x + dx, down, z + dz).What == Mark::Use::Leave &&
                               IsWhole(out.At(x, down, z).Block.ItemId()) && chance.Below(6);
                 --down)
              out.Put(x + dx, down, z + dz, Vines(wall));
      }
}

}  // namespace

void PlanMansion(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  Dice& chance = setting.Chance;
  const Stones plinth{chance, PLINTH};
  constexpr int REACH = EAST + 1;
  Scaffold house(REACH, CELLAR, 32);
  BuildCourt(house, chance);
  for (int y : {0, STOREY}) {
    BuildStorey(house, -EAST, SOUTH, -WEST, NORTH, y, plinth), BuildStorey(house, WEST, SOUTH, EAST, NORTH, y, plinth);
    // Laid after the wings, so that the hall's own row of posts and panes holds on the walls they
    // share at x 12 and -12.
    BuildStorey(house, -WEST, HALL, WEST, NORTH, y, plinth);
  }
  BuildRoof(house, chance);
  BuildTower(house, plinth);
  BuildChimneys(house, plinth);
  BuildCellar(house, plinth);
  FurnishWings(house, chance);
  BuildHall(house);
  Age(house, chance);
  const int turns = chance.Below(4);
  plan.Level(site.X - REACH, site.Z - REACH, site.X + REACH, site.Z + REACH, site.Y);
  house.AddTo(plan, site.X, site.Y, site.Z, turns);
}

}  // namespace Qel::Native
