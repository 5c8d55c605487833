// Builds paintings, which cover several cells: chooses a picture that fits the wall, and removes the whole picture with
// each of its parts. Main thread.
//
// A part stores the number of its picture, which decides the size, and its own place in it: column by column from the
// bottom, seen from the room.
#pragma once

#include "kitlo/math/Vector2i.h"
#include "world/BlockDataPosition.h"

namespace Qel::Quarvo {

class EvolvedBlocks;

class PaintingController {
 public:
  // The width and height of a picture in blocks, each minus one.
  static Vector2i GetSize(uint8_t decorId);
  static bool IsPaintingSize(Vector2i size);
  static uint8_t GetPaintingNumber(Vector2i size);  // a random picture of that size

  static Vector3i GetPaintingPartPosition(Direction dir, Vector3i startWp, int h, int v);
  static Vector3i GetPaintingStartPosition(Direction dir, Vector3i currentWp, int currH, int currentV);

  // A random size that fits on the wall behind `place`, which is the lower left part; (-1, -1): none fits.
  static Vector2i GetPaintingSize(Direction dir, const BlockDataPosition& place, uint8_t& paintingNumber);
  static bool Build(const BlockDataPosition& place, BlockData blockToBuild, EvolvedBlocks& updated, bool checkOnly);
  static void Remove(const BlockDataPosition& place, BlockData currentBlock);  // all parts, and announces it
  static void RemovePaintingPart(const BlockDataPosition& part);               // one part, and announces it
};

}  // namespace Qel::Quarvo
