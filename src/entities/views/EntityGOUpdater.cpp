/*
 * Looks through the active views at intervals of more than 20 ticks and disposes of those found
 * without an entity seven times running.
 */
#include "entities/views/EntityGOUpdater.h"

#include "entities/views/EntityGo.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

EntityGOUpdater::EntityGOUpdater(IServiceLocator& container) {
  ActiveItems.clear();
  _subscriptions.Add<&EntityGOUpdater::OnTick>(container.VantorEvents()->OnTick, this);
}

void EntityGOUpdater::OnTick(int64_t tick) {
  constexpr int PAUSE = 20, MOST = 5;  // ticks between two looks; times that a view may be found without an entity
  if (tick - _lastLog <= PAUSE) return;
  _lastLog = tick;
  std::unordered_map<EntityGo*, int> alone;
  std::vector<EntityGo*> lost;
  for (EntityGo* view : ActiveItems) {
    if (view->Indestructible || view->Entity()) continue;
    const auto before = _blacklist.find(view);
    const int count = before == _blacklist.end() ? 0 : before->second + 1;
    // The first find counts as 0, so the seventh gives 6. Lost views are disposed of after the
    // loop, since OnPutToPool erases them from ActiveItems.
    count > MOST ? lost.push_back(view) : void(alone[view] = count);
  }
  _blacklist = std::move(alone);
  for (EntityGo* view : lost) view->Dispose();
}

}  // namespace Qel::Quarvo
