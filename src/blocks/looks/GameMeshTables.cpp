/*
 * Joins block properties, tiles, atlas cells, boxes and painting sizes into the tables that meshes
 * are made from. Each pair of id and variant gets a MeshKind whose Tile is an index into two
 * parallel lists, one for single blocks and one for greedy meshes. The lists must keep the same
 * length and order, since one index serves both.
 */
#include "blocks/looks/GameMeshTables.h"

#include "blocks/looks/BlockMap.h"
#include "blocks/looks/TileSet.h"
#include "helpers/values/ColorExtra.h"

namespace Qel::Quarvo {
namespace {

using Native::MeshKind;

// The palette of a block whose picture is white and takes the colour of its variant.
uint8_t PaletteOf(ItemId id, int decorId) {
  switch (id) {
    case ItemId::Wool:
    case ItemId::Carpet:
    case ItemId::Stained_Clay:
    case ItemId::Concrete:
    case ItemId::Concrete_Powder:
    case ItemId::SlopeStainedClay:
    case ItemId::SlopeConcrete:
    case ItemId::SlopeConcretePowder:
    case ItemId::SlopeWool:
      return uint8_t(decorId & 15);
    case ItemId::Glass:
    case ItemId::Glass_Pane:
    case ItemId::SlopeGlass:  // variant 0 is clear glass, without a colour
      // Variants 1 to 16 take colours 0 to 15; the mask makes 17 start again at 0.
      return uint8_t(decorId ? (decorId - 1) & 15 : 0);
    case ItemId::Flowing_Water:
      return decorId == 1 ? ColorExtra::SwampWaterPaletteOffset : 0;
    default:
      return 0;
  }
}

MeshKind KindOf(ItemId id, int decorId) {
  // Most variants read the row of their kind, as RowOf gives only a few ids a second one.
  const BlockMap::Configuration& row = BlockMap::config()[size_t(BlockMap::RowOf(int(id), decorId))];
  MeshKind kind;
  kind.Type = BlockType(row.block_type);
  kind.Submesh = SubmeshID(row.sub_mesh_id);
  if (id == ItemId::Snow) kind.Submesh = SubmeshID::GreedyOpaque;  // opaque, to be drawn with the ground below it
  // GetTileID has room for 64 variants and answers 0 for higher ones, so those all look up entry
  // 0.
  kind.Tile = TileMap::remap_table()[size_t(TileMap::GetTileID(id, uint8_t(decorId)))];
  // A variant that does not exist looks like the first one.
  if (!kind.Tile) kind.Tile = TileMap::remap_table()[size_t(TileMap::GetTileID(id, 0))];
  kind.Palette = PaletteOf(id, decorId);
  const bool isCube = kind.Type == BlockType::Regular;
  // Leaves in the greedy list do not count as clear, so they never get HidesSame even if their row
  // is transparent.
  const bool isClear = row.transparency && kind.Submesh != SubmeshID::GreedyLeaves;
  // Furniture is shown even without a tile.
  if (kind.Tile || kind.Type == BlockType::Furniture) kind.Flags |= MeshKind::Shown;
  if (kind.Tile && isCube && row.solid && !row.transparency) kind.Flags |= MeshKind::Occludes;
  if (isCube && isClear) kind.Flags |= MeshKind::HidesSame;
  if (row.flammability > 0) kind.Flags |= MeshKind::Burns;
  return kind;
}

}  // namespace

std::unique_ptr<Native::MeshTables> MakeMeshTables(const TileMap::Cells& cells, const TileMap::Wides& wides) {
  auto tables = std::make_unique<Native::MeshTables>();
  tables->Kinds.reserve(65536);
  // The position in the list is the key, id in the high byte and variant in the low one: 0x0102 is
  // variant 2 of id 1. The order of this loop must not change.
  for (int i = 0; i < 65536; ++i) tables->Kinds.push_back(KindOf(ItemId(i >> 8), i & 255));
  for (const TileMap::Tile& tile : cells) {
    auto &sides = tables->Tiles.emplace_back(), &greedy = tables->GreedyTiles.emplace_back();
    for (size_t side = 0; side < sides.size(); ++side) {
      const TileMap::Cell cell = tile[side], wide = wides[size_t(TileMap::IndexOf(cell))];
      greedy[side] = sides[side] = {cell.Column, cell.Row};
      // A wide picture is marked by a column beyond the plain atlas. Without one, the greedy tile
      // keeps the ordinary cell.
      if (wide != TileMap::Cell{}) greedy[side] = {uint8_t(wide.Column + Native::ATLAS_CELLS), wide.Row};
    }
  }
  tables->Tiles.resize(1024);  // block states of a damaged world may name tiles beyond the table
  tables->GreedyTiles.resize(tables->Tiles.size());
  tables->Boxes.assign(BlockMap::face_config().begin(), BlockMap::face_config().end());
  // The 16 sizes match the pictures in PaintingTileSet.cpp, variants 0 to 15.
  for (int i = 0; i < 16; ++i) {
    auto [width, height] = PaintingTileSet::GetSize(i);
    tables->Paintings[size_t(i)] = {uint8_t(width), uint8_t(height)};
  }
  return tables;
}

// The tables are made on the first call, which also makes TileMap read the atlas text, and are
// shared unchanged afterwards.
const Native::MeshTables& GameMeshTables() {
  static const std::unique_ptr<const Native::MeshTables> tables = MakeMeshTables(TileMap::cells(), TileMap::wides());
  return *tables;
}

}  // namespace Qel::Quarvo
