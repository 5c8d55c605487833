/*
 * Turns the atlas text into the cells of each tile and the wide pictures that belong to cells, and
 * maps block variants to tiles. Reading starts from plain cells, so tiles that the text does not
 * mention can still be drawn, and the cells of paintings are computed last. Both readers go over
 * the same text with one line parser, and each passes over the lines meant for the other. The
 * game's own tables are read once, on first use, and fall back to an empty text if a line is
 * wrong.
 */
#include "blocks/looks/TileMap.h"

#include <memory>
#include <stdexcept>

#include "blocks/looks/TileSet.h"
#include "core/DebugQel.h"
#include "engine/assets/Resources.h"
#include "engine/base/Numbers.h"
#include "engine/base/Words.h"

namespace Qel::Quarvo::TileMap {
namespace {

// Tiles whose cells are fixed, because other tables name these cells: they hold in every atlas.
struct Fixed {
  TileIds Id;
  Tile Cells;
};
constexpr Fixed FIXED[] = {
    {TileIds::Default, {}},
    {TileIds::FlowingWater, {}},
    {TileIds::FlowingLava, {}},
    {TileIds::BurningFurnace, {{{8, 31}, {9, 31}, {9, 31}, {9, 31}, {13, 31}, {13, 31}}}},
    {TileIds::Furnace, {{{10, 31}, {9, 31}, {9, 31}, {9, 31}, {13, 31}, {13, 31}}}},
    {TileIds::Observer, {{{3, 21}, {9, 31}, {4, 21}, {9, 31}, {13, 31}, {13, 31}}}},
    {TileIds::Chest, {{{3, 25}, {2, 25}, {2, 25}, {2, 25}, {1, 25}, {1, 25}}}},
    {TileIds::ChestLeft, {{{4, 25}, {2, 25}, {2, 25}, {2, 25}, {1, 25}, {1, 25}}}},
    {TileIds::ChestRight, {{{5, 25}, {2, 25}, {2, 25}, {2, 25}, {1, 25}, {1, 25}}}},
    {TileIds::GrassBlock, {{{0, 30}, {0, 30}, {0, 30}, {0, 30}, {0, 31}, {5, 30}}}},
    {TileIds::Dirt, {{{5, 30}, {5, 30}, {5, 30}, {5, 30}, {5, 30}, {5, 30}}}},
    {TileIds::RedBedFoot, {{{10, 25}, {11, 25}, {0, 0}, {15, 25}, {8, 25}, {30, 31}}}},
    {TileIds::RedBedHead, {{{0, 0}, {14, 25}, {13, 25}, {12, 25}, {9, 25}, {30, 31}}}},
    {TileIds::WoodenTrapDoor, {{{18, 25}, {18, 25}, {18, 25}, {18, 25}, {19, 25}, {19, 25}}}},
    {TileIds::OpenWoodenTrapDoor, {{{19, 25}, {18, 25}, {19, 25}, {18, 25}, {18, 25}, {18, 25}}}},
    {TileIds::Cauldron, {{{8, 21}, {8, 21}, {8, 21}, {8, 21}, {1, 29}, {9, 21}}}},
    {TileIds::WhiteWool, {{{26, 29}, {26, 29}, {26, 29}, {26, 29}, {26, 29}, {26, 29}}}},
    {TileIds::WhiteConcrete, {{{8, 20}, {8, 20}, {8, 20}, {8, 20}, {8, 20}, {8, 20}}}},
};

// The tiles of paintings: a part of the picture on the front, the back everywhere else, as cells of half the size.
void SetPaintings(Cells& cells) {
  for (const Pair& pair : Pairs()) {
    if (pair.Id != ItemId::Painting) continue;
    auto [width, height] = PaintingTileSet::GetSize(pair.First);
    // The parts of a painting take consecutive TileIds from pair.Tile on: a 2 x 1 picture fills
    // that tile and the next. These ids must stay together and in this order. An unknown picture
    // has size 0 and writes nothing.
    for (int part = 0; part < width * height; ++part) {
      TileSet::Tiles row = PaintingTileSet::GetTile(ItemId::Painting, pair.First, uint8_t(part));
      for (size_t face = 0; face < FACES; ++face) {
        // The painting texture counts in cells twice as large, so its back at (15, 15) becomes
        // (30, 30).
        cells[size_t(pair.Tile) + size_t(part)][face] = {uint8_t(row[face].x * 2), uint8_t(row[face].z * 2)};
      }
    }
  }
}

// A cell of its own for each tile, so that every block can be told from the others before there are pictures.
Cells PlainCells() {
  std::array<bool, 1024> taken{};
  // Cell (0, 0) stands for nothing and (30, 30) is the back of paintings, so neither may be given
  // to a tile.
  taken[0] = taken[30 * 32 + 30] = true;
  for (const Fixed& fixed : FIXED) {
    for (Cell cell : fixed.Cells) taken[size_t(cell.Row * 32 + cell.Column)] = true;
  }
  Cells cells;
  // Only moves forward, so no cell is handed out twice. TILES and the reserved cells together must
  // fit into the 1024 cells.
  size_t next = 0;
  for (Tile& tile : cells) {
    while (taken[next]) ++next;
    taken[next] = true;
    // All six faces share the cell: number 35 is column 3, row 1.
    tile.fill({uint8_t(next % 32), uint8_t(next / 32)});
  }
  // Comes after the loop, which gives these tiles a plain cell as well.
  for (const Fixed& fixed : FIXED) cells[size_t(fixed.Id)] = fixed.Cells;
  return cells;
}

constexpr std::string_view WIDE = "wide";

// Columns and rows, as many as there is room for.
bool ReadNumbers(std::span<const std::string_view> words, std::span<Cell> cells) {
  // The count must match exactly: 12 numbers for the six faces of a tile, 4 for a wide picture.
  if (words.size() != 2 * cells.size()) return false;
  for (size_t i = 0; i < words.size(); ++i) {
    // A word that gives no number becomes 32, the first value outside the atlas, and is refused by
    // the same check. Cells before it are already written by then, but the caller throws and drops
    // the table.
    const uint8_t number = Engine::ReadNumber<uint8_t>(words[i]).value_or(32);
    if (number >= 32) return false;
    (i % 2 ? cells[i / 2].Row : cells[i / 2].Column) = number;
  }
  return true;
}

// `read` gets the words of each line, and says whether they make sense.
template <class F>
void ReadLines(std::string_view text, F read) {
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The last line may have no line break, so the length is capped at what is left.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    // Without a # the search finds nothing and the whole line is kept. Lines that are blank or
    // only a remark yield no words and are skipped.
    const std::vector<std::string_view> words = Engine::Words(line.substr(0, line.find('#')));
    if (!words.empty() && !read(words[0], std::span(words).subspan(1)))
      throw std::invalid_argument("No tile: " + std::string(line));
  }
}

}  // namespace

const std::array<uint16_t, 65536>& remap_table() {
  static const auto table = [] {
    auto rows = std::make_unique<std::array<uint16_t, 65536>>();
    rows->fill(0);
    for (const Pair& pair : Pairs()) {
      // The counter is an int because a uint8_t could never pass a Last of 255. Pairs have to stay
      // below id 1024 and variant 64, or GetTileID sends them to entry 0. Where pairs overlap, the
      // later one wins.
      for (int decor = pair.First; decor <= pair.Last; ++decor) {
        (*rows)[size_t(GetTileID(pair.Id, uint8_t(decor)))] = uint16_t(pair.Tile);
      }
    }
    return rows;
  }();
  return *table;
}

Cells ReadCells(std::string_view text) {
  Cells cells = PlainCells();
  ReadLines(text, [&](std::string_view name, std::span<const std::string_view> numbers) {
    if (name == WIDE) return true;
    const auto id = KitloCore::FromName<TileIds>(name);
    // TopId is the number of tiles, so as an index it would lie just past the end.
    return id && *id != TileIds::TopId && ReadNumbers(numbers, cells[size_t(*id)]);
  });
  SetPaintings(cells);
  return cells;
}

// Wide pictures belong to a cell, not to a tile, so all tiles that show the cell share them. The
// line "wide 3 1 8 0" stores (8, 0) at 1 * 32 + 3 = 35. If a cell is named twice, the last line
// counts.
Wides ReadWides(std::string_view text) {
  Wides wides{};
  ReadLines(text, [&](std::string_view name, std::span<const std::string_view> numbers) {
    std::array<Cell, 2> cells;
    if (name != WIDE) return true;
    if (!ReadNumbers(numbers, cells)) return false;
    wides[size_t(IndexOf(cells[0]))] = cells[1];
    return true;
  });
  return wides;
}

namespace {

// What `read` makes of the game's own table, or of none if that is damaged.
template <class T>
T ReadOwn(T (*read)(std::string_view)) {
  // Reading the file stands outside the try, so only a line that makes no sense leads to the
  // fallback.
  const std::vector<std::byte> file = Engine::Resources::ReadFile("Tiles/TileMap.txt");
  try {
    return read({reinterpret_cast<const char*>(file.data()), file.size()});
  } catch (const std::invalid_argument& error) {
    Core::DebugQel::LogException(error);
    // An empty text has no lines to refuse, so this cannot fail in the same way. It gives plain
    // cells, or no wide pictures. As the two tables are read separately, a wrong tile line does
    // not cost the wide pictures.
    return read({});
  }
}

}  // namespace

const Cells& cells() {
  static const Cells table = ReadOwn(ReadCells);
  return table;
}

const Wides& wides() {
  static const Wides table = ReadOwn(ReadWides);
  return table;
}

}  // namespace Qel::Quarvo::TileMap
