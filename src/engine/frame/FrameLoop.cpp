/*
 * Runs one frame as a fixed series of steps, where the hooks of a step come before the slot of the
 * same name. RunFrame() moves the clocks on, raises Events, runs what other threads have posted,
 * and then the remaining steps that the extent allows. Posted actions are the one part shared
 * between threads, under PostLock. With the virtual clock a frame also waits until no busy test
 * reports work.
 */
#include "engine/frame/FrameLoop.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <utility>
#include <vector>

#include "engine/base/Log.h"
#include "engine/frame/Time.h"

namespace Qel::Engine {

namespace {

constexpr double FIXED_STEP = 0.02;
constexpr auto LONGEST_WORK = std::chrono::seconds(60);
constexpr auto LONGEST_STEP = std::chrono::seconds(1);  // the most that a suspended process adds to its waiting time

void Guard(Delegate<> run) {
  try {
    run();
  } catch (...) {
    Log::CurrentException("A step of the frame failed");
  }
}

}  // namespace

struct FrameLoop::State {
  // One entry for each value of Step, and below for each of Slot: the enumerators are the indices,
  // so the sizes must grow with the enums.
  std::array<Event<>, 13> Hooks;
  std::array<Delegate<>, 4> Slots;
  Delegate<bool&> GameBusy;
  std::vector<Delegate<bool&>> Busy;
  Delegate<std::string&> BusyNames;
  std::mutex PostLock;
  std::vector<std::function<void()>> Posted;
  int64_t FixedSteps = 0;

  void Run(Step step) { Hooks[static_cast<size_t>(step)].Raise(); }
  void Run(Slot slot) { Guard(Slots[static_cast<size_t>(slot)]); }

  void RunPosted() {
    std::vector<std::function<void()>> actions;
    {
      // The lock covers just the swap. An action may therefore call Post() itself without a
      // deadlock; what it posts runs in the next frame.
      std::lock_guard lock(PostLock);
      actions.swap(Posted);
    }
    for (auto& action : actions) {
      try {
        action();
      } catch (...) {
        Log::CurrentException("A posted action failed");
      }
      action = nullptr;  // frees its captures before the next action runs
    }
  }

  bool IsWorkPending() const {
    bool isPending = false;
    GameBusy(isPending);
    for (size_t i = 0; i < Busy.size() && !isPending; ++i) Busy[i](isPending);
    return isPending;
  }

  void WaitForWork() const {
    using Clock = std::chrono::steady_clock;
    Clock::duration waited{};
    for (auto before = Clock::now(); IsWorkPending();) {
      std::this_thread::sleep_for(std::chrono::microseconds(20));
      const auto now = Clock::now();
      // Adds up the time between polls, each at most 1 s. If the process is suspended for an hour,
      // that counts as 1 s and not as 60 minutes of hanging work.
      waited += std::min<Clock::duration>(now - std::exchange(before, now), LONGEST_STEP);
      if (waited < LONGEST_WORK) continue;
      std::string names;
      BusyNames(names);
      throw std::runtime_error("Work did not end within a minute: " + (names.empty() ? "unnamed" : names));
    }
  }
};

FrameLoop::FrameLoop() : _state(std::make_unique<State>()) {}
FrameLoop::~FrameLoop() = default;

void FrameLoop::SetSlot(Slot slot, Delegate<> run) { _state->Slots[static_cast<size_t>(slot)] = run; }
Subscription FrameLoop::AddHook(Step step, Delegate<> run) {
  // Guarded inside the subscription, so a hook that throws does not keep the later ones of its
  // step from running.
  return _state->Hooks[static_cast<size_t>(step)].Subscribe([run] { Guard(run); });
}
void FrameLoop::SetBusyTest(Delegate<bool&> isWorkPending) { _state->GameBusy = isWorkPending; }
void FrameLoop::AddBusyTest(Delegate<bool&> isWorkPending) { _state->Busy.push_back(isWorkPending); }
void FrameLoop::RemoveBusyTest(Delegate<bool&> isWorkPending) { std::erase(_state->Busy, isWorkPending); }
void FrameLoop::SetBusyNames(Delegate<std::string&> names) { _state->BusyNames = names; }

void FrameLoop::Post(std::function<void()> action) {
  std::lock_guard lock(_state->PostLock);
  _state->Posted.push_back(std::move(action));
}

void FrameLoop::RunFrame(Extent extent) {
  bool isFull = extent != Extent::KeepAlive;
  State& s = *_state;

  Time::BeginFrame(isFull);
  s.Run(Step::Events);
  s.RunPosted();
  if (isFull) {
    // The small addend keeps sums like 0.06 from falling just short of a boundary.
    auto fixedSteps = static_cast<int64_t>(std::floor(Time::Now() / FIXED_STEP + 1e-4));
    // Compares step numbers and does not catch up: a frame from 0.03 s to 0.09 s goes from 1 to 4
    // and still runs Fixed once, while one from 0.03 s to 0.035 s stays at 1 and skips it.
    if (fixedSteps != std::exchange(s.FixedSteps, fixedSteps)) s.Run(Step::Fixed);
    s.Run(Step::Update);
  }
  s.Run(Step::Jobs);
  s.Run(Slot::Jobs);
  if (isFull) {
    s.Run(Step::Tick);
    s.Run(Slot::Tick);
    s.Run(Step::Routines);
    s.Run(Step::Animation);
    s.Run(Step::Changes);
    s.Run(Slot::Changes);
    s.Run(Step::Late);
    s.Run(Slot::Late);
    s.Run(Step::Layout);
    if (extent == Extent::Full) s.Run(Step::Draw);
    s.Run(Step::EndOfFrame);
  }
  s.Run(Step::Sweep);
  // Outside Guard(), so the exception about hanging work leaves RunFrame() and reaches the caller.
  if (Time::IsVirtual()) s.WaitForWork();
}

void FrameLoop::Clear() {
  for (Event<>& hooks : _state->Hooks) hooks.Clear();
  _state->Slots = {};
  _state->GameBusy = {};
  _state->BusyNames = {};
  _state->Busy.clear();
  std::lock_guard lock(_state->PostLock);
  _state->Posted.clear();
}

}  // namespace Qel::Engine
