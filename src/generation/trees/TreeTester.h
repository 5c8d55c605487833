// For those who draw new trees: turns and centres a template, joins one of its parts, and prints it. Pure; any thread.
// `./bench trees` shows them.
#pragma once

#include <string>
#include <vector>

#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo::TreeTester {

class TreeBlocks {  // y points up
 public:
  TreeBlocks() = default;
  TreeBlocks(int sizeX, int sizeY, int sizeZ);  // all air

  Vector3i Size() const { return _size; }
  KitloCore::ItemId& At(int x, int y, int z) { return _cells[size_t((x * _size.y + y) * _size.z + z)]; }
  KitloCore::ItemId At(int x, int y, int z) const { return _cells[size_t((x * _size.y + y) * _size.z + z)]; }
  bool IsInside(Vector3i cell) const;
  bool operator==(const TreeBlocks&) const = default;

 private:
  Vector3i _size;
  std::vector<KitloCore::ItemId> _cells;
};

struct TreePart {
  TreeBlocks Blocks;
  Vector3i Offset;  // of its first cell from the trunk
};
TreeBlocks TestTree();  // small and whole
TreePart Footer();      // the foot of a trunk
TreePart Body();        // a trunk seven blocks high
TreePart Header();      // a crown to go on it

TreeBlocks RotateBlocks(const TreeBlocks& blocks, int times);  // quarter turns about the trunk's axis
// The way from the trunk to the first cell. std::invalid_argument: there is no wood in the lowest layer.
Vector3i GetTrunkOffset(const TreeBlocks& part);
int CalculateSize(int length, int offset);     // side of the odd square around the trunk that holds such a row
Vector3i GetDimensions(const TreePart& part);  // of the tree that can hold it
// The part in the middle of a square of `side` cells, with its trunk at the centre.
TreeBlocks GetExpandedBlocks(const TreePart& part, int side);
void ConvertToRotatableTree(TreePart& tree);
TreePart CreateRotatableTree(const TreeBlocks& blocks);              // as GetTrunkOffset
TreeBlocks MergeTree(const TreePart& body, const TreePart& header);  // where both have a block, the header's
std::string PrintBlocksMatrix(const TreeBlocks& blocks);             // as text, "{{{ItemId.Wood,},},}"
// Only those between the two cuts, which are measured from the first and the last cell.
std::string PrintBlocksCutMatrix(const TreeBlocks& blocks, Vector3i cut1, Vector3i cut2);

}  // namespace Qel::Quarvo::TreeTester
