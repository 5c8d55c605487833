// Something that answers to fingers and mouse: base of buttons, fields and lists, and usable by itself.
//
// A click needs press and release on the same control, or a mouse that has just slipped off; Up comes before Clicked.
// Drags go to the innermost control with a listener, else to the scroll view around it, and a drag that somebody takes
// cancels the click. One that nobody has taken is offered again with each move. A handler may destroy the control.
#pragma once
#include "engine/base/Event.h"
#include "engine/base/Vec.h"
#include "engine/scene/Component.h"

namespace Qel::Engine {

class Control : public Component {
 public:
  Event<int, Vec2> Down, Up;  // finger, pixels
  Event<> Clicked;
  Event<> Exited;  // the pressing finger has left
  Event<int, Vec2> DragBegan;
  Event<int, Vec2, Vec2> Dragged;  // ..., delta
  Event<int, Vec2> DragEnded;
  Event<Ref<Control>> Dropped;  // another control was dragged here and let go

  bool IsInteractable() const { return _isInteractable; }
  void SetInteractable(bool on);
  bool IsPressed() const { return _isPressed; }
  void SkipClick() { _skipsClick = true; }  // the press under way will be no click

  // Which of several quick presses the one under way is: 1 for a single or first one, 2 for the second half of a double
  // press, and so on; from mouse, right button, finger, keys and pad alike. Ask in a handler of the press. Presses of
  // one control count on whatever it shows by now, as a cell of a list does; so do those at one place, if the control
  // that was pressed there has gone and this one has come.
  int Repeat() const { return _repeat; }

  bool IsWayOut = false;  // leads back: the second press of a double one also counts on the screen to which it leads

  // Attribute "yields": between its parts a finger presses what is nearest within 2 mm, be it one of them or another
  // control.
  bool Yields = false;

  // Attribute "exact": a finger that comes down beside it presses nothing. For what deletes something for good.
  bool IsExact = false;

  // Attribute "quick": for moving and fighting. Whoever presses it on and on where a screen has closed is heard 0.3 s
  // later; at other controls the pause begins anew with each press that comes too early.
  bool IsQuick = false;

  int MarkOrder = 0;  // keyboard focus begins on the control with the highest; below 0: never. Attribute "mark"

  // What the left and right keys do with it while it is marked. False: nothing, so they may lead elsewhere.
  virtual bool StepBy(int /*steps*/) { return false; }
  void SetPressed(bool on);                      // sets IsPressed() and the look; raises no event
  bool IsPointed() const { return _isPointed; }  // the free pointer rests on it
  void SetPointed(bool on);

  bool SetField(std::string_view name, std::string_view value) override;

 protected:
  friend struct UiAccess;
  virtual void OnPress(int /*finger*/, Vec2 /*pixel*/) {}
  virtual void OnRelease(int /*finger*/, Vec2 /*pixel*/) {}
  virtual void OnClick() { Clicked.Raise(); }
  // `way`: pixels from where the finger went down.
  virtual bool TakesDrags(Vec2 /*way*/) const { return !DragBegan.IsEmpty() || !Dragged.IsEmpty(); }
  virtual void OnExit() {}  // the pressing finger has left, or drags another control
  virtual void OnDragBegin(int finger, Vec2 pixel) { DragBegan.Raise(finger, pixel); }
  virtual void OnDrag(int finger, Vec2 pixel, Vec2 delta) { Dragged.Raise(finger, pixel, delta); }
  virtual void OnDragEnd(int finger, Vec2 pixel) { DragEnded.Raise(finger, pixel); }
  virtual bool OnScroll(Vec2 /*notches*/) { return false; }  // true: taken
  virtual void OnState() {}                                  // pressed, pointed or interactable has changed

 private:
  bool _isInteractable = true, _isPressed = false, _isPointed = false, _skipsClick = false;
  int _repeat = 1;
};

}  // namespace Qel::Engine
