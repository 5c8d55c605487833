/*
 * Packs a job's use number and its two flags into one atomic word, so that Cancel checks the use
 * and sets its flag in a single exchange.
 */
#include "core/jobs/IThreadTask.h"

#include "core/jobs/ThreadTaskPool.h"

namespace Qel::Core {

bool IThreadTask::Cancel(uint32_t use) {
  uint32_t state = _state.load(std::memory_order_acquire);
  do {
    if (state >> FLAG_BITS != use || state & DISPOSED) return false;
  } while (!_state.compare_exchange_weak(state, state | CANCELED, std::memory_order_acq_rel));
  return true;
}

void IThreadTask::Dispose() {
  // fetch_or returns the old flags, so only the first Dispose of a use reaches Pool.
  if (_state.fetch_or(DISPOSED, std::memory_order_acq_rel) & DISPOSED) return;
  if (Pool) Pool->Put(shared_from_this());
}

void IThreadTask::OnGetFromPool() {
  uint32_t use = _state.load(std::memory_order_relaxed) >> FLAG_BITS;
  _state.store((use + 1) << FLAG_BITS, std::memory_order_release);  // clears both flags
  ErrorHandled = CompleteManually = false;
}

}  // namespace Qel::Core
