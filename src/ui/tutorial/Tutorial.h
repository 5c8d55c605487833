// Begins the tutorial for new players once the land stands, in worlds that they play alone. Main thread.
#pragma once

#include "core/signals/Subscriptions.h"

namespace Qel::Quarvo {

class IServiceLocator;

class Tutorial {
 public:
  explicit Tutorial(IServiceLocator& container);

 private:
  void OnInjectedGame();
  void OnWorldBuilded();

  IServiceLocator& _container;
  Core::Subscriptions _world, _subscriptions;
};

}  // namespace Qel::Quarvo
