// What all parts of a relay share: its limits, the lock, the scheduler, and what each address may still have passed on.
#pragma once

#include <chrono>
#include <cstddef>
#include <mutex>

#include "core/Allowance.h"
#include "network/relay/Scheduler.h"

namespace Qel::Quarvo::Relay {

// Bytes that even the shortest message counts: of what a guest may say here, and of what waits in the games.
constexpr size_t MESSAGE_COST = 256;

// Anybody may connect to a relay. A player who exceeds one of these limits loses his connection, without harm to the
// others.
struct RelayLimits {
  int Links = 256, LinksOfOneAddress = 64;
  size_t NewLinks = 64;  // of one address in ten seconds: everybody in a room hears of each who comes and goes
  int FrameBeforeHello = 1024, FrameBeforeRoom = 1 << 20;  // largest messages in bytes; guests keep the latter, but
                                                           // whoever opened the room sends land, and may have 16 MB
  size_t WaitingMessages = 256, WaitingBytes = 1 << 20;    // of a connection that is in no room yet
  size_t SaidInASecond = 2 << 20;                          // bytes that a guest may say; the rest of it is dropped
  size_t PassedInASecond = 30'000;                         // messages from one address, times their receivers: one
                                                           // thread forwards all, and guests give up a silent host
  size_t ToOneInASecond = 3'000;                           // messages to a single player, limited apart: a new guest
                                                           // asks the host for some hundred columns
  size_t GuestsTurn = 4 << 10, HostsTurn = 64 << 10;       // bytes read from a connection in one turn, so that busy
                                                           // guests do not delay the host's messages
  size_t SlowBytes = 32 << 20;                             // bytes that a slow connection may leave waiting
  size_t SlowGuestBytes = 2 << 20;                         // so many of them may be of guests; the rest is dropped
  size_t AllSlowBytes = 64 << 20;                          // bytes that all connections together may leave waiting
  std::chrono::milliseconds SlowTime{20'000};              // without progress, until a slow connection is closed: a
                                                           // line may pause for 15 s
  std::chrono::milliseconds Timeout{30'000};               // without a received byte
  std::chrono::milliseconds RebindTimeout{30'000};         // until a port that was taken is tried again
  std::chrono::milliseconds TakeOverTime{5'000};           // of silence, after which a user may join again
};

// One lock guards the whole relay. Connections call from threads of the listener, and delayed calls come from the
// scheduler's. Sending only adds to a queue, but if it fails, the connection is closed within the call. So members may
// leave during a loop over them, which must use a copy.
struct RelayContext {
  explicit RelayContext(const RelayLimits& limits) : Limits(limits) {}

  const RelayLimits Limits;
  std::recursive_mutex Lock;
  Core::Allowances Passed{Limits.PassedInASecond, Limits.PassedInASecond};  // by address
  Core::Allowances ToOne{Limits.ToOneInASecond, Limits.ToOneInASecond};     // by address
  Relay::Scheduler Scheduler{Lock};
};

}  // namespace Qel::Quarvo::Relay
