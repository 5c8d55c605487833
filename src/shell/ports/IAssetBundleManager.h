// Loads the bundles of content that can be replaced while the game runs: skins, templates of entities, sounds, music.
//
// Ask IsBundleLoaded first. If it is not: subscribe to BundleLoadingFinished, call LoadBundle, and in the handler
// ignore failures and other types. After a failure nothing is tried again on your behalf. Main thread.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/Resources.h"
#include "engine/base/Event.h"
#include "engine/frame/Routine.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(AssetBundleType, int32_t, Root = 0, BiomeMusic = 1, Skins = 2, Entities = 3, Sounds = 4, BlockTextures = 5,
         BackgroundMusic = 6)

// Names a bundle in a request. The very object that was asked for comes back in BundleLoadingFinished: who asked for a
// variant knows its own request by identity, others compare the type.
class AssetBundleVariantType {
 public:
  explicit AssetBundleVariantType(Quarvo::AssetBundleType type, std::string variant = {});

  static const std::shared_ptr<const AssetBundleVariantType> Root;

  const Quarvo::AssetBundleType AssetBundleType;
  const std::string Variant;
  const std::string& ToString() const { return _fullName; }  // "skins", "blocktextures.summer": also the file's name

 private:
  std::string _fullName;
};
using BundleRequest = std::shared_ptr<const AssetBundleVariantType>;

class IAssetBundleManager {
 public:
  using AssetBundleType = Quarvo::AssetBundleType;
  using Assets = std::shared_ptr<std::vector<Engine::AssetPtr>>;

  virtual ~IAssetBundleManager() = default;

  virtual void LoadBundle(BundleRequest bundle) = 0;
  void LoadBundle(AssetBundleType type) { LoadBundle(std::make_shared<AssetBundleVariantType>(type)); }
  virtual bool IsBundleLoaded(const AssetBundleVariantType& bundle) const = 0;
  // `withAssetsInside`: and all that lies in it. No bundle is loaded like that, so the answer is false then.
  bool IsBundleLoaded(AssetBundleType type, bool withAssetsInside = false) const {
    return !withAssetsInside && IsBundleLoaded(AssetBundleVariantType(type));
  }

  // Finds an asset by its path, or by the name of its file alone, whatever the case. Null when there is none, or it is
  // not loaded and must not be. std::bad_cast when it is of another type.
  virtual Engine::AssetPtr GetAsset(const AssetBundleVariantType& bundle, std::string_view name,
                                    bool loadAssetsIfRequired) = 0;
  template <class T>
  std::shared_ptr<T> GetAssetFromBundle(const AssetBundleVariantType& bundle, std::string_view name,
                                        bool loadAssetsIfRequired = true) {
    return GetAsset(bundle, name, loadAssetsIfRequired).template As<T>();
  }
  template <class T>
  std::shared_ptr<T> GetAssetFromBundle(AssetBundleType type, std::string_view name, bool loadAssetsIfRequired = true) {
    return GetAssetFromBundle<T>(AssetBundleVariantType(type), name, loadAssetsIfRequired);
  }
  // Loads an asset with all that lies inside it, such as the sprites of an atlas; each is then found by its own name.
  virtual bool GetAssetWithSubAssetsFromBundle(const AssetBundleVariantType& bundle, std::string_view name,
                                               bool loadAssetsIfRequired = true) = 0;
  // Appends the assets that it finds to `found`, over some frames.
  virtual Engine::Routine GetAssetFromBundleAsync(BundleRequest bundle, std::string name, Assets found,
                                                  bool loadAssetsIfRequired, bool withSubAssets) = 0;

  virtual void UnloadAllAssets(AssetBundleType type) = 0;
  virtual void ReleaseUnused(AssetBundleType) {}                                 // forgets what nobody holds any more
  virtual std::vector<std::string> GetVariants(AssetBundleType type) const = 0;  // empty before any bundle has come

  Engine::Event<const BundleRequest&, bool> BundleLoadingFinished;  // the request, and whether it is there
};

}  // namespace Qel::Quarvo
