/*
 * Puts a dark copy of one block at its place in the world and keeps the camera in first person
 * while that copy is active. ShowBlock makes the scene object on first use and refills its mesh at
 * each new showing or position. HideBlock only deactivates the object, so it can be used again
 * until the destructor destroys it.
 */
#include "player/SuffocationVisualizer.h"

#include <algorithm>
#include <vector>

#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/Conversions.h"
#include "input/camera/CameraController.h"
#include "render/mesh/MeshBuilder.h"
#include "render/mesh/MeshViews.h"
#include "render/objects/SubmeshIDCategories.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

constexpr Engine::Color DARK{0.3f, 0.3f, 0.3f, 1};

// Makes the mesh of the block, a little smaller than its cell. The block's materials show both sides of a face.
void GenerateBlock(BlockData block, const WorldObjects& objects, Engine::MeshRenderer& view) {
  constexpr float SIZE = 0.99f;
  Native::MeshBuffers mesh;
  MeshBuilder::CreateMesh({&block, 1}, Vector3i(1, 1, 1), mesh);
  // Centres the mesh on its origin: a corner at 0 goes to -0.495, one at 1 to 0.495.
  for (Native::MeshPosition& p : mesh.Positions) p = {(p.X - 0.5f) * SIZE, (p.Y - 0.5f) * SIZE, (p.Z - 0.5f) * SIZE};
  for (Native::MeshColor& color : mesh.Colors) color = {color.R, std::max(color.G, color.B), 0, 255};  // always lit
  std::vector<Engine::MaterialPtr> materials;
  for (size_t i = 0; i < mesh.Indices.size(); ++i) {
    if (mesh.Indices[i].empty()) continue;
    const auto& greedy = SubmeshIDCategories::GreedyMeshing;
    const bool isGreedy = std::ranges::find(greedy, SubmeshID(i)) != greedy.end();
    // The dark colour goes on a copy, because the world draws its chunklets with the original.
    materials.push_back(
        objects.ChunkletMaterial(int(isGreedy ? SubmeshID::GreedyCutout : SubmeshID::Cutout), true)->Copy());
    materials.back()->SetMainColor(DARK);
  }
  view.SetMesh(Engine::Mesh::Create(ViewOf(mesh)));
  view.SetMaterials(materials);
}

}  // namespace

SuffocationVisualizer::~SuffocationVisualizer() {
  if (_object) Engine::Destroy(_object);
}

void SuffocationVisualizer::ShowBlock(BlockData block, Vector3i position, CameraController& camera) {
  // A hidden object is inactive, so the same position is built afresh after HideBlock.
  if (_object && _object->IsActive() && position == _position) return;
  // Leaves before anything has changed, the camera included, so a later call can try again.
  if (!_container.WorldObjects()->BlockTextureMaterialsCurrent()) return;
  if (!_object) {
    _object = Engine::SceneObject::Create("SuffocationVisualizer");
    _object->Add<Engine::MeshRenderer>(nullptr, std::vector<Engine::MaterialPtr>());
  }
  _position = position;
  GenerateBlock(block, *_container.WorldObjects(), *_object->Find<Engine::MeshRenderer>(true));
  _object->Pose.SetPosition(ToV3(position));
  _object->SetActive(true);
  camera.ForceFirstPerson(true);
}

void SuffocationVisualizer::HideBlock(CameraController& camera) {
  // Frees the camera only if ShowBlock has bound it.
  if (!_object || !_object->IsActive()) return;
  _object->SetActive(false);
  camera.ForceFirstPerson(false);
}

}  // namespace Qel::Quarvo
