// Pictures of the land, as a player sees it by day: for screens that have no world behind them.
#pragma once

#include <cstdint>
#include <set>

#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class PictureBook;
class TileAtlas;

struct LandView {
  int Width = 1920, Height = 1080;
  int64_t Seed = 0;
  float X = 0, Y = 0, Z = 0;  // where the eye is
  float Yaw = 0, Pitch = 0;   // degrees; 0 is North, 90 East; looking down is positive
  int Distance = 12;          // columns
};

// `cells`: takes up those of the tiles that it has looked at, as row * 32 + column. Throws std::runtime_error
// when the eye is not under the open sky.
Pixmap PaintLand(PictureBook& book, const TileAtlas& tiles, const LandView& view, std::set<int>* cells = nullptr);

}  // namespace Qel::Quarvo
