// What the calling thread is working on, and the order in which jobs were asked for.
#pragma once

#include <cstdint>

#include "core/jobs/Priority.h"

namespace Qel::Core::JobContext {

// The priority of the job that a worker runs or last ran; MainThread on every other thread.
Priority ThreadPriority();

// Jobs asked for by the main thread are numbered; those that a job asks for come right after it. The same run gives the
// same numbers, however the workers are scheduled.
uint64_t NextOrder();
void Enter(Priority priority, uint64_t order);  // a worker begins a job; under the virtual clock its order is its seed
void Reset();                                   // starts the job numbers again

}  // namespace Qel::Core::JobContext
