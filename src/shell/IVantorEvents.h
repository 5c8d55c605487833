// The clock of a loaded world: 20 ticks a second, and the lists that run in every frame. Its pause stops only what it
// calls, and lasts for as long as somebody holds it. Main thread.
#pragma once

#include <cstdint>
#include <string>

#include "core/signals/Signal.h"
#include "engine/base/Event.h"
#include "engine/frame/Hold.h"
#include "shell/FrameList.h"

namespace Qel::Quarvo {

class IVantorEvents {
 public:
  virtual ~IVantorEvents() = default;

  static constexpr int TicksInSeconds = 20;
  static constexpr float TickInterval = 0.05f;  // s

  virtual bool Paused() const = 0;
  [[nodiscard]] virtual Engine::Hold Pause(std::string why) = 0;
  virtual double VantorTime() const = 0;      // game clock at the start of this frame, s
  virtual float VantorDeltaTime() const = 0;  // length of the last frame, s
  virtual int64_t Time() const = 0;           // ticks
  virtual int64_t AddTime(int64_t timeSpan) = 0;
  virtual void SetTime(int64_t time) = 0;
  virtual int64_t ServerTime() const = 0;  // of the host, as last heard or told
  virtual void SetServerTime(int64_t time) = 0;
  virtual void StopEvents() = 0;  // for good: the world is left

  Core::Signal<int64_t> OnTick;  // with the new tick count
  FrameList OnUpdate;            // every frame, before the tick
  FrameList OnLateUpdate;        // every frame, in Slot::Late
  Engine::Event<> OnStopEvents;  // once
  Engine::Event<> ApplicationQuit;
  Engine::Event<int64_t> OnTimeShift;   // the tick count jumped by so much
  Engine::Event<int64_t> SyncTimeSent;  // this device hosts, and its guests must hear the tick count
};

}  // namespace Qel::Quarvo
