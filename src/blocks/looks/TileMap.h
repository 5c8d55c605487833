// Which pictures the faces of blocks show, and where those lie in the atlas of 32 x 32 cells.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "blocks/looks/TileIds.h"
#include "kitlo/enums/ItemId.h"

namespace Qel::Quarvo::TileMap {

inline constexpr int TILES = int(TileIds::TopId), FACES = 6;

// A cell of the atlas; rows count from the bottom. (0, 0) shows nothing.
struct Cell {
  uint8_t Column = 0, Row = 0;
  friend bool operator==(Cell, Cell) = default;
};
using Tile = std::array<Cell, FACES>;  // by Direction, of a block that faces South

// The index of a kind and its variant in the table of tiles.
constexpr int GetTileID(ItemId itemId, uint8_t decor) {
  return int(itemId) >= 0 && int(itemId) < 1024 && decor < 64 ? int(itemId) << 6 | decor : 0;
}

const std::array<uint16_t, 65536>& remap_table();  // TileIds by GetTileID

using Cells = std::array<Tile, TILES>;

// Reads the atlas cells of all tiles from a text. It has a line for each tile: its name and the column and row of its
// six faces, South, East, North, West, Up, Down, all parted by blanks; what follows a # is a remark. Tiles without a
// line, and all if the text is empty, get plain cells of their own. Paintings need no lines. A line that makes no
// sense: std::invalid_argument that names it.
Cells ReadCells(std::string_view text);
const Cells& cells();  // of the game's own atlas, Tiles/TileMap.txt; first asked for on the main thread

// Wide pictures: in the land, cubes that show a cell go on with 4 x 4 cells instead. The lower left one of these by
// IndexOf the cell, or (0, 0).
using Wides = std::array<Cell, 32 * 32>;
constexpr int IndexOf(Cell cell) { return cell.Row * 32 + cell.Column; }

// Reads the lines "wide COLUMN ROW COLUMN ROW" of the same text, which ReadCells passes over.
Wides ReadWides(std::string_view text);
const Wides& wides();

struct Pair {
  ItemId Id;
  uint8_t First, Last;  // variants
  TileIds Tile;
};
std::span<const Pair> Pairs();

}  // namespace Qel::Quarvo::TileMap
