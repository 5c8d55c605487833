// Paintings: how large a new one gets, all its parts at once, and none left over when one part goes. Main thread.
//
// A part knows its number, which fixes the size, and its place in the picture: column by column from the bottom, seen
// from the room.
#pragma once

#include "kitlo/math/Vector2i.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;

class PaintingController {
 public:
  // Width and height, each minus one.
  static Vector2i GetSize(uint8_t decorId);
  static bool IsPaintingSize(Vector2i size);
  static uint8_t GetPaintingNumber(Vector2i size);  // one of that size, drawn by lot

  static Vector3i GetPaintingPartPosition(Direction dir, Vector3i startWp, int h, int v);
  static Vector3i GetPaintingStartPosition(Direction dir, Vector3i currentWp, int currH, int currentV);

  // A size, drawn by lot, that fits on the wall behind `place`, its bottom left part; (-1, -1): none does.
  static Vector2i GetPaintingSize(Direction dir, const BlockDataPosition& place, uint8_t& paintingNumber);
  static bool Build(const BlockDataPosition& place, BlockData blockToBuild, EvolvedBlocks& updated, bool checkOnly);
  static void Remove(const BlockDataPosition& place, BlockData currentBlock);  // and announces it
};

}  // namespace Qel::Quarvo
