// The end of a download: makes the item of the files that have arrived, and tells whoever has asked for it. Kinds of
// items add what is theirs.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <utility>

#include "content/shared/IPregeneratedController.h"

namespace Qel::Quarvo {

template <class Item, class Info>
class DownloadCompletedTask {
 public:
  using Path = std::filesystem::path;
  using ItemPtr = std::shared_ptr<Item>;
  using Completed = std::function<void(DownloadResult, ItemPtr)>;

  DownloadCompletedTask(IDownloadControllerClient<Item, Info>& client, ItemPtr data, Info dataInfo,
                        Completed onComplete, bool caching)
      : Data(std::move(data)),
        DataInfo(std::move(dataInfo)),
        Caching(caching),
        _client(client),
        _onComplete(std::move(onComplete)) {}
  virtual ~DownloadCompletedTask() = default;

  // Works in the folder where the item was put together, before that is moved into place. What it throws ends the
  // download. On a worker for what is only cached.
  virtual void Execute(const Path& folder) = 0;   // sets Result
  virtual void Complete(DownloadResult result) {  // main thread
    if (_onComplete) _onComplete(result, result == DownloadResult::Succeeded ? Result : nullptr);
  }

 protected:
  ItemPtr Convert(const Path& folder) {
    ItemPtr item = _client.UpdateDataOnDownloaded(Data, DataInfo, Caching, folder);
    if (!item) throw FailedOperationException("What has arrived cannot be used");
    return item;
  }

  const ItemPtr Data;  // as the catalogue shows it
  const Info DataInfo;
  const bool Caching;
  ItemPtr Result;

 private:
  IDownloadControllerClient<Item, Info>& _client;
  const Completed _onComplete;
};

}  // namespace Qel::Quarvo
