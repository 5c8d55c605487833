// Big tables are guarded by a text file that says in plain lines what they hold. When a change is meant, run the test
// program with QUARVO_NEW_TEXTS=1 and review what changed in the file.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "tests/support/Folders.h"

namespace Qel::Testing {

// The lines in which two texts differ, as new, missing or changed: those that begin alike, up to a colon, are one line
// that changed. Empty when the texts are equal.
inline std::string Differences(const std::string& written, const std::string& now) {
  if (written == now) return {};
  auto linesOf = [](const std::string& text) {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) lines.push_back(line);
    return lines;
  };
  auto keyOf = [](const std::string& line) { return line.substr(0, line.find(':')); };
  std::vector<std::string> missing = linesOf(written), added;
  for (const std::string& line : linesOf(now)) {
    auto same = std::ranges::find(missing, line);
    if (same == missing.end())
      added.push_back(line);
    else
      missing.erase(same);
  }
  std::string found;
  for (const std::string& line : added) {
    auto before = std::ranges::find(missing, keyOf(line), keyOf);
    if (before == missing.end()) {
      found += "  new:     " + line + "\n";
    } else {
      found += "  changed: " + *before + "\n      now: " + line + "\n";
      missing.erase(before);
    }
  }
  for (const std::string& line : missing) found += "  missing: " + line + "\n";
  if (found.empty()) found = "  the same lines in another order\n";
  return found;
}

inline void ExpectGolden(const std::string& text, const std::string& fileInTests) {
  const std::filesystem::path path = TestsFolder() / fileInTests;
  if (std::getenv("QUARVO_NEW_TEXTS")) std::ofstream(path) << text;
  std::ostringstream written;
  written << std::ifstream(path).rdbuf();
  const std::string differences = Differences(written.str(), text);
  if (differences.empty()) return;
  ADD_FAILURE() << "tests/" << fileInTests << " says otherwise:\n"
                << differences
                << "Where this is meant, run the program with QUARVO_NEW_TEXTS=1: it writes the file anew.";
}

}  // namespace Qel::Testing
