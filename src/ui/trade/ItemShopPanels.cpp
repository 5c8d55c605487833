/*
 * Runs the item shops: a shared base handles tabs, the offer grid, the chosen offer and the
 * backpack, while the two shops supply the offers, the test for payment and the purchase. Turning
 * a page clears the grid, filters and sorts what GetItems returns, and selects the first cell,
 * whose selection event sets CurrentShopItem. Buying works on that offer and not on a cell. The
 * coin shop delays the first page until its request is answered, whereas the other shop reads its
 * offers from the panel options and fills the page while opening.
 */
#include "ui/trade/ItemShopPanels.h"

#include <algorithm>
#include <stdexcept>

#include "core/DebugQel.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "entities/drops/ItemHelper.h"
#include "helpers/debug/LogUtility.h"
#include "helpers/game/EntityKinds.h"
#include "helpers/values/ShellSort.h"
#include "items/ItemDescription.h"
#include "items/ShopItems.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/ISoundManager.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

namespace {

struct ShopTab {
  ItemShopCategory Category;
  const char* Node;
  ItemId Icon;
};
constexpr ShopTab SHOP_TABS[] = {
    {ItemShopCategory::TopSeller, "Tabs/TopSeller", ItemId::Diamond},
    {ItemShopCategory::Weapon, "Tabs/Weapon", ItemId::Iron_Sword},
    {ItemShopCategory::Armor, "Tabs/Armor", ItemId::Iron_Chestplate},
    {ItemShopCategory::Block, "Tabs/Block", ItemId::Bricks},
    {ItemShopCategory::Misc, "Tabs/Misc", ItemId::Apple},
};

}  // namespace

// --- ItemShopBasePanel

void ItemShopBasePanel::OnCreate() {
  Engine::ObjectRef backpack;
  Bind("BackpackItems", backpack);
  _backpackItemsPanel = backpack->Add<SurvivalItemsPanel>();
  Bind("Buy", _buyItemButton);
  OnClick("Buy", [this] { OnBuyItemButtonClicked(); });

  Engine::Ref<Engine::RecyclingGrid> grid;
  Bind("Offers", grid);
  _grid.Bind(grid, &PooledBanner<NewShopItemViewer>::TakeCell);
  WhileThere(_grid.BannerUpdated.Subscribe(
      [this](const Grid::Holder& cell, const Offer& offer, int) { OnBannerUpdated(cell, offer); }));
  WhileThere(_grid.BannerDisposed.Subscribe([](const Grid::Holder& cell) { cell.Banner->Dispose(); }));
  // Only gaining the selection counts. A cell that loses it, for instance when it is recycled by
  // scrolling, must not clear the chosen offer.
  _params = BaseItemViewer::InteractionParams::OnSelected([this](BaseItemViewer& cell, bool isSelected) {
    if (isSelected) Choose(dynamic_cast<NewShopItemViewer&>(cell).Data());
  });

  for (const ShopTab& tab : SHOP_TABS) {
    const Engine::ObjectRef node = Engine::FindPart(Root(), tab.Node);
    // A layout may leave out tabs; those are skipped here and give a null toggle later.
    if (!node) continue;
    const auto toggle = node->Find<Engine::Toggle>();
    Engine::FindPart(node, "Picture")
        ->Find<Engine::Image>()
        ->SetPicture(_container.ResourceManager()->GetItemIcon(tab.Icon));
    // Holding the tab by reference is fine because SHOP_TABS has static storage. The check for
    // being open keeps toggle changes on a closed shop from filling the grid.
    WhileThere(toggle->Changed.Subscribe([this, &tab](bool on) {
      if (on && IsOpen()) OnTriggerCategory(tab.Category);
    }));
  }
}

void ItemShopBasePanel::Open(PanelParams options) {
  const auto record = As<ItemShopPanelOptions>(options);
  // Checked before the base class opens, so that a wrong call throws with the screen still closed.
  if (!record || !record->Player) throw std::invalid_argument("A shop needs its customer");
  ItemsScreen::Open(std::move(options));
  Player = record->Player;
  ShowTitle({}, UIElement::ItemShopTitle);
  _grid.Init();
  // Empties the name and disables "Buy" until a page has been filled.
  Choose(nullptr);
  // Payment can come out of the backpack, so a change to it can make an offer affordable or too
  // dear. The subscriptions last for one opening, as the next may bring another player.
  for (auto* changed : {&Player->Backpack()->ItemAdded, &Player->Backpack()->ItemRemoved})
    WhileOpen(changed->Subscribe([this](const ItemPtr&, int, bool) { ShowPrices(); }));
  OpenInternal();
}

void ItemShopBasePanel::OpenInternal() {
  SelectedItemShopCategory = ItemShopCategory::None;  // keys may have turned the pages before there were offers
  _backpackItemsPanel->Open(*Player->Backpack(), nullptr);
  if (const auto tab = GetCategoryToggleFromCategoryType(DefaultCategory())) tab->SetOn(true);
  // If switching the toggle on has already turned the page, this call returns early because the
  // category is the same. It is needed when the toggle was on before or the tab is absent, since
  // then no change may be reported.
  OnTriggerCategory(DefaultCategory());
}

void ItemShopBasePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // Without this reset, the closed shop would still name a page. The grid and the backpack view
  // are emptied before Player is dropped.
  SelectedItemShopCategory = ItemShopCategory::None;
  ClearAllItems();
  _backpackItemsPanel->Close();
  Player = nullptr;
  ItemsScreen::Close(bySystemButton);
}

void ItemShopBasePanel::ClearAllItems() {
  Choose(nullptr);
  _grid.Clear();
}

void ItemShopBasePanel::OnTriggerCategory(ItemShopCategory category) {
  // Pressing the tab of the current page again keeps the chosen offer and the scroll position.
  if (category == SelectedItemShopCategory) return;
  ClearAllItems();
  // Must be set before the filter runs, since CheckCategoryFilter reads the category from this
  // field.
  SelectedItemShopCategory = category;
  std::vector<Offer> offers = GetItems();
  std::erase_if(offers, [this](const Offer& offer) { return !CheckCategoryFilter(*offer); });
  Sort(offers);
  _grid.AddItems(std::move(offers));
  _grid.Grid()->RefillFromStart();
  SelectFirstItem();
  // On an empty page no cell is selected, so the name label, blank since the clearing, is free for
  // this message.
  if (_grid.ItemCount() == 0) SetText("ItemName", Text(UIElement::NothingForSale));
}

bool ItemShopBasePanel::CheckCategoryFilter(const ShopItem& offer) const try {
  // An offer whose goods are not in the catalogue is listed on no page. CheckItemType relies on
  // this test, as it dereferences the item unchecked.
  return ItemSet::GetItem(offer) && CheckItemType(offer, SelectedItemShopCategory);
} catch (const std::exception& failure) {
  Core::DebugQel::LogCaught("Item shop filter failed");
  LogUtility::Log(failure, "Item shop filter failed");
  // An offer whose check throws is listed under Misc and left out elsewhere, so one bad offer does
  // not stop the page from filling.
  return SelectedItemShopCategory == ItemShopCategory::Misc;
}

bool ItemShopBasePanel::CheckItemType(const ShopItem& offer, ItemShopCategory category) const {
  const Item& item = *ItemSet::GetItem(offer);
  const bool isArmor = item.ItemProperties.Armor.ArmorType != ArmorType::None;
  // Tools count as weapons here, so a pickaxe is on the Weapon page and not under Misc.
  const bool isWeapon =
      item.ItemProperties.Weapon.WeaponType != WeaponType::None || item.ItemProperties.Tool.ToolType != ToolType::None;
  switch (category) {
    case ItemShopCategory::Armor:
      return isArmor;
    case ItemShopCategory::Weapon:
      return isWeapon;
    case ItemShopCategory::Misc:
      return !isArmor && !isWeapon && !item.IsBlock;
    case ItemShopCategory::Block:
      return item.IsBlock;
    default:
      throw std::invalid_argument("Given category is not handled: " + ToString(category));
  }
}

// --- The chosen offer

void ItemShopBasePanel::OnBannerUpdated(const Grid::Holder& holder, const Offer& offer) {
  // The cell may still show another offer from before the scroll, so it is cleared before it is
  // filled.
  holder.Banner->Dispose();
  holder.Banner->Initialize(offer, _params);
  holder.Banner->ShowAffordable(CanPay(*offer));
  // Restores the selection when the chosen offer scrolls back into view. The pointers are
  // compared, so GetItems has to return the same objects for as long as the offers stand.
  if (offer == CurrentShopItem) holder.Banner->Select();
}

// Shows which offers the player can pay for after he has bought something.
void ItemShopBasePanel::ShowPrices() {
  // Only visible cells are updated; the others get their colour in OnBannerUpdated when they come
  // into view.
  for (const Grid::Holder& cell : _grid.GetVisibleHolders())
    if (cell.Banner->Data()) cell.Banner->ShowAffordable(CanPay(*cell.Banner->Data()));
}

// Taken by value, so the offer stays alive after its cell is disposed and drops its own pointer.
// The field is set first because the name is read from it.
void ItemShopBasePanel::Choose(Offer offer) {
  CurrentShopItem = std::move(offer);
  SetText("ItemName", SelectedItemNameString());
  _buyItemButton->SetInteractable(CurrentShopItem != nullptr);
}

std::string ItemShopBasePanel::SelectedItemNameString() const {
  return CurrentShopItem
             ? GetDescription(*ItemSet::GetItemClone(*CurrentShopItem), *_container.LocalizationController())
             : std::string();
}

// --- For scripted play

int ItemShopBasePanel::Find(ItemId itemId, int decorId) const {
  for (int i = 0; i < _grid.ItemCount(); ++i)
    if (_grid.At(i)->ItemId == itemId && _grid.At(i)->DecorId == decorId) return i;
  return -1;
}

bool ItemShopBasePanel::IsShopItemExists(ItemId itemId, int decorId) const { return Find(itemId, decorId) >= 0; }

bool ItemShopBasePanel::IsBackPackItemExists(ItemId itemId, int decorId) const {
  return _backpackItemsPanel->IsItemExists(itemId, decorId);
}

void ItemShopBasePanel::SwitchShopTab(PlayTestItemShopPanelTab tab) {
  // The two enums are matched by name. A name without a counterpart becomes None, which has no
  // tab, and nothing happens.
  const auto category = KitloCore::FromName<ItemShopCategory>(NameOf(tab)).value_or(ItemShopCategory::None);
  if (const auto toggle = GetCategoryToggleFromCategoryType(category)) toggle->SetOn(true);
}

Engine::Ref<Engine::Toggle> ItemShopBasePanel::GetCategoryToggleFromCategoryType(ItemShopCategory category) const {
  const auto tab = std::ranges::find(SHOP_TABS, category, &ShopTab::Category);
  const Engine::ObjectRef node = tab == std::end(SHOP_TABS) ? nullptr : Engine::FindPart(Root(), tab->Node);
  return node ? node->Find<Engine::Toggle>() : nullptr;
}

bool ItemShopBasePanel::SelectShopItem(ItemId itemId, int decorId) {
  const int index = Find(itemId, decorId);
  if (index < 0) return false;
  // Cells are recycled, so the offer is scrolled into view before its cell is asked for.
  _grid.Grid()->ScrollTo(index, 0);
  _grid.Grid()->CellAt(index)->Find<NewShopItemViewer>()->Select();
  return true;
}

void ItemShopBasePanel::SelectFirstItem() {
  const std::vector<Grid::Holder> cells = _grid.GetVisibleHolders();
  if (!cells.empty()) cells.front().Banner->Select();
}

// --- ItemShopSurvivalPanel, for coins

void ItemShopSurvivalPanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel});
  ItemShopBasePanel::OnCreate();
}

void ItemShopSurvivalPanel::OpenInternal() {
  // Ending the old life first makes answers to an earlier request stale: their callbacks find
  // their own opening over and return before touching the offers or the spinner.
  _opening.End();
  _opening.Begin();
  _requestItems = _container.RestApiClient()->RequestShopItems(
      [this, opening = _opening.Ref()](int64_t, const ItemsShopViewModel& answer) {
        if (opening.IsOver()) return;
        UIManager::Instance().SpinnerPanel.Close();
        _offers.clear();
        // Each offer gets an object of its own, so the grid, the choice and a running purchase can
        // share it after the answer is gone.
        for (const ShopItem& offer : answer.Items) _offers.push_back(std::make_shared<ShopItem>(offer));
        ItemShopBasePanel::OpenInternal();
      },
      [this, opening = _opening.Ref()](int64_t, const ErrorViewModel&) {
        if (opening.IsOver()) return;
        UIManager::Instance().SpinnerPanel.Close();
        UIManager::Instance().ShowNotice(UIElement::NotConnectedMessage);
      });
  UIManager::Instance().SpinnerPanel.Open(
      {.Request = _requestItems, .Mode = Spinner::VisibilityMode::WithUnblockedHeader});
}

void ItemShopSurvivalPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // Ended before the request is cancelled, so that a callback set off by the cancelling is
  // ignored. Taking the request out of the field first means that it is cancelled once.
  _opening.End();
  UIManager::Instance().SpinnerPanel.Close();
  ItemShopBasePanel::Close(bySystemButton);
  if (const RestRequest request = std::exchange(_requestItems, nullptr)) request->Cancel();
}

void ItemShopSurvivalPanel::Sort(std::vector<Offer>& offers) const {
  // The comparison is no strict order, which std::sort demands; with it, the behaviour would be
  // undefined.
  ShellSort(offers, NewShopItemViewer::CheckIfLessThen);
}

bool ItemShopSurvivalPanel::CheckItemType(const ShopItem& offer, ItemShopCategory category) const {
  // Handled here because the base class throws for TopSeller. The same offer can also stand on the
  // page of its own kind.
  if (category == ItemShopCategory::TopSeller) return offer.TopSeller || IsRangedWeapons(offer.ItemId);
  return ItemShopBasePanel::CheckItemType(offer, category);
}

bool ItemShopSurvivalPanel::CanPay(const ShopItem& offer) const {
  return _container.CoinsController()->Coins() >= offer.Price;
}

// Buys the chosen offer, but nothing for the second half of a double press. The goods come also when the shop has
// closed meanwhile.
void ItemShopSurvivalPanel::OnBuyItemButtonClicked() {
  CoinsController& coins = *_container.CoinsController();
  if (!CurrentShopItem || coins.PurchaseInProgress() || Repeat() > 1) return;
  // The callbacks hold the container and the offer but not the panel, which may be closed by the
  // time they run. The section is turned into text now, since closing resets the category to None.
  coins.BuyProduct(
      *CurrentShopItem,
      [&container = _container, offer = CurrentShopItem, section = ToString(SelectedItemShopCategory)] {
        if (IAnalyticsReporter* reporter = container.AnalyticsReporter())
          reporter->SendCoinsSpentItem(offer->Price, *ItemSet::GetItemClone(*offer), section,
                                       Analytics::PurchaseType::SurvivalShop);
      },
      [](int64_t status, const ErrorViewModel&) {
        if (status == IRestApiClient::HttpErrorCode) UIManager::Instance().ShowNotice(UIElement::NoInternetConnection);
      });
}

// --- ItemShopEggWarsPanel, for things out of the backpack

std::vector<ItemShopBasePanel::Offer> ItemShopEggWarsPanel::GetItems() const {
  return As<ItemShopPanelOptions>(Options())->Items;
}

bool ItemShopEggWarsPanel::CheckItemType(const ShopItem& offer, ItemShopCategory category) const {
  // Decided before the general rules, so TNT is listed under Weapon and not under Block as well.
  if (offer.ItemId == ItemId::TNT || offer.ItemId == ItemId::Snowball || offer.ItemId == ItemId::Arrow)
    return category == ItemShopCategory::Weapon;
  return ItemShopBasePanel::CheckItemType(offer, category);
}

bool ItemShopEggWarsPanel::CanPay(const ShopItem& offer) const {
  return Player->Backpack()->GetItemsCount([&offer](const Item& item) {
    return item.ItemId == offer.CurrencyItemId && item.DecorId == offer.CurrencyDecorId;
  }) >= offer.Price;
}

// Quick presses buy blocks, snowballs or potions again and again, but one sword: only what wears out is bought once.
void ItemShopEggWarsPanel::OnBuyItemButtonClicked() {
  // A copy of the pointer, since paying changes the backpack and sets off its listeners while the
  // offer is still in use.
  const Offer chosen = CurrentShopItem;
  if (!chosen) return;
  const ShopItem& offer = *chosen;
  const ItemPtr item = ItemSet::GetItemClone(offer);
  if (Repeat() > 1 && item->ItemProperties.MaxDurability() > 1) return;
  auto& backpack = *Player->Backpack();
  const auto isCurrency = [&offer](const Item& item) {
    return item.ItemId == offer.CurrencyItemId && item.DecorId == offer.CurrencyDecorId;
  };
  if (!CanPay(offer)) {
    // The second half of a double press must not look as if the first had bought nothing.
    if (Repeat() != 2)
      UIManager::Instance().Show(PanelType::AlertPanel, AlertPanelOptions(Text(UIElement::TradeNotEnough)));
    return;
  }
  // Takes the price from one matching stack after another: a price of 5 with stacks of 3 and 4
  // takes 3, then 2. CanPay has to use the same match, because it guarantees that a stack is found
  // until nothing is left to pay.
  for (int left = offer.Price; left > 0;)
    left -= backpack.RemoveByIndex(backpack.GetFirstIndexWithSameItem(isCurrency), left, true);

  _container.SoundsManager()->PlayItemPurchased();
  // Measured after paying, so a slot emptied by the payment counts as room. The goods go in whole
  // or not at all: 16 blocks with room for 10 are all thrown out into the world.
  const bool fits = Helper::CanSwapCount(*item, backpack) >= item->StackCount();
  const int taken = fits ? backpack.Add(item, item->StackCount(), true) : 0;
  if (taken < item->StackCount()) Helper::ThrowItem(*Player, *item, _container, item->StackCount() - taken);
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendWarsPurchases(*item, offer.CurrencyItemId, offer.Price,
                                _container.GameData()->WorldData.MultiplayerType);
}

}  // namespace Qel::Quarvo
