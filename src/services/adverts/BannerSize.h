// Large screens get a large banner.
#pragma once

#include <cmath>

#include "engine/platform/Device.h"

namespace Qel::Quarvo {

struct AdSize {
  int Width, Height;
};
inline constexpr AdSize BANNER_320X50{320, 50}, BANNER_728X90{728, 90};

inline bool IsTablet() {  // 7 inches and more
  const Engine::DeviceInfo& device = Engine::Device::Info();
  const auto width = int64_t(device.Screen.Width), height = int64_t(device.Screen.Height);
  return std::sqrt(float(width * width + height * height)) / device.PixelsPerInch >= 7;
}

}  // namespace Qel::Quarvo
