// Carries the local player about, through whatever stands there, and sets blocks at the crosshair. A tool for looking
// at worlds and working on them; has no say while a screen is open. Main thread.
//
// W A S D, Space and Shift move, Ctrl moves faster, the mouse looks around. The left button takes blocks away, the
// right one sets the kind that was taken away last.
#pragma once

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/input/Input.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class IServiceLocator;
struct AABBRaycastResult;

class FreeCamera {
 public:
  explicit FreeCamera(IServiceLocator& container);
  ~FreeCamera();
  FreeCamera(const FreeCamera&) = delete;

  static inline bool IsOn = false;  // the player is carried by it; else it does nothing

 private:
  // A held button acts at once, and after a while again and again.
  class Repeater {
   public:
    explicit Repeater(Engine::ActionId action) : _action(action) {}
    bool IsDue(float delta);

   private:
    const Engine::ActionId _action;
    float _wait = 0;  // s
  };

  void OnUpdate();
  bool IsInPlay() const;
  void Look(ClientPlayerController& player) const;
  void Move(ClientPlayerController& player, float delta);
  AABBRaycastResult Aim(ClientPlayerController& player) const;
  void Dig(ClientPlayerController& player);
  void Build(ClientPlayerController& player) const;
  void Set(Vector3i place, BlockData block) const;

  IServiceLocator& _container;
  const Engine::ActionId _moveX, _moveY, _lookX, _lookY, _up, _down, _fast;
  Repeater _dig, _build;
  Engine::Vec3 _velocity{0};  // blocks a second
  BlockData _block;           // what is built
  Core::Subscriptions _subscriptions;
};

// As long as it lives the player is carried, for tests and flights.
struct Carried {
  Carried() { FreeCamera::IsOn = true; }
  ~Carried() { FreeCamera::IsOn = false; }
};

}  // namespace Qel::Quarvo
