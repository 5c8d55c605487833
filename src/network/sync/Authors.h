// What the host remembers of who has changed a place lately. Main thread.
#pragma once

#include <unordered_map>
#include <utility>

#include "engine/frame/Time.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class Authors {
 public:
  // s; what a guest says in a pause of his line comes when it is over (RelayLink::SilenceTimeout)
  static constexpr double LONG_MEMORY = 20;

  explicit Authors(double memory) : _memory(memory) {}

  // Notes a change of a place. True if another player changed it just before, so that the two may not have known of
  // each other.
  bool Note(Vector3i place, int64_t who) {
    const double now = Engine::Time::Real();
    if (now >= _nextSweep || now < _nextSweep - 2 * _memory) {
      std::erase_if(_last, [now](const auto& entry) { return entry.second.Until < now; });
      _nextSweep = now + _memory;
    }
    if (_last.size() >= MOST && !_last.contains(place)) return false;
    const Act last = std::exchange(_last[place], {who, now + _memory});
    return last.Id != who && last.Until >= now;
  }

 private:
  struct Act {
    int64_t Id = 0;
    double Until = 0;  // s
  };
  static constexpr size_t MOST = 100'000;  // places; forgetting more of them at once would take long

  const double _memory;  // s
  std::unordered_map<Vector3i, Act> _last;
  double _nextSweep = 0;
};

}  // namespace Qel::Quarvo
