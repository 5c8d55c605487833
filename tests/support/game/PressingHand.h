// Presses with a mouse, a pad or a finger at what the player aims at, and notes which blocks another one has replaced.
//
//   PressingHand hand({.GameType = GameType::Creative});
//   hand.Play.Aim(ToV3(door));
//   hand.Press(Device::Pad, false, 16);  // for 0.8 s
#pragma once

#include <unordered_set>
#include <utility>

#include "core/signals/Subscriptions.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {

class BlockChangedData;

enum class Device { Mouse, Pad, Finger };
inline constexpr std::pair<Device, const char*> DEVICES[] = {
    {Device::Mouse, "mouse"}, {Device::Pad, "pad"}, {Device::Finger, "finger"}};

class PressingHand {
 public:
  explicit PressingHand(TestPlay::Options options);

  // Fingers have one press for both; buttons of mouse and pad have one each.
  void Press(Device device, bool digs, int ticks, int pause = 3);

  TestPlay Play;
  std::unordered_set<Vector3i> Changed;  // where another block is now

 private:
  void OnBlockChanged(const BlockChangedData& changes);

  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
