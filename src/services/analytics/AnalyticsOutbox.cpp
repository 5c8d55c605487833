/*
 * Keeps events until Open() and then passes them, each marked with the session's number, to the
 * analytics port.
 */
#include "services/analytics/AnalyticsOutbox.h"

#include "engine/frame/Application.h"
#include "engine/platform/ports/SystemPorts.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {

namespace {

// Early events beyond this number are dropped.
constexpr size_t MAX_EARLY_EVENTS = 1000;

}  // namespace

bool AnalyticsOutbox::IsOn() { return Engine::Application::Current().Ports().Analytics->IsAvailable(); }

void AnalyticsOutbox::Open() {
  // Must be set before the loop, or Send would put the events back into _early.
  _isOpen = true;
  for (; !_early.empty(); _early.pop_back()) Send(std::move(_early.back()));
}

void AnalyticsOutbox::Send(AnalyticsEvent event) {
  if (!_isOpen) {
    if (_early.size() < MAX_EARLY_EVENTS) _early.push_back(std::move(event));
    return;
  }
  event("Session_Id", PrefsManager::I().SessionId.Get());
  Engine::Application::Current().Ports().Analytics->LogEvent(event.Name, event.Entries);
}

}  // namespace Qel::Quarvo
