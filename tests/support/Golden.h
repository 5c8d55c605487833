// Big tables are guarded by a text file that says in plain lines what they hold. When a change is meant, run the test
// program with QUARVO_GOLDEN=write and review what changed in the file.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>

namespace Qel::Quarvo {

inline void ExpectGolden(const std::string& text, const std::string& fileInTests) {
  const std::string path = std::string(QUARVO_SOURCE_DIR "/tests/") + fileInTests;
  const char* golden = std::getenv("QUARVO_GOLDEN");
  if (golden && std::string_view(golden) == "write") std::ofstream(path) << text;
  std::ifstream file(path);
  std::stringstream expected;
  expected << file.rdbuf();
  EXPECT_EQ(text, expected.str());
}

}  // namespace Qel::Quarvo
