// Small letters and capitals of all scripts. Any thread.
#pragma once

#include <string>

namespace Qel::Engine {

// For searching by name: both sides of the comparison go through it. Without accents, since many leave them out: "épée"
// and "epee" become "EPEE", "зелёный" is "ЗЕЛЕНЫЙ", and "ı", "i" and "İ" all "I". Letters that no one would mix up stay
// apart, such as "й" and "и". What is no UTF-8 stays as it is.
std::string ToPlainCapitals(const std::string& text);

// A name, or what is looked for, where those with the very accents that were typed come first.
struct SearchText {
  SearchText() = default;
  explicit SearchText(const std::string& text);

  std::string Written;  // in capitals
  std::string Plain;    // by ToPlainCapitals()
};

// As titles are written in the language of the game: in Turkish, the capital of "i" is "İ".
std::string ToCapitals(const std::string& text);
void SetTurkishCapitals(bool on);

bool IsLowerCase(char32_t letter);

}  // namespace Qel::Engine
