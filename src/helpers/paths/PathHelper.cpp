/*
 * Composes the paths of saves, downloads, caches and archives out of roots, fixed folder names and
 * ids. The builders stack on one another, from a root to a world or blueprint, then to an extra
 * folder and a file; the names of files and blueprints handed to them pass Plain, which throws,
 * before they are joined. The only shared state is the id of the loaded world, which has to be set
 * before id -1 leads to a real one. Other functions choose the data folder, clear leftovers, and
 * copy, measure or list folders.
 */
#include "helpers/paths/PathHelper.h"

#include <algorithm>
#include <atomic>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/base/Numbers.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "kitlo/Guid.h"

namespace Qel::Quarvo::PathHelper {

namespace {

namespace Files = Engine::Files;
namespace fs = std::filesystem;

// What id -1 stands for in WorldPath. Atomic, as one thread may compose paths while another
// announces a world.
std::atomic<int> loadedWorld = -1;

std::string_view Plain(std::string_view name) {
  if (!IsPlainName(name)) throw std::invalid_argument("Not a plain name: '" + std::string(name) + "'");
  return name;
}

std::string_view GetDirectoryPath(PathType pathType) {
  constexpr std::string_view NAMES[] = {PackDirectoryPath, ScreenshotDirectoryPath, FurnitureSavePath};
  // As size_t a negative value becomes huge, so one comparison refuses both ends. The names above
  // stand in the order of PathType.
  auto index = static_cast<size_t>(pathType);
  if (index >= std::size(NAMES)) throw std::out_of_range("pathType");
  return NAMES[index];
}

// Does not check the name: callers pass constants, composed names or what Plain has let through.
// An absolute name would replace the root in the join.
Path Data(std::string_view name) { return MobileSavePath() / name; }
Path Cache(std::string_view name) { return Engine::Paths::Cache() / name; }

std::string IconName(std::string_view id) { return "icon" + std::string(Plain(id)) + ".png"; }

// A world, or the player's plans. A world whose first record was damaged has the second alone.
bool IsBuilt(const fs::directory_entry& entry) {
  std::error_code closed;
  return entry.path().filename() == BlueprintSavePath || fs::is_regular_file(entry.path() / "level", closed) ||
         fs::is_regular_file(entry.path() / "level_buff", closed);
}

// Whether the game may spread its files there: the folder is empty, or holds something that only the game or its player
// has put there.
bool IsFree(const Path& folder) {
  std::error_code closed;  // ignored: folders of other users may be unreadable
  // A folder that does not exist yet gives the end iterator at once and so counts as empty.
  fs::directory_iterator entry(folder, closed), end;
  if (entry == end) return true;
  for (; entry != end; entry.increment(closed)) {
    const Path name = entry->path().filename();
    // One such entry is enough, whatever lies beside it. These three names count only as files, so
    // a folder called "lock" proves nothing.
    const bool isFile = name == "lock" || name == "preferences.txt" || name == "online.json";
    if ((isFile && entry->is_regular_file(closed)) || IsBuilt(*entry)) return true;
  }
  return false;
}

// Stricter than IsFree: worlds alone do not count, since they may have been copied in by hand.
bool HasRunIn(const Path& folder) {
  std::error_code closed;
  return fs::is_regular_file(folder / "lock", closed) || fs::is_regular_file(folder / "preferences.txt", closed);
}

bool HasBuilt(const Path& folder) {
  std::error_code closed;
  for (fs::directory_iterator entry(folder, closed), end; entry != end; entry.increment(closed))
    if (IsBuilt(*entry)) return true;
  return false;
}

}  // namespace

bool IsPlainName(std::string_view name) {
  // The length is given because the text would otherwise end before its NUL, which must be refused
  // too. The backslash is refused on all platforms, though not all take it for a separator.
  constexpr std::string_view REFUSED("/\\\0", 3);
  return !name.empty() && name != "." && name != ".." && name.find_first_of(REFUSED) == std::string_view::npos;
}

// --- Worlds

void SetLoadedWorld(int worldId) { loadedWorld = worldId; }

// The order of the tests matters. IsFree is content with a single world, so both tests for the
// inner folder come first: with a copied world in the named folder and a "lock" file in "quarvo"
// below it, the inner one is taken. An empty path comes back unchanged.
Path OwnFolder(const Path& named) {
  const Path inside = named / "quarvo";
  // What was put beside it since, such as a world from another machine, must not hide what was built there.
  if (!named.empty() && !HasRunIn(named) && HasRunIn(inside)) return inside;
  // Versions that knew no folder inside have begun anew beside the worlds there.
  if (!named.empty() && !HasBuilt(named) && HasBuilt(inside)) return inside;
  if (named.empty() || IsFree(named)) return named;
  if (IsFree(inside)) return inside;
  throw std::runtime_error("Other files than the game's lie in " + named.string() + " and in " + inside.string() +
                           ". Choose another folder with --data-dir.");
}
Path MobileSavePath() { return Engine::Paths::Data(); }
Path WorldsSavePath() { return MobileSavePath(); }

// Without worldNameFromFS the name plays no part: id 17 gives "$17", whatever the world is called.
Path WorldPath(std::string_view worldName, int worldId, bool worldNameFromFS) {
  if (worldNameFromFS) return Data(Plain(worldName));
  return Data("$" + std::to_string(worldId == -1 ? loadedWorld.load() : worldId));
}

Path WorldFilePath(std::string_view fileName, std::string_view worldName, int worldId, bool worldNameFromFS) {
  return WorldPath(worldName, worldId, worldNameFromFS) / Plain(fileName);
}

Path WorldExtraDirectoryPath(int worldId, PathType pathType) {
  return WorldPath({}, worldId) / GetDirectoryPath(pathType);
}

Path WorldExtraFilePath(std::string_view fileName, int worldId, PathType pathType) {
  return WorldExtraDirectoryPath(worldId, pathType) / Plain(fileName);
}

bool WorldExists(int worldId) {
  Files::CreateFolder(WorldPath({}, worldId));
  return Files::Exists(WorldFilePath("level", {}, worldId));
}

std::string GetChunkName(Chunk2i chunkPos) {
  // Other dimensions are refused, as the choice below would give them the names of the Nether,
  // such as "cn.-48.192".
  if (chunkPos.Dimension != DimensionType::Upper && chunkPos.Dimension != DimensionType::Nether)
    throw std::invalid_argument("Unexpected dimType value");
  return (chunkPos.Dimension == DimensionType::Upper ? "c." : "cn.") + std::to_string(chunkPos.Pos.x) + "." +
         std::to_string(chunkPos.Pos.z);
}

std::string GetPureName(std::string_view name) { return std::string(name.substr(0, name.find('$'))); }

std::string GetComplexDirName(std::string_view worldName, int worldId) {
  return GetPureName(worldName) + "$" + std::to_string(worldId);
}

int GetIdFromWorldName(std::string_view worldName) {
  size_t mark = worldName.find('$');
  return mark == worldName.npos ? -1 : Engine::ReadNumber<int>(worldName.substr(mark + 1)).value_or(-1);
}

bool IsWorldExist(std::string_view worldName) {
  const int id = GetIdFromWorldName(worldName);
  // The id is compared first because WorldPath would take -1 for the loaded world. Only the number
  // counts: "House$17" and "Home$17" both lead to "$17".
  return id != -1 && Files::Exists(WorldPath({}, id));
}

bool IsWorldFolder(std::string_view name) { return GetPureName(name).empty() && GetIdFromWorldName(name) != -1; }

// --- Blueprints

Path BlueprintsSavePath(bool caching) { return Data(caching ? BlueprintCachePath : BlueprintSavePath); }
Path LegacyBlueprintPath(bool caching) { return BlueprintsSavePath(caching); }

Path BlueprintPath(std::string_view name, bool caching) { return BlueprintsSavePath(caching) / Plain(name); }

// Catches only the refusal of the name; other exceptions pass through. On success the text behind
// `exceptions` keeps what it held.
Path BlueprintPathRef(std::string_view name, std::string* exceptions, bool caching) try {
  return BlueprintPath(name, caching);
} catch (const std::invalid_argument& refusal) {
  if (exceptions) *exceptions = refusal.what();
  return {};
}

Path BlueprintFilePath(std::string_view fileName, std::string_view blueprintName, bool caching) {
  // Plain would refuse an empty name, so that case is sorted out before and leads to the
  // blueprints' root.
  return (blueprintName.empty() ? LegacyBlueprintPath(caching) : BlueprintPath(blueprintName, caching)) /
         Plain(fileName);
}

Path BlueprintExtraDirectoryPath(std::string_view name, PathType pathType, bool caching) {
  return BlueprintPath(name, caching) / GetDirectoryPath(pathType);
}

Path BlueprintExtraFilePath(std::string_view fileName, std::string_view name, PathType pathType, bool caching) {
  return BlueprintExtraDirectoryPath(name, pathType, caching) / Plain(fileName);
}

Path BlueprintsExportPath(std::string_view requestId) { return Data("tmp") / "export" / Plain(requestId); }

// --- Unfinished work

void DropUnfinishedWork() {
  std::vector<Path> left;
  // The ending alone is not enough, as a player's own file may have it; IsUnfinished must accept
  // the name too.
  for (const char* folder : {"", "credentials", "tmp"})
    for (const std::string& name : Files::List(Data(folder), "*.part"))
      if (Files::IsUnfinished(name)) left.push_back(Data(folder) / name);
  for (const std::string& request : Files::List(Data("tmp") / "export"))
    if (KitloCore::Guid id; KitloCore::Guid::TryParse(request, id)) left.push_back(BlueprintsExportPath(request));
  // "$17" loses its "pak" folder and keeps the rest, while "_deleted$17" goes as a whole.
  // "House$17" fits neither test and stays.
  for (const std::string& name : Files::List(WorldsSavePath(), "*$*")) {
    if (IsWorldFolder(name)) left.push_back(WorldsSavePath() / name / GetDirectoryPath(PathType::Pack));
    if (name.starts_with(DeletedWorld) && IsWorldFolder(name.substr(DeletedWorld.size())))
      left.push_back(WorldsSavePath() / name);
  }
  for (const Path& path : left)
    if (Files::Exists(path)) Files::DeleteTree(path);
}

Path NewWorkPath(std::string_view purpose) {
  Path path;
  do path = Files::UnfinishedPath(Data("tmp") / purpose);
  while (Files::Exists(path));  // after a restart of the system a program may get the number of an older one
  return path;
}

// --- Archives

Path ArchiveSavePath() { return Engine::Paths::Data(); }

Path ArchiveFilePath(std::string_view prefix, std::string_view digest, bool embedded) {
  Path folder = embedded ? Engine::Paths::Assets() : ArchiveSavePath();
  // The check covers the joined name, so a separator in the prefix or in the digest is refused as
  // well. The temporary string lives until the path is built.
  return folder / Plain(std::string(prefix).append(digest).append(".zip"));
}

// True for an empty text as well, hence the test of the length in ValidateDigest.
bool IsHex(std::string_view chars) {
  return chars.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
}
bool ValidateDigest(std::string_view digest) { return digest.size() == 64 && IsHex(digest); }

std::optional<LocalArchive> DetectLocal(std::string_view prefix) {
  const Path folder = ArchiveSavePath();
  for (const std::string& name : Files::List(folder)) {
    if (!name.starts_with(prefix)) continue;
    // Without its extension and the prefix, the name leaves what should be the digest. The first
    // file that passes the tests below ends the search.
    std::string digest = Path(name).stem().string().substr(prefix.size());
    if (ValidateDigest(digest) && fs::is_regular_file(folder / name) && Files::Size(folder / name) > 0)
      return LocalArchive{folder / name, digest};
  }
  return std::nullopt;
}

// --- Everything else

Path GetFurnitureSavePath(int worldId) { return GetFurniturePath(WorldPath({}, worldId)); }
Path GetFurniturePath(const Path& directory) { return directory / FurnitureSavePath; }
Path GetSharedFurnitureSavePath() { return Data(FurnitureSavePath); }
Path RootFurnitureBundlesDirectory() { return Data("FurnitureBundles"); }
Path FriendsWorldMarkersPath(int64_t seed, int worldId) {
  return Data("_FriendsWorlds") / ("markers." + std::to_string(seed) + "." + std::to_string(worldId));
}
Path GetNewsSavePath() { return Data(NewsSavePath); }
Path GetScreenShotPath() { return GetDirectoryPath(PathType::Screenshot); }
Path GetAssetBundlesCacheSavePath() { return Data(AssetBundlesCacheSavePath); }
Path GetTransactionsPath() { return Data(TransactionsPath); }
Path GetVersionFilePath(const Path& directory) { return directory / VersionFileName; }
Path CachedIconPath(std::string_view id) { return Cache(IconName(id)); }
Path LegacyPreviewIconPath(std::string_view id) { return Data(IconName(id)); }
Path GetPregeneratedWorldCachePath() { return Cache("pregenworlds.dat"); }
Path GetPregeneratedBlueprintsCachePath() { return Cache("pregenbps.dat"); }
Path GetFurnitureBundlesDataCachePath() { return Cache("furniture.dat"); }

// --- Folders

void CopyDirectory(const Path& source, const Path& destination, bool contentOnly, bool copySubDirs) {
  if (!fs::is_directory(source))
    throw std::runtime_error("Source directory does not exist or could not be found: " + source.string());
  // Source "a/b" and destination "c" give "c/b", or "c" itself with contentOnly. A source that
  // ends in a separator has an empty filename, so its content lands directly in "c" too.
  Path target = contentOnly ? destination : destination / source.filename();
  fs::create_directories(target);
  for (const fs::directory_entry& entry : fs::directory_iterator(source)) {
    // A copy that throws midway leaves behind what was copied before. Subfolders are passed on
    // with contentOnly set, because their target already carries their name.
    if (!entry.is_directory())
      fs::copy_file(entry.path(), target / entry.path().filename());
    else if (copySubDirs)
      CopyDirectory(entry.path(), target / entry.path().filename(), true, true);
  }
}

namespace {

// A save that is being written takes files and folders away meanwhile: those count nothing.
uint64_t SizeOfAll(fs::directory_iterator entries) {
  uint64_t size = 0;
  std::error_code gone;
  for (const fs::directory_entry& entry : entries) {
    // Links are looked at themselves and not followed, so one that points to a folder above cannot
    // make the walk endless. A folder that has vanished gives an end iterator and adds 0.
    const bool isFolder = fs::is_directory(entry.symlink_status(gone));
    size += isFolder ? SizeOfAll(fs::directory_iterator(entry.path(), gone))
                     : uint64_t(std::max<int64_t>(Files::Size(entry.path()), 0));
  }
  return size;
}

}  // namespace

// The top folder must exist: this iterator throws, unlike those made further down.
uint64_t GetFilesSize(const Path& directory) { return SizeOfAll(fs::directory_iterator(directory)); }

std::map<std::string, Path> GetPathes(const Path& root) {
  std::map<std::string, Path> pathes;
  if (!fs::is_directory(root)) return pathes;
  for (const std::string& name : Files::List(root)) {
    if (!fs::is_directory(root / name)) continue;
    // "House$17" and "House$18" share the key "House"; try_emplace leaves the entry that came
    // first untouched.
    if (!pathes.try_emplace(GetPureName(name), root / name).second)
      Core::DebugQel::LogWarning("Two folders have the same name, the second is left out: " + name);
  }
  return pathes;
}

Path CombinePath(std::initializer_list<Path> parts) {
  Path path;
  for (const Path& part : parts) path /= part;
  return path;
}

std::string CombineUri(std::string_view uri1, std::string_view uri2) {
  // Slashes at the seam shrink to one: "a//" and "/b" give "a/b". An empty second part leaves
  // "a/", an empty first one "/b".
  size_t end = uri1.find_last_not_of('/'), start = uri2.find_first_not_of('/');
  std::string uri(uri1.substr(0, end == std::string_view::npos ? 0 : end + 1));
  return uri.append("/").append(start == std::string_view::npos ? std::string_view() : uri2.substr(start));
}

}  // namespace Qel::Quarvo::PathHelper
