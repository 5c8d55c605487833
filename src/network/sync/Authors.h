// What the host remembers of his guests' actions: who has changed a place lately, and how much each of them does in a
// short time. Main thread.
#pragma once

#include <unordered_map>
#include <utility>

#include "engine/frame/Time.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class Authors {
 public:
  // Notes a change of a place. True if another player changed it just before, so that the two may not have known of
  // each other.
  bool HasCrossed(Vector3i place, int64_t who) {
    const double now = Engine::Time::Real();
    if (now >= _nextSweep || now < _nextSweep - 2 * MEMORY) {
      std::erase_if(_last, [now](const auto& entry) { return entry.second.Until < now; });
      _nextSweep = now + MEMORY;
    }
    const Act last = std::exchange(_last[place], {who, now + MEMORY});
    return last.Id != who && last.Until >= now;
  }

 private:
  struct Act {
    int64_t Id = 0;
    double Until = 0;  // s
  };
  static constexpr double MEMORY = 2;  // s

  std::unordered_map<Vector3i, Act> _last;
  double _nextSweep = 0;
};

class Budgets {
 public:
  explicit Budgets(size_t most, double period = 1) : _most(most), _period(period) {}
  bool Spend(int64_t who, size_t count) {
    Budget& budget = _all[who];
    const auto turn = int64_t(Engine::Time::Real() / _period);
    if (std::exchange(budget.Turn, turn) != turn) budget.Spent = 0;
    if (budget.Spent + count > _most) return false;
    budget.Spent += count;
    return true;
  }

 private:
  struct Budget {
    int64_t Turn = 0;
    size_t Spent = 0;
  };
  const size_t _most;
  const double _period;  // s
  std::unordered_map<int64_t, Budget> _all;
};

}  // namespace Qel::Quarvo
