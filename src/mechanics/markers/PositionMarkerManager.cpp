/*
 * Changes the lists of marked places that lie in the world's record and tells listeners about it.
 * A guest's own markers lie in the same lists as those of the host, and _own remembers which they
 * are, so that SaveOwn writes just these to his file. Add, Update and TryRemove save first and
 * raise their events afterwards, so listeners find the file up to date. The death marker takes a
 * path of its own: it stands at the front, is exempt from the limit and does not enter _own.
 */
#include "mechanics/markers/PositionMarkerManager.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/records/WorldSerializer.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

// Answers with a reference into the record, so what is done to the list is done to the record
// itself.
PositionMarkerManager::MarkerList& PositionMarkerManager::LoadMarkers(IServiceLocator& container,
                                                                      DimensionType dimension) {
  return container.GameData()->WorldData.Markers[int(dimension)];  // a list that was missing is saved from now on
}

PositionMarkerManager::PositionMarkerManager(IServiceLocator& container) : _container(container) {
  // Without this rule _ownFile stays empty, which is how SaveOwn knows that there is nothing to
  // write.
  if (!RulesOf(container).KeepsWhatHostForgets) return;
  const GameData& game = *container.GameData();
  _ownFile = PathHelper::FriendsWorldMarkersPath(game.WorldData.RandomSeed, game.HostsWorldId);
  LoadOwn();
}

void PositionMarkerManager::LoadOwn() {
  const auto bytes = Engine::Files::Read(_ownFile);
  if (!bytes) return;
  try {
    // Read into a separate record first: if the bytes are broken and the reader throws, no half of
    // them has reached the lists.
    WorldData kept;
    ByteReader in({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()});
    WorldSerializer::ReadMarkers(in, kept);
    for (const DimensionType dimension : Dimensions)
      for (const MarkerPtr& marker : kept.Markers[int(dimension)]) {
        // Both lists share one object. SaveOwn compares pointers, so a copy would not be
        // recognised as the guest's.
        List(dimension).push_back(marker);
        _own.push_back(marker);
      }
  } catch (const std::exception& error) {
    // Moved aside, as the next SaveOwn would otherwise write over it.
    Engine::Files::Move(_ownFile, _ownFile.string() + ".error");
    Core::DebugQel::LogWarning("The places marked in a friend's world: " + std::string(error.what()));
  }
}

void PositionMarkerManager::SaveOwn() const {
  if (_ownFile.empty()) return;
  // Collected from the lists and not from _own alone: this keeps their order and leaves out a
  // marker that was removed, even if _own still holds it.
  WorldData kept;
  for (const DimensionType dimension : Dimensions)
    for (const MarkerPtr& marker : List(dimension))
      if (std::ranges::count(_own, marker)) kept.Markers[int(dimension)].push_back(marker);
  ByteWriter out;
  WorldSerializer::WriteMarkers(out, kept);
  const std::vector<uint8_t> bytes = out.Take();
  Engine::Files::CreateFolder(_ownFile.parent_path());
  Engine::Files::Write(_ownFile, std::as_bytes(std::span(bytes)));
}

int PositionMarkerManager::Count(DimensionType dimension, bool onlyUserMarkers) const {
  return int(std::ranges::count_if(List(dimension), [&](const MarkerPtr& marker) {
    return !onlyUserMarkers || marker->MarkerType == PositionMarkerType::User;
  }));
}

// The limit counts user markers of this dimension: with 14 there is room for one more, with 15 the
// next is refused and nothing is raised. A death marker goes in regardless.
bool PositionMarkerManager::Add(DimensionType dimension, const MarkerPtr& marker) {
  MarkerList& markers = List(dimension);
  if (marker->MarkerType == PositionMarkerType::Death) {
    markers.insert(markers.begin(), marker);
  } else if (Count(dimension, true) >= MaxUserMarkers) {
    Core::DebugQel::LogError(FillText("More than {0} markers added!", {MaxUserMarkers}));
    return false;
  } else {
    markers.push_back(marker);
    _own.push_back(marker);
    SaveOwn();
  }
  MarkersCollectionUpdated.Raise(dimension, int(markers.size()));
  MarkerAdded.Raise(dimension, marker);
  return true;
}

// The caller has already edited the shared marker; this saves it and spreads the news.
void PositionMarkerManager::Update(DimensionType dimension, const MarkerPtr& marker) {
  SaveOwn();
  MarkersCollectionUpdated.Raise(dimension, int(List(dimension).size()));
  MarkerChanged.Raise(dimension, marker);
}

bool PositionMarkerManager::TryRemove(DimensionType dimension, const MarkerPtr& marker) {
  if (marker->MarkerType != PositionMarkerType::User) return false;
  const MarkerPtr removed = marker;  // a copy, as `marker` may lie in the list
  MarkerList& markers = List(dimension);
  // A marker that is not in this dimension's list changes nothing and raises no event.
  if (std::erase(markers, removed) == 0) return false;
  SaveOwn();
  MarkersCollectionUpdated.Raise(dimension, int(markers.size()));
  MarkerRemoved.Raise(dimension, removed);
  return true;
}

void PositionMarkerManager::CreateOrUpdateDeathMarker(DimensionType dimension, Vector3i deathPosition) {
  const std::string name = _container.LocalizationController()->GetDescription(UIElement::DeathMarkerDefaultName);
  // Looks for the old death marker in each dimension, so that one remains at most. In the same
  // dimension it is edited in place. After a death in Upper and then one in Nether, it is erased
  // from Upper and a new one is added to Nether.
  for (const DimensionType where : Dimensions) {
    MarkerList& markers = List(where);
    const auto found = std::ranges::find(markers, PositionMarkerType::Death,
                                         [](const MarkerPtr& marker) { return marker->MarkerType; });
    if (found == markers.end()) continue;
    if (where == dimension) {
      // A copy of the pointer keeps the marker alive even if a listener changes the list.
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
