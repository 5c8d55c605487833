// An old mine: a hall with the wheel that once wound up the ore, and propped galleries on two levels around it.
#include "native/places/Scaffold.h"

namespace Qel::Native {

using namespace Marks;

namespace {

// A gallery takes STEP + 1 cells, from the middle of one meeting place to the middle of the next,
// so both ends share cells with the pieces there.
constexpr int STEP = 14;   // between the places where galleries meet
constexpr int ACROSS = 3;  // such places to each side of the hall
// A meeting place is HIGH + 2 = 6 layers tall, so with 6 the upper level starts just above the
// lower one's topmost layer.
constexpr int UPPER = 6;   // the second level
constexpr int WIDTH = 7, HIGH = 4;

constexpr Mark PLANKS = Plain(ItemId::Wooden_Planks), BEAM = Plain(ItemId::Wood),
               PROP = BlockData(ItemId::Oak_Fence, 0), WEB = Plain(ItemId::Cobweb), FLOOR = PLANKS.AsBridge();
// Cobblestone stands here twice, so it makes up half of the rubble on average.
constexpr Mark RUBBLE[] = {Plain(ItemId::Cobblestone), Plain(ItemId::Cobblestone), Plain(ItemId::Gravel),
                           Plain(ItemId::Moss_Stone)};
constexpr auto LOOT = KitloCore::LootTableList::Mineshaft;

// --- Where galleries run

struct Level {
  // The sides on which galleries leave each place where they meet, as bits by Direction.
  std::array<std::array<uint8_t, 2 * ACROSS + 1>, 2 * ACROSS + 1> Ways{};

  // Takes -ACROSS to ACROSS with the hall at 0, 0 and checks nothing, so callers must test the
  // range first.
  uint8_t& At(int x, int z) { return Ways[std::size_t(x + ACROSS)][std::size_t(z + ACROSS)]; }
};

// North is towards greater z here. Opposite sides are two apart, which Grow relies on.
constexpr int EAST_STEP[] = {0, 1, 0, -1}, NORTH_STEP[] = {-1, 0, 1, 0};  // by Direction

// Adds galleries from the hall on, and never in a ring, so that there are dead ends.
void Grow(Level& level, int galleries, Dice& chance) {
  // The list holds the places reached so far; every new gallery starts from one of them. The first
  // two tries start at the hall, so it gets at least one gallery, and two unless both draw the
  // same side. The limit on tries ends the search when free neighbours are hard to hit, so there
  // may be fewer galleries than asked for.
  std::vector<std::pair<int, int>> met = {{0, 0}};
  for (int tries = 0; galleries > 0 && tries < 200; ++tries) {
    const auto [x, z] = met[std::size_t(tries < 2 ? 0 : chance.Below(int(met.size())))];
    const int way = chance.Below(4), toX = x + EAST_STEP[way], toZ = z + NORTH_STEP[way];
    // The range test must come before At. A place with any bit set has already been reached, and
    // skipping it is what prevents rings.
    if (std::max(std::abs(toX), std::abs(toZ)) > ACROSS || level.At(toX, toZ)) continue;
    // Both ends record the gallery: from 0, 0 by way 1, the hall gets bit 2 and the place at 1, 0
    // gets bit 8.
    level.At(x, z) |= uint8_t(1 << way), level.At(toX, toZ) |= uint8_t(1 << ((way + 2) & 3));
    met.push_back({toX, toZ});
    --galleries;
  }
}

// --- Pieces

// A gallery to the next meeting place in the north. `isOpen`: it leads out of the hall, so nothing is in the way.
Sketch BuildGallery(Dice& chance, bool hasChest, bool isOpen) {
  constexpr int MIDDLE = WIDTH / 2, LAST = STEP;
  Sketch out(WIDTH, HIGH + 1, LAST + 1);
  out.Fill(MIDDLE - 1, 1, 0, MIDDLE + 1, 3, LAST, AIR), out.Fill(MIDDLE - 1, 0, 0, MIDDLE + 1, 0, LAST, FLOOR);
  // Frames stand at z = 2, 7 and 12. A prop may be missing, but the plank across the top is always
  // there.
  for (int z = 2; z < LAST; z += 5) {
    for (int x : {MIDDLE - 1, MIDDLE + 1}) {
      if (chance.Below(6)) out.Fill(x, 1, z, x, 2, z, PROP);
      if (chance.Below(3) == 0) out.Put(x, 3, z + (chance.Below(2) ? 1 : -1), WEB);
    }
    out.Fill(MIDDLE - 1, 3, z, MIDDLE + 1, 3, z, PLANKS);
  }
  const int from = chance.Below(5), to = LAST - chance.Below(5);
  for (int z = from; z <= to; ++z)
    if (chance.Below(9)) out.Put(MIDDLE, 1, z, Rail(ToNorth | ToSouth));
  if (isOpen) return out;
  // A fallen roof takes precedence over the chest, so hasChest is only a wish and the caller has
  // to look whether one was placed.
  if (chance.Below(4) == 0) {  // the roof has come down, and somebody has dug around it
    // With side = 1 the cells at x = 4 and 5 are cleared for z = 5 to 10, then rubble covers x = 2
    // to 4 for z = 6 to 9. What stays open is a bypass at x = 5, one wide and two high, with a way
    // in and out at z = 5 and 10.
    const int side = chance.Below(2) ? 1 : -1;
    for (int x : {MIDDLE + side, MIDDLE + 2 * side})
      out.Fill(x, 1, 5, x, 2, 10, AIR), out.Fill(x, 0, 5, x, 0, 10, FLOOR);
    for (int z = 6; z <= 9; ++z)
      for (int x = -1; x <= 1; ++x) {
        const int height = x == side ? 3 : 2 + chance.Below(2);
        for (int y = 1; y <= height; ++y) out.Put(MIDDLE + x, y, z, RUBBLE[chance.Below(4)]);
      }
  } else if (hasChest) {
    const int side = chance.Below(2) ? 1 : -1;
    // PlanMineshaft looks for the chest at y = 1, z = 4, so move both together.
    out.Fill(MIDDLE + 2 * side, 1, 4, MIDDLE + 2 * side, 2, 4, AIR);
    out.Put(MIDDLE + 2 * side, 0, 4, FLOOR), out.Put(MIDDLE + 2 * side, 1, 4, Chest(side > 0 ? West : East, LOOT));
  }
  return out;
}

enum class End { Plain, Chest, Spawner, Cart };

Sketch BuildMeeting(Dice& chance, End end) {
  constexpr int MIDDLE = WIDTH / 2, SIDE = 2;
  Sketch out(WIDTH, HIGH + 2, WIDTH);
  out.Fill(MIDDLE - SIDE, 1, MIDDLE - SIDE, MIDDLE + SIDE, HIGH, MIDDLE + SIDE, AIR);
  out.Fill(MIDDLE - SIDE, 0, MIDDLE - SIDE, MIDDLE + SIDE, 0, MIDDLE + SIDE, FLOOR);
  for (int x : {MIDDLE - SIDE, MIDDLE + SIDE})
    for (int z : {MIDDLE - SIDE, MIDDLE + SIDE}) out.Fill(x, 1, z, x, HIGH - 1, z, BEAM);
  for (int i = MIDDLE - SIDE; i <= MIDDLE + SIDE; ++i)
    for (int side : {MIDDLE - SIDE, MIDDLE + SIDE}) out.Put(i, HIGH, side, PLANKS), out.Put(side, HIGH, i, PLANKS);
  switch (end) {
    case End::Plain:
      break;
    case End::Chest:
      out.Put(MIDDLE + SIDE, 1, MIDDLE + 1, Chest(West, LOOT));
      out.Put(MIDDLE + 1, 1, MIDDLE + SIDE, Plain(ItemId::Crafting_Table));
      out.Put(MIDDLE - 1, 1, MIDDLE - SIDE, Slab(ItemId::Wood_Slab));
      break;
    case End::Spawner:
      out.Put(MIDDLE, 1, MIDDLE, Spawner(KitloCore::SpawnTableList::Mineshaft));
      // Up to 14 webs, all above y = 1. A draw that hits a beam, a plank or an earlier web is
      // lost.
      for (int i = 0; i < 14; ++i)
        if (const int x = MIDDLE - SIDE + chance.Below(5), y = 2 + chance.Below(HIGH - 1),
            z = MIDDLE - SIDE + chance.Below(5);
            out.At(x, y, z) == AIR)
          out.Put(x, y, z, WEB);
      break;
    case End::Cart:
      for (int z = MIDDLE - 1; z <= MIDDLE + 1; ++z) out.Put(MIDDLE, 1, z, Rail(ToNorth | ToSouth));
      out.Put(MIDDLE, 1, MIDDLE, Rail(ToNorth | ToSouth).With(SpawnCollectorType::CartTNT));
      out.Fill(MIDDLE - SIDE, 1, MIDDLE - 1, MIDDLE - SIDE, 1, MIDDLE, Plain(ItemId::Coal_Ore));
      break;
  }
  return out;
}

// --- The hall

void BuildWheel(Scaffold& out) {
  constexpr int AXLE = 8;
  for (int x = -4; x <= 4; ++x)
    for (int y = -4; y <= 4; ++y) {
      const int away = x * x + y * y;
      // The squared distance picks the rim: 4, 1 gives 17 and belongs to it, 3, 3 gives 18 and
      // does not.
      if (away >= 11 && away <= 17)
        out.Put(x, AXLE + y, 0, PLANKS);  // the wheel's rim
      else if (away < 11 && (x == 0 || y == 0 || std::abs(x) == std::abs(y)))
        out.Put(x, AXLE + y, 0, away ? PROP : BEAM);
    }
  for (int z : {-2, 2}) {  // the frame that carries the wheel
    // The legs lean inwards by one cell every two layers, from x = 4 at the floor to x = 1 at the
    // axle.
    for (int i = 0; i < AXLE; ++i)
      for (int side : {-1, 1}) out.Put(side * ((AXLE - i + 1) / 2), 1 + i, z, BEAM);
    out.Put(0, AXLE, z, BEAM);
  }
  out.Put(0, AXLE, -1, BEAM), out.Put(0, AXLE, 1, BEAM);
  // The rim's lowest cell at x = 4 is at y = 7, so the rope begins right below it.
  out.Fill(4, -2, 0, 4, AXLE - 2, 0, PROP);  // the rope, down into the shaft
}

void BuildHall(Scaffold& out, Dice& chance) {
  constexpr int SIDE = 8, TOP = 14, PIT = 5;
  for (int x = -SIDE; x <= SIDE; ++x)
    for (int z = -SIDE; z <= SIDE; ++z) {
      const int away = x * x + z * z;
      // Cells up to a squared distance of 63 are always dug and those beyond 74 never; the dice
      // make the wall between them ragged.
      if (away + chance.Below(12) > 74) continue;
      // The roof is a dome: 14 high in the middle, falling to 10 at the wall, which leaves four
      // cells above the balcony.
      out.Fill(x, 1, z, x, std::min(TOP, UPPER + 4 + (74 - away) / 10), z, AIR), out.Put(x, 0, z, FLOOR);
      if (away >= 27) out.Put(x, UPPER, z, PLANKS);  // the balcony
      // The railing is left out at x = -5, where the ladder reaches the balcony.
      if (away >= 27 && away < 36 && x != -5) out.Put(x, UPPER + 1, z, PROP);
    }
  for (int way = 0; way < 4; ++way) {  // the balcony reaches every gallery
    const int dx = EAST_STEP[way], dz = NORTH_STEP[way];
    // The ragged wall may have left cells standing here, so a way three wide is cut on both
    // levels, whether or not a gallery arrives.
    for (int i = 6; i <= SIDE; ++i)
      for (int j = -1; j <= 1; ++j) {
        const int x = i * dx + j * dz, z = i * dz + j * dx;
        out.Fill(x, 1, z, x, 3, z, AIR), out.Put(x, UPPER, z, PLANKS), out.Fill(x, UPPER + 1, z, x, UPPER + 3, z, AIR);
      }
    for (int j : {-3, 3}) {
      const int x = 6 * dx + j * dz, z = 6 * dz + j * dx;
      out.Fill(x, 1, z, x, UPPER, z, BEAM), out.Put(x, UPPER + 1, z, PROP);
      if (chance.Below(3)) out.Put(x, UPPER + 2, z, Lantern());
    }
  }
  // The shaft has filled with water; a ladder leads out.
  out.Fill(3, -PIT, -1, 5, -PIT + 1, 1, BlockData(ItemId::Flowing_Water, 0));
  // This also takes away the floor that the loop above laid over the shaft.
  out.Fill(3, -PIT + 2, -1, 5, 0, 1, AIR);
  out.Ring(2, -PIT - 1, -2, 6, 0, 2, Plain(ItemId::Cobblestone));
  out.Fill(3, -PIT - 1, -1, 5, -PIT - 1, 1, Plain(ItemId::Cobblestone));
  out.Fill(5, 2 - PIT, 1, 5, 0, 1, Ladder(North));
  // Comes after the shaft is cleared, or the air would erase the lower end of the rope.
  BuildWheel(out);
  // A ladder up to the balcony.
  out.Fill(-5, 1, -3, -5, UPPER, -3, BEAM), out.Fill(-4, 1, -3, -4, UPPER, -3, Ladder(West));
  out.Put(-2, 1, -5, Plain(ItemId::Crafting_Table)), out.Put(-3, 1, -5, Plain(ItemId::Anvil));
  out.Put(2, 1, -6, Slab(ItemId::Wood_Slab)), out.Put(-4, 1, 5, Plain(ItemId::Hay_Bale));
}

}  // namespace

// Grow first decides where galleries run on both levels; then each place adds its galleries to the
// plan, and meeting places and the hall follow. All draws come from the same dice, so an added or
// moved draw changes everything after it.
void PlanMineshaft(Setting& setting, Plan& plan) {
  const Site& site = setting.Site;
  Dice& chance = setting.Chance;
  std::array<Level, 2> levels;
  Grow(levels[0], 7 + chance.Below(4), chance), Grow(levels[1], 4 + chance.Below(4), chance);

  int chests = 0, spawners = 0, carts = 0;
  // Two to five chests for both levels together, in galleries and dead ends alike.
  const int most = 2 + chance.Below(4);
  std::vector<std::pair<Sketch, KitloCore::Vector3i>> meetings;
  for (int floor = 0; floor < 2; ++floor)
    for (int i = -ACROSS; i <= ACROSS; ++i)
      for (int j = -ACROSS; j <= ACROSS; ++j) {
        const int ways = levels[std::size_t(floor)].At(i, j);
        if (!ways) continue;
        const int x = site.X + i * STEP, y = site.Y + floor * UPPER, z = site.Z + j * STEP;
        // Both ends know of a gallery, so only its southern or western end builds it.
        for (int way : {int(North), int(East)})
          if (ways >> way & 1) {
            const bool isEast = way == int(East);
            // True if either end is the hall: from i = -1, j = 0 the gallery to the east ends at
            // 0, 0.
            const bool isOpen = (!i && !j) || (i + isEast == 0 && j + !isEast == 0);
            const Sketch gallery = BuildGallery(chance, chests < most && chance.Below(4) == 0, isOpen);
            // Counts what was really built, before the turn, across the whole width because the
            // side is random.
            for (int cell = 0; cell < WIDTH; ++cell) chests += gallery.At(cell, 1, 4).Holds(ItemId::Chest);
            plan.AddSealed(gallery.Turned(isEast), isEast ? x : x - WIDTH / 2, y, isEast ? z - WIDTH / 2 : z);
          }
        if (!i && !j) continue;
        End end = End::Plain;
        // Clearing the lowest bit leaves nothing if there is only one way: 4 & 3 is 0, but 6 & 5
        // is 4. The first dead end gets the cart and the second a spawner; later ones may get one
        // more spawner, then chests while any are left.
        if ((ways & (ways - 1)) == 0)  // a dead end
          end = carts < 1                                            ? (++carts, End::Cart)
                : spawners < 1 || (spawners < 2 && !chance.Below(3)) ? (++spawners, End::Spawner)
                : chests < most                                      ? (++chests, End::Chest)
                                                                     : End::Plain;
        // The pieces are drawn along z, so a quarter turn lines the cart's rails up with a gallery
        // to the east or west.
        const int turns = ways & (1 << int(East) | 1 << int(West)) ? 1 : 0;
        meetings.emplace_back(BuildMeeting(chance, end).Turned(turns), KitloCore::Vector3i(x, y, z));
      }
  for (const auto& [meeting, at] : meetings) plan.AddSealed(meeting, at.x - WIDTH / 2, at.y, at.z - WIDTH / 2);

  // The 6 is PIT + 1, for the shaft's bottom, and 15 is TOP + 1. The offsets below must match the
  // first two numbers.
  Scaffold hall(8, 6, 15);
  BuildHall(hall, chance);
  plan.AddSealed(hall.What(), site.X - 8, site.Y - 6, site.Z - 8);
}

}  // namespace Qel::Native
