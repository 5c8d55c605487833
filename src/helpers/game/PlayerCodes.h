// The short codes that players tell each other instead of their ids: base 36, a to z then 0 to 9, the lowest digit
// first, at least six characters. Any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Qel::Quarvo {

int ToInt(char c);       // the value of a digit, -1 for what is none
char ToChar(int64_t n);  // std::out_of_range for what no single digit stands for

std::optional<int64_t> CodePlayerId(std::string_view key);  // nothing when a character is foreign
std::string DecodePlayerId(int64_t id);                     // empty for a negative id: no such player

}  // namespace Qel::Quarvo
