// Carries the local player about, through whatever stands there. A tool for looking at worlds; has no say while a
// screen is open. Main thread.
//
// W A S D, Space and Shift move, Ctrl moves faster, the mouse looks around.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/input/Input.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;

class FreeCamera {
 public:
  explicit FreeCamera(IServiceLocator& container);
  ~FreeCamera();
  FreeCamera(const FreeCamera&) = delete;

  static inline bool IsOn = false;  // the player is carried by it; else it does nothing

 private:
  void OnUpdate();
  bool IsInPlay() const;
  void Look(ClientPlayerController& player) const;
  void Move(ClientPlayerController& player, float delta);

  IServiceLocator& _container;
  const Engine::ActionId _moveX, _moveY, _lookX, _lookY, _up, _down, _fast;
  Engine::Vec3 _velocity{0};  // blocks a second
  Core::Subscriptions _subscriptions;
};

// As long as it lives the player is carried, for tests and flights.
struct Carried {
  Carried() { FreeCamera::IsOn = true; }
  ~Carried() { FreeCamera::IsOn = false; }
};

}  // namespace Qel::Quarvo
