/*
 * Keeps entities and their views for reuse, in separate free lists for each kind. A kind must
 * first be entered by InitEntityCache, which PrefabManager reaches through a delegate when a
 * prefab is loaded; until then GetEntity and GetEntityGo answer null. Entities stay owned by
 * _entities for as long as the pools live, and the free lists only point to them. Views hang under
 * one container object in the scene.
 */
#include "entities/EntityPools.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "entities/EntityMakers.h"
#include "entities/ai/CreatureBrains.h"
#include "entities/lifecycle/EntityIds.h"
#include "entities/species/foes/Slime.h"
#include "entities/species/tame/Horse.h"
#include "entities/views/EntitiesContainer.h"
#include "entities/views/EquipedEntityGo.h"
#include "entities/views/PrefabManager.h"
#include "input/body/SpectatorGO.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"

namespace Qel::Quarvo {

using SpawnManagerExtentions::GetDefaultID;

EntityPools::EntityPools(IServiceLocator& container) : _container(container), _views(container) {
  Engine::RegisterComponent<EntityGo>("EntityGo");
  Engine::RegisterComponent<EquipedEntityGo>("EquipedEntityGO");
  Engine::RegisterComponent<SlimeGo>("SlimeGo");
  Engine::RegisterComponent<HorseGo>("HorseGo");
  Engine::RegisterComponent<SpectatorGO>("SpectatorGO");
  _entitiesContainer = Engine::SceneObject::Create("EntitiesContainer")->Add<EntitiesContainer>();
  PrefabManager::InitEntityCache = Engine::Delegate<EntityId, bool>::Bind<&EntityPools::OnPrefabLoaded>(this);
}

EntityPools::~EntityPools() {
  // The delegate is bound to this object, so it has to be emptied before the object goes.
  PrefabManager::InitEntityCache = {};
  if (_entitiesContainer) Engine::Destroy(_entitiesContainer->Container);
  _entities.clear();
  CreatureAction::ClearPool();
  CreatureBrains::GlobalHitEvent.Clear();
}

// Ids are reduced by GetDefaultID, here and where kinds are entered, so ids with the same default
// share one pool.
EntityPools::Kind* EntityPools::Find(EntityId id) {
  const auto found = _kinds.find(GetDefaultID(id));
  return found == _kinds.end() ? nullptr : &found->second;
}

void EntityPools::OnPrefabLoaded(EntityId id, bool dummy) {
  if (const auto* system = _container.EntityLifeCycleSystem(); system && !system->IsEntityAllowed(id)) return;
  PrefabManager& prefabs = *_container.PrefabManager();
  InitEntityCache(id, prefabs.EntityPrefabs[id], int(prefabs.GetEntityPrefabs(id).size()), dummy);
}

void EntityPools::InitEntityCache(EntityId id, std::shared_ptr<Engine::Template> view, int variants, bool dummy) {
  Kind& kind = _kinds[GetDefaultID(id)];
  kind.View = std::move(view);
  kind.IsDummy = dummy;
  // At least one list, even for 0 variants, because GetEntityGo and Put take a remainder by this
  // size.
  kind.FreeViews.resize(size_t(std::max(variants, 1)));
}

// Takes the entity put back last, or makes one if none is free. Null if the kind is not entered or
// MakeEntity makes nothing, as for Player.
Entity* EntityPools::GetEntity(EntityId id) {
  Kind* kind = Find(id);
  if (!kind) return nullptr;
  Entity* entity = nullptr;
  if (!kind->Free.empty()) {
    entity = kind->Free.back();
    kind->Free.pop_back();
  } else if (auto made = MakeEntity(_container, GetDefaultID(id), kind->IsDummy)) {
    entity = made.get();
    // The vector takes ownership; the raw pointer stays valid because only the unique_ptr moves.
    _entities.push_back(std::move(made));
  }
  if (entity) entity->OnGetFromPool();
  return entity;
}

void EntityPools::Put(Entity& entity) {
  Kind* kind = Find(entity.Id());
  // Runs even when the kind is unknown, so the entity is reset in either case.
  entity.OnPutToPool();
  if (kind)
    kind->Free.push_back(&entity);
  else
    Core::DebugQel::LogError("EntityId '" + KitloCore::ToString(entity.Id()) + "' is not initalized in pool manager!");
}

EntityGo* EntityPools::GetEntityGo(EntityId id, int variant) {
  Kind* kind = Find(id);
  if (!kind) {
    Core::DebugQel::LogError("GetEntityGo(): Entity with id " + KitloCore::ToString(id) + " isn't found in the pool");
    return nullptr;
  }
  // Brings any number into range: with 3 looks, -1 becomes 0 and 5 becomes 2.
  variant = std::max(variant, 0) % int(kind->FreeViews.size());
  auto& free = kind->FreeViews[size_t(variant)];
  while (!free.empty()) {
    const Engine::Ref<EntityGo> view = free.back();
    free.pop_back();
    // A pooled view may have been destroyed along with its scene object; such references read as
    // null and are dropped until a living one turns up.
    if (!view) continue;
    view->OnGetFromPool();
    return view.Get();
  }
  const Engine::ObjectRef parent = _entitiesContainer->Container;
  // Without a template the view is a bare object, which gets a plain EntityGo below.
  const Engine::ObjectRef object = kind->View
                                       ? Engine::Instantiate(*kind->View, parent)
                                       : Engine::SceneObject::Create("EntityGODummy" + KitloCore::ToString(id), parent);
  Engine::Ref<EntityGo> view = object->Find<EntityGo>();
  if (!view) view = object->Add<EntityGo>();
  // Once for each new view, whereas OnGetFromPool runs each time one is handed out.
  view->OnPoolInitialize(_container, GetDefaultID(id), variant);
  view->OnGetFromPool();
  return view.Get();
}

void EntityPools::Put(EntityGo& view) {
  Kind* kind = Find(view.Id());
  view.OnPutToPool();
  // The remainder keeps the index valid if the kind was entered again with fewer variants.
  if (kind) kind->FreeViews[size_t(view.PrefabVariant()) % kind->FreeViews.size()].push_back(&view);
}

}  // namespace Qel::Quarvo
