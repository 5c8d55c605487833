/*
 * Runs the crafting page: it lists recipes, shows the selected one in a grid, and makes its
 * product or offers it for coins. With a shop whose offers are not loaded yet, the list waits for
 * the answer; otherwise it is filled at once. Filling it selects a recipe, and SelectRecipe then
 * renews the grid, the preview, the craft button and the offer. Player and Mode must be set before
 * OnOpen, and Player must stay until OnClose is done, since SelectRecipe reads the backpack even
 * when it selects nothing.
 */
#include "ui/inventory/CraftBackpackPanel.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "core/DebugQel.h"
#include "engine/base/Words.h"
#include "engine/input/Input.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Label.h"
#include "engine/ui/Styles.h"
#include "items/ItemDescription.h"
#include "items/ShopItems.h"
#include "shell/GameData.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/ISoundManager.h"
#include "ui/framework/UIManager.h"
#include "ui/trade/ItemShopCategory.h"
#include "ui/widgets/NameSearch.h"

namespace Qel::Quarvo {

// Members are initialised in the order of their declaration, so _isCreative must be declared
// before _hasShop, which reads it. Both are settled here once and not asked for again while the
// page lives.
CraftBackpackPanel::CraftBackpackPanel(const Engine::ObjectRef& root, IServiceLocator& container)
    : InventoryInnerPanel(root),
      _container(container),
      _isCreative(container.GameData()->IsCreative()),
      _hasShop(!_isCreative && container.NetRoot()->HasService()),
      _small(Engine::FindPart(root, "SmallGrid"), CraftMode::Default),
      _large(Engine::FindPart(root, "LargeGrid"), CraftMode::CraftTable) {
  _outputItemsPanel = Engine::FindPart(root, "Items")->Add<RecipeOutputItemsPanel>();
  _preview = Engine::FindPart(root, "Preview")->Add<CraftOutputPreview>();
  Engine::Bind(root, "ItemName", _preview->ItemName);
  Engine::Bind(root, "Craft", _craft);
  Engine::Bind(root, "Buy", _buyButton);
  _buyButton->Object().SetActive(_hasShop);
  Engine::FindPart(root, "Purse")->SetActive(_hasShop);
  Engine::Bind(root, "AllRecipes", _changeRecipiesVisibility);
  Engine::Bind(root, "Search", _searchField);
  _controls.push_back(_craft->Clicked.Subscribe([this] { OnCraftButtonClicked(); }));
  _controls.push_back(
      _changeRecipiesVisibility->Changed.Subscribe([this](bool showAll) { OnRecipesVisibilityChanged(showAll); }));
  _controls.push_back(_searchField->TextChanged.Subscribe([this](const std::string& text) {
    // Trimmed, so that blanks around a word do not change what is found.
    _searchWord = Engine::SearchText(std::string(Engine::Trim(text)));
    if (IsOpen) ReloadPanel();
  }));
  // What follows serves the offers alone. Without a shop the buy button is hidden, and a change of
  // the connection alters nothing on the page.
  if (!_hasShop) return;
  _controls.push_back(_buyButton->Clicked.Subscribe([this] { OnBuyItemButtonClicked(); }));
  _controls.push_back(container.NetRoot()->InternetConnectionStatusChanged.Subscribe([this](bool) {
    // Offers that could not be loaded on opening are asked for when the connection is back.
    // ShowOffer runs in either case, since the buy button depends on the connection.
    if (IsOpen && !_availableItems) GetItems();
    ShowOffer();
  }));
}

CraftBackpackPanel::~CraftBackpackPanel() {
  // Ended before the request is cancelled, so that a handler called during or after the cancel
  // finds the life over and leaves the page alone.
  _life.End();
  if (_requestItems) _requestItems->Cancel();
}

// --- Opening

void CraftBackpackPanel::OnOpen() {
  _small.SetShown(Mode == CraftMode::Default);
  _large.SetShown(Mode == CraftMode::CraftTable);
  if (ISoundManager* sounds = _container.SoundsManager(); sounds && Mode == CraftMode::CraftTable)
    sounds->PlayButtonClick();
  _names.clear();  // the language may be another by now
  _searchField->SetSilently("");
  _searchWord = {};
  _outputItemsPanel->Open(BaseItemViewer::InteractionParams::OnClicked([this](BaseItemViewer& cell) {
    const int index = _outputItemsPanel->IndexOf(cell);
    // A cell that has no recipe in the list gives a negative index and is ignored.
    if (index >= 0) SelectRecipe(_outputItemsPanel->AllRecipes()[size_t(index)].Recipe);
  }));
  ShowVisibility();
  SelectRecipe(nullptr);
  if (_hasShop) UIManager::Instance().Show(PanelType::CoinsPanel);
  // GetItems returns true when an answer is to follow, and that answer then fills the list. In the
  // other cases, with no shop, with offers already loaded or with no connection, it has to be
  // filled here.
  if (!_hasShop || _availableItems || !GetItems()) FinalizeCraftLoad();
  FocusSearch();
}

// Only on a keyboard. The arrow keys go on moving the mark, and at a crafting table the key of the backpack closes it.
void CraftBackpackPanel::FocusSearch() {
  if (Mode == CraftMode::Default && _searchField->Object().IsActiveInTree() &&
      Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard && !UIManager::Instance().HasSeenMark())
    _searchField->FocusUnasked();
}

void CraftBackpackPanel::FinalizeCraftLoad() {
  ReloadPanel();
  _outputItemsPanel->ToTop();
}

void CraftBackpackPanel::OnClose() {
  if (_hasShop) {
    UIManager::Instance().SpinnerPanel.Close();
    UIManager::Instance().GetPanel(PanelType::CoinsPanel)->Close(false);
  }
  _craftAnimation.Finish();
  // This clears the offer, too. So _currentItemSelected does not point into _availableItems when
  // an answer that comes after the closing replaces the offers.
  SelectRecipe(nullptr);
  _outputItemsPanel->Close();
}

void CraftBackpackPanel::ShowVisibility() {
  const bool showsAll = _changeRecipiesVisibility->IsOn();
  _changeRecipiesVisibility->Object().SetActive(!_isCreative);
  Engine::FindPart(Engine::ObjectRef(&_changeRecipiesVisibility->Object()), "Text")
      ->Find<Engine::Label>()
      ->SetText(_container.LocalizationController()->GetDescription(showsAll ? UIElement::AllRecipies
                                                                             : UIElement::CraftableRecipies));
  // Outside of creative play the search is there only while all recipes are shown.
  _searchField->Object().SetActive(_isCreative || showsAll);
}

void CraftBackpackPanel::OnRecipesVisibilityChanged(bool) {
  // The field may be about to vanish, and a word left in it would go on filtering the list unseen.
  _searchField->SetSilently("");
  _searchWord = {};
  ShowVisibility();
  if (IsOpen) ReloadPanel();
}

// --- The list

const Engine::SearchText& CraftBackpackPanel::NameOf(const ShapedRecipes& recipe) {
  // The first call names all recipes at once. The names are then looked up by Id, so an Id must be
  // the position in GetCraftRecipes: the recipe with Id 7 has to be the eighth.
  if (_names.empty())
    for (const ShapedRecipes& each : CraftManager::Instance().GetCraftRecipes())
      _names.emplace_back(GetDescription(*each.GetOutputItem(), *_container.LocalizationController()));
  return _names[size_t(recipe.Id)];
}

// Recipes in the order of the list: first those that can be made now, then those that lack something, the latest recipe
// first in both. Then the rest, in order.
std::vector<RecipeOutputInfo> CraftBackpackPanel::GetRecipeOutputInfos() {
  const CraftManager::Backpack& backpack = *Player->Backpack();
  // The grid in use sets the limit: one with room for 4 leaves out the recipes of size 9.
  const int room = Mode == CraftMode::Default ? _small.GetSize() : _large.GetSize();
  const bool showsAll = _isCreative || _changeRecipiesVisibility->IsOn();
  std::vector<RecipeOutputInfo> near, far;
  for (const ShapedRecipes& recipe : CraftManager::Instance().GetCraftRecipes()) {
    const int size = recipe.GetRecipeSize();
    if (size != 4 && size != 9) {
      Core::DebugQel::LogError("It is not allowed to have recipe size other from 4 or 9. Recipe " +
                               GetDescription(*recipe.GetOutputItem(), *_container.LocalizationController()) +
                               " has size " + std::to_string(size) + ". ");
      continue;
    }
    if (size > room) continue;
    const auto& ingredients = CraftManager::StackRecipeIngredients(recipe);
    // One ingredient at hand is enough to make a recipe near. Those without any are listed only
    // when all recipes are shown.
    const bool hasAny = CraftManager::IsAnyRecipeIngredientAvailable(backpack, ingredients);
    if (!hasAny && !showsAll) continue;
    (hasAny ? near : far).push_back({&recipe, CraftManager::GetRecipeAvailableOutput(backpack, recipe, ingredients)});
  }
  // Say that of recipes 1 to 5 the backpack has something for 1, 3 and 4, but enough only for 3.
  // Reversed, near is 4, 3, 1; then 2 and 5 are added; the partition lifts 3 to the front and
  // gives 3, 4, 1, 2, 5. It must be stable, or the order inside both groups would be lost.
  std::ranges::reverse(near);
  near.insert(near.end(), far.begin(), far.end());
  std::ranges::stable_partition(near, [](const RecipeOutputInfo& info) { return info.AvailableCount > 0; });
  return FindByName(near, _searchWord, _container.LocalizationController()->SystemLanguage(),
                    [this](const RecipeOutputInfo& info) -> const Engine::SearchText& { return NameOf(*info.Recipe); });
}

void CraftBackpackPanel::ReloadPanel() {
  // The recipes pressed since the last reload, which OnCraftResponse hands to KeepPlaces. Here the
  // list takes its plain order again, so they are forgotten.
  _tried.clear();
  ShowRecipes(GetRecipeOutputInfos());
}

void CraftBackpackPanel::ShowRecipes(std::vector<RecipeOutputInfo> infos) {
  _outputItemsPanel->SetRecipes(std::move(infos));
  const auto& recipes = _outputItemsPanel->AllRecipes();
  // The first recipe gets selected, so a caller that wants another one must select it afterwards.
  SelectRecipe(recipes.empty() ? nullptr : recipes.front().Recipe);
  const Engine::ObjectRef notFound = Engine::FindPart(Root, "NotFound");
  // An empty list has two messages, of which one is shown: NotFound if there is a search word,
  // NoRecipes if there is none.
  notFound->SetActive(recipes.empty() && !_searchWord.Plain.empty());
  notFound->Find<Engine::Label>()->SetText(Mode == CraftMode::Default ? "@TableMakesMore" : "@BlueprintNotFound");
  Engine::FindPart(Root, "NoRecipes")->SetActive(recipes.empty() && _searchWord.Plain.empty());
}

static bool CanMake(const ShapedRecipes& recipe, const CraftManager::Backpack& backpack) {
  return CraftManager::GetRecipeAvailableOutput(backpack, recipe, CraftManager::StackRecipeIngredients(recipe)) > 0;
}

// Shows a recipe. One that lacks ingredients can be chosen and pressed, too: then the answer tells why nothing is made.
void CraftBackpackPanel::SelectRecipe(const ShapedRecipes* recipe) {
  // Set before anything else, because ShowOffer below reads it. Null is allowed and clears the
  // selection.
  _selectedRecipe = recipe;
  const Item* product = recipe ? recipe->GetOutputItem() : nullptr;
  _craft->SetInteractable(recipe != nullptr);
  Engine::Ui::SetStyle(*_craft, recipe && CanMake(*recipe, *Player->Backpack()) ? "Main" : "Off");
  _preview->Show(product);
  (Mode == CraftMode::Default ? _small : _large).UpdateSlots(recipe, *Player->Backpack());
  ShowOffer();
  _outputItemsPanel->Mark(recipe);
}

// Searches the recipes now in the list, so one that the grid, the toggle or the search word keeps
// out gives false, and the selection stays as it was. If several recipes make the item, the first
// in the list is taken.
bool CraftBackpackPanel::SelectItem(ItemId itemId, int decorId) {
  for (const RecipeOutputInfo& info : _outputItemsPanel->AllRecipes()) {
    const Item& product = *info.Recipe->GetOutputItem();
    if (product.ItemId != itemId || product.DecorId != decorId) continue;
    SelectRecipe(info.Recipe);
    return true;
  }
  return false;
}

// --- Crafting

void CraftBackpackPanel::Say(const std::string& message) const {
  UIManager::Instance().Show(PanelType::AlertPanel, AlertPanelOptions(message));
}

void CraftBackpackPanel::OnCraftButtonClicked() {
  if (!_selectedRecipe) return Say(_container.LocalizationController()->GetDescription(UIElement::Select_Recipe));
  CraftRequest(*_selectedRecipe);
}

void CraftBackpackPanel::CraftRequest(const ShapedRecipes& recipe) {
  // Starts as false, so OnCraftResponse gets a defined value even if Craft leaves it untouched.
  bool isThrown = false;
  const bool isMade = CraftManager::Instance().Craft(*Player, recipe, _container, &isThrown);
  OnCraftResponse(recipe, isMade, isThrown);
}

// The materials of a tool share one achievement: a stone and an iron pickaxe both give
// CreatePickaxe. For products not named here the result is empty, and nothing is unlocked.
static std::optional<AchievementName> AchievementFor(ItemId product) {
  switch (product) {
    case ItemId::Wooden_Pickaxe:
    case ItemId::Stone_Pickaxe:
    case ItemId::Iron_Pickaxe:
    case ItemId::Golden_Pickaxe:
    case ItemId::Diamon_Pickaxe:
      return AchievementName::CreatePickaxe;
    case ItemId::Wooden_Axe:
    case ItemId::Stone_Axe:
    case ItemId::Iron_Axe:
    case ItemId::Golden_Axe:
    case ItemId::Diamon_Axe:
      return AchievementName::CreateAxe;
    case ItemId::Crafting_Table:
      return AchievementName::CreateCraftTable;
    default:
      return {};
  }
}

void CraftBackpackPanel::OnCraftResponse(const ShapedRecipes& recipe, bool isCraftSucceed, bool isThrown) {
  // Stands before the check for success, so failed tries are remembered as well.
  _tried.insert(&recipe);
  if (!isCraftSucceed) {
    // After the second half of a double press the name of what the first has made stays.
    if (_craft->Repeat() != 2) Say(_container.LocalizationController()->CraftNotEnoughIngredients());
    return;
  }
  const Item& product = *recipe.GetOutputItem();
  if (IAnalyticsReporter* reporter = _container.AnalyticsReporter())
    reporter->SendCraft(product,
                        Mode == CraftMode::Default ? Analytics::CraftType::Stock : Analytics::CraftType::Crafting_Table,
                        0, {}, "Completed");
  const std::optional<AchievementName> achievement = AchievementFor(product.ItemId);
  if (IGameServicesController* services = _container.GameServicesController(); services && achievement)
    services->UnlockAchievement(*achievement, _container.GameData()->WorldData.WasCreative);
  const RecipeOutputItemsPanel& list = *_outputItemsPanel;
  // The backpack has changed, so the recipes are counted afresh. KeepPlaces gets them together
  // with the list as it was, its counts and the tried recipes, where ReloadPanel would show the
  // fresh order as it is.
  ShowRecipes(KeepPlaces({list.AllRecipes(), list.SeenCount(), list.WholeCount(), _tried}, GetRecipeOutputInfos()));
  // ShowRecipes has just selected the first recipe, so the one that was made is selected again.
  // The parameter refers to the recipe itself and not to the _selectedRecipe pointer, so it still
  // means the same one.
  SelectRecipe(&recipe);
  // The icons fly over the page: inside of it the layout would make room for them.
  _craftAnimation.Play(Mode == CraftMode::Default ? _small : _large, Root->Parent(), _preview->GetIconTransform());
  if (!isThrown) Say(GetDescription(product, *_container.LocalizationController()));  // else he reads where it lies
}

// --- Buying the product

bool CraftBackpackPanel::GetItems() {
  if (!_container.NetRoot()->HasInternetConnection()) return false;
  // The member is emptied before the cancel. A handler that gets AbortedErrorCode does nothing, so
  // an aborted request neither fills the list nor closes the spinner of the next one.
  if (const RestRequest before = std::exchange(_requestItems, nullptr)) before->Cancel();
  const auto finish = [this] {
    if (!IsOpen) return;  // a late answer is only kept
    UIManager::Instance().SpinnerPanel.Close();
    FinalizeCraftLoad();
  };
  _requestItems = _container.RestApiClient()->RequestShopItems(
      [this, finish, life = _life.Ref()](int64_t, const ItemsShopViewModel& answer) {
        if (life.IsOver()) return;
        // Stored even if the page has closed meanwhile, so the next OnOpen need not ask again.
        _availableItems = answer.Items;
        finish();
      },
      [finish, life = _life.Ref()](int64_t status, const ErrorViewModel&) {
        // Other failures finish, too: the player gets the list of recipes, just without offers.
        if (!life.IsOver() && status != IRestApiClient::AbortedErrorCode) finish();
      });
  UIManager::Instance().SpinnerPanel.Open(
      {.Request = _requestItems, .Mode = Spinner::VisibilityMode::WithUnblockedHeader});
  return true;
}

void CraftBackpackPanel::ShowOffer() {
  if (!_hasShop) return;
  // Points into _availableItems, so it is worked out anew on each call. Whoever replaces the
  // offers of an open page must let ShowOffer run before the buy button is used again; the answer
  // in GetItems does so through FinalizeCraftLoad.
  _currentItemSelected = nullptr;
  const Item* product = _selectedRecipe ? _selectedRecipe->GetOutputItem() : nullptr;
  if (product && _availableItems)
    for (const ShopItem& offer : *_availableItems)  // of several offers for one item the last is shown
      if (offer.ItemId == product->ItemId && offer.DecorId == product->DecorId) _currentItemSelected = &offer;
  Engine::FindPart(Engine::ObjectRef(&_buyButton->Object()), "Text")
      ->Find<Engine::Label>()
      ->SetText(_currentItemSelected ? std::to_string(_currentItemSelected->Price) : "");
  // The price stays readable without a connection; only the button goes off.
  _buyButton->SetInteractable(_currentItemSelected && _container.NetRoot()->HasInternetConnection());
}

// Buys the product for coins, one with each pause: a double press must not pay twice. It comes also when the page has
// closed meanwhile.
void CraftBackpackPanel::OnBuyItemButtonClicked() {
  CoinsController& coins = *_container.CoinsController();
  // The offer may be null, and one purchase has to end before the next begins.
  if (!_currentItemSelected || coins.PurchaseInProgress() || _buyButton->Repeat() > 1) return;
  // The reply holds the container and a copy of the offer, not this: by then the page may be gone,
  // and with it the list that _currentItemSelected points into.
  coins.BuyProduct(*_currentItemSelected,
                   [&container = _container, offer = *_currentItemSelected] {
                     if (IAnalyticsReporter* reporter = container.AnalyticsReporter())
                       reporter->SendCoinsSpentItem(offer.Price, *ItemSet::GetItemClone(offer),
                                                    ToString(ItemShopCategory::Crafted),
                                                    Analytics::PurchaseType::CraftShop);
                   },
                   {});
}

void CraftBackpackPanel::SelectFurniturePart() { throw std::logic_error("SelectFurniturePart is not implemented"); }
void CraftBackpackPanel::ClickCreateFurniture() { throw std::logic_error("ClickCreateFurniture is not implemented"); }

}  // namespace Qel::Quarvo
