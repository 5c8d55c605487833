// Streams the world around the players: finds the columns that are missing, has them read or made on workers, and lets
// go of those that are left behind. All of its state lives on the main thread; workers only get copies and bring back
// finished columns.
//
//   scan -> CreateChunkRequest -> CreateChunkData -> next tick: a job -> IWorld::InstallColumn
//
// Requests never wait for longer than one tick: they are started or dropped, and a later scan asks again.
#pragma once

#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/jobs/IThreadProcessor.h"
#include "core/signals/Subscriptions.h"
#include "generation/streaming/Requests.h"
#include "shell/ports/IGenerator.h"

namespace Qel::Quarvo {

class INetworkPlayer;
class IServiceLocator;
struct NewColumn;

class GeneratorBase : public IGenerator {
 public:
  // How many operations may be under way, as factors of the render distance.
  struct Limits {
    float CreateChunksThreshold, DestroyChunksThreshold;
  };

  GeneratorBase(IServiceLocator& container, Core::IThreadProcessor& jobs, Limits limits);
  ~GeneratorBase() override;

  bool GenerationIsOn() const override { return _generationIsOn; }
  void SetGenerationIsOn(bool value) override { _generationIsOn = value; }
  int PlayerPositionPredictionStrength() const override { return _predictionStrength; }
  int RequiredChunksCountForStart() const override { return _requiredChunksCountForStart; }
  int WaitingForCreateChunks() const override { return int(_waitingForCreate.size()); }
  int GetPotentiallyVisibleChunksCount() override;

  void BuildWorld(IPlayerController& player) override;
  void RebuildWorld(IPlayerController& player) override;
  void BuildOval(IPlayerController& player, Vector3i chunkPos) override;
  void Destroy(const Chunk2i& place) override;
  void DestroyLeftovers(IPlayerController& player) override;
  void OnChunkResponse(const Chunk2i&, std::shared_ptr<const ISavedColumn>) override {}
  void AbortBuild() override;

  std::unordered_set<Chunk2i> BuildOrKeepChunksInRadius(const Chunk2i& center, int radius) override;
  bool IsHeld(const Chunk2i& place) const override { return _dontDestroyChunks.contains(place); }
  bool IsInView(const Chunk2i& place) const override { return !IsHeld(place) || !IsOutOfRange(place); }
  void ClearDontDestroyChunks(std::span<const Chunk2i> chunks) override;
  void ClearDontDestroyChunksInRadius(const Chunk2i& center, int radius);
  void ClearAllDontDestroyChunks();
  bool IsChunkInMinimalRange(const Chunk2i& centralPos, const Chunk2i& pos) const override;
  bool IsWanted(const Chunk2i& place) const override;
  std::shared_ptr<const Native::Terrain> Land() const override { return _land; }

 protected:
  void Begin();  // the last act of each kind's constructor, since it may ask for columns at once
  // A column in range is missing: file a request for it, now or later.
  virtual void CreateChunkRequest(const Chunk2i& place) = 0;
  virtual int CalculateRequiredChunksCountForStart(int renderDistance) const;

  void CreateChunkData(const Chunk2i& place, bool saved, bool ignoreRestrictions,
                       std::shared_ptr<const ISavedColumn> source = {});
  void StartBuilding();  // what was requested, without waiting for the next tick
  bool IsRequested(const Chunk2i& place) const { return _builds.Contains(place) || _waitingForCreate.contains(place); }
  IPlayerController* LocalPlayer() const;
  void SetRange(IPlayerController& player);
  bool IsOutOfRange(const Chunk2i& place) const;
  bool IsHopeless(const Chunk2i& place) const;  // it failed too often
  const Chunk2i& Center() const { return _range.Center; }
  int RangeSize() const { return _range.SideSize; }  // columns

  IServiceLocator& Container;

 private:
  struct Range {
    Chunk2i Center;
    int SideSize = 0;
    bool operator==(const Range&) const = default;
  };
  struct Result;
  class DistanceToPlayer;
  static constexpr int PROTECTED_TICKS = 20, MAX_FAILURES = 3;

  void Dispose();
  void RecalculateParameters(int renderDistance);
  void OnInjectedGame();
  void OnTick(int64_t tick);
  void OnPlayerRegistered(INetworkPlayer& player);
  void OnRenderDistanceChanged(int old, int now);

  // Columns under way for this player. He does not wait for the land of peers, which may take long.
  size_t OwnJobs() const { return _waitingForCreate.size() - _forPeers.size(); }
  bool MaxCreateOperationCountReached() const;
  bool MaxDestroyOperationCountReached() const;
  void RequestHeld();
  void StartDestroying(const DistanceToPlayer& order);
  void StartBuilding(const DistanceToPlayer& order);
  void StartJob(const GeneratorChunkData& request);
  void Finish(const GeneratorChunkData& request, Result result);
  void Protect(const Chunk2i& place) { _protectedUntil[place] = _tick + PROTECTED_TICKS; }

  Core::IThreadProcessor& _jobs;
  const Limits _limits;
  std::shared_ptr<const Native::Terrain> _land;

  BuildDataRepository _builds;
  DestroyDataRepository _destroys;
  std::unordered_map<Chunk2i, Core::JobRef> _waitingForCreate;
  std::unordered_set<Chunk2i> _forPeers;                // those among them that peers need
  std::unordered_map<Chunk2i, int> _dontDestroyChunks;  // how many need them, wherever this player is
  std::unordered_map<Chunk2i, int64_t> _protectedUntil;
  std::unordered_map<Chunk2i, int> _failures;
  // The results of a scan, and the requests of a tick.
  std::vector<Chunk2i> _visible, _invisible, _leaving;
  std::vector<GeneratorChunkData> _building;

  Range _range;  // of the local player, as the world knows it
  int64_t _tick = 0;
  int _lastRenderDistance = 0, _predictionStrength = 0, _requiredChunksCountForStart = 0;
  bool _generationIsOn = true, _isStreaming = false, _buildMore = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
