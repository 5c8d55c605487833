/*
 * Shows one outlined box in the cursor layer, moved and coloured by Show with a material of its
 * own that OnCreate makes.
 */
#include "building/shapes/BuildCursor.h"

#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/Template.h"
#include "helpers/values/ShaderProperties.h"
#include "input/camera/CamType.h"
#include "render/objects/WorldObjects.h"

namespace Qel::Quarvo {

namespace {

constexpr Engine::Color MAY_BUILD{0.35f, 1, 0.3f, 0.95f}, MAY_NOT{1, 0.25f, 0.2f, 0.95f};

}  // namespace

// Returns an empty reference if there is no template, so the caller has to test it.
Engine::Ref<BuildCursor> BuildCursor::Make(const WorldObjects& objects) {
  Engine::RegisterComponent<BuildCursor>("BuildCursor");
  const Engine::TemplatePtr source = objects.Get(GameObject::BuildCursor);
  const Engine::Ref<BuildCursor> cursor =
      source ? Engine::Instantiate(*source)->Find<BuildCursor>(true) : Engine::Ref<BuildCursor>();
  if (cursor) cursor->SetEnabled(false);
  return cursor;
}

void BuildCursor::OnCreate() {
  Object().Layer = uint8_t(LayerType::Cursor);
  _material = Engine::Material::Create("Outline");
  // Slightly larger than a block, so its sides do not coincide with those of a block in the same
  // cell and flicker.
  Object().Add<Engine::MeshRenderer>(Engine::Mesh::Box(Engine::Vec3(1.03f)), std::vector{_material});
}

// Sets place and colour only. The cursor stays hidden until it is enabled.
void BuildCursor::Show(Vector3i position, bool canBuild) {
  Object().Pose.SetPosition({position.x, position.y, position.z});
  _material->Set(Constants::ColorPropId, canBuild ? MAY_BUILD : MAY_NOT);
}

}  // namespace Qel::Quarvo
