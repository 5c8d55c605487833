/*
 * Turns a block value into the masks that the mesher combines by row, and stores sides and turns
 * for full cubes only.
 */
#include "native/mesh/Looks.h"

#include "native/mesh/Shapes.h"

namespace Qel::Native {

Look Looks::Make(BlockData block, bool isRoom) {
  const MeshKind& kind = _tables->Kind(block);
  Look look;
  // All 16 bits are set, so ReadCells can AND them with the cells where the value was found.
  auto set = [&](Look::Question question) { look.Is[question] = 0xFFFF; };
  if (block.IsBlueprint()) {
    // Blueprints never get Occludes, so cubes beside them keep their faces.
    if (block.IsVisible() && kind.Has(MeshKind::Shown)) set(Look::Shape);
    return look;
  }
  if (!kind.Has(MeshKind::Shown)) return look;
  const bool isFull = kind.Type == BlockType::Regular && block.HeightRaw() == 16;
  if (isFull && kind.Has(MeshKind::Occludes)) set(Look::Occludes);
  if (isFull && kind.Has(MeshKind::HidesSame)) set(Look::HidesSame);
  if (kind.Type == BlockType::Liquid) {
    set(block.InnerItemId() == KitloCore::ItemId::Flowing_Lava ? Look::Lava : Look::Water);
    if (block.HeightRaw() < 16) set(Look::Low);
  }
  // Liquids are never isFull, so they get Shape as well; full blocks without room do too, and add
  // no cube.
  if (!isFull || !isRoom) {
    set(Look::Shape);
    return look;
  }
  set(Look::Cube);
  if (kind.Submesh == SubmeshID::GreedyLeaves) set(Look::Leaves);
  // Fits a byte: isRoom holds only below 255 kept values, each adding at most one cube.
  look.Number = uint8_t(_cubes.size());
  CubeLook cube{kind.Submesh, kind.Palette, {}, {}};
  for (int side = 0; side < 6; ++side) {
    TurnedSide turned = SideOf(block.FaceDirection(), Direction(side));
    const TileCell cell = _tables->GreedyTiles[kind.Tile][turned.TileSide];
    cube.Cells[size_t(side)] = cell;
    cube.Quarters[size_t(side)] = cell.IsWide() ? 0 : turned.Quarters;  // it goes on over blocks that are turned
  }
  _cubes.push_back(cube);
  return look;
}

}  // namespace Qel::Native
