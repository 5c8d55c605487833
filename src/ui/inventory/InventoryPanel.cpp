/*
 * Runs the inventory as a set of pages that tab buttons open and close; only the shared furniture
 * is opened directly. OnCreate makes the pages and ties the tabs to them. Open checks its options,
 * shows the permitted tabs and presses one, which reaches OpenPage through the button's Selected
 * event; Close deselects it, which reaches ClosePage in the same way. _activeTab survives a
 * closing, so it names the tab opened last and doesn't prove that its page is open.
 */
#include "ui/inventory/InventoryPanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/platform/Screen.h"
#include "engine/ui/Image.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/RecyclingGrid.h"
#include "items/Hotbar.h"
#include "kitlo/Utils.h"
#include "mechanics/quests/QuestsJournal.h"
#include "mechanics/stations/CraftingTable.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "shell/GameRules.h"
#include "shell/IServiceLocator.h"
#include "shell/ResourceManager.h"
#include "shell/ports/IAdvertisingController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/records/ServiceRequests.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

// --- Tabs

void InventoryPanel::OnCreate() {
  InnerPanels.push_back({PanelType::HotbarPanel, {}});
  AddInnerPanels({PanelType::CoinsPanel});  // opened by the crafting page
  // Finds the root of a page by name. The constructor of InventoryInnerPanel switches that root
  // off, so a page stays hidden until it is opened.
  const auto page = [this](const char* name) {
    Engine::ObjectRef root;
    Bind(name, root);
    return root;
  };
  _survivalBackpackPanel = std::make_unique<SurvivalBackpackPanel>(page("BackpackPage"));
  _armorPanel = std::make_unique<ArmorBackpackPanel>(page("ArmorPage"), _container);
  _craftPanel = std::make_unique<CraftBackpackPanel>(page("CraftPage"), _container);
  _creativeBackpackPanel = std::make_unique<CreativeBackpackPanel>(page("CreativePage"));
  _searchBackpackPanel = std::make_unique<SearchBackpackPanel>(page("SearchPage"));
  _furniturePanel = std::make_unique<FurnitureBackpackPanel>(page("FurniturePage"), _container);
  _sharedFurniturePanel = std::make_unique<SharedFurnitureBackpackPanel>(page("SharedFurniturePage"), _container);

  AddTab("Backpack", ItemId::Air, UIElement::BackpackHeader, *_survivalBackpackPanel);
  AddTab("Armor", ItemId::Iron_Chestplate, UIElement::UseMobArmor, *_armorPanel);
  AddTab("Craft", ItemId::Crafting_Table, UIElement::CraftButton, *_craftPanel);
  // From Blocks to Others, six tabs share one page. The last argument tells them apart: OpenPage
  // hands it to the page before opening it.
  AddTab("Blocks", ItemId::Bricks, UIElement::BlockItemsCategory, *_creativeBackpackPanel, BlockInventoryType::Blocks);
  AddTab("Decor", ItemId::Flower, UIElement::DecorationItemsCategory, *_creativeBackpackPanel,
         BlockInventoryType::Decoration);
  AddTab("Equipment", ItemId::Iron_Sword, UIElement::EquipmentItemsCategory, *_creativeBackpackPanel,
         BlockInventoryType::Equipment);
  AddTab("Food", ItemId::Apple, UIElement::FoodItemsCategory, *_creativeBackpackPanel, BlockInventoryType::Food);
  AddTab("Mechanisms", ItemId::Lever, UIElement::MechanismItemsCategory, *_creativeBackpackPanel,
         BlockInventoryType::Mechanisms);
  AddTab("Others", ItemId::Stick, UIElement::OtherItemsCategory, *_creativeBackpackPanel, BlockInventoryType::Other);
  AddTab("Search", ItemId::Air, UIElement::Search, *_searchBackpackPanel);
  AddTab("Furniture", ItemId::Hammer, UIElement::FurnitureHeader, *_furniturePanel);
  OnClick("Tabs/Packs/SharedFurniture", [this] { ShowPacks(); });
  // The shared furniture has no tab whose deselection would close it, so it is closed by hand;
  // pressing Furniture alone would leave both pages open.
  WhileThere(_sharedFurniturePanel->FurnitureReplacementRequested.Subscribe([this](const ItemPtr&) {
    _sharedFurniturePanel->Close();
    PressTab("Furniture");
  }));
  _sharedFurnitureOverlay = std::make_unique<SharedFurnitureOverlay>(page("SharedFurnitureOverlay"));
  OnClick("SharedFurnitureOverlay", [this] { ShowPacks(); });
  WhileThere(_creativeBackpackPanel->Unfolded().Subscribe([this] { _sharedFurnitureOverlay->Hide(); }));

  // Done once, when the screen is made, while ShowTabs runs at each opening. ShowTabs touches only
  // catalogue tabs, so it doesn't bring back what is hidden here.
  HideTabs(_container.GameData()->WorldData.MultiplayerType);
}

// A snowball fight falls through and loses both Armor and Craft; egg and bed wars lose only Craft.
// A new MultiplayerType must be sorted into one of these groups, or making the screen throws.
void InventoryPanel::HideTabs(MultiplayerType type) {
  switch (type) {
    case MultiplayerType::None:
    case MultiplayerType::Spectator:
    case MultiplayerType::Peer2Peer:
    case MultiplayerType::SkyWars:
    case MultiplayerType::WeaponFight:
      return;
    case MultiplayerType::SnowballFight:
      SetShown("Tabs/Armor", false);
      [[fallthrough]];
    case MultiplayerType::EggWars:
    case MultiplayerType::BedWars:
      return SetShown("Tabs/Craft", false);
    default:
      throw std::logic_error("MultiplayerType = " + ToString(type));
  }
}

void InventoryPanel::OnDestroy() { _tabs.clear(); }

// Each tab lives in its own allocation, so its address holds when the vector grows. The handlers
// below and _activeTab depend on that, since they keep references and plain pointers to it.
void InventoryPanel::AddTab(const char* name, ItemId icon, UIElement title, InventoryInnerPanel& page,
                            BlockInventoryType type) {
  _tabs.push_back(std::make_unique<Tab>(Tab{.Button = {}, .Page = &page, .Title = title, .Type = type}));
  const Tab& tab = *_tabs.back();
  Bind(std::string("Tabs/") + name, _tabs.back()->Button);
  const Engine::ObjectRef button(&tab.Button->Object());
  // Air means no icon: Backpack and Search pass it, and their buttons are left as they are.
  if (icon != ItemId::Air)
    Engine::FindPart(button, "Picture")
        ->Find<Engine::Image>()
        ->SetPicture(_container.ResourceManager()->GetItemIcon(icon));
  WhileThere(tab.Button->Selected.Subscribe([this, &tab](ISelectable&) { OpenPage(tab); }));
  WhileThere(tab.Button->Deselected.Subscribe([this, &tab](ISelectable&) { ClosePage(tab); }));
  WhileThere(button->Find<Engine::Control>()->Clicked.Subscribe([&page] {
    if (page.IsOpen) page.FocusSearch();
  }));
}

// Compares pages rather than tabs, so one test covers all the catalogue types. A page left out of
// this list would keep its tab where there is no catalogue, and would switch the hotbar's counts
// in creative worlds.
bool InventoryPanel::IsOfCatalogue(const Tab& tab) const {
  return tab.Page == _creativeBackpackPanel.get() || tab.Page == _searchBackpackPanel.get() ||
         tab.Page == _furniturePanel.get();
}

// Runs from the Selected event and reads Options(), so a tab may be pressed only after
// ItemsScreen::Open has taken the options.
void InventoryPanel::OpenPage(const Tab& tab) {
  const auto options = As<InventoryPanelOptions>(Options());
  _activeTab = &tab;
  _sharedFurnitureOverlay->Hide();  // it covers some cells
  ShowTitle({}, tab.Title);
  // A catalogue tab is remembered for the next opening. The other pages show what the player
  // really has, so in creative mode the hotbar shows its counts while one of them is open.
  if (IsOfCatalogue(tab))
    _previouslyOpenedCreativeTab = &tab;
  else if (_container.GameData()->IsCreative())
    options->Player->Hotbar()->SetStackCountVisibility(true);
  // Both are set whichever page opens, and before Open, so that OnOpen finds them ready. Food
  // gives the catalogue BlockInventoryType::Food; Backpack gives it None, which does no harm as
  // that page stays closed.
  _creativeBackpackPanel->InventoryType = tab.Type;
  _craftPanel->Mode = _openForCraftTableForce ? CraftMode::CraftTable : CraftMode::Default;
  tab.Page->Open(*options);
}

// The old tab must be deselected before the new one is selected. Going from Food to Blocks closes
// and reopens the same page; in the other order this would close the page that had just opened.
void InventoryPanel::ClosePage(const Tab& tab) {
  const auto options = As<InventoryPanelOptions>(Options());
  tab.Page->Close();
  if (!IsOfCatalogue(tab) && _container.GameData()->IsCreative())
    options->Player->Hotbar()->SetStackCountVisibility(false);
}

// Matches the name of the button's own object, such as "Food", not the path "Tabs/Food". Gives
// null for an unknown name, which PressTab then passes over in silence.
InventoryPanel::Tab* InventoryPanel::Find(std::string_view name) {
  const auto found = std::ranges::find_if(_tabs, [&](const auto& t) { return t->Button->Object().Name == name; });
  return found == _tabs.end() ? nullptr : found->get();
}

void InventoryPanel::PressTab(std::string_view name) {
  if (Tab* tab = Find(name)) tab->Button->Select();
}

IPlayTestInventoryCraftPanel& InventoryPanel::CraftPanel() { return *_craftPanel; }
IPlayTestSearchBackpackPanel& InventoryPanel::SearchPanel() { return *_searchBackpackPanel; }

// The tab for Items is called "Backpack". The others are found only if their enum name equals the
// name given to AddTab.
static std::string_view ButtonOf(InventoryTab tab) { return tab == InventoryTab::Items ? "Backpack" : NameOf(tab); }

// Shared furniture has no tab: its button leads to the browser of packs, not straight to the page.
void InventoryPanel::SwitchTab(InventoryTab tab) {
  tab == InventoryTab::SharedFurniture ? PressPart("Tabs/Packs/SharedFurniture") : PressTab(ButtonOf(tab));
}

bool InventoryPanel::IsTabSelected(InventoryTab tab) const {
  return _activeTab && _activeTab->Button->Object().Name == ButtonOf(tab);
}

// The shared furniture is asked first, because _activeTab may still point to the tab of an earlier
// opening while it is open. With no active tab the page is null, matches nothing, and the answer
// is false.
bool InventoryPanel::SelectItem(ItemId itemId, int decorId) {
  if (_sharedFurniturePanel->IsOpen) return _sharedFurniturePanel->SelectItem(itemId, decorId);
  const InventoryInnerPanel* page = _activeTab ? _activeTab->Page : nullptr;
  if (page == _survivalBackpackPanel.get()) return _survivalBackpackPanel->SelectItem(itemId, decorId);
  if (page == _armorPanel.get()) return _armorPanel->SelectItem(itemId, decorId);
  if (page == _creativeBackpackPanel.get()) return _creativeBackpackPanel->SelectItem(itemId, decorId);
  if (page == _searchBackpackPanel.get()) return _searchBackpackPanel->SelectItem(itemId, decorId);
  if (page == _furniturePanel.get()) return _furniturePanel->SelectItem(itemId, decorId);
  return page == _craftPanel.get() && _craftPanel->SelectItem(itemId, decorId);
}

// --- Opening

// Keys for the quick slots and the model, as in the world. The wheel scrolls lists here.
Engine::Routine InventoryPanel::WatchKeys(IClientPlayerController& player) {
  // Multiplied by the frame time below, so the speed doesn't depend on the frame rate: at 60
  // frames a second an input of 1 turns the model by 180 / 60 = 3 degrees a frame.
  constexpr float SPEED = 180;  // degrees a second
  const Engine::ActionId turn = Engine::Input::Action("TurnModel"), next = Engine::Input::Action("NextSlot"),
                         previous = Engine::Input::Action("PreviousSlot");
  std::vector<Engine::ActionId> slots;
  // Takes the size of the hotbar once, when the routine starts. Action names count from one and
  // slots from zero: "Slot1" selects slot 0, and a hotbar of five listens to "Slot1" to "Slot5".
  for (int i = 0; i < std::min(player.Hotbar()->Size(), 9); ++i)
    slots.push_back(Engine::Input::Action("Slot" + std::to_string(i + 1)));
  for (;;) {
    // The wait stands first, so that the continue below can't loop without giving up the frame.
    co_await Engine::NextFrame();
    // Keys count only while this screen is the active one and no text is being written; otherwise
    // a digit typed into the search would also change the slot.
    if (UIManager::Instance().ActivePanel() != this || Engine::Input::TextTarget()) continue;
    Hotbar& hotbar = *player.Hotbar();
    for (size_t i = 0; i < slots.size(); ++i)
      if (Engine::Input::WentDown(slots[i])) hotbar.Select(int(i));
    if (Engine::Input::ActiveDevice() == Engine::InputDevice::Pad) {
      if (Engine::Input::WentDown(next)) hotbar.SelectNextSlot();
      if (Engine::Input::WentDown(previous)) hotbar.SelectPreviousSlot();
    }
    if (_armorPanel->IsOpen) _armorPanel->Turn(-Engine::Input::Value(turn) * SPEED * Engine::Time::Delta());
  }
}

// A creative world shared with others counts as Survival here, so it opens on the backpack.
InventoryPanel::InventoryLayoutType InventoryPanel::Layout() const {
  const WorldData& world = _container.GameData()->WorldData;
  const bool isAlone =
      world.MultiplayerType == MultiplayerType::None || world.MultiplayerType == MultiplayerType::Spectator;
  return world.GameType == GameType::Creative && isAlone ? InventoryLayoutType::Creative
                                                         : InventoryLayoutType::Survival;
}

// The hotbar gets the same options as this screen, and with them the same player.
void InventoryPanel::OpenInnerPanels() { UIManager::Instance().Show(PanelType::HotbarPanel, Options()); }

// The setting can add the catalogue to the Survival layout. The first page is still the backpack
// then, since ChooseFirstTab asks for the layout alone.
bool InventoryPanel::HasCatalogue() const {
  return Layout() == InventoryLayoutType::Creative || _container.GameSettings()->CreativeInventoryInSurvival();
}

// The catalogue is long: on a wide screen it has more columns.
void InventoryPanel::AdjustForScreen() {
  ItemsScreen::AdjustForScreen();
  _survivalBackpackPanel->AdjustForScreen();
  constexpr int LEAST = 12, MOST = 17;
  constexpr float COLUMN = 100, NARROWEST = 1408, MARGINS = 128;
  // The room beyond the narrowest window, in UI units. At a scale of 1, a width of 1920 leaves
  // 384, so 3 more columns: 15 in all, and a window of 1708. A width of 2560 leaves 1024, and 22
  // columns are cut to 17; a width of 1280 gives a negative room and stays at 12.
  const float room = float(Engine::Screen::Size().Width) / Engine::Ui::ScaleFactor() - NARROWEST - MARGINS;
  const int columns = HasCatalogue() ? std::clamp(LEAST + int(room / COLUMN), LEAST, MOST) : LEAST;
  Engine::Ref<Engine::RectNode> window;
  Bind("Window", window);
  window->SetSize({NARROWEST + COLUMN * float(columns - LEAST), window->Size().y});
  // All four lists get the same number of columns, to match the width just given to the window.
  for (const char* page :
       {"CreativePage/Items", "SearchPage/Items", "FurniturePage/Items", "SharedFurniturePage/Items"}) {
    Engine::Ref<Engine::RecyclingGrid> grid;
    Bind(page, grid);
    grid->SetFixedColumns(columns);
  }
}

void InventoryPanel::Open(PanelParams options) {
  // All checks come before ItemsScreen::Open, so a refused opening leaves the screen as it was.
  const auto inventory = As<InventoryPanelOptions>(options);
  if (!inventory || !inventory->Player) throw std::invalid_argument("The inventory needs its player");
  // The table is held weakly and may vanish between the request and the opening. ChooseFirstTab
  // relies on this check when it locks the table and asks for its position.
  if (inventory->OpenForCraftTableForce && inventory->CraftingTable.expired())
    throw SubjectGone("The crafting table is gone");
  const bool isChoosing = inventory->Furniture.OpenSharedFurniturePanel;
  if (isChoosing && !RulesOf(_container).MayMakeFurniture) throw SubjectGone("Furniture is made alone");
  ItemsScreen::Open(std::move(options));
  ShowTabs();
  // New rules may forbid making furniture, so an open shared page is left altogether; on other
  // pages it is enough to show the right tabs.
  WhileOpen(_container.EventManager()->GameRulesChanged.Subscribe(
      [this] { _sharedFurniturePanel->IsOpen ? UIManager::Instance().ReturnToMainPanel() : ShowTabs(); }));
  ChooseFirstTab(inventory);
  // The routine keeps a reference to the player, who must therefore outlive it.
  StartRoutine(WatchKeys(*inventory->Player));
  if (QuestsJournal* journal = inventory->Player->QuestsJournal()) journal->ProcessOpenPanel(TYPE);
}

// The first request that applies wins: crafting table, shared furniture, furniture, and then the
// usual page of the layout.
void InventoryPanel::ChooseFirstTab(const std::shared_ptr<InventoryPanelOptions>& options) {
  // Set before Craft is pressed, because OpenPage reads it to choose the mode of the crafting
  // page.
  _openForCraftTableForce = options->OpenForCraftTableForce;
  if (_openForCraftTableForce) {
    const auto table = options->CraftingTable.lock();
    KeepNear(*options->Player, table->WorldPos());
    return PressTab("Craft");
  }
  if (options->Furniture.OpenSharedFurniturePanel) return OpenSharedFurniture(options);
  if (options->Furniture.OpenFurniturePanel) {
    PressTab("Furniture");
    options->Furniture = {};  // only once: Back from a later screen opens the usual page
    return;
  }
  if (Layout() == InventoryLayoutType::Survival) return PressTab("Backpack");
  // The first creative opening shows Others; later ones return to the catalogue tab used last. A
  // visit to the shared furniture clears that memory, so Others comes again.
  if (_activeTab && _previouslyOpenedCreativeTab)
    _previouslyOpenedCreativeTab->Button->Select();
  else
    PressTab("Others");
  // Has to follow the press, since OpenPage hides the overlay.
  _sharedFurnitureOverlay->Show();
}

void InventoryPanel::OpenSharedFurniture(const std::shared_ptr<InventoryPanelOptions>& options) {
  const InventoryPanelOptions::FurnitureOptions& furniture = options->Furniture;
  Engine::ObjectRef tabs;
  Bind("Tabs", tabs);
  // OpenPage isn't involved here, so the title is set below by hand and _activeTab stays as it
  // was. The tabs are handed over as something to hide while the page is open.
  _sharedFurniturePanel->Open(options, {.ForCreatingBundle = furniture.ForCreatingBundle,
                                        .ForDeleteingFurnitureItems = furniture.ForDeletingFurniture,
                                        .MinimumToDelete = furniture.MinimumToDelete,
                                        .ActionAfterDeletion = furniture.ActionAfterDeletion,
                                        .CanvasToHideOnOpen = {tabs},
                                        .HotbarPanel = UIManager::Instance().GetPanel(PanelType::HotbarPanel)});
  ShowTitle({}, _sharedFurniturePanel->Header());
  _previouslyOpenedCreativeTab = nullptr;  // the next opening begins with the first page
}

// Shows the tabs that this world allows. Rounds and the worlds of others have only the furniture that they bring.
void InventoryPanel::ShowTabs() const {
  const MultiplayerType type = _container.GameData()->WorldData.MultiplayerType;
  const bool hasFurniture = type == MultiplayerType::None || type == MultiplayerType::Peer2Peer;
  // With the creative inventory allowed in survival, a bed wars round shows Blocks and Food but
  // not Furniture.
  for (const auto& tab : _tabs)
    if (IsOfCatalogue(*tab))
      tab->Button->Object().SetActive(HasCatalogue() && (tab->Page != _furniturePanel.get() || hasFurniture));
  // The presence of the browser is checked here because ShowPacks shows it without asking.
  SetShown("Tabs/Packs", HasCatalogue() && RulesOf(_container).MayMakeFurniture &&
                             UIManager::Instance().Has(PanelType::FurnitureBannersPanel) &&
                             _container.GameSettings()->Performance() != DevicePerformance::ExtraLow);
}

void InventoryPanel::ShowPacks() const {
  // Comes before Show, in case that closes the inventory, whose Close asks for an interstitial.
  if (IAdvertisingController* adverts = _container.AdvertisingController()) adverts->SkipShowingNextInterstitial();
  UIManager::Instance().Show(PanelType::FurnitureBannersPanel, ValueOptions(SharedEditModel()));
}

void InventoryPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // Deselecting runs ClosePage, which reads Options(), as does the unlocking below; both therefore
  // come before ItemsScreen::Close.
  if (_activeTab) _activeTab->Button->Deselect();
  _sharedFurniturePanel->Close();
  _sharedFurnitureOverlay->Hide();
  _openForCraftTableForce = false;
  // Unlocks the table whenever the options name one, even if the crafting page was left for
  // another. A table that has gone meanwhile is skipped.
  if (const auto options = As<InventoryPanelOptions>(Options()))
    if (const auto table = options->CraftingTable.lock()) table->UnLock();
  ItemsScreen::Close(bySystemButton);
  IAdvertisingController* adverts = _container.AdvertisingController();
  if (adverts && !KitloCore::IsMinigameWorld(_container.GameData()->WorldData.MultiplayerType))
    adverts->ShowWithTimeCheckInterstitial(false, {});
}

}  // namespace Qel::Quarvo
