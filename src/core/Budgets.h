// How much each of many players may do in a period: say bytes, change blocks, strike blows. What would be too much is
// refused, and counts for nothing. One thread at a time.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "engine/frame/Time.h"

namespace Qel::Core {

class Budgets {
 public:
  using Clock = double (*)();  // s
  // For threads of the network: what arrives there does not follow the virtual clock.
  static double MachineClock() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
  }

  explicit Budgets(size_t most, double period = 1, Clock clock = Engine::Time::Real)
      : _most(most), _period(period), _clock(clock) {}

  bool Spend(int64_t who, size_t count) {
    if (const auto turn = int64_t(_clock() / _period); std::exchange(_turn, turn) != turn) _spent.clear();
    size_t& spent = _spent[who];
    if (spent + count > _most) return false;
    spent += count;
    return true;
  }
  bool Spend(std::string_view address, size_t count) {
    return Spend(int64_t(std::hash<std::string_view>()(address)), count);
  }

 private:
  const size_t _most;
  const double _period;  // s
  const Clock _clock;
  int64_t _turn = 0;
  std::unordered_map<int64_t, size_t> _spent;  // by user, in the current period
};

}  // namespace Qel::Core
