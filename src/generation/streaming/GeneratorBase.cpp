/*
 * Keeps the columns around the player and around peers in the world. Requests gather in _builds
 * and places to unload in _destroys. Each tick sorts both by where the player is heading, unloads,
 * and starts a job for each request, whose result comes back to Finish to be installed or tried
 * again. Running jobs are in _waitingForCreate, failed tries in _failures, and _dontDestroyChunks
 * counts how many peers hold a place. Tests of range use the stored _range, so SetRange has to
 * come before them.
 */
#include "generation/streaming/GeneratorBase.h"

#include <algorithm>
#include <cmath>

#include "core/DebugQel.h"
#include "engine/base/Maths.h"
#include "generation/population/NewLand.h"
#include "helpers/values/Conversions.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/ISavedColumn.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"
#include "world/Chunk.h"
#include "world/IWorld.h"
#include "world/NewColumn.h"
#include "world/OvalHelper.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float DEFAULT_FIELD_OF_VIEW = 60;

Chunk2i CenterOf(IPlayerController& player) {
  const Vector3i place = player.CurrentPosChunk();
  // Clearing the low four bits rounds down to the corner of a column, for negative places too: 37
  // becomes 32 and -5 becomes -16.
  return {place.x & ~15, place.z & ~15, player.PlayerData().DimensionType};
}

float FieldOfView(const IPlayerController& player) {
  return player.FieldOfView() > 0 ? player.FieldOfView() : DEFAULT_FIELD_OF_VIEW;
}

// The places of the columns that a peer needs: a disc, at least the nearest nine.
std::vector<Chunk2i> Disc(const Chunk2i& center, int radius) {
  // Radius 1 gives nine places, as the corners pass by the first test although 1 + 1 is more than
  // 1. Radius 2 gives 13: (2, 1) is out, since 5 is more than 4.
  std::vector<Chunk2i> places;
  for (int i = -radius; i <= radius; ++i)
    for (int j = -radius; j <= radius; ++j)
      if ((std::abs(i) <= 1 && std::abs(j) <= 1) || i * i + j * j <= radius * radius)
        places.push_back({center.Pos + Vector2i(i * 16, j * 16), center.Dimension});
  return places;
}

}  // namespace

// What a job hands back to Finish. No column and no useless file means that making it threw an
// exception.
struct GeneratorBase::Result {
  std::unique_ptr<NewColumn> Column;  // null: it could not be made
  bool IsFileUseless = false;
};

// Sorts columns by their distance to where the player will be soon, the nearest first.
class GeneratorBase::DistanceToPlayer {
 public:
  DistanceToPlayer(const GeneratorBase& generator, IPlayerController& player) : _predicted(CenterOf(player)) {
    const int strength = generator._predictionStrength;
    // Without prediction the columns are simply sorted around the place where the player is now.
    if (strength < 1 || generator.Container.GameSettings()->GetPerformance() < DevicePerformance::Medium) return;
    const Vec3 velocity = player.Velocity();
    const Vec3 ahead = Engine::Normalize(Vec3(velocity.x, 0, velocity.z));
    // The vector is already normalized, so this does not measure speed. It sorts out a player who
    // does not move horizontally.
    if (Engine::Length(ahead) <= 0.5f) return;
    // Rounded to whole columns: with strength 2, moving straight along x gives 32 blocks, and
    // moving diagonally gives 2 * 0.71, rounded to 1, so 16 on each axis.
    Offset =
        Vector2i(Engine::RoundToInt(ahead.x * float(strength)), Engine::RoundToInt(ahead.z * float(strength))) * 16;
    _predicted.Pos = _predicted.Pos + Offset;
  }

  bool operator()(const Chunk2i& a, const Chunk2i& b) const { return Key(a) < Key(b); }

  Vector2i Offset;  // blocks
  const Chunk2i& Predicted() const { return _predicted; }

 private:
  std::pair<bool, int64_t> Key(const Chunk2i& place) const {
    // In 64 bits, because the square of a distance of 50000 blocks no longer fits into 32.
    const int64_t dx = int64_t(place.Pos.x) - _predicted.Pos.x, dz = int64_t(place.Pos.z) - _predicted.Pos.z;
    return {place.Dimension == _predicted.Dimension, dx * dx + dz * dz};
  }

  Chunk2i _predicted;
};

GeneratorBase::GeneratorBase(IServiceLocator& container, Core::IThreadProcessor& jobs, Limits limits)
    : Container(container),
      _jobs(jobs),
      _limits(limits),
      _land(WorldHelper::StartGenerator(container.GameData()->WorldData)) {
  RecalculateParameters(Container.GameSettings()->RenderDistance());
  _subscriptions.Add<&GeneratorBase::OnTick>(Container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&GeneratorBase::OnRenderDistanceChanged>(Container.GameSettings()->OnRenderDistanceChange, this);
  _subscriptions.Add<&GeneratorBase::Dispose>(Container.EjectedGame, this);
}

void GeneratorBase::Begin() {
  if (Container.EventManager())
    _subscriptions.Add<&GeneratorBase::OnPlayerRegistered>(Container.EventManager()->PlayerRegistered, this);
  // Nothing is made before the game phase begins: a column needs the player and every service that looks after
  // something in it.
  _subscriptions.Add<&GeneratorBase::OnInjectedGame>(Container.InjectedGame, this);
}

GeneratorBase::~GeneratorBase() { Dispose(); }

// Runs when the game is ejected and again from the destructor. The second time finds everything
// empty and does nothing.
void GeneratorBase::Dispose() {
  AbortBuild();
  _subscriptions.Clear();
}

// --- Parameters

void GeneratorBase::RecalculateParameters(int renderDistance) {
  _lastRenderDistance = renderDistance;
  // In columns: none below a render distance of 10, one from 10 to 13, two from 14 on.
  _predictionStrength = renderDistance < 10 ? 0 : renderDistance < 14 ? 1 : 2;
  _requiredChunksCountForStart = CalculateRequiredChunksCountForStart(renderDistance);
}

int GeneratorBase::CalculateRequiredChunksCountForStart(int renderDistance) const {
  return OvalHelper::GetChunksCountContainedInMinimalStartOval(renderDistance);
}

void GeneratorBase::OnRenderDistanceChanged(int, int now) { RecalculateParameters(now); }

bool GeneratorBase::IsChunkInMinimalRange(const Chunk2i& centralPos, const Chunk2i& pos) const {
  return OvalHelper::IsChunkContainedInMinimalStartOval(centralPos, pos, _lastRenderDistance);
}

// Null without a network or before there is a local player, so callers have to check.
IPlayerController* GeneratorBase::LocalPlayer() const {
  return Container.Network() ? Container.Network()->PlayerManager().GetLocalPlayer() : nullptr;
}

// Whether enough columns are under way. While the start area is loading, there is no limit.
bool GeneratorBase::MaxCreateOperationCountReached() const {
  // Jobs and waiting requests count together. With a threshold of 2 and a render distance of 10,
  // for example, the limit is reached at 21, as 20 is not yet more than 20.
  return Container.World()->IsWorldBuilded() &&
         _limits.CreateChunksThreshold * float(Container.GameSettings()->RenderDistance()) <
             float(int(OwnJobs()) + _builds.Count());
}

bool GeneratorBase::MaxDestroyOperationCountReached() const {
  return _limits.DestroyChunksThreshold * float(Container.GameSettings()->RenderDistance()) < float(_destroys.Count());
}

int GeneratorBase::GetPotentiallyVisibleChunksCount() {
  // With a player its present view counts. Before there is one, the saved data of the first player
  // stands in, and without that a fixed place in the first column.
  if (IPlayerController* player = LocalPlayer()) {
    const Vec3 place = player->TrPosition();
    return OvalHelper::GetChunksCount(true, player->SideSize(), Vector3i(int(place.x), int(place.y), int(place.z)),
                                      player->TrRotation(), FieldOfView(*player), CenterOf(*player).Dimension);
  }
  const IGameSettings& settings = *Container.GameSettings();
  Vector3i place(8, 0, 8);
  Engine::Quat rotation = Engine::NO_ROTATION;
  DimensionType dimension = DimensionType::Upper;
  if (const auto players = Container.GameData()->GetPlayers(); !players.empty()) {
    const KitloCore::PlayerData& player = *players.front();
    // During a teleportation the place before it is taken instead of the spawn position.
    place = player.TeleportationIsInProgress ? player.PreviousPlayerSafePosition : player.SpawnPosition;
    rotation = Engine::FromEuler({0, std::fmod(player.PlayerRotation.x, 360.0f), 0});
    dimension = player.DimensionType;
  }
  return OvalHelper::GetChunksCount(true, OvalHelper::WorldSizeToSideSize(settings.RenderDistance()), place, rotation,
                                    settings.FieldOfView(), dimension);
}

// --- Wanted columns

void GeneratorBase::SetRange(IPlayerController& player) {
  const Range range{CenterOf(player), player.SideSize()};
  // Most ticks end here, as the range changes only when the player enters another column or
  // dimension, or sees farther.
  if (range == _range) return;
  _range = range;
  // Needs the new range, so it comes after the assignment. A place that has gone out of range gets
  // its full number of tries again when the player returns.
  std::erase_if(_failures, [&](const auto& failure) { return IsOutOfRange(failure.first); });
  Container.World()->OnWantedChanged();
}

bool GeneratorBase::IsOutOfRange(const Chunk2i& place) const {
  return OvalHelper::GreaterThen(_range.Center, place, float(_range.SideSize));
}

// Stays so until the failures are forgotten: when a column arrives, the place leaves the range, or
// the build is aborted.
bool GeneratorBase::IsHopeless(const Chunk2i& place) const {
  const auto failures = _failures.find(place);
  return failures != _failures.end() && failures->second >= MAX_FAILURES;
}

bool GeneratorBase::IsWanted(const Chunk2i& place) const {
  // Comes first, so that a place which failed too often is not waited for, even if it is held for
  // a peer.
  if (IsHopeless(place)) return false;
  return IsRequested(place) || IsHeld(place) ||
         (_isStreaming && OvalHelper::IsInCircle(_range.SideSize, _range.Center, place));
}

void GeneratorBase::OnInjectedGame() {
  // Set before the loop, since OnPlayerRegistered ignores players until then. The loop makes up
  // for those who registered earlier.
  _isStreaming = true;
  for (INetworkPlayer* player : Container.Network()->PlayerManager().GetPlayers()) OnPlayerRegistered(*player);
}

void GeneratorBase::OnPlayerRegistered(INetworkPlayer& player) {
  if (!_isStreaming) return;
  if (auto* controller = dynamic_cast<IPlayerController*>(&player)) BuildWorld(*controller);
}

void GeneratorBase::BuildWorld(IPlayerController& player) { BuildOval(player, player.CurrentPosChunk()); }

void GeneratorBase::RebuildWorld(IPlayerController& player) {
  // The columns go first: all open requests are dropped with them.
  Container.World()->DestroyAllChunk(CenterOf(player));
  BuildWorld(player);
}

void GeneratorBase::BuildOval(IPlayerController& player, Vector3i chunkPos) {
  SetRange(player);
  if (MaxCreateOperationCountReached()) return;
  const Chunk2i center(chunkPos.x, chunkPos.z, CenterOf(player).Dimension);
  const Engine::Quat rotation = player.TrRotation();
  const Vec3 forward = rotation * Vec3(0, 0, 1);
  // Decides along which axis t runs in the steps below, the one closer to the view: a forward of
  // (0.8, 0, 0.6) gives 1.33, so t goes along x.
  const bool isAlongX = std::abs(forward.x / forward.z) > 1;  // false for NaN, when both are 0
  const int sideSize = player.SideSize();
  const float fieldOfView = FieldOfView(player);

  _visible.clear();
  _invisible.clear();
  auto look = [&](int t, int r) {
    const Vector2i step = isAlongX ? Vector2i(t * 16, r * 16) : Vector2i(r * 16, t * 16);
    const Chunk2i place(center.Pos + step, center.Dimension);
    if (Container.World()->GetChunk(place)) return;
    switch (OvalHelper::IsChunkInRange(sideSize, ToV3(chunkPos), rotation, center, place, fieldOfView)) {
      case ChunkInRangeResultType::Visible:
        return _visible.push_back(place);
      case ChunkInRangeResultType::Invisible:
        return _invisible.push_back(place);
      case ChunkInRangeResultType::NotValid:
        return;
    }
  };
  // Looks at square rings from the middle outward; the offsets in each are 0, -1, 1, -2, 2 and so on.
  auto offset = [](int i) { return i & 1 ? -(i + 1) / 2 : i / 2; };
  // Each place comes up once, in the ring of its larger offset: ring 1 goes through nine pairs and
  // leaves out (0, 0), which belonged to ring 0.
  for (int ring = 0; ring <= sideSize; ++ring)
    for (int i = 0; i <= 2 * ring; ++i)
      for (int j = 0; j <= 2 * ring; ++j)
        if (std::max(std::abs(offset(i)), std::abs(offset(j))) == ring) look(offset(i), offset(j));

  // All visible places go before the first invisible one, so when the limit is reached it is the
  // columns out of sight that wait.
  for (const auto* list : {&_visible, &_invisible})
    for (const Chunk2i& place : *list) {
      if (MaxCreateOperationCountReached()) return;
      if (!IsHopeless(place)) CreateChunkRequest(place);
    }
}

void GeneratorBase::CreateChunkData(const Chunk2i& place, bool saved, bool ignoreRestrictions,
                                    std::shared_ptr<const ISavedColumn> source) {
  // Only queues the request; the job begins in StartBuilding. With a source given, the save is not
  // read for it.
  _builds.Enqueue(
      {.WorldPos = place, .Saved = saved, .IgnoreRestrictions = ignoreRestrictions, .Source = std::move(source)});
}

// --- Unloading columns that are left behind

void GeneratorBase::Destroy(const Chunk2i& place) {
  // A place that is being made is left alone, and one that is already queued is not queued twice.
  if (!IsRequested(place) && !_destroys.Contains(place)) _destroys.Enqueue(place);
}

void GeneratorBase::DestroyLeftovers(IPlayerController& player) {
  SetRange(player);
  if (MaxDestroyOperationCountReached()) return;
  // Protection ends at a tick, so entries that have run out are removed before the columns are
  // checked against them.
  std::erase_if(_protectedUntil, [this](const auto& entry) { return entry.second <= _tick; });
  std::vector<Chunk2i>& left = _leaving;
  left.clear();
  for (const Chunk* chunk : Container.World()->GetAllChunks()) {
    const Chunk2i& place = chunk->WorldPos();
    if (IsOutOfRange(place) && !_dontDestroyChunks.contains(place) && !_protectedUntil.contains(place))
      left.push_back(place);
  }
  const DistanceToPlayer nearer(*this, player);
  // The swapped arguments reverse the order: within a dimension the farthest go first, and the
  // limit below is spent on them.
  std::ranges::sort(left, [&](const Chunk2i& a, const Chunk2i& b) { return nearer(b, a); });
  for (const Chunk2i& place : left) {
    Destroy(place);
    if (MaxDestroyOperationCountReached()) return;
  }
}

void GeneratorBase::AbortBuild() {
  _builds.Clear();
  _destroys.Clear();
  // Each job has a function that points back to this object, so jobs are cancelled before the map
  // lets go of them. Places held for peers are not cleared here, and RequestHeld asks for them
  // again on a later tick.
  for (auto& [place, job] : _waitingForCreate) job.Cancel();
  _waitingForCreate.clear();
  _forPeers.clear();
  _failures.clear();
}

// --- Columns for peers

std::unordered_set<Chunk2i> GeneratorBase::BuildOrKeepChunksInRadius(const Chunk2i& center, int radius) {
  const std::vector<Chunk2i> places = Disc(center, radius);
  // Counted, since the discs of several peers may overlap: a place in two discs has 2 and becomes
  // free only when both are given back.
  for (const Chunk2i& place : places) ++_dontDestroyChunks[place];
  // Requested and started at once, without waiting for the next tick.
  RequestHeld();
  StartBuilding();
  return {places.begin(), places.end()};
}

// Asks for the columns that peers need. Repeated each tick, because open requests are dropped when this player travels.
void GeneratorBase::RequestHeld() {
  // Without a save manager every place counts as not saved and gets new land. The requests ignore
  // the range, since a peer may be far from the local player.
  const ISaveManager* saves = Container.SaveManager();
  for (const auto& [place, count] : _dontDestroyChunks)
    if (!IsRequested(place) && !IsHopeless(place) && !Container.World()->GetChunk(place))
      CreateChunkData(place, saves && saves->IsChunkSaved(place), true);
}

void GeneratorBase::ClearDontDestroyChunks(std::span<const Chunk2i> chunks) {
  for (const Chunk2i& place : chunks) {
    const auto held = _dontDestroyChunks.find(place);
    // Passes over places that nobody holds and those that another peer still needs. The count goes
    // down only for places that are found.
    if (held == _dontDestroyChunks.end() || --held->second > 0) continue;
    _dontDestroyChunks.erase(held);
    if (Container.World()->GetChunk(place))
      Protect(place);
    else
      Core::DebugQel::LogDebugError("ClearDontDestroyChunks pos=" + place.ToString() + " chunk == null");
  }
  if (IPlayerController* player = LocalPlayer()) DestroyLeftovers(*player);
}

void GeneratorBase::ClearDontDestroyChunksInRadius(const Chunk2i& center, int radius) {
  // Center and radius must be those of the earlier call to BuildOrKeepChunksInRadius, so that the
  // same places are counted down as were counted up.
  ClearDontDestroyChunks(Disc(center, radius));
}

void GeneratorBase::ClearAllDontDestroyChunks() {
  std::vector<Chunk2i> held;
  for (auto& [place, count] : _dontDestroyChunks) {
    // With a count of 1 the single pass below frees each place, however many peers held it. The
    // places are copied first because that pass erases from this map.
    count = 1;
    held.push_back(place);
  }
  ClearDontDestroyChunks(held);
}

// --- Each tick

void GeneratorBase::OnTick(int64_t tick) {
  // Kept before the early return, so that the tick which protection is measured against goes on
  // while nothing is built.
  _tick = tick;
  IPlayerController* player = LocalPlayer();
  if (!_isStreaming || !_generationIsOn || !player) return;
  SetRange(*player);
  const DistanceToPlayer nearer(*this, *player);
  RequestHeld();
  // The middle of the predicted column, which is 16 blocks wide.
  _jobs.SetFocus(nearer.Predicted().Pos.x + 8, nearer.Predicted().Pos.z + 8);
  StartDestroying(nearer);
  StartBuilding(nearer);
  // Looking for more work alternates with doing it. When no jobs of this player are left, the flag
  // is set and the next tick searches again, unless StartBuilding has begun a job for a column of
  // this player before that.
  if (_buildMore) {
    _buildMore = false;
    DestroyLeftovers(*player);
    BuildWorld(*player);
  } else {
    _buildMore = OwnJobs() == 0;
  }
}

void GeneratorBase::StartDestroying(const DistanceToPlayer& nearer) {
  if (_destroys.Count() == 0) return;
  _destroys.TakeAll(_leaving);
  std::ranges::sort(_leaving, [&](const Chunk2i& a, const Chunk2i& b) { return nearer(b, a); });
  // Checked again, because a place may have been requested since it was queued, or the player may
  // have come closer.
  for (const Chunk2i& place : _leaving)
    if (!IsRequested(place) && IsOutOfRange({place.Pos + nearer.Offset, place.Dimension}))
      Container.World()->UnloadColumn(place);
}

void GeneratorBase::StartBuilding() {
  IPlayerController* player = LocalPlayer();
  if (_isStreaming && _generationIsOn && player) StartBuilding(DistanceToPlayer(*this, *player));
}

void GeneratorBase::StartBuilding(const DistanceToPlayer& nearer) {
  if (_builds.Count() == 0) return;
  _builds.TakeAll(_building);
  std::ranges::sort(_building, nearer, &GeneratorChunkData::WorldPos);
  bool isAnyDropped = false;
  for (const GeneratorChunkData& request : _building) {
    const Chunk2i ahead(request.WorldPos.Pos + nearer.Offset, request.WorldPos.Dimension);
    if (!request.IgnoreRestrictions && IsOutOfRange(ahead)) {
      // Not an error: the player has moved on since the request. The world is told once after the
      // loop, however many were dropped.
      isAnyDropped = true;
      continue;
    }
    StartJob(request);
    // Work for this player puts off the next search, while columns for peers do not, or a peer on
    // the move could hold it up.
    if (!_dontDestroyChunks.contains(request.WorldPos)) _buildMore = false;
  }
  if (isAnyDropped) Container.World()->OnWantedChanged();
}

void GeneratorBase::StartJob(const GeneratorChunkData& request) {
  const Chunk2i place = request.WorldPos;
  std::shared_ptr<const ISavedColumn> saved = request.Source;
  // The saved column is fetched here, but its contents are loaded within the job. If there is
  // none, the job makes new land.
  if (request.Saved && !saved) saved = Container.SaveManager()->ReadColumn(place);
  _waitingForCreate[place] = _jobs.Compute(
      Core::WorkKey(Core::WorkClass::Terrain, place.Pos.x + 8, place.Pos.z + 8),
      [place, saved = std::move(saved), land = _land] {
        Result result;
        try {
          auto column = std::make_unique<NewColumn>();
          if (saved)
            result.IsFileUseless = saved->Load(*column) != SerializationResult::Success;
          else
            *column = MakeNewLand(*land, place);
          if (!result.IsFileUseless) result.Column = std::move(column);
        } catch (...) {
          // An exception ends here and leaves the column null, so Finish still runs and counts it
          // as a failure.
          Core::DebugQel::LogCaught("Making the column at " + place.ToString());
        }
        return result;
      },
      [this, request](Result result) { Finish(request, std::move(result)); });
  if (_dontDestroyChunks.contains(place)) _forPeers.insert(place);
}

void GeneratorBase::Finish(const GeneratorChunkData& request, Result result) {
  const Chunk2i& place = request.WorldPos;
  _waitingForCreate.erase(place);
  // The erase stands first so that the entry is removed in any case. IsHeld then tells whether
  // some peer still needs the place.
  const bool isUseless = _forPeers.erase(place) && !IsHeld(place);  // the peer who needed it has gone on
  // In range a column is welcome whoever asked for it. Out of range it is taken only if the
  // request ignored restrictions and its peer has not gone on.
  if ((request.IgnoreRestrictions && !isUseless) || !IsOutOfRange(place)) {
    if (result.Column) {
      _failures.erase(place);
      if (Container.World()->InstallColumn(place, std::move(*result.Column)) && request.Saved) Protect(place);
      return;
    }
    // A source that came with the request is not the stored file, so a failure to load it deletes
    // nothing.
    if (result.IsFileUseless && !request.Source)
      Container.SaveManager()->SafeDelete(place);  // from now on there is only new land
    // A new place starts at 0, so it is requested again after each failure until the count reaches
    // MAX_FAILURES. From then on IsHopeless holds, and the world is told below that it need not
    // wait.
    if (++_failures[place] < MAX_FAILURES) CreateChunkRequest(place);
  }
  Container.World()->OnWantedChanged();
}

}  // namespace Qel::Quarvo
