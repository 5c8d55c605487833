/*
 * Hands out particle effects as handles and takes them back for reuse. Init takes a matching idle
 * effect from the pool or makes one from a template, and files it in _used and _all. Effects shown
 * at a place are also kept in _active under cell and type, while those on a body follow its view.
 * The world's tick counts their time down, and a finished effect returns to the pool, which makes
 * its handle stale. Block particles go to a controller of their own.
 */
#include "audio/particles/ParticleManager.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "audio/particles/BeaconParticle.h"
#include "audio/particles/ParticleLod.h"
#include "engine/assets/Resources.h"
#include "engine/scene/Template.h"
#include "entities/CreatureInfo.h"
#include "entities/Entity.h"

#include "entities/views/EntityGo.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "items/ItemSet.h"
#include "render/objects/WorldObjects.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/settings/IGameSettings.h"
#include "world/BlockHelper.h"
#include "world/IWorld.h"
#include "world/VoxelPtr.h"
#include "world/light/LightController.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr int EXPERIENCE = 18;  // the variant of a potion that is green and gold

std::string TemplateOf(ParticleType type, int decor) {
  // Potions share one template and are tinted in Make, except variant 18, which has a template of
  // its own and isn't tinted.
  return "Particles/" + ToString(type) + (type == ParticleType::Potion && decor == EXPERIENCE ? "Experience" : "");
}

Engine::Color ColorOf(int decor) {
  const Item* potion = ItemSet::GetItem(ItemId::Splash_Potion, uint8_t(decor));
  return potion ? Engine::Color(potion->ItemProperties.Potion.Color()) : Engine::WHITE;
}

}  // namespace

ParticleManager::ParticleManager(IServiceLocator& container) : _container(container) {
  Engine::RegisterComponent<ParticleLod>("ParticleLod");
  Engine::RegisterComponent<ParticlesSettingsGo>("ParticlesSettingsGo");
  Engine::RegisterComponent<BlockParticlesContainerBase>("BlockParticlesContainerBase");
  Engine::RegisterComponent<BlockParticlesContainerDig>("BlockParticlesContainerDig");
  _root = Engine::SceneObject::Create("ParticleManager");
  _blocks = std::make_unique<BlockParticlesController>(container, _root);
  Engine::ParticleSystem::SetLight(Engine::Delegate<Vec3, Vec2&>::Bind<&ParticleManager::LightAt>(this));
  _subscriptions.Add<&ParticleManager::OnTick>(container.VantorEvents()->OnTick, this);
  _subscriptions.Add<&ParticleManager::OnEjectedGame>(container.EjectedGame, this);
}

ParticleManager::~ParticleManager() {
  // The light delegate is set for the whole class ParticleSystem and points to this manager, so it
  // is cleared before the manager goes.
  Engine::ParticleSystem::SetLight({});
  if (_root) Engine::Destroy(_root);
}

void ParticleManager::OnEjectedGame() {
  for (const ParticleHandle handle : std::vector(_all))
    if (Quarvo::Particle* particle = Find(handle)) particle->Hide();
  _active.clear();
}

// The light for an effect. In a solid cell, such as that of a furnace, it is that of the brightest cell around.
void ParticleManager::LightAt(Vec3 place, Vec2& light) {
  IWorld* world = _container.World();
  if (!world) return;
  const VoxelPtr middle(*world, RoundToV3i(place));
  if (!middle.HasValue()) return;
  const auto look = [&](const VoxelPtr& cell) {
    if (!cell.HasValue()) return;
    const Engine::Vec4 there = LightController::GetLightIntensity(cell).InShaders();
    // The maximum is taken for each component: (0.2, 0.9) and (0.7, 0.1) give (0.7, 0.9). That is
    // why the light is set to 0 first; the caller's old value would act as a lower limit.
    light = glm::max(light, Vec2(there.x, there.y));
  };
  light = Vec2(0);
  look(middle);
  if (middle.IsCollider())
    for (const Vector3i step : Vector3i::Directions6) look(middle.GetToDirection(step));
}

// --- Effects by handle

Quarvo::Particle* ParticleManager::Find(ParticleHandle handle) {
  // The generation tells an old handle from a new use of the same slot, so a stale handle gives
  // null, and callers take that as nothing to do.
  Use* use = _used.Find({handle.Index, handle.Generation});
  return use ? use->Effect.get() : nullptr;
}
const Quarvo::Particle* ParticleManager::Find(ParticleHandle handle) const {
  return const_cast<ParticleManager*>(this)->Find(handle);
}

// Returns null when the template is missing or holds no particle system; Init then gives an empty
// handle.
std::unique_ptr<Quarvo::Particle> ParticleManager::Make(ParticleType type, int decor) {
  const auto source = Engine::Resources::Load<Engine::Template>(TemplateOf(type, decor));
  if (!source) return nullptr;
  const Engine::ObjectRef object = Engine::Instantiate(*source, _root, {.Name = source->Name()});
  const Engine::Ref<ParticlesSettingsGo> settings = object->Find<ParticlesSettingsGo>(true);
  auto system = settings ? settings->MainParticleSystem() : object->Find<Engine::ParticleSystem>(true);
  if (!system) return nullptr;
  ++_made;
  // The tint is set once here, because the pool hands an effect out again only for the same type
  // and variant.
  if (type == ParticleType::Potion && decor != EXPERIENCE) system->SetStartColor(ColorOf(decor));
  // ShowBeaconBeam casts to BeaconParticle without a check and relies on this choice.
  if (type == ParticleType::BeaconBeam) return std::make_unique<BeaconParticle>(object, system, type, decor);
  return std::make_unique<Quarvo::Particle>(object, system, type, decor);
}

ParticleHandle ParticleManager::Init(ParticleType type, int decor) {
  const auto idle = std::ranges::find_if(
      _pool, [&](const auto& particle) { return particle->ParticleType == type && particle->Decor == decor; });
  std::unique_ptr<Quarvo::Particle> particle;
  if (idle != _pool.end()) {
    particle = std::move(*idle);
    _pool.erase(idle);
  } else {
    particle = Make(type, decor);
    if (!particle) return {};
    // Bound only when the effect is made: one from the pool still has this handler, and a second
    // would handle each finish twice.
    particle->PlayFinished.Add(Engine::Delegate<Quarvo::Particle&>::Bind<&ParticleManager::OnPlayFinished>(this));
  }
  // Clears what the last use left. Old Countdowns would shorten the next timed use, and an old
  // IsKeyed would make OnPlayFinished look for the effect in _active.
  particle->IsActive = particle->IsKeyed = particle->IsAttached = false;
  particle->Duration = 0;
  particle->Countdowns = 0;
  particle->Object->SetActive(true);
  // The reference is taken before the move and stays valid, as only the pointer moves into the
  // slot. The handle is stored in the effect too, where OnPlayFinished reads it.
  Quarvo::Particle& effect = *particle;
  return effect.Handle = _all.emplace_back(Public(_used.Add({std::move(particle)})));
}

// Ends a use: the slot is freed, so the handle and its copies go stale and a second call does
// nothing. _active isn't touched here, so an effect found by its place must leave through
// RemoveParticleFromActive, or its cell would keep a stale handle.
void ParticleManager::PutToParticlesPool(ParticleHandle handle) {
  Use* use = _used.Find({handle.Index, handle.Generation});
  if (!use) return;
  std::unique_ptr<Quarvo::Particle> particle = std::move(use->Effect);
  _used.Remove({handle.Index, handle.Generation});
  std::erase(_all, handle);
  // The effect can't be reused without its object, so it is no longer counted, and the unique_ptr
  // deletes it on return.
  if (!particle->Object) {  // destroyed together with the body's view to which it was attached
    --_made;
    return;
  }
  if (particle->IsActive) particle->Hide();
  // Back under _root, the idle effect no longer depends on the life of its last parent, and it
  // gets the root's layer again.
  if (particle->Object->Parent() != _root) {
    particle->Object->SetParent(_root, false);
    Engine::SetLayer(particle->Object, _root->Layer, true);
  }
  _pool.push_back(std::move(particle));
}

bool ParticleManager::IsActive(ParticleHandle handle) const {
  const Quarvo::Particle* particle = Find(handle);
  return particle && particle->IsActive;
}

// An effect on a body ends its use here, and its handle goes stale. The others keep theirs and can
// be played again with Show.
void ParticleManager::Hide(ParticleHandle handle) {
  Quarvo::Particle* particle = Find(handle);
  if (!particle) return;
  particle->Hide();
  if (particle->IsAttached) PutToParticlesPool(handle);
}

void ParticleManager::SetParent(ParticleHandle handle, Engine::ObjectRef parent, Vec3 offset) {
  if (Quarvo::Particle* particle = Find(handle)) particle->SetParent(parent, offset);
}

void ParticleManager::Show(ParticleHandle handle) {
  if (Quarvo::Particle* particle = Find(handle)) particle->Show();
}

// --- Effects at a place

bool ParticleManager::IsSlowDevice() const {
  return _container.GameSettings()->GetPerformance() < DevicePerformance::Medium;
}
bool ParticleManager::IsSpectatorOnSlowDevice() const { return IsSlowDevice() && RulesOf(_container).SparesParticles; }

// Keeps one effect for each cell and type. If one is there, even one hidden by HideParticle, it is
// returned and decor isn't looked at.
ParticleHandle ParticleManager::InitAndPlaceParticles(ParticleType type, Vector3i worldPos, int decor) {
  const ParticleKeyId key{worldPos, type};
  if (const auto known = _active.find(key); known != _active.end()) return known->second;
  const ParticleHandle handle = Init(type, decor);
  if (Quarvo::Particle* particle = Find(handle)) {
    particle->IsKeyed = true;
    particle->WorldPos = worldPos;
    _active.emplace(key, handle);
  }
  return handle;
}

ParticleHandle ParticleManager::ShowParticles(Vec3 position, ParticleType type, const Options& options) {
  if (IsSpectatorOnSlowDevice()) return {};
  // The cell comes from the position without the offset, so a caller can hide or remove the effect
  // by that cell wherever it is drawn.
  const Vector3i key = RoundToV3i(position);
  const ParticleHandle handle = InitAndPlaceParticles(type, key, options.Decor);
  if (Quarvo::Particle* particle = Find(handle))
    particle->StartParticle(key, position + options.Offset, options.Duration, options.StartColor);
  return handle;
}

// Only hides: the entry stays in _active, and showing the same type in that cell again plays the
// same object. RemoveParticleFromActive gives it up for use elsewhere.
void ParticleManager::HideParticle(Vector3i worldPos, ParticleType type) {
  if (const auto known = _active.find({worldPos, type}); known != _active.end())
    if (Quarvo::Particle* particle = Find(known->second)) particle->Hide();
}

void ParticleManager::RemoveParticleFromActive(Vector3i worldPos, ParticleType type) {
  const auto known = _active.find({worldPos, type});
  if (known == _active.end()) return;
  const ParticleHandle handle = known->second;
  _active.erase(known);
  if (Quarvo::Particle* particle = Find(handle)) particle->Hide();
  PutToParticlesPool(handle);
}

void ParticleManager::OnTick(int64_t tick) {
  // Runs backwards because an effect that ends is taken out of _all, and what then moves up has
  // been visited already. The check of i covers handlers that remove several at once.
  for (size_t i = _all.size(); i-- > 0;) {
    if (i >= _all.size()) continue;
    const ParticleHandle handle = _all[i];
    // Not null here, since _all and _used gain and lose an effect together.
    Quarvo::Particle* particle = Find(handle);
    // An effect on a body ends when the body's view is hidden or destroyed, because the view may be used for another
    // body.
    const bool isOrphan = particle->IsAttached && (!particle->Object || !particle->Object->IsActiveInTree());
    isOrphan ? PutToParticlesPool(handle) : particle->OnTick(tick);
  }
}

void ParticleManager::OnPlayFinished(Quarvo::Particle& particle) {
  // An effect found by its place must leave _active as well as go back to the pool.
  if (particle.IsKeyed)
    RemoveParticleFromActive(particle.WorldPos, particle.ParticleType);
  else
    PutToParticlesPool(particle.Handle);
}

// --- Effects on a body

Vec3 ParticleManager::GetParticleOffset(const Entity& entity, ParticleType type) {
  if (type == ParticleType::BubblesSplash) return {0, 0.5f, 0};
  return type == ParticleType::Love ? ToV3(entity.Info().HPLoveHearts) : Vec3(0);
}

// Not kept by place, so each call starts another effect, even of the same type on the same body.
// With a duration of 0 it lasts until it is hidden or returned, or the view goes.
ParticleHandle ParticleManager::ShowParticles(Entity& entity, ParticleType type, std::string_view name,
                                              float duration) {
  if (IsSpectatorOnSlowDevice() || !entity.View()) return {};
  const ParticleHandle handle = Init(type, 0);
  if (Quarvo::Particle* particle = Find(handle)) {
    particle->IsAttached = true;
    particle->SetParent(Engine::ObjectRef(&entity.View()->Object()), GetParticleOffset(entity, type), name);
    particle->StartParticle(duration);
  }
  return handle;
}

// --- Single kinds of effects

ParticleHandle ParticleManager::ShowForDuration(Vec3 p, ParticleType type, std::optional<Engine::Color> color) {
  if (IsSpectatorOnSlowDevice()) return {};
  const ParticleHandle handle = InitAndPlaceParticles(type, RoundToV3i(p), 0);
  if (Quarvo::Particle* particle = Find(handle))
    particle->StartParticle(RoundToV3i(p), p, particle->ParticleSystem->Duration(), color);
  return handle;
}

void ParticleManager::ShowFireworks(Vec3 p, Engine::Color color) { ShowForDuration(p, ParticleType::Fireworks, color); }
void ParticleManager::ShowSnowballHit(Vec3 p) { ShowForDuration(p, ParticleType::SnowballHit, {}); }
void ParticleManager::ShowEggHit(Vec3 p) { ShowForDuration(p, ParticleType::EggHit, {}); }

void ParticleManager::ShowPlayerDeath(Vec3 p, const PlayerDeathParams& params) {
  if (IsSpectatorOnSlowDevice()) return;
  const ParticleType type = params.IsInWater ? ParticleType::PlayerDeathInWater : ParticleType::PlayerDeath;
  Quarvo::Particle* particle = Find(InitAndPlaceParticles(type, RoundToV3i(p), 0));
  if (!particle) return;
  // Set on each use, because the effect may come from the pool with the other picture.
  particle->ParticleSystem->SetPicture(_container.WorldObjects()->GetPlayerDeathTexture(params.IsGirl));
  particle->StartParticle(RoundToV3i(p), p, params.Duration, {});
}

void ParticleManager::ShowBurningFurnace(Vector3i worldPos, Direction face) {
  if (IsSlowDevice()) return;
  // For a face with the vector (1, 0, 0), a furnace at (3, 4, 5) burns at (3.5, 4, 5) but is kept
  // under (3, 4, 5).
  ShowParticles(ToV3(worldPos), ParticleType::BurningFurnace,
                {.Offset = ToV3(BlockHelper::GetVectorFromDirection(face)) * 0.5f});
}

void ParticleManager::ShowEnchantmentTableEffect(Vector3i worldPos) {
  if (!IsSlowDevice()) ShowParticles(ToV3(worldPos), ParticleType::EnchantmentTable, {.Offset = {0, 1, 0}});
}

void ParticleManager::ShowTorchEffect(Vector3i worldPos, ItemId torch, Vec3 correction) {
  if (torch == ItemId::Redstone_Torch_inactive) return RemoveTorchEffect(worldPos);
  ShowParticles(ToV3(worldPos), torch == ItemId::Torch ? ParticleType::Torch : ParticleType::TorchElectrium,
                {.Offset = correction});
}

ParticleHandle ParticleManager::ShowSignalSmoke(Vec3 p, float height) {
  const ParticleHandle smoke = ShowParticles(p, ParticleType::SignalSmoke, {});
  SetSmokeHeight(smoke, height);
  return smoke;
}

void ParticleManager::SetSmokeHeight(ParticleHandle smoke, float height) {
  if (Quarvo::Particle* particle = Find(smoke)) particle->ParticleSystem->SetStartLifetime(height);  // a block a second
}

void ParticleManager::ShowBeaconBeam(Vector3i worldPos, const BeaconExtraParams& beams) {
  if (IsSpectatorOnSlowDevice()) return;
  auto* particle = static_cast<BeaconParticle*>(Find(InitAndPlaceParticles(ParticleType::BeaconBeam, worldPos, 0)));
  if (!particle) return;
  particle->InitExtra(beams, *this);
  particle->StartParticle(worldPos, ToV3(worldPos), 0, {});
  // The first beam belongs to this effect. With three beams the other two get effects at their own
  // StartPos; each is passed a list of one, for which this loop doesn't run, so the recursion ends
  // there.
  for (size_t i = 1; i < beams.BeamDatas.size(); ++i)
    ShowBeaconBeam(beams.BeamDatas[i].StartPos, {.BeamDatas = {beams.BeamDatas[i]}});
}

// --- Particles of blocks

void ParticleManager::ShowBlockDigParticles(Vector3i worldPos, BlockData block, bool withSizeReducerAnimation) {
  _blocks->PlayDig(worldPos, block, withSizeReducerAnimation);
}
void ParticleManager::ShowBlockHitParticles(Vector3i worldPos, BlockData block) { _blocks->PlayHit(worldPos, block); }
void ParticleManager::StopShowingBlockHitParticles(Vector3i worldPos) { _blocks->StopHit(worldPos); }
void ParticleManager::ShowBlockPutParticles(Vector3i worldPos, BlockData block) { _blocks->PlayPut(worldPos, block); }

}  // namespace Qel::Quarvo
