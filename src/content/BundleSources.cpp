/*
 * Looks for a bundle on the server, in the cache and in the package, in an order that depends on
 * what is known of it. FindRoot begins with the server, and Find, when given a hash, with the
 * cache; both go on to the next source while *found is empty, and if it is still empty at the end,
 * nothing was found. Downloads are moved into the same cache that later calls read. _source and
 * _loadingComplition tell of the last attempt only.
 */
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

constexpr float ROOT_TIMEOUT = 2, TIMEOUT = 30;  // s
// 512 * 2^20 = 536870912 still fits int; from 2048 on, the shift would overflow before the value
// is widened.
constexpr int64_t LARGEST_BUNDLE = 512 << 20;    // bytes

// Each hash has its own folder, so a new version of a bundle doesn't overwrite the old one.
Path CachedBundle(const std::string& name, const std::string& hash) {
  return PathHelper::GetAssetBundlesCacheSavePath() / name / hash / BundleSources::CacheFileName;
}

// Says which version of the game the cached root bundle was made for: its address names the version, its place does
// not.
Path CachedVersion() {
  const std::string root = BundleSources::RootAssetBundlesName;
  return CachedBundle(root, Engine::Hash128().ToString()).parent_path() / "version";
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

// Without a hash the default one's text names the folder, the same that CachedVersion uses.
std::string HashText(const std::optional<Engine::Hash128>& hash) { return hash.value_or(Engine::Hash128()).ToString(); }

}  // namespace

std::string BundleSources::AssetBundlesDefaultUrl() const {
  const INetRoot* net = _container.NetRoot();
  const std::string& version = BuildSettings::Instance().BuildVersion;
  // The final slash is needed: the bundle's name is appended directly to this address.
  return PathHelper::CombineUri(net ? net->Settings().ContentServer : "",
                                "ab/android/release/" + KitloCore::ToString(Clones::Clone) + "/" + version + "/");
}

// An empty result means no server: downloads are skipped, and FindRoot passes over the cache as
// well.
std::string BundleSources::AssetBundlesUrl() const {
  const std::string url = UseBalancerSettings ? _assetBundlesRootUrl : AssetBundlesDefaultUrl();
  return Engine::Http::IsTrustworthy(url) ? url : "";
}

void BundleSources::End(const std::string& name, LoadingComplitionType how) {
  _loadingComplition = how;
  Core::DebugQel::Log("Bundle " + name + ": " + KitloCore::ToString(how));
}

// --- The three sources

// Downloads a bundle beside the cached file, and replaces that only when the new one can be opened.
Engine::Routine BundleSources::LoadBundleByUrlEnumerator(std::string name, std::string hash, float timeout,
                                                         Found found) {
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
  if (call->Result().IsOk()) {
    // The root bundle comes without a hash to compare, so HasList below checks its content
    // instead.
    const auto expected = name == RootAssetBundlesName ? std::nullopt : Engine::Hash128::Parse(hash);
    const auto opened = Engine::AssetBundle::Open(fresh, expected);
    *found = co_await opened;
    if (*found && !expected && !HasList(**found)) found->reset();
    if (*found)
      Engine::Files::Move(fresh, file);  // whoever has the old file open goes on reading it
    else
      Engine::Files::DeleteTree(fresh);
    // This must follow the move: written earlier, it could name a version whose root bundle isn't
    // in place yet.
    if (*found && !expected) Engine::Files::WriteText(CachedVersion(), BuildSettings::Instance().BuildVersion);
  }
  End(name, *found ? LoadingComplitionType::SuccessServer : LoadingComplitionType::FailLoadFromServer);
}

Engine::Routine BundleSources::LoadBundleFromCacheEnumerator(std::string name, std::optional<Engine::Hash128> hash,
                                                             Found found) {
  using enum LoadingComplitionType;
  _source = SourceType::Cache;
  const Path file = CachedBundle(name, HashText(hash));
  // Asks for the name's folder, not for this hash: a bundle cached only under an old hash counts
  // as known and ends in FailLoadFromCache, one without a folder in FailNoCache.
  const bool isKnown = Engine::Files::Exists(PathHelper::GetAssetBundlesCacheSavePath() / name);
  if (isKnown) {
    const auto cached = Engine::AssetBundle::Open(file, hash);
    *found = co_await cached;
    if (*found && !hash && !HasList(**found)) found->reset();
  }
  End(name, *found ? SuccessCache : isKnown ? FailLoadFromCache : FailNoCache);
}

Engine::Routine BundleSources::LoadPackagedBundle(std::string name, std::optional<Engine::Hash128> hash, Found found) {
  _source = SourceType::Local;
  const Path file = Engine::Paths::Assets() / name;
  Core::DebugQel::Log("trying local path = " + file.string());
  const auto packaged = Engine::AssetBundle::Open(file, hash);
  *found = co_await packaged;
  End(name, *found ? LoadingComplitionType::SuccessServer : LoadingComplitionType::FailLoadFromServer);
}

// --- Their order

Engine::Routine BundleSources::FindRoot(Found found) {
  // The root has a short timeout because other requests stay queued until it is found.
  if (!AssetBundlesUrl().empty()) {
    const Engine::Routine fetched = LoadBundleByUrlEnumerator(RootAssetBundlesName, HashText({}), ROOT_TIMEOUT, found);
    co_await fetched;
    if (*found) co_return;
    // A root cached by version 1.1 is passed over in version 1.2, as it lists another release's
    // bundles.
    if (Engine::Files::ReadText(CachedVersion()) == BuildSettings::Instance().BuildVersion) {
      const Engine::Routine cached = LoadBundleFromCacheEnumerator(RootAssetBundlesName, {}, found);
      co_await cached;
      if (*found) co_return;
    }
  }
  const Engine::Routine packaged = LoadPackagedBundle(RootAssetBundlesName, {}, found);
  co_await packaged;
}

Engine::Routine BundleSources::Find(std::string name, std::optional<Engine::Hash128> hash, Found found) {
  // With a hash, the cache and the package may give only that very version, and the server is
  // asked when both fail.
  if (hash) {
    const Engine::Routine cached = LoadBundleFromCacheEnumerator(name, hash, found);
    co_await cached;
    if (*found) co_return;
    const Engine::Routine packaged = LoadPackagedBundle(name, hash, found);
    co_await packaged;
    if (*found) co_return;
    const Engine::Routine fetched = LoadBundleByUrlEnumerator(name, HashText(hash), TIMEOUT, found);
    co_await fetched;
    if (*found) co_return;
  } else {
    // This result lasts only until the packaged attempt below sets its own.
    End(name, LoadingComplitionType::NotRegistred);
  }
  // The last resort asks for no hash, so the packaged bundle is taken even if the list names
  // another version.
  const Engine::Routine packaged = LoadPackagedBundle(name, {}, found);
  co_await packaged;
}

}  // namespace Qel::Quarvo
