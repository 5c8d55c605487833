// A round vault that something was kept in.
#include "native/places/Plan.h"

namespace Qel::Native {

using namespace Marks;

namespace {

// Each half of the sketch holds the room's radius of 5 and 3 more: one for the stone shell, the
// rest for the niches, whose backs lie 7 from the middle.
constexpr int RADIUS = 5, DOME = 6, WALL = 3, SIZE = 2 * (RADIUS + WALL) + 1, MIDDLE = SIZE / 2;

Mark OldStone(Dice& chance) {
  constexpr Mark STONES[] = {Plain(ItemId::Moss_Stone),  Plain(ItemId::Moss_Stone),
                             Plain(ItemId::Moss_Stone),  Plain(ItemId::Stone_Bricks, 1),
                             Plain(ItemId::Cobblestone), Plain(ItemId::Stone_Bricks, 2)};
  return STONES[chance.Below(std::size(STONES))].AsLining();
}

void BuildVault(Dice& chance, Sketch& vault) {
  constexpr int OUTER = RADIUS + 1;
  for (int x = -OUTER; x <= OUTER; ++x)
    for (int z = -OUTER; z <= OUTER; ++z)
      for (int y = 0; y <= DOME + 1; ++y) {
        const int across = x * x + z * z, up = std::max(y - 3, 0);  // the wall stands upright before it bends
        // An ellipse in whole numbers: across / radius² + up² / dome² < 1, multiplied out, with
        // dome * dome added so that a cell just on the radius still counts. At up = 0 and radius 5
        // this means across < 26, so a cell 5 out, with 25, is inside.
        auto isInside = [&](int radius, int dome) {
          return across * dome * dome + up * up * radius * radius < radius * radius * dome * dome + dome * dome;
        };
        if (isInside(OUTER, DOME - 1))
          vault.Put(MIDDLE + x, y, MIDDLE + z, y > 0 && isInside(RADIUS, DOME - 2) ? AIR : OldStone(chance));
      }
}

// A hollow in the wall to the north, two deep; `what` stands in it.
Sketch BuildNiche(Dice& chance, const Mark& what) {
  Sketch niche(5, 5, 3);
  for (int x = 0; x < 5; ++x)
    for (int y = 0; y < 5; ++y)
      for (int z = 0; z < 3; ++z)
        if (x % 4 || (y < 4 && y > 0)) niche.Put(x, y, z, OldStone(chance));
  niche.Fill(1, 1, 0, 3, 2, 1, AIR);
  niche.Fill(2, 3, 0, 2, 3, 1, AIR);
  niche.Put(1, 3, 0, Stairs(ItemId::MossStone_Stairs, West, true).AsLining());
  niche.Put(3, 3, 0, Stairs(ItemId::MossStone_Stairs, East, true).AsLining());
  niche.Put(2, 1, 1, what);
  return niche;
}

}  // namespace

void PlanDungeon(Setting& setting, Plan& plan) {
  Dice& chance = setting.Chance;
  Sketch vault(SIZE, DOME + 2, SIZE);
  BuildVault(chance, vault);

  const int chests = 1 + chance.Below(2), first = chance.Below(4);
  for (int side = 0; side < 4; ++side) {
    // A second chest goes opposite the first: for first = 3 that is side 1.
    const bool hasChest = side == first || (chests == 2 && side == ((first + 2) & 3));
    const Mark what = hasChest              ? Chest(South, KitloCore::LootTableList::Dungeons)
                      : chance.Below(2) > 0 ? Plain(ItemId::Cobweb)
                                            : Slab(ItemId::Stone_Slab, 3);
    const Sketch niche = BuildNiche(chance, what);
    // Low corners of the turned niche for north, east, south and west. Its open side has to lie 5
    // from the middle, where the room ends; to the south and west its depth of 3 therefore starts
    // 2 further out, at 8 - 5 - 2 = 1.
    constexpr int X[] = {MIDDLE - 2, MIDDLE + RADIUS, MIDDLE - 2, MIDDLE - RADIUS - 2};
    constexpr int Z[] = {MIDDLE + RADIUS, MIDDLE - 2, MIDDLE - RADIUS - 2, MIDDLE - 2};
    vault.Draw(niche, X[side], 0, Z[side], side);
  }

  vault.Put(MIDDLE, 1, MIDDLE, Plain(ItemId::Stone_Bricks, 3));
  vault.Put(MIDDLE, 2, MIDDLE, Spawner(KitloCore::SpawnTableList::Dungeons));
  vault.Put(MIDDLE - 1, 1, MIDDLE, Stairs(ItemId::Stone_Brick_Stairs, East));
  vault.Put(MIDDLE + 1, 1, MIDDLE, Stairs(ItemId::Stone_Brick_Stairs, West));
  vault.Put(MIDDLE, 1, MIDDLE - 1, Stairs(ItemId::Stone_Brick_Stairs, North));
  vault.Put(MIDDLE, 1, MIDDLE + 1, Stairs(ItemId::Stone_Brick_Stairs, South));
  // The sketch counts from its low corner, so the offset by MIDDLE brings the spawner's column
  // onto the site.
  plan.AddSealed(vault, setting.Site.X - MIDDLE, setting.Site.Y, setting.Site.Z - MIDDLE);
}

}  // namespace Qel::Native
