// The place of the camera that shows the player from behind or from the front: as far away as blocks allow. Behind him
// it also stands above his head, so that the crosshair lies beside it. A new one begins where it would stand after a
// while. Main thread.
#pragma once

#include "engine/base/Vec.h"

namespace Qel::Engine {
class Camera;
}

namespace Qel::Quarvo {

class PlayerMob;

class OutsideView {
 public:
  // Goes on by a frame, and returns the place. The camera is turned already, and looks against `away`, or along it.
  Engine::Vec3 Follow(const PlayerMob& body, const Engine::Camera& camera, Engine::Vec3 eye, Engine::Vec3 away,
                      bool isBehind);
  // Whether his own eyes show more: a wall is right behind him, or a low ceiling brings the crosshair onto his head.
  // Not for a moment only, or doorways and jumps would make the view flicker.
  bool IsTooNarrow() const { return _isTooNarrow; }

 private:
  // The least value of about the last half second, so that what comes and goes does not move the camera.
  class RecentLeast {
   public:
    float Follow(float value);

   private:
    float _before = 1000, _now = 1000, _time = 0;
  };

  void Rise(const PlayerMob& body, Engine::Vec3 eye, float overHead);
  float Withdraw(const PlayerMob& body, const Engine::Camera& camera, Engine::Vec3 from, Engine::Vec3 away);
  void Judge(float room, bool isCovered);

  bool _isNew = true, _isTooNarrow = false;
  float _rise = 0, _distance = 0;  // blocks above his eyes, and away from there
  float _eyeHeight = 0;            // in the last frame
  float _overHead = 0;             // the rise that his look asked for, likewise
  float _hiddenTime = 0;           // s, for which something has been between
  float _judgedTime = 0;           // s, for which his own eyes would have shown more, or less while they are in use
  RecentLeast _room;
};

}  // namespace Qel::Quarvo
