// Runs the steps of a frame in their fixed order. Main thread, except Post().
//
// Callbacks added during a pass join in the next frame, removed ones are skipped at once. Each is guarded on its own:
// an exception is logged and the frame goes on.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "engine/base/Event.h"

namespace Qel::Engine {

enum class Step : uint8_t {
  Events,      // clocks have advanced; input is raised, finished loads and calls report
  Fixed,       // only in frames that pass a 0.02 s boundary of the game clock
  Update,      // components
  Jobs,        // Slot::Jobs
  Tick,        // Slot::Tick
  Routines,    // everything that waits for the next frame or longer
  Animation,   // tweens, then animators
  Changes,     // Slot::Changes: the one place where reactions to world edits run
  Late,        // components, then Slot::Late
  Layout,      // screen layout, particles, positions of sounds
  Draw,        // cameras by order, then screens
  EndOfFrame,  // the finished picture can be read
  Sweep        // destroyed objects go, scenes switch; then preferences are written and the picture is shown
};

enum class Slot : uint8_t { Jobs, Tick, Changes, Late };  // for the game; engine modules add hooks

class FrameLoop {
 public:
  enum class Extent : uint8_t { Full, WithoutDrawing, KeepAlive };  // KeepAlive: Events, Jobs and Sweep only

  FrameLoop();
  ~FrameLoop();
  FrameLoop(const FrameLoop&) = delete;

  void SetSlot(Slot slot, Delegate<> run);  // one owner per slot; an empty delegate clears it
  // Runs with that step for as long as the subscription lives; in order of adding, before the slot of the same step.
  [[nodiscard]] Subscription AddHook(Step step, Delegate<> run);

  // Under the virtual clock a frame ends when no test reports pending work on other threads. Work that the main thread
  // itself must do next frame does not count.
  void SetBusyTest(Delegate<bool&> isWorkPending);  // the game's
  void AddBusyTest(Delegate<bool&> isWorkPending);  // of engine modules with threads of their own
  void RemoveBusyTest(Delegate<bool&> isWorkPending);
  void SetBusyNames(Delegate<std::string&> names);  // asked when work has hung for a minute

  // Any thread. Runs in the next Step::Events, in order of posting; dropped when the loop dies before.
  void Post(std::function<void()> action);

  // Moves the clocks on and runs one frame. Throws std::runtime_error when work hangs under the virtual clock.
  void RunFrame(Extent extent = Extent::Full);
  void Clear();  // all slots, hooks, tests and posted actions

 private:
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
