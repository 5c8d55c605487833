// The name and place of every file the game keeps. Nobody else composes them. Any thread.
//
// A name that comes from outside (players, peers, catalogue, packs) must be one plain segment; the builders throw
// std::invalid_argument otherwise, so ask IsPlainName where a name is entered or received.
#pragma once

#include <cstdint>
#include <filesystem>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "kitlo/Namespace.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::Quarvo::PathHelper {

using Path = std::filesystem::path;

enum class PathType : int32_t { Pack = 0, Screenshot = 1, Furniture = 2 };

// --- Names below the root, or below the folder of a world or blueprint
inline constexpr std::string_view PackDirectoryPath = "pak", ScreenshotDirectoryPath = "screenshots",
                                  FurnitureSavePath = "furniture", AssetBundlesCacheSavePath = "AssetBundlesCache",
                                  NewsSavePath = "news", BlueprintSavePath = "_Blueprints",
                                  BlueprintCachePath = "_BlueprintsCache", VersionFileName = "dataver",
                                  TransactionsPath = "transactions.json",
                                  DeletedWorld = "_deleted";  // before "$17" while that is being deleted
inline constexpr std::string_view BlueprintExtension = ".bp2", LegacyBlueprintExtension = ".bp";
inline constexpr std::string_view EditorSavePath = "save";  // of play tests, below the working folder
inline constexpr std::string_view IconsNames[] = {"icon.jpg", "icon.png"};

// Not empty, no separator, no "." or "..", no NUL.
bool IsPlainName(std::string_view name);

Path MobileSavePath();  // the root of everything that the game saves
// Where the game keeps its files when the player names this folder: among other people's it takes a folder "quarvo".
// Throws std::runtime_error with a sentence for the player when that one is not the game's, either.
Path OwnFolder(const Path& named);

// --- Worlds. Id -1 means the loaded one, which the game announces here; without one it stays -1.
void SetLoadedWorld(int worldId);
Path WorldsSavePath();
Path WorldPath(std::string_view worldName, int worldId, bool worldNameFromFS = false);  // or an existing folder's name
Path WorldFilePath(std::string_view fileName, std::string_view worldName, int worldId, bool worldNameFromFS = false);
Path WorldExtraDirectoryPath(int worldId, PathType pathType);
Path WorldExtraFilePath(std::string_view fileName, int worldId, PathType pathType);
bool WorldExists(int worldId);                   // creates the folder of the world
std::string GetChunkName(Chunk2i chunkPos);      // "c.-48.192", from the column's corner; std::invalid_argument
std::string GetPureName(std::string_view name);  // "House" of "House$17"
std::string GetComplexDirName(std::string_view worldName, int worldId);
int GetIdFromWorldName(std::string_view worldName);  // 17 of "House$17", else -1
bool IsWorldExist(std::string_view worldName);       // by the id behind its "$"
bool IsWorldFolder(std::string_view name);           // "$17", where the game saves

// --- Blueprints. `caching`: downloaded ones.
Path BlueprintsSavePath(bool caching = false);
Path LegacyBlueprintPath(bool caching = false);  // where single files of the oldest builds lie
Path BlueprintPath(std::string_view name, bool caching = false);
// BlueprintPath of a name that may not be plain: then the path is empty, and `exceptions`, if given, tells why.
Path BlueprintPathRef(std::string_view name, std::string* exceptions, bool caching = false);
Path BlueprintFilePath(std::string_view fileName, std::string_view blueprintName, bool caching = false);
Path BlueprintExtraDirectoryPath(std::string_view name, PathType pathType, bool caching = false);
Path BlueprintExtraFilePath(std::string_view fileName, std::string_view name, PathType pathType, bool caching = false);
Path BlueprintsExportPath(std::string_view requestId);

// --- Work that is not finished: below "tmp", and worlds that are being deleted. Players may keep files of their own
// among the game's, so only what has a name of the game's goes.
void DropUnfinishedWork();                   // when the program starts
Path NewWorkPath(std::string_view purpose);  // a path at which there is nothing yet. Any thread

// --- Archives of blueprints: a prefix, 64 hexadecimal digits, ".zip".
Path ArchiveSavePath();                                                                 // of downloaded ones
Path ArchiveFilePath(std::string_view prefix, std::string_view digest, bool embedded);  // embedded: part of the game
struct LocalArchive {
  Path File;
  std::string Digest;
};
std::optional<LocalArchive> DetectLocal(std::string_view prefix);  // a downloaded archive
bool ValidateDigest(std::string_view digest);
bool IsHex(std::string_view chars);  // nothing but hexadecimal digits

// --- Everything else
Path GetFurnitureSavePath(int worldId);
Path GetFurniturePath(const Path& directory);
Path GetSharedFurnitureSavePath();
Path RootFurnitureBundlesDirectory();
Path GetNewsSavePath();
Path FriendsWorldMarkersPath(int64_t seed, int worldId);  // the guest's own places there; by the host's number of it
Path GetScreenShotPath();                                 // inside a world's or blueprint's folder
Path GetAssetBundlesCacheSavePath();
Path GetTransactionsPath();
Path GetVersionFilePath(const Path& directory);
Path CachedIconPath(std::string_view id);  // by digest
Path LegacyPreviewIconPath(std::string_view id);
Path GetPregeneratedWorldCachePath();
Path GetPregeneratedBlueprintsCachePath();
Path GetFurnitureBundlesDataCachePath();

// --- Folders
// Into `destination`, or with `contentOnly` false into a folder of the same name there. Throws std::runtime_error when
// the source is missing or a file is there already.
void CopyDirectory(const Path& source, const Path& destination, bool contentOnly, bool copySubDirs);
uint64_t GetFilesSize(const Path& directory);             // with all folders below it
std::map<std::string, Path> GetPathes(const Path& root);  // folders by pure name; of two equal ones the first
Path CombinePath(std::initializer_list<Path> parts);      // a rooted part replaces what stands before it
std::string CombineUri(std::string_view uri1, std::string_view uri2);

}  // namespace Qel::Quarvo::PathHelper
