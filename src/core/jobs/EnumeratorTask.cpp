/*
 * Advances a routine by one step per Execute, after a first call that only sets _running, and
 * treats a step that throws as its end.
 */
#include "core/jobs/EnumeratorTask.h"

#include "core/DebugQel.h"

namespace Qel::Core {

void EnumeratorTask::Execute() {
  if (!_running) {
    _running = true;
    return;
  }
  try {
    EnumeratorCompleted = !Enumerator.Step();
  } catch (...) {
    DebugQel::LogCaught("Got exception");
    EnumeratorCompleted = true;
  }
}

void EnumeratorTask::Complete() {
  if (_callback) _callback();
}

void EnumeratorTask::Dispose() {
  Enumerator = {};
  _callback = {};
  IThreadTask::Dispose();
}

}  // namespace Qel::Core
