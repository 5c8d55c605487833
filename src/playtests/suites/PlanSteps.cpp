/*
 * Drives the building-plan UI and the marked cells of a placed plan by simulated player input. The
 * window is reached from the HUD, a plan is pressed by its place in the list, and placing it leads
 * into the world. From there the marks can be worked off by flying above each one, looking at it
 * and tapping, until the shared list of active entities is empty. PlacePlan needs the window to be
 * open already, while CheckThatThirdIsOpened opens it itself.
 */
#include "playtests/suites/PlanSteps.h"

#include "blueprints/guides/BlueprintEntity.h"
#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "input/body/PlayerMob.h"
#include "player/ClientPlayerController.h"
#include "player/life/PlayerTeleportationController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/WorldSteps.h"
#include "ui/framework/PlayTests.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Button;
using Utils = PlayTestUtils;

// Flies above a cell: walls grow upwards, so nothing is in the way there.
void HoverOver(Vector3i cell) {
  ClientPlayerController& player = Utils::Player();
  player.PlayerMob()->EnableFly(true);
  // The player hangs 1.5 above the cell and one back along z, so cell (4, 10, 7) gives (4, 11.5,
  // 6). The view then meets the cell at a slant instead of straight down.
  player.Teleportation()->TeleportTo(Engine::Vec3(cell.x, cell.y, cell.z) + Engine::Vec3(0, 1.5f, -1), true);
  Utils::Sleep({}, 0.1);
}

}  // namespace

void OpenBlueprintsWindow() {
  GoToHud({});
  auto& hud = dynamic_cast<IPlayTestPlayerHUDPanel&>(*UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel));
  hud.ToggleRightPanel(true);
  hud.ClickBlueprints();
  Utils::WaitForActive({}, Paths::PLANS, 10);
  auto& browser =
      dynamic_cast<IPlayTestBlueprintsPanel&>(*UIManager::Instance().GetPanel(PanelType::BlueprintsBannersPanel));
  Utils::WaitForConditionTrue({}, [&] { return browser.IsTabsReady(); });
  browser.ClickTab(0);  // the plans of the game
  Utils::Sleep({}, 1);
}

void PressPlan(int index) {
  const std::vector<Engine::ObjectRef> banners = Utils::GetFirstLevelChildren(Paths::PLAN_LIST);
  // The index counts from 0, so with three banners 2 passes and 3 fails here, before the list is
  // read out of bounds.
  Assert::IsTrue(int(banners.size()) > index, "Couldn't find banner of Blueprint!");
  Utils::Click<Button>(Engine::FindPart(banners[size_t(index)], "Card"));
}

void PlacePlan(int index) {
  PressPlan(index);
  Utils::WaitForActiveAndClick<Button>({}, Paths::PLAN_GO, 1);
  Utils::WaitForActiveAndClick<Button>({}, Paths::PLAN_PLACE, 1);
}

void TryManuallyCompleteAllBlueprints() {
  // Held by reference, because the loop ends only when this list is seen to become empty.
  const auto& marks = BlueprintEntity::ActiveEntities();
  // Emptiness is tested first, since front() must not be called on an empty list.
  const auto next = [&] { return marks.empty() || marks.front()->HasSelection(); };
  for (int taps = 0; !marks.empty(); ++taps) {
    // Bounds the loop: if taps stop making progress, the test fails after 1000 of them instead of
    // running on.
    Assert::IsTrue(taps < 1000, "The building is never finished");
    Utils::WaitForConditionTrue({}, next);
    // The wait also ends when the last mark disappears, and then there is no front() to read.
    if (marks.empty()) return;
    const Vector3i cell = marks.front()->WorldSelectionPos();
    HoverOver(cell);
    LookAt(cell);
    Tap();
    Utils::Sleep({}, 0.1);
  }
}

void SkipShow() { Utils::WaitForActiveAndClick<Button>({}, Paths::SHOW_SKIP, 1, 10); }

void CheckThatThirdIsOpened() {
  OpenBlueprintsWindow();
  const Engine::ObjectRef third = Utils::GetObjectByIndexInParent(Paths::PLAN_LIST, 2);
  Assert::IsFalse(Engine::FindPart(third, "DownloadImage")->IsActiveInTree(), "Wrong!!!!!");
}

}  // namespace Qel::Quarvo::PlayTests
