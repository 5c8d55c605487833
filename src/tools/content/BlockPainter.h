// Pictures of single blocks, seen from above and from one corner: their front on the left, their East side on the
// right. They are drawn from the very meshes that the world shows.
#pragma once

#include <memory>
#include <vector>

#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"
#include "tools/content/Pixmap.h"

namespace Qel::Native {
struct MeshBuffers;
struct MeshTables;
}  // namespace Qel::Native

namespace Qel::Quarvo {

class PictureBook;
class TileAtlas;

class BlockPainter {
 public:
  BlockPainter(PictureBook& book, const TileAtlas& tiles);
  ~BlockPainter();

  // A picture of 32 x 32 pixels. A pixel of a side is one of the picture's; small shapes are drawn up to twice as
  // large. The blocks stand in a row from West to East; a `depth` below 1 makes them slimmer.
  Pixmap Paint(const std::vector<Native::BlockData>& row, float depth = 1) const;

  // A picture of a model of many blocks, index (y * size.x + x) * size.z + z, as large as fits into a square of `side`
  // pixels, after so many quarter turns to the right.
  Pixmap PaintModel(const std::vector<Native::BlockData>& blocks, KitloCore::Vector3i size, int side,
                    int turns = 0) const;

 private:
  class Frame;
  Pixmap Draw(const Native::MeshBuffers& mesh, const Frame& frame) const;
  Engine::Rgba8 Look(int submesh, float u, float v) const;

  PictureBook& _book;
  const TileAtlas& _tiles;
  std::unique_ptr<Native::MeshTables> _tables;
};

}  // namespace Qel::Quarvo
