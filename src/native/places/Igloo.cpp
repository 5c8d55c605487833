// A trapper's camp in the snow: his dome, his sledge and his wood. He has not come back.
#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

constexpr Mark SNOW = Plain(ItemId::Snow_Block), SPRUCE = Plain(ItemId::Wooden_Planks, 1), LOG = Plain(ItemId::Wood, 1),
               POST = BlockData(ItemId::Oak_Fence, 1);

// Each cell of the box is sorted by its distance from the centre: within 3.9 it is room, from
// there to 4.9 it is shell. The order of the tests matters, since the cells of the room also pass
// the test for the shell.
void BuildDome(Scaffold& out, Dice& chance) {
  constexpr int OUTER = 5, HEIGHT = 5;
  auto isInside = [](int x, int y, int z, float radius) {
    // Layers 0 and 1 count as equally high, so the wall starts upright on the floor; above them
    // the factor 1.05 flattens the dome a little. At y 5 that gives 4.2, whose square 17.64 leaves
    // room for only the middle of the shell.
    const float up = float(std::max(y - 1, 0)) * 1.05f;
    return float(x * x + z * z) + up * up < radius * radius;
  };
  // Cell (4, 2) at y 3 measures 20 + 4.41 = 24.41, just over the 24.01 of OUT squared, while the
  // cell below it is shell, so it gets a slab.
  constexpr float OUT = 4.9f, IN = 3.9f;
  for (int x = -OUTER; x <= OUTER; ++x)
    for (int z = -OUTER; z <= OUTER; ++z)
      for (int y = 0; y <= HEIGHT; ++y) {
        if (isInside(x, y, z, IN))
          out.Put(x, y, z, y > 0 ? AIR : SPRUCE);
        else if (isInside(x, y, z, OUT))
          out.Put(x, y, z, y > 0 && chance.Below(9) == 0 ? Plain(ItemId::Packed_Ice) : SNOW.Rooted());
        else if (y > 0 && isInside(x, y - 1, z, OUT) && isInside(x, y, z, OUT + 0.45f))
          out.Put(x, y, z, Slab(ItemId::Stone_Slab, 7));  // rounds the dome off
      }
  out.Fill(-1, 0, -7, 1, 3, -5, SNOW);  // the tunnel keeps the wind out
  // Runs one cell further in than the snow, to z -4, because the dome's own wall stands there;
  // ending at -5 would leave the tunnel shut.
  out.Fill(0, 1, -7, 0, 2, -4, AIR);
  out.Fill(0, 0, -7, 0, 0, -4, SPRUCE);
  out.Put(0, 3, -7, Slab(ItemId::Stone_Slab, 7));
  for (int x : {-1, 1}) out.Put(x, 3, -7, Slab(ItemId::Stone_Slab, 7));

  out.Put(-2, 1, 1, Bed(North));
  out.Put(2, 1, 2, Chest(South, KitloCore::LootTableList::Igloo));
  out.Put(3, 1, 0, Facing(ItemId::Furnace, West)), out.Put(3, 2, 0, Lantern());
  out.Put(3, 1, -1, Plain(ItemId::Crafting_Table));
  out.Put(-3, 1, -1, POST), out.Put(-3, 2, -1, Pot(1));
  for (auto [x, z] : {std::pair{0, 0}, {0, 1}, {1, 0}, {-1, 0}, {0, -1}, {1, 1}, {-1, 1}, {0, 2}})
    out.Put(x, 1, z, Carpet((x + z) % 2 ? 12 : 0));
}

void BuildSledge(Scaffold& out, int x, int z) {
  out.Fill(x, 1, z, x + 2, 3, z + 5, AIR);
  for (int side : {x, x + 2}) {
    out.Fill(side, 1, z + 1, side, 1, z + 5, POST);
    out.Put(side, 1, z, Stairs(ItemId::Spruce_Wood_Stairs, South, true));
    out.Put(side, 2, z + 5, POST);
  }
  out.Fill(x, 2, z + 1, x + 2, 2, z + 4, Slab(ItemId::Wood_Slab, 1));
  out.Put(x + 1, 2, z + 5, POST), out.Put(x + 1, 1, z + 5, POST);
  out.Put(x, 3, z + 3, Plain(ItemId::Wool, 12)), out.Put(x + 1, 3, z + 3, Plain(ItemId::Hay_Bale));
  out.Put(x + 2, 3, z + 3, Plain(ItemId::Wool, 7)), out.Put(x + 1, 3, z + 4, Plain(ItemId::Wool, 0));
}

void BuildWoodpile(Scaffold& out, int x, int z) {
  out.Fill(x, 0, z, x + 5, 0, z + 2, Plain(ItemId::Dirt, 1));
  out.Fill(x, 1, z, x + 5, 4, z + 2, AIR);
  out.Fill(x + 1, 1, z + 1, x + 4, 2, z + 2, LOG);
  out.Fill(x + 1, 3, z + 1, x + 2, 3, z + 2, LOG);
  out.Put(x + 4, 1, z, LOG);
  for (int post : {x, x + 5}) out.Fill(post, 1, z + 2, post, 3, z + 2, POST), out.Fill(post, 1, z, post, 3, z, POST);
  out.Fill(x, 4, z, x + 5, 4, z + 2, Slab(ItemId::Wood_Slab, 1));
}

void BuildSnowman(Scaffold& out, int x, int z, Direction looks) {
  out.Fill(x, 1, z, x, 2, z, SNOW);
  out.Put(x, 3, z, Facing(ItemId::Pumpkin, looks));
}

}  // namespace

void PlanIgloo(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  Dice& chance = setting.Chance;
  constexpr int REACH = 11;
  Scaffold camp(REACH, 1, 6);
  BuildDome(camp, chance);
  // The rolls shift the sledge and the woodpile by at most two cells along z. The sledge keeps to
  // x 5 to 7 and the woodpile to x -10 to -5, both clear of the dome, whose shell ends at 4 on
  // either side.
  BuildSledge(camp, 5, -9 + chance.Below(3));
  BuildWoodpile(camp, -10, -8 + chance.Below(3));
  if (chance.Below(2)) BuildSnowman(camp, 4, -8, South);
  for (int i = 0; i < 3; ++i) {  // a wall against the wind
    const int x = -8 + 2 * i;
    camp.Fill(x, 1, 5 + i, x + 1, 1 + chance.Below(2), 5 + i, SNOW);
  }
  const int turns = chance.Below(4);
  // A square around the site, so the same ground fits whichever way the camp is turned.
  plan.Level(site.X - REACH, site.Z - REACH, site.X + REACH, site.Z + REACH, site.Y);
  camp.AddTo(plan, site.X, site.Y, site.Z, turns);
}

}  // namespace Qel::Native
