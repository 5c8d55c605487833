#include "input/hands/FPHandController.h"

#include <cmath>

#include "engine/assets/Resources.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "input/camera/CamType.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float FIELD_OF_VIEW = 60;

}  // namespace

FPHandController::~FPHandController() {
  if (_root) Engine::Destroy(_root);
}

void FPHandController::Init(Engine::Ref<Engine::Camera> camera, const std::string& arms) {
  constexpr auto LAYER = uint8_t(LayerType::Hand);
  _main = camera;
  _root = Engine::SceneObject::Create("Hands", Engine::ObjectRef(&camera->Object()));
  _root->Pose.SetLocal(Vec3(0), Engine::NO_ROTATION);
  _camera = _root->Add<Engine::Camera>();
  _camera->Order = camera->Order + 1;
  _camera->Clear = Engine::ClearMode::DepthOnly;
  _camera->LayerMask = 1u << LAYER;
  _camera->FieldOfView = FIELD_OF_VIEW;
  _camera->Near = 0.02f;
  _camera->Far = 10;
  if (const auto model = Engine::Resources::Load<Engine::Template>(arms)) {
    _model = Engine::Instantiate(*model, _root);
    _place = _model->Pose.LocalPosition();
    Engine::SetLayer(_model, LAYER);
    const Engine::Ref<Engine::BodyRenderer> renderer = _model->Find<Engine::BodyRenderer>(true);
    if (renderer) renderer->SetRenderQueue(HandItemRenderQueueFPC);
    SetModel(renderer);
  }
}

void FPHandController::SetIsEnable(bool value) {
  _isEnabled = value;
  if (_root) _root->SetActive(value);
}

void FPHandController::SetArmorMaterial(Engine::MaterialPtr material) {
  const Engine::PieceRef sleeves = Body() ? Body()->Piece("Sleeves") : Engine::PieceRef();
  if (!sleeves) return;
  sleeves.SetShown(material != nullptr);
  if (material) sleeves.SetMaterial(std::move(material));
}

void FPHandController::SetSkin(Engine::TexturePtr skin) {
  if (Body()) Body()->Piece().SetTexture(std::move(skin));
}

void FPHandController::SetSway(Vec3 sway) {
  if (_model) _model->Pose.SetLocalPosition(_place + sway);
}

void FPHandController::SetLight(uint8_t light) {
  BaseHandController::SetLight(light);
  const float grey = float(light) / 255;
  if (Body()) Body()->Piece().SetMainColor({grey, grey, grey, 1});
}

// The main camera has another field of view: there the same point of the picture lies farther out or in.
Vec3 FPHandController::AsSeen(Vec3 place) const {
  if (!_main || !_root) return place;
  auto width = [](float fieldOfView) { return std::tan(fieldOfView * Engine::DEGREES_TO_RADIANS / 2); };
  Vec3 local = _root->Pose.InverseTransformPoint(place);
  const float scale = width(_main->FieldOfView) / width(FIELD_OF_VIEW);
  local.x *= scale;
  local.y *= scale;
  return _root->Pose.TransformPoint(local);
}

}  // namespace Qel::Quarvo
