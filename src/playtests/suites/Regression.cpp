// Old faults between settings, menus and worlds, which must not come back.
#include "core/RandomManager.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Slider.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/PlanSteps.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Button;
using Engine::Toggle;
using Utils = PlayTestUtils;

class BugsPlayTests final : public PlayTestBase {
 public:
  void DifficultySaveTest() {
    const PlayTestUtils log;
    constexpr int OTHER_THAN_USUAL[] = {0, 2, 3};
    // Value 1 is left out, as a slider left at its usual place would otherwise pass. The draw is
    // an index and not the value: index 1 gives 2.
    const int value = OTHER_THAN_USUAL[Core::RandomManager::Next(3)];
    Utils::StartGame({});
    SetInMenu({}, Paths::DIFFICULTY, value);
    Utils::CreateWorld({}, 2);
    Utils::WaitForWorldLoaded({}, 30);
    // The flag tells settings opened inside a world from those opened in the menu, where false is
    // passed. Reading the slider here shows that the choice made in the menu has reached the
    // world.
    OpenSettings({}, true);
    Assert::AreEqual(float(value), Utils::Find(Paths::DIFFICULTY)->Find<Engine::Slider>()->Value(),
                     "Slider wasn't changed!");
  }

  void LowGraphicEnterWorld() {
    BeginWithLowestGraphics();
    Utils::CreateWorld({}, 2);
    Utils::WaitForWorldLoaded({}, 30);
    Assert::IsTrue(Utils::IsActive(Paths::HUD), "The HUD is not there");
  }

  // The cancel button exists only while the world loads, so it is pressed right after creation,
  // without waiting for the world.
  void CancelWorldAtLowGraphic() {
    BeginWithLowestGraphics();
    Utils::CreateWorld({}, 2);
    Utils::WaitForActiveAndClick<Button>({}, Paths::LOADING_CANCEL, 1, 5);
    WaitForPlayScreen({});
    Assert::IsTrue(Utils::IsActive(Paths::SURVIVAL), "The menu is not there");
  }

  // Fills a stack in a creative world, turns that world to survival through the menu, then uses
  // one rocket there. It shows both that the stack outlives the change and that survival takes one
  // item for each launch.
  void FireworksConsumeTest() {
    constexpr int COUNT = 64;
    ClientPlayerController& builder = EnterNewWorld(0);
    // Frees the first slot for the rockets, since the count at the end is read from slots[0].
    builder.Hotbar()->ClearSlot(0);
    builder.Backpack()->Add(ItemSet::GetItemClone(ItemId::Rocket, 0, COUNT), COUNT, false);
    Utils::Sleep({}, 1);
    LeaveWorld({});

    WaitForPlayScreen({});
    // The world list is opened twice: with true to reach the edit button of the world, later with
    // false to play it.
    OpenWorldList({}, true);
    Assert::IsTrue(Utils::IsActive(Paths::FIRST_WORLD), "Couldn't find banner of World!");
    Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD_EDIT);
    // Choosing this tab is what makes the next visit to the world a survival one, in which items
    // are used up.
    Utils::WaitForActiveAndClick<Toggle>({}, Paths::SURVIVAL_TAB, 1);
    WaitForPlayScreen({});
    OpenWorldList({}, false);
    Assert::IsTrue(Utils::IsActive(Paths::FIRST_WORLD), "Couldn't find banner of World!");
    Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD);
    Utils::WaitForActiveAndClick<Button>({}, Paths::PREVIEW_PLAY);
    Utils::WaitForWorldLoaded({}, 30);

    // The player is fetched again because builder belongs to the visit that ended with LeaveWorld.
    LookAt(CellAhead(Utils::Player()));
    Tap();
    Utils::Sleep({}, 1);
    const std::vector<Engine::ObjectRef> slots = Utils::GetFirstLevelChildren(Paths::HOTBAR_SLOTS);
    Assert::IsFalse(slots.empty(), "Couldn't find Items");
    // One tap must cost exactly one rocket: of 64, the label has to read "63". The comparison is
    // made on text, as the label shows it.
    Assert::AreEqual(std::to_string(COUNT - 1), Engine::FindPart(slots[0], "Count")->Find<Engine::Label>(true)->Text(),
                     "Wrong count!");
  }

  void ShareWorldButtonInDownloadYourWorldSection() {
    // Declared first so that the online service lasts through the whole test, including the wait
    // for the upload.
    const OnlineWorld online(true);
    OpenOwnWorldToShare(5);
    Utils::WaitForActiveAndClick<Button>({}, "ShareWorldFromMenuPanel/Share");
    Assert::IsTrue(Utils::IsActive(Paths::LOADING_SCREEN), "The world is not sent");
    // The loading screen only shows that sending has begun. The request to Complete marks its end,
    // so the test runs on until the service has counted one, for at most 30 seconds.
    const auto isShared = [&] { return online.Service.Count("POST /api/UploadSharedWorld/Complete") > 0; };
    PlaySession::Current().RunUntil(isShared, 30, "the shared world");
  }

  void OpenWorldButtonInDownloadYourWorldSection() {
    const OnlineWorld online(true);
    // No time is spent in the world, unlike the 5 seconds before sharing, so a world just created
    // must be playable from this page too.
    OpenOwnWorldToShare(0);
    Utils::WaitForActiveAndClick<Button>({}, "ShareWorldFromMenuPanel/Play");
    Assert::IsTrue(Utils::IsActive(Paths::LOADING_SCREEN), "The world does not open");
    Utils::WaitForWorldLoaded({}, 30);
  }

  // --- Building plans
  void BlueprintsWindowReOpen() {
    // World kind 2, as in the other test that places plan 0.
    EnterNewWorld(2);
    OpenBlueprintsWindow();
    PlacePlan(0);
    Utils::WaitForActiveAndClick<Button>({}, Paths::PLAN_FINISH, 1);
    SkipShow();
    OpenBlueprintsWindow();
    Utils::Sleep({}, 8);
    Utils::ClickAndSleep<Button>({}, Paths::PLANS_BACK);
    LeaveWorld({});
    Utils::CreateWorld({}, 2);
    Utils::WaitForWorldLoaded({}, 30);
    Assert::IsTrue(Utils::IsActive(Paths::HUD), "The HUD is not there");
  }
  void UnlockBPAfterManualComplete() {
    // The ground is levelled before the plan is placed, so that uneven land does not get in the
    // way of tapping its cells.
    LevelGround(EnterNewWorld(2));
    OpenBlueprintsWindow();
    PlacePlan(0);
    TryManuallyCompleteAllBlueprints();
    // The show must be skipped first, as the check that follows starts from the HUD.
    SkipShow();
    CheckThatThirdIsOpened();
  }
  void BlueprintsUnlockThemselves() {
    EnterNewWorld(0);
    OpenBlueprintsWindow();
    // Index 1 is the second plan, and the check looks at the third: finishing one plan must open
    // the one after it. The finish button is used here in place of tapping each cell.
    PlacePlan(1);
    Utils::WaitForActiveAndClick<Button>({}, Paths::PLAN_FINISH, 1);
    SkipShow();
    CheckThatThirdIsOpened();
  }

  void RenderSegmentationBar() {
    const PlayTestUtils log;
    Utils::StartGame({});
    OpenSettings({}, false);
    Utils::WaitForActiveAndClick<Toggle>({}, Paths::GRAPHICS_TAB, 1);
    const Engine::ObjectRef slider = Utils::Find(Paths::RENDER_DISTANCE);
    // Logged before the assertion, so the reference may still be empty; the name is read only if
    // the slider was found.
    Core::DebugQel::Log("Value is " + (slider ? slider->Name : std::string()));
    Assert::IsTrue(bool(slider), "The range of the view cannot be set");
  }

 private:
  // Leaves a newly created world with its share panel open, ready for either of its buttons. An
  // OnlineWorld must already exist, so callers create it first.
  static void OpenOwnWorldToShare(double secondsOfPlay) {
    EnterNewWorld(0);
    Utils::Sleep({}, secondsOfPlay);
    LeaveWorld({});
    WaitForPlayScreen({});
    Utils::WaitForActiveAndClick<Button>({}, Paths::SHARED_WORLDS);
    Utils::WaitForActiveAndClick<Button>({}, "WorldsBannersPanel/Tabs/Upload", 1);
    // The world just left is taken to be the first entry, which holds as long as the test starts
    // without other worlds.
    Assert::IsTrue(Utils::IsActive(Paths::FIRST_WORLD), "World wasn't found");
    Utils::WaitForActiveAndClick<Button>({}, Paths::FIRST_WORLD);
    Utils::WaitForActiveAndSleep({}, "ShareWorldFromMenuPanel", 5);
  }

  // Stops in the menu with the lowest graphics set, so that each caller creates its world under
  // those settings.
  static void BeginWithLowestGraphics() {
    const PlayTestUtils log;
    Utils::StartGame({});
    SetLowestGraphics({});
  }
};

}  // namespace

Suite RegressionSuite() {
  using S = BugsPlayTests;
  // Only methods listed here are run as tests. The helpers OpenOwnWorldToShare and
  // BeginWithLowestGraphics are left out because they check no outcome of their own.
  return MakeSuite<S>("BugsPlayTests",
                      {{"DifficultySaveTest", &S::DifficultySaveTest},
                       {"LowGraphicEnterWorld", &S::LowGraphicEnterWorld},
                       {"CancelWorldAtLowGraphic", &S::CancelWorldAtLowGraphic},
                       {"FireworksConsumeTest", &S::FireworksConsumeTest},
                       {"ShareWorldButtonInDownloadYourWorldSection", &S::ShareWorldButtonInDownloadYourWorldSection},
                       {"OpenWorldButtonInDownloadYourWorldSection", &S::OpenWorldButtonInDownloadYourWorldSection},
                       {"BlueprintsWindowReOpen", &S::BlueprintsWindowReOpen},
                       {"UnlockBPAfterManualComplete", &S::UnlockBPAfterManualComplete},
                       {"BlueprintsUnlockThemselves", &S::BlueprintsUnlockThemselves},
                       {"RenderSegmentationBar", &S::RenderSegmentationBar}});
}

}  // namespace Qel::Quarvo::PlayTests
