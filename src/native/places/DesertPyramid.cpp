// A pyramid that the dunes have half swallowed. A ramp winds down from its hall to a burial chamber.
#include <tuple>

#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

// HALF is the reach of the lowest layer, y = -SUNK, and each layer above is one narrower, so the
// slopes meet at y = 18 - 3 = 15, the TIP.
constexpr int HALF = 18, SUNK = 3, TIP = HALF - SUNK, DEPTH = 15;
constexpr int SMOOTH = 7, ROUGH = 5, CARVED = 6;  // slopes of sandstone
constexpr int BLUE = 11, ORANGE = 1, YELLOW = 4;

constexpr Mark SANDSTONE = Plain(ItemId::Sandstone), CHISELED = Plain(ItemId::Sandstone, 1),
               POLISHED = Plain(ItemId::Sandstone, 2), BLUE_CLAY = Plain(ItemId::Stained_Clay, BLUE),
               ORANGE_CLAY = Plain(ItemId::Stained_Clay, ORANGE);
constexpr Mark WALLS[] = {POLISHED, POLISHED, POLISHED, SANDSTONE};

// One row of the pyramid's smooth side.
Mark Casing(int y, Direction climbs, bool isCorner, Dice& chance) {
  ItemId id = ItemId::SlopeSpecial;
  int decor = y == 5 || y == 7 ? CARVED : chance.Below(4) == 0 ? ROUGH : SMOOTH;
  if (y == 6) id = ItemId::SlopeStainedClay, decor = ORANGE;
  if (y > TIP - 4) id = ItemId::SlopeConcrete, decor = YELLOW;
  return isCorner ? RampCorner(id, climbs, false, decor) : Ramp(id, climbs, decor);
}

void BuildSides(Scaffold& out, Dice& chance) {
  for (int y = -SUNK; y < TIP; ++y) {
    // 18 at y = -3, 15 at y = 0 and 1 at y = 14. The core fills up to r - 1 and the slopes lie on
    // r, climbing inwards.
    const int r = HALF - SUNK - y;
    out.Fill(1 - r, y, 1 - r, r - 1, y, r - 1, SANDSTONE);
    for (int i = 1 - r; i < r; ++i) {
      out.Put(i, y, -r, Casing(y, North, false, chance)), out.Put(i, y, r, Casing(y, South, false, chance));
      out.Put(-r, y, i, Casing(y, East, false, chance)), out.Put(r, y, i, Casing(y, West, false, chance));
    }
    out.Put(-r, y, -r, Casing(y, North, true, chance)), out.Put(r, y, -r, Casing(y, West, true, chance));
    out.Put(r, y, r, Casing(y, South, true, chance)), out.Put(-r, y, r, Casing(y, East, true, chance));
  }
  out.Put(0, TIP, 0, Plain(ItemId::Block_of_Gold));

  // Where the casing has come off, the steps of the core show.
  for (int wounds = 2 + chance.Below(3); wounds > 0; --wounds) {
    // The sides count from north through east and south to west, and `along` runs from -r to r -
    // 1. A hole too near the gate is dropped without a new throw, so fewer than the 2 to 4 drawn
    // may appear.
    const int y = chance.Below(9), r = HALF - SUNK - y, side = chance.Below(4), along = chance.Below(2 * r) - r;
    const int x = side == 0 ? along : side == 1 ? r : side == 2 ? along : -r;
    const int z = side == 0 ? r : side == 2 ? -r : along, size = 2 + chance.Below(3);
    if (side == 2 && std::abs(x) < 10) continue;  // the gate
    // Of the cells in the ball only sandstone slopes are taken away. The test by item spares the
    // core behind them, the orange row and the yellow top.
    for (int dy = -size; dy <= size; ++dy)
      for (int dx = -size; dx <= size; ++dx)
        for (int dz = -size; dz <= size; ++dz)
          if (dx * dx + dy * dy + dz * dz <= size * size + 1 && y + dy > -SUNK && y + dy < TIP - 4 &&
              out.At(x + dx, y + dy, z + dz).Block.ItemId() == ItemId::SlopeSpecial)
            out.Put(x + dx, y + dy, z + dz, LEAVE);
  }
}

void BuildGate(Scaffold& out, Dice& chance) {
  const Stones wall{chance, WALLS};
  constexpr int FRONT = -17;
  out.Fill(-2, 1, FRONT - 1, 2, 6, FRONT, AIR);
  out.Fill(-3, 0, FRONT - 1, 3, 0, -6, POLISHED.Rooted());
  for (int side : {-1, 1}) {  // two towers
    out.Fill(side * 3, 0, FRONT, side * 6, 8, -11, wall);
    out.Fill(side * 3, -SUNK, FRONT, side * 6, -SUNK, -11, SANDSTONE.Rooted());
    out.Fill(side * 3, 6, FRONT, side * 6, 6, -11, BLUE_CLAY);
    out.Fill(side * 3, 3, FRONT, side * 3, 3, -11, wall);
    out.Fill(side * 4, 2, FRONT, side * 5, 4, FRONT, ORANGE_CLAY);
    out.Put(side * 4, 3, FRONT, CHISELED), out.Put(side * 5, 3, FRONT, CHISELED);
    out.Fill(side * 3, 9, FRONT, side * 6, 9, -11, Slab(ItemId::Stone_Slab, 1));
    out.Fill(side * 4, 9, FRONT + 1, side * 5, 9, -12, CHISELED);
  }
  out.Fill(-2, 5, FRONT + 1, 2, 7, -11, wall);
  out.Fill(-2, 6, FRONT + 1, 2, 6, FRONT + 1, BLUE_CLAY);
  out.Fill(0, 6, FRONT + 1, 0, 6, FRONT + 1, Plain(ItemId::Stained_Clay, YELLOW));
  out.Fill(-2, 8, FRONT + 1, 2, 8, -11, Slab(ItemId::Stone_Slab, 1));
  out.Fill(-1, 1, FRONT + 1, 1, 4, -6, AIR);
  out.Fill(-2, 1, FRONT + 1, -2, 4, -11, wall), out.Fill(2, 1, FRONT + 1, 2, 4, -11, wall);
  for (int x : {-1, 1}) out.Put(x, 4, FRONT + 1, Stairs(ItemId::Sandstone_Stairs, x < 0 ? West : East, true));
}

void BuildHall(Scaffold& out, Dice& chance) {
  constexpr int SIDE = 6;
  // At y = 6 the core reaches 8 and the slopes lie on 9, so the hall's wall at 7 has one layer of
  // core behind it. A hall two blocks wider or higher would break through the slopes.
  out.Fill(-SIDE, 1, -SIDE, SIDE, 6, SIDE, AIR);
  out.Ring(-SIDE - 1, 1, -SIDE - 1, SIDE + 1, 6, SIDE + 1, Stones{chance, WALLS});
  out.Ring(-SIDE - 1, 3, -SIDE - 1, SIDE + 1, 3, SIDE + 1, ORANGE_CLAY);
  out.Ring(-SIDE - 1, 4, -SIDE - 1, SIDE + 1, 4, SIDE + 1, BLUE_CLAY);
  // The wall just set by Ring has closed the gate's passage at this z, so the opening is cut
  // again, three wide and four high as before.
  out.Fill(-1, 1, -SIDE - 1, 1, 4, -SIDE - 1, AIR);
  for (int x = -SIDE; x <= SIDE; ++x)
    for (int z = -SIDE; z <= SIDE; ++z) {
      // An odd negative sum leaves -1, which still counts as true, so the chequered pattern holds
      // on all sides of the middle: x = -6, z = 1 gives -5 % 2 = -1, POLISHED.
      const bool isStar = std::abs(x) + std::abs(z) == 3 || (x == 0 && z == 0);
      out.Put(x, 0, z, isStar ? BLUE_CLAY : (x + z) % 2 ? POLISHED : SANDSTONE);
    }
  for (int x : {-3, 2})
    for (int z : {-3, 3}) {
      out.Fill(x, 1, z, x, 6, z, POLISHED);
      out.Put(x, 1, z, CHISELED), out.Put(x, 5, z, CHISELED);
      for (auto [dx, dz, climbs] : {std::tuple{-1, 0, East}, {1, 0, West}, {0, -1, North}, {0, 1, South}})
        out.Put(x + dx, 6, z + dz, Stairs(ItemId::Sandstone_Stairs, climbs, true));
    }
  // A seated king against the far wall, in three colours.
  out.Fill(-1, 1, 5, 0, 1, 6, CHISELED);
  out.Fill(-1, 2, 6, 0, 3, 6, ORANGE_CLAY);
  out.Fill(-1, 4, 6, 0, 4, 6, Plain(ItemId::Stained_Clay, YELLOW));
  out.Put(-2, 1, 6, Stairs(ItemId::Sandstone_Stairs, East)), out.Put(1, 1, 6, Stairs(ItemId::Sandstone_Stairs, West));
  out.Fill(-6, 1, 6, -6, 1, 6, Pot()), out.Put(-6, 1, -6, Plain(ItemId::Cobweb));
  for (int i = 0; i < 5; ++i) {  // the dunes have found their way in
    // x falls between -6 and 1, z between -6 and -2. Leaving out -1 to 1 keeps the way in from the
    // door clear, and the test for AIR spares the cobweb and the pillar.
    const int x = chance.Below(8) - 6, z = chance.Below(5) - 6;
    if (std::abs(x) > 1 && out.At(x, 1, z) == AIR) out.Put(x, 1, z, Plain(ItemId::Sand));
  }
}

// A ramp down along the east side, then along the north side.
void BuildRamp(Scaffold& out) {
  // Each step sinks one block. The first leg leads north from z = -3 to 3 and y = 0 to -6, the
  // second west from x = 3 to -3 and y = -7 to -13. The landing at its foot is hollow from y =
  // -13, just above the chamber's FLOOR of -14, so STEPS and FLOOR have to change together.
  constexpr int NEAR = 4, FAR = 5, STEPS = 7, FIRST = -3;
  for (int i = 0; i < STEPS; ++i) {
    out.Fill(NEAR, 1 - i, FIRST + i, FAR, std::min(4 - i, 0), FIRST + i, AIR);
    out.Fill(NEAR, -i, FIRST + i, FAR, -i, FIRST + i, Ramp(ItemId::SlopeSpecial, South, SMOOTH));
    out.Fill(-FIRST - i, 1 - STEPS - i, NEAR, -FIRST - i, 4 - STEPS - i, FAR, AIR);
    out.Fill(-FIRST - i, -STEPS - i, NEAR, -FIRST - i, -STEPS - i, FAR, Ramp(ItemId::SlopeSpecial, East, SMOOTH));
  }
  out.Fill(NEAR, 1 - STEPS, NEAR, FAR, 4 - STEPS, FAR, AIR);
  out.Fill(-FAR, 1 - 2 * STEPS, NEAR, -NEAR, 4 - 2 * STEPS, FAR, AIR);
}

void BuildChamber(Scaffold& out, Dice& chance) {
  constexpr int FLOOR = -14, TOP = -9, SOUTH = -7, NORTH = 2, SIDE = 6;
  const auto loot = KitloCore::LootTableList::DesertPyramid;
  out.Fill(-SIDE, FLOOR + 1, SOUTH, SIDE, TOP, NORTH, AIR);
  out.Fill(-5, FLOOR + 1, 3, -4, FLOOR + 3, 3, AIR);  // the door
  for (int x = -SIDE; x <= SIDE; ++x)
    for (int z = SOUTH; z <= NORTH; ++z)
      out.Put(x, FLOOR, z, std::abs(x) == 3 || z == SOUTH + 2 || z == 0 ? BLUE_CLAY : POLISHED);
  for (int x : {-3, 3})
    for (int z : {SOUTH + 2, 0}) {
      out.Fill(x, FLOOR + 1, z, x, TOP, z, POLISHED);
      out.Put(x, FLOOR + 1, z, CHISELED), out.Put(x, TOP, z, CHISELED), out.Put(x, TOP - 2, z, ORANGE_CLAY);
    }

  // The coffin on its steps.
  out.Ring(-2, FLOOR + 1, -4, 2, FLOOR + 1, -1, Slab(ItemId::Stone_Slab, 1));
  out.Fill(-1, FLOOR + 1, -3, 1, FLOOR + 1, -2, POLISHED);
  out.Fill(-1, FLOOR + 2, -3, 1, FLOOR + 2, -2, Plain(ItemId::Stained_Clay, YELLOW));
  out.Put(1, FLOOR + 2, -3, BLUE_CLAY), out.Put(1, FLOOR + 2, -2, BLUE_CLAY);
  out.Put(-1, FLOOR + 3, -3, Slab(ItemId::Stone_Slab, 1)), out.Put(-1, FLOOR + 3, -2, Slab(ItemId::Stone_Slab, 1));

  out.Fill(SIDE + 1, FLOOR + 1, -3, SIDE + 1, FLOOR + 3, -1, AIR);
  out.Put(SIDE + 1, FLOOR + 1, -2, Chest(West, loot));
  if (chance.Below(2)) {
    out.Fill(-SIDE - 1, FLOOR + 1, -3, -SIDE - 1, FLOOR + 3, -1, AIR);
    out.Put(-SIDE - 1, FLOOR + 1, -2, Chest(East, loot));
  }
  out.Put(SIDE - 1, FLOOR + 1, SOUTH + 1, CHISELED);
  out.Put(SIDE - 1, FLOOR + 2, SOUTH + 1, Spawner(KitloCore::SpawnTableList::DesertPyramid));

  // The treasure that nobody should touch: whoever steps on the plate wakes the dispenser in the wall.
  constexpr int PLATE = SOUTH - 2;
  // A dead end leading south from the chamber, with the chest at its far end. The straight way
  // down the middle crosses the plate at z = -9; the wire at x = 1 lies between it and the
  // dispenser at x = 2, outside the hollow.
  out.Fill(-1, FLOOR + 1, SOUTH - 4, 1, FLOOR + 3, SOUTH - 1, AIR);
  out.Fill(-1, FLOOR, SOUTH - 4, 1, FLOOR, SOUTH - 1, ORANGE_CLAY);
  out.Put(0, FLOOR + 1, SOUTH - 4, Chest(North, loot));
  out.Put(0, FLOOR + 1, PLATE, Plate(ItemId::Stone_Pressure_Plate));
  out.Put(1, FLOOR + 1, PLATE, Wire(ToWest));
  out.Put(2, FLOOR + 1, PLATE, Dispenser(West, 2));
}

}  // namespace

void PlanDesertPyramid(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  // The gate looks to where the sand is lowest.
  constexpr int X[] = {0, -1, 0, 1}, Z[] = {-1, 0, 1, 0}, AWAY = HALF - 1;
  // Only a lower height replaces the choice, so the first of equals wins. The order south, west,
  // north, east has to agree with the way AddTo turns the parts, because the gate is built to the
  // south.
  int turns = 0, ground = 1000;
  for (int i = 0; i < 4; ++i)
    if (const int y = setting.Height(site.X + X[i] * AWAY, site.Z + Z[i] * AWAY); y < ground) turns = i, ground = y;

  // The order counts: the gate cuts into the finished sides, and the hall overwrites the inner end
  // of the passage. All parts draw from the same dice, so one throw more or less shifts every
  // later one.
  Scaffold pyramid(HALF, SUNK, TIP);
  BuildSides(pyramid, setting.Chance);
  BuildGate(pyramid, setting.Chance);
  BuildHall(pyramid, setting.Chance);
  Scaffold crypt(HALF, DEPTH, 0);
  BuildRamp(crypt);
  BuildChamber(crypt, setting.Chance);
  crypt.Line(Stones{setting.Chance, WALLS});

  // The way to the gate stays free of sand.
  const int x = site.X + X[turns] * (HALF + 1), z = site.Z + Z[turns] * (HALF + 1);
  plan.Level(x - 2, z - 2, x + 2, z + 2, ground);
  // Both parts set cells at y = 0, where the ramp starts in the hall's floor, so the crypt follows
  // the pyramid.
  for (const Scaffold* part : {&pyramid, &crypt}) part->AddTo(plan, site.X, ground, site.Z, turns);
}

}  // namespace Qel::Native
