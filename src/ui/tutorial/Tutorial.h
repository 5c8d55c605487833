// Begins the tutorial once the land stands, in worlds that one plays alone. Each start of the program with --tutorial
// forgets the lessons that were taken before. Main thread.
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
