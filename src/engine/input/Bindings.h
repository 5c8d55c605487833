// What the bindings are called, as in "-A pad:LeftX" (engine/input/Input.h lists the words), and what the player's keys
// are called by their caps. Knows nothing of what is pressed.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/platform/Key.h"

namespace Qel::Engine {

struct Binding {
  enum class Source : uint8_t { Key, Mouse, Wheel, PadButton, PadAxis };

  Source From;
  uint16_t Code;
  bool IsBackwards = false;  // for wheels and axes that are read as buttons: the other direction
  std::string Text;
};

std::vector<Binding> ParseBindings(std::string_view text);  // throws std::invalid_argument with the unknown word

class KeyCaps {
 public:
  bool Learn(std::string_view letters);       // of RawEvent::Kind::Keymap; whether they are others than before
  char32_t LetterOn(Key key) const;           // 0: neither a letter nor a sign
  std::string CapOf(std::string_view) const;  // of a key named in a binding

 private:
  std::u32string _letters;  // on the keys from Key::A on; empty: as on an English keyboard
};

}  // namespace Qel::Engine
