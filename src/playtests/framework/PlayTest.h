// Suites and their tests, as the runner sees them. A suite is a class; its file makes the row that lists its tests, and
// suites/Suites.cpp lists the rows.
//
//   Suite HudSuite() {
//     return MakeSuite<HudTests>("HudTests", {{"Walk", &HudTests::Walk}, {"Jump", &HudTests::Jump, {.Limit = 60}}});
//   }
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "playtests/framework/Steps.h"

namespace Qel::Quarvo::PlayTests {

class PlayTest {
 public:
  virtual ~PlayTest() = default;
  virtual void OneTimeSetUp() {}
  virtual void SetUp() {}
  virtual void TestStarted(std::string_view /*test*/) {}  // called right before its first step
  virtual void TearDown() {}                              // called also after a failure
  virtual void OneTimeTearDown() {}
};

inline constexpr int LONG_TEST_TIMEOUT = 420'000;  // ms

struct TestTraits {
  double Limit = LONG_TEST_TIMEOUT / 1000.0;  // s of the game's clock
  bool IsMarked = false;                      // whether it counts in the totals that suites print
  bool OnlyWhenNamed = false;
};

struct Test {
  std::string_view Name;
  std::function<void(PlayTest&)> Run;
  TestTraits Traits;
};

struct Suite {
  std::string_view Name;
  std::function<std::unique_ptr<PlayTest>()> Make;
  std::vector<Test> Tests;
  bool IsOfBase = false;         // whether its class is a PlayTestBase
  bool HasOwnNetwork = false;    // for suites that host games: others may do so at the same time
  std::vector<Step> Steps = {};  // what it can ask of other games; their names differ in the whole program
};

class PlayTestBase;

template <class S>
struct TestRow {
  std::string_view Name;
  void (S::*Run)();
  TestTraits Traits = {};
};

template <class S>
Suite MakeSuite(std::string_view name, std::vector<TestRow<S>> rows, std::vector<Step> steps = {}) {
  Suite suite{.Name = name,
              .Make = [] { return std::make_unique<S>(); },
              .Tests = {},
              .IsOfBase = std::is_base_of_v<PlayTestBase, S>,
              .Steps = std::move(steps)};
  for (const TestRow<S>& row : rows)
    suite.Tests.push_back({row.Name, [run = row.Run](PlayTest& test) { (static_cast<S&>(test).*run)(); }, row.Traits});
  return suite;
}

struct TestName {
  std::string_view Suite, Name;
  std::string ToString() const { return std::string(Suite) + "." + std::string(Name); }
};
const TestName& CurrentTest();  // the test that is running, or the last one

}  // namespace Qel::Quarvo::PlayTests
