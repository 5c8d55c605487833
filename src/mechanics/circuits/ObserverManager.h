// What observers look at: a change there makes them send a short pulse. Main thread.
#pragma once

#include <unordered_map>

#include "kitlo/math/Vector3iD.h"
#include "mechanics/tiles/CactusManager.h"

namespace Qel::Quarvo {

class Chunk;

class ObserverManager final : public BaseBlockChangeMonitoringManager {
 public:
  explicit ObserverManager(IServiceLocator& container);

  // Adds an observer that is new, or has come with its column.
  void DeserializeObserver(DimensionType dimension, KitloCore::Direction direction, Vector3i position);
  static Vector3i ObservingPoint(BlockData observer, Vector3i position);

 protected:
  void OnBlockChanged(const BlockChangedData& changes) override;

 private:
  void Remove(DimensionType dimension, Vector3i position);
  void OnColumnLeaves(Chunk& chunk);

  std::unordered_map<KitloCore::Vector3iD, Vector3i> _points;          // the cell that each observer looks at
  std::unordered_multimap<KitloCore::Vector3iD, Vector3i> _observers;  // by the cell that they look at
  Core::Subscriptions _leaving;
};

}  // namespace Qel::Quarvo
