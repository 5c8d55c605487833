#include "player/SuffocationVisualizer.h"

#include <vector>

#include "blocks/Tile.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "helpers/values/DirectionExtension.h"
#include "input/camera/CameraController.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

namespace {

constexpr Engine::Color DARK{0.3f, 0.3f, 0.3f, 1};

// A box that is seen from inside, each face with the picture that the block has there.
Engine::MeshPtr InsideOf(BlockData block) {
  constexpr float SIZE = 0.99f, TILE = 1 / 32.0f;  // just within the block's own faces; of the atlas
  std::vector<Engine::Vec3> corners;
  std::vector<Engine::Vec2> uvs;
  std::vector<uint32_t> indices;
  for (Direction side : All6) {
    const Vector3i out = ToV3i(side);
    const Vector3i up = out.y ? Vector3i(0, 0, 1) : Vector3i(0, 1, 0), right = Cross(up, out);
    const Tile tile = block.TexturePosition(side, block.FaceDirection(), block.AdditionalData());
    const auto first = uint32_t(corners.size());
    for (const Engine::Vec2 at : {Engine::Vec2(0, 0), {0, 1}, {1, 1}, {1, 0}}) {
      const float x = at.x * 2 - 1, y = at.y * 2 - 1;
      corners.push_back(Engine::Vec3(float(out.x) + float(right.x) * x + float(up.x) * y,
                                     float(out.y) + float(right.y) * x + float(up.y) * y,
                                     float(out.z) + float(right.z) * x + float(up.z) * y) *
                        (SIZE / 2));
      uvs.push_back((Engine::Vec2(tile.X, tile.Y) + at) * TILE);
    }
    for (uint32_t i : {0, 1, 2, 0, 2, 3, 0, 2, 1, 0, 3, 2}) indices.push_back(first + i);  // from either side
  }
  Engine::MeshView view{.Positions = corners, .Uvs = uvs};
  view.Submeshes[0] = indices;
  return Engine::Mesh::Create(view);
}

}  // namespace

SuffocationVisualizer::~SuffocationVisualizer() {
  if (_object) Engine::Destroy(_object);
}

void SuffocationVisualizer::ShowBlock(BlockData block, Vector3i position, CameraController& camera) {
  if (_object && _object->IsActive() && position == _position) return;
  if (!_container.WorldObjects()->BlockTextureMaterialsCurrent()) return;
  if (!_object) {
    _object = Engine::SceneObject::Create("SuffocationVisualizer");
    const Engine::MaterialPtr material = Engine::Material::Create("Plain");
    material->SetMainColor(DARK);
    material->SetMainTexture(_container.WorldObjects()->BlockTextureMaterialsCurrent()->BlockTexture);
    _object->Add<Engine::MeshRenderer>(nullptr, std::vector{material});
  }
  _position = position;
  _object->Find<Engine::MeshRenderer>(true)->SetMesh(InsideOf(block));
  _object->Pose.SetPosition({position.x, position.y, position.z});
  _object->SetActive(true);
  camera.ForceFirstPerson(true);
}

void SuffocationVisualizer::HideBlock(CameraController& camera) {
  if (!_object || !_object->IsActive()) return;
  _object->SetActive(false);
  camera.ForceFirstPerson(false);
}

}  // namespace Qel::Quarvo
