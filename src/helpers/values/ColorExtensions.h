// One step of a colour picker changes one channel by 1/255 and makes the colour opaque.
#pragma once

#include "engine/base/Color.h"

namespace Qel::Quarvo {

constexpr int ConvertToByteScale(float value) {  // cut off, not rounded
  return static_cast<int>((value < 0 ? 0 : value > 1 ? 1 : value) * 255);
}
constexpr float ConvertToFloatScale(int value) {
  return static_cast<float>(value < 0 ? 0 : value > 255 ? 255 : value) / 255;
}

constexpr Engine::Color StepChannel(Engine::Color color, float Engine::Color::*channel, int steps) {
  // Half a step more, or a channel that is a whole number of steps could be cut off to the one below.
  color.*channel = ConvertToFloatScale(ConvertToByteScale(color.*channel + 0.5f / 255) + steps);
  color.A = 1;
  return color;
}
constexpr Engine::Color IncrementR(Engine::Color c) { return StepChannel(c, &Engine::Color::R, 1); }
constexpr Engine::Color DecrementR(Engine::Color c) { return StepChannel(c, &Engine::Color::R, -1); }
constexpr Engine::Color IncrementG(Engine::Color c) { return StepChannel(c, &Engine::Color::G, 1); }
constexpr Engine::Color DecrementG(Engine::Color c) { return StepChannel(c, &Engine::Color::G, -1); }
constexpr Engine::Color IncrementB(Engine::Color c) { return StepChannel(c, &Engine::Color::B, 1); }
constexpr Engine::Color DecrementB(Engine::Color c) { return StepChannel(c, &Engine::Color::B, -1); }

}  // namespace Qel::Quarvo
