// The scene object of the blueprint camera, made from the template "Prefabs/BlueprintCamera": a pivot on the ground,
// and above it an anchor that carries the camera. While it is on, it drives its controller. Main thread.
#pragma once

#include "blueprints/camera/IBlueprintMarker.h"
#include "core/signals/Subscriptions.h"
#include "engine/scene/Component.h"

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
  Engine::Ref<IBlueprintMarker> Marker;            // hidden
  Engine::ObjectRef SceneObject;                   // the pivot; inactive
};

class BlueprintCamera final : public Engine::Component {
 public:
  // Makes what belongs to the camera. Called once.
  BlueprintCameraFields Init(IServiceLocator& container, IBlueprintCameraController& controller);

 private:
  void OnActiveStateChanged(bool active) { active ? AttachEvents() : DetachEvents(); }
  void AttachEvents();
  void DetachEvents();

  IServiceLocator* _container = nullptr;
  IBlueprintCameraController* _controller = nullptr;
  Engine::Ref<Engine::Camera> _camera;
  Core::Subscriptions _frames, _activity;
};

}  // namespace Qel::Quarvo
