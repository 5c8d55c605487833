// A log that puts the name of its owner's class before each line. Any thread.
#pragma once

#include <string>

#include "core/DebugQel.h"

namespace Qel::Core {

class QelLogger {
 public:
  explicit QelLogger(std::string className) : _classPrefix(std::move(className) + ": ") {}

  void Log(const std::string& message) const { DebugQel::LogDebugError(_classPrefix + message); }
  void LogException(const std::exception& exception) const { DebugQel::LogException(exception); }

 private:
  std::string _classPrefix;
};

}  // namespace Qel::Core
