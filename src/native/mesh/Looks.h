// What cells of one value have in common for the mesher. Shared inside this folder.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "native/BlockData.h"
#include "native/MeshTables.h"

namespace Qel::Native {

struct Look {
  // Whole rows of bits, so that what a row of cells is made of is added up for all questions at once.
  // The upper half is for what few sections have: liquids and leaves.
  enum Question { Occludes, Cube, Shape, HidesSame, Water, Lava, Low, Leaves };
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

// The looks of cells by their value. They are kept from section to section, because the same blocks stand everywhere.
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
      // Blocks with more looks than a section ever has are drawn one by one, without merging.
      const bool isRoom = _used < 255;
      Look look = Make(BlockData::FromBits(bits & BYTES), isRoom);
      if (isRoom) ++_used, _slots[at] = {key, look};
      return look;
    }
  }

  const CubeLook& Cube(int number) const { return _cubes[size_t(number)]; }

 private:
  static constexpr uint64_t KNOWN = uint64_t(1) << 63;

  Look Make(BlockData block, bool isRoom);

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

}  // namespace Qel::Native
