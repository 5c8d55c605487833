#include "native/terrain/Underworld.h"

#include "native/BlockDatas.h"
#include "native/terrain/Canvas.h"
#include "native/terrain/Grid.h"
#include "native/terrain/Noise.h"
#include "native/terrain/Ores.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

constexpr int LAVA_LEVEL = 31, ROOF = COLUMN_HEIGHT - 1;
using namespace BlockDatas;

struct Fields {
  alignas(32) float Rock[Grid::POINTS];  // above 0: solid
  Sheet Shore;                           // what lies beside the lava
};

void Sample(uint32_t seed, int x, int z, Fields& out) {
  Lattice wideX(x, 88), wideY(0, 46), wideZ(z, 88), midX(x, 40), midY(0, 27), midZ(z, 40), fineX(x, 17), fineY(0, 14),
      fineZ(z, 17);
  for (int i = 0; i < Grid::POINTS; i += 8) {
    F8 px = Load(GRID.X + i), py = Load(GRID.Y + i), pz = Load(GRID.Z + i);
    F8 noise = Noise(seed + 1, wideX, wideY, wideZ, px, py, pz) +
               0.55f * Noise(seed + 2, midX, midY, midZ, px, py, pz) +
               0.22f * Noise(seed + 3, fineX, fineY, fineZ, px, py, pz);
    F8 roof = Smooth(py, 84, 118), floor = 1 - Smooth(py, 4, 30);
    Store(out.Rock + i, noise - 0.2f + 1.3f * roof + 0.9f * floor);
  }
  Field field(seed, x, z);
  for (int i = 0; i < Sheet::ROWS; ++i)
    out.Shore.At[i] = field.At<2>(41, 38, All(float(i / 2)), COUNT_UP + float(i % 2 * 8));
}

void Fill(const Fields& fields, Canvas& canvas) {
  using Cells = uint64_t __attribute__((vector_size(64)));
  using Long8 = int64_t __attribute__((vector_size(64)));
  Sheet sheets[2];
  BlockData* section = nullptr;
  Spread(fields.Rock + (Grid::LEVELS - 1) * Grid::PLANE, Grid::ACROSS, sheets[(Grid::LEVELS - 1) & 1]);
  for (int level = Grid::LEVELS - 2; level >= 0; --level) {
    const Sheet &low = sheets[level & 1], &up = sheets[1 - (level & 1)];
    Spread(fields.Rock + level * Grid::PLANE, Grid::ACROSS, sheets[level & 1]);
    if (level % 4 == 3) section = canvas.Open(level / 4);
    for (int step = 0; step < Grid::STEP; ++step) {
      int y = level * Grid::STEP + step;
      uint64_t open = y <= LAVA_LEVEL ? LavaBlock.Bits() : 0;
      auto* to = reinterpret_cast<Cells*>(section + (y & 15) * COLUMN_AREA);
      for (int i = 0; i < Sheet::ROWS; ++i) {
        auto solid = Cells(__builtin_convertvector(Mix(low.At[i], up.At[i], All(float(step) * .25f)) > 0, Long8));
        to[i] = (solid & Netherrack.Bits()) | (~solid & open);
      }
    }
  }
}

// A lump that hangs from the first ceiling above `y`, narrower with every cell down.
void HangGlowstone(Dice& dice, int x, int y, int z, Canvas& canvas) {
  while (y < ROOF - 8 && canvas.IsAir(x, y, z)) ++y;
  if (y >= ROOF - 8 || !canvas.IsAir(x, y - 1, z) || !canvas.Is(x, y, z, ItemId::Netherrack)) return;
  int length = 2 + dice.Below(4);
  for (int down = 0; down < length; ++down) {
    int reach = (length - down + 1) / 2;
    for (int dx = -reach; dx <= reach; ++dx)
      for (int dz = -reach; dz <= reach; ++dz) {
        int cx = x + dx, cz = z + dz, cy = y - 1 - down;
        if (dx * dx + dz * dz > reach * reach + dice.Below(2) || !InColumn(cx, cy, cz)) continue;
        if (canvas.IsAir(cx, cy, cz) && !canvas.IsAir(cx, cy + 1, cz)) canvas.Put(cx, cy, cz, Glowstone);
      }
  }
}

void Dress(Dice& dice, const Sheet& shore, Canvas& canvas) {
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int x = i >> 4, z = i & 15;
    float kind = shore.Cell(x, z);
    for (int y = LAVA_LEVEL - 3; y <= LAVA_LEVEL + 4; ++y) {
      if ((kind > -0.15f && kind < 0.2f) || !canvas.Is(x, y, z, ItemId::Netherrack)) continue;
      ItemId above = canvas.Get(x, y + 1, z).ItemId();
      ItemId next = canvas.Get(x, y + 2, z).ItemId();
      if (above != ItemId::Netherrack || next != ItemId::Netherrack)
        canvas.Put(x, y, z, kind > 0 ? SoulSand : GravelBlock);
    }
  }
  for (int i = 0; i < 5; ++i) {
    int x = dice.Below(16), z = dice.Below(16);
    HangGlowstone(dice, x, 40 + dice.Below(60), z, canvas);
  }
  // Fire stands on rock for ever, and some hangs below it; each patch shares one spot.
  for (int i = 0; i < 3; ++i) {
    int x = dice.Below(16), z = dice.Below(16), y = 34 + dice.Below(70), count = 2 + dice.Below(5);
    bool hangs = dice.Below(4) == 0, grows = dice.Below(6) == 0;
    if (!canvas.IsAir(x, y, z)) continue;
    while (y > LAVA_LEVEL && y < ROOF && canvas.IsAir(x, hangs ? y + 1 : y - 1, z)) y += hangs ? 1 : -1;
    for (; count > 0; --count) {
      int cx = x + dice.Below(5) - 2, cz = z + dice.Below(5) - 2;
      if (!InColumn(cx, y, cz) || !canvas.IsAir(cx, y, cz)) continue;
      if (!canvas.Is(cx, hangs ? y + 1 : y - 1, cz, ItemId::Netherrack)) continue;
      BlockData fire = FireBlock;
      fire.SetExtraData(hangs ? 0x81 : 0x82);  // it clings to the block above, or stands on the one below
      canvas.Put(cx, y, cz, hangs || !grows ? fire : count & 1 ? BrownMushroomBlock : RedMushroomBlock);
    }
  }
}

}  // namespace

void MakeUnderworld(uint32_t seed, int x, int z, std::array<SectionCells, SECTIONS>& out) {
  seed = HashOf(seed, 0x4E, 1);
  Fields fields;
  Sample(seed, x, z, fields);
  Canvas canvas(out);
  Fill(fields, canvas);
  PlaceOres(seed, x, z, NETHER_ROCK, canvas);
  Dice dice(HashOf(seed + 51, uint32_t(x), uint32_t(z)));
  Dress(dice, fields.Shore, canvas);
  for (int i = 0; i < COLUMN_AREA; ++i) {
    int cx = i >> 4, cz = i & 15;
    uint32_t hash = HashOf(seed + 61, uint32_t(x + cx), uint32_t(z + cz));
    for (int y = int(hash >> 30); y >= 0; --y) canvas.Put(cx, y, cz, BedrockBlock);
    for (int y = ROOF - int(hash >> 28 & 3); y <= ROOF; ++y) canvas.Put(cx, y, cz, BedrockBlock);
  }
}

}  // namespace Qel::Native
