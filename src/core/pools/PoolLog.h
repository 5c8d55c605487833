// What pools tell a developer: when they are made, trimmed and emptied, what they refuse, and which objects travel
// between threads. Any thread.
#pragma once

#include <atomic>
#include <string_view>
#include <typeinfo>

namespace Qel::Core {

inline std::atomic<bool> DebugPoolsEnabled = false;  // false: pools log nothing

namespace Detail {

// Logs a line with the kind of the pooled objects before it; "{0}" stands for the number. Not while a pool is locked.
void TellOfPool(const std::type_info& objects, std::string_view line, int number = 0);

}  // namespace Detail
}  // namespace Qel::Core
