/*
 * Holds the range of a tile that a face shows and works it out when it depends on the face. Simple
 * and UserScale borders are complete once constructed, while Sliced ones wait for SetSize.
 * InitUvBorders turns borders in either state into usable ones.
 */
#include "attic/drawing/UvBorders.h"

#include <stdexcept>
#include <utility>

namespace Qel::Quarvo {

namespace {

void Expect(ScaleType given, ScaleType wanted) {
  if (given != wanted) throw std::invalid_argument("Invalid scale type! Select other constructor!");
}

}  // namespace

const UvBorders UvBorders::Default{ScaleType::Simple};

UvBorders::UvBorders(Quarvo::ScaleType scaleType) : Inited(true), CenterX(0.5f), CenterY(0.5f), MaxX(1), MaxY(1) {
  Expect(scaleType, ScaleType::Simple);
}

// Inited stays false here, because the range isn't known before SetSize.
UvBorders::UvBorders(Quarvo::ScaleType scaleType, Engine::Vec2 center)
    : ScaleType(scaleType), CenterX(center.x), CenterY(center.y), MaxX(1), MaxY(1) {
  Expect(scaleType, ScaleType::Sliced);
}

UvBorders::UvBorders(Quarvo::ScaleType scaleType, Engine::Vec2 min, Engine::Vec2 max)
    : Inited(true), ScaleType(scaleType), CenterX(-1), CenterY(-1), MinX(min.x), MaxX(max.x), MinY(min.y), MaxY(max.y) {
  Expect(scaleType, ScaleType::UserScale);
}

// Centres the window without clamping: centre 0.5 and size 0.25 give 0.375 to 0.625, and size 2
// gives -0.5 to 1.5.
void UvBorders::SetSize(Engine::Vec2 size) {
  if (ScaleType != ScaleType::Sliced) return;
  Inited = true;
  MinX = CenterX - size.x / 2;
  MaxX = CenterX + size.x / 2;
  MinY = CenterY - size.y / 2;
  MaxY = CenterY + size.y / 2;
}

// The centre isn't swapped, so a later SetSize on Sliced borders undoes the switch.
void UvBorders::SwitchXY() {
  std::swap(MinX, MinY);
  std::swap(MaxX, MaxY);
}

UvBorders UvBorders::InitUvBorders(const UvBorders& uv) {
  if (uv.Inited) return uv;
  // Only default-constructed borders get here, as the other forms are Inited or Sliced.
  if (uv.ScaleType != ScaleType::Sliced) return Default;
  UvBorders sized = uv;
  sized.SetSize(Engine::Vec2(1));
  return sized;
}

}  // namespace Qel::Quarvo
