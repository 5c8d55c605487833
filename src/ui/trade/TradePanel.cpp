/*
 * Runs one trade between the player and a trader. Open() finds the trader through the options,
 * marks both sides as trading, subscribes to the signals of trader and backpack and fills the list
 * with pooled rows. After that the signals drive the screen: changes to the bargains end in
 * OnBargainsChanged(), changes to the backpack in ShowMissing(). A press of "Trade" goes through
 * TradeSelected() to the trader. He can vanish at any time, so he is looked up anew through
 * Trader() instead of being kept as a pointer. Close() takes back the marks on both sides and
 * drops the rows.
 */
#include "ui/trade/TradePanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Styles.h"
#include "entities/LivingCreature.h"
#include "entities/trade/Trader.h"
#include "kitlo/ItemsHolder.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IParticleManager.h"
#include "shell/ports/IPlayerController.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void TradePanel::OnCreate() {
  Engine::ObjectRef backpack;
  Bind("BackpackItems", backpack);
  _backpackViewer = backpack->Add<SurvivalItemsPanel>();
  Bind("Bargains/List", _scroll);
  Bind("Bargains/List/Content", _rows);
  Bind("Trade", _trade);
  OnClick("Trade", [this] { TradeSelected(); });
  if (UIManager::Instance().Has(PanelType::CoinsPanel)) InnerPanels.push_back({PanelType::CoinsPanel, {}});
}

void TradePanel::Open(PanelParams options) {
  const auto record = As<TradePanelOptions>(options);
  auto* creature = record ? dynamic_cast<LivingCreature*>(FindEntity(record->Trader)) : nullptr;
  auto* trader = creature ? dynamic_cast<Quarvo::Trader*>(creature->Controller()) : nullptr;
  // Everything is checked before the base screen opens and before the flags are set, so a throw
  // leaves nobody marked as trading. Without a record the trader is null too, so the second test
  // never reads a missing record.
  if (!trader || !record->PlayerController) throw SubjectGone("There is nobody to trade with");
  ItemsScreen::Open(std::move(options));
  _trader = creature;
  _player = record->PlayerController;
  _player->SetIsTrading(true);
  trader->SetIsTrading(true);
  _lvlIncreased = false;

  // The title is the UIElement that has the same name as the creature's id; an id without such a
  // namesake gets the general Trade.
  const auto profession = KitloCore::FromName<UIElement>(KitloCore::ToString(creature->Id()));
  ShowTitle({}, profession.value_or(UIElement::Trade));
  Follow(*trader);
  _backpackViewer->Open(*_player->Backpack(), nullptr);
  AddNewBargains();
  // Chosen before OnBargainsChanged(), so that the first look of the "Trade" button already counts
  // this row.
  if (!_bargainViewers.empty()) _bargainViewers.front()->Get()->Select();
  _scroll->SetPosition({0, 1});
  OnBargainsChanged();
  // What the player holds decides only which prices he can pay. The filter of the backpack depends
  // on the bargains, so it need not run again here.
  for (auto* changed : {&_player->Backpack()->ItemAdded, &_player->Backpack()->ItemRemoved})
    WhileOpen(changed->Subscribe([this](const ItemPtr&, int, bool) { ShowMissing(); }));
  StartRoutine(WatchTrader());
}

void TradePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // Must come before _trader is cleared below, as Trader() reads it. When he has already gone,
  // only the player's side is left to reset.
  if (Quarvo::Trader* trader = Trader()) {
    trader->SetIsTrading(false);
    const bool hasPlace = trader->Creature()->Chunk();  // seasonal traders belong to no chunk
    if (_lvlIncreased && hasPlace && _container.ParticleManager())
      _container.ParticleManager()->ShowTraderLvlup(trader->Position());
  }
  if (_player) _player->SetIsTrading(false);
  // From here on ShowMissing() returns at once, so a late signal finds no player to ask.
  _player = nullptr;
  _trader.Clear();
  _backpackViewer->Close();
  _bargainViewers.clear();
  ItemsScreen::Close(bySystemButton);
}

// Null when the reference is empty, and also when the creature's controller is not a trader.
Trader* TradePanel::Trader() const {
  const LivingCreature* creature = _trader.Get();
  return creature ? dynamic_cast<Quarvo::Trader*>(creature->Controller()) : nullptr;
}

// --- Events of the trader

void TradePanel::Follow(Quarvo::Trader& trader) {
  WhileOpen(trader.Damaged.Subscribe([] { UIManager::Instance().TakeAway(TYPE); }));
  WhileOpen(trader.VoxelPositionChanged.Subscribe([this](Vector3i pos) {
    if (Vector3i::SqrDistance(_player->CurrentPosWorld(), pos) > Trader::SquareDistanceForButtonAppearance)
      UIManager::Instance().TakeAway(TYPE);
  }));
  // A new tier adds only the bargains that have no row yet, so the rows that are there, and the
  // choice among them, stay. The flag is kept for Close(), which shows the particles.
  WhileOpen(trader.TraderTierIncreased.Subscribe([this] {
    _lvlIncreased = true;
    AddNewBargains();
    OnBargainsChanged();
  }));
  // A bargain can be reported as available while its row is still there; Find() keeps it from
  // getting a second one.
  WhileOpen(trader.BargainStateChanged.Subscribe([this](int id, bool available) {
    const Bargain* bargain = Trader() ? Trader()->GetBargain(id) : nullptr;
    if (!available)
      RemoveBargain(id);
    else if (bargain && !Find(id))
      AddBargain(*bargain);
    OnBargainsChanged();
  }));
  // The row is filled again in place and keeps its position. If it is the chosen one, the player
  // may be in the middle of quick presses, and the flag makes TradeSelected() hold them back.
  WhileOpen(trader.TradeRefreshed.Subscribe([this](int id) {
    const Bargain* bargain = Trader() ? Trader()->GetBargain(id) : nullptr;
    if (BargainViewer* row = Find(id); row && bargain) {
      row->Initialize(*bargain);
      if (row->IsSelected()) _hasNewGoods = true;
    }
    OnBargainsChanged();
  }));
}

void TradePanel::OnBargainsChanged() {
  FilterBackpack();
  ShowMissing();
}

// Closes the screen when the trader has gone, as he may with his column.
Engine::Routine TradePanel::WatchTrader() {
  while (Trader()) co_await Engine::NextFrame();
  UIManager::Instance().TakeAway(TYPE);  // and with it this routine
}

// --- Bargains

void TradePanel::AddBargain(const Bargain& bargain) {
  _bargainViewers.push_back(PooledBanner<BargainViewer>::Take(_container, _rows));
  BargainViewer& row = *_bargainViewers.back()->Get();
  row.Initialize(bargain);
  WhileOpen(row.Selected.Subscribe([this](ISelectable&) { ShowMissing(); }));
}

// Serves both the first filling and later additions: bargains with a row are passed over, new ones
// go to the end.
void TradePanel::AddNewBargains() {
  if (const Quarvo::Trader* trader = Trader())
    for (const Bargain* bargain : trader->GetBargains())
      if (!Find(bargain->Id)) AddBargain(*bargain);
}

// The chosen one leaves nothing chosen: a press too many of "Trade" must not buy something else.
void TradePanel::RemoveBargain(int id) {
  // The list returns to the position that Open() gave it, but only if a row has really gone; an
  // unknown id changes nothing.
  if (std::erase_if(_bargainViewers, [id](const auto& row) { return row->Get()->Id() == id; }) > 0)
    _scroll->SetPosition({0, 1});
}

// The row still belongs to _bargainViewers, so the pointer must not be kept beyond a change of
// that list.
BargainViewer* TradePanel::Find(int id) const {
  const auto row = std::ranges::find(_bargainViewers, id, [](const auto& viewer) { return viewer->Get()->Id(); });
  return row == _bargainViewers.end() ? nullptr : (*row)->Get().Get();
}

BargainViewer* TradePanel::SelectedBargain() const {
  const auto row =
      std::ranges::find_if(_bargainViewers, [](const auto& viewer) { return viewer->Get()->IsSelected(); });
  return row == _bargainViewers.end() ? nullptr : (*row)->Get().Get();
}

// Quick presses buy the same thing again and again. When it is followed by another one, as enchanted things are, nobody
// has seen its price yet: that waits for a pause.
void TradePanel::TradeSelected() {
  // Repeat() is 1 for a press after a pause. Say press 1 buys and the chosen row gets other goods:
  // _hasNewGoods is set, press 2 has Repeat() 2 and stops below. After a pause it is 1 again, the
  // flag falls and the new goods can be bought.
  if (_trade->Repeat() == 1) _hasNewGoods = false;
  BargainViewer* row = SelectedBargain();
  Quarvo::Trader* trader = Trader();
  if (!trader || !row || _hasNewGoods) return;
  // The second half of a double press must not tell that there is not enough, as if the first had bought nothing.
  if (_trade->Repeat() == 2 && !row->ShowMissing(*_player->Backpack())) return;
  // Also reached with a price that cannot be paid, on the first press and from the third on.
  trader->Trade(*_player, row->Id());
}

// Crosses each price that the player cannot pay. The button still tells so when it is pressed.
void TradePanel::ShowMissing() {
  if (!_player) return;
  bool canTrade = false;
  for (const auto& row : _bargainViewers) {
    // The call stands on its own line because it also marks the row: within the condition below,
    // it would be skipped for the rows after the first match.
    const bool hasAll = row->Get()->ShowMissing(*_player->Backpack());
    canTrade = canTrade || (hasAll && row->Get()->IsSelected());
  }
  Engine::Ui::SetStyle(*_trade, canTrade ? "Main" : "Off");
}

void TradePanel::FilterBackpack() {
  const Quarvo::Trader* trader = Trader();
  if (!trader) return;
  const std::vector<const Bargain*> offered = trader->GetBargains();
  // The list is captured by value, so the filter does not depend on this call's locals. An item
  // stays in view if some bargain gives it or takes it as part of the price.
  _backpackViewer->UpdateViewers([this, offered](const Item& item) {
    const auto concerns = [&item](const Bargain* bargain) {
      return bargain->GeneratedObtain()->IsSameItem(item) || bargain->IsContributeItem(item);
    };
    return Trader() && std::ranges::any_of(offered, concerns);  // the bargains are deleted with their trader
  });
}

}  // namespace Qel::Quarvo
