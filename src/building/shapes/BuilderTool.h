// Writes a prepared building into one column, with fences and paths around it, below all rules of placing: nothing
// falls or is announced. What needs contents gets them. Places are those inside the column. Main thread.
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

  // Sets it into the middle of the column, its lowest layer at `height`. `onComplete` is told once.
  void ProccessBuilingBlocks(const Building& data, Chunk* chunk, int height,
                             std::function<void(BuildResult)> onComplete);
  Engine::Event<BuildResult> OnBuildFinished;  // of every building

  // Clears what is above `startHeight`, and closes the holes in that layer and the two below it.
  static void AlignArea(Chunk& chunk, int startHeight, int endHeight, BlockData groundBlock);
  static void BuildFence(Chunk& chunk, int y, int minX, int minZ, int maxX, int maxZ, bool withGates);
  static void BuildWay(Chunk& chunk, Vector3i start, KitloCore::Direction dir, int width, BlockData wayBlock);

  // --- Fences: the sides on which others stand, which then reach back. `additionalInteracts`: only those that could
  // carry a fence by themselves.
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
  static bool TryToSetBed(const Chunk& chunk, Vector3i place, BlockData half);  // true: the other one lies there, too
  void BuildFinished(BuildResult result);
  static void UpdateNeighbor(Chunk& chunk, Vector3i neighbor, KitloCore::Direction back);

  IServiceLocator& _container;
  std::function<void(BuildResult)> _buildFinished;
  [[maybe_unused]] static constexpr int _maxDepth = 1;  // how far a building reaches below its ground
};

}  // namespace Qel::Quarvo
