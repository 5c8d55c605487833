// Saves and loads worlds. Everything that changed is written in rounds with one snapshot and one commit, so that a save
// shows the world at one moment. Main thread, unless marked.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "core/jobs/Action.h"
#include "engine/base/Event.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo {

class Chunk;
class GameData;
class IChunkSerializer;
class ISavedColumn;

// How the saving of one column has ended: Error when nothing of the round is on disk, and Exception for the column that
// was to blame. Loaded columns have a place and their blocks, and light does not matter: those results never come.
QEL_ENUM(SaveResult, int32_t, Undefined = 0, Success = 1, Error = 2, StateUndefined = 3, NotChanged = 4,
         WrongGameMode = 5, DontHaveLight = 6, Exception = 7, AlreadySavedOnDispose = 8, WasNotFilled = 9)

class ISaveManager {
 public:
  virtual ~ISaveManager() = default;

  // --- Columns
  virtual bool IsChunkSaved(const Chunk2i& chunkPos) const = 0;                         // a set in memory
  virtual std::vector<Chunk2i> SavedColumns() const { return {}; }                      // in no order
  virtual std::shared_ptr<const ISavedColumn> ReadColumn(const Chunk2i& chunkPos) = 0;  // null when it is not saved
  // Forgets a column whose file makes no sense, or that the world shall lose. The file is moved aside. Not while
  // saving.
  virtual void SafeDelete(const Chunk2i& chunkPos) = 0;
  // Keeps the contents of a changed column that leaves the world; everything still stands and lives in it. What is
  // taken from it here serves those who ask for the column, until this very version is on disk.
  virtual void KeepUnloaded(Chunk& chunk) = 0;
  virtual IChunkSerializer* LegacyChunkSerializer() { return nullptr; }  // null: nothing of older builds can be read

  // --- The world
  // Starts a round; the snapshot is taken before the call returns. `onComplete` runs on the main thread when its files
  // are in place or it was given up. The loading screen counts the columns of the world, if it is wanted.
  virtual void SaveRound(Core::Action onComplete, bool showLoadingScreen = false) = 0;
  // The number of the round that will hold what happens now, and which round has ended: whether its files are in place.
  // Where nothing is saved here, every round succeeds.
  virtual int64_t NextRound() const { return 0; }
  Engine::Event<int64_t, bool> RoundEnded;
  virtual bool IsSaving() const { return false; }
  virtual bool IsRoundDue() const { return false; }  // so much waits in memory that it should not wait for the clock
  // The last round did not reach the disk. Everything in it counts as changed and is part of the next one.
  virtual bool HasFailed() const { return false; }
  // How the last round went for each column that was loaded when it began. Empty while the saving of columns is off.
  virtual std::vector<SaveResult> ColumnResults() const { return {}; }
  Engine::Event<bool> SavingFailed;  // once, until saving works again; true: the disk is full
  // Before the record of a saved world is read to enter it: finishes an interrupted save and finds the saved columns.
  // Throws when that fails; the world must not be entered then, or what cannot be read now would be overwritten.
  virtual void PrepareWorld(int /*worldId*/) {}
  virtual void DeserializeWorld(const std::string& worldName, int worldId, GameData& gameData,
                                bool worldNameFromFS) = 0;  // throws what was wrong with the file
  // Reads the world file from bytes that a host or a download brought; what stands before a fault is kept.
  virtual void DeserializeWorld(std::span<const uint8_t> /*bytes*/, GameData& /*gameData*/) {}
  virtual std::vector<uint8_t> ReadBinaryGameData(const std::string& /*worldName*/, int /*worldId*/) { return {}; }
  virtual void SerializeWorld(GameData& gameData) = 0;  // the world file alone, at once: for worlds not played now
  virtual void SerializeMinigameWorld(GameData& gameData) = 0;  // without its players

  // --- Switches: games whose world must not be stored turn all three off.
  virtual bool SaveChunks() const = 0;
  virtual bool SavePlayer() const = 0;
  virtual bool SaveWorld() const = 0;
  virtual void SetSaveSettings(bool savePlayer, bool saveWorld, bool saveChunks) = 0;
};

}  // namespace Qel::Quarvo
