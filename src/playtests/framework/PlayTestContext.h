// Breadcrumbs: the lines of code that led to a wait. When it fails, its message shows them all. Copies share them.
//
// `{}` in place of a context begins one at that line.
#pragma once

#include <memory>
#include <source_location>
#include <string>
#include <vector>

#include "core/DebugQel.h"

namespace Qel::Quarvo::PlayTests {

class PlayTestContext {
 public:
  explicit PlayTestContext(bool debug) : _debug(debug) {}
  PlayTestContext(std::source_location where = std::source_location::current()) : PlayTestContext(false) { Add(where); }

  static inline int DebugCounter = 0;  // of the lines that contexts with `debug` have written in this test

  const PlayTestContext& Add(std::source_location where = std::source_location::current()) const {
    _stackTraces->push_back(where);
    if (_debug) {
      std::string number = std::to_string(DebugCounter++);
      number.insert(0, number.size() < 5 ? 5 - number.size() : 0, '0');
      Core::DebugQel::Log("$$$[" + number + "]: " + ToString());
    }
    return *this;
  }

  std::string ToString() const {
    std::string text;
    for (const std::source_location& trace : *_stackTraces) {
      const std::string file = trace.file_name();
      text += "\n---\n" + std::string(trace.function_name()) + ", " + file.substr(file.rfind('/') + 1) + ":" +
              std::to_string(trace.line());
    }
    return text;
  }

 private:
  std::shared_ptr<std::vector<std::source_location>> _stackTraces =
      std::make_shared<std::vector<std::source_location>>();
  bool _debug;
};

}  // namespace Qel::Quarvo::PlayTests
