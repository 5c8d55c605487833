// A flyer that is steered from afar: set down, flown until it is out of reach, left to itself.
#include "entities/vehicles/QuadCopter.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Preview = IPlayTestQuadCopterPreviewPanel;
constexpr PanelType PREVIEW = PanelType::QuadCopterPreviewPanel;

class QuadCopterPlayTests final : public PlayTestAPI {
 public:
  // Only the way in and out is tested: after the exit button one frame is allowed to pass before
  // the preview must be gone.
  void PlaceInCreative() {
    PlaceInNewWorld(true);
    Press(&Preview::ClickExitCopter);
    WaitFrame();
    EnsuresPanelNotExists(PREVIEW);
  }

  void StayInCreative() { FlyAndStay(true); }
  void StayInSurvival() { FlyAndStay(false); }
  void RunOutInCreative() { RunOut(true); }
  void RunOutInSurvival() { RunOut(false); }
  void AutopilotInCreative() { FlyAlone(true, 666); }
  void AutopilotInSurvival() { FlyAlone(false, -1); }

 private:
  static constexpr double FLIGHT = 10;  // s

  // Dereferences the active copter, so it may be called only while one has been set down.
  static Engine::Vec3 Place() { return Services().QuadCoptersManager()->GetActiveCopter()->Position(); }

  // Takes the button as a pointer to a const method of the preview panel, and UIAPICall supplies
  // the panel on which it is called. Tests can thus name a button without fetching the panel.
  void Press(void (Preview::*button)() const) {
    UIAPICall<Preview>([&](Preview& preview) { (preview.*button)(); });
  }

  // Common start of all tests: enters a world, gets the copter into the hand, places it and waits
  // for its preview. Creative takes the item straight from the inventory; survival has to be given
  // one first and needs level ground.
  void PlaceInNewWorld(bool isCreative, int64_t seed = 666) {
    if (isCreative) {
      EnterCreative(seed);
      SelectItemFromInventory(InventoryTab::Others, ItemId::QuadCopter);
    } else {
      EnterSurvival(seed);
      LevelGround(PlayTestUtils::Player());
      // Emptied first, so that the copter is the only item put there when it is selected below.
      ClearSurvivalInventory();
      PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::QuadCopter, 0));
      SelectItemFromInventory(InventoryTab::Items, ItemId::QuadCopter);
      // CloseActivePanel names no panel, so the quest panel has to be up before it is called.
      WaitForPanel(PanelType::QuestCompletedPanel, 3);  // the first task is to open the backpack
      CloseActivePanel();
    }
    SimulatePlaceItemFromHand();
    WaitForPanel(PREVIEW, 3);
    SimulateSwipeDown();
  }

  // Flies backwards for FLIGHT seconds and expects the copter to have stopped near its permitted
  // radius, with the preview still open. The distance is measured from the player and may differ
  // by a tenth: for a radius of 50 it must lie between 45 and 55.
  void FlyAndStay(bool isCreative) {
    PlaceInNewWorld(isCreative);
    EmulatePlayerMove(Directions::BACK, FLIGHT);
    WaitForPanel(PREVIEW, 3);
    const float way = Engine::Length(Place() - PlayTestUtils::Player().TrPosition());
    const float radius = Services().QuadCoptersManager()->FlyRadius();
    Assert::IsTrue(way > radius * 0.9f && way < radius * 1.1f,
                   "It has flown " + std::to_string(way) + " of " + std::to_string(radius) + " blocks");
  }

  // Begins with the same flight as FlyAndStay, but then uses the switch and moves back for 2
  // seconds more. The swipe up comes before that second move, as the opposite of the swipe down
  // that ended the placing. The preview must then have closed by itself, since no exit button is
  // pressed.
  void RunOut(bool isCreative) {
    PlaceInNewWorld(isCreative);
    EmulatePlayerMove(Directions::BACK, FLIGHT);
    Press(&Preview::ClickSwitch);
    SimulateSwipeUp();
    EmulatePlayerMove(Directions::BACK, 2);
    EnsuresPanelNotExists(PREVIEW);
  }

  // No movement is emulated after the autopilot is pressed, so a gain in height must come from the
  // copter itself.
  void FlyAlone(bool isCreative, int64_t seed) {
    PlaceInNewWorld(isCreative, seed);
    Press(&Preview::ClickSwitch);
    Press(&Preview::ClickAutoPilot);
    // Taken before the wait as the base for the comparison: from a height of 12, the copter must
    // be above 17 after FLIGHT seconds.
    const float height = Place().y;
    WaitForSeconds(FLIGHT);
    WaitForPanel(PREVIEW, 3);
    Assert::IsTrue(Place().y > height + 5, "It does not climb by itself");
  }
};

}  // namespace

Suite QuadCopterSuite() {
  using S = QuadCopterPlayTests;
  // Shared by all entries below. The registered names differ from the method names, so a test has
  // to be looked up by its string.
  constexpr TestTraits T{.IsMarked = true};
  return MakeSuite<S>("QuadCopterPlayTests", {{"TestPlaceCopterInCreavive", &S::PlaceInCreative, T},
                                              {"TestFlyByCopterToMaxDistanceAndStayInCreative", &S::StayInCreative, T},
                                              {"TestRunOutOfCopterToMaxDistanceInCreative", &S::RunOutInCreative, T},
                                              {"TestAutopilotInCreative", &S::AutopilotInCreative, T},
                                              {"TestFlyByCopterToMaxDistanceAndStayInSurvival", &S::StayInSurvival, T},
                                              {"TestRunOutOfCopterToMaxDistanceInSurvival", &S::RunOutInSurvival, T},
                                              {"TestAutopilotInSurvival", &S::AutopilotInSurvival, T}});
}

}  // namespace Qel::Quarvo::PlayTests
