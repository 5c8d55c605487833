// Makes entities and their views, and keeps those that are not used for the next ones. It owns all of them for as long
// as the world is played. Main thread.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/scene/Ref.h"
#include "entities/views/EntityGOUpdater.h"
#include "kitlo/enums/EntityId.h"

namespace Qel::Engine {
class Template;
}

namespace Qel::Quarvo {

class Entity;
class EntitiesContainer;
class EntityGo;
class IServiceLocator;

class EntityPools {
 public:
  explicit EntityPools(IServiceLocator& container);
  ~EntityPools();
  EntityPools(const EntityPools&) = delete;

  // The kind may be used from now on. `view`: what its views are made from; null: they stay empty. `dummy`: another
  // device drives its entities.
  void InitEntityCache(KitloCore::EntityId id, std::shared_ptr<Engine::Template> view, int variants, bool dummy);

  Entity* GetEntity(KitloCore::EntityId id);  // null: an unknown kind
  void Put(Entity& entity);
  EntityGo* GetEntityGo(KitloCore::EntityId id, int variant);  // null: an unknown kind; variants wrap around
  void Put(EntityGo& view);

 private:
  struct Kind {
    std::shared_ptr<Engine::Template> View;
    bool IsDummy = false;
    std::vector<Entity*> Free;
    std::vector<std::vector<Engine::Ref<EntityGo>>> FreeViews;  // by variant
  };
  Kind* Find(KitloCore::EntityId id);
  void OnPrefabLoaded(KitloCore::EntityId id, bool dummy);

  IServiceLocator& _container;
  std::map<KitloCore::EntityId, Kind> _kinds;
  std::vector<std::unique_ptr<Entity>> _entities;
  EntityGOUpdater _views;
  Engine::Ref<EntitiesContainer> _entitiesContainer;
};

}  // namespace Qel::Quarvo
