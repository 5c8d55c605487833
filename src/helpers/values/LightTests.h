// Is a place dark or bright enough? Block light counts as it is, sky light as much as the sky gives now (0..1), rounded
// with halves to even. Pure; any thread.
#pragma once

#include "kitlo/math/MathHelper.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {
inline namespace Utils {

constexpr int SkyLightNow(LightData light, float skyLightLevelNormalized) {
  return KitloCore::MathHelper::RoundToInt(static_cast<float>(light.SkyLight()) * skyLightLevelNormalized);
}
constexpr bool LessThen(LightData light, int value, float sky) {
  return light.BlockLight() < value && SkyLightNow(light, sky) < value;
}
constexpr bool LessOrEqual(LightData light, int value, float sky) {
  return light.BlockLight() <= value && SkyLightNow(light, sky) <= value;
}
constexpr bool Equal(LightData light, int value, float sky) {
  return light.BlockLight() == value && SkyLightNow(light, sky) == value;
}
constexpr bool MoreThen(LightData light, int value, float sky) { return !LessOrEqual(light, value, sky); }
constexpr bool MoreOrEqual(LightData light, int value, float sky) { return !LessThen(light, value, sky); }

}  // namespace Utils
}  // namespace Qel::Quarvo
