// The one implementation of IWorld; see there.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "world/ChunkMap.h"
#include "world/IChunkHost.h"
#include "world/IWorld.h"
#include "world/MeshRequests.h"
#include "world/light/WorldLight.h"

namespace Qel::Quarvo {

class GameData;
class IMultiplayerMode;
struct ChunkDiff;
struct WorldData;

// Columns get this object as their IChunkHost and report written cells, wanted meshes and finished
// drawing through it. That base is private, so other code cannot send such reports through a
// World.
class World final : public IWorld, private IChunkHost {
 public:
  World(IServiceLocator& container, Core::IThreadProcessor& jobs);
  ~World() override;

  void Init() override;
  void OnGameQuit() override;
  DimensionType CurrentDimension() const override;

  using IWorld::GetChunk;
  // Null when no column is loaded at this corner, which must be a multiple of 16 in x and z.
  Chunk* GetChunk(const Chunk2i& corner) const override { return _chunks.Find(corner); }
  std::span<Chunk* const> GetAllChunks() const override { return _chunks.All(); }
  // To be called on the main thread. Returns null for a corner that is misplaced or taken, or for
  // a column that lacks a section.
  Chunk* InstallColumn(const Chunk2i& corner, NewColumn&& column) override;
  void UnloadColumn(const Chunk2i& corner) override;
  void OnWantedChanged() override;
  // With a position, keeps the columns around it and those held for other players; without one,
  // removes all. Returns how many left.
  int DestroyAllChunk(std::optional<Chunk2i> playerPos = {}) override;

  void WorldRendered() override;
  bool IsWorldBuilded() const override { return _isWorldBuilded; }
  void SetIsWorldBuilded(bool value) override;

  using IWorld::GetBlock;
  using IWorld::GetBlockData;
  using IWorld::GetBlockDataPosition;
  using IWorld::SetBlock;
  BlockData GetBlock(DimensionType dimension, Vector3i worldPos) const override;
  // x and z may reach one column beyond the given one, from -16 to 31.
  BlockData GetBlockData(const Chunk& chunk, Vector3i localPos) const override;
  BlockDataPosition GetBlockDataPosition(DimensionType dimension, Vector3i worldPos, bool fillPositions) const override;
  BlockDataPosition GetBlockDataPosition(Chunk* chunk, Vector3i localPos) const override;
  void SetBlock(DimensionType dimension, Vector3i worldPos, BlockData block, bool player, bool justDirtyFlag) override;

  bool UpdateBlockWithRender(const EvolvedBlocks& updated, bool raiseEvent, bool consider) override;
  bool RaiseUpdatedBlockEvents(const EvolvedBlocks& updated) override;
  void SetAllAsDirty(const EvolvedBlocks& updated) override;
  void RiseOnBlockChanged(const BlockChangedData& changes, bool considered, bool sendToNetwork) override;
  void RiseOnLiquidBlockChanged(const BlockChangedData& changes) override;
  // Announces the queued changes, so what was told by the Rise methods is not heard before this
  // runs.
  void RunChanges() override;
  void RunLate() override;
  bool IsSettled() const override;

  using IWorld::CanChangeBlock;
  bool CanChangeBlock(DimensionType dimension, Vector3i worldPos) override;
  void PressPressurePlate(DimensionType dimension, Vector3i worldPos, uint8_t activationPower) override;
  void TurnOffEvolution() override { _isEvolutionDisabled = true; }
  bool IsEvolutionDisabled() const override { return _isEvolutionDisabled; }
  void SaveWorld(Core::Action onComplete, bool showLoadingScreen = false) override;
  Engine::Hold HoldTimedSaves(SaveHold why) override;
  // Tells whether a hold for a filled slot is out now, even if it no longer delays a due save.
  bool HasFilledSlots() const override { return !_filledSlots->IsEmpty(); }
  // Sets a flag that RunLate looks at, so many calls in one frame lead to one save.
  void SaveSoon() override { _isSaveAsked = true; }
  bool WasWorldBuilded() const override { return _wasWorldBuilded; }
  static inline bool WorldSerializationEnabled = true;  // a developer's switch: saves by the clock

 private:
  struct News {
    BlockChangedData Changes;
    bool IsLiquid;
  };
  // Ends a chain of handlers that keep causing changes; the remainder stays queued.
  static constexpr int MAX_ROUNDS = 16;
  static constexpr int MOST_SETTLING = 4;  // rounds of bringing blocks and liquids to rest before a save
  // In ticks: the time between saves, then how long a due save waits at most for moving blocks and
  // for filled slots.
  static constexpr int TICKS_TO_SAVE = 200, MOST_TICKS_MOVING = 40, MOST_TICKS_AT_SLOTS = 1200;
  static constexpr double SECONDS_BETWEEN_ASKED = 1;  // between saves by SaveSoon(), which may be called in every frame
  // Time for the main thread's jobs in a frame, ms: in play, and while they pile up there, so that no land comes late.
  static constexpr int BUDGET_IN_PLAY = 1, BUDGET_BEHIND = 2;
  static constexpr int MOST_TICKS_BEHIND = 10;
  static constexpr int64_t SCREENSHOT_DELAY = 5 * 20;  // ticks

  IWorld& HostWorld() override { return *this; }
  IServiceLocator& Services() override { return _container; }
  void OnCellWritten(Chunk& chunk, int index, BlockData old) override { _light.OnCellWritten(chunk, index, old); }
  void OnMeshWanted(Chunk& chunk) override { _meshes.Add(chunk); }
  void OnChunkRendered(Chunk& chunk) override;

  // A pointer into the game's data, so it should be asked for again rather than kept.
  Quarvo::WorldData* Record() const;  // null while no world is chosen
  IPlayerController* LocalPlayer() const;
  IMultiplayerMode* Mode() const;  // null: no server keeps this world
  Chunk2i PlayerCorner() const;
  std::string LoadingText(bool isLeaving = false) const;
  Chunk& TakeChunk();
  void Link(Chunk& chunk, bool on);
  void Remove(Chunk& chunk);
  void RemoveAll(std::span<Chunk* const> leaving, bool isLeavingWorld);
  void TakeDiffs(Chunk& chunk, std::span<const ChunkDiff> diffs);
  bool IsHeld(const Chunk2i& corner) const;  // for players elsewhere
  bool IsOnlyForOthers(const Chunk& chunk) const;
  void AwaitStartArea(std::optional<Chunk2i> playerPos);
  // Removes entries whose column is gone, so the list passed in may shrink.
  bool Renew(BlockChangedData& changes) const;
  BlockChangedData Real(const BlockChangedData& changes) const;
  void OnTick(int64_t tick);
  void FitBudget();
  bool MaySaveNow() const;
  void Settle(bool isTimed);
  void Save(Core::Action onComplete, bool showLoadingScreen, bool isTimed);
  void OnEjectedGame();

  IServiceLocator& _container;
  Core::IThreadProcessor& _jobs;
  // The order matters: _light is built with references to _chunks and _meshes, so both stand above
  // it, are made before it and outlive it.
  ChunkMap _chunks;
  MeshRequests _meshes;
  std::vector<std::unique_ptr<Chunk>> _pool;  // every column object ever made
  // Points to objects that _pool owns and that stand for no place at present.
  std::vector<Chunk*> _free;
  // Corners rather than pointers, as a column object may stand for another place by the time
  // RunLate gets here.
  std::vector<Chunk2i> _leaving;
  std::vector<News> _news, _announced;  // queued changes, and those being announced now
  WorldLight _light;
  // Mutable, since the const LocalPlayer() fills it when first asked; null until then and after
  // the game is ejected.
  mutable IPlayerController* _player = nullptr;

  bool _isWorldBuilded = false, _wasWorldBuilded = false, _isEvolutionDisabled = false, _isAnnouncing = false;
  bool _isInited = false;
  // Columns of the start area that are drawn or kept. OnTick and OnWantedChanged take 0 to mean
  // that no start is under way.
  int _initialRenderedChunksCount = 0;
  // The jobs' budget found at construction, in force again while the world is not built and after
  // ejection.
  int _usualBudget = 0;
  int _ticksBehind = 0;  // rises while jobs wait, falls while none do
  // The tick at which the automatic picture is due; negative when none is.
  int64_t _screenshotTick = -1;
  int _ticksSinceSave = 0, _ticksHeld = 0;  // _ticksHeld: since a save was due
  bool _isSaveDue = false, _isSaveAsked = false;
  double _nextAskedSave = 0;  // real time, as the game may stand still
  // Shared lists of the holds given out by HoldTimedSaves; a list that is not empty delays timed
  // saves up to its limit.
  const std::shared_ptr<Engine::HoldList> _filledSlots = std::make_shared<Engine::HoldList>(),
                                          _movingBlocks = std::make_shared<Engine::HoldList>();
  // Declared last and so destroyed first, before the members that the subscribed handlers use.
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
