// The places that players have marked, by dimension, and that of the last death. They belong to the world's record.
// Main thread.
#pragma once

#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "shell/records/PositionMarker.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PositionMarkerManager {
 public:
  static constexpr int MaxUserMarkers = 15, MaxMarkers = 16;  // of one dimension; the last one marks the death
  using MarkerPtr = std::shared_ptr<PositionMarker>;

  explicit PositionMarkerManager(IServiceLocator& container) : _container(container) {}

  Engine::Event<DimensionType, int> MarkersCollectionUpdated;  // how many there are now
  Engine::Event<DimensionType, const MarkerPtr&> MarkerAdded, MarkerRemoved, MarkerChanged;

  const std::vector<MarkerPtr>& Markers(DimensionType dimension) const {
    return List(dimension);
  }  // that of the death first
  const MarkerPtr& Get(DimensionType dimension, int index) const { return Markers(dimension).at(size_t(index)); }
  int Count(DimensionType dimension, bool onlyUserMarkers) const;
  bool Add(DimensionType dimension, const MarkerPtr& marker);     // false: there are too many
  void Update(DimensionType dimension, const MarkerPtr& marker);  // tells that it was edited
  bool TryRemove(DimensionType dimension, const MarkerPtr& marker);
  void CreateOrUpdateDeathMarker(DimensionType dimension, Vector3i deathPosition);

 private:
  std::vector<MarkerPtr>& List(DimensionType dimension) const;

  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
