// The place of the camera that shows the player from behind or from the front: as far away as blocks allow. Behind him
// it also stands above his head, so that the crosshair lies beside it, and nearer below low ceilings. A new one begins
// where it would stand after a while. Main thread.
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
  float Distance() const { return _distance; }  // blocks from the point beside him around which it turns
  // Whether his own eyes show more, as with a wall right behind him. Not for a moment only, or doorways and jumps would
  // make the view flicker.
  bool IsTooNarrow() const { return _isTooNarrow; }

 private:
  // The least value of about the last half second, so that what comes and goes does not move the camera.
  class RecentLeast {
   public:
    float Follow(float value);

   private:
    float _before = 1000, _now = 1000, _time = 0;
  };

  void FindHeadroom(const PlayerMob& body, Engine::Vec3 eye);
  void Judge(float room);

  bool _isNew = true, _isTooNarrow = false;
  float _headroom = 0;    // blocks above his eyes that count as free
  float _distance = 0;    // blocks away from there
  float _eyeHeight = 0;   // in the last frame
  float _hiddenTime = 0;  // s, for which something has been between
  float _judgedTime = 0;  // s, for which his own eyes would have shown more, or less while they are in use
  RecentLeast _room;
};

}  // namespace Qel::Quarvo
