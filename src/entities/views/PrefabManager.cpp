#include "entities/views/PrefabManager.h"

#include "core/DebugQel.h"
#include "core/RandomManager.h"
#include "engine/assets/Resources.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/BuildSettings.h"

namespace Qel::Quarvo {
namespace {

constexpr double RETRY_SECONDS = 10;

}  // namespace

PrefabManager::PrefabManager(IServiceLocator& container, bool dummy) : _container(&container), _dummy(dummy) {
  _subscriptions.Add<&PrefabManager::OnEjectedGame>(_container->EjectedGame, this);
  _load = Core::Task::Create(Load());
}

PrefabManager::~PrefabManager() { OnEjectedGame(); }

void PrefabManager::OnEjectedGame() {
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

  IAssetBundleManager* bundles = _container->AssetBundleManager();
  _entitiesAssetBundleLoaded = bundles && bundles->IsBundleLoaded(AssetBundleType::Entities);
  if (bundles && !_entitiesAssetBundleLoaded)
    _subscriptions.Add<&PrefabManager::InitPrefabsFromBundle>(bundles->BundleLoadingFinished, this);
  bool isReported = false;
  while (bundles && !_entitiesAssetBundleLoaded) {
    bundles->LoadBundle(AssetBundleType::Entities);
    _hasFailed = false;  // what is reported inside the call is of earlier requests
    while (!_entitiesAssetBundleLoaded && !_hasFailed) co_await Engine::NextFrame();
    if (_entitiesAssetBundleLoaded) break;
    if (!std::exchange(isReported, true)) Core::DebugQel::LogError("The bundle of entities can't be loaded");
    co_await Engine::Seconds(RETRY_SECONDS);
  }

  for (EntityId id : KitloCore::ValuesOf<EntityId>()) GetEntityPrefabs(id);
  for (const Engine::TemplatePtr& prefab : templates) {
    const std::optional<EntityId> id = KitloCore::FromName<EntityId>(prefab->Name());
    if (!id) continue;
    EntityPrefabs[*id] = prefab;
    try {
      InitEntityCache(*id, _dummy);
    } catch (const std::exception& error) {
      Core::DebugQel::LogError("Failed to InitEntityCache(): id=" + KitloCore::ToString(*id));
      Core::DebugQel::LogException(error);
    }
    co_await Engine::NextFrame();
  }
  LoadCompleted.Fire();
}

void PrefabManager::InitPrefabsFromBundle(const BundleRequest& bundleType, bool success) {
  const bool isOurs = bundleType->AssetBundleType == AssetBundleType::Entities;
  if (!success)
    _hasFailed |= isOurs || bundleType->AssetBundleType == AssetBundleType::Root;  // which knows all others
  else if (isOurs)
    _entitiesAssetBundleLoaded = true;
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
