#include "native/terrain/Decorate.h"

#include <algorithm>
#include <cstring>

#include "native/terrain/Biomes.h"
#include "native/terrain/Noise.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

// The cells of one column, written in place. Sections stay empty until something is put there.
class Canvas {
 public:
  Canvas(const Shape& shape, std::array<SectionCells, SECTIONS>& out) : _out(out) {
    for (int s = 0; s < SECTIONS; ++s) {
      if (s * SECTION_SIZE >= shape.Highest) {
        _out[std::size_t(s)] = SectionCells::Uniform(BlockData());
        continue;
      }
      BlockData* to = Open(s);
      const Ground* from = shape.Cells.data() + s * SECTION_CELLS;
      int count = std::min(SECTION_CELLS, shape.Highest * COLUMN_AREA - s * SECTION_CELLS);
      for (int i = 0; i < count; ++i) to[i] = GROUND_BLOCKS[std::size_t(from[i])];
      std::fill(to + count, to + SECTION_CELLS, BlockData());
    }
  }

  BlockData Get(int x, int y, int z) const {
    const BlockData* section = _sections[y >> 4];
    return section ? section[CellIndex(x, y, z) & 4095] : BlockData();
  }
  void Put(int x, int y, int z, BlockData block) {
    BlockData* section = _sections[y >> 4];
    if (!section) section = Open(y >> 4), std::fill_n(section, SECTION_CELLS, BlockData());
    section[CellIndex(x, y, z) & 4095] = block;
  }
  bool IsAir(int x, int y, int z) const { return Get(x, y, z).ItemId() == ItemId::Air; }
  // The highest cell that is not air.
  int Top(int x, int z) const {
    int y = COLUMN_HEIGHT - 1;
    while (y > 0 && IsAir(x, y, z)) y -= _sections[y >> 4] ? 1 : (y & 15) + 1;
    return y;
  }

 private:
  BlockData* Open(int section) {
    _out[std::size_t(section)] = SectionCells::New();
    return _sections[section] = _out[std::size_t(section)].Writable();
  }

  std::array<SectionCells, SECTIONS>& _out;
  BlockData* _sections[SECTIONS] = {};
};

class Dice {
 public:
  explicit Dice(uint32_t seed) : _state(seed * 0x9E3779B97F4A7C15u + 0x632BE59BD9B4E019u) { Below(1); }
  int Below(int limit) {
    _state = _state * 6364136223846793005u + 1442695040888963407u;
    return int((_state >> 32) * uint64_t(limit) >> 32);
  }

 private:
  uint64_t _state;
};

// ---- Ores ---------------------------------------------------------------------------------------

struct Vein {
  BlockData Block;
  int Count, Length, From, To;
};
constexpr Vein VEINS[] = {
    {{ItemId::Coal_Ore, 0}, 13, 13, 8, 112},      {{ItemId::Iron_Ore, 0}, 12, 8, 4, 66},
    {{ItemId::Gold_Ore, 0}, 2, 8, 4, 32},         {{ItemId::Redstone_Ore, 0}, 5, 7, 3, 18},
    {{ItemId::Lapis_Lazuli_Ore, 0}, 1, 7, 8, 32}, {{ItemId::Diamond_Ore, 0}, 1, 7, 3, 17},
};
constexpr int VEIN_REACH = 6;

struct Lump {
  BlockData Block;
  int Count, Radius, From, To;
};
constexpr Lump LUMPS[] = {
    {{ItemId::Stone, 1}, 2, 4, 6, 84}, {{ItemId::Stone, 3}, 2, 4, 6, 84},  {{ItemId::Stone, 5}, 2, 4, 6, 84},
    {{ItemId::Dirt, 0}, 1, 3, 16, 90}, {{ItemId::Gravel, 0}, 1, 3, 6, 90},
};

bool IsStone(BlockData b) { return b.ItemId() == ItemId::Stone; }

void PlaceOres(uint32_t seed, int dx, int dz, Canvas& canvas) {
  Dice dice(seed);
  for (const Lump& lump : LUMPS)
    for (int i = 0; i < lump.Count; ++i) {
      int x = dice.Below(16) + dx, y = lump.From + dice.Below(lump.To - lump.From), z = dice.Below(16) + dz;
      int r = lump.Radius, low = 2 + dice.Below(2);
      if (x < -r || x > 15 + r || z < -r || z > 15 + r) continue;
      for (int cy = std::max(1, y - low); cy <= y + low; ++cy)
        for (int cx = std::max(0, x - r); cx <= std::min(15, x + r); ++cx)
          for (int cz = std::max(0, z - r); cz <= std::min(15, z + r); ++cz) {
            int a = (cx - x) * (cx - x) + (cz - z) * (cz - z), b = (cy - y) * (cy - y);
            if (a * low * low + b * r * r < r * r * low * low && IsStone(canvas.Get(cx, cy, cz)))
              canvas.Put(cx, cy, cz, lump.Block);
          }
    }
  for (const Vein& vein : VEINS)
    for (int i = 0; i < vein.Count; ++i) {
      int x = dice.Below(16) + dx, y = vein.From + dice.Below(vein.To - vein.From), z = dice.Below(16) + dz;
      uint32_t way = uint32_t(dice.Below(1 << 30));
      if (x < -VEIN_REACH || x > 15 + VEIN_REACH || z < -VEIN_REACH || z > 15 + VEIN_REACH) continue;
      for (int j = 0; j < vein.Length; ++j) {
        if (InColumn(x, y, z) && IsStone(canvas.Get(x, y, z))) canvas.Put(x, y, z, vein.Block);
        way = way * 0x2C1B3C6Du + 12345;
        int step = way & 0x80000 ? 1 : -1;
        switch (way >> 20 & 3) {
          case 0:
            x += step;
            break;
          case 1:
            z += step;
            break;
          case 2:
            y += step;
            break;
          default:
            x -= step, z -= step;
            break;
        }
      }
    }
}

// ---- Trees --------------------------------------------------------------------------------------

BlockData VineOn(Direction wall) { return BlockData(ItemId::Vines, 0).WithWidth(2).WithOverlay(wall); }

class Gardener {
 public:
  Gardener(const Plant& plant, uint32_t seed, int dx, int dz, Canvas& canvas)
      : _plant(plant),
        _tree(TurnedTree(plant.Kind, plant.Template, plant.Turns)),
        _hash(HashOf(seed, plant.X, plant.Z)),
        _x(plant.X + dx),
        _z(plant.Z + dz),
        _canvas(canvas) {}

  void Grow() {
    int left = _x - _tree.TrunkX, front = _z - _tree.TrunkZ;
    if (left > 16 || front > 16 || left + _tree.SizeX < 0 || front + _tree.SizeZ < 0) return;
    BlockData wood(ItemId::Wood, _plant.Decor), leaves(ItemId::Leaves, _plant.Decor);
    for (const TreeTemplate::Part& part : _tree.Parts) {
      int x = _x + part.X, y = _plant.Y + part.Y, z = _z + part.Z;
      if (part.Cell == TreeCell::Vine) {
        Hang(part);
        continue;
      }
      if (_plant.Vines && part.Cell == TreeCell::Leaves && _plant.Kind != TreeKind::Jungle) Drape(part);
      if (((x | z) & ~15) != 0) continue;
      ItemId there = _canvas.Get(x, y, z).ItemId();
      if (part.Cell == TreeCell::Leaves) {
        if (there == ItemId::Air || there == ItemId::Vines) _canvas.Put(x, y, z, leaves);
        continue;
      }
      if (there == ItemId::Air || there == ItemId::Leaves || there == ItemId::Vines) _canvas.Put(x, y, z, wood);
      if (part.Y > 0) continue;
      for (int d = 1; d <= 3; ++d)  // no trunk hangs over a step in the ground
        if (_canvas.IsAir(x, y - d, z)) _canvas.Put(x, y - d, z, BlockData(ItemId::Dirt, 0));
    }
  }

 private:
  uint32_t Chance(const TreeTemplate::Part& part) const {
    return HashOf(_hash, uint32_t(part.X), uint32_t(part.Y), uint32_t(part.Z));
  }
  bool Holds(const TreeTemplate::Part& part, int dx, int dz) const {
    TreeCell cell = _tree.At(_tree.TrunkX + part.X + dx, part.Y, _tree.TrunkZ + part.Z + dz);
    return cell == TreeCell::Wood || cell == TreeCell::Leaves;
  }

  void Hang(const TreeTemplate::Part& part) {
    Direction wall = Holds(part, -1, 0)   ? Direction::West
                     : Holds(part, 1, 0)  ? Direction::East
                     : Holds(part, 0, -1) ? Direction::South
                                          : Direction::North;
    Lower(part.X, part.Y, part.Z, 1 + int(Chance(part) & 3), wall);
  }

  // Vines at the rim of a crown that was not drawn with any.
  void Drape(const TreeTemplate::Part& part) {
    uint32_t chance = Chance(part);
    if (chance & 7) return;
    constexpr int DX[] = {1, -1, 0, 0}, DZ[] = {0, 0, 1, -1};
    constexpr Direction BACK[] = {Direction::West, Direction::East, Direction::South, Direction::North};
    int side = int(chance >> 4 & 3);
    if (!Holds(part, DX[side], DZ[side]))
      Lower(part.X + DX[side], part.Y, part.Z + DZ[side], 1 + int(chance >> 8 & 3), BACK[side]);
  }

  void Lower(int x, int y, int z, int length, Direction wall) {
    if (((_x + x) | (_z + z)) & ~15) return;
    for (; length > 0 && y >= 0 && _canvas.IsAir(_x + x, _plant.Y + y, _z + z); --length, --y)
      _canvas.Put(_x + x, _plant.Y + y, _z + z, VineOn(wall));
  }

  const Plant& _plant;
  const TreeTemplate& _tree;
  uint32_t _hash;
  int _x, _z;
  Canvas& _canvas;
};

// ---- Ground cover -------------------------------------------------------------------------------

struct Patches {
  alignas(32) float P[COLUMN_AREA], Q[COLUMN_AREA];

  // Whether the flowers of that number stand together here.
  bool Here(int number, int cell) const {
    float p = P[cell], q = Q[cell];
    switch (number) {
      case 1:
        return p > 0.32f;
      case 2:
        return p < -0.32f;
      case 3:
        return q > 0.32f;
      case 4:
        return q < -0.32f;
      case 5:
        return p > 0.12f && q > 0.12f;
      default:
        return p < -0.2f && q < -0.2f;
    }
  }
};

QEL_WIDE void MakePatches(uint32_t seed, int x, int z, Patches& out) {
  Field field(seed, x, z);
  for (int i = 0; i < COLUMN_AREA; i += 8) {
    F8 cx = All(float(i >> 4)), cz = COUNT_UP + float(i & 15);
    Store(out.P + i, field.At<2>(31, 30, cx, cz)), Store(out.Q + i, field.At<2>(32, 30, cx, cz));
  }
}

bool Carries(BlockData plant, BlockData ground) {
  switch (plant.ItemId()) {
    case ItemId::Cactus:
      return ground.ItemId() == ItemId::Sand;
    case ItemId::Dead_Bush:
      return ground.ItemId() == ItemId::Sand || ground.ItemId() == ItemId::Hardened_Clay ||
             ground.ItemId() == ItemId::Grass_Block || ground.ItemId() == ItemId::Dirt;
    case ItemId::Brown_Mushroom:
    case ItemId::Red_Mushroom:
      return ground.ItemId() == ItemId::Grass_Block || ground.ItemId() == ItemId::Dirt ||
             ground.ItemId() == ItemId::Mycelium;
    default:
      return ground.ItemId() == ItemId::Grass_Block || ground.ItemId() == ItemId::Dirt;
  }
}

class Sower {
 public:
  Sower(uint32_t seed, int x, int z, const Shape& shape, Canvas& canvas) : _shape(shape), _canvas(canvas) {
    MakePatches(seed, x, z, _patches);
    for (int i = 0; i < COLUMN_AREA; ++i) {
      _hash = HashOf(seed + 171, uint32_t(x + (i >> 4)), uint32_t(z + (i & 15)));
      Sow(i >> 4, i & 15);
    }
  }

 private:
  void Sow(int x, int z) {
    int cell = PlaneIndex(x, z), y = _shape.Top[std::size_t(cell)] + 1;
    BiomeId biome = _shape.Biomes[std::size_t(cell)];
    BlockData ground = _canvas.Get(x, y - 1, z);
    if (_shape.Freezes[std::size_t(cell)]) return;
    if (!_canvas.IsAir(x, y, z)) {
      if (biome == BiomeId::Swamp && _hash % 100 < 7 && _canvas.IsAir(x, SEA_LEVEL + 1, z) &&
          _canvas.Get(x, SEA_LEVEL, z).ItemId() == ItemId::Flowing_Water)
        _canvas.Put(x, SEA_LEVEL + 1, z, BlockData(ItemId::Lily_Pad, 0));
      return;
    }
    int share = int(_hash % 10000);
    if (_patches.P[cell] > 0 && share < 3500 && IsShore(x, y - 1, z) &&
        (Carries(BlockData(ItemId::Shrub, 1), ground) || ground.ItemId() == ItemId::Sand)) {
      Stack(x, y, z, BlockData(ItemId::Sugar_Canes, 0));
      return;
    }
    for (const Cover& cover : LookOf(biome).Covers) {
      share -= !cover.Patch ? cover.Share : _patches.Here(cover.Patch, cell) ? cover.Share * 10 : 0;
      if (share >= 0) continue;
      if (!Carries(cover.Block, ground)) return;
      if (cover.Block.ItemId() != ItemId::Cactus)
        _canvas.Put(x, y, z, cover.Block);
      else if (IsFree(x, y, z))
        Stack(x, y, z, cover.Block);
      return;
    }
  }

  void Stack(int x, int y, int z, BlockData block) {
    for (int height = 1 + int(_hash >> 20) % 3; height > 0 && _canvas.IsAir(x, y, z); --height)
      _canvas.Put(x, y++, z, block);
  }
  bool IsShore(int x, int y, int z) const {
    auto wet = [&](int ax, int az) {
      return InColumn(ax, y, az) && _canvas.Get(ax, y, az).ItemId() == ItemId::Flowing_Water;
    };
    return wet(x - 1, z) || wet(x + 1, z) || wet(x, z - 1) || wet(x, z + 1);
  }
  bool IsFree(int x, int y, int z) const {
    auto free = [&](int ax, int az) { return InColumn(ax, y, az) && _canvas.IsAir(ax, y, az); };
    return free(x - 1, z) && free(x + 1, z) && free(x, z - 1) && free(x, z + 1);
  }

  const Shape& _shape;
  Canvas& _canvas;
  Patches _patches;
  uint32_t _hash = 0;
};

void Freeze(const Shape& shape, Canvas& canvas) {
  constexpr BlockData SNOW = BlockData(ItemId::Snow, 0).WithHeight(2);
  for (int i = 0; i < COLUMN_AREA; ++i) {
    if (!shape.Freezes[std::size_t(i)]) continue;
    int x = i >> 4, z = i & 15, y = canvas.Top(x, z);
    ItemId top = canvas.Get(x, y, z).ItemId();
    if (top == ItemId::Flowing_Water)
      canvas.Put(x, y, z, BlockData(ItemId::Ice, 0));
    else if (top != ItemId::Flowing_Lava && top != ItemId::Vines)
      canvas.Put(x, y + 1, z, SNOW);
  }
}

}  // namespace

void Decorate(uint32_t seed, int x, int z, const Surroundings& shapes, std::array<SectionCells, SECTIONS>& out) {
  const Shape& shape = *shapes[4];
  Canvas canvas(shape, out);
  for (int i = 0; i < 9; ++i) {
    int dx = (i / 3 - 1) * COLUMN_WIDTH, dz = (i % 3 - 1) * COLUMN_WIDTH;
    PlaceOres(HashOf(seed + 181, uint32_t(x + dx), uint32_t(z + dz)), dx, dz, canvas);
  }
  for (int i = 0; i < 9; ++i) {
    int dx = (i / 3 - 1) * COLUMN_WIDTH, dz = (i % 3 - 1) * COLUMN_WIDTH;
    uint32_t hash = HashOf(seed + 191, uint32_t(x + dx), uint32_t(z + dz));
    for (const Plant& plant : shapes[std::size_t(i)]->Plants) Gardener(plant, hash, dx, dz, canvas).Grow();
  }
  Sower(seed, x, z, shape, canvas);
  Freeze(shape, canvas);
}

}  // namespace Qel::Native
