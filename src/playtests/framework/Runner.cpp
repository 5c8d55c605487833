/*
 * Picks tests by name from AllSuites, runs them one after another and prints a line for the start
 * and the result of each. RunTests makes one object per suite and sets currentTest before each
 * RunTest, which takes the printed name from it. A test fails by throwing: RunTest catches that,
 * has KeepEvidence save picture and logs, and goes on to the next test.
 */
#include "playtests/framework/Runner.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo::PlayTests {

using std::string;

namespace {

TestName currentTest;

string FullName(const Suite& suite, const Test& test) { return TestName{suite.Name, test.Name}.ToString(); }

// Indents every line of the text, so that only the start and result lines begin at the left edge:
// "a\nb" comes out as "  a" and "  b".
void PrintIndented(const string& text) {
  std::printf("  ");
  for (char c : text) c == '\n' ? std::printf("\n  ") : std::putchar(c);
  std::printf("\n");
}

}  // namespace

void KeepEvidence(PlaySession& session) {
  const std::filesystem::path log = PlayTestUtils::OutFile("log"), picture = PlayTestUtils::OutFile("png");
  // Copied before the picture is taken, so that nothing logged while taking it gets in.
  const std::vector<string> lines = session.Log();
  // A failure in here costs only the picture or the list of screen parts; the game's log is still
  // written below.
  try {
    session.TakePicture(picture);
    PrintIndented("Picture: " + absolute(picture).string());
    const Panel* screen = IServiceLocator::Instance && IServiceLocator::Instance->UIManager()
                              ? UIManager::Instance().ActivePanel()
                              : nullptr;
    if (screen) PlayTestUtils::AppendObject(log, ToString(screen->Type()));
  } catch (const std::exception& failure) {
    PrintIndented(string("There is no picture: ") + failure.what());
  }
  // Appends, because AppendObject may just have written to the same file.
  std::ofstream file(log, std::ios::app);
  file << "\n-- Log of the game:\n";
  for (const string& line : lines) file << line << '\n';
  PrintIndented("Log: " + absolute(log).string());
  for (FrameCompanion* companion : session.Companions()) companion->KeepEvidence();
}

namespace {

bool RunTest(PlaySession& session, PlayTest& suite, const Test& test) {
  const string name = currentTest.ToString();
  std::printf("start %s\n", name.c_str());
  std::fflush(stdout);
  const auto start = std::chrono::steady_clock::now();
  string failure;
  // Keeps only the first failure. If the test throws and TearDown throws as well, the test's
  // message stays.
  const auto guard = [&](auto&& step) {
    try {
      step();
    } catch (const std::exception& thrown) {
      if (failure.empty()) failure = thrown.what();
    }
  };
  // A throw skips the remaining steps, EndTest included; StopJudging comes after the guard and so
  // runs either way.
  guard([&] {
    session.BeginTest(test.Traits.Limit);
    suite.SetUp();
    suite.TestStarted(test.Name);
    test.Run(suite);
    session.EndTest();
  });
  session.StopJudging();
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  const auto print = [&](const char* result) { std::printf("%s %s %.1f\n", result, name.c_str(), seconds); };
  const bool hasFailed = !failure.empty();
  // SIGKILL ends the process at once and flushes nothing, so both lines must be out before it.
  // TearDown is not reached. A failed test does not die here but goes on to its evidence.
  if (session.DiesAtEnd && !hasFailed) {
    print("pass");
    std::puts("killed");
    std::fflush(stdout);
    std::raise(SIGKILL);
  }
  // The evidence is gathered before TearDown can change what is on the screen.
  if (hasFailed) {
    print("fail");
    PrintIndented(failure);
    KeepEvidence(session);
    PrintIndented("Again: ./playtest " + name);
  }
  guard([&] { suite.TearDown(); });
  // True only when TearDown alone threw, so a test never gets two fail lines.
  if (!hasFailed && !failure.empty()) {
    print("fail");
    PrintIndented("After the test: " + failure);
  }
  if (failure.empty()) print("pass");
  std::fflush(stdout);
  return failure.empty();
}

}  // namespace

const TestName& CurrentTest() { return currentTest; }

// A name that fits no test leaves the current one as it was.
void SetCurrentTest(const string& name) {
  for (const Suite& suite : AllSuites())
    for (const Test& test : suite.Tests)
      if (FullName(suite, test) == name) currentTest = {suite.Name, test.Name};
}

// Without names, takes all tests but those marked OnlyWhenNamed. "A" takes suite A without its
// marked tests, "A.*" takes these too, and "A.B" takes that one test. The result keeps the order
// of the suites and holds a test once, even if several names fit it.
std::vector<string> ChooseTests(const std::vector<string>& names) {
  std::vector<string> chosen;
  for (const Suite& suite : AllSuites())
    for (const Test& test : suite.Tests)
      if (names.empty() ? !test.Traits.OnlyWhenNamed : std::ranges::any_of(names, [&](const string& name) {
            return name == FullName(suite, test) || name == string(suite.Name) + ".*" ||
                   (name == suite.Name && !test.Traits.OnlyWhenNamed);
          }))
        chosen.push_back(FullName(suite, test));
  const auto isEmptySuite = [](const string& name) {
    return std::ranges::any_of(AllSuites(),
                               [&](const Suite& suite) { return suite.Name == name && suite.Tests.empty(); });
  };
  for (const string& name : names)
    if (!isEmptySuite(name) && std::ranges::none_of(chosen, [&](const string& test) {
          // Both "A" and "A.*" become the prefix "A.", so suite A is not confused with a suite AB.
          return test == name || test.starts_with(name.ends_with(".*") ? name.substr(0, name.size() - 1) : name + ".");
        }))
      throw std::invalid_argument("There is no test " + name + ". ./playtest --list names them all.");
  return chosen;
}

bool IsOwnNetworkWanted(const std::vector<string>& names) {
  const std::vector<string> chosen = ChooseTests(names);
  return std::ranges::any_of(AllSuites(), [&](const Suite& suite) {
    return suite.HasOwnNetwork && std::ranges::any_of(suite.Tests, [&](const Test& test) {
             return std::ranges::count(chosen, FullName(suite, test)) > 0;
           });
  });
}

int RunTests(PlaySession& session, const std::vector<string>& names) {
  const std::vector<string> chosen = ChooseTests(names);
  int failed = 0;
  for (const Suite& row : AllSuites()) {
    const auto isChosen = [&](const Test& test) { return std::ranges::count(chosen, FullName(row, test)) > 0; };
    // Skipped before Make, so the one-time setup of a suite with nothing chosen does not run.
    if (std::ranges::none_of(row.Tests, isChosen)) continue;
    currentTest = {row.Name, {}};
    // One object serves all chosen tests of the suite, so its fields carry over from test to test.
    const std::unique_ptr<PlayTest> suite = row.Make();
    suite->OneTimeSetUp();
    for (const Test& test : row.Tests) {
      if (!isChosen(test)) continue;
      currentTest = {row.Name, test.Name};
      failed += RunTest(session, *suite, test) ? 0 : 1;
    }
    suite->OneTimeTearDown();
  }
  session.Reset();
  return failed;
}

}  // namespace Qel::Quarvo::PlayTests
