#include "core/DebugQel.h"

#include <atomic>
#include <string>

#include "engine/base/Log.h"

namespace Qel::Core::DebugQel {

namespace {

constexpr LogCategory ENABLED_LOG_CATEGORY = LogCategory::Any;

std::atomic<LogLevel> level = LogLevel::Errors;

}  // namespace

LogLevel Level() { return level.load(std::memory_order_relaxed); }
void SetLevel(LogLevel value) { level.store(value, std::memory_order_relaxed); }

bool CanPrint(LogCategory category) {
  if (Level() < LogLevel::All) return false;
  auto enabled = static_cast<int32_t>(ENABLED_LOG_CATEGORY), asked = static_cast<int32_t>(category);
  return enabled & static_cast<int32_t>(LogCategory::Any) || (asked & enabled) == asked;
}

void LogWarning(std::string_view message, LogCategory category) {
  if (!message.empty() && CanPrint(category)) Engine::Log::Warning(message);
}

void LogError(std::string_view message, LogCategory category) {
  if (!message.empty() && CanPrint(category)) Engine::Log::Error(message);
}

void LogException(const std::exception& exception, LogCategory category) {
  if (*exception.what() && CanPrint(category)) Engine::Log::Write(Engine::Log::Level::Exception, exception.what());
}

void LogCaught(std::string_view where, LogCategory category) {
  if (CanPrint(category)) Engine::Log::CurrentException(where);
}

}  // namespace Qel::Core::DebugQel
