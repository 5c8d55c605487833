/*
 * Goes over the playing systems once a frame. Those in view are caught up and advanced, while the
 * others only have their time counted. Each visible pool writes its instances into a group shared
 * by systems with the same mesh, material and layer, so that they are drawn together; Finish then
 * shows or hides the groups and drops those long idle. Blockers report their hits last. The list
 * of systems is shared through the static Join and Leave, while groups and materials belong to one
 * stage.
 */
#include "engine/fx/ParticleStage.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "engine/fx/ParticlePool.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/DrawQueue.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"

namespace Qel::Engine {
namespace {

constexpr float LIGHT_PAUSE = 0.25f;  // seconds between two looks at the light of a place
constexpr int KEPT_FRAMES = 600;      // after so many frames without particles a draw entry is removed

std::vector<ParticleSystem*> playing;  // systems that play or have particles left; gaps are null
Delegate<Vec3, Vec2&> lightOfPlace;

// All particles that look alike, as one draw.
struct Group {
  MeshPtr Shape;
  MaterialPtr Surface;
  uint8_t Layer = 0;
  DrawRef Entry;
  Bounds Reach;
  int Idle = 0;
};

}  // namespace

struct ParticleStage::State {
  Qel::Engine::Random Random{7};
  std::vector<Group> Groups;
  MeshPtr Square;
  MaterialPtr Surfaces[3];                                      // by blend mode
  std::vector<std::pair<TexturePtr, MaterialPtr>> OwnLooks[3];  // of systems that bring a picture

  ~State() { Clear(); }

  void Clear() {
    // The entries go first, since the groups hold the references needed to remove them.
    for (const Group& group : Groups) DrawScene::Remove(group.Entry);
    Groups.clear();
    for (auto& looks : OwnLooks) looks.clear();
    for (MaterialPtr& surface : Surfaces) surface = nullptr;
    Square = nullptr;
  }

  MaterialPtr SurfaceOf(const ParticleSystem::Pool& pool) {
    // In the order of ParticleBlend, whose value is the index.
    constexpr const char* SHADERS[] = {"Particle", "ParticleClear", "ParticleAdd"};
    const size_t blend = size_t(pool.Look.Blend);
    if (pool.Picture) {
      // Systems with the same picture and blend mode have to get the same material, or they could
      // not share a group.
      for (const auto& [picture, material] : OwnLooks[blend])
        if (picture == pool.Picture) return material;
      MaterialPtr own = Material::Create(SHADERS[blend]);
      own->SetMainTexture(pool.Picture);
      return OwnLooks[blend].emplace_back(pool.Picture, own).second;
    }
    MaterialPtr& surface = Surfaces[blend];
    if (!surface) {
      surface = Material::Create(SHADERS[blend]);
      if (const auto sheet = Resources::Load<SpriteAtlas>("Art/Atlases/ParticlesAtlas"))
        surface->SetMainTexture(sheet->Picture());
    }
    return surface;
  }

  // The returned reference holds only until another group is added or removed, so it is to be used
  // at once.
  Group& GroupOf(const ParticleSystem::Pool& pool, uint8_t layer) {
    const bool isMesh = pool.Look.Render == ParticleRenderMode::Mesh;
    if (!isMesh && !Square) Square = Mesh::Quad();
    const MeshPtr& shape = isMesh ? pool.Shape : Square;
    const MaterialPtr surface = isMesh ? pool.Surface : SurfaceOf(pool);
    for (Group& group : Groups)
      if (group.Surface == surface && group.Shape == shape && group.Layer == layer) return group;
    const DrawRef entry = DrawScene::Add({.Shape = shape, .Materials = {surface}, .Layer = layer, .Visible = false});
    return Groups.emplace_back(Group{shape, surface, layer, entry, {}, 0});
  }

  void Draw(const ParticleSystem& system, const glm::dvec3& origin, const Bounds& reach) {
    const ParticleSystem::Pool& pool = *system._pool;
    if (pool.Look.Render == ParticleRenderMode::Mesh && (!pool.Shape || !pool.Surface)) return;
    Group& group = GroupOf(pool, system.Object().Layer);
    DrawEntry& entry = *drawQueue.Find(group.Entry);
    // The first system of the frame replaces the bounds of an earlier frame, and later ones widen
    // them. This has to come before Show, which fills the list that is checked here.
    entry.Instances.empty() ? void(group.Reach = reach) : group.Reach.Include(reach);
    pool.Show(origin, system.Pose(), entry.Instances);
  }

  void Finish(const glm::dvec3& origin) {
    for (Group& group : Groups) {
      DrawEntry& entry = *drawQueue.Find(group.Entry);
      const bool isUsed = !entry.Instances.empty();
      group.Idle = isUsed ? 0 : group.Idle + 1;
      DrawScene::SetVisible(group.Entry, isUsed);
      if (!isUsed) continue;
      entry.Origin = origin;
      // The instances count from origin, so their bounds have to as well.
      entry.InstanceBounds = {Vec3(glm::dvec3(group.Reach.Min) - origin), Vec3(glm::dvec3(group.Reach.Max) - origin)};
      drawQueue.RefreshPlace(group.Entry);
    }
    std::erase_if(Groups, [](const Group& group) {
      if (group.Idle < KEPT_FRAMES) return false;
      DrawScene::Remove(group.Entry);
      return true;
    });
  }
};

void ParticleSystem::SetLight(Delegate<Vec3, Vec2&> lightAt) { lightOfPlace = lightAt; }

ParticleStage::ParticleStage(FrameLoop& frames)
    : _state(std::make_unique<State>()),
      _hook(frames.AddHook(Step::Layout, Delegate<>::Bind<&ParticleStage::Step>(this))) {
  RegisterComponent<ParticleSystem>("ParticleSystem");
}

ParticleStage::~ParticleStage() = default;

void ParticleStage::Clear() { _state->Clear(); }

void ParticleStage::Join(ParticleSystem& system) {
  if (system._pool->IsListed) return;
  system._pool->IsListed = true;
  // The huge age makes the first drawing ask for the light at once.
  system._pool->LightAge = 1e9f;
  playing.push_back(&system);
}

void ParticleStage::Leave(ParticleSystem& system) {
  if (!system._pool->IsListed) return;
  system._pool->IsListed = false;
  // A gap is left instead of erasing, so that the list does not shift under a running Step, which
  // closes the gaps after its loop.
  std::ranges::replace(playing, &system, nullptr);
}

void ParticleStage::Step() {
  const float seconds = Time::Delta();
  const Ref<Camera> camera = Camera::Main();
  ViewVolume view;
  if (camera) view = ViewVolume::Of(camera->Projection() * camera->View(), camera->Pose().WorldOrigin(), 0);
  const Vec3 eyes(view.Eye);
  // Show writes float places relative to this point near the eyes, so they stay precise far out in
  // the world.
  const glm::dvec3 origin = glm::round(view.Eye);
  // Show appends, so the instances of the last frame have to go first.
  for (const Group& group : _state->Groups) drawQueue.Find(group.Entry)->Instances.clear();

  for (ParticleSystem*& system : playing) {
    if (!system) continue;
    ParticleSystem::Pool& pool = *system->_pool;
    const Transform& pose = system->Pose();
    const Vec3 at = pose.Position();
    const Bounds reach = pool.Reach(at);
    // Particles that another camera draws, such as those of the hand, are right before the eyes.
    const bool isSeen = camera && pool.IsShown && pool.Look.Render != ParticleRenderMode::None &&
                        (!(camera->LayerMask >> system->Object().Layer & 1) ||
                         (reach.SquaredDistance(eyes) < pool.Look.Far * pool.Look.Far && view.Sees(reach)));
    if (!isSeen) {
      pool.Count(seconds);
    } else {
      // Time missed off screen is replayed before the step of this frame.
      if (pool.Unseen > 0) pool.CatchUp(_state->Random, pose, system->Object().Name);
      pool.Advance(seconds, _state->Random, pose, system->Object().Name);
    }
    if (pool.IsOver()) {
      pool.Flying.clear();
      // Without this, Join would take the system for listed and a later Play would have no effect.
      pool.IsListed = false;
      system = nullptr;
      continue;
    }
    if (!isSeen || pool.Flying.empty()) continue;
    // The age adds up only in frames in which the system is drawn. A Glow of 1 or more never asks
    // for light.
    if ((pool.LightAge += seconds) > LIGHT_PAUSE && pool.Look.Glow < 1) {
      pool.LightAge = 0;
      lightOfPlace(at, pool.Light);
    }
    _state->Draw(*system, origin, reach);
  }
  std::erase(playing, nullptr);
  _state->Finish(origin);
  // Handlers run after the loop because one that plays a system adds to the list, which must not
  // move while it is being walked.
  BlockerField::Report();
}

}  // namespace Qel::Engine
