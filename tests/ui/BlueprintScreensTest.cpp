// The browser of building plans and the preview: the game's own, the player's, and those that others share.
#include <gtest/gtest.h>

#include <set>

#include "attic/screens/DataInfoViewer.h"
#include "blueprints/camera/BlueprintPanelOptions.h"
#include "blueprints/camera/BlueprintPreviewController.h"
#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/files/BlueprintSerializationExtentions.h"
#include "blueprints/files/GamePlans.h"
#include "blueprints/model/BuiltPlans.h"
#include "engine/gfx/Camera.h"
#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"
#include "engine/ui/Label.h"
#include "engine/ui/RecyclingGrid.h"
#include "helpers/game/LocalPlayer.h"
#include "network/NetworkContainer.h"
#include "player/stats/IPlayerStats.h"
#include "shell/localization/LocalizationController.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/PregeneratedBlueprintsController.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/NoRestApiClient.h"
#include "ui/blueprints/BlueprintPreviewPanels.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {
namespace {

// Tests the browser of plans, the preview and the purchase against doubles of the catalogue and
// the coin service, which replace the real ones before the game is built. A double answers inside
// the call unless it is told to be slow; then it keeps the answer as a function, and the test
// calls it when the answer should arrive. Tests steer the doubles by their public flags and read
// back what was asked or bought. The catalogue is off at first, so a test that needs it sets
// HasCatalogue before opening a screen. The last tests turn to an older window class and to the
// unlocking of plans.
struct Finished : IRESTApiRequest {
  void Cancel() override {}
  bool IsDone() const override { return true; }
};

// Stands for a request whose answer is held back. It never reports that it is done, not even after
// the test has given the answer.
struct Waiting : Finished {
  bool IsDone() const override { return false; }
};

// Writes list requests and downloads to Asked in the order of the calls, so a test can compare the
// whole traffic with one string.
struct PlanCatalogue : PregeneratedBlueprintsController {
  RestRequest GetList(int from, int to, const SortingData& sorting, std::function<void(PlanList, int64_t)> done,
                      std::function<void(int64_t)> failed) override {
    // Category and search text are joined without a gap: a search for "house" from plan 1 is noted
    // as "Searchhouse 1; ".
    Asked += sorting.Category + sorting.SearchString + " " + std::to_string(from) + "; ";
    if (IsDown) {
      failed(500);
      return std::make_shared<Finished>();
    }
    PlanList page;
    // Ids begin at 1 and both ends count. With 40 plans, a page that starts at 36 holds the five
    // plans 36 to 40, and one that starts beyond the last plan is empty but still a success.
    for (int id = from; id <= std::min(to, Plans); ++id) page.push_back(Plan(id));
    done(std::move(page), 200);
    return std::make_shared<Finished>();
  }
  Core::JobRef GetIconTexture(const Blueprint&, int, std::function<void(Engine::TexturePtr)> done) override {
    done(nullptr);
    return {};
  }
  void Download(const Blueprint& plan, bool caching, std::function<void(DownloadResult, PlanPtr)> done,
                const std::string&, const std::filesystem::path&) override {
    // Requests that only fill the cache are neither answered nor noted, so Asked shows just the
    // downloads made for use.
    if (caching) return;
    // Noted before the failure below, so a download that fails is counted as well.
    Asked += "download " + plan.Uid() + "; ";
    if (IsDown) return done(DownloadResult::Failed, nullptr);
    // Works on a copy, because the plan from the list has no blocks and has to stay that way. The
    // copy gets one stone and is saved before the answer, even when the answer is slow.
    auto whole = std::make_shared<Blueprint>(plan);
    whole->Size = {1, 1, 1};
    whole->Items = {BlockData(ItemId::Stone, 0)};
    BlueprintSerializationExtentions::Serialize(*whole, false);
    // Holds its own copies of the callback and the plan, so it can be called long after this
    // method has returned.
    Arrive = [done, whole] { done(DownloadResult::Succeeded, whole); };
    if (!IsSlow) Arrive();
  }
  void StopDownloading() override {}
  // Never answers by itself; the test takes the callback from Unlocked and decides when to call
  // it.
  RestRequest UnlockBlueprint(const std::string&, std::function<void(PlanPtr)> unlocked) override {
    Unlocked = std::move(unlocked);
    return std::make_shared<Waiting>();
  }

  // Makes a plan as the list delivers it: with id, name, category and price, but without blocks.
  // The id is also the number in the name, so id 3 is "House 3".
  static PlanPtr Plan(int id) {
    auto plan = std::make_shared<Blueprint>();
    plan->SharedInfo.UniqeId = std::to_string(id);
    plan->SharedInfo.Name = "House " + std::to_string(id);
    plan->SharedInfo.Category = "Houses";
    plan->SharedInfo.Price = 30;
    return plan;
  }

  // More than one page of 35, so that the end of the list needs a second request.
  int Plans = 40;
  bool IsDown = false, IsSlow = false;
  std::function<void()> Arrive;  // ends the last download
  std::function<void(PlanPtr)> Unlocked;
  std::string Asked;
};

// Passes everything on to a real NetworkContainer except the catalogue, which is null until
// HasCatalogue is set; the screens then have to do without the service.
struct PlanNetwork : INetworkContainer {
  explicit PlanNetwork(IServiceLocator& container) : Own(container) {}
  IPlayerManager& PlayerManager() override { return Own.PlayerManager(); }
  const std::string& UserId() const override { return Own.UserId(); }
  LocalUser* User() override { return Own.User(); }
  void CreateWorld(GameData& game) override { Own.CreateWorld(game); }
  PregeneratedBlueprintsController* PregeneratedBlueprints() override { return HasCatalogue ? &Shared : nullptr; }

  NetworkContainer Own;
  PlanCatalogue Shared;
  bool HasCatalogue = false;
};

struct PlanService : NoRestApiClient {
  RestRequest RequestTabCategories(TabPanel, RestAnswer<TabCategoriesViewModel> done, RestFailure, bool) override {
    done(200, {.Categories = {{.Category = "Houses"}}});
    return std::make_shared<Finished>();
  }
  RestRequest BuyBlueprint(const BuyBlueprintsEditModel& what, RestAnswer<CoinsViewModel> done,
                           RestFailure failed) override {
    // Noted before any answer, so purchases that are refused or lost count too.
    Bought.insert(Bought.end(), what.Ids.begin(), what.Ids.end());
    // Reads IsLost and Refusal when it is called, not when the purchase was made, so a test may
    // still change them in between.
    Answer = [this, done, failed] {
      if (IsLost) return failed(HttpErrorCode, {});
      // An empty list of errors means success. The new balance is always 70, which fits a purchase
      // for 30 by a player who had 100 coins.
      Refusal.Errors.empty() ? done(200, {70}) : failed(400, Refusal);
    };
    if (IsSlow) return std::make_shared<Waiting>();
    Answer();
    return std::make_shared<Finished>();
  }
  std::vector<int64_t> Bought;
  std::function<void()> Answer;
  ErrorViewModel Refusal;
  bool IsSlow = false, IsLost = false;
};

class BlueprintScreensTest : public testing::Test {
 protected:
  // Called while the member Game is being made, since the services must be replaced before the
  // game creates them.
  static GameOptions Options() {
    using All = IServiceLocator::Services;
    GameOptions options;
    options.Services.Replace("Network", Service<PlanNetwork>(&All::Network));
    options.Services.Replace("RestApiClient", Service<PlanService>(&All::RestApiClient));
    return options;
  }
  BlueprintScreensTest() { Game.Enter(); }

  void Open(const std::string& category = "") {
    // The category goes in as the option of the screen; an empty one leaves the choice to the
    // browser.
    Screens.Show(PanelType::BlueprintsBannersPanel, ValueOptions(SharedEditModel{.Category = category}));
    Game.Run(20);
  }
  BlueprintsBannersPanel& Browser() {
    return dynamic_cast<BlueprintsBannersPanel&>(*Screens.GetPanel(PanelType::BlueprintsBannersPanel));
  }
  Engine::RecyclingGrid& Grid() { return *Engine::FindPart(Browser().Root(), "Grid")->Find<Engine::RecyclingGrid>(); }
  // Reads only the cells in view, and of these only the ones with an active frame. This leaves out
  // the cell that leads to a new plan.
  std::string Names() {
    std::string names;
    for (const Engine::ObjectRef& cell : Grid().VisibleCells())
      if (Engine::FindPart(cell, "Frame")->IsActive())
        names += Engine::FindPart(cell, "Name")->Find<Engine::Label>()->Text() + "; ";
    return names;
  }
  void Search(const std::string& text) {
    Browser().SearchForBluePrint(text);
    Game.Run(20);
  }
  bool HasNotice() {
    const Panel* notice = Screens.GetPanel(PanelType::PopUpNotificationPanel);
    return notice && notice->IsOpen();
  }
  // Saves a plan of a single stone as one of the player's own.
  static void SaveOwn(const std::string& name) {
    Blueprint plan({BlockData(ItemId::Stone, 0)}, {}, {1, 1, 1});
    plan.SetName(name);
    BlueprintSerializationExtentions::Serialize(plan, false);
  }

  // Must stay the first member: the references below are taken from the running game, and members
  // are initialized in the order of their declaration.
  TestGame Game{Options()};
  UIManager& Screens = UIManager::Instance();
  PlanNetwork& Network = dynamic_cast<PlanNetwork&>(*Game.Locator().Network());
  PlanCatalogue& Shared = Network.Shared;
};

TEST_F(BlueprintScreensTest, WithoutAServiceThePlansOfTheGameComeFirst) {
  Open();
  EXPECT_EQ(Browser().TabsCount(), 3);
  EXPECT_TRUE(Names().starts_with("Market stall; Well; ")) << Names();
  Browser().OpenBluePrintWindow();
  const auto shown = As<ValueOptions<BlueprintPtr>>(Screens.ActivePanel()->Options());
  EXPECT_EQ(Screens.ActivePanel()->Type(), PanelType::BlueprintPreviewPanel);
  // The game's own plans come with their blocks and cost nothing, so the preview needs neither a
  // download nor a purchase.
  EXPECT_FALSE(shown->Value->Items.empty());
  EXPECT_FALSE(shown->Value->NeedToBuy(Game.Locator()));
  Screens.RaiseBackClicked();
  EXPECT_EQ(Screens.ActivePanel(), &Browser()) << "the list lies below";
  Search("light");
  EXPECT_EQ(Names(), "Lighthouse; ");
}

TEST_F(BlueprintScreensTest, ASearchMayBeOneChineseLetterAndHaveBlanksAroundIt) {
  SaveOwn("堡");
  Open();
  struct Case {
    const char *Typed, *Found;
  };
  // Blanks at the ends do not count towards the length. "li  " has four characters but only two
  // letters, and finds nothing although there is a Lighthouse; a single Chinese letter is enough.
  for (const Case& c : {Case{" castle ", "Castle; "}, {"堡", "堡; "}, {"li  ", ""}}) {
    Search(c.Typed);
    EXPECT_EQ(Names(), c.Found) << c.Typed;
  }
}

TEST_F(BlueprintScreensTest, AnEmptyCatalogueNamesThePlansOfTheGame) {
  Network.HasCatalogue = true;
  Shared.Plans = 0;
  Open();
  const auto nothing = Engine::FindPart(Browser().Root(), "Nothing")->Find<Engine::Label>();
  EXPECT_TRUE(nothing->IsActive());
  // An empty catalogue sends the player to the tab with the game's plans, while a search without a
  // match, below, only says so.
  EXPECT_TRUE(nothing->Text().ends_with("\"From the game\".")) << nothing->Text();
  Search("castle of nobody");
  EXPECT_EQ(nothing->Text(), "Nothing was found");
}

TEST_F(BlueprintScreensTest, OwnPlansAreListedAndDeleted) {
  SaveOwn("Shed");
  Open(BlueprintsBannersPanel::LocalCategory);
  EXPECT_EQ(Names(), "Shed; ");
  // The list has one cell more than there are plans.
  EXPECT_EQ(Grid().Count(), 2) << "and the way to a new one";
  Engine::FindPart(Grid().VisibleCells().front(), "Delete")->Find<Engine::Button>()->Press();
  // Delete only opens a dialog; the plan goes when that is confirmed.
  dynamic_cast<IPlayTestDialogPanel&>(*Screens.ActivePanel()).ClickOk();
  Game.Run(20);
  EXPECT_EQ(Screens.ActivePanel(), &Browser());
  EXPECT_EQ(Names(), "");
  EXPECT_TRUE(BlueprintHelper::GetBlueprints(true).empty());
}

TEST_F(BlueprintScreensTest, OwnMatchesComeOnceBehindAllPages) {
  Network.HasCatalogue = true;
  SaveOwn("My house");
  Open();
  EXPECT_EQ(Shared.Asked, "Houses 1; ");
  // Leaves the list at its end, so that the search below has to go back to the first page by
  // itself.
  Grid().ScrollTo(34, 0);
  Game.Run(5);
  Shared.Asked.clear();
  Search("house");
  EXPECT_EQ(Shared.Asked, "Searchhouse 1; ") << "a new search begins at its first page";
  // One page and nothing else. If the player's matches were added to each page, there would be 41
  // cells here and 52 at the end instead of 46.
  EXPECT_EQ(Grid().Count(), 35);
  // Cell 34 is the last of the 35, and reaching it makes the browser ask for the page from 36.
  Grid().ScrollTo(34, 0);
  Game.Run(20);
  EXPECT_EQ(Shared.Asked, "Searchhouse 1; Searchhouse 36; ");
  const int own = 6;  // one plan of the player, and five houses of the game
  EXPECT_EQ(Grid().Count(), Shared.Plans + own);
  EXPECT_FALSE(HasNotice());

  Shared.IsDown = true;
  Search("my h");
  EXPECT_EQ(Names(), "My house; ") << "also while the catalogue is out of reach";
  // Now neither the catalogue nor the local plans give a match, and only then is the player told
  // of the failure.
  Search("zebra");
  EXPECT_EQ(Grid().Count(), 0);
  EXPECT_TRUE(HasNotice());
}

TEST_F(BlueprintScreensTest, AModelIsMovedAsideOnlyFromNearby) {
  const auto preview = BlueprintPreviewController::Make();
  preview->Show(Blueprint({BlockData(ItemId::Stone, 0)}, {}, {1, 1, 1}));
  Engine::TouchHub& touches = Engine::Input::Touches();
  // Returns the camera's sideways position after both fingers were dragged by the same amount.
  // Positions add up over calls, so the first result has to be 0 for the second to mean anything.
  const auto moveTwoFingers = [&] {
    for (const int finger : {0, 1}) touches.DragMove.Raise(finger, {}, {-100, 0});
    return preview->Object().Find<Engine::Camera>(true)->Pose().LocalPosition().x;
  };
  EXPECT_FLOAT_EQ(moveTwoFingers(), 0);
  // Spreading the fingers brings the camera near; after that the same drag moves it.
  touches.Pinch.Raise(300);
  EXPECT_GT(moveTwoFingers(), 0.9f);
}

TEST_F(BlueprintScreensTest, APlanForCoinsShowsItsPriceAndIsBoughtOnce) {
  Network.HasCatalogue = true;
  Game.Locator().CoinsController()->SetCoins(100);
  Open();
  Browser().OpenBluePrintWindow();
  const Panel& preview = *Screens.GetPanel(PanelType::BlueprintPreviewPanel);
  EXPECT_TRUE(Engine::FindPart(preview.Root(), "DownloadImage")->IsActive());
  EXPECT_EQ(Engine::FindPart(preview.Root(), "GoButton/Text")->Find<Engine::Label>()->Text(), "30");
  Shared.Asked.clear();
  // In the first pass the purchase succeeds but the download fails; in the second only the
  // download is repeated. This gives one entry in Bought and two downloads in Asked.
  for (const bool isDown : {true, false}) {
    Shared.IsDown = isDown;
    dynamic_cast<IPlayTestBlueprintPreviewPanel&>(*Screens.ActivePanel()).ClickBuild();
    Game.Run(3);
    EXPECT_FALSE(Engine::FindPart(preview.Root(), "DownloadImage")->IsActive()) << "it is his";
    // Leaves before the step back, so the screen for placing is still active for the last check.
    if (!isDown) break;
    Screens.RaiseBackClicked();
    Browser().OpenBluePrintWindow();  // its card still shows the state before the purchase
  }
  const auto& service = dynamic_cast<PlanService&>(*Game.Locator().RestApiClient());
  EXPECT_EQ(service.Bought, std::vector<int64_t>{1});
  EXPECT_EQ(Game.Locator().CoinsController()->Coins(), 70);
  EXPECT_EQ(Shared.Asked, "download 1; download 1; ");
  EXPECT_EQ(Screens.ActivePanel()->Type(), PanelType::PlaceBlueprintPanel);
}

TEST_F(BlueprintScreensTest, TwoPressesInOneFrameAreOne) {
  Network.HasCatalogue = true;
  Game.Locator().CoinsController()->SetCoins(100);
  auto& service = dynamic_cast<PlanService&>(*Game.Locator().RestApiClient());
  service.IsSlow = Shared.IsSlow = true;
  // Waits until nothing else is loading, so that the count of 0 at the end speaks for this
  // download alone.
  Game.RunUntil([&] { return Screens.LoadingScreenPanel.Pending() == 0; });
  Open();
  Browser().OpenBluePrintWindow();
  Shared.Asked.clear();
  const auto go = Engine::FindPart(Screens.ActivePanel()->Root(), "GoButton")->Find<Engine::Button>();
  // No frame runs between the two presses, so the second has to be stopped by the state that the
  // first one set.
  const auto pressTwice = [&] { go->Press(), go->Press(); };
  pressTwice();
  EXPECT_EQ(service.Bought, std::vector<int64_t>{1});
  // The answer to the purchase starts the download at once, so the next two presses fall into the
  // time of the download and must not start another.
  service.Answer();
  pressTwice();
  EXPECT_EQ(Shared.Asked, "download 1; ");
  Shared.Arrive();
  EXPECT_EQ(Screens.LoadingScreenPanel.Pending(), 0);
  EXPECT_EQ(Screens.ActivePanel()->Type(), PanelType::PlaceBlueprintPanel);
}

TEST_F(BlueprintScreensTest, APlanThatWasBoughtBeforeIsDownloaded) {
  Network.HasCatalogue = true;
  Game.Locator().CoinsController()->SetCoins(100);
  auto& service = dynamic_cast<PlanService&>(*Game.Locator().RestApiClient());
  // The first error tells that the plan is already his, and this has to decide even though another
  // error follows.
  service.Refusal.Errors = {{ErrorCode::AlreadyBought, ""}, {ErrorCode::NotEnoughCoins, ""}};
  Open();
  Browser().OpenBluePrintWindow();
  dynamic_cast<IPlayTestBlueprintPreviewPanel&>(*Screens.ActivePanel()).ClickBuild();
  Game.Run(3);
  EXPECT_EQ(Screens.ActivePanel()->Type(), PanelType::PlaceBlueprintPanel);
  EXPECT_FALSE(HasNotice()) << "what comes after it does not matter";
}

TEST_F(BlueprintScreensTest, APlanWhosePurchaseHadNoAnswerCanBeFetchedWithoutCoinsForAnother) {
  Network.HasCatalogue = true;
  // Exactly the price of one plan, so nothing is left for a second payment.
  Game.Locator().CoinsController()->SetCoins(30);
  auto& service = dynamic_cast<PlanService&>(*Game.Locator().RestApiClient());
  service.IsLost = true;
  Open();
  Browser().OpenBluePrintWindow();
  const auto build = [this] {
    dynamic_cast<IPlayTestBlueprintPreviewPanel&>(*Screens.ActivePanel()).ClickBuild();
    Game.Run(3);
  };
  build();
  EXPECT_EQ(Screens.ActivePanel()->Type(), PanelType::BlueprintPreviewPanel);
  Game.Locator().CoinsController()->SetCoins(0);  // the service took the coins, but its answer was lost
  service.IsLost = false;
  service.Refusal.Errors = {{ErrorCode::AlreadyBought, ""}};
  // With 0 coins against a price of 30, a check of the balance alone would stop here. The request
  // has to go out again, as only its refusal tells that the plan is already paid for.
  build();
  EXPECT_EQ(Screens.ActivePanel()->Type(), PanelType::PlaceBlueprintPanel);
}

TEST_F(BlueprintScreensTest, APageThatDidNotComeIsAskedForAgain) {
  Network.HasCatalogue = true;
  Open();
  const auto goToEnd = [this] {
    // Goes to the top first, so that the end is reached anew. On the second call the list already
    // stands at cell 34, and scrolling there again would be no change.
    for (const int cell : {0, 34}) {
      Grid().ScrollTo(cell, 0);
      Game.Run(5);
    }
  };
  Shared.IsDown = true;
  goToEnd();
  // The failed page must leave the list as it was and not mark it as complete.
  EXPECT_EQ(Grid().Count(), 35);
  Shared.IsDown = false;
  goToEnd();
  EXPECT_EQ(Grid().Count(), Shared.Plans);
}

TEST_F(BlueprintScreensTest, APlanIsDownloadedUnderTheNameOfItsCachedCopy) {
  Network.HasCatalogue = true;
  Blueprint cached = *PlanCatalogue::Plan(1);
  cached.Size = {1, 1, 1};
  cached.Items = {BlockData(ItemId::Stone, 0)};
  cached.SetName("Hut");
  // Saved as a cached copy under the same id as the plan below, but with a different name: "Hut"
  // instead of "House 1".
  BlueprintSerializationExtentions::Serialize(cached, true);
  const auto plan = PlanCatalogue::Plan(1);
  // A plan that is already bought goes straight to the download, without the coin service.
  plan->IsBought = true;
  Game.RunUntil([&] { return Screens.LoadingScreenPanel.Pending() == 0; });
  Screens.Show(PanelType::BlueprintPreviewPanel, ValueOptions(BlueprintPtr(plan)));
  dynamic_cast<IPlayTestBlueprintPreviewPanel&>(*Screens.ActivePanel()).ClickBuild();
  Game.Run(3);
  ASSERT_EQ(Screens.ActivePanel()->Type(), PanelType::PlaceBlueprintPanel);
  EXPECT_EQ(As<PlaceBlueprintOptions>(Screens.ActivePanel()->Options())->Blueprint->Name(), "Hut");
}

TEST_F(BlueprintScreensTest, APurchaseCountsAlsoWhenThePlayerHasGone) {
  Network.HasCatalogue = true;
  Game.Locator().CoinsController()->SetCoins(100);
  auto& service = dynamic_cast<PlanService&>(*Game.Locator().RestApiClient());
  service.IsSlow = true;
  Open();
  Browser().OpenBluePrintWindow();
  dynamic_cast<IPlayTestBlueprintPreviewPanel&>(*Screens.ActivePanel()).ClickBuild();
  // The player leaves while the purchase is still without an answer.
  Screens.ReturnToMainPanel();
  Shared.Asked.clear();
  service.Answer();
  // The balance from the late answer is taken over although the preview is gone, but no download
  // follows.
  EXPECT_EQ(Game.Locator().CoinsController()->Coins(), 70);
  EXPECT_EQ(Shared.Asked, "") << "nobody waits for the plan";
}

// Whoever is attacked while a plan is on its way sees the world again, and whoever dies the choice of what comes next.
TEST_F(BlueprintScreensTest, APlanThatComesLateTakesNoScreenFromThePlayer) {
  Network.HasCatalogue = true;
  // The fixture has already entered a world. It is left for one in survival mode, since the player
  // has to die later on.
  Game.Leave();
  const auto world = TestGame::NewWorld();
  world->WorldData.WorldId = 2;
  world->WorldData.GameType = GameType::Survival;
  Game.Enter(world);
  Game.RunUntil([&] { return Screens.LoadingScreenPanel.Pending() == 0; });
  Shared.IsSlow = true;
  const auto plan = PlanCatalogue::Plan(1);
  plan->IsBought = true;
  const auto active = [&] { return Screens.ActivePanel()->Type(); };
  // Opens the given preview and presses its button. As downloads are slow here, the plan stays on
  // its way until Arrive is called.
  const auto choose = [&](PanelType preview) {
    Screens.Show(preview, ValueOptions(BlueprintPtr(plan)));
    Engine::FindPart(Screens.ActivePanel()->Root(), "GoButton")->Find<Engine::Button>()->Press();
  };
  for (const PanelType preview : {PanelType::BlueprintPreviewUnlockedPanel, PanelType::BlueprintPreviewPanel}) {
    choose(preview);
    Screens.ReturnToMainPanel();
    Shared.Arrive();
    // In the open world the late plan may still bring up the screen for placing it.
    EXPECT_EQ(active(), PanelType::PlaceBlueprintPanel);
    Screens.RaiseBackClicked();
    // Back leads to the world and not to the preview, which was closed before the plan came.
    EXPECT_EQ(active(), PanelType::PlayerHUDPanel);
    Screens.ReturnToMainPanel();
  }
  choose(PanelType::BlueprintPreviewPanel);
  // The plan is still on its way when the player dies, so the death screen must keep its place
  // when it arrives.
  LocalPlayer(Game.Locator())->PlayerStats()->SetHealth(0);
  Game.RunUntil([&] { return active() == PanelType::DeathPanel; }, 1000);
  Shared.Arrive();
  EXPECT_EQ(active(), PanelType::DeathPanel);
  // A preview opened over the death screen has to give way to it again and not to the world.
  Screens.Show(PanelType::BlueprintPreviewUnlockedPanel, ValueOptions(BlueprintPtr(plan)));
  Screens.RaiseBackClicked();
  EXPECT_EQ(active(), PanelType::DeathPanel);
}

TEST_F(BlueprintScreensTest, ThePlansOfTheGameAreSmallestFirstAndNamedInAllLanguages) {
  const auto plans = GamePlans::All(SystemLanguage::English);
  ASSERT_GT(plans.size(), 12u);
  const int first = plans.front()->GetSolidBlocksCount();
  EXPECT_LE(first, 60) << "a beginner finishes it by hand";
  std::set<std::string> ids;
  for (const BlueprintPtr& plan : plans) {
    // Compares each plan with the first one only: it proves that the first is the smallest, not
    // that the rest are in order.
    EXPECT_GE(plan->GetSolidBlocksCount(), first);
    ids.insert(plan->Uid());
    EXPECT_EQ(BlueprintHelper::GetLocalBlueprintById(plan->Uid())->Size, plan->Size) << "guides find it by its id";
  }
  // A set keeps equal ids once, so a smaller size would mean that two plans share an id.
  EXPECT_EQ(ids.size(), plans.size());
  for (const SystemLanguage language : LocalizationController::AvailableLanguages())
    for (const BlueprintPtr& plan : GamePlans::All(language)) EXPECT_NE(plan->Name(), "") << ToString(language);
}

// --- DataInfoViewer, the older window of plans

struct PlanWindow final : DataInfoViewer<const Blueprint, int> {
  using DataInfoViewer::Show;
  // Keeps the data before the base class shows it, so Data() tells what the window was last given.
  void Show(const DataPtr& data, int tab) override {
    _data = data;
    DataInfoViewer::Show(data, tab);
  }
  void OnDataDownloaded(DownloadResult, const DataPtr&) override {}
  void OnDownloadAsNewClicked() override {}
  // Remembers whether the parent was open at its last change, which tells the test if the window
  // still follows it.
  void OnParentStateTriggered(BaseWindow& parent) override { SeenParent = parent.IsOpen(); }
  void Prepare(const DataPtr& copy) { _dataCopy = copy; }
  void Go() { RaiseGoButtonClicked(); }
  const DataPtr& Data() const { return _data; }
  bool SeenParent = false;
};

TEST_F(BlueprintScreensTest, AnOlderWindowHandsOverWhatWasPrepared) {
  const auto window = Engine::SceneObject::Create("Plan")->Add<PlanWindow>();
  const auto parent = Engine::SceneObject::Create("List")->Add<PlanWindow>();
  const BlueprintPtr plan = PlanCatalogue::Plan(1), copy = PlanCatalogue::Plan(2);
  std::string handed;
  const Engine::Subscription went =
      window->GoButtonClicked.Subscribe([&](const BlueprintPtr& what) { handed += what->Uid() + " "; });
  window->Show(plan, 3);
  window->Go();
  window->Prepare(copy);
  window->Go();
  window->Go();
  // The button hands over the prepared copy if there is one and otherwise the shown plan. A copy
  // is not used up: the first press gives 1, the next two both give 2.
  EXPECT_EQ(handed, "1 2 2 ");
  // Refreshing makes the copy the shown plan and keeps the tab, which is still 3.
  window->Refresh();
  EXPECT_EQ(window->Data(), copy);
  EXPECT_EQ(window->SelectedTab, 3);
  window->IamYourFather(parent.Get());
  // Named with its class to open the parent as a plain window, without any plan.
  parent->BaseWindow::Show();
  EXPECT_TRUE(window->SeenParent);
  // Without a parent the window must miss the next change. If it still followed, hiding the parent
  // would set SeenParent to false.
  window->IamYourFather(nullptr);
  parent->Hide();
  EXPECT_TRUE(window->SeenParent) << "it no longer follows";
  window->Hide();
  EXPECT_EQ(window->Data(), nullptr);
}

TEST_F(BlueprintScreensTest, ABuildingUnlocksOnePlanAlsoWhenThePlayerLeavesBeforeTheAnswer) {
  Network.HasCatalogue = true;
  BlueprintBuiltPanelParams built;
  built.Blueprint = PlanCatalogue::Plan(3);
  built.PlayerSize = {1, 1, 1};
  Screens.Show(PanelType::BlueprintBuiltPanel, built);
  // The screen closes before a single frame has run, and the request to unlock a plan must go out
  // all the same.
  Screens.CloseIfActive(PanelType::BlueprintBuiltPanel);
  Game.RunUntil([&] { return bool(Shared.Unlocked); });
  // A copy of the callback, so that the answer can be given after the game has been left.
  const auto unlocked = Shared.Unlocked;
  EXPECT_FALSE(IsUnlockUsed("3"));
  Game.Leave();
  unlocked(PlanCatalogue::Plan(4));
  // What is marked as used is the building that was finished, plan 3, and not plan 4, which the
  // answer brings. Before the answer it was still unused.
  EXPECT_TRUE(IsUnlockUsed("3"));
}

}  // namespace
}  // namespace Qel::Quarvo
