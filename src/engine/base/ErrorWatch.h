// Notes the errors that are written to the log for as long as it lives: failed assertions and exceptions too. Runs that
// nobody looks at are judged by it. Any thread.
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "engine/base/Delegate.h"
#include "engine/base/Log.h"

namespace Qel::Engine {

class ErrorWatch {
 public:
  ErrorWatch() { Log::OnAny.Add(Handler()); }
  ~ErrorWatch() { Log::OnAny.Remove(Handler()); }
  ErrorWatch(const ErrorWatch&) = delete;

  int Count() const {
    std::lock_guard guard(_lock);
    return _count;
  }
  std::string First() const {  // empty: none
    std::lock_guard guard(_lock);
    return _first;
  }
  void Forget() {
    std::lock_guard guard(_lock);
    _count = 0;
    _first.clear();
    _expected.clear();
  }
  void Expect(std::string text) {  // errors that contain this text are ignored until Forget()
    std::lock_guard guard(_lock);
    _expected.push_back(std::move(text));
  }

 private:
  using Lines = Delegate<Log::Level, std::string_view>;
  Lines Handler() { return Lines::Bind<&ErrorWatch::OnLine>(this); }
  void OnLine(Log::Level level, std::string_view text) {
    if (level == Log::Level::Info || level == Log::Level::Warning) return;
    std::lock_guard guard(_lock);
    for (const std::string& expected : _expected)
      if (text.find(expected) != text.npos) return;
    if (_count++ == 0) _first = text;
  }

  mutable std::mutex _lock;
  int _count = 0;
  std::string _first;
  std::vector<std::string> _expected;
};

}  // namespace Qel::Engine
