// What scripted play presses in the screens, whatever classes they are. Each press does what a touch would. Names of
// parts are those of the screens' files.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "engine/base/Vec.h"
#include "engine/scene/Ref.h"
#include "kitlo/enums/CatalogueTypes.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/enums/ItemId.h"
#include "kitlo/enums/SystemLanguage.h"
#include "shell/ports/PanelType.h"

namespace Qel::Engine {
// Only named here, since the getters below hand these out inside Engine::Ref. Whoever works such a
// control has to include its own header.
class Button;
class InputField;
class Slider;
class Toggle;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

// Used only as the target of a Ref, in the maps of banners that the language and skin screens hand
// out, so the names are enough.
class LanguageBanner;
class SkinBanner;

// Base of the screens' interfaces. The interface of a part does without it, as a part is reached
// through its screen. It does not derive from Panel, but the virtual destructor makes it
// polymorphic, so a dynamic_cast leads from a Panel to the interface if the object's class derives
// from both. TYPE in an interface names the PanelType that belongs to it and can be read without
// an object. It need not match the interface's name: IPlayTestFurniturePanel stands for
// FurnitureBannersPanel.
struct IPlayTestPanel {
  virtual ~IPlayTestPanel() = default;
};

// --- The HUD and its parts

struct IPlayTestPlayerStatsPanel {
  virtual ~IPlayTestPlayerStatsPanel() = default;
  // Comes by value, so a script can keep it and compare it with the text after the next gain.
  virtual std::string ExperienceString() const = 0;
  virtual float ExperienceFillAmount() const = 0;  // 0 to 1, like the fill amounts below
  virtual float HealthFillAmount() const = 0;
  virtual float HungerFillAmount() const = 0;
  virtual float ArmorFillAmount() const = 0;
  virtual float OxygenFillAmount() const = 0;
};

// The toggles take a state instead of flipping the present one. A script can so ask for the
// unfolded panel without knowing whether it is folded, which nothing here reports.
struct IPlayTestPlayerHUDBuildPanel {
  virtual ~IPlayTestPlayerHUDBuildPanel() = default;
  virtual void TogglePanelFolded(bool state) = 0;  // true: unfolds it
  virtual void ToggleSingle(bool state) = 0;
  virtual void ToggleLine(bool state) = 0;
  virtual void ToggleRect(bool state) = 0;
};

struct IPlayTestBlueprintsProgressPanel {
  virtual ~IPlayTestBlueprintsProgressPanel() = default;
  virtual void ClickBuy() = 0;
  virtual void ClickRemove() = 0;
};

struct IPlayTestPlayerHUDWeatherPanel {
  virtual ~IPlayTestPlayerHUDWeatherPanel() = default;
  virtual void TogglePanelFolded(bool state) = 0;  // true: unfolds it
  // A single event, so it takes no state, while snow and rain are switched on and off.
  virtual void ClickLightning() = 0;
  virtual void ToggleSnow(bool state) = 0;
  virtual void ToggleRain(bool state) = 0;
};

struct IPlayTestPlayerHUDQuestJournalButton {
  virtual ~IPlayTestPlayerHUDQuestJournalButton() = default;
  virtual void Click() = 0;
};

// Three screens hand this out: the HUD, the main menu and the preview of a building plan. One
// helper in a script can serve them all. IsReady is to be asked before the press, as
// ClickFretCoins reports nothing back.
struct IPlayTestFreeCoinsButton {
  virtual ~IPlayTestFreeCoinsButton() = default;
  virtual void ClickFretCoins() = 0;
  virtual bool IsReady() const = 0;  // it is shown
};

// The parts come as references, so there is no null to stand for a part that is absent: the screen
// must have each of them when it is asked. The getters are const, yet what they return can be
// changed.
struct IPlayTestPlayerHUDPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::PlayerHUDPanel;
  virtual IPlayTestPlayerStatsPanel& Stats() const = 0;
  virtual IPlayTestPlayerHUDBuildPanel& BuildModePanel() const = 0;
  virtual IPlayTestBlueprintsProgressPanel& BlueprintsProgress() const = 0;
  virtual IPlayTestPlayerHUDWeatherPanel& WeatherPanel() const = 0;
  virtual IPlayTestPlayerHUDQuestJournalButton& QuestJournalButton() const = 0;
  virtual IPlayTestFreeCoinsButton& FreeCoinsButton() const = 0;
  // Takes no state, and nothing here tells the present one, so a script that needs a certain state
  // has to keep track of its own calls.
  virtual void ToggleSneaking() = 0;
  virtual void ClickMove(Engine::Vec3 direction, bool state) = 0;  // +x, -x, +z or -z, 1 long: right, left, on, back
  virtual void UseJoystick(bool state) = 0;
  virtual void ClickJump() = 0;
  virtual void ClickFlyUp(bool state) = 0;
  virtual void ClickFlyDown(bool state) = 0;
  virtual void ToggleRightPanel(bool state) = 0;
  virtual void ToggleCompass(bool state) = 0;
  // The one call a HUD has to supply for all the shortcuts below. The compiler does not check the
  // names, so a button renamed in the HUD's file has to be renamed here too. Some shortcuts are
  // called otherwise than their button: ClickPositionMarkers presses "Waypoints".
  virtual void Click(std::string_view button) const = 0;  // the name of any HUD button that opens a screen
  void ClickGameMenu() const { Click("Menu"); }
  void ClickBlueprints() const { Click("Blueprints"); }
  void ClickMap() const { Click("Map"); }
  void ClickWiki() const { Click("Wiki"); }
  void ClickPositionMarkers() const { Click("Waypoints"); }
  void ClickItemShop() const { Click("ItemShop"); }
  void ClickConsolePanel() const { Click("Console"); }
};

struct IPlayTestHotbarPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::HotbarPanel;
  virtual bool IsSlotActive(int index) const = 0;
  // Returns nothing. Whether the slot was taken is learned from IsSlotActive with the same index.
  virtual void SelectSlot(int index) = 0;
  virtual void ClickInventory() = 0;
};

// The calls are const, which only lets them be made through a const reference. It is no promise
// that the screen or the copter stays as it was.
struct IPlayTestQuadCopterPreviewPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::QuadCopterPreviewPanel;
  virtual void ClickSwitch() const = 0;
  virtual void ClickAutoPilot() const = 0;
  virtual void ClickPrev() const = 0;
  virtual void ClickNext() const = 0;
  virtual void ClickExitCopter() const = 0;
};

// --- Screens of the game

struct IPlayTestGameMenuPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::GameMenuPanel;
  virtual void ClickInformation() = 0;
  virtual void ClickOptions() = 0;
  virtual void ClickShareWorld() = 0;
  virtual void ClickMainMenu() = 0;
};

// Writing and sending are two steps. SendMessage takes no text, so WriteMessage has to come before
// it.
struct IPlayConsolePanelTest : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::ConsolePanel;
  virtual void WriteMessage(const std::string& text) = 0;
  virtual void SendMessage() = 0;
  virtual void ClickExit() = 0;
};

struct IPlayTestQuestJournalPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::QuestJournalPanel;
  // There is no count to ask for, so a script walks the list by raising the index until this
  // returns false.
  virtual bool ClickQuest(int index) = 0;  // false: there are not so many
};

struct IPlayTestQuestCompletedPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::QuestCompletedPanel;
  virtual void ClickCollect() = 0;
};

struct IPlayTestPositionMarkerPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::PositionMarkerManagerPanel;
  virtual void ClickAddButton() = 0;
  // Success changes both the chosen place and the list, so an index worked out before the call may
  // no longer fit after it.
  virtual bool ClickRemove(int index) = 0;  // chooses that place first; false: there are not so many
};

// No call here names an item. A script reaches one by bringing it to the first place, through the
// category or the search, before it presses for the description or the recipe.
struct IPlayTestWikiPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::WikiPanel;
  virtual void ClickNextCategory() = 0;
  virtual void ClickPreviousCategory() = 0;
  virtual void ClickDescription() = 0;  // of the first item
  virtual void ClickRecipie() = 0;      // of the first item
  virtual void UseSearch(const std::string& text) = 0;
};

// --- Items

struct IPlayTestInventoryCraftPanel {
  virtual ~IPlayTestInventoryCraftPanel() = default;
  // ClickCraft and ClickBuyItem take no item, so this choice comes before them. Its result needs a
  // check: a recipe that the game has, but that is not shown at the moment, gives false as well.
  virtual bool SelectItem(ItemId itemId, int decorId) = 0;  // the recipe that makes it; false: it is not shown
  // Not the number of recipes in the game, so it is compared only with a count taken under the
  // same search and visibility.
  virtual int RecipesCount() const = 0;                     // that are shown
  virtual void ClickCraft() = 0;
  virtual void ClickBuyItem() = 0;
  virtual void ClickRecipiesVisibility(bool showsAll) = 0;
  virtual void SearchForRecipie(const std::string& text) = 0;
  // std::logic_error: furniture is made on pages of its own.
  virtual void SelectFurniturePart() = 0;
  virtual void ClickCreateFurniture() = 0;
};

struct IPlayTestSearchBackpackPanel {
  virtual ~IPlayTestSearchBackpackPanel() = default;
  virtual int ItemsCount() const = 0;  // that are shown
  // Returns nothing; ItemsCount before and after shows what the search has done.
  virtual void SearchForItem(const std::string& text) = 0;
};

// The inventory's SelectItem looks only at the open page, so a script first switches to the right
// one of these. IsTabSelected confirms the switch.
QEL_ENUM(InventoryTab, int32_t, Others, Food, Mechanisms, Equipment, Decor, Blocks, Furniture, Items, Armor, Craft,
         Search, SharedFurniture)

struct IPlayTestInventoryPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::InventoryPanel;
  virtual IPlayTestInventoryCraftPanel& CraftPanel() = 0;
  virtual IPlayTestSearchBackpackPanel& SearchPanel() = 0;
  virtual void SwitchTab(InventoryTab tab) = 0;
  virtual bool IsTabSelected(InventoryTab tab) const = 0;
  virtual bool SelectItem(ItemId itemId, int decorId) = 0;  // on the open page; false: it is not there
};

struct IPlayTestCreateFurniturePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::CreateFurnitureBundlePanel;
  // Comes before ClickConfirm, which takes no name of its own.
  virtual void InputName(const std::string& name) = 0;
  virtual void ClickConfirm() = 0;  // shares it, and without a service keeps it on this device
  virtual void ClickSoshialSharing() = 0;
};

// A list apart from InventoryTab, and their numbers must not be mixed: Armor is the first entry
// here and the ninth there.
QEL_ENUM(PlayTestItemShopPanelTab, int32_t, Armor, Weapon, Misc, Block)

struct IPlayTestItemShopPanel : IPlayTestPanel {
  // This interface has no TYPE, unlike those of the other screens. Code that reads T::TYPE does
  // not compile with it, so the caller has to name the PanelType.
  virtual std::string SelectedItemNameString() const = 0;
  virtual bool IsShopItemExists(ItemId itemId, int decorId) const = 0;  // on the page that is shown
  virtual bool IsBackPackItemExists(ItemId itemId, int decorId) const = 0;
  // Comes before IsShopItemExists, which answers for the shown page alone: false there does not
  // mean that the shop lacks the item.
  virtual void SwitchShopTab(PlayTestItemShopPanelTab tab) = 0;
  virtual bool SelectShopItem(ItemId itemId, int decorId) = 0;
  // Needs no ids, so a script can choose something without knowing what the page offers.
  // SelectedItemNameString then tells what it was.
  virtual void SelectFirstItem() = 0;
  // Takes no item, so SelectShopItem or SelectFirstItem has to come first.
  virtual void ClickBuy() = 0;
};

// --- The menu

struct IPlayTestGameModePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::GameModePanel;
  virtual void ClickSinglePlayer() = 0;
  virtual void ClickMultiPlayer() = 0;
  virtual void ClickLanguages() = 0;
};

struct IPlayTestSinglePlayerModePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::SingleplayerModePanel;
  virtual void ClickCreative() = 0;  // these three open the list of worlds, even when it is empty
  virtual void ClickSurvival() = 0;
  virtual void ClickWorlds() = 0;
};

struct IPlayTestMultiPlayerModePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::MultiplayerModePanel;
  virtual void ClickWorlds() = 0;
  virtual void ClickMiniGames() = 0;
};

// Type tells the banners apart, so a script can look for the one it wants instead of relying on
// its place.
struct IPlayTestMinigameModeBanner {
  virtual ~IPlayTestMinigameModeBanner() = default;
  virtual KitloCore::SharedWorldSortType Type() const = 0;
  virtual void Click() = 0;
};

// Each game has a call of its own and no index, so the order on the screen can change without harm
// to a script.
struct IPlayTestMiniGameModePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::MinigameModePanel;
  virtual void ClickSnowBallFight() = 0;
  virtual void ClickEggWars() = 0;
  virtual void ClickBedWars() = 0;
  virtual void ClickSkyWars() = 0;
};

struct IPlayTestMainMenuPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::MainMenuPanel;
  virtual IPlayTestFreeCoinsButton& FreeCoins() const = 0;
  virtual void ClickSkins() = 0;
  virtual void ClickSettings() = 0;
  virtual void ClickInformation() = 0;
  virtual void ClickNews() = 0;
  virtual void ClickDailyReward() = 0;
  virtual void ClickPromo() = 0;
};

struct IPlayTestWorldBanner {
  virtual ~IPlayTestWorldBanner() = default;
  // Returned by value. Passed straight into SelectWorld it lives until that call is over, but a
  // string_view kept from it would dangle.
  virtual std::string WorldNameString() const = 0;
  virtual void Select() = 0;
  virtual void ClickEdit() = 0;
};

// Worlds are addressed by the name on the banner and not by an index. A banner has to be in view
// before it can be pressed, which is what the search bar helps with. Neither SelectWorld nor
// ClickEdit returns whether it found one.
struct IPlayTestWorldsBannersPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::WorldsBannersPanel;
  virtual void PutSearchBarString(const std::string& value) = 0;
  virtual void ClickNewWorld() = 0;
  virtual void ClickCreate() = 0;
  virtual void SelectWorld(std::string_view worldName) = 0;  // as it is shown; only banners in view can be pressed
  virtual void ClickEdit(std::string_view worldName) = 0;    // of a world whose banner is in view
};

// --- Building plans

struct IPlayTestBlueprintBanner {
  virtual ~IPlayTestBlueprintBanner() = default;
  virtual void ClickBluePrint() = 0;
  // Gives no sign when it does nothing, so a script that must be sure has to look whether the plan
  // has gone.
  virtual void ClickDeleteBlueprint() = 0;  // nothing unless it can be deleted
};

// The order matters, because several calls throw when there is nothing to press. A script waits
// for IsTabsReady before it uses TabsCount and ClickTab, and for IsBluePrintsReady before it opens
// a plan. Even then a search without a match can leave none in view, and OpenBluePrintWindow
// throws.
struct IPlayTestBlueprintsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::BlueprintsBannersPanel;
  virtual int TabsCount() const = 0;
  virtual void ClickTab(int index) = 0;  // std::out_of_range
  virtual void SearchForBluePrint(const std::string& name) = 0;
  virtual void OpenBluePrintWindow() = 0;  // of the first in view. std::out_of_range
  virtual void CreateBluePrint() = 0;      // opens the first of the player's own plans. std::out_of_range
  virtual bool IsBluePrintsReady() const = 0;
  virtual bool IsTabsReady() const = 0;
  // The question itself throws for a wrong index, so it cannot be used to probe how many such tabs
  // there are.
  virtual bool IsLocalTabReady(int index) const = 0;  // of the tabs that exist without the service. std::out_of_range
};

// Some calls here have no effect, yet they are pure virtual, so a class must still define them all
// to be created. A script must not wait for a change after those.
struct IPlayTestBlueprintPreviewPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::BlueprintPreviewPanel;
  virtual IPlayTestFreeCoinsButton& FreeCoins() const = 0;
  virtual void ClickBuild() = 0;
  virtual void ClickBackGround() = 0;
  // These do nothing: the preview has no such controls.
  virtual void UseHorizontalSlider(float value) = 0;
  virtual void UseVerticalSlider(float value) = 0;
  virtual void UseShowEdgesSlider(float value) = 0;
  virtual void ClickScreenShot() = 0;
};

struct IPlayTestMakeBlueprintPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::MakeBlueprintPanel;
  virtual void ClickAccept() = 0;
  virtual void ClickBack() = 0;
  // The axes are not those of the HUD's ClickMove. There (0, 0, 1) walks on, here it lifts the
  // plan, and on is (0, 1, 0). A direction must not be passed from one to the other.
  virtual void MoveBluePrint(Engine::Vec3 direction, bool state) = 0;    // x: right, y: on, z: up; with z also aslant
  virtual void RecizeBlueprint(Engine::Vec3 direction, bool state) = 0;  // x: across, y: away, z: up
};

// ClickAcceptName takes no text, so ChangeBluePrintName has to come before it. The picture and the
// name are accepted by separate calls.
struct IPlayTestSetBlueprintNamePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::SetBlueprintNamePanel;
  virtual void ClickAcceptScreenshot() = 0;
  virtual void ClickAcceptName() = 0;
  virtual void ClickSocialSharing() = 0;
  virtual void ChangeBluePrintName(const std::string& name) = 0;
};

struct IPlayTestSocialSharingPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::SocialSharingPanel;
  virtual void ClickShare() = 0;
};

struct IPlayTestPlaceBluePrintsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::PlaceBlueprintPanel;
  virtual void ClickRotate() = 0;
  virtual void ClickAccept() = 0;
  virtual void ClickInstantPlace() = 0;
  virtual void ClickBack() = 0;
  virtual void MoveBluePrint(Engine::Vec3 direction, bool state) = 0;  // as in IPlayTestMakeBlueprintPanel
};

struct IPlayTestBluePrintBuildPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::BlueprintBuiltPanel;
  virtual void ClickSkip() = 0;
};

// --- Furniture packs

struct IPlayTestFurnitureBanner {
  virtual ~IPlayTestFurnitureBanner() = default;
  virtual void ClickFurniture() = 0;
  virtual void ClickDelete() = 0;  // nothing unless it can be deleted
  // Like ClickDelete it stays silent when it is not allowed, but the condition is another one:
  // here it depends on the player, there on the piece.
  virtual void ClickEdit() = 0;    // nothing unless the player is a moderator
};

// Unlike the screen of building plans, this one can tell only that its tabs are ready, not its
// pieces. IsTabsReady may be true while no piece is in view, and ClickOpenFurniture then throws.
struct IPlayTestFurniturePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::FurnitureBannersPanel;
  virtual int TabsCount() const = 0;
  virtual bool IsTabsReady() const = 0;
  virtual void ClickTab(int index) = 0;     // std::out_of_range
  virtual void ClickOpenFurniture() = 0;    // the first in view. std::out_of_range
  virtual void ClickCreateFurniture() = 0;  // opens the first of the player's own pieces. std::out_of_range
};

struct IPlayTestFurnitureBundlePreviewPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::FurnitureBundlePreviewPanel;
  virtual void ClickBuy() = 0;
  virtual void ClickBackGround() = 0;
};

// Names that end in Toggle only read a setting, names that begin with Toggle change it. The
// world's name and seed come as references, not as copies, so a script that compares before and
// after a change has to copy the old text first.
struct IPlayTestWorldSettingsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::WorldSettingsPanel;
  virtual const std::string& WorldNameString() const = 0;
  virtual const std::string& SeedString() const = 0;
  virtual bool GameModeToggle() const = 0;  // true: survival
  virtual int LevelDifficultyToggle() const = 0;
  virtual int WorldTypeToggle() const = 0;  // 1: flat
  virtual bool LakesToggle() const = 0;
  virtual bool VillagesToggle() const = 0;
  virtual bool AlwaysDayToggle() const = 0;
  virtual void PutWorldName(const std::string& text) = 0;
  // Goes in as a number, while SeedString gives text, so a check has to convert one of them.
  virtual void PutSeed(int64_t seed) = 0;
  virtual void ToggleGameMode(bool isSurvival) = 0;
  virtual void ToggleDifficulty(int level) = 0;
  // In the numbers of WorldTypeToggle: 1 asks for a flat world.
  virtual void ToggleWorldType(int type) = 0;
  virtual void ToggleLakes(bool on) = 0;
  virtual void ToggleVillages(bool on) = 0;
  virtual void ToggleAlwaysDay(bool on) = 0;
  virtual void ClickCreate() = 0;
  virtual void ClickDelete() = 0;
  virtual void ClickPlay() = 0;
};

struct IPlayTestComicsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::ComicsPanel;
  virtual void ClickSkip() = 0;
  virtual void ClickNext() = 0;
};

// Nothing here tells which question is being asked, so a script has to know it from what it did
// before.
struct IPlayTestDialogPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::DialogPanel;
  virtual void ClickOk() = 0;
  virtual void ClickCancel() = 0;
};

struct IPlayTestRateUsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::RateUsPanel;
  virtual void ClickLater() = 0;
  // A count and not a place in the row: 3 means three stars, not the star with index 3.
  virtual void PutRating(int starsCount) = 0;
};

struct IPlayTestPromoPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::PromoPanel;
  virtual void ClickClose() = 0;
  virtual void ClickRedirect() = 0;
};

struct IPlayTestCoinsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::CoinsPanel;
  // Text as opposed to a number, so a script that reckons with the amount has to parse it.
  virtual std::string CoinsString() const = 0;
};

struct IPlayTestDailyRewardPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::DailyRewardPanel;
  virtual void ClickClaim() = 0;
};

struct IPlayTestRewardedVideoWatchPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::RewardedVideoWatchPanel;
  virtual void ClickWatch() = 0;
  virtual void ClickExit() = 0;
};

// Choosing and buying are separate: ClickBuy takes no sku, so Select comes first. For the gender
// and the name the screen hands out the controls themselves, and the script works those directly.
struct IPlayTestSkinsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::SkinsPanel;
  virtual void Select(const std::string& sku) = 0;  // the sku of an outfit is its name
  virtual void ClickBuy() = 0;
  virtual void ClickExport() = 0;
  virtual void ClickRandomName() = 0;
  // A Toggle in spite of the name. The const covers the Ref and not the control behind it, which
  // can still be switched.
  virtual const Engine::Ref<Engine::Toggle>& GetGenderSlider() const = 0;  // off: a girl
  virtual const Engine::Ref<Engine::InputField>& GetNameInputField() const = 0;
  // Ordered by key, as a std::map is, so walking through it need not follow the order on the
  // screen.
  virtual const std::map<std::string, Engine::Ref<SkinBanner>>& GetSkinBanners() const = 0;
};

// --- Settings

struct IPlayTestGameSettingsSubPanel {
  virtual ~IPlayTestGameSettingsSubPanel() = default;
  // The settings pages return controls and have no press methods. What a getter's name calls a
  // slider may be a Toggle, as with GetAlwaysDaySlider, so the return type decides how the control
  // is worked.
  virtual const Engine::Ref<Engine::Slider>& GetSoundVolumeSlider() const = 0;
  virtual const Engine::Ref<Engine::Slider>& GetMusicVolumeSlider() const = 0;
  virtual const Engine::Ref<Engine::Slider>& GetCamTypeSlider() const = 0;
  virtual const Engine::Ref<Engine::Slider>& GetLevelsDifficultySlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetAlwaysDaySlider() const = 0;
  virtual const Engine::Ref<Engine::Button>& GetComicsButton() const = 0;
};

// Only the sensitivity and the size of the controls are real sliders with a range. The other seven
// are switches.
struct IPlayTestControlsSettingsSubPanel {
  virtual ~IPlayTestControlsSettingsSubPanel() = default;
  virtual const Engine::Ref<Engine::Slider>& GetSensitivitySlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetInversionByYSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetLeftHandSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetAutoJumpSlider() const = 0;
  virtual const Engine::Ref<Engine::Slider>& GetControlsSizeSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetUseJoystickSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetItemDurabilitySlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetShowHandsSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetSplitControlsSlider() const = 0;
};

// The first four are sliders, the last three switches.
struct IPlayTestGraphicsSettingsSubPanel {
  virtual ~IPlayTestGraphicsSettingsSubPanel() = default;
  virtual const Engine::Ref<Engine::Slider>& GetRenderDistanceSlider() const = 0;
  virtual const Engine::Ref<Engine::Slider>& GetFOVSlider() const = 0;
  virtual const Engine::Ref<Engine::Slider>& GetPerformanceSlider() const = 0;
  virtual const Engine::Ref<Engine::Slider>& GetBrightnessSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetBobbingSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetFpsIndicatorSlider() const = 0;
  virtual const Engine::Ref<Engine::Toggle>& GetBlockDistractionIndicatorSlider() const = 0;
};

struct IPlayTestNetworkSettingsSubPanel {
  virtual ~IPlayTestNetworkSettingsSubPanel() = default;
  virtual const Engine::Ref<Engine::Toggle>& GetChatActivatorSlider() const = 0;
  // The Ref can be asked for, but a script must not wait for this button to appear.
  virtual const Engine::Ref<Engine::Button>& GetBenchmarkButton() const = 0;  // never shown
  virtual const Engine::Ref<Engine::Button>& GetResetButton() const = 0;
};

struct IPlayTestSettingsPanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::SettingsPanel;
  // Counts from 0, so 1 opens the second page. The getters below take no number: each returns its
  // own page, whichever is open.
  virtual void SwitchTab(int tabNumber) = 0;  // 0: the first page
  virtual IPlayTestGameSettingsSubPanel& GetGameSettingsSubPanel() const = 0;
  virtual IPlayTestControlsSettingsSubPanel& GetControlSettingsSubPanel() const = 0;
  virtual IPlayTestGraphicsSettingsSubPanel& GetGraphicsSettingsSubPanel() const = 0;
  virtual IPlayTestNetworkSettingsSubPanel& GeNetworkSettingsSubPanel() const = 0;
};

struct IPlayTestLanguagePanel : IPlayTestPanel {
  static constexpr PanelType TYPE = PanelType::LanguagePanel;
  // A const map has no operator[]. A script uses find, which also shows that a language has no
  // banner, or at, which throws std::out_of_range then.
  virtual const std::map<KitloCore::SystemLanguage, Engine::Ref<LanguageBanner>>& GetLanguageBanners() const = 0;
};

}  // namespace Qel::Quarvo
