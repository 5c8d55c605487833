/*
 * Copies the properties of blocks out of the registry into one flat row per id and variant, so
 * that a lookup needs no Block. The rows are made on first use and handed out as a bare pointer; a
 * rebuild makes a new set and copies it over the old one, which keeps that pointer good. Ids from
 * 256 up get no row of their own here.
 */
#include "blocks/BlockTraitsTable.h"

#include <algorithm>
#include <vector>

#include "blocks/BlockSet.h"
#include "blocks/looks/BlockMap.h"

namespace Qel::Quarvo {

using Native::BlockTraits;
using Native::BlockTraitsView;

namespace {

BlockTraits Pack(const Block& block) {
  BlockTraits traits;
  auto set = [&](BlockTraits::Flag flag, bool value) {
    if (value) traits.Flags |= flag;
  };
  bool absorbs = block.SkyLightReduction() > 0 || block.BlockLightReduction() > 0;
  // A block that weakens light still lets some through, so a cube with a sky light reduction of 1
  // passes light and does not occlude.
  bool passesLight = block.IsTransparentForLight() || absorbs;
  set(BlockTraits::Cube, block.IsCube());
  set(BlockTraits::Collider, block.IsCollider());
  set(BlockTraits::Transparent, block.IsTransparent());
  set(BlockTraits::LightTransparent, block.IsTransparentForLight());
  set(BlockTraits::PassesLight, passesLight);
  set(BlockTraits::Occludes, block.IsCube() && block.IsCollider() && !block.IsTransparent() && !passesLight);
  set(BlockTraits::Liquid, block.IsLiquid());
  set(BlockTraits::Destroyable, block.IsDestroyable());
  set(BlockTraits::CanLevitate, block.CanLevitate());
  set(BlockTraits::LikeVines, block.IsLikeVines());
  set(BlockTraits::DestroyAfterFall, block.DestroyAfterFall());
  set(BlockTraits::CanEvolve, block.CanEvolve());
  traits.DrawnType = block.BlockType();
  traits.Submesh = block.SubMeshId();
  traits.LightLevel = uint8_t(block.LightLevel());
  traits.SkyLightReduction = uint8_t(block.SkyLightReduction());
  traits.BlockLightReduction = uint8_t(block.BlockLightReduction());
  traits.SolidSides = block.SolidFaces();
  traits.Hardness = block.Hardness();
  traits.MaxDecorId = uint8_t(block.MaxDecorId());
  return traits;
}

std::vector<BlockTraits> BuildRows() {
  std::vector<BlockTraits> rows(BlockTraitsView::ROWS);
  for (int id = 0; id < 256; ++id) {
    for (int decorId = 0; decorId < 256; ++decorId) {
      // A variant that the id lacks gets the properties of its first one, so no row in this range
      // stays empty.
      rows[size_t(BlockTraitsView::Row(id, decorId))] = Pack(BlockSet::GetBlock(ItemId(id), decorId));
    }
  }
  // Has to come after the loop: Pack replaces whole rows and would wipe what is filled in here.
  BlockMap::FillRenderTraits(rows);
  return rows;
}

std::vector<BlockTraits>& Rows() {
  static std::vector<BlockTraits> rows = BuildRows();
  return rows;
}

}  // namespace

const BlockTraits* BlockTraitsRows() { return Rows().data(); }

void RebuildBlockTraits() {
  std::vector<BlockTraits> rows = BuildRows();
  std::copy(rows.begin(), rows.end(), Rows().begin());  // in place: views stay valid
}

}  // namespace Qel::Quarvo
