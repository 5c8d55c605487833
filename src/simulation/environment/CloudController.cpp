/*
 * Draws a drifting layer of clouds around the player from a repeating picture. Follow() runs each
 * frame: it advances the drift, asks for a new mesh when another cell of the picture is reached,
 * and places the mesh that is there. Building is a job whose result is taken over in a second
 * step, and until then the old mesh goes on being shown. Rain and brightness touch only the
 * colour.
 */
#include "simulation/environment/CloudController.h"

#include <algorithm>
#include <cmath>

#include "core/jobs/ThreadProcessor.h"
#include "engine/assets/Resources.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Sprite.h"
#include "items/PixelMeshBuilder.h"

namespace Qel::Quarvo {

using Engine::Vec3;
namespace DrawScene = Engine::DrawScene;

namespace {

constexpr float THICKNESS = 4;
// The picture of the clouds: a pixel for each piece. Beyond its edges the sky repeats.
Engine::Bitmap LoadCloudsMap() {
  const Engine::SpritePtr map = Engine::Resources::Load<Engine::Sprite>("Art/Ulbran/Clouds");
  const Engine::Bitmap pixels = map->Pixels();
  // A picture without pixels is replaced by a single transparent one, so the builder has at least
  // one pixel to repeat.
  return pixels.Width() > 0 ? pixels : Engine::Bitmap(1, 1, {0, 0, 0, 0});
}

}  // namespace

// Held by shared pointer because the job keeps its own reference and may still be building when
// the controller is gone.
struct CloudController::Builder {
  PixelMeshBuilder Pixels{LoadCloudsMap(), 127};
};

CloudController::CloudController()
    : _builder(std::make_shared<Builder>()),
      _mesh(Engine::Mesh::Create()),
      _material(Engine::Material::Create("Clouds")) {
  _builder->Pixels.Scale = {CloudPixelSize, CloudPixelSize, THICKNESS};
  _builder->Pixels.ReuseVertices = false;
  _builder->Pixels.GenerateUV = false;
  _material->Set(Engine::Property("_FogScale"), 0.5f);
  _depth = DrawScene::Add({.Shape = _mesh, .Materials = {Engine::Material::Create("CloudsDepth")}});
  _entry = DrawScene::Add({.Shape = _mesh, .Materials = {_material}});
  UpdateColor();
}

CloudController::~CloudController() {
  // The finishing step of the job uses this object and its mesh, so it is cancelled before
  // anything else is taken down.
  _job.Cancel();
  DrawScene::Remove(_depth);
  DrawScene::Remove(_entry);
}

void CloudController::UpdateCloudsParams(int renderDistance) {
  // The view reaches 16 blocks per unit to both sides, so 8 gives 256 blocks; rounding up leaves
  // no gap at the edge.
  _mapSize = int(std::ceil(float(renderDistance * 2 * 16) / CloudPixelSize));
  _hasMesh = false;
}

void CloudController::Follow(Vec3 player) {
  if (!_enabled) return;
  _cloudsOffsetX += Speed * Engine::Time::Delta();
  const float x = (_cloudsOffsetX + player.x) / CloudPixelSize, z = player.z / CloudPixelSize;
  const Vector2i cell(Engine::FloorToInt(x), Engine::FloorToInt(z));
  // Only one job at a time, since all of them write to the same builder. A cell passed meanwhile
  // is noticed on a later frame.
  if ((!_hasMesh || cell != _curCloudMapPos) && _canMeshRebuild) RebuildCloudsMesh(cell);

  // The player's position cancels out: x comes to _curCloudMapPos.x * CloudPixelSize -
  // _cloudsOffsetX. So the clouds stand still in the world but for the drift, and an older mesh
  // still lies in its right place.
  const Vec3 place(player.x - (x - float(_curCloudMapPos.x)) * CloudPixelSize, CloudsHeight,
                   player.z - (z - float(_curCloudMapPos.z)) * CloudPixelSize);
  const Engine::Mat4 pose = Engine::Pose(place, Engine::FromEuler({90, 0, 0}));  // the picture lies on its back
  DrawScene::SetWorld(_depth, pose);
  DrawScene::SetWorld(_entry, pose);
}

void CloudController::RebuildCloudsMesh(Vector2i cell) {
  _canMeshRebuild = false;
  const PixelMeshBuilder::PixelRect part(cell.x, cell.z, _mapSize, _mapSize);
  _job = Core::ThreadProcessor::Instance().Compute(
      Core::WorkClass::Near, [builder = _builder, part] { builder->Pixels.BuildMesh(part); },
      [this, cell] {
        _builder->Pixels.ToMesh(_mesh);
        // Changed together with the mesh and not when the job starts, or the old mesh would jump
        // by a cell.
        _curCloudMapPos = cell;
        _canMeshRebuild = _hasMesh = true;
      });
}

void CloudController::SetBrightness(float value) {
  _brightness = value;
  UpdateColor();
}

void CloudController::SetRainy(float value) {
  _rainy = value;
  UpdateColor();
}

void CloudController::UpdateColor() {
  // Both factors multiply: dry and bright gives 1, full rain without brightness 0.8 * 0.3 = 0.24.
  const float light = Engine::Lerp(1, 0.8f, _rainy) * Engine::Lerp(0.3f, 1, _brightness);
  _material->SetMainColor({light, light, light, CloudsOpacity});
}

void CloudController::SetEnabled(bool value) {
  _enabled = value;
  DrawScene::SetVisible(_depth, value);
  DrawScene::SetVisible(_entry, value);
}

void CloudController::FallAsleep() {
  const Engine::Color c = _material->MainColor();
  // A third of the strongest channel per second, so the darkening slows as it goes on. The next
  // UpdateColor() sets the whole colour anew and ends it.
  const float step = std::max({c.R, c.G, c.B, c.A}) / 3 * Engine::Time::Delta();
  auto less = [](float value, float by) { return std::max(value - by, 0.0f); };
  _material->SetMainColor({less(c.R, step), less(c.G, step), less(c.B, step), less(c.A, CloudsOpacity)});
}

}  // namespace Qel::Quarvo
