// Screens as a whole. Main thread.
//
// A canvas is 1080 units high, and more only on screens narrower than 4:3.
#pragma once
#include <string>
#include <string_view>

#include "engine/base/Event.h"
#include "engine/base/Geometry.h"
#include "engine/scene/SceneObject.h"

namespace Qel::Engine {

class Control;
class RectNode;

class ITextSource {
 public:
  virtual ~ITextSource() = default;
  virtual std::string Text(std::string_view id) = 0;  // without the "@"
};

namespace Ui {

float ScaleFactor();              // pixels of one unit
Rect SafeArea();                  // in units, free of notches and rounded corners
void RebuildNow(RectNode& node);  // lays it out at once, with everything below it; ancestors as they are
// The same for what has just opened, and the lists in it fill their room: by themselves they do so late in each frame,
// and new ones not before the next.
void RebuildOpened(RectNode& node);
void RefreshTexts();  // after a change of language
int Prepare();        // the work of a frame without its drawing, for measuring; returns the draw calls
void SetTextSource(ITextSource* source);
ITextSource* TextSource();

extern Event<Control&> Clicked;    // any control, before its own listeners hear of it: for a sound
extern Event<Control&> Submitted;  // Return has ended that text field, and goes on to the screen's main button

bool IsOver(Vec2 pixel);      // whether a control or picture takes a press there
bool HasPressed(int finger);  // whether it holds a control, also one that has hidden since
// At `Down`: whether it follows another press so soon that the player cannot have seen what is there now.
bool IsTooEarly(int finger);
Ref<Control> ControlAt(Vec2 pixel);  // the topmost at that point
// The control that a press there means. Fingers miss: where no control is, they press the nearest within 2 mm, unless
// that one wants to be hit exactly.
Ref<Control> ControlPressedAt(Vec2 pixel);

// The screen that players see before all others. For 0.3 s after a tap or click that has brought another one there, or
// another control to its place, the next at the same place is meant for what was there, presses nothing, and begins
// that time anew. While they play, only another screen counts: the buttons for moving take turns there.
void SetFront(const ObjectRef& screen, bool isPlaying = false);
void EndPause();  // the next press counts at once: the player has to answer what has happened

// Presses a control as a finger would, until it is released. One at a time; its finger is -1.
void PressKey(const Ref<Control>& control);
void ReleaseKey(bool click = true);
void ReleasePressed();                         // what a key or the mouse presses, as if the player let go of it
void PressAside(const Ref<Control>& control);  // as the right mouse button, which counts as a whole hold

}  // namespace Ui

// The nearest object of that name at any depth; "Worlds/List": a List anywhere in Worlds.
ObjectRef FindPart(const ObjectRef& root, std::string_view path);

// Bind() fills a member with a part that a template must have. All missing names of one screen are reported together.
void ReportMissing(const ObjectRef& root, std::string_view path);
template <class C>
void Bind(const ObjectRef& root, std::string_view path, Ref<C>& member) {
  ObjectRef object = FindPart(root, path);
  member = object ? object->Find<C>() : Ref<C>();
  if (!member) ReportMissing(root, path);
}
inline void Bind(const ObjectRef& root, std::string_view path, ObjectRef& member) {
  member = FindPart(root, path);
  if (!member) ReportMissing(root, path);
}

}  // namespace Qel::Engine
