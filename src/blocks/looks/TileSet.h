// Cells of the atlas, by block and face. The game uses only the paintings: it takes the tiles of all other blocks from
// TileMap, and TileSet::GetTiles serves nobody but the older mesher, attic/drawing/MeshData.h. Any thread.
#pragma once

#include <array>

#include "blocks/looks/TileRows.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/math/Vector2i.h"

namespace Qel::Quarvo {

namespace TileSet {

// Columns and rows of the atlas, by Direction, of a block that faces South. (0, 0) shows nothing.
using Tiles = std::array<Vector2i, 6>;

// The tiles of a block. Never fails: an unknown block gets empty ones. Only trapdoors read the additional data.
const Tiles& GetTiles(ItemId itemId, int decorId, uint8_t addData);
const Tiles& Row(TileRow row);

}  // namespace TileSet

// Paintings have a texture of their own, 16 x 16 cells.
namespace PaintingTileSet {

// Width and height of a picture in blocks.
struct Size {
  int Width, Height;
};
Size GetSize(int decorId);  // 0 x 0 for what is no painting

// The tiles of one block of a painting. `addData` is the part of the picture: upwards first, then to the left.
// std::out_of_range when it has no such part.
TileSet::Tiles GetTile(ItemId id, int decorId, uint8_t addData);

}  // namespace PaintingTileSet

}  // namespace Qel::Quarvo
