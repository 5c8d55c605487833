// The game's log. Any thread. A line is printed only when the level is All and its category is enabled; a refused line
// costs a few comparisons, so build long texts only after asking CanPrint.
#pragma once

#include <atomic>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>

namespace Qel::Engine {
struct Color;
}

namespace Qel::Core::DebugQel {

enum class LogLevel : int32_t { Exceptions = 0, Errors = 1, Warnings = 2, All = 3 };

enum class LogCategory : int32_t { None = 0, Any = 1, RESTApi = 2, Multiplayer = 4 };  // bits

inline constexpr LogCategory EnabledLogCategory = LogCategory::Any;  // Any: every one is
inline std::atomic<bool> EnableColors = false;  // lines begin with their thread and category, as coloured rich text

LogLevel Level();  // Errors at start
void SetLevel(LogLevel level);
bool CanPrint(LogCategory category = LogCategory::Any);

inline void Log(std::string_view, LogCategory = LogCategory::Any) {}            // prints nothing in this build
inline void LogDebugError(std::string_view, LogCategory = LogCategory::Any) {}  // prints nothing in this build
void LogWarning(std::string_view message, LogCategory category = LogCategory::Any);
void LogError(std::string_view message, LogCategory category = LogCategory::Any);
void LogException(const std::exception& exception, LogCategory category = LogCategory::Any);

// The line as it is printed.
std::string CreateColorMessage(std::string_view message, LogCategory category);

namespace LogColorTag {
inline constexpr std::string_view Semi = ":", EndTag = "</color>=> ", BlackTag = "<color=#000000>",
                                  BlueTag = "<color=#0000FF>";
std::string ColorToTag(const Engine::Color& color);  // "<color=#RRGGBB>"; without transparency
}  // namespace LogColorTag

// Inside a catch block: logs what was caught, whatever its type.
void LogCaught(std::string_view where, LogCategory category = LogCategory::Any);

}  // namespace Qel::Core::DebugQel
