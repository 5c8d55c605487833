#include "services/downloads/DownloadHelper.h"

#include "engine/frame/Application.h"
#include "engine/net/Http.h"

namespace Qel::Quarvo {

template <class T>
std::string DownloadResult<T>::ToString() const {
  auto print = [](bool flag) { return flag ? "True" : "False"; };
  return std::string("Completed: ") + print(Completed) + ", Cancelled: " + print(Cancelled) + ", Error: " + Error +
         ", TimeOutReached: " + print(TimeOutReached) + ", Result is null: " + print(!Result);
}
template struct DownloadResult<DownloadHelper::Data>;
template struct DownloadResult<std::string>;

namespace {

template <class T>
void Fill(DownloadResult<T>& record, const Engine::HttpResult& result) {
  using End = Engine::HttpResult::End;
  record.Cancelled = result.Outcome == End::Aborted;
  record.TimeOutReached = result.Outcome == End::TimedOut;
  record.Error = record.Cancelled ? "" : record.TimeOutReached ? "Timeout" : result.Error;
  if (result.Outcome == End::Answered && result.Status >= 400)
    record.Error = "HTTP status " + std::to_string(result.Status);
  if (result.Outcome != End::Answered || !record.Error.empty()) return;
  if constexpr (std::is_same_v<T, std::string>)
    record.Result = std::string(result.Text());
  else
    record.Result = result.Body;
}

template <class T>
Engine::Routine Follow(std::shared_ptr<DownloadResult<T>> record, std::string url, float timeout, StopSignal stop) {
  const bool isAddress = Engine::Http::IsWebAddress(url);
  const auto call = Engine::Http::Send({.Url = isAddress ? url : "", .TimeoutSeconds = timeout});
  while (!call->IsDone()) {
    if (stop && stop->Raised) call->Abort();
    co_await Engine::NextFrame();
  }
  Fill(*record, call->Result());
  record->Completed = true;
}

template <class T>
std::shared_ptr<const DownloadResult<T>> StartDownload(const std::string& url, float timeout, StopSignal stop) {
  auto record = std::make_shared<DownloadResult<T>>();
  Engine::Application::Current().Routines().Start(Follow(record, url, timeout, std::move(stop)));
  return record;
}

}  // namespace

std::shared_ptr<const DownloadResult<DownloadHelper::Data>> DownloadHelper::DownloadDataAsync(const std::string& url,
                                                                                              float timeout,
                                                                                              StopSignal stop) {
  return StartDownload<Data>(url, timeout, std::move(stop));
}
std::shared_ptr<const DownloadResult<std::string>> DownloadHelper::DownloadStringAsync(const std::string& url,
                                                                                       float timeout, StopSignal stop) {
  return StartDownload<std::string>(url, timeout, std::move(stop));
}

}  // namespace Qel::Quarvo
