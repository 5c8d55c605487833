// The places that players have marked, by dimension, and that of the last death. They belong to the world's record.
// A guest sees those of his host; his own are kept in a file on his device. Main thread.
#pragma once

#include <filesystem>
#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "shell/records/PositionMarker.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PositionMarkerManager {
 public:
  static constexpr int MaxUserMarkers = 15, MaxMarkers = 16;  // of one dimension; the last one marks the death
  static constexpr DimensionType Dimensions[] = {DimensionType::Upper, DimensionType::Nether};
  using MarkerPtr = std::shared_ptr<PositionMarker>;
  using MarkerList = std::vector<MarkerPtr>;

  explicit PositionMarkerManager(IServiceLocator& container);
  static MarkerList& LoadMarkers(IServiceLocator& container, DimensionType dimension);  // of the world's record

  Engine::Event<DimensionType, int> MarkersCollectionUpdated;  // how many there are now
  Engine::Event<DimensionType, const MarkerPtr&> MarkerAdded, MarkerRemoved, MarkerChanged;

  const MarkerList& Markers(DimensionType dimension) const { return List(dimension); }  // that of the death first
  const MarkerPtr& Get(DimensionType dimension, int index) const { return Markers(dimension).at(size_t(index)); }
  int Count(DimensionType dimension, bool onlyUserMarkers) const;
  bool Add(DimensionType dimension, const MarkerPtr& marker);     // false: there are too many
  void Update(DimensionType dimension, const MarkerPtr& marker);  // tells that it was edited
  bool TryRemove(DimensionType dimension, const MarkerPtr& marker);
  void CreateOrUpdateDeathMarker(DimensionType dimension, Vector3i deathPosition);

 private:
  MarkerList& List(DimensionType dimension) const { return LoadMarkers(_container, dimension); }
  void LoadOwn();
  void SaveOwn() const;

  IServiceLocator& _container;
  std::filesystem::path _ownFile;  // empty: not a guest
  std::vector<MarkerPtr> _own;     // a guest's; they lie in the lists, too
};

}  // namespace Qel::Quarvo
