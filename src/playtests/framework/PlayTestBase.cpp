/*
 * Counts suites and tests over a whole run and logs a line when a suite or a test begins or ends.
 * One run object, made at first use, holds the totals, and each suite object adds its own counters
 * and time. OneTimeSetUp takes the suite's number and name, so it has to come before the other
 * hooks. Within a test, SetUp empties the test's name, TestStarted sets it, and TearDown reads it
 * to tell whether a test has begun.
 */
#include "playtests/framework/PlayTestBase.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "core/DebugQel.h"
#include "playtests/framework/PlayTestContext.h"
#include "playtests/framework/TestLogger.h"
#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

using std::string;
using std::string_view;

namespace {

// Fills up to three places: 7 gives 007, while 1234 keeps its four digits.
string Padded(int number) {
  char text[16];
  std::snprintf(text, sizeof text, "%03d", number);
  return text;
}

string Seconds(std::chrono::steady_clock::duration time) {
  char text[32];
  std::snprintf(text, sizeof text, "%.1f", std::chrono::duration<double>(time).count());
  return text;
}

int MarkedTests(const Suite& suite) {
  return int(std::ranges::count_if(suite.Tests, [](const Test& test) { return test.Traits.IsMarked; }));
}

// The totals of a whole run, which all suites share.
struct Run {
  TestLogger Logger;
  int Tests = ReflectiveHelper::CountAttributes(), Classes = ReflectiveHelper::CountDerivedTypes(true);
  int ClassesStarted = 0, TestsStarted = 0;
  bool IsScheduled = false;

  Run() {
    Log("Total: test classes: " + std::to_string(Classes) + ", tests " + std::to_string(Tests));
    const char* scheduled = std::getenv("SCHEDULED_JOB");
    // A variable that is set but empty counts as not set.
    IsScheduled = scheduled && *scheduled;
  }
  void Log(const string& line) const {
    Core::DebugQel::Log(line);
    Logger.Log(line);
  }
};

Run& TheRun() {
  static Run run;
  return run;
}

}  // namespace

int ReflectiveHelper::CountDerivedTypes(bool ignoreEmpty) {
  return int(std::ranges::count_if(
      AllSuites(), [&](const Suite& suite) { return suite.IsOfBase && (!ignoreEmpty || MarkedTests(suite) > 0); }));
}

int ReflectiveHelper::CountAttributes() {
  int count = 0;
  for (const Suite& suite : AllSuites()) count += suite.IsOfBase ? MarkedTests(suite) : 0;
  return count;
}

int PlayTestBase::GlobalClassCounter() { return TheRun().ClassesStarted; }
int PlayTestBase::TotalTestsStarted() { return TheRun().TestsStarted; }
bool PlayTestBase::IsScheduledJob() { return TheRun().IsScheduled; }

void PlayTestBase::OneTimeSetUp() {
  _classCounter = ++TheRun().ClassesStarted;
  _name = CurrentTest().Suite;
  TheRun().Log(Place(false) + "Tests(s) started. <<<");
}

void PlayTestBase::SetUp() {
  _start = Clock::now();
  _currentTest.clear();
}

void PlayTestBase::TestStarted(string_view caller) {
  PlayTestContext::DebugCounter = 0;
  _currentTest = caller;
  ++_testCounter;
  ++TheRun().TestsStarted;
  TheRun().Log(Place(true) + "Test started. <<<");
  // By now the refused test is counted and named, so a TearDown that follows logs its end as well.
  if (CheckAttributes(caller)) throw ScheduledOnlyTestException(caller);
}

bool PlayTestBase::CheckAttributes(string_view caller) const {
  return !IsScheduledJob() && ScheduledOnlyTests.contains(caller);
}

OtherGame& PlayTestBase::StartOtherGame(const string& name) {
  return *_otherGames.emplace_back(std::make_unique<OtherGame>(name));
}

OtherProgram& PlayTestBase::StartProgram(const string& name, const std::vector<string>& arguments) {
  const std::filesystem::path log = std::filesystem::current_path() / (name + ".log");
  // Drops the log of an earlier start under this name; remove() does not mind when there is none.
  std::filesystem::remove(log);
  return *_otherPrograms.emplace_back(std::make_unique<OtherProgram>(name, arguments, log));
}

void PlayTestBase::TearDown() {
  // These end before the clock is read, so the time they take to end counts towards the test.
  _otherGames.clear();
  _otherPrograms.clear();
  const Clock::duration time = Clock::now() - _start;
  if (_currentTest.empty()) return;
  _totalTime += time;
  TheRun().Log(Place(true) + "Test finished in " + Seconds(time) + " second(s). <<<");
}

void PlayTestBase::OneTimeTearDown() {
  TheRun().Log(Place(false) + "Tests(s) finished, total " + std::to_string(_testCounter) + " in " +
               Seconds(_totalTime) + " second(s). <<<");
}

// The third suite of 20, in its second test, which is the 12th of 240 in the run, gives ">>>
// [012/240 (003/020+002)] Suite::Test: ". Without a test it is ">>> [003/020/240] Suite: ".
string PlayTestBase::Place(bool withTest) const {
  const Run& run = TheRun();
  const string suite = Padded(_classCounter) + "/" + Padded(run.Classes);
  if (!withTest) return ">>> [" + suite + "/" + Padded(run.Tests) + "] " + _name + ": ";
  return ">>> [" + Padded(run.TestsStarted) + "/" + Padded(run.Tests) + " (" + suite + "+" + Padded(_testCounter) +
         ")] " + _name + "::" + _currentTest + ": ";
}

}  // namespace Qel::Quarvo::PlayTests
