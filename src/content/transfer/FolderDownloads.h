// Fetches folders from content servers: the listing, then all files that it names, several at a time. One folder after
// another, the most urgent first.
//
// Parts go to the disk as they arrive. When all are there, they are put into the item's folder below "tmp", which is
// moved into place when it is whole. So whatever happens, an older copy stays until then. Main thread.
#pragma once

#include <deque>
#include <exception>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "content/shared/SharedContent.h"
#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "services/downloads/DownloadHelper.h"
#include "shell/UIElement.h"
#include "shell/ports/ILoadingScreen.h"

namespace Qel::Engine {
class HttpCall;
}

namespace Qel::Quarvo {

class IServiceLocator;

struct FolderDownload {
  using Path = std::filesystem::path;

  std::string Id, Name, Url;
  int64_t Size = 0;  // bytes, as the catalogue says
  Path Target;
  bool KeepsOldFolder = false;       // renames it to "Home (2)"
  std::function<bool()> IsUpToDate;  // true: nothing is fetched
  float ListingTimeout = 5;          // s
  int MaxParts = 10;                 // files at the same time
  Path PartsFolder;                  // below the item's own, or elsewhere with a whole path
  bool KeepsParts = false;           // after they are unpacked
  std::function<void(Path)> Unpack;  // unpacks that folder into the item's, on a worker
  PackProgress* Unpacking = nullptr;
  // The last step, in the item's folder; what it throws ends the download. On a worker for what is only cached.
  std::function<void(Path)> Finish;
  std::function<void(DownloadResult)> Done;

  bool IsForCaching = false, UseLoadingScreen = true;
  UIElement Message = UIElement::DownloadingWorld;
  CancelStrategy StopDownloading = CancelStrategy::None, StopUnpacking = CancelStrategy::None;
  std::function<bool()> OnStopUnpacking;
};

class FolderDownloads {
 public:
  explicit FolderDownloads(IServiceLocator& container) : _container(container) {}

  // Adds a folder to the queue. If the same one already waits with this urgency or more, `order` is dropped without an
  // answer. The player's own orders drop nothing.
  void Add(FolderDownload order, DownloadPriority priority);
  bool IsWaitingOrRunning(const std::string& id) const;

  // Stops the transfer that runs, unless it is being unpacked. One that fills a cache goes on; the player's own orders,
  // which wait for it, end instead. False: there was nothing to stop.
  bool Stop();
  bool IsForCaching() const { return _isForCaching; }  // the running transfer, or the last one
  void Clear();                                        // ends all transfers; no callback runs any more

  Engine::Event<> Canceled;

 private:
  using Path = std::filesystem::path;
  using Names = std::vector<std::string>;
  using OrderPtr = std::shared_ptr<FolderDownload>;
  struct DowloadData {  // a download that waits
    std::string Id;
    std::function<void()> Action;  // starts it
    OrderPtr Order;
  };
  struct Transfer {  // a file that comes
    std::string Name;
    std::shared_ptr<Engine::HttpCall> Call;
  };

  bool DownloadIsInProgress() const { return _running != nullptr; }
  void TryDownloadNext();
  bool AbortWaiting();
  void AbortTransfers();
  Engine::Routine Run(OrderPtr order);
  Engine::Routine Fetch(OrderPtr order, Path work);
  Engine::Routine FetchParts(OrderPtr order, Names names, Path folder, std::shared_ptr<Names> finished);
  Engine::Routine CopyParts(OrderPtr order, Names names, Path from, Path to);
  Engine::Routine Unpack(OrderPtr order, Path folder);

  IServiceLocator& _container;
  std::map<int, std::deque<DowloadData>> _downloadQueue;  // by priority
  OrderPtr _running;
  std::vector<Transfer> _transfers;  // of the one that runs
  bool _isForCaching = false, _canForceStop = false;
  SignalHandler _forceStop;
  Engine::Life _life;
};

// The file names that a web server's page about a folder links to, each once.
std::vector<std::string> ParseListing(std::string_view page);

}  // namespace Qel::Quarvo
