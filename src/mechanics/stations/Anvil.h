// Repairs, combines, enchants and renames items for experience, and wears out on it.
//
// What lies in it is in no save: its screen hands it back when it closes, see DropItems. Using it may break it.
#pragma once

#include "items/Item.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class Anvil final : public ITileEntity {
 public:
  Anvil(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName);

  const ItemPtr& TargetItem() const { return _targetItem; }          // null: an empty slot
  const ItemPtr& SacrificeItem() const { return _sacrificeItem; }    // spent on it
  bool RepairWithResources() const { return _repairWithResources; }  // the last result takes single pieces of material

  // Out of the player's backpack, when there is one; answers how many went in.
  int AddTarget(IPlayerController* player, const ItemPtr& item, int count);
  int AddSacrifice(IPlayerController* player, const ItemPtr& item, int count);
  void TakeTarget(IPlayerController* player);
  void TakeSacrifice(IPlayerController* player);
  void DropItems(IPlayerController* player);  // gives everything back; also when it has been unregistered

  // What it would make, under that name (empty: none), and the levels it costs. Null: nothing.
  ItemPtr GetResult(const std::string& itemName, int& cost);
  void Use(IPlayerController& player);  // takes the last result

  // A falling one has come down there: hurts whoever stands below, and may break.
  void ApplyFalling(int damage, Vector3i worldPos);

  bool Lock(IPlayerController& player) override { return LockExclusively(player); }

 private:
  IServiceLocator& _container;
  ItemPtr _targetItem, _sacrificeItem, _resultItem;
  bool _repairWithResources = false;
  int _lastCost = 0;
};

class AnvilManager final : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;

  void OnAnvilDamaged(DimensionType dimension, Vector3i worldPos);  // the next stage of wear, or it breaks

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
};

}  // namespace Qel::Quarvo
