/*
 * Keeps an entry for each asset path of the opened bundles and reads an asset into its entry when
 * it is first wanted. A getter picks a variant through Of, Resolve turns the asked name into an
 * entry, and Get, GetWithSubAssets or LoadAsync loads what is missing; the last two store their
 * results through ProcessLoadResult. Pointers to variants and entries point into vectors, so they
 * hold only until something is added or Dispose clears _bundles.
 */
#include "content/AssetBundleWrapper.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/base/Words.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

using Engine::AssetPtr;

AssetBundleWrapper::AssetBundleWrapper(BundlePtr bundle, AssetBundleType bundleType)
    : BundleType(bundleType), VariantsAllowed(false) {
  AddVariantInternal(std::move(bundle), std::string(MainKey));
}

// Only paths are entered; no asset is read yet. Names are compared without regard to case, so HD
// after hd throws.
void AssetBundleWrapper::AddVariantInternal(BundlePtr bundle, std::string name) {
  if (FindVariant(name)) throw std::invalid_argument("There is a variant " + name + " already");
  Variant& variant = _bundles.emplace_back(std::move(name), std::move(bundle));
  for (const std::string& path : variant.Bundle->Paths()) variant.Objects.push_back({path, {}});
}

void AssetBundleWrapper::AddVariant(BundlePtr bundle, const std::string& variant) {
  if (!Refuses(variant)) AddVariantInternal(std::move(bundle), variant);
}

bool AssetBundleWrapper::Refuses(std::string_view) const {
  if (!VariantsAllowed) Core::DebugQel::LogDebugError("No variant allowed for " + KitloCore::ToString(BundleType));
  return !VariantsAllowed;
}

AssetBundleWrapper::Variant* AssetBundleWrapper::FindVariant(std::string_view name) {
  auto found = std::ranges::find_if(
      _bundles, [name](const Variant& variant) { return Engine::IsSameIgnoringCase(variant.Name, name); });
  return found == _bundles.end() ? nullptr : &*found;
}

// After Dispose no variant is left, so the getters that come through here throw.
AssetBundleWrapper::Variant& AssetBundleWrapper::Of(std::string_view name) {
  if (Variant* variant = FindVariant(name)) return *variant;
  throw std::out_of_range("No variant " + std::string(name) + " of " + KitloCore::ToString(BundleType));
}

// True for a type without variants, even after Dispose; ask IsLoaded first, as the manager does.
bool AssetBundleWrapper::IsVariantLoaded(std::string_view variant) const {
  return !VariantsAllowed || const_cast<AssetBundleWrapper*>(this)->FindVariant(variant);
}

// Finds an asset by its exact path, else the first one whose file name is, or ends with, the name that was asked for.
AssetBundleWrapper::Entry* AssetBundleWrapper::Resolve(Variant& variant, std::string_view assetName) {
  for (Entry& entry : variant.Objects)
    if (entry.Path == assetName) return &entry;
  for (Entry& entry : variant.Objects) {
    const std::string_view path = entry.Path;
    // The file name without folder and extension must be the end of the asked name, ignoring case.
    // For ui/Stone.png that is Stone, so stone and big_stone find it, but ston doesn't. Without a
    // slash, npos + 1 is 0 and the whole path is taken.
    std::string_view file = path.substr(path.rfind('/') + 1);
    file = file.substr(0, file.rfind('.'));
    if (assetName.size() >= file.size() &&
        Engine::IsSameIgnoringCase(assetName.substr(assetName.size() - file.size()), file))
      return &entry;
  }
  return nullptr;
}

// A path that isn't listed yet, such as a sub-asset's, is added at the end. That may move the
// entries, so don't use older pointers to them afterwards.
void AssetBundleWrapper::ProcessLoadResult(Variant& variant, const std::string& path, AssetPtr asset) {
  if (!asset || path.empty()) return;
  auto entry = std::ranges::find(variant.Objects, path, &Entry::Path);
  if (entry == variant.Objects.end())
    variant.Objects.push_back({path, std::move(asset)});
  else
    entry->Asset = std::move(asset);
}

AssetPtr AssetBundleWrapper::Get(Variant& variant, std::string_view assetName, bool loadAssetIfRequired) {
  Entry* entry = Resolve(variant, assetName);
  if (!entry) return {};
  if (!entry->Asset && loadAssetIfRequired) entry->Asset = variant.Bundle->Load(entry->Path);
  return entry->Asset;
}

bool AssetBundleWrapper::GetWithSubAssets(Variant& variant, std::string_view assetName, bool loadAssetIfRequired) {
  Entry* entry = Resolve(variant, assetName);
  if (!entry) return false;
  // When loading wasn't asked for, true means that the asset is known, not that it is loaded.
  if (entry->Asset || !loadAssetIfRequired) return true;
  // A copy, since ProcessLoadResult may grow Objects and so move the entry.
  const std::string path = entry->Path;
  std::vector<AssetPtr> assets = variant.Bundle->LoadWithSubAssets(path);
  if (assets.empty() || !assets[0]) return false;
  for (size_t i = 0; i < assets.size(); ++i) {
    // The main asset comes first and takes the path itself; a sub-asset heart of ui/icons.png is
    // stored as ui/icons.png/heart.
    const std::string place = i == 0 ? path : path + "/" + assets[i].Name;
    ProcessLoadResult(variant, place, std::move(assets[i]));
  }
  return true;
}

AssetPtr AssetBundleWrapper::GetAsset(std::string_view assetName, bool loadAssetIfRequired) {
  return Get(Of(MainKey), assetName, loadAssetIfRequired);
}
AssetPtr AssetBundleWrapper::GetAsset(std::string_view variant, std::string_view assetName, bool loadAssetIfRequired) {
  return Refuses(variant) ? AssetPtr() : Get(Of(variant), assetName, loadAssetIfRequired);
}
bool AssetBundleWrapper::GetAssetWithSubAssets(std::string_view assetName, bool loadAssetIfRequired) {
  return GetWithSubAssets(Of(MainKey), assetName, loadAssetIfRequired);
}
bool AssetBundleWrapper::GetAssetWithSubAssets(std::string_view variant, std::string_view assetName,
                                               bool loadAssetIfRequired) {
  return !Refuses(variant) && GetWithSubAssets(Of(variant), assetName, loadAssetIfRequired);
}

Engine::Routine AssetBundleWrapper::GetAssetAsync(WrapperPtr wrapper, std::string assetName, Assets found,
                                                  bool loadAssetIfRequired, bool withSubAssets) {
  return LoadAsync(std::move(wrapper), std::string(MainKey), std::move(assetName), std::move(found),
                   loadAssetIfRequired, withSubAssets);
}
Engine::Routine AssetBundleWrapper::GetAssetAsync(WrapperPtr wrapper, std::string variant, std::string assetName,
                                                  Assets found, bool loadAssetIfRequired, bool withSubAssets) {
  if (wrapper->Refuses(variant)) return {};
  return LoadAsync(std::move(wrapper), std::move(variant), std::move(assetName), std::move(found), loadAssetIfRequired,
                   withSubAssets);
}

// The shared pointer and the strings are taken by value, so they live as long as the routine,
// whatever the caller does meanwhile.
Engine::Routine AssetBundleWrapper::LoadAsync(WrapperPtr wrapper, std::string variant, std::string assetName,
                                              Assets found, bool loadAssetIfRequired, bool withSubAssets) {
  Variant* from = &wrapper->Of(variant);
  Entry* entry = Resolve(*from, assetName);
  if (!entry) co_return;
  if (entry->Asset || !loadAssetIfRequired) {
    if (entry->Asset) found->push_back(entry->Asset);
    co_return;
  }
  // The entry and the variant may be gone after the wait, so what is needed later is copied, and
  // the variant is looked up again by name.
  const std::string path = entry->Path;
  const BundlePtr bundle = from->Bundle;
  std::vector<AssetPtr> assets = co_await bundle->LoadWithSubAssetsAsync(path);
  from = wrapper->FindVariant(variant);
  if (!from || assets.empty() || !assets[0]) co_return;
  if (!withSubAssets) assets.resize(1);
  for (size_t i = 0; i < assets.size(); ++i) {
    const std::string place = i == 0 ? path : path + "/" + assets[i].Name;
    ProcessLoadResult(*from, place, assets[i]);
    found->push_back(assets[i]);
  }
}

bool AssetBundleWrapper::AssetLoaded(std::string_view variant, std::string_view assetPath) const {
  Variant& from = const_cast<AssetBundleWrapper*>(this)->Of(variant);
  auto entry = std::ranges::find(from.Objects, assetPath, &Entry::Path);
  return entry == from.Objects.end() || bool(entry->Asset);
}

void AssetBundleWrapper::UnloadAllAssets(std::string_view variant) { Of(variant).Bundle->Unload(true); }

void AssetBundleWrapper::ReleaseUnused() {
  constexpr long OWN = 2;  // references: the entry's, and the bundle's
  for (Variant& variant : _bundles) {
    // At a count of 2 only the wrapper and the bundle hold the asset; clearing the entry leaves
    // the bundle's reference for its own ReleaseUnused. A caller's reference makes it 3, and the
    // entry stays.
    for (Entry& entry : variant.Objects)
      if (entry.Asset.UseCount() <= OWN) entry.Asset = {};
    variant.Bundle->ReleaseUnused();
  }
}

void AssetBundleWrapper::Dispose() {
  // Others may still hold a bundle, such as a running LoadAsync, so dropping the pointers alone
  // wouldn't unload it.
  for (Variant& variant : _bundles) variant.Bundle->Unload(true);
  _bundles.clear();
}

}  // namespace Qel::Quarvo
