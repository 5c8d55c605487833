// Saved worlds: listing, naming, creating and deleting them, and what the land of one has to say. Main thread.
// A world lives in the folder "$" and its id. Its record carries the name that the player gave, "$" and the id. Where
// the two differ, as in a copy, the folder is right.
#pragma once

#include <array>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "kitlo/enums/WorldTypes.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Core {
class IThreadProcessor;
}
namespace Qel::Native {
class Terrain;
}

namespace Qel::Quarvo {

class GameData;
class ILoadingScreen;
class ISaveManager;
class ISerializeWorldHandler;
class IServiceLocator;
struct SharedWorldInfo;
struct WorldData;

namespace WorldHelper {

inline constexpr int MAX_NAME_LENGTH = 50;                   // characters
inline constexpr std::string_view LegacyPrefix = "legacy_";  // of the ids of shared worlds from long ago

// Places that came to the land with later versions of the game, as flags.
enum class VersionBit : int32_t {
  DesertPyramid = 1,
  JunglePyramid = 2,
  SwampHut = 4,
  WoodlandMansion = 8,
  Igloo = 16,
  NetherBridge = 32
};
inline constexpr int32_t Version = 31;  // of the land of today: all flags but NetherBridge

// --- Names. CheckName trims and cuts; false when the result is no name for a world.
bool CheckName(std::string& worldName);
int NewWorldId();  // 1 to 9999999, of no folder yet

// The records of worlds that have been read, each until its files change. Any thread.
class KnownRecords {
 public:
  std::shared_ptr<GameData> Read(ISaveManager& saves, const std::string& folder);  // throws what is wrong with it
  void Forget(int worldId);                                                        // its files have changed

 private:
  using Stamp = std::array<int64_t, 4>;
  struct Record {
    Stamp When;
    std::shared_ptr<GameData> Game;
  };
  std::mutex _lock;
  std::map<std::string, Record, std::less<>> _byFolder;
};

// --- Lists. Folders that are no worlds are left out; worlds that cannot be read stay where they are, with a log line.
void CorrectWorldNames(ISaveManager& saves);  // moves folders without an id, unless files are being copied into them
std::vector<std::shared_ptr<GameData>> GetSavedWorldsFromFS(ISaveManager& saves, KnownRecords* known = nullptr);
// The saved worlds, read on a worker, which moves and writes nothing. Nothing when the folders need to be put in order.
std::optional<std::vector<std::shared_ptr<GameData>>> ReadSavedWorlds(ISaveManager& saves, KnownRecords& known);
bool SavesExist();
std::vector<std::string> WorldFolders(const std::filesystem::path& root);  // their names; any thread
// The world that was entered last, whatever its date: the clock may have been wrong. Then the others, newest first.
void SortWorldsByLastPlayedTime(std::vector<std::shared_ptr<GameData>>& worlds);
bool IsLegacy(const GameData& world);

// --- New worlds
struct NewWorld {
  std::string Name;
  std::string FallbackName;  // taken when Name is empty
  KitloCore::GameType GameType = KitloCore::GameType::Survival;
  KitloCore::WorldType WorldType = KitloCore::WorldType::Endless;
  KitloCore::LevelDifficulty Difficulty = KitloCore::LevelDifficulty::Easy;
  std::optional<int64_t> Seed;                 // else drawn
  bool AlwaysDay = false;                      // creative worlds only
  bool UseLakes = false, UseVillages = false;  // on flat land; other land has everything
};
// Fills the record of a new world, and finds the place where everybody starts. Saves nothing.
void CreateRandomWorld(const NewWorld& wish, GameData& game);

// Drops what is kept for choosing a world, before one is read, made or joined. What belongs to a world itself, such as
// leads on fences and who fights whom, has gone with its creatures.
void PrepareLoadWorld(IServiceLocator& container);

// --- The land of a world, the same each time it is loaded.
std::shared_ptr<const Native::Terrain> StartGenerator(const WorldData& world);
Vector3i GetSpawnPosition(const Native::Terrain& land, Vector3i wanted);  // y is 126
int GetTemperature(const Native::Terrain& land, Vector2i pos);
// Rain falls above this temperature, else snow, and water freezes.
constexpr int GetFreezingTemperature() { return 15; }
constexpr int GetMaxSnowTemperature() { return GetFreezingTemperature(); }
constexpr int GetMinRainTemperature() { return GetFreezingTemperature(); }
std::optional<Vector2i> FindNearestVillage(const Native::Terrain& land, Vector2i pos, int radius);

// --- Deleting, on a worker, behind a screen that counts the files. Always calls back, with whether the world is gone.
void DeleteData(int worldId, Core::IThreadProcessor& jobs, ILoadingScreen* screen, const std::string& text,
                std::function<void(bool)> onComplete);
bool DeleteNow(int worldId);  // without a screen. Any thread; true when the world is gone

// Reads the record of the world in any folder; when one of its two files is damaged, the other. Throws when both are.
std::shared_ptr<GameData> ReadRecord(const std::filesystem::path& folder);

// --- The world in that folder came from somebody else. Makes a record as for one of the player's own, with the id and
// name of `data`. Throws what is wrong.
std::shared_ptr<GameData> UpdateDownloadedGameData(const GameData& data, const SharedWorldInfo& worldInfo,
                                                   bool isReviewed, const std::filesystem::path& folder);
// Writes the record into a folder that is not in the list of worlds yet, and tells `handler`. Throws when that fails.
void SerializeWorld(GameData& game, const std::filesystem::path& folder, ISerializeWorldHandler* handler = nullptr);

}  // namespace WorldHelper
}  // namespace Qel::Quarvo
