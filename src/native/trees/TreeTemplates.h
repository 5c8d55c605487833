// The hand-made trees that forests are planted with and saplings grow into. Built once, read by all threads.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Qel::Native {

enum class TreeKind : uint8_t { Standard, Birch, DarkOak, Spruce, Savanna, Jungle };
inline constexpr int TREE_KINDS = 6;

// The variant of a kind's wood and leaves.
constexpr uint8_t TreeDecor(TreeKind kind) {
  constexpr uint8_t DECORS[TREE_KINDS] = {0, 2, 5, 1, 4, 3};
  return DECORS[int(kind)];
}

enum class TreeCell : uint8_t { Air, Wood, Leaves, Vine };  // Vine: one may hang from here

struct TreeTemplate {
  struct Part {
    int8_t X, Y, Z;  // from the trunk's first cell
    TreeCell Cell;
  };

  int SizeX = 0, SizeY = 0, SizeZ = 0;
  int TrunkX = 0, TrunkZ = 0;   // the first wood of the lowest layer
  bool Turns = false;           // may be turned before it is planted
  std::vector<TreeCell> Cells;  // z fastest, then y, then x
  std::vector<Part> Parts;      // all but air, in the order of Cells

  TreeCell At(int x, int y, int z) const {
    bool inside = x >= 0 && x < SizeX && y >= 0 && y < SizeY && z >= 0 && z < SizeZ;
    return inside ? Cells[std::size_t((x * SizeY + y) * SizeZ + z)] : TreeCell::Air;
  }
};

std::span<const TreeTemplate> TreeTemplates(TreeKind kind);

// A tree after that many quarter turns.
const TreeTemplate& TurnedTree(TreeKind kind, int index, int turns);

}  // namespace Qel::Native
