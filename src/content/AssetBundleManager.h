// Loads and holds asset bundles. The root bundle lists all of them with their hashes. Requests are served one at a
// time, in order. Main thread.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "content/AssetBundleWrapper.h"
#include "content/BundleSources.h"
#include "core/signals/Subscriptions.h"
#include "core/tasks/Task.h"
#include "engine/assets/Hash128.h"
#include "shell/ports/IAssetBundleManager.h"

namespace Qel::Quarvo {

class IServiceLocator;

class AssetBundleManager final : public IAssetBundleManager {
 public:
  enum class StateType { NotInited, Initializing, Loading, Ready, Disposed };
  enum class OperationResultType { NotSet, Success, Failure };
  using SourceType = BundleSources::SourceType;
  using LoadingComplitionType = Quarvo::LoadingComplitionType;

  explicit AssetBundleManager(IServiceLocator& locator);
  ~AssetBundleManager() override;

  using IAssetBundleManager::IsBundleLoaded;
  using IAssetBundleManager::LoadBundle;
  void LoadBundle(BundleRequest bundle) override;
  bool IsBundleLoaded(const AssetBundleVariantType& bundle) const override;
  Engine::AssetPtr GetAsset(const AssetBundleVariantType& bundle, std::string_view name,
                            bool loadAssetsIfRequired) override;
  bool GetAssetWithSubAssetsFromBundle(const AssetBundleVariantType& bundle, std::string_view name,
                                       bool loadAssetsIfRequired) override;
  Engine::Routine GetAssetFromBundleAsync(BundleRequest bundle, std::string name, Assets found,
                                          bool loadAssetsIfRequired, bool withSubAssets) override;
  void UnloadAllAssets(AssetBundleType type) override;
  void ReleaseUnused(AssetBundleType type) override;
  std::vector<std::string> GetVariants(AssetBundleType type) const override;

  StateType State() const { return _state; }
  SourceType Source() const { return _sources.Source(); }  // of the last bundle
  std::string AssetBundlesUrl() const { return _sources.AssetBundlesUrl(); }
  OperationResultType OperationResult() const { return _operationResult; }  // of the last attempt

  // A new handler is called at once with the present state. One that leaves early is called with StateType::Ready, so
  // that it waits no longer.
  using StateHandler = Engine::Delegate<StateType, StateType>;  // old, new
  void SubscribeStateChanged(StateHandler handler);
  void UnsubscribeStateChanged(StateHandler handler);

 private:
  using WrapperPtr = std::shared_ptr<AssetBundleWrapper>;
  struct Request {
    BundleRequest Bundle;
    std::shared_ptr<Core::Task> Task;
  };

  void SetState(StateType state);
  void Init();
  Engine::Routine LoadRoot();
  Engine::Routine LoadOne(BundleRequest request);
  void Continue(const BundleRequest& request);
  void ResetQueuedTasks(const BundleRequest& request);
  void ProcessResults(std::shared_ptr<Engine::AssetBundle> bundle, const AssetBundleVariantType& request);
  void Reset(AssetBundleType type);
  void Dispose();
  WrapperPtr Find(AssetBundleType type) const;

  BundleSources _sources;
  std::map<AssetBundleType, WrapperPtr> _bundles;
  std::map<std::string, Engine::Hash128, std::less<>> _assetBundlesHashMap;  // by lower-case name
  std::map<AssetBundleType, std::vector<std::string>> _assetBundleVariants;  // in the order of the list of bundles
  std::deque<Request> _loadingTasksQueue;                                    // the first is being served
  std::shared_ptr<Core::Task> _initialization;
  StateType _state = StateType::NotInited;
  OperationResultType _operationResult = OperationResultType::NotSet;
  Engine::Event<StateType, StateType> _stateChanged;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
