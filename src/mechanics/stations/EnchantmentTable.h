// Offers three enchantments for the item that lies in it, the stronger the more bookshelves stand around. The offers
// stay the same for a player until he takes one.
//
// What lies in it is in no save: its screen hands it back when it closes, see DropItems.
#pragma once

#include <array>
#include <optional>

#include "items/Item.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/tiles/TileEntityTable.h"

namespace Qel::Quarvo {

class EnchantmentTable final : public ITileEntity {
 public:
  enum Slot { SourceItemId = 0, SupplyItemId = 1, EnchantedItemId = 2 };

  EnchantmentTable(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, std::string blockName);

  const ItemPtr& SourceItem() const { return _sourceItem; }  // null: an empty slot
  const ItemPtr& SupplyItem() const { return _supplyItem; }  // lapis
  // The cheapest first; empty without an item.
  const std::array<std::optional<KitloCore::EnchantRecord>, 3>& Enchants() const { return _enchants; }

  void AddSourceItem(IPlayerController& player, const ItemPtr& sourceItem);  // one, out of his backpack
  void TakeSourceItem(IPlayerController& player);
  void AddSupply(IPlayerController& player, const ItemPtr& supplyItem, int count);
  void TakeSupplyItem(IPlayerController& player);
  void DropItems(IPlayerController& player);  // gives everything back; also when it has been unregistered

  void SelectEnchant(int offer) { _selectedEnchant = offer; }
  void Deselect() { _selectedEnchant = -1; }
  int SelectedEnchant() const { return _selectedEnchant; }  // -1: none
  int EnchantmentCost(int offer) const;                     // lapis
  ItemPtr GetEnchantedItem();                               // what the selected offer would give; null: it can't be had
  bool Enchant(IPlayerController& player);                  // false: he cannot pay

  bool Lock(IPlayerController& player) override { return LockExclusively(player); }
  void OnRegistered() override;
  void OnUnregistered() override;

 private:
  IServiceLocator& _container;
  ItemPtr _sourceItem, _supplyItem;
  std::array<std::optional<KitloCore::EnchantRecord>, 3> _enchants;
  int _selectedEnchant = -1, _seed = 0, _bookshelfCount = 0;
};

class EnchantmentTableManager final : public TileEntityTable {
 public:
  using TileEntityTable::TileEntityTable;

 protected:
  TileEntityPtr Make(DimensionType dimension, Vector3i worldPos, BlockData block, const std::string& name) override;
  uint8_t RecordVersion() const override { return 1; }
  void Write(const ITileEntity& entity, ByteWriter& payload) const override;
  void Read(ITileEntity& entity, uint8_t version, ByteReader& payload) const override;
};

}  // namespace Qel::Quarvo
