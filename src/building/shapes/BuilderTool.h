// Writes a prepared building into one column, with fences and paths around it, below all rules of placing: nothing
// falls, joins or is announced. What needs contents gets them. Main thread.
#pragma once

#include <functional>
#include <vector>

#include "kitlo/enums/Direction.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class Chunk;
class IServiceLocator;

enum class BuildResult {
  ExeptionFromBuild,
  PositionNotFound,
  ExeptionFromPositionFinding,
  GivenChunkIsNull,
  GivenDataIsNull,
  SuccessfulyBuilded
};

class BuilderTool {
 public:
  using Building = std::vector<std::vector<std::vector<BlockData>>>;  // [x][y][z], at most 16 wide and deep

  explicit BuilderTool(IServiceLocator& container) : _container(container) {}

  // Sets it into the middle of the column, its lowest layer at `height`.
  void ProccessBuilingBlocks(const Building& data, Chunk* chunk, int height,
                             const std::function<void(BuildResult)>& onComplete);

  // --- Places are those inside the column.
  // Clears what is above `startHeight`, and fills the two layers below it.
  static void AlignArea(Chunk& chunk, int startHeight, int endHeight, BlockData groundBlock);
  static void BuildFence(Chunk& chunk, int y, int minX, int minZ, int maxX, int maxZ, bool withGates);
  static void BuildWay(Chunk& chunk, Vector3i start, KitloCore::Direction dir, int width, BlockData wayBlock);

 private:
  bool RegisterAndSet(Chunk& chunk, Vector3i place, BlockData block);

  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
