/*
 * Lets the player put an item and lapis on an enchantment table, choose one of its offers and take
 * the enchanted item. The table holds the slots and the choice, and the rows only remember which
 * offer they stand for. A change of the slots leads through ShowSlots, which rebuilds the offers
 * and then the result; a tap on a row changes the choice and the result alone. A tap on the result
 * enchants and hands everything back. The table is held from Open to Close, and most slot methods
 * rely on it without a check.
 */
#include "ui/inventory/EnchantmentTablePanel.h"

#include <stdexcept>

#include "engine/ui/Image.h"
#include "engine/ui/Styles.h"
#include "items/EnchantSet.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"

namespace Qel::Quarvo {

// --- An offer

void EnchantItemViewer::Bind(const Engine::ObjectRef& row, Engine::SpritePtr lapis) {
  _toggle = row->Find<Engine::Toggle>();
  Engine::Bind(row, "Name", _name);
  Engine::Bind(row, "Level", _level);
  Engine::Bind(row, "Cost", _cost);
  Engine::Bind(row, "CostIcon", _costIcon);
  // Set once, since the icon is the same for every offer; Init and Remove only switch it on and
  // off.
  _costIcon->Find<Engine::Image>()->SetPicture(std::move(lapis));
}

static std::string GetEnchantName(const KitloCore::EnchantRecord& enchant, const ILocalizationController& texts) {
  // Needs at least one enchantment, which UpdateEnchantItems makes sure of. A type without a
  // UIElement of the same name shows its raw name. Two enchantments, the first at level 3, give
  // the name, then " 3, ...?".
  const KitloCore::EnchantElement& first = enchant.Enchantments.front();
  const auto name = KitloCore::FromName<UIElement>(KitloCore::NameOf(first.EnchantmentType));
  return (name ? texts.GetDescription(*name) : ToString(first.EnchantmentType)) + " " + std::to_string(first.Level) +
         (enchant.Enchantments.size() > 1 ? ", ...?" : "");
}

// The level a player needs, not the lapis, whose amount comes from the row's place.
static int GetEnchantCost(const KitloCore::EnchantRecord& enchant) { return enchant.EnchantmentRequiredLevel; }

void EnchantItemViewer::Init(int offer, const KitloCore::EnchantRecord& enchant, int lapisCost,
                             const ILocalizationController& texts) {
  // The table's own index, which differs from the row's once an empty offer has been skipped.
  Offer = offer;
  _name->SetText(GetEnchantName(enchant, texts));
  _level->SetText(FillText(texts.GetDescription(UIElement::CostXp), {GetEnchantCost(enchant)}));
  _cost->SetText(std::to_string(lapisCost));
  _costIcon->SetActive(true);
}

void EnchantItemViewer::Remove() {
  // With -1 a tap on the row can only deselect.
  Offer = -1;
  for (const auto& label : {_name, _level, _cost}) label->SetText("");
  _costIcon->SetActive(false);
}

void EnchantItemViewer::SetInteractable(bool hasLevel, bool hasLapis) {
  const bool on = hasLevel && hasLapis;
  _toggle->SetInteractable(on);
  // What is missing keeps its full alpha, so that it stands out. With enough levels but too little
  // lapis, name, level and icon fade to 0.4, while the cost stays at 1 in its "CountTooHigh"
  // style.
  Engine::Ui::SetStyle(*_level, hasLevel ? "Quiet" : "Error");
  Engine::Ui::SetStyle(*_cost, hasLapis ? "Count" : "CountTooHigh");
  _name->SetAlpha(on ? 1 : 0.4f);
  _level->SetAlpha(on || !hasLevel ? 1 : 0.4f);
  _cost->SetAlpha(on || !hasLapis ? 1 : 0.4f);
  _costIcon->Find<Engine::Image>()->SetAlpha(on ? 1 : 0.4f);
}

// --- The screen

void EnchantmentTablePanel::OnCreate() {
  CombiningScreen::OnCreate();
  Bind("SourceDescription", _sourceDescription);
  Bind("ResultDescription", _resultDescription);
  const Engine::SpritePtr lapis = _container.ResourceManager()->GetItemIcon(ItemId::Lapis_Lazuli);
  for (size_t i = 0; i < _enchantItems.size(); ++i) {
    EnchantItemViewer& row = _enchantItems[i];
    Engine::ObjectRef node;
    Bind("Offer" + std::to_string(i + 1), node);
    row.Bind(node, lapis);
    // The handler keeps a reference to the row, which holds because the rows lie in a fixed array
    // of this panel.
    WhileThere(row.Toggle()->Changed.Subscribe([this, &row](bool on) { EnchantLevelClicked(row, on); }));
  }
}

void EnchantmentTablePanel::Open(PanelParams options) {
  const auto record = As<EnchantmentTableOptions>(options);
  const std::shared_ptr<EnchantmentTable> table = record ? record->EnchantmentTable.lock() : nullptr;
  // Checked before the screen opens, so a table that is gone leaves the panel as it was.
  if (!table || !record->Player) throw SubjectGone("There is no enchantment table to open");
  ItemsScreen::Open(std::move(options));
  // Set before OpenSlots, since ShowSlots and the other overrides read it.
  _table = table;
  ShowBlock(*record->Player, *table, UIElement::EnchantmentTableHeader);
  HandBackAtOnce(*table);
  OpenSlots(*record->Player, _targetSlot);
}

void EnchantmentTablePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // The base closes first, while TakeUnsaved can still reach the table's contents. Only then is
  // the table unlocked and let go.
  CombiningScreen::Close(bySystemButton);
  if (_table) _table->UnLock();
  _table = nullptr;
}

std::vector<ItemPtr> EnchantmentTablePanel::TakeUnsaved() {
  return _table ? _table->TakeContents() : std::vector<ItemPtr>();
}
bool EnchantmentTablePanel::HasUnsaved() const { return _table && (_table->SourceItem() || _table->SupplyItem()); }

void EnchantmentTablePanel::ShowSlots() {
  Show(_targetSlot, _table->SourceItem(), ItemId::Iron_Sword);
  Show(_sacrificeSlot, _table->SupplyItem(), ItemId::Lapis_Lazuli);
  _sourceDescription->SetPlainText(Describe(_table->SourceItem(), true));
  // Comes before UpdateResult, as it drops the choice; the other way round, the result of the old
  // choice would stay on show.
  UpdateEnchantItems();
  UpdateResult();
}

// --- The current slot

bool EnchantmentTablePanel::IsSource(const Item& item) {
  // An item that already has an enchantment is refused.
  return item.ItemProperties.Enchantment.Enchantments.empty() && EnchantSet::IsEnchantmentSource(item);
}

bool EnchantmentTablePanel::Takes(const Item& item) const {
  return _current == _targetSlot ? IsSource(item) : EnchantSet::IsEnchantmentFuel(item);
}

bool EnchantmentTablePanel::IsSwapped(const Item&, bool) const { return _current == _targetSlot; }

int EnchantmentTablePanel::Put(const ItemPtr& item, int count, bool) {
  // Only lapis goes in by count; the source is passed without one.
  return _current == _targetSlot ? _table->AddSourceItem(*_player, item) : _table->AddSupply(item, count);
}

ItemPtr EnchantmentTablePanel::TakeOut() {
  return _current == _targetSlot ? _table->TakeSourceItem() : _table->TakeSupplyItem();
}

// --- Offers

// Fills the rows with the table's offers, without gaps. A choice is forgotten, since the slots have changed.
void EnchantmentTablePanel::UpdateEnchantItems() {
  size_t row = 0;
  const bool isFree = _container.GameData()->IsCreative();
  const int lapis = _table->SupplyItem() ? _table->SupplyItem()->StackCount() : 0;
  const auto& offers = _table->Enchants();
  // Silently, so that EnchantLevelClicked does not run for each row in the middle of the rebuild.
  // The table therefore has to be told by the Deselect below.
  for (const EnchantItemViewer& viewer : _enchantItems) viewer.Toggle()->SetSilently(false);
  _table->Deselect();
  for (size_t i = 0; i < offers.size(); ++i) {
    if (!offers[i] || offers[i]->Enchantments.empty()) continue;
    // The price follows the row, not the table's index. If offers 0 and 2 are filled and 1 is
    // empty, they land in rows 0 and 1 and cost 1 and 2 lapis.
    const int cost = int(row) + 1;
    EnchantItemViewer& viewer = _enchantItems[row++];
    viewer.Init(int(i), *offers[i], cost, *_container.LocalizationController());
    // Creative players pass both checks. For others the exact amount is enough: 2 lapis pay for a
    // cost of 2.
    viewer.SetInteractable(isFree || _player->PlayerStats()->Level() >= offers[i]->EnchantmentRequiredLevel,
                           isFree || lapis >= cost);
  }
  for (; row < _enchantItems.size(); ++row) {
    _enchantItems[row].Remove();
    _enchantItems[row].SetInteractable(false, false);
  }
}

void EnchantmentTablePanel::EnchantLevelClicked(const EnchantItemViewer& row, bool selected) {
  // The rows stay subscribed while the panel exists, so a toggle may change when no table is open.
  if (!_table) return;
  if (selected && row.Offer >= 0)
    _table->SelectEnchant(row.Offer);
  else
    _table->Deselect();
  UpdateResult();
}

void EnchantmentTablePanel::UpdateResult() {
  // Only a preview; the table's slots are emptied in OnResultClicked.
  const ItemPtr item = _table->GetEnchantedItem();
  _result->Initialize(item, BaseItemViewer::InteractionParams::OnClicked([this](auto&) { OnResultClicked(); }));
  _resultDescription->SetPlainText(Describe(item, true));
}

void EnchantmentTablePanel::OnResultClicked() {
  if (IsGone()) return;
  const ItemPtr enchanted = _table->Enchant(*_player);
  // Without a result nothing is handed back, and the slots stay as they are.
  if (!enchanted) return;
  Give(enchanted);
  // Has to follow Enchant, which needs the lapis still on the table.
  Give(_table->TakeSupplyItem());  // the lapis that is left
  Update();
}

}  // namespace Qel::Quarvo
