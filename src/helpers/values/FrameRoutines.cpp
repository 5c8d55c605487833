/*
 * Calls a function back after some game time, a number of frames or some real time. Each wait is a
 * coroutine that owns its callback. The functions that return a task move the callback into such a
 * coroutine and hand it to Task::Create.
 */
#include "helpers/values/FrameRoutines.h"

#include <algorithm>

#include "core/DebugQel.h"
#include "core/tasks/Task.h"
#include "engine/frame/Time.h"

namespace Qel::Quarvo {
inline namespace Utils {

Engine::Routine WaitAndRun(float time, std::function<void()> onCompleted) {
  double end = Engine::Time::Now() + time - 1e-5;  // sums of frame lengths may fall just short
  do co_await Engine::NextFrame();
  while (Engine::Time::Now() < end);
  // Without a callback this is a plain wait; calling an empty std::function would throw
  // std::bad_function_call.
  if (onCompleted) onCompleted();
}

Engine::Routine WaitFramesAndRun(int frames, std::function<void()> onCompleted) {
  for (; frames > 0; frames--) co_await Engine::NextFrame();
  if (onCompleted) onCompleted();
}

std::shared_ptr<Core::Task> DeferredCall(float time, std::function<void()> onCompleted) {
  return Core::Task::Create(WaitAndRun(time, std::move(onCompleted)));
}

std::shared_ptr<Core::Task> SkipFrames(int frames, std::function<void()> onCompleted) {
  return Core::Task::Create(WaitFramesAndRun(frames, std::move(onCompleted)));
}

Engine::Routine WaitForSecondsRealtimeAndExecuteEnumerator(float toWait, std::function<void()> toExecute) {
  co_await Engine::RealSeconds(toWait);
  toExecute();
}

std::shared_ptr<Core::Task> WaitForSecondsRealtimeAndExecute(float toWait, std::function<void()> toExecute) {
  // Tested before a task exists, because the routine calls toExecute without a test of its own.
  if (!toExecute) {
    Core::DebugQel::LogError("toExecute action is null!");
    return nullptr;
  }
  // A negative wait counts as 0.
  return Core::Task::Create(WaitForSecondsRealtimeAndExecuteEnumerator(std::max(toWait, 0.0f), std::move(toExecute)));
}

}  // namespace Utils
}  // namespace Qel::Quarvo
