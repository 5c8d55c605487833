#include "content/BundleSources.h"

#include "core/DebugQel.h"
#include "engine/assets/AssetBundle.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "helpers/paths/PathHelper.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/settings/BuildSettings.h"

namespace Qel::Quarvo {

namespace {

using Path = std::filesystem::path;

constexpr const char* CACHE_FILE_NAME = "__data";
constexpr float ROOT_TIMEOUT = 2, TIMEOUT = 30;  // s
constexpr int64_t LARGEST_BUNDLE = 512 << 20;    // bytes

Path CachedBundle(const std::string& name, const std::string& hash) {
  return PathHelper::GetAssetBundlesCacheSavePath() / name / hash / CACHE_FILE_NAME;
}

// Whether the root bundle holds a readable list of the release's bundles.
bool HasList(Engine::AssetBundle& root) {
  try {
    const auto list = root.Load<Engine::Bytes>("assetbundlemanifest");
    if (list) Engine::BundleManifest::Parse({reinterpret_cast<const char*>(list->data()), list->size()});
    return list != nullptr;
  } catch (const std::exception& fault) {
    Core::DebugQel::LogWarning("A list of bundles is damaged: " + std::string(fault.what()));
    return false;
  }
}

std::string HashText(const std::optional<Engine::Hash128>& hash) { return hash.value_or(Engine::Hash128()).ToString(); }

}  // namespace

std::string BundleSources::AssetBundlesUrl() const {
  const INetRoot* net = _container.NetRoot();
  const std::string server = net ? net->Settings().ContentServer : "";
  if (!Engine::Http::IsTrustworthy(server)) return {};
  const std::string& version = BuildSettings::Instance().BuildVersion;
  return PathHelper::CombineUri(server,
                                "ab/android/release/" + KitloCore::ToString(Clones::Clone) + "/" + version + "/");
}

// Downloads a bundle beside the cached file, and replaces that only when the new one can be opened.
Engine::Routine BundleSources::Download(std::string name, std::string hash, float timeout, Found found) {
  const std::string server = AssetBundlesUrl();
  const Path file = CachedBundle(name, hash), fresh = file.string() + ".new";
  if (server.empty() || !Engine::Files::CreateFolder(file.parent_path())) co_return;
  _source = SourceType::Server;
  Engine::HttpRequest request{.Url = server + name};
  request.TimeoutSeconds = timeout;
  request.LargestSize = LARGEST_BUNDLE;
  request.ToFile = fresh;
  const auto call = Engine::Http::Send(std::move(request));
  while (!call->IsDone()) co_await Engine::NextFrame();
  if (!call->Result().IsOk()) co_return;
  const auto expected = name == "AssetBundles" ? std::nullopt : Engine::Hash128::Parse(hash);
  const auto opened = Engine::AssetBundle::Open(fresh, expected);
  *found = co_await opened;
  if (*found && !expected && !HasList(**found)) found->reset();
  if (*found)
    Engine::Files::Move(fresh, file);  // whoever has the old file open goes on reading it
  else
    Engine::Files::DeleteTree(fresh);
}

Engine::Routine BundleSources::FindRoot(std::string name, Found found) {
  if (!AssetBundlesUrl().empty()) {
    const Engine::Routine fetched = Download(name, HashText({}), ROOT_TIMEOUT, found);
    co_await fetched;
    if (*found) co_return;
    _source = SourceType::Cache;
    const auto cached = Engine::AssetBundle::Open(CachedBundle(name, HashText({})));
    *found = co_await cached;
    if (*found && HasList(**found)) co_return;
  }
  _source = SourceType::Local;
  const auto packaged = Engine::AssetBundle::Open(Engine::Paths::Assets() / name);
  *found = co_await packaged;
}

Engine::Routine BundleSources::Find(std::string name, std::optional<Engine::Hash128> hash, Found found) {
  const Path local = Engine::Paths::Assets() / name;
  if (hash) {
    _source = SourceType::Cache;
    const auto cached = Engine::AssetBundle::Open(CachedBundle(name, HashText(hash)), hash);
    *found = co_await cached;
    if (*found) co_return;
    _source = SourceType::Local;
    const auto packaged = Engine::AssetBundle::Open(local, hash);
    *found = co_await packaged;
    if (*found) co_return;
    const Engine::Routine fetched = Download(name, HashText(hash), TIMEOUT, found);
    co_await fetched;
    if (*found) co_return;
  }
  _source = SourceType::Local;
  const auto packaged = Engine::AssetBundle::Open(local);
  *found = co_await packaged;
}

}  // namespace Qel::Quarvo
