// Turns and zooms something that is looked at: it spins by itself until a finger takes it, follows the finger, and goes
// on for a moment when that lets go. Main thread.
#pragma once

#include <map>
#include <vector>

#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "engine/frame/RoutineRunner.h"

namespace Qel::Quarvo {

struct SwipeData {
  float DpiFactor = 1;  // divides the speed of turning, for screens with a high resolution
};

class SwipeController {
 public:
  explicit SwipeController(SwipeData data = {}) : _data(data) {}
  SwipeController(const SwipeController&) = delete;
  ~SwipeController() { Disable(); }

  void Enable();
  void Disable();
  void OnReset();      // neither turns nor zooms
  void DisableZoom();  // until it is enabled again
  void OnPointerDown();
  void OnDrag(bool dragging, Engine::Vec2 delta);

  Engine::Event<float> VerticalRotationChanged, HorizontalRotationChanged;  // degrees; always both, the vertical first
  Engine::Event<float> ZoomChanged;
  Engine::Event<Engine::Vec2> PanChanged;

 private:
  Engine::Routine Run();
  void OnPinch(float pixels);
  void OnFinger(int finger, Engine::Vec2 delta);

  const SwipeData _data;
  Engine::Vec2 _speed{0};
  bool _isSpinning = false, _isDragged = false, _canZoom = false;
  std::map<int, Engine::Vec2> _fingers;  // that move, with their last step
  Engine::RunRef _run;
  Engine::Life _life;
  std::vector<Engine::Subscription> _touches;
};

}  // namespace Qel::Quarvo
