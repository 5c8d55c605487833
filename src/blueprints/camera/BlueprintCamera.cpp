/*
 * Builds what the blueprint view needs in the scene and couples the camera to its controller's on
 * and off signal. Init stores the container, controller and camera and hands the made parts back
 * to the controller. After that, a raise of ActiveStateChanged connects the controller to the
 * frame events and registers the camera, or undoes both. Init has to come first, since the two
 * handlers use what it stores.
 */
#include "blueprints/camera/BlueprintCamera.h"

#include "blueprints/camera/BlueprintCameraController.h"
#include "blueprints/camera/BlueprintMarker.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "player/GameCamerasManager.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"

namespace Qel::Quarvo {

BlueprintCameraFields BlueprintCamera::Init(IServiceLocator& container, IBlueprintCameraController& controller) {
  _container = &container;
  _controller = &controller;
  _activity.Add<&BlueprintCamera::OnActiveStateChanged>(controller.ActiveStateChanged, this);
  BlueprintCameraFields fields;
  fields.SceneObject = Engine::ObjectRef(&Object());
  // The template must hold at least one camera; the first one found is taken.
  fields.Camera = _camera = Object().FindAll<Engine::Camera>(true).front();
  fields.CameraAnchor = Engine::ObjectRef(&_camera->Object());
  fields.CameraAnchor->Pose.SetLocalPosition({0, BlueprintCameraController::CameraDist, 0});
  const Engine::ObjectRef building = Engine::SceneObject::Create("GrowingBuilding");
  fields.BpMeshFilter = building->Add<Engine::MeshRenderer>();
  building->SetActive(false);
  WorldObjects* objects = container.WorldObjects();
  fields.Marker = BlueprintMarker::Make(
      container, objects ? objects->Container("BuildingBlueprintsContainer") : Engine::ObjectRef());
  fields.Marker->SetCamera(this);
  return fields;
}

// What this camera sees is drawn while it is on.
void BlueprintCamera::AttachEvents() {
  _frames.Add<&IBlueprintCameraController::OnUpdate>(_container->VantorEvents()->OnUpdate, _controller);
  _frames.Add<&IBlueprintCameraController::OnLateUpdate>(_container->VantorEvents()->OnLateUpdate, _controller);
  if (GameCamerasManager* cameras = _container->GameCamerasManager()) cameras->RegisterCamera(_camera);
}

void BlueprintCamera::DetachEvents() {
  // Only the frame handlers go. The signal's own subscription lies in `_activity`, so that the
  // camera can be switched on again.
  _frames.Clear();
  if (GameCamerasManager* cameras = _container->GameCamerasManager()) cameras->UnRegisterCamera(_camera);
}

}  // namespace Qel::Quarvo
