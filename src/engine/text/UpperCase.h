// Small letters and capitals of all scripts. Any thread.
#pragma once

#include <string>

namespace Qel::Engine {

// For searching by name: both sides of the comparison go through it. What is no UTF-8 stays as it is.
std::string ToUpperCase(const std::string& text);
bool IsLowerCase(char32_t letter);

}  // namespace Qel::Engine
