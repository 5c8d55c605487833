// The screens of building plans: browsing, placing, making one.
#include "engine/base/Vec.h"
#include "playtests/framework/OnlineWorld.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Vec3;
using PlanBrowser = IPlayTestBlueprintsPanel;
using PlanPreview = IPlayTestBlueprintPreviewPanel;
using Placing = IPlayTestPlaceBluePrintsPanel;
using Making = IPlayTestMakeBlueprintPanel;

// The directions of the arrows on these screens: x to the right, y on, z up.
constexpr Vec3 WAYS[] = {{0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {-1, 0, 0}, {1, 0, 1}, {1, 0, -1}};
// The first six of WAYS, along the axes alone; the slanted ones are for moving, not for resizing.
constexpr Vec3 SIZES[] = {{0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {-1, 0, 0}};

// Every test starts at the browser through Open and goes on from panel to panel. The helpers build
// on each other: GoToPlace begins with OpenFirst, and SeeBuilding ends with Close. Buttons are
// pressed through calls to the panels, with a frame or a wait between them so that the next screen
// can appear.
class PlayTestsBluePrintsPanels final : public PlayTestAPI {
 public:
  // Drops the online world before the base sets up. Doing it here and not at the end of the test
  // that makes it means that it goes even if that test stopped halfway.
  void SetUp() override {
    _online.reset();
    PlayTestAPI::SetUp();
  }

  void ClickAllTabs() {
    Open(&PlanBrowser::IsTabsReady);
    // Asked only after the tabs are ready, and once, as the bound of the loop.
    const int count = Ask<PlanBrowser>(&PlanBrowser::TabsCount);
    for (int i = 0; i < count; ++i) {
      UIAPICall<PlanBrowser>([i](PlanBrowser& browser) { browser.ClickTab(i); });
      WaitFrame();
    }
    Close();
  }

  void SearchForBlueprint() {
    // The search needs the content of local tab 1, not just the row of tabs, so it waits for that
    // tab.
    Open([](PlanBrowser& browser) { return browser.IsLocalTabReady(1); });
    UIAPICall<PlanBrowser>([](PlanBrowser& browser) { browser.SearchForBluePrint("Blueprint"); });
    PlayTestUtils::WaitForActive({}, "BlueprintsBannersPanel/Nothing");  // no plan of the game is called so
    Close();
  }

  void CheckPreviewBlueprintWidow() {
    Open(&PlanBrowser::IsTabsReady);
    OpenFirst();
    WaitForSeconds(1);
    // The plus turns each lambda into a plain function pointer. Without it every lambda would have
    // a type of its own, and they could not stand in one list.
    for (void (*use)(PlanPreview&) :
         {+[](PlanPreview& p) { p.UseHorizontalSlider(5); }, +[](PlanPreview& p) { p.UseHorizontalSlider(10); },
          +[](PlanPreview& p) { p.UseVerticalSlider(-5); }, +[](PlanPreview& p) { p.UseVerticalSlider(5); },
          +[](PlanPreview& p) { p.UseShowEdgesSlider(1); }, +[](PlanPreview& p) { p.UseShowEdgesSlider(0); },
          +[](PlanPreview& p) { p.ClickScreenShot(); }}) {
      UIAPICall<PlanPreview>(use);
      WaitFrame();
    }
    // A click beside the preview must close it. The browser is closed afterwards by Close.
    UIAPICall<PlanPreview>([](PlanPreview& preview) { preview.ClickBackGround(); });
    EnsuresPanelNotExists(PanelType::BlueprintPreviewPanel);
    Close();
  }

  void BuildBluePrintAccept() {
    Open(&PlanBrowser::IsTabsReady);
    GoToPlace();
    UIAPICall<Placing>([](Placing& placing) { placing.ClickAccept(); });
    WaitForSeconds(1);
    // An accepted plan shows its progress on the main screen, and buying there completes it. The
    // instant way has no such step and goes straight to SeeBuilding.
    UIAPICall<IPlayTestPlayerHUDPanel>([](IPlayTestPlayerHUDPanel& hud) { hud.BlueprintsProgress().ClickBuy(); });
    SeeBuilding();
  }

  void BuildBluePrintInstant() {
    Open(&PlanBrowser::IsTabsReady);
    GoToPlace();
    // The first six ways cancel out in pairs. The slanted two, (1, 0, 1) and (1, 0, -1), add up to
    // (2, 0, 0), so the plan ends two steps to the right if each step is equally long.
    for (const Vec3 way : WAYS) Hold<Placing>(&Placing::MoveBluePrint, way);
    UIAPICall<Placing>([](Placing& placing) { placing.ClickRotate(); });
    WaitFrame();
    UIAPICall<Placing>([](Placing& placing) { placing.ClickInstantPlace(); });
    SeeBuilding();
  }

  void CreateBlueprint() {
    Open([](PlanBrowser& browser) { return browser.IsLocalTabReady(0); });
    UIAPICall<PlanBrowser>([](PlanBrowser& browser) { browser.CreateBluePrint(); });
    WaitForSeconds(1);
    WaitForPanel(PanelType::MakeBlueprintPanel);
    for (const Vec3 way : WAYS) Hold<Making>(&Making::MoveBluePrint, way);
    // Every growth is followed by a shrink along the same axis, or the other way round, so each
    // arrow is tried while the steps cancel out.
    for (const Vec3 size : SIZES) Hold<Making>(&Making::RecizeBlueprint, size);
    // One more step, downwards, after the size is settled.
    Hold<Making>(&Making::MoveBluePrint, {0, 0, -1});
    UIAPICall<Making>([](Making& making) { making.ClickAccept(); });
    WaitForPanel(PanelType::SetBlueprintNamePanel);
    WaitFrame();
    using Naming = IPlayTestSetBlueprintNamePanel;
    UIAPICall<Naming>([](Naming& naming) { naming.ClickAcceptScreenshot(); });
    WaitFrame();
    UIAPICall<Naming>([](Naming& naming) { naming.ClickSocialSharing(); });
    WaitForSeconds(1);
    WaitForPanel(PanelType::SocialSharingPanel);
    UIAPICall<IPlayTestSocialSharingPanel>([](IPlayTestSocialSharingPanel& sharing) { sharing.ClickShare(); });
    // Takes away the sharing panel, so that the naming panel can be used again.
    CloseActivePanel();
    // The name has to be entered before it is accepted, as accepting ends the naming.
    UIAPICall<Naming>([](Naming& naming) {
      naming.ChangeBluePrintName("New Blueprint");
      naming.ClickAcceptName();
    });
    Close();
  }

  void CheckCoinsInBlueprintPreview() {
    // Made before the first screen opens and kept in a member, so that it outlives this method and
    // stays until the next SetUp or the end of the object.
    _online.emplace();
    Open(&PlanBrowser::IsTabsReady);
    OpenFirst();
    // The offer of coins may become ready later than the preview itself, so this asks again until
    // it is.
    WaitAPICallUntil<PlanPreview>([](PlanPreview& preview) { return preview.FreeCoins().IsReady(); });
    UIAPICall<PlanPreview>([](PlanPreview& preview) { preview.FreeCoins().ClickFretCoins(); });
    WaitForSeconds(1);
    UIAPICall<IPlayTestRewardedVideoWatchPanel>([](IPlayTestRewardedVideoWatchPanel& video) {
      video.ClickWatch();
      // Looked at between the two clicks, since the video is gone after the exit.
      Assert::IsTrue(PlayTestUtils::IsActive("AdSimulator/Video"), "No video begins");
      video.ClickExit();
    });
    Close();
  }

 private:
  // The caller says what ready means, by a member function or a lambda; std::invoke takes both.
  // The right panel is opened first because the button for the plans is reached through it.
  template <class F>
  void Open(F isReady) {
    EnterCreative();
    UIAPICall<IPlayTestPlayerHUDPanel>([](IPlayTestPlayerHUDPanel& hud) {
      hud.ToggleRightPanel(true);
      hud.ClickBlueprints();
    });
    WaitAPICallUntil<PlanBrowser>([isReady](PlanBrowser& browser) { return std::invoke(isReady, browser); });
  }
  static void Close() {
    CloseActivePanel();
    WaitFrame();
  }
  // Needs an open browser. Going to tab 0 first makes the choice of plan independent of the tab
  // shown before.
  void OpenFirst() {
    UIAPICall<PlanBrowser>([](PlanBrowser& browser) { browser.ClickTab(0); });
    WaitFrame();
    UIAPICall<PlanBrowser>([](PlanBrowser& browser) { browser.OpenBluePrintWindow(); });
    WaitFrame();
  }
  // Needs the browser open and ready, and leaves the first plan on the placing screen.
  void GoToPlace() {
    OpenFirst();
    UIAPICall<PlanPreview>([](PlanPreview& preview) { preview.ClickBuild(); });
    WaitForSeconds(2);
    WaitForPanel(PanelType::PlaceBlueprintPanel);
  }
  // Holds one of the arrows for a moment.
  template <class T>
  void Hold(void (T::*arrow)(Vec3, bool), Vec3 way) {
    // True presses the arrow and false lets it go. The frame between them is what the screen sees
    // as holding; the frame after the release keeps the next arrow apart from this one.
    for (const bool state : {true, false}) {
      UIAPICall<T>([=](T& screen) { (screen.*arrow)(way, state); });
      WaitFrame();
    }
  }
  // Both ways of building end here: the panel of the finished building must come up and is
  // skipped.
  void SeeBuilding() {
    WaitForSeconds(1);
    WaitForPanel(PanelType::BlueprintBuiltPanel);
    UIAPICall<IPlayTestBluePrintBuildPanel>([](IPlayTestBluePrintBuildPanel& built) { built.ClickSkip(); });
    Close();
  }

  // Empty except in the test for coins, which fills it.
  std::optional<OnlineWorld> _online;
};

}  // namespace

Suite BlueprintScreensSuite() {
  using S = PlayTestsBluePrintsPanels;
  return MakeSuite<S>("PlayTestsBluePrintsPanels",
                      {{"ClickAllTabs", &S::ClickAllTabs},
                       {"SearchForBlueprint", &S::SearchForBlueprint},
                       {"CheckPreviewBlueprintWidow", &S::CheckPreviewBlueprintWidow},
                       {"BuildBluePrintAccept", &S::BuildBluePrintAccept},
                       {"BuildBluePrintInstant", &S::BuildBluePrintInstant},
                       {"CreateBlueprint", &S::CreateBlueprint},
                       {"CheckCoinsInBlueprintPreview", &S::CheckCoinsInBlueprintPreview}});
}

}  // namespace Qel::Quarvo::PlayTests
