/*
 * Renders bodies into a texture for the RawImage on the same object. Creation builds a separate
 * stage with a container for the bodies and a camera; the stage is switched on and off with this
 * component and destroyed with it. Every late update fits the render target to the picture's size
 * in pixels, then sets the camera at the distance from which the wanted height and a least width
 * are both seen.
 */
#include "ui/rewards/ModelStage.h"

#include <algorithm>
#include <cmath>

#include "engine/assets/Resources.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {
namespace {

constexpr float DEPTH = -4000, GAP = 60;  // far below the world, and from one another
constexpr float LEAST_WIDTH = 1.2f;       // blocks, for a body that turns with its arms
int lastStage = 0;

}  // namespace

ModelStage::~ModelStage() = default;

Engine::Ref<ModelStage> ModelStage::Of(Engine::SceneObject& picture) {
  const Engine::Ref<ModelStage> stage = picture.Find<ModelStage>();
  return stage ? stage : picture.Add<ModelStage>();
}

Engine::ObjectRef ModelStage::AddBody(std::string_view path) const {
  const auto source = Engine::Resources::Load<Engine::Template>(path);
  return source ? Engine::Instantiate(*source, _container, {.IdentityPose = true}) : Engine::ObjectRef();
}

void ModelStage::OnCreate() {
  _stage = Engine::SceneObject::Create("ModelStage");
  // The slot wraps at 100: the first stage stands at x = 60, the 99th at 5940, the 100th at 0 and
  // the 101st at 60 again.
  _stage->Pose.SetPosition({float(++lastStage % 100) * GAP, DEPTH, 0});
  _container = Engine::SceneObject::Create("Models", _stage);
  const Engine::ObjectRef eye = Engine::SceneObject::Create("Eye", _stage);
  const Engine::Ref<Engine::Camera> camera = eye->Add<Engine::Camera>();
  camera->Order = -1;  // before the screen that shows it
  camera->Background = {0, 0, 0, 0};
  camera->FieldOfView = 20;
  // The view ends after 30 blocks, half the way to the next stage, so a neighbour's bodies stay
  // out of the picture.
  camera->Far = GAP / 2;
  _stage->SetActive(false);
}

void ModelStage::OnEnable() { _stage->SetActive(true); }
void ModelStage::OnDisable() {
  if (_stage) _stage->SetActive(false);
}
void ModelStage::OnDestroy() {
  if (_stage) Engine::Destroy(_stage);
}

void ModelStage::OnLateUpdate() {
  const Engine::Rect pixels = Engine::RectNode::Of(Object()).PixelRect();
  // At least one pixel each way, so that a collapsed layout gives neither an empty target nor a
  // division by zero below.
  const int width = std::max(int(pixels.Width), 1) * Detail, height = std::max(int(pixels.Height), 1) * Detail;
  const Engine::Ref<Engine::Camera> camera = _stage->Find<Engine::Camera>(true);
  if (!_target || _target->Width() != width || _target->Height() != height) {
    camera->Target = _target = Engine::RenderTarget::Create(width, height);
    if (const auto image = Object().Find<Engine::RawImage>()) image->SetTexture(_target->Picture());
  }
  // The least width is turned into a height by the picture's shape. At 300 by 600 it needs 2.4
  // blocks, more than the default 2.3, so the camera moves back; at 400 by 600 it needs 1.8 and
  // Height decides.
  const float seen = std::max(Height, LEAST_WIDTH * float(height) / float(width));
  // Half the height over the tangent of half the angle: 2.3 blocks at 20 degrees give about 6.5
  // blocks.
  const float away = seen / 2 / std::tan(camera->FieldOfView * Engine::DEGREES_TO_RADIANS / 2);
  camera->Object().Pose.SetLocal(Middle() - Sight() * Engine::NORTH * away, Sight());
}

}  // namespace Qel::Quarvo
