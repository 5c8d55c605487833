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

namespace Qel::Engine {
class AssetBundle;
}

namespace Qel::Quarvo {

class IServiceLocator;

class BundleSources {
 public:
  enum class SourceType { None, Server, Cache, Local };
  using Found = std::shared_ptr<std::shared_ptr<Engine::AssetBundle>>;  // holds null when there is none

  explicit BundleSources(IServiceLocator& container) : _container(container) {}

  // Finds the newest root bundle that can be had. The one in the cache stays until there is a new one.
  Engine::Routine FindRoot(std::string name, Found found);
  // Finds a bundle by its hash. Without one, or when no source has that very bundle, the one beside the program serves.
  Engine::Routine Find(std::string name, std::optional<Engine::Hash128> hash, Found found);

  SourceType Source() const { return _source; }  // of the last bundle

 private:
  std::string AssetBundlesUrl() const;  // empty: nobody is asked
  Engine::Routine Download(std::string name, std::string hash, float timeout, Found found);

  IServiceLocator& _container;
  SourceType _source = SourceType::None;
};

}  // namespace Qel::Quarvo
