/*
 * Formats a line, prints it to standard error if that is on, then raises OnAny and, on the main
 * thread, OnMain, all before Write returns.
 */
#include "engine/base/Log.h"

#include <atomic>
#include <cstdio>
#include <exception>
#include <string>

#include "engine/base/MainThread.h"

namespace Qel::Engine::Log {

namespace {

std::atomic<bool> isPrinting{true};

}  // namespace

Event<Level, std::string_view> OnMain;
Event<Level, std::string_view> OnAny;

void Write(Level level, std::string_view text) {
  if (isPrinting.load(std::memory_order_relaxed)) {
    std::string line = std::string(Name(level)) + ": " + std::string(text) + "\n";
    std::fwrite(line.data(), 1, line.size(), stderr);  // one call, so that lines of several threads do not mix
  }
  // An exception from a handler here reaches the caller of Write, and OnMain is then not raised.
  OnAny.Raise(level, text);
  if (IsMainThread()) OnMain.Raise(level, text);
}

void Exception(std::string_view doing, const std::exception& exception) {
  Write(Level::Exception, std::string(doing) + ": " + exception.what());
}

void CurrentException(std::string_view doing) {
  try {
    // Throws the exception being handled once more to learn its type. With none being handled,
    // this ends the program.
    throw;
  } catch (const std::exception& exception) {
    Exception(doing, exception);
  } catch (...) {
    Write(Level::Exception, std::string(doing) + ": an exception without text");
  }
}

const char* Name(Level level) {
  // Must keep the order of the Level enum, whose value is the index: Warning is 2.
  constexpr const char* NAMES[] = {"Error", "Assert", "Warning", "Info", "Exception"};
  return NAMES[static_cast<int>(level)];
}

void SetPrinting(bool on) { isPrinting = on; }

}  // namespace Qel::Engine::Log
