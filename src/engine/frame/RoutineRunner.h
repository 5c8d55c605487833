// Steps routines with the frames of a loop, in order of start, at most once in Step::Routines of each frame.
// Main thread only. An exception that nobody awaits is logged and ends that routine only.
#pragma once
#include <array>
#include <memory>
#include <vector>

#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"

namespace Qel::Engine {

class FrameLoop;
enum class Step : uint8_t;

// One run of a routine. Does not keep it alive.
class RunRef {
 public:
  RunRef() = default;
  void Stop();  // at once. Whoever holds the Routine can start it again: it goes on where it stood
  bool IsRunning() const;

 private:
  friend class RoutineRunner;
  struct Run;
  explicit RunRef(const std::shared_ptr<Run>& run) : _run(run) {}
  std::weak_ptr<Run> _run;
};

class RoutineRunner {
 public:
  explicit RoutineRunner(FrameLoop& loop);
  ~RoutineRunner();
  RoutineRunner(const RoutineRunner&) = delete;

  // The first step is taken now, inside the call. With an owner the run ends when the owner's life does; one whose life
  // is over refuses with an error line and a dead RunRef.
  RunRef Start(Routine routine, LifeRef owner = {});
  RunRef StartNextFrame(Routine routine, LifeRef owner = {});  // also from within the routine's own step
  void StopAll();
  size_t Count() const;

 private:
  using Run = RunRef::Run;
  RunRef Add(Routine routine, LifeRef owner, bool stepNow);
  void StepFixed();
  void StepFrame();
  void StepEndOfFrame();
  void StepAll(Step step);
  void Advance(Run& run);

  std::vector<std::shared_ptr<Run>> _runs;
  std::array<Subscription, 3> _hooks;
};

}  // namespace Qel::Engine
