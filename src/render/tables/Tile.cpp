/*
 * Finds the texture cell that one face of a block shows, given how the block is turned.
 */
#include "render/tables/Tile.h"

#include "native/BlockData.h"
#include "render/tables/TileMap.h"
#include "render/tables/TileSet.h"

namespace Qel::Native {

Quarvo::Tile BlockData::TexturePosition(Direction direction, Direction face, int additionalData) const {
  using namespace Quarvo;
  const KitloCore::ItemId id = InnerItemId();
  const size_t side = size_t(GetDirection(direction, face));
  if (id == KitloCore::ItemId::Painting) {
    Vector2i cell = PaintingTileSet::GetTile(id, DecorId(), uint8_t(additionalData)).at(side);
    return {uint8_t(cell.x), uint8_t(cell.z)};
  }
  const TileSet::Tiles& row = TileSet::GetTiles(id, DecorId(), uint8_t(additionalData));
  // Compares addresses, not contents: true only when GetTiles fell back on the default row itself.
  if (&row == &TileSet::Row(TileRow::Default)) {  // kinds without a row of their own look as they do in the world
    // The tile id is not yet an index into cells(): the remap table turns it into one.
    size_t tile = TileMap::remap_table()[size_t(TileMap::GetTileID(id, DecorId()))];
    TileMap::Cell cell = TileMap::cells()[tile].at(side);
    return {cell.Column, cell.Row};
  }
  return {uint8_t(row.at(side).x), uint8_t(row.at(side).z)};
}

}  // namespace Qel::Native
