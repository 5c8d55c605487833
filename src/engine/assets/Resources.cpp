#include "engine/assets/Resources.h"

#include <algorithm>
#include <map>
#include <set>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"

namespace Qel::Engine::Resources {
namespace {

using Key = std::pair<std::type_index, std::string>;

struct Less {
  using is_transparent = void;
  template <class A, class B>
  bool operator()(const A& a, const B& b) const {
    return a.first != b.first ? a.first < b.first : std::string_view(a.second) < std::string_view(b.second);
  }
};

std::map<std::type_index, AssetType> types;
std::map<Key, std::shared_ptr<void>, Less> assets;
std::map<Key, std::shared_ptr<void>, Less> provided;  // nobody could read them again
std::set<Key, Less> missing;                          // reported once each

AssetType& Type(std::type_index type) {
  auto found = types.find(type);
  if (found != types.end()) return found->second;
  if (type == typeid(Bytes))
    return types[type] = {.Name = "file", .Extensions = {"*"}, .Read = [](const AssetSource& source) {
                            return std::make_shared<Bytes>(source.Content);
                          }};
  throw std::logic_error(std::string("Nobody has registered how to read ") + type.name());
}

// Above everything else, as "..": a path comes from data now and then.
bool IsInside(std::string_view path) {
  return !path.starts_with('/') && path != ".." && !path.starts_with("../") && path.find("/../") == path.npos &&
         !path.ends_with("/..");
}

std::shared_ptr<void> Read(const AssetType& type, std::string_view path, const std::string& extension) {
  std::string file = std::string(path) + extension;
  AssetSource source{std::string(path), ReadFile(file), extension};
  if (source.Content.empty()) return {};
  try {
    return type.Read(source);
  } catch (const std::exception& e) {
    Log::Error("Asset " + file + ": " + e.what());
    return {};
  }
}

std::shared_ptr<void> ReadAny(const AssetType& type, std::string_view path) {
  if (type.Make)
    if (auto made = type.Make(std::string(path))) return made;
  for (const std::string& extension : type.Extensions) {
    if (extension != "*") {
      if (auto read = Read(type, path, extension)) return read;
      continue;
    }
    size_t slash = path.rfind('/');
    std::string_view name = slash == path.npos ? path : path.substr(slash + 1);
    for (const std::string& file : List(slash == path.npos ? "" : path.substr(0, slash)))
      if (file == name ||
          (file.starts_with(name) && file[name.size()] == '.' && file.find('.', name.size() + 1) == file.npos))
        if (auto read = Read(type, path, file.substr(name.size()))) return read;
  }
  return {};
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
  // Assets hold others: what the first round frees may free more.
  while (std::erase_if(assets, [](const auto& entry) { return entry.second.use_count() == 1; }) > 0) {
  }
}

void Clear() {
  std::map<Key, std::shared_ptr<void>, Less> dying = std::move(assets), others = std::move(provided);
  assets.clear();
  provided.clear();
  missing.clear();
}

namespace Detail {

std::shared_ptr<void> Load(std::type_index type, std::string_view path, bool mustExist) {
  for (auto* known : {&provided, &assets})
    if (auto found = known->find(std::pair(type, path)); found != known->end()) return found->second;
  const AssetType& how = Type(type);
  std::shared_ptr<void> asset = ReadAny(how, path);
  Key key(type, path);
  if (!asset) {
    if (!mustExist) return {};
    if (missing.insert(key).second) Log::Error("Missing " + how.Name + ": " + std::string(path));
    return how.StandIn ? how.StandIn(key.second) : nullptr;
  }
  return assets.emplace(std::move(key), std::move(asset)).first->second;
}

std::vector<std::shared_ptr<void>> LoadAll(std::type_index type, std::string_view folder) {
  const AssetType& how = Type(type);
  std::set<std::string> names;  // two files may belong to one asset
  for (const std::string& file : List(folder)) {
    size_t dot = file.rfind('.');
    if (dot == file.npos || dot == 0) continue;
    std::string extension = file.substr(dot);
    for (const std::string& known : how.Extensions)
      if (known == "*" || known == extension) names.insert(file.substr(0, dot));
  }
  std::vector<std::shared_ptr<void>> all;
  for (const std::string& name : names)
    if (auto asset = Load(type, folder.empty() ? name : std::string(folder) + "/" + name, true)) all.push_back(asset);
  return all;
}

void Register(std::type_index type, AssetType how) { types.insert_or_assign(type, std::move(how)); }

void Provide(std::type_index type, std::string_view path, std::shared_ptr<void> asset) {
  Key key(type, path);
  missing.erase(key);
  if (asset)
    provided.insert_or_assign(std::move(key), std::move(asset));
  else
    provided.erase(key);
}

}  // namespace Detail
}  // namespace Qel::Engine::Resources
