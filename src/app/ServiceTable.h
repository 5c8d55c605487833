// Which services a phase of the game makes, in order; they go in reverse order when the phase ends. The lists stand in
// ServiceTable.cpp: a new service is one line there.
#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <type_traits>
#include <vector>

#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

class ServiceLocator;

struct ServiceStep {
  std::string_view Name;
  // Makes the service and returns its owner, or null. Empty: the step is skipped.
  std::function<std::shared_ptr<void>(ServiceLocator&)> Make = {};
  bool IsKept = false;  // lives on after its phase, until that begins again
};

struct ServiceTable {
  std::vector<ServiceStep> Common;  // while the program runs
  std::vector<ServiceStep> Menu;    // while the menu is shown
  std::vector<ServiceStep> Game;    // while a world is loaded

  // Replaces the maker of a service, for tests. std::out_of_range when there is no such step.
  void Replace(std::string_view name, std::function<std::shared_ptr<void>(ServiceLocator&)> make);
};

ServiceTable StandardServices();

namespace Detail {
void SetSlot(ServiceLocator& locator, const std::function<void(IServiceLocator::Services&)>& set);
}

// Makes a service and sets the getter of the service locator as long as it lives. `make` returns a std::unique_ptr.
template <class I, class F>
std::function<std::shared_ptr<void>(ServiceLocator&)> Service(I* IServiceLocator::Services::*slot, F make) {
  return [slot, make](ServiceLocator& locator) -> std::shared_ptr<void> {
    auto* service = make(locator).release();
    Detail::SetSlot(locator, [&](IServiceLocator::Services& all) { all.*slot = service; });
    return std::shared_ptr<void>(service, [slot, &locator](void* gone) {
      auto* last = static_cast<decltype(service)>(gone);
      delete last;  // before the getter is reset, because destructors may use it
      Detail::SetSlot(locator, [&](IServiceLocator::Services& all) {
        if (all.*slot == last) all.*slot = nullptr;
      });
    });
  };
}

// Makes a service whose class is only known in its own folder. `make` may return null: this game has no such
// service.
template <class I>
std::function<std::shared_ptr<void>(ServiceLocator&)> Service(I* IServiceLocator::Services::*slot,
                                                              std::shared_ptr<I> (*make)(IServiceLocator&)) {
  return [slot, make](ServiceLocator& locator) -> std::shared_ptr<void> {
    std::shared_ptr<I> service = make(locator);
    if (!service) return nullptr;
    I* known = service.get();
    Detail::SetSlot(locator, [&](IServiceLocator::Services& all) { all.*slot = known; });
    return {known, [service = std::move(service), slot, &locator](I* gone) mutable {
              service.reset();  // before the getter is reset, because destructors may use it
              Detail::SetSlot(locator, [&](IServiceLocator::Services& all) {
                if (all.*slot == gone) all.*slot = nullptr;
              });
            }};
  };
}

// Makes a service of type T, whose constructor takes the locator or nothing.
template <class T, class I>
std::function<std::shared_ptr<void>(ServiceLocator&)> Service(I* IServiceLocator::Services::*slot) {
  return Service(slot, [](ServiceLocator& locator) {
    if constexpr (std::is_constructible_v<T, IServiceLocator&>) {
      return std::make_unique<T>(locator);
    } else {
      return std::make_unique<T>();
    }
  });
}

}  // namespace Qel::Quarvo
