/*
 * Joins the two halves of the job system: a queue that the main thread works off within a time
 * budget each frame, and worker lanes that run beside it. AddTask numbers a job and sends it to
 * one half by its priority; a worker job that has a continuation returns through the callback
 * given to TaskProcessor and ends on the main thread. UpdateInternal, called by the frame loop,
 * does the main thread's share. One instance may exist at a time, and its workers do nothing until
 * StarPool is called.
 */
#include "core/jobs/ThreadProcessor.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <thread>

#include "core/DebugQel.h"
#include "core/ToStr.h"
#include "core/jobs/EnumeratorTask.h"
#include "core/jobs/JobContext.h"
#include "core/jobs/MainThreadQueue.h"
#include "core/jobs/TaskProcessor.h"
#include "core/jobs/ThreadTaskPool.h"
#include "core/jobs/UniversalThreadTask.h"
#include "core/signals/Signal.h"
#include "core/tasks/Task.h"
#include "core/tasks/TaskManager.h"
#include "engine/base/Log.h"
#include "engine/base/MainThread.h"
#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"

namespace Qel::Core {

namespace {

constexpr int WORKER_THREADS = 4;
constexpr int BUDGET_AT_30 = 15, BUDGET = 7;  // ms, by target frame rate

std::atomic<ThreadProcessor*> instance = nullptr;

// A machine with 16 hardware threads gets 15. The floor of 4 also covers hardware_concurrency
// returning 0, which means that the number is unknown.
int ParallelThreads() { return std::max(4, static_cast<int>(std::thread::hardware_concurrency()) - 1); }

// Relies on the two main thread priorities having the lowest values of the enum.
bool IsForMainThread(Priority priority) { return priority <= Priority::MainThreadLow; }

// Lanes that PrintPoolInformation counts as one.
size_t GroupOf(Priority priority) { return (static_cast<size_t>(priority) - 2) / 2; }

}  // namespace

// --- Life

ThreadProcessor::ThreadProcessor(Engine::FrameLoop& loop, Engine::RoutineRunner& routines)
    : _loop(loop),
      _budget(UsualTimeBudget()),
      _pools(std::make_unique<ThreadTaskPoolManager>()),
      _callbackTasks(_pools->Of<UniversalThreadTask>()),
      _parallelTasks(_pools->Of<ParallelTask>()),
      _mainThread(std::make_unique<MainThreadQueue>()),
      _taskManager(std::make_unique<TaskManager>(routines)),
      _taskProcessor(std::make_unique<TaskProcessor>(WORKER_THREADS, ParallelThreads(),
                                                     [this](TaskPtr task) { _mainThread->Push(std::move(task)); })) {
  ThreadProcessor* none = nullptr;
  // The exchange succeeds only while there is no instance, so a second one throws and leaves the
  // first in place. It comes before the frame loop is given any delegate, so none is left pointing
  // at the failed object.
  if (!instance.compare_exchange_strong(none, this)) throw std::logic_error("There is a job system already");
  JobContext::Reset();

  using enum Priority;
  for (Priority priority : {ExtraHigh, High, Medium, Spawn, Low, Caching})
    _taskProcessor->RegisterQueue(priority, TaskType::Simple);
  // ExtraHigh, Spawn and Undefined have no lane for routines; a routine job with one of these
  // priorities is logged as an error and dropped.
  for (Priority priority : {High, Medium, Low, Caching}) _taskProcessor->RegisterQueue(priority, TaskType::Enumerator);

  _loop.SetSlot(Engine::Slot::Jobs, Engine::Delegate<>::Bind<&ThreadProcessor::UpdateInternal>(this));
  _loop.SetBusyTest(Engine::Delegate<bool&>::Bind<&ThreadProcessor::TestBusy>(this));
  _loop.SetBusyNames(Engine::Delegate<std::string&>::Bind<&ThreadProcessor::NameBusy>(this));
}

ThreadProcessor::~ThreadProcessor() {
  // Still set when the application has not been closed yet; the signal must not keep a delegate to
  // a dead object. StopPool then runs twice, and the second time finds nothing to join.
  if (_applicationClosed) OnApplicationClosed();
  StopPool();
  // The frame loop's delegates hold this object, so they are taken back before it goes.
  _loop.SetSlot(Engine::Slot::Jobs, {});
  _loop.SetBusyTest({});
  _loop.SetBusyNames({});
  instance = nullptr;
}

IThreadProcessor& ThreadProcessor::Instance() {
  ThreadProcessor* current = instance.load(std::memory_order_acquire);
  if (!current) throw std::logic_error("There is no job system");
  return *current;
}

// At 30 frames a second a frame lasts about 33 ms, of which the jobs may take 15.
int ThreadProcessor::UsualTimeBudget() { return Engine::Time::TargetRate() == 30 ? BUDGET_AT_30 : BUDGET; }

bool ThreadProcessor::IsInMainThread() { return Engine::IsMainThread(); }

Priority ThreadProcessor::CurrentThreadPriority() {
  return IsInMainThread() ? Priority::MainThread : JobContext::ThreadPriority();
}

void ThreadProcessor::OnServiceLocatorCreated(Signal<>& applicationClosed) {
  _applicationClosed = &applicationClosed;
  applicationClosed.Subscribe(Engine::Delegate<>::Bind<&ThreadProcessor::OnApplicationClosed>(this));
}

void ThreadProcessor::OnApplicationClosed() {
  _applicationClosed->Unsubscribe(Engine::Delegate<>::Bind<&ThreadProcessor::OnApplicationClosed>(this));
  // Tells the destructor that there is nothing left to unsubscribe from.
  _applicationClosed = nullptr;
  StopPool();
}

void ThreadProcessor::StarPool() { _taskProcessor->Start(); }

void ThreadProcessor::StopPool() {
  _taskProcessor->Stop();  // joined first: the last jobs may still add some for the main thread
  _mainThread->Clear();
  // Comes last, when both queues have let go of their jobs.
  _pools->Clear();
}

// With a budget of 0 no queued job runs under the real clock, as the end is reached at once.
void ThreadProcessor::SetMainThreadTasksTimeBudget(int milliseconds) { _budget = std::clamp(milliseconds, 0, 1000); }

// --- The main thread's share

void ThreadProcessor::UpdateInternal() {
  _currentTime = static_cast<float>(Engine::Time::Now());
  // Must come before the count and the loop, or jobs that workers returned in earlier frames would
  // miss this one.
  _mainThread->BeginFrame();
  if (int count = _mainThread->Count(); count > 0) {
    using Clock = std::chrono::steady_clock;
    Clock::time_point end = Clock::now() + std::chrono::milliseconds(_budget);
    // The virtual clock knows no budget. What these jobs add waits for the next frame there, or it might never end.
    bool isVirtual = Engine::Time::IsVirtual();
    // The time is looked at only between jobs. With 7 ms and jobs of 3 ms each, the third starts
    // at 6 and ends at 9; a long job overruns the budget by as much as it likes.
    while (isVirtual ? count-- > 0 : Clock::now() < end) {
      TaskPtr task = _mainThread->TryPop();
      // The count includes jobs held back for the next frame, so the lanes can run dry before it
      // reaches 0.
      if (!task) break;
      RunMainThreadTask(std::move(task));
    }
  }
  _taskManager->InvokeUpdate();
}

// A job that fails is neither completed nor disposed of, only let go.
void ThreadProcessor::RunMainThreadTask(TaskPtr task) {
  try {
    if (task->IsCanceled()) {
      task->OnCanceled();
      return task->Dispose();
    }
    bool isManual = task->CompleteManually;
    try {
      task->Execute();
    } catch (const std::exception& exception) {
      task->HandleError(exception);
      // An error that the job has handled lets it go on to Complete and Dispose. Any other is
      // thrown on to the outer handler, which skips both.
      if (!task->ErrorHandled) throw;
    }
    // The order of the two tests matters: a job that was manual from the start may be in use again
    // and is not read here. The second test finds one that became manual while it ran.
    if (isManual || task->CompleteManually) return;
    task->Complete();
    task->Dispose();
  } catch (...) {
    DebugQel::LogCaught("A job on the main thread failed");
  }
}

// --- Adding work

JobRef ThreadProcessor::AddTask(std::shared_ptr<IThreadTask> task) {
  // Made before the hand-over, which moves the pointer away; a worker may even finish the job
  // before this method returns.
  JobRef ref(task);
  // Set before the job is queued, because BeginFrame sorts by it and a worker passes it to
  // JobContext when the job begins.
  task->Order = JobContext::NextOrder();
  if (IsForMainThread(task->Priority())) {
    _mainThread->Push(std::move(task));
  } else {
    // Reached for worker priorities only. GroupOf subtracts 2 without a sign, so MainThread would
    // wrap round to an index far outside the array.
    _added[GroupOf(task->Priority())].fetch_add(1, std::memory_order_relaxed);
    _taskProcessor->AddTask(std::move(task));
  }
  return ref;
}

JobRef ThreadProcessor::AddTask(Action task, Action onComplete, Priority priority) {
  std::shared_ptr<UniversalThreadTask> job = _callbackTasks.Get(priority);
  job->Action = std::move(task);
  job->OnComplete = std::move(onComplete);
  return AddTask(std::shared_ptr<IThreadTask>(std::move(job)));
}

JobRef ThreadProcessor::AddTask(Engine::Routine routine, Action onComplete, Priority priority) {
  return AddTask(std::make_shared<EnumeratorTask>(priority, std::move(routine), std::move(onComplete)));
}

// A routine for the main thread becomes a Task instead of waiting in the queue. Other threads
// queue a small job of the same priority that creates the Task over there; the reference returned
// is still that of the routine, not of the small job.
JobRef ThreadProcessor::AddTask(std::shared_ptr<EnumeratorTask> task) {
  // The cast selects the general overload; without it this method would call itself without end.
  if (!IsForMainThread(task->Priority())) return AddTask(std::shared_ptr<IThreadTask>(std::move(task)));
  JobRef ref(task);
  if (IsInMainThread())
    Task::Create(std::move(task));
  else
    AddTask(Action([task] { Task::Create(task); }), task->Priority());
  return ref;
}

// Goes straight to the parallel lane with its key. An Undefined job added through AddTask gets the
// default key instead: class Packing, without a place.
JobRef ThreadProcessor::AddWork(WorkKey key, Action twice) {
  std::shared_ptr<ParallelTask> job = _parallelTasks.Get(Priority::Undefined);
  job->Twice = std::move(twice);
  job->IsUrgent = key.Class == WorkClass::Edited;
  job->Order = JobContext::NextOrder();
  _added[GroupOf(Priority::Undefined)].fetch_add(1, std::memory_order_relaxed);
  JobRef ref(job);
  _taskProcessor->Parallel().AddTask(std::move(job), key);
  return ref;
}

void ThreadProcessor::SetFocus(int32_t x, int32_t z) { _taskProcessor->Parallel().SetFocus(x, z); }

// --- Questions

int ThreadProcessor::GetTaskCount(Priority priority) const {
  if (IsForMainThread(priority)) return _mainThread->Count(priority);
  // Simple jobs and routines of one priority wait in separate lanes, so both are added up. A lane
  // that was never registered counts as 0.
  return _taskProcessor->GetTaskCount(priority, TaskType::Simple) +
         _taskProcessor->GetTaskCount(priority, TaskType::Enumerator);
}

bool ThreadProcessor::IsProcessing() const { return _taskProcessor->IsProcessing(); }

void ThreadProcessor::PrintPoolInformation() {
  // The time since the last call, with a floor of 1 ms that prevents a division by zero. 30 jobs
  // in 2 seconds give a count of 30 and a rate of 15.
  const double now = Engine::Time::Real(), seconds = std::max(now - std::exchange(_time, now), 0.001);
  std::string text;
  for (size_t i = 0; i < _added.size(); i++) {
    constexpr const char* NAMES[] = {"Hi: ", ", Me: ", ", Lo: ", ", Li: "};
    // Reading and clearing in one step loses no job that another thread counts in between. The
    // counters start again even when nothing is printed.
    const int count = _added[i].exchange(0, std::memory_order_relaxed);
    text.append(NAMES[i]).append(std::to_string(count)).append("/").append(ToStr(float(count / seconds)));
  }
  if (DebugQel::CanPrint()) Engine::Log::Info(text);
}

// Asks the workers first: a job that they finish moves to the main thread's queue, never back.
bool ThreadProcessor::IsAnythingLeft() const { return IsProcessing() || _mainThread->Count() > 0; }

// Tests before it waits, so with nothing left the callback runs without a frame's delay. While the
// workers are stopped IsProcessing is true, and the routine goes on waiting.
Engine::Routine ThreadProcessor::WaitForTasks(Action onComplete) {
  while (IsAnythingLeft()) co_await Engine::NextFrame();
  onComplete();
}

void ThreadProcessor::WaitForTasksCompletion(Action onComplete) { Task::Create(WaitForTasks(std::move(onComplete))); }

void ThreadProcessor::TestBusy(bool& isWorkPending) {
  // Only ever sets the flag, so that what others found pending stands. IsProcessing is also true
  // for a stopped pool, which would look busy for good without the first test.
  if (_taskProcessor->IsRunning() && IsProcessing()) isWorkPending = true;
}

void ThreadProcessor::NameBusy(std::string& names) {
  constexpr const char* NAMES[] = {"ExtraHigh", "High", "Medium", "Spawn", "Low", "Caching", "Undefined"};
  // Walks the enum in step with the names, which must therefore run from ExtraHigh to Undefined
  // without a gap.
  for (auto priority = Priority::ExtraHigh; const char* name : NAMES) {
    if (int count = GetTaskCount(priority)) names += std::to_string(count) + " waiting " + name + " jobs; ";
    priority = static_cast<Priority>(static_cast<int>(priority) + 1);
  }
  // Added whatever the counts say, because a simple job that runs has already left its lane's
  // count.
  names += "a worker job runs";
}

}  // namespace Qel::Core
