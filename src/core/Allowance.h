// How much somebody may do: say messages, add contents. Grows all the time up to the most, with which it begins, so
// what comes late and all at once after a pause still counts. One thread at a time.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <functional>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace Qel::Core {

struct Allowance {
  using Clock = std::chrono::steady_clock;

  double ASecond = 0, Most = 0, Left = Most;
  Clock::time_point Counted = Clock::now();

  double& Now() {
    const Clock::time_point now = Clock::now();
    const std::chrono::duration<double> since = now - std::exchange(Counted, now);
    return Left = std::min(Left + since.count() * ASecond, Most);
  }
};

class Allowances {  // one for each player or address
 public:
  Allowances(size_t aSecond, size_t most) : _full{double(aSecond), double(most)} {}

  bool Spend(int64_t who, size_t count) {  // false: it was too much, and counts for nothing
    auto own = _left.find(who);
    if (own == _left.end()) {
      std::erase_if(_left, [this, now = Allowance::Clock::now()](const auto& other) {
        return std::chrono::duration<double>(now - other.second.Counted).count() * _full.ASecond > _full.Most;
      });
      own = _left.emplace(who, _full).first;
    }
    if (own->second.Now() < double(count)) return false;
    own->second.Left -= double(count);
    return true;
  }
  bool Spend(std::string_view address, size_t count) {
    return Spend(int64_t(std::hash<std::string_view>()(address)), count);
  }

 private:
  const Allowance _full;
  std::unordered_map<int64_t, Allowance> _left;
};

}  // namespace Qel::Core
