/*
 * Keeps messages with their thread, time and, on request, call stack. Add puts the newest at the
 * back and drops the oldest at the front once the limit is passed; Get formats the newest ones as
 * text.
 */
#include "core/collections/HistoryContainer.h"

#include <execinfo.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <sstream>

#include "engine/frame/Time.h"

namespace Qel::Core {

namespace {

// Who called whom, a line each: program and address, for addr2line.
std::string CurrentStacktrace() {
  // Deeper stacks are cut off after 64 calls.
  void* frames[64];
  const int count = backtrace(frames, std::size(frames));
  // The array and its strings are one block from malloc, so a single free releases both. If it is
  // null, the text stays empty.
  const std::unique_ptr<char*, decltype(&std::free)> names(backtrace_symbols(frames, count), &std::free);
  std::string text;
  // Entry 0 is this function itself and is left out.
  for (int i = 1; names && i < count; i++) text.append(i > 1 ? "\n" : "").append(names.get()[i]);
  return text;
}

}  // namespace

void HistoryContainer::Add(std::string message, bool saveStacktrace) {
  if (!_enabled) return;
  _history.push_back({std::this_thread::get_id(), Engine::Time::UtcTicks(), std::move(message),
                      saveStacktrace ? CurrentStacktrace() : std::string()});
  // Each call adds one entry, so removing one is enough to stay within the limit.
  if (_maxLength > 0 && static_cast<int>(_history.size()) > _maxLength) _history.pop_front();
}

std::string HistoryContainer::Get(int count) const {
  int size = static_cast<int>(_history.size());
  if (count < 0 || count > size) count = size;
  std::ostringstream text;
  for (int i = 0; i < count; i++) {
    // With 10 entries and a count of 3 this reads 7, 8 and 9. The printed numbers start at 0 in
    // each text and do not identify an entry for good.
    const HistoryItem& item = _history[size - count + i];
    // The remainder drops the date and leaves the time of day: 3661 seconds print as 01:01:01,
    // followed by the ticks of the begun second in seven digits.
    int64_t time = item.Time % (24 * 3600 * Engine::Time::TICKS_PER_SECOND), seconds = time / 10'000'000;
    char number[16], clock[64];
    std::snprintf(number, sizeof number, "%04X", static_cast<unsigned>(i));
    std::snprintf(clock, sizeof clock, "%02d:%02d:%02d.%07d", int(seconds / 3600), int(seconds / 60 % 60),
                  int(seconds % 60), int(time % Engine::Time::TICKS_PER_SECOND));
    text << (i ? ";\n" : "") << number << ' ' << item.ThreadId << ' ' << clock << ": " << item.Message;
    if (!item.Stacktrace.empty()) text << '\n' << item.Stacktrace;
  }
  return text.str();
}

}  // namespace Qel::Core
