#pragma once

#include <algorithm>
#include <array>
#include <cassert>

#include "native/Section.h"

namespace Qel::Native {

// The cells of one column, written in place. Sections are uniform air until something is put there.
class Canvas {
 public:
  explicit Canvas(std::array<SectionCells, SECTIONS>& out) : _out(out) { out.fill(SectionCells::Uniform(BlockData())); }

  struct Keep {};
  Canvas(std::array<SectionCells, SECTIONS>& out, Keep) : _out(out) {  // keeps the blocks that are there already
    for (int i = 0; i < SECTIONS; ++i)
      if (SectionCells& cells = out[std::size_t(i)]; !cells.IsUniform() || cells[0].Bits())
        _sections[i] = cells.Writable();
  }

  // Opens a section whose contents are undefined: the caller writes all of it.
  BlockData* Open(int section) {
    _out[std::size_t(section)] = SectionCells::New();
    return _sections[section] = _out[std::size_t(section)].Writable();
  }

  BlockData Get(int x, int y, int z) const {
    const BlockData* section = _sections[SectionOf(x, y, z)];
    return section ? section[CellIndex(x, y, z) & 4095] : BlockData();
  }
  void Put(int x, int y, int z, BlockData block) {
    BlockData* section = _sections[SectionOf(x, y, z)];
    if (!section) section = Open(y >> 4), std::fill_n(section, SECTION_CELLS, BlockData());
    section[CellIndex(x, y, z) & 4095] = block;
  }
  bool Is(int x, int y, int z, KitloCore::ItemId id) const { return Get(x, y, z).ItemId() == id; }
  bool IsAir(int x, int y, int z) const { return Is(x, y, z, KitloCore::ItemId::Air); }

  int Top(int x, int z) const {  // the highest cell that is not air
    int y = COLUMN_HEIGHT - 1;
    while (y > 0 && IsAir(x, y, z)) y -= _sections[y >> 4] ? 1 : (y & 15) + 1;
    return y;
  }

 private:
  static int SectionOf(int x, int y, int z) {
    assert(unsigned(x | z) < 16 && unsigned(y) < COLUMN_HEIGHT);
    return y >> 4;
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

}  // namespace Qel::Native
