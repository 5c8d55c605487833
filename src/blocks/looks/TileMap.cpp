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
    for (int part = 0; part < width * height; ++part) {
      TileSet::Tiles row = PaintingTileSet::GetTile(ItemId::Painting, pair.First, uint8_t(part));
      for (size_t face = 0; face < FACES; ++face) {
        cells[size_t(pair.Tile) + size_t(part)][face] = {uint8_t(row[face].x * 2), uint8_t(row[face].z * 2)};
      }
    }
  }
}

// A cell of its own for each tile, so that every block can be told from the others before there are pictures.
Cells PlainCells() {
  std::array<bool, 1024> taken{};
  taken[0] = taken[30 * 32 + 30] = true;
  for (const Fixed& fixed : FIXED) {
    for (Cell cell : fixed.Cells) taken[size_t(cell.Row * 32 + cell.Column)] = true;
  }
  Cells cells;
  size_t next = 0;
  for (Tile& tile : cells) {
    while (taken[next]) ++next;
    taken[next] = true;
    tile.fill({uint8_t(next % 32), uint8_t(next / 32)});
  }
  for (const Fixed& fixed : FIXED) cells[size_t(fixed.Id)] = fixed.Cells;
  return cells;
}

void ReadLine(std::string_view line, Cells& cells) {
  const std::vector<std::string_view> words = Engine::Words(line.substr(0, line.find('#')));
  if (words.empty()) return;
  const auto id = KitloCore::FromName<TileIds>(words[0]);
  bool isRight = id && *id != TileIds::TopId && words.size() == 1 + 2 * FACES;
  Tile tile;
  for (size_t i = 1; isRight && i < words.size(); ++i) {
    Cell& cell = tile[(i - 1) / 2];
    const uint8_t number = Engine::ReadNumber<uint8_t>(words[i]).value_or(32);
    (i % 2 ? cell.Column : cell.Row) = number;
    isRight = number < 32;
  }
  if (!isRight) throw std::invalid_argument("No tile: " + std::string(line));
  cells[size_t(*id)] = tile;
}

}  // namespace

const std::array<uint16_t, 65536>& remap_table() {
  static const auto table = [] {
    auto rows = std::make_unique<std::array<uint16_t, 65536>>();
    rows->fill(0);
    for (const Pair& pair : Pairs()) {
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
  while (!text.empty()) {
    std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    ReadLine(line, cells);
  }
  SetPaintings(cells);
  return cells;
}

const Cells& cells() {
  static const Cells table = [] {
    std::vector<std::byte> file = Engine::Resources::ReadFile("Tiles/TileMap.txt");
    try {
      return ReadCells({reinterpret_cast<const char*>(file.data()), file.size()});
    } catch (const std::invalid_argument& error) {
      Core::DebugQel::LogException(error);
      return ReadCells({});
    }
  }();
  return table;
}

}  // namespace Qel::Quarvo::TileMap
