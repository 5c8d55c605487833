#include "native/Mesher.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "native/Connectivity.h"
#include "native/MeshTables.h"
#include "native/RowBits.h"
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
  // Whole rows of bits, so that what a row of cells is made of is added up for all questions at once.
  enum Question { Occludes, Cube, Shape, HidesSame, Water, Lava, Low };  // the liquids together, in the upper half
  using Rows = uint16_t __attribute__((vector_size(16)));
  Rows Is = {};
  uint8_t Number = 0;  // of the cube's look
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
    auto set = [&](Look::Question question) { look.Is[question] = 0xFFFF; };
    if (block.IsBlueprint()) {
      if (block.IsVisible() && kind.Has(MeshKind::Shown)) set(Look::Shape);
      return look;
    }
    if (!kind.Has(MeshKind::Shown)) return look;
    const bool isFull = kind.Type == BlockType::Regular && block.HeightRaw() == 16;
    if (isFull && kind.Has(MeshKind::Occludes)) set(Look::Occludes);
    if (isFull && kind.Has(MeshKind::HidesSame)) set(Look::HidesSame);
    if (kind.Type == BlockType::Liquid) {
      set(block.InnerItemId() == ItemId::Flowing_Lava ? Look::Lava : Look::Water);
      if (block.HeightRaw() < 16) set(Look::Low);
    }
    if (!isFull || !isRoom) {
      set(Look::Shape);
      return look;
    }
    set(Look::Cube);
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

constexpr int LUMINANCE[] = {220, 190, 220, 190, 255, 95, 240, 240};  // by Direction

// What colours a corner by its light: palette index 0, block light, sky light, 255.
struct Shades {
  struct Range {
    float Base, Top;  // brightness in the dark and in full light
  };
  MeshColor Colors[8][256];

  Shades(Range sky, Range block) {
    for (int side = 0; side < 8; ++side) {
      for (int light = 0; light < 256; ++light) {
        Colors[side][light] = {0, Shade(block, side, light & 15), Shade(sky, side, light >> 4), 255};
      }
    }
  }
  // Never darker than the base, but for a little shade by side, without which dark caverns would have no edges.
  static uint8_t Shade(Range range, int side, int level) {
    const float shade = float(LUMINANCE[side]) / 255;
    const float value = (range.Base + (range.Top - range.Base) / 15 * float(level)) * shade;
    return uint8_t(std::clamp(value, range.Base * (0.5f + 0.5f * shade), 255.0f));
  }
};

const Shades UPPER({10, 255}, {10, 255}), NETHER({80, 255}, {80, 255}), BOX({10, 255}, {0, 0});

uint8_t Brighter(uint8_t a, uint8_t b) { return uint8_t(std::max(a & 0xF0, b & 0xF0) | std::max(a & 15, b & 15)); }

// ---- One section ----

constexpr uint16_t FULL_ROW = 0xFFFF;

struct Neighbourhood {
  const BlockData* Middle[ROWS];  // z = 0..15
  BlockData Ends[ROWS][2];        // z = -1 and 16
  // Below the first cell and above the last there is room for whole vectors.
  static constexpr int BEFORE = 384, ROOM = BEFORE + (CELLS + 31) / 32 * 32;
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
  void Run(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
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
  template <Direction SIDE>
  void FindFaces(const Neighbourhood& cells, bool smooth);
  template <Direction SIDE>
  void MergePlane(int depth, uint16_t* plane, const uint8_t* light, bool smooth);
  void WriteCubes(const Shades& shades, MeshBuffers& out);
  void WriteStill(const Neighbourhood& cells, const uint32_t* liquid, const Shades& shades, bool smooth,
                  MeshBuffers& out);
  void WriteShapes(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
                   const CustomMeshes* custom, MeshBuffers& out);
  void WriteShape(const Neighbourhood& cells, int x, int y, int z, const MeshTables& tables, const Shades& shades,
                  bool smooth, MeshBuffers& out);
  static void WriteCustom(const Neighbourhood& cells, int x, int y, int z, const CustomMeshes& custom,
                          const Shades& shades, MeshBuffers& out);

  Looks _looks;
  Rows _rows;
  // Mean light around a cell's low corner, for faces across each axis.
  static constexpr int CORNER_ROOM = (ROWS + CELLS + 63) / 32 * 32;
  alignas(32) uint8_t _corners[3][CORNER_ROOM];
  std::vector<CubeFace> _faces;
  std::vector<ShapeFace> _shape;
};

void SectionMesher::ReadCells(const Neighbourhood& cells) {
  std::memset(&_rows, 0, offsetof(Rows, Numbers));
  struct Memory {  // neighbours are mostly alike
    uint64_t Bits;
    Look Found;
  };
  const Look air = _looks.Find(0);
  Memory middle{0, air}, low{0, air}, high{0, air};
  auto see = [this](Memory& memory, BlockData cell) -> const Look& {
    if (cell.Bits() != memory.Bits) memory = {cell.Bits(), _looks.Find(cell.Bits())};
    return memory.Found;
  };
  Look::Rows some = {};
  for (int row = 0; row < ROWS; ++row) {
    const BlockData* cell = cells.Middle[row];
    Look::Rows is = {};
    uint64_t numbers[2] = {};
    for (uint32_t left = FULL_ROW; left;) {
      const BlockData next = cell[std::countr_zero(left)];
      const uint32_t found = FindInRow(cell, next.Bits());
      const Look& look = see(middle, next);
      is |= look.Is & uint16_t(found);
      numbers[0] |= BYTES[found & 0xFF] * look.Number;
      numbers[1] |= BYTES[found >> 8] * look.Number;
      left &= ~found;
    }
    const Look::Rows before = see(low, cells.Ends[row][0]).Is, after = see(high, cells.Ends[row][1]).Is;
    auto whole = [&](Look::Question question) {
      return uint32_t(is[question]) << 1 | (before[question] & 1u) | (after[question] & 1u) << 17;
    };
    _rows.Occludes[row] = whole(Look::Occludes);
    using Halves = uint64_t __attribute__((vector_size(16)));
    if (Halves(is | before | after)[1]) {
      _rows.Water[row] = whole(Look::Water);
      _rows.Lava[row] = whole(Look::Lava);
      _rows.LowLiquid[row] = whole(Look::Low);
    }
    const int x = row % WIDE - 1, y = row / WIDE - 1;
    if (x < 0 || x > 15 || y < 0 || y > 15) continue;
    const int inner = y * 16 + x;
    some |= is;
    _rows.Cubes[inner] = is[Look::Cube];
    _rows.Shapes[inner] = is[Look::Shape];
    _rows.HideSame[inner] = is[Look::HidesSame];
    std::memcpy(_rows.Numbers + inner * 16, numbers, sizeof numbers);
  }
  _rows.HasShapes = some[Look::Shape];
  _rows.HasHideSame = some[Look::HidesSame];
  _rows.HasLiquid = some[Look::Water] | some[Look::Lava];
}

// Each corner gets the mean of the four cells that meet there in front of the face, sky and block light apart.
void SectionMesher::AverageCorners(const uint8_t* light) {
  using Bytes = uint8_t __attribute__((vector_size(32)));
  auto load = [](const uint8_t* from) {
    Bytes bytes;
    std::memcpy(&bytes, from, sizeof bytes);
    return bytes;
  };
  // Sums of two cells are shared: along z by the faces across x and y, along x by those across z. Sky light is counted
  // in quarters of its place in the byte, so that the sum of four cells needs no shift.
  struct Pairs {
    alignas(32) uint8_t Sky[CORNER_ROOM], Block[CORNER_ROOM];
  };
  static constexpr int BELOW = ROWS;  // the layer below the first is read as well
  static thread_local Pairs pairs[2];
  for (int i = -BELOW; i < CELLS; i += 32) {
    const Bytes here = load(light + i), sky = here >> 2 & 0x3C, block = here & 15;
    for (int pair = 0; pair < 2; ++pair) {
      const Bytes other = load(light + i - (pair ? WIDE : 1));
      const Bytes bothSky = sky + (other >> 2 & 0x3C), bothBlock = block + (other & 15);
      std::memcpy(pairs[pair].Sky + BELOW + i, &bothSky, sizeof bothSky);
      std::memcpy(pairs[pair].Block + BELOW + i, &bothBlock, sizeof bothBlock);
    }
  }
  for (int axis = 0; axis < 3; ++axis) {
    const uint8_t *sky = pairs[axis == Z].Sky + BELOW, *block = pairs[axis == Z].Block + BELOW;
    const int other = axis == Y ? WIDE : ROWS;
    for (int i = 0; i < CELLS; i += 32) {
      const Bytes mean = ((load(sky + i) + load(sky + i - other) + 8) & 0xF0) |
                         ((load(block + i) + load(block + i - other) + 2) >> 2 & 15);
      std::memcpy(_corners[axis] + i, &mean, sizeof mean);
    }
  }
}

// In each of 16 blocks, 16 rows of 16 bits become columns.
void Transpose(uint16_t* rows) {
  for (uint16_t* block = rows; block < rows + 256; block += 16) {
#ifdef __AVX2__
    using Bytes = char __attribute__((vector_size(32)));
    Bytes bytes;
    std::memcpy(&bytes, block, sizeof bytes);
    bytes = __builtin_shuffle(bytes, Bytes{0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26, 28, 30,
                                           1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 21, 23, 25, 27, 29, 31});
    for (int bit = 7; bit >= 0; --bit, bytes += bytes) {
      const uint32_t column = uint32_t(__builtin_ia32_pmovmskb256(bytes));
      block[bit] = uint16_t(column), block[bit + 8] = uint16_t(column >> 16);
    }
#else
    for (int size = 8, mask = 0x00FF; size; size >>= 1, mask ^= mask << size) {
      for (int i = 0; i < 16; i = (i + size + 1) & ~size) {
        int swap = (block[i] >> size ^ block[i + size]) & mask;
        block[i] = uint16_t(block[i] ^ swap << size);
        block[i + size] = uint16_t(block[i + size] ^ swap);
      }
    }
#endif
  }
}

template <Direction SIDE>
void SectionMesher::FindFaces(const Neighbourhood& cells, bool smooth) {
  constexpr Axis AXIS = AXIS_OF[int(SIDE)];
  constexpr int SIGN = SIGN_OF[int(SIDE)];
  using Eight = uint16_t __attribute__((vector_size(16)));
  alignas(32) uint16_t rows[256];
  Eight any = {};
  for (int y = 0; y < 16; ++y) {
    const uint32_t* front = _rows.Occludes + RowOf(0, y) + (AXIS == X ? SIGN : AXIS == Y ? SIGN * WIDE : 0);
    for (int x = 0; x < 16; x += 8) {
      U8 ahead;
      Eight cubes;
      std::memcpy(&ahead, front + x, sizeof ahead);
      std::memcpy(&cubes, _rows.Cubes + y * 16 + x, sizeof cubes);
      cubes &= ~__builtin_convertvector(ahead >> (AXIS == Z ? 1 + SIGN : 1), Eight);
      std::memcpy(rows + y * 16 + x, &cubes, sizeof cubes);
      any |= cubes;
    }
  }
  uint64_t halves[2];
  std::memcpy(halves, &any, sizeof any);
  if (!(halves[0] | halves[1])) return;
  if (_rows.HasHideSame) {
    for (int inner = 0; inner < 256; ++inner) {
      for (int bits = rows[inner] & _rows.HideSame[inner]; bits; bits &= bits - 1) {
        const int z = std::countr_zero(unsigned(bits)), x = inner & 15, y = inner >> 4;
        auto step = [&](Axis of) { return AXIS == of ? SIGN : 0; };
        uint64_t own = cells.At(x, y, z).Bits(), next = cells.At(x + step(X), y + step(Y), z + step(Z)).Bits();
        if (((own ^ next) & Looks::BYTES) == 0) rows[inner] = uint16_t(rows[inner] ^ 1 << z);
      }
    }
  }
  // Planes across the axis: rows along the second of their axes, bits along the first.
  const uint8_t* light = smooth ? _corners[AXIS] : cells.Light;
  if (AXIS == Z) Transpose(rows);
  for (int depth = 0; depth < 16; ++depth) {
    MergePlane<SIDE>(depth, rows + (AXIS == Y ? depth * 16 : depth), light, smooth);
  }
}

// A rectangle grows along the bits, then along the rows, as long as look and light stay the same.
template <Direction SIDE>
void SectionMesher::MergePlane(int depth, uint16_t* plane, const uint8_t* light, bool smooth) {
  constexpr Axis AXIS = AXIS_OF[int(SIDE)], ALONG = AXIS == Z ? X : Z, ACROSS = AXIS == Y ? X : Y;
  constexpr int A = STRIDES[ALONG], B = STRIDES[ACROSS], NEXT = AXIS == Y ? 1 : 16;  // to the next row of the plane
  constexpr int NUMBERS[] = {16, 256, 1};
  light += CellOf(0, 0, 0) + depth * STRIDES[AXIS] + SIGN_OF[int(SIDE)] * STRIDES[AXIS];
  const uint8_t* numbers = _rows.Numbers + depth * NUMBERS[AXIS];
  struct Key {
    uint32_t Light;  // low low, high low, low high, high high; the first along the bits
    uint8_t Look;
  };
  auto keyOf = [&](int bit, int row) {
    const uint8_t* at = light + bit * A + row * B;
    uint32_t corners =
        smooth ? uint32_t(at[0] | at[A] << 8 | at[B] << 16) | uint32_t(at[A + B]) << 24 : at[0] * 0x01010101u;
    return Key{corners, numbers[bit * NUMBERS[ALONG] + row * NUMBERS[ACROSS]]};
  };
  for (int row = 0; row < 16; ++row) {
    uint16_t& bits = plane[row * NEXT];
    while (bits) {
      const int first = std::countr_zero(bits);
      const Key key = keyOf(first, row);
      auto isSame = [&](int bit, int at) {
        Key other = keyOf(bit, at);
        return other.Light == key.Light && other.Look == key.Look;
      };
      int width = 1, height = 1;
      if (((key.Light ^ key.Light >> 8) & 0x00FF00FF) == 0) {  // no change along the bits
        while (first + width < 16 && bits >> (first + width) & 1 && isSame(first + width, row)) ++width;
      }
      const int run = ((1 << width) - 1) << first;
      bits = uint16_t(bits & ~run);
      if (((key.Light ^ key.Light >> 16) & 0xFFFF) == 0) {
        for (; row + height < 16; ++height) {
          uint16_t& above = plane[(row + height) * NEXT];
          if (run & ~above) break;
          int bit = first;
          while (bit < first + width && isSame(bit, row + height)) ++bit;
          if (bit < first + width) break;
          above = uint16_t(above & ~run);
        }
      }
      uint8_t place[3];
      place[AXIS] = uint8_t(depth);
      place[ALONG] = uint8_t(first);
      place[ACROSS] = uint8_t(row);
      // Light in the order in which the picture is seen; East and South run along the axes, North and West against
      // them.
      uint32_t ll = key.Light & 255, hl = key.Light >> 8 & 255, lh = key.Light >> 16 & 255, hh = key.Light >> 24;
      uint8_t w = uint8_t(width), h = uint8_t(height);
      uint32_t seen;
      if (SIDE == Direction::North || SIDE == Direction::West) {
        seen = hl | hh << 8 | lh << 16 | ll << 24;
      } else if (SIDE == Direction::Up) {  // to the right is x, which runs across the bits
        std::swap(w, h);
        seen = ll | hl << 8 | hh << 16 | lh << 24;
      } else if (SIDE == Direction::Down) {
        std::swap(w, h);
        seen = hl | ll << 8 | lh << 16 | hh << 24;
      } else {
        seen = ll | lh << 8 | hh << 16 | hl << 24;
      }
      _faces.push_back({uint8_t(SIDE), key.Look, w, h, place[X], place[Y], place[Z], seen});
    }
  }
}

// ---- Faces of a mesh ----

using I4 = int32_t __attribute__((vector_size(16)));
using F4 = float __attribute__((vector_size(16)));

// The four corners of a face that is about to be written.
struct Corners {
  MeshPosition* Positions;
  MeshColor* Colors;
  MeshUv* Uvs;
  uint32_t First;

  Corners(MeshBuffers& out, size_t faces) : First(uint32_t(out.Positions.size())) {
    const size_t count = First + faces * 4;
    out.Positions.resize(count);
    out.Colors.resize(count);
    out.Uvs.resize(count);
    Positions = out.Positions.data() + First;
    Colors = out.Colors.data() + First;
    Uvs = out.Uvs.data() + First;
  }
  void Next() { Positions += 4, Colors += 4, Uvs += 4, First += 4; }
};

QEL_INLINE I4 ColorsOf(const MeshColor (&colors)[256], int a, int b, int c, int d) {
  auto color = [&](int light) { return std::bit_cast<int32_t>(colors[light]); };
  return I4{color(a), color(b), color(c), color(d)};
}

uint32_t* Extend(MeshList<uint32_t>& list, size_t count) {
  const size_t end = list.size();
  list.resize(end + count);
  return list.data() + end;
}

// The diagonal runs between the two corners that differ less, so that shadows look the same on every side.
QEL_INLINE void PutIndices(uint32_t* to, uint32_t first, I4 colors) {
  constexpr I4 ORDERS[2] = {{0, 1, 2, 0}, {1, 2, 3, 1}};
  const I4 light = (colors >> 8 & 255) + (colors >> 16 & 255);
  const I4 differ = light - __builtin_shuffle(light, I4{2, 3, 0, 1});
  const bool turned = std::abs(differ[0]) >= std::abs(differ[1]);
  const I4 order = ORDERS[turned] + int32_t(first);
  std::memcpy(to, &order, sizeof order);
  to[4] = first + (turned ? 3 : 2);
  to[5] = first + (turned ? 0 : 3);
}

// The same triangles, seen from behind.
QEL_INLINE void PutBack(uint32_t* to, const uint32_t* front) {
  for (int i = 0; i < 6; i += 3) to[i] = front[i], to[i + 1] = front[i + 2], to[i + 2] = front[i + 1];
}

// How the picture lies on each side of a cube, by Direction.
struct CubeSide {
  F4 Right, Above;
  F4 Start;                // its left low corner, from the lowest cell's
  F4 StartRight, StartUp;  // and by how much that moves with the size
};
constexpr CubeSide CUBE_SIDES[] = {
    {{1, 0, 0}, {0, 1, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}},  {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}, {0, 0, 0}, {0, 0, 0}},
    {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {0, 0, 0}}, {{0, 0, -1}, {0, 1, 0}, {0, 0, 0}, {0, 0, 1}, {0, 0, 0}},
    {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {0, 0, 0}, {0, 0, 0}},  {{1, 0, 0}, {0, 0, -1}, {0, 0, 0}, {0, 0, 0}, {0, 0, 1}}};

// Where a long edge meets the corners of several short ones, single pixels between them may stay open. So each face
// reaches a little under its neighbours.
constexpr float OVERLAP = 1.0f / 1024;

void SectionMesher::WriteCubes(const Shades& shades, MeshBuffers& out) {
  std::array<uint32_t, MAX_SUBMESH_COUNT> counts{};
  for (const CubeFace& face : _faces) counts[size_t(_looks.Cube(face.Look).Submesh)] += 6;
  std::array<uint32_t*, MAX_SUBMESH_COUNT> indices;
  for (size_t i = 0; i < counts.size(); ++i) {
    if (counts[i]) indices[i] = Extend(out.Indices[i], counts[i]);
  }
  Corners at(out, _faces.size());
  for (const CubeFace& face : _faces) {
    const CubeLook& look = _looks.Cube(face.Look);
    const CubeSide& side = CUBE_SIDES[face.Side];
    const float w = face.Width, h = face.Height;
    const F4 across = side.Right * (w + 2 * OVERLAP), up = side.Above * (h + 2 * OVERLAP);
    const F4 cell = __builtin_convertvector(I4{face.X, face.Y, face.Z}, F4) + side.Start;
    const F4 start = cell + side.StartRight * w + side.StartUp * h - (side.Right + side.Above) * OVERLAP;
    const F4 positions[] = {start, start + up, start + up + across, start + across};
    for (int i = 0; i < 4; ++i) std::memcpy(&at.Positions[i], &positions[i], sizeof(MeshPosition));

    const uint32_t light = face.Light;
    const I4 colors = look.Palette | ColorsOf(shades.Colors[face.Side], light & 255, light >> 8 & 255,
                                              light >> 16 & 255, int(light >> 24));
    std::memcpy(at.Colors, &colors, sizeof colors);

    const TileCell tile = look.Cells[face.Side];
    const float column = float(tile.Column * GREEDY_CELL + GREEDY_OFFSET);
    const float row = float(tile.Row * GREEDY_CELL + GREEDY_OFFSET);
    const int quarters = look.Quarters[face.Side];
    const float right = column + (quarters & 1 ? h : w), top = row + (quarters & 1 ? w : h);
    const MeshUv seen[] = {{column, row}, {column, top}, {right, top}, {right, row}};
    for (int i = 0; i < 4; ++i) at.Uvs[(i + quarters) & 3] = seen[i];

    uint32_t*& end = indices[size_t(look.Submesh)];
    PutIndices(end, at.First, colors);
    end += 6;
    at.Next();
  }
}

// Seas are large and flat: cells whose surface is even with that of all others around them are written at once.
void SectionMesher::WriteStill(const Neighbourhood& cells, const uint32_t* liquid, const Shades& shades, bool smooth,
                               MeshBuffers& out) {
  const bool isLava = liquid == _rows.Lava;
  const SubmeshID list = isLava ? SubmeshID::Lava : SubmeshID::Water;
  const float low = isLava ? 0 : 0.5f, high = low + 0.5f, top = 1 - LIQUID_SURFACE, wall = low + 0.5f * top;
  struct Template {
    Direction Side;
    int Ahead, Shift;  // the row that it looks at, and the bit, less one
    F4 Corners[3];     // four positions
    F4 Uvs[2];
  };
  const F4 flat[] = {{low, low, low, high}, {high, high, high, low}};
  const F4 upright[] = {{low, low, low, wall}, {high, wall, high, low}};
  const Template faces[] = {
      {Direction::Up, WIDE, 1, {{0, top, 0, 0}, {top, 1, 1, top}, {1, 1, top, 0}}, {flat[0], flat[1]}},
      {Direction::Down, -WIDE, 1, {{0, 0, 1, 0}, {0, 0, 1, 0}, {0, 1, 0, 1}}, {flat[0], flat[1]}},
      {Direction::South, 0, 0, {{0, 0, 0, 0}, {top, 0, 1, top}, {0, 1, 0, 0}}, {upright[0], upright[1]}},
      {Direction::East, 1, 1, {{1, 0, 0, 1}, {top, 0, 1, top}, {1, 1, 0, 1}}, {upright[0], upright[1]}},
      {Direction::North, 0, 2, {{1, 0, 1, 1}, {top, 1, 0, top}, {1, 0, 0, 1}}, {upright[0], upright[1]}},
      {Direction::West, -1, 1, {{0, 0, 1, 0}, {top, 1, 0, top}, {0, 0, 0, 0}}, {upright[0], upright[1]}}};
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
      const bool isTop = face.Side == Direction::Up;
      const size_t count = size_t(std::popcount(bits)), each = isTop ? 12 : 6;
      uint32_t* indices = Extend(out.Indices[size_t(list)], count * each);
      const float fx = float(x), fy = float(y);
      for (Corners at(out, count); bits; bits &= bits - 1, at.Next(), indices += each) {
        const int z = std::countr_zero(bits), place = CellOf(x, y, z);
        const int front = place + face.Ahead * WIDE + face.Shift - 1;
        const float fz = float(z);
        const F4 positions[] = {face.Corners[0] + F4{fx, fy, fz, fx}, face.Corners[1] + F4{fy, fz, fx, fy},
                                face.Corners[2] + F4{fz, fx, fy, fz}};
        std::memcpy(at.Positions, positions, sizeof positions);
        std::memcpy(at.Uvs, face.Uvs, sizeof face.Uvs);
        const uint8_t* corners = _corners[Y] + front;
        const int light = Brighter(cells.Light[place], cells.Light[front]);
        const I4 colors = isTop && smooth
                              ? ColorsOf(shades.Colors[4], corners[0], corners[1], corners[WIDE + 1], corners[WIDE])
                              : ColorsOf(shades.Colors[int(face.Side)], light, light, light, light);
        std::memcpy(at.Colors, &colors, sizeof colors);
        PutIndices(indices, at.First, colors);
        if (isTop) PutBack(indices + 6, indices);
      }
    }
  }
}

void SectionMesher::WriteShapes(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
                                const CustomMeshes* custom, MeshBuffers& out) {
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
        if (custom) WriteCustom(cells, x, y, z, *custom, shades, out);
      } else {
        WriteShape(cells, x, y, z, tables, shades, smooth, out);
      }
    }
  }
}

void SectionMesher::WriteShape(const Neighbourhood& cells, int x, int y, int z, const MeshTables& tables,
                               const Shades& shades, bool smooth, MeshBuffers& out) {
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
    const Corners at(out, 1);
    const bool isSubmeshGreedy = face.Submesh >= SubmeshID::GreedyOpaque && face.Submesh <= SubmeshID::GreedyLeaves;
    const float span = face.Submesh == SubmeshID::Painting || face.Submesh == SubmeshID::BlueprintPainting ? 2 : 1;
    for (size_t i = 0; i < 4; ++i) {
      const MeshPosition& p = face.Corners[i];
      uint8_t here = light;
      if (smooth && face.Side == Direction::Up) {  // as on the cubes beside it
        const int corner = place + (p.X > 0.5f ? WIDE : 0) + (p.Z > 0.5f ? 1 : 0);
        here = Brighter(_corners[Y][corner + ROWS], p.Y < 1 ? _corners[Y][corner] : 0);
      }
      at.Colors[i] = shades.Colors[side][here];
      at.Colors[i].R = face.Palette;
      at.Positions[i] = {p.X + float(x), p.Y + float(y), p.Z + float(z)};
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
      at.Uvs[i] = uv;
    }
    I4 colors;
    std::memcpy(&colors, at.Colors, sizeof colors);
    uint32_t* indices = Extend(out.Indices[size_t(face.Submesh)], face.Both ? 12 : 6);
    PutIndices(indices, at.First, colors);
    if (face.Both) PutBack(indices + 6, indices);
  }
}

void SectionMesher::WriteCustom(const Neighbourhood& cells, int x, int y, int z, const CustomMeshes& custom,
                                const Shades& shades, MeshBuffers& out) {
  const BlockData cell = cells.At(x, y, z);
  const size_t id = cell.DecorId();
  if (id >= custom.size() || !custom[id]) return;
  const MeshBuffers& mesh = custom[id]->Mesh;
  const uint32_t first = uint32_t(out.Positions.size());
  const MeshColor light = shades.Colors[int(Direction::Up)][cells.Light[CellOf(x, y, z)]];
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
    out.Colors.push_back({color.R, uint8_t(light.G * color.B / 255), uint8_t(light.B * color.B / 255), 255});
  }
  out.Uvs.insert(out.Uvs.end(), mesh.Uvs.begin(), mesh.Uvs.end());
  for (size_t list = 0; list < mesh.Indices.size(); ++list) {
    size_t to = cell.IsBlueprint() ? size_t(SubmeshID::Blueprint) : list;
    for (uint32_t index : mesh.Indices[list]) out.Indices[to].push_back(first + index);
  }
}

void SectionMesher::Run(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
                        const CustomMeshes* custom, MeshBuffers& out) {
  _looks.Begin(tables);
  _faces.clear();
  ReadCells(cells);
  if (smooth) AverageCorners(cells.Light);
  FindFaces<Direction::South>(cells, smooth);
  FindFaces<Direction::East>(cells, smooth);
  FindFaces<Direction::North>(cells, smooth);
  FindFaces<Direction::West>(cells, smooth);
  FindFaces<Direction::Up>(cells, smooth);
  FindFaces<Direction::Down>(cells, smooth);
  WriteCubes(shades, out);
  if (_rows.HasLiquid) {
    WriteStill(cells, _rows.Water, shades, smooth, out);
    WriteStill(cells, _rows.Lava, shades, smooth, out);
  }
  if (_rows.HasShapes) WriteShapes(cells, tables, shades, smooth, custom, out);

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

// The usual case: everything around is there.
void FillWhole(const SectionMeshInput& input, int section, int y, Neighbourhood& to) {
  for (int dx = -1; dx <= 1; ++dx) {
    const BlockData* cells[3];
    const LightData* light[3];
    for (int dz = 0; dz < 3; ++dz) {
      const ColumnSections& column = *input.Columns.At(dx, dz - 1);
      cells[dz] = column.Cells[size_t(section)].Data() + ((y & 15) << 8);
      light[dz] = column.Light[size_t(section)].Data() + ((y & 15) << 8);
    }
    const int first = dx < 0 ? 15 : 0, last = dx > 0 ? 0 : 15;
    for (int x = first; x <= last; ++x) {
      const int row = RowOf(dx * 16 + x, y), place = x << 4;
      to.Middle[row] = cells[1] + place;
      __builtin_prefetch(cells[1] + place);  // so that memory fetches the middle along with the ends
      __builtin_prefetch(cells[1] + place + 8);
      to.Ends[row][0] = cells[0][place + 15];
      to.Ends[row][1] = cells[2][place];
      uint8_t* lights = to.Light + row * WIDE;
      lights[0] = light[0][place + 15].AllLight();
      std::memcpy(lights + 1, light[1] + place, 16);
      lights[17] = light[2][place].AllLight();
    }
  }
}

void FillCells(const SectionMeshInput& input, Neighbourhood& to) {
  const int section = input.Section;
  const uint8_t open = input.HasSky ? LightData::ResetLight.AllLight() : 0;
  const ColumnSections& centre = input.Columns.Centre();
  const bool isWhole = std::ranges::all_of(input.Columns.Columns, [](const ColumnSections* column) {
    return column && column->HasCells() && column->HasLight();
  });
  for (int y = -1; y <= 16; ++y) {
    const int at = section + (y < 0 ? -1 : y > 15 ? 1 : 0), layer = (y & 15) << 8;
    if (isWhole && at >= 0 && at < SECTIONS) {
      FillWhole(input, at, y, to);
      continue;
    }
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
  for (MeshList<uint32_t>& list : Indices) list.clear();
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
  mesher.Run(mesher.Cells, tables, shades, input.SmoothLight, custom, out);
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
        mesher.Run(to, tables, BOX, false, nullptr, out);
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
    for (MeshList<uint32_t>& list : mesh.Indices) {
      for (size_t i = 0; i + 2 < list.size(); i += 3) std::swap(list[i + 1], list[i + 2]);
    }
  }
  return model;
}

}  // namespace Qel::Native
