/*
 * Lists the encyclopedia's items by category, narrows them by name and tracks the chosen one.
 * CategoryToItems fills _category, SearchCurrentCategory derives _shown from it, and CreateBanners
 * sizes the grid by _shown, whose cells Fill then binds to items. The search must therefore run
 * before CreateBanners whenever the category or the text changes. Choices travel back from a
 * banner's toggle through StateChanged to OnBannerStateChanged, which writes them to _options, the
 * record that the description and recipe pages receive.
 */
#include "ui/wiki/WikiPanel.h"

#include <algorithm>

#include "engine/assets/Resources.h"
#include "engine/base/Words.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Sprite.h"
#include "engine/scene/Template.h"
#include "engine/text/UpperCase.h"
#include "engine/ui/Image.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "engine/ui/Toggle.h"
#include "items/ItemDescription.h"
#include "items/ItemSet.h"
#include "mechanics/recipes/CraftManager.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/localization/FillText.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/widgets/AspectRatioHelper.h"
#include "ui/widgets/NameSearch.h"

namespace Qel::Quarvo {

namespace {

// Must equal the number of GameWikiItemsCategory values, 0 to 6: the wrap-around in SwitchCategory
// and the table of names both depend on it.
constexpr int CATEGORIES = 7;

bool IsHidden(const Item& item) {
  return item.ItemProperties.Potion.PotionType != PotionType::None || item.ItemId == ItemId::GiftBox ||
         item.ItemId == ItemId::Enchanted_Book || item.ItemId == ItemId::EventItem;
}

}  // namespace

// True for languages other than English and Russian: German gives true, English itself false.
bool UsesEnglish(const ILocalizationController& texts) {
  return texts.SystemLanguage() != SystemLanguage::English && texts.SystemLanguage() != SystemLanguage::Russian;
}

// Changes both fields or neither: from index 0 a step of -1 asks for GetItem(-1), gets null and
// leaves the choice alone.
bool WikiPanelOptions::Step(int by) {
  const Item* item = GetItem ? GetItem(SelectedIndex + by) : nullptr;
  if (!item) return false;
  SelectedItem = item;
  SelectedIndex += by;
  return true;
}

// --- The banner of one item

void WikiBanner::OnCreate() {
  // The index is read when the toggle changes, so a banner that was given another item reports its
  // present position.
  _changes = Object().Find<Engine::Toggle>()->Changed.Subscribe([this](bool on) { StateChanged.Raise(_index, on); });
}

void WikiBanner::Init(const Item& item, int index, bool isSelected) {
  const Engine::ObjectRef self(&Object());
  const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
  Engine::Ref<Engine::Image> icon;
  Engine::Ref<Engine::Label> name;
  Engine::Bind(self, "Picture", icon);
  Engine::Bind(self, "Name", name);
  icon->SetPicture(IServiceLocator::Instance->ResourceManager()->GetItemIcon(item.ItemId, item.DecorId));
  name->SetText(GetDescription(item, texts, CustomItemDescriptionType::None, UsesEnglish(texts)));
  _index = index;
  // An event here would make the mere filling of a cell count as a choice.
  Object().Find<Engine::Toggle>()->SetSilently(isSelected);
}

// --- The screen

void WikiPanel::OnCreate() {
  Bind("Grid", _grid);
  Bind("Search", _searchField);
  _grid->Init(Engine::Resources::Load<Engine::Template>("UI/WikiBanner"));
  WhileThere(_grid->CellFilled.Subscribe([this](const Engine::ObjectRef& cell, int index) { Fill(cell, index); }));
  WhileThere(_searchField->TextChanged.Subscribe([this](const std::string& text) {
    // Text that changes while the screen is closed rebuilds nothing; Open searches with the
    // field's current text anyway.
    if (!IsOpen()) return;
    SearchCurrentCategory(text);
    CreateBanners();
  }));
  OnClick("Next", [this] { SwitchCategory(SwitchCategoryType::Next); });
  OnClick("Previous", [this] { SwitchCategory(SwitchCategoryType::Previous); });
  OnClickShow("Description", PanelType::WikiDescriptionPanel, [this] { return _options; });
  OnClickShow("Recipe", PanelType::WikiRecipePanel, [this] { return _options; });
}

void WikiPanel::Open(PanelParams options) {
  _options = std::dynamic_pointer_cast<WikiPanelOptions>(options);
  if (!_options) {  // opened anew, not by Back from an item's page
    _options = std::make_shared<WikiPanelOptions>();
    _searchField->SetSilently("");
  }
  Panel::Open(_options);
  // Looks into _shown at the time of the call, so the item pages step through the latest search
  // result. It captures this, so the screen must outlive any use of the function.
  _options->GetItem = [this](int index) {
    return index >= 0 && index < int(_shown.size()) ? _shown[size_t(index)] : nullptr;
  };
  _startTime = Engine::Time::Real();
  _category = GetItemsForCurrentCategory();
  SearchCurrentCategory(_searchField->Text());
  CreateBanners();
  if (_options->SelectedIndex != 0) _grid->ScrollTo(_options->SelectedIndex, SCROLL_TO_SELECTED_SPEED);
}

void WikiPanel::Close(bool bySystemButton) {
  // Read before the base class closes the screen, so that closing a screen that was not open
  // reports no visit.
  const bool wasOpen = IsOpen();
  Panel::Close(bySystemButton);
  IAnalyticsReporter* analytics = wasOpen ? _container.AnalyticsReporter() : nullptr;
  if (analytics) analytics->SendWikiQuit(int64_t(Engine::Time::Real() - _startTime));
}

// On a wide screen there is room for long names.
void WikiPanel::AdjustForScreen() {
  WikiScreen::AdjustForScreen();
  using enum AspectRatioHelper::AspectRatio;
  using Engine::Vec2;
  constexpr float NARROWEST = 600;
  GridCellSizeResolver::AdjustGridSize(*_grid, {{AspectRatio_4_3, Vec2(NARROWEST, 112)},
                                                {AspectRatio_16_9, Vec2(760, 112)},
                                                {AspectRatio_16_10, Vec2(700, 112)},
                                                {AspectRatio_3_2, Vec2(640, 112)},
                                                {AspectRatio_18_9, Vec2(860, 112)},
                                                {AspectRatio_5_3, Vec2(700, 112)},
                                                {AspectRatio_19_9, Vec2(860, 112)}});
  Engine::Ref<Engine::RectNode> window;
  Bind("Window", window);
  constexpr float WINDOW = 1376;
  // Needs the cell size set just above. The window grows by twice what a cell gains over the
  // narrowest: cells of 760 give 1376 + 2 * 160 = 1696.
  window->SetSize({WINDOW + 2 * (_grid->CellSize().x - NARROWEST), window->Size().y});
}

void WikiPanel::ClickDescription() {
  // Chooses the first listed item, as a click on its banner would, so that the button has an item
  // to show. An empty list switches the button off.
  OnBannerStateChanged(0, !_shown.empty());
  PressPart("Description");
}
void WikiPanel::ClickRecipie() {
  OnBannerStateChanged(0, !_shown.empty());
  PressPart("Recipe");
}
void WikiPanel::UseSearch(const std::string& text) { _searchField->SetText(text); }

// --- Categories and the search

std::string WikiPanel::GetCategoryName(Category category) const {
  // Indexed by the category's value, so the order must follow the enum: Mechanisms is 5 and takes
  // the sixth entry.
  constexpr UIElement NAMES[CATEGORIES] = {UIElement::AllItemsCategory,       UIElement::FoodItemsCategory,
                                           UIElement::EquipmentItemsCategory, UIElement::DecorationItemsCategory,
                                           UIElement::BlockItemsCategory,     UIElement::MechanismItemsCategory,
                                           UIElement::OtherItemsCategory};
  return _container.LocalizationController()->GetDescription(NAMES[size_t(category)]);
}

std::vector<const Item*> WikiPanel::GetItemsForCurrentCategory() const {
  return CategoryToItems(_options->GameWikiItemsCategory);
}

std::vector<const Item*> WikiPanel::CategoryToItems(Category category) const {
  std::vector<const Item*> items;
  const auto add = [&](Category part, std::span<const Item* const> all) {
    if (category != Category::All && category != part) return;
    // Null entries are dropped. The hidden kinds are left out of every part but Food, so a potion
    // that GetFoodItems returns is still listed.
    std::ranges::copy_if(all, std::back_inserter(items),
                         [&](const Item* item) { return item && (part == Category::Food || !IsHidden(*item)); });
  };
  add(Category::Food, ItemSet::GetFoodItems());
  add(Category::Equipment, ItemSet::GetEquipmentItems());
  add(Category::Decoration, ItemSet::GetDecorationItems());
  add(Category::Blocks, ItemSet::GetBlocksItems());
  add(Category::Other, ItemSet::GetOtherItems());
  add(Category::Mechanisms, ItemSet::GetMechanismsItems());
  return items;
}

const Engine::SearchText& WikiPanel::NameOf(const Item& item) {
  const ILocalizationController& texts = *_container.LocalizationController();
  // The exchange stores the current language and compares the previous one in one go; after a
  // change all cached names are stale. Otherwise a name is built at its first use. The returned
  // reference survives later insertions into the map, but not this clear.
  if (std::exchange(_language, texts.SystemLanguage()) != texts.SystemLanguage()) _names.clear();
  Engine::SearchText& name = _names[&item];
  if (name.Plain.empty())
    name = Engine::SearchText(GetDescription(item, texts, CustomItemDescriptionType::None, UsesEnglish(texts)));
  return name;
}

// Lists the items whose names fit the search. A search that finds nothing shows everything.
void WikiPanel::SearchCurrentCategory(const std::string& text) {
  const Engine::SearchText wanted{std::string(Engine::Trim(text))};
  const ILocalizationController& texts = *_container.LocalizationController();
  // The language must be that of the names from NameOf, which are English wherever UsesEnglish
  // says so.
  _shown = FindByName(_category, wanted, UsesEnglish(texts) ? SystemLanguage::English : texts.SystemLanguage(),
                      [this](const Item* item) -> const Engine::SearchText& { return NameOf(*item); });
  // Has to precede the fallback below, after which an empty result can no longer be told from a
  // full one.
  SetShown("NotFound", _shown.empty());
  if (_shown.empty()) _shown = _category;
}

void WikiPanel::CreateBanners() {
  SetText("Category", GetCategoryName(_options->GameWikiItemsCategory));
  _grid->StopScroll();
  _grid->ClearCells();
  _grid->SetCount(int(_shown.size()));
  _grid->RefillFromStart();
  // Banners are filled without events, so the choice is applied here by hand. It goes by position:
  // in a list of three, index 2 chooses the last item, while index 5 lies outside and switches
  // both buttons off.
  const int index = _options->SelectedIndex;
  OnBannerStateChanged(index, index < int(_shown.size()));
}

void WikiPanel::SwitchCategory(SwitchCategoryType to) {
  // Adding CATEGORIES keeps the remainder from going negative: Previous from All gives (0 - 1 + 7)
  // % 7 = 6, Other, and Next from there gives 0 again.
  _options->GameWikiItemsCategory =
      Category((int(_options->GameWikiItemsCategory) + int(to) + CATEGORIES) % CATEGORIES);
  _options->SelectedIndex = 0;
  _category = GetItemsForCurrentCategory();
  SearchCurrentCategory(_searchField->Text());
  CreateBanners();
}

// --- The chosen item

void WikiPanel::Fill(const Engine::ObjectRef& cell, int index) {
  Engine::Ref<WikiBanner> banner = cell->Find<WikiBanner>();
  // A cell can be filled many times, but its banner is added and subscribed to once; a
  // subscription at each filling would handle one click several times.
  if (!banner) {
    banner = cell->Add<WikiBanner>();
    WhileThere(banner->StateChanged.Subscribe([this](int i, bool selected) { OnBannerStateChanged(i, selected); }));
  }
  banner->Init(*_shown[size_t(index)], index, index == _options->SelectedIndex);
}

void WikiPanel::OnBannerStateChanged(int index, bool selected) {
  SetInteractable("Description", selected);
  if (!selected) return SetRecipeButton(0);
  const Item& item = *_shown[size_t(index)];
  _options->SelectedItem = &item;
  _options->SelectedIndex = index;
  // Uses the same test as WikiRecipePanel::Open, so the number on the button matches the recipes
  // collected there.
  SetRecipeButton(
      int(std::ranges::count_if(CraftManager::Instance().GetCraftRecipes(), [&](const ShapedRecipes& recipe) {
        return recipe.GetOutputItem()->IsSameItem(item);
      })));
}

void WikiPanel::SetRecipeButton(int recipesCount) {
  SetInteractable("Recipe", recipesCount > 0);
  const std::string text = _container.LocalizationController()->GetDescription(UIElement::Recipes);
  SetText("Recipe/Text", recipesCount > 0 ? FillText("{0} ({1})", {text, recipesCount}) : text);
}

}  // namespace Qel::Quarvo
