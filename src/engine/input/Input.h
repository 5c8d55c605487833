// What the player wants to do, whatever device says so: named actions that are bound to keys, mouse and pad.
// Main thread. Edges (WentDown, WentUp) last for one frame.
//
// Bindings stand in Input/Default.xml: <Action name="Jump" bindings="Space pad:A"/>. A binding is a key
// (engine/platform/Key.h, "1" for Digit1), mouse:left|middle|right, wheel:up|down, pad:BUTTON or pad:AXIS; a minus
// sign in front makes it count backwards ("-A D").
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

#include "engine/base/Event.h"
#include "engine/base/Geometry.h"
#include "engine/base/Vec.h"
#include "engine/platform/Key.h"

namespace Qel::Engine {

struct TouchHub;

enum class ActionId : uint16_t {};

enum class InputDevice : uint8_t { Keyboard, Touch, Pad };  // Keyboard: and mouse

// Takes what is typed while it has the focus: keys are no actions then, nor later, until they are let go.
class ITextTarget {
 public:
  virtual ~ITextTarget() = default;
  virtual void OnText(std::string_view typed) = 0;            // UTF-8
  virtual void OnComposing(std::string_view unfinished) = 0;  // by an input method, as for Chinese; empty: nothing
  virtual void KeepComposed() = 0;  // makes the unfinished text part of the text: the input method loses the keyboard
  virtual void OnKey(Key key, bool isRepeat) = 0;  // Escape too
};

namespace Input {

ActionId Action(std::string_view name);  // ask once and keep the answer
bool IsDown(ActionId action);
bool WentDown(ActionId action);
int Presses(ActionId action);         // how often it was pressed in this frame; each notch of a wheel counts
bool WentDownTwice(ActionId action);  // this frame for the second time within 0.3 s
bool WentUp(ActionId action);
float Value(ActionId action);  // -1..1; dead zone of sticks 0.2

std::string Bindings(ActionId action);
void SetBindings(ActionId action, std::string_view bindings);  // throws std::invalid_argument with the unknown word
void ResetBindings();                                          // as in the file

// Keys are known by their places. These tell what the player's keyboard has there: on a French one A lies on Key::Q. On
// keyboards that are not Latin it is the English letter.
char32_t LetterOn(Key key);                // capital letter or sign on that key of the player's keyboard; 0: neither
std::string KeyCap(std::string_view key);  // label on the player's keyboard for a key named in a binding

bool IsKeyDown(Key key);
bool WentKeyDown(Key key);
bool EnterPressed();  // Return or the keypad's Enter, this frame
bool IsShiftDown();
bool IsCtrlDown();
bool IsPressing();  // anything on any device, whether or not it is bound to an action

TouchHub& Touches();
extern Event<> BackPressed;                // the system's back button, Escape, or their counterparts on a pad
extern Event<Vec2, Vec2, bool&> Scrolled;  // wheel over a free pointer: position, notches, "somebody took it"
extern Event<Vec2> PressedAside;           // the right button over a free pointer, with its position
extern Event<> ReleasedAside;              // the same button is let go
extern Event<bool> PadConnected;
extern Event<InputDevice> DeviceChanged;  // also when the keyboard layout has changed
InputDevice ActiveDevice();

void SetTextTarget(ITextTarget* target);  // null: nobody types; also shows or hides the keyboard of the device
ITextTarget* TextTarget();
void HearLooseText(bool on);             // whether what is typed without a target is wanted, too
const std::string& LooseText();          // that, of this frame; its keys are actions as well
void PlaceTextInput(const Rect& caret);  // in pixels: the input method shows its list of candidates there
void DropComposed(std::string text);     // the target has taken it already, but the input method may still send it
void ResetInputMethod();                 // what it composes is over
// The field is taken away while somebody types. Did he so within the last second, keys do nothing for a second, or he
// would type on into the game. The mouse works at once, and a key that he still holds then counts.
void InterruptTyping();

// What went down in this frame counts as let go until it is pressed anew: a press that closes a screen does no more.
void SwallowHeld();
void ReleaseAll();  // as if everything held were let go; happens by itself when the window loses its focus

}  // namespace Input
}  // namespace Qel::Engine
