// Three actions that never end by themselves; brains and species replace them. Main thread.
#pragma once

#include "entities/ai/CreatureAction.h"

namespace Qel::Quarvo {

// Stands, and tells the others every two seconds that it is there.
class IdleCreatureAction final : public CreatureAction {
 public:
  static constexpr int UpdateDelayInTicks = 40;

  void Set(CreatureBrains&, bool playIdle) { _playIdle = playIdle; }
  TickResult Tick() override;
  void Update() override;

 protected:
  void Reset() override {}

 private:
  int _timeToUpdate = 0;   // ticks
  bool _playIdle = false;  // false: the species plays something else meanwhile
};

// What only one species does: a fuse, a ride, a walk into the shade. The callbacks may replace the action.
class DelegateCreatureAction final : public CreatureAction {
 public:
  void Set(CreatureBrains&, std::function<TickResult()> tick, std::function<void()> update) {
    _tickCallback = std::move(tick);
    _updateCallback = std::move(update);
  }
  TickResult Tick() override { return _tickCallback(); }
  void Update() override {
    if (_updateCallback) _updateCallback();
  }

 protected:
  void Reset() override { _tickCallback = {}, _updateCallback = {}; }

 private:
  std::function<TickResult()> _tickCallback;
  std::function<void()> _updateCallback;
};

// Keeps the brains of a dying creature from planning anything.
class DeathAction final : public CreatureAction {
 public:
  TickResult Tick() override { return TickResult::Yield; }

 protected:
  void Reset() override {}
};

}  // namespace Qel::Quarvo
