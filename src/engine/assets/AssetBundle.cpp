/*
 * Reads assets out of a zip archive and keeps those it has made. State::Open indexes the archive
 * once; after that Prepare reads and prepares an asset's files, which may happen on the loader's
 * thread, and Finish makes the asset and stores it in Loaded, on the main thread. Only the archive
 * is guarded by the lock: the index no longer changes after Open, and Loaded must stay with the
 * main thread. Jobs hold the State themselves, so it outlives a bundle that is dropped while they
 * run.
 */
#include "engine/assets/AssetBundle.h"

#include <zip.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <mutex>
#include <stdexcept>

#include "engine/assets/AssetLoader.h"
#include "engine/assets/Reading.h"
#include "engine/base/Log.h"
#include "engine/base/Words.h"
#include "engine/platform/Files.h"

namespace Qel::Engine {
namespace {

// "Art/Blocks.mip1.png" belongs to "Art/Blocks".
size_t PathLength(std::string_view file) {
  // The search begins at the last slash, so a point in a folder's name does not end the path:
  // "v1.2/Blocks.png" gives "v1.2/Blocks". Without a point the whole name is the path.
  const size_t slash = file.rfind('/');
  return std::min(file.find('.', slash == file.npos ? 0 : slash), file.size());
}

}  // namespace

struct AssetBundle::State final : AssetFiles {
  struct Entry {
    uint64_t Index, Size;
  };
  std::vector<std::string> Paths;
  std::map<std::string, Entry, std::less<>> Entries;                        // by file name
  std::map<std::string, std::vector<std::string>, std::less<>> Extensions;  // of each path, in the order of the archive
  // The type is part of the key, so one path can be loaded as several types, each kept by itself.
  std::map<std::pair<std::type_index, std::string>, std::shared_ptr<void>> Loaded;

  mutable std::mutex Lock;  // guards the archive, which the loader's thread reads too
  zip_t* Archive = nullptr;

  ~State() override { Close(); }
  void Close() {
    std::lock_guard lock(Lock);
    // Drops the archive without writing and closes its file. Archive is null afterwards, which
    // makes a second Close do nothing and ReadFile return nothing.
    if (Archive) zip_discard(std::exchange(Archive, nullptr));
  }

  // Takes the file over. Throws what is wrong with it.
  void Open(std::FILE* file) {
    std::fseek(file, 0, SEEK_END);
    const auto length = uint64_t(std::max(std::ftell(file), 0L));
    zip_error_t error;
    zip_error_init(&error);
    // The text belongs to `error`, so it is copied before that is freed.
    auto check = [&](const void* done) {
      if (done) return;
      const std::string reason = zip_error_strerror(&error);
      zip_error_fini(&error);
      throw std::runtime_error(reason);
    };
    zip_source_t* source = zip_source_filep_create(file, 0, -1, &error);
    // Who has to close the file changes step by step: until there is a source it is this function,
    // then the source does it, and once the archive is open, the archive owns the source.
    if (!source) std::fclose(file);
    check(source);
    Archive = zip_open_from_source(source, ZIP_RDONLY | ZIP_CHECKCONS, &error);
    if (!Archive) zip_source_free(source);
    check(Archive);
    for (zip_int64_t i = 0; i < zip_get_num_entries(Archive, 0); ++i) {
      zip_stat_t entry;
      if (zip_stat_index(Archive, uint64_t(i), 0, &entry) != 0) throw std::runtime_error(zip_strerror(Archive));
      const std::string name = entry.name;
      if (name.ends_with('/')) continue;
      // A file stored as it is cannot be larger than the archive around it: in an archive of 10
      // MB, an entry of 50 MB is refused.
      if (entry.size > length) throw std::runtime_error(name + " is packed");  // compressed: could fill all memory
      const std::string path = name.substr(0, PathLength(name));
      std::vector<std::string>& extensions = Extensions[path];
      // Lists a path at its first file only: Blocks.png and Blocks.mip1.png give one "Blocks" with
      // the endings ".png" and ".mip1.png".
      if (extensions.empty()) Paths.push_back(path);
      extensions.push_back(name.substr(path.size()));
      Entries.emplace(name, Entry{uint64_t(i), entry.size});
    }
  }

  // Empty when there is no such file, the archive is closed or reading fails; callers cannot tell
  // these from an empty file. Archive is tested under the lock, since Unload may close it while
  // the loader's thread is on its way here.
  std::vector<std::byte> ReadFile(std::string_view name) const override {
    auto entry = Entries.find(name);
    std::lock_guard lock(Lock);
    if (entry == Entries.end() || !Archive) return {};
    std::vector<std::byte> content(entry->second.Size);
    zip_file_t* file = zip_fopen_index(Archive, entry->second.Index, 0);
    const bool isWhole = file && zip_fread(file, content.data(), content.size()) == zip_int64_t(content.size());
    // Closing comes before the test of isWhole, so that the file is closed after a short read as
    // well.
    if (file && zip_fclose(file) == 0 && isWhole) return content;
    Log::Error("Could not read " + entry->first + " in an asset bundle");
    return {};
  }

  // Returns what is kept for this type and path, or calls `make` and keeps the result. A null is
  // not kept, so a failed asset is tried again the next time.
  std::shared_ptr<void> ShareAny(std::type_index type, std::string_view path,
                                 const std::function<std::shared_ptr<void>()>& make) override {
    const std::pair key(type, std::string(path));
    if (auto found = Loaded.find(key); found != Loaded.end()) return found->second;
    std::shared_ptr<void> made = make();
    if (made) Loaded.emplace(key, made);
    return made;
  }

  // The first ending, in the order of the archive, that stands for more than plain bytes decides.
  // An unknown path gives Bytes too, and loading it then gives null.
  std::type_index TypeOf(std::string_view path) const {
    auto extensions = Extensions.find(path);
    if (extensions != Extensions.end())
      for (const std::string& extension : extensions->second)
        if (const std::type_index type = Resources::Detail::TypeOfFile(extension); type != typeid(Bytes)) return type;
    return typeid(Bytes);
  }

  // Reads the files of an asset, as far as that can be done on any thread.
  std::optional<AssetSource> Prepare(const AssetType& how, const std::string& path) {
    auto extensions = Extensions.find(path);
    if (extensions == Extensions.end()) return {};
    // The order of the type's own endings comes first, that of the archive second. A file that is
    // empty or cannot be prepared is passed over for the next that fits.
    for (const std::string& wanted : how.Extensions)
      for (const std::string& extension : extensions->second)
        if (wanted == "*" || wanted == extension) {
          AssetSource source{path, ReadFile(path + extension), extension, {}, this};
          if (!source.Content.empty() && Resources::Detail::Prepare(how, source)) return source;
        }
    return {};
  }
  // Calls `prepare` only when the asset is not in Loaded yet.
  std::shared_ptr<void> Finish(std::type_index type, const std::string& path,
                               const std::function<std::optional<AssetSource>(const AssetType&)>& prepare) {
    return ShareAny(type, path, [&]() -> std::shared_ptr<void> {
      const AssetType& how = Resources::Detail::TypeOf(type);
      const std::optional<AssetSource> source = prepare(how);
      return source ? Resources::Detail::Guarded(*source, how.Read) : nullptr;
    });
  }
  std::shared_ptr<void> Load(std::type_index type, const std::string& path) {
    return Finish(type, path, [&](const AssetType& how) { return Prepare(how, path); });
  }
};

namespace {

std::vector<AssetPtr> WithParts(std::string_view path, std::type_index type, std::shared_ptr<void> asset) {
  if (!asset) return {};
  // Named by the last part of the path: "Art/Blocks" becomes "Blocks". Without a slash, npos + 1
  // wraps to 0 and the whole path is taken.
  std::vector<AssetPtr> all{AssetPtr(std::string(path.substr(path.rfind('/') + 1)), type, asset)};
  if (const AssetType& how = Resources::Detail::TypeOf(type); how.Parts)
    for (AssetPtr& part : how.Parts(asset)) all.push_back(std::move(part));
  return all;
}

}  // namespace

// The work is one function, run on the loader's thread or at once. A hash that differs gives null
// before the archive is opened, without an error line.
Async<std::shared_ptr<AssetBundle>> AssetBundle::Open(std::filesystem::path file, std::optional<Hash128> expected) {
  auto open = [file = std::move(file), expected]() -> std::shared_ptr<AssetBundle> {
    std::FILE* opened = std::fopen(file.c_str(), "rb");
    if (!opened) return nullptr;
    auto state = std::make_shared<State>();
    try {
      if (expected && Hash128::Of(opened) != *expected) {
        std::fclose(opened);
        return nullptr;
      }
      state->Open(opened);
    } catch (const std::exception& error) {
      Log::Error("Asset bundle " + file.string() + ": " + error.what());
      return nullptr;
    }
    return std::shared_ptr<AssetBundle>(new AssetBundle(std::move(state)));
  };
  AsyncSource<std::shared_ptr<AssetBundle>> result;
  // The job opens the bundle on the loader's thread; the function it returns is posted to the
  // frames and hands over the result there.
  if (AssetLoader* loader = AssetLoader::Current())
    loader->Add([result, open] { return [result, bundle = open()]() mutable { result.Finish(std::move(bundle)); }; });
  else
    result.Finish(open());
  return result.Get();
}

const std::vector<std::string>& AssetBundle::Paths() const { return _state->Paths; }

std::shared_ptr<void> AssetBundle::LoadAs(std::type_index type, std::string_view path) {
  return _state->Load(type, std::string(path));
}

AssetPtr AssetBundle::Load(std::string_view path) {
  const std::type_index type = _state->TypeOf(path);
  return AssetPtr(std::string(path.substr(path.rfind('/') + 1)), type, LoadAs(type, path));
}

std::vector<AssetPtr> AssetBundle::LoadWithSubAssets(std::string_view path) {
  const std::type_index type = _state->TypeOf(path);
  return WithParts(path, type, LoadAs(type, path));
}

Async<std::vector<AssetPtr>> AssetBundle::LoadWithSubAssetsAsync(std::string_view path) {
  AsyncSource<std::vector<AssetPtr>> result;
  AssetLoader* loader = AssetLoader::Current();
  const std::type_index type = _state->TypeOf(path);
  // Asked here, on the main thread, because the job must not look into Loaded.
  if (!loader || _state->Loaded.contains({type, std::string(path)})) {
    result.Finish(LoadWithSubAssets(path));
    return result.Get();
  }
  // The source points to the State without owning it, so both functions capture `state`. Finish
  // looks into Loaded again: if the asset was loaded meanwhile, that one is used and the prepared
  // source is dropped.
  loader->Add([result, type, path = std::string(path), state = _state, how = Resources::Detail::TypeOf(type)] {
    return [result, type, path, state, source = state->Prepare(how, path)]() mutable {
      result.Finish(WithParts(path, type, state->Finish(type, path, [&](const AssetType&) { return source; })));
    };
  });
  return result.Get();
}

// Waits for a read that is under way, as Close takes the lock. Without `withAssets`, assets
// already loaded can still be had from the bundle, while others come back null.
void AssetBundle::Unload(bool withAssets) {
  _state->Close();
  if (withAssets) _state->Loaded.clear();
}

void AssetBundle::ReleaseUnused() {
  // A count of 1 means that only Loaded holds it.
  std::erase_if(_state->Loaded, [](const auto& entry) { return entry.second.use_count() == 1; });
}

// Takes words in pairs, name and hash. With three words the last has no hash, which throws as a
// damaged hash does.
BundleManifest BundleManifest::Parse(std::string_view text) {
  BundleManifest manifest;
  const std::vector<std::string_view> words = Words(text);
  for (size_t i = 0; i < words.size(); i += 2) {
    const std::optional<Hash128> hash = i + 1 < words.size() ? Hash128::Parse(words[i + 1]) : std::nullopt;
    if (!hash) throw std::runtime_error("No hash for the bundle " + std::string(words[i]));
    manifest.Bundles.push_back({std::string(words[i]), *hash});
  }
  return manifest;
}

std::string BundleManifest::ToString() const {
  std::string text;
  for (const Entry& bundle : Bundles) text += bundle.Name + " " + bundle.Hash.ToString() + "\n";
  return text;
}

}  // namespace Qel::Engine
