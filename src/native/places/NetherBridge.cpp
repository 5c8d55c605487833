// A viaduct from nowhere to nowhere, high over the lava, with a gate tower in its middle and one at each end.
#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

constexpr int PIERS = 12, REACH = 4 * PIERS;    // blocks from pier to pier; half the length
constexpr int SIDE = 4, DEEP = 9, LOWEST = 34;  // the parapets; the arches; just above the lava
constexpr auto LOOT = KitloCore::LootTableList::Nether;
constexpr auto NEST = KitloCore::SpawnTableList::Nether;

constexpr Mark BRICK = Plain(ItemId::Nether_Brick), RED = Plain(ItemId::Red_Nether_Brick),
               FENCE = BlockData(ItemId::Nether_Brick_Fence, 0), SAND = Plain(ItemId::Soul_Sand_Block);
constexpr Mark BRICKS[] = {BRICK, BRICK, BRICK, BRICK, BRICK, RED};

constexpr Mark Step(Direction climbs, bool upsideDown = false) {
  return Stairs(ItemId::Nether_Brick_Stairs, climbs, upsideDown);
}

// The road from west to east; one walks on the layer DEEP.
Sketch BuildRoad(Dice& chance) {
  const Stones brick{chance, BRICKS};
  constexpr int LENGTH = 2 * REACH + 1, ROAD = DEEP, LAST = 2 * SIDE;
  constexpr int ARCH[] = {DEEP, DEEP, 6, 4, 3, 2, 2};  // how far it hangs down, by distance from the next pier
  Sketch out(LENGTH, DEEP + 7, LAST + 1);
  for (int x = 0; x < LENGTH; ++x) {
    const int past = x % PIERS, away = std::min(past, PIERS - past), hangs = ARCH[away];
    for (int z = 0; z <= LAST; ++z) {
      const bool isEdge = z == 0 || z == LAST;
      for (int y = ROAD - hangs; y <= ROAD; ++y) out.Put(x, y, z, brick());
      if (away <= 1)
        out.Put(x, 0, z, BRICK.Rooted());
      else if (ARCH[away - 1] > hangs)  // rounds the arch
        out.Put(x, ROAD - hangs - 1, z, Step(past < PIERS / 2 ? West : East, true));
      if (!isEdge) out.Fill(x, ROAD + 1, z, x, ROAD + 5, z, AIR);
      if (isEdge) {
        const bool isPost = away == 0;
        out.Put(x, ROAD + 1, z, isPost ? RED : chance.Below(12) ? FENCE : AIR);
        out.Fill(x, ROAD + 2, z, x, ROAD + 4, z, AIR);
        if (isPost) out.Put(x, ROAD + 2, z, x % (2 * PIERS) ? FENCE : Lantern());
      }
    }
    if (away > 3 && chance.Below(5) == 0) {  // stones have fallen out, never all the way across
      const int z = chance.Below(2) ? 1 : LAST - 2;
      out.Fill(x, ROAD - hangs - 1, z, x, ROAD, z + 1, AIR);
    }
  }
  return out;
}

// A tower over the road, with a ladder up to a room.
void BuildTower(Scaffold& out, const Stones& brick) {
  constexpr int WALL = 6, ROOM = 8, TOP = 14;
  for (int x : {-WALL, WALL - 2})
    for (int z : {-WALL, WALL - 2})
      out.Fill(x, -DEEP, z, x + 2, -DEEP, z + 2, BRICK.Rooted()), out.Fill(x, 1 - DEEP, z, x + 2, 0, z + 2, brick);
  for (int i = 0; i < 4; ++i) {  // the tower stands out over the piers, step by step
    const int half = WALL - 3 + i;
    out.Fill(-half, i - 4, -half, half, i - 4, half, brick);
  }
  out.Fill(-WALL, 0, -WALL, WALL, TOP, WALL, AIR), out.Fill(-WALL, 0, -WALL, WALL, 0, WALL, brick);
  out.Ring(-WALL, 1, -WALL, WALL, TOP - 1, WALL, brick);
  out.Fill(-WALL + 1, ROOM - 1, -WALL + 1, WALL - 1, ROOM - 1, WALL - 1, brick);
  for (int x : {-WALL, WALL}) {  // the gates
    out.Fill(x, 1, -2, x, 4, 2, AIR), out.Fill(x, 5, -1, x, 5, 1, AIR);
    out.Put(x, 4, -2, Step(South, true)), out.Put(x, 4, 2, Step(North, true));
    out.Put(x, 6, 0, RED), out.Fill(x, ROOM + 1, -3, x, ROOM + 2, -3, FENCE),
        out.Fill(x, ROOM + 1, 3, x, ROOM + 2, 3, FENCE);
  }
  for (int z : {-WALL, WALL})
    for (int x : {-3, 0, 3}) out.Fill(x, ROOM + 1, z, x, ROOM + 2, z, FENCE), out.Fill(x, 2, z, x, 4, z, FENCE);
  for (int i = -WALL - 1; i <= WALL + 1; ++i)
    for (int side : {-1, 1}) {  // battlements that stand out
      const int edge = side * (WALL + 1);
      out.Put(i, TOP - 1, edge, Step(side < 0 ? North : South, true)),
          out.Put(edge, TOP - 1, i, Step(side < 0 ? East : West, true));
      out.Put(i, TOP, edge, brick), out.Put(edge, TOP, i, brick);
      if (i % 2) out.Put(i, TOP + 1, edge, BRICK), out.Put(edge, TOP + 1, i, BRICK);
    }
  out.Fill(-WALL, TOP - 1, -WALL, WALL, TOP - 1, WALL, brick), out.Fill(-WALL, TOP, -WALL, WALL, TOP, WALL, AIR);
  out.Fill(-WALL + 1, 1, -WALL + 1, -WALL + 1, ROOM - 1, -WALL + 1, Ladder(South));
  out.Put(-WALL + 2, 3, WALL - 1, AIR);
}

constexpr int FLOOR = 8;  // of the rooms

void Garden(Scaffold& out, Dice& chance) {
  out.Fill(-3, FLOOR - 1, -3, 3, FLOOR - 1, 3, SAND), out.Fill(0, FLOOR - 1, -3, 0, FLOOR - 1, 3, BRICK);
  for (int x = -3; x <= 3; ++x)
    for (int z = -3; z <= 3; ++z)
      if (x && chance.Below(5)) out.Put(x, FLOOR, z, BlockData(ItemId::Nether_Wart, uint8_t(chance.Below(4))));
  out.Put(5, FLOOR, 0, Chest(West, LOOT));
}

void Nest(Scaffold& out, bool hasMore) {
  out.Fill(-1, FLOOR, -1, 1, FLOOR, 1, Slab(ItemId::Stone_Slab, 6)), out.Put(0, FLOOR, 0, RED);
  out.Put(0, FLOOR + 1, 0, Spawner(NEST));
  for (int x : {-3, 3})
    for (int z : {-3, 3}) out.Fill(x, FLOOR, z, x, FLOOR + 4, z, RED);
  out.Put(5, FLOOR, 3, Chest(West, LOOT));
  if (hasMore) out.Put(5, FLOOR, -3, Chest(West, LOOT));
}

// A stair down to the ground, wherever that is, with doors on both sides all the way, and tunnels where they meet rock.
Sketch BuildStair(int top, const Stones& brick) {
  constexpr int TUNNEL = 9;
  Scaffold out(TUNNEL, 0, top + 3);
  out.BuildWindingStair(top, brick, ItemId::Nether_Brick_Stairs);
  for (int y = 1; y + 12 < top; ++y) {
    if (y % 4 == 0 || y % 4 == 3) continue;
    const int side = y % 4 == 1 ? -1 : 1;
    out.Fill(side * 2, y + 1, 1, side * TUNNEL, y + 2, 1, AIR), out.Put(side * 3, y, 1, BRICK);
  }
  return out.What();
}

}  // namespace

void PlanNetherBridge(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  Dice& chance = setting.Chance;
  const Stones brick{chance, BRICKS};
  const int turns = setting.SpansNorthward(REACH - 7);
  const Sketch road = BuildRoad(chance).Turned(turns);
  plan.AddSealed(road, site.X - (turns ? SIDE : REACH), site.Y - DEEP, site.Z - (turns ? REACH : SIDE));

  const int garden = chance.Below(3);
  for (int i = 0; i < 3; ++i) {
    Scaffold tower(7, DEEP, 15);
    BuildTower(tower, brick);
    i == garden ? Garden(tower, chance) : Nest(tower, i == (garden + 1) % 3 && chance.Below(2));
    const int away = (i - 1) * (REACH - 7), x = site.X + (turns ? 0 : away), z = site.Z + (turns ? away : 0);
    plan.AddSealed(tower.What().Turned(turns), x - 7, site.Y - DEEP, z - 7);
    const Sketch stair = BuildStair(site.Y - LOWEST, brick);
    plan.AddSealed(stair.Turned(turns), x + 3 - stair.SizeX() / 2, LOWEST, z + (turns ? -3 : 3) - stair.SizeZ() / 2);
  }
}

}  // namespace Qel::Native
