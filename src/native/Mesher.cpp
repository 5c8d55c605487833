#include "native/Mesher.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "native/Connectivity.h"
#include "native/MeshTables.h"
#include "native/Shapes.h"
#include "native/Wide.h"
#include "native/WideBuild.h"

namespace Qel::Native {
namespace {

using KitloCore::ItemId;

// The section with one more cell on every side: row (y + 1) * 18 + x + 1, and in it z + 1.
constexpr int WIDE = 18, ROWS = WIDE * WIDE, CELLS = ROWS * WIDE;
constexpr int RowOf(int x, int y) { return (y + 1) * WIDE + x + 1; }
constexpr int CellOf(int x, int y, int z) { return RowOf(x, y) * WIDE + z + 1; }

enum Axis { X, Y, Z };
constexpr int STRIDES[] = {WIDE, ROWS, 1};  // between cells, along each axis
constexpr Axis AXIS_OF[] = {Z, X, Z, X, Y, Y};
constexpr int SIGN_OF[] = {-1, 1, 1, -1, 1, -1};  // by Direction

// ---- Looks: what the cells of one value have in common ----

struct Look {
  enum Flag : uint8_t { Occludes = 1, Cube = 2, Shape = 4, Water = 8, Lava = 16, Low = 32, HidesSame = 64 };
  uint8_t Flags = 0, Number = 0;
};

struct CubeLook {
  SubmeshID Submesh;
  uint8_t Palette;
  std::array<TileCell, 6> Cells;  // by side of the world
  std::array<uint8_t, 6> Quarters;
};

// Kept from section to section, because the same blocks stand everywhere.
class Looks {
 public:
  // Bytes that decide how a cube looks: kind, state, variant, size and facing.
  static constexpr uint64_t BYTES = 0x07'FFFF03FF;

  void Begin(const MeshTables& tables) {
    if (tables.Number == _number && _used < 128) return;
    _tables = &tables;
    _number = tables.Number;
    _used = 0;
    _cubes.clear();
    _slots.fill({});
  }

  Look Find(uint64_t bits) {
    const uint64_t key = (bits & BYTES) | KNOWN;
    for (size_t at = key * 0x9E3779B97F4A7C15 >> 55;; at = (at + 1) & (_slots.size() - 1)) {
      if (_slots[at].Key == key) return _slots[at].Found;
      if (_slots[at].Key) continue;
      // More looks than a section ever has are drawn one by one, without merging.
      const bool isRoom = _used < 255;
      Look look = Make(BlockData::FromBits(bits & BYTES), isRoom);
      if (isRoom) ++_used, _slots[at] = {key, look};
      return look;
    }
  }

  const CubeLook& Cube(int number) const { return _cubes[size_t(number)]; }

 private:
  static constexpr uint64_t KNOWN = uint64_t(1) << 63;

  Look Make(BlockData block, bool isRoom) {
    const MeshKind& kind = _tables->Kind(block);
    Look look;
    if (block.IsBlueprint()) {
      look.Flags = block.IsVisible() && kind.Has(MeshKind::Shown) ? Look::Shape : 0;
      return look;
    }
    if (!kind.Has(MeshKind::Shown)) return look;
    const bool isFull = kind.Type == BlockType::Regular && block.HeightRaw() == 16;
    if (isFull && kind.Has(MeshKind::Occludes)) look.Flags |= Look::Occludes;
    if (isFull && kind.Has(MeshKind::HidesSame)) look.Flags |= Look::HidesSame;
    if (kind.Type == BlockType::Liquid) {
      look.Flags |= block.InnerItemId() == ItemId::Flowing_Lava ? Look::Lava : Look::Water;
      if (block.HeightRaw() < 16) look.Flags |= Look::Low;
    }
    if (!isFull || !isRoom) {
      look.Flags |= Look::Shape;
      return look;
    }
    look.Flags |= Look::Cube;
    look.Number = uint8_t(_cubes.size());
    CubeLook cube{kind.Submesh, kind.Palette, {}, {}};
    for (int side = 0; side < 6; ++side) {
      TurnedSide turned = SideOf(block.FaceDirection(), Direction(side));
      cube.Cells[size_t(side)] = _tables->Tiles[kind.Tile][turned.TileSide];
      cube.Quarters[size_t(side)] = turned.Quarters;
    }
    _cubes.push_back(cube);
    return look;
  }

  struct Slot {
    uint64_t Key = 0;
    Look Found;
  };
  const MeshTables* _tables = nullptr;
  uint64_t _number = 0;
  std::array<Slot, 512> _slots{};
  size_t _used = 0;
  std::vector<CubeLook> _cubes;
};

// ---- Light ----

// Brightness of a face by light level, 0..255.
struct Shades {
  uint8_t Levels[8][16];
};

constexpr int LUMINANCE[] = {220, 190, 220, 190, 255, 95, 240, 240};  // by Direction

// Never darker than `base`, but for a little shade by side, without which dark caverns would have no edges.
Shades MakeShades(float base, float top) {
  Shades shades;
  for (int side = 0; side < 8; ++side) {
    const float shade = float(LUMINANCE[side]) / 255;
    for (int level = 0; level < 16; ++level) {
      const float value = (base + (top - base) / 15 * float(level)) * shade;
      shades.Levels[side][level] = uint8_t(std::clamp(value, base * (0.5f + 0.5f * shade), 255.0f));
    }
  }
  return shades;
}

const Shades UPPER = MakeShades(10, 255), NETHER = MakeShades(80, 255), DARK{};

uint8_t Brighter(uint8_t a, uint8_t b) { return uint8_t(std::max(a & 0xF0, b & 0xF0) | std::max(a & 15, b & 15)); }

// ---- One section ----

constexpr uint16_t FULL_ROW = 0xFFFF;

struct Neighbourhood {
  const BlockData* Middle[ROWS];  // z = 0..15
  BlockData Ends[ROWS][2];        // z = -1 and 16
  // Below the first cell and above the last there is room for whole vectors.
  static constexpr int BEFORE = 352, ROOM = BEFORE + (CELLS + 31) / 32 * 32;
  alignas(32) uint8_t LightRoom[ROOM] = {};
  uint8_t* const Light = LightRoom + BEFORE;

  BlockData At(int x, int y, int z) const {
    int row = RowOf(x, y);
    return z < 0 ? Ends[row][0] : z > 15 ? Ends[row][1] : Middle[row][z];
  }
};

struct Rows {
  uint32_t Occludes[ROWS], Water[ROWS], Lava[ROWS], LowLiquid[ROWS];  // bit z + 1
  uint16_t Cubes[256], Shapes[256], HideSame[256];                    // bit z, by y * 16 + x
  uint8_t Numbers[4096];                                              // of the cubes' looks
  bool HasShapes, HasHideSame, HasLiquid;
};

class SectionMesher {
 public:
  void Run(const Neighbourhood& cells, const MeshTables& tables, const Shades& sky, const Shades& block, bool smooth,
           const CustomMeshes* custom, MeshBuffers& out);
  Neighbourhood Cells;  // room for the caller to fill

 private:
  struct CubeFace {
    uint8_t Side, Look, Width, Height;  // along the picture's right and upper edge
    uint8_t X, Y, Z;                    // lowest cell
    uint32_t Light;  // of the corners, as the picture is seen: left low, left high, right high, right low
  };

  void ReadCells(const Neighbourhood& cells);
  void AverageCorners(const uint8_t* light);
  void FindFaces(const Neighbourhood& cells, Direction side, bool smooth);
  void MergePlane(Direction side, int depth, uint16_t* rows, const uint8_t* light, bool smooth);
  void WriteCubes(const Shades& sky, const Shades& block, MeshBuffers& out);
  void WriteStill(const Neighbourhood& cells, const uint32_t* liquid, const Shades& sky, const Shades& block,
                  bool smooth, MeshBuffers& out);
  void WriteShapes(const Neighbourhood& cells, const MeshTables& tables, const Shades& sky, const Shades& block,
                   bool smooth, const CustomMeshes* custom, MeshBuffers& out);
  void WriteShape(const Neighbourhood& cells, int x, int y, int z, const MeshTables& tables, const Shades& sky,
                  const Shades& block, bool smooth, MeshBuffers& out);
  static void WriteCustom(const Neighbourhood& cells, int x, int y, int z, const CustomMeshes& custom,
                          const Shades& sky, const Shades& block, MeshBuffers& out);

  Looks _looks;
  Rows _rows;
  alignas(32)
      uint8_t _corners[3][(CELLS + 31) / 32 * 32];  // mean light around a cell's low corner, for faces across each axis
  std::vector<CubeFace> _faces;
  std::vector<ShapeFace> _shape;
};

void SectionMesher::ReadCells(const Neighbourhood& cells) {
  std::memset(&_rows, 0, offsetof(Rows, Numbers));
  _rows.HasShapes = _rows.HasHideSame = _rows.HasLiquid = false;
  uint64_t last = 0;
  Look look = _looks.Find(0);
  for (int row = 0; row < ROWS; ++row) {
    const int x = row % WIDE - 1, y = row / WIDE - 1;
    const bool isInside = x >= 0 && x < 16 && y >= 0 && y < 16;
    uint32_t occludes = 0, water = 0, lava = 0, low = 0;
    auto see = [&](BlockData cell) {
      if (cell.Bits() != last) last = cell.Bits(), look = _looks.Find(last);
    };
    auto mark = [&](uint32_t bits) {
      if (look.Flags & Look::Occludes) occludes |= bits;
      if (look.Flags & (Look::Water | Look::Lava)) (look.Flags & Look::Water ? water : lava) |= bits;
      if (look.Flags & Look::Low) low |= bits;
    };
    const BlockData* middle = cells.Middle[row];
    uint64_t differ = 0;
    for (int z = 1; z < 16; ++z) differ |= middle[z].Bits() ^ middle[0].Bits();
    const int inner = y * 16 + x;
    if (!differ) {
      see(middle[0]);
      mark(uint32_t(FULL_ROW) << 1);
      if (isInside) {
        if (look.Flags & Look::Cube) _rows.Cubes[inner] = FULL_ROW;
        if (look.Flags & Look::Shape) _rows.Shapes[inner] = FULL_ROW;
        if (look.Flags & Look::HidesSame) _rows.HideSame[inner] = FULL_ROW;
        std::memset(_rows.Numbers + inner * 16, look.Number, 16);
      }
    } else {
      for (int z = 0; z < 16; ++z) {
        see(middle[z]);
        mark(2u << z);
        if (!isInside) continue;
        _rows.Cubes[inner] = uint16_t(_rows.Cubes[inner] | bool(look.Flags & Look::Cube) << z);
        _rows.Shapes[inner] = uint16_t(_rows.Shapes[inner] | bool(look.Flags & Look::Shape) << z);
        _rows.HideSame[inner] = uint16_t(_rows.HideSame[inner] | bool(look.Flags & Look::HidesSame) << z);
        _rows.Numbers[inner * 16 + z] = look.Number;
      }
    }
    see(cells.Ends[row][0]);
    mark(1);
    see(cells.Ends[row][1]);
    mark(1u << 17);
    _rows.Occludes[row] = occludes;
    _rows.Water[row] = water;
    _rows.Lava[row] = lava;
    _rows.LowLiquid[row] = low;
    if (isInside) {
      _rows.HasShapes |= _rows.Shapes[inner] != 0;
      _rows.HasHideSame |= _rows.HideSame[inner] != 0;
      _rows.HasLiquid |= (water | lava) != 0;
    }
  }
}

// Each corner gets the mean of the four cells that meet there in front of the face, sky and block light apart.
void SectionMesher::AverageCorners(const uint8_t* light) {
  using Bytes = uint8_t __attribute__((vector_size(32)));
  auto load = [](const uint8_t* from) {
    Bytes bytes;
    std::memcpy(&bytes, from, sizeof bytes);
    return bytes;
  };
  for (int axis = 0; axis < 3; ++axis) {
    const int a = axis == X ? ROWS : WIDE, b = axis == Z ? ROWS : 1;
    for (int i = 0; i < CELLS; i += 32) {
      const Bytes one = load(light + i), two = load(light + i - a);
      const Bytes three = load(light + i - b), four = load(light + i - a - b);
      const Bytes sky = (one >> 4) + (two >> 4) + (three >> 4) + (four >> 4) + 2;
      const Bytes block = (one & 15) + (two & 15) + (three & 15) + (four & 15) + 2;
      const Bytes mean = (sky << 2 & 0xF0) | block >> 2;
      std::memcpy(_corners[axis] + i, &mean, sizeof mean);
    }
  }
}

// In each of 16 blocks, 16 rows of 16 bits become columns.
void Transpose(uint16_t* rows) {
  for (uint16_t* block = rows; block < rows + 256; block += 16) {
    for (int size = 8, mask = 0x00FF; size; size >>= 1, mask ^= mask << size) {
      for (int i = 0; i < 16; i = (i + size + 1) & ~size) {
        int swap = (block[i] >> size ^ block[i + size]) & mask;
        block[i] = uint16_t(block[i] ^ swap << size);
        block[i + size] = uint16_t(block[i + size] ^ swap);
      }
    }
  }
}

void SectionMesher::FindFaces(const Neighbourhood& cells, Direction side, bool smooth) {
  const Axis axis = AXIS_OF[int(side)];
  const int sign = SIGN_OF[int(side)];
  uint16_t rows[256];
  uint32_t any = 0;
  for (int y = 0; y < 16; ++y) {
    for (int x = 0; x < 16; ++x) {
      const int inner = y * 16 + x, front = RowOf(x, y) + (axis == X ? sign : axis == Y ? sign * WIDE : 0);
      const uint32_t hidden = _rows.Occludes[front] >> (axis == Z ? 1 + sign : 1);
      rows[inner] = uint16_t(_rows.Cubes[inner] & ~hidden);
      any |= rows[inner];
    }
  }
  if (!any) return;
  if (_rows.HasHideSame) {
    for (int inner = 0; inner < 256; ++inner) {
      for (int bits = rows[inner] & _rows.HideSame[inner]; bits; bits &= bits - 1) {
        const int z = std::countr_zero(unsigned(bits)), x = inner & 15, y = inner >> 4;
        auto step = [&](Axis of) { return axis == of ? sign : 0; };
        uint64_t own = cells.At(x, y, z).Bits(), next = cells.At(x + step(X), y + step(Y), z + step(Z)).Bits();
        if (((own ^ next) & Looks::BYTES) == 0) rows[inner] = uint16_t(rows[inner] ^ 1 << z);
      }
    }
  }
  // Planes across the axis: rows along the second of their axes, bits along the first.
  const uint8_t* light = smooth ? _corners[axis] : cells.Light;
  if (axis == Z) Transpose(rows);
  for (int depth = 0; depth < 16; ++depth) {
    uint16_t plane[16];
    uint32_t some = 0;
    for (int i = 0; i < 16; ++i) {
      plane[i] = rows[axis == Y ? depth * 16 + i : i * 16 + depth];
      some |= plane[i];
    }
    if (some) MergePlane(side, depth, plane, light, smooth);
  }
}

// A rectangle grows along the bits, then along the rows, as long as look and light stay the same.
void SectionMesher::MergePlane(Direction side, int depth, uint16_t* rows, const uint8_t* light, bool smooth) {
  const Axis axis = AXIS_OF[int(side)];
  const int sign = SIGN_OF[int(side)];
  const Axis along = axis == Z ? X : Z, across = axis == Y ? X : Y;
  const int a = STRIDES[along], b = STRIDES[across];
  const int start = CellOf(0, 0, 0) + depth * STRIDES[axis] + sign * STRIDES[axis];
  constexpr int NUMBERS[] = {16, 256, 1};
  const uint8_t* numbers = _rows.Numbers + depth * NUMBERS[axis];
  struct Key {
    uint32_t Light;  // low low, high low, low high, high high; the first along the bits
    uint8_t Look;
  };
  auto keyOf = [&](int bit, int row) {
    const uint8_t* at = light + start + bit * a + row * b;
    uint32_t corners =
        smooth ? uint32_t(at[0] | at[a] << 8 | at[b] << 16) | uint32_t(at[a + b]) << 24 : at[0] * 0x01010101u;
    return Key{corners, numbers[bit * NUMBERS[along] + row * NUMBERS[across]]};
  };
  for (int row = 0; row < 16; ++row) {
    while (rows[row]) {
      const int first = std::countr_zero(rows[row]);
      const Key key = keyOf(first, row);
      auto isSame = [&](int bit, int at) {
        Key other = keyOf(bit, at);
        return other.Light == key.Light && other.Look == key.Look;
      };
      int width = 1, height = 1;
      if (((key.Light ^ key.Light >> 8) & 0x00FF00FF) == 0) {  // no change along the bits
        while (first + width < 16 && rows[row] >> (first + width) & 1 && isSame(first + width, row)) ++width;
      }
      const int run = ((1 << width) - 1) << first;
      rows[row] = uint16_t(rows[row] & ~run);
      if (((key.Light ^ key.Light >> 16) & 0xFFFF) == 0) {
        for (; row + height < 16 && !(run & ~rows[row + height]); ++height) {
          int bit = first;
          while (bit < first + width && isSame(bit, row + height)) ++bit;
          if (bit < first + width) break;
          rows[row + height] = uint16_t(rows[row + height] & ~run);
        }
      }
      int place[3];
      place[axis] = depth;
      place[along] = first;
      place[across] = row;
      // Light in the order in which the picture is seen; East and South run along the axes, North and West against
      // them.
      uint32_t ll = key.Light & 255, hl = key.Light >> 8 & 255, lh = key.Light >> 16 & 255, hh = key.Light >> 24;
      uint8_t w = uint8_t(width), h = uint8_t(height);
      uint32_t seen;
      if (side == Direction::North || side == Direction::West) {
        seen = hl | hh << 8 | lh << 16 | ll << 24;
      } else if (side == Direction::Up) {  // to the right is x, which runs across the bits
        std::swap(w, h);
        seen = ll | hl << 8 | hh << 16 | lh << 24;
      } else if (side == Direction::Down) {
        std::swap(w, h);
        seen = hl | ll << 8 | lh << 16 | hh << 24;
      } else {
        seen = ll | lh << 8 | hh << 16 | hl << 24;
      }
      _faces.push_back({uint8_t(side), key.Look, w, h, uint8_t(place[X]), uint8_t(place[Y]), uint8_t(place[Z]), seen});
    }
  }
}

// The diagonal runs between the two corners that differ less, so that shadows look the same on every side.
void AddIndices(std::vector<uint32_t>& list, uint32_t first, const MeshColor* colors, bool both = false) {
  auto sum = [&](int i) { return colors[i].G + colors[i].B; };
  const uint32_t shift = std::abs(sum(0) - sum(2)) >= std::abs(sum(1) - sum(3)) ? 1 : 0;
  const uint32_t a = first + shift, b = first + shift + 1, c = first + shift + 2, d = first + ((shift + 3) & 3);
  const uint32_t quad[] = {a, b, c, a, c, d, a, c, b, a, d, c};
  list.insert(list.end(), quad, quad + (both ? 12 : 6));
}

constexpr MeshPosition RIGHT[] = {{1, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {0, 0, -1}, {1, 0, 0}, {1, 0, 0}};
constexpr MeshPosition ABOVE[] = {{0, 1, 0}, {0, 1, 0}, {0, 1, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -1}};

// Where a long edge meets the corners of several short ones, single pixels between them may stay open. So each face
// reaches a little under its neighbours.
constexpr float OVERLAP = 1.0f / 1024;

void SectionMesher::WriteCubes(const Shades& sky, const Shades& block, MeshBuffers& out) {
  const size_t count = out.Positions.size() + _faces.size() * 4;
  uint32_t first = uint32_t(out.Positions.size());
  out.Positions.resize(count);
  out.Colors.resize(count);
  out.Uvs.resize(count);
  for (const CubeFace& face : _faces) {
    const CubeLook& look = _looks.Cube(face.Look);
    const TileCell cell = look.Cells[face.Side];
    const int side = face.Side;
    const MeshPosition &right = RIGHT[side], &above = ABOVE[side];
    const float w = face.Width, h = face.Height;
    // The corner that is the left low one of the picture.
    float x = float(face.X) + (side == int(Direction::North) ? w : side == int(Direction::East) ? 1 : 0);
    float y = float(face.Y) + (side == int(Direction::Up) ? 1 : 0);
    float z = float(face.Z) + (side == int(Direction::West) || side == int(Direction::Down)
                                   ? (side == int(Direction::West) ? w : h)
                               : side == int(Direction::North) ? 1
                                                               : 0);
    x -= (right.X + above.X) * OVERLAP;
    y -= (right.Y + above.Y) * OVERLAP;
    z -= (right.Z + above.Z) * OVERLAP;
    const float across = w + 2 * OVERLAP, up = h + 2 * OVERLAP;
    MeshPosition* positions = out.Positions.data() + first;
    positions[0] = {x, y, z};
    positions[1] = {x + above.X * up, y + above.Y * up, z + above.Z * up};
    positions[2] = {positions[1].X + right.X * across, positions[1].Y + right.Y * across,
                    positions[1].Z + right.Z * across};
    positions[3] = {x + right.X * across, y + right.Y * across, z + right.Z * across};

    MeshColor* colors = out.Colors.data() + first;
    for (int i = 0; i < 4; ++i) {
      const uint32_t light = face.Light >> i * 8 & 255;
      colors[i] = {look.Palette, block.Levels[side][light & 15], sky.Levels[side][light >> 4], 255};
    }
    const float column = float(cell.Column * GREEDY_CELL + GREEDY_OFFSET),
                row = float(cell.Row * GREEDY_CELL + GREEDY_OFFSET);
    const MeshUv seen[] = {{0, 0}, {0, h}, {w, h}, {w, 0}};
    MeshUv* uvs = out.Uvs.data() + first;
    for (int i = 0; i < 4; ++i) {
      const MeshUv& uv = seen[i];
      switch (look.Quarters[face.Side]) {
        case 0:
          uvs[i] = {column + uv.U, row + uv.V};
          break;
        case 1:
          uvs[i] = {column + h - uv.V, row + uv.U};
          break;
        case 2:
          uvs[i] = {column + w - uv.U, row + h - uv.V};
          break;
        default:
          uvs[i] = {column + uv.V, row + w - uv.U};
      }
    }
    AddIndices(out.Indices[size_t(look.Submesh)], first, colors);
    first += 4;
  }
}

// Seas are large and flat: cells whose surface is even with that of all others around them are written at once.
void SectionMesher::WriteStill(const Neighbourhood& cells, const uint32_t* liquid, const Shades& sky,
                               const Shades& block, bool smooth, MeshBuffers& out) {
  const bool isLava = liquid == _rows.Lava;
  const SubmeshID list = isLava ? SubmeshID::Lava : SubmeshID::Water;
  const float low = isLava ? 0 : 0.5f, high = low + 0.5f, surface = 1 - LIQUID_SURFACE;
  const float wallHigh = low + 0.5f * surface;
  struct Template {
    int Side, Ahead;  // the row that it looks at
    int Shift;        // and the bit, less one
    MeshPosition Corners[4];
    MeshUv Uvs[4];
  };
  const Template faces[] = {
      {4,
       WIDE,
       1,
       {{0, surface, 0}, {0, surface, 1}, {1, surface, 1}, {1, surface, 0}},
       {{low, low}, {low, high}, {high, high}, {high, low}}},
      {5, -WIDE, 1, {{0, 0, 1}, {0, 0, 0}, {1, 0, 0}, {1, 0, 1}}, {{low, low}, {low, high}, {high, high}, {high, low}}},
      {0,
       0,
       0,
       {{0, 0, 0}, {0, surface, 0}, {1, surface, 0}, {1, 0, 0}},
       {{low, low}, {low, wallHigh}, {high, wallHigh}, {high, low}}},
      {1,
       1,
       1,
       {{1, 0, 0}, {1, surface, 0}, {1, surface, 1}, {1, 0, 1}},
       {{low, low}, {low, wallHigh}, {high, wallHigh}, {high, low}}},
      {2,
       0,
       2,
       {{1, 0, 1}, {1, surface, 1}, {0, surface, 1}, {0, 0, 1}},
       {{low, low}, {low, wallHigh}, {high, wallHigh}, {high, low}}},
      {3,
       -1,
       1,
       {{0, 0, 1}, {0, surface, 1}, {0, surface, 0}, {0, 0, 0}},
       {{low, low}, {low, wallHigh}, {high, wallHigh}, {high, low}}}};
  for (int inner = 0; inner < 256; ++inner) {
    const int x = inner & 15, y = inner >> 4, row = RowOf(x, y);
    if (!(_rows.Shapes[inner] & liquid[row] >> 1)) continue;
    uint32_t uneven = 0;
    for (int beside = row - 1; beside <= row + 1; ++beside) {
      uneven |= (liquid[beside] & _rows.LowLiquid[beside]) | liquid[beside + WIDE];
    }
    const uint32_t still = _rows.Shapes[inner] & liquid[row] >> 1 & ~(uneven | uneven >> 1 | uneven >> 2);
    _rows.Shapes[inner] = uint16_t(_rows.Shapes[inner] & ~still);
    for (const Template& face : faces) {
      const int ahead = row + face.Ahead;
      uint32_t bits = still & ~((liquid[ahead] | _rows.Occludes[ahead]) >> face.Shift);
      if (!bits) continue;
      size_t first = out.Positions.size();
      const size_t count = first + size_t(std::popcount(bits)) * 4;
      out.Positions.resize(count);
      out.Colors.resize(count);
      out.Uvs.resize(count);
      for (; bits; bits &= bits - 1, first += 4) {
        const int z = std::countr_zero(bits), place = CellOf(x, y, z);
        const int front = place + face.Ahead * WIDE + face.Shift - 1;
        MeshColor* colors = &out.Colors[first];
        for (size_t i = 0; i < 4; ++i) {
          const MeshPosition& p = face.Corners[i];
          out.Positions[first + i] = {p.X + float(x), p.Y + float(y), p.Z + float(z)};
          out.Uvs[first + i] = face.Uvs[i];
          uint8_t light = smooth && face.Side == 4 ? _corners[Y][front + (p.X > 0 ? WIDE : 0) + (p.Z > 0)]
                                                   : Brighter(cells.Light[place], cells.Light[front]);
          colors[i] = {0, block.Levels[face.Side][light & 15], sky.Levels[face.Side][light >> 4], 255};
        }
        AddIndices(out.Indices[size_t(list)], uint32_t(first), colors, face.Side == 4);
      }
    }
  }
}

void SectionMesher::WriteShapes(const Neighbourhood& cells, const MeshTables& tables, const Shades& sky,
                                const Shades& block, bool smooth, const CustomMeshes* custom, MeshBuffers& out) {
  for (int inner = 0; inner < 256; ++inner) {
    if (!_rows.Shapes[inner]) continue;
    const int x = inner & 15, y = inner >> 4, row = RowOf(x, y);
    // Nothing is seen of what is buried, nor inside a liquid.
    auto buried = [&](const uint32_t* kind) {
      auto closed = [&](int at) { return _rows.Occludes[at] | (kind ? kind[at] : 0); };
      uint32_t own = closed(row);
      return (closed(row - 1) & closed(row + 1) & closed(row - WIDE) & closed(row + WIDE)) >> 1 & own & own >> 2;
    };
    uint32_t bits = _rows.Shapes[inner] & ~buried(nullptr);
    if (uint32_t water = _rows.Water[row] >> 1 & bits) bits &= ~(water & buried(_rows.Water));
    if (uint32_t lava = _rows.Lava[row] >> 1 & bits) bits &= ~(lava & buried(_rows.Lava));
    for (; bits; bits &= bits - 1) {
      const int z = std::countr_zero(bits);
      const BlockData cell = cells.At(x, y, z);
      if (tables.Kind(cell).Type == BlockType::Furniture) {
        if (custom) WriteCustom(cells, x, y, z, *custom, sky, block, out);
      } else {
        WriteShape(cells, x, y, z, tables, sky, block, smooth, out);
      }
    }
  }
}

void SectionMesher::WriteShape(const Neighbourhood& cells, int x, int y, int z, const MeshTables& tables,
                               const Shades& sky, const Shades& block, bool smooth, MeshBuffers& out) {
  const BlockData cell = cells.At(x, y, z);
  _shape.clear();
  if (ReadsAround(tables.Kind(cell).Type)) {
    Around around;
    for (int i = 0; i < 27; ++i) around[size_t(i)] = cells.At(x + i % 3 - 1, y + i / 9 - 1, z + i / 3 % 3 - 1);
    BuildShape(cell, &around, tables, _shape);
  } else {
    BuildShape(cell, nullptr, tables, _shape);
  }
  const int place = CellOf(x, y, z);
  for (const ShapeFace& face : _shape) {
    const TileCell tile = tables.Tiles[face.Tile][size_t(face.TileSide) % 6];
    const bool isOwnTexture = face.Submesh >= SubmeshID::Water && face.Submesh <= SubmeshID::Fire;
    const bool isOwnBlueprint = face.Submesh >= SubmeshID::BlueprintWater && face.Submesh <= SubmeshID::BlueprintFire;
    if (tile.IsEmpty() && !isOwnTexture && !isOwnBlueprint) continue;

    uint8_t light = cells.Light[place];
    const int side = int(face.Side);
    if (side < 6) {
      const Axis axis = AXIS_OF[side];
      const int step = SIGN_OF[side];
      const int dx = axis == X ? step : 0, dy = axis == Y ? step : 0, dz = axis == Z ? step : 0;
      if (face.OnBorder) {
        if (_rows.Occludes[RowOf(x + dx, y + dy)] >> (z + dz + 1) & 1) continue;
        if (axis != Y) {  // low blocks in a row hide each other's sides
          Filled filled = FilledBy(cells.At(x + dx, y, z + dz), tables);
          auto [low, high] = std::minmax({face.Corners[0].Y, face.Corners[1].Y, face.Corners[2].Y, face.Corners[3].Y});
          if (filled.High > 0 && filled.Low <= low && filled.High >= high) continue;
        }
      }
      light = Brighter(light, cells.Light[place + step * STRIDES[axis]]);
    }
    const size_t first = out.Positions.size();
    MeshColor colors[4];
    const bool isSubmeshGreedy = face.Submesh >= SubmeshID::GreedyOpaque && face.Submesh <= SubmeshID::GreedyLeaves;
    const float span = face.Submesh == SubmeshID::Painting || face.Submesh == SubmeshID::BlueprintPainting ? 2 : 1;
    for (size_t i = 0; i < 4; ++i) {
      const MeshPosition& p = face.Corners[i];
      uint8_t here = light;
      if (smooth && face.Side == Direction::Up) {  // as on the cubes beside it
        const int corner = place + (p.X > 0.5f ? WIDE : 0) + (p.Z > 0.5f ? 1 : 0);
        here = Brighter(_corners[Y][corner + ROWS], p.Y < 1 ? _corners[Y][corner] : 0);
      }
      colors[i] = {face.Palette, block.Levels[side][here & 15], sky.Levels[side][here >> 4], 255};
      out.Positions.push_back({p.X + float(x), p.Y + float(y), p.Z + float(z)});
      out.Colors.push_back(colors[i]);
      MeshUv uv = face.Uvs[i];
      if (!isOwnTexture && !isOwnBlueprint) {
        uv = {std::clamp(uv.U, 0.0f, 1.0f), std::clamp(uv.V, 0.0f, 1.0f)};
        if (isSubmeshGreedy) {
          uv = {uv.U + float(tile.Column * GREEDY_CELL + GREEDY_OFFSET),
                uv.V + float(tile.Row * GREEDY_CELL + GREEDY_OFFSET)};
        } else {
          constexpr float EDGE = 0.0032f;  // keeps the neighbouring tiles out
          auto inside = [&](float t) { return (EDGE + t * (1 - 2 * EDGE)) * span; };
          uv = {(float(tile.Column) + inside(uv.U)) / 32, (float(tile.Row) + inside(uv.V)) / 32};
        }
      }
      out.Uvs.push_back(uv);
    }
    AddIndices(out.Indices[size_t(face.Submesh)], uint32_t(first), colors, face.Both);
  }
}

void SectionMesher::WriteCustom(const Neighbourhood& cells, int x, int y, int z, const CustomMeshes& custom,
                                const Shades& sky, const Shades& block, MeshBuffers& out) {
  const BlockData cell = cells.At(x, y, z);
  const size_t id = cell.DecorId();
  if (id >= custom.size() || !custom[id]) return;
  const MeshBuffers& mesh = custom[id]->Mesh;
  const uint32_t first = uint32_t(out.Positions.size());
  const uint8_t light = cells.Light[CellOf(x, y, z)];
  const int blockLight = block.Levels[4][light & 15], skyLight = sky.Levels[4][light >> 4];
  for (size_t i = 0; i < mesh.Positions.size(); ++i) {
    MeshPosition p = mesh.Positions[i];
    switch (cell.FaceDirection()) {
      case Direction::East:
        p = {1 - p.Z, p.Y, p.X};
        break;
      case Direction::North:
        p = {1 - p.X, p.Y, 1 - p.Z};
        break;
      case Direction::West:
        p = {p.Z, p.Y, 1 - p.X};
        break;
      default:
        break;
    }
    out.Positions.push_back({p.X + float(x), p.Y + float(y), p.Z + float(z)});
    const MeshColor& color = mesh.Colors[i];  // its sky light is the shade of the face
    out.Colors.push_back({color.R, uint8_t(blockLight * color.B / 255), uint8_t(skyLight * color.B / 255), 255});
  }
  out.Uvs.insert(out.Uvs.end(), mesh.Uvs.begin(), mesh.Uvs.end());
  for (size_t list = 0; list < mesh.Indices.size(); ++list) {
    size_t to = cell.IsBlueprint() ? size_t(SubmeshID::Blueprint) : list;
    for (uint32_t index : mesh.Indices[list]) out.Indices[to].push_back(first + index);
  }
}

void SectionMesher::Run(const Neighbourhood& cells, const MeshTables& tables, const Shades& sky, const Shades& block,
                        bool smooth, const CustomMeshes* custom, MeshBuffers& out) {
  _looks.Begin(tables);
  _faces.clear();
  ReadCells(cells);
  if (smooth) AverageCorners(cells.Light);
  for (int side = 0; side < 6; ++side) FindFaces(cells, Direction(side), smooth);
  WriteCubes(sky, block, out);
  if (_rows.HasLiquid) {
    WriteStill(cells, _rows.Water, sky, block, smooth, out);
    WriteStill(cells, _rows.Lava, sky, block, smooth, out);
  }
  if (_rows.HasShapes) WriteShapes(cells, tables, sky, block, smooth, custom, out);

  uint16_t open[256];
  for (int inner = 0; inner < 256; ++inner) {
    open[inner] = uint16_t(~(_rows.Occludes[RowOf(inner & 15, inner >> 4)] >> 1));
  }
  out.VisibilityMask = Connectivity(open);
}

SectionMesher& Scratch() {
  static thread_local auto mesher = std::make_unique<SectionMesher>();
  return *mesher;
}

// ---- What surrounds a section ----

struct Row {
  std::array<BlockData, 16> Cells;
  explicit Row(BlockData block) { Cells.fill(block); }
};
const Row AIR{BlockData()}, SOLID{BlockData(ItemId::Bedrock, 0)};

// False when all can be said without looking at single cells.
bool NeedsCells(const SectionMeshInput& input, const MeshTables& tables, MeshBuffers& out) {
  const SectionCells& cells = input.Columns.Centre().Cells[size_t(input.Section)];
  if (!cells.IsUniform()) return true;
  const BlockData block = cells[0];
  const MeshKind& kind = tables.Kind(block);
  if (block.IsInvisibleBlueprint() || (!block.IsBlueprint() && !kind.Has(MeshKind::Shown))) {
    out.VisibilityMask = ALL_VISIBLE;
    return false;
  }
  return true;
}

void FillCells(const SectionMeshInput& input, Neighbourhood& to) {
  const int section = input.Section;
  const uint8_t open = input.HasSky ? LightData::ResetLight.AllLight() : 0;
  const ColumnSections& centre = input.Columns.Centre();
  for (int y = -1; y <= 16; ++y) {
    const int at = section + (y < 0 ? -1 : y > 15 ? 1 : 0), layer = (y & 15) << 8;
    for (int x = -1; x <= 16; ++x) {
      const int row = RowOf(x, y), dx = x < 0 ? -1 : x > 15 ? 1 : 0, inRow = layer | (x & 15) << 4;
      uint8_t* light = to.Light + row * WIDE;
      if (at < 0 || at >= SECTIONS) {  // solid below the world, open above it
        to.Middle[row] = (at < 0 ? SOLID : AIR).Cells.data();
        to.Ends[row][0] = to.Ends[row][1] = to.Middle[row][0];
        std::memset(light, at < 0 ? 0 : open, WIDE);
        continue;
      }
      const size_t s = size_t(at);
      auto cellsOf = [&](int dz) -> const BlockData* {
        const ColumnSections* column = input.Columns.At(dx, dz);
        return column && column->HasCells() ? column->Cells[s].Data() + inRow : SOLID.Cells.data();
      };
      // Where no light is known, that of the nearest cell of our own column goes on.
      auto lightOf = [&](int dz, int z) -> const LightData* {
        const ColumnSections* column = input.Columns.At(dx, dz);
        if (column && column->HasLight()) return column->Light[s].Data() + inRow + z;
        if (!centre.HasLight()) return &LightData::ResetLight;
        const int nearX = dx < 0 ? 0 : dx > 0 ? 15 : x, nearZ = dz < 0 ? 0 : dz > 0 ? 15 : z;
        return centre.Light[s].Data() + (layer | nearX << 4 | nearZ);
      };
      to.Middle[row] = cellsOf(0);
      to.Ends[row][0] = cellsOf(-1)[15];
      to.Ends[row][1] = cellsOf(1)[0];
      const ColumnSections* middle = input.Columns.At(dx, 0);
      if (middle && middle->HasLight()) {
        std::memcpy(light + 1, middle->Light[s].Data() + inRow, 16);
      } else {
        for (int z = 0; z < 16; ++z) light[z + 1] = lightOf(0, z)->AllLight();
      }
      light[0] = lightOf(-1, 15)->AllLight();
      light[17] = lightOf(1, 0)->AllLight();
    }
  }
}

}  // namespace

void MeshBuffers::Clear() {
  Positions.clear();
  Colors.clear();
  Uvs.clear();
  for (std::vector<uint32_t>& list : Indices) list.clear();
  VisibilityMask = 0;
}

void MeshSection(const SectionMeshInput& input, const MeshTables& tables, const CustomMeshes* custom,
                 MeshBuffers& out) {
  if (const WideBuild* wide = Wide()) return wide->MeshSection(input, tables, custom, out);
  out.Clear();
  if (!NeedsCells(input, tables, out)) return;
  SectionMesher& mesher = Scratch();
  FillCells(input, mesher.Cells);
  const Shades& shades = input.HasSky ? UPPER : NETHER;
  mesher.Run(mesher.Cells, tables, shades, shades, input.SmoothLight, custom, out);
}

void MeshBox(std::span<const BlockData> blocks, int sizeX, int sizeY, int sizeZ, const MeshTables& tables,
             MeshBuffers& out) {
  if (const WideBuild* wide = Wide()) return wide->MeshBox(blocks, sizeX, sizeY, sizeZ, tables, out);
  out.Clear();
  if (sizeX <= 0 || sizeY <= 0 || sizeZ <= 0 || blocks.size() / size_t(sizeX) / size_t(sizeY) != size_t(sizeZ) ||
      blocks.size() % (size_t(sizeX) * size_t(sizeY))) {
    return;
  }
  SectionMesher& mesher = Scratch();
  Neighbourhood& to = mesher.Cells;
  std::vector<std::array<BlockData, 16>> rows(ROWS);
  std::memset(to.LightRoom, LightData::ResetLight.AllLight(), sizeof to.LightRoom);
  auto at = [&](int x, int y, int z) {
    bool isInside = x >= 0 && y >= 0 && z >= 0 && x < sizeX && y < sizeY && z < sizeZ;
    return isInside ? blocks[(size_t(y) * size_t(sizeX) + size_t(x)) * size_t(sizeZ) + size_t(z)] : BlockData();
  };
  // Piece by piece, each as large as a section.
  for (int y0 = 0; y0 < sizeY; y0 += 16) {
    for (int x0 = 0; x0 < sizeX; x0 += 16) {
      for (int z0 = 0; z0 < sizeZ; z0 += 16) {
        for (int row = 0; row < ROWS; ++row) {
          const int x = x0 + row % WIDE - 1, y = y0 + row / WIDE - 1;
          for (int z = 0; z < 16; ++z) rows[size_t(row)][size_t(z)] = at(x, y, z0 + z);
          to.Middle[row] = rows[size_t(row)].data();
          to.Ends[row][0] = at(x, y, z0 - 1);
          to.Ends[row][1] = at(x, y, z0 + 16);
        }
        const size_t first = out.Positions.size();
        mesher.Run(to, tables, UPPER, DARK, false, nullptr, out);
        for (MeshPosition& p : std::span(out.Positions).subspan(first)) {
          p = {p.X + float(x0), p.Y + float(y0), p.Z + float(z0)};
        }
      }
    }
  }
}

std::shared_ptr<const CustomMesh> MakeCustomMesh(std::span<const BlockData> blocks, int sizeX, int sizeY, int sizeZ,
                                                 const CustomPlace& place, const MeshTables& tables) {
  auto model = std::make_shared<CustomMesh>();
  MeshBuffers& mesh = model->Mesh;
  MeshBox(blocks, sizeX, sizeY, sizeZ, tables, mesh);
  const float scale = 1 / float(std::max(place.BoxSize, 1));
  for (MeshPosition& p : mesh.Positions) {
    p = {(p.X + float(place.OffsetX)) * scale, p.Y * scale, (p.Z + float(place.OffsetZ)) * scale};
    if (place.Flip) p.X = 1 - p.X;
    for (int turn = place.Angle & 3; turn > 0; --turn) p = {1 - p.Z, p.Y, p.X};
  }
  if (place.Flip) {  // a mirrored triangle turns the other way round
    for (std::vector<uint32_t>& list : mesh.Indices) {
      for (size_t i = 0; i + 2 < list.size(); i += 3) std::swap(list[i + 1], list[i + 2]);
    }
  }
  return model;
}

}  // namespace Qel::Native
