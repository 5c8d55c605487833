// Delays on the frame clock. Main thread only.
#pragma once

#include <functional>
#include <memory>

#include "engine/frame/Routine.h"

namespace Qel::Core {
class Task;
}

namespace Qel::Quarvo {
inline namespace Utils {

// Routines that wait, then call back. Even a time of 0 lasts one frame; 0 frames call back at once.
Engine::Routine WaitAndRun(float time, std::function<void()> onCompleted = {});
Engine::Routine WaitFramesAndRun(int frames, std::function<void()> onCompleted = {});

// Starts such a routine. Keep the task to be able to stop it.
std::shared_ptr<Core::Task> DeferredCall(float time, std::function<void()> onCompleted);
std::shared_ptr<Core::Task> SkipFrames(int frames, std::function<void()> onCompleted);

// Waits by real time, however slowly the game goes. Null, with a line in the log, when there is nothing to run.
Engine::Routine WaitForSecondsRealtimeAndExecuteEnumerator(float toWait, std::function<void()> toExecute);
std::shared_ptr<Core::Task> WaitForSecondsRealtimeAndExecute(float toWait, std::function<void()> toExecute);

}  // namespace Utils
}  // namespace Qel::Quarvo
