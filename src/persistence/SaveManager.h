// The one implementation of ISaveManager. Made before anything lists or reads worlds: it first finishes what an earlier
// run of the program has left.
//
// A column that changed is in one of two places until it is on disk: loaded and marked as changed, or kept, and
// soon packed, because it was unloaded. Both are taken by every round until one of them succeeds.
#pragma once

#include <filesystem>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "persistence/SaveRounds.h"
#include "shell/ports/ISaveManager.h"

namespace Qel::Core {
class IThreadProcessor;
}

namespace Qel::Quarvo {

class IServiceLocator;
struct WorldData;

class SaveManager final : public ISaveManager {
 public:
  SaveManager(IServiceLocator& container, Core::IThreadProcessor& jobs,
              std::unique_ptr<SaveDisk> disk = std::make_unique<SaveDisk>());
  ~SaveManager() override;

  bool IsChunkSaved(const Chunk2i& place) const override;
  std::vector<Chunk2i> SavedColumns() const override;
  std::shared_ptr<const ISavedColumn> ReadColumn(const Chunk2i& place) override;
  void SafeDelete(const Chunk2i& place) override;
  void KeepUnloaded(Chunk& chunk) override;
  IChunkSerializer* LegacyChunkSerializer() override;

  void SaveRound(Core::Action onComplete, bool showLoadingScreen = false) override;
  int64_t NextRound() const override { return _lastRound + 1; }
  bool IsSaving() const override { return _rounds > 0; }
  bool IsRoundDue() const override;
  bool HasFailed() const override { return _hasFailed; }
  std::vector<SaveResult> ColumnResults() const override { return _columnResults; }
  void PrepareWorld(int worldId) override;
  void DeserializeWorld(const std::string& worldName, int worldId, GameData& gameData, bool worldNameFromFS) override;
  void DeserializeWorld(std::span<const uint8_t> bytes, GameData& gameData) override;
  std::vector<uint8_t> ReadBinaryGameData(const std::string& worldName, int worldId) override;
  void SerializeWorld(GameData& gameData) override;
  void SerializeMinigameWorld(GameData& gameData) override;

  bool SaveChunks() const override { return _saveChunks; }
  bool SavePlayer() const override { return _savePlayer; }
  bool SaveWorld() const override { return _saveWorld; }
  void SetSaveSettings(bool savePlayer, bool saveWorld, bool saveChunks) override;

  static inline bool ChunkSerializationEnabled = true;  // a developer's switch for the whole program

 private:
  class ColumnInMemory;
  struct LoadedWorld;
  struct Round;
  static constexpr size_t MAX_KEPT = 256;  // columns; more would make the next round a long one

  LoadedWorld& Loaded() const;  // the one being played
  bool MayWriteColumns() const;
  void UpdateTimes(WorldData& played) const;
  void UpdateRecords(GameData& game) const;
  void ShowLoadingScreen(Round& round) const;
  void AdvanceLoadingScreen(Round& round) const;
  std::vector<SaveResult> FirstResults(bool isWritten) const;
  void SetResults(Round& round, bool isDone);
  void MarkSaved(const Round& round);
  void Finish(Round& round, bool isDone);
  void OnEjectedGame();

  IServiceLocator& _container;
  Core::IThreadProcessor& _jobs;
  const std::shared_ptr<SaveDisk> _disk;
  mutable std::shared_ptr<LoadedWorld> _loaded;
  int _rounds = 0;  // under way
  int64_t _lastRound = 0;
  bool _hasFailed = false;
  std::vector<SaveResult> _columnResults;
  bool _saveChunks = true, _savePlayer = true, _saveWorld = true;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
