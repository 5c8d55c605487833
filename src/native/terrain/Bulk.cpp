/*
 * Builds the raw ground of one column of land: soil, stone, caves, lava, liquid and bedrock. Noise
 * is sampled only at the points of a coarse grid, and Fill blends between them, eight cells at a
 * time, from the top down. FillGround runs the steps, and their order counts: cave limits and
 * Highest must be known before Fill, and bedrock must lie before loose ground is dropped. Floating
 * pieces are then removed, or listed in Hanging if they reach the side of the column, where a
 * neighbour may hold them.
 */
#include "native/terrain/Bulk.h"

#include <algorithm>
#include <cstring>

#include "native/terrain/Caves.h"
#include "native/terrain/Grid.h"

namespace Qel::Native {
namespace {

constexpr int STEP = Grid::STEP, ACROSS = Grid::ACROSS, PLANE = Grid::PLANE, LEVELS = Grid::LEVELS;
constexpr int POINTS = Grid::POINTS, ROWS = Sheet::ROWS;
constexpr int LAVA_LEVEL = 9;    // caves are filled with lava up to here
constexpr int CEILING = 120;     // no ground from here on
constexpr int HALL_LEVELS = 11;  // great halls lie below the tenth
constexpr float FREE = 1000;
constexpr float DRY_HEIGHT = SEA_LEVEL + 4;  // there is no sea where the land is meant to be higher

// Ground is positive in solid land and negative in air, and is only meaningful from Bottom to Top.
// The tunnels are sampled from level 0 up to Top, the halls only in the lowest HALL_LEVELS.
struct Solids {
  alignas(32) float Ground[POINTS], TunnelA[POINTS], TunnelB[POINTS], Halls[POINTS];
  int Bottom;  // below this level all ground is solid
  int Top;     // from this level on there is only air
};

void SampleSolids(uint32_t seed, int cornerX, int cornerZ, const Land& land, Solids& out) {
  alignas(32) float height[PLANE], uneven[PLANE + 7 + PLANE];
  float lowest = FREE, highest = 0;
  for (int x = 0, i = 0; x < ACROSS; ++x)
    for (int z = 0; z < ACROSS; ++z, ++i) {
      int at = Land::Index(x, z);
      height[i] = land.Height[at], uneven[i] = land.Uneven[at];
      // The furthest that noise and Rise are expected to move the surface. It sets Bottom and Top,
      // so if it were too small, land would be cut off flat or hollows closed.
      float reach = uneven[i] * 1.5f + Layers::MOST_RISE;
      lowest = std::min(lowest, height[i] - reach), highest = std::max(highest, height[i] + reach);
    }
  // Groups of eight run across the end of a plane, so the values are stored twice in a row. A read
  // that starts at the last point then carries on with the first points of the next level.
  std::copy_n(uneven, PLANE, uneven + PLANE);
  out.Bottom = std::clamp(int(lowest) / STEP, 0, LEVELS - 1);
  out.Top = std::clamp(int(highest) / STEP + 1, 0, CEILING / STEP);
  for (int level = out.Bottom, i = level * PLANE; level <= out.Top; ++level)
    for (int p = 0; p < PLANE; ++p, ++i) out.Ground[i] = height[p] - float(level * STEP);

  Lattice wideX(cornerX, 52), wideY(0, 36), wideZ(cornerZ, 52), fineX(cornerX, 28), fineY(0, 15), fineZ(cornerZ, 28);
  // Starts at a multiple of eight to keep the loads aligned, so a few points below Bottom may be
  // written too. Fill does not read those.
  for (int i = out.Bottom * PLANE / 8 * 8; i < (out.Top + 1) * PLANE; i += 8) {
    F8 x = Load(GRID.X + i), y = Load(GRID.Y + i), z = Load(GRID.Z + i), scale;
    std::memcpy(&scale, uneven + i % PLANE, sizeof scale);
    F8 noise = Noise(seed + 101, wideX, wideY, wideZ, x, y, z) + 0.7f * Noise(seed + 102, fineX, fineY, fineZ, x, y, z);
    F8 above = Load(out.Ground + i), height = above + y;
    // Ten blocks above the surface, -10 becomes -10 * 1.8 = -18, so noise must be far stronger to
    // make land there.
    F8 ground = Choose(above < 0, above * (1.3f - 0.05f * above), above);  // steeper, or noise would make floating land
    // No hollow under high land reaches down to the sea.
    Store(out.Ground + i, Max(ground + noise * scale, Min(height - DRY_HEIGHT, SEA_LEVEL + 2 - y)));
  }
  // Two independent noises for the tunnels. Each is near zero along a winding surface, and Fill
  // digs where both are, which is along the line where the surfaces cross.
  Lattice longX(cornerX, 62), longY(0, 36), longZ(cornerZ, 62), bendX(cornerX, 27), bendY(0, 19), bendZ(cornerZ, 27);
  HallNoise halls(seed, cornerX, cornerZ);
  for (int i = 0; i < (out.Top + 1) * PLANE; i += 8) {
    F8 x = Load(GRID.X + i), y = Load(GRID.Y + i), z = Load(GRID.Z + i);
    F8 a = Noise(seed + 111, longX, longY, longZ, x, y, z) + 0.4f * Noise(seed + 112, bendX, bendY, bendZ, x, y, z);
    F8 b = Noise(seed + 121, longX, longY, longZ, x, y, z) + 0.4f * Noise(seed + 122, bendX, bendY, bendZ, x, y, z);
    Store(out.TunnelA + i, a), Store(out.TunnelB + i, b);
    if (i < HALL_LEVELS * PLANE) Store(out.Halls + i, halls.At(x, y, z) + 0.3f * a);
  }
}

// Clay lies in the mesas in level bands.
constexpr auto BANDS = [] {
  using enum Ground;
  constexpr Ground PATTERN[] = {HardenedClay, HardenedClay, OrangeClay, HardenedClay, YellowClay, HardenedClay, RedClay,
                                RedClay,      HardenedClay, BrownClay,  WhiteClay,    GrayClay,   OrangeClay};
  std::array<uint8_t, COLUMN_HEIGHT> bands{};
  // The square makes the stride through the pattern change with height, so the bands do not simply
  // repeat. At y 64 the index is (448 + 455) % 13 = 6, red clay; at 65 it is (455 + 469) % 13 = 1,
  // plain hardened clay. Only y counts, so bands line up between columns.
  for (std::size_t y = 0; y < bands.size(); ++y) bands[y] = uint8_t(PATTERN[(y * 7 + y * y / 9) % std::size(PATTERN)]);
  return bands;
}();

using Bytes8 = uint8_t __attribute__((vector_size(8)));

// Takes eight cells at once. The layer must be aligned as I8 demands.
QEL_INLINE I8 At(const void* layer, int row) { return static_cast<const I8*>(layer)[row]; }

void Fill(const Solids& solids, const Layers& layers, const Sheet& roof, Shape& out) {
  constexpr int STONE = int(Ground::Stone), LAVA = int(Ground::Lava), CLAY = int(Ground::HardenedClay);
  constexpr int SAND = int(Ground::Sand), GRAVEL = int(Ground::Gravel);
  Sheet ground[2], tunnelA[2], tunnelB[2], halls[2];
  // Carried down from level to level for each cell of the plane: how many solid cells lie in a row
  // up to here, the height of the surface, and the kind last placed.
  I8 depths[ROWS] = {}, tops[ROWS] = {}, lasts[ROWS] = {};
  auto* cells = reinterpret_cast<uint8_t*>(out.Cells);
  auto put = [&](int y, int row, I8 kind) {
    *reinterpret_cast<Bytes8*>(cells + y * COLUMN_AREA + row * 8) = __builtin_convertvector(kind, Bytes8);
  };
  for (int y = solids.Top * STEP; y < out.Highest; ++y)
    for (int i = 0; i < ROWS; ++i) put(y, i, At(layers.Liquid, i) & (At(layers.Level, i) >= y));

  for (int level = solids.Top; level >= 0; --level) {
    // Two sheets take turns, so each level is spread only once. Level 12 writes sheet 0 and finds
    // level 13 still in sheet 1.
    int low = level & 1, up = 1 - low;
    // The two levels between here and Bottom are solid too, but still counted. Their eight cells
    // take the depth past 7, so soil and loose sand have ended before plain stone begins.
    bool firm = level < solids.Bottom - 2;  // far enough below the ground to be stone
    if (level >= solids.Bottom) Spread(solids.Ground + level * PLANE, ACROSS, ground[low]);
    Spread(solids.TunnelA + level * PLANE, ACROSS, tunnelA[low]);
    Spread(solids.TunnelB + level * PLANE, ACROSS, tunnelB[low]);
    if (level < HALL_LEVELS) Spread(solids.Halls + level * PLANE, ACROSS, halls[low]);
    // The top level only supplies the upper sheet for the level below it.
    if (level == solids.Top) continue;
    for (int i = 0; i < ROWS; ++i) {
      I8 depth = depths[i], top = tops[i], last = lasts[i];
      for (int step = STEP - 1; step >= 0; --step) {
        int y = level * STEP + step;
        F8 part = All(float(step) * .25f);
        F8 a = Mix(tunnelA[low].At[i], tunnelA[up].At[i], part), b = Mix(tunnelB[low].At[i], tunnelB[up].At[i], part);
        // Tunnels are wider in the deep. With a at 0.1 and b at 0.05 the sum of squares is 0.0125,
        // which is hollow below 40 but solid above.
        F8 width = All(y < 40 ? 0.0135f : 0.009f);
        I8 hollow = a * a + b * b < width;
        // One level less than was sampled, because blending needs the sheet above as well.
        if (level < HALL_LEVELS - 1) hollow |= Mix(halls[low].At[i], halls[up].At[i], part) > HALL;
        hollow &= All(float(y)) < roof.At[i];
        I8 cave = I8{} + (y <= LAVA_LEVEL ? LAVA : 0);
        if (firm) {
          put(y, i, Choose(hollow, cave, I8{} + STONE));
          continue;
        }
        I8 solid =
            level >= solids.Bottom ? I8(Mix(ground[low].At[i], ground[up].At[i], part) + layers.Rise.At[i] > 0) : ~I8{};
        // Solid is a mask of all ones or zero, so open air sets the count back to 0 and land under
        // an overhang gets fresh topsoil. Caves do not reset it, so their floors stay bare.
        depth = (depth + 1) & solid;
        I8 upper = At(layers.Top, i), deep = At(layers.Deep, i);
        I8 kind = Choose(depth > 3, deep, Choose(depth > 1, At(layers.Under, i), upper));
        // Ground exactly at the liquid's level has none above it and keeps its own soil, hence >
        // here and >= for the liquid itself.
        kind = Choose((At(layers.Level, i) > y) & (depth <= 3), At(layers.Bed, i), kind);
        kind = Choose((kind == CLAY) & (depth <= 40), I8{} + int(BANDS[std::size_t(y)]), kind);
        // Asks for deep and not kind, because banded clay is no longer CLAY by now.
        kind = Choose((depth > 7) & (deep != CLAY), I8{} + STONE, kind);
        I8 open = At(layers.Liquid, i) & (At(layers.Level, i) >= y);
        kind = Choose(solid, Choose(hollow, cave, kind), open);
        put(y, i, kind);
        // Relies on the loose kinds standing together in Ground, from Sand to Gravel. The cell
        // above is already written, so it is replaced afterwards by its deep layer: desert sand
        // over a cave turns to sandstone.
        I8 loose = (~solid | hollow) & (last >= SAND) & (last <= GRAVEL);  // sand and gravel with nothing below them
        if (Any(loose)) put(y + 1, i, Choose(loose, deep, last));
        last = kind;
        // Only the first solid cell from above is taken, as 0 means none yet. A cell that never
        // finds one keeps 0, where bedrock will lie.
        top = Choose(solid & ~hollow & (top == 0), I8{} + y, top);
      }
      depths[i] = depth, tops[i] = top, lasts[i] = last;
    }
  }
  for (int i = 0; i < COLUMN_AREA; ++i) out.Top[std::size_t(i)] = uint8_t(tops[i / 8][i % 8]);
}

// One level of a column: a row for each x, between two that stay empty, and a bit for each z.
struct Level {
  using Rows = uint16_t __attribute__((vector_size(32)));
  uint16_t Bits[18] = {};
  // Shift must be -1, 0 or 1. Reading one row off gives each row its neighbour in x, and the empty
  // outer rows stand in beyond the edge.
  Rows At(int shift = 0) const {
    Rows rows;
    std::memcpy(&rows, Bits + 1 + shift, sizeof rows);
    return rows;
  }
  void Set(Rows rows) { std::memcpy(Bits + 1, &rows, sizeof rows); }
};

bool IsEmpty(Level::Rows rows) {
  uint64_t parts[4];
  std::memcpy(parts, &rows, sizeof parts);
  return !(parts[0] | parts[1] | parts[2] | parts[3]);
}

void FindGround(const Ground* cells, Level& out) {
  for (int i = 0; i < COLUMN_AREA; i += 8) {
    Bytes8 row;
    std::memcpy(&row, cells + i, sizeof row);
    row = Bytes8(row > uint8_t(Ground::Lava)) & 1;
    uint64_t bytes;
    std::memcpy(&bytes, &row, sizeof bytes);
    // The multiplication gathers the lowest bit of eight bytes into the top byte. If only the
    // fourth cell is solid, the result is 8, bit 3. The shift by i & 8 puts the second half of a
    // row into the high bits. Bits are only added, so the level must start empty.
    out.Bits[1 + (i >> 4)] |= uint16_t(bytes * 0x0102040810204080u >> 56 << (i & 8));
  }
}

// Finds the ground that hangs together with what is held already, and with the sides of each level that `from` names.
void Spread(Level* ground, Level* held, int bottom, int top, Level::Rows from) {
  auto spread = [&](int y, Level::Rows next) {
    Level::Rows before = held[y].At(), now = before | (next & ground[y].At());
    if (IsEmpty(now ^ before)) return false;
    // Held must be written before each round, because the neighbours in x are read back from it.
    // Bits shifted past the end of a row are lost, so nothing wraps round to the next.
    for (held[y].Set(now); !IsEmpty(now ^ before); held[y].Set(now)) {
      before = now;
      now |= (now << 1 | now >> 1 | held[y].At(-1) | held[y].At(1)) & ground[y].At();
    }
    return true;
  };
  for (int y = bottom + 1; y <= top; ++y) spread(y, held[y - 1].At() | from);
  // Arches and overhangs need more than one pass. After an upward pass only downward links can
  // still be open, so a downward pass that adds nothing ends the search.
  for (bool more = true; more;) {
    more = false;
    for (int y = top - 1; y > bottom; --y) more |= spread(y, held[y + 1].At());
    for (int y = bottom + 1; more && y <= top; ++y) spread(y, held[y - 1].At());
  }
}

// Takes away the ground that is cut off from all other. What reaches the side of the column may be held there.
void DropLooseGround(int bottom, Shape& out) {
  constexpr int MOST = COLUMN_HEIGHT;
  Level ground[MOST], held[MOST];
  int top = *std::max_element(out.Top.begin(), out.Top.end());
  for (int y = bottom; y <= top; ++y) FindGround(out.Cells + y * COLUMN_AREA, ground[y]);
  // The lowest level counts as held throughout, and the search goes up from there.
  held[bottom] = ground[bottom];
  Spread(ground, held, bottom, top, Level::Rows());
  bool isAnyLoose = false;
  for (int y = bottom; y <= top; ++y) {
    // From here on, ground holds only what is loose, so the second search cannot run through held
    // land.
    ground[y].Set(ground[y].At() & ~held[y].At());
    isAnyLoose |= !IsEmpty(ground[y].At());
  }
  if (!isAnyLoose) return;

  Level sides, hanging[MOST];
  // The first and last x take a full row, the others only the two ends in z.
  for (int x = 0; x < 16; ++x) sides.Bits[1 + x] = x % 15 ? 0x8001 : 0xFFFF;
  Spread(ground, hanging, bottom, top, sides.At());
  for (int y = bottom; y <= top; ++y) {
    if (IsEmpty(ground[y].At())) continue;
    for (int i = 0; i < COLUMN_AREA; ++i) {
      int cell = y * COLUMN_AREA + i;
      if (!(ground[y].Bits[1 + (i >> 4)] >> (i & 15) & 1)) continue;
      if (hanging[y].Bits[1 + (i >> 4)] >> (i & 15) & 1)
        out.Hanging.push_back(uint16_t(cell));
      else
        out.Cells[std::size_t(cell)] = Ground::Air;
    }
  }
  // Tops may have stood on dropped cells. The walk down ends at the bedrock at the latest, which
  // is why that is laid first.
  for (int i = 0; i < COLUMN_AREA; ++i)
    for (uint8_t& y = out.Top[std::size_t(i)]; IsOpen(out.Cells[std::size_t(y * COLUMN_AREA + i)]);) --y;
}

// The floor of the world: closed, and rough above.
void LayBedrock(uint32_t seed, int x, int z, Shape& out) {
  std::fill_n(out.Cells, COLUMN_AREA, Ground::Bedrock);
  for (int i = 0; i < COLUMN_AREA; ++i) {
    uint32_t hash = HashOf(seed + 141, uint32_t(x + (i >> 4)), uint32_t(z + (i & 15)));
    // The top two bits give 0 to 3 more layers, so bedrock never rises above y 3. The hash uses
    // world coordinates and is the same on every run for a seed.
    for (int y = 1; y <= int(hash >> 30); ++y) out.Cells[std::size_t(y * COLUMN_AREA + i)] = Ground::Bedrock;
  }
}

// How high caves may reach at each point: well below water, because nothing would hold it back. They open in slopes,
// and here and there in a plain.
void LimitCaves(uint32_t seed, int cornerX, int cornerZ, const Land& land, Sheet& out) {
  alignas(32) float limits[(PLANE + 7) / 8 * 8], mouths[std::size(limits)];
  Field field(seed, cornerX, cornerZ);
  for (std::size_t i = 0; i < std::size(limits); i += 8)
    Store(mouths + i, field.At<1>(23, 110, Load(GRID.X + i), Load(GRID.Z + i)));
  for (int i = 0; i < PLANE; ++i) {
    float lowest = FREE, highest = 0, deepest = FREE;
    bool dry = true;
    for (int dx = -1; dx <= 1; ++dx)
      for (int dz = -1; dz <= 1; ++dz) {
        // Looks one point beyond the grid on each side, so Land must have values there.
        int at = Land::Index(i / ACROSS + dx, i % ACROSS + dz);
        lowest = std::min(lowest, land.Height[at] - land.Uneven[at]);
        highest = std::max(highest, land.Height[at] - land.Uneven[at]);
        deepest = std::min(deepest, land.Height[at] - 1.5f * land.Uneven[at]);
        dry &= land.Dry[at] > 0.5f && land.Height[at] > DRY_HEIGHT + 2;
      }
    bool opens = highest - lowest > 2.5f || mouths[i] > 0.3f;
    // With height 70 and unevenness 2 all round, a dry plain without a mouth limits caves to 65,
    // and wet land to 67 - 6 = 61. One wet neighbour among the nine is enough for the lower limit.
    limits[i] = !dry ? deepest - 6 : opens ? float(COLUMN_HEIGHT) : lowest - 3;
  }
  Spread(limits, ACROSS, out);
}

}  // namespace

void FillGround(uint32_t seed, int x, int z, const Land& land, const Layers& layers, Shape& out) {
  Solids solids;
  SampleSolids(seed, x, z, land, solids);
  Sheet roof;
  LimitCaves(seed, x, z, land, roof);
  // At least one above the sea, so that cells at sea level are written even over a low seabed.
  out.Highest = std::max(solids.Top * STEP, SEA_LEVEL + 1);
  Fill(solids, layers, roof, out);
  LayBedrock(seed, x, z, out);
  // Three levels below Bottom is plain stone, a firm base to search from. With Bottom at 12 that
  // is y 36. The least is y 4, just above the roughest bedrock.
  DropLooseGround(std::max(solids.Bottom - 3, 1) * STEP, out);
}

}  // namespace Qel::Native
