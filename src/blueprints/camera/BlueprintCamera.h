// The scene object of the blueprint camera: a pivot on the ground, and above it an anchor that carries the camera.
// While it is active, it drives its controller. Main thread.
#pragma once

#include "blueprints/camera/BlueprintMarker.h"
#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "engine/scene/Ref.h"

namespace Qel::Engine {
class Camera;
class MeshRenderer;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IBlueprintCameraController;
class IServiceLocator;

struct BlueprintCameraFields {
  Engine::Ref<Engine::Camera> Camera;
  Engine::ObjectRef CameraAnchor;                  // stands on the upward axis of the pivot
  float Sensitivity = 1;                           // of turning
  Engine::Ref<Engine::MeshRenderer> BpMeshFilter;  // a building that grows; hidden
  Engine::Ref<BlueprintMarker> Marker;             // hidden
  Engine::ObjectRef SceneObject;                   // the pivot; inactive
};

class BlueprintCamera final : public Engine::Component {
 public:
  BlueprintCamera(IServiceLocator& container, IBlueprintCameraController& controller)
      : _container(container), _controller(controller) {}

  static BlueprintCameraFields Make(IServiceLocator& container, IBlueprintCameraController& controller);

 protected:
  void OnUpdate() override;
  void OnLateUpdate() override;

 private:
  BlueprintCameraFields Init();
  void OnActiveStateChanged(bool active);

  IServiceLocator& _container;
  IBlueprintCameraController& _controller;
  Engine::Ref<Engine::Camera> _camera;
  Engine::Subscription _activity;
};

}  // namespace Qel::Quarvo
