// A log of one object's recent past, for debugging. Disabled, it costs nothing. One thread.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <thread>

namespace Qel::Core {

class HistoryContainer {
 public:
  explicit HistoryContainer(int maxLength = -1, bool enabled = true)  // below 1: no limit
      : _maxLength(maxLength), _enabled(enabled) {}

  void Add(std::string message, bool saveStacktrace = false);
  std::string Get(int count = -1) const;  // the newest, oldest first: number, thread, time, message, calls
  void Clear() { _history.clear(); }

 private:
  struct HistoryItem {
    std::thread::id ThreadId;
    int64_t Time;  // ticks, UTC
    std::string Message, Stacktrace;
  };

  std::deque<HistoryItem> _history;
  int _maxLength;
  bool _enabled;
};

}  // namespace Qel::Core
