// The enchantment table: an item, the lapis that pays, up to three offers, and what the chosen one would make of the
// item. A tap on that enchants. Main thread.
#pragma once

#include <array>

#include "engine/ui/Label.h"
#include "engine/ui/Toggle.h"
#include "kitlo/records/PlayerData.h"
#include "ui/inventory/StationScreen.h"

namespace Qel::Quarvo {

class EnchantmentTable;

// A row with one offer of the table. Only its first enchantment is named.
class EnchantItemViewer {
 public:
  int Offer = -1;  // of the table; -1: the row is empty

  void Bind(const Engine::ObjectRef& row, Engine::SpritePtr lapis);
  void Init(int offer, const KitloCore::EnchantRecord& enchant, int lapisCost, const ILocalizationController& texts);
  void Remove();
  void SetInteractable(bool hasLevel, bool hasLapis);  // else it is pale, and what is missing red
  const Engine::Ref<Engine::Toggle>& Toggle() const { return _toggle; }

 private:
  Engine::Ref<Engine::Toggle> _toggle;
  Engine::Ref<Engine::Label> _name, _level, _cost;
  Engine::ObjectRef _costIcon;
};

class EnchantmentTablePanel final : public CombiningScreen {
 public:
  static constexpr PanelType TYPE = PanelType::EnchantmentTablePanel;
  using CombiningScreen::CombiningScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // EnchantmentTableOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  static bool IsSource(const Item& item);
  void EnchantLevelClicked(const EnchantItemViewer& row, bool selected);
  void UpdateEnchantItems();
  void UpdateResult();
  void OnResultClicked();

  std::vector<ItemPtr> TakeUnsaved() override;
  bool HasUnsaved() const override;
  bool Takes(const Item& item) const override;
  bool IsSwapped(const Item& item, bool isHeld) const override;
  int Put(const ItemPtr& item, int count, bool isHeld) override;
  ItemPtr TakeOut() override;
  void ShowSlots() override;

  Engine::Ref<Engine::Label> _sourceDescription, _resultDescription;
  std::array<EnchantItemViewer, 3> _enchantItems;
  std::shared_ptr<EnchantmentTable> _table;
};

}  // namespace Qel::Quarvo
