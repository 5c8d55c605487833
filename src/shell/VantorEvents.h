// The one implementation of IVantorEvents; see there. Hangs in Slot::Tick and Slot::Late of a frame loop.
#pragma once

#include "shell/IVantorEvents.h"

namespace Qel::Engine {
class FrameLoop;
}

namespace Qel::Quarvo {

class IServiceLocator;

class VantorEvents final : public IVantorEvents {
 public:
  static constexpr int TicksInSecondsVar = TicksInSeconds;  // the rate of this clock, while nobody corrects it

  VantorEvents(IServiceLocator& container, Engine::FrameLoop& frames);  // starts at the time of the loaded world
  ~VantorEvents() override;

  bool Paused() const override { return _isStopped || !_pauses->IsEmpty(); }
  Engine::Hold Pause(std::string why) override;
  double VantorTime() const override { return _now; }
  float VantorDeltaTime() const override { return _delta; }
  int64_t Time() const override { return _time; }
  int64_t AddTime(int64_t timeSpan) override;
  void SetTime(int64_t time) override;
  int64_t ServerTime() const override { return _serverTime; }
  void SetServerTime(int64_t time) override { _serverTime = time; }
  void StopEvents() override;

 private:
  static constexpr int64_t TICKS_TO_SYNC = 100;

  void Update();
  void LateUpdate();
  void CatchUpWithHost();
  void TellGuests();
  double Interval() const;  // to the next tick, s
  void RaiseTimeShift(int64_t step);
  bool IsGuest() const;  // in the game of another device
  bool IsHost() const;

  IServiceLocator& _container;
  Engine::FrameLoop& _frames;
  const std::shared_ptr<Engine::HoldList> _pauses = std::make_shared<Engine::HoldList>();
  bool _isStopped = false;
  double _now, _nextTick;  // s
  float _delta = 0;
  int64_t _time = 0, _serverTime = 0;  // ticks
};

}  // namespace Qel::Quarvo
