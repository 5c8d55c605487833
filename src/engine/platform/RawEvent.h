// What the system reports, before anybody gives it a meaning.
#pragma once
#include <cstdint>
#include <string>

#include "engine/base/Vec.h"
#include "engine/platform/Key.h"

namespace Qel::Engine {

enum class PadButton : uint8_t {
  A,
  B,
  X,
  Y,
  Back,
  Guide,
  Start,
  LeftStick,
  RightStick,
  LeftShoulder,
  RightShoulder,
  Up,
  Down,
  Left,
  Right
};
enum class PadAxis : uint8_t { LeftX, LeftY, RightX, RightY, LeftTrigger, RightTrigger };

struct RawEvent {
  enum class Kind : uint8_t {
    KeyDown,       // Code, IsRepeat
    KeyUp,         // Code
    Text,          // Text: typed characters, UTF-8
    Composing,     // Text: a syllable or word that the input method has not finished yet; empty: nothing any more
    Keymap,        // Text: what the player's keyboard has on the keys from Key::A to Key::Slash; a space: no letter
    PointerMove,   // Position, Delta
    PointerDown,   // Code: 0 left, 1 middle, 2 right; Position
    PointerUp,     // Code, Position: as with PointerDown
    Wheel,         // Delta, in notches; y > 0 is away from the player
    TouchDown,     // Id, Position
    TouchMove,     // Id, Position, Delta
    TouchUp,       // Id, Position
    PadConnected,  // Id
    PadGone,       // Id
    PadDown,       // Id, Code: PadButton
    PadUp,         // Id, Code: PadButton
    PadMove,       // Id, Code: PadAxis; Value: -1..1, up and right positive; triggers 0..1
    Resized,       // the new size is that of the window
    Minimized,
    Restored,
    FocusGained,
    FocusLost,
    CloseRequested,
    LowMemory
  };

  Kind What;
  bool IsRepeat = false;
  uint16_t Code = 0;
  int64_t Id = 0;
  Vec2 Position{0}, Delta{0};  // pixels from the bottom left, y up
  float Value = 0;
  std::string Text = {};

  Engine::Key Key() const { return static_cast<Engine::Key>(Code); }
};

}  // namespace Qel::Engine
