// Returns the views of entities to their pools when nobody has them any more. Lives while a world is loaded. Main
// thread.
#pragma once

#include <unordered_map>
#include <vector>

#include "core/signals/Subscriptions.h"

namespace Qel::Quarvo {

class EntityGo;
class IServiceLocator;

class EntityGOUpdater {
 public:
  explicit EntityGOUpdater(IServiceLocator& container);

  static inline std::vector<EntityGo*> ActiveItems;  // taken from their pools

 private:
  void OnTick(int64_t tick);

  std::unordered_map<EntityGo*, int> _blacklist;  // how often each was found without an entity
  int64_t _lastLog = 0;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
