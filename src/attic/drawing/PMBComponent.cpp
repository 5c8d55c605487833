/*
 * Builds a mesh out of the pixels of a sprite and hands it, with a material, to the MeshRenderer
 * on the same object. GenerateMesh does all of this in one pass and reads the public fields at
 * that moment, so later changes to them show only after another call. A missing renderer or sprite
 * ends it before anything is changed.
 */
#include "attic/drawing/PMBComponent.h"

#include "core/DebugQel.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "items/PixelMeshBuilder.h"

namespace Qel::Quarvo {

void PMBComponent::GenerateMesh() {
  constexpr uint8_t ALPHA_THRESHOLD = 127;
  Engine::Ref<Engine::MeshRenderer> renderer = Object().Find<Engine::MeshRenderer>();
  if (!renderer) {
    Core::DebugQel::LogError("Pixel Mesh Builder.MeshRenderer component could not be found! Mesh will not be build!");
    return;
  }
  if (!Sprite || !Sprite->Sheet()) {
    Core::DebugQel::LogError("Pixel Mesh Builder. Source sprite is null! Mesh will not be build!");
    return;
  }
  PixelMeshBuilder builder(*Sprite->Sheet(), ALPHA_THRESHOLD);
  builder.Scale = Scale;
  // The sheet may hold more than this sprite, so only the sprite's own rectangle is built.
  builder.BuildMesh(Sprite->PixelRect());
  Engine::MeshPtr mesh;
  builder.ToMesh(mesh);
  renderer->SetMesh(mesh);

  Engine::MaterialPtr material = UseAutoMaterial ? GenerateMaterial(UseUnlit ? "" : Shader) : Material;
  if (UseAutoMaterial && !UseUnlit && Shader.empty()) {
    Core::DebugQel::LogWarning("Pixel Mesh Builder. Shader is set to null! Using default material!");
  }
  // Reached with null when UseAutoMaterial is off and Material was not set.
  if (!material) {
    Core::DebugQel::LogWarning("Pixel Mesh Builder. Material is set to null! Using default material!");
    material = GenerateMaterial("");
  }
  renderer->SetMaterials({material});
}

// An empty name selects "Plain". Sprite must be set, because its picture becomes the main texture.
Engine::MaterialPtr PMBComponent::GenerateMaterial(const std::string& shader) const {
  Engine::MaterialPtr material = Engine::Material::Create(shader.empty() ? "Plain" : shader);
  material->SetMainTexture(Sprite->Picture());
  return material;
}

}  // namespace Qel::Quarvo
