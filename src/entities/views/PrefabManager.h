// The templates from which entities get their views: one for each kind, and its looks from the bundle of entities. They
// are loaded over some frames after a world has been entered; whoever spawns waits for LoadCompleted. Main thread.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "core/signals/Signal.h"
#include "core/signals/Subscriptions.h"
#include "core/tasks/Task.h"
#include "engine/scene/Template.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Quarvo {

class IServiceLocator;

class PrefabManager {
 public:
  using Templates = std::vector<Engine::TemplatePtr>;

  PrefabManager(IServiceLocator& container, bool dummy);  // dummy: another device drives the entities of this world
  ~PrefabManager();
  PrefabManager(const PrefabManager&) = delete;

  std::map<EntityId, Engine::TemplatePtr> EntityPrefabs;  // of each kind; its name is that of the kind
  const Templates& GetEntityPrefabs(EntityId id);         // its variants; none: the view shows only its template
  Core::BufferedSignal LoadCompleted{512};

  // Makes the pools of a kind, which are empty at first: all kinds take 0.03 ms. Set by who keeps them.
  static inline Engine::Delegate<EntityId, bool> InitEntityCache;

 private:
  Engine::Routine Load();
  void OnEjectedGame();

  IServiceLocator* _container;
  const bool _dummy;
  std::map<EntityId, Templates> _entitiesPrefabs;
  std::shared_ptr<Core::Task> _load;
  Core::Subscriptions _subscriptions;
};

// The number of a random look of that kind; 0 where it has none.
int RandomVariant(EntityId id, const IServiceLocator& container);

}  // namespace Qel::Quarvo
