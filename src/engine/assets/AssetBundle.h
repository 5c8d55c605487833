// A file full of assets: a zip archive, in whose order they are listed. Main thread.
//
// An asset's path is the name of its file without ending: "SkinPackMap" is SkinPackMap.xml. It has no point in it, and
// files of the same path belong together: Blocks.png, Blocks.tex, Blocks.mip1.png. The first that makes an asset says
// of which type it is. What an asset names itself, such as the picture of a material, is looked for in Resources.
#pragma once
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/Hash128.h"
#include "engine/assets/Resources.h"
#include "engine/frame/Async.h"

namespace Qel::Engine {

class AssetBundle {
 public:
  // Null when there is no such file, it is damaged (an error line), or not the expected one. Read on the loader's
  // thread; at once without an AssetLoader.
  static Async<std::shared_ptr<AssetBundle>> Open(std::filesystem::path file, std::optional<Hash128> expected = {});

  const std::vector<std::string>& Paths() const;

  // Each asset is read once. Null when there is none, and with an error line when it is damaged.
  AssetPtr Load(std::string_view path);
  template <class T>
  std::shared_ptr<T> Load(std::string_view path) {
    return std::static_pointer_cast<T>(LoadAs(typeid(T), path));
  }
  // The asset itself, then those inside it, such as the sprites of an atlas. Empty when there is none.
  std::vector<AssetPtr> LoadWithSubAssets(std::string_view path);
  Async<std::vector<AssetPtr>> LoadWithSubAssetsAsync(std::string_view path);

  // Closes the file. Assets that others hold live on; `withAssets`: the bundle forgets what it has loaded.
  void Unload(bool withAssets);
  void ReleaseUnused();  // forgets what nobody else holds; it is read again when it is wanted

 private:
  struct State;
  explicit AssetBundle(std::shared_ptr<State> state) : _state(std::move(state)) {}
  std::shared_ptr<void> LoadAs(std::type_index type, std::string_view path);

  std::shared_ptr<State> _state;
};

// What the root bundle of a release tells about the others.
struct BundleManifest {
  struct Entry {
    std::string Name;
    Hash128 Hash;
    bool operator==(const Entry&) const = default;
  };
  std::vector<Entry> Bundles;

  static BundleManifest Parse(std::string_view text);  // lines "NAME HASH"; std::runtime_error when it is damaged
  std::string ToString() const;
};

}  // namespace Qel::Engine
