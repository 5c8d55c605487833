// Downloads bytes and texts from web addresses. Routines look at the record of a download once in a frame. Main thread.
//
//   auto page = DownloadHelper::DownloadStringAsync(DownloadHelper::WebClient, address, 5, stop);
//   while (!page->Completed) co_await NextFrame();
#pragma once

#include <atomic>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/jobs/IThreadTask.h"
#include "engine/base/Event.h"
#include "engine/frame/Routine.h"

namespace Qel::Engine {
struct HttpResult;
}

namespace Qel::Quarvo {

// A signal that is raised once, until it is reset. Other threads may read `Raised`.
class SignalHandler {
 public:
  Engine::Event<const void*> SignalEvent;  // with the source of the signal; during the call `Raised` is still false
  std::atomic<bool> Raised = false;
  const void* Src = nullptr;

  void Raise(const void* src = nullptr);
  void Reset();

 private:
  bool _isRaising = false;  // a handler may raise it again: then nothing happens
};
using StopSignal = std::shared_ptr<const SignalHandler>;

namespace DownloadHelper {

template <class T>
struct DownloadResult {
  bool Completed = false;  // set last: nothing changes any more
  bool Cancelled = false;  // by the signal
  std::optional<T> Result;
  std::string Error;
  bool TimeOutReached = false;

  std::string ToString() const;
};

}  // namespace DownloadHelper

template <class T>
using DownloadRecord = std::shared_ptr<DownloadHelper::DownloadResult<T>>;

// The result of a download that has ended.
template <class T>
struct DownloadCompleted {
  std::optional<T> Result;  // none when it failed or was cancelled
  std::string Error;
  bool Cancelled = false;

  DownloadCompleted() = default;
  explicit DownloadCompleted(const Engine::HttpResult& end);
};
using QelDownloadDataCompletedEventArgs = DownloadCompleted<std::vector<std::byte>>;
using QelDownloadStringCompletedEventArgs = DownloadCompleted<std::string>;

// A client that makes one download and fills its record, which may be null.
class IWebClientWrapper {
 public:
  using Data = std::vector<std::byte>;

  virtual ~IWebClientWrapper() = default;
  virtual Engine::Routine DownloadDataEnumerator(std::string address, float timeout, StopSignal stop,
                                                 DownloadRecord<Data> result) = 0;
  virtual Engine::Routine DownloadStringEnumerator(std::string address, float timeout, StopSignal stop,
                                                   DownloadRecord<std::string> result) = 0;
};

enum class WebClientType { VantorWebRequest = 0, WebClient = 1 };

class WebClientHelper {  // two queues of downloads, one for each kind of client
 public:
  static inline bool IsMock = false;  // for tests: no client downloads anything

  constexpr explicit WebClientHelper(WebClientType type) : _type(type) {}
  Core::Priority PreferredPriority() const;
  int MaxConcurrentDownloads() const;
  std::unique_ptr<IWebClientWrapper> GetNewWebCLient() const;

 private:
  WebClientType _type;
};

namespace DownloadHelper {

using Data = IWebClientWrapper::Data;

inline constexpr WebClientHelper VantorWebRequest{WebClientType::VantorWebRequest}, WebClient{WebClientType::WebClient};

std::shared_ptr<const DownloadResult<Data>> DownloadDataAsync(WebClientHelper client, const std::string& url,
                                                              float timeout, StopSignal stop);
std::shared_ptr<const DownloadResult<std::string>> DownloadStringAsync(WebClientHelper client, const std::string& url,
                                                                       float timeout, StopSignal stop);

}  // namespace DownloadHelper

}  // namespace Qel::Quarvo
