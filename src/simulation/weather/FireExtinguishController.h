// Which fires burn in the open, so that rain can put them out: the older, the sooner. Main thread.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "core/signals/Subscriptions.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class BlockChangedData;
class Chunk;
class IServiceLocator;
class WeatherController;
struct BlockDataPosition;

class FireExtinguishController {
 public:
  explicit FireExtinguishController(IServiceLocator& container);

  void AddFireToProcess(const BlockDataPosition& place);  // a fire that is known already keeps its age
  void RemoveFireFromProcess(DimensionType dimension, Vector3i worldPos);
  void OnTick(int64_t tick, const WeatherController& weather);  // while there is weather
  int Count() const { return int(_fires.size()); }

 private:
  void FindFires();  // of columns that have come
  void OnBlockChanged(const BlockChangedData& changes);
  void OnChunkDisposed(Chunk& chunk);

  IServiceLocator& _container;
  std::unordered_map<Vector3i, uint8_t> _fires;  // and their ages when they were noted; the upper world only
  std::unordered_set<Chunk2i> _known;            // columns that were searched
  std::vector<Vector3i> _dying;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
