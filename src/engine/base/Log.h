// The engine's log. Any thread. Lines go to standard error and to the two hooks, on the thread that writes them.
#pragma once
#include <cstdint>
#include <exception>
#include <string_view>

#include "engine/base/Event.h"

namespace Qel::Engine::Log {

enum class Level : uint8_t { Error, Assert, Warning, Info, Exception };

void Write(Level level, std::string_view text);
inline void Error(std::string_view text) { Write(Level::Error, text); }
inline void Warning(std::string_view text) { Write(Level::Warning, text); }
inline void Info(std::string_view text) { Write(Level::Info, text); }
void Exception(std::string_view doing, const std::exception& exception);  // "doing: what()"
void CurrentException(std::string_view doing);                            // inside a catch block

const char* Name(Level level);

extern Event<Level, std::string_view> OnMain;  // lines written by the main thread
extern Event<Level, std::string_view> OnAny;   // all lines; raised on any thread
void SetPrinting(bool on);                     // off: hooks only

}  // namespace Qel::Engine::Log
