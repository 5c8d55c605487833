// The part of a tile that a face shows, in fractions of the tile: all of it, a window as large as the face, or one that
// is given.
#pragma once

#include <cstdint>

#include "engine/base/Vec.h"

namespace Qel::Quarvo {

enum class ScaleType : int32_t { Simple = 0, Sliced = 1, UserScale = 2 };

struct UvBorders {
  bool Inited = false;
  Quarvo::ScaleType ScaleType = ScaleType::Simple;
  float CenterX = 0, CenterY = 0;
  float MinX = 0, MaxX = 0, MinY = 0, MaxY = 0;

  static const UvBorders Default;

  UvBorders() = default;  // not given; InitUvBorders makes the whole tile of it
  // Each form takes one scale type: Simple, Sliced, UserScale. std::invalid_argument for any other.
  explicit UvBorders(Quarvo::ScaleType scaleType);
  UvBorders(Quarvo::ScaleType scaleType, Engine::Vec2 center);
  UvBorders(Quarvo::ScaleType scaleType, Engine::Vec2 min, Engine::Vec2 max);

  void SetSize(Engine::Vec2 size);  // of the face; only Sliced ones care
  void SwitchXY();
  static UvBorders InitUvBorders(const UvBorders& uv);

  bool operator==(const UvBorders&) const = default;
};

}  // namespace Qel::Quarvo
