// Fingers: one digs or builds where it rests, one turns the view by dragging, and others hold buttons on the screen;
// all at the same time. Main thread.
#pragma once

#include <array>
#include <map>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"
#include "input/buttons/MoveControlButtonsBase.h"

namespace Qel::Quarvo {

class CompositeInputController;
class IControllable;

class TouchInputController final {
 public:
  explicit TouchInputController(CompositeInputController& owner);
  ~TouchInputController();
  TouchInputController(const TouchInputController&) = delete;

  void Update(IControllable& target, bool showsCursor);
  void Release(IControllable* target);  // everything; builds nothing
  void SwallowHeld();                   // buttons on the screen count again only when they are pressed anew
  bool IsDigging() const { return _isDigging; }
  bool HasRole() const { return _dig.Finger != NONE || _look.Finger != NONE; }
  Engine::Vec2 PointerPosition() const;

  void Subscribe(MoveControlButtonsBase& buttons);
  void Unsubscribe(MoveControlButtonsBase& buttons);

 private:
  static constexpr int NONE = -1;
  struct Role {
    int Finger = NONE;
    Engine::Vec2 Point{0};
  };

  void OnFingerDown(int finger, Engine::Vec2 point);
  void OnFingerStationary(int finger, Engine::Vec2 point, float held);
  void OnFingerDragBegin(int finger, Engine::Vec2 point, Engine::Vec2 start);
  void OnFingerDragMove(int finger, Engine::Vec2 point, Engine::Vec2 delta);
  void OnFingerUp(int finger, Engine::Vec2 point, float held);
  void OnButton(MoveButton button, bool isDown);
  void OnJump(bool isDown);
  void OnSneak();
  void OnFlyButton(bool isUp);
  void UpdateButtons(IControllable& target);

  CompositeInputController& _owner;
  IControllable* _target = nullptr;  // of this frame
  Role _dig, _look;
  bool _isDigging = false, _hasTurned = false;
  bool _hasActed = false;    // something has come of the press of the dig finger
  Engine::Vec3 _looked{0};   // where he looked when it went down
  bool _isTooEarly = false;  // the dig finger means what was on the screen there: it builds nothing
  float _held = 0;           // s that the dig finger is down
  std::vector<Engine::Ref<MoveControlButtonsBase>> _buttons;
  double _lastForward = -1, _stickSince = -1;    // s
  std::array<double, 2> _lastFlyButton{-1, -1};  // s; down, up
  bool _isRunningByButton = false, _isRunningByStick = false;
  std::map<const MoveControlButtonsBase*, Core::Subscriptions> _buttonEvents;
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
