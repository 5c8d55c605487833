/*
 * Walks the game's menus and its HUD for the tests by pressing buttons and waiting for what should
 * appear next. WaitForPlayScreen and GoToHud are the two that find their own way: they look at the
 * active panel again and again and press one step towards their goal each time. The other routes
 * either call one of these first or rely on the caller to have reached the right screen. On the
 * way down each function hands on its context through UpdateContext, which adds the place of the
 * call.
 */
#include "playtests/framework/Routes.h"

#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestUtils.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/SingleplayerModePanel.h"
#include "ui/menu/WorldsBannersPanel.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Button;
using Utils = PlayTestUtils;

// The condition acts as well as tests: each call presses at most one thing and returns false, and
// a later call looks at where that led. From GameModePanel, one call presses Singleplayer, and a
// later one finds SingleplayerModePanel and ends the wait.
void WaitForPlayScreen(PlayTestContext context) {
  constexpr double PATIENCE = 30;
  const auto isThere = [] {
    // UIManager is not asked for its panel before the locator exists and the menu is injected.
    if (!IServiceLocator::Instance || !IServiceLocator::Instance->MenuInjected()) return false;
    const Panel* screen = UIManager::Instance().ActivePanel();
    if (!screen) return false;
    switch (screen->Type()) {
      case PanelType::SingleplayerModePanel:
        return true;
      case PanelType::GameModePanel:
        Utils::Click<Button>(Paths::SINGLEPLAYER);
        return false;
      case PanelType::ComicsPanel:
        Utils::Click<Button>(Paths::COMICS_SKIP);
        return false;
      default:  // a screen that was left open, or that the game has opened
        UIManager::Instance().RaiseBackClicked();
        return false;
    }
  };
  Utils::WaitForConditionTrue(Utils::UpdateContext(context), isThere, PATIENCE);
  Utils::Sleep(Utils::UpdateContext(context), 0.5);
}

// SingleplayerModePanel must be the active panel already; with any other one the cast to a
// reference throws std::bad_cast. WaitForPlayScreen gets there.
void OpenWorldList(PlayTestContext context, bool isCreative) {
  auto& screen = dynamic_cast<SingleplayerModePanel&>(*UIManager::Instance().ActivePanel());
  isCreative ? screen.ClickCreative() : screen.ClickSurvival();
  Utils::WaitForActive(Utils::UpdateContext(context), Paths::WORLDS);
}

// The list has to be active before the second cast, which OpenWorldList sees to by its wait. A
// creative world has a dialog to confirm before the form shows; for survival no dialog is awaited.
void OpenNewSettings(PlayTestContext context, bool isCreative) {
  OpenWorldList(Utils::UpdateContext(context), isCreative);
  dynamic_cast<WorldsBannersPanel&>(*UIManager::Instance().ActivePanel()).ClickCreate();
  if (isCreative) Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::DIALOG_OK);
  Utils::WaitForActive(Utils::UpdateContext(context), Paths::WORLD_SETTINGS);
}

// Returns without waiting for the world to load, so the caller does that.
void QuickStart(PlayTestContext context, bool isCreative) {
  Utils::ClickAndSleep<Button>(Utils::UpdateContext(context), isCreative ? Paths::CREATIVE : Paths::SURVIVAL, 0.5);
  // With no list on the screen after half a second, the press is taken to have led straight into a
  // world, and there is no card to press.
  if (!Utils::IsActive(Paths::WORLDS)) return;
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::FIRST_WORLD);
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::PREVIEW_PLAY);
}

// --- Games with others

void OpenMultiplayer(PlayTestContext context) {
  // The Multiplayer button belongs to GameModePanel, one step back from the screen this wait ends
  // on.
  WaitForPlayScreen(Utils::UpdateContext(context));
  UIManager::Instance().RaiseBackClicked();
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::MULTIPLAYER, 0.5);
}

// Looks once and does not wait, so callers let some frames pass first for the panel to appear.
// Where the game does not ask, the call does nothing, which allows it after any step that might
// bring up the question.
void TellAge(PlayTestContext context) {
  if (!Utils::IsActive("SetAgePanel")) return;
  Utils::SetValue<Engine::Slider>("SetAgePanel/Age", 30);
  Utils::ClickAndSleep<Button>(Utils::UpdateContext(context), "SetAgePanel/Ok", 0.5);
}

void JoinFriendsWorld(PlayTestContext context, const std::string& address) {
  OpenMultiplayer(Utils::UpdateContext(context));
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), "MultiplayerModePanel/Friends", 0.5);
  constexpr const char* JOIN = "FriendWorldsPanel/Worlds/Content/FriendWorldBanner(Clone)/Join";
  // Without an address, a banner has to turn up in the list first, for which there are 20 s. With
  // one, the list is not needed: the address goes into the field and JoinAddress is pressed
  // instead of the banner's Join.
  if (address.empty())
    Utils::WaitForActive(Utils::UpdateContext(context), JOIN, 20);
  else
    Utils::SetValue<Engine::InputField>("FriendWorldsPanel/Address", address);
  Utils::ClickAndSleep<Button>(Utils::UpdateContext(context), address.empty() ? JOIN : "FriendWorldsPanel/JoinAddress",
                               0.5);
  TellAge(Utils::UpdateContext(context));
  // The outfit screen is passed only if it is showing; otherwise the route goes straight on to the
  // wait for the world.
  if (Utils::IsActive("SkinsPanel/Continue"))
    Utils::ClickAndSleep<Button>(Utils::UpdateContext(context), "SkinsPanel/Continue", 0.5);
  Utils::WaitForWorldLoaded(Utils::UpdateContext(context), 30);
}

void PressTogether(PlayTestContext context) {
  GoToHud(Utils::UpdateContext(context));
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::HUD_MENU, 0.25);
  Utils::WaitForActive(Utils::UpdateContext(context), "GameMenuPanel/Together");
  // Press flips the toggle, so the same route opens the world or closes it, depending on how it
  // stood. SetToggle could only switch it on.
  Utils::Find("GameMenuPanel/Together")->Find<Engine::Toggle>()->Press();
  Utils::Sleep(Utils::UpdateContext(context), 0.5);
  TellAge(Utils::UpdateContext(context));
  GoToHud(Utils::UpdateContext(context));
}

// Unlike WaitForPlayScreen, this presses no way through the menu. It reads the locator without a
// test for null, so the game must have been started before.
void StayInMenu(PlayTestContext context) {
  constexpr double PATIENCE = 60, REST = 2, A_MOMENT = 0.2;  // the button to give up comes after a rest
  Utils::WaitForConditionTrue(
      Utils::UpdateContext(context), [] { return IServiceLocator::Instance->MenuInjected(); }, PATIENCE);
  Utils::Sleep(Utils::UpdateContext(context), REST);
  LoadingScreenPanel& screen = UIManager::Instance().LoadingScreenPanel;
  // The loading screen is cancelled only while it stands for a reconnect; any other kind of
  // loading is left to run.
  if (screen.Cancelling() == CancelStrategy::Peer2PeerReconnect) screen.Cancel();
  Utils::Sleep(Utils::UpdateContext(context), A_MOMENT);
}

// Ends before the world is entered; EnterWithName goes on from the outfit screen.
void VisitWorld(PlayTestContext context, int index) {
  constexpr double PATIENCE = 30;  // s; the pictures of its maps are drawn first
  OpenMultiplayer(Utils::UpdateContext(context));
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), "MultiplayerModePanel/Worlds");
  Utils::WaitForActive(Utils::UpdateContext(context), Paths::FIRST_WORLD, PATIENCE);
  const Engine::ObjectRef banner = Utils::GetObjectByIndexInParent("WorldsBannersPanel/Content", index);
  // The card is looked up inside the chosen banner, because the path FIRST_WORLD does not depend
  // on the index.
  Utils::ClickAndSleep<Button>(Utils::UpdateContext(context), Engine::FindPart(banner, "Card"), 1);
  Utils::ClickAndSleep<Button>(Utils::UpdateContext(context), Paths::PREVIEW_PLAY, 1);
  TellAge(Utils::UpdateContext(context));
}

// The name field is awaited but not filled in: Continue is pressed with whatever name stands
// there.
void EnterWithName(PlayTestContext context) {
  Utils::WaitForActive(Utils::UpdateContext(context), "SkinsPanel/NickName");
  Utils::ClickAndSleep<Button>(Utils::UpdateContext(context), "SkinsPanel/Continue", 0.5);
  Utils::WaitForWorldLoaded(Utils::UpdateContext(context));
}

// --- Settings

void OpenSettings(PlayTestContext context, bool inWorld) {
  if (inWorld) {
    GoToHud(Utils::UpdateContext(context));
    Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::HUD_MENU, 0.25);
    Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::GAME_MENU_OPTIONS);
  } else {
    WaitForPlayScreen(Utils::UpdateContext(context));
    Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::MENU_SETTINGS);
  }
  Utils::WaitForActiveAndSleep(Utils::UpdateContext(context), Paths::SETTINGS);
}

// Both routes press back until their panel is active, so it does not matter how many screens lie
// over it.
void CloseSettings(PlayTestContext context, bool inWorld) {
  inWorld ? GoToHud(Utils::UpdateContext(context)) : WaitForPlayScreen(Utils::UpdateContext(context));
}

static void Set(PlayTestContext context, std::string_view slider, int value, bool inWorld) {
  OpenSettings(Utils::UpdateContext(context), inWorld);
  // A slider counts as active only if its parents are, too. One on a hidden tab therefore looks
  // absent, and the graphics tab is opened to bring it up.
  if (!Utils::IsActive(slider)) Utils::WaitForActiveAndSetToggle(Utils::UpdateContext(context), Paths::GRAPHICS_TAB);
  Utils::WaitForActiveAndSetValue<Engine::Slider>(Utils::UpdateContext(context), slider, value, 0.5);
  CloseSettings(Utils::UpdateContext(context), inWorld);
}
void SetInMenu(PlayTestContext context, std::string_view slider, int value) { Set(context, slider, value, false); }
void SetInWorld(PlayTestContext context, std::string_view slider, int value) { Set(context, slider, value, true); }

// Moving the slider to 0 is not enough for a pass: the stored setting is read back and must be
// Low, once the settings are closed again.
void SetLowestGraphics(PlayTestContext context) {
  SetInMenu(Utils::UpdateContext(context), Paths::PERFORMANCE, 0);
  Assert::AreEqual(int(DevicePerformance::Low), int(IServiceLocator::Instance->GameSettings()->Performance()),
                   "The graphics stay as they were");
}

// --- Outfits

void OpenSkins(PlayTestContext context) {
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), "SingleplayerModePanel/Skins");
  // The 5 and true are the defaults, written out only to reach the last argument, a rest of 1 s in
  // place of 0.25 s.
  Utils::WaitForActiveAndSleep(Utils::UpdateContext(context), "SkinsPanel", 5, true, 1);
}
// The way back is the default case of WaitForPlayScreen, which presses back on the outfit screen.
void ChooseGirl(PlayTestContext context) {
  OpenSkins(Utils::UpdateContext(context));
  Utils::ClickAndSleep<Engine::Toggle>(Utils::UpdateContext(context), "SkinsPanel/Girl", 1);
  WaitForPlayScreen(Utils::UpdateContext(context));
}

// --- In a world

void GoToHud(PlayTestContext context) {
  // Works like the condition in WaitForPlayScreen, one press a call. A completed quest is left by
  // its Collect button; in all other cases, also with no active panel, back is pressed.
  const auto isThere = [] {
    const Panel* screen = UIManager::Instance().ActivePanel();
    if (screen && screen->Type() == PanelType::PlayerHUDPanel) return true;
    if (Utils::IsActive(Paths::QUEST_COLLECT))
      Utils::Click<Button>(Paths::QUEST_COLLECT);
    else
      UIManager::Instance().RaiseBackClicked();
    return false;
  };
  Utils::WaitForConditionTrue(Utils::UpdateContext(context), isThere, 10);
}

// Ends as soon as the menu is injected again, on whatever screen that is. A test that needs the
// survival and creative screen calls WaitForPlayScreen next.
void LeaveWorld(PlayTestContext context) {
  GoToHud(Utils::UpdateContext(context));
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::HUD_MENU, 0.25);
  Utils::WaitForActiveAndClick<Button>(Utils::UpdateContext(context), Paths::GAME_MENU_QUIT);
  const auto hasLeft = [] { return IServiceLocator::Instance->MenuInjected(); };
  Utils::WaitForConditionTrue(Utils::UpdateContext(context), hasLeft, 60);
}

}  // namespace Qel::Quarvo::PlayTests
