// The pictures of shared items of one kind. Main thread.
#pragma once

#include "content/shared/IPregeneratedController.h"
#include "content/shared/IconLoader.h"
#include "helpers/paths/PathHelper.h"
#include "services/downloads/DownloadHelper.h"

namespace Qel::Quarvo {

template <class Item, class Info>
class IconsControllerBase : public IIconController<Item> {
 public:
  using ItemPtr = std::shared_ptr<const Item>;

  static constexpr int IconCacheCapacity = 50, IconLifeTime = 7;

  IconsControllerBase(IDataController<Item, Info>& data, IPackController<Item>& packs)
      : DataController(data), PackController(packs) {}

  Core::JobRef GetIconTexture(ItemPtr data, int width, IconLoader::Loaded onIconLoaded) override {
    IconRequest request{.LocalKey = GetLocalId(*data), .OldFile = GetOldIcon(*data)};
    if (!request.LocalKey.empty())
      request.ReadLocal = [data, &packs = PackController]() -> std::optional<std::vector<std::byte>> {
        for (const std::string_view name : PathHelper::IconsNames)
          if (auto picture = packs.GetScreenshot(*data, std::string(name), false)) return picture;
        return {};
      };
    if (request.LocalKey.empty() || MayBeFetched(*data)) {
      request.Digest = DataController.GetIconDigest(*data);
      request.Url = DataController.GetDataInfo(*data).Url;
      request.Names = GetIconNames(*data);
      request.OnNewDigest = [this, data](const std::string& digest) { this->UpdateIconDigest(*data, digest); };
    }
    request.Width = width;
    request.Priority = DownloadContext().PreferredPriority();
    return Icons.Load(std::move(request), std::move(onIconLoaded));
  }
  void ClearIconCache() override { Icons.Clear(); }

 protected:
  virtual std::string GetLocalId(const Item& data) const = 0;               // empty: the item is not on this device
  virtual bool MayBeFetched(const Item& /*local*/) const { return false; }  // when its folder has no picture
  // The picture of an item whose folder has none. Empty: there is no other either.
  virtual std::filesystem::path GetOldIcon(const Item& /*local*/) const { return {}; }
  virtual std::vector<std::string> GetIconNames(const Item& data) const = 0;  // file names at the service
  virtual WebClientHelper DownloadContext() const { return DownloadHelper::VantorWebRequest; }

  IDataController<Item, Info>& DataController;
  IPackController<Item>& PackController;
  IconLoader Icons{IconCacheCapacity};
};

}  // namespace Qel::Quarvo
