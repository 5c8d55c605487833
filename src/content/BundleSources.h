// Where asset bundles are found: beside the program, on a content server when one is configured, and in the cache of
// those that were downloaded. Each is found by its hash; only the root bundle, which lists all others, has none. Main
// thread.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>

#include "engine/assets/Hash128.h"
#include "engine/frame/Routine.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Engine {
class AssetBundle;
}

namespace Qel::Quarvo {

class IServiceLocator;

// How one attempt to get a bundle has ended, for logs. Bundles beside the program count as a server's.
QEL_ENUM(LoadingComplitionType, int32_t, None = 0, SuccessServer = 1, SuccessCache = 2, FailLoadFromServer = 3,
         FailNoCache = 4, FailLoadFromCache = 5, NotRegistred = 6)

class BundleSources {
 public:
  static constexpr const char *RootAssetBundlesName = "AssetBundles", *CacheFileName = "__data";

  enum class SourceType { None, Server, Cache, Local };
  using Found = std::shared_ptr<std::shared_ptr<Engine::AssetBundle>>;  // holds null when there is none

  explicit BundleSources(IServiceLocator& container) : _container(container) {}

  // Finds the newest root bundle that can be had. The one in the cache stays until there is a new one, and serves only
  // the version of the game that it was made for.
  Engine::Routine FindRoot(Found found);
  // Finds a bundle by its hash. Without one, or when no source has that very bundle, the one beside the program serves.
  Engine::Routine Find(std::string name, std::optional<Engine::Hash128> hash, Found found);

  SourceType Source() const { return _source; }  // of the last bundle
  LoadingComplitionType LoadingComplition() const { return _loadingComplition; }

  // Where the bundles of this version lie on the content server. Empty: nobody is asked.
  std::string AssetBundlesUrl() const;
  std::string AssetBundlesDefaultUrl() const;
  bool UseBalancerSettings = false;  // uses the address in Balancer::AssetBundlesData, which nobody sends any more

 private:
  using Path = std::filesystem::path;

  Engine::Routine LoadBundleByUrlEnumerator(std::string name, std::string hash, float timeout, Found found);
  Engine::Routine LoadBundleFromCacheEnumerator(std::string name, std::optional<Engine::Hash128> hash, Found found);
  Engine::Routine LoadPackagedBundle(std::string name, std::optional<Engine::Hash128> hash, Found found);
  void End(const std::string& name, LoadingComplitionType how);

  IServiceLocator& _container;
  std::string _assetBundlesRootUrl;  // of the balancer
  SourceType _source = SourceType::None;
  LoadingComplitionType _loadingComplition = LoadingComplitionType::None;
};

}  // namespace Qel::Quarvo
