// The player's camera: stands in his head, behind or before him, and looks where he looks. Yaw and pitch are kept here
// as numbers, and turn the body. Moves in its late update, when everything else has moved. Main thread.
#pragma once

#include <functional>
#include <memory>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"
#include "input/camera/CamType.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class CameraController final : public Engine::Component {
 public:
  ~CameraController() override;
  static Engine::Ref<CameraController> Instance();  // of the player here; missing while there is none

  void Init(IClientPlayerController& player, IServiceLocator& container);
  void Dispose();

  Engine::Ref<Engine::Camera> MainCamera() const;
  // From where he is seen in truth: close to a wall or inside a block that is his own eyes, whatever the setting says.
  // Whoever aims, reaches, shows or hides by the camera's type asks this.
  Quarvo::CamType CamType() const { return _camType; }
  Engine::Event<int> CamTypeChanged;
  void ForceFirstPerson(bool force);

  // All do nothing while a look is forced, a spiral runs or he lies in bed.
  void Look(Engine::Vec2 deltaPixels);    // a finger; nothing: only brings the camera up to date
  void Turn(Engine::Vec2 degrees);        // to the right, and up
  float GetLook() const { return _yaw; }  // along which he looks, also when the camera faces him
  void SetLook(float yaw);
  float Pitch() const { return _pitch; }  // positive looks down
  void SetPitch(float pitch);
  Engine::Vec3 LookDirection() const;
  void StartForceLookingAt(Engine::Vec3 target);
  void StopForceLookingAt();

  void OnBow(bool drawn, float charge);  // looks closer
  void InstantMove();                    // he was put elsewhere: nothing glides
  void FallAsleep();                     // darkens
  void CancelSleep();
  void SetViewport(Engine::RenderTargetPtr target);  // null: the screen

  // One turn round the target, with input off. `loop`: until StopMove.
  void SpiralMoveAroundPoint(Engine::ObjectRef target, bool loop, float startSpeed, bool slowMo, bool hideUI,
                             bool activateInputOnComplete, std::function<void()> onComplete);
  void StopMove();
  bool IsSpiralRunning() const;

 protected:
  void OnLateUpdate() override;
  void OnDestroy() override;

 private:
  struct State;

  std::unique_ptr<State> _state;
  Quarvo::CamType _camType = Quarvo::CamType::FPC;
  float _yaw = 0, _pitch = 0;  // degrees
};

}  // namespace Qel::Quarvo
