// An active effect of a potion, as records keep it.
#pragma once

#include "kitlo/enums/ItemTypes.h"

namespace Qel::KitloCore {

struct PotionData {
  KitloCore::PotionType PotionType = KitloCore::PotionType::None;
  int32_t Lvl = 0;
  int64_t Duration = 0, FullDuration = 0;  // ticks left and in all

  bool operator==(const PotionData&) const = default;
};

}  // namespace Qel::KitloCore
