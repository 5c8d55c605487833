// Shops inside a world, with the goods on one side and the backpack on the other. One sells for coins what the online
// service offers; the other, of a mini-game, what its keeper has, for things out of the backpack.
//
// An offer is chosen, not its cell: that shows another one when the list is scrolled. Main thread.
#pragma once

#include "engine/frame/Life.h"
#include "engine/ui/Button.h"
#include "engine/ui/Toggle.h"
#include "shell/ports/IRestApiClient.h"
#include "ui/framework/PlayTests.h"
#include "ui/items/ItemsPanel.h"
#include "ui/items/ItemsScreen.h"
#include "ui/trade/ItemShopCategory.h"
#include "ui/trade/NewShopItemViewer.h"
#include "ui/widgets/InfiniteGridAdapter.h"

namespace Qel::Quarvo {

class IPlayerController;

class ItemShopBasePanel : public ItemsScreen, public IPlayTestItemShopPanel {
 public:
  using ItemsScreen::ItemsScreen;

  void Open(PanelParams options) override;  // ItemShopPanelOptions
  void Close(bool bySystemButton) override;

  // For scripted play.
  std::string SelectedItemNameString() const override;
  bool IsShopItemExists(ItemId itemId, int decorId) const override;  // on the page that is shown
  bool IsBackPackItemExists(ItemId itemId, int decorId) const override;
  void SwitchShopTab(PlayTestItemShopPanelTab tab) override;
  bool SelectShopItem(ItemId itemId, int decorId) override;
  void SelectFirstItem() override;
  void ClickBuy() override { OnBuyItemButtonClicked(); }

 protected:
  using Offer = NewShopItemViewer::Offer;

  void OnCreate() override;

  virtual ItemShopCategory DefaultCategory() const = 0;
  virtual std::vector<Offer> GetItems() const = 0;
  virtual void Sort(std::vector<Offer>&) const {}
  virtual bool CheckItemType(const ShopItem& offer, ItemShopCategory category) const;
  virtual void OnBuyItemButtonClicked() = 0;
  virtual bool CanPay(const ShopItem& offer) const = 0;
  virtual void OpenInternal();
  int Repeat() const { return _buyItemButton->Repeat(); }  // which of several quick presses of "Buy" this one is

  IPlayerController* Player = nullptr;
  ItemShopCategory SelectedItemShopCategory = ItemShopCategory::None;  // None while it is closed
  Offer CurrentShopItem;                                               // null: none is chosen

 private:
  using Grid = InfiniteGridAdapter<Offer, NewShopItemViewer>;

  Engine::Ref<Engine::Toggle> GetCategoryToggleFromCategoryType(ItemShopCategory category) const;  // null: no tab
  void OnTriggerCategory(ItemShopCategory category);
  bool CheckCategoryFilter(const ShopItem& offer) const;  // whether the page that is shown lists it
  void OnBannerUpdated(const Grid::Holder& holder, const Offer& offer);
  void ClearAllItems();
  void Choose(Offer offer);
  void ShowPrices();
  int Find(ItemId itemId, int decorId) const;  // -1: it is not offered here

  Grid _grid;
  BaseItemViewer::Params _params;
  Engine::Ref<SurvivalItemsPanel> _backpackItemsPanel;
  Engine::Ref<Engine::Button> _buyItemButton;
};

class ItemShopSurvivalPanel final : public ItemShopBasePanel {
 public:
  static constexpr PanelType TYPE = PanelType::ItemShopSurvivalPanel;
  using ItemShopBasePanel::ItemShopBasePanel;
  PanelType Type() const override { return TYPE; }

  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;
  ItemShopCategory DefaultCategory() const override { return ItemShopCategory::TopSeller; }
  std::vector<Offer> GetItems() const override { return _offers; }
  void Sort(std::vector<Offer>& offers) const override;
  bool CheckItemType(const ShopItem& offer, ItemShopCategory category) const override;
  void OnBuyItemButtonClicked() override;
  bool CanPay(const ShopItem& offer) const override;
  void OpenInternal() override;  // as soon as the offers are there

 private:
  std::vector<Offer> _offers;
  RestRequest _requestItems;
  Engine::Life _opening{false};  // one opening of the shop; later answers change nothing
};

class ItemShopEggWarsPanel final : public ItemShopBasePanel {
 public:
  static constexpr PanelType TYPE = PanelType::ItemShopEggWarsPanel;
  using ItemShopBasePanel::ItemShopBasePanel;
  PanelType Type() const override { return TYPE; }

 protected:
  ItemShopCategory DefaultCategory() const override { return ItemShopCategory::Weapon; }
  std::vector<Offer> GetItems() const override;
  bool CheckItemType(const ShopItem& offer, ItemShopCategory category) const override;
  void OnBuyItemButtonClicked() override;
  bool CanPay(const ShopItem& offer) const override;
};

}  // namespace Qel::Quarvo
