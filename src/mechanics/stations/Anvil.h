// Repairs, combines, enchants and renames items for experience, and wears out on it.
//
// What lies in it is in no save: its screen takes it back when it closes, also when the anvil has gone. Using it may
// break it.
#pragma once

#include "items/Item.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class Anvil final : public ITileEntity {
 public:
  Anvil(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName);

  const ItemPtr& TargetItem() const { return _targetItem; }        // null: an empty slot
  const ItemPtr& SacrificeItem() const { return _sacrificeItem; }  // spent on it

  // Slots take copies. Adding answers how many went in; taking gives the stack, or null.
  int AddTarget(const ItemPtr& item, int count);
  int AddSacrifice(const ItemPtr& item, int count);
  ItemPtr TakeTarget();
  ItemPtr TakeSacrifice();

  // What it would make, under that name, and the levels it costs. Null: nothing.
  ItemPtr GetResult(const std::string& itemName, int& cost);
  bool RepairWithResources() const { return _repairWithResources; }  // the last result takes pieces of its material
  ItemPtr Use();                                                     // takes the last result, which he has paid for
  std::string GetItemName(const Item& item) const;  // as it stands in the field where a new one can be typed

  std::vector<ItemPtr> TakeContents() override;

  // A falling anvil has landed here, and may break.
  void ApplyFalling(int damage);

  bool Lock(IPlayerController& player) override { return LockExclusively(player); }

 private:
  bool Combine(Item& result, int& cost) const;
  bool Repair(Item& result, int& cost);
  void Report(const Item& result) const;
  void Wear();

  IServiceLocator& _container;
  ItemPtr _targetItem, _sacrificeItem, _resultItem;
  int _usedSacrifices = 0;  // pieces that the last result takes
  int _lastCost = 0;
  bool _repairWithResources = false;
};

class AnvilManager final : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;

  void OnAnvilDamaged(DimensionType dimension, Vector3i worldPos);  // the next stage of wear, or it breaks

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
};

}  // namespace Qel::Quarvo
