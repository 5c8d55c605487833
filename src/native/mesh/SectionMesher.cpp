#include "native/mesh/SectionMesher.h"

#include <bit>
#include <cstring>

#include "native/RowBits.h"
#include "native/mesh/Connectivity.h"

namespace Qel::Native {

static constexpr uint16_t FULL_ROW = 0xFFFF;

void SectionMesher::ReadCells(const Neighbourhood& cells) {
  std::memset(&_rows, 0, offsetof(Rows, Numbers));
  _rows.HasLeaves = false;
  struct Memory {  // the block found last: neighbouring cells are mostly alike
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
      _rows.Leaves[row] = whole(Look::Leaves);
      _rows.HasLeaves |= _rows.Leaves[row] != 0;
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

// Bits of a row of 18 become bytes of 0 or 1.
static void Spread(uint32_t bits, uint8_t (&bytes)[WIDE]) {
  std::memcpy(bytes, &BYTES[bits & 0xFF], 8);
  std::memcpy(bytes + 8, &BYTES[bits >> 8 & 0xFF], 8);
  bytes[16] = bits >> 16 & 1;
  bytes[17] = bits >> 17 & 1;
}

void SectionMesher::LightByShape(uint8_t* light) const {
  for (int row = 0; row < ROWS; ++row, light += WIDE) {
    uint8_t open[WIDE];
    Spread(~_rows.Occludes[row], open);
    for (int i = 0; i < WIDE; ++i) light[i] = uint8_t((light[i] & 15) | open[i] * (Shades::ALL_OPEN << 4));
  }
}

// Leaves let light pass, but shade the corners around them, or else no crown would stand out from the next.
void SectionMesher::DimLeaves(uint8_t* light) const {
  for (int row = 0; row < ROWS; ++row, light += WIDE) {
    if (!_rows.Leaves[row]) continue;
    uint8_t leaves[WIDE];
    Spread(_rows.Leaves[row], leaves);
    for (int i = 0; i < WIDE; ++i) {  // leaves a third of sky and block light, which share the byte
      const auto dim = uint8_t((light[i] >> 2 & 0x33) + (light[i] >> 3 & 0x11));
      light[i] = leaves[i] ? dim : light[i];
    }
  }
}

// Each corner gets the mean of the four cells that meet there in front of the face, sky and block light apart. Of the
// means only the odd ones are used, and 0: nobody sees it, and many more faces are alike and merge.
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
      const Bytes highs = (load(sky + i) + load(sky + i - other)) & 0xE0;
      const Bytes lows = (load(block + i) + load(block + i - other)) >> 2 & 14;
      const Bytes mean = highs | lows | (Bytes(highs != 0) & 0x10) | (Bytes(lows != 0) & 1);
      std::memcpy(_corners[axis] + i, &mean, sizeof mean);
    }
  }
}

// Without a sky, the upper side of a floor is a little brighter where it ends above a drop: the more open cells there
// are below those in front of a corner, the brighter.
void SectionMesher::BrightenEdges() {
  uint8_t* corners = _corners[Y];
  for (int i = CELLS - 1; i >= ROWS; --i) {
    const int below = std::min((corners[i - ROWS] >> 4) / 4, 15 - Shades::ALL_OPEN);
    if (corners[i] >> 4 == Shades::ALL_OPEN) corners[i] = uint8_t(corners[i] + (below << 4));
  }
}

// In each of 16 blocks, 16 rows of 16 bits become columns.
static void Transpose(uint16_t* rows) {
  for (uint16_t* block = rows; block < rows + 256; block += 16) {
#ifdef __AVX2__
    using Bytes = char __attribute__((vector_size(32)));
    Bytes bytes;
    std::memcpy(&bytes, block, sizeof bytes);
    bytes = __builtin_shufflevector(bytes, bytes, 0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26, 28, 30,  //
                                    1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 21, 23, 25, 27, 29, 31);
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
  if (_rows.HasLeaves) {  // leaves hide each other, but nothing else: nearby one sees through their holes
    for (int inner = 0; inner < 256; ++inner) {
      const int row = RowOf(inner & 15, inner >> 4);
      const int next = row + (AXIS == X ? SIGN : AXIS == Y ? SIGN * WIDE : 0);
      rows[inner] &= uint16_t(~(_rows.Leaves[row] >> 1 & _rows.Leaves[next] >> (AXIS == Z ? 1 + SIGN : 1)));
    }
  }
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
      if (((key.Light ^ key.Light >> 8) & 0x00FF00FF) == 0) {  // the light does not change along the bits of a row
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
      _faces.push_back({uint8_t(SIDE), key.Look, w, h, place[X], place[Y], place[Z],
                        PlaceOn(SIDE, place[X], place[Y], place[Z], w, h), seen});
    }
  }
}

void SectionMesher::Run(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
                        const CustomMeshes* custom, MeshBuffers& out) {
  _looks.Begin(tables);
  _faces.clear();
  ReadCells(cells);
  if (!shades.HasSky) LightByShape(cells.Light);
  if (smooth) {
    if (_rows.HasLeaves) DimLeaves(cells.Light);
    AverageCorners(cells.Light);
  }
  FindFaces<Direction::South>(cells, smooth);
  FindFaces<Direction::East>(cells, smooth);
  FindFaces<Direction::North>(cells, smooth);
  FindFaces<Direction::West>(cells, smooth);
  FindFaces<Direction::Down>(cells, smooth);
  if (smooth && !shades.HasSky) BrightenEdges();
  FindFaces<Direction::Up>(cells, smooth);
  WriteCubes(shades, out);
  if (_rows.HasLiquid) {
    WriteStill(cells, _rows.Water, tables, shades, smooth, out);
    WriteStill(cells, _rows.Lava, tables, shades, smooth, out);
  }
  if (_rows.HasShapes) WriteShapes(cells, tables, shades, smooth, custom, out);

  uint16_t open[256];
  for (int inner = 0; inner < 256; ++inner) {
    open[inner] = uint16_t(~(_rows.Occludes[RowOf(inner & 15, inner >> 4)] >> 1));
  }
  out.VisibilityMask = Connectivity(open);
}

}  // namespace Qel::Native
