// A keep that has sunk into the ground with all that was kept there. Where the land above is dry, a broken stair turret
// still leads down to its gate.
#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

using Loot = KitloCore::LootTableList;

// The library's air runs to z 25, so a reach of 28 leaves three cells beyond it. The turret, with
// 4 cells on each side of -24, ends exactly at -28.
constexpr int REACH = 28, DEPTH = 5, HEIGHT = 9, TURRET = -24;  // the turret lies to the south

constexpr Mark BRICK = Plain(ItemId::Stone_Bricks), CARVED = Plain(ItemId::Stone_Bricks, 3),
               WATER = BlockData(ItemId::Flowing_Water, 0), BARS = BlockData(ItemId::Iron_Bars, 0),
               WEB = Plain(ItemId::Cobweb), OAK = BlockData(ItemId::Oak_Fence, 1);
// Entries repeat to weigh the draw: where each is as likely as the next, half the stones are
// plain, a third have the value 1 and a sixth the value 2.
constexpr Mark BRICKS[] = {BRICK,
                           BRICK,
                           BRICK,
                           Plain(ItemId::Stone_Bricks, 1),
                           Plain(ItemId::Stone_Bricks, 1),
                           Plain(ItemId::Stone_Bricks, 2)};

// A room or a passage, with a vault that springs from its longer walls.
void Hollow(Scaffold& out, int x, int z, int toX, int toZ, int height) {
  out.Fill(x, 1, z, toX, height, toZ, AIR);
  // A space with a side of three cells or fewer, such as a passage from -1 to 1, gets no vault.
  // The stairs below replace the top layer of the air just cut, along the west and east walls, so
  // the middle keeps its full height.
  if (toX - x < 3 || toZ - z < 3) return;
  for (int i = z; i <= toZ; ++i)
    out.Put(x, height, i, Stairs(ItemId::Stone_Brick_Stairs, West, true)),
        out.Put(toX, height, i, Stairs(ItemId::Stone_Brick_Stairs, East, true));
}

void Pillar(Scaffold& out, int x, int z, int height) {
  out.Fill(x, 1, z, x, height, z, BRICK);
  out.Put(x, 1, z, CARVED), out.Put(x, height - 1, z, CARVED);
}

void BuildGateHall(Scaffold& out) {
  constexpr int SOUTH = -18, NORTH = -7;
  for (int z = SOUTH + 2; z <= NORTH; z += 4)
    for (int x : {-4, 4}) {
      Pillar(out, x, z, 7);
      out.Put(x < 0 ? x + 1 : x - 1, 3, z, Torch(x < 0 ? West : East));
    }
  // The gate is down, but for two bars that have rusted away.
  for (int x = -2; x <= 2; ++x)
    for (int y = 1; y <= 4; ++y)
      if (std::abs(x) > 0 || y > 3) out.Put(x, y, NORTH + 1, BARS);
  for (int x : {-3, 3}) out.Fill(x, 1, NORTH + 1, x, 6, NORTH + 1, CARVED);
  for (int z = SOUTH; z <= NORTH; ++z) out.Put(0, 1, z, Carpet(14));
  out.Put(6, 1, SOUTH, Chest(West, Loot::Stronghold));
  out.Put(-6, 1, SOUTH, Plain(ItemId::Hay_Bale)), out.Put(-6, 1, SOUTH + 1, OAK);
}

void BuildCistern(Scaffold& out, Dice& chance) {
  constexpr int SOUTH = -2, NORTH = 8, SIDE = 5;
  // The floor around the basin is at 0, so the water stops one cell lower and the bridges get that
  // layer to themselves. PlanStronghold had filled it with water too; here it turns to air.
  out.Fill(-SIDE, -3, SOUTH, SIDE, -1, NORTH, WATER), out.Fill(-SIDE, 0, SOUTH, SIDE, 0, NORTH, AIR);
  for (int x : {-3, 3})
    for (int z : {SOUTH + 2, NORTH - 2}) {
      out.Fill(x, -3, z, x, 8, z, BRICK), out.Put(x, 4, z, CARVED);
      if (chance.Below(3)) out.Put(x < 0 ? x + 1 : x - 1, 3, z, Torch(x < 0 ? West : East));
    }
  for (int x = -SIDE; x <= SIDE; ++x) out.Put(x, 0, 3, Slab(ItemId::Stone_Slab, 5, true));  // a narrow bridge
  for (int z = SOUTH; z <= NORTH; ++z) out.Put(0, 0, z, Slab(ItemId::Stone_Slab, 5, true));
  for (int i = 5 + chance.Below(4); i > 0; --i) {
    const int x = chance.Below(2 * SIDE + 1) - SIDE, z = SOUTH + chance.Below(NORTH - SOUTH + 1);
    // There are five to eight throws, but fewer sponges may appear: a throw that hits a pillar or
    // an earlier sponge finds no water and is lost.
    if (out.At(x, -3, z) == WATER) out.Put(x, -3, z, Plain(ItemId::Sponge, 1));
  }
}

void BuildBarracks(Scaffold& out) {
  constexpr int WEST_WALL = -23, EAST_WALL = -12;
  for (int z = -3; z <= 9; z += 3) {
    if (z == 3) continue;  // the way in
    out.Put(WEST_WALL + 1, 1, z, Bed(West, 14)), out.Put(WEST_WALL, 1, z + 1, Slab(ItemId::Wood_Slab, 1, true));
    if (z != 6) out.Put(EAST_WALL - 1, 1, z, Bed(East, 14));
  }
  out.Fill(-18, 1, -1, -17, 1, 1, OAK), out.Fill(-18, 2, -1, -17, 2, 1, Carpet(12));
  for (int z = -1; z <= 1; ++z)
    out.Put(-19, 1, z, Stairs(ItemId::Spruce_Wood_Stairs, West)),
        out.Put(-16, 1, z, Stairs(ItemId::Spruce_Wood_Stairs, East));
  out.Put(-17, 1, 9, Chest(South, Loot::Stronghold));
  out.Put(-20, 1, 9, Plain(ItemId::Anvil)), out.Put(-14, 1, 9, Plain(ItemId::Crafting_Table));
  out.Put(-15, 1, 9, Facing(ItemId::Furnace, South));
  out.Put(WEST_WALL, 3, 3, Torch(West));
}

// Iron doors open by plates, one on each side.
void BuildCells(Scaffold& out, Dice& chance) {
  constexpr int NEAR = 2, FAR = 4;  // the plates in the passage
  const int treasure = chance.Below(3), nest = chance.Below(3);
  for (int i = 0; i < 3; ++i) {
    const int x = 13 + 4 * i;
    for (int side : {-1, 1}) {
      // On the south side the wall is at 1 and the back at -2, on the north side at 5 and 8, so
      // cells are three deep. With steps of 4 in x, one cell of wall stays between neighbours.
      const int wall = side < 0 ? NEAR - 1 : FAR + 1, back = wall + 3 * side;
      out.Fill(x - 1, 1, wall + side, x + 1, 3, back, AIR);
      // The front is closed with brick first, then the window and the doorway are cut into it.
      // Iron doors do not open by hand, so without a plate on both sides of the wall nobody could
      // get in or out.
      out.Fill(x - 1, 1, wall, x + 1, 3, wall, BRICK);
      out.Put(x + 1, 2, wall, BARS);
      out.Fill(x, 1, wall, x, 2, wall, AIR), out.Put(x, 1, wall, Door(side < 0 ? South : North, ItemId::Iron_Door));
      for (int z : {wall - 1, wall + 1}) out.Put(x, 1, z, Plate(ItemId::Stone_Pressure_Plate));
      if (side < 0 && i == treasure)
        out.Put(x, 1, back, Chest(North, Loot::Stronghold));
      else if (side > 0 && i == nest)
        out.Put(x, 1, back, Spawner(KitloCore::SpawnTableList::Stronghold));
      else
        out.Put(x - 1, 0, back, BRICK), out.Put(x - 1, 1, back, chance.Below(2) ? Plain(ItemId::Hay_Bale) : WEB);
    }
  }
}

void BuildLibrary(Scaffold& out, Dice& chance) {
  constexpr int SOUTH = 14, NORTH = 25;
  for (int x : {-7, -4, 4, 7})
    for (int z = SOUTH + 1; z < NORTH; ++z)
      if (z != 19 && z != 20)
        for (int y = 1; y <= 4; ++y) out.Put(x, y, z, chance.Below(14) == 0 ? WEB : Plain(ItemId::Bookshelf));
  out.Fill(-2, 1, NORTH - 2, 2, 1, NORTH, CARVED),
      out.Fill(-2, 1, NORTH - 3, 2, 1, NORTH - 3, Stairs(ItemId::Stone_Brick_Stairs, North));
  out.Put(0, 2, NORTH, Chest(South, Loot::Stronghold)), out.Put(-2, 2, NORTH, Lantern()),
      out.Put(2, 2, NORTH, Lantern());
  out.Fill(-1, 1, SOUTH + 4, 1, 1, SOUTH + 5, OAK), out.Fill(-1, 2, SOUTH + 4, 1, 2, SOUTH + 5, Carpet(13));
  for (int z = SOUTH; z < NORTH - 3; ++z)
    if (z < SOUTH + 3 || z > SOUTH + 6) out.Put(0, 1, z, Carpet(14));
  out.Put(5, 1, SOUTH + 2, Spawner(KitloCore::SpawnTableList::Stronghold));
}

// The ruin of the turret above the ground: highest at one corner, and crumbling away from there.
void BuildRuin(Scaffold& out, int ground, Dice& chance, const Stones& stone) {
  constexpr int SIDE = 4, STOREY = 5;
  const int highest = 11 + chance.Below(4), corner = chance.Below(4);
  for (int x = -SIDE; x <= SIDE; ++x)
    for (int z = -SIDE; z <= SIDE; ++z) {
      // The distance stays squared to spare the root. Above 25 only the four corners drop out, up
      // to 13 is inside, and the wall is what lies between: 3 by 2 gives 13 and is inside, 3 by 3
      // gives 18 and is wall.
      const int away = x * x + z * z, across = std::max(std::abs(x), std::abs(z));
      if (away > SIDE * SIDE + 9) continue;
      // The middle three by three cells are left alone, here and where the inside is cleared,
      // because the winding stair already stands in them.
      if (across > 1) out.Put(x, ground, z, stone().Rooted());
      const int toCorner = std::abs(x - (corner & 1 ? SIDE : -SIDE)) + std::abs(z - (corner & 2 ? SIDE : -SIDE));
      const int least = chance.Below(2);  // thrown first: compilers differ in the order of a call's arguments
      // With a highest of 11, a wall cell one step from the chosen corner gets 9 to 11 stones.
      // Near the opposite corner the difference is below zero, and `least` decides between no
      // stone and one.
      const int height = std::max(highest - toCorner + chance.Below(3) - 1, least);
      if (away <= 13) {  // inside: the edge of a floor that has fallen in
        if (across > 1) out.Fill(x, ground + 1, z, x, ground + 3, z, AIR);
        if (across == 3 && toCorner < 5) out.Put(x, ground + STOREY, z, Plain(ItemId::Wooden_Planks, 1));
        continue;
      }
      if (height > 0) out.Fill(x, ground + 1, z, x, ground + height, z, stone);
      // The slit takes the cells 6 and 7 above the ground, so only walls of 9 or more have one and
      // keep two stones over it.
      const bool isSlit = (x == 0 || z == 0) && height > STOREY + 3;
      if (isSlit) out.Fill(x, ground + STOREY + 1, z, x, ground + STOREY + 2, z, AIR);
      // Walls of three or less get no slab: the arches cut away the lowest three cells, and a slab
      // needs the fourth stone beneath it.
      if (height > 3 && chance.Below(3) == 0) out.Put(x, ground + height + 1, z, Slab(ItemId::Stone_Slab, 5));
    }
  for (int side : {-SIDE, SIDE}) {  // arches on all sides
    out.Fill(-1, ground + 1, side, 1, ground + 3, side, AIR), out.Fill(side, ground + 1, -1, side, ground + 3, 1, AIR);
  }
}

}  // namespace

void PlanStronghold(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  Dice& chance = setting.Chance;
  const Stones stone{chance, BRICKS};

  Scaffold keep(REACH, DEPTH, HEIGHT);
  // Rooms and passages touch without a gap, as at -19 and -18 here, so no doorways have to be cut.
  // The Build functions repeat these bounds in their own constants; change both together.
  Hollow(keep, -1, TURRET + 3, 1, -19, 3);  // from the turret to the gate
  Hollow(keep, -6, -18, 6, -7, 7);          // gate hall
  Hollow(keep, -2, -6, 2, -5, 4);
  Hollow(keep, -8, -4, 8, 10, 8);  // cistern
  Hollow(keep, -1, 11, 1, 13, 4);
  Hollow(keep, -7, 14, 7, 25, 6);  // library
  Hollow(keep, -11, 2, -9, 4, 3);
  Hollow(keep, -23, -3, -12, 9, 5);  // barracks
  Hollow(keep, 9, 2, 23, 4, 4);      // cells
  keep.Fill(-8, 0, -4, 8, 0, 10, stone), keep.Fill(-5, -3, -2, 5, 0, 8, WATER);
  keep.Line(stone);
  BuildGateHall(keep), BuildCistern(keep, chance), BuildBarracks(keep), BuildLibrary(keep, chance);
  BuildCells(keep, chance);
  // The cells were cut after the first call, so this second one is what takes them in.
  keep.Line(stone);

  // The side on which the turret comes out of the driest ground.
  constexpr int X[] = {0, TURRET, 0, -TURRET}, Z[] = {TURRET, 0, -TURRET, 0};
  int turns = chance.Below(4);
  // Tries the sides clockwise from a random one. After four wet ones `turns` is back at its start:
  // the keep is added all the same, and the check below leaves out the turret.
  for (int i = 0; i < 4 && !setting.IsDry(site.X + X[turns], site.Z + Z[turns], 6); ++i) turns = (turns + 1) & 3;
  keep.AddTo(plan, site.X, site.Y, site.Z, turns);
  const int x = site.X + X[turns], z = site.Z + Z[turns];
  if (!setting.IsDry(x, z, 6)) return;
  const int ground = setting.Height(x, z) - site.Y;
  Scaffold turret(4, 0, ground + 18);
  turret.BuildWindingStair(ground, stone, ItemId::Stone_Brick_Stairs);
  BuildRuin(turret, ground, chance, stone);
  // Before the turn this is z -22 of the keep, next to the passage that starts at -21. The turret
  // needs the same turn as the keep, or this opening would face solid ground.
  turret.Fill(-1, 1, 2, 1, 3, 2, AIR);
  plan.Level(x - 4, z - 4, x + 4, z + 4, ground + site.Y);
  turret.AddTo(plan, x, site.Y, z, turns);
}

}  // namespace Qel::Native
