// Which clicks of the mouse can be meant. For 0.3 s after one that has led from play to a screen, or back, the next
// ones with that button are still for what was there before, unless the mouse has been moved. Main thread.
#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "engine/base/Vec.h"
#include "engine/input/PressMoment.h"

namespace Qel::Engine {

class Clicks {
 public:
  // What the mouse does. In play the pointer is captured.
  bool Press(uint16_t button, bool isInPlay);  // false: it comes too early, and does nothing
  void Release(uint16_t button);
  void Move(Vec2 way) { _last.Way += way; }  // in pixels

  void ReleaseAll() { _putOff.clear(); }

  void EnterPlay(bool isLeftDown);
  void EndPause() { _last.Button.reset(); }

  // Buttons that came too early in play, and have been held for so long that they count from now on.
  std::vector<uint16_t> TakePutOff();
  // The button whose last press goes on with the clicks that have led into play.
  std::optional<uint16_t> GoingOn() const { return _series.GoesOn ? _last.Button : std::nullopt; }

 private:
  struct EarlyClick {
    uint16_t Button;
    PressMoment At;
  };

  bool HasAimedAnew() const;
  bool IsTooEarly(uint16_t button, bool isInPlay) const;
  bool IsInSeries(uint16_t button, bool isInPlay) const;

  struct {
    std::optional<uint16_t> Button;
    bool WasInPlay = false;
    PressMoment At;  // of its release, or of the press while it is down
    Vec2 Way{0};     // pixels that the mouse has moved since the press
  } _last;
  struct {
    double End = -1;      // real time
    PressMoment At;       // when one of its clicks was let go last
    bool GoesOn = false;  // with the last press
  } _series;              // of clicks after one that has led into play
  std::vector<EarlyClick> _putOff;
};

}  // namespace Qel::Engine
