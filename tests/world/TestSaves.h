// A save manager for tests. World files are small texts: id, name, time of the last play, 1 for a guest's copy.
#pragma once

#include <fstream>

#include "helpers/paths/PathHelper.h"
#include "persistence/ISavedColumn.h"
#include "shell/GameData.h"
#include "shell/ports/ISaveManager.h"
#include "world/Chunk.h"

namespace Qel::Quarvo {

// Knows no saved columns, and counts or collects what the world hands over, so that a test can
// look at it afterwards. Just the world files reach the disk.
class TestSaves : public ISaveManager {
 public:
  bool IsChunkSaved(const Chunk2i&) const override { return false; }
  std::shared_ptr<const ISavedColumn> ReadColumn(const Chunk2i&) override { return nullptr; }
  void SafeDelete(const Chunk2i&) override {}
  void KeepUnloaded(Chunk& chunk) override { Kept.push_back(chunk.Snapshot()); }
  // Runs the callback before it returns, so a save is over at once. The counter is raised first,
  // and an empty callback is allowed.
  void SaveRound(Core::Action onComplete, bool) override {
    ++Rounds;
    if (onComplete) onComplete();
  }
  void DeserializeWorld(const std::string& name, int id, GameData& game, bool nameFromFS) override {
    std::ifstream file(PathHelper::WorldFilePath("level", name, id, nameFromFS));
    WorldData& world = game.WorldData;
    // The order must match SerializeWorld. Spaces part the fields, so a world's name has to be one
    // word; a missing file fails at the first field and throws as well.
    if (!(file >> world.WorldId >> world.WorldName >> world.LastTimePlayed >> game.IsPeer2PeerClient))
      throw std::runtime_error("no world");
  }
  void SerializeWorld(GameData& game) override {
    const WorldData& world = game.WorldData;
    const auto folder = PathHelper::WorldPath({}, world.WorldId);
    std::filesystem::create_directories(folder);
    // The nameless stream closes at the end of the statement, so the file is complete when the
    // method returns.
    std::ofstream(folder / "level") << world.WorldId << " " << world.WorldName << " " << world.LastTimePlayed << " "
                                    << game.IsPeer2PeerClient;
  }
  void SerializeMinigameWorld(GameData& game) override { SerializeWorld(game); }
  bool SaveChunks() const override { return true; }
  bool SavePlayer() const override { return true; }
  bool SaveWorld() const override { return true; }
  void SetSaveSettings(bool, bool, bool) override {}

  std::vector<ChunkSnapshot> Kept;
  int Rounds = 0;
};

}  // namespace Qel::Quarvo
