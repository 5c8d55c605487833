// Hands events to the port, with the number of the session. Those that come before Open() wait. Main thread.
#pragma once

#include <string_view>
#include <vector>

#include "services/analytics/AnalyticsEvent.h"

namespace Qel::Quarvo {

class AnalyticsOutbox {
 public:
  explicit AnalyticsOutbox(const IServiceLocator& container) : _container(container) {}

  static bool IsOn();  // somebody takes events
  bool IsOpen() const { return _isOpen; }
  void Open();
  void Send(AnalyticsEvent event);

  // `build` fills the event; it is not called when nobody takes it.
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
