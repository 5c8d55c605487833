// Writes a prepared building into one column, with fences and paths around it. Ignores the rules for placing blocks:
// nothing falls or is announced. Blocks such as chests get their contents. All places are those inside the column. Main
// thread.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/Event.h"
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

  // Puts the building into the middle of the column, with its lowest layer at `height`. `onComplete` is called once.
  void ProccessBuilingBlocks(const Building& data, Chunk* chunk, int height,
                             std::function<void(BuildResult)> onComplete);
  Engine::Event<BuildResult> OnBuildFinished;  // for every building

  // Removes all blocks above `startHeight`, and fills holes in that layer and the two below it.
  static void AlignArea(Chunk& chunk, int startHeight, int endHeight, BlockData groundBlock);
  static void BuildFence(Chunk& chunk, int y, int minX, int minZ, int maxX, int maxZ, bool withGates);
  static void BuildWay(Chunk& chunk, Vector3i start, KitloCore::Direction dir, int width, BlockData wayBlock);

  // --- Fences. The result tells on which sides other fences stand, which are joined, too. `additionalInteracts`: only
  // fences that could hold another one.
  static uint8_t GetFenceAdditionalData(Chunk& chunk, Vector3i place, bool additionalInteracts);
  static KitloCore::Direction GetGateDirection(Chunk& chunk, Vector3i place, uint8_t& additionalData);
  static bool FenceIsNearFence(ItemId id);
  static bool FenceCanInteractWith(BlockData block);

  // --- Doors, by their variant
  static constexpr bool IsLeftDoorSide(uint8_t decorId) { return (decorId & 7) < 2 || (decorId >> 1 & 3) == 2; }
  static constexpr bool IsDoorClosed(uint8_t decorId) { return !(decorId & 4); }

 private:
  void ProccessBuildings(const Building& data, Chunk& chunk, Vector3i start);
  void RegisterAndSet(Chunk& chunk, Vector3i place, BlockData block);
  static bool TryToSetBed(const Chunk& chunk, Vector3i place, BlockData half);  // true: the other half is there already
  void BuildFinished(BuildResult result);
  static void UpdateNeighbor(Chunk& chunk, Vector3i neighbor, KitloCore::Direction back);

  IServiceLocator& _container;
  std::function<void(BuildResult)> _buildFinished;
  [[maybe_unused]] static constexpr int _maxDepth = 1;  // layers of a building below its ground
};

}  // namespace Qel::Quarvo
