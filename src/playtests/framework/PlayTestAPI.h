// The base of the suites that drive screens by what these offer for it (ui/framework/PlayTests.h) instead of by paths.
// Every test starts the whole game on an empty profile, and nothing of it is left afterwards. Main thread.
#pragma once

#include <functional>
#include <string>

#include "engine/base/Vec.h"
#include "items/Item.h"
#include "kitlo/enums/WorldTypes.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTest.h"
#include "playtests/framework/PlayTestUtils.h"
#include "ui/framework/PlayTests.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo::PlayTests {

// The directions of the buttons that walk, as the HUD names them.
namespace Directions {
inline constexpr Engine::Vec3 FORWARD(0, 0, 1), BACK(0, 0, -1), LEFT(-1, 0, 0), RIGHT(1, 0, 0);
}

class PlayTestAPI : public PlayTest {
 public:
  void SetUp() override { VantorSetUp(); }
  void TearDown() override { VantorTearDown(); }
  void VantorSetUp();
  void VantorTearDown();

 protected:
  enum CreateEnvironmentProperties { None = 0, SkipComics = 1, SkipRateUs = 2 };

  PlayTestAPI();

  // --- Screens. T is what the screen offers, or its class.
  template <class T>
  void UIAPICall(PanelType type, const std::function<void(T&)>& action, bool skipAsserts = false) const {
    if (T* screen = FindScreen<T>(type, skipAsserts, true)) action(*screen);
  }
  template <class T>
  void UIAPICall(const std::function<void(T&)>& action, bool skipAsserts = false) const {
    UIAPICall<T>(T::TYPE, action, skipAsserts);
  }
  template <class T, class R>
  R Ask(R (T::*question)() const) const {
    return (FindScreen<T>(T::TYPE, false, true)->*question)();
  }
  // Calls `act` until it returns true, but at least so long on the machine's clock.
  template <class T>
  void WaitAPICallUntil(const std::function<bool(T&)>& act, bool skipAsserts = false, double waitTime = 5) const {
    T* screen = FindScreen<T>(T::TYPE, skipAsserts, false);
    const double start = RealTime();
    while (screen && !(act(*screen) && RealTime() - start >= waitTime)) WaitFrame();
  }
  static void WaitForPanel(PanelType type, double waitTimeout = 3);
  static void WaitForPanelReady(PanelType type, double waitTimeout = 5);  // open; after the time-out it need only exist
  static void EnsuresPanelNotExists(PanelType type);
  static void CloseActivePanel();

  // --- A clean start
  static void CleanUpTestEnvironment();
  static void ClearPlayerPrefs();
  static void DeleteSaves();

  // --- Into a world
  static void WaitForMainInitialized();
  static void WaitForGameInitialized();
  void CreateDefaultEnvironment() { CreateEnvironment(SkipComics | SkipRateUs); }
  void CreateEnvironment(int properties);
  void PlayCreativeMode(int64_t seed = -1, LevelDifficulty difficulty = LevelDifficulty::Normal,
                        WorldType worldType = WorldType::Endless, bool isLakesEnabled = false,
                        bool isVillagesEnabled = false, bool isAlwaysDay = false);
  void PlaySurvivalMode(int64_t seed = -1, LevelDifficulty difficulty = LevelDifficulty::Normal);
  void EnterCreative(int64_t seed = 666);  // starts the game and makes a new flat world
  void EnterSurvival(int64_t seed = -1);   // starts the game and makes a new world as players get it

  // --- The backpack
  void ShowInventory();
  void SwitchInventoryTab(InventoryTab tab);
  void SelectInventoryItem(ItemId itemId, uint8_t decorId);
  void SelectItemFromInventory(InventoryTab tab, ItemId itemId, uint8_t decorId = 0);
  void SelectItemInHotBar(int slotNumber);
  static void ClearSurvivalInventory();
  static void PlaceItemToSurvivalInventory(const ItemPtr& item);  // puts as many pieces into it as the item counts

  // --- Fingers
  void SimulateSwipeUp() const { SimulateSwipe(ScreenQuadY); }
  void SimulateSwipeDown() const { SimulateSwipe(-ScreenQuadY); }
  void SimulateSwipe(Engine::Vec2 delta) const;
  void SimulateDigBlock() const;
  void SimulatePlaceItemFromHand() const;
  void EmulatePlayerMove(Engine::Vec3 direction, double duration);  // `direction`: one of Directions
  void EmulatePlayerJump();

  // --- Time
  static void WaitFrame();  // waits until the next fixed step has passed
  static void WaitForSeconds(double seconds);

  const Engine::Vec2 ScreenCenter, ScreenQuadY;  // pixels; a fifth of the height
  static constexpr double DragDuration = 0.5;    // s

 private:
  template <class T>
  T* FindScreen(PanelType type, bool skipAsserts, bool mustBeOpen) const {
    const std::string name = ToString(type);
    Panel* screen = UIManager::Instance().GetPanel(type);
    T* known = dynamic_cast<T*>(screen);
    if (skipAsserts) return known;
    Assert::IsTrue(screen, "Missing panel " + name + " for UIAPICall");
    if (mustBeOpen) Assert::IsTrue(screen->IsOpen(), "Panel" + name + " is not opened for UIAPICall");
    Assert::IsTrue(known, "Panel" + name + " is not implement UIAPICall interfaces");
    return known;
  }
  static void EmulateTap(Engine::Vec2 position, double time = 0.05);
  static void EmulateDrag(Engine::Vec2 start, Engine::Vec2 end, double gestureTime);
  static double RealTime();
};

}  // namespace Qel::Quarvo::PlayTests
