// What a firework rocket is like, by the variant of its item: its weight and the colour in which it bursts. Any thread.
#pragma once

#include <algorithm>
#include <optional>

#include "helpers/values/Constants.h"
#include "kitlo/enums/ItemTypes.h"

namespace Qel::Quarvo {

enum class RocketType { LightWeight, MediumWeight, HeavyWeight };

namespace Rockets {

constexpr RocketType DecorToType(uint8_t decorId) { return RocketType(std::min(decorId / Constants::RocketColors, 2)); }
constexpr std::optional<KitloCore::ColorId> RocketDecorToColorId(uint8_t decorId) {
  const int color = decorId % Constants::RocketColors - 1;
  return color < 0 ? std::nullopt : std::optional(KitloCore::ColorId(color));
}
constexpr int AttackDamage(RocketType type) { return 3 + int(type); }
constexpr float BlastRad(RocketType) { return 2; }

}  // namespace Rockets
}  // namespace Qel::Quarvo
