// Downloads shared items of one kind, one at a time. The kind says in its class where its files go, and what the
// loading screen shows. Main thread.
#pragma once

#include <algorithm>

#include "content/packs/PackFiles.h"
#include "content/transfer/DownloadCompletedTask.h"
#include "content/transfer/FolderDownloads.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"

namespace Qel::Quarvo {

// A cached item has a small file with the version that the service gave it.
bool CheckDataServerVersion(const std::filesystem::path& dataPath, int32_t serverVersion);
void UpdateDataServerVersion(const std::filesystem::path& dataPath, int32_t serverVersion);

// Download turns an item into a FolderDownload order and hands it to _downloads. The kind's
// virtual methods fill in folders, messages and cancel strategies while the order is built, but
// GetDataFilePath is asked only during unpacking. The order's functions capture `this`, so the
// controller must outlive them.
template <class Item, class Info>
class DownloadControllerBase : public IDownloadController<Item, Info> {
 public:
  using Path = std::filesystem::path;
  using typename IDownloadController<Item, Info>::ItemPtr;
  using typename IDownloadController<Item, Info>::Completed;

  // Free space must be at least five times the item's size: 100 MB need 500 MB free. Download
  // divides the free bytes instead of multiplying the size, which cannot overflow.
  static constexpr int64_t AvailableSpaceToDataSizeRatio = 5;

  DownloadControllerBase(IServiceLocator& container, IDownloadControllerClient<Item, Info>& client,
                         IPackController<Item>& packs)
      : Container(container), DownloadControllerClient(client), PackController(packs), _downloads(container) {}
  // Orders hold functions that use this object, so they are cleared while its members still exist.
  ~DownloadControllerBase() override { _downloads.Clear(); }

  // False means refused: onComplete has then already run, inside the call, with a null item. True
  // means only that the order was queued; its outcome comes through order.Done.
  bool Download(ItemPtr data, const Info& dataInfo, Completed onComplete, DownloadOptions options = {}) override {
    if (!data) return Refuse(onComplete, DownloadResult::Failed);
    // A negative size from the record counts as 0.
    const int64_t size = std::max<int64_t>(dataInfo.Size, 0);
    if (Engine::Files::FreeBytes(PathHelper::WorldsSavePath()) / AvailableSpaceToDataSizeRatio < size)
      return Refuse(onComplete, DownloadResult::FailedNotEnoughFreeSpace);

    const bool caching = options.Caching;
    if (!PathHelper::IsPlainName(DownloadControllerClient.GetUniqueId(*data)))
      return Refuse(onComplete, DownloadResult::Failed);  // the id becomes the name of a folder
    const Path target = GetDataPath(*data, caching);
    FolderDownload order{.Id = DownloadControllerClient.GetUniqueId(*data),
                         .Name = DownloadControllerClient.GetDataName(*data),
                         .Url = dataInfo.Url,
                         .Size = size,
                         .Target = target};
    order.KeepsOldFolder = !caching && KeepsOldFolder();
    const Path dataPath = options.DataPath.empty() ? target : options.DataPath;
    // A request id marks a download whose parts are kept. It gets no IsUpToDate check, and its
    // parts go to a "pak" folder.
    order.KeepsParts = !options.RequestId.empty();
    // Only a cached item may be found up to date. The function owns copies of the path and the
    // version, because dataInfo is a reference that may be gone when it runs.
    if (caching && !order.KeepsParts)
      order.IsUpToDate = [dataPath, version = dataInfo.ServerVersion] {
        return Engine::Files::Exists(dataPath) && CheckDataServerVersion(dataPath, version);
      };
    order.ListingTimeout = DownloadOperationTimeout();
    order.MaxParts = WebClientHelper().MaxConcurrentDownloads();
    // The parts' place is given relative to the item's folder: "w/pak" with the target "w" gives
    // "pak". If both are the same folder the result is ".", which becomes an empty path.
    order.PartsFolder = PackController.GetPakDirectoryPath(*data, caching).lexically_relative(target);
    if (order.PartsFolder == ".") order.PartsFolder.clear();
    if (order.KeepsParts) order.PartsFolder = dataPath == target ? "pak" : dataPath / "pak";
    // The files go below the folder that is passed in, not below the target, as the item is moved
    // into place only later. `parts` is a copy because the order itself is moved away below.
    if (IsPacked())
      order.Unpack = [this, data, caching, parts = order.PartsFolder](const Path& folder) {
        PackController.Unpack(folder / parts, [&](const std::string& pakFileName, const std::string& fileName) {
          return folder / GetDataFilePath(pakFileName, fileName, *data, caching);
        });
      };
    order.Unpacking = PackController.Unpacking();
    // Finish and Done share this one task: Execute leaves its Result there for Complete.
    // onComplete is moved into it, so a refusal has to come before this line.
    const std::shared_ptr<CompletedTask> last = DownloadCompleted(data, dataInfo, std::move(onComplete), caching);
    order.Finish = [last](const Path& folder) { last->Execute(folder); };
    order.Done = [this, data, last](DownloadResult end) {
      // Listeners of DownloadAborted hear of it before the one who asked for the download.
      if (end == DownloadResult::Aborted) this->DownloadAborted.Raise(*data);
      last->Complete(end);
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

  Engine::Event<>& DownloadCanceled() override { return _downloads.Canceled; }
  bool StopDownloading() override { return _downloads.Stop(); }
  bool DownloadingForCaching() const override { return _downloads.IsForCaching(); }
  bool IsWaitingOrRunning(const Item& data) const override {
    // Must be the same id that Download puts into the order, or the item would not be found.
    return _downloads.IsWaitingOrRunning(DownloadControllerClient.GetUniqueId(data));
  }

 protected:
  virtual Path GetDataPath(const Item& data, bool caching) const = 0;  // the item's folder
  // The place of one file of the pack, below the item's folder.
  virtual Path GetDataFilePath(const std::string& /*pakFileName*/, const std::string& fileName, const Item& /*data*/,
                               bool /*caching*/) const {
    // By default the file keeps its name and lies directly in the item's folder.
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

  using CompletedTask = DownloadCompletedTask<Item, Info>;
  // Called while the order is built, before anything is fetched. It only makes the task; the work
  // belongs in the task's Execute.
  virtual std::shared_ptr<CompletedTask> DownloadCompleted(ItemPtr data, const Info& dataInfo, Completed onComplete,
                                                           bool caching) = 0;  // the last step of a download

  IServiceLocator& Container;
  IDownloadControllerClient<Item, Info>& DownloadControllerClient;
  // Not owned. The catalogue that owns both resets its download controller before its pack
  // controller, which keeps this reference valid.
  IPackController<Item>& PackController;

 private:
  static bool Refuse(const Completed& onComplete, DownloadResult result) {
    if (onComplete) onComplete(result, nullptr);
    return false;
  }

  FolderDownloads _downloads;
};

}  // namespace Qel::Quarvo
