/*
 * Keeps one entry of DrawScene in step with a scene object. OnCreate adds the entry hidden,
 * OnEnable shows it and OnDestroy removes it, while the setters store a value here and pass it on.
 * Poses are pulled, not pushed: Follow compares the version of the pose with the one seen last and
 * copies the pose only when they differ. FollowAll does this for the enabled renderers.
 */
#include "engine/gfx/MeshRenderer.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/gfx/DrawQueue.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
namespace {

// Plain pointers: OnDisable has to run before a renderer dies, or FollowAll would follow a dead
// one.
std::vector<MeshRenderer*> renderers;  // active ones
const MaterialPtr NO_MATERIAL;

}  // namespace

MeshRenderer::MeshRenderer(MeshPtr mesh, std::vector<MaterialPtr> materials)
    : _mesh(std::move(mesh)), _materials(std::move(materials)) {}

void MeshRenderer::OnCreate() {
  _entry = DrawScene::Add({.Shape = _mesh, .Materials = _materials, .Visible = false});
  DrawScene::SetProperties(_entry, _block);
}

void MeshRenderer::OnEnable() {
  renderers.push_back(this);
  // Comes before the entry is shown, so that it does not appear at an old place.
  Follow();
  DrawScene::SetVisible(_entry, true);
}

void MeshRenderer::OnDisable() {
  std::erase(renderers, this);
  DrawScene::SetVisible(_entry, false);
}

void MeshRenderer::OnDestroy() { DrawScene::Remove(_entry); }

void MeshRenderer::FollowAll() {
  for (MeshRenderer* renderer : renderers) renderer->Follow();
}

void MeshRenderer::Follow() const {
  const Transform& pose = Pose();
  if (_layer != Object().Layer) DrawScene::SetLayer(_entry, _layer = Object().Layer);
  if (_poseVersion == pose.Version()) return;
  _poseVersion = pose.Version();
  DrawEntry* entry = drawQueue.Find(_entry);
  if (!entry) return;
  entry->Basis = pose.WorldBasis();
  entry->Origin = pose.WorldOrigin();
  // Scaling counts as turned too: the painter leaves out sides only for entries with the identity
  // basis.
  entry->IsTurned = entry->Basis != glm::mat3(1);
  drawQueue.RefreshPlace(_entry);
}

void MeshRenderer::SetMesh(MeshPtr mesh) {
  _mesh = std::move(mesh);
  DrawScene::SetMesh(_entry, _mesh);
}

void MeshRenderer::SetMaterials(std::vector<MaterialPtr> materials) {
  _materials = std::move(materials);
  DrawScene::SetMaterials(_entry, _materials);
}

void MeshRenderer::SetMaterial(int index, MaterialPtr material) {
  // Gaps are filled with the last material: [A] with index 2 becomes [A, A, new], while an empty
  // list is filled with the new one. The index must not be negative.
  while (static_cast<int>(_materials.size()) <= index)
    _materials.push_back(_materials.empty() ? material : _materials.back());
  _materials[index] = std::move(material);
  DrawScene::SetMaterials(_entry, _materials);
}

const MaterialPtr& MeshRenderer::Material(int index) const {
  if (_materials.empty()) return NO_MATERIAL;
  return _materials[std::clamp(index, 0, static_cast<int>(_materials.size()) - 1)];
}

void MeshRenderer::SetProperties(const PropertyBlock& block) {
  _block = block;
  DrawScene::SetProperties(_entry, block);
}

void MeshRenderer::SetTint(Rgba8 tint) {
  _block.Tint = tint;
  DrawScene::SetProperties(_entry, _block);
}

Bounds MeshRenderer::WorldBounds() const {
  // The object may have moved since the last FollowAll.
  Follow();
  return DrawScene::WorldBounds(_entry);
}

// `material` and `shader` each replace the whole list, so the later one wins. `shader` makes a new
// material for this renderer alone.
bool MeshRenderer::SetField(std::string_view name, std::string_view value) {
  if (name == "mesh") {
    SetMesh(Resources::Load<Engine::Mesh>(value));
  } else if (name == "material") {
    SetMaterials({Resources::Load<Engine::Material>(value)});
  } else if (name == "shader") {
    SetMaterials({Material::Create(value)});
  } else {
    return Component::SetField(name, value);
  }
  return true;
}

}  // namespace Qel::Engine
