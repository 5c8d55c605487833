/*
 * Computes the sky and block light of a column from its own cells and those of its eight
 * neighbours. Look gathers the shades of all nine and the sets of layers where something has to be
 * done; Spread floods light from the brightest level down, with a row of cells along z as the bits
 * of one integer; Write turns the resulting planes into one byte per cell. Both kinds of light use
 * the thread's Scratch one after the other, so each must call Begin, then Shine or Kindle, and
 * only then Run.
 */
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>

#include "native/Light.h"
#include "native/RowBits.h"
#include "native/Wide.h"
#include "native/WideBuild.h"
#include "native/light/LightShade.h"

namespace Qel::Native {
namespace {

constexpr int BRIGHT = 15;

// Light levels as four planes of bits, for each cell of the middle column: y * 16 + x.
struct Levels {
  // By layer, bit of the level and x; within a number, bit z is the cell. A cell of level 10 is
  // set in planes 1 and 3.
  uint16_t Planes[COLUMN_HEIGHT][4][16];
};

// A set of layers: bit y.
using Layers = unsigned __int128;
static_assert(sizeof(Layers) * 8 == COLUMN_HEIGHT);

QEL_INLINE bool Has(Layers layers, int y) { return layers >> y & 1; }
// The guard also prevents a shift by 128 bits or more, which is undefined. From(2, 5) shifts right
// by 125, which leaves three bits, then left by 2: layers 2, 3 and 4.
QEL_INLINE Layers From(int low, int high) {  // low to below high
  return low >= high ? 0 : ~Layers(0) >> (COLUMN_HEIGHT - high + low) << low;
}
template <class Visit>
QEL_INLINE void ForEach(Layers layers, Visit visit) {
  for (int half : {0, 64}) {
    for (uint64_t left = uint64_t(layers >> half); left; left &= left - 1) visit(half + std::countr_zero(left));
  }
}
// Only for sets that are not empty; an empty one would give 128.
int Lowest(Layers layers) {
  return uint64_t(layers) ? std::countr_zero(uint64_t(layers)) : 64 + std::countr_zero(uint64_t(layers >> 64));
}
int Highest(Layers layers) {  // -1 = none
  return layers >> 64 ? 127 - std::countl_zero(uint64_t(layers >> 64)) : 63 - std::countl_zero(uint64_t(layers));
}

// The nine columns as shades, section by section.
struct Surroundings {
  // Within a section, 0 to 2 lie at lower z and 6 to 8 at higher z, each three by rising x; 4 is
  // the middle column. Never null: a column without cells gets the solid shade.
  const LightShade* Shades[SECTIONS][9];
  Layers Closed, Dim, Lit, Faint;  // layers in which any of the nine columns has such cells
};

template <class Row>
struct Vectors;
template <>
struct Vectors<uint32_t> {
  using Rows = U8;
  using Narrow = uint16_t __attribute__((vector_size(16)));
};
template <>
struct Vectors<uint64_t> {
  using Rows = uint64_t __attribute__((vector_size(32)));
  using Narrow = uint16_t __attribute__((vector_size(8)));
};

// Light that spreads through rows of cells, brightest first: each pass finds all cells of the next lower level at once.
// `Row` holds the cells along z that can reach the middle column, as many on either side of it.
template <class Row>
class Spread {
  // Level 15 that loses 1 with each step is down to 1 after 14 steps, so 16 cells on either side
  // are enough. If it loses 2 or more it gets 7 steps at most, and 8 cells do.
  static constexpr int ACROSS = sizeof(Row) == 4 ? 32 : 48, REACH = (ACROSS - 16) / 2, LANES = 32 / sizeof(Row);
  static constexpr Row WHOLE = Row(~Row(0)) >> (sizeof(Row) * 8 - ACROSS);
  using Rows = typename Vectors<Row>::Rows;
  using Narrow = typename Vectors<Row>::Narrow;

  struct Layer {
    Row Edge[LANES];  // always dark, so that every row has two neighbours
    Row Cells[ACROSS];
    Row Edge2[LANES];

    QEL_INLINE void Fill(Row value) {
      for (int x = 0; x < ACROSS; x += LANES) Put(x, Rows{} + value);
    }
    // `x` may be -1 or one past the start of a vector, which reads into the edges and is not
    // aligned; hence the memcpy.
    QEL_INLINE Rows At(int x) const {
      Rows rows;
      std::memcpy(&rows, Cells + x, sizeof rows);
      return rows;
    }
    QEL_INLINE void Put(int x, Rows rows) { std::memcpy(Cells + x, &rows, sizeof rows); }
  };
  static QEL_INLINE bool Any(Rows rows) {
    uint64_t parts[4];
    std::memcpy(parts, &rows, sizeof parts);
    return parts[0] | parts[1] | parts[2] | parts[3];
  }

 public:
  // Only the sets are cleared, the layers keep what an earlier run left. So a layer may be read
  // only when its set allows it: _dark and _loss after Know, _seeds by _seeded, _fronts by _live.
  QEL_INLINE void Begin(const Surroundings& around, int channel, int step, Levels& out) {
    _around = &around;
    _channel = channel;
    _step = step;
    _out = &out;
    _known = _waiting = _varied = 0;
    std::memset(_seeded, 0, sizeof _seeded);
    std::memset(_live, 0, sizeof _live);
  }

  // Lets daylight fall straight down through the layers below `top`.
  QEL_INLINE void Shine(int top) {
    Layer sun[4];
    sun[0].Fill(WHOLE);
    bool isDimmed = false;
    for (int y = top - 1; y >= 0; --y) {
      Know(y);
      if (Has(_around->Dim, y)) {
        // Until light is absorbed for the first time, a cell has level 15 or none, and one plane
        // tells it all. From here on all four are needed, in clear layers further down too.
        if (!isDimmed) sun[1] = sun[2] = sun[3] = sun[0];
        isDimmed = true;
        // The loss is taken on entering the layer and stays for all below: under two cells that
        // take 2 each, 15 becomes 13 and then 11.
        Absorb(sun, _loss[0][y], _loss[1][y]);
      }
      Rows any = {};
      for (int plane = 0; plane < (isDimmed ? 4 : 1); ++plane) {
        for (int x = 0; x < ACROSS; x += LANES) {
          // Closed cells cut a hole into the beam; what lies below them is left for Run to light
          // from the side.
          const Rows rows = sun[plane].At(x) & _dark[y].At(x);
          sun[plane].Put(x, rows);
          _seeds[plane][y].Put(x, rows);
          any |= rows;
        }
      }
      if (!Any(any)) break;
      if (isDimmed) {
        _closedSeeds[y].Fill(0);
        Sow(y);
      } else {
        _seeded[BRIGHT] |= Layers(1) << y;
      }
    }
  }

  // Starts the light that cells give themselves.
  QEL_INLINE void Kindle() {
    ForEach(_around->Lit, [this](int y) {
      Know(y);
      const bool isFaint = Has(_around->Faint, y);
      // Without faint cells all four planes would be alike, as every lamp has level 15.
      for (int plane = 0; plane < (isFaint ? 4 : 1); ++plane) {
        Collect(
            y, [plane](const LightShade& shade) { return shade.Level[plane].data(); }, _seeds[plane][y]);
      }
      if (isFaint) {
        // A lamp can be a closed cell, which _dark leaves out, and SeedsAt must still find it.
        // Closed cells without light get in as well, but no pass looks for their level 0. This has
        // to happen before any light spreads, while what is missing from _dark is still just the
        // closed cells.
        for (int x = 0; x < ACROSS; x += LANES) _closedSeeds[y].Put(x, ~_dark[y].At(x));
        Sow(y);
      } else {  // cells of the highest level cannot be lit by others
        for (int x = 0; x < ACROSS; x += LANES) _dark[y].Put(x, _dark[y].At(x) | _seeds[0][y].At(x));
        _seeded[BRIGHT] |= Layers(1) << y;
      }
    });
  }

  // A level is final once its pass is over, because all that follows is darker. A layer needs a
  // pass if the level `_step` higher was found in it or right above or below it, if absorbing
  // cells wait in it, or if light starts there.
  QEL_INLINE void Run(Layers layers) {
    for (int level = BRIGHT; level > 0; --level) {
      const Layers before = level + _step <= BRIGHT ? _live[level + _step] : 0;
      const Layers reached = (before | before << 1 | before >> 1) & layers;
      Layers live = 0;
      ForEach(reached | _waiting | _seeded[level], [&](int y) {
        if (Pass(level, y, Has(reached, y))) live |= Layers(1) << y;
      });
      _live[level] = live;
    }
  }

 private:
  // Joins one layer of the nine columns into rows that run through three columns along z.
  template <class Pick>
  QEL_INLINE void Collect(int y, Pick pick, Layer& out) const {
    auto load = [](const uint16_t* from) {
      Narrow rows;
      std::memcpy(&rows, from, sizeof rows);
      return __builtin_convertvector(rows, Rows);
    };
    const LightShade* const* shades = _around->Shades[y >> 4];
    for (int dx = 0; dx < 3; ++dx) {
      const uint16_t* south = pick(*shades[dx]) + (y & 15) * 16;
      const uint16_t* middle = pick(*shades[3 + dx]) + (y & 15) * 16;
      const uint16_t* north = pick(*shades[6 + dx]) + (y & 15) * 16;
      // Of the outer columns only the REACH rows next to the middle one are taken: with REACH 8, x
      // from 8 to 15 of the first go to rows 0 to 7.
      const int from = dx == 0 ? 16 - REACH : 0, to = dx == 2 ? REACH : 16, at = REACH + (dx - 1) * 16;
      for (int x = from; x < to; x += LANES) {
        // With REACH 8, cells 8 to 15 of the column at lower z become bits 0 to 7, the middle
        // column takes bits 8 to 23, and cells 0 to 7 at higher z become bits 24 to 31.
        const Rows low = load(south + x) >> (16 - REACH), high = load(north + x) << (REACH + 16);
        out.Put(at + x, low | load(middle + x) << REACH | high);
      }
    }
  }

  // Reads a layer when light comes near it for the first time.
  QEL_INLINE void Know(int y) {
    if (Has(_known, y)) return;
    _known |= Layers(1) << y;
    if (Has(_around->Closed, y)) {
      Collect(
          y, [](const LightShade& shade) { return shade.Open.data(); }, _dark[y]);
    } else {
      _dark[y].Fill(WHOLE);
    }
    if (Has(_around->Dim, y)) {
      for (int bit = 0; bit < 2; ++bit) {
        Collect(
            y, [this, bit](const LightShade& shade) { return shade.Loss[_channel][bit].data(); }, _loss[bit][y]);
      }
      // An earlier run may have ended with cells still waiting here.
      for (auto& late : _late) late[y].Fill(0);
    }
  }

  // Takes two-bit losses from four-bit levels; what would fall below zero is dark.
  static QEL_INLINE void Absorb(Layer (&planes)[4], const Layer& loss1, const Layer& loss2) {
    for (int x = 0; x < ACROSS; x += LANES) {
      const Rows a = planes[0].At(x), b = planes[1].At(x), c = planes[2].At(x), d = planes[3].At(x);
      const Rows one = loss1.At(x), two = loss2.At(x);
      // Subtraction with a borrow, for all cells at once. In 9 - 3 bit 1 must borrow, so c turns
      // to 1 and d to 0, which leaves 6. In 2 - 3 there is nothing to borrow from, c and d being
      // 0, and `enough` clears all four bits.
      const Rows borrow = ~a & one, next = (~b & (two | borrow)) | (two & borrow), enough = ~(next & ~c & ~d);
      planes[0].Put(x, (a ^ one) & enough);
      planes[1].Put(x, (b ^ two ^ borrow) & enough);
      planes[2].Put(x, (c ^ next) & enough);
      planes[3].Put(x, (d ^ (next & ~c)) & enough);
    }
  }

  // Notes at which levels light may start in a layer.
  QEL_INLINE void Sow(int y) {
    constexpr uint16_t WITH[] = {0xAAAA, 0xCCCC, 0xF0F0, 0xFF00};  // for each bit, the levels that have it
    Rows set[4] = {}, clear[4] = {};
    for (int x = 0; x < ACROSS; x += LANES) {
      Rows lit = {};
      for (int bit = 0; bit < 4; ++bit) lit |= _seeds[bit][y].At(x);
      for (int bit = 0; bit < 4; ++bit) {
        const Rows rows = _seeds[bit][y].At(x);
        set[bit] |= rows;
        // Only lit cells count; dark ones would make every bit look clear somewhere.
        clear[bit] |= lit & ~rows;
      }
    }
    int levels = 0xFFFE;
    // Keeps each level whose four bits all occur, which may be too many but never too few: cells
    // of 5 and 6 give 4, 5, 6 and 7. The passes for 4 and 7 just find no seeds.
    for (int bit = 0; bit < 4; ++bit) levels &= (Any(set[bit]) ? WITH[bit] : 0) | (Any(clear[bit]) ? ~WITH[bit] : 0);
    for (; levels; levels &= levels - 1) _seeded[std::countr_zero(unsigned(levels))] |= Layers(1) << y;
    _varied |= Layers(1) << y;
  }

  // In varied layers a seed counts only while its cell is still dark, or is a closed lamp; where
  // brighter light came first, it is dropped.
  QEL_INLINE Rows SeedsAt(int level, int y, int x) const {
    if (!Has(_varied, y)) return _seeds[0][y].At(x);
    Rows rows = _dark[y].At(x) | _closedSeeds[y].At(x);
    // Where the level has the bit, the right side is 0 and the plane stays; where it has not, it
    // is all ones and flips the plane. Cells that agree in all four bits remain.
    for (int bit = 0; bit < 4; ++bit) rows &= _seeds[bit][y].At(x) ^ ((level >> bit & 1) - Row(1));
    return rows & WHOLE;
  }

  // Finds the cells of one layer that have just this level. False when no light can come from there any more.
  QEL_INLINE bool Pass(int level, int y, bool isReached) {
    Know(y);
    // From further off than `far` no light gets to the middle column any more.
    const int far = std::min((level - 1) / _step, REACH);
    // Rounded outwards to whole vectors. Level 5 with step 1 gets 4 cells far, so with REACH 16
    // the rows 12 to 35 are worked on.
    const int begin = (REACH - far) / LANES * LANES, end = (REACH + 16 + far + LANES - 1) / LANES * LANES;
    Layer &next = Front(level, y), &dark = _dark[y];
    const bool isSeeded = Has(_seeded[level], y), isDim = Has(_around->Dim, y);
    Rows any = {};
    if (isReached) {
      const int from = level + _step;
      // A front that is not in _live may still hold the cells of another level, so an empty layer
      // stands in for it.
      const Layer& here = Has(_live[from], y) ? Front(from, y) : _nothing;
      const Layer& below = y > 0 && Has(_live[from], y - 1) ? Front(from, y - 1) : _nothing;
      const Layer& above = y < COLUMN_HEIGHT - 1 && Has(_live[from], y + 1) ? Front(from, y + 1) : _nothing;
      for (int x = begin; x < end; x += LANES) {
        const Rows middle = here.At(x), beside = here.At(x - 1) | here.At(x + 1) | below.At(x) | above.At(x);
        const Rows fresh = (middle << 1 | middle >> 1 | beside) & dark.At(x);
        next.Put(x, fresh);
        any |= fresh;
        // In other layers this has to wait, since losses and seeds still change `next`.
        if (!isDim && !isSeeded) dark.Put(x, dark.At(x) & ~fresh);
      }
    } else {
      // This front may still hold the cells of a brighter level.
      for (int x = begin; x < end; x += LANES) next.Put(x, Rows{});
    }
    if (isDim) {
      // Cells that absorb light take up its level one, two or three passes later.
      Rows late = {};
      // _late is a queue that moves up by one with each pass. A cell that takes 2 and is reached
      // at level 9 goes into _late[1], is in _late[0] after level 8 and is lit at level 7, unless
      // other light got there first.
      for (int x = begin; x < end; x += LANES) {
        const Rows fresh = next.At(x), low = fresh & _loss[0][y].At(x), high = fresh & _loss[1][y].At(x);
        next.Put(x, (fresh & ~low & ~high) | (_late[0][y].At(x) & dark.At(x)));
        const Rows one = _late[1][y].At(x) | (low & ~high), two = _late[2][y].At(x) | (high & ~low);
        _late[0][y].Put(x, one);
        _late[1][y].Put(x, two);
        _late[2][y].Put(x, low & high);
        late |= one | two | (low & high);
      }
      // Waiting layers get a pass at each level even if no light is near, or their queue would
      // stand still.
      _waiting = Any(late) ? _waiting | Layers(1) << y : _waiting & ~(Layers(1) << y);
    }
    // Seeds join after the losses: Shine has taken them off already, and a lamp keeps its own
    // level.
    if (isSeeded) {
      for (int x = begin; x < end; x += LANES) next.Put(x, next.At(x) | SeedsAt(level, y, x));
    }
    if (isDim || isSeeded) {
      any = Rows{};
      for (int x = begin; x < end; x += LANES) {
        const Rows lit = next.At(x);
        dark.Put(x, dark.At(x) & ~lit);
        any |= lit;
      }
    }
    if (!Any(any)) return false;
    for (int x = 0; x < 16; x += LANES) {
      // Each cell is lit at one level only, so adding bits to the planes cannot mix two levels.
      const Narrow middle = __builtin_convertvector(next.At(REACH + x) >> REACH, Narrow);
      for (int bit = 0; bit < 4; ++bit) {
        if (!(level >> bit & 1)) continue;
        Narrow plane;
        std::memcpy(&plane, _out->Planes[y][bit] + x, sizeof plane);
        plane |= middle;
        std::memcpy(_out->Planes[y][bit] + x, &plane, sizeof plane);
      }
    }
    return true;
  }

  // A level needs only the front `_step` levels higher, so `_step` + 1 of them take turns. With
  // step 2, levels 15, 14 and 13 use fronts 0, 2 and 1; level 12 may then overwrite front 0, as 13
  // was the last to read it.
  QEL_INLINE Layer& Front(int level, int y) { return _fronts[level % (_step + 1)][y]; }

  // All fields begin as zeros, see Scratch.
  const Surroundings* _around;
  Levels* _out;
  int _channel, _step;                         // 0 sky, 1 block light; levels lost with each step
  Layers _known, _waiting, _live[BRIGHT + 1];  // _live: where cells of a level were found
  Layers _seeded[BRIGHT + 1], _varied;         // where light starts; where at other levels than the highest
  Layer _nothing, _dark[COLUMN_HEIGHT];        // _dark: open cells without light yet
  Layer _loss[2][COLUMN_HEIGHT], _late[3][COLUMN_HEIGHT];
  Layer _seeds[4][COLUMN_HEIGHT], _closedSeeds[COLUMN_HEIGHT];  // the levels as planes; if not varied, the cells
  Layer _fronts[BRIGHT + 1][COLUMN_HEIGHT];                     // by light level; reused for lower levels
};

struct Scratch {
  Spread<uint32_t> Near;
  Spread<uint64_t> Far;  // for light that loses 1 level with each block, and so reaches farthest
  Levels Sky, Block;
  LightShade Own[SECTIONS][9], Solid;

  // The working memory of this thread. Most of it is never used, and then takes no room.
  static Scratch& Get() {
    static thread_local std::unique_ptr<Scratch, decltype(&std::free)> scratch(
        static_cast<Scratch*>(std::calloc(1, sizeof(Scratch))), std::free);
    if (!scratch) throw std::bad_alloc();
    return *scratch;
  }
};
// The memory comes from calloc and goes with free, so no constructor or destructor runs; members
// must not need one.
static_assert(std::is_trivial_v<Scratch>);

Surroundings Look(const ColumnNeighbourhood& columns, BlockTraitsView traits, Scratch& scratch) {
  Surroundings around{};
  // Its Open rows stay zero, so a column that is missing or has no cells lets no light through.
  scratch.Solid.Closed = 0xFFFF;
  // The cells lie all over memory: all are asked for before the first is read.
  for (const ColumnSections* column : columns.Columns) {
    for (int section = 0; column && column->HasCells() && section < SECTIONS; ++section) {
      __builtin_prefetch(column->Cells[section].Head());
    }
  }
  for (int section = 0; section < SECTIONS; ++section) {
    uint16_t closed = 0, dim = 0, lit = 0, faint = 0;
    for (int i = 0; i < 9; ++i) {
      const ColumnSections* column = columns.Columns[i];
      const LightShade* shade = &scratch.Solid;
      if (column && column->HasCells()) {
        shade = KeptShade(column->Cells[section], traits);
        if (!shade) {
          // Each section of each column has its own place, because `around` points there until the
          // light is done.
          ReadShade(column->Cells[section], traits, scratch.Own[section][i]);
          shade = &scratch.Own[section][i];
        }
      }
      around.Shades[section][i] = shade;
      // Know reads Open only for layers with closed cells. 32 rows of two bytes fill a cache line
      // of 64.
      if (shade->Closed) {
        for (size_t row = 0; row < shade->Open.size(); row += 32) __builtin_prefetch(&shade->Open[row]);
      }
      closed |= shade->Closed;
      dim |= shade->Dim;
      lit |= shade->Lit;
      faint |= shade->Faint;
    }
    around.Closed |= Layers(closed) << section * 16;
    around.Dim |= Layers(dim) << section * 16;
    around.Lit |= Layers(lit) << section * 16;
    around.Faint |= Layers(faint) << section * 16;
  }
  return around;
}

template <class Light>
void Daylight(Light& light, const Surroundings& around, int step, int top, Levels& out) {
  light.Begin(around, 0, step, out);
  light.Shine(top);
  light.Run(From(0, top));
}

template <class Light>
void Lamplight(Light& light, const Surroundings& around, int step, Layers layers, Levels& out) {
  light.Begin(around, 1, step, out);
  light.Kindle();
  light.Run(layers);
}

// Sky light goes into the upper four bits of a cell, block light into the lower four; cells are
// ordered by y, x and z.
void Write(const Levels& sky, const Levels& block, bool hasBlock, int section, SectionLight& out) {
  out = SectionLight::New();
  LightData* cells = out.Writable();
  for (int y = 0; y < 16; ++y) {
    const auto &high = sky.Planes[section * 16 + y], &low = block.Planes[section * 16 + y];
#ifdef __AVX2__
    using Bytes = uint8_t __attribute__((vector_size(32)));
    const Bytes BITS = Bytes(Vectors<uint64_t>::Rows{} + 0x8040201008040201);
    for (int x = 0; x < 16; x += 2) {  // two rows at a time
      Bytes light = {};
      auto add = [&](const uint16_t* plane, int value) {
        uint32_t rows;
        std::memcpy(&rows, plane + x, sizeof rows);
        const Bytes both = Bytes(U8{} + rows);
        const Bytes spread = __builtin_shufflevector(both, both, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1,  //
                                                     2, 2, 2, 2, 2, 2, 2, 2, 3, 3, 3, 3, 3, 3, 3, 3);
        // Each byte now holds the eight cells it belongs to and tests one of them: byte 17 looks
        // at bit 17, which is z 1 of the second row. A match gives 0xFF, cut down to the plane's
        // value.
        light |= Bytes((spread & BITS) == BITS) & uint8_t(value);
      };
      for (int bit = 0; bit < 4; ++bit) add(high[bit], 16 << bit);
      for (int bit = 0; hasBlock && bit < 4; ++bit) add(low[bit], 1 << bit);
      std::memcpy(static_cast<void*>(cells + y * 256 + x * 16), &light, sizeof light);
    }
#else
    // Half 5 is row x = 2 with z from 8 to 15, and is written at offset 40.
    for (int half = 0; half < 32; ++half) {
      auto eight = [&](const uint16_t(&planes)[4][16], int bit) {
        return BYTES[planes[bit][half / 2] >> half % 2 * 8 & 0xFF];
      };
      uint64_t light = eight(high, 0) << 4 | eight(high, 1) << 5 | eight(high, 2) << 6 | eight(high, 3) << 7;
      if (hasBlock) light |= eight(low, 0) | eight(low, 1) << 1 | eight(low, 2) << 2 | eight(low, 3) << 3;
      std::memcpy(static_cast<void*>(cells + y * 256 + half * 8), &light, 8);
    }
#endif
  }
}

}  // namespace

void FirstLight(const ColumnNeighbourhood& columns, BlockTraitsView traits, const LightRules& rules,
                std::array<SectionLight, SECTIONS>& out) {
  // In the wide build Wide() is null, so this does not call itself.
  if (const WideBuild* wide = Wide()) return wide->FirstLight(columns, traits, rules, out);
  Scratch& scratch = Scratch::Get();
  const Surroundings around = Look(columns, traits, scratch);

  // If the highest closed cell is in layer 70, `top` is 71 and the layers from there up get level
  // 15 without any work. Without a sky, all layers are set to 0.
  const int top = rules.HasSky ? Highest(around.Closed) + 1 : COLUMN_HEIGHT;  // open sky begins here
  std::memset(&scratch.Sky, 0, std::size_t(top) * sizeof scratch.Sky.Planes[0]);
  std::memset(scratch.Sky.Planes + top, 0xFF, std::size_t(COLUMN_HEIGHT - top) * sizeof scratch.Sky.Planes[0]);
  if (rules.HasSky && top > 0) {
    // Step 0 would divide by zero in Pass, and more than 15 would need more fronts than there are.
    const int step = std::clamp<int>(rules.SkyStep, 1, BRIGHT);
    step == 1 ? Daylight(scratch.Far, around, step, top, scratch.Sky)
              : Daylight(scratch.Near, around, step, top, scratch.Sky);
  }

  Layers lamplit = 0;
  if (around.Lit) {
    // A lamp in layer 60 can light layers 46 to 74, 14 steps either way.
    lamplit = From(std::max(Lowest(around.Lit) - BRIGHT + 1, 0), std::min(Highest(around.Lit) + BRIGHT, COLUMN_HEIGHT));
    std::memset(&scratch.Block, 0, sizeof scratch.Block);
    const int step = std::clamp<int>(rules.BlockStep, 1, BRIGHT);
    step == 1 ? Lamplight(scratch.Far, around, step, lamplit, scratch.Block)
              : Lamplight(scratch.Near, around, step, lamplit, scratch.Block);
  }

  for (int section = 0; section < SECTIONS; ++section) {
    // Where this is false, scratch.Block must not be read: without any lamp it was not cleared and
    // holds an earlier column's light.
    const bool hasBlock = uint16_t(lamplit >> section * 16);
    const auto* planes = scratch.Sky.Planes + section * 16;
    const uint16_t first = planes[0][0][0];
    // Comparing the planes with themselves, one number further on, shows whether all equal the
    // first. Only all zeros or all ones mean one level for the whole section, 0 or 15.
    const bool isEven = (first == 0 || first == 0xFFFF) &&
                        !std::memcmp(planes[0][0], planes[0][0] + 1, 16 * sizeof planes[0] - sizeof first);
    if (!hasBlock && isEven) {
      out[section] = SectionLight::Uniform(first ? LightData(15, 0) : LightData(0, 0));
    } else {
      Write(scratch.Sky, scratch.Block, hasBlock, section, out[section]);
    }
  }
}

}  // namespace Qel::Native
