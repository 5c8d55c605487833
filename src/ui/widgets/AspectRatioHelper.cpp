/*
 * Matches the screen to the nearest of seven known aspect ratios and uses that as the key into a
 * table of cell sizes. Both kinds of grid share this lookup, which reads the screen size on each
 * call, so a grid has to be adjusted again after the screen changes.
 */
#include "ui/widgets/AspectRatioHelper.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/base/Log.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Layouts.h"
#include "engine/ui/RecyclingGrid.h"

namespace Qel::Quarvo {
namespace AspectRatioHelper {

double GetAspectRatioRaw() {
  const Engine::PixelSize size = Engine::Screen::Size();
  // A height of 0 counts as 1, which avoids a division by zero.
  return double(size.Width) / double(std::max(size.Height, 1));
}

AspectRatio GetAspectRatio() { return GetAspectRatio(GetAspectRatioRaw()); }

AspectRatio GetAspectRatio(double widthByHeight) {
  constexpr struct {
    double Ratio;
    AspectRatio Shape;
  } SHAPES[] = {{1.333, AspectRatio::AspectRatio_4_3}, {1.777, AspectRatio::AspectRatio_16_9},
                {1.6, AspectRatio::AspectRatio_16_10}, {1.5, AspectRatio::AspectRatio_3_2},
                {2.0, AspectRatio::AspectRatio_18_9},  {1.666, AspectRatio::AspectRatio_5_3},
                {2.111, AspectRatio::AspectRatio_19_9}};
  // The smallest distance wins: 1.72 is 0.054 from 5:3 and 0.057 from 16:9, so it becomes 5:3.
  // Anything narrower than 4:3, such as an upright screen, becomes 4:3. Undefined is never
  // returned.
  return std::ranges::min_element(SHAPES, {}, [&](const auto& s) { return std::fabs(widthByHeight - s.Ratio); })->Shape;
}

}  // namespace AspectRatioHelper

namespace GridCellSizeResolver {

static std::optional<Engine::Vec2> SizeForScreen(const CellSizes& sizes) {
  // Undefined is 0, so the last value, 7, is also the number of real ratios. A ratio added after
  // it has to be named here.
  constexpr auto ALL = size_t(AspectRatioHelper::AspectRatio::AspectRatio_19_9);
  if (sizes.size() < ALL) Engine::Log::Warning("Not all Aspect Ratios are handled!");
  const auto size = sizes.find(AspectRatioHelper::GetAspectRatio());
  return size == sizes.end() ? std::nullopt : std::optional(size->second);
}

void AdjustGridSize(Engine::RecyclingGrid& grid, const CellSizes& sizes) {
  if (const auto size = SizeForScreen(sizes)) grid.SetCellSize(*size);
}

void AdjustGridSize(Engine::GridLayout& grid, const CellSizes& sizes) {
  if (const auto size = SizeForScreen(sizes)) grid.CellSize = *size;
}

CellSizes TallAndWide(Engine::Vec2 on4By3, Engine::Vec2 onOthers) {
  using enum AspectRatioHelper::AspectRatio;
  CellSizes sizes = {{AspectRatio_4_3, on4By3}};
  // Names each ratio but 4:3, so the table is complete and causes no warning. A new ratio has to
  // be added here too.
  for (const auto shape :
       {AspectRatio_16_9, AspectRatio_16_10, AspectRatio_3_2, AspectRatio_18_9, AspectRatio_5_3, AspectRatio_19_9})
    sizes[shape] = onOthers;
  return sizes;
}

}  // namespace GridCellSizeResolver
}  // namespace Qel::Quarvo
