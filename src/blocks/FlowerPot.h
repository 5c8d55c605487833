// A flower pot keeps its plant in the additional byte: the kind in the low half, the variant in the high one.
#pragma once

#include <optional>

#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo::BlockFlowerPot {

struct Plant {
  KitloCore::ItemId Id;
  int DecorId;
};

std::optional<Plant> GetPlant(int additionalData);  // nothing: an empty pot

}  // namespace Qel::Quarvo::BlockFlowerPot
