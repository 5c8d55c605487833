/*
 * Turns requests into wrappers that assets can be read from. The first LoadBundle starts LoadRoot,
 * which takes the hashes and variant names from the root bundle; Continue then starts the queued
 * LoadOne tasks in turn, and a served request leads back to it until the queue is empty and the
 * state is Ready. LoadOne has _sources find the file, and ProcessResults puts it into _bundles.
 * The asset getters read _bundles and load no bundle themselves. Event handlers run inside these
 * steps and may add requests or dispose of the manager.
 */
#include "content/AssetBundleManager.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/assets/AssetBundle.h"
#include "engine/platform/Files.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {
namespace {

using Engine::AssetBundle;
using Engine::AssetPtr;

// BundleSources looks for the same asset name when it checks a root bundle, so the two must stay
// alike.
constexpr std::string_view MANIFEST = "assetbundlemanifest";

std::string Lower(std::string text) {
  for (char& letter : text)
    if (letter >= 'A' && letter <= 'Z') letter = char(letter - 'A' + 'a');
  return text;
}

// With the type name BlockTextures and the variant HD this gives blocktextures.hd, the form of the
// hash map's keys; without a variant there is no point.
std::string FullName(AssetBundleType type, const std::string& variant) {
  return Lower(KitloCore::ToString(type) + (variant.empty() ? "" : "." + variant));
}

}  // namespace

// The full name is built from the member Variant, as the parameter has been moved from by then.
// Variant must therefore be declared before _fullName.
AssetBundleVariantType::AssetBundleVariantType(Quarvo::AssetBundleType type, std::string variant)
    : AssetBundleType(type), Variant(std::move(variant)), _fullName(FullName(type, Variant)) {}

const BundleRequest AssetBundleVariantType::Root =
    std::make_shared<AssetBundleVariantType>(Quarvo::AssetBundleType::Root);

AssetBundleManager::AssetBundleManager(IServiceLocator& locator) : _sources(locator) {
  _subscriptions.Add<&AssetBundleManager::Dispose>(locator.ApplicationClosed, this);
}

AssetBundleManager::~AssetBundleManager() { Dispose(); }

// Runs at ApplicationClosed and again from the destructor, so a second call must do nothing. The
// tasks are disposed of before the maps are cleared, so that none goes on working with them.
void AssetBundleManager::Dispose() {
  if (_state == StateType::Disposed) return;
  _subscriptions.Clear();
  if (_initialization) _initialization->Dispose();
  for (Request& request : _loadingTasksQueue) request.Task->Dispose();
  _loadingTasksQueue.clear();
  _bundles.clear();
  _assetBundlesHashMap.clear();
  _stateChanged.Clear();
  _state = StateType::Disposed;
}

void AssetBundleManager::SetState(StateType state) {
  if (_state == StateType::Disposed || _state == state) return;
  const StateType old = std::exchange(_state, state);
  _stateChanged.Raise(old, state);
}

// Removing first keeps a handler from being registered twice. In NotInited it isn't called, since
// there is no change to tell.
void AssetBundleManager::SubscribeStateChanged(StateHandler handler) {
  _stateChanged.Remove(handler);
  if (_state != StateType::NotInited) handler(StateType::NotInited, _state);
  _stateChanged.Add(handler);
}

void AssetBundleManager::UnsubscribeStateChanged(StateHandler handler) {
  _stateChanged.Remove(handler);
  if (_state != StateType::Ready) handler(_state, StateType::Ready);
}

AssetBundleManager::WrapperPtr AssetBundleManager::Find(AssetBundleType type) const {
  auto found = _bundles.find(type);
  return found == _bundles.end() ? nullptr : found->second;
}

// --- Loading

void AssetBundleManager::LoadBundle(BundleRequest bundle) {
  if (_state == StateType::Disposed) return;
  if (_state == StateType::NotInited) Init();
  // Only in Ready is nothing being served, so only then may the new task start at once. During
  // Initializing or Loading it waits for Continue.
  const bool isFirst = _state == StateType::Ready;
  if (isFirst) SetState(StateType::Loading);
  _loadingTasksQueue.push_back({bundle, Core::Task::Create(LoadOne(bundle), isFirst)});
}

void AssetBundleManager::Init() {
  // The state is set first, so a LoadBundle from a handler joins the queue and doesn't start Init
  // again. Listeners are told of a failed Root here as well, before the attempt begins.
  SetState(StateType::Initializing);
  ResetQueuedTasks(AssetBundleVariantType::Root);
  _initialization = Core::Task::Create(LoadRoot());
}

void AssetBundleManager::ResetQueuedTasks(const BundleRequest& request) {
  for (Request& queued : _loadingTasksQueue) queued.Task->Stop();
  // Emptied before the event is raised, so a request that a handler makes in reply isn't thrown
  // away.
  _loadingTasksQueue.clear();
  BundleLoadingFinished.Raise(request, false);
}

Engine::Routine AssetBundleManager::LoadRoot() {
  const auto found = std::make_shared<std::shared_ptr<AssetBundle>>();
  const Engine::Routine search = _sources.FindRoot(found);
  co_await search;
  std::shared_ptr<AssetBundle> bundle = std::move(*found);
  _operationResult = bundle ? OperationResultType::Success : OperationResultType::Failure;
  try {
    if (bundle) ProcessResults(std::move(bundle), *AssetBundleVariantType::Root);
  } catch (const std::exception& error) {
    _operationResult = OperationResultType::Failure;
    Core::DebugQel::LogException(error);
  }
  if (_operationResult == OperationResultType::Success) {
    Continue(AssetBundleVariantType::Root);
  } else {
    // Back to NotInited, so that the next LoadBundle tries the root again.
    SetState(StateType::NotInited);
    ResetQueuedTasks(AssetBundleVariantType::Root);
  }
}

Engine::Routine AssetBundleManager::LoadOne(BundleRequest request) {
  if (_state != StateType::Loading) {
    ResetQueuedTasks(request);
    co_return;
  }
  _operationResult = OperationResultType::Failure;
  // This goes before the search, so the earlier variant is gone even if the search fails. It also
  // keeps ProcessResults from adding a variant that is already there, which would throw.
  if (WrapperPtr loaded = Find(request->AssetBundleType); loaded && loaded->VariantsAllowed)
    UnloadAllAssets(request->AssetBundleType);  // one variant at a time
  const auto known = _assetBundlesHashMap.find(request->ToString());
  // No hash means that the root bundle doesn't list this name; _sources then looks only in the
  // package.
  const auto hash = known == _assetBundlesHashMap.end() ? std::nullopt : std::optional(known->second);
  const auto found = std::make_shared<std::shared_ptr<AssetBundle>>();
  const Engine::Routine search = _sources.Find(request->ToString(), hash, found);
  co_await search;
  if (*found) {
    _operationResult = OperationResultType::Success;
    ProcessResults(std::move(*found), *request);
  }
  Continue(request);
}

void AssetBundleManager::Continue(const BundleRequest& request) {
  if (_state == StateType::Disposed) return;
  try {
    BundleLoadingFinished.Raise(request, _operationResult == OperationResultType::Success);
  } catch (const std::exception& error) {
    Core::DebugQel::LogException(error);
  }
  // Init starts the root outside the queue, so its result removes nothing. The queue can also be
  // empty because a handler disposed of the manager.
  if (request->AssetBundleType != AssetBundleType::Root && !_loadingTasksQueue.empty()) _loadingTasksQueue.pop_front();
  while (!_loadingTasksQueue.empty()) {
    // A copy, because a handler called below may clear the queue.
    const Request next = _loadingTasksQueue.front();
    // Of two queued requests for one bundle, the second finds it loaded and succeeds without a
    // search. With the block texture variants sd, hd, sd the last one loads again, as hd has
    // pushed out sd.
    if (!IsBundleLoaded(*next.Bundle)) {
      SetState(StateType::Loading);
      next.Task->Start();
      return;
    }
    next.Task->Stop();
    _operationResult = OperationResultType::Success;
    try {
      BundleLoadingFinished.Raise(next.Bundle, true);
    } catch (const std::exception& error) {
      Core::DebugQel::LogException(error);
    }
    if (!_loadingTasksQueue.empty()) _loadingTasksQueue.pop_front();
  }
  SetState(StateType::Ready);
}

void AssetBundleManager::ProcessResults(std::shared_ptr<AssetBundle> bundle, const AssetBundleVariantType& request) {
  const AssetBundleType type = request.AssetBundleType;
  if (type == AssetBundleType::BlockTextures) {
    WrapperPtr& textures = _bundles[type];
    if (!textures) textures = std::make_shared<AssetBundleWrapper>(type);
    textures->AddVariant(std::move(bundle), request.Variant);
    return;
  }
  auto wrapper = std::make_shared<AssetBundleWrapper>(std::move(bundle), type);
  if (type == AssetBundleType::Root) {
    const std::shared_ptr<Engine::Bytes> manifest = wrapper->GetAsset(MANIFEST, true).As<Engine::Bytes>();
    if (!manifest) throw std::runtime_error("The list of bundles is missing");
    const std::string_view text(reinterpret_cast<const char*>(manifest->data()), manifest->size());
    Reset(type);
    for (const auto& entry : Engine::BundleManifest::Parse(text).Bundles) {
      _assetBundlesHashMap.emplace(Lower(entry.Name), entry.Hash);
      // Exactly one point marks a variant: blocktextures.hd adds hd to the variants of
      // BlockTextures, while names like a or a.b.c are only entered in the hash map.
      const size_t point = entry.Name.find('.');
      if (point == std::string::npos || point != entry.Name.rfind('.')) continue;
      for (const AssetBundleType known : KitloCore::ValuesOf<AssetBundleType>())
        if (Lower(entry.Name.substr(0, point)) == FullName(known, ""))
          _assetBundleVariants[known].push_back(entry.Name.substr(point + 1));
    }
  }
  _bundles[type] = std::move(wrapper);
}

// --- Assets

bool AssetBundleManager::IsBundleLoaded(const AssetBundleVariantType& bundle) const {
  const WrapperPtr found = Find(bundle.AssetBundleType);
  return found && found->IsLoaded() && (!found->VariantsAllowed || found->IsVariantLoaded(bundle.Variant));
}

AssetPtr AssetBundleManager::GetAsset(const AssetBundleVariantType& bundle, std::string_view name,
                                      bool loadAssetsIfRequired) {
  // A type without variants ignores the one in the request. For a type with variants, one that
  // isn't loaded makes the wrapper throw std::out_of_range.
  const WrapperPtr found = Find(bundle.AssetBundleType);
  if (!found) return {};
  return found->VariantsAllowed ? found->GetAsset(bundle.Variant, name, loadAssetsIfRequired)
                                : found->GetAsset(name, loadAssetsIfRequired);
}

bool AssetBundleManager::GetAssetWithSubAssetsFromBundle(const AssetBundleVariantType& bundle, std::string_view name,
                                                         bool loadAssetsIfRequired) {
  const WrapperPtr found = Find(bundle.AssetBundleType);
  if (!found) return false;
  return found->VariantsAllowed ? found->GetAssetWithSubAssets(bundle.Variant, name, loadAssetsIfRequired)
                                : found->GetAssetWithSubAssets(name, loadAssetsIfRequired);
}

Engine::Routine AssetBundleManager::GetAssetFromBundleAsync(BundleRequest bundle, std::string name, Assets found,
                                                            bool loadAssetsIfRequired, bool withSubAssets) {
  // Without the bundle, found stays as it was. The local pointer keeps the wrapper alive until the
  // load ends.
  const WrapperPtr from = Find(bundle->AssetBundleType);
  if (!from) co_return;
  const Engine::Routine load =
      from->VariantsAllowed ? AssetBundleWrapper::GetAssetAsync(from, bundle->Variant, std::move(name),
                                                                std::move(found), loadAssetsIfRequired, withSubAssets)
                            : AssetBundleWrapper::GetAssetAsync(from, std::move(name), std::move(found),
                                                                loadAssetsIfRequired, withSubAssets);
  co_await load;
}

void AssetBundleManager::Reset(AssetBundleType type) {
  // The hashes and variant names came from the root bundle and go with it.
  if (type == AssetBundleType::Root) {
    _assetBundlesHashMap.clear();
    _assetBundleVariants.clear();
  }
  _bundles.erase(type);
}

void AssetBundleManager::UnloadAllAssets(AssetBundleType type) {
  if (const WrapperPtr found = Find(type); found && found->IsLoaded()) {
    found->Dispose();  // the wrapper's other holders lose its assets, too
    Reset(type);
  }
}

void AssetBundleManager::ReleaseUnused(AssetBundleType type) {
  if (const WrapperPtr found = Find(type)) found->ReleaseUnused();
}

std::vector<std::string> AssetBundleManager::GetVariants(AssetBundleType type) const {
  const auto found = _assetBundleVariants.find(type);
  return found == _assetBundleVariants.end() ? std::vector<std::string>() : found->second;
}

}  // namespace Qel::Quarvo
