/*
 * Turns world positions into places on the compass strip and decides which markers are seen. Two
 * paths meet here: events lead to the Check methods, which show or hide markers and store their
 * targets, and Update places them each frame from those stored targets and the player's heading.
 * Init replaces the events of the local player but subscribes to those of the game once. Another
 * player's index in _onlinePlayers is also the index of his marker in the viewer, so both must
 * change together.
 */
#include "ui/hud/CompassModel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/base/Maths.h"
#include "helpers/values/Conversions.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/quests/QuestCondition.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "ui/hud/CompassViewer.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

// Both scales are equal, so at present distance changes just the transparency.
constexpr float MIN_SCALE = 1, MAX_SCALE = 1, MIN_ALPHA = 0.5f, MAX_ALPHA = 1;
constexpr float MIN_DISTANCE = 100, MAX_DISTANCE = 1000;  // blocks
constexpr double SEEN = 180;                              // degrees that the strip shows

// Alpha is 1 up to 100 blocks and 0.5 from 1000 on. At 500 it is 1 - 0.5 * 0.5 = 0.75.
float ByDistance(float distance, float near, float far) {
  if (distance <= MIN_DISTANCE) return near;
  return distance >= MAX_DISTANCE ? far : near - distance / MAX_DISTANCE * (near - far);
}

}  // namespace

float CompassModel::CalculateScale(float distance) { return ByDistance(distance, MAX_SCALE, MIN_SCALE); }
float CompassModel::CalculateAlpha(float distance) { return ByDistance(distance, MAX_ALPHA, MIN_ALPHA); }

float CompassModel::CalculateMarkerPosition(Vec3 from, Vec3 target, double heading, float width) {
  const double x = double(target.x) - double(from.x), z = double(target.z) - double(from.z);
  // atan2 takes x first, so the bearing is 0 along +z and 90 along +x.
  const double bearing = std::atan2(x, z) * 180 / std::numbers::pi;
  // Brings the difference into -180 to 180, so that crossing north does not matter: bearing -10
  // and heading 350 give 0, straight ahead. With bearing 90, heading 45 and a width of 360, 45
  // degrees aside become 90 units. A target exactly behind gives -180 and goes to the left end.
  double aside = std::fmod(bearing - heading + 180, 360);
  aside = (aside < 0 ? aside + 360 : aside) - 180;
  if (std::fabs(aside) < SEEN / 2) return float(aside * double(width) / SEEN);
  return aside < 0 ? -width / 2 : width / 2;
}

float CompassModel::CalculateMarkerPosition(Vec3 position) const {
  return CalculateMarkerPosition(_player->TrPosition(), position, _currentRotation, _viewer.Width());
}

float CompassModel::CalculateDistance(Vec3 position) const {
  // Height is ignored, as the compass shows directions on the ground.
  const Vec3 way = position - _player->TrPosition();
  return std::sqrt(way.x * way.x + way.z * way.z);
}

// --- The player whose compass it is

void CompassModel::Init(IClientPlayerController* clientPlayerController) {
  if (!clientPlayerController || clientPlayerController == _player) return;
  // The old player's events go first, so none of them can act on the new player.
  DetachPlayerEventsWithPlayer();
  _player = clientPlayerController;
  _deathData = _player->PlayerData().LastDeathData;
  _showDeathPosRequired = _deathData.DeathCount > 0;
  _playerEvents.push_back(_player->DimensionChanged.Subscribe([this](DimensionType) { CheckActiveMarks(); }));
  if (IPlayerStats* stats = _player->PlayerStats())
    _playerEvents.push_back(stats->PlayerDied.Subscribe([this](DamageType cause) { OnPlayerDied(cause); }));
  if (QuestsJournal* journal = _player->QuestsJournal()) {
    _playerEvents.push_back(journal->QuestActivated.Subscribe([this](const QuestPtr&) { CheckQuests(); }));
    _playerEvents.push_back(
        journal->QuestCompleted.Subscribe([this](const QuestPtr& quest) { OnQuestCompleted(quest); }));
  }
  // From here on the events belong to the game and not to the player, so a later Init with another
  // player stops here and does not subscribe twice.
  if (std::exchange(_isListening, true)) return;
  IPlayerManager& players = _container.Network()->PlayerManager();
  // Players who are already present are added by hand, as OnPlayerAdded is not subscribed to until
  // afterwards. _player must be set by now, since OnPlayerInited compares ids with it.
  for (INetworkPlayer* player : players.GetPlayers())
    if (player) OnPlayerInited(*player);
  _gameEvents.push_back(players.OnPlayerAdded.Subscribe([this](INetworkPlayer& player) { OnPlayerInited(player); }));
  _gameEvents.push_back(players.OnPlayerRemoved.Subscribe([this](INetworkPlayer& player) { OnPlayerRemoved(player); }));
  if (PortalManager* portals = _container.PortalManager())
    _gameEvents.push_back(portals->PortalsCountChanged.Subscribe([this] { CheckActiveMarks(); }));
  _subscriptions.Add<&CompassModel::CheckActiveMarks>(_container.World()->WorldBuilded, this);  // may call at once
}

void CompassModel::DetachPlayerEventsWithPlayer() {
  _playerEvents.clear();
  _player = nullptr;
}

void CompassModel::Dispose() {
  _isListening = false;
  _subscriptions.Clear();
  // Dropped before the list, in which OnNicknameChanged looks up its player.
  _nicknameEvents.clear();
  _onlinePlayers.clear();
  _gameEvents.clear();
  DetachPlayerEventsWithPlayer();
}

void CompassModel::Activate(bool active) {
  ShowHideChanged.Raise(active);
  if (active) {
    // At least 360 degrees from any heading between 0 and 360, so the threshold in
    // SetCardinalPoints is passed.
    _lastRotation = -360;  // lays out all markers in the next frame
    return CheckPlayerViewers();
  }
  for (size_t i = 0; i < _onlinePlayers.size(); ++i) _viewer.Player(int(i)).Hide();
  // Hide also switched the name off; forgetting it lets UpdateMarkersAppearance show it again.
  _nickShown = -1;
}

// --- Places of the markers, every frame

void CompassModel::Update() {
  if (!_player) return;
  // Must come first: it reads the heading that the other steps use.
  SetCardinalPoints();
  SetCustomMarkers();
  SetOnlinePlayers();
  UpdateMarkersAppearance();
  UpdateQuestMarker();
}

void CompassModel::SetCardinalPoints() {
  _currentRotation = double(Engine::ToEuler(_player->TrRotation()).y);
  // Compared with the heading last laid out, so slow turns add up to a degree. The other markers
  // use _currentRotation, which is renewed even when this returns.
  if (std::fabs(_currentRotation - _lastRotation) < 1) return;
  _lastRotation = _currentRotation;
  // The points are north, east, south and west, each shown within 90 degrees of the heading. At
  // heading 300 and width 360 a degree is 2 units: north lies at (360 - 300) * 2 = 120, west at
  // (270 - 300) * 2 = -60, and the others are hidden.
  const double h = _currentRotation, unit = double(_viewer.Width()) / SEEN;
  const struct {
    bool IsShown;
    double Aside;
  } points[] = {{h > 270 || h < 90, (h > 270 ? 360 : 0) - h},
                {h < 180, 90 - h},
                {h > 90 && h < 270, 180 - h},
                {h > 180, 270 - h}};
  for (int i = 0; i < 4; ++i) _viewer.ShowCardinalPoint(i, points[i].IsShown, float(points[i].Aside * unit));
}

void CompassModel::SetCustomMarkers() {
  const float width = _viewer.Width();
  const auto place = [&](CompassMarker& marker, Vec3 position) {
    marker.UpdatePosition(CalculateMarkerPosition(position), width);
  };
  const auto fade = [&](CompassMarker& marker, Vec3 position) {
    const float distance = CalculateDistance(position);
    marker.UpdateAppearance(CalculateScale(distance), CalculateAlpha(distance));
  };
  if (_showDeathPosRequired) {
    fade(_viewer.Death(), ToV3(_playerDeathWorldPos));
    place(_viewer.Death(), ToV3(_playerDeathWorldPos));
  }
  const KitloCore::PlayerData& record = _player->PlayerData();
  // The same split as in CheckVisibility: the spawn point above, the portal elsewhere. A zero
  // _activePortal stands for no portal.
  if (record.DimensionType == DimensionType::Upper) {
    fade(_viewer.Spawn(), ToV3(record.RespawnPosition));
    place(_viewer.Spawn(), ToV3(record.RespawnPosition));
  } else if (_activePortal != Vec3(0)) {
    place(_viewer.Portal(), _activePortal);
  }
}

void CompassModel::SetOnlinePlayers() {
  for (int i = 0; i < int(_onlinePlayers.size()); ++i)
    _viewer.Player(i).UpdatePosition(CalculateMarkerPosition(_onlinePlayers[size_t(i)]->TrPosition()), _viewer.Width());
}

void CompassModel::UpdateMarkersAppearance() {
  int nearest = -1;
  float least = INFINITY;
  for (int i = 0; i < int(_onlinePlayers.size()); ++i) {
    const float distance = CalculateDistance(_onlinePlayers[size_t(i)]->TrPosition());
    _viewer.Player(i).UpdateAppearance(CalculateScale(distance), CalculateAlpha(distance));
    // A strict comparison, so of two players equally near, the one who came first keeps the name.
    if (distance < least) least = distance, nearest = i;
  }
  // Names are switched only when the nearest player changes; -1 means that there are no others.
  if (nearest == _nickShown || nearest < 0) return;
  if (_nickShown >= 0) _viewer.Player(_nickShown).DisplayNick(false);
  _viewer.Player(nearest).DisplayNick(true);
  _nickShown = nearest;
}

void CompassModel::UpdateQuestMarker() {
  _viewer.Quest().UpdatePosition(CalculateMarkerPosition(_questPos), _viewer.Width());
}

// --- Which markers are shown

void CompassModel::CheckActiveMarks() {
  // The call may run after this object is gone, so it holds a weak pointer to _life and does
  // nothing once that has expired.
  Core::InvokeInMainThread(
      [this, life = std::weak_ptr(_life)] {
        if (!life.expired()) CheckActiveMarksInternal();
      },
      true);
}

void CompassModel::CheckActiveMarksInternal() {
  // The player may have been detached between the request and this call.
  if (!_player) return;
  const DimensionType dimension = _player->PlayerData().DimensionType;
  CheckDeathMarker(dimension);
  CheckVisibility(dimension);
  CheckQuests();
}

// Marks the place of death itself in the dimension where it happened. If the player is above and
// died elsewhere, the nearest portal is marked in its place. In other cases, or when no portal is
// found, the marker is hidden.
void CompassModel::CheckDeathMarker(DimensionType dimension) {
  const bool isElsewhere = _deathData.DimensionType != dimension;
  const PortalResult way =
      _showDeathPosRequired && isElsewhere && dimension == DimensionType::Upper && _container.PortalManager()
          ? _container.PortalManager()->FindClosestFromPos(_player->CurrentPosWorld(), dimension)
          : PortalResult::IsNotFound;
  if (!_showDeathPosRequired || (isElsewhere && !way.PortalIsFound)) return _viewer.Death().Hide();
  _playerDeathWorldPos = isElsewhere ? way.PortalData.Position : _deathData.WorldPos;
  _viewer.Death().Show();
}

void CompassModel::CheckVisibility(DimensionType dimension) {
  const bool isAbove = dimension == DimensionType::Upper;
  Vector3i entrance = _player->PlayerData().PortalPosition;  // of the portal by which he came
  PortalManager* portals = _container.PortalManager();
  // A negative height means that no entrance is recorded. The portal is then looked up by that
  // position, and failing that the one nearest to the player is taken. If neither is found, the
  // height stays negative and the marker is hidden.
  if (!isAbove && entrance.y < 0 && portals) {
    PortalResult other = portals->FindOrCreateNew(entrance, dimension);
    if (!other.PortalIsFound) other = portals->FindClosestFromPos(_player->CurrentPosWorld(), dimension);
    if (other.PortalIsFound) entrance = other.PortalData.Position;
  }
  const bool hasPortal = !isAbove && entrance.y >= 0;
  isAbove ? _viewer.Spawn().Show() : _viewer.Spawn().Hide();
  _activePortal = hasPortal ? ToV3(entrance) : Vec3(0);
  hasPortal ? _viewer.Portal().Show() : _viewer.Portal().Hide();
}

// The first matching condition of the active quests wins, as there is a single quest marker. In
// the Nether, or without a match, it is hidden.
void CompassModel::CheckQuests() {
  const QuestsJournal* journal = _player ? _player->QuestsJournal() : nullptr;
  if (journal && _player->PlayerData().DimensionType != DimensionType::Nether)
    for (const QuestPtr& quest : journal->ActiveQuests())
      for (const auto& condition : quest->QuestConditions)
        if (condition->ConditionType() == KitloCore::ConditionType::FindVillage) {
          const Vector2i village = condition->FinishChunkPosition();
          _questPos = {float(village.x), 0, float(village.z)};
          return _viewer.Quest().Show();
        }
  _viewer.Quest().Hide();
}

// A village that was found stays marked until the next task begins.
void CompassModel::OnQuestCompleted(const QuestPtr& quest) {
  const auto isPlace = [](const auto& condition) {
    return condition->ConditionType() == KitloCore::ConditionType::GoToPosition;
  };
  // Other quests leave the marker untouched on completion; it is checked again when a quest is
  // activated.
  if (std::ranges::any_of(quest->QuestConditions, isPlace)) CheckQuests();
}

// --- Other players

void CompassModel::CheckPlayerViewers() {
  for (int i = 0; i < int(_onlinePlayers.size()); ++i) {
    _viewer.Player(i).Show();
    _viewer.Player(i).UpdateNick(_onlinePlayers[size_t(i)]->Nickname());
  }
}

void CompassModel::OnPlayerInited(INetworkPlayer& player) {
  // The local player is in the list of players too, but gets no marker on his own compass.
  if (player.PlayerId() == _player->PlayerId()) return;
  _nicknameEvents[&player].Add<&CompassModel::OnNicknameChanged>(player.NicknameChanged, this);
  _onlinePlayers.push_back(&player);
  CheckPlayerViewers();
}

void CompassModel::OnPlayerRemoved(INetworkPlayer& player) {
  if (std::erase(_onlinePlayers, &player) == 0) return;
  _nicknameEvents.erase(&player);
  // The markers behind the removed player move up by one, so they are hidden and set anew. The
  // loop runs one past the new size to reach the marker that is now spare: with two players left,
  // 0 to 2 are hidden and 0 and 1 shown again.
  for (int i = 0; i <= int(_onlinePlayers.size()); ++i) _viewer.Player(i).Hide();
  _nickShown = -1;
  CheckPlayerViewers();
}

void CompassModel::OnNicknameChanged(INetworkPlayer& player) {
  // Nickname events are kept just for listed players, so the search finds him and his place gives
  // the marker.
  const auto place = std::ranges::find(_onlinePlayers, &player);
  _viewer.Player(int(place - _onlinePlayers.begin())).UpdateNick(player.Nickname());
}

void CompassModel::OnPlayerDied(DamageType) {
  // Read again from the record, which must already hold this death when the event arrives.
  _deathData = _player->PlayerData().LastDeathData;
  _showDeathPosRequired = true;
  CheckDeathMarker(_player->PlayerData().DimensionType);
}

}  // namespace Qel::Quarvo
