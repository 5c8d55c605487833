// Trading with a villager or a guest of the season: his bargains, of which one is chosen, and beside them what the
// backpack holds of all that he buys and sells. It follows the trader, and closes when he is hurt or walks away. Main
// thread.
#pragma once

#include "entities/EntityRef.h"
#include "ui/items/ItemsPanel.h"
#include "ui/items/ItemsScreen.h"
#include "ui/trade/BargainViewer.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Engine {
class ScrollView;
}

namespace Qel::Quarvo {

class Bargain;
class IPlayerController;
class LivingCreature;
class Trader;

class TradePanel final : public ItemsScreen {
 public:
  static constexpr PanelType TYPE = PanelType::TradePanel;
  using ItemsScreen::ItemsScreen;
  PanelType Type() const override { return TYPE; }

  void Open(PanelParams options) override;  // TradePanelOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  Quarvo::Trader* Trader() const;  // null: he has gone
  void Follow(Quarvo::Trader& trader);
  Engine::Routine WatchTrader();
  void OnBargainsChanged();
  void FilterBackpack();
  void ShowMissing();

  // --- Bargains, in the order in which they were offered
  void AddBargain(const Bargain& bargain);
  void AddNewBargains();
  void RemoveBargain(int id);
  BargainViewer* Find(int id) const;
  BargainViewer* SelectedBargain() const;  // null: none is
  void TradeSelected();

  Engine::Ref<SurvivalItemsPanel> _backpackViewer;
  Engine::Ref<Engine::ScrollView> _scroll;
  Engine::ObjectRef _rows;
  std::vector<Core::Pooled<PooledBanner<BargainViewer>>> _bargainViewers;
  Engine::Ref<Engine::Button> _trade;
  IPlayerController* _player = nullptr;
  EntityRef<LivingCreature> _trader;
  bool _lvlIncreased = false;
  bool _hasNewGoods = false;  // in the chosen row, since "Trade" was pressed after a pause
};

}  // namespace Qel::Quarvo
