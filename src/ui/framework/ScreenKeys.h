// Lets every screen be used with keys or a pad: a mark goes from control to control and presses them. It shows only
// while such a device is in use. Only the active screen hears keys, and each remembers what was marked in it. Main
// thread.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "engine/base/Vec.h"
#include "engine/input/Input.h"
#include "engine/input/PressMoment.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {
class Control;
class InputField;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class Panel;

class ScreenKeys {
 public:
  ScreenKeys();
  ~ScreenKeys();

  void Follow(Panel* active);  // the screen that hears keys from now on; null: none
  void Update();               // every frame

  // While the world is played the keys are the player's. They can be lent to the controls that lie over the world.
  bool LeaveHud();  // gives the keys back to the player; false: he had them already
  void MarkControl(const Engine::Ref<Engine::Control>& control);  // of the HUD, whose controls then take the keys

  Engine::ObjectRef Beside;  // controls in it can be reached from every screen

  using Control = Engine::Ref<Engine::Control>;
  const Control& Marked() const { return _marked; }
  Control SeenMark() const { return _isShown && IsMarkActive() ? _marked : Control(); }  // none while it is hidden

  static std::vector<Control> MarkableIn(const Engine::ObjectRef& ground);
  static Control FirstOf(const std::vector<Control>& controls);  // on which the mark begins
  static Control EntryOf(const std::vector<Control>& controls);  // to which a first step leads if it begins on none
  // The nearest control in that direction; none: there is no other.
  static Control NextTo(const Control& from, const std::vector<Control>& controls, Engine::Vec2 direction);

 private:
  static Control NearestTo(const Control& from, const std::vector<Control>& controls, Engine::Vec2 direction,
                           float weightAside);
  Engine::ObjectRef Ground() const;  // the parent of all controls that the mark can reach
  std::vector<Control> Reachable() const;
  Control First() const { return FirstOf(Reachable()); }
  bool IsMarkActive() const;  // false: the marked control has gone, or is hidden
  void EnterHud();
  void Mark(const Control& control);
  void ShowMark(bool on);
  void Move(Engine::Vec2 direction);
  bool MoveInGrid(Engine::Vec2 direction);
  void Step(int by);
  void StepTab(int by);
  void Press();
  void PressMain(const Engine::Control& submitted);
  bool IsTooEarly();  // whether a press may be the second half of the Return that has ended a text
  static bool IsCovered(const Engine::Control& control);
  bool IsPutAway() const;
  void PutAway();
  void NoteText();
  std::string_view LooseLetters() const;
  void TypeOn();
  Engine::Vec2 ReadDirection();  // one step of the mark, repeated while a direction is held; else zero

  Panel* _screen = nullptr;
  Control _marked, _opener;                  // _opener: marked before a drop-down's list opened
  Engine::Ref<Engine::InputField> _written;  // that had the cursor last in this screen
  Engine::ObjectRef _frame;
  bool _hasChosen = false;  // the player has moved or used the mark in this screen
  bool _isShown = false, _isInHud = false, _isPressing = false;
  Engine::Vec2 _held{0};
  double _nextStep = 0;
  Engine::PressMoment _submitted;  // when Return has ended a text
  Engine::ActionId _x, _y, _press, _hold, _tab, _hud, _backpack;
  std::optional<Engine::ActionId> _wayOut;  // the action that opened the screen
  Engine::Subscription _focusEvents, _submits;
};

}  // namespace Qel::Quarvo
