/*
 * Turns the words of a binding text into records of a source and a code, and tells which letter
 * the player's keyboard has on a key. ParseBindings splits the text and hands each word to Parse,
 * which picks the source by its prefix and looks the rest up in a name table. The codes index the
 * button and axis states that InputSystem keeps. KeyCaps stands apart from that: it holds one row
 * of letters, replaced by Learn and read by LetterOn and CapOf.
 */
#include "engine/input/Bindings.h"

#include <stdexcept>
#include <utility>

#include "engine/base/Numbers.h"
#include "engine/base/Utf8.h"
#include "engine/base/Words.h"

namespace Qel::Engine {
namespace {

// Only keys whose names cannot be computed: FindKey works out letters, digits and F1 to F12
// itself.
constexpr std::pair<const char*, Key> KEY_NAMES[] = {{"Return", Key::Return},
                                                     {"Escape", Key::Escape},
                                                     {"Backspace", Key::Backspace},
                                                     {"Tab", Key::Tab},
                                                     {"Space", Key::Space},
                                                     {"Minus", Key::Minus},
                                                     {"Equals", Key::Equals},
                                                     {"LeftBracket", Key::LeftBracket},
                                                     {"RightBracket", Key::RightBracket},
                                                     {"Backslash", Key::Backslash},
                                                     {"Semicolon", Key::Semicolon},
                                                     {"Apostrophe", Key::Apostrophe},
                                                     {"Grave", Key::Grave},
                                                     {"Comma", Key::Comma},
                                                     {"Period", Key::Period},
                                                     {"Slash", Key::Slash},
                                                     {"CapsLock", Key::CapsLock},
                                                     {"PrintScreen", Key::PrintScreen},
                                                     {"Insert", Key::Insert},
                                                     {"Home", Key::Home},
                                                     {"PageUp", Key::PageUp},
                                                     {"Delete", Key::Delete},
                                                     {"End", Key::End},
                                                     {"PageDown", Key::PageDown},
                                                     {"Right", Key::Right},
                                                     {"Left", Key::Left},
                                                     {"Down", Key::Down},
                                                     {"Up", Key::Up},
                                                     {"PadDivide", Key::PadDivide},
                                                     {"PadMultiply", Key::PadMultiply},
                                                     {"PadMinus", Key::PadMinus},
                                                     {"PadPlus", Key::PadPlus},
                                                     {"PadEnter", Key::PadEnter},
                                                     {"PadPeriod", Key::PadPeriod},
                                                     {"Menu", Key::Menu},
                                                     {"LeftCtrl", Key::LeftCtrl},
                                                     {"LeftShift", Key::LeftShift},
                                                     {"LeftAlt", Key::LeftAlt},
                                                     {"RightCtrl", Key::RightCtrl},
                                                     {"RightShift", Key::RightShift},
                                                     {"RightAlt", Key::RightAlt},
                                                     {"SystemBack", Key::SystemBack}};

// The place in the table is the code that a binding stores, and InputSystem reads its button state
// with it. So the order must be that of the codes in pad events: "B" is 1, "Up" is 11.
constexpr const char* PAD_BUTTON_NAMES[] = {
    "A",  "B",    "X",    "Y",    "Back", "Guide", "Start", "LeftStick", "RightStick", "LeftShoulder", "RightShoulder",
    "Up", "Down", "Left", "Right"};
// Places are codes here too, from 0 for LeftX to 5 for RightTrigger.
constexpr const char* PAD_AXIS_NAMES[] = {"LeftX", "LeftY", "RightX", "RightY", "LeftTrigger", "RightTrigger"};

// Key::None for a name that nothing matches. Names are matched exactly, so "space" is not "Space".
Key FindKey(std::string_view name) {
  if (name.size() == 1 && name[0] >= 'A' && name[0] <= 'Z') return Key(int(Key::A) + name[0] - 'A');
  // Counts from Digit1, which leaves 0 to the line below.
  if (name.size() == 1 && name[0] >= '1' && name[0] <= '9') return Key(int(Key::Digit1) + name[0] - '1');
  if (name == "0") return Key::Digit0;
  // "F" alone has been taken as a letter above. "F12" gives F1 + 11; "F0", "F13" and "Fx" fall
  // through to the table and find nothing there.
  if (name.size() >= 2 && name[0] == 'F')
    if (int number = ReadNumber<int>(name.substr(1)).value_or(0); number >= 1 && number <= 12)
      return Key(int(Key::F1) + number - 1);
  for (auto& [known, key] : KEY_NAMES)
    if (name == known) return key;
  return Key::None;
}

// The size comes from the array itself, so a table can grow without a count to keep in step.
// Returns -1 if the name is not in it.
template <size_t N>
int FindName(const char* const (&names)[N], std::string_view name) {
  for (size_t i = 0; i < N; ++i)
    if (name == names[i]) return static_cast<int>(i);
  return -1;
}

Binding Parse(std::string_view word) {
  // A lone "-" is no sign but a name, and is refused below as unknown. Text keeps the whole word
  // with its minus, so that the bindings can be written out again as they were read.
  Binding binding{Binding::Source::Key, 0, word.starts_with('-') && word.size() > 1, std::string(word)};
  std::string_view name = word.substr(binding.IsBackwards ? 1 : 0);
  // Stays negative until a table or FindKey knows the name; each branch relies on the one check at
  // the end.
  int code = -1;
  if (name.starts_with("mouse:")) {
    binding.From = Binding::Source::Mouse;
    constexpr const char* BUTTONS[] = {"left", "middle", "right"};
    // left is 0, middle 1 and right 2, the numbers that InputSystem expects in pointer events.
    code = FindName(BUTTONS, name.substr(6));
  } else if (name.starts_with("wheel:")) {
    binding.From = Binding::Source::Wheel;
    constexpr const char* DIRECTIONS[] = {"up", "down"};
    // up is 0 and down 1, as InputSystem::State::OnPointer counts them.
    code = FindName(DIRECTIONS, name.substr(6));
  } else if (name.starts_with("pad:")) {
    binding.From = Binding::Source::PadButton;
    code = FindName(PAD_BUTTON_NAMES, name.substr(4));
    // Buttons and axes share the prefix, and no name stands in both tables. "pad:Left" is button
    // 13; "pad:LeftX" is no button, and so becomes axis 0.
    if (code < 0) {
      binding.From = Binding::Source::PadAxis;
      code = FindName(PAD_AXIS_NAMES, name.substr(4));
    }
  } else if (Key key = FindKey(name); key != Key::None) {
    code = static_cast<int>(key);
  }
  // Must come before the cast: as uint16_t a -1 would pass for code 65535.
  if (code < 0) throw std::invalid_argument("Nothing is called \"" + std::string(word) + "\"");
  binding.Code = static_cast<uint16_t>(code);
  return binding;
}

}  // namespace

// One unknown word throws for the whole text, so a caller gets all of its bindings or none.
std::vector<Binding> ParseBindings(std::string_view text) {
  std::vector<Binding> all;
  for (std::string_view word : Words(text)) all.push_back(Parse(word));
  return all;
}

// One element for each letter, not for each byte, because LetterOn takes the distance from Key::A
// as the index. TakeLetter moves `at` on.
bool KeyCaps::Learn(std::string_view letters) {
  std::u32string now;
  for (size_t at = 0; at < letters.size();) now.push_back(TakeLetter(letters, at));
  if (now.find(U'E') == now.npos) now.clear();  // not a Latin keyboard: each of those has an E
  // Compares the old row with the new one while storing it. An unusable layout after another
  // unusable one is no change, as both are empty.
  return std::exchange(_letters, now) != now;
}

char32_t KeyCaps::LetterOn(Key key) const {
  // Wraps round to a huge number for keys before Key::A, which the next line turns away before the
  // index is used.
  const size_t index = size_t(key) - size_t(Key::A);
  if (key < Key::A || key > Key::Slash) return 0;
  // A space in the row marks a key without a letter or sign. On a French layout the row has A at
  // index 16, so Key::Q gives A.
  if (index < _letters.size()) return _letters[index] == ' ' ? 0 : _letters[index];
  // No layout is known for this key: Key::Q gives A + 16, which is Q, and the keys after Z give 0.
  return key <= Key::Z ? U'A' + char32_t(index) : 0;
}

std::string KeyCaps::CapOf(std::string_view key) const {
  std::string cap;
  // Only names of one capital letter are translated. "Space", "F1" or "1" come back as they are,
  // and so does a letter whose key has no cap.
  if (key.size() == 1 && key[0] >= 'A' && key[0] <= 'Z')
    if (const char32_t letter = LetterOn(FindKey(key))) AddLetter(cap, letter);
  return cap.empty() ? std::string(key) : cap;
}

}  // namespace Qel::Engine
