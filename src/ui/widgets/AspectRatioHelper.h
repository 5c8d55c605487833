// The aspect ratio of the screen, as one of those that lists and grids are laid out for. Main thread.
#pragma once

#include <map>

#include "engine/base/Vec.h"

namespace Qel::Engine {
class GridLayout;
class RecyclingGrid;
}

namespace Qel::Quarvo {

namespace AspectRatioHelper {

enum class AspectRatio {
  Undefined,
  AspectRatio_4_3,
  AspectRatio_16_9,
  AspectRatio_16_10,
  AspectRatio_3_2,
  AspectRatio_18_9,
  AspectRatio_5_3,
  AspectRatio_19_9
};

double GetAspectRatioRaw();  // width / height
AspectRatio GetAspectRatio();
AspectRatio GetAspectRatio(double widthByHeight);  // the closest

}  // namespace AspectRatioHelper

namespace GridCellSizeResolver {

using CellSizes = std::map<AspectRatioHelper::AspectRatio, Engine::Vec2>;

// These give the cells the size for this screen. Without one the size stays. The log has a warning if any is missing.
void AdjustGridSize(Engine::RecyclingGrid& grid, const CellSizes& sizes);
void AdjustGridSize(Engine::GridLayout& grid, const CellSizes& sizes);
CellSizes TallAndWide(Engine::Vec2 on4By3, Engine::Vec2 onOthers);  // for grids that know only two sizes

}  // namespace GridCellSizeResolver
}  // namespace Qel::Quarvo
