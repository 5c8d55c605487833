#include "mechanics/markers/PositionMarkerManager.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

PositionMarkerManager::MarkerList& PositionMarkerManager::LoadMarkers(IServiceLocator& container,
                                                                      DimensionType dimension) {
  return container.GameData()->WorldData.Markers[int(dimension)];  // a list that was missing is saved from now on
}

int PositionMarkerManager::Count(DimensionType dimension, bool onlyUserMarkers) const {
  return int(std::ranges::count_if(List(dimension), [&](const MarkerPtr& marker) {
    return !onlyUserMarkers || marker->MarkerType == PositionMarkerType::User;
  }));
}

bool PositionMarkerManager::Add(DimensionType dimension, const MarkerPtr& marker) {
  MarkerList& markers = List(dimension);
  if (marker->MarkerType == PositionMarkerType::Death) {
    markers.insert(markers.begin(), marker);
  } else if (Count(dimension, true) >= MaxUserMarkers) {
    Core::DebugQel::LogError(FillText("More than {0} markers added!", {MaxUserMarkers}));
    return false;
  } else {
    markers.push_back(marker);
  }
  MarkersCollectionUpdated.Raise(dimension, int(markers.size()));
  MarkerAdded.Raise(dimension, marker);
  return true;
}

void PositionMarkerManager::Update(DimensionType dimension, const MarkerPtr& marker) {
  MarkersCollectionUpdated.Raise(dimension, int(List(dimension).size()));
  MarkerChanged.Raise(dimension, marker);
}

bool PositionMarkerManager::TryRemove(DimensionType dimension, const MarkerPtr& marker) {
  if (marker->MarkerType != PositionMarkerType::User) return false;
  const MarkerPtr removed = marker;  // a copy, as `marker` may lie in the list
  MarkerList& markers = List(dimension);
  if (std::erase(markers, removed) == 0) return false;
  MarkersCollectionUpdated.Raise(dimension, int(markers.size()));
  MarkerRemoved.Raise(dimension, removed);
  return true;
}

void PositionMarkerManager::CreateOrUpdateDeathMarker(DimensionType dimension, Vector3i deathPosition) {
  const std::string name = _container.LocalizationController()->GetDescription(UIElement::DeathMarkerDefaultName);
  for (const DimensionType where : Dimensions) {
    MarkerList& markers = List(where);
    const auto found = std::ranges::find(markers, PositionMarkerType::Death,
                                         [](const MarkerPtr& marker) { return marker->MarkerType; });
    if (found == markers.end()) continue;
    if (where == dimension) {
      const MarkerPtr marker = *found;
      marker->UpdateName(name);
      marker->UpdateCoordinate(deathPosition);
      return MarkerChanged.Raise(dimension, marker);
    }
    markers.erase(found);
    break;
  }
  Add(dimension, std::make_shared<PositionMarker>(PositionMarker{.Name = name,
                                                                 .Color = {1, 0, 0, 1},
                                                                 .Position = deathPosition,
                                                                 .Dimension = dimension,
                                                                 .MustBeShown = true,
                                                                 .MarkerType = PositionMarkerType::Death}));
}

}  // namespace Qel::Quarvo
