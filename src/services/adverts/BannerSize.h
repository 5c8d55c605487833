// Sizes of banners, in 1/160 inch. Large screens get a large one.
#pragma once

#include <cmath>

#include "engine/platform/Device.h"

namespace Qel::Quarvo {

struct AdSize {
  int Width, Height;
};
inline constexpr AdSize BANNER_240X400{240, 400}, BANNER_300X250{300, 250}, BANNER_300X300{300, 300},
    BANNER_320X50{320, 50}, BANNER_320X100{320, 100}, BANNER_400X240{400, 240}, BANNER_728X90{728, 90},
    BANNER_FLEXIBLE{-1, -1};

inline bool IsTablet() {  // 7 inches and more
  const Engine::DeviceInfo& device = Engine::Device::Info();
  const auto width = int64_t(device.Screen.Width), height = int64_t(device.Screen.Height);
  return std::sqrt(float(width * width + height * height)) / device.PixelsPerInch >= 7;
}

}  // namespace Qel::Quarvo
