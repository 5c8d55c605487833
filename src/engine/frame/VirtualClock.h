// For several programs that run under the virtual clock side by side: one of them leads, the others take over its time.
#pragma once

namespace Qel::Engine::Time {

// Sets what Real() and the calendar say; Now() and Delta() know nothing of it, as after a halt of the whole program.
// Without a virtual clock nothing happens. Main thread, between frames.
void FollowVirtualClock(double real);

}  // namespace Qel::Engine::Time
