/*
 * Joins one engine camera with three controllers, of which _camType picks the one that moves it.
 * Make builds the object and Init wires it to the settings; Look, Turn and UpdateCallback do
 * nothing until Activate has run, and SetTarget says what to follow. The player's setting gives
 * the wanted view, while distance events of the controllers switch between inside and behind as
 * room comes and goes.
 */
#include "player/quadcopter/QuadCopterCamera.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/Template.h"
#include "entities/vehicles/QuadCopter.h"
#include "player/GameCamerasManager.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo {

namespace {

// Layers as bits of a mask: UNSEEN is hidden in each view, ITSELF just while the camera is inside.
constexpr uint32_t UNSEEN = 1u << int(LayerType::Hand) | 1u << int(LayerType::SignalSmokeCollider),
                   ITSELF = 1u << int(LayerType::QuadCopter);

}  // namespace

Engine::Ref<QuadCopterCamera> QuadCopterCamera::Make(const std::string& resourcePath, IServiceLocator& container) {
  Engine::RegisterComponent<QuadCopterCamera>("QuadCopterCamera");
  const auto source = Engine::Resources::Load<Engine::Template>(resourcePath);
  const Engine::ObjectRef object = source ? Engine::Instantiate(*source) : Engine::ObjectRef();
  const auto camera = object ? object->Find<QuadCopterCamera>(true) : Engine::Ref<QuadCopterCamera>();
  if (camera) camera->Init(container);
  return camera;
}

void QuadCopterCamera::Init(IServiceLocator& container) {
  _container = &container;
  // The controllers keep a reference to this camera, so it is found first. The template must hold
  // at least one, as front() needs an element.
  _camera = Object().FindAll<Engine::Camera>(true).front();
  _cameraControllers = {std::make_unique<FPCQuadCopterCameraController>(*_camera),
                        std::make_unique<TPCQuadCopterCameraController>(*_camera),
                        std::make_unique<TPCQuadCopterCameraController>(*_camera)};
  ApplySettings();
  IGameSettings& settings = *container.GameSettings();
  _subscriptions.Add<&QuadCopterCamera::OnInversionYChange>(settings.OnInversionYChange, this);
  _subscriptions.Add<&QuadCopterCamera::ApplyCamType>(settings.OnCamTypeChange, this);
  _subscriptions.Add<&QuadCopterCamera::OnSensivityChange>(settings.OnSensivityChange, this);
  _subscriptions.Add<&QuadCopterCamera::OnEjectedGame>(container.EjectedGame, this);
  _subscriptions.Add<&QuadCopterCamera::OnFarDistanceReached>(_cameraControllers[0]->OnFarDistanceReachedEvent, this);
  _subscriptions.Add<&QuadCopterCamera::OnNearDistanceReached>(_cameraControllers[1]->OnNearDistanceReachedEvent, this);
}

void QuadCopterCamera::OnEjectedGame() {
  Deactivate();
  _subscriptions.Clear();
}

void QuadCopterCamera::ApplySettings() {
  const IGameSettings& settings = *_container->GameSettings();
  for (const auto& controller : _cameraControllers) {
    controller->InversionY = settings.InversionY();
    controller->Sensivity = settings.Sensivity();
  }
}

// A number outside the range is clamped, so that it can index _cameraControllers: 7 becomes 2, -1
// becomes 0.
void QuadCopterCamera::ApplyCamType(int type) { SetCamType(CamType(std::clamp(type, 0, 2))); }

void QuadCopterCamera::SetCamType(CamType type) {
  _camType = type;
  _camera->LayerMask = ~(UNSEEN | (type == CamType::FPC ? ITSELF : 0));
  // An inactive camera is not placed here; Activate sets the type again from the settings.
  if (_isActive) Current().ConfigureCameraByTarget();
}

void QuadCopterCamera::Activate() {
  // Activate may run again on an active camera, as for a new preview target; the check keeps it
  // from being registered twice.
  if (GameCamerasManager* cameras = _container->GameCamerasManager(); cameras && !_isActive)
    cameras->RegisterCamera(_camera);
  // Set before ApplyCamType, which places the camera only while it is active.
  _isActive = true;
  Object().SetActive(true);
  _camera->FieldOfView = _container->GameSettings()->FieldOfView();
  ApplySettings();
  ApplyCamType(_container->GameSettings()->CamType());
}

void QuadCopterCamera::Deactivate() {
  if (GameCamerasManager* cameras = _container->GameCamerasManager()) cameras->UnRegisterCamera(_camera);
  _isActive = false;
  Object().SetActive(false);
}

void QuadCopterCamera::SetTarget(QuadCopter* entity) {
  for (const auto& controller : _cameraControllers) controller->SetTarget(entity);
  Current().ConfigureCameraByTarget();  // last, since all controllers share the camera
}

void QuadCopterCamera::Look(Engine::Vec2 deltaInPixels) {
  if (_isActive) Current().Look(deltaInPixels);
}
void QuadCopterCamera::Turn(Engine::Vec2 degrees) {
  if (_isActive) Current().Turn(degrees);
}
void QuadCopterCamera::UpdateCallback() {
  if (_isActive) Current().UpdateCallback();
}

void QuadCopterCamera::SetViewport(Engine::RenderTargetPtr target) { _camera->Target = std::move(target); }
void QuadCopterCamera::SetIsDrawn(bool value) { _camera->SetEnabled(value); }

void QuadCopterCamera::OnNearDistanceReached() { SetCamType(CamType::FPC); }

void QuadCopterCamera::OnFarDistanceReached() {
  // Asks the setting, since _camType is FPC here even when a wall forced the view inside. Only a
  // player who chose FPC stays there.
  if (_container->GameSettings()->CamType() != int(CamType::FPC)) SetCamType(CamType::TPC);
}

}  // namespace Qel::Quarvo
