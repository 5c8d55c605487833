// The lines that tell how a whole run gets on, in the one file that the environment names. Without it nobody listens.
#pragma once

#include <cstdlib>
#include <fstream>
#include <string>

#include "core/DebugQel.h"
#include "shell/localization/DisplayTexts.h"

namespace Qel::Quarvo::PlayTests {

class TestLogger {
 public:
  TestLogger() {
    const char* path = std::getenv("CUSTOM_LOG_FILE_PATH");
    if (path && *path) _filePath = FixArgsParam(path);
  }

  // The file is opened anew for each line, so that whoever started the run can read along.
  void Log(const std::string& message) const {
    if (_filePath.empty()) return;
    std::ofstream file(_filePath, std::ios::app);
    file << message << '\n';
    if (!file.flush()) Core::DebugQel::LogWarning("Can't write log file:\n" + _filePath);
  }

 private:
  std::string _filePath;
};

}  // namespace Qel::Quarvo::PlayTests
