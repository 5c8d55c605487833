/*
 * Brings data that earlier versions left on the device up to date when the controller is made.
 * Purchases of blueprints go to the server in two requests, one after the other; saved worlds are
 * converted or deleted in a background job, for which the data cache is told to wait; old caches
 * are deleted at once. Each of the three has its own preference that records its completion, and
 * it is written last, so work that was interrupted starts again next time. UpgradeBlueprints
 * stands apart and must be called by the owner.
 */
#include "services/upgrades/UpgradeController.h"

#include <algorithm>
#include <future>

#include "blueprints/files/BlueprintHelper.h"
#include "core/DebugQel.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/base/Numbers.h"
#include "engine/frame/Application.h"
#include "engine/platform/Files.h"
#include "engine/platform/Preferences.h"
#include "helpers/paths/PathHelper.h"
#include "kitlo/Utils.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/DataCache.h"
#include "persistence/worlds/WorldHelper.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

namespace fs = std::filesystem;
namespace Files = Engine::Files;

// Each is compared with its own preference, so raising one version repeats only its own step.
constexpr std::string_view PRESENT = "5.1.3", CACHES_SINCE = "5.1.1";
constexpr int FIRST_OF_PLAYERS = 1000;  // shared worlds with lower ids came with the game
constexpr std::string_view SHARED_COLUMN = ".mult.scs";

// Blueprint 12 gives "Blueprints._12.Purchased". Purchases are looked up and deleted under exactly
// this text, so a change would lose sight of those already stored.
std::string PurchaseKey(int64_t blueprint) { return "Blueprints._" + std::to_string(blueprint) + ".Purchased"; }

// Whether a player has built in this column: then its plain file is newer than the one that came with the game.
bool WasPlayed(const fs::path& folder, const std::string& sharedColumn) {
  // Names ending in ".mult.rcs" come here as well; that ending is just as long, so "a.mult.rcs"
  // also gives "a".
  const std::string column = sharedColumn.substr(0, sharedColumn.size() - SHARED_COLUMN.size());
  fs::path plain = folder / (column + ".scs");
  const fs::path old = folder / (column + ".rcs");
  // The .scs file takes precedence, and an .rcs file beside it is deleted. Only without an .scs
  // does the .rcs count as the player's file.
  if (Files::Exists(plain))
    Files::DeleteTree(old);
  else
    plain = old;
  // Equal times count as not played, and so does a column without a plain file.
  return Files::Exists(plain) && Files::ModifiedUtc(plain) > Files::ModifiedUtc(folder / sharedColumn);
}

bool Write(const fs::path& folder, GameData& game) {
  const std::vector<uint8_t> bytes = WorldSerializer::Serialize(game);
  // UpgradeWorld prefers level_buff when it reads, so once the first write has worked, the next
  // start finds the new state even if the second one fails.
  for (const char* name : {"level_buff", "level"})
    if (!Files::Write(folder / name, std::as_bytes(std::span(bytes)), true)) {
      Core::DebugQel::LogError("The world in " + folder.string() + " cannot be written");
      return false;
    }
  return true;
}

bool Delete(const fs::path& folder) {
  if (Files::DeleteTree(folder)) return true;
  Core::DebugQel::LogError("Could not delete old pregenerated world on 430 convertation! Message: " + folder.string() +
                           " is still there");
  return false;
}

// False when a file could not be written or deleted: the upgrade is tried again at the next start.
bool UpgradeWorld(const fs::path& folder) {
  GameData game;
  const fs::path file = folder / (Files::Exists(folder / "level_buff") ? "level_buff" : "level");
  const auto bytes = Files::Read(file);
  // A folder without a readable level file has nothing to convert and does not hold back the
  // upgrade.
  if (!bytes) return true;
  WorldSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, game);
  WorldData& world = game.WorldData;
  if (!world.SharedInfo.IsDownloaded) return true;
  // An id that is not a number skips the conversion of columns below; 999 is converted, 1000 is
  // not.
  const auto id = Engine::ReadNumber<int>(world.SharedInfo.UniqeId);
  std::vector<std::string> columns = Files::List(folder, "*.mult.?cs");
  if (id && *id < FIRST_OF_PLAYERS && !columns.empty()) {
    // The files of columns in which players have built are deleted last: if the program ends in between, they still
    // show that this world belongs to the player.
    const auto played =
        std::ranges::partition(columns, [&](const std::string& name) { return !WasPlayed(folder, name); });
    // The partition puts unplayed columns first and returns the rest, the played ones. If a, b and
    // c exist and only b was played, b comes last and is all that played holds. When it is empty,
    // the world has nothing built by the player and goes as a whole.
    if (played.empty()) {
      Delete(folder);
      return true;
    }
    world.MultiplayerType = MultiplayerType::None;
    // The level is written before any column is deleted. If that fails, the shared columns are
    // still there and the next start does the same work again.
    if (!Write(folder, game)) return false;
    for (const std::string& name : columns) Files::DeleteTree(folder / name);
  }
  // Downloaded minigame worlds are removed whatever their id; all others are finished here.
  return !KitloCore::IsMinigameWorld(world.MultiplayerType) || Delete(folder);
}

}  // namespace

// Reads parts from the left: "5.1.3" gives 5, 1, 3, and parts that are absent stay 0. An empty
// text or a part that is no number gives zeros throughout, which is lower than any real version,
// so the step that asks will run.
UpgradeController::Version UpgradeController::ReadVersion(std::string_view text) {
  Version version{};
  for (size_t i = 0; i < version.size(); ++i) {
    const size_t end = std::min(text.find('.'), text.size());
    const auto number = Engine::ReadNumber<int>(text.substr(0, end));
    if (!number || *number < 0) return {};
    version[i] = *number;
    // Drops the part and its dot, "5.1.3" becoming "1.3". The last part has no dot, and the limit
    // keeps the cut within the text.
    text.remove_prefix(std::min(end + 1, text.size()));
    if (text.empty()) break;
  }
  return version;
}

UpgradeController::UpgradeController(IServiceLocator& container) : _container(container) {
  ImportBlueprintPurchases();
  StartUpgradingWorlds();
  ClearCaches();
}

UpgradeController::~UpgradeController() {
  // The answer to the first request uses this object, so it must not arrive later. Either request
  // can be null if its step was not needed.
  for (const RestRequest& request : {_blueprintsIdRequest, _storeBlueprintsRequest})
    if (request) request->Cancel();
}

// --- Blueprints that were bought before there were accounts

void UpgradeController::ImportBlueprintPurchases() {
  if (PrefsManager::I().BlueprintPurchasesImported.Get()) return;
  _blueprintsIdRequest = _container.RestApiClient()->RequestAllBlueprintsIds(
      [this](int64_t, const AllBlueprintsIdsViewModel& answer) {
        const Engine::Preferences& store = Engine::Application::Current().Settings();
        std::vector<int64_t> bought;
        // The server's list supplies the ids because the local purchases are stored under one key
        // per blueprint.
        for (const int64_t id : answer.Ids)
          if (store.Get(PurchaseKey(id), 0) == 1) bought.push_back(id);
        if (bought.empty()) return Core::DebugQel::Log("Nothing to synchronize.");
        StorePurchases(bought);
      },
      [](int64_t status, const ErrorViewModel&) {
        if (status != IRestApiClient::AbortedErrorCode)
          Core::DebugQel::Log("Blueprints purchases import onto the server failed: errorCode=" +
                              std::to_string(status));
      });
}

void UpgradeController::StorePurchases(const std::vector<int64_t>& ids) {
  _storeBlueprintsRequest = _container.RestApiClient()->StoreBlueprints(
      {ids},
      [ids](int64_t, const CoinsViewModel&) {
        for (const int64_t id : ids) Engine::Application::Current().Settings().Delete(PurchaseKey(id));
        Core::DebugQel::Log("All purchases was successfully synchronized.");
        PrefsManager::I().BlueprintPurchasesImported.Set(true);
      },
      [](int64_t status, const ErrorViewModel& error) {
        std::string reasons;
        for (const ApiError& reason : error.Errors) reasons += KitloCore::ToString(reason.ErrorCode);
        if (status != IRestApiClient::AbortedErrorCode)
          Core::DebugQel::Log("Blueprints purchases import onto the server failed: errorCode2=" +
                              std::to_string(status) + " reason='" + reasons + "'");
      });
}

// --- Worlds

bool UpgradeController::UpgradeWorlds(const fs::path& worlds) {
  bool isDone = true;
  for (const std::string& name : WorldHelper::WorldFolders(worlds)) {
    try {
      // The call comes first and its result is then combined, so one world that fails does not
      // keep the others from being upgraded. An exception leaves isDone as it was: a damaged world
      // does not cause another attempt.
      isDone &= UpgradeWorld(worlds / name);
    } catch (const std::exception& failure) {  // a damaged world stays as it is
      Core::DebugQel::LogError("The world in " + name + " is not brought up to date: " + failure.what());
    }
  }
  return isDone;
}

void UpgradeController::StartUpgradingWorlds() {
  if (ReadVersion(PrefsManager::I().PregeneratedWorldsRemoved.Get()) >= ReadVersion(PRESENT)) return;
  const auto end = std::make_shared<std::promise<void>>();  // when the job is dropped, the promise ends the wait, too
  // The cache learns of the wait before the job is added, thus before any world can change.
  _container.DataCache()->WaitFor(end->get_future().share());
  Core::ThreadProcessor::Instance().AddTask(
      [end, worlds = PathHelper::WorldsSavePath()] {
        if (UpgradeWorlds(worlds)) PrefsManager::I().PregeneratedWorldsRemoved.Set(std::string(PRESENT));
        // The wait ends even when some world must be tried again; only the version stays unset
        // then.
        end->set_value();
      },
      Core::Priority::High);
}

void UpgradeController::UpgradeBlueprints() {
  Core::ThreadProcessor::Instance().AddTask(
      [] {
        // The results are not used; the calls are made for what they do to the saved blueprints,
        // cached ones first.
        for (bool cached : {true, false}) BlueprintHelper::GetSavedBlueprintsFromFS(false, cached);
      },
      Core::Priority::High);
}

// --- Outdated caches

void UpgradeController::ClearCaches() {
  StringPrefComponent& cleared = PrefsManager::I().CacheRemoved;
  if (ReadVersion(cleared.Get()) >= ReadVersion(CACHES_SINCE)) return;
  for (const fs::path& cache :
       {PathHelper::GetPregeneratedWorldCachePath(), PathHelper::GetPregeneratedBlueprintsCachePath(),
        PathHelper::GetAssetBundlesCacheSavePath()})
    if (Files::Exists(cache)) Files::DeleteTree(cache);
  // Set after the deletions, so a program that ends in between clears the caches again at the next
  // start.
  cleared.Set(std::string(CACHES_SINCE));
}

}  // namespace Qel::Quarvo
