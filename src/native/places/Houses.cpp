/*
 * Builds the village houses: rooms drawn as text get the materials of a style and colour, then a
 * roof and a front, and the finished models are kept for later requests. HouseModel hands a
 * drawing to a Carpenter, which lays it into a larger sketch, adds the roof and last the shutters
 * and the torch or awning at the door; the result is then turned and stored. HouseDesignOf reads
 * size and door from the same drawings without building anything.
 */
#include "native/places/Houses.h"

#include <algorithm>
#include <array>
#include <mutex>

namespace Qel::Native {

using namespace Marks;

namespace {

// The order is tied to Look::Style: the material of a role is at index role - 1, so PLINTH is at 0
// and CRATE at 6. A new role needs its entry at the same place in each look.
enum Role : uint8_t { PLINTH = 1, POST, WALL, BOARDS, FLOOR, SEAT, CRATE, ROLES };

// clang-format off
constexpr Key KEYS[] = {
    {'#', Plain(ItemId::Cobblestone).As(PLINTH)},
    {'P', Plain(ItemId::Wood).As(POST)},
    {'w', Plain(ItemId::Concrete).As(WALL)},
    {'=', Plain(ItemId::Wooden_Planks).As(BOARDS)},
    {'f', Plain(ItemId::Wooden_Planks).As(FLOOR)},
    {'o', Plain(ItemId::Glass_Pane)},
    {'D', Door(North)},
    {'b', Bed(East)}, {'d', Bed(North)}, {'q', Bed(West)},
    {'c', Chest(South, KitloCore::LootTableList::Village).As(CRATE)},
    {'j', Chest(North, KitloCore::LootTableList::Village).As(CRATE)},
    {'T', Facing(ItemId::Crafting_Table, South)},
    {'F', Facing(ItemId::Furnace, South)}, {'G', Facing(ItemId::Furnace, West)},
    {'E', Facing(ItemId::Furnace, East)},
    {'k', Plain(ItemId::Bookshelf)},
    {'u', Slab(ItemId::Wood_Slab, 0, true)},  // a table
    {'n', Stairs(ItemId::Oak_Wood_Stairs, North).As(SEAT)}, {'s', Stairs(ItemId::Oak_Wood_Stairs, South).As(SEAT)},
    {'e', Stairs(ItemId::Oak_Wood_Stairs, East).As(SEAT)}, {'a', Stairs(ItemId::Oak_Wood_Stairs, West).As(SEAT)},
    {'H', Plain(ItemId::Hay_Bale)},
    {'C', Plain(ItemId::Cauldron)},
    {'A', Facing(ItemId::Anvil, South)},
    {'B', Plain(ItemId::Brewing_stand)},
    {'p', Pot(1)}, {'K', Pot(7)},
    {'g', Plain(ItemId::Oak_Fence)},
    {'r', Carpet(14)},
    {'l', Ladder(North)},
    {'1', Torch(North)}, {'2', Torch(East)}, {'3', Torch(South)}, {'4', Torch(West)},
};

// The bottom row of a layer is z = 0, the front, and every design has its door there; AddFront
// counts on it when it hangs something at z - 1. The last layer is the one that carries the roof.
constexpr Drawing COTTAGE(KEYS, R"(
#######
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#######

P#####P
#b..kT#
#.....#
#u....#
#n...G#
#.....#
P##D##P

PwwowwP
w...p.w
o.....o
w.....w
o.....o
w.....w
Pow.woP

P=====P
=..1..=
=.....=
=.....=
=.....=
=.....=
P=====P
)");

constexpr Drawing LONGHOUSE(KEYS, R"(
###########
#fffffffff#
#fffffffff#
#fffffffff#
#fffffffff#
#fffffffff#
###########

P####P####P
#b..k=kb..#
#....=....#
#.........#
#.........#
#uu......T#
P####D####P

PwowwPwwowP
w...p=p...w
w....=....w
o.........o
o.........o
wp........w
PwowwPwwowP

P====P====P
=..1.=.1..=
=....=....=
=.........=
=.........=
=.........=
P====P====P
)");

// An L of two wings, x 0 to 10 with z 0 to 5 and x 0 to 5 with z 0 to 9, the same as its two Roofs
// in HOUSES. The '_' cells count as outdoors: the flat roof skips them, and windows facing them
// can get shutters.
constexpr Drawing CORNER_HOUSE(KEYS, R"(
######_____
#ffff#_____
#ffff#_____
#ffff#_____
#ffff######
#fffffffff#
#fffffffff#
#fffffffff#
#fffffffff#
###########

P####P_____
#....#_____
#d..d#_____
#k..k#_____
#....P####P
#......cuT#
#.........#
#........G#
#......a.G#
P####D####P

PwoowP_____
w....w_____
o....o_____
wp..pw_____
w....PwoowP
w.......p.w
o.........o
o.........o
w.........w
PwoowPwoowP

P====P_____
=..1.=_____
=....=_____
=....=_____
=....P====P
=.....1...=
=.........=
=.........=
=.........=
P====P====P
)");

// The ladder stands in the same cell from y = 1 to 5 and passes through the upper floor at y = 4,
// so it has to be moved in all five layers together.
constexpr Drawing TOWNHOUSE(KEYS, R"(
#######
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#######

P#####P
#l..kk#
#.....#
#....u#
#....a#
#E....#
#T....#
P##D##P

PwwowwP
wl...pw
w.....w
o.....o
o.....o
w.....w
w.....w
Pow.woP

P=====P
=l.1..=
=.....=
=.....=
=.....=
=.....=
=.....=
P=====P

=======
=lffff=
=fffff=
=fffff=
=fffff=
=fffff=
=fffff=
=======

PwwwwwP
wl..b.w
w.....w
w.....w
w.....w
w.....w
wk.b..w
PwwwwwP

PwwowwP
w.....w
o.....o
w.....w
w.....w
o.....o
wp....w
PwowowP

P=====P
=..1..=
=.....=
=.....=
=.....=
=.....=
=.....=
P=====P
)");

constexpr Drawing SMITHY(KEYS, R"(
##########
#ffff#####
#ffff#####
#ffff#####
#ffff#####
#ffff#####
##########

P####P###P
#b..c#FFF#
#....#...#
#........#
#....#..A#
#T...#C..g
P#D##Pg..P

PwowwP###P
w....w...#
o....w...#
w........#
w....w...#
w....w....
Pw.wwP...P

P====P===P
=..1.=.1.=
=....=...=
=....=...=
=....=...=
=....=...=
P====P===P
)");

constexpr Drawing TAVERN(KEYS, R"(
###########
#fffffffff#
#fffffffff#
#fffffffff#
#fffffffff#
#fffffffff#
#fffffffff#
#fffffffff#
###########

P####P####P
#kkCFb..b.#
#.........#
#uuuu.....#
#........s#
#nsn.....u#
#uuu.....n#
#.........#
P####D####P

PwowwPwwowP
wpp.......w
w.........w
op........o
o.........o
w........pw
wr.r......w
w.........w
PwoowPwoowP

P====P====P
=....1....=
=.........=
=.........=
=4.......2=
=.........=
=.........=
=.........=
P====P====P
)");

constexpr Drawing LIBRARY(KEYS, R"(
#########
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#########

P###P###P
#kkkkkkk#
#.......#
#.uu..kk#
#.nn..kk#
#.......#
#T.....q#
P###D###P

PwowPwowP
wkkkkkkkw
o.......o
w.p...kkw
w.....kkw
o.......o
w.......w
PwowPwowP

P===P===P
=kkkkkkk=
=.......=
=.....pp=
=.......=
=.......=
=...3...=
P===P===P
)");

constexpr Drawing BARN(KEYS, R"(
#########
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#########

P###P###P
#HHH..HH#
#HH....H#
#H......#
#.......#
#g.....q#
#T......#
P###D###P

P===P===P
=HH....H=
=H......=
=.......=
o.......o
=.......=
=.......=
P===P===P

P===P===P
=H......=
=.......=
=.......=
=.......=
=.......=
=.......=
P===P===P

P===P===P
=...1...=
=.......=
=.......=
=.......=
=.......=
=...3...=
P===P===P
)");

constexpr Drawing HUT(KEYS, R"(
#####
#fff#
#fff#
#fff#
#####

P###P
#b.k#
#...#
#T..#
P#D#P

PwowP
w..pw
o...o
w...w
Pw.wP

P===P
=.1.=
=...=
=...=
P===P
)");

constexpr Drawing BAKERY(KEYS, R"(
#########
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#fffffff#
#########

P##FFF##P
#.......#
#T.....q#
#uuuu...#
#......c#
#.......#
P###D###P

Pw#####wP
w.......w
o.......o
wp.p....w
o.......o
w.......w
PwowPwowP

P=#####=P
=1.....1=
=.......=
=.......=
=.......=
=.......=
P===P===P
)");

constexpr Drawing SCHOOL(KEYS, R"(
#######
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#######

P##P##P
#kkTkk#
#.....#
#.s.s.#
P.u.u.P
#.s.s.#
#.u.u.#
#.....#
#b...j#
P##D##P

PowPwoP
w.....w
o.....o
w.....w
P.....P
w.....w
o.....o
w.....w
w.....w
Pow.woP

PowPwoP
w.....w
o.....o
w.....w
P.....P
w.....w
o.....o
w.....w
w.....w
PwwwwwP

P==P==P
=..1..=
=.....=
=.....=
P.....P
=.....=
=.....=
=.....=
=..3..=
P==P==P
)");

constexpr Drawing APOTHECARY(KEYS, R"(
#######
#fffff#
#fffff#
#fffff#
#fffff#
#fffff#
#######

P#####P
#lkkkk#
#.....#
#.....#
#C...u#
#B....#
P##D##P

PwwwwwP
wl.p.Kw
o.....o
w.....w
o.....o
w.....w
Pow.woP

P=====P
=l.1..=
=.....=
=.....=
=.....=
=.....=
P=====P

=======
=lffff=
=fffff=
=fffff=
=fffff=
=fffff=
=======

PwwwwwP
wl..b.w
w.....w
wk....w
wk...cw
w.....w
PwwwwwP

PwowowP
w.....w
o.....o
w.....w
wp....w
o.....o
PwowowP

P=====P
=..1..=
=.....=
=.....=
=.....=
=.....=
P=====P
)");
// clang-format on

// --- Roofs

struct Roof {
  // Both ends belong to the house, so one that is 7 wide has X = 0 and ToX = 6. ToX = 0 marks a
  // roof that is not there.
  int X, Z, ToX, ToZ;  // the walls below
  bool IsAlongX;       // the ridge
};

struct House {
  const Drawing& Body;
  std::array<Roof, 2> Roofs;  // the second may be empty
  bool HasChest;
};

constexpr House HOUSES[] = {
    {COTTAGE, {{{0, 0, 6, 6, false}}}, false},
    {LONGHOUSE, {{{0, 0, 10, 6, true}}}, false},
    {CORNER_HOUSE, {{{0, 0, 10, 5, true}, {0, 0, 5, 9, false}}}, true},
    {TOWNHOUSE, {{{0, 0, 6, 7, false}}}, false},
    {SMITHY, {{{0, 0, 9, 6, true}}}, true},
    {TAVERN, {{{0, 0, 10, 8, true}}}, true},
    {LIBRARY, {{{0, 0, 8, 7, true}}}, false},
    {BARN, {{{0, 0, 8, 7, false}}}, false},
    {HUT, {{{0, 0, 4, 4, false}}}, false},
    {BAKERY, {{{0, 0, 8, 6, true}}}, true},
    {SCHOOL, {{{0, 0, 6, 9, false}}}, true},
    {APOTHECARY, {{{0, 0, 6, 6, false}}}, true},
};
static_assert(std::size(HOUSES) == HOUSE_DESIGNS);

struct Look {
  std::array<Material, ROLES - 1> Style;  // by role
  ItemId Tiles;                           // stairs
  Material Ridge, Cover;                  // a slab, and the whole block
  int Awning = 0;
};

constexpr Material OAK{ItemId::Wooden_Planks, 0}, SPRUCE{ItemId::Wooden_Planks, 1}, ACACIA{ItemId::Wooden_Planks, 4},
    DARK_OAK{ItemId::Wooden_Planks, 5}, SANDSTONE{ItemId::Sandstone, 0}, SMOOTH_SANDSTONE{ItemId::Sandstone, 2},
    COBBLE{ItemId::Cobblestone}, CHEST{ItemId::Chest}, STONE{ItemId::Stone}, BRICKS{ItemId::Bricks},
    STONE_BRICKS{ItemId::Stone_Bricks}, CLAY{ItemId::Hardened_Clay};

// One row for a style, one entry in it for a colour. HouseModel caps the row at Log, so styles
// numbered above Log share its looks and differ only in what Carpenter does with them.
constexpr Look LOOKS[][HOUSE_COLOURS] = {
    {{{COBBLE, {ItemId::Wood, 5}, {ItemId::Concrete, 0}, DARK_OAK, OAK, {ItemId::Oak_Wood_Stairs}, CHEST},
      ItemId::Brick_Stairs,
      {ItemId::Stone_Slab, 4},
      {ItemId::Bricks}},
     {{STONE_BRICKS, {ItemId::Wood, 1}, {ItemId::Wooden_Planks, 2}, SPRUCE, OAK, {ItemId::Birch_Wood_Stairs}, CHEST},
      ItemId::Brick_Stairs,
      {ItemId::Stone_Slab, 4},
      {ItemId::Bricks}},
     {{BRICKS, {ItemId::Wood, 5}, {ItemId::Stained_Clay, 0}, DARK_OAK, SPRUCE, {ItemId::Spruce_Wood_Stairs}, CHEST},
      ItemId::Nether_Brick_Stairs,
      {ItemId::Stone_Slab, 6},
      {ItemId::Nether_Brick}}},
    {{{SANDSTONE,
       SMOOTH_SANDSTONE,
       {ItemId::Stained_Clay, 0},
       {ItemId::Stained_Clay, 0},
       ACACIA,
       {ItemId::Acacia_Wood_Stairs},
       CHEST},
      ItemId::Sandstone_Stairs,
      {ItemId::Stone_Slab, 1},
      SMOOTH_SANDSTONE,
      14},
     {{SANDSTONE, {ItemId::Wood, 4}, CLAY, CLAY, ACACIA, {ItemId::Acacia_Wood_Stairs}, CHEST},
      ItemId::Sandstone_Stairs,
      {ItemId::Stone_Slab, 1},
      SMOOTH_SANDSTONE,
      11},
     {{CLAY, SMOOTH_SANDSTONE, SANDSTONE, {ItemId::Stained_Clay, 1}, ACACIA, {ItemId::Acacia_Wood_Stairs}, CHEST},
      ItemId::Sandstone_Stairs,
      {ItemId::Stone_Slab, 1},
      {ItemId::Stained_Clay, 1},
      4}},
    {{{COBBLE, {ItemId::Wood, 5}, {ItemId::Wood, 1}, SPRUCE, SPRUCE, {ItemId::Spruce_Wood_Stairs}, CHEST},
      ItemId::Dark_Oak_Wood_Stairs,
      {ItemId::Wood_Slab, 5},
      DARK_OAK},
     {{STONE, {ItemId::Wood, 1}, SPRUCE, DARK_OAK, SPRUCE, {ItemId::Spruce_Wood_Stairs}, CHEST},
      ItemId::Spruce_Wood_Stairs,
      {ItemId::Wood_Slab, 1},
      SPRUCE},
     {{STONE_BRICKS, {ItemId::Wood, 5}, {ItemId::Wood, 1}, DARK_OAK, SPRUCE, {ItemId::Spruce_Wood_Stairs}, CHEST},
      ItemId::Dark_Oak_Wood_Stairs,
      {ItemId::Wood_Slab, 5},
      DARK_OAK}},
};

constexpr Mark Of(Material material) { return Plain(material.Id, material.Decor); }

// Works in the coordinates of the drawing, which Put and IsFree shift by HOUSE_RIM into the larger
// `_out`. That makes -1 a valid place for eaves, shutters and awnings, as long as the rim is at
// least 1. The constructor does all the work.
class Carpenter {
 public:
  Carpenter(const House& house, VillageStyle style, const Look& look, bool hasChest)
      : _house(house),
        _style(style),
        _look(look),
        _body(Sketch(house.Body, MaterialsOf(look, hasChest))),
        _top(_body.SizeY() - 1),
        _out(_body.SizeX() + 2 * HOUSE_RIM, _body.SizeY() + 14, _body.SizeZ() + 2 * HOUSE_RIM) {
    // The body goes in first, since the roof lies on it and the chimney replaces some of its
    // cells. The front comes last, as shutters only take cells that neither body nor roof has
    // used.
    _out.Draw(_body, HOUSE_RIM, 0, HOUSE_RIM);
    style == VillageStyle::Clay ? LayFlatRoof() : RaiseRoof();
    AddFront();
  }

  const Sketch& Done() const { return _out; }

 private:
  static std::array<Material, ROLES - 1> MaterialsOf(const Look& look, bool hasChest) {
    auto materials = look.Style;
    if (!hasChest) materials[CRATE - 1] = {ItemId::Bookshelf};
    return materials;
  }

  Mark As(Role role) const { return Of(_look.Style[std::size_t(role - 1)]); }
  void Put(int x, int y, int z, const Mark& mark) { _out.Put(x + HOUSE_RIM, y, z + HOUSE_RIM, mark); }
  bool IsFree(int x, int y, int z) const { return _out.At(x + HOUSE_RIM, y, z + HOUSE_RIM).What == Mark::Use::Leave; }

  // Covers each cell of the house, rooms and walls alike, one above the top layer. A whole block
  // below means a wall, which gets a parapet as well: a full block over posts, a slab between
  // them.
  void LayFlatRoof() {
    for (int x = 0; x < _body.SizeX(); ++x)
      for (int z = 0; z < _body.SizeZ(); ++z) {
        const Mark& below = _body.At(x, _top, z);
        if (below.What == Mark::Use::Leave) continue;
        Put(x, _top + 1, z, Of(_look.Cover));
        if (!IsWhole(below.Block.ItemId())) continue;
        const bool isPost = below.Block.ItemId() == _look.Style[POST - 1].Id;
        Put(x, _top + 2, z, isPost ? Of(_look.Cover) : Slab(_look.Ridge.Id, _look.Ridge.Decor));
      }
  }

  // How far a cell lies from the eaves, which hang one block beyond the walls, and where the roof climbs to there.
  struct Pitch {
    // -1 means that no roof covers the cell; 0 is the eaves.
    int Steps = -1;
    Direction Climbs = North;
    bool IsRidge = false;
  };
  // Measures the distance to the nearer eaves for each roof over the cell; where two cross, the
  // higher wins. The cottage has walls from x = 0 to 6: x = -1 gives 0 steps, x = 5 gives min(6,
  // 2) = 2, climbing West, and x = 3 gives 4 from both sides, the ridge. Over an even width the
  // two slopes meet without a ridge cell.
  Pitch PitchAt(int x, int z) const {
    Pitch highest;
    for (const Roof& roof : _house.Roofs) {
      if (!roof.ToX || x < roof.X - 1 || x > roof.ToX + 1 || z < roof.Z - 1 || z > roof.ToZ + 1) continue;
      const int low = roof.IsAlongX ? z - roof.Z + 1 : x - roof.X + 1;
      const int high = roof.IsAlongX ? roof.ToZ + 1 - z : roof.ToX + 1 - x;
      const Direction up = roof.IsAlongX ? North : East;
      if (const int steps = std::min(low, high); steps > highest.Steps)
        highest = {steps, low < high ? up : Behind(up), low == high};
    }
    return highest;
  }

  bool IsSteep() const { return _style >= VillageStyle::Log; }

  void RaiseRoof() {
    for (int x = -1; x <= _body.SizeX(); ++x)
      for (int z = -1; z <= _body.SizeZ(); ++z) {
        const Pitch pitch = PitchAt(x, z);
        if (pitch.Steps < 0) continue;
        // A steep roof rises two blocks per step, so a second block at `low` closes the gap to the
        // step before: at 3 steps the slope lies at _top + 6 over a block at _top + 5, and the
        // step before at _top + 4.
        const int y = _top + (IsSteep() ? 2 : 1) * pitch.Steps, low = IsSteep() && pitch.Steps ? y - 1 : y;
        const bool isSnowy = _style == VillageStyle::Snowy && pitch.Steps > 0;
        const Mark& below = _body.At(x, _top, z);
        // Fills the loft between top layer and slope: walls are carried up as gables, rooms are
        // cleared to AIR. Where the roof overhangs the gables this relies on _body.At giving Leave
        // outside the body, or the overhang would be filled as well.
        for (int fill = _top + 1; fill < low && below.What != Mark::Use::Leave; ++fill) {
          const bool isWall = IsWhole(below.Block.ItemId());
          const bool isWindow = isWall && fill == _top + 2 && pitch.IsRidge;
          const bool isCeiling = isSnowy && fill >= low - 2;
          Put(x, fill, z,
              isCeiling  ? Of(_look.Cover)
              : !isWall  ? AIR
              : isWindow ? Plain(ItemId::Glass_Pane)
                         : As(WALL));
        }
        if (low < y) Put(x, low, z, isSnowy ? Plain(ItemId::Snow_Block) : Of(_look.Cover));
        if (!pitch.IsRidge)
          Put(x, y, z, Stairs(isSnowy ? ItemId::Snow_Stairs : _look.Tiles, pitch.Climbs));
        else
          Put(x, y, z, isSnowy ? Plain(ItemId::Snow_Block) : Slab(_look.Ridge.Id, _look.Ridge.Decor));
      }
    AddChimney();
  }

  void AddChimney() {
    for (int x = 0; x < _body.SizeX(); ++x)
      for (int z = 0; z < _body.SizeZ(); ++z) {
        // Only the first furnace gets a chimney, and flat roofs never come here. Under a roof that
        // is not steep, the cottage's furnace at x = 5 has 2 steps: with _top = 3 the stack runs
        // from y = 2 to 3 + 2 + 2 = 7, through the roof at 5, with a wall piece at 8.
        if (!_body.At(x, 1, z).Holds(ItemId::Furnace)) continue;
        const int top = _top + (IsSteep() ? 2 : 1) * PitchAt(x, z).Steps + 2;
        for (int y = 2; y <= top; ++y) Put(x, y, z, Plain(ItemId::Cobblestone));
        return Put(x, top + 1, z, Plain(ItemId::Cobblestone_Wall));
      }
  }

  // Adds shutters, and a torch or an awning above the door.
  void AddFront() {
    struct Side {
      Direction Wall;  // seen from outside
      int X, Z;
    };
    constexpr Side SIDES[] = {{North, 0, -1}, {South, 0, 1}, {East, -1, 0}, {West, 1, 0}};
    for (int y = 1; y <= _top; ++y)
      for (int x = 0; x < _body.SizeX(); ++x)
        for (int z = 0; z < _body.SizeZ(); ++z) {
          const Mark& mark = _body.At(x, y, z);
          if (mark.Holds(ItemId::Wooden_door)) HangOverDoor(x, z - 1);
          if (!mark.Holds(ItemId::Glass_Pane) || _style == VillageStyle::Clay) continue;
          for (const Side& side : SIDES)
            for (int step : {-1, 1}) {
              const int sx = x + (side.X ? 0 : step), sz = z + (side.X ? step : 0);
              const Mark& wall = _body.At(sx, y, sz);
              // The window must look outdoors, the block beside it must be whole, and the place
              // before that block must be free, which also lets two windows with one block between
              // them share a shutter. The cottage's back window at x = 3, z = 6 gets its shutters
              // at x = 2 and 4, z = 7.
              if (_body.At(x + side.X, y, z + side.Z).What == Mark::Use::Leave && wall.What == Mark::Use::Place &&
                  IsWhole(wall.Block.ItemId()) && IsFree(sx + side.X, y, sz + side.Z))
                Put(sx + side.X, y, sz + side.Z, Shutter(side.Wall));
            }
        }
  }

  void HangOverDoor(int x, int z) {
    if (_style != VillageStyle::Clay) return Put(x, 3, z, Torch(North));
    for (int step = -1; step <= 1; ++step) Put(x + step, 3, z, Ramp(ItemId::SlopeWool, North, _look.Awning));
  }

  const House& _house;
  const VillageStyle _style;
  const Look& _look;
  // _top and _out are computed from _body, and members are initialised in the order of their
  // declaration, so _body has to stay before them.
  const Sketch _body;
  const int _top;
  // The 14 layers above the body leave room for the tallest roofs: tavern and barn climb 5 steps,
  // which is 10 blocks when steep.
  Sketch _out;
};

}  // namespace

// Sizes are those of the drawing, unturned and without the rim. The table is worked out at the
// first call, by one thread while others wait, and the reference stays valid until the program
// ends. `design` is not checked and has to lie between 0 and HOUSE_DESIGNS - 1.
const HouseDesign& HouseDesignOf(int design) {
  static const auto designs = [] {
    std::array<HouseDesign, HOUSE_DESIGNS> all{};
    for (std::size_t i = 0; i < all.size(); ++i) {
      const Drawing& body = HOUSES[i].Body;
      all[i] = {body.SizeX(), body.SizeZ(), 0, HOUSES[i].HasChest};
      body.ForEach([&](int x, int, int, const Mark& mark) {
        if (mark.Holds(ItemId::Wooden_door)) all[i].DoorX = x;
      });
    }
    return all;
  }();
  return designs[std::size_t(design)];
}

// Builds each combination at its first request and then hands out the same shared model. The entry
// is found with turns & 3, so 5 leads to that of 1; the other indices are not checked.
std::shared_ptr<const Model> HouseModel(int design, VillageStyle style, int colour, bool hasChest, int turns) {
  struct Entry {
    std::once_flag IsBuilt;
    std::shared_ptr<const Model> What;
  };
  // Each entry has its own flag, so different houses can be built at the same time, while a second
  // request for the same one waits for the first. Should the building throw, the flag stays unset
  // and the next call tries again.
  static Entry houses[HOUSE_DESIGNS][VILLAGE_STYLES][HOUSE_COLOURS][2][4];
  Entry& entry = houses[design][int(style)][colour][hasChest][turns & 3];
  std::call_once(entry.IsBuilt, [&] {
    const Carpenter carpenter(HOUSES[design], style, LOOKS[std::min(int(style), int(VillageStyle::Log))][colour],
                              hasChest);
    entry.What = carpenter.Done().Turned(turns).Finish();
  });
  return entry.What;
}

}  // namespace Qel::Native
