// Ticks of the calendar (Time::UtcTicks, Time::LocalTicks) as times of the standard library, which knows about dates.
#pragma once
#include <chrono>

#include "engine/frame/Time.h"

namespace Qel::Engine::Time {

using Ticks = std::chrono::duration<int64_t, std::ratio<1, TICKS_PER_SECOND>>;

constexpr std::chrono::sys_time<Ticks> FromTicks(int64_t ticks) {
  return std::chrono::sys_time<Ticks>(Ticks(ticks - UNIX_EPOCH_TICKS));
}
constexpr int64_t ToTicks(std::chrono::sys_time<Ticks> time) {
  return time.time_since_epoch().count() + UNIX_EPOCH_TICKS;
}

}  // namespace Qel::Engine::Time
