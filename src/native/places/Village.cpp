// Lanes that run from a square into the land, with houses, fields and lamps along them.
#include <algorithm>
#include <array>
#include <cstdlib>

#include "native/places/Houses.h"
#include "native/places/Plan.h"

namespace Qel::Native {

using namespace Marks;

namespace {

// --- What stands outside

enum Role : uint8_t { STONE = 1, POST, BOARDS, PATH, CLOTH };

// clang-format off
constexpr Key KEYS[] = {
    {'#', Plain(ItemId::Cobblestone).As(STONE)},
    {'P', Plain(ItemId::Wood).As(POST)},
    {'=', Plain(ItemId::Wooden_Planks).As(BOARDS)},
    {':', Plain(ItemId::Grass_Path).As(PATH)},
    {'~', Plain(ItemId::Flowing_Water)},
    {'g', Plain(ItemId::Oak_Fence)},
    {'u', Slab(ItemId::Wood_Slab, 0, true)},
    {'-', Slab(ItemId::Stone_Slab, 3)},
    {'^', Stairs(ItemId::Cobblestone_Stairs, North)}, {'v', Stairs(ItemId::Cobblestone_Stairs, South)},
    {'>', Stairs(ItemId::Cobblestone_Stairs, East)}, {'<', Stairs(ItemId::Cobblestone_Stairs, West)},
    {'L', Lantern(true)},
    {'R', Plain(ItemId::Wool, 14).As(CLOTH)}, {'W', Plain(ItemId::Wool)},
    {'r', Ramp(ItemId::SlopeWool, North, 14).As(CLOTH)}, {'w', Ramp(ItemId::SlopeWool, North)},
    {'H', Plain(ItemId::Hay_Bale)}, {'M', Plain(ItemId::Melon_block)}, {'Q', Facing(ItemId::Pumpkin, South)},
    {'f', Plain(ItemId::Farmland, 7)},
    {'t', Plain(ItemId::Grass_Block)}, {'1', Plain(ItemId::Flower)}, {'2', Plain(ItemId::Dandelion)},
    {'h', Hedge()},
};

// Its rim is as high as anybody climbs, and its water is shallow: whoever steps in also gets out.
constexpr Drawing WELL(KEYS, R"(
3*#####
#####
#####
#####
#####

P###P
#~~~#
#~~~#
#~~~#
P###P

g___g
_..._
_..._
_..._
g___g

g___g
_..._
_.L._
_..._
g___g

vvvvv
>===<
>===<
>===<
^^^^^

_____
_vvv_
_>#<_
_^^^_
_____
)");

constexpr Drawing STALL(KEYS, R"(
:::::
:::::
:::::

g...g
.....
gMuQg

g...g
.....
g...g

g...g
.....
g...g

RWRWR
RWRWR
rwrwr
)");

constexpr Drawing CART(KEYS, R"(
:::::
:::::
:::::

g...g
.HHu.
g...g

.....
.H...
.....

.....
.....
.....

.....
.....
.....
)");

constexpr Drawing FLOWER_BED(KEYS, R"(
###
#t#
###

-h-
h1h
-h-
)");

// The post stands at x 0 and the lantern hangs at x 1, with two free cells between it and the
// ground. Light relies on this: it turns the arm over the edge of the lane.
constexpr Drawing LAMP(KEYS, R"(
#_

g_

g_

gL

gP
)");

// The gap in the fence is at x 4, the middle of nine cells. PlaceField passes that number as the
// door, so the two must change together.
constexpr Drawing FIELD(KEYS, R"(
=========
=fffffff=
=fffffff=
=~~~~~~~=
=fffffff=
=fffffff=
=========

ggggggggg
g.......g
g.......g
g.......g
g.......g
g.......g
gggg.gggg

_________
_......._
_......._
_......._
_......._
_......._
_________
)");

// --- What is seen from afar

constexpr Key TOWER_KEYS[] = {
    {'#', Plain(ItemId::Cobblestone).As(STONE)},
    {'P', Plain(ItemId::Wood).As(POST)},
    {'w', Plain(ItemId::Concrete).As(CLOTH)},
    {'=', Plain(ItemId::Wooden_Planks).As(BOARDS)},
    {'o', Plain(ItemId::Glass_Pane)},
    {'g', Plain(ItemId::Oak_Fence)},
    {'D', Door(North)},
    {'c', Chest(East, KitloCore::LootTableList::Village)}, {'n', Chest(North, KitloCore::LootTableList::Village)},
    {'l', Ladder(North)},
    {'H', Plain(ItemId::Hay_Bale)},
    {'T', Facing(ItemId::Crafting_Table, South)},
    {'1', Torch(North)}, {'3', Torch(South)},
    {'L', Lantern(true)},
};

// The door is in the middle of the last row, which is the south side and z 0. The ladder passes
// through the upper floor in the same column, so that cell must stay a ladder in each layer up to
// there.
constexpr Drawing MILL(TOWER_KEYS, R"(
__###__
_#===#_
#=====#
#=====#
#=====#
_#===#_
__###__

__###__
_#.l.#_
#.....#
#c...T#
#HH...#
_#...#_
__#D#__

__###__
_#.l.#_
o.....o
#.....#
#H....#
_#...#_
__#.#__

__###__
_#.l.#_
#.....#
#.....#
#.....#
_#.3.#_
__###__

__www__
_w=l=w_
w=====w
w=====w
w=====w
_w===w_
__www__

3*__www__
_w.l.w_
w.....w
o.....o
w.....w
_w...w_
__wow__

_______
__www__
_w===w_
_w===w_
_w===w_
__www__
_______

2*_______
__www__
_w...w_
_o...o_
_w...w_
__w=w__
_______
)");

// The shaft stands one cell behind the front wall, so its middle is at z 4 and not 3. Watchtower
// uses that number for the roof and for the beam from which the lantern in the top layer hangs.
constexpr Drawing WATCHTOWER(TOWER_KEYS, R"(
_______
#######
#=====#
#=====#
#=====#
#=====#
#=====#
#######

_______
P##P##P
#..l..#
#.....#
P.....P
#.....#
#T...n#
P##D##P

_______
PwwPwwP
w..l..w
w.....w
P.....P
o.....o
w.....w
Pww.wwP

_______
P==P==P
=..l..=
=.....=
P.....P
=.....=
=..3..=
P==P==P

_______
=======
===l===
=======
=======
=======
=======
=======

5*_______
_PwwwP_
_w.l.w_
_w...w_
_w...w_
_PwwwP_
_______
_______

_______
_PwwwP_
_w.l.w_
_o...o_
_w...w_
_PwowP_
_______
_______

_______
_PwwwP_
_w.l.w_
_w...w_
_w...w_
_PwwwP_
_______
_______

=======
=P===P=
===l===
=======
=======
=P===P=
=======
_______

ggggggg
gP...Pg
g.....g
g.....g
g.....g
gP...Pg
ggggggg
_______

_______
_P...P_
_....._
_....._
_....._
_P...P_
_______
_______

_______
_P...P_
_....._
_..L.._
_....._
_P...P_
_______
_______
)");
// clang-format on

struct Look {
  // Roles start at 1 and these arrays at 0, so a role is looked up with `[ROLE - 1]`. The order
  // has to be that of `Role`: stone, posts, boards, path, cloth.
  std::array<Material, 5> Style, Tower;  // by role
  ItemId Steps, TowerRoof;
  Material Spire;
};

constexpr Material OAK{ItemId::Wooden_Planks, 0}, SPRUCE{ItemId::Wooden_Planks, 1}, DARK_OAK{ItemId::Wooden_Planks, 5},
    COBBLE{ItemId::Cobblestone}, SANDSTONE{ItemId::Sandstone, 0}, SMOOTH{ItemId::Sandstone, 2};

// The place in this table is the number of the VillageStyle. Styles above Log share the last
// entry, so a new style with its own look needs a change in the constructor of Village too.
constexpr Look LOOKS[] = {
    {{COBBLE, {ItemId::Wood, 5}, OAK, {ItemId::Grass_Path}, {ItemId::Wool, 14}},
     {COBBLE, {ItemId::Wood, 5}, DARK_OAK, {ItemId::Grass_Path}, {ItemId::Concrete, 0}},
     ItemId::Cobblestone_Stairs,
     ItemId::Dark_Oak_Wood_Stairs,
     DARK_OAK},
    {{SANDSTONE, SMOOTH, {ItemId::Wooden_Planks, 4}, SMOOTH, {ItemId::Wool, 11}},
     {SANDSTONE, SMOOTH, {ItemId::Wooden_Planks, 4}, SMOOTH, {ItemId::Stained_Clay, 0}},
     ItemId::Sandstone_Stairs,
     ItemId::Sandstone_Stairs,
     {ItemId::Stained_Clay, 9}},
    {{COBBLE, {ItemId::Wood, 5}, SPRUCE, {ItemId::Gravel}, {ItemId::Wool, 13}},
     {COBBLE, {ItemId::Wood, 5}, SPRUCE, {ItemId::Gravel}, {ItemId::Wood, 1}},
     ItemId::Cobblestone_Stairs,
     ItemId::Spruce_Wood_Stairs,
     DARK_OAK},
};

// Biomes that are not named here get timber, so a new one still has a village that works.
VillageStyle StyleOf(BiomeId biome) {
  switch (biome) {
    case BiomeId::Desert:
    case BiomeId::desert_hills:
    case BiomeId::Savanna:
    case BiomeId::savanna_rock:
    case BiomeId::HotGrassDesert:
    case BiomeId::GrassDesert:
      return VillageStyle::Clay;
    case BiomeId::Taiga:
      return VillageStyle::Log;
    case BiomeId::Tundra:
    case BiomeId::ice_flats:
    case BiomeId::taiga_cold:
      return VillageStyle::Snowy;
    default:
      return VillageStyle::Timber;
  }
}

// --- The plan

constexpr int SQUARE = 7;    // blocks from the well to each side
constexpr int LANE = 1;      // blocks of a lane beside its middle
constexpr int LONGEST = 42;  // blocks of a lane, from the well
constexpr int MOST_CHESTS = 4, MOST_FIELDS = 3;
constexpr int STEEPEST = 4;  // blocks that a plot may have to be dug out or filled up

// A piece of land from one corner to the other, both included.
struct Plot {
  int X, Z, ToX, ToZ;
};

// A lane runs away from the well. `along` counts blocks from there, `beside` to its right.
struct Lane {
  Direction To;
  // Bends stay within 5 blocks of the straight line, so a byte is plenty. Levels are stored
  // without a sign and must lie between 0 and 255.
  std::array<int8_t, LONGEST + 1> Bend{};                  // sideways offset of the middle of the lane
  std::array<uint8_t, LONGEST + 1> Level{};                // the highest cell of ground
  std::array<std::array<int8_t, 2>, LONGEST + 1> Paths{};  // to doors on the left and right: blocks beside it
  std::array<int, 2> Next{SQUARE + 2, SQUARE + 2};         // where to look for the next plot, on the left and right
  // PlaceTower shortens `Longest`, while `End` grows with each house or field. Only the part up to
  // `End` is paved and lit, so a lane that nobody settles on leaves no trace.
  int Longest = LONGEST, End = SQUARE;                     // where it may end, and where it does
};

struct Step {
  int X, Z;
};
// One step further in this table is a turn to the left, three steps are a turn to the right. At,
// FindSpot and the turns of the towers count on that order.
constexpr Step STEPS[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};  // by direction

class Village {
 public:
  // Members are set in the order of their declaration: `_chance` must come before `_wanted`, which
  // throws the dice, and `_style` before `_look`. `_taken` holds a square with sides of twice the
  // reach.
  Village(Setting& setting, Plan& plan)
      : _setting(setting),
        _chance(setting.Chance),
        _plan(plan),
        _site(setting.Site),
        _style(StyleOf(setting.Site.Biome)),
        _look(LOOKS[std::min(int(_style), int(VillageStyle::Log))]),
        _taken(std::size_t(4 * _site.Reach * _site.Reach)) {}

  void Build() {
    // Clearing the low four bits rounds down to a multiple of 16, below zero too: 37 becomes 32
    // and -5 becomes -16.
    _plan.Heart = KitloCore::Vector3i(_site.X & ~15, _site.Y, _site.Z & ~15);
    Take({_site.X - SQUARE - 1, _site.Z - SQUARE - 1, _site.X + SQUARE + 1, _site.Z + SQUARE + 1});
    const int first = _chance.Below(4), count = 3 + (_chance.Below(3) > 0);
    std::vector<Lane> lanes;
    for (int i = 0; i < count; ++i) lanes.push_back(Draw(Direction((first + i) & 3)));
    // The tower comes before the rows are taken, since it stands across its lane and would find
    // its own ground occupied. It also shortens the lane, and so the number of rows to take.
    PlaceTower(lanes[0]);
    for (const Lane& lane : lanes)
      for (int along = SQUARE + 1; along <= lane.Longest; ++along) Take(RowOf(lane, along));
    Settle(lanes);
    LaySquare();
    // Marks where the paving begins among the parts, so that the rotation below can bring it to
    // the front. Whatever is added before this line ends up behind the paving.
    const auto built = std::ptrdiff_t(_plan.Parts.size());
    for (const Lane& lane : lanes) Pave(lane);
    // Houses come after the lanes, whose paths lead under the torches and awnings above their doors.
    std::ranges::rotate(_plan.Parts, _plan.Parts.begin() + built);
    for (const Lane& lane : lanes) Light(lane);
  }

 private:
  // --- Places beside a lane

  Step At(const Lane& lane, int along, int beside) const {
    // With To 0, ahead is (0, -1) and right is (-1, 0): 10 along and 2 beside is the site's x - 2
    // and z - 10. A negative `beside` lies to the left.
    const Step ahead = STEPS[int(lane.To)], right = STEPS[(int(lane.To) + 3) & 3];
    return {_site.X + ahead.X * along + right.X * beside, _site.Z + ahead.Z * along + right.Z * beside};
  }
  static Plot Between(Step a, Step b) {
    // Sorts the corners, because on two of the four directions, and on the left side, the numbers
    // run downwards. ForEach would visit nothing if a corner were the wrong way round.
    return {std::min(a.X, b.X), std::min(a.Z, b.Z), std::max(a.X, b.X), std::max(a.Z, b.Z)};
  }
  static Plot Grown(Plot p, int by) { return {p.X - by, p.Z - by, p.ToX + by, p.ToZ + by}; }

  template <class Visit>
  static void ForEach(Plot plot, Visit visit) {
    for (int x = plot.X; x <= plot.ToX; ++x)
      for (int z = plot.Z; z <= plot.ToZ; ++z) visit(x, z);
  }

  bool IsInside(int x, int z) const {
    constexpr int RIM = 6;  // for the slopes around
    return std::max(std::abs(x - _site.X), std::abs(z - _site.Z)) < _site.Reach - RIM;
  }
  std::size_t Index(int x, int z) const {
    // Holds for offsets from -Reach to Reach - 1; beyond them the number is wrong or out of range.
    // Take does not check, so ask IsFree first or stay near the well. With a reach of 64 the well
    // itself is 64 * 128 + 64 = 8256.
    return std::size_t((x - _site.X + _site.Reach) * 2 * _site.Reach + z - _site.Z + _site.Reach);
  }
  void Take(Plot plot) {
    ForEach(plot, [&](int x, int z) { _taken[Index(x, z)] = true; });
  }
  bool IsFree(Plot plot) const {
    // Two opposite corners are enough, as the area inside the rim is a square. This must come
    // before the loop, which would otherwise read outside `_taken`.
    bool isFree = IsInside(plot.X, plot.Z) && IsInside(plot.ToX, plot.ToZ);
    if (isFree) ForEach(plot, [&](int x, int z) { isFree &= !_taken[Index(x, z)]; });
    return isFree;
  }
  bool Fits(Plot plot, int level) {
    if (!IsFree(plot)) return false;
    // Looks at nine points only: corners, middles of the sides and the centre. A pit or a pond
    // between them goes unnoticed, the more easily the larger the plot.
    for (int x : {plot.X, (plot.X + plot.ToX) / 2, plot.ToX})
      for (int z : {plot.Z, (plot.Z + plot.ToZ) / 2, plot.ToZ})
        if (!_setting.IsDry(x, z) || std::abs(_setting.Height(x, z) - level) > STEEPEST) return false;
    return true;
  }

  // --- Lanes

  Lane Draw(Direction to) {
    constexpr int STRAIGHT = 7, WIDEST = 4, TREAD = 3;  // blocks between two bends, and between two steps
    Lane lane{.To = to};
    int bend = 0, aim = _chance.Below(2 * WIDEST + 1) - WIDEST, level = _site.Y, stepped = 0;
    for (int along = 0; along <= LONGEST; ++along) {
      // Bends can come at 14, 21, 28, 35 and 42, one block each. With an aim of 2 the lane is at 1
      // from 14 on and at 2 from 21 on; at 28 a new aim is thrown, which may be the same again.
      if (along > SQUARE + 2 && along % STRAIGHT == 0) {
        if (bend == aim) aim = _chance.Below(2 * WIDEST + 1) - WIDEST;
        bend += (aim > bend) - (aim < bend);
      }
      const Step middle = At(lane, along, bend);
      const int ground = std::max(_setting.Height(middle.X, middle.Z), _setting.LowestGround);
      // The level follows the ground by one block at a time, at least 3 blocks apart, and lags
      // behind on steep land. Up to 8 along it stays at that of the site, so that the lane leaves
      // the square without a step.
      if (along > SQUARE + 1 && along - stepped >= TREAD && ground != level)
        level += ground > level ? 1 : -1, stepped = along;
      lane.Bend[std::size_t(along)] = int8_t(bend), lane.Level[std::size_t(along)] = uint8_t(level);
    }
    return lane;
  }

  Plot RowOf(const Lane& lane, int along, int left = 0, int right = 0) const {
    const int bend = lane.Bend[std::size_t(along)];
    return Between(At(lane, along, bend - LANE - left), At(lane, along, bend + LANE + right));
  }

  // All lanes grow side by side, so that a small village is a round one.
  void Settle(std::vector<Lane>& lanes) {
    // Goes round until no lane finds room for anything more. Each side gets one plot a round at
    // most, and `next` only moves forward, so places once refused are not tried again and the loop
    // must end.
    for (bool more = true; more;) {
      more = false;
      for (Lane& lane : lanes)
        for (int side : {1, -1}) {
          int& next = lane.Next[side > 0];
          for (int placed = 0; !placed && next < lane.Longest - 4;) {
            placed = Place(lane, next, side);
            next = placed ? placed : next + 1;
            more |= placed > 0;
          }
        }
    }
  }

  // Whether a villager on the lane has a door near enough: none runs home from further than this.
  bool HasDoorNear(const Lane& lane, int along, std::optional<Step> another) const {
    constexpr int FURTHEST = 15;
    const int bend = lane.Bend[std::size_t(along)];
    // Both edges of the lane have to pass. The distance is compared squared, with the limit
    // included: 9 by 12 blocks gives 225, which is still near enough.
    return std::ranges::all_of(std::array{-LANE, LANE}, [&](int beside) {
      const Step at = At(lane, along, bend + beside);
      auto isNear = [&](Step door) {
        const int x = door.X - at.X, z = door.Z - at.Z;
        return x * x + z * z <= FURTHEST * FURTHEST;
      };
      return (another && isNear(*another)) || std::ranges::any_of(_doors, isNear);
    });
  }
  bool MayReach(const Lane& lane, int end, std::optional<Step> door = {}) const {
    // Rows up to `End` were checked when they were added, so only the new ones count. Without new
    // rows the answer is yes.
    for (int along = lane.End + 1; along <= end; ++along)
      if (!HasDoorNear(lane, along, door)) return false;
    return true;
  }

  // Puts a field or a house beside the lane, from there on. Returns where the next may begin, or 0 when nothing fits.
  int Place(Lane& lane, int along, int side) {
    // The dice are thrown only when the first two conditions hold. A field needs houses before it,
    // as it brings no door of its own for the rows beside it.
    const bool isField = _fields < MOST_FIELDS && _houses > 2 && _chance.Below(5) == 0;
    if (isField)
      if (const int next = PlaceField(lane, along, side)) return next;
    if (_houses < _wanted)
      for (int tries = 4; tries > 0; --tries) {
        // Three designs come from the shuffled pack and the last try is the small one. Designs
        // that did not fit are not put back, so they wait for the next shuffle.
        const int design = tries == 1 ? SMALLEST : NextDesign();
        if (const int next = PlaceHouse(lane, along, side, design)) return next;
      }
    return 0;
  }

  int NextDesign() {
    if (_designs.empty()) {
      for (uint8_t i = 0; i < HOUSE_DESIGNS; ++i) _designs.push_back(i);
      // Shuffles from the back, each card with one at or before it, which makes all orders equally
      // likely if the dice are even. No design comes twice before the pack is used up.
      for (std::size_t i = _designs.size(); i > 1; --i)
        std::swap(_designs[i - 1], _designs[std::size_t(_chance.Below(int(i)))]);
    }
    const int next = _designs.back();
    _designs.pop_back();
    return next;
  }

  // The plot for a front of that width, behind a yard of one block; none where there is no room for it.
  struct Spot {
    Plot Where;
    int Level, Turns, Edge;  // the last: blocks from the well's line to the front
  };
  std::optional<Spot> FindSpot(const Lane& lane, int along, int side, int width, int depth, int door) {
    if (along + width > lane.Longest + 1) return {};
    int edge = 0;
    // The bend that comes closest sets the front for the whole width. On the right, with bends of
    // 0 and 1, the edge is 1 + 1 + 2 = 4: the lane reaches 2 at most, and block 3 is left as the
    // yard.
    for (int i = along; i < along + width; ++i) edge = std::max(edge, side * lane.Bend[std::size_t(i)] + LANE + 2);
    const Plot plot = Between(At(lane, along, side * edge), At(lane, along + width - 1, side * (edge + depth - 1)));
    // Seen from the lane the door is counted from the left; on the right of the lane that is the far end.
    const int at = side > 0 ? along + width - 1 - door : along + door;
    // The level is that of the lane in front of the door, even if the lane steps up or down along
    // the rest of the plot.
    const int level = lane.Level[std::size_t(at)];
    if (!Fits(Grown(plot, 1), level)) return {};
    // The front looks back at the lane: to the left from a plot on its right, and the other way
    // about. Pieces are drawn with the front to the south, direction 0; for a front to the east,
    // 1, it takes three clockwise turns.
    const int front = (int(lane.To) + (side > 0 ? 1 : 3)) & 3;
    return Spot{plot, level, (4 - front) & 3, edge};
  }

  int PlaceHouse(Lane& lane, int along, int side, int design) {
    const HouseDesign& house = HouseDesignOf(design);
    const auto spot = FindSpot(lane, along, side, house.SizeX, house.SizeZ, house.DoorX);
    if (!spot) return 0;
    const int door = side > 0 ? along + house.SizeX - 1 - house.DoorX : along + house.DoorX;
    const Step doorAt = At(lane, door, side * spot->Edge);
    // Until here nothing has been changed, so a refusal leaves no trace. From the next line on the
    // house counts, and there is no way back.
    if (!MayReach(lane, along + house.SizeX - 1, doorAt)) return 0;
    _doors.push_back(doorAt);
    const bool hasChest = house.HasChest && _chests < MOST_CHESTS;
    const Plot& plot = spot->Where;
    _plan.Level(plot.X - 1, plot.Z - 1, plot.ToX + 1, plot.ToZ + 1, spot->Level);
    // The model is wider than the plot by HOUSE_RIM on all sides, so its corner lies that far
    // outside.
    _plan.Add(HouseModel(design, _style, _chance.Below(HOUSE_COLOURS), hasChest, spot->Turns), plot.X - HOUSE_RIM,
              spot->Level, plot.Z - HOUSE_RIM);
    Take(Grown(plot, 1));
    // Blocks to pave between the lane and the front: with an edge of 4 and a bend of 1 on the
    // right, 4 - 1 - 1 - 1 = 1. Pave widens its row by this, and the next line keeps lamps off the
    // path.
    lane.Paths[std::size_t(door)][side > 0] = int8_t(spot->Edge - side * lane.Bend[std::size_t(door)] - LANE - 1);
    Take(Between(doorAt, At(lane, door, side * (side * lane.Bend[std::size_t(door)] + LANE + 1))));
    ++_houses, _chests += hasChest;
    lane.End = std::max(lane.End, along + house.SizeX - 1);
    return along + house.SizeX + 3;
  }

  int PlaceField(Lane& lane, int along, int side) {
    Sketch field(FIELD, _look.Style);
    const auto spot = FindSpot(lane, along, side, field.SizeX(), field.SizeZ(), 4);
    // No door is passed, as nobody lives in a field: the rows beside it must be near doors that
    // already stand.
    if (!spot || !MayReach(lane, along + field.SizeX() - 1)) return 0;
    constexpr ItemId CROPS[] = {ItemId::Crops, ItemId::Carrot_Block, ItemId::Potato_Block, ItemId::Beetroot_Block};
    const int first = _chance.Below(4), second = _chance.Below(4);
    for (int x = 1; x < field.SizeX() - 1; ++x)
      for (int z = 1; z < field.SizeZ() - 1; ++z) {
        // The row of water at z 3 parts the two beds, so z 1 and 2 get the first crop and 4 and 5
        // the second, each plant at its own age. Both throws may give the same crop.
        if (field.At(x, 0, z).Holds(ItemId::Farmland))
          field.Put(x, 1, z, Plain(CROPS[z < 3 ? first : second], _chance.Below(8)));
        else if (_style == VillageStyle::Snowy)
          field.Put(x, 1, z, Slab(ItemId::Wood_Slab, 1));  // a cover, or the water would freeze
      }
    const Plot& plot = spot->Where;
    _plan.Level(plot.X, plot.Z, plot.ToX, plot.ToZ, spot->Level);
    _plan.Add(field.Turned(spot->Turns), plot.X, spot->Level, plot.Z);
    Take(Grown(plot, 1));
    ++_fields;
    lane.End = std::max(lane.End, along + field.SizeX() - 1);
    return along + field.SizeX() + 2;
  }

  // --- The tower at the end of the first lane

  void PlaceTower(Lane& lane) {
    const bool isMill = _style == VillageStyle::Timber;
    const Sketch tower = isMill ? Mill() : Watchtower();
    constexpr int HALF = 3, DEPTH = 8, NEAREST = 15, FURTHEST = 22;
    // Starts with the furthest place and comes nearer until one fits. If none does, the lane keeps
    // its full length and the village has no tower.
    for (int along = FURTHEST; along >= NEAREST; --along) {
      const int bend = lane.Bend[std::size_t(along)], level = lane.Level[std::size_t(along)];
      const Plot plot = Between(At(lane, along + 1, bend - HALF), At(lane, along + DEPTH, bend + HALF));
      if (lane.Level[std::size_t(along - 1)] != level) continue;  // no step before the door
      if (!Fits(Grown(plot, 1), level)) continue;
      _plan.Level(plot.X - 1, plot.Z - 1, plot.ToX + 1, plot.ToZ + 1, level);
      const int turns = (4 - int(Behind(lane.To))) & 3;
      // The mill is 11 by 9, so its sails stand out by 2 on each side and by 1 in front; for the
      // watchtower both are 0. Only the foot is checked and taken, while the model starts at the
      // corner of the whole.
      const int rimX = (tower.SizeX() - 2 * HALF - 1) / 2, rimZ = tower.SizeZ() - DEPTH;  // what stands out in front
      const Plot all =
          Between(At(lane, along + 1 - rimZ, bend - HALF - rimX), At(lane, along + DEPTH, bend + HALF + rimX));
      _plan.Add(tower.Turned(turns), all.X, level, all.Z);
      Take(Grown(plot, 1));
      // The lane now stops at the door and is paved up to it, even if no house follows. The tower
      // also counts as a house and as a chest, which lowers what is left for the others.
      lane.Longest = lane.End = along;
      _doors.push_back(At(lane, along + 1, bend));
      ++_houses, ++_chests;
      return;
    }
  }

  // A roof that narrows to a point. Each ring is one block smaller, and `rise` higher.
  static void Raise(Sketch& on, int x, int y, int z, int radius, int rise, ItemId stairs, const Native::Mark& block) {
    // A radius of 3 and a rise of 2 give rings at y, y + 2 and y + 4, the last block at y + 6 and
    // the post at y + 7. The sketch needs that much room above, for Put drops what is outside.
    for (; radius > 0; --radius, y += rise) {
      for (int i = -radius; i <= radius; ++i)
        for (int up = 0; up < rise; ++up) {
          const bool isEdge = up == rise - 1;
          on.Put(x + i, y + up, z - radius, isEdge ? Stairs(stairs, North) : block);
          on.Put(x + i, y + up, z + radius, isEdge ? Stairs(stairs, South) : block);
          // The corners were set by the two lines above; here they would be turned to the east or
          // west.
          if (std::abs(i) == radius) continue;
          on.Put(x - radius, y + up, z + i, isEdge ? Stairs(stairs, East) : block);
          on.Put(x + radius, y + up, z + i, isEdge ? Stairs(stairs, West) : block);
        }
    }
    on.Put(x, y, z, block), on.Put(x, y + 1, z, Plain(ItemId::Cobblestone_Wall));
  }

  Sketch Mill() const {
    constexpr int SAIL = 5, HUB = 10, RIM = SAIL - 3;
    const Sketch body(MILL, _look.Tower);
    // The hub is at x 5 and the arms are 5 long, so they just fill the 11 cells from 0 to 10. The
    // body moves back to z 1, and the sails have z 0 to themselves.
    Sketch mill(body.SizeX() + 2 * RIM, body.SizeY() + 8, body.SizeZ() + 2);
    const int x = RIM + 3, z = 5;
    mill.Draw(body, RIM, 0, 1);
    Raise(mill, x, body.SizeY(), z - 1, 3, 1, _look.TowerRoof, Plain(_look.Spire.Id, _look.Spire.Decor));
    mill.Put(x, HUB, 1, Plain(ItemId::Wood, 5)), mill.Put(x, HUB, 0, Plain(ItemId::Wood, 5));
    for (int i = 1; i <= SAIL; ++i) {
      constexpr int TURN_X[] = {0, 1, 0, -1}, TURN_Y[] = {1, 0, -1, 0};
      for (int arm = 0; arm < 4; ++arm) {
        const int next = (arm + 1) & 3;
        mill.Put(x + i * TURN_X[arm], HUB + i * TURN_Y[arm], 0, Plain(ItemId::Oak_Fence));
        // Cloth lies on the side of the next arm, which gives all four the same sense of turning:
        // beside the upper arm it is at x + 1. It starts at the second cell to keep the hub open.
        if (i > 1)
          mill.Put(x + i * TURN_X[arm] + TURN_X[next], HUB + i * TURN_Y[arm] + TURN_Y[next], 0, Plain(ItemId::Wool));
      }
    }
    return mill;
  }

  Sketch Watchtower() const {
    const Sketch body(WATCHTOWER, _look.Tower);
    Sketch tower(body.SizeX(), body.SizeY() + 10, body.SizeZ());
    tower.Draw(body, 0, 0, 0);
    const bool isSteep = _style >= VillageStyle::Log;
    Raise(tower, 3, body.SizeY(), 4, 3, isSteep ? 2 : 1,
          _style == VillageStyle::Snowy ? ItemId::Snow_Stairs : _look.TowerRoof,
          _style == VillageStyle::Snowy ? Plain(ItemId::Snow_Block) : Plain(_look.Spire.Id, _look.Spire.Decor));
    const Material& boards = _look.Tower[BOARDS - 1];
    // This is the first layer above the drawing, right over the lantern. The lowest ring of the
    // roof runs around it and leaves these cells empty.
    tower.Fill(1, body.SizeY(), 4, 5, body.SizeY(), 4, Plain(boards.Id, boards.Decor));  // a beam for the lantern
    return tower;
  }

  // --- Paving

  void LaySquare() {
    constexpr int SIZE = 2 * SQUARE + 1, HEADROOM = 4;
    Sketch square(SIZE, 8, SIZE);
    for (int x = 0; x < SIZE; ++x)
      for (int z = 0; z < SIZE; ++z) {
        // Cuts the corners off the square: 7 by 4 blocks from the middle gives 11 and is paved, 7
        // by 5 is not.
        if (std::abs(x - SQUARE) + std::abs(z - SQUARE) > SQUARE + 4) continue;
        square.Put(x, 0, z, Paving());
        square.Fill(x, 1, z, x, HEADROOM, z, AIR);
      }
    const Sketch stalls[] = {Sketch(STALL, _look.Style), Sketch(CART, _look.Style), Sketch(FLOWER_BED, _look.Style),
                             Sketch(LAMP, _look.Style)};
    int turns = _chance.Below(4);
    for (const Sketch& stall : stalls) {
      const Sketch turned = stall.Turned(turns);
      const int far = SIZE - 2;
      // Four pieces go to four corners, each turned once more than the last. `far` leaves two free
      // cells at the high edges, like the 2 at the low ones; the size is taken after the turn,
      // which may swap width and depth.
      const int x = turns == 0 || turns == 3 ? 2 : far - turned.SizeX(), z = turns < 2 ? 2 : far - turned.SizeZ();
      square.Draw(turned, x, 0, z);
      turns = (turns + 1) & 3;
    }
    _plan.Level(_site.X - SQUARE, _site.Z - SQUARE, _site.X + SQUARE, _site.Z + SQUARE, _site.Y);
    _plan.Add(square, _site.X - SQUARE, _site.Y, _site.Z - SQUARE);
    // The well has three solid layers at its foot, so it starts two below the paving and its third
    // layer is level with it. It is added after the square to replace the paving in the middle.
    _plan.Add(Sketch(WELL, _look.Style), _site.X - 2, _site.Y - 2, _site.Z - 2);
  }

  Native::Mark Paving() {
    const Material& path = _look.Style[PATH - 1];
    return _chance.Below(7) ? Plain(path.Id, path.Decor) : Plain(_look.Style[STONE - 1].Id);
  }

  void Pave(const Lane& lane) {
    for (int along = SQUARE + 1; along <= lane.End; ++along) {
      const int level = lane.Level[std::size_t(along)];
      const int before = lane.Level[std::size_t(along - 1)];
      const int after = along < lane.End ? lane.Level[std::size_t(along + 1)] : level;
      const auto& paths = lane.Paths[std::size_t(along)];
      const Plot row = RowOf(lane, along, paths[0], paths[1]), middle = RowOf(lane, along);
      Sketch paving(row.ToX - row.X + 1, 4, row.ToZ - row.Z + 1);
      bool isDry = true;
      // One wet cell turns the whole row into boards. Such a row is not levelled further down
      // either, so the water under it stays.
      ForEach(row, [&](int x, int z) { isDry &= _setting.IsDry(x, z); });
      ForEach(row, [&](int x, int z) {
        const int px = x - row.X, pz = z - row.Z;
        paving.Put(px, 0, pz, isDry ? Paving() : Plain(_look.Style[BOARDS - 1].Id, _look.Style[BOARDS - 1].Decor));
        paving.Fill(px, 1, pz, px, 3, pz, AIR);
        // The stair stands on the lower of two rows and rises towards the higher one: with levels
        // 64 and 65, the row at 64 gets it. Paths to doors lie outside `middle` and stay flat.
        if ((before > level || after > level) && x >= middle.X && x <= middle.ToX && z >= middle.Z && z <= middle.ToZ)
          paving.Put(px, 1, pz, Stairs(_look.Steps, after > level ? lane.To : Behind(lane.To)));
      });
      if (isDry) _plan.Level(row.X, row.Z, row.ToX, row.ToZ, level);
      _plan.Add(paving, row.X, level, row.Z);
    }
  }

  // Lamps stand where nobody has built.
  void Light(const Lane& lane) {
    constexpr int APART = 8;
    const Sketch lamp(LAMP, _look.Style);
    for (int along = SQUARE + 3, side = 1; along <= lane.End; ++along) {
      const int bend = lane.Bend[std::size_t(along)], level = lane.Level[std::size_t(along)];
      const Step at = At(lane, along, bend + side * (LANE + 1));
      if (!IsFree({at.X, at.Z, at.X, at.Z})) continue;
      const Step arm = At(lane, along, bend + side * LANE);
      // The lamp is drawn with its arm to the east, which takes no turn. Clockwise, south is one,
      // west two and north three.
      const int turns = arm.X > at.X ? 0 : arm.Z < at.Z ? 1 : arm.X < at.X ? 2 : 3;
      _plan.Level(at.X, at.Z, at.X, at.Z, level);
      _plan.Add(lamp.Turned(turns), std::min(at.X, arm.X), level, std::min(at.Z, arm.Z));
      Take({at.X, at.Z, at.X, at.Z});
      // With the step of the loop the next lamp is tried 9 blocks on, on the other side. Where a
      // place is taken, the search goes on block by block on the same side.
      along += APART, side = -side;
    }
  }

  static constexpr int SMALLEST = 8;  // the design that fits where others do not

  Setting& _setting;
  Dice& _chance;
  Plan& _plan;
  const Site _site;
  const VillageStyle _style;
  const Look& _look;
  std::vector<bool> _taken;
  std::vector<uint8_t> _designs;
  int _houses = 0, _chests = 0, _fields = 0;
  // Between 9 and 14, with the tower among them. It is the first throw of the dice here, so moving
  // it would change every village.
  const int _wanted = 9 + _chance.Below(6);
  std::vector<Step> _doors;
};

}  // namespace

void PlanVillage(Setting& setting, Plan& plan) { Village(setting, plan).Build(); }

}  // namespace Qel::Native
