#include "services/upgrades/UpgradeController.h"

#include <future>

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
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

namespace fs = std::filesystem;
namespace Files = Engine::Files;

constexpr std::string_view PRESENT = "5.1.3", CACHES_SINCE = "5.1.1";
constexpr int FIRST_OF_PLAYERS = 1000;  // shared worlds with lower ids came with the game
constexpr std::string_view SHARED_COLUMN = ".mult.scs";

std::string PurchaseKey(int64_t blueprint) { return "Blueprints._" + std::to_string(blueprint) + ".Purchased"; }

// Whether somebody has built there: then the plain file of a column is newer than the one that came with the game.
bool WasPlayed(const fs::path& folder, const std::vector<std::string>& sharedColumns) {
  bool isPlayed = false;
  for (const std::string& name : sharedColumns) {
    const std::string column = name.substr(0, name.size() - SHARED_COLUMN.size());
    fs::path plain = folder / (column + ".scs");
    const fs::path old = folder / (column + ".rcs");
    if (Files::Exists(plain))
      Files::DeleteTree(old);
    else
      plain = old;
    isPlayed |= Files::Exists(plain) && Files::ModifiedUtc(plain) > Files::ModifiedUtc(folder / name);
  }
  return isPlayed;
}

void Write(const fs::path& folder, GameData& game) {
  const std::vector<uint8_t> bytes = WorldSerializer::Serialize(game);
  for (const char* name : {"level_buff", "level"})
    if (!Files::Write(folder / name, std::as_bytes(std::span(bytes)), true))
      throw std::runtime_error("The world in " + folder.string() + " cannot be written");
}

void Delete(const fs::path& folder) {
  if (!Files::DeleteTree(folder))
    Core::DebugQel::LogError("Could not delete old pregenerated world on 430 convertation! Message: " +
                             folder.string() + " is still there");
}

void UpgradeWorld(const fs::path& folder) {
  GameData game;
  const fs::path file = folder / (Files::Exists(folder / "level_buff") ? "level_buff" : "level");
  const auto bytes = Files::Read(file);
  if (!bytes) return;
  WorldSerializer::Deserialize({reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size()}, game);
  WorldData& world = game.WorldData;
  if (!world.SharedInfo.IsDownloaded) return;
  const auto id = Engine::ReadNumber<int>(world.SharedInfo.UniqeId);
  const std::vector<std::string> columns = Files::List(folder, "*.mult.?cs");
  if (id && *id < FIRST_OF_PLAYERS && !columns.empty()) {
    if (!WasPlayed(folder, columns)) return Delete(folder);
    world.MultiplayerType = MultiplayerType::None;
    Write(folder, game);
    for (const std::string& name : columns) Files::DeleteTree(folder / name);
  }
  if (KitloCore::IsMinigameWorld(world.MultiplayerType)) Delete(folder);
}

}  // namespace

UpgradeController::Version UpgradeController::ReadVersion(std::string_view text) {
  Version version{};
  for (size_t i = 0; i < version.size(); ++i) {
    const size_t end = std::min(text.find('.'), text.size());
    const auto number = Engine::ReadNumber<int>(text.substr(0, end));
    if (!number || *number < 0) return {};
    version[i] = *number;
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
        for (const int64_t id : answer.Ids)
          if (store.Get(PurchaseKey(id), 0) == 1) bought.push_back(id);
        if (bought.empty()) return Core::DebugQel::Log("Nothing to synchronize.");
        StorePurchases(bought);
      },
      [](int64_t status, const ErrorViewModel&) {
        if (status != RestCancelled)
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
        if (status != RestCancelled)
          Core::DebugQel::Log("Blueprints purchases import onto the server failed: errorCode2=" +
                                   std::to_string(status) + " reason='" + reasons + "'");
      });
}

// --- Worlds

void UpgradeController::UpgradeWorlds(const fs::path& worlds) {
  for (const std::string& name : Files::List(worlds, "$*")) {
    try {
      UpgradeWorld(worlds / name);
    } catch (const std::exception& failure) {  // such a world is left alone
      Core::DebugQel::LogError("The world in " + name + " is not brought up to date: " + failure.what());
    }
  }
}

void UpgradeController::StartUpgradingWorlds() {
  if (ReadVersion(PrefsManager::I().PregeneratedWorldsRemoved.Get()) >= ReadVersion(PRESENT)) return;
  const auto end = std::make_shared<std::promise<void>>();  // a dropped job ends the wait too
  _container.DataCache()->WaitFor(end->get_future().share());
  Core::ThreadProcessor::Instance().AddTask(
      [end, worlds = PathHelper::WorldsSavePath()] {
        UpgradeWorlds(worlds);
        PrefsManager::I().PregeneratedWorldsRemoved.Set(std::string(PRESENT));
        end->set_value();
      },
      Core::Priority::High);
}

// --- Caches

void UpgradeController::ClearCaches() {
  StringPrefComponent& cleared = PrefsManager::I().CacheRemoved;
  if (ReadVersion(PRESENT) < ReadVersion(CACHES_SINCE) || ReadVersion(cleared.Get()) >= ReadVersion(CACHES_SINCE))
    return;
  for (const fs::path& cache : {PathHelper::GetPregeneratedWorldCachePath(),
                                PathHelper::GetPregeneratedBlueprintsCachePath(),
                                PathHelper::GetAssetBundlesCacheSavePath()})
    if (Files::Exists(cache)) Files::DeleteTree(cache);
  cleared.Set(std::string(CACHES_SINCE));
}

}  // namespace Qel::Quarvo
