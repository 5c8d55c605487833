/*
 * Decides whether a line may be printed and hands it to the engine's log. Warnings and errors drop
 * empty texts, pass CanPrint and are then dressed by CreateColorMessage; exceptions pass the same
 * gate but go out as they are. The level is shared by all threads, while the thread number belongs
 * to the thread that prints.
 */
#include "core/DebugQel.h"

#include <atomic>
#include <cstdio>
#include <string>

#include "engine/base/Color.h"
#include "engine/base/Log.h"

namespace Qel::Core::DebugQel {

namespace {

std::atomic<LogLevel> level = LogLevel::Errors;

std::atomic<int> threads = 0;
thread_local const int threadNumber = ++threads;  // in order of their first line

// True when all of bits are in set: 5 has 4, but 1 does not have 3. None is 0 and so counts as
// part of every set.
bool Has(LogCategory set, LogCategory bits) {
  return (static_cast<int32_t>(set) & static_cast<int32_t>(bits)) == static_cast<int32_t>(bits);
}

// 5 gives "Any, Multiplayer"; 0, or bits without a name here, give "None".
std::string NameOf(LogCategory category) {
  std::string names;
  for (const auto& [bit, name] : {std::pair(LogCategory::Any, "Any"), std::pair(LogCategory::RESTApi, "RESTApi"),
                                  std::pair(LogCategory::Multiplayer, "Multiplayer")})
    if (Has(category, bit)) names.append(names.empty() ? "" : ", ").append(name);
  return names.empty() ? "None" : names;
}

}  // namespace

// Relaxed order is enough, since no other data is published through the level; another thread may
// see a change slightly later.
LogLevel Level() { return level.load(std::memory_order_relaxed); }
void SetLevel(LogLevel value) { level.store(value, std::memory_order_relaxed); }

// Until SetLevel(All) is called this refuses everything, errors included, because the level starts
// at Errors.
bool CanPrint(LogCategory category) {
  return Level() == LogLevel::All && (Has(EnabledLogCategory, LogCategory::Any) || Has(EnabledLogCategory, category));
}

std::string CreateColorMessage(std::string_view message, LogCategory category) {
  if (!EnableColors) return std::string(message);
  using namespace LogColorTag;
  char id[16];
  std::snprintf(id, sizeof id, "%02d", threadNumber);
  // Only the exact value RESTApi is blue; combined with another bit it is black. Thread 3 gives
  // "<color=#0000FF>03:RESTApi</color>=> " before the message.
  std::string line(category == LogCategory::RESTApi ? BlueTag : BlackTag);
  return line.append(id).append(Semi).append(NameOf(category)).append(EndTag).append(message);
}

std::string LogColorTag::ColorToTag(const Engine::Color& color) {
  // The fraction is cut off, not rounded: 0.5 becomes 127, printed as 7F. Each component times 255
  // must fit a byte.
  char tag[32];
  std::snprintf(tag, sizeof tag, "<color=#%02X%02X%02X>", uint8_t(color.R * 255), uint8_t(color.G * 255),
                uint8_t(color.B * 255));
  return tag;
}

void LogWarning(std::string_view message, LogCategory category) {
  if (!message.empty() && CanPrint(category)) Engine::Log::Warning(CreateColorMessage(message, category));
}

void LogError(std::string_view message, LogCategory category) {
  if (!message.empty() && CanPrint(category)) Engine::Log::Error(CreateColorMessage(message, category));
}

void LogException(const std::exception& exception, LogCategory category) {
  if (*exception.what() && CanPrint(category)) Engine::Log::Write(Engine::Log::Level::Exception, exception.what());
}

void LogCaught(std::string_view where, LogCategory category) {
  if (CanPrint(category)) Engine::Log::CurrentException(where);
}

}  // namespace Qel::Core::DebugQel
