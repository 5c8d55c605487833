#include "ui/furniture/FurniturePreview.h"

#include <algorithm>

#include "engine/assets/Bitmap.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/scene/SceneObject.h"
#include "furniture/FurnitureIcon.h"
#include "helpers/values/ShaderProperties.h"

namespace Qel::Quarvo {

namespace {

constexpr int ICON_SIZE = 128;  // pixels
constexpr Engine::Vec4 NO_FOG{0, 0, 0, 1};

// Lights the model as by day, whatever light, rain or water surrounds the player.
void BringDaylight(Engine::Material& material) {
  using Engine::Property;
  material.Set(Constants::GlobalSkyLightPropId, 1.0f);
  material.Set(Constants::IlluminateBlockLightPropId, 0.0f);
  material.Set(Property("_Rain"), 0.0f);
  material.Set(Property("_IsInWater"), 0.0f);
  // Values with which building plans grow: the model is shown whole.
  material.Set(Constants::HeightPropId, 255.0f);
  material.Set(Constants::FadePropId, 1.0f);
  material.Set(Constants::Highlight1PropId, Engine::WHITE);
}

}  // namespace

void FurniturePreview::OnCreate() {
  ModelStage::OnCreate();
  Height = 1.5f;
  Detail = 2;
  _model = Engine::SceneObject::Create("Model", Container())->Add<Engine::MeshRenderer>();
  _model->SetProperties({.Fog = NO_FOG});
  // Each side of the box is seen from the inside alone, so the box is always open towards the eye.
  AddSide({0, 0, 1}, {0, 0, 0});
  AddSide({1, 0, 1}, {0, 90, 0});
  AddSide({1, 0, 0}, {0, 180, 0});
  AddSide({0, 0, 0}, {0, 270, 0});
  AddSide({0, 0, 0}, {90, 0, 0});
}

void FurniturePreview::AddSide(Engine::Vec3 corner, Engine::Vec3 angles) {
  const Engine::ObjectRef side = Engine::SceneObject::Create("Side", Container());
  const Engine::Quat turn = Engine::FromEuler(angles);
  side->Pose.SetLocal(corner + turn * Engine::NORTH * 0.002f, turn);  // behind the model's faces, so as not to flicker
  _sides.push_back(side->Add<Grid>());
}

void FurniturePreview::SetMesh(Engine::MeshPtr mesh, const std::vector<Engine::MaterialPtr>& materials, int size) {
  std::vector<Engine::MaterialPtr> bright;
  for (const Engine::MaterialPtr& material : materials) BringDaylight(*bright.emplace_back(material->Copy()));
  _model->SetMesh(std::move(mesh));
  _model->SetMaterials(std::move(bright));
  for (const Engine::Ref<Grid>& side : _sides) side->SetCellCount(size);
}

void FurniturePreview::SetViewDirection(Engine::Vec3 angles) {
  _wantedSight = Engine::FromEuler(angles);
  if (!std::exchange(_isSeen, true)) _sight = _wantedSight;
}

void FurniturePreview::OnUpdate() {
  constexpr float SPEED = 360;  // degrees a second
  _sight = Engine::RotateTowards(_sight, _wantedSight, SPEED * Engine::Time::Delta());
}

// Places the camera so that the box fills the picture.
void FurniturePreview::Frame(Engine::Camera& camera) {
  constexpr float DIAGONAL = 1.75f;
  const Engine::Quat sight = Engine::FromEuler({30, -45, 0});
  camera.Orthographic = true;
  camera.OrthographicSize = DIAGONAL / 2;
  camera.Far = 10;
  camera.Object().Pose.SetLocal(Engine::Vec3(0.5f) - sight * Engine::NORTH * 3.0f, sight);
}

// Moves the camera closer, so that the model fills the next picture, up to the line around it.
void FurniturePreview::ComeCloser(Engine::Camera& camera, const Engine::Bitmap& picture) {
  int left = picture.Width(), right = -1, bottom = picture.Height(), top = -1;
  for (int y = 0; y < picture.Height(); ++y)
    for (int x = 0; x < picture.Width(); ++x)
      if (picture.At(x, y).A > 0)
        left = std::min(left, x), right = std::max(right, x), bottom = std::min(bottom, y), top = std::max(top, y);
  if (right < 0) return;
  constexpr float WITH_LINE = 1.06f;
  const float unit = 2 * camera.OrthographicSize / float(ICON_SIZE);
  const auto away = [](int from, int to) { return float(from + to + 1 - ICON_SIZE) / 2; };
  Engine::Transform& eye = camera.Object().Pose;
  eye.SetLocalPosition(eye.LocalPosition() +
                       eye.LocalRotation() * Engine::Vec3(away(left, right), away(bottom, top), 0) * unit);
  camera.OrthographicSize = float(std::max(right - left, top - bottom) + 1) / 2 * unit * WITH_LINE;
}

Engine::Bitmap FurniturePreview::CreateIcon() {
  const auto showSides = [this](bool on) {
    for (const Engine::Ref<Grid>& side : _sides) side->Object().SetActive(on);
  };
  const Engine::ObjectRef eye = Engine::SceneObject::Create("IconCamera", Container());
  const Engine::Ref<Engine::Camera> camera = eye->Add<Engine::Camera>();
  camera->Background = {0, 0, 0, 0};
  camera->Target = Engine::RenderTarget::Create(ICON_SIZE, ICON_SIZE);
  Frame(*camera);
  showSides(false);
  camera->Render();
  ComeCloser(*camera, camera->Target->Read());
  camera->Render();
  showSides(true);
  Engine::Bitmap icon = OutlineFurnitureIcon(camera->Target->Read());
  Engine::DestroyNow(eye);
  return icon;
}

}  // namespace Qel::Quarvo
