/*
 * Computes the sky and block light of one column of sections from its own cells and those of the
 * eight columns around it. Look() gathers the nine columns as bit masks, from which FirstLight()
 * finds the layers that need work. Spread then floods light from level 15 down to 1, handling a
 * whole row of cells with each bit operation, once for daylight and once for lamps. The results
 * are bit planes for the middle column, which Write() packs into light bytes unless a section is
 * evenly dark or evenly sunlit. Buffers are reused between calls, so stale contents are kept out
 * by flags and clearing.
 */
#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>

#include "native/Light.h"
#include "native/LightShade.h"
#include "native/Wide.h"
#include "native/WideBuild.h"

namespace Qel::Native {
namespace {

// The highest level that four bit planes can hold.
constexpr int BRIGHT = 15;

// The bits of the four planes of a level, for each cell of the middle column: y * 16 + x.
struct Levels {
  // Indexed by layer, bit of the level and x; the sixteen bits of a word are the cells along z. A
  // cell of level 5 has its bit set in planes 0 and 2.
  uint16_t Planes[COLUMN_HEIGHT][4][16];
};

// The nine columns as shades, section by section.
struct Surroundings {
  // The nine run along x first, then from south to north, so index 4 is the middle column.
  const LightShade* Shades[SECTIONS][9];
  uint16_t Closed[SECTIONS], Dim[SECTIONS], Lit[SECTIONS];  // of any of the nine

  // One bit per layer: layer 53 is bit 5 of section 3.
  bool Is(const uint16_t (&layers)[SECTIONS], int y) const { return layers[y >> 4] >> (y & 15) & 1; }
};

// Light that spreads through rows of cells, brightest first: each pass finds all cells of the next lower level at once.
// `Row` holds the cells along z that can reach the middle column, `REACH` on either side of it.
template <class Row, int REACH, int LINE>
class Spread {
  // Light of level 15 that loses 2 per cell is down to 1 after seven cells, and with a loss of 1
  // after fourteen. That is why the two instances in Scratch reach 7 and 14 cells beyond the
  // middle column.
  static constexpr int ACROSS = 16 + 2 * REACH;
  static constexpr Row WHOLE = Row(~Row(0)) >> (sizeof(Row) * 8 - ACROSS);
  static_assert(LINE >= ACROSS);

 public:
  // Clears the flags only. Layers, seeds and fronts keep old contents, which is harmless as long
  // as they are read behind _known, _seeded, _live and _waiting. Channel must be set before, since
  // Know() picks the losses by it.
  QEL_INLINE void Begin(const Surroundings& around, int step, Levels& out) {
    _around = &around;
    _step = step;
    _out = &out;
    std::memset(_known, 0, sizeof _known);
    std::memset(_waiting, 0, sizeof _waiting);
    std::memset(_seeded, 0, sizeof _seeded);
    std::memset(_live, 0, sizeof _live);
  }

  // Daylight straight from above, through the layers below `top`.
  QEL_INLINE void Shine(int top) {
    Layer sun[4];
    // All four planes full means level 15 everywhere.
    for (Layer& plane : sun) plane.Fill(WHOLE);
    bool dimmed = false;
    for (int y = top - 1; y >= 0; --y) {
      Know(y);
      if (_around->Is(_around->Dim, y)) {
        // Comes before the seeds are stored, so a cell that absorbs light already holds its
        // reduced level: 15 becomes 14 behind a loss of 1, and the layers below go on from 14.
        Absorb(sun, _loss[0][y], _loss[1][y]);
        dimmed = true;
      }
      Row any = 0;
      const Layer& open = _dark[y];
      for (int x = 0; x < LINE; ++x) {
        // A closed cell removes its beam for all layers below it. _dark still equals the open
        // cells here, because Run() has not started to clear it.
        for (Layer& plane : sun) plane.Cells[x] &= open.Cells[x];
        any |= sun[0].Cells[x] | sun[1].Cells[x] | sun[2].Cells[x] | sun[3].Cells[x];
      }
      if (!any) break;
      std::copy_n(sun, 4, _seeds[y]);
      _closedSeeds[y].Fill(0);
      // Without any loss so far, the beams that remain are all of level 15, so there is no need to
      // search the planes.
      _seeded[y] = dimmed ? Present(_seeds[y]) : uint16_t(1 << BRIGHT);
    }
  }

  // Light of the cells themselves.
  QEL_INLINE void Kindle(int low, int high) {
    for (int y = low; y < high; ++y) {
      if (!_around->Is(_around->Lit, y)) continue;
      Know(y);
      for (int bit = 0; bit < 4; ++bit) {
        Collect(
            y, [bit](const LightShade& shade) { return shade.Level[bit].data(); }, _seeds[y][bit]);
      }
      // Lets a closed cell that glows keep its own light and pass it on, although light from
      // outside cannot enter it. Needs Know() first, as it inverts the open cells.
      for (int x = 0; x < LINE; ++x) _closedSeeds[y].Cells[x] = ~_dark[y].Cells[x];
      _seeded[y] = Present(_seeds[y]);
    }
  }

  QEL_INLINE void Run(int low, int high) {
    for (int level = BRIGHT; level > 0; --level) {
      // Fronts live in a ring of step + 1 slots, just enough to reach back to level + step. With a
      // step of 2, level 13 writes slot 1 and reads level 15 from slot 0. The offset of 1 gives
      // the lowest and highest layer a neighbour that is never live.
      bool* live = _live[level % (_step + 1)] + 1;
      const bool* before = _live[(level + _step) % (_step + 1)] + 1;
      for (int y = low; y < high; ++y) {
        bool reached = level + _step <= BRIGHT && (before[y - 1] | before[y] | before[y + 1]);
        // A layer is worked on only if a front is next to it, absorbed light is due in it or a
        // seed of this level may start there.
        live[y] = (reached || _waiting[y] || _seeded[y] >> level & 1) && Pass(level, y, reached);
      }
    }
  }

 private:
  struct Layer {
    Row Edge = 0;  // always dark, so that every row has two neighbours
    Row Cells[LINE] = {};
    Row Edge2 = 0;
    QEL_INLINE void Fill(Row value) {
      for (int x = 0; x < LINE; ++x) Cells[x] = x < ACROSS ? value : 0;
    }
  };

  template <class Pick>
  QEL_INLINE void Collect(int y, Pick pick, Layer& out) const {
    // Joins the three columns along z into one row. With a reach of 7, the top seven bits of the
    // south become bits 0 to 6, the middle bits 7 to 22, and the lowest seven of the north bits 23
    // to 29.
    constexpr Row SIDE = Row(Row(1) << REACH) - 1;
    const LightShade* const* shades = _around->Shades[y >> 4];
    for (int dx = 0; dx < 3; ++dx) {
      const uint16_t* south = pick(*shades[dx]) + (y & 15) * 16;
      const uint16_t* middle = pick(*shades[3 + dx]) + (y & 15) * 16;
      const uint16_t* north = pick(*shades[6 + dx]) + (y & 15) * 16;
      int from = dx == 0 ? 16 - REACH : 0, count = dx == 1 ? 16 : REACH;
      Row* rows = out.Cells + (dx == 0 ? 0 : dx == 1 ? REACH : REACH + 16);
      for (int i = 0; i < count; ++i) {
        rows[i] = Row(south[from + i] >> (16 - REACH)) | Row(middle[from + i]) << REACH |
                  (Row(north[from + i]) & SIDE) << (REACH + 16);
      }
    }
  }

  // Reads a layer when light comes near it for the first time.
  QEL_INLINE void Know(int y) {
    if (_known[y]) return;
    _known[y] = true;
    if (_around->Is(_around->Closed, y)) {
      Collect(
          y, [](const LightShade& shade) { return shade.Open.data(); }, _dark[y]);
    } else {
      // Nothing is closed in this layer in any of the nine columns, so the masks need not be read.
      _dark[y].Fill(WHOLE);
    }
    if (_around->Is(_around->Dim, y)) {
      for (int bit = 0; bit < 2; ++bit) {
        Collect(
            y, [this, bit](const LightShade& shade) { return shade.Loss[Channel][bit].data(); }, _loss[bit][y]);
        _late[bit][y].Fill(0);
      }
      _late[2][y].Fill(0);
    }
  }

  // Four-bit levels less two-bit losses; what would fall below zero is dark.
  static QEL_INLINE void Absorb(Layer (&planes)[4], const Layer& loss1, const Layer& loss2) {
    for (int x = 0; x < LINE; ++x) {
      Row a = planes[0].Cells[x], b = planes[1].Cells[x], c = planes[2].Cells[x], d = planes[3].Cells[x];
      Row one = loss1.Cells[x], two = loss2.Cells[x];
      // Subtraction on bit planes, many cells at once: `borrow` leaves bit 0 and `next` leaves bit
      // 1. If bits 2 and 3 are both clear, nothing can pay for `next` and the cell becomes 0.
      // Level 4 less 1 gives 3; level 2 less 3 gives 0.
      Row borrow = ~a & one, next = (~b & (two | borrow)) | (two & borrow);
      Row under = next & ~c & ~d;
      planes[0].Cells[x] = (a ^ one) & ~under;
      planes[1].Cells[x] = (b ^ two ^ borrow) & ~under;
      planes[2].Cells[x] = (c ^ next) & ~under;
      planes[3].Cells[x] = (d ^ (next & ~c)) & ~under;
    }
  }

  static QEL_INLINE Row AtLevel(const Layer (&planes)[4], int level, int x) {
    // Keeps a plane where the level has the bit and inverts it where it has not, so that the AND
    // leaves exactly the cells of that level.
    auto bit = [&](int i) { return Row(planes[i].Cells[x] ^ ((level >> i & 1) - Row(1))); };
    return bit(0) & bit(1) & bit(2) & bit(3) & WHOLE;
  }

  // Levels that may occur; some of them may not.
  static QEL_INLINE uint16_t Present(const Layer (&planes)[4]) {
    constexpr uint16_t WITH[] = {0xAAAA, 0xCCCC, 0xF0F0, 0xFF00};  // levels that have the bit
    Row set[4] = {}, clear[4] = {};
    for (int x = 0; x < LINE; ++x) {
      Row a = planes[0].Cells[x], b = planes[1].Cells[x], c = planes[2].Cells[x], d = planes[3].Cells[x];
      Row lit = a | b | c | d;
      set[0] |= a, set[1] |= b, set[2] |= c, set[3] |= d;
      clear[0] |= lit & ~a, clear[1] |= lit & ~b, clear[2] |= lit & ~c, clear[3] |= lit & ~d;
    }
    int levels = 0xFFFE;
    // Keeps the levels whose bits all occur among the lit cells. Cells of level 14 alone give just
    // 0x4000; cells of 5 and 10 together let all fifteen levels through, which costs idle passes
    // but misses none.
    for (int bit = 0; bit < 4; ++bit) levels &= (set[bit] ? WITH[bit] : 0) | (clear[bit] ? ~WITH[bit] : 0);
    return uint16_t(levels);
  }

  // Finds the cells of one layer that have just this level. False when nothing can come from there any more.
  QEL_INLINE bool Pass(int level, int y, bool reached) {
    Know(y);
    Layer& next = _fronts[level % (_step + 1)][y + 1];
    Row* __restrict dark = _dark[y].Cells;
    if (reached) {
      int slot = (level + _step) % (_step + 1);
      const Layer *layers = _fronts[slot] + y + 1, *dull = &_nothing;
      const bool* live = _live[slot] + y + 1;
      // A slot that is not live may still hold the front of an older level, so an empty layer
      // stands in for it.
      const Row* here = (live[0] ? layers : dull)->Cells;
      const Row* below = (live[-1] ? layers - 1 : dull)->Cells;
      const Row* above = (live[1] ? layers + 1 : dull)->Cells;
      for (int x = 0; x < LINE; ++x) {
        next.Cells[x] = (here[x] << 1 | here[x] >> 1 | here[x - 1] | here[x + 1] | below[x] | above[x]) & dark[x];
      }
    } else {
      next.Fill(0);
    }
    Row late = 0;
    if (_around->Is(_around->Dim, y)) {
      // What absorbs light takes up its level one, two or three passes later.
      Row *one = _late[0][y].Cells, *two = _late[1][y].Cells, *three = _late[2][y].Cells;
      for (int x = 0; x < LINE; ++x) {
        Row low = next.Cells[x] & _loss[0][y].Cells[x], high = next.Cells[x] & _loss[1][y].Cells[x];
        // Light that meets a loss leaves the front and queues. A cell with loss 2 reached at level
        // 12 enters `two`, moves to `one` at 11 and lights up at 10. The mask with `dark` drops it
        // if something brighter got there in the meantime.
        next.Cells[x] = (next.Cells[x] & ~low & ~high) | (one[x] & dark[x]);
        one[x] = two[x] | (low & ~high);
        two[x] = three[x] | (high & ~low);
        three[x] = low & high;
        late |= one[x] | two[x] | three[x];
      }
      // Keeps the layer running through passes in which no front touches it; otherwise the queued
      // light would be lost.
      _waiting[y] = late != 0;
    }
    // Seeds join after the queue, because their levels are final: put in earlier, they would be
    // charged for the loss of their cell a second time.
    if (_seeded[y] >> level & 1) {
      for (int x = 0; x < LINE; ++x) {
        next.Cells[x] |= AtLevel(_seeds[y], level, x) & (dark[x] | _closedSeeds[y].Cells[x]);
      }
    }
    Row any = 0;
    for (int x = 0; x < LINE; ++x) {
      // A lit cell is no longer dark, so it gets its level once, and the first one is the
      // brightest because levels descend.
      dark[x] &= ~next.Cells[x];
      any |= next.Cells[x];
    }
    if (!any) return false;
    for (int bit = 0; bit < 4; ++bit) {
      if (!(level >> bit & 1)) continue;
      // ORs in the bits of the level, which works because the planes were cleared before and a
      // cell is written once. The shift and the cast cut the margins off and leave the sixteen
      // cells of the middle column.
      uint16_t* plane = _out->Planes[y][bit];
      for (int x = 0; x < 16; ++x) plane[x] = uint16_t(plane[x] | next.Cells[REACH + x] >> REACH);
    }
    return true;
  }

 public:
  int Channel = 0;  // 0 sky, 1 block light

 private:
  const Surroundings* _around = nullptr;
  Levels* _out = nullptr;
  int _step = 1;
  const Layer _nothing{};
  bool _known[COLUMN_HEIGHT], _waiting[COLUMN_HEIGHT], _live[BRIGHT + 1][COLUMN_HEIGHT + 2];
  uint16_t _seeded[COLUMN_HEIGHT];  // levels that start there
  Layer _dark[COLUMN_HEIGHT];       // open cells without light yet
  Layer _loss[2][COLUMN_HEIGHT], _late[3][COLUMN_HEIGHT];
  Layer _seeds[COLUMN_HEIGHT][4], _closedSeeds[COLUMN_HEIGHT];
  Layer _fronts[BRIGHT + 1][COLUMN_HEIGHT + 2];  // by level, over and over; y + 1
};

struct Scratch {
  Spread<uint32_t, 7, 32> Near;
  Spread<uint64_t, 14, 44> Far;  // steps of 1
  Levels Sky, Block;
  // Allocated when first needed and then kept for later calls of the same thread.
  std::unique_ptr<LightShade> Own[SECTIONS][9];
  LightShade Solid{};
};

Surroundings Look(const ColumnNeighbourhood& columns, BlockTraitsView traits, Scratch& scratch) {
  Surroundings around{};
  // Stands for columns that are absent or have no cells. With all sixteen layers marked closed,
  // Know() reads its masks instead of taking the layer for open.
  scratch.Solid.Closed = 0xFFFF;
  for (int section = 0; section < SECTIONS; ++section) {
    for (int i = 0; i < 9; ++i) {
      const ColumnSections* column = columns.Columns[i];
      const LightShade* shade = &scratch.Solid;
      if (column && column->HasCells()) {
        // Prefers a shade that is already there; only without one are the cells read into the
        // buffer of this thread. The result of Look() therefore points into `scratch` and holds
        // until the next call.
        shade = KeptShade(column->Cells[section], traits);
        if (!shade) {
          std::unique_ptr<LightShade>& own = scratch.Own[section][i];
          if (!own) own = std::make_unique<LightShade>();
          ReadShade(column->Cells[section], traits, *own);
          shade = own.get();
        }
      }
      around.Shades[section][i] = shade;
      around.Closed[section] |= shade->Closed;
      around.Dim[section] |= shade->Dim;
      around.Lit[section] |= shade->Lit;
    }
  }
  return around;
}

template <class Light>
QEL_INLINE void Daylight(Light& light, const Surroundings& around, int step, int top, Levels& out) {
  light.Channel = 0;
  light.Begin(around, step, out);
  light.Shine(top);
  light.Run(0, top);
}

template <class Light>
QEL_INLINE void Lamplight(Light& light, const Surroundings& around, int step, int low, int high, Levels& out) {
  light.Channel = 1;
  light.Begin(around, step, out);
  light.Kindle(low, high);
  // A lamp of level 15 lights at most fourteen layers above and below itself, so the layers beyond
  // need no passes.
  light.Run(std::max(low - BRIGHT + 1, 0), std::min(high + BRIGHT - 1, COLUMN_HEIGHT));
}

void NearSky(Scratch& scratch, const Surroundings& around, int step, int top) {
  Daylight(scratch.Near, around, step, top, scratch.Sky);
}
void FarSky(Scratch& scratch, const Surroundings& around, int step, int top) {
  Daylight(scratch.Far, around, step, top, scratch.Sky);
}
void NearLamps(Scratch& scratch, const Surroundings& around, int step, int low, int high) {
  Lamplight(scratch.Near, around, step, low, high, scratch.Block);
}
void FarLamps(Scratch& scratch, const Surroundings& around, int step, int low, int high) {
  Lamplight(scratch.Far, around, step, low, high, scratch.Block);
}

void Write(const Levels& sky, const Levels& block, bool hasBlock, int section, SectionLight& out) {
  out = SectionLight::New();
  LightData* cells = out.Writable();
  for (int row = 0; row < 256; ++row) {
    const auto &high = sky.Planes[section * 16 + (row >> 4)], &low = block.Planes[section * 16 + (row >> 4)];
    // A row is the sixteen cells along z at one y and x; the cell index is y * 256 + x * 16 + z.
    int x = row & 15;
    for (int half = 0; half < 2; ++half) {
      auto eight = [&](const uint16_t(&planes)[4][16], int bit) { return BYTES[planes[bit][x] >> half * 8 & 0xFF]; };
      uint64_t light = eight(high, 0) << 4 | eight(high, 1) << 5 | eight(high, 2) << 6 | eight(high, 3) << 7;
      // The block planes are cleared only when there are lamps, so without the flag old light of
      // another column could show up here. Sky bits go to bits 4 to 7 of each byte, block bits to
      // 0 to 3.
      if (hasBlock) light |= eight(low, 0) | eight(low, 1) << 1 | eight(low, 2) << 2 | eight(low, 3) << 3;
      std::memcpy(static_cast<void*>(cells + row * 16 + half * 8), &light, 8);
    }
  }
}

}  // namespace

void FirstLight(const ColumnNeighbourhood& columns, BlockTraitsView traits, const LightRules& rules,
                std::array<SectionLight, SECTIONS>& out) {
  // When there is a wide build, it does the whole job and nothing below runs.
  if (const WideBuild* wide = Wide()) return wide->FirstLight(columns, traits, rules, out);
  // One per thread, so that calls on different threads do not share buffers.
  static thread_local std::unique_ptr<Scratch> scratch = std::make_unique<Scratch>();
  const Surroundings around = Look(columns, traits, *scratch);

  int top = 0, low = COLUMN_HEIGHT, high = 0;  // open sky begins at `top`; lamps stand from `low` to below `high`
  for (int section = 0; section < SECTIONS; ++section) {
    // Sections run upwards, so the last one with a closed layer decides. Closed bits 0x0010 in
    // section 3 give 48 + 5 = 53: layer 52 is the highest closed one.
    if (uint16_t closed = around.Closed[section]) top = section * 16 + std::bit_width(closed);
    if (uint16_t lit = around.Lit[section]) {
      low = std::min(low, section * 16 + std::countr_zero(lit));
      high = section * 16 + std::bit_width(lit);
    }
  }
  // Without a sky the whole column counts as lying below `top`, is filled with zeros and skips the
  // daylight pass.
  if (!rules.HasSky) top = COLUMN_HEIGHT;

  std::memset(&scratch->Sky, 0, std::size_t(top) * sizeof scratch->Sky.Planes[0]);
  // Above `top` all bits are set, level 15, without spreading anything.
  std::memset(scratch->Sky.Planes + top, 0xFF, std::size_t(COLUMN_HEIGHT - top) * sizeof scratch->Sky.Planes[0]);
  if (rules.HasSky && top > 0) {
    // The clamp keeps the ring of step + 1 fronts within its sixteen slots and the step above
    // zero.
    int step = std::clamp<int>(rules.SkyStep, 1, BRIGHT);
    step == 1 ? FarSky(*scratch, around, step, top) : NearSky(*scratch, around, step, top);
  }

  const bool hasLamps = low < high;
  if (hasLamps) {
    std::memset(&scratch->Block, 0, sizeof scratch->Block);
    int step = std::clamp<int>(rules.BlockStep, 1, BRIGHT);
    step == 1 ? FarLamps(*scratch, around, step, low, high) : NearLamps(*scratch, around, step, low, high);
    // Widens the range to the layers that lamplight can reach. A single lamp in layer 52 gives 38
    // to below 67, so sections 2, 3 and 4 are written with block light. The bounds may leave the
    // column, as they are only compared.
    low -= BRIGHT - 1;
    high += BRIGHT - 1;
  }

  for (int section = 0; section < SECTIONS; ++section) {
    bool near = hasLamps && low < section * 16 + 16 && high > section * 16;
    const auto* planes = scratch->Sky.Planes + section * 16;
    uint16_t first = planes[0][0][0];
    // If all words of the four planes are equal and either 0 or 0xFFFF, every cell has level 0 or
    // every cell level 15, and one value describes the section. Sections near lamps are left out,
    // since these planes say nothing about block light.
    if (!near && (first == 0 || first == 0xFFFF) &&
        std::all_of(&planes[0][0][0], &planes[16][0][0], [first](uint16_t row) { return row == first; })) {
      out[section] = SectionLight::Uniform(first ? LightData(15, 0) : LightData(0, 0));
    } else {
      Write(scratch->Sky, scratch->Block, near, section, out[section]);
    }
  }
}

}  // namespace Qel::Native
