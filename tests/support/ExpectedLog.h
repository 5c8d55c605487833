// A test fails on every error line that it did not announce.
#pragma once
#include <string>

namespace Qel::Testing {

// Announces error lines that contain `part` for as long as it lives. Fails the test when none came.
class ExpectedLog {
 public:
  explicit ExpectedLog(std::string part);
  ~ExpectedLog();
  ExpectedLog(const ExpectedLog&) = delete;
  int Count() const;
};

}  // namespace Qel::Testing
