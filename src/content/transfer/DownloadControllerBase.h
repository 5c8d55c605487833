// Downloads shared items of one kind, one at a time. The kind says in its class where its files go, and what the
// loading screen shows. Main thread.
#pragma once

#include <algorithm>

#include "content/packs/PackFiles.h"
#include "content/transfer/FolderDownloads.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

struct DownloadOptions {
  bool Caching = false;  // into the cache, without a loading screen, and only when its copy is out of date
  bool IsFresh = false;  // download also when the copy here is up to date
  DownloadPriority Priority = DownloadPriority::None;
};

// A cached item has a small file with the version that the service gave it.
bool CheckDataServerVersion(const std::filesystem::path& dataPath, int32_t serverVersion);
void UpdateDataServerVersion(const std::filesystem::path& dataPath, int32_t serverVersion);

template <class Item, class Info>
class DownloadControllerBase {
 public:
  using Path = std::filesystem::path;
  using ItemPtr = std::shared_ptr<Item>;
  using Completed = std::function<void(DownloadResult, ItemPtr)>;

  static constexpr int64_t AvailableSpaceToDataSizeRatio = 5;

  DownloadControllerBase(IServiceLocator& container, IDataController<Item, Info>& client, IPackController<Item>& packs)
      : Container(container), DownloadControllerClient(client), PackController(packs), _downloads(container) {}
  virtual ~DownloadControllerBase() { _downloads.Clear(); }

  Engine::Event<const Item&> DownloadAborted;
  Engine::Event<>& DownloadCanceled() { return _downloads.Canceled; }

  // Downloads an item. False: it was refused at once, and `onComplete` has been called. When the item is already on its
  // way, a second call may get no answer.
  virtual bool Download(ItemPtr data, const Info& dataInfo, Completed onComplete, DownloadOptions options = {}) {
    if (!data) return Refuse(onComplete, DownloadResult::Failed);
    const int64_t size = std::max<int64_t>(dataInfo.Size, 0);
    if (Engine::Files::FreeBytes(PathHelper::WorldsSavePath()) / AvailableSpaceToDataSizeRatio < size)
      return Refuse(onComplete, DownloadResult::FailedNotEnoughFreeSpace);

    const bool caching = options.Caching;
    if (!PathHelper::IsPlainName(DownloadControllerClient.GetUniqueId(*data)))
      return Refuse(onComplete, DownloadResult::Failed);  // ids name folders
    const Path target = GetDataPath(*data, caching);
    FolderDownload order{.Id = DownloadControllerClient.GetUniqueId(*data),
                         .Name = DownloadControllerClient.GetDataName(*data),
                         .Url = dataInfo.Url,
                         .Size = size,
                         .Target = target};
    order.KeepsOldFolder = !caching && KeepsOldFolder();
    if (caching && !options.IsFresh)
      order.IsUpToDate = [target, version = dataInfo.ServerVersion] {
        return Engine::Files::Exists(target) && CheckDataServerVersion(target, version);
      };
    order.ListingTimeout = DownloadOperationTimeout();
    order.MaxParts = WebClientHelper().MaxConcurrentDownloads();
    order.PartsFolder = PackController.GetPakDirectoryPath(*data, caching).lexically_relative(target);
    if (order.PartsFolder == ".") order.PartsFolder.clear();
    if (IsPacked())
      order.Unpack = [this, data, caching, parts = order.PartsFolder](const Path& folder) {
        PackController.Unpack(folder / parts, [&](const std::string& pakFileName, const std::string& fileName) {
          return folder / GetDataFilePath(pakFileName, fileName, *data, caching);
        });
      };
    order.Unpacking = PackController.Unpacking();
    const auto result = std::make_shared<ItemPtr>();
    order.Finish = [this, data, dataInfo, caching, result](const Path& folder) {
      *result = DownloadControllerClient.UpdateDataOnDownloaded(data, dataInfo, caching, folder);
      if (!*result) throw FailedOperationException("What has arrived cannot be used");
      if (caching) UpdateDataServerVersion(folder, dataInfo.ServerVersion);
    };
    order.Done = [this, data, dataInfo, caching, result, onComplete = std::move(onComplete)](DownloadResult end) {
      if (end == DownloadResult::Aborted) DownloadAborted.Raise(*data);
      DownloadCompleted(end, end == DownloadResult::Succeeded ? *result : nullptr, onComplete);
    };
    order.IsForCaching = caching;
    order.UseLoadingScreen = UseLoadingScreen() && !caching;
    order.Message = GetDowloadingMessage();
    order.StopDownloading = StopDownloadStrategy();
    order.StopUnpacking = StopUnpackingStrategy();
    order.OnStopUnpacking = [this] { return PackController.StopUnpacking(); };
    _downloads.Add(std::move(order), options.Priority);
    return true;
  }

  bool StopDownloading() { return _downloads.Stop(); }
  bool DownloadingForCaching() const { return _downloads.IsForCaching(); }
  // Whether an item is being downloaded, or waits for it. False: no answer will come any more.
  bool IsWaitingOrRunning(const Item& data) const {
    return _downloads.IsWaitingOrRunning(DownloadControllerClient.GetUniqueId(data));
  }

 protected:
  virtual Path GetDataPath(const Item& data, bool caching) const = 0;  // the item's folder
  // The place of one file of the pack, below the item's folder.
  virtual Path GetDataFilePath(const std::string& /*pakFileName*/, const std::string& fileName, const Item& /*data*/,
                               bool /*caching*/) const {
    return fileName;
  }
  virtual bool IsPacked() const { return true; }        // false: the files are used as they come, without unpacking
  virtual bool KeepsOldFolder() const { return true; }  // under a new name; false: the new folder replaces it

  virtual UIElement GetDowloadingMessage() const = 0;
  virtual bool UseLoadingScreen() const { return true; }
  virtual CancelStrategy StopDownloadStrategy() const = 0;
  virtual CancelStrategy StopUnpackingStrategy() const { return CancelStrategy::None; }
  virtual Quarvo::WebClientHelper WebClientHelper() const { return DownloadHelper::VantorWebRequest; }
  virtual float DownloadOperationTimeout() const { return 5; }  // s, for the list of files

  virtual void DownloadCompleted(DownloadResult result, ItemPtr data, const Completed& onComplete) {
    if (onComplete) onComplete(result, std::move(data));
  }

  IServiceLocator& Container;
  IDataController<Item, Info>& DownloadControllerClient;
  IPackController<Item>& PackController;

 private:
  static bool Refuse(const Completed& onComplete, DownloadResult result) {
    if (onComplete) onComplete(result, nullptr);
    return false;
  }

  FolderDownloads _downloads;
};

}  // namespace Qel::Quarvo
