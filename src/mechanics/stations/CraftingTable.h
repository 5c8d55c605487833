// A crafting table holds nothing; the inventory screen only remembers which one it was opened at.
#pragma once

#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class CraftingTable final : public ITileEntity {
 public:
  using ITileEntity::ITileEntity;
};

class CraftingTableManager final : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData /*block*/, const std::string&) override {
    return std::make_shared<CraftingTable>(dimension, worldPos);
  }
};

}  // namespace Qel::Quarvo
