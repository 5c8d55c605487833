// For those who draw new trees: turns and centres a template, joins one of its parts, prints it, and shows it in the
// scene, as in `./bench trees`. Main thread; what is static is pure: any thread.
#pragma once

#include <string>
#include <vector>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"
#include "engine/scene/Template.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class TreeTester final : public Engine::Component {
 public:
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
  static TreeBlocks TestTree();  // small and whole
  static TreePart Footer();      // the foot of a trunk
  static TreePart Body();        // a trunk seven blocks high
  static TreePart Header();      // a crown to go on it

  static TreeBlocks RotateBlocks(const TreeBlocks& blocks, int times);  // quarter turns about the trunk's axis
  // The way from the trunk to the first cell. std::invalid_argument: there is no wood in the lowest layer.
  static Vector3i GetTrunkOffset(const TreeBlocks& part);
  static int CalculateSize(int length, int offset);     // side of the odd square around the trunk that holds such a row
  static Vector3i GetDimensions(const TreePart& part);  // of the tree that can hold it
  static Vector3i UpdateDimensions(Vector3i dimensions, Vector3i partDimensions);  // of the tree that can hold both
  static TreeBlocks CreateAirBlocksMatrix(int maxX, int maxZ, int height) { return {maxX, height, maxZ}; }
  // The part in the middle of a square of `side` cells, with its trunk at the centre.
  static TreeBlocks GetExpandedBlocks(const TreePart& part, int side);
  static void ConvertToRotatableTree(TreePart& tree);
  static TreeBlocks MergeTree(const TreePart& body, const TreePart& header);  // where both have a block, the header's
  static std::string PrintBlocksMatrix(const TreeBlocks& blocks);             // as text, "{{{ItemId.Wood,},},}"
  // Only those between the two cuts, which are measured from the first and the last cell.
  static std::string PrintBlocksCutMatrix(const TreeBlocks& blocks, Vector3i cut1, Vector3i cut2);

  // --- In the scene, from this object's place on. It begins with the test tree, after so many quarter turns.
  explicit TreeTester(Engine::TemplatePtr cube, int rotationTimes = 0)
      : _cube(std::move(cube)), _rotationTimes(rotationTimes) {}

  int FooterHeight = 0, BodyHeight = 0, BodyRepeatCount = 0;  // for experiments: nothing reads them

  void DrawBlocks(const TreeBlocks& blocks, int times);  // the foot of the trunk stands at this object
  void DrawBlocks(const TreeBlocks& blocks, Vector3i offset = {}, int times = 0);
  void DrawBlock(Vector3i position, KitloCore::ItemId id);  // a copy of the cube; where there is air, its outline
  static void DrawAirBlock(Engine::Vec3 position, Engine::Color color = {0, 0, 1});  // in the world, for a minute
  TreePart CreateRotatableTree(const TreeBlocks& blocks);                            // converts, logs and draws it
  // Joins, logs and draws a tree. Its first cell gets a red outline, and the middle of its square a yellow one.
  void MergeAndPrintTreeArrays(const TreePart& body, const TreePart& header);

 protected:
  void OnCreate() override { DrawBlocks(TestTree(), _rotationTimes); }

 private:
  Engine::TemplatePtr _cube;
  int _rotationTimes;
};

}  // namespace Qel::Quarvo
