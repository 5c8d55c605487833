#include "engine/assets/Resources.h"

#include <algorithm>
#include <map>
#include <optional>
#include <stdexcept>

#include "engine/assets/AssetLoader.h"
#include "engine/assets/LoadAsync.h"
#include "engine/assets/Reading.h"
#include "engine/base/Log.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"

namespace Qel::Engine::Resources {
namespace {

using Key = std::pair<std::type_index, std::string>;
using Done = std::function<void(std::shared_ptr<void>)>;

// Compares paths as string_view, so that a table can be searched with a borrowed path without
// building a std::string.
struct Less {
  using is_transparent = void;
  template <class A, class B>
  bool operator()(const A& a, const B& b) const {
    return a.first != b.first ? a.first < b.first : std::string_view(a.second) < std::string_view(b.second);
  }
};
template <class T>
using Table = std::map<Key, T, Less>;

std::map<std::type_index, AssetType> types;
Table<std::shared_ptr<void>> assets;
Table<std::shared_ptr<void>> provided;  // assets from Provide(), which no file could bring back
Table<std::shared_ptr<void>> missing;   // stand-ins of missing assets, each reported once

struct Request {
  std::vector<Done> Waiting;
};
Table<std::weak_ptr<Request>> underWay;  // being read on the loader's thread; one for all who ask

class AssetFolder final : public AssetFiles {
 public:
  // Without the qualifier this method would call itself.
  std::vector<std::byte> ReadFile(std::string_view path) const override { return Resources::ReadFile(path); }
  std::shared_ptr<void> ShareAny(std::type_index type, std::string_view path,
                                 const std::function<std::shared_ptr<void>()>& make) override;
} folder;

// Whether a path stays inside the asset folder: paths come from data now and then.
bool IsInside(std::string_view path) {
  // Refuses ".." as a step anywhere, even in "Art/../Music", which would end inside; "Art/v1..2"
  // passes. The empty path passes too and means the asset folder itself.
  return !path.starts_with('/') && path != ".." && !path.starts_with("../") && path.find("/../") == path.npos &&
         !path.ends_with("/..");
}

std::vector<std::string> Extensions(const AssetType& type, std::string_view path) {
  std::vector<std::string> all;
  for (const std::string& extension : type.Extensions) {
    if (extension != "*") {
      all.push_back(extension);
      continue;
    }
    size_t slash = path.rfind('/');
    std::string_view name = slash == path.npos ? path : path.substr(slash + 1);
    // For "Data/level" this takes "level.txt" as ".txt" and a bare "level" as "", but not
    // "level.en.txt", which belongs to the path "Data/level.en".
    for (const std::string& file : List(slash == path.npos ? "" : path.substr(0, slash)))
      if (file == name ||
          (file.starts_with(name) && file[name.size()] == '.' && file.find('.', name.size() + 1) == file.npos))
        all.push_back(file.substr(name.size()));
  }
  return all;
}

std::shared_ptr<void> Make(const AssetType& type, const std::string& path) {
  if (!type.Make) return {};
  // Make has no file, so the source carries little but the path, for the log line if it throws.
  return Detail::Guarded({path, {}, {}, {}, &folder}, [&](const AssetSource&) { return type.Make(path); });
}

// Opens the first file of that name, as far as it can be read on any thread.
std::optional<AssetSource> Open(const AssetType& type, const std::string& path) {
  // An absent or empty file, or one whose Prepare fails, lets the next extension have its turn. A
  // later failure in Read does not.
  for (const std::string& extension : Extensions(type, path)) {
    AssetSource source{path, ReadFile(path + extension), extension, {}, &folder};
    if (!source.Content.empty() && Detail::Prepare(type, source)) return source;
  }
  return {};
}

std::shared_ptr<void> FindLoaded(std::type_index type, std::string_view path) {
  // Provided assets come first and so hide a loaded one of the same path.
  for (auto* known : {&provided, &assets})
    if (auto found = known->find(std::pair(type, path)); found != known->end()) return found->second;
  return {};
}

std::shared_ptr<void> AssetFolder::ShareAny(std::type_index type, std::string_view path,
                                            const std::function<std::shared_ptr<void>()>& make) {
  if (auto found = FindLoaded(type, path)) return found;
  std::shared_ptr<void> made = make();
  // A failure is not remembered here, so the next request tries again and finds a file that has
  // appeared since.
  if (made) assets.emplace(Key(type, path), made);
  return made;
}

std::shared_ptr<void> StandIn(const AssetType& how, const Key& key) {
  auto [at, isNew] = missing.try_emplace(key);
  if (isNew) Log::Error("Missing " + how.Name + ": " + key.second);
  if (!at->second && how.StandIn) at->second = how.StandIn(key.second);
  return at->second;
}

void Deliver(const Key& key, const std::optional<AssetSource>& source, Request& request) {
  const AssetType& how = Detail::TypeOf(key.first);
  // A caller of Load(), who could not wait, may have loaded the asset meanwhile.
  std::shared_ptr<void> asset = folder.ShareAny(
      key.first, key.second, [&] { return source ? Detail::Guarded(*source, how.Read) : std::shared_ptr<void>(); });
  if (!asset) asset = StandIn(how, key);
  // Comes before the callbacks: one that asks for the same path again must not join a request that
  // is already finished. The exchange likewise keeps the list from changing while it is walked.
  underWay.erase(key);
  for (Done& done : std::exchange(request.Waiting, {})) done(asset);
}

}  // namespace

std::vector<std::byte> ReadFile(std::string_view path) {
  if (!IsInside(path)) return {};
  return Files::Read(Paths::Assets() / path).value_or(Bytes());
}

std::vector<std::string> List(std::string_view folder) {
  if (!IsInside(folder)) return {};
  return Files::List(Paths::Assets() / folder);
}

void ReleaseUnused() {
  for (auto& [key, standIn] : missing)
    if (standIn.use_count() == 1) standIn.reset();
  // Assets hold others: what the first round frees may free more.
  while (std::erase_if(assets, [](const auto& entry) { return entry.second.use_count() == 1; }) > 0) {
  }
}

void Clear() {
  // The old assets die at the end of the function, when the tables are already empty, so a
  // destructor that calls back in here meets no half-cleared table.
  Table<std::shared_ptr<void>> dying[] = {std::move(assets), std::move(provided), std::move(missing)};
  assets.clear();
  provided.clear();
  missing.clear();
}

AssetFiles& Folder() { return folder; }

namespace Detail {

const AssetType& TypeOf(std::type_index type) {
  auto found = types.find(type);
  if (found != types.end()) return found->second;
  // Bytes registers itself on first use, unless somebody has registered it before.
  if (type == typeid(Bytes))
    return types[type] = {.Name = "file", .Extensions = {"*"}, .Read = [](const AssetSource& source) {
                            return std::make_shared<Bytes>(source.Content);
                          }};
  throw std::logic_error(std::string("Nobody has registered how to read ") + type.name());
}

std::vector<std::shared_ptr<void>> Loaded(std::type_index type) {
  std::vector<std::shared_ptr<void>> all;
  // A loaded asset that a provided one hides is listed as well.
  for (const auto* known : {&provided, &assets})
    for (const auto& [key, asset] : *known)
      if (key.first == type && asset) all.push_back(asset);
  return all;
}

std::type_index TypeOfFile(std::string_view extension) {
  for (const auto& [type, how] : types)
    if (std::ranges::find(how.Extensions, extension) != how.Extensions.end()) return type;
  return typeid(Bytes);
}

std::shared_ptr<void> Guarded(const AssetSource& source,
                              const std::function<std::shared_ptr<void>(const AssetSource&)>& read) {
  try {
    return read(source);
  } catch (const std::exception& e) {
    Log::Error("Asset " + source.Path + source.Extension + ": " + e.what());
    return {};
  }
}

bool Prepare(const AssetType& type, AssetSource& source) {
  // Without a Prepare there is nothing to fail. One that gives null counts as failed, even if it
  // did not throw.
  return !type.Prepare || (source.Prepared = Guarded(source, type.Prepare));
}

std::shared_ptr<void> Load(std::type_index type, std::string_view path, bool mustExist) {
  // Comes before TypeOf, which throws, so that a provided asset can be found even if its type was
  // never registered.
  if (auto found = FindLoaded(type, path)) return found;
  const AssetType& how = TypeOf(type);
  const Key key(type, path);
  std::shared_ptr<void> asset = folder.ShareAny(type, path, [&]() -> std::shared_ptr<void> {
    if (std::shared_ptr<void> made = Make(how, key.second)) return made;
    std::optional<AssetSource> source = Open(how, key.second);
    return source ? Guarded(*source, how.Read) : nullptr;
  });
  return asset || !mustExist ? asset : StandIn(how, key);
}

void LoadAsync(std::type_index type, std::string_view path, Done done) {
  const AssetType& how = TypeOf(type);
  const Key key(type, path);
  // Make runs here on the main thread; only files are left to the loader.
  if (auto found = folder.ShareAny(type, path, [&] { return Make(how, key.second); })) return done(std::move(found));
  AssetLoader* loader = AssetLoader::Current();
  if (!loader) return done(Load(type, path, true));
  // The table only watches the request, and the job owns it. If the loader drops the job, the
  // pointer expires and the next call starts afresh.
  std::weak_ptr<Request>& known = underWay[key];
  std::shared_ptr<Request> request = known.lock();
  if (request) return request->Waiting.push_back(std::move(done));
  known = request = std::make_shared<Request>();
  request->Waiting.push_back(std::move(done));
  // `how` is copied, so the job does not depend on the table of types, which the main thread may
  // change meanwhile.
  loader->Add([key, how, request] {
    // Open runs on the loader's thread, while this inner function is being made; its body,
    // Deliver, runs later on the main thread.
    return [key, request, source = Open(how, key.second)] { Deliver(key, source, *request); };
  });
}

std::vector<std::shared_ptr<void>> LoadAll(std::type_index type, std::string_view folder) {
  const AssetType& how = TypeOf(type);
  std::vector<std::string> names;
  for (const std::string& file : List(folder)) {
    size_t dot = file.rfind('.');
    // Skips names without an extension and those whose only dot comes first, such as ".cache".
    if (dot == file.npos || dot == 0) continue;
    std::string extension = file.substr(dot);
    for (const std::string& known : how.Extensions)
      if (known == "*" || known == extension) names.push_back(file.substr(0, dot));
  }
  std::sort(names.begin(), names.end());
  names.erase(std::unique(names.begin(), names.end()), names.end());  // two files may belong to one asset
  std::vector<std::shared_ptr<void>> all;
  for (const std::string& name : names)
    if (auto asset = Load(type, folder.empty() ? name : std::string(folder) + "/" + name, true)) all.push_back(asset);
  return all;
}

void Register(std::type_index type, AssetType how) { types.insert_or_assign(type, std::move(how)); }

void Provide(std::type_index type, std::string_view path, std::shared_ptr<void> asset) {
  Key key(type, path);
  // Forgets the earlier miss, so if the path fails again later, that is logged anew.
  missing.erase(key);
  if (asset)
    provided.insert_or_assign(std::move(key), std::move(asset));
  else
    provided.erase(key);
}

}  // namespace Detail
}  // namespace Qel::Engine::Resources
