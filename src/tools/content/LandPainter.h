// Pictures of the land, as a player sees it by day: for screens that have no world behind them.
#pragma once

#include <cstdint>
#include <set>
#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector3i.h"
#include "tools/content/Pixmap.h"

namespace Qel::Quarvo {

class PictureBook;
class TileAtlas;

struct LandBlocks {              // a box that somebody has built there, or dug out
  KitloCore::Vector3i From, To;  // both included
  KitloCore::ItemId Id;
  uint8_t Variant = 0;
};

struct LandView {
  int Width = 1920, Height = 1080;
  int64_t Seed = 0;
  float X = 0, Y = 0, Z = 0;  // where the eye is
  float Yaw = 0, Pitch = 0;   // degrees; 0 is North, 90 East; looking down is positive
  int Distance = 12;          // columns
  float Daylight = 1;         // 0: a night without a moon
  std::vector<LandBlocks> Blocks;
};

struct SeenPlace {
  float X = 0, Y = 0, Scale = 0;  // pixels; Scale: pixels of a block
};
SeenPlace PlaceInView(const LandView& view, Engine::Vec3 world);  // only for places before the eye

// `cells` takes up the cells of the tiles that were drawn, as row * 32 + column. Throws std::runtime_error when the eye
// is not under the open sky.
Pixmap PaintLand(PictureBook& book, const TileAtlas& tiles, const LandView& view, std::set<int>* cells = nullptr);

}  // namespace Qel::Quarvo
