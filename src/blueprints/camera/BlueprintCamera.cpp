#include "blueprints/camera/BlueprintCamera.h"

#include "blueprints/camera/BlueprintCameraController.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "player/GameCamerasManager.h"
#include "render/objects/WorldObjects.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

BlueprintCameraFields BlueprintCamera::Make(IServiceLocator& container, IBlueprintCameraController& controller) {
  const Engine::ObjectRef pivot = Engine::SceneObject::Create("BlueprintCamera");
  pivot->SetActive(false);
  return pivot->Add<BlueprintCamera>(container, controller)->Init();
}

BlueprintCameraFields BlueprintCamera::Init() {
  constexpr float FIRST_PITCH = 45;  // degrees down
  BlueprintCameraFields fields;
  fields.SceneObject = Engine::ObjectRef(&Object());
  fields.CameraAnchor = Engine::SceneObject::Create("Anchor", fields.SceneObject);
  fields.CameraAnchor->Pose.SetLocal({0, BlueprintCameraController::CameraDist, 0},
                                     Engine::FromEuler({FIRST_PITCH, 0, 0}));
  fields.Camera = _camera = fields.CameraAnchor->Add<Engine::Camera>();
  _camera->Near = 0.1f;
  const Engine::ObjectRef building = Engine::SceneObject::Create("GrowingBuilding");
  fields.BpMeshFilter = building->Add<Engine::MeshRenderer>();
  building->SetActive(false);
  WorldObjects* objects = _container.WorldObjects();
  fields.Marker = BlueprintMarker::Make(
      _container, objects ? objects->Container("BuildingBlueprintsContainer") : Engine::ObjectRef());
  _activity = _controller.ActiveStateChanged.Subscribe([this](bool active) { OnActiveStateChanged(active); });
  return fields;
}

// What this camera sees is drawn while it is on.
void BlueprintCamera::OnActiveStateChanged(bool active) {
  if (GameCamerasManager* cameras = _container.GameCamerasManager())
    active ? cameras->RegisterCamera(_camera) : cameras->UnRegisterCamera(_camera);
}

void BlueprintCamera::OnUpdate() { _controller.OnUpdate(); }
void BlueprintCamera::OnLateUpdate() { _controller.OnLateUpdate(); }

}  // namespace Qel::Quarvo
