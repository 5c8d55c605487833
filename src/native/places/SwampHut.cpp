// Somebody has put a crooked roof on the hollow stump of a giant, and lives in there.
#include <cmath>

#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

constexpr int REACH = 13, ABOVE = 20, WALK = 13;
constexpr Mark BARK = Plain(ItemId::Wood, 5), PLANKS = Plain(ItemId::Wooden_Planks, 5),
               SPRUCE = Plain(ItemId::Wooden_Planks, 1), POST = BlockData(ItemId::Oak_Fence, 5),
               MUD = Plain(ItemId::Dirt, 2);

void BuildStump(Scaffold& out, Dice& chance) {
  constexpr int ROOM = 4, WALL = 5;
  const float twist = float(chance.Below(628)) * 0.01f;
  for (int x = -10; x <= 10; ++x)
    for (int z = -10; z <= 10; ++z) {
      const float away = std::sqrt(float(x * x + z * z)), angle = std::atan2(float(z), float(x));
      // Six roots; the front stays free.
      const float root = std::max(0.0f, std::cos(6 * angle + twist) - 0.2f) * (std::abs(x) < 3 && z < 0 ? 0 : 1);
      // Up to 5.6 blocks from the middle this is the rim of the stump, 4 to 8 high. Further out a
      // root has at most 0.8 * 7 = 5.6 and loses 1.5 a block: its ridge is 5.6 - 3, cut to 2, at 7
      // blocks and gone at 9.
      const int top = away < float(WALL) + 0.6f
                          ? 6 + int(1.5f * std::cos(2 * angle + twist) + 0.8f * std::cos(5 * angle))
                          : int(root * 7 - (away - float(WALL)) * 1.5f);
      // The room is cut out of the stump at 4.3 blocks, which leaves a wall of little more than a
      // block up to 5.6.
      if (away < float(ROOM) + 0.3f) {
        out.Fill(x, 0, z, x, 0, z, PLANKS), out.Fill(x, 1, z, x, 7, z, AIR);
      } else if (top > 0) {
        out.Fill(x, 0, z, x, top, z, BARK);
        out.Put(x, 0, z, BARK.Rooted());
      }
    }
}

// A roof that is round, pointed and bent: each layer sits a little beside the one below.
void BuildRoof(Scaffold& out, Dice& chance) {
  constexpr int FIRST = 5, LAYERS = 14;
  const float lean = 0.022f + 0.006f * float(chance.Below(3)), way = float(chance.Below(628)) * 0.01f;
  for (int i = 0; i < LAYERS; ++i) {
    const int y = FIRST + i;
    // The first layer juts out as eaves. After it the curve falls to about 0.2 in the last layer
    // and would rise again beyond t = 14, so more layers need other numbers.
    const float t = float(i), radius = i == 0 ? 7.2f : 6.8f - 0.95f * t + 0.034f * t * t;
    const float dx = lean * t * t * std::cos(way), dz = lean * t * t * std::sin(way);
    for (int x = -9; x <= 9; ++x)
      for (int z = -9; z <= 9; ++z) {
        const float away = std::hypot(float(x) - dx, float(z) - dz);
        // Near the top the radius drops below half a block, and a centre between cells could miss
        // them all. With 0.7 instead, a layer hardly ever stays empty.
        if (away > std::max(radius, 0.7f)) continue;
        // The shell is 1.6 blocks thick and becomes solid from the eighth layer on, where the
        // radius is below 2. The air inside matters as well: the rim of the stump may be 8 high,
        // while the roof begins at 5.
        if (away > radius - 1.6f || radius < 2)
          out.Put(x, y, z, chance.Below(5) == 0 ? SPRUCE : i == 0 ? Slab(ItemId::Wood_Slab, 5, true) : PLANKS);
        else
          out.Put(x, y, z, AIR);
      }
  }
}

void Furnish(Scaffold& out) {
  out.Put(-3, 1, 2, Plain(ItemId::Cauldron));
  out.Put(3, 1, 2, Chest(South, KitloCore::LootTableList::SwampHut));
  out.Put(0, 1, 4, Plain(ItemId::Crafting_Table));
  out.Fill(-1, 1, 4, -1, 2, 4, Plain(ItemId::Bookshelf)), out.Fill(1, 1, 4, 1, 1, 4, Plain(ItemId::Bookshelf));
  out.Put(-1, 3, 4, Lantern());
  out.Put(1, 2, 4, Pot(7)), out.Put(-4, 1, 0, Plain(ItemId::Bookshelf)), out.Put(-4, 2, 0, Pot(8));
  out.Put(4, 1, 0, Slab(ItemId::Wood_Slab, 1, true)), out.Put(4, 2, 0, Plain(ItemId::Brewing_stand));
  for (int x = -1; x <= 1; ++x)
    for (int z = -1; z <= 1; ++z) out.Put(x, 1, z, Carpet(x && z ? 15 : 10));
  // This cell stays air and only carries the mark for the witch, so furniture put here later would
  // replace it.
  out.Put(0, 1, 2, AIR.With(SpawnCollectorType::Witch));
}

void BuildDoor(Scaffold& out) {
  constexpr int FRONT = -5;
  // Each fill cuts into the one before: a block of bark, a floor, a niche in front, a plank wall
  // behind it and the doorway in that. The stump has to be there already, or its wall would close
  // the way again.
  out.Fill(-2, 0, FRONT - 1, 2, 4, FRONT, BARK), out.Fill(-1, 0, FRONT - 1, 1, 0, FRONT, PLANKS);
  out.Fill(-1, 1, FRONT - 1, 1, 3, FRONT - 1, AIR), out.Fill(-1, 1, FRONT, 1, 3, FRONT, SPRUCE);
  out.Fill(0, 1, FRONT, 0, 2, FRONT, AIR), out.Put(0, 1, FRONT, Door(North));
  for (int side : {-1, 1}) {
    out.Fill(side * 5, 2, 0, side * 5, 3, 0, BlockData(ItemId::Glass_Pane, 0));
    out.Put(side, 3, FRONT - 1, Lantern(true)), out.Put(side, 4, FRONT - 1, PLANKS);
  }
}

void BuildBoardwalk(Scaffold& out, Dice& chance) {
  for (int z = -7; z >= -WALK; --z) {
    for (int x = -1; x <= 1; ++x) {
      out.Fill(x, 1, z, x, 4, z, AIR);
      // The dice are thrown before x is looked at, so the middle plank uses up a throw though it
      // never becomes a slab. Swapping the two conditions would change everything drawn
      // afterwards.
      out.Put(x, 0, z, chance.Below(7) == 0 && x ? Slab(ItemId::Wood_Slab, 1, true) : SPRUCE);
    }
    if (z % 3 == 0)
      for (int x : {-2, 2}) {
        out.Put(x, 0, z, Plain(ItemId::Wood, 1).Rooted()), out.Put(x, 1, z, POST);
        out.Fill(x, 2, z, x, 4, z, AIR);
        // Lanterns change sides: at z -9 the one at x 2 is lit, at z -12 the one at x -2.
        if ((z % 2 == 0) == (x < 0)) out.Put(x, 2, z, Lantern());
      }
  }
}

// A toadstool higher than any that players can grow.
void BuildToadstool(Scaffold& out, int x, int z, int height) {
  constexpr Mark RED = Plain(ItemId::Stained_Clay, 14), WHITE = Plain(ItemId::Stained_Clay, 0);
  out.Put(x, 0, z, WHITE.Rooted());
  for (int dx = -2; dx <= 2; ++dx)
    for (int dz = -2; dz <= 2; ++dz) {
      const int away = std::abs(dx) + std::abs(dz);
      // Without its corners the cap has 21 cells: the outer ring at `height`, the inner nine one
      // higher. The stem is filled last and ends right below the middle of the cap.
      if (away == 4) continue;
      const Mark& cap = (dx * 3 + dz * 5) % 7 == 0 && away ? WHITE : RED;
      out.Put(x + dx, std::max(std::abs(dx), std::abs(dz)) == 2 ? height : height + 1, z + dz, cap);
    }
  out.Fill(x, 1, z, x, height, z, WHITE);
}

}  // namespace

void PlanSwampHut(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  Dice& chance = setting.Chance;
  Scaffold hut(REACH, 1, ABOVE);
  // Thrown before the calls, whose arguments not every compiler takes in the same order.
  const int low = 3 + chance.Below(2), eastern = 4 - chance.Below(8);
  const int high = 5 + chance.Below(2), western = 3 - chance.Below(5);
  // The toadstools go first, so that the roots and the roof win where they overlap.
  BuildToadstool(hut, 9, eastern, low);
  BuildToadstool(hut, -9, western, high);
  BuildStump(hut, chance);
  BuildRoof(hut, chance);
  BuildDoor(hut);
  Furnish(hut);
  BuildBoardwalk(hut, chance);
  for (int i = 0; i < 14; ++i) {
    const int x = chance.Below(21) - 10, z = chance.Below(21) - 10;
    // Both the ground and the cell above must be untouched, so no mushroom replaces a root, a
    // board or an earlier mushroom. Fourteen is therefore the most, not the number.
    if (hut.At(x, 0, z).What != Mark::Use::Leave || hut.At(x, 1, z).What != Mark::Use::Leave) continue;
    hut.Put(x, 0, z, MUD), hut.Put(x, 1, z, Plain(i % 2 ? ItemId::Brown_Mushroom : ItemId::Red_Mushroom));
  }
  const int turns = chance.Below(4);
  plan.Level(site.X - 10, site.Z - 10, site.X + 10, site.Z + 10, site.Y);
  hut.AddTo(plan, site.X, site.Y, site.Z, turns);
}

}  // namespace Qel::Native
