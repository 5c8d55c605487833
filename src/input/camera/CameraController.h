// The player's camera: stands in his head, behind or before him, and looks where he looks. Yaw and pitch are kept here
// as numbers, and turn the body. Moves in its late update, when everything else has moved. Main thread.
#pragma once

#include <functional>
#include <optional>

#include "core/signals/Subscriptions.h"
#include "engine/base/Color.h"
#include "engine/base/Event.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"
#include "input/camera/CamType.h"
#include "input/camera/OutsideView.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class IClientPlayerController;
class IServiceLocator;

class CameraController final : public Engine::Component {
 public:
  static Engine::Ref<CameraController> Instance();  // of the player here; missing while there is none

  void Init(IClientPlayerController& player, IServiceLocator& container);
  void Dispose();

  Engine::Ref<Engine::Camera> MainCamera() const { return _camera; }
  // The type of camera in use: with a wall at his back it is that of his own eyes, whatever the setting says. Whoever
  // aims, reaches, shows or hides by the camera's type asks this.
  Quarvo::CamType CamType() const { return _camType; }
  Engine::Event<int> CamTypeChanged;
  void ForceFirstPerson(bool force) { _isForcedFirst = force; }

  // These do nothing while a look is forced, a spiral runs or he lies in bed.
  void Look(Engine::Vec2 deltaPixels);    // turns by the way of a finger; zero only updates the camera
  void Turn(Engine::Vec2 degrees);        // to the right, and up
  float GetLook() const { return _yaw; }  // along which he looks, also when the camera faces him
  void SetLook(float yaw);
  float Pitch() const { return _pitch; }  // positive looks down
  void SetPitch(float pitch);
  Engine::Vec3 LookDirection() const;
  // The direction from his eyes in which he shoots and casts: to what the crosshair shows, though a camera behind him
  // looks from elsewhere. One that faces him is pitched against it.
  Engine::Vec3 AimAngle() const;
  Engine::Quat LookRotation() const { return Engine::FromEuler({_pitch, _yaw, 0}); }
  void StartForceLookingAt(Engine::Vec3 target) { _forcedLook = target; }
  void StopForceLookingAt() { _forcedLook.reset(); }

  void OnBow(bool drawn, float charge) { _bowCharge = drawn ? charge : 0; }  // zooms in
  void InstantMove() { _isInstant = true; }  // after a teleport: the camera follows at once instead of smoothly
  void FallAsleep();                         // darkens, a little more each frame
  void CancelSleep();
  void SetViewport(Engine::RenderTargetPtr target);  // where the world and his hands are drawn; null: on the screen
  void SetIsDrawn(bool value);

  // One turn round the target, with input off. `loop`: until StopMove.
  void SpiralMoveAroundPoint(Engine::ObjectRef target, bool loop, float startSpeed, bool slowMo, bool hideUI,
                             bool activateInputOnComplete, std::function<void()> onComplete);
  // Circles around a place, at that height and looking at it, with so many degrees a second. Until StopMove.
  void OrbitAround(Engine::Vec3 center, float radius, float height, float speed);
  void StopMove();

 protected:
  void OnLateUpdate() override;
  void OnDestroy() override;

 private:
  struct Spiral {
    Engine::ObjectRef Target;
    Engine::Vec3 Center{0};
    float Yaw = 0, Time = 0, Length = 3;  // degrees, s
    bool IsLoop = false, HidesUI = false, ActivatesInput = false;
    std::function<void()> OnComplete;
  };

  struct Orbit {
    Engine::Vec3 Center{0};
    float Radius = 0, Height = 0, Yaw = 0, Speed = 0;  // degrees
  };

  bool MayTurn() const;
  void TurnBody() const;
  void TakeOver();  // follows rotations that others gave to the camera's object or to the vehicle
  void TurnToForcedLook();
  void Place(Engine::Vec3 eye);
  void MoveSpiral();
  void MoveOrbit();
  void EndSpiral();
  void FadeBody(bool isBetween);
  void ChangeType(Quarvo::CamType type);
  void UpdateLens();
  Engine::Vec3 Bob(Engine::Vec3 eye);
  void ApplyLayers() const;
  void OnCamTypeSetting(int) { _isInstant = true; }
  void OnDisableUiRequested(bool state);

  IClientPlayerController* _player = nullptr;
  IServiceLocator* _container = nullptr;
  Engine::Ref<Engine::Camera> _camera;
  Quarvo::CamType _camType = Quarvo::CamType::FPC;
  float _yaw = 0, _pitch = 0;                  // degrees
  float _shownYaw = 0, _shownPitch = 0;        // follow _yaw and _pitch with a delay in cinematic mode
  float _bodyYaw = 0;                          // the body's yaw after the last update, to notice turns by others
  Engine::Quat _placed = Engine::NO_ROTATION;  // the camera's rotation after the last update
  OutsideView _outside;                        // in third person
  float _bodyOpacity = 1;
  float _bowCharge = 0;
  std::optional<Engine::Color> _awake;  // background colour from before he fell asleep; none: he is awake
  float _walked = 0, _bobbing = 0;      // blocks, 0..1
  Engine::Vec3 _lastEye{0};
  bool _isForcedFirst = false, _isInstant = true;
  std::optional<Engine::Vec3> _forcedLook;
  std::optional<Spiral> _spiral;
  std::optional<Orbit> _orbit;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
