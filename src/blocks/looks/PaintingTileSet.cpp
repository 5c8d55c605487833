/*
 * Knows the size of each painting and where it lies in the texture, and finds the piece that one
 * block of it shows.
 */
#include <stdexcept>

#include "blocks/looks/TileSet.h"

namespace Qel::Quarvo::PaintingTileSet {
namespace {

struct Picture {
  Size Blocks;
  int Column, Row;  // of its left bottom corner in the texture
};
// The position in this list is the painting's variant, so entries must not be reordered.
constexpr Picture PICTURES[] = {
    {{1, 1}, 0, 15}, {{1, 1}, 1, 15}, {{1, 1}, 2, 15}, {{2, 1}, 0, 13}, {{2, 1}, 2, 13}, {{2, 1}, 6, 13},
    {{1, 2}, 0, 10}, {{1, 2}, 1, 10}, {{2, 2}, 4, 6},  {{2, 2}, 2, 6},  {{2, 2}, 0, 6},  {{4, 2}, 0, 8},
    {{4, 3}, 12, 9}, {{4, 3}, 12, 6}, {{4, 4}, 4, 0},  {{4, 4}, 0, 0},
};
constexpr Vector2i BACK{15, 15};

const Picture* Find(int decorId) {
  return decorId >= 0 && decorId < int(std::size(PICTURES)) ? &PICTURES[decorId] : nullptr;
}

}  // namespace

Size GetSize(int decorId) {
  const Picture* picture = Find(decorId);
  return picture ? picture->Blocks : Size{0, 0};
}

TileSet::Tiles GetTile(ItemId id, int decorId, uint8_t addData) {
  TileSet::Tiles tiles;
  tiles.fill(BACK);
  tiles[0] = {0, 0};
  if (const Picture* picture = id == ItemId::Painting ? Find(decorId) : nullptr) {
    auto [width, height] = picture->Blocks;
    if (addData >= width * height) throw std::out_of_range("A painting has no such part");
    // Parts run up each column, starting with the rightmost. For variant 8, 2 x 2 at (4, 6), part
    // 0 is (5, 6) and part 3 is (4, 7).
    tiles[0] = {picture->Column + width - 1 - addData / height, picture->Row + addData % height};
  }
  return tiles;
}

}  // namespace Qel::Quarvo::PaintingTileSet
