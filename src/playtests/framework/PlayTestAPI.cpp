/*
 * Plays the game through its screens as a person would: it presses buttons on panels, moves a
 * finger and lets frames pass in between. Waiting rests on WaitFrame, which runs the session's
 * frames, so a failure that the session finds can be thrown from nearly any call here. A test
 * usually starts with VantorSetUp, goes on with CreateEnvironment up to the game mode screen, and
 * from there enters a world by PlayCreativeMode or PlaySurvivalMode. EnterCreative and
 * EnterSurvival join the last two steps.
 */
#include "playtests/framework/PlayTestAPI.h"

#include "engine/frame/Time.h"
#include "engine/platform/Screen.h"
#include "helpers/paths/PathHelper.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Finger.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/Routes.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Vec2;
using Engine::Time::Now;
using Utils = PlayTestUtils;

static constexpr double PATIENCE = 60;  // s, for a scene to load

// The height is divided as a whole number first: 720 gives 7 * 20 = 140.
PlayTestAPI::PlayTestAPI()
    : ScreenCenter(float(Engine::Screen::Size().Width) / 2, float(Engine::Screen::Size().Height) / 2),
      ScreenQuadY(0, float(Engine::Screen::Size().Height / 100 * 20)) {}

// --- Before and after a test

void PlayTestAPI::VantorSetUp() {
  // Must come first, so that saves and preferences are cleared while no game is using them.
  CleanUpTestEnvironment();  // ends a game that an earlier suite has left running
  DeleteSaves();
  ClearPlayerPrefs();
  WaitFrame();
}

void PlayTestAPI::VantorTearDown() {
  // Saves and preferences stay as the test left them; the next VantorSetUp clears them.
  CleanUpTestEnvironment();
  WaitFrame();
}

void PlayTestAPI::CleanUpTestEnvironment() { PlaySession::Current().Reset(); }

void PlayTestAPI::ClearPlayerPrefs() {
  Utils::ClearPrefs();
  WaitFrame();
}

void PlayTestAPI::DeleteSaves() {
  Utils::ClearSave(PathHelper::EditorSavePath);
  WaitFrame();
}

// `properties` is a set of bits, and each skip is done only if its bit is set. The wait for the
// services comes before any panel is used. It ends with the game mode panel open, where both ways
// into a world begin.
void PlayTestAPI::CreateEnvironment(int properties) {
  PlaySession::Current().StartGame();
  WaitForMainInitialized();
  ClearPlayerPrefs();
  if (properties & SkipComics)
    UIAPICall<IPlayTestComicsPanel>([](IPlayTestComicsPanel& comics) { comics.ClickSkip(); }, true);
  WaitFrame();
  if (properties & SkipRateUs)
    UIAPICall<IPlayTestRateUsPanel>([](IPlayTestRateUsPanel& question) { question.ClickLater(); }, true);
  WaitForPanel(PanelType::GameModePanel, 3);
}

// --- Screens

void PlayTestAPI::WaitForPanel(PanelType type, double waitTimeout) {
  // The panel is looked up anew in each round, since it may not exist yet, and is checked before
  // the time, so even a limit of 0 looks once. After success one more frame passes before the
  // caller uses the panel.
  const double end = Now() + waitTimeout;
  for (;; WaitFrame()) {
    const Panel* screen = UIManager::Instance().GetPanel(type);
    if (screen && screen->IsOpen()) return WaitFrame();
    if (Now() <= end) continue;
    // Here the panel is either missing or closed, so one of the two checks fails, and its message
    // tells which.
    Assert::IsTrue(screen, "Missing pending UI Panel " + ToString(type));
    Assert::IsTrue(screen->IsOpen(), "Pending UI Panel " + ToString(type) + " not opened");
  }
}

void PlayTestAPI::WaitForPanelReady(PanelType type, double waitTimeout) {
  const double end = Now() + waitTimeout;
  for (;; WaitFrame()) {
    const Panel* screen = UIManager::Instance().GetPanel(type);
    if (screen && screen->IsOpen()) return WaitFrame();
    if (Now() <= end) continue;
    // Only a missing panel fails. One that exists but is still closed ends the wait without an
    // error, so a caller cannot conclude from the return that it is open.
    return Assert::IsTrue(screen, "No internet connection available" + ToString(type));
  }
}

void PlayTestAPI::EnsuresPanelNotExists(PanelType type) {
  const Panel* screen = UIManager::Instance().GetPanel(type);
  // A panel that exists but is closed passes.
  Assert::IsFalse(screen && screen->IsOpen(), ToString(type) + " is open");
}

// Goes back once from the open panel, then once more if the notice of a finished task has come up
// in the two frames after it. Another panel that appears beneath is left open.
void PlayTestAPI::CloseActivePanel() {
  const Panel* active = UIManager::Instance().ActivePanel();
  if (active && active->IsOpen()) UIManager::Instance().RaiseBackClicked();
  WaitFrame();
  WaitFrame();
  active = UIManager::Instance().ActivePanel();  // the notice of a finished task waits until no screen is open
  if (!active || active->Type() != PanelType::QuestCompletedPanel) return;
  UIManager::Instance().RaiseBackClicked();
  WaitFrame();
}

// --- Into a world

void PlayTestAPI::WaitForMainInitialized() {
  // The locator is null until a game has set it up, so it is tested first in each round.
  const auto isThere = [] { return IServiceLocator::Instance && IServiceLocator::Instance->MenuInjected(); };
  Utils::WaitForConditionTrue({}, isThere, PATIENCE);
}

void PlayTestAPI::WaitForGameInitialized() {
  const auto isThere = [] { return IServiceLocator::Instance && IServiceLocator::Instance->GameInjected(); };
  Utils::WaitForConditionTrue({}, isThere, PATIENCE);
}

// Clicks through the menus, waiting for each panel before pressing something on it, then fills in
// the form and creates the world. It needs the game mode panel to be open and returns once the
// world has loaded and 3 s have passed.
void PlayTestAPI::PlayCreativeMode(int64_t seed, LevelDifficulty difficulty, WorldType worldType, bool isLakesEnabled,
                                   bool isVillagesEnabled, bool isAlwaysDay) {
  UIAPICall<IPlayTestGameModePanel>([](IPlayTestGameModePanel& menu) { menu.ClickSinglePlayer(); });
  WaitForPanel(PanelType::SingleplayerModePanel);
  UIAPICall<IPlayTestSinglePlayerModePanel>([](IPlayTestSinglePlayerModePanel& modes) { modes.ClickCreative(); });
  WaitForPanel(PanelType::WorldsBannersPanel);
  UIAPICall<IPlayTestWorldsBannersPanel>([](IPlayTestWorldsBannersPanel& worlds) { worlds.ClickCreate(); });
  WaitForPanel(PanelType::DialogPanel);
  UIAPICall<IPlayTestDialogPanel>([](IPlayTestDialogPanel& notice) { notice.ClickOk(); });
  WaitForPanel(PanelType::WorldSettingsPanel);

  using Form = IPlayTestWorldSettingsPanel;
  // Flat is toggle 1; every other world type falls to toggle 0.
  const int type = worldType == WorldType::Flat ? 1 : 0;
  UIAPICall<Form>([&](Form& form) {
    form.PutSeed(seed);
    form.ToggleDifficulty(int(difficulty));
    form.ToggleWorldType(type);
    form.ToggleLakes(isLakesEnabled);
    form.ToggleVillages(isVillagesEnabled);
    form.ToggleAlwaysDay(isAlwaysDay);
  });
  WaitFrame();
  // Read back a frame later, to show that the form has kept the values. The click comes last in
  // the same call, so no world is created from a form that failed a check.
  UIAPICall<Form>([&](Form& form) {
    Assert::AreEqual(std::to_string(seed), form.SeedString(), "Seed is not set");
    Assert::AreEqual(int(difficulty), form.LevelDifficultyToggle(), "Difficulty is not set");
    Assert::AreEqual(type, form.WorldTypeToggle(), "WorldType is not set");
    Assert::AreEqual(isLakesEnabled, form.LakesToggle(), "Lakes is not set");
    Assert::AreEqual(isVillagesEnabled, form.VillagesToggle(), "Villages is not set");
    Assert::AreEqual(isAlwaysDay, form.AlwaysDayToggle(), "AlwaysDay is not set");
    form.ClickCreate();
  });
  // The game's services come first and the world after them; the wait for the world has a limit of
  // its own.
  WaitForGameInitialized();
  Utils::WaitForWorldLoaded({}, 60);
  WaitForSeconds(3);
}

// Like PlayCreativeMode, but no dialog is confirmed on the way, and only seed and difficulty are
// set and checked. Each is set in a call of its own with a frame after it.
void PlayTestAPI::PlaySurvivalMode(int64_t seed, LevelDifficulty difficulty) {
  UIAPICall<IPlayTestGameModePanel>([](IPlayTestGameModePanel& menu) { menu.ClickSinglePlayer(); });
  WaitForPanel(PanelType::SingleplayerModePanel);
  UIAPICall<IPlayTestSinglePlayerModePanel>([](IPlayTestSinglePlayerModePanel& modes) { modes.ClickSurvival(); });
  WaitForPanel(PanelType::WorldsBannersPanel);
  UIAPICall<IPlayTestWorldsBannersPanel>([](IPlayTestWorldsBannersPanel& worlds) { worlds.ClickCreate(); });
  WaitFrame();

  using Form = IPlayTestWorldSettingsPanel;
  UIAPICall<Form>([&](Form& form) { form.PutSeed(seed); });
  WaitFrame();
  UIAPICall<Form>([&](Form& form) { form.ToggleDifficulty(int(difficulty)); });
  WaitFrame();
  UIAPICall<Form>([&](Form& form) {
    Assert::AreEqual(std::to_string(seed), form.SeedString(), "Seed is not set");
    Assert::AreEqual(int(difficulty), form.LevelDifficultyToggle(), "Difficulty is not set");
    form.ClickCreate();
  });
  WaitForGameInitialized();
  Utils::WaitForWorldLoaded({}, 60);
  WaitForSeconds(3);
}

void PlayTestAPI::EnterCreative(int64_t seed) {
  CreateDefaultEnvironment();
  // Flat, without lakes or villages and with the normal change of day and night, so the seed
  // matters little to what a test finds around it.
  PlayCreativeMode(seed, LevelDifficulty::Normal, WorldType::Flat, false, false, false);
}

void PlayTestAPI::EnterSurvival(int64_t seed) {
  CreateDefaultEnvironment();
  PlaySurvivalMode(seed, LevelDifficulty::Normal);
}

// --- The backpack

void PlayTestAPI::ShowInventory() {
  UIAPICall<IPlayTestHotbarPanel>([](IPlayTestHotbarPanel& hotbar) { hotbar.ClickInventory(); });
  WaitFrame();
  WaitForPanel(PanelType::InventoryPanel, 3);
}

void PlayTestAPI::SwitchInventoryTab(InventoryTab tab) {
  using Inventory = IPlayTestInventoryPanel;
  UIAPICall<Inventory>([&](Inventory& inventory) { inventory.SwitchTab(tab); });
  WaitFrame();
  // Asked a frame after the switch, so the panel has had time to change its tab.
  UIAPICall<Inventory>([&](Inventory& inventory) {
    Assert::IsTrue(inventory.IsTabSelected(tab), "The tab " + ToString(tab) + " has not opened");
  });
}

void PlayTestAPI::SelectInventoryItem(ItemId itemId, uint8_t decorId) {
  UIAPICall<IPlayTestInventoryPanel>([&](IPlayTestInventoryPanel& inventory) {
    // SelectItem tells whether it found the item on the open page, so the right tab must be chosen
    // before.
    Assert::IsTrue(inventory.SelectItem(itemId, decorId), "The open page lacks " + ToString(itemId));
  });
  WaitFrame();
}

void PlayTestAPI::SelectItemFromInventory(InventoryTab tab, ItemId itemId, uint8_t decorId) {
  ShowInventory();
  SwitchInventoryTab(tab);
  WaitFrame();
  // Selects the plain item (decor 0) first and ignores the result, as the page may not have it.
  // The selection after it asks for the wanted decor and must succeed.
  UIAPICall<IPlayTestInventoryPanel>(
      [&](IPlayTestInventoryPanel& inventory) { inventory.SelectItem(itemId, 0); });  // if it is there
  WaitFrame();
  SelectInventoryItem(itemId, decorId);
  WaitFrame();
  CloseActivePanel();
}

void PlayTestAPI::SelectItemInHotBar(int slotNumber) {
  UIAPICall<IPlayTestHotbarPanel>([&](IPlayTestHotbarPanel& hotbar) { hotbar.SelectSlot(slotNumber); });
  WaitFrame();
}

void PlayTestAPI::ClearSurvivalInventory() {
  Utils::Player().Backpack()->Clear(false);
  WaitFrame();
}

void PlayTestAPI::PlaceItemToSurvivalInventory(const ItemPtr& item) {
  Utils::Player().Backpack()->Add(item, item->StackCount(), false);
  WaitFrame();
}

// --- Fingers

void PlayTestAPI::EmulateTap(Vec2 position, double time) {
  // The callback is what makes time pass: each call runs a frame while the finger is down. Its
  // argument is not used.
  Finger::Hold(position, time, [](double&) { WaitFrame(); });
}

void PlayTestAPI::EmulateDrag(Vec2 start, Vec2 end, double gestureTime) {
  Finger::Drag(start, end, gestureTime, [](double&) { WaitFrame(); });
}

void PlayTestAPI::SimulateSwipe(Vec2 delta) const {
  // The drag starts at the centre, so `delta` is the way from there in screen units: (0, 100) ends
  // 100 below or above it, depending on the axis.
  EmulateDrag(ScreenCenter, ScreenCenter + delta, DragDuration);
  WaitFrame();
}

void PlayTestAPI::SimulateDigBlock() const {
  EmulateTap(ScreenCenter, 0.6);
  WaitForSeconds(1);
}

void PlayTestAPI::SimulatePlaceItemFromHand() const {
  SimulateSwipeDown();
  EmulateTap(ScreenCenter);
  SimulateSwipeUp();
  WaitFrame();
}

// Presses the move button, lets frames pass for `duration` seconds of the game's clock and
// releases it. The release must follow, or the player would keep moving in later steps. If a frame
// throws, the test ends before it.
void PlayTestAPI::EmulatePlayerMove(Engine::Vec3 direction, double duration) {
  const double end = Now() + duration;
  UIAPICall<IPlayTestPlayerHUDPanel>([&](IPlayTestPlayerHUDPanel& hud) { hud.ClickMove(direction, true); });
  while (Now() < end) WaitFrame();
  UIAPICall<IPlayTestPlayerHUDPanel>([&](IPlayTestPlayerHUDPanel& hud) { hud.ClickMove(direction, false); });
  WaitFrame();
}

void PlayTestAPI::EmulatePlayerJump() {
  UIAPICall<IPlayTestPlayerHUDPanel>([](IPlayTestPlayerHUDPanel& hud) { hud.ClickJump(); });
  // Gives the jump half a second to play out before the next step.
  WaitForSeconds(0.5);
  WaitFrame();
}

// --- Time

double PlayTestAPI::RealTime() { return Engine::Time::Real(); }

// Starts a routine that ends at the next fixed step and runs frames until it has ended. One call
// can therefore take more than one frame, if no fixed step falls into the first.
void PlayTestAPI::WaitFrame() {
  const auto waitForEndOfFrame = []() -> Engine::Routine { co_await Engine::NextFixedStep(); };
  PlaySession& session = PlaySession::Current();
  const Engine::RunRef step = session.App().Routines().Start(waitForEndOfFrame());
  while (step.IsRunning()) session.RunFrame();
}

// Waits at least this long and overshoots by up to one WaitFrame, because the clock is read only
// between them. With 0 it returns without running a frame.
void PlayTestAPI::WaitForSeconds(double seconds) {
  const double end = Now() + seconds;
  while (Now() < end) WaitFrame();
}

}  // namespace Qel::Quarvo::PlayTests
