// Offers three enchantments for the item that lies in it, the stronger the more bookshelves stand around. The offers
// stay the same for a player until he takes one.
//
// What lies in it is in no save: its screen takes it back when it closes, also when the table has gone.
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

  EnchantmentTable(IServiceLocator& container, DimensionType dimension, Vector3i worldPos, BlockData block,
                   const std::string& blockName);

  Engine::Event<const Item&> OnSupplyUse;  // the lapis that an enchantment has cost

  const ItemPtr& SourceItem() const { return _sourceItem; }  // null: an empty slot
  const ItemPtr& SupplyItem() const { return _supplyItem; }  // lapis
  // The offers, the cheapest first; empty without an item.
  const std::array<std::optional<KitloCore::EnchantRecord>, 3>& Enchants() const { return _enchants; }

  int EnchantmentSeed() const { return _seed; }  // of these offers; the player remembers them by it

  // Slots take copies. Adding answers how many went in; taking gives the stack, or null.
  int AddSourceItem(IPlayerController& player, const ItemPtr& sourceItem);  // adds one; the offers are for this player
  ItemPtr TakeSourceItem();
  int AddSupply(const ItemPtr& supplyItem, int count);
  ItemPtr TakeSupplyItem();
  std::vector<ItemPtr> TakeContents() override;

  void SelectEnchant(int offer) { _selectedEnchant = offer; }
  void Deselect() { _selectedEnchant = -1; }
  int SelectedEnchant() const { return _selectedEnchant; }  // -1: none
  ItemPtr GetEnchantedItem() const;                         // what the selected offer would give; null: nothing
  ItemPtr Enchant(IPlayerController& player);               // for him; null: he cannot pay

  bool Lock(IPlayerController& player) override { return LockExclusively(player); }
  void Write(ByteWriter& payload) const;
  void Read(uint8_t version, ByteReader& payload);
  void OnRegistered() override;
  void OnUnregistered() override;

 private:
  int CountBookshelves() const;
  void MakeOffers(KitloCore::PlayerData& player);
  KitloCore::EnchantRecord RollOffer(int level, int bonus) const;
  void ClearOffers();

  IServiceLocator& _container;
  ItemPtr _sourceItem, _supplyItem;
  std::array<std::optional<KitloCore::EnchantRecord>, 3> _enchants;
  int _selectedEnchant = -1, _seed = 0;
};

class EnchantmentTableManager final : public TileTableOf<EnchantmentTable, 1> {
 public:
  using TileTableOf::TileTableOf;

  // Records hold no items, so another device's copy would only take away what a player has just laid in.
  bool Replace(DimensionType /*dimension*/, const TileEntityRecord& /*record*/) override { return false; }
};

}  // namespace Qel::Quarvo
