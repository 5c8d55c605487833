/*
 * Turns an HTTP request into a record that routines poll, and lets a stop signal end the request
 * early. StartDownload makes the record and starts Run, which gets a fresh client and awaits its
 * enumerator. For the two real clients that is Follow, which sends the request, checks the signal
 * once a frame and copies the outcome into the record; the mock's enumerators throw instead.
 * Routine and caller share the record, so a reader must wait for Completed before using the other
 * fields. Failed requests show up as text in Error, not as exceptions.
 */
#include "services/downloads/DownloadHelper.h"

#include <stdexcept>
#include <utility>

#include "core/DebugQel.h"
#include "core/ToStr.h"
#include "engine/frame/Application.h"
#include "engine/net/Http.h"
#include "services/downloads/WebClients.h"

namespace Qel::Quarvo {

// --- Signals

void SignalHandler::Raise(const void* src) {
  // A handler that calls Raise again finds _isRaising set and returns here, which also keeps the
  // first Src.
  if (Raised || std::exchange(_isRaising, true)) return;
  Src = src;
  // Raised is set after the handlers have run, so Follow aborts its request only then. The
  // handlers are dropped as well and must be added again after a Reset.
  struct AtLast {  // also when a handler throws
    SignalHandler& Signal;
    ~AtLast() {
      Signal.SignalEvent.Clear();
      Signal._isRaising = false;
      Signal.Raised = true;
    }
  } const atLast{*this};
  SignalEvent.Raise(src);
}

// Drops waiting handlers without calling them. Follow looks at Raised once a frame, so a signal
// raised and reset between two looks does not stop a download.
void SignalHandler::Reset() {
  SignalEvent.Clear();
  Src = nullptr;
  Raised = false;
}

// --- Records

template <class T>
std::string DownloadHelper::DownloadResult<T>::ToString() const {
  using Core::ToStr;
  return "Completed: " + ToStr(Completed) + ", Cancelled: " + ToStr(Cancelled) + ", Error: " + Error +
         ", TimeOutReached: " + ToStr(TimeOutReached) + ", Result is null: " + ToStr(!Result);
}
// The member is defined in this source file, so another T needs its own line here or linking
// fails.
template struct DownloadHelper::DownloadResult<DownloadHelper::Data>;
template struct DownloadHelper::DownloadResult<std::string>;

template <class T>
DownloadCompleted<T>::DownloadCompleted(const Engine::HttpResult& end) {
  using End = Engine::HttpResult::End;
  Cancelled = end.Outcome == End::Aborted;
  // An abort leaves Error and Result empty; only Cancelled tells it apart.
  if (Cancelled) return;
  // Only an answer with a status below 400 gives a Result: 404 becomes the error "HTTP status 404"
  // and its body is dropped.
  if (end.Outcome != End::Answered)
    Error = end.Error;
  else if (end.Status >= 400)
    Error = "HTTP status " + std::to_string(end.Status);
  else if constexpr (std::is_same_v<T, std::string>)
    Result = std::string(end.Text());
  else
    Result = end.Body;
}
template struct DownloadCompleted<DownloadHelper::Data>;
template struct DownloadCompleted<std::string>;

// --- Clients

namespace {

// Takes its parameters by value because the routine runs on over many frames after the caller has
// returned.
template <class T>
Engine::Routine Follow(std::string address, float timeout, StopSignal stop, DownloadRecord<T> result,
                       std::string timeoutError) {
  using End = Engine::HttpResult::End;
  const bool isAddress = Engine::Http::IsWebAddress(address);
  const auto call = Engine::Http::Send({.Url = isAddress ? address : "", .TimeoutSeconds = timeout});
  while (!call->IsDone()) {
    // After an abort the loop still waits for IsDone, so the result below is read from a finished
    // call.
    if (stop && stop->Raised) call->Abort();
    co_await Engine::NextFrame();
  }
  // Even without a record the loop above is needed, since it passes the stop signal on to the
  // request.
  if (!result) co_return;
  DownloadCompleted<T> end(call->Result());
  result->TimeOutReached = call->Result().Outcome == End::TimedOut;
  result->Cancelled = end.Cancelled;
  // On a timeout the client's own text replaces the request's error. VantorWebRequestWrapper
  // passes an empty one, so there only TimeOutReached shows it.
  result->Error = result->TimeOutReached ? timeoutError : end.Error;
  result->Result = std::move(end.Result);
  result->Completed = true;
}

}  // namespace

Engine::Routine VantorWebRequestWrapper::DownloadDataEnumerator(std::string address, float timeout, StopSignal stop,
                                                                DownloadRecord<Data> result) {
  return Follow(std::move(address), timeout, std::move(stop), std::move(result), "");
}
Engine::Routine VantorWebRequestWrapper::DownloadStringEnumerator(std::string address, float timeout, StopSignal stop,
                                                                  DownloadRecord<std::string> result) {
  return Follow(std::move(address), timeout, std::move(stop), std::move(result), "");
}

void VantorWebRequestWrapper::DownloadDataAsync(const std::string& address, float timeout, StopSignal stop) {
  Engine::Application::Current().Routines().Start(DownloadDataEnumerator(address, timeout, std::move(stop), nullptr));
}
void VantorWebRequestWrapper::DownloadStringAsync(const std::string& address, float timeout, StopSignal stop) {
  Engine::Application::Current().Routines().Start(DownloadStringEnumerator(address, timeout, std::move(stop), nullptr));
}

// One flag serves both enumerators: after a data download, a string download is refused too.
bool WebClientWrapper::Use() {
  if (!std::exchange(_used, true)) return true;
  Core::DebugQel::LogError("Reusing is forbidden");
  return false;
}
Engine::Routine WebClientWrapper::DownloadDataEnumerator(std::string address, float timeout, StopSignal stop,
                                                         DownloadRecord<Data> result) {
  // The empty routine leaves the record untouched; Run then completes it with neither Result nor
  // Error.
  if (!Use()) return {};
  return Follow(std::move(address), timeout, std::move(stop), std::move(result), "Timeout");
}
Engine::Routine WebClientWrapper::DownloadStringEnumerator(std::string address, float timeout, StopSignal stop,
                                                           DownloadRecord<std::string> result) {
  if (!Use()) return {};
  return Follow(std::move(address), timeout, std::move(stop), std::move(result), "Timeout");
}

// Throws at the call itself, inside the try block of Run, so the message ends up in the record's
// Error.
Engine::Routine WebClientWrapperMock::DownloadDataEnumerator(std::string, float, StopSignal, DownloadRecord<Data>) {
  throw std::logic_error("DownloadDataEnumerator is not implemented");
}
Engine::Routine WebClientWrapperMock::DownloadStringEnumerator(std::string, float, StopSignal,
                                                               DownloadRecord<std::string>) {
  throw std::logic_error("DownloadStringEnumerator is not implemented");
}
void WebClientWrapperMock::DownloadDataAsync(const std::string& address, float, StopSignal) {
  Core::DebugQel::Log("WebClientWrapperMock.DownloadDataAsync() url is: " + address);
  // The callback holds a bare `this`, so it asks the life reference before touching the mock.
  _calls.push_back(Engine::Http::Send({.Url = address}, [this, life = _life.Ref()](const Engine::HttpResult& end) {
    if (!life.IsOver()) DownloadDataCompleted.Raise(QelDownloadDataCompletedEventArgs(end));
  }));
}
void WebClientWrapperMock::DownloadStringAsync(const std::string& address, float, StopSignal) {
  Core::DebugQel::Log("WebClientWrapperMock.DownloadStringAsync() url is: " + address);
  _calls.push_back(Engine::Http::Send({.Url = address}, [this, life = _life.Ref()](const Engine::HttpResult& end) {
    if (!life.IsOver()) DownloadStringCompleted.Raise(QelDownloadStringCompletedEventArgs(end));
  }));
}
WebClientWrapperMock::~WebClientWrapperMock() {
  for (const auto& call : _calls) call->Abort();
}

// --- Queues

Core::Priority WebClientHelper::PreferredPriority() const {
  return _type == WebClientType::VantorWebRequest ? Core::Priority::MainThread : Core::Priority::Caching;
}
// StartDownload does not consult this limit; it starts each download at once.
int WebClientHelper::MaxConcurrentDownloads() const {
  if (IsMock) return 100;
  return _type == WebClientType::VantorWebRequest ? 30 : 10;
}
// Makes a new client each time, as a WebClientWrapper refuses a second use.
std::unique_ptr<IWebClientWrapper> WebClientHelper::GetNewWebCLient() const {
  if (IsMock) return std::make_unique<WebClientWrapperMock>();
  if (_type == WebClientType::VantorWebRequest) return std::make_unique<VantorWebRequestWrapper>();
  return std::make_unique<WebClientWrapper>();
}

// --- Downloads

namespace {

// Runs one download. The record is completed even if the client throws or does nothing.
template <class T>
Engine::Routine Run(WebClientHelper helper, std::string url, float timeout, StopSignal stop, DownloadRecord<T> record) {
  // Held by the routine, so the client outlives the download awaited below.
  const std::unique_ptr<IWebClientWrapper> client = helper.GetNewWebCLient();
  try {
    Engine::Routine download;
    if constexpr (std::is_same_v<T, std::string>)
      download = client->DownloadStringEnumerator(url, timeout, stop, record);
    else
      download = client->DownloadDataEnumerator(url, timeout, stop, record);
    co_await download;
  } catch (const std::exception& fault) {
    Core::DebugQel::LogException(fault);
    record->Error = fault.what();
  }
  // Follow has already set this after a normal end; for a throwing or refusing client this is the
  // only place, and without it pollers would wait forever.
  record->Completed = true;
}

template <class T>
std::shared_ptr<const DownloadHelper::DownloadResult<T>> StartDownload(WebClientHelper client, const std::string& url,
                                                                       float timeout, StopSignal stop) {
  // Run holds its own reference, so the caller may drop the record while the download goes on.
  auto record = std::make_shared<DownloadHelper::DownloadResult<T>>();
  Engine::Application::Current().Routines().Start(Run(client, url, timeout, std::move(stop), record));
  return record;
}

}  // namespace

// `stop` may be null, and then only the timeout, in seconds, cuts the request short.
std::shared_ptr<const DownloadHelper::DownloadResult<DownloadHelper::Data>> DownloadHelper::DownloadDataAsync(
    WebClientHelper client, const std::string& url, float timeout, StopSignal stop) {
  return StartDownload<Data>(client, url, timeout, std::move(stop));
}
std::shared_ptr<const DownloadHelper::DownloadResult<std::string>> DownloadHelper::DownloadStringAsync(
    WebClientHelper client, const std::string& url, float timeout, StopSignal stop) {
  return StartDownload<std::string>(client, url, timeout, std::move(stop));
}

}  // namespace Qel::Quarvo
