// Bytes and texts from web addresses, for routines that look at the record once in a frame. Main thread.
//
//   auto page = DownloadHelper::DownloadStringAsync(address, 5, stop);
//   while (!page->Completed) co_await NextFrame();
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/jobs/IThreadTask.h"

namespace Qel::Quarvo {

class SignalHandler {  // once raised, it stays so
 public:
  void Raise() { Raised = true; }
  bool Raised = false;
};
using StopSignal = std::shared_ptr<const SignalHandler>;

template <class T>
struct DownloadResult {
  bool Completed = false;  // set last: nothing changes any more
  bool Cancelled = false;  // by the signal
  std::optional<T> Result;
  std::string Error;
  bool TimeOutReached = false;

  std::string ToString() const;
};

struct WebClientHelper {  // two queues of downloads
  Core::Priority PreferredPriority;
  int MaxConcurrentDownloads;
};

namespace DownloadHelper {

using Data = std::vector<std::byte>;

inline constexpr WebClientHelper VantorWebRequest{Core::Priority::MainThread, 30};
inline constexpr WebClientHelper WebClient{Core::Priority::Caching, 10};

std::shared_ptr<const DownloadResult<Data>> DownloadDataAsync(const std::string& url, float timeout, StopSignal stop);
std::shared_ptr<const DownloadResult<std::string>> DownloadStringAsync(const std::string& url, float timeout,
                                                                       StopSignal stop);

}  // namespace DownloadHelper

}  // namespace Qel::Quarvo
