// The base of the suites that tell how far a run has come: one line when a suite or a test begins and ends. Main
// thread.
//
// Tests that a suite registers as scheduled run only where the variable SCHEDULED_JOB is set; elsewhere they fail at
// once.
#pragma once

#include <chrono>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>

#include "playtests/framework/OtherGame.h"
#include "playtests/framework/PlayTest.h"

namespace Qel::Quarvo::PlayTests {

struct ScheduledOnlyTestException : std::runtime_error {
  explicit ScheduledOnlyTestException(std::string_view methodName)
      : runtime_error("This test will run only on scheduled job. " + std::string(methodName)) {}
};

// Totals over all suites of the program.
namespace ReflectiveHelper {
int CountDerivedTypes(bool ignoreEmpty);  // suites of the base; without those that have no marked test
int CountAttributes();                    // marked tests in them
}  // namespace ReflectiveHelper

class PlayTestBase : public PlayTest {
 public:
  static int GlobalClassCounter();  // suites that have begun
  static int TotalTestsStarted();
  static bool IsScheduledJob();

  void OneTimeSetUp() override;
  void SetUp() override;
  void TestStarted(std::string_view caller) override;
  void TearDown() override;
  void OneTimeTearDown() override;

  int CompareTo(const PlayTestBase& other) const { return _name.compare(other._name); }

 protected:
  PlayTestBase() = default;
  void RegisterScheduledTest(std::string_view caller) { ScheduledOnlyTests.emplace(caller); }
  virtual bool CheckAttributes(std::string_view caller) const;  // true: the test does not belong to this run

  // Starts another game or program, which ends with the test.
  OtherGame& StartOtherGame(const std::string& name);
  OtherProgram& StartProgram(const std::string& name, const std::vector<std::string>& arguments = {});  // as "standin"

  std::set<std::string, std::less<>> ScheduledOnlyTests;

 private:
  using Clock = std::chrono::steady_clock;
  std::string Place(bool withTest) const;

  std::string _name;
  int _classCounter = 0, _testCounter = 0;
  std::string _currentTest;  // empty: none has started
  Clock::time_point _start;
  Clock::duration _totalTime{};
  std::vector<std::unique_ptr<OtherGame>> _otherGames;
  std::vector<std::unique_ptr<OtherProgram>> _otherPrograms;
};

}  // namespace Qel::Quarvo::PlayTests
