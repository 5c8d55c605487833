/*
 * Runs a queue of folder downloads, one at a time, as coroutines on the main thread with file work
 * handed to workers. Add queues an order and TryDownloadNext starts the most urgent one as Run,
 * which calls Fetch and turns whatever it throws into a DownloadResult. Fetch goes from the
 * listing through FetchParts, CopyParts, Unpack and Finish to PutInPlace, building below a work
 * folder that Run deletes afterwards. Stop merely raises a flag that these steps poll, and it is
 * refused once unpacking begins. `_running` and `_transfers` belong to the one download in
 * progress.
 */
#include "content/transfer/FolderDownloads.h"

#include <algorithm>
#include <atomic>
#include <cctype>

#include "content/packs/PackFiles.h"
#include "content/transfer/OnWorker.h"
#include "content/transfer/PutInPlace.h"
#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "engine/platform/Files.h"
#include "helpers/paths/PathHelper.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/localization/DisplayTexts.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

namespace Files = Engine::Files;
namespace Http = Engine::Http;
using Path = std::filesystem::path;

namespace {

// Fetch refuses a listing with more names than this.
constexpr size_t MAX_PARTS = 10'000;
// The first is 4 MiB, the limit for a listing page. SPARE, 16 MiB, is what a download may exceed
// twice its catalogue size by.
constexpr int64_t LARGEST_LISTING = 4 << 20, SPARE = 16 << 20;  // bytes
constexpr float PART_SILENCE = 30;                              // s without a byte

std::string SizeText(int64_t bytes) { return ToHumanReadable(bytes, NumberSettings::SizeInBytes); }

// Renames an older folder to "Home (2)", or the next number that is free.
void ResolveExistingDataDirectory(const Path& folder) {
  // The empty `kept` forces the first pass. If "Home (2)" exists, the second pass tries "Home
  // (3)", and the first free name is used.
  Path kept;
  for (int n = 2; kept.empty() || Files::Exists(kept); ++n) kept = folder.string() + FillText(" ({0})", {n});
  if (!Files::Move(folder, kept)) throw FailedOperationException("The older copy cannot be moved");
}

// An abort is tested before the disk, so a player's cancel on a full disk still counts as Aborted.
DownloadResult ResultOf(const IOperationResult& end) {
  if (end.Success()) return DownloadResult::Succeeded;
  if (end.Aborted()) return DownloadResult::Aborted;
  return IsDiskFull() ? DownloadResult::FailedNotEnoughFreeSpace : DownloadResult::Failed;
}

// Runs the order's last step. A FailedOperationException passes unchanged, with its Aborted flag;
// other exceptions are logged here and replaced, so Run handles them as an ordinary failed
// download.
void Complete(const FolderDownload& order, const Path& folder) try {
  if (order.Finish) order.Finish(folder);
} catch (const FailedOperationException&) {
  throw;
} catch (const std::exception& fault) {
  Core::DebugQel::LogError("DownloadCompleted error:\n" + std::string(fault.what()));
  throw FailedOperationException("What has arrived cannot be used");
}

// Being a routine, this calls Done from the frame loop and not from inside Stop, whose caller may
// not expect the callback yet.
Engine::Routine TellAborted(std::shared_ptr<FolderDownload> order) {
  if (order->Done) order->Done(DownloadResult::Aborted);
  co_return;
}

}  // namespace

// Collects link targets by plain text search, in page order. From links to "/up/", "a.map", "?C=N"
// and "a.map" it returns just "a.map": two start with neither a letter, a digit nor "_", and the
// last is a duplicate. `at` moves past the link mark before any `continue`, so the search goes
// forward even when a name is skipped.
std::vector<std::string> ParseListing(std::string_view page) {
  constexpr std::string_view LINK = "<a href=\"", END = "\">";
  std::vector<std::string> names;
  for (size_t at = page.find(LINK); at != page.npos; at = page.find(LINK, at)) {
    at += LINK.size();
    const size_t end = page.find(END, at);
    if (end == page.npos) break;
    const std::string_view name = page.substr(at, end - at);
    const auto first = static_cast<unsigned char>(name.empty() ? ' ' : name[0]);
    if (!std::isalnum(first) && first != '_') continue;  // links to the parent folder or to another sort order
    if (name.find('\n') != name.npos) continue;
    if (std::ranges::find(names, name) == names.end()) names.emplace_back(name);
    // Stops at 10,001 names, one above the limit, so that Fetch can still see that there were too
    // many. It also bounds the search for duplicates, which compares with each name found so far.
    if (names.size() > MAX_PARTS) break;
  }
  return names;
}

// --- The queue

void FolderDownloads::Add(FolderDownload order, DownloadPriority wanted) {
  // A smaller number is more urgent, because the queue is a map and its first level is served
  // first. Without a stated priority, the kind of order decides.
  if (wanted == DownloadPriority::None)
    wanted = order.IsForCaching ? DownloadPriority::Caching : DownloadPriority::Player;
  const int priority = int(wanted);
  auto isSame = [id = order.Id](const DowloadData& waiting) { return waiting.Id == id; };
  // Applies to orders less urgent than the player's. Suppose levels 3 and 5 both lie behind
  // Player: a new order at 3 removes its twin at 5, while a new one at 5 is dropped if its twin
  // waits at 3. Levels are visited in rising order, so the return comes before anything has been
  // erased. Twins among the player's own orders are left out of the comparison.
  if (priority > int(DownloadPriority::Player))
    for (auto& [urgency, waiting] : _downloadQueue) {
      if (urgency > priority) std::erase_if(waiting, isSame);
      if (urgency > int(DownloadPriority::Player) && urgency < priority && std::ranges::any_of(waiting, isSame)) return;
    }
  std::deque<DowloadData>& queue = _downloadQueue[priority];
  // A twin on the same level stays and the new order is dropped, so its Done is not called. The
  // running download is not compared; callers can ask IsWaitingOrRunning.
  if (std::ranges::none_of(queue, isSame)) {
    const auto waiting = std::make_shared<FolderDownload>(std::move(order));
    const auto start = [this, waiting] {
      // Set at once, although Run begins in the next frame. Otherwise another Add in this frame
      // would start a second download beside it.
      _running = waiting;
      Engine::Application::Current().Routines().StartNextFrame(Run(waiting), _life.Ref());
    };
    queue.push_back({waiting->Id, start, waiting});
  }
  TryDownloadNext();
}

bool FolderDownloads::IsWaitingOrRunning(const std::string& id) const {
  return (_running && _running->Id == id) || std::ranges::any_of(_downloadQueue, [&id](const auto& queue) {
           return std::ranges::find(queue.second, id, &DowloadData::Id) != queue.second.end();
         });
}

// Safe to call at any time: it does nothing while a download runs or after Clear has ended
// `_life`. Empty levels are removed first, so the first level left has an order to take. The order
// is taken out of the queue before its action runs.
void FolderDownloads::TryDownloadNext() {
  std::erase_if(_downloadQueue, [](const auto& queue) { return queue.second.empty(); });
  if (DownloadIsInProgress() || _downloadQueue.empty() || !_life.IsActive()) return;
  std::deque<DowloadData>& first = _downloadQueue.begin()->second;
  const DowloadData next = std::move(first.front());
  first.pop_front();
  next.Action();
}

// While a cache download runs, this ends the player's waiting orders and lets the download go on.
// Otherwise it raises the flag, provided that the running download can still be stopped. Canceled
// is raised in both cases, but not when the answer is false.
bool FolderDownloads::Stop() {
  if (_running && _running->IsForCaching) {
    if (!AbortWaiting()) return false;
  } else if (_canForceStop) {
    _forceStop.Raise();
  } else {
    return false;
  }
  Canceled.Raise();
  return true;
}

// Ends the player's own orders that wait. They hear of it in the next frame, as those that have begun.
bool FolderDownloads::AbortWaiting() {
  // The level is emptied before the orders are told, so none of them can be started in the
  // meantime.
  const std::deque<DowloadData> orders = std::exchange(_downloadQueue[int(DownloadPriority::Player)], {});
  for (const DowloadData& waiting : orders)
    Engine::Application::Current().Routines().StartNextFrame(TellAborted(waiting.Order), _life.Ref());
  return !orders.empty();
}

// The order matters. Stop comes first, while Canceled still has its listeners. Ending `_life` then
// keeps TryDownloadNext from starting anything, and the queue and listeners go last.
void FolderDownloads::Clear() {
  Stop();
  AbortTransfers();
  _life.End();
  _downloadQueue.clear();
  Canceled.Clear();
}

// Only asks the calls to end. The entries stay in `_transfers`, because Run has to wait until each
// call is done.
void FolderDownloads::AbortTransfers() {
  for (const Transfer& transfer : _transfers) transfer.Call->Abort();
}

// --- One download

Engine::Routine FolderDownloads::Run(OrderPtr order) {
  // The flag may still be up from the download before and would abort this one at once.
  _forceStop.Reset();
  _isForCaching = order->IsForCaching;
  DownloadResult result = DownloadResult::Failed;
  if (!order->IsUpToDate || !order->IsUpToDate()) {
    const Path work = PathHelper::NewWorkPath("download");
    _canForceStop = true;
    OperationResult end;
    try {
      const Engine::Routine fetched = Fetch(order, work);
      co_await fetched;
      end.SetSuccess(true);
    } catch (const FailedOperationException& failure) {
      // The exception's flag is what later tells a cancel from a failure in ResultOf.
      end.SetAborted(failure.Aborted);
      end.SetErrorMessage(failure.what());
      Core::DebugQel::LogWarning(order->Name + " was not downloaded: " + end.ErrorMessage());
    } catch (const std::exception& fault) {
      end.SetErrorMessage("Unexpected exception " + std::string(fault.what()));
      Core::DebugQel::LogError(end.ErrorMessage());
    }
    _canForceStop = false;
    AbortTransfers();
    for (; !_transfers.empty(); _transfers.pop_back())  // waits for aborted transfers, which still write below `work`
      while (!_transfers.back().Call->IsDone()) co_await Engine::NextFrame();
    // Asked before `work` is deleted, since that would free the space whose lack is to be
    // reported.
    result = ResultOf(end);
    // An absolute PartsFolder lies outside `work`, so it needs its own removal. The whole parent
    // goes: for /x/y/parts that is /x/y, which must therefore hold nothing worth keeping. It is
    // awaited, so the folder is dealt with before the next download starts.
    if (!end.Success() && order->PartsFolder.is_absolute()) {
      const Path exported = order->PartsFolder.parent_path();
      const Engine::Async<bool> deleted = RunOnWorker([exported] { Files::DeleteTree(exported); });
      co_await deleted;
    }
    if (Files::Exists(work))
      Core::ThreadProcessor::Instance().AddTask([work] { Files::DeleteTree(work); }, Core::Priority::Low);
    using enum LoadingScreenType;
    if (order->UseLoadingScreen) _container.LoadingScreen()->DropSteps({DownloadFile, CopyFile, PackFile});
  }
  // The next download is started before Done is told, so an order that Done adds lines up behind
  // it. `order` is held by this routine and survives the reset of `_running`.
  const auto done = std::move(order->Done);
  _running = nullptr;
  TryDownloadNext();
  if (done) done(result);
}

// Does the work of one download and reports each failure by throwing. Passing `true` as the second
// argument of the exception marks an abort.
Engine::Routine FolderDownloads::Fetch(OrderPtr order, Path work) {
  if (order->Url.empty()) throw FailedOperationException("Download Url is empty");
  if (!Http::IsTrustworthy(order->Url)) throw FailedOperationException(order->Url + " is not safe to open");
  const auto listing =
      Http::Send({.Url = order->Url, .TimeoutSeconds = order->ListingTimeout, .LargestSize = LARGEST_LISTING});
  // After an abort the loop still waits for the call to end. The flag is then checked before the
  // result, or a cancel would be reported as a failed listing.
  while (!listing->IsDone()) {
    if (_forceStop.Raised) listing->Abort();
    co_await Engine::NextFrame();
  }
  if (_forceStop.Raised) throw FailedOperationException("Header download aborted.", true);
  const Engine::HttpResult& page = listing->Result();
  if (!page.IsOk()) {
    const std::string why = page.Error.empty() ? "status " + std::to_string(page.Status) : page.Error;
    throw FailedOperationException("Header download failed. Caught exception:\n" + why);
  }
  if (page.Body.empty()) throw FailedOperationException("It is no Internet connection. (No header!)");
  const std::vector<std::string> names = ParseListing(page.Text());
  // The names become file names below `parts`, so one unsuitable name refuses the whole listing.
  // An empty list passes all_of and needs its own test.
  const bool isSound = std::ranges::all_of(names, PathHelper::IsPlainName);
  if (!isSound || names.empty() || names.size() > MAX_PARTS)
    throw FailedOperationException("Header parsing failed. Caught exception:\nthere are " +
                                   std::to_string(names.size()) + " names, or some of other folders");

  const Path folder = work / "item", parts = work / "parts";
  const auto finished = std::make_shared<Names>();
  const Engine::Routine fetched = FetchParts(order, names, parts, finished);
  co_await fetched;
  // Joining paths covers three cases: an empty PartsFolder gives the item's folder itself, "maps"
  // gives item/maps, and an absolute path replaces the left side altogether.
  const Engine::Routine copied = CopyParts(order, *finished, parts, folder / order->PartsFolder);
  co_await copied;
  // From here on Stop answers false. A stop raised while the parts were being moved is still
  // honoured by the check below, the last one before unpacking.
  _canForceStop = false;
  if (order->UseLoadingScreen) _container.LoadingScreen()->HideCancelButton();
  if (_forceStop.Raised) throw FailedOperationException("Download aborted", true);
  if (order->Unpack) {
    const Engine::Routine unpacked = Unpack(order, folder);
    co_await unpacked;
  }
  // Finish sees the item while it is still below `work`, so when it throws, the target has not
  // been touched.
  if (order->IsForCaching) {
    const Engine::Async<bool> completed = RunOnWorker([order, folder] { Complete(*order, folder); });
    co_await completed;
  } else {
    Complete(*order, folder);
  }
  // Comes last, so that a download that fails earlier does not rename the player's folder.
  if (order->KeepsOldFolder && Files::Exists(order->Target)) ResolveExistingDataDirectory(order->Target);
  PutInPlace(folder, order->Target);
}

// Keeps up to MaxParts transfers going and tops them up each frame. One file that fails, or is
// empty, ends the whole download. `finished` receives the names in order of arrival, not of the
// listing.
Engine::Routine FolderDownloads::FetchParts(OrderPtr order, Names names, Path folder, std::shared_ptr<Names> finished) {
  if (!Files::CreateFolder(folder)) throw FailedOperationException("Caught exception:\nno folder can be made");
  ILoadingScreen* screen = order->UseLoadingScreen ? _container.LoadingScreen() : nullptr;
  std::string name = PathHelper::GetPureName(order->Name);
  std::erase(name, '<');  // or the screen would read markup in the name
  const std::string text = _container.LocalizationController()->GetDescription(order->Message) + " " + name;
  if (screen) {
    screen->SetCancelHandler(order->StopDownloading, [this] { return Stop(); });
    screen->Open({.ScreenType = LoadingScreenType::DownloadFile,
                  .Count = int(names.size()),
                  .Text = text,
                  .ShowHint = HintType::Any,
                  .CancelStrategy = order->StopDownloading,
                  .RemoveBlocker = true});
  }

  // For a catalogue size of 10 MiB the limit is 2 * 10 + 16 = 36 MiB; for a size of zero or less
  // it is 16 MiB.
  const int64_t largest = std::max<int64_t>(order->Size, 0) * 2 + SPARE;
  int64_t got = 0;
  size_t next = 0;
  while (next < names.size() || !_transfers.empty()) {
    // With 25 names and MaxParts 10, ten start at once, and an eleventh when one of them has been
    // removed below.
    for (; next < names.size() && int(_transfers.size()) < order->MaxParts; ++next) {
      Engine::HttpRequest request{.Url = PathHelper::CombineUri(order->Url, names[next])};
      request.SilenceSeconds = PART_SILENCE;
      request.ToFile = folder / names[next];
      // Each file may use up what is left when it starts. Several files share that rest, so their
      // sum is checked again below in each frame.
      request.LargestSize = largest - got;
      _transfers.push_back({names[next], Http::Send(std::move(request))});
    }
    co_await Engine::NextFrame();
    if (_forceStop.Raised) throw FailedOperationException("Data download aborted.", true);
    int64_t coming = got;  // also what has come of unfinished files
    for (const Transfer& transfer : _transfers) coming += transfer.Call->Received();
    if (coming > largest) throw FailedOperationException("Much more arrives than the catalogue says");
    // The index stays put after an erase, because the next transfer has moved into that place.
    // `ended` is a copy and keeps the call alive for its result.
    for (size_t i = 0; i < _transfers.size();) {
      if (!_transfers[i].Call->IsDone()) {
        ++i;
        continue;
      }
      const Transfer ended = _transfers[i];
      _transfers.erase(_transfers.begin() + std::ptrdiff_t(i));
      const int64_t size = ended.Call->Result().IsOk() ? Files::Size(folder / ended.Name) : 0;
      if (size <= 0) throw FailedOperationException("Data download failed: " + ended.Name);
      got += size;
      finished->push_back(ended.Name);
      if (!screen) continue;
      // The catalogue size may be too small. With 10 MB stated and 12 MB received, the screen
      // shows 10 of 10.
      const int64_t shown = std::clamp<int64_t>(got, 0, std::max<int64_t>(order->Size, 0));
      screen->Advance(LoadingScreenType::DownloadFile,
                      FillText("{0}\n{1}/{2} ({3}/{4})",
                               {text, finished->size(), names.size(), SizeText(shown), SizeText(order->Size)}));
    }
  }
}

// Puts all parts that have arrived into the item's folder, on a worker. They only change their place, so that nothing
// takes its room twice.
Engine::Routine FolderDownloads::CopyParts(OrderPtr order, Names names, Path from, Path to) {
  const int count = int(names.size());
  // Counted by the worker and read by the main thread, hence atomic. It is shared, so it lives as
  // long as either side uses it.
  const auto copied = std::make_shared<std::atomic<int>>(0);
  const Engine::Async<bool> work = RunOnWorker([names, from, to, copied] {
    // An absolute `to` may still hold files of an earlier run, which must not mix with the new
    // parts.
    if (!Files::DeleteTree(to) || !Files::CreateFolder(to))
      throw FailedOperationException("Caught exception:\nno folder can be made");
    for (const std::string& name : names) {
      if (!Files::Move(from / name, to / name))
        throw FailedOperationException("Caught exception:\n" + name + " cannot be put into its folder");
      ++*copied;
    }
  });
  if (ILoadingScreen* screen = order->UseLoadingScreen ? _container.LoadingScreen() : nullptr) {
    const std::string text = _container.LocalizationController()->GetDescription(UIElement::CopyingWithProgress);
    screen->Open({.ScreenType = LoadingScreenType::CopyFile,
                  .Count = count,
                  .Text = FillText(text, {0, count}),
                  .ShowHint = HintType::Any,
                  .CancelStrategy = order->StopDownloading});
    // Leaves when all parts are shown, on a stop, or when the job has ended and there is nothing
    // more to show. If the third of five moves fails, two steps are shown and the loop ends.
    for (int shown = 0; shown < count && !_forceStop.Raised && (!work.IsDone() || shown < *copied);) {
      co_await Engine::NextFrame();
      for (const int now = *copied; shown < now;)
        screen->Advance(LoadingScreenType::CopyFile, FillText(text, {++shown, count}));
    }
  }
  // Awaited even after a stop, so that no job is still moving files when Run deletes `work`. A
  // failure of the job surfaces here too.
  co_await work;
}

Engine::Routine FolderDownloads::Unpack(OrderPtr order, Path folder) {
  // Without a PackProgress there is nothing to show, so a non-null `screen` also guarantees that
  // `Unpacking` can be read below.
  ILoadingScreen* screen = order->UseLoadingScreen && order->Unpacking ? _container.LoadingScreen() : nullptr;
  const std::string text = _container.LocalizationController()->GetDescription(UIElement::ExtractingFiles);
  const Path parts = folder / order->PartsFolder;
  const int count = int(Files::List(parts, "*.map").size());
  if (order->Unpacking) order->Unpacking->Restart();  // not in the job, which may begin after a cancel
  if (screen) {
    // Replaces the handler that led to Stop, which refuses at this stage. Cancelling is now up to
    // the order's own function.
    screen->SetCancelHandler(order->StopUnpacking, order->OnStopUnpacking);
    screen->Open({.ScreenType = LoadingScreenType::PackFile,
                  .Count = count,
                  .Text = FillText(text, {SizeText(0), SizeText(order->Size)}),
                  .ShowHint = HintType::Any,
                  .CancelStrategy = order->StopUnpacking});
  }
  const Engine::Async<bool> work = RunOnWorker([order, folder, parts] {
    order->Unpack(folder);
    // With an empty PartsFolder the parts lie in the item's folder itself, and deleting them would
    // delete the unpacked item.
    if (!order->PartsFolder.empty() && !order->KeepsParts) Files::DeleteTree(parts);
  });
  for (int shown = 0; !work.IsDone();) {
    co_await Engine::NextFrame();
    if (!screen) continue;
    const PackProgress& now = *order->Unpacking;
    const std::string sizes = FillText(text, {SizeText(now.Bytes), SizeText(now.AllBytes)});
    // Parts may jump by several between two frames, so the screen is advanced once for each.
    // `count` caps it at the steps that were announced.
    for (; shown < std::min<int>(now.Parts, count); ++shown) screen->Advance(LoadingScreenType::PackFile, sizes);
  }
  // A FailedOperationException keeps its Aborted flag by passing through, so a cancelled unpacking
  // is not reported as a failure.
  try {
    work.Result();
  } catch (const FailedOperationException&) {
    throw;
  } catch (const std::exception& fault) {
    throw FailedOperationException("Unpack failed. Caught exception:\n" + std::string(fault.what()));
  }
}

}  // namespace Qel::Quarvo
