/*
 * Draws the active shadows that have a position as instances of a single quad. Switching a shadow
 * on or off only edits a shared list; the updater borrows the material from a sample object once,
 * then rebuilds the instances from that list at each layout step.
 */
#include "render/objects/Shadow.h"

#include <algorithm>

#include "engine/frame/FrameLoop.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "render/objects/WorldObjects.h"

namespace Qel::Quarvo {

using Engine::Vec3;

void Shadow::SetScale(float min, float max, bool child) {
  _min = min;
  _max = max;
  ApplyScale(child);
}

void Shadow::SetActive(bool on) {
  // A repeated call ends here, so a shadow is listed once at most.
  if (std::exchange(_isActive, on) == on) return;
  on ? ActiveItems.push_back(this) : void(std::erase(ActiveItems, this));
}

ShadowUpdater::ShadowUpdater(WorldObjects& objects, Engine::FrameLoop& frames) {
  const auto look = objects.Get(GameObject::Shadow);
  // Null before LoadGameObjects: then neither entry nor hook is made, and this updater draws
  // nothing.
  if (!look) return;
  const Engine::ObjectRef sample = Engine::Instantiate(*look);
  const Engine::Ref<Engine::MeshRenderer> renderer = sample->Find<Engine::MeshRenderer>();
  if (renderer)
    _entry =
        Engine::DrawScene::Add({.Shape = Engine::Mesh::Quad(), .Materials = {renderer->Material()}, .Visible = false});
  Engine::Destroy(sample);
  _hook = frames.AddHook(Engine::Step::Layout, Engine::Delegate<>::Bind<&ShadowUpdater::Draw>(this));
}

ShadowUpdater::~ShadowUpdater() { Engine::DrawScene::Remove(_entry); }

void ShadowUpdater::Draw() {
  _instances.clear();
  Vec3 origin(0);
  for (const Shadow* shadow : Shadow::ActiveItems) {
    const std::optional<Vec3> place = shadow->Position();
    if (!place) continue;
    // Instances are placed relative to the first one's rounded place, which keeps numbers near it
    // small: 1000.4 gives origin 1000 and offset 0.4.
    if (_instances.empty()) origin = glm::round(*place);
    // The square stands upright: its height becomes its depth.
    Engine::Mat4 pose(0);
    // With scale 0.5 the point (1, 1, 0) goes to (0.5, 0, 0.5).
    pose[0][0] = pose[1][2] = shadow->_scale;
    pose[2][1] = 1;
    pose[3] = Engine::Vec4(*place - origin, 1);
    _instances.push_back({.Pose = pose});
  }
  Engine::DrawScene::SetVisible(_entry, !_instances.empty());
  if (_instances.empty()) return;
  Engine::DrawScene::SetWorld(_entry, Engine::Pose(origin, Engine::NO_ROTATION));
  Engine::DrawScene::SetInstances(_entry, _instances);
}

}  // namespace Qel::Quarvo
