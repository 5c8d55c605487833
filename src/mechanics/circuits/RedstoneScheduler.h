// The delays of the circuits. Each part waits for one thing at most. Times are circuit ticks.
#pragma once

#include <array>
#include <vector>

#include "mechanics/circuits/RedstoneComponent.h"

namespace Qel::Quarvo {

class RedstoneScheduler {
 public:
  // At most 31 ticks ahead, and in place of what the part had waited for.
  void TellOnce(RedstoneComponent& receiver, int32_t redstoneTick, uint8_t action) {
    receiver.Due = redstoneTick;
    receiver.Planned = action;
    At(redstoneTick).push_back(&receiver);
  }
  static void CancelAction(RedstoneComponent& receiver) { receiver.Due = 0; }

  // Calls `run(receiver)` for those whose delay runs out in this tick, unless they have gone or rest.
  template <class F>
  void RunJobs(int32_t redstoneTick, F run) {
    _running.clear();
    _running.swap(At(redstoneTick));
    for (RedstoneComponent* receiver : _running) {
      if (receiver->Kind == RedstoneKind::None || receiver->IsResting || receiver->Due != redstoneTick) continue;
      receiver->Due = 0;
      run(*receiver);
    }
  }

 private:
  std::vector<RedstoneComponent*>& At(int32_t redstoneTick) {
    return _schedulers[size_t(redstoneTick) % _schedulers.size()];
  }

  std::array<std::vector<RedstoneComponent*>, 32> _schedulers;  // parts to run, by their circuit tick
  std::vector<RedstoneComponent*> _running;
};

}  // namespace Qel::Quarvo
