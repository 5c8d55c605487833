// What all parts of one relay share.
#pragma once

#include <chrono>
#include <cstddef>
#include <mutex>

#include "network/relay/Scheduler.h"

namespace Qel::Quarvo::Relay {

// Anybody may connect. Whoever goes beyond one of these loses his link, and nobody else notices.
struct RelayLimits {
  int Links = 256, LinksOfOneAddress = 64;
  int FrameBeforeHello = 1024, FrameBeforeRoom = 1 << 20;  // bytes; later 16 MB
  size_t WaitingMessages = 256, WaitingBytes = 1 << 20;    // of a link that is in no room yet
  size_t SlowBytes = 32 << 20;                             // which a link has not taken yet
  std::chrono::milliseconds SlowTime{10'000};              // in which it took nothing of them
  std::chrono::milliseconds Timeout{30'000};               // without a byte from it
  std::chrono::milliseconds RebindTimeout{30'000};         // until a port that was taken is tried again
  std::chrono::milliseconds TakeOverTime{5'000};           // a member's silence that lets his user in from elsewhere
};

// One lock guards everything. Sessions call on the listener's thread, delayed calls come on the scheduler's. Sending
// only queues, but a send that fails closes its session within the call: members leave while one walks over them, so
// walk over a copy.
struct RelayContext {
  explicit RelayContext(const RelayLimits& limits) : Limits(limits) {}

  const RelayLimits Limits;
  std::recursive_mutex Lock;
  Relay::Scheduler Scheduler{Lock};
};

}  // namespace Qel::Quarvo::Relay
