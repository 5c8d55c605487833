/*
 * Makes the columns of a world of caverns and rates places in it for bridges. Rock is noise above
 * 0, sampled on a coarse grid and interpolated to blocks, then given ores, shores, falling lava,
 * glowstone and fire, and closed with bedrock at the end. Later steps look for the netherrack, air
 * and lava that earlier ones left, so their order matters. SpanAlong() asks the same noise
 * directly, so that a place can be rated without building a column.
 */
#include "native/terrain/Underworld.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "native/BlockDatas.h"
#include "native/terrain/Canvas.h"
#include "native/terrain/Grid.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Ores.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

constexpr int ROOF = COLUMN_HEIGHT - 1;
using namespace BlockDatas;

struct Fields {
  alignas(32) float Rock[Grid::POINTS];  // above 0: solid
  Sheet Shore;                           // noise that chooses the blocks of lava shores
};

// Noise that is above 0 where there is rock.
struct RockNoise {
  QEL_INLINE RockNoise(uint32_t seed, int x, int z)
      : Seed(seed),
        WideX(x, 88),
        WideY(0, 46),
        WideZ(z, 88),
        MidX(x, 40),
        MidY(0, 27),
        MidZ(z, 40),
        FineX(x, 17),
        FineY(0, 14),
        FineZ(z, 17) {}

  QEL_INLINE F8 At(F8 px, F8 py, F8 pz, F8 pillar) const {
    const F8 noise = Noise(Seed + 1, WideX, WideY, WideZ, px, py, pz) +
                     0.55f * Noise(Seed + 2, MidX, MidY, MidZ, px, py, pz) +
                     0.22f * Noise(Seed + 3, FineX, FineY, FineZ, px, py, pz);
    const F8 roof = Smooth(py, 84, 118), floor = 1 - Smooth(py, 4, 30), middle = (1 - roof) * (1 - floor);
    // Between heights 30 and 84 the bias is -0.2 + 0.1 = -0.1, plus the pillar. It grows to 1.1 at
    // the roof and 0.7 at the floor, which closes the world at both ends, while pillars fade out
    // there.
    return noise - 0.2f + middle * (0.1f + pillar) + 1.3f * roof + 0.9f * floor;
  }

  uint32_t Seed;
  Lattice WideX, WideY, WideZ, MidX, MidY, MidZ, FineX, FineY, FineZ;
};
QEL_INLINE F8 Pillars(const Field& field, F8 px, F8 pz) { return Smooth(field.At<1>(43, 60, px, pz), 0.35f, 0.75f); }

// Sets this noise apart from that of other terrain with the same world seed. MakeUnderworld() and
// SpanAlong() must both go through it to see the same rock.
uint32_t SeedOf(uint32_t world) { return HashOf(world, 0x4E, 1); }

void Sample(uint32_t seed, int x, int z, Fields& out) {
  const RockNoise rock(seed, x, z);
  Field field(seed, x, z);
  constexpr int PLANE = Grid::PLANE;
  alignas(32) float pillars[PLANE + 7 + PLANE];  // used by every level; the start is repeated for reads of 8 values
  for (int i = 0; i < PLANE; i += 8) Store(pillars + i, Pillars(field, Load(GRID.X + i), Load(GRID.Z + i)));
  // The last store may run up to 7 values past PLANE, so this copy has to come after it. The reads
  // below start at i % PLANE, which need not be aligned; hence the memcpy.
  std::copy_n(pillars, PLANE, pillars + PLANE);
  for (int i = 0; i < Grid::POINTS; i += 8) {
    F8 pillar;
    std::memcpy(&pillar, pillars + i % PLANE, sizeof pillar);
    Store(out.Rock + i, rock.At(Load(GRID.X + i), Load(GRID.Y + i), Load(GRID.Z + i), pillar));
  }
  for (int i = 0; i < Sheet::ROWS; ++i)
    out.Shore.At[i] = field.At<2>(41, 38, All(float(i / 2)), COUNT_UP + float(i % 2 * 8));
}

void Fill(const Fields& fields, Canvas& canvas) {
  using Cells = uint64_t __attribute__((vector_size(64)));
  using Long8 = int64_t __attribute__((vector_size(64)));
  // Two sheets are enough: going down, the lower plane of one level is the upper plane of the
  // next, and the parity of the level tells them apart.
  Sheet sheets[2];
  BlockData* section = nullptr;
  Spread(fields.Rock + (Grid::LEVELS - 1) * Grid::PLANE, Grid::ACROSS, sheets[(Grid::LEVELS - 1) & 1]);
  for (int level = Grid::LEVELS - 2; level >= 0; --level) {
    const Sheet &low = sheets[level & 1], &up = sheets[1 - (level & 1)];
    Spread(fields.Rock + level * Grid::PLANE, Grid::ACROSS, sheets[level & 1]);
    if (level % 4 == 3) section = canvas.Open(level / 4);
    for (int step = 0; step < Grid::STEP; ++step) {
      int y = level * Grid::STEP + step;
      uint64_t open = y <= LAVA_SEA_LEVEL ? LavaBlock.Bits() : 0;
      auto* to = reinterpret_cast<Cells*>(section + (y & 15) * COLUMN_AREA);
      for (int i = 0; i < Sheet::ROWS; ++i) {
        // A true comparison widens to 64 one bits, a mask for a whole block, and eight blocks are
        // done at once. Between 0.3 below and -0.5 above, the four steps give 0.3, 0.1, -0.1 and
        // -0.3: two of rock, then two open.
        auto solid = Cells(__builtin_convertvector(Mix(low.At[i], up.At[i], All(float(step) * .25f)) > 0, Long8));
        to[i] = (solid & Netherrack.Bits()) | (~solid & open);
      }
    }
  }
}

// The first ceiling above a free cell; ROOF: there is none worth speaking of.
int CeilingAbove(int x, int y, int z, const Canvas& canvas) {
  // The start itself must be air. ROOF is also the answer when the climb gets to ROOF - 8 without
  // a ceiling, or meets another block than netherrack, such as glowstone hung before.
  if (!canvas.IsAir(x, y, z)) return ROOF;
  while (y < ROOF - 8 && canvas.IsAir(x, y, z)) ++y;
  return canvas.Is(x, y, z, ItemId::Netherrack) ? y : ROOF;
}

// Crystals that grow from the ceiling in all directions, each from one other.
void HangGlowstone(Dice& dice, int x, int ceiling, int z, int size, Canvas& canvas) {
  // The first crystal has to be there before the loop, as the others need exactly one glowing
  // neighbour, which makes branches rather than solid clumps. `size` counts tries, not crystals.
  canvas.Put(x, ceiling - 1, z, Glowstone);
  for (; size > 0; --size) {
    int cx = x + dice.Below(5) - dice.Below(5), cy = ceiling - 1 - dice.Below(8),
        cz = z + dice.Below(5) - dice.Below(5);
    if (!InColumn(cx, cy, cz) || !canvas.IsAir(cx, cy, cz)) continue;
    auto glows = [&](int dx, int dy, int dz) {
      return InColumn(cx + dx, cy + dy, cz + dz) && canvas.Is(cx + dx, cy + dy, cz + dz, ItemId::Glowstone);
    };
    if (glows(1, 0, 0) + glows(-1, 0, 0) + glows(0, 1, 0) + glows(0, -1, 0) + glows(0, 0, 1) + glows(0, 0, -1) == 1)
      canvas.Put(cx, cy, cz, Glowstone);
  }
}

// A spring in the ceiling that falls into the sea below.
void PourLava(int x, int ceiling, int z, Canvas& canvas) {
  int low = ceiling - 1;
  while (low > LAVA_SEA_LEVEL && canvas.IsAir(x, low, z)) --low;
  auto isRock = [&](int cx, int cz) { return canvas.Is(cx, ceiling, cz, ItemId::Netherrack); };
  if (low > LAVA_SEA_LEVEL || !canvas.Is(x, low, z, ItemId::Flowing_Lava)) return;
  // Rock on all four sides encloses the spring. The caller keeps x and z between 1 and 14, so
  // these cells lie in the column.
  if (!isRock(x - 1, z) || !isRock(x + 1, z) || !isRock(x, z - 1) || !isRock(x, z + 1)) return;
  canvas.Put(x, ceiling, z, LavaBlock);
  for (int y = ceiling - 1; y > LAVA_SEA_LEVEL; --y) canvas.Put(x, y, z, FallingLava);
}

void Dress(Dice& dice, const Sheet& shore, float glow, Canvas& canvas) {
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int x = i >> 4, z = i & 15;
    float kind = shore.Cell(x, z);
    // Goes upwards, so that the two cells above are still untouched by this loop. Going down,
    // blocks just replaced would no longer count as netherrack, and the layer would grow deeper
    // than two.
    for (int y = LAVA_SEA_LEVEL - 3; y <= LAVA_SEA_LEVEL + 4; ++y) {
      if ((kind > -0.15f && kind < 0.2f) || !canvas.Is(x, y, z, ItemId::Netherrack)) continue;
      ItemId above = canvas.Get(x, y + 1, z).ItemId();
      ItemId next = canvas.Get(x, y + 2, z).ItemId();
      if (above != ItemId::Netherrack || next != ItemId::Netherrack)
        canvas.Put(x, y, z, kind > 0 ? SoulSand : GravelBlock);
    }
  }
  if (dice.Below(14) == 0) {
    int x = 1 + dice.Below(14), z = 1 + dice.Below(14);
    if (int ceiling = CeilingAbove(x, LAVA_SEA_LEVEL + 12, z, canvas); ceiling < ROOF) PourLava(x, ceiling, z, canvas);
  }
  // Some ceilings glow all over, others are dark.
  for (int lights = int(6 + 12 * glow); lights > 0; --lights) {
    // `glow` sets the number of tries: 12 at 0.5, none at -0.5 or below. A try that starts in rock
    // or finds no ceiling hangs nothing.
    int x = 2 + dice.Below(12), y = 40 + dice.Below(60), z = 2 + dice.Below(12), size = 60 + dice.Below(160);
    if (int ceiling = CeilingAbove(x, y, z, canvas); ceiling < ROOF) HangGlowstone(dice, x, ceiling, z, size, canvas);
  }
  // Fire stands on rock for ever, and some hangs below it; each patch shares one spot.
  for (int i = 0; i < 3; ++i) {
    int x = dice.Below(16), z = dice.Below(16), y = 34 + dice.Below(70), count = 2 + dice.Below(5);
    bool hangs = dice.Below(4) == 0, grows = dice.Below(6) == 0;
    if (!canvas.IsAir(x, y, z)) continue;
    while (y > LAVA_SEA_LEVEL && y < ROOF && canvas.IsAir(x, hangs ? y + 1 : y - 1, z)) y += hangs ? 1 : -1;
    for (; count > 0; --count) {
      int cx = x + dice.Below(5) - 2, cz = z + dice.Below(5) - 2;
      if (!InColumn(cx, y, cz) || !canvas.IsAir(cx, y, cz)) continue;
      const int rock = hangs ? y + 1 : y - 1;
      // The patch keeps the height found for its middle, so each cell is checked for rock of its
      // own. A hanging patch may be at ROOF, with the cell above outside the column, so the height
      // is tested first.
      if (rock > ROOF || !canvas.Is(cx, rock, cz, ItemId::Netherrack)) continue;
      BlockData fire = FireBlock;
      fire.SetExtraData(hangs ? 0x81 : 0x82);  // it clings to the block above, or stands on the one below
      canvas.Put(cx, y, cz, hangs || !grows ? fire : count & 1 ? BrownMushroomBlock : RedMushroomBlock);
    }
  }
}

}  // namespace

void MakeUnderworld(uint32_t seed, int x, int z, std::array<SectionCells, SECTIONS>& out) {
  seed = SeedOf(seed);
  Fields fields;
  Sample(seed, x, z, fields);
  Canvas canvas(out);
  Fill(fields, canvas);
  PlaceOres(seed, x, z, NETHER_ROCK, canvas);
  Dice dice(HashOf(seed + 51, uint32_t(x), uint32_t(z)));
  float glow = Field(seed, x, z).At<1>(42, 72, All(8), All(8))[0];
  Dress(dice, fields.Shore, glow, canvas);
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int cx = i >> 4, cz = i & 15;
    uint32_t hash = HashOf(seed + 61, uint32_t(x + cx), uint32_t(z + cz));
    // Bedrock goes in last and replaces whatever lies there. Two bits of the hash give 1 to 4
    // cells at the bottom, two others as many at the top.
    for (int y = int(hash >> 30); y >= 0; --y) canvas.Put(cx, y, cz, BedrockBlock);
    for (int y = ROOF - int(hash >> 28 & 3); y <= ROOF; ++y) canvas.Put(cx, y, cz, BedrockBlock);
  }
}

// Rates a line through a place: at spots 16 blocks apart it counts which of eight heights, from 36
// to 78, are open, and adds a bonus for banks at the ends. A reach of 40 gives six spots, at -40,
// -24, -8, 8, 24 and 40.
int SpanAlong(uint32_t seed, int x, int z, int reach, bool isNorthward) {
  constexpr int GROUND = 3, BANK = 12;  // the lowest of the eight heights; score for a bank at each end
  const F8 heights = COUNT_UP * 6 + 36;
  seed = SeedOf(seed);
  int span = 0;
  for (int away = -reach; away <= reach; away += COLUMN_WIDTH) {
    const int cx = x + (isNorthward ? 0 : away), cz = z + (isNorthward ? away : 0);
    const int cornerX = cx & ~15, cornerZ = cz & ~15;
    const F8 px = All(float(cx - cornerX)), pz = All(float(cz - cornerZ));
    const F8 pillar = Pillars(Field(seed, cornerX, cornerZ), px, pz);
    alignas(32) float rock[8];
    Store(rock, RockNoise(seed, cornerX, cornerZ).At(px, heights, pz, pillar));
    auto isOpen = [](float value) { return value <= 0; };
    span += int(std::count_if(rock, rock + 8, isOpen));
    // A bank has rock at one or more of the heights 36, 42 and 48 and is open at 54, 60 and 66. It
    // scores at the two ends alone: with a reach of 40, 40 + 16 is beyond it, but 24 + 16 is not.
    const bool isBank =
        !std::all_of(rock, rock + GROUND, isOpen) && std::all_of(rock + GROUND, rock + GROUND + 3, isOpen);
    if (std::abs(away) + COLUMN_WIDTH > reach && isBank) span += BANK;
  }
  return span;
}

}  // namespace Qel::Native
