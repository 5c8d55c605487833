// What a device can bear: the class that settings and limits go by.
#pragma once

#include "kitlo/enums/Enum.h"

namespace Qel::KitloCore {

QEL_ENUM(DevicePerformance, int32_t, ExtraLow = -1, Low = 0, Medium = 1, High = 2)

}  // namespace Qel::KitloCore
