/*
 * Draws a plan as a small model on a stage far below the world and gives the result as a texture.
 * Show starts a live picture in which the model grows and follows swipes, and MakeScreenshot saves
 * a part of it to a file. Draw makes one still picture instead. Both use the same camera, mesh and
 * materials, so they begin with Hide, and a Draw ends a live picture without resuming it.
 */
#include "blueprints/camera/BlueprintPreviewController.h"

#include <algorithm>
#include <cmath>

#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/gfx/RenderTarget.h"
#include "engine/platform/Files.h"
#include "engine/scene/SceneObject.h"
#include "helpers/io/Digest.h"
#include "helpers/paths/PathHelper.h"
#include "helpers/values/ShaderProperties.h"
#include "input/camera/CamType.h"
#include "render/mesh/MeshBuilder.h"
#include "shell/localization/FillText.h"

namespace Qel::Quarvo {

using Engine::Vec2;
using Engine::Vec3;

namespace {

constexpr float DEPTH = -5000, GAP = 60;                                   // blocks: height of the stages; between two
constexpr float MODEL = 5;                                                 // blocks from corner to corner of the model
constexpr float TILT = -15;                                                // degrees; below 0: seen from above
constexpr float MINIMUM_ZOOM = 10, DEFAULT_ZOOM = 60, MAXIMUM_ZOOM = 150;  // field of view, degrees
constexpr float DPI_FACTOR = 1.5f;
constexpr float GROWING = 8;                        // s for HEIGHT; a lower model has grown earlier
constexpr float HEIGHT = 10;                        // blocks
constexpr float EDGE = 0.5f;                        // blocks that glow where it grows
constexpr float STILL_TILT = -25;                   // degrees, for still pictures
constexpr Engine::Color SKY{0.62f, 0.78f, 0.92f};   // the background
constexpr int SHOT_WIDTH = 300, SHOT_HEIGHT = 188;  // pixels of a saved picture
constexpr int SHOT_QUALITY = 100;                   // of a JPEG file

// Half the picture's height at distance 1: about 0.577 for 60 degrees.
float TanHalf(float degrees) { return std::tan(degrees * Engine::DEGREES_TO_RADIANS / 2); }

}  // namespace

Engine::Ref<BlueprintPreviewController> BlueprintPreviewController::Make() {
  return Engine::SceneObject::Create("BlueprintPreview")->Add<BlueprintPreviewController>();
}

void BlueprintPreviewController::OnCreate() {
  // Counts over all controllers, so that each new one gets its own stage: the first stands at x =
  // 60. After 100 the places repeat, which keeps x below 6000.
  static int stages = 0;
  const Engine::ObjectRef stage(&Object());
  Pose().SetPosition({float(++stages % 100) * GAP, DEPTH, 0});
  // The container takes the tilt and the mesh inside it the turn, so that the two do not mix.
  _container = Engine::SceneObject::Create("Container", stage);
  _mesh = Engine::SceneObject::Create("Mesh", _container);
  _renderer = _mesh->Add<Engine::MeshRenderer>();
  _camera = Engine::SceneObject::Create("Eye", stage)->Add<Engine::Camera>();
  _camera->Order = -1;  // draws before the screen that shows the picture
  _camera->Background = SKY;
  _camera->LayerMask = 1u << int(LayerType::Ground);  // the world's sky is not drawn, because it is dark at night
  _mesh->Layer = uint8_t(LayerType::Ground);
  // Half the gap, so that the camera does not reach the model on the next stage.
  _camera->Far = GAP / 2;
  // Show switches it on. Draw leaves it off and renders by hand.
  _camera->SetEnabled(false);
  SetShowEdges(true);
  _swipes = std::make_unique<SwipeController>(SwipeData{DPI_FACTOR});
  _turns.push_back(_swipes->VerticalRotationChanged.Subscribe([this](float by) { Turn({0, by}); }));
  _turns.push_back(_swipes->HorizontalRotationChanged.Subscribe([this](float by) { Turn({by, 0}); }));
  _turns.push_back(_swipes->ZoomChanged.Subscribe([this](float by) {
    // Zooming changes the field of view, not the distance, so a smaller angle shows a larger
    // model. The limits for moving depend on it and are applied anew.
    _camera->FieldOfView = std::clamp(_camera->FieldOfView + by, MINIMUM_ZOOM, MAXIMUM_ZOOM);
    ConstraintCameraPos();
  }));
  _turns.push_back(_swipes->PanChanged.Subscribe([this](Vec2 by) {
    _camera->Pose().SetLocalPosition(_camera->Pose().LocalPosition() + Vec3(by, 0));
    ConstraintCameraPos();
  }));
}

// The handlers hold this object, so the source of their events goes with it.
void BlueprintPreviewController::OnDestroy() { _swipes.reset(); }

// --- The model

void BlueprintPreviewController::SetModel(const Blueprint& plan) {
  const Vec3 size(plan.Size.x, plan.Size.y, plan.Size.z);
  // Brings the diagonal to MODEL: a plan of 3 x 4 x 12 has the diagonal 13 and gets the scale
  // 0.385. A plan without any size would divide by zero.
  const float scale = MODEL / Engine::Length(size);
  MeshBuilder::GetBlueprintMesh(plan.Items, plan.Size, *_renderer, (Vec3(1) - size) * 0.5f, scale);
  _materials.clear();
  for (int i = 0; _renderer->Mesh() && i < _renderer->Mesh()->SubmeshCount(); ++i)
    _materials.push_back(_renderer->Material(i)->Copy());
  for (const Engine::MaterialPtr& material : _materials) {
    material->Set(Constants::GlobalSkyLightPropId, 1.0f);
    material->Set(Engine::Property("_Rain"), 0.0f);
    material->Set(Engine::Property("_IsInWater"), 0.0f);
    material->Set(Constants::HeightPropId, HEIGHT);
    material->Set(Constants::OffsetPropId, HEIGHT / 2 + 1);
    // The height of the model's underside, measured from its middle: -0.77 for a plan of 3 x 4 x
    // 12.
    material->Set(Constants::FootPropId, -0.5f * size.y * scale);
    material->Set(Constants::EdgePropId, EDGE);
  }
  _renderer->SetMaterials(_materials);
  // Each model starts from the same pose, whatever swipes or Draw left behind.
  _mesh->Pose.SetLocal({}, Engine::Quat(1, 0, 0, 0));
  _mesh->SetActive(true);
}

void BlueprintPreviewController::SetFade(float fade) {
  for (const Engine::MaterialPtr& material : _materials) material->Set(Constants::FadePropId, fade);
}

Engine::Routine BlueprintPreviewController::Appear() {
  // Adds the share of the time that has passed, so the speed does not depend on the frame rate.
  // The loop ends without showing 1 itself, hence the last SetFade.
  for (float fade = 0; fade < 1; fade += Engine::Time::Delta() / GROWING) {
    SetFade(fade);
    co_await Engine::NextFrame();
  }
  SetFade(1);
}

// --- Showing the model

Engine::TexturePtr BlueprintPreviewController::Show(const Blueprint& plan, float aspect) {
  // Must come before SetModel: it stops a growing that still runs, which would otherwise fade the
  // new materials, and it empties the list that SetModel fills.
  Hide();
  SetModel(plan);
  _container->Pose.SetLocalEuler({TILT, 0, 0});
  _camera->FieldOfView = DEFAULT_ZOOM;
  // About 5.77 blocks away. There ConstraintCameraPos gets a reach of 0 at the default zoom, so
  // the model can be moved only after zooming in.
  _camera->Pose().SetLocalPosition({0, 0, -MODEL / TanHalf(DEFAULT_ZOOM) / DPI_FACTOR});
  _camera->Target = Engine::RenderTarget::Create(int(PICTURE * aspect), PICTURE);
  _camera->SetEnabled(true);
  _appearing = StartRoutine(Appear());
  // Draws once right away, so that the returned picture does not wait for the next frame.
  _camera->Render();
  FinishShow();
  return _camera->Target->Picture();
}

void BlueprintPreviewController::FinishShow() {
  _isActive = true;
  _swipes->Enable();
}

// Also runs when nothing is shown, as Show and Draw call it first. It lets go of the target, so
// whoever needs the picture longer must hold it.
void BlueprintPreviewController::Hide() {
  _isActive = false;
  _swipes->Disable();
  _appearing.Stop();
  _camera->SetEnabled(false);
  _camera->Target = nullptr;
  _mesh->SetActive(false);
  _materials.clear();
}

void BlueprintPreviewController::Reset() {
  Hide();
  _swipes->OnReset();
}

// Draws the model as large as the picture allows.
Engine::RenderTargetPtr BlueprintPreviewController::Draw(const Blueprint& plan, int width, int height, float turn) {
  Hide();
  SetModel(plan);
  // No growing runs here, so the model is set to its full height at once.
  SetFade(1);
  _container->Pose.SetLocalEuler({STILL_TILT, 0, 0});
  _mesh->Pose.SetLocalEuler({0, turn, 0});
  // 20 blocks; the farthest corner is then at most 22.5 away, within the camera's limit of 30.
  const float away = 4 * MODEL;
  _camera->Pose().SetLocalPosition({0, 0, -away});
  const Vec3 blocks(plan.Size.x, plan.Size.y, plan.Size.z), size = blocks * (MODEL / Engine::Length(blocks));
  float seen = 0;
  for (int corner = 0; corner < 8; ++corner) {
    // The three bits of the number choose the signs: corner 5 is +x, -y, +z.
    const Vec3 half = 0.5f * size * Vec3(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
    const Vec3 place = _mesh->Pose.TransformPoint(half) - _camera->Pose().Position();
    // The largest slope to a corner decides. Sideways slopes are converted to the vertical field
    // of view: at 300 x 188 a slope of 0.1 counts as 0.063. Only positions are subtracted, so the
    // camera must look straight along z.
    seen = std::max({seen, std::abs(place.y) / place.z, std::abs(place.x) / place.z * float(height) / float(width)});
  }
  // The factor leaves a margin of 12 percent: a slope of 0.1 gives about 12.8 degrees.
  _camera->FieldOfView = 2 * std::atan(1.12f * seen) / Engine::DEGREES_TO_RADIANS;
  // Held here, because Hide takes it from the camera before it is returned.
  const Engine::RenderTargetPtr target = Engine::RenderTarget::Create(width, height);
  _camera->Target = target;
  _camera->Render();
  Hide();
  return target;
}

bool BlueprintPreviewController::ShowEdges() const { return bool(_camera->Overlay); }
void BlueprintPreviewController::SetShowEdges(bool on) {
  _camera->Overlay = on ? Engine::Material::Create("Edges") : nullptr;
}

// Both values replace the former ones and do not add up.
void BlueprintPreviewController::ExtraZoomChanged(float value) { _mesh->Pose.SetLocalScale(Vec3(value)); }
void BlueprintPreviewController::VerticalShiftChanged(float value) { _mesh->Pose.SetLocalPosition({0, value, 0}); }

void BlueprintPreviewController::OnPointerDown() { _swipes->OnPointerDown(); }
void BlueprintPreviewController::OnDrag(bool dragging, Vec2 delta) { _swipes->OnDrag(dragging, delta); }

// The new turn is multiplied on the right, so each works about the object's own axis: the mesh
// spins about its upright, and the container tilts it as a whole.
void BlueprintPreviewController::Turn(Vec2 degrees) {
  Engine::Transform &tilted = _container->Pose, &turned = _mesh->Pose;
  tilted.SetLocalRotation(tilted.LocalRotation() * Engine::FromEuler({degrees.y, 0, 0}));
  turned.SetLocalRotation(turned.LocalRotation() * Engine::FromEuler({0, degrees.x, 0}));
}

// Limits how far the model can be moved aside: the nearer the camera, the farther, and less upwards in a wide picture.
// As a whole it stays in the middle.
void BlueprintPreviewController::ConstraintCameraPos() {
  Vec3 place = _camera->Pose().LocalPosition();
  // place.z is negative, so a narrower view gives more reach: about 2.7 blocks at 30 degrees from
  // the distance set in Show. From 60 degrees up it is 0.
  const float reach = std::max(MODEL + TanHalf(_camera->FieldOfView) * place.z * DPI_FACTOR, 0.0f);
  place.x = std::clamp(place.x, -reach, reach);
  const Engine::Rect picture = _camera->PixelRect();
  // A width below 1 counts as 1, which avoids a division by zero.
  const float up = reach * picture.Height / std::max(picture.Width, 1.0f);
  place.y = std::clamp(place.y, -up, up);
  _camera->Pose().SetLocalPosition(place);
}

// --- Saving a picture of the model

void BlueprintPreviewController::MakeScreenshot(const std::string& format) {
  // Does nothing while no live picture is shown.
  if (_isActive) StartRoutine(SaveScreenshot(format));
}

// The format is taken by value, because the routine goes on after the caller's string may be gone.
Engine::Routine BlueprintPreviewController::SaveScreenshot(std::string format) {
  co_await Engine::EndOfFrame();
  if (!_isActive) co_return;  // the model was hidden in the same frame
  // Takes the full width and a strip from the middle in the shape of the saved picture: a width of
  // 600 gives a height of 376, if the picture is that high.
  const float width = float(_camera->Target->Width()),
              height = std::min(width * SHOT_HEIGHT / SHOT_WIDTH, float(PICTURE));
  const Engine::Bitmap seen = _camera->Target->Read(Engine::Rect{0, (PICTURE - height) / 2, width, height});
  if (seen.IsEmpty()) co_return;
  const Engine::Bitmap shot = seen.Resize(SHOT_WIDTH, SHOT_HEIGHT);
  const std::vector<std::byte> picture = OutputScreenshotFormatIsPng ? shot.EncodePng() : shot.EncodeJpeg(SHOT_QUALITY);
  // The digest of the encoded bytes becomes part of the name, so the same picture with the same
  // format is written to the same file again.
  const std::string digest = Sha256({reinterpret_cast<const uint8_t*>(picture.data()), picture.size()});
  const auto folder = PathHelper::GetScreenShotPath();
  Engine::Files::CreateFolder(folder);
  // The caller's format is filled first and its result goes into the outer pattern: "my_{0}" gives
  // a name that begins with "my_icon_".
  const std::string name =
      FillText("{0}_{1}.{2}", {FillText(format, {"icon"}), digest, OutputScreenshotFormatIsPng ? "png" : "jpg"});
  Engine::Files::Write(folder / name, picture);
}

}  // namespace Qel::Quarvo
