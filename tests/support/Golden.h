// Big tables are guarded by a text file that says in plain lines what they hold. When a change is meant, run the test
// program with QUARVO_NEW_TEXTS=1 and review what changed in the file.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>

#include "tests/support/Folders.h"

namespace Qel::Testing {

inline void ExpectGolden(const std::string& text, const std::string& fileInTests) {
  const std::filesystem::path path = TestsFolder() / fileInTests;
  if (std::getenv("QUARVO_NEW_TEXTS")) std::ofstream(path) << text;
  std::ifstream file(path);
  std::istringstream actual(text);
  std::string expectedLine, actualLine;
  int faults = 0;
  for (int line = 1; faults < 10; ++line) {
    bool hasExpected = bool(std::getline(file, expectedLine)), hasActual = bool(std::getline(actual, actualLine));
    if (!hasExpected && !hasActual) break;
    if (hasExpected == hasActual && expectedLine == actualLine) continue;
    ++faults;
    ADD_FAILURE() << fileInTests << ':' << line << "\n  written: " << (hasExpected ? expectedLine : "(end)")
                  << "\n  now:     " << (hasActual ? actualLine : "(end)");
  }
  if (faults) ADD_FAILURE() << "Where this is meant, run the program with QUARVO_NEW_TEXTS=1: it writes the file anew.";
}

}  // namespace Qel::Testing
