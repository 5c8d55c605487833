// Carries the local player about, through whatever stands there. A tool for looking at worlds; has no say while a
// screen is open. Main thread.
//
// W A S D, Space and Shift move, Ctrl moves faster, the mouse looks around. Insert marks a place with the look from it,
// Delete takes the last mark back, Home flies along the marks, with Ctrl round and round, or stops.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/input/Input.h"
#include "engine/scene/Ref.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;
class WaypointController;

class FreeCamera {
 public:
  explicit FreeCamera(IServiceLocator& container);
  ~FreeCamera();
  FreeCamera(const FreeCamera&) = delete;

  static inline bool IsOn = false;  // the free camera carries the player; else it does nothing

 private:
  void OnUpdate();
  bool IsInPlay() const;
  void Look(ClientPlayerController& player) const;
  void Move(ClientPlayerController& player, float delta);
  void Mark(ClientPlayerController& player);
  bool Fly(ClientPlayerController& player) const;  // along the marked places; false: it is not flying
  void StopFlight() const;

  IServiceLocator& _container;
  const Engine::ActionId _moveX, _moveY, _lookX, _lookY, _up, _down, _fast;
  Engine::Vec3 _velocity{0};             // blocks a second
  Engine::Ref<WaypointController> _way;  // the marked places; null before the first one
  Core::Subscriptions _subscriptions;
};

// Switches the free camera on as long as this object lives, for tests and flights.
struct Carried {
  Carried() { FreeCamera::IsOn = true; }
  ~Carried() { FreeCamera::IsOn = false; }
};

}  // namespace Qel::Quarvo
