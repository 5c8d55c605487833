// Hands analytics events to the system's port, with the number of the session. Events that come before Open() wait;
// the newest is sent first then. Main thread.
#pragma once

#include <string_view>
#include <vector>

#include "services/analytics/AnalyticsEvent.h"

namespace Qel::Quarvo {

class AnalyticsOutbox {
 public:
  explicit AnalyticsOutbox(const IServiceLocator& container) : _container(container) {}

  static bool IsOn();  // the port takes events
  bool IsOpen() const { return _isOpen; }
  void Open();
  void Send(AnalyticsEvent event);

  // `build` fills the event. It is not called when the port takes no events.
  template <class Build>
  void Report(std::string_view name, Build build) {
    if (!IsOn()) return;
    AnalyticsEvent event(_container, name);
    build(event);
    Send(std::move(event));
  }

 private:
  const IServiceLocator& _container;
  bool _isOpen = false;
  std::vector<AnalyticsEvent> _early;
};

}  // namespace Qel::Quarvo
