// Brings what older versions of the game have left on this device up to date, each thing once. Made on the main thread;
// worlds are looked through on a worker, and nobody lists them before that is done.
#pragma once

#include <array>
#include <filesystem>
#include <string_view>

#include "shell/ports/IRestApiClient.h"

namespace Qel::Quarvo {

class IServiceLocator;

class UpgradeController {
 public:
  explicit UpgradeController(IServiceLocator& container);
  ~UpgradeController();  // cancels requests to the online service

  // Deletes worlds that came with the game if the player has only looked at them, and makes those in which he has built
  // his own. False when a file could not be written or deleted: it is to be tried again. Any thread.
  static bool UpgradeWorlds(const std::filesystem::path& worlds);

  void UpgradeBlueprints();  // writes all saved building plans in the present format, on a worker

  using Version = std::array<int, 3>;
  static Version ReadVersion(std::string_view text);  // 0.0.0 when it is none

 private:
  void ImportBlueprintPurchases();
  void StorePurchases(const std::vector<int64_t>& ids);
  void StartUpgradingWorlds();
  void ClearCaches();

  IServiceLocator& _container;
  RestRequest _blueprintsIdRequest, _storeBlueprintsRequest;
};

}  // namespace Qel::Quarvo
