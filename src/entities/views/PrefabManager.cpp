/*
 * Loads the templates of the mobs, looks up their variants in the bundle and has the pools made,
 * in a routine that the constructor starts. GetEntityPrefabs fills the list of a kind at the first
 * request and keeps it. When the game is ejected, or at destruction, the load is disposed and the
 * lists are dropped.
 */
#include "entities/views/PrefabManager.h"

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "shell/BundleLoading.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/BuildSettings.h"

namespace Qel::Quarvo {

PrefabManager::PrefabManager(IServiceLocator& container, bool dummy) : _container(&container), _dummy(dummy) {
  _subscriptions.Add<&PrefabManager::OnEjectedGame>(_container->EjectedGame, this);
  _load = Core::Task::Create(Load());
}

PrefabManager::~PrefabManager() { OnEjectedGame(); }

void PrefabManager::OnEjectedGame() {
  // The null container marks that this has run, so the destructor can call it again after the
  // signal.
  if (!_container) return;
  _load->Dispose();
  _entitiesPrefabs.clear();
  _subscriptions.Clear();
  LoadCompleted.Clear();
  _container = nullptr;
}

Engine::Routine PrefabManager::Load() {
  const Templates templates = Engine::Resources::LoadAll<Engine::Template>("Mobs");
  co_await Engine::NextFrame();

  if (IAssetBundleManager* bundles = _container->AssetBundleManager())
    co_await LoadBundle(bundles, AssetBundleType::Entities);

  // An empty list is kept like a full one and would never be looked up again, so the early ones
  // must go.
  _entitiesPrefabs.clear();  // whoever has asked before the bundle was there has found nothing
  for (EntityId id : KitloCore::ValuesOf<EntityId>()) GetEntityPrefabs(id);
  for (const Engine::TemplatePtr& prefab : templates) {
    const std::optional<EntityId> id = KitloCore::FromName<EntityId>(prefab->Name());
    if (!id) continue;
    EntityPrefabs[*id] = prefab;
    // Caught for each kind, so that one failure does not keep the others from their pools or
    // LoadCompleted from firing.
    try {
      InitEntityCache(*id, _dummy);
    } catch (const std::exception& error) {
      Core::DebugQel::LogError("Failed to InitEntityCache(): id=" + KitloCore::ToString(*id));
      Core::DebugQel::LogException(error);
    }
  }
  LoadCompleted.Fire();
}

const PrefabManager::Templates& PrefabManager::GetEntityPrefabs(EntityId id) {
  const auto [entry, isNew] = _entitiesPrefabs.try_emplace(id);
  Templates& templates = entry->second;
  IAssetBundleManager* bundles = _container->AssetBundleManager();
  if (!isNew || id == EntityId::Elephant || !bundles) return templates;
  const std::string kind = KitloCore::ToString(id);
  for (CloneKind clone : Clones::MobVariants)
    for (CloneKind edition : {clone, CloneKind::Sorvel}) {
      const std::string path = "Entities/" + kind + "/" + KitloCore::ToString(edition) + kind;
      if (auto found = bundles->GetAssetFromBundle<Engine::Template>(AssetBundleType::Entities, path)) {
        templates.push_back(std::move(found));
        break;
      }
    }
  return templates;
}

int RandomVariant(EntityId id, const IServiceLocator& container) {
  PrefabManager* looks = container.PrefabManager();
  return looks ? Core::RandomManager::Next(int(looks->GetEntityPrefabs(id).size())) : 0;
}

}  // namespace Qel::Quarvo
