// Holds what has been loaded of one type of bundle, and finds assets in it by their short names. Block textures come in
// variants, each a bundle of its own. Main thread.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/assets/AssetBundle.h"
#include "shell/ports/IAssetBundleManager.h"

namespace Qel::Quarvo {

class AssetBundleWrapper {
 public:
  using BundlePtr = std::shared_ptr<Engine::AssetBundle>;
  using Assets = IAssetBundleManager::Assets;
  static constexpr std::string_view MainKey = "root";  // of the only bundle of a type without variants

  AssetBundleWrapper(BundlePtr bundle, AssetBundleType bundleType);
  explicit AssetBundleWrapper(AssetBundleType bundleType) : BundleType(bundleType), VariantsAllowed(true) {}
  ~AssetBundleWrapper() { Dispose(); }
  AssetBundleWrapper(const AssetBundleWrapper&) = delete;

  const AssetBundleType BundleType;
  const bool VariantsAllowed;

  void AddVariant(BundlePtr bundle, const std::string& variant);  // std::invalid_argument when it is there already
  bool IsLoaded() const { return !_bundles.empty(); }
  bool IsVariantLoaded(std::string_view variant) const;

  // Calls without a variant read the only bundle of a type. A type without variants refuses calls that name one.
  Engine::AssetPtr GetAsset(std::string_view assetName, bool loadAssetIfRequired);
  Engine::AssetPtr GetAsset(std::string_view variant, std::string_view assetName, bool loadAssetIfRequired);
  bool GetAssetWithSubAssets(std::string_view assetName, bool loadAssetIfRequired);
  bool GetAssetWithSubAssets(std::string_view variant, std::string_view assetName, bool loadAssetIfRequired);
  // Loads an asset, and finds none when the wrapper has been disposed of meanwhile.
  using WrapperPtr = std::shared_ptr<AssetBundleWrapper>;
  static Engine::Routine GetAssetAsync(WrapperPtr wrapper, std::string assetName, Assets found,
                                       bool loadAssetIfRequired, bool withSubAssets);
  static Engine::Routine GetAssetAsync(WrapperPtr wrapper, std::string variant, std::string assetName, Assets found,
                                       bool loadAssetIfRequired, bool withSubAssets);

  bool AssetLoaded(std::string_view variant, std::string_view assetPath) const;  // also true for a missing asset
  void UnloadAllAssets(std::string_view variant);
  void ReleaseUnused();  // unloads assets that nobody else holds; they are read again when wanted
  void Dispose();

 private:
  struct Entry {
    std::string Path;
    Engine::AssetPtr Asset;  // null until it is loaded
  };
  struct Variant {
    std::string Name;
    BundlePtr Bundle;
    std::vector<Entry> Objects;  // assets in the bundle's order, each followed by its sub-assets
  };

  void AddVariantInternal(BundlePtr bundle, std::string name);
  Variant* FindVariant(std::string_view name);
  Variant& Of(std::string_view name);  // std::out_of_range when it was never added
  bool Refuses(std::string_view variant) const;
  static Entry* Resolve(Variant& variant, std::string_view assetName);
  static void ProcessLoadResult(Variant& variant, const std::string& path, Engine::AssetPtr asset);
  static Engine::Routine LoadAsync(WrapperPtr wrapper, std::string variant, std::string assetName, Assets found,
                                   bool loadAssetIfRequired, bool withSubAssets);
  static Engine::AssetPtr Get(Variant& variant, std::string_view assetName, bool loadAssetIfRequired);
  static bool GetWithSubAssets(Variant& variant, std::string_view assetName, bool loadAssetIfRequired);

  std::vector<Variant> _bundles;
};

}  // namespace Qel::Quarvo
