/*
 * Keeps a list of runs and steps those that are due at three points of a frame. Starting a routine
 * adds a run and may take its first step at once. After that StepAll() asks IsDue() about each
 * run, and TakeStep() moves the routine on and notes when its new wait began. Stopping a run lets
 * go of its routine but leaves the run in the list until the end of a StepAll(), so routines may
 * start and stop others while the list is walked.
 */
#include "engine/frame/RoutineRunner.h"

#include <algorithm>

#include "engine/base/Log.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"

namespace Qel::Engine {

namespace {

constexpr double TOLERANCE = 1e-5;  // s; sums of frame lengths may fall just short

}  // namespace

struct RunRef::Run {
  Engine::Routine Routine;
  LifeRef Owner;
  bool IsStopped = false;

  uint64_t Since = 0;  // frame in which the wait began
  double Until = 0;    // seconds on the clock of the wait
  double FramesLeft = 0;

  Run(Engine::Routine routine, LifeRef owner) : Routine(std::move(routine)), Owner(std::move(owner)) {
    Routine.SetDriven(true);
    // Set up like a wait of one frame, so a run that was not stepped at its start is first due in
    // the next frame.
    Since = Time::Frame();
    FramesLeft = 1;
  }
  ~Run() { Stop(); }

  bool IsRunning() const { return !IsStopped && !Owner.IsOver(); }

  void Stop() {
    // The flag comes first: letting go of the routine may destroy its locals, and these may call
    // Stop() again. It also keeps the driver count from being lowered twice.
    if (std::exchange(IsStopped, true)) return;
    Routine.SetDriven(false);
    Routine = {};
  }

  void BeginWait(const Wait& wait) {
    Since = Time::Frame();
    FramesLeft = wait.For == Wait::Kind::Frames ? wait.Amount : 1;
    if (wait.For == Wait::Kind::Seconds) Until = Time::Now() + wait.Amount;
    if (wait.For == Wait::Kind::RealSeconds) Until = Time::Real() + wait.Amount;
  }

  bool IsDue(Step step) {
    const Wait* wait = Routine.PendingWait();
    // Without a pending wait the next step needs no special moment, so it is treated as a wait for
    // frames and falls into Step::Routines.
    Wait::Kind kind = wait ? wait->For : Wait::Kind::Frames;
    if (step == Step::Fixed) return kind == Wait::Kind::FixedStep;
    if (step == Step::EndOfFrame) return kind == Wait::Kind::EndOfFrame;
    // Keeps a wait that began in this frame from ending in it. Fixed steps and the end of the
    // frame are answered above and may still come in the same frame.
    if (Time::Frame() <= Since) return false;
    switch (kind) {
      case Wait::Kind::Frames:
        // Counts down once per frame: Frames(3) begun in frame 10 goes to 2 in frame 11, 1 in
        // frame 12 and 0 in frame 13, where the step is taken.
        return --FramesLeft <= 0;
      case Wait::Kind::Seconds:
        return Time::Now() >= Until - TOLERANCE;
      case Wait::Kind::RealSeconds:
        return Time::Real() >= Until - TOLERANCE;
      case Wait::Kind::Until: {
        Engine::Routine keep = Routine;  // the test may stop this run
        try {
          return !wait->Test || wait->Test();
        } catch (...) {
          // Reported as due, so that the next step carries the exception into the coroutine that
          // waits.
          wait->Failure = std::current_exception();
          return true;
        }
      }
      case Wait::Kind::Routine:
        return wait->Other.IsDone();
      default:
        return false;
    }
  }

  void TakeStep() {
    Engine::Routine routine = Routine;  // the step may stop this run
    // Goes on within the same frame while nothing lies before the next step. For `co_await other`
    // one step reaches the await, the next runs other to its first wait, and if other ends there,
    // a third resumes the waiter.
    bool hasMore = routine.Step();
    while (hasMore && IsRunning() && !routine.PendingWait()) hasMore = routine.Step();
    if (!hasMore) Stop();
    if (!IsStopped) BeginWait(*routine.PendingWait());
  }
};

void RunRef::Stop() {
  if (std::shared_ptr<Run> run = _run.lock()) run->Stop();
}
bool RunRef::IsRunning() const {
  std::shared_ptr<Run> run = _run.lock();
  return run && run->IsRunning();
}

RoutineRunner::RoutineRunner(FrameLoop& loop)
    : _hooks{loop.AddHook(Step::Fixed, Delegate<>::Bind<&RoutineRunner::StepFixed>(this)),
             loop.AddHook(Step::Routines, Delegate<>::Bind<&RoutineRunner::StepFrame>(this)),
             loop.AddHook(Step::EndOfFrame, Delegate<>::Bind<&RoutineRunner::StepEndOfFrame>(this))} {}
RoutineRunner::~RoutineRunner() { StopAll(); }

RunRef RoutineRunner::Start(Routine routine, LifeRef owner) { return Add(std::move(routine), std::move(owner), true); }
RunRef RoutineRunner::StartNextFrame(Routine routine, LifeRef owner) {
  return Add(std::move(routine), std::move(owner), false);
}

RunRef RoutineRunner::Add(Routine routine, LifeRef owner, bool stepNow) {
  if (owner.IsOver()) {
    Log::Error("A routine was not started, because its owner is not active");
    return {};
  }
  auto run = std::make_shared<Run>(std::move(routine), std::move(owner));
  // Listed before its first step, so that routines started by that step come after it.
  _runs.push_back(run);
  if (stepNow) Advance(*run);
  return RunRef(run);
}

void RoutineRunner::Advance(Run& run) {
  try {
    run.TakeStep();
  } catch (...) {
    run.Stop();
    Log::CurrentException("A routine failed");
  }
}

void RoutineRunner::StepFixed() { StepAll(Step::Fixed); }
void RoutineRunner::StepFrame() { StepAll(Step::Routines); }
void RoutineRunner::StepEndOfFrame() { StepAll(Step::EndOfFrame); }

void RoutineRunner::StepAll(Step step) {
  // The count is fixed beforehand: runs added during the walk are not looked at until a later
  // call.
  for (size_t i = 0, count = _runs.size(); i < count; ++i) {
    std::shared_ptr<Run> run = _runs[i];  // started routines may move the list
    if (!run->IsRunning()) {
      run->Stop();
      continue;
    }
    if (run->IsDue(step)) Advance(*run);
  }
  // Goes by IsStopped alone. A run whose owner ended during this walk may stay until the next one
  // stops it.
  std::erase_if(_runs, [](const std::shared_ptr<Run>& run) { return run->IsStopped; });
}

void RoutineRunner::StopAll() {
  // The size is read anew each time, since stopping a run may destroy locals that change the list.
  for (size_t i = 0; i < _runs.size(); ++i) _runs[i]->Stop();
}

size_t RoutineRunner::Count() const {
  return static_cast<size_t>(std::count_if(_runs.begin(), _runs.end(), [](auto& run) { return run->IsRunning(); }));
}

}  // namespace Qel::Engine
