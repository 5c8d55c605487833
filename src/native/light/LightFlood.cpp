/*
 * Updates stored block light and sky light after cells have changed: light that may have lost its
 * source is taken away, then what remains flows back in. Run sorts the changes, BlockLight and
 * SkyLight darken the changed cells and note sources, and Spread does the flooding for both. The
 * two passes share the queues in Impl, which Spread leaves empty. Report has to follow both, since
 * it compares written sections with their copies from before, and Forget then drops the pointers
 * into the columns. ChangedAround keeps no state and tells which sections a difference touches.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <vector>

#include "native/Light.h"
#include "native/Wide.h"
#include "native/WideBuild.h"
#include "native/light/LightShade.h"

namespace Qel::Native {
namespace {

// CLOSED is larger than BRIGHT, so a level minus CLOSED is negative: no light enters such a cell,
// and the walk down in Sun() ends there.
constexpr int BRIGHT = 15, CLOSED = 32;

// A cell of the columns that the flood has met: slot << 15 | cell index. Its section is place >> 12.
using Place = uint32_t;

// A column that cannot be used gets a slot too, with a null Column, so that it is looked up once
// per run.
struct Slot {
  int X, Z;
  ColumnSections* Column;
  std::array<int32_t, 4> Next;  // slots to the west, east, south and north; UNKNOWN until asked for, NOWHERE = none
  std::array<uint8_t, COLUMN_AREA> SunEnd;  // lowest cell with direct daylight and where it is still full, see Sun()
  std::array<uint8_t, COLUMN_AREA> SunFull;
};
constexpr int32_t UNKNOWN = -1, NOWHERE = -2;
// Cannot be mistaken for a result: SunEnd is at most 128, when the topmost cell is closed.
constexpr uint8_t NOT_YET = 255;

// A cell and a level in one word, so that both are stored at once.
struct Entry {
  uint64_t Bits = 0;

  Entry() = default;
  Entry(Place at, int level) : Bits(at | uint64_t(level) << 32) {}
  Place At() const { return Place(Bits); }
  int Level() const { return int(Bits >> 32); }
};

struct Queue {
  // Count says how much is in use, not the size of the vector. Spread() relies on the spare room
  // and writes through a plain pointer.
  std::vector<Entry> Entries = std::vector<Entry>(4096);
  size_t Count = 0;

  void Add(Entry entry) {
    if (Count == Entries.size()) Entries.resize(Count * 2);
    Entries[Count++] = entry;
  }
};

}  // namespace

struct LightFlood::Impl {
  std::vector<Slot> Slots;
  std::vector<int32_t> Table;           // slots by place, open addressing
  // Indexed by place >> 12, that is slot * SECTIONS + section. Find() appends to these lists
  // together with Slots, or the index would no longer fit.
  std::vector<const BlockData*> Cells;  // by section of a slot, as everything below
  std::vector<const uint8_t*> Light;
  std::vector<uint8_t*> Opened;      // the light of sections that are written; else null
  std::vector<SectionLight> Before;  // the light of a written section before the flood
  std::vector<Place> Written;
  std::vector<uint32_t> Touched;
  Queue Dark;  // cells that went dark
  std::vector<Entry> Sources;
  // Places by their level. An entry may be out of date, so Spread() compares it with the stored
  // level before using it.
  std::array<std::vector<Place>, BRIGHT + 1> Bright;
  std::vector<LightChange> Changes;
  ILightColumns* Columns = nullptr;
  BlockTraitsView Traits{nullptr};

  // Returns the slot of a column, or NOWHERE if it is missing or lacks cells or light. May grow
  // Slots and the lists by section, so references and data pointers into them must be taken again
  // afterwards.
  int32_t Find(int x, int z) {
    // At most half of the table is in use, so the search below meets a free entry and ends. The
    // first call finds both sizes at 0 and creates the table.
    if (Slots.size() * 2 >= Table.size()) Rehash();
    std::size_t at = Hash(x, z);
    for (; Table[at] != UNKNOWN; at = (at + 1) & (Table.size() - 1)) {
      const Slot& slot = Slots[std::size_t(Table[at])];
      if (slot.X == x && slot.Z == z) return slot.Column ? Table[at] : NOWHERE;
    }
    Table[at] = int32_t(Slots.size());
    ColumnSections* column = Columns->Find(x, z);
    if (column && !(column->HasCells() && column->HasLight())) column = nullptr;
    Slots.push_back({x, z, column, {UNKNOWN, UNKNOWN, UNKNOWN, UNKNOWN}, {}, {}});
    Slots.back().SunEnd.fill(NOT_YET);
    for (int section = 0; section < SECTIONS; ++section) {
      Cells.push_back(column ? column->Cells[section].Data() : nullptr);
      Light.push_back(column ? reinterpret_cast<const uint8_t*>(column->Light[section].Data()) : nullptr);
      Opened.push_back(nullptr);
      Before.emplace_back();
    }
    return column ? Table[at] : NOWHERE;
  }

  std::size_t Hash(int x, int z) const {
    // The mask works as a remainder because the table size is a power of two: it starts at 64 and
    // doubles.
    return (uint32_t(x) * 0x9E3779B1u ^ uint32_t(z) * 0x85EBCA77u) >> 7 & (Table.size() - 1);
  }

  void Rehash() {
    Table.assign(std::max<std::size_t>(64, Table.size() * 2), UNKNOWN);
    for (std::size_t i = 0; i < Slots.size(); ++i) {
      std::size_t at = Hash(Slots[i].X, Slots[i].Z);
      while (Table[at] != UNKNOWN) at = (at + 1) & (Table.size() - 1);
      Table[at] = int32_t(i);
    }
  }

  BlockData Cell(Place place) const { return Cells[place >> 12][place & 4095]; }

  template <bool Sky>
  static constexpr int SHIFT = Sky ? 4 : 0;
  template <bool Sky>
  int Level(Place place) const {
    // Sky light is in the upper four bits and block light in the lower: 0xA7 is sky 10, block 7.
    return Light[place >> 12][place & 4095] >> SHIFT<Sky> & 15;
  }
  template <bool Sky>
  void SetLevel(Place place, int level) {
    uint8_t* opened = Opened[place >> 12];
    if (!opened) [[unlikely]]
      opened = OpenForWriting(place >> 12);
    uint8_t& light = opened[place & 4095];
    // Keeps the other kind of light: setting sky level 3 in 0xA7 gives 0x37.
    light = uint8_t((light & 15 << (4 - SHIFT<Sky>)) | level << SHIFT<Sky>);
  }

  // Called on the first write to a section. The copy in Before must be taken ahead of Writable(),
  // as Report() needs the old light. Light is pointed at the same bytes as Opened, so that later
  // reads see what is written.
  uint8_t* OpenForWriting(uint32_t section) {
    SectionLight& live = Slots[section / SECTIONS].Column->Light[section % SECTIONS];
    Before[section] = live;
    Written.push_back(section);
    Light[section] = Opened[section] = reinterpret_cast<uint8_t*>(live.Writable());
    return Opened[section];
  }

  // How much a cell takes from the light that enters it.
  template <bool Sky>
  static int Takes(const BlockTraits& traits) {
    if (!traits.Has(BlockTraits::PassesLight)) return CLOSED;
    return std::min<int>(Sky ? traits.SkyLightReduction : traits.BlockLightReduction, MAX_LIGHT_LOSS);
  }
  template <bool Sky>
  int Takes(Place place) const {
    return Takes<Sky>(Traits[Cell(place)]);
  }

  // Whether all six neighbours lie in the same section.
  static bool IsInside(Place place) {
    // Bits 1 to 14 are set, so a coordinate of 0 or 15 shifts a zero into the lowest bit and makes
    // the result false.
    constexpr uint32_t INNER = 0x7FFE;
    return INNER >> (place & 15) & INNER >> (place >> 4 & 15) & INNER >> (place >> 8 & 15) & 1;
  }

  // The six neighbours. Where there is none, a cell is its own neighbour, which never has news for itself.
  struct Neighbours {
    Place At[6];
  };
  QEL_INLINE Neighbours Around(Place place) {
    Place x = place & 0xF0, z = place & 0x0F, y = place & 0x7F00;
    return {{y ? place - 256 : place, y != 0x7F00 ? place + 256 : place, x ? place - 16 : Across(place, 0),
             x != 0xF0 ? place + 16 : Across(place, 1), z ? place - 1 : Across(place, 2),
             z != 0x0F ? place + 1 : Across(place, 3)}};
  }
  [[gnu::noinline]] Place Across(Place place, int side) {
    std::size_t slot = place >> 15;
    // A reference to the slot must not be held here, because Find() may move Slots. Hence it is
    // indexed anew after the call.
    int32_t next = Slots[slot].Next[std::size_t(side)];
    if (next == UNKNOWN) {
      next = Find(Slots[slot].X + (side == 1) - (side == 0), Slots[slot].Z + (side == 3) - (side == 2));
      Slots[slot].Next[std::size_t(side)] = next;
    }
    // The xor swaps the two ends of the axis: going west from x = 0 arrives at x = 15 of the next
    // column, with y and z unchanged.
    return next == NOWHERE ? place : Place(next) << 15 | ((place & 0x7FFF) ^ (side < 2 ? 0xF0 : 0x0F));
  }

  // The direct daylight of a cell, as the cells stand now.
  int Sun(Place place) {
    // The two bounds are worked out once per cell column and kept until Forget(). With open cells
    // down to y = 80, one at 79 that takes 1 and a closed one at 78, SunFull is 80 and SunEnd is
    // 79. So 80 and above give 15, 79 gives 14, and 78 and below give 0.
    Slot& slot = Slots[place >> 15];
    int column = place & 0xFF, y = place >> 8 & 127;
    uint8_t &full = slot.SunFull[std::size_t(column)], &end = slot.SunEnd[std::size_t(column)];
    Place top = place & ~Place(0x7F00);
    if (end == NOT_YET) {
      int level = BRIGHT, at = COLUMN_HEIGHT - 1;
      for (full = 0; at >= 0 && level > 0; --at) {
        // A section of one kind that takes nothing is skipped whole: 15 here and 1 by the loop, so
        // 127 goes to 111.
        if ((at & 15) == 15 && level == BRIGHT && slot.Column->Cells[std::size_t(at >> 4)].IsUniform() &&
            Takes<true>(top | Place(at) << 8) == 0) {
          at -= 15;
          continue;
        }
        int takes = Takes<true>(top | Place(at) << 8);
        if (takes && level == BRIGHT) full = uint8_t(at + 1);
        level -= takes;
      }
      // The loop has already stepped past the cell that used up the light, so at + 2 is the one
      // above it. If light is left at the bottom, no cell is below the end.
      end = uint8_t(level > 0 ? 0 : at + 2);
    }
    if (y >= full) return BRIGHT;
    if (y < end) return 0;
    int level = BRIGHT;
    for (int at = full - 1; at >= y; --at) level -= Takes<true>(top | Place(at) << 8);
    return std::max(level, 0);
  }

  // Makes a cell dark, and notes it for Spread().
  template <bool Sky>
  void Darken(Place place) {
    // The old level has to be read before it is cleared, since Spread() judges the neighbours by
    // it. A level of 0 is noted as well: for a cell that has just been opened, the lit neighbours
    // are then above the limit and shine into it.
    Dark.Add({place, Level<Sky>(place)});
    SetLevel<Sky>(place, 0);
  }

  template <bool Sky>
  void Spread(int step) {
    // Works in two phases. First the darkness runs outwards from the noted cells and collects
    // light that has another origin, then that light and the sources flow back. Light must not
    // flow earlier, or it could come from cells that are still to go dark.
    const size_t changed = Dark.Count;  // the own light of these cells is in Sources already
    size_t dark = changed;              // a local variable, or the compiler would reload it after each write of light
    for (size_t i = 0; i < dark; ++i) {
      // Makes room for six neighbours in advance, as meet() adds entries without a check. The
      // pointer is taken after this, since resizing may move the data.
      if (Dark.Entries.size() < dark + 6) Dark.Entries.resize(Dark.Entries.size() * 2);
      Entry* const darkened = Dark.Entries.data();
      const Entry from = darkened[i];
      if (i >= changed) {
        // A cell that goes dark on the way may shine itself or stand in daylight, so its own light
        // is put back in the second phase.
        if (int own = Sky ? Sun(from.At()) : Traits[Cell(from.At())].LightLevel) Sources.push_back({from.At(), own});
      }
      const int below = from.Level() - step;  // light that came through this cell is no brighter than that
      auto meet = [&](Place next, uint8_t & light) __attribute__((always_inline)) {
        const int lit = light >> SHIFT<Sky> & 15;
        if (!lit) return;
        // Too bright to have come through this cell. With a step of 1 and an old level of 10, a
        // neighbour at 9 goes dark, while one at 10 stays and shines back later.
        if (lit > below) return Bright[size_t(lit)].push_back(next);
        light = uint8_t(light & 15 << (4 - SHIFT<Sky>));
        darkened[dark++] = Entry(next, lit);
      };
      if (IsInside(from.At())) {
        // Opened cannot be null here: the cell was set to 0 before it was queued, which opened its
        // section.
        uint8_t* const light = Opened[from.At() >> 12] + (from.At() & 4095);
        meet(from.At() - 256, light[-256]), meet(from.At() + 256, light[256]);
        meet(from.At() - 16, light[-16]), meet(from.At() + 16, light[16]);
        meet(from.At() - 1, light[-1]), meet(from.At() + 1, light[1]);
        continue;
      }
      const Neighbours around = Around(from.At());  // may load new columns into Slots
      // Taken after Around(), which may enlarge Opened. OpenForWriting() changes entries but not
      // the size, so the pointer lasts through the loop.
      uint8_t* const* const opened = Opened.data();
      for (Place next : around.At) {
        uint8_t* light = opened[next >> 12];
        if (!light) [[unlikely]]
          light = OpenForWriting(next >> 12);
        meet(next, light[next & 4095]);
      }
    }
    Dark.Count = 0;
    for (Entry source : Sources) {
      // The same cell may be in the list more than once; a source no brighter than the stored
      // level adds nothing.
      if (source.Level() <= Level<Sky>(source.At())) continue;
      SetLevel<Sky>(source.At(), source.Level());
      Bright[std::size_t(source.Level())].push_back(source.At());
    }
    Sources.clear();
    // From bright to dark, with a step of at least 1, a cell passes light to lower levels only. So
    // the list being walked does not grow, and its cells cannot become brighter any more.
    for (int level = BRIGHT; level > 0; --level) {
      std::vector<Place>& places = Bright[std::size_t(level)];
      for (std::size_t i = 0; i < places.size(); ++i) {
        // The cell went dark or became brighter after it was noted. In the latter case it is also
        // in the list of its new level.
        if (Level<Sky>(places[i]) != level) continue;
        const Place place = places[i];
        auto meet = [&](Place next, int light) __attribute__((always_inline)) {
          const int lit = light >> SHIFT<Sky> & 15;
          // Leaves before the kind of the cell is looked up, if even a cell that takes nothing
          // would not become brighter.
          if (lit + step >= level) return;
          // Level 12 with a step of 1 and a loss of 1 arrives as 10. For a closed cell the result
          // is negative and fails the next test.
          const int now = level - step - Takes<Sky>(next);
          if (now <= lit) return;
          SetLevel<Sky>(next, now);
          Bright[std::size_t(now)].push_back(next);
        };
        if (IsInside(place)) {
          const uint8_t* const light = Light[place >> 12] + (place & 4095);
          // Read together before the first write, because SetLevel() may open the section and
          // replace the array behind `light`.
          const int around[] = {light[-256], light[256], light[-16], light[16], light[-1], light[1]};
          meet(place - 256, around[0]), meet(place + 256, around[1]);
          meet(place - 16, around[2]), meet(place + 16, around[3]);
          meet(place - 1, around[4]), meet(place + 1, around[5]);
        } else {
          for (Place next : Around(place).At) meet(next, Light[next >> 12][next & 4095]);
        }
      }
      places.clear();
    }
  }

  void BlockLight(int step) {
    // The cells already hold the new blocks; the old one is known from the change alone.
    for (const LightChange& change : Changes) {
      int32_t slot = Find(change.X >> 4, change.Z >> 4);
      if (slot == NOWHERE) continue;
      Place place = Place(slot) << 15 | Place(CellIndex(change.X & 15, change.Y, change.Z & 15));
      const BlockTraits &old = Traits[change.Old], &now = Traits[Cell(place)];
      // A change that neither shines nor absorbs differently leaves block light as it is.
      if (old.LightLevel == now.LightLevel && Takes<false>(old) == Takes<false>(now)) continue;
      Darken<false>(place);
      if (now.LightLevel) Sources.push_back({place, now.LightLevel});
    }
    if (Dark.Count) Spread<false>(step);
  }

  void SkyLight(int step) {
    // Relies on the order made in Run(): changes of one cell column are adjacent, the highest
    // first.
    for (std::size_t begin = 0, end; begin < Changes.size(); begin = end) {
      const LightChange& first = Changes[begin];
      for (end = begin + 1; end < Changes.size() && Changes[end].X == first.X && Changes[end].Z == first.Z;) ++end;
      int32_t slot = Find(first.X >> 4, first.Z >> 4);
      if (slot == NOWHERE) continue;
      Place top = Place(slot) << 15 | Place(PlaneIndex(first.X & 15, first.Z & 15));
      // Goes down from the highest change, with the old and the new daylight side by side until both agree again.
      int was = first.Y < COLUMN_HEIGHT - 1 ? Sun(top | Place(first.Y + 1) << 8) : BRIGHT, is = was;
      std::size_t next = begin;
      for (int y = first.Y; y >= 0 && (next < end || was != is); --y) {
        Place place = top | Place(y) << 8;
        int takes = Takes<true>(place), took = takes;
        if (next < end && Changes[next].Y == y) {
          // Of several changes to one cell the first counts, as it holds the oldest block; the
          // stable sort keeps their order.
          took = Takes<true>(Traits[Changes[next].Old]);
          while (next < end && Changes[next].Y == y) ++next;
        }
        was = std::max(was - took, 0);
        is = std::max(is - takes, 0);
        bool stale = was > is || takes != took;
        if (stale) Darken<true>(place);
        // Where daylight has only grown, the cell is raised without going dark first. That is why
        // Sources can be filled while Dark is empty.
        if (is > was || (stale && is > 0)) Sources.push_back({place, is});
      }
    }
    if (Dark.Count || !Sources.empty()) Spread<true>(step);
  }

  void Report() {
    Touched.assign(Slots.size() * SECTIONS, 0);
    std::size_t known = Written.size();
    for (std::size_t i = 0; i < known; ++i) {
      uint32_t section = Written[i];
      const int columnX = Slots[section / SECTIONS].X, columnZ = Slots[section / SECTIONS].Z;
      SectionLight& now = Slots[section / SECTIONS].Column->Light[section % SECTIONS];
      // A bit for each section in the block of 3 by 3 by 3 around this one: x + 3 * z + 9 * y,
      // each from 0 to 2, with 13 for the section itself.
      uint32_t around = ChangedAround(Before[section], now);
      if (!around) now = Before[section];  // nothing has changed: goes back to the shared array
      for (; around; around &= around - 1) {
        int side = std::countr_zero(around), y = int(section % SECTIONS) + side / 9 - 1;
        if (y < 0 || y >= SECTIONS) continue;
        int32_t other = Find(columnX + side % 3 - 1, columnZ + side / 3 % 3 - 1);
        if (other == NOWHERE) continue;
        // Find() may have added a column that the flood never met.
        Touched.resize(Slots.size() * SECTIONS);
        uint32_t& touched = Touched[std::size_t(other) * SECTIONS + std::size_t(y)];
        if (touched) continue;
        touched = 1;
        Columns->Changed(Slots[std::size_t(other)].X, Slots[std::size_t(other)].Z, y);
      }
    }
  }

  void Forget() {
    Slots.clear();
    // Has to go with Slots.clear(), since the entries are indices into Slots. The table keeps its
    // size for the next run.
    std::fill(Table.begin(), Table.end(), UNKNOWN);
    Cells.clear();
    Light.clear();
    Opened.clear();
    Before.clear();
    Written.clear();
  }
};

LightFlood::LightFlood() : _impl(std::make_unique<Impl>()) {}
LightFlood::~LightFlood() = default;

void LightFlood::Run(std::span<const LightChange> changes, ILightColumns& columns, BlockTraitsView traits,
                     const LightRules& rules) {
  // If there is a wide build, it does the whole run and nothing below is executed.
  if (const WideBuild* wide = Wide()) return (this->*wide->RunFlood)(changes, columns, traits, rules);
  Impl& impl = *_impl;
  impl.Columns = &columns;
  impl.Traits = traits;
  impl.Changes.clear();
  for (const LightChange& change : changes) {
    // Y becomes part of a cell index without a further check, so heights outside the column are
    // dropped here.
    if (change.Y >= 0 && change.Y < COLUMN_HEIGHT) impl.Changes.push_back(change);
  }
  if (impl.Changes.size() > 1) {
    std::stable_sort(impl.Changes.begin(), impl.Changes.end(), [](const LightChange& a, const LightChange& b) {
      return a.X != b.X ? a.X < b.X : a.Z != b.Z ? a.Z < b.Z : a.Y > b.Y;
    });
  }
  // The minimum of 1 makes levels fall from cell to cell, which the order of lists in Spread()
  // depends on.
  impl.BlockLight(std::max<int>(rules.BlockStep, 1));
  if (rules.HasSky) impl.SkyLight(std::max<int>(rules.SkyStep, 1));
  impl.Report();
  impl.Forget();
}

uint32_t ChangedAround(const SectionLight& before, const SectionLight& now) {
  if (before.Same(now)) return 0;
  // Differences along z, by whether they lie at the low end, inside or at the high end of y and of x.
  using Row = uint64_t __attribute__((vector_size(16)));
  Row differ[3][3] = {};
  for (int y = 0; y < 16; ++y) {
    Row* layer = differ[y == 0 ? 0 : y == 15 ? 2 : 1];
    const LightData *a = before.Data() + y * 256, *b = now.Data() + y * 256;
    auto row = [&](int x) {
      Row left, right;
      std::memcpy(&left, a + x * 16, 16);
      std::memcpy(&right, b + x * 16, 16);
      return left ^ right;
    };
    layer[0] |= row(0);
    Row inside = {};
    for (int x = 1; x < 15; ++x) inside |= row(x);
    layer[1] |= inside;
    layer[2] |= row(15);
  }
  uint32_t around = 0;
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 3; ++x) {
      const uint64_t low = differ[y][x][0], high = differ[y][x][1];
      if (!(low | high)) continue;
      // A cell touches the section itself and, at an end, what lies beyond.
      const uint32_t sides = 2u | 1u << x;
      // The lowest byte is z = 0 and the highest z = 15. If only the cell x = 0, y = 5, z = 7
      // differs, sides is 3, plane is 24 and the result has bits 12 and 13: the western neighbour
      // and the section itself.
      const uint32_t plane = sides << 3 | (low & 0xFF ? sides : 0) | (high >> 56 ? sides << 6 : 0);
      around |= plane << 9 | plane << y * 9;
    }
  }
  return around;
}

}  // namespace Qel::Native
