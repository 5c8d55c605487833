// Capitals for searching by name: both sides of the comparison go through it. Any thread.
#pragma once

#include <string>

namespace Qel::Quarvo {

std::string ToUpperCase(const std::string& text);  // UTF-8, letters of all scripts; what is no UTF-8 stays as it is

}  // namespace Qel::Quarvo
