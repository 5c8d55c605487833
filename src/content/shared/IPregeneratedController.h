// The controllers of one kind of shared items, as they know each other: the catalogue, its downloads, uploads and
// pictures. IPackController, in SharedContent.h, belongs to them. Main thread.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "content/shared/CacheInfo.h"
#include "content/shared/SharedContent.h"
#include "core/jobs/IThreadTask.h"
#include "engine/base/Event.h"
#include "engine/gfx/Pointers.h"

namespace Qel::Quarvo {

struct DownloadOptions {
  bool Caching = false;  // into the cache, without a loading screen, and only when its copy is out of date
  DownloadPriority Priority = DownloadPriority::None;
  // Of a moderator's export, which fetches anew what is in the cache; empty: it is none. The files that arrive stay in
  // the folder "pak" of `DataPath`.
  std::string RequestId;
  std::filesystem::path DataPath;  // empty: the item's own folder
};

template <class Item, class Info>
class IDownloadController {
 public:
  using ItemPtr = std::shared_ptr<Item>;
  using Completed = std::function<void(DownloadResult, ItemPtr)>;

  virtual ~IDownloadController() = default;

  // Downloads an item. False: it was refused at once, and `onComplete` has been called. When the item is already on its
  // way, a second call may get no answer.
  virtual bool Download(ItemPtr data, const Info& dataInfo, Completed onComplete, DownloadOptions options = {}) = 0;
  virtual bool StopDownloading() = 0;              // false: nothing can be stopped now
  virtual bool DownloadingForCaching() const = 0;  // the running download, or the last one
  // Whether an item is being downloaded, or waits for it. False: no answer will come any more.
  virtual bool IsWaitingOrRunning(const Item& data) const = 0;

  Engine::Event<const Item&> DownloadAborted;
  virtual Engine::Event<>& DownloadCanceled() = 0;  // the player's order to stop was taken
};

struct AbandonSendingData {
  bool RiseErrorEvent = false;      // tell the callback of a failure
  bool PreventShowMessage = false;  // show the player no message
  bool SkipAnalytics = false;
  bool Canceled = false;  // the player has cancelled
};

template <class Item>
class IUploadController {
 public:
  virtual ~IUploadController() = default;

  // Uploads an item. `onComplete` hears of each phase, and of nothing after the first failure. `needSave`: saves it
  // first.
  virtual void Upload(const std::shared_ptr<Item>& data, bool needSave,
                      UploadStatePhaseCompleteDelegate onComplete) = 0;
  virtual void StopUploading() = 0;
  virtual void AbandonSending(AbandonSendingData how) = 0;
};

template <class Item>
class IIconController {
 public:
  virtual ~IIconController() = default;

  // Loads an item's picture, no wider than `width` pixels. Null: there is none. Cancel the job with whatever shows it.
  virtual Core::JobRef GetIconTexture(std::shared_ptr<const Item> data, int width,
                                      std::function<void(Engine::TexturePtr)> onIconLoaded) = 0;
  virtual void UpdateIconDigest(const Item& data, const std::string& digest) = 0;  // the service's picture has changed
  virtual void ClearIconCache() = 0;                                               // downloaded files stay
};

template <class Item, class Info>
class IDownloadControllerClient : public IDataController<Item, Info> {
 public:
  using Path = std::filesystem::path;
  using ItemPtr = std::shared_ptr<Item>;

  // Makes the item that the caller gets of a finished download. Its files still lie in `folder`, a work folder, and
  // what is written there is moved into place with them. Null, or an exception: the download has failed. On a worker
  // for what is only cached.
  virtual ItemPtr UpdateDataOnDownloaded(const ItemPtr& data, const Info& dataInfo, bool caching,
                                         const Path& folder) = 0;
};

template <class Item, class Info>
class IPregeneratedController : public IDownloadControllerClient<Item, Info> {
 public:
  using ItemList = std::vector<std::shared_ptr<Item>>;
  using Listed = std::function<void(ItemList items, int64_t status)>;
  using NotListed = std::function<void(int64_t status)>;

  // Asks for pages of the catalogue; they count from 1, and both are included. Null: there is no service to ask. An
  // answer may come inside the call.
  virtual RestRequest GetList(int pageStartIndex, int pageEndIndex, bool isMultiplayer, const SortingData& sorting,
                              Listed onComplete, NotListed onFail) = 0;
  virtual ICacheInfo& CacheInfo() { return Quarvo::CacheInfo::Empty(); }
  virtual std::filesystem::path GetTempDataFilePath() const = 0;   // where older builds kept the whole list
  virtual bool IsPregeneratedDatasReady() const { return false; }  // the whole list is here: it comes page by page
};

}  // namespace Qel::Quarvo
