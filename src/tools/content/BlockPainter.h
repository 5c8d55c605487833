// Pictures of single blocks, seen from above and from one corner: their front on the left, their East side on the
// right. They are drawn from the very meshes that the world shows.
#pragma once

#include <memory>
#include <vector>

#include "native/BlockData.h"
#include "tools/content/Pixmap.h"

namespace Qel::Native {
struct MeshTables;
}

namespace Qel::Quarvo {

class PictureBook;
class TileAtlas;

class BlockPainter {
 public:
  BlockPainter(PictureBook& book, const TileAtlas& tiles);
  ~BlockPainter();

  // 32 pixels wide and high. A pixel of a side is one of the picture's; small shapes are drawn up to twice as large.
  // The blocks stand in a row from West to East; a `depth` below 1 makes them slimmer.
  Pixmap Paint(const std::vector<Native::BlockData>& row, float depth = 1) const;

 private:
  Engine::Rgba8 Look(int submesh, float u, float v) const;

  PictureBook& _book;
  const TileAtlas& _tiles;
  std::unique_ptr<Native::MeshTables> _tables;
};

}  // namespace Qel::Quarvo
