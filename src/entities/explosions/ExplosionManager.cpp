#include "entities/explosions/ExplosionManager.h"

#include <algorithm>

namespace Qel::Quarvo {

ExplosionController& ExplosionManager::ActivateController() {
  auto free = std::ranges::find(_controllers, false, &Entry::IsBusy);
  if (free == _controllers.end())
    free = _controllers.insert(free, {std::make_unique<ExplosionController>(_container), false});
  free->IsBusy = true;
  return *free->Controller;
}

void ExplosionManager::OnExploded(ExplosionController& controller) {
  const auto found =
      std::ranges::find_if(_controllers, [&](const Entry& entry) { return entry.Controller.get() == &controller; });
  if (found != _controllers.end()) found->IsBusy = false;
}

}  // namespace Qel::Quarvo
