// Overgrown terraces with a shrine on top. From there a stair leads down between its traps.
#include <tuple>

#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

// Ground is y 0. DEPTH reaches one layer below the maze's floor at -3, and ABOVE is the height of
// the topmost stone, the tip of the comb at TOP + 9; if the shrine grows, ABOVE has to follow.
constexpr int HALF = 12, TERRACE = 3, INSET = 3, TOP = 9, FLOOR = -3, DEPTH = 4, ABOVE = 18;

constexpr Mark STONES[] = {Plain(ItemId::Moss_Stone),      Plain(ItemId::Moss_Stone),
                           Plain(ItemId::Cobblestone),     Plain(ItemId::Stone_Bricks, 1),
                           Plain(ItemId::Stone_Bricks, 1), Plain(ItemId::Stone_Bricks, 2)};
constexpr Mark CARVED = Plain(ItemId::Stone_Bricks, 3);

// Below y 1 the clamp keeps the foundation as wide as the first terrace. At y 7 the division gives
// 6 / 3 = 2, so the half width is 12 - 3 * 2 = 6.
int HalfAt(int y) { return HALF - INSET * (std::max(y - 1, 0) / TERRACE); }  // three terraces: y 1 to 3, 4 to 6, 7 to 9

void BuildTerraces(Scaffold& out, const Stones& stone) {
  for (int y = -DEPTH; y <= TOP; ++y) {
    const int half = HalfAt(y);
    out.Fill(-half, y, -half, half, y, half, stone);
    if (y > 0 && y % TERRACE == 0)  // a rim of carved stone
      for (int i = -half; i <= half; ++i)
        for (int side : {-half, half}) {
          // The half widths 12, 9 and 6 all divide by 3, so a carved stone lands on each corner.
          if (i % 3 == 0) out.Put(i, y, side, CARVED), out.Put(side, y, i, CARVED);
        }
  }
  // The channel that once carried rain to the fields still holds some.
  constexpr int CHANNEL = HALF - 1;
  out.Ring(-CHANNEL, TERRACE, -CHANNEL, CHANNEL, TERRACE, CHANNEL, BlockData(ItemId::Flowing_Water, 0));
  // The front stair crosses the channel here, so stone replaces the water from x -3 to 3.
  for (int x = -3; x <= 3; ++x) out.Fill(x, 0, -HALF, x, TERRACE, -HALF + INSET, stone);
}

void BuildOuterStair(Scaffold& out, const Stones& stone) {
  for (int i = 0; i < TOP; ++i) {
    // Starts one cell outside the top terrace and goes one down and one out per step: y 9 at z -7,
    // y 1 at z -15. That last z is also the edge of the scaffold.
    const int y = TOP - i, z = -HalfAt(TOP) - 1 - i;
    out.Fill(-2, 0, z, 2, y - 1, z, stone);
    out.Fill(-2, y, z, 2, y, z, Stairs(i % 4 == 1 ? ItemId::Cobblestone_Stairs : ItemId::MossStone_Stairs, North));
    for (int x : {-3, 3}) out.Fill(x, 0, z, x, y, z, stone);
    out.Fill(-2, y + 1, z, 2, y + 4, z, AIR);
  }
  for (int x : {-3, 3}) {  // a guardian on each side of the foot
    const int z = -HalfAt(TOP) - TOP;
    out.Fill(x, 0, z, x, 2, z, CARVED), out.Put(x, 3, z, Facing(ItemId::Pumpkin, South));
  }
}

void BuildShrine(Scaffold& out, const Stones& stone) {
  constexpr int SIDE = 4, WALL = TOP + 1, ROOF = TOP + 5;
  out.Fill(-SIDE, WALL, -SIDE, SIDE, ROOF - 1, SIDE, AIR);
  out.Ring(-SIDE, WALL, -SIDE, SIDE, ROOF - 1, SIDE, stone);
  for (int x : {-SIDE, SIDE})
    for (int z : {-SIDE, SIDE}) out.Fill(x, WALL, z, x, ROOF - 1, z, CARVED);
  out.Fill(-1, WALL, -SIDE, 1, WALL + 2, -SIDE, AIR);
  for (int side : {-SIDE, SIDE}) out.Fill(side, WALL + 1, -1, side, WALL + 1, 1, AIR);
  out.Fill(0, WALL + 1, SIDE, 0, WALL + 2, SIDE, AIR);
  for (int i = -SIDE - 1; i <= SIDE + 1; ++i) {  // the roof stands out on all sides
    const ItemId stairs = ItemId::MossStone_Stairs;
    out.Put(i, ROOF, -SIDE - 1, Stairs(stairs, North)), out.Put(i, ROOF, SIDE + 1, Stairs(stairs, South));
    out.Put(-SIDE - 1, ROOF, i, Stairs(stairs, East)), out.Put(SIDE + 1, ROOF, i, Stairs(stairs, West));
  }
  out.Fill(-SIDE, ROOF, -SIDE, SIDE, ROOF, SIDE, stone);
  out.Fill(-2, ROOF + 1, -1, 2, ROOF + 1, 1, stone);
  out.Fill(-2, ROOF + 2, 0, 2, ROOF + 3, 0, CARVED);  // the roof's comb
  out.Put(-1, ROOF + 2, 0, AIR), out.Put(1, ROOF + 2, 0, AIR), out.Put(0, ROOF + 4, 0, CARVED);
}

void BuildInnerStair(Scaffold& out) {
  // Twelve steps, from y 9 at z 2 to y -2 at z -9. The outer stair is filled down to y 0 over the
  // last three of them, so cutting this one first would see it filled up again.
  for (int i = 0; i <= TOP - FLOOR - 1; ++i) {
    const int y = TOP - i, z = 2 - i;
    out.Fill(-1, y, z, 1, y, z, Stairs(ItemId::Cobblestone_Stairs, North));
    out.Fill(-1, y + 1, z, 1, y + 3, z, AIR);
  }
}

// A trap: whoever steps on the plate closes the line of redstone to the dispenser in the wall. It runs from the plate
// towards `side`; what is shot comes back along it.
void SetTrap(Scaffold& out, int x, int z, Direction side) {
  // North is towards positive z. The wire lies one cell from the plate and the dispenser two, so
  // the plate belongs in the middle of a passage three wide for the dispenser to end up in its
  // wall: plate at x 9, wire at 10, dispenser at 11.
  const int dx = side == East ? 1 : side == West ? -1 : 0, dz = side == North ? 1 : side == South ? -1 : 0;
  // Indexed by the value of Direction, so the order here has to follow that enum.
  constexpr int ENDS[] = {ToNorth, ToWest, ToSouth, ToEast};  // towards the plate, by side
  out.Put(x, FLOOR + 1, z, Plate(ItemId::Stone_Pressure_Plate));
  out.Put(x + dx, FLOOR + 1, z + dz, Wire(ENDS[int(side)]));
  out.Put(x + 2 * dx, FLOOR + 1, z + 2 * dz, Dispenser(Behind(side), 1));
}

void BuildMaze(Scaffold& out, const Stones& stone, Dice& chance) {
  constexpr int CEILING = FLOOR + 3;
  // Takes the lower corner first, as the loops over the floor only count upwards. It wipes what
  // stood there, so fittings go in after it.
  auto hollow = [&](int x, int z, int toX, int toZ) {
    out.Fill(x, FLOOR + 1, z, toX, CEILING, toZ, AIR);
    for (int cx = x; cx <= toX; ++cx)
      for (int cz = z; cz <= toZ; ++cz) out.Put(cx, FLOOR, cz, (cx + cz) % 5 == 0 ? CARVED : stone());
  };
  hollow(-1, -11, 10, -9), hollow(8, -8, 10, 10), hollow(-1, 8, 7, 10);
  // The first hollow has just cleared the step that BuildInnerStair laid at y -2, z -9.
  out.Fill(-1, FLOOR + 1, -9, 1, FLOOR + 1, -9, Stairs(ItemId::Cobblestone_Stairs, North));  // the lowest step
  SetTrap(out, 5, -10, South), SetTrap(out, 9, 0, East);

  const auto loot = KitloCore::LootTableList::JunglePyramid;
  hollow(-10, 3, -2, 10);
  for (auto [x, z] : {std::pair{-8, 5}, {-8, 8}, {-4, 5}, {-4, 8}}) out.Fill(x, FLOOR + 1, z, x, CEILING, z, CARVED);
  out.Put(-6, FLOOR + 1, 10, Chest(South, loot));
  out.Put(-10, FLOOR + 1, 10, CARVED);
  out.Put(-10, FLOOR + 2, 10, Spawner(KitloCore::SpawnTableList::JunglePyramid));

  // The room behind the wall: its lever takes the power from the pistons that hold its door shut.
  hollow(-10, -5, -3, 1);
  // The door fills part of z 2, the wall between the hall, which begins at z 3, and the room,
  // which ends at z 1. East of it follow the piston heads, the pistons and, at x -4, the wire and
  // the block that bears the lever.
  constexpr int DOOR = -7, WALL = 2;
  for (int y : {FLOOR + 1, FLOOR + 2}) {
    out.Put(DOOR, y, WALL, Plain(ItemId::Moss_Stone));
    out.Put(DOOR + 1, y, WALL, PistonHead(West)), out.Put(DOOR + 2, y, WALL, PushedPiston(West));
  }
  out.Put(DOOR + 3, FLOOR + 1, WALL, Wire(0, true)), out.Put(DOOR + 3, FLOOR + 2, WALL, CARVED);
  out.Put(DOOR + 3, FLOOR + 2, WALL + 1, Lever(South, true));
  out.Put(-6, FLOOR + 1, -5, Chest(North, loot));
  for (int x : {-9, -3}) out.Fill(x, FLOOR + 1, -5, x, CEILING, -5, CARVED);
  out.Put(-8, FLOOR + 1, -5, Plain(ItemId::Block_of_Gold)), out.Put(-4, FLOOR + 1, -5, Pot());
  for (int i = 0; i < 6; ++i) {
    const int x = chance.Below(21) - 10, z = chance.Below(21) - 10;
    if (out.At(x, CEILING, z) == AIR && out.At(x, CEILING + 1, z).What == Mark::Use::Place)
      out.Put(x, CEILING, z, Plain(ItemId::Cobweb));
  }
}

// Lets bushes, grass and vines grow over the stones.
void Overgrow(Scaffold& out, Dice& chance) {
  // The step to the neighbouring cell, and the direction from there back to the stone that the
  // vine clings to.
  constexpr std::tuple<int, int, Direction> SIDES[] = {{-1, 0, East}, {1, 0, West}, {0, -1, North}, {0, 1, South}};
  for (int x = -HALF; x <= HALF; ++x)
    for (int z = -HALF; z <= HALF; ++z)
      for (int y = 1; y <= TOP + 5; ++y) {
        const bool isWall = IsWhole(out.At(x, y, z).Block.ItemId());
        auto isFree = [&](int cx, int cy, int cz) {
          const Mark& mark = out.At(cx, cy, cz);
          return mark.What == Mark::Use::Leave || mark == AIR;
        };
        if (!isWall || !isFree(x, y + 1, z)) continue;
        const int luck = chance.Below(24);
        const bool isPath = std::abs(x) <= 3 && z < 0;
        if (luck == 0 && y < TOP && !isPath) {  // a bush has split the stones
          out.Put(x, y, z, Plain(ItemId::Dirt)), out.Put(x, y + 1, z, Hedge(3));
        } else if (luck < 3 && y < TOP && !isPath) {
          out.Put(x, y, z, Plain(ItemId::Grass_Block)), out.Put(x, y + 1, z, Plain(ItemId::Shrub, 2));
        }
        // Rolls below 8 end here, so 16 of 24 go on to vines, and each side of the stone then gets
        // one in one of three cases.
        if (luck < 8) continue;
        for (auto [dx, dz, wall] : SIDES) {
          if (chance.Below(3)) continue;
          // Hangs down for one to five cells and stops early at the ground or at a cell that is
          // taken: a vine from the edge at y 6 ends at y 4, because the terrace below it is stone
          // at y 3.
          for (int length = 1 + chance.Below(5), down = y; length > 0 && down > 0; --length, --down) {
            if (!isFree(x + dx, down, z + dz) || !IsWhole(out.At(x, down, z).Block.ItemId())) break;
            if (std::max(std::abs(x + dx), std::abs(z + dz)) <= 4 && y > TOP) break;  // no vines inside the shrine
            out.Put(x + dx, down, z + dz, Vines(wall));
          }
        }
      }
}

}  // namespace

void PlanJunglePyramid(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  Dice& chance = setting.Chance;
  const Stones stone{chance, STONES};
  const int turns = chance.Below(4);

  constexpr int REACH = HALF + 3;
  Scaffold pyramid(REACH, DEPTH, ABOVE);
  BuildTerraces(pyramid, stone);
  BuildOuterStair(pyramid, stone);
  BuildShrine(pyramid, stone);
  BuildInnerStair(pyramid);
  // Needs the finished terraces, stairs and shrine, because it reads back which cells are stone
  // and which are open.
  Overgrow(pyramid, chance);
  BuildMaze(pyramid, stone, chance);

  constexpr int ROOM = REACH + 2;  // also before the stair
  plan.Level(site.X - ROOM, site.Z - ROOM, site.X + ROOM, site.Z + ROOM, site.Y);
  pyramid.AddTo(plan, site.X, site.Y, site.Z, turns);
}

}  // namespace Qel::Native
