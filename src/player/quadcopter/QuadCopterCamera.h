// The camera of a quadcopter: stands in it or behind it as the player has set, and goes inside while walls leave no
// room. QuadCoptersManager makes and moves it. Main thread.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "core/signals/Subscriptions.h"
#include "engine/gfx/Pointers.h"
#include "engine/scene/Component.h"
#include "player/quadcopter/QuadCopterCameraControllers.h"

namespace Qel::Quarvo {

class IServiceLocator;

class QuadCopterCamera final : public Engine::Component {
 public:
  // Switched off; null without the template.
  static Engine::Ref<QuadCopterCamera> Make(const std::string& resourcePath, IServiceLocator& container);

  void Activate();
  void Deactivate();
  bool IsActive() const { return _isActive; }
  void SetTarget(QuadCopter* entity);
  void Look(Engine::Vec2 deltaInPixels);
  void Turn(Engine::Vec2 degrees);
  void UpdateCallback();                             // late in each frame, when the quadcopter has moved
  void SetViewport(Engine::RenderTargetPtr target);  // null: the screen
  void SetIsDrawn(bool value);                       // false: the camera draws nothing in this frame

 private:
  void Init(IServiceLocator& container);
  void ApplySettings();
  void ApplyCamType(int type);
  void SetCamType(CamType type);
  void OnEjectedGame();
  void OnSensivityChange(float) { ApplySettings(); }
  void OnInversionYChange(bool) { ApplySettings(); }
  void OnNearDistanceReached();
  void OnFarDistanceReached();
  QuadCopterCameraControllerBase& Current() const { return *_cameraControllers[size_t(_camType)]; }

  IServiceLocator* _container = nullptr;
  Engine::Ref<Engine::Camera> _camera;
  CamType _camType = CamType::FPC;                                                    // of the controller in use
  std::array<std::unique_ptr<QuadCopterCameraControllerBase>, 3> _cameraControllers;  // by CamType
  bool _isActive = false;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
