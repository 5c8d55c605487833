/*
 * Looks after the worlds on disk: lists and reads them, moves strays into the folder of their id,
 * makes new records, deletes worlds and adapts downloaded ones. A world's folder is called $ and
 * its id, and its record stands in level_buff, level or both. WorldFolders finds the candidates
 * and ReadWorld turns each into a record or null. From these GetSavedWorldsFromFS builds a list
 * and repairs what is out of order, while ReadSavedWorlds gives up in that case. KnownRecords
 * spares both the reading of unchanged files and has its own lock.
 */
#include "persistence/worlds/WorldHelper.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <chrono>

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "core/jobs/IThreadProcessor.h"
#include "core/jobs/ThreadProcessorExtentions.h"
#include "engine/base/Utf8.h"
#include "engine/base/Words.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/EncryptionLib.h"
#include "kitlo/records/PlayerData.h"
#include "native/Terrain.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/ISerializeWorldHandler.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/ILoadingScreen.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/PregeneratedWorldsController.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo::WorldHelper {

namespace Files = Engine::Files;
using Core::DebugQel::LogError;

// --- Names

namespace {

// Blanks at the ends go first, so that they do not use up the permitted length.
std::string Shortened(std::string_view name) {
  return std::string(Engine::FirstLetters(Engine::Trim(name), MAX_NAME_LENGTH));
}

}  // namespace

// Rewrites its argument even when the answer is false: the caller gets the trimmed and shortened
// name back in either case.
bool CheckName(std::string& worldName) {
  worldName = Shortened(worldName);
  // Finds the first byte of a four-byte UTF-8 character, such as an emoji: 0xF0 & 0xF8 is 0xF0,
  // while the 0xC3 that begins an é gives 0xC0. The mask also makes it irrelevant whether char is
  // signed.
  const bool hasRareCharacters = std::ranges::any_of(worldName, [](char c) { return (c & 0xF8) == 0xF0; });
  const std::string lower = Engine::ToLower(worldName);
  return !worldName.empty() && lower != "al" && lower != "vantor" && !hasRareCharacters &&
         worldName.find_first_of("/\\@<>.,*&^%$\"") == std::string::npos;
}

int NewWorldId() {
  int id;
  // Draws again until no folder has the id. Nothing reserves it: it counts as taken only once its
  // folder exists.
  do id = Core::RandomManager::Next(1, 10'000'000);
  while (Files::Exists(PathHelper::WorldPath({}, id)));
  return id;
}

// --- Lists

std::vector<std::string> WorldFolders(const std::filesystem::path& root) {
  std::vector<std::string> folders;
  for (const std::string& name : Files::List(root)) {
    if (name.starts_with('_') || Engine::IsSameIgnoringCase(name, "al")) continue;
    // One of the two record files is enough, because ReadRecord, too, makes do with either.
    if (Files::Exists(root / name / "level") || Files::Exists(root / name / "level_buff")) folders.push_back(name);
  }
  return folders;
}

namespace {

// Whether one can write into the folder. A read-only one of the player's own, as from a disc, is made writable first,
// with everything in it.
bool AllowWriting(const std::filesystem::path& folder) {
  namespace fs = std::filesystem;
  // Making, renaming or removing entries in a folder takes the right to write and to search it.
  // AT_EACCESS asks for the effective user, as the file operations themselves do.
  const auto isOpen = [&] { return faccessat(AT_FDCWD, folder.c_str(), W_OK | X_OK, AT_EACCESS) == 0; };
  if (isOpen()) return true;
  std::error_code error;
  fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, error);
  // The result of the change shows here and not in `error`. When the folder is still closed, its
  // contents are left alone.
  if (!isOpen()) return false;
  for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    std::error_code ignored;  // for files of other users
    const bool isFolder = entry->is_directory(ignored);
    // Links are passed over, because changing their permissions would change the file they point
    // to, which may lie outside the world.
    if (!entry->is_symlink(ignored))
      fs::permissions(*entry, isFolder ? fs::perms::owner_all : fs::perms::owner_write, fs::perm_options::add, ignored);
  }
  return true;
}

// Reads the record of a world, and makes a read-only copy writable, if it is the player's. Null when it cannot be read;
// its folder stays where it is.
std::shared_ptr<GameData> ReadWorld(ISaveManager& saves, const std::string& folder, KnownRecords* known = nullptr) {
  try {
    // The answer does not matter here: a world that stays read-only can still be read and listed.
    AllowWriting(PathHelper::WorldsSavePath() / folder);
    if (known) return known->Read(saves, folder);
    auto world = std::make_shared<GameData>();
    saves.DeserializeWorld(folder, -1, *world, true);
    return world;
  } catch (const std::exception& error) {
    LogError("World is corrupted: " + folder + ": " + error.what());
    return nullptr;
  }
}

// Shared worlds once kept their pictures beside the worlds, named after their ids. Empty: this one has none there.
std::filesystem::path LegacyIcon(const GameData& game) {
  const std::string& id = game.WorldData.SharedInfo.UniqeId;
  // The id becomes part of a path, so one with a slash or a dot, such as a/b, is not looked up. An
  // empty id passes this test and is therefore asked for separately.
  const bool isPlain = std::ranges::all_of(id, [](unsigned char c) { return std::isalnum(c) || c == '_' || c == '-'; });
  if (id.empty() || !isPlain || IsLegacy(game)) return {};
  for (std::filesystem::path source : {PathHelper::LegacyPreviewIconPath(id), PathHelper::CachedIconPath(id)})
    if (Files::Exists(source)) return source;
  return {};
}

// True only when the record now holds another digest, which tells the caller to write it. Pictures
// already in the world's folder or in the cache are kept.
bool ImportLegacyIcon(GameData& game) {
  WorldData& world = game.WorldData;
  const std::filesystem::path source = LegacyIcon(game);
  const std::optional<Engine::Bytes> picture = source.empty() ? std::nullopt : Files::Read(source);
  if (!picture) return false;

  const std::filesystem::path target =
      PathHelper::WorldExtraFilePath("icon.png", world.WorldId, PathHelper::PathType::Screenshot);
  if (!Files::Exists(target) && Files::CreateFolder(target.parent_path())) Files::Write(target, *picture);
  const std::string digest = KitloCore::Encryption::GetDigestAsString(
      std::string_view(reinterpret_cast<const char*>(picture->data()), picture->size()));
  if (const auto cached = PathHelper::CachedIconPath(digest); !Files::Exists(cached)) Files::Write(cached, *picture);
  // With an empty digest before, the first import gives true; the same picture once more gives
  // false and spares a write.
  return std::exchange(world.IconDigest, digest) != digest;
}

// Whether files may still be coming into the folder: something in it has changed within the last two seconds.
bool IsBeingCopied(const std::filesystem::path& folder) {
  const auto now = std::filesystem::file_time_type::clock::now();
  const auto isNew = [&](const std::filesystem::path& path) {
    std::error_code gone;
    const auto age = now - std::filesystem::last_write_time(path, gone);
    // The lower bound matters for files with a date in the future: one from tomorrow has an age of
    // about -86400 seconds and would otherwise hold up the move until then. A file that has
    // vanished does not count as new.
    return !gone && age < std::chrono::seconds(2) && age > -std::chrono::seconds(2);  // some files are from the future
  };
  std::error_code error;
  for (std::filesystem::recursive_directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error))
    if (isNew(entry->path())) return true;
  return isNew(folder);
}

// World 42 is in place in "$42", but not in "$42 copy" or in a folder with its plain name.
bool IsInPlace(const std::string& folder, const GameData& game) {
  return folder == "$" + std::to_string(game.WorldData.WorldId);
}

// Moves a world into the folder of its id, or of a new one where another world has that. Null: it stays where it is,
// and cannot be opened there.
std::shared_ptr<GameData> PutInPlace(ISaveManager& saves, const std::string& folder) {
  const std::filesystem::path from = PathHelper::WorldsSavePath() / folder;
  // Read afresh and not through KnownRecords, because the id and the name are changed below and
  // the known record is shared with lists handed out earlier.
  const std::shared_ptr<GameData> game = IsBeingCopied(from) ? nullptr : ReadWorld(saves, folder);
  if (!game) return nullptr;
  WorldData& world = game->WorldData;
  // Copying "$42" to "$42 copy" gives two records with the id 42. The folder "$42" exists, so the
  // copy gets a new id. Ids below -1 are kept if they are free.
  const bool isTaken =
      world.WorldId == 0 || world.WorldId == -1 || Files::Exists(PathHelper::WorldPath({}, world.WorldId));
  if (isTaken) world.WorldId = NewWorldId();
  world.WorldName = PathHelper::GetComplexDirName(world.WorldName, world.WorldId);
  // The move comes before the writing, since the new id names the new folder. If the move fails,
  // the record on disk is still the old one, and the next reading tries again.
  if (!Files::Move(from, PathHelper::WorldPath({}, world.WorldId))) return nullptr;
  saves.SerializeWorld(*game);
  return game;
}

// Reads all worlds that can be read, each from the folder of its id.
std::vector<std::shared_ptr<GameData>> ReadWorlds(ISaveManager& saves, KnownRecords* known = nullptr) {
  std::vector<std::shared_ptr<GameData>> worlds;
  for (const std::string& folder : WorldFolders(PathHelper::WorldsSavePath())) {
    std::shared_ptr<GameData> game = ReadWorld(saves, folder, known);
    // The first reading may come from KnownRecords. What PutInPlace returns replaces it, or null
    // drops the world from the list.
    if (game && !IsInPlace(folder, *game)) game = PutInPlace(saves, folder);
    if (game) worlds.push_back(std::move(game));
  }
  return worlds;
}

}  // namespace

// Done for what reading does on the way, which is moving and renaming; the list itself is thrown
// away.
void CorrectWorldNames(ISaveManager& saves) { ReadWorlds(saves); }

std::vector<std::shared_ptr<GameData>> GetSavedWorldsFromFS(ISaveManager& saves, KnownRecords* known) {
  std::vector<std::shared_ptr<GameData>> worlds;
  for (std::shared_ptr<GameData>& game : ReadWorlds(saves, known)) {
    const int id = game->WorldData.WorldId;
    // Guest copies are never listed, and this check comes before the import of pictures, so
    // nothing is written for them.
    if (game->IsPeer2PeerClient) {  // the copy of a host's world; such copies have ids below -1
      if (id < -1) Files::DeleteTree(PathHelper::WorldPath({}, id));
      continue;
    }
    if (ImportLegacyIcon(*game)) saves.SerializeWorld(*game);
    game->WorldData.Size = 0;
    worlds.push_back(std::move(game));
  }
  return worlds;
}

// Made for workers: it moves, deletes and imports nothing. As soon as one world needs that, the
// whole result is nullopt, and GetSavedWorldsFromFS has to do the reading. Worlds that cannot be
// read are left out, as they are there.
std::optional<std::vector<std::shared_ptr<GameData>>> ReadSavedWorlds(ISaveManager& saves, KnownRecords& known) {
  std::vector<std::shared_ptr<GameData>> worlds;
  for (const std::string& folder : WorldFolders(PathHelper::WorldsSavePath())) {
    const std::shared_ptr<GameData> game = ReadWorld(saves, folder, &known);
    if (!game) continue;
    // The id is checked as well, since a folder "$-5" with the id -5 would match by name.
    const bool isInOrder = IsInPlace(folder, *game) && game->WorldData.WorldId > 0;
    if (!isInOrder || game->IsPeer2PeerClient || !LegacyIcon(*game).empty()) return std::nullopt;
    worlds.push_back(game);
  }
  return worlds;
}

std::shared_ptr<GameData> KnownRecords::Read(ISaveManager& saves, const std::string& folder) {
  const std::filesystem::path path = PathHelper::WorldsSavePath() / folder;
  // Four values, the time and size of both files, in a fixed order. A change in any of them makes
  // the known record out of date.
  Stamp stamp{};
  for (size_t i = 0; const char* name : {"level", "level_buff"}) {
    stamp[i++] = Files::ModifiedUtc(path / name);
    stamp[i++] = Files::Size(path / name);
  }
  {
    std::lock_guard guard(_lock);
    const auto known = _byFolder.find(folder);
    // Every caller gets the same object while the stamp holds, so a change to it is seen in all
    // lists that contain it.
    if (known != _byFolder.end() && known->second.When == stamp) return known->second.Game;
  }
  auto game = std::make_shared<GameData>();
  // Read without the lock, so that a slow file does not hold up other folders. Two threads may
  // then read the same one, and the later result is kept.
  saves.DeserializeWorld(folder, -1, *game, true);
  game->WorldData.Size = 0;
  std::lock_guard guard(_lock);
  // The stamp was taken before the reading. If the file changes meanwhile, the stored stamp is the
  // older one, and the next call reads again.
  _byFolder[folder] = {stamp, game};
  return game;
}

void KnownRecords::Forget(int worldId) {
  std::lock_guard guard(_lock);
  // The key is the folder's name, so this reaches worlds that are in place.
  _byFolder.erase("$" + std::to_string(worldId));
}

bool SavesExist() { return !WorldFolders(PathHelper::WorldsSavePath()).empty(); }

void SortWorldsByLastPlayedTime(std::vector<std::shared_ptr<GameData>>& worlds) {
  // Latest time first.
  for (size_t p = 0; p < worlds.size(); ++p)
    for (size_t q = p + 1; q < worlds.size(); ++q)
      if (worlds[q]->WorldData.LastTimePlayed > worlds[p]->WorldData.LastTimePlayed) std::swap(worlds[p], worlds[q]);
  const auto last = std::ranges::find(worlds, PrefsManager::I().LastPlayedId.Get(),
                                      [](const auto& game) { return game->WorldData.WorldId; });
  // Brings the world of LastPlayedId to the front and keeps the order of the others: 5, 8, 3 with
  // 3 as the last becomes 3, 5, 8.
  if (last != worlds.end()) std::rotate(worlds.begin(), last, last + 1);
}

bool IsLegacy(const GameData& world) {
  // Only the id is put into lower case, so LegacyPrefix has to be written that way.
  return Engine::ToLower(world.WorldData.SharedInfo.UniqeId).starts_with(LegacyPrefix);
}

// --- New worlds

void CreateRandomWorld(const NewWorld& wish, GameData& game) {
  const int id = NewWorldId();
  std::string name = Shortened(wish.Name);
  // A wish of blanks, or one with no visible part, ends here. FallbackName is used as it is, so
  // the caller must have filled it in for such wishes.
  if (PathHelper::GetPureName(name).empty()) name = wish.FallbackName;

  const int64_t seed = wish.Seed.value_or(Core::RandomManager::Next(INT32_MIN, INT32_MAX));
  // The low 32 bits choose the starting place, while RandomSeed keeps all 64. Two seeds that
  // differ only above them ask for the same place.
  const auto low = int32_t(seed);
  WorldData world;
  world.Time = 600;
  world.DataVersion = WorldSerializer::DATA_VERSION;
  world.WorldName = PathHelper::GetComplexDirName(name, id);
  world.WorldId = id;
  world.IsNew = true;
  world.BiomeMapVersion = 3;
  world.LevelDifficulty = wish.Difficulty;
  world.GameType = wish.GameType;
  world.WasCreative = wish.GameType == GameType::Creative;
  world.WorldType = wish.WorldType;
  world.RandomSeed = seed;
  world.GeneratorVersion = WorldSerializer::GENERATOR_VERSION;
  const bool isFlat = wish.WorldType == WorldType::Flat;
  // Flat land gets lakes and villages only on request, and no dungeons. UseDecorations must be
  // true here: StartGenerator takes a false one on other land for a record without choices and
  // turns everything on.
  world.GeneratorData = {.Version = WorldSerializer::GENERATOR_DATA_VERSION,
                         .UseDecorations = true,
                         .UseDungeons = !isFlat,
                         .UseWaterLakes = !isFlat || wish.UseLakes,
                         .UseLavaLakes = !isFlat || wish.UseLakes,
                         .UseVillages = !isFlat || wish.UseVillages};
  world.AlwaysDay = wish.AlwaysDay && wish.GameType == GameType::Creative;
  // Both coordinates come from the seed and stay below 2048. For the seed 5, x is 5 and z is 495,
  // because the low eleven bits of the constant are 490 and 490 ^ 5 is 495.
  const Vector3i wanted(MathHelper::Mod(low, 2048), 126, MathHelper::Mod(low ^ 0x107559EA, 2048));
  // The generator reads the seed, the world type and the choices from the record, so those have to
  // be set by now.
  world.WorldSpawnPosition = GetSpawnPosition(*StartGenerator(world), wanted);
  game.WorldData = std::move(world);

  // Called for its effect, as the result is not used: the loop below can only place players who
  // are in the list.
  game.GetPlayerData(GameData::LocalPlayerId);
  for (const auto& player : game.GetPlayers())
    player->SpawnPosition = player->RespawnPosition = game.WorldData.WorldSpawnPosition;
}

void PrepareLoadWorld(IServiceLocator& container) {
  PregeneratedWorldsController* catalogue = container.Network() ? container.Network()->PregeneratedWorlds() : nullptr;
  if (catalogue) catalogue->ClearIconCache();
}

// --- The land

std::shared_ptr<const Native::Terrain> StartGenerator(const WorldData& world) {
  // Records from before these choices hold none of them: then all are on, but for flat land, which was bare.
  const KitloCore::GeneratorData& chosen = world.GeneratorData;
  // An old record of ordinary land has all choices false and gets all of them as true. An old flat
  // one also has them false, but keeps them so, apart from the decorations.
  const bool isOld = !chosen.UseDecorations && world.WorldType != WorldType::Flat;
  return std::make_shared<Native::Terrain>(Native::TerrainOptions{.Seed = world.RandomSeed,
                                                                  .WorldType = world.WorldType,
                                                                  .UseDecorations = true,
                                                                  .UseDungeons = isOld || chosen.UseDungeons,
                                                                  .UseWaterLakes = isOld || chosen.UseWaterLakes,
                                                                  .UseLavaLakes = isOld || chosen.UseLavaLakes,
                                                                  .UseVillages = isOld || chosen.UseVillages});
}

Vector3i GetSpawnPosition(const Native::Terrain& land, Vector3i wanted) {
  Vector3i place = land.SpawnPosition(wanted);
  // The height is fixed, whatever the generator answers; only x and z are taken from it.
  place.y = 126;
  return place;
}

// The conversion cuts towards zero, so 0.9 and -0.9 both become 0.
int GetTemperature(const Native::Terrain& land, Vector2i pos) { return int(land.Temperature(pos.x, 64, pos.z)); }

std::optional<Vector2i> FindNearestVillage(const Native::Terrain& land, Vector2i pos, int radius) {
  // The height only completes the question; the answer leaves it out.
  const std::optional<Vector3i> village = land.FindNearestVillage({pos.x, 64, pos.z}, radius);
  return village ? std::optional(Vector2i(village->x, village->z)) : std::nullopt;
}

// --- Deleting

namespace {

// Gives a world's folder a name that no list shows, so that nobody finds half a world while it is deleted. Empty: there
// is no such folder, or it cannot be deleted.
std::filesystem::path SetAside(const std::filesystem::path& folder) {
  const std::filesystem::path doomed =
      folder.parent_path() / std::string(PathHelper::DeletedWorld).append(folder.filename().string());
  // An earlier deletion that was cut short may have left a folder of this name, which would be in
  // the way of the move.
  Files::DeleteTree(doomed);
  // Rights are needed for the deletion, too, so a folder that cannot be opened for writing is not
  // moved.
  return AllowWriting(folder) && Files::Move(folder, doomed) ? doomed : std::filesystem::path();
}

}  // namespace

bool DeleteNow(int worldId) {
  const std::filesystem::path folder = PathHelper::WorldPath({}, worldId);
  if (const std::filesystem::path doomed = SetAside(folder); !doomed.empty()) Files::DeleteTree(doomed);
  // Asks whether the folder is gone, so the answer is also true when there was none.
  return !Files::Exists(folder);
}

// The work goes to a worker: it sets the folder aside, counts the files, then removes them one by
// one. What touches the screen, and the final answer, is sent to the main thread. The jobs hold
// `screen` as a plain pointer, so it has to outlive them.
void DeleteData(int worldId, Core::IThreadProcessor& jobs, ILoadingScreen* screen, const std::string& text,
                std::function<void(bool)> onComplete) {
  if (screen) screen->OpenBlocker(text);
  const std::filesystem::path folder = PathHelper::WorldPath({}, worldId);
  auto deleteFiles = [folder, screen, text] {
    const std::filesystem::path doomed = SetAside(folder);
    if (doomed.empty()) return;
    // Collected before the first is removed, since the screen needs the count, and removing files
    // during the walk could disturb it.
    std::vector<std::filesystem::path> files;
    std::error_code error;
    for (auto entry = std::filesystem::recursive_directory_iterator(doomed, error);
         !error && entry != std::filesystem::recursive_directory_iterator(); entry.increment(error))
      if (!entry->is_directory(error)) files.push_back(entry->path());
    const int count = int(files.size());
    if (screen)
      Core::ScheduleToMainThread([screen, text, count] {
        screen->Open(
            {.ScreenType = LoadingScreenType::DeleteFile, .Count = count, .Text = text, .RemoveBlocker = true});
      });
    for (; !files.empty(); files.pop_back()) {
      std::filesystem::remove(files.back(), error);
      // Advances for a file that could not be removed as well, so that the steps add up to Count.
      if (screen) Core::ScheduleToMainThread([screen] { screen->Advance(LoadingScreenType::DeleteFile); });
    }
    // Takes the empty folders, which were not counted, and whatever the loop has left.
    Files::DeleteTree(doomed);
  };
  auto report = [folder, onComplete = std::move(onComplete)] {
    Core::ScheduleToMainThread([folder, onComplete] {
      // Looks at the original place: once the folder was set aside, the world counts as deleted,
      // even if some of its files remain under the other name.
      if (onComplete) onComplete(!Files::Exists(folder));
    });
  };
  jobs.AddTask(std::move(deleteFiles), std::move(report), Core::Priority::High);
}

// --- Downloads

namespace {

constexpr const char* RECORDS[] = {"level_buff", "level"};  // the first that can be read counts

}  // namespace

std::shared_ptr<GameData> ReadRecord(const std::filesystem::path& folder) {
  for (const char* name : RECORDS) try {
      const std::optional<Engine::Bytes> bytes = Files::Read(folder / name);
      if (!bytes) continue;
      // A new record for each attempt, because Deserialize leaves a half-filled one behind when it
      // throws.
      auto game = std::make_shared<GameData>();
      WorldSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, *game);
      return game;
    } catch (const std::exception& error) {
      LogError("The record " + (folder / name).string() + " cannot be read: " + error.what());
    }
  throw std::runtime_error("There is no world in " + folder.string());
}

// Reads the record that came with the download and lays this device's values over it: name, id and
// sharing data from `data`, the counts and the address from `worldInfo`. Nothing is written; the
// caller gets the finished record.
std::shared_ptr<GameData> UpdateDownloadedGameData(const GameData& data, const SharedWorldInfo& worldInfo,
                                                   bool isReviewed, const std::filesystem::path& folder) {
  const std::shared_ptr<GameData> game = ReadRecord(folder);
  WorldData& world = game->WorldData;
  const WorldData& from = data.WorldData;
  game->IsPeer2PeerClient = game->IsPeer2PeerEnabled = false;
  game->Peer2PeerId.clear();
  world.WorldName = from.WorldName;
  world.WorldId = from.WorldId;
  world.ChangedBlocksCount = 0;
  world.IconDigest = from.IconDigest;
  world.MultiplayerType = from.MultiplayerType;
  world.LastTimePlayed = Engine::Time::LocalTicks();

  ClientSharedWorldInfo& info = world.SharedInfo;
  info.UniqeId = from.SharedInfo.UniqeId;
  info.IsDownloaded = true;
  info.IsBenchmark = from.SharedInfo.IsBenchmark;
  info.IsReviewed = isReviewed;
  info.NeedReview = false;
  info.Likes = worldInfo.Likes;
  info.Downloads = worldInfo.Downloads;
  info.Url = worldInfo.Url;
  info.SharingType = from.SharedInfo.SharingType;
  info.OwnerPublicKey = from.SharedInfo.OwnerPublicKey;
  info.ServerVersion = from.SharedInfo.ServerVersion;

  // Everybody starts with the belongings that the owner has left in his world.
  const std::string& own = GameData::LocalPlayerId;
  // The record may already hold an entry under the player's id. It has to go before the copy is
  // chosen, or it could be picked as the last in the list. If he is the owner himself, his entry
  // stays and is the one copied.
  if (info.OwnerPublicKey != own) game->RemovePlayerData(own);
  const GameData::PlayerList players = game->GetPlayers();
  if (players.empty()) {
    game->GetPlayerData(own);
    return game;
  }
  const auto owner = std::ranges::find(players, info.OwnerPublicKey, &PlayerData::PlayerId);  // friends are listed, too
  // Without an entry for the owner the last player serves as the model. It is a copy, so the owner
  // keeps his own entry and id.
  auto copy = std::make_shared<PlayerData>(owner == players.end() ? *players.back() : **owner);
  copy->PlayerId = own;
  game->SetPlayerData(std::move(copy));
  return game;
}

void SerializeWorld(GameData& game, const std::filesystem::path& folder, ISerializeWorldHandler* handler) {
  // Made once, so both files get the same bytes. If either cannot be written, this throws and the
  // handler is not called.
  const std::vector<uint8_t> bytes = WorldSerializer::Serialize(game);
  for (const char* name : RECORDS)
    if (!Files::Write(folder / name, std::as_bytes(std::span(bytes))))
      throw std::runtime_error("The record of the world cannot be written");
  if (handler) handler->OnWorldSerializationCompleted();
}

}  // namespace Qel::Quarvo::WorldHelper
