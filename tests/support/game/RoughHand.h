// A player's hand as people have it: his look lies 3 to 8 degrees beside what he means, to the left or to the right,
// and he corrects it twice a second. Rules must serve him, too, not only who aims well. The same seed is the same hand.
//
//   TestPlay play({.Pictures = 30});  // a second
//   RoughHand hand(play, seed);
//   hand.Hold(HeldKeys::W, roof, 5);  // walks there for five seconds
//   hand.Hold({.Way = {0, 1}, .Runs = true}, gate, 9, [&] { return isThere(); });
//   play.Tap(hand.Beside(block));     // nearly hits what he taps
#pragma once

#include <functional>
#include <random>

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

class TestPlay;

struct HeldKeys {
  Engine::Vec2 Way{0};  // x: to the right, y: forward
  bool Jumps = false, Sneaks = false, Runs = false;

  static const HeldKeys W, S;
};
inline constexpr HeldKeys HeldKeys::W{.Way = {0, 1}}, HeldKeys::S{.Way = {0, -1}};

class RoughHand {
 public:
  RoughHand(TestPlay& play, int seed) : _play(play), _random(uint32_t(seed)) {}

  // Keeps the keys down for so many seconds, or until `isDone`; returns whether it was.
  bool Hold(const HeldKeys& keys, Engine::Vec3 meant, float seconds, const std::function<bool()>& isDone = {});
  Engine::Vec3 Beside(Engine::Vec3 meant);  // where he looks instead, from where he stands now

 private:
  TestPlay& _play;
  std::mt19937 _random;
};

}  // namespace Qel::Quarvo
