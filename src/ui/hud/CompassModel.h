// What the compass shows: the 180 degrees before the local player, with his spawn point, the place of his last death,
// the portal, the village of a quest, and the other players. Bound to him when the HUD opens. Main thread.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "kitlo/enums/DimensionType.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/quests/QuestsJournal.h"

namespace Qel::Quarvo {

class CompassPlayerViewer;
class CompassViewer;
class IClientPlayerController;
class INetworkPlayer;
class IServiceLocator;

class CompassModel {
 public:
  CompassModel(CompassViewer& viewer, IServiceLocator& container) : _viewer(viewer), _container(container) {}
  ~CompassModel() { Dispose(); }

  void Init(IClientPlayerController* clientPlayerController);  // does nothing for null or the same player
  void Update();                                               // every frame in which it is seen
  void Activate(bool active);
  void CheckActiveMarks();  // decides which markers are shown; from any thread
  Engine::Event<bool> ShowHideChanged;

  // The place of a marker on the strip, from the middle of its `width`. What lies behind is pinned to the nearer end.
  // `heading`: where he looks, degrees to the right of north.
  static float CalculateMarkerPosition(Engine::Vec3 from, Engine::Vec3 target, double heading, float width);
  static float CalculateScale(float distance);
  static float CalculateAlpha(float distance);

 private:
  void SetCardinalPoints();
  void SetCustomMarkers();
  void SetOnlinePlayers();
  void UpdateMarkersAppearance();  // of the other players; the nearest one's name shows
  void UpdateQuestMarker();
  void CheckActiveMarksInternal();
  void CheckDeathMarker(DimensionType dimension);
  void CheckVisibility(DimensionType dimension);
  void CheckQuests();
  void CheckPlayerViewers();
  float CalculateDistance(Engine::Vec3 position) const;
  float CalculateMarkerPosition(Engine::Vec3 position) const;

  void OnPlayerInited(INetworkPlayer& player);
  void OnPlayerRemoved(INetworkPlayer& player);
  void OnNicknameChanged(INetworkPlayer& player);
  void OnQuestCompleted(const QuestPtr& quest);
  void OnPlayerDied(DamageType cause);
  void DetachPlayerEventsWithPlayer();
  void Dispose();

  CompassViewer& _viewer;
  IServiceLocator& _container;
  IClientPlayerController* _player = nullptr;
  std::vector<Engine::Subscription> _playerEvents, _gameEvents;
  double _currentRotation = 0, _lastRotation = 0;  // degrees
  int _nickShown = -1;                             // player whose name is shown; -1: none
  std::vector<INetworkPlayer*> _onlinePlayers;     // in the order in which they came
  Engine::Vec3 _questPos{0}, _activePortal{0};
  bool _showDeathPosRequired = false;
  KitloCore::DeathData _deathData;
  Vector3i _playerDeathWorldPos;
  bool _isListening = false;
  std::map<const INetworkPlayer*, Core::Subscriptions> _nicknameEvents;
  Core::Subscriptions _subscriptions;
  const std::shared_ptr<char> _life = std::make_shared<char>();
};

}  // namespace Qel::Quarvo
