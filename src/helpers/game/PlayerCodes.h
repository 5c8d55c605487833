// The short codes that players tell each other instead of their ids: base 36, a to z then 0 to 9, the lowest digit
// first, at least six characters. Any thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Qel::Quarvo {

std::optional<int64_t> CodePlayerId(std::string_view key);  // nothing when a character is foreign
std::string DecodePlayerId(int64_t id);                     // empty for a negative id: no such player

}  // namespace Qel::Quarvo
