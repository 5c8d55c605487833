/*
 * Keeps worlds and their columns on disk and in memory, and saves them in rounds. SaveRound copies
 * changed columns on the main thread, a worker packs and commits them through SaveRounds, and
 * Finish takes the outcome back on the main thread. LoadedWorld holds which columns have files and
 * which unloaded ones still wait in memory; ReadColumn, SafeDelete and MarkSaved must agree on it.
 * A round holds its own reference to that world, so it can end after the world was left. An
 * unfinished round must be recovered before a folder is listed or its world file read, as its
 * files still lie in a subfolder.
 */
#include "persistence/SaveManager.h"

#include <mutex>
#include <optional>

#include "core/DebugQel.h"
#include "core/jobs/IThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "persistence/ISavedColumn.h"
#include "persistence/columns/ChunkPathExtensions.h"
#include "persistence/columns/SafeChunkSerializer.h"
#include "persistence/legacy/ChunkSerializer.h"
#include "persistence/legacy/LegacyTiles.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/DataCache.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/INetworkPlayer.h"
#include "shell/ports/IPlayerManager.h"
#include "world/IWorld.h"
#include "world/NewColumn.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;
using Path = std::filesystem::path;
using namespace ChunkPathExtensions;

namespace {

// DAMAGED is appended to the whole file name, extension included, so a file set aside no longer
// ends in the extension that LoadedWorld::Find looks for.
constexpr const char *PRIMARY = "level", *SECONDARY = "level_buff", *DAMAGED = ".bak.error";
constexpr int FIRST_VERSION_WITH_OWN_FURNITURE = 4;
constexpr int64_t DAY = 24000;             // ticks
constexpr int64_t FULL = 8 * 1024 * 1024;  // bytes that are left on a full disk

// Gives an empty vector for an unreadable file as well as for an empty one. Where that difference
// matters, as in ColumnOnDisk::Load, Files::Read is called directly.
std::vector<uint8_t> ReadFile(const Path& file) {
  std::optional<Engine::Bytes> bytes = Files::Read(file);
  if (!bytes) return {};
  const auto* data = reinterpret_cast<const uint8_t*>(bytes->data());
  return {data, data + bytes->size()};
}

// Holds a path, not the contents: each call reads the file as it is at that moment. The shared
// disk keeps it usable after the manager is gone.
class ColumnOnDisk : public ISavedColumn {
 public:
  ColumnOnDisk(std::shared_ptr<SaveDisk> disk, Path file, Chunk2i place)
      : _disk(std::move(disk)), _file(std::move(file)), _place(place) {}

  SerializationResult Load(NewColumn& column) const override {
    // Three answers lead three ways: Missing gives NotFound, There is read, and an unknown state
    // throws. Were the unknown one reported as NotFound, the caller could generate the column anew
    // and save it over the player's.
    const Files::Presence isThere = _disk->Look(_file);
    if (isThere == Files::Presence::Missing) return SerializationResult::NotFound;
    const auto bytes = isThere == Files::Presence::There ? Files::Read(_file) : std::nullopt;
    if (!bytes) throw std::runtime_error(_file.string() + " cannot be read");
    try {
      // When Read throws, the assignment does not happen and the caller's column stays as it was.
      // Only a RecordError turns into Failed; other exceptions pass through.
      column = Read(*bytes);
      return SerializationResult::Success;
    } catch (const RecordError& error) {
      Core::DebugQel::LogError("SCS: Failed: " + std::string(error.what()) + ", " + _file.string());
      return SerializationResult::Failed;
    }
  }
  std::vector<uint8_t> File() const override {
    std::vector<uint8_t> file = ReadFile(_file);
    try {
      // Run only as a check: the column it makes is dropped, and the bytes go out as they were
      // read.
      SafeChunkSerializer::Deserialize(file, _place);
    } catch (const RecordError&) {  // peers would ask for it again and again, and see a hole in the land
      file.clear();
    }
    return file;
  }

 protected:
  // The step of Load that depends on the format. A partly damaged file still yields a column, so
  // the original bytes are copied beside it while they exist; the file itself stays in place.
  virtual NewColumn Read(const Engine::Bytes& bytes) const {
    bool isDamaged = false;
    NewColumn column = SafeChunkSerializer::Deserialize(AsNumbers(bytes), _place, &isDamaged);
    if (isDamaged) Files::Write(_file.string() + DAMAGED, bytes);  // the next save writes only what could be read
    return column;
  }
  // A view, not a copy: valid only while the bytes it was made from live.
  static std::span<const uint8_t> AsNumbers(const Engine::Bytes& bytes) {
    return {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()};
  }

  const std::shared_ptr<SaveDisk> _disk;
  const Path _file;
  const Chunk2i _place;
};

// A column in the form of older builds. Peers get it in today's form.
class OldColumnOnDisk final : public ColumnOnDisk {
 public:
  using ColumnOnDisk::ColumnOnDisk;

  // Goes through Load, and so through the Read below, then packs the column anew. A missing file
  // or one that makes no sense gives an empty vector.
  std::vector<uint8_t> File() const override {
    NewColumn column;
    if (Load(column) != SerializationResult::Success) return {};
    return SafeChunkSerializer::Serialize(ColumnSave(column, _place));
  }

 protected:
  NewColumn Read(const Engine::Bytes& bytes) const override {
    return ChunkSerializer::Deserialize(AsNumbers(bytes), _place, _player);
  }

 private:
  // Copied when the object is made, on the main thread, because Load may run on another one later.
  const std::string _player = GameData::LocalPlayerId;
};

// Furniture once belonged to all worlds together: a world of that time gets its own, in the folder where it lies now.
void AddSharedFurniture(const WorldData& world, const Path& folder) {
  // A world of version 3 goes on to the copy, one of version 4 returns here. The shared file is
  // copied and not moved, since other old worlds may still need it, and furniture the world
  // already owns is left alone.
  if (world.DataVersion >= FIRST_VERSION_WITH_OWN_FURNITURE) return;
  const Path own = PathHelper::GetFurniturePath(folder), shared = PathHelper::GetSharedFurnitureSavePath();
  if (!Files::Exists(own) && Files::Exists(shared)) Files::Copy(shared, own, false);
}

// The record in a copied folder may name the world that was copied: saved under that id, it would replace that one.
void TakeIdOfFolder(WorldData& world, const Path& folder) {
  const std::string name = folder.filename().string();
  // 0 stands for a folder name without an id, and leaves the record untouched. For example, a
  // record with id 3 in a folder with id 7 becomes world 7, and its name is rebuilt to match.
  const int id = PathHelper::IsWorldFolder(name) ? PathHelper::GetIdFromWorldName(name) : 0;
  if (id <= 0 || id == world.WorldId) return;
  world.WorldId = id;
  world.WorldName = PathHelper::GetComplexDirName(world.WorldName, id);
}

}  // namespace

// A column as it was at one moment. Once it has been packed, only the bytes of its file are left of it.
class SaveManager::ColumnInMemory final : public ISavedColumn {
 public:
  // Copies the chunk at once, so later changes to it do not reach this object. Version is copied
  // too, for MarkSaved to tell whether the chunk has changed since.
  explicit ColumnInMemory(const Chunk& chunk) : Place(chunk.WorldPos()), Version(chunk.Version()), _save(chunk) {}

  SerializationResult Load(NewColumn& column) const override {
    // A worker may be packing at this moment. Under the lock the column is found in one of its two
    // forms, never between them.
    std::lock_guard lock(_mutex);
    column = _save ? _save->Restore() : SafeChunkSerializer::Deserialize(_file, Place);
    return SerializationResult::Success;
  }
  std::vector<uint8_t> File() const override {
    Pack();
    // Read without the lock: once Pack has returned, _save is empty, and later calls to Pack leave
    // before they touch _file.
    return _file;
  }
  void Pack() const {
    std::lock_guard lock(_mutex);
    if (!_save) return;
    // _save is given up last. If serializing throws, the column is still there and a later call
    // can try again. A second thread waits at the lock and then finds nothing to do.
    _file = SafeChunkSerializer::Serialize(*_save);
    _file.shrink_to_fit();
    _save.reset();
  }

  const Chunk2i Place;
  const uint32_t Version;

 private:
  mutable std::mutex _mutex;
  // One of these two members holds the column: _save until it is packed, _file from then on. They
  // are mutable because packing changes the form and not the content.
  mutable std::optional<ColumnSave> _save;  // holds some 200 KB of cells and light
  mutable std::vector<uint8_t> _file;       // some 4 KB
};

// An index of the world's columns, so that questions about them need no disk. The folder is listed
// once, when this is made; afterwards MarkSaved and SafeDelete keep the sets in step with the
// files.
struct SaveManager::LoadedWorld {
  // Throws when the folder cannot be read: columns taken for missing would be made anew, and saved over the player's.
  LoadedWorld(Path folder, SaveDisk& disk) : Folder(std::move(folder)) {
    Find(disk, EXTENSION, Saved);
    Find(disk, ChunkSerializer::EXTENSION, SavedLongAgo);
  }

  void Find(SaveDisk& disk, const char* extension, std::unordered_set<Chunk2i>& places) const {
    const auto names = disk.List(Folder, std::string("c*") + extension);
    // A failed listing has no value and is not the same as an empty one, which simply means that
    // no such columns are saved.
    if (!names) throw std::runtime_error("The world in " + Folder.string() + " cannot be read");
    for (const std::string& name : *names)
      if (const auto place = GetPlace(name, extension)) places.insert(*place);
  }

  const Path Folder;
  // Null while the world is prepared but not yet played. Loaded compares this pointer to notice
  // that another game has begun.
  GameData* Game = nullptr;
  std::unordered_set<Chunk2i> Saved, SavedLongAgo;  // by an older build: counts where there is no newer file
  std::unordered_map<Chunk2i, std::shared_ptr<const ColumnInMemory>> Kept;  // unloaded, and not on disk yet
};

// Shared by both threads, but in turns: the worker reads Columns and WorldFile and sets Broken
// before it schedules Finish, while Steps and Results are used on the main thread alone.
struct SaveManager::Round {
  int64_t Number = 0;
  std::shared_ptr<LoadedWorld> World;
  std::vector<uint8_t> WorldFile;
  std::vector<std::shared_ptr<const ColumnInMemory>> Columns;  // the loaded ones first
  // Stays null when the round failed elsewhere, such as at a write or at the world file. It is
  // only compared, never followed.
  const ColumnInMemory* Broken = nullptr;                      // column whose file could not be made
  std::vector<SaveResult> Results;                             // of all loaded columns, in the same order
  Core::Action OnComplete;
  int Steps = 0;  // of the loading screen, still to come
};

// Ends what earlier rounds left in each world folder before worlds are read. A failure is not
// reported here, because PrepareWorld tries again and refuses the world if that fails too.
SaveManager::SaveManager(IServiceLocator& container, Core::IThreadProcessor& jobs, std::unique_ptr<SaveDisk> disk)
    : _container(container), _jobs(jobs), _disk(std::move(disk)) {
  const Path root = PathHelper::WorldsSavePath();
  for (const std::string& name : Files::List(root, "$*"))
    if (PathHelper::IsWorldFolder(name)) SaveRounds::Recover(root / name, *_disk);
  _subscriptions.Add<&SaveManager::OnEjectedGame>(_container.EjectedGame, this);
}

SaveManager::~SaveManager() = default;

// Counts from the next round on: one under way already holds its columns and its world file.
void SaveManager::SetSaveSettings(bool savePlayer, bool saveWorld, bool saveChunks) {
  _savePlayer = savePlayer;
  _saveWorld = saveWorld;
  _saveChunks = saveChunks;
}

// Needs a game, unless a world is prepared: then both pointers are null and the prepared one is
// returned. Another game leads to a new listing of the folder, which can throw.
SaveManager::LoadedWorld& SaveManager::Loaded() const {
  GameData* game = _container.GameData();
  if (_loaded && _loaded->Game == game) return *_loaded;
  const Path folder = PathHelper::WorldPath({}, game->WorldData.WorldId);
  // Takes over what PrepareWorld has listed instead of listing again, but only if it belongs to no
  // game yet and has the same folder.
  const bool isPrepared = _loaded && !_loaded->Game && _loaded->Folder == folder;
  if (!isPrepared) _loaded = std::make_shared<LoadedWorld>(folder, *_disk);
  _loaded->Game = game;
  return *_loaded;
}

void SaveManager::PrepareWorld(int worldId) {
  const Path folder = PathHelper::WorldPath({}, worldId);
  // A running round may be writing to the very folder that Recover would empty, hence the test for
  // it first. Recover must also come before the listing below, or columns it moves into place
  // would be missing from Saved.
  if (IsSaving() || !SaveRounds::Recover(folder, *_disk))
    throw std::runtime_error("The last save of the world in " + folder.string() + " cannot be finished");
  _loaded = std::make_shared<LoadedWorld>(folder, *_disk);
}

// The world is left: an unfinished round is ended on a worker, and failures are forgotten.
void SaveManager::OnEjectedGame() {
  if (!_loaded) return;
  // The task owns the world and shares the disk, so it does not need the manager. Columns still in
  // Kept go with the world: a last round has to be started before this. A round that ends later
  // finds another _loaded and leaves the new state alone.
  _jobs.AddTask([world = std::move(_loaded), disk = _disk] { SaveRounds::Recover(world->Folder, *disk); },
                Core::Priority::Medium);
  _loaded = nullptr;
  _hasFailed = false;
}

// --- Columns

bool SaveManager::MayWriteColumns() const {
  // Stricter than the test for the world file: when this is false, SaveRound may still write a
  // round with no columns in it.
  const GameData* game = _container.GameData();
  return ChunkSerializationEnabled && _saveChunks && game && RulesOf(*game).SavesColumns &&
         !game->WorldData.SharedInfo.IsBenchmark;
}

// A kept column counts as saved although it may have no file yet; otherwise one unloaded a moment
// ago would look as if it had never existed.
bool SaveManager::IsChunkSaved(const Chunk2i& place) const {
  const LoadedWorld& world = Loaded();
  return world.Saved.contains(place) || world.Kept.contains(place) || world.SavedLongAgo.contains(place);
}

std::vector<Chunk2i> SaveManager::SavedColumns() const {
  // One place can be in several sets, so they are merged first. Saved {A, B}, SavedLongAgo {B} and
  // Kept {B, C} give three places, in no fixed order.
  const LoadedWorld& world = Loaded();
  std::unordered_set<Chunk2i> places(world.Saved.begin(), world.Saved.end());
  places.insert(world.SavedLongAgo.begin(), world.SavedLongAgo.end());
  for (const auto& [place, column] : world.Kept) places.insert(place);
  return {places.begin(), places.end()};
}

// Tries the sources from newest to oldest: the loaded chunk, the kept copy, today's file, the
// older build's file. The order matters, since a kept column may be newer than its file. Null
// means that the place is in none of them.
std::shared_ptr<const ISavedColumn> SaveManager::ReadColumn(const Chunk2i& place) {
  const LoadedWorld& world = Loaded();
  const Chunk* chunk = _container.World() ? _container.World()->GetChunk(place) : nullptr;
  if (chunk && chunk->State().CanBeSaved()) return std::make_shared<ColumnInMemory>(*chunk);
  if (const auto kept = world.Kept.find(place); kept != world.Kept.end()) return kept->second;
  if (world.Saved.contains(place))
    return std::make_shared<ColumnOnDisk>(_disk, world.Folder / GetFileName(place), place);
  if (!world.SavedLongAgo.contains(place)) return nullptr;
  return std::make_shared<OldColumnOnDisk>(_disk, world.Folder / GetFileName(place, ChunkSerializer::EXTENSION), place);
}

// Moves the file of a damaged column aside, and also the one of an older build: what lay in its chests lies elsewhere
// by now. While one of them stays in place, nothing new must be saved over it. A round that is under way may still
// bring the column back.
void SaveManager::SafeDelete(const Chunk2i& place) {
  LoadedWorld& world = Loaded();
  // Goes first, as ReadColumn would prefer the kept copy to the files.
  world.Kept.erase(place);
  const auto setAside = [&](std::unordered_set<Chunk2i>& places, const char* extension) {
    if (!places.contains(place)) return;
    const Path file = world.Folder / GetFileName(place, extension);
    const Files::Presence isThere = _disk->Look(file);
    // A missing file is as good as moved. If the move fails, the place stays in its set and goes
    // on counting as saved.
    if (isThere == Files::Presence::Missing || _disk->Move(file, file.string() + DAMAGED)) places.erase(place);
  };
  // The older file goes first. If it cannot be moved, the newer one stays in front of it; the
  // other way round, ReadColumn would fall back to the old file and bring back outdated contents.
  setAside(world.SavedLongAgo, ChunkSerializer::EXTENSION);
  if (!world.SavedLongAgo.contains(place)) setAside(world.Saved, EXTENSION);
}

IChunkSerializer* SaveManager::LegacyChunkSerializer() {
  // One reader for the whole program, made at the first call. The caller must not delete it.
  static LegacyTiles::TileReader reader;
  return &reader;
}

void SaveManager::KeepUnloaded(Chunk& chunk) {
  // After a failure IsRoundDue no longer asks for rounds, so Kept could grow for long; land that
  // can be made again is not added to it.
  if (_hasFailed && chunk.IsUntouchedLand()) return;  // unchanged land can be generated again
  if (!MayWriteColumns()) return;
  const auto kept = std::make_shared<ColumnInMemory>(chunk);
  // Replaces an older copy of the same place. A round that already took the older one keeps its
  // own reference.
  Loaded().Kept[kept->Place] = kept;
  // Packing early saves memory: 256 columns take about 50 MB as cells and about 1 MB as files. If
  // a round packs the column first, this task finds nothing to do.
  _jobs.AddTask([kept] { kept->Pack(); }, Core::Priority::Caching);
}

// --- Rounds

bool SaveManager::IsRoundDue() const { return !_hasFailed && _loaded && _loaded->Kept.size() > MAX_KEPT; }

void SaveManager::UpdateTimes(WorldData& played) const {
  if (const IVantorEvents* clock = _container.VantorEvents()) {
    played.Time = clock->Time();
    // At tick 50000 the time of day is 2000, two full days being taken off. Without a clock both
    // times stay as they were.
    played.DayTime = clock->Time() % DAY;
  }
  played.LastTimePlayed = Engine::Time::LocalTicks();
}

// Must run before the world is serialized, or the file would hold the times of an earlier save.
void SaveManager::UpdateRecords(GameData& game) const {
  UpdateTimes(game.WorldData);
  if (_savePlayer && _container.Network())
    for (INetworkPlayer* player : _container.Network()->PlayerManager().GetPlayers()) player->SavePlayer();
}

void SaveManager::ShowLoadingScreen(Round& round) const {
  ILoadingScreen* screen = _container.LoadingScreen();
  // Counts all loaded columns, changed or not. With 400 loaded, 30 of them changed, and 10 kept,
  // there are 410 steps: the worker's columns bring 40, and Finish the other 370. 0 means that no
  // screen was opened.
  round.Steps = screen ? _container.World()->GetAllChunksCount() + int(round.World->Kept.size()) : 0;
  if (round.Steps == 0) return;
  screen->Open({.ScreenType = LoadingScreenType::SaveChunk,
                .Count = round.Steps,
                .Text = _container.LocalizationController()->LoadingSave(),
                .ShowHint = HintType::Any});
}

void SaveManager::AdvanceLoadingScreen(Round& round) const {
  if (round.Steps == 0) return;
  --round.Steps;
  // Asked for anew at each step, since the screen may be gone by now.
  if (ILoadingScreen* screen = _container.LoadingScreen()) screen->Advance(LoadingScreenType::SaveChunk);
}

void SaveManager::SaveRound(Core::Action onComplete, bool showLoadingScreen) {
  GameData* game = _container.GameData();
  // Each call uses up a number, even if nothing is to be saved, so whoever noted NextRound gets a
  // RoundEnded with it. In that case the event and onComplete come before this method returns.
  const int64_t number = ++_lastRound;
  if (!game || !_saveWorld || !RulesOf(*game).SavesWorld) {
    _columnResults = FirstResults(false);
    RoundEnded.Raise(number, true);
    if (onComplete) onComplete();
    return;
  }
  UpdateRecords(*game);
  // Also brings _loaded up to date, and so must come before the round takes it.
  LoadedWorld& world = Loaded();
  auto round = std::make_shared<Round>();
  round->Number = number;
  round->World = _loaded;
  round->OnComplete = std::move(onComplete);
  round->Results = FirstResults(MayWriteColumns());
  if (MayWriteColumns()) {
    for (const Chunk* chunk : _container.World()->GetAllChunks())
      if (chunk->MustBeSaved()) {
        // The copy in Kept is dropped so that no place is in the round twice. Should the round
        // fail, the chunk is still marked as changed and the next round takes it.
        round->Columns.push_back(std::make_shared<ColumnInMemory>(*chunk));
        world.Kept.erase(chunk->WorldPos());  // outdated: the column was loaded again since
      }
    for (const auto& [place, save] : world.Kept) round->Columns.push_back(save);
    if (showLoadingScreen) ShowLoadingScreen(*round);
  }
  // Made on the main thread, in the same call as the copies of the columns, so that the world file
  // and the columns belong to one moment.
  round->WorldFile = WorldSerializer::Serialize(*game);

  // Raised only after the copying and serializing above: if they threw with the count already
  // raised, IsSaving would stay true for ever.
  ++_rounds;
  _jobs.AddTask(
      [this, round, showLoadingScreen, disk = _disk] {
        const ColumnInMemory* written = nullptr;
        auto make = [&](const ColumnInMemory& column) {
          // Noted before the bytes are made, so that the handler below knows which column threw.
          written = &column;
          if (showLoadingScreen) Core::ScheduleToMainThread([this, round] { AdvanceLoadingScreen(*round); });
          return column.File();
        };
        std::vector<RoundFile> files;
        // Nothing is packed yet: Commit calls these one by one as it writes. They refer to
        // elements of round->Columns, which must not change until Commit returns.
        for (const auto& column : round->Columns)
          files.push_back({GetFileName(column->Place), [&make, &column] { return make(*column); }});
        for (const char* name : {SECONDARY, PRIMARY})
          files.push_back({name, [&] {
                             // The columns are done by now. Without this, a fault from here on
                             // would be blamed on the last of them.
                             written = nullptr;
                             return round->WorldFile;
                           }});
        bool isDone = false;
        try {
          // All exceptions are caught around this, because Finish has to run for every round: it
          // lowers the count and calls OnComplete.
          isDone = SaveRounds::Commit(round->World->Folder, files, *disk);
        } catch (...) {
          Core::DebugQel::LogCaught("Saving the world");
          round->Broken = written;
        }
        // Uses the manager itself, which must therefore outlive its rounds.
        Core::ScheduleToMainThread([this, round, isDone] { Finish(*round, isDone); });
      },
      Core::Priority::Medium);
}

// What becomes of each loaded column in a round that writes columns, or none. Undefined: it is being written.
std::vector<SaveResult> SaveManager::FirstResults(bool isWritten) const {
  // Walks the chunks in the same order as SaveRound does. SetResults relies on this: each
  // Undefined stands for the next loaded column of the round.
  std::vector<SaveResult> results;
  if (!_saveChunks || !ChunkSerializationEnabled || !_container.World()) return results;
  for (const Chunk* chunk : _container.World()->GetAllChunks())
    if (chunk->State().CanBeSaved())
      results.push_back(!isWritten             ? SaveResult::WrongGameMode
                        : chunk->MustBeSaved() ? SaveResult::Undefined
                                               : SaveResult::NotChanged);
  return results;
}

void SaveManager::SetResults(Round& round, bool isDone) {
  // Moves on only at an Undefined. With results Undefined, NotChanged, Undefined, columns A and C,
  // and C broken, the outcome is Error, NotChanged, Exception. Kept columns come after the loaded
  // ones and get no result.
  auto column = round.Columns.begin();
  for (SaveResult& result : round.Results)
    if (result == SaveResult::Undefined)
      result = isDone                              ? SaveResult::Success
               : (column++)->get() == round.Broken ? SaveResult::Exception
                                                   : SaveResult::Error;
  _columnResults = std::move(round.Results);
}

// Call it only for a round of the world that is still loaded, as Finish does: it changes _loaded
// and not the round's own world.
void SaveManager::MarkSaved(const Round& round) {
  for (const auto& save : round.Columns) {
    const Chunk2i& place = save->Place;
    _loaded->Saved.insert(place);
    // The column may have been loaded, changed and unloaded again during the round. Then Kept
    // holds another object, which is newer than the file and must stay.
    if (const auto kept = _loaded->Kept.find(place); kept != _loaded->Kept.end() && kept->second == save)
      _loaded->Kept.erase(kept);
    Chunk* chunk = _container.World() ? _container.World()->GetChunk(place) : nullptr;
    // A chunk that changed during the round has another version by now and stays marked for the
    // next one.
    if (chunk && chunk->Version() == save->Version) chunk->SetIsChanged(false);
  }
}

// Lowers the count first and stores the results before the event, so listeners see the round as
// ended and can read ColumnResults. OnComplete is called last, after a failure too.
void SaveManager::Finish(Round& round, bool isDone) {
  --_rounds;
  while (round.Steps > 0) AdvanceLoadingScreen(round);  // columns that had not changed count as saved
  SetResults(round, isDone);
  // False when the world was left meanwhile: its outcome must not touch the state of the next one.
  // SavingFailed is raised at the first failure in a row only, and tells whether less than 8 MB
  // are free.
  if (round.World == _loaded) {
    if (isDone)
      MarkSaved(round);
    else if (!_hasFailed)
      SavingFailed.Raise(Files::FreeBytes(round.World->Folder) < FULL);
    _hasFailed = !isDone;
  }
  // Done after a failure as well, since some files may have been moved into place before it.
  if (_container.DataCache())
    _container.DataCache()->Invalidate(PathHelper::GetIdFromWorldName(round.World->Folder.filename().string()));
  RoundEnded.Raise(round.Number, isDone);
  if (round.OnComplete) round.OnComplete();
}

// --- The world file

std::vector<uint8_t> SaveManager::ReadBinaryGameData(const std::string& worldName, int worldId) {
  // Takes the first file that is not empty, without a look at what is in it.
  for (const char* name : {SECONDARY, PRIMARY})
    if (std::vector<uint8_t> bytes = ReadFile(PathHelper::WorldFilePath(name, worldName, worldId)); !bytes.empty())
      return bytes;
  throw std::runtime_error("The world " + worldName + " has no file");
}

void SaveManager::DeserializeWorld(const std::string& worldName, int worldId, GameData& gameData, bool fromFS) {
  std::exception_ptr fault;
  // The second file is tried first, and the next one only if it is missing or fails. If both fail,
  // the error of PRIMARY is thrown.
  for (const char* name : {SECONDARY, PRIMARY}) {
    const Path file = PathHelper::WorldFilePath(name, worldName, worldId, fromFS);
    if (_disk->Look(file) == Files::Presence::Missing) continue;
    try {
      GameData read;  // a file that breaks off must not leave half a world behind
      WorldSerializer::Deserialize(ReadFile(file), read);
      AddSharedFurniture(read.WorldData, file.parent_path());
      TakeIdOfFolder(read.WorldData, file.parent_path());
      // The caller's data is replaced only now, when all steps have succeeded.
      gameData = std::move(read);
      return;
    } catch (const std::exception& error) {
      Core::DebugQel::LogError("The world file " + file.string() + " cannot be read: " + error.what());
      fault = std::current_exception();
    }
  }
  if (fault) std::rethrow_exception(fault);
  throw std::runtime_error("The world " + worldName + " has no file");
}

// Unlike the overload above, it reads straight into the caller's data and does not throw on
// damage. There is no folder to take an id from, so the one in the record decides where furniture
// goes.
void SaveManager::DeserializeWorld(std::span<const uint8_t> bytes, GameData& gameData) {
  try {
    WorldSerializer::Deserialize(bytes, gameData);
    AddSharedFurniture(gameData.WorldData, PathHelper::WorldPath({}, gameData.WorldData.WorldId));
  } catch (const std::exception& error) {
    Core::DebugQel::LogException(error);  // keeps what was read before the damage
  }
}

// Writes the world file at once on the calling thread, outside the rounds and without columns.
void SaveManager::SerializeWorld(GameData& gameData) {
  if (!_saveWorld) return;
  WorldData& world = gameData.WorldData;
  // The clock belongs to the game being played, so another world keeps its own times.
  if (_container.GameInjected() && &gameData == _container.GameData()) UpdateTimes(world);
  const std::vector<uint8_t> bytes = WorldSerializer::Serialize(gameData);
  const Path folder = PathHelper::WorldPath(world.WorldName, world.WorldId);
  _disk->CreateFolder(folder);
  if (!IsSaving()) SaveRounds::Recover(folder, *_disk);  // or an older round would later replace what is written now
  // The second file is read first: an old one must not stay. Until the first is written it may be the only sound one.
  const bool isFirst = _disk->Look(folder / PRIMARY) == Files::Presence::Missing &&
                       _disk->Look(folder / SECONDARY) == Files::Presence::Missing;
  // On a first save only PRIMARY is written; SECONDARY joins at the next one. If this write works
  // and the one of PRIMARY fails, readers still get the new state, as they try SECONDARY first.
  const bool isStale = !isFirst && !_disk->Write(folder / SECONDARY, bytes, true);
  if (isStale) Core::DebugQel::LogError("Cant save secondary");
  if (!_disk->Write(folder / PRIMARY, bytes, true)) {
    Core::DebugQel::LogError("Cant save primary");
  } else if (isStale) {
    std::error_code ignored;
    // Reached when only PRIMARY could be written: with the old SECONDARY gone, readers go on to
    // the new file. If both writes fail, nothing is removed.
    std::filesystem::remove(folder / SECONDARY, ignored);
  }
  if (_container.DataCache()) _container.DataCache()->Invalidate(world.WorldId);
}

void SaveManager::SerializeMinigameWorld(GameData& gameData) {
  gameData.ClearPlayers();
  // SerializeWorld does nothing while _saveWorld is off, so it is switched on for this one call.
  // The players are cleared from the caller's own object, not from a copy.
  const bool wasOn = std::exchange(_saveWorld, true);
  SerializeWorld(gameData);
  _saveWorld = wasOn;
}

}  // namespace Qel::Quarvo
