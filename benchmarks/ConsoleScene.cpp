/*
 * Times the console's hints and its filling of a large box, and prints the medians beside their
 * budgets. RunConsole starts a built, flat world and hands UseConsole to PlayWorld. The hints are
 * timed as plain calls, while a fill spreads over frames: a queued task stamps its start and a
 * notice stamps its end.
 */
#include "benchmarks/ConsoleScene.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <vector>

#include "app/CommandLine.h"
#include "benchmarks/Budget.h"
#include "benchmarks/FlightScene.h"
#include "benchmarks/Site.h"
#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Time.h"
#include "services/console/ConsoleController.h"

namespace Qel::Quarvo {

namespace {

using Clock = std::chrono::steady_clock;

double Milliseconds(Clock::duration time) { return std::chrono::duration<double, std::milli>(time).count(); }
// Needs at least one value. With 41 of them, index 20 is the true middle.
double MedianOf(std::vector<double> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

Engine::Routine UseConsole() {
  constexpr int TIMES = 41;
  ConsoleController& console = *Locator().ConsoleController();
  std::vector<double> hints, fills;
  for (int i = 0; i < TIMES; ++i) {
    const Clock::time_point begin = Clock::now();
    console.DescriptionOnValueChanged("/setblock 1 1 1 e");
    hints.push_back(Milliseconds(Clock::now() - begin));
  }
  // The time of a command runs from the first cell that it fills to the notice of success. Light and meshes follow
  // later.
  Clock::time_point begin, end;
  // Writes to the local end, so it must not outlive this routine's variables.
  const Engine::Subscription done = console.AlertShown.Subscribe([&](const std::string&) { end = Clock::now(); });
  for (int i = 0; i < TIMES; ++i) {
    // Queued ahead of the command, so the clock starts when the main thread reaches this task and
    // not while the text is still being read.
    Core::ThreadProcessor::Instance().AddTask([&] { begin = Clock::now(); }, Core::Priority::MainThread);
    // The empty time serves as the mark for not finished; the loop below waits until the notice
    // replaces it.
    end = {};
    // Stone and air take turns, so that a fill finds the other block in place and has cells to
    // change.
    if (!console.CommandExecute(i % 2 ? "/fill ! !4 ! !15 !19 !15 air" : "/fill ! !4 ! !15 !19 !15 stone"))
      throw std::runtime_error("The box was refused.");
    constexpr double PATIENCE = 20;  // s
    for (const double start = Engine::Time::Now(); end == Clock::time_point(); co_await Engine::NextFrame())
      if (Engine::Time::Now() > start + PATIENCE) throw std::runtime_error("The box was not filled.");
    fills.push_back(Milliseconds(end - begin));
    // Gives light and meshes time to catch up, so that they do not weigh on the next fill.
    co_await Engine::Seconds(0.3f);
  }
  PrintBudgetHead();
  PrintBudget("hints for a typed letter", MedianOf(hints), 0.2, "ms");
  PrintBudget("the largest box", MedianOf(fills), 3, "ms");
}

}  // namespace

int RunConsole(const CommandLine& line) {
  CommandLine scene = line;
  scene.UntilBuilt = scene.World.IsFlat = true;
  return PlayWorld(scene, [](ClientPlayerController&, FrameTimes&) { return UseConsole(); });
}

}  // namespace Qel::Quarvo
