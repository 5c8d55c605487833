// Colours that screens give to their parts while they are shown, by purpose. They stand in the styles of all screens.
// Main thread.
#pragma once

#include <vector>

#include "engine/base/Color.h"
#include "kitlo/enums/Enum.h"

namespace Qel::Quarvo {

QEL_ENUM(ColourType, int32_t, BigBannerFrame = 3, HouseDraft = 5)

struct ColourData {
  Quarvo::ColourType ColourType;
  Engine::Color Color;
};

class ColoursDatabase {
 public:
  const std::vector<ColourData>& Colours();
  Engine::Color Get(ColourType type);  // the first colour of that type; transparent when there is none

 private:
  std::vector<ColourData> _colours;
};

}  // namespace Qel::Quarvo
