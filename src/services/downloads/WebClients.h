// The two web clients of DownloadHelper, which give time-outs different error texts, and one for tests. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "services/downloads/DownloadHelper.h"

namespace Qel::Engine {
// A declaration is enough here, because the calls are held by shared_ptr, which accepts an
// incomplete type.
class HttpCall;
}

namespace Qel::Quarvo {

// Adds two calls to the routines of the interface that start a download and return nothing, so
// their caller has no result to wait for.
class VantorWebRequestWrapper final : public IWebClientWrapper {
 public:
  void DownloadDataAsync(const std::string& address, float timeout, StopSignal stop);  // drops the data that comes
  void DownloadStringAsync(const std::string& address, float timeout, StopSignal stop);
  // The address is taken by value because a routine can outlive the statement that started it, and
  // a reference to a temporary would then dangle.
  Engine::Routine DownloadDataEnumerator(std::string address, float timeout, StopSignal stop,
                                         DownloadRecord<Data> result) override;
  Engine::Routine DownloadStringEnumerator(std::string address, float timeout, StopSignal stop,
                                           DownloadRecord<std::string> result) override;
};

class WebClientWrapper final : public IWebClientWrapper {  // makes only one download
 public:
  Engine::Routine DownloadDataEnumerator(std::string address, float timeout, StopSignal stop,
                                         DownloadRecord<Data> result) override;
  Engine::Routine DownloadStringEnumerator(std::string address, float timeout, StopSignal stop,
                                           DownloadRecord<std::string> result) override;

 private:
  bool Use();

  // Kept for each object, so another download needs another wrapper.
  bool _used = false;
};

// A client for tests that raises events and has no routines.
class WebClientWrapperMock final : public IWebClientWrapper {
 public:
  ~WebClientWrapperMock() override;

  // Handlers get a reference to the arguments, so they copy what they need after the event.
  Engine::Event<const QelDownloadDataCompletedEventArgs&> DownloadDataCompleted;
  Engine::Event<const QelDownloadStringCompletedEventArgs&> DownloadStringCompleted;

  void DownloadDataAsync(const std::string& address, float timeout, StopSignal stop);
  void DownloadStringAsync(const std::string& address, float timeout, StopSignal stop);
  Engine::Routine DownloadDataEnumerator(std::string address, float timeout, StopSignal stop,
                                         DownloadRecord<Data> result) override;
  Engine::Routine DownloadStringEnumerator(std::string address, float timeout, StopSignal stop,
                                           DownloadRecord<std::string> result) override;

 private:
  // Holds a share in the calls, so that they stay alive while they are listed here.
  std::vector<std::shared_ptr<Engine::HttpCall>> _calls;
  // The last member is destroyed first, so whoever holds a reference to this life finds it over
  // before the list of calls and the events are gone.
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
