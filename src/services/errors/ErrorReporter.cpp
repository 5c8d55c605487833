/*
 * Collects error lines of the log in a queue and posts them to a server, one request at a time.
 * The log events lead to OnError, which cuts the texts to size, and Enqueue merges equal errors
 * into one entry with a count. SendAll runs as a routine, takes the oldest entry, and puts it back
 * at the end if sending fails. The queue is shared between the logging threads and this routine,
 * so it is touched only under the lock.
 */
#include "services/errors/ErrorReporter.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/net/Http.h"
#include "engine/platform/Device.h"
#include "helpers/values/Constants.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"

namespace Qel::Quarvo {

namespace {

constexpr size_t MAX_CONDITION = 1000;          // letters, as they are sent
constexpr size_t MAX_WAITING = 256;             // different errors; more are dropped
constexpr int64_t UTC_MARK = int64_t(1) << 62;  // marks a time as UTC in the receiver's format

// Cuts after escaping, because the limits count letters as they are sent and escaping makes the
// text longer.
std::string EncodeString(std::string_view value, size_t maxLength) {
  return Engine::Http::Escape(value).substr(0, maxLength);
}

std::string Tagged(const char* tag, const std::string& content) {
  return std::string("<") + tag + ">" + content + "</" + tag + ">";
}

}  // namespace

ErrorReporter::ErrorReporter(IServiceLocator& container) : _container(container) {
  const std::string& server = container.NetRoot()->Settings().ErrorReports;
  if (!Engine::Http::IsTrustworthy(server) || !Engine::Device::IsNetworkAllowed()) return;  // reports name the player
  _address = server + "/api/errors";
  Engine::Http::SetEnabled(true);
  // Lines of the main thread reach both events, and so count twice.
  auto take = [this](Engine::Log::Level type, std::string_view text) {
    if (type == Engine::Log::Level::Error || type == Engine::Log::Level::Exception) OnError(type, text, {});
  };
  _onMain = Engine::Log::OnMain.Subscribe(take);
  _onAny = Engine::Log::OnAny.Subscribe(take);
  Engine::Application::Current().Routines().Start(SendAll(), _life.Ref());
}

void ErrorReporter::OnError(Engine::Log::Level type, std::string_view condition, std::string_view stackTrace) {
  ErrorRequest request{.LogType = Engine::Log::Name(type), .Condition = EncodeString(condition, MAX_CONDITION)};
  // The stack gets what the message leaves: 1625 letters in all, so 625 after a message of 1000
  // and 1585 after one of 40. The message limit keeps this difference from going below zero.
  request.StackTrace = EncodeString(stackTrace, MaxUserDataLength - request.Condition.size());
  request.Timestamp = Engine::Time::UtcTicks();
  Enqueue(std::move(request), MAX_WAITING);
}

void ErrorReporter::Enqueue(ErrorRequest request, size_t most) {
  std::lock_guard guard(_lock);
  // The texts are compared after they were cut, and the time is ignored. An error that is already
  // being sent has left the queue, so its next occurrence starts a new entry.
  const auto same =
      std::ranges::find_if(_requests, [&](const Waiting& known) { return known.Request.IsSame(request); });
  if (same != _requests.end())
    ++same->Count;
  else if (_requests.size() < most)
    _requests.push_back({std::move(request)});
}

std::string ErrorReporter::Print(const Waiting& report) const {
  // The first report of SendAll has no type and ends here.
  if (report.Request.LogType.empty()) return "Data=Empty";
  const Engine::DeviceInfo& device = Engine::Device::Info();
  const INetworkContainer* network = _container.Network();
  return "Data=" + Tagged("LL", report.Request.LogType) + Tagged("M", report.Request.Condition) +
         Tagged("ST", report.Request.StackTrace) + Tagged("Ts", std::to_string(report.Request.Timestamp | UTC_MARK)) +
         Tagged("AI", device.PackageId) + Tagged("DM", device.Model) + Tagged("OSV", device.System) +
         Tagged("Pr", KitloCore::ToString(Constants::PROVIDER)) + Tagged("V", std::string(Constants::ProtocolVersion)) +
         Tagged("UI", network ? network->UserId() : "") + Tagged("C", std::to_string(report.Count));
}

// Sends the collected errors one after another. An empty report goes first, to learn whether the server answers.
Engine::Routine ErrorReporter::SendAll() {
  Waiting next;
  // Starting with true sends the still empty `next` before anything is taken from the queue.
  for (bool hasNext = true;;) {
    while (!hasNext) {
      co_await Engine::NextFrame();
      // Locked only after the wait and released at the end of each pass, so the lock is not held
      // while the routine sleeps and other threads can log.
      std::lock_guard guard(_lock);
      if (_requests.empty()) continue;
      next = std::move(_requests.front());
      _requests.pop_front();
      hasNext = true;
    }
    Engine::HttpRequest request{.Method = "POST", .Url = _address, .Body = Print(next)};
    request.Head = {{"Content-Type", "application/x-www-form-urlencoded; charset=utf-8"}};
    const auto call = Engine::Http::Send(std::move(request));
    while (!call->IsDone()) co_await Engine::NextFrame();
    hasNext = false;
    const Engine::HttpResult& result = call->Result();
    if (result.Outcome == Engine::HttpResult::End::Answered && result.Status < 400) continue;
    Core::DebugQel::Log(std::to_string(result.Status) + ": " + result.Error);  // no error line: it would be reported
    // With 256 waiting, this one still fits as number 257, while OnError adds no new ones until
    // the queue is below 256 again.
    Enqueue(next.Request, MAX_WAITING + 1);                                    // sent again later, even in a full queue
    co_await Engine::RealSeconds(ErrorTimeoutCheck);
  }
}

}  // namespace Qel::Quarvo
