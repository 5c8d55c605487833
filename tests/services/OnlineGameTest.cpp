// The whole game with an online service, and with adverts and statistics that only take notes.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Time.h"
#include "engine/platform/Files.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"
#include "helpers/paths/PathHelper.h"
#include "items/ItemSet.h"
#include "mechanics/quests/QuestCondition.h"
#include "mechanics/quests/QuestsJournal.h"
#include "mechanics/stations/BrewingStand.h"
#include "native/BlockDatas.h"
#include "persistence/SaveManager.h"
#include "player/stats/IPlayerStats.h"
#include "services/adverts/AdvertisingController.h"
#include "services/adverts/BridgedAdNetwork.h"
#include "services/coins/TransactionRepository.h"
#include "services/games/GameServices.h"
#include "services/hosts/WexlorRoot.h"
#include "shell/GameData.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/ISaveManager.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/TestGame.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/UIManager.h"
#include "ui/online/RewardedVideoPanels.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Sign = Engine::IAds::Sign;
using Kind = Engine::IAds::Kind;

// Three grants add up to 55 coins: 10, 20 and 25. The first is cut off once, the others meet a
// service that gives no answer, and then the game is dropped. Both later runs must end with the
// same sum, so a grant may neither be lost with its run nor be booked again by a retry.
TEST(OnlineGame, CoinsArriveOnceAlsoWhenThePlayerLeavesBeforeTheAnswerOrThereIsNone) {
  Tools::OnlineService service;
  const GameOptions options{.Server = service.Address()};
  int expected = 0;
  {
    const Testing::ExpectedLog refused("api/Coins");
    TestGame game(options);
    CoinsController& coins = *game.Locator().CoinsController();
    game.Locator().RestApiClient()->RequestCoins(
        [&](int64_t, const CoinsViewModel& now) { coins.SyncCoinsAmount(now); }, {});
    game.RunUntil([&] { return coins.Coins() > 0; });
    // The balance after all three grants is fixed here, before the first one is asked for. With
    // 100 coins at the start, expected is 155, and the wait below for expected - 45 ends at 110,
    // when the 10 have arrived in spite of the cut.
    expected = coins.Coins() + 55;
    service.Fail({.Kind = Tools::OnlineService::Trouble::CutOff, .Only = "POST /api/Coins"});
    coins.GrantCoins(10);
    game.RunUntil([&] { return coins.Coins() == expected - 45; });
    // From here on the calls for coins stay open, so the next two grants can be settled only by a
    // later run.
    service.Fail({.Kind = Tools::OnlineService::Trouble::Never, .Count = -1, .Only = "POST /api/Coins"});
    coins.GrantCoins(20);
    coins.CreateTransaction({.Type = TransactionType::RequestCoinsForVideoAds}, {}, {});  // 25 coins
    // The repository is opened a second time, straight from the file, because that is what a
    // killed program leaves behind. All three transactions have to be on disk before any answer
    // has come.
    EXPECT_EQ(TransactionRepository(PathHelper::GetTransactionsPath()).GetAll().size(), 3u) << "if it is killed now";
  }
  service.Fail({});
  // The first run picks up what the file holds and sends it again. The second one would show a
  // transaction that was settled but stayed in the file, as the balance would then rise above
  // expected.
  for (int run = 0; run < 2; ++run) {
    TestGame game(options, 0.05f, true);
    game.RunUntil([&] { return service.Coins() == expected; });
    // The wait above ends at the first moment the sum is right. Fifty more frames give a grant
    // that is sent twice the time to spoil it.
    game.Run(50);
    EXPECT_EQ(service.Coins(), expected);
    EXPECT_EQ(game.Locator().CoinsController()->Coins(), expected);
  }
}

// The service cuts off each call from before the game starts, so the balance stays at 0 for 100
// frames. Once calls get through, the game has to fetch it by itself, since the test asks for
// nothing.
TEST(OnlineGame, TheBalanceComesWithTheConnection) {
  Tools::OnlineService service;
  service.Fail({.Kind = Tools::OnlineService::Trouble::CutOff, .Count = -1});
  const Testing::ExpectedLog refused("error=>"), stranger("Failed to register");
  TestGame game({.Server = service.Address()});
  game.Run(100);
  EXPECT_EQ(game.Locator().CoinsController()->Coins(), 0);
  service.Fail({});
  game.RunUntil([&] { return game.Locator().CoinsController()->Coins() == service.Coins(); });
}

// A disk that can be made to refuse writing. The flag is static because the save manager owns the
// disk through a unique pointer and each run makes another one, so the test has no instance to
// talk to. Being static, it also outlives a run and must be set back.
struct FullDisk final : SaveDisk {
  static inline bool IsFull = false;
  bool Write(const Path& file, std::span<const uint8_t> bytes, bool sync) override {
    // A refused write returns false before the real disk is touched, so what an earlier save wrote
    // stays as it was.
    return !IsFull && SaveDisk::Write(file, bytes, sync);
  }
};

// Two purchases of 32 torches are made after a good save, and the save that should hold them
// fails. Run 1 loads the old world and must still come to 64 torches, then saves them properly.
// Run 2 loads that save and must not add the purchases again, which would give more than 64.
TEST(OnlineGame, PaidGoodsOutliveASaveThatFails) {
  Tools::OnlineService service;
  GameOptions options{.Server = service.Address()};
  // The factory takes the place of the normal one, so the game builds a real save manager and only
  // its disk differs.
  options.Services.Replace("SaveManager", [](ServiceLocator& locator) {
    const auto saves =
        std::make_shared<SaveManager>(locator, Core::ThreadProcessor::Instance(), std::make_unique<FullDisk>());
    // The locator is given a plain pointer. The shared pointer that is returned has to keep the
    // manager alive for as long as the pointer is used.
    locator.All().SaveManager = saves.get();
    return saves;
  });
  const auto torches = [](TestGame& game) {
    return game.Locator().Network()->PlayerManager().GetLocalPlayer()->Backpack()->GetItemsCount(
        [](const Item& item) { return item.ItemId == ItemId::Torch; });
  };
  // Saving ends in a callback, so frames are run until it comes. It is awaited for the failing
  // save as well, which means that it tells of the end and not of success.
  const auto save = [](TestGame& game) {
    bool isOver = false;
    game.Locator().World()->SaveWorld([&] { isOver = true; });
    game.RunUntil([&] { return isOver; });
  };
  for (int run = 0; run < 3; ++run) {  // the program is killed at the end of each run
    TestGame game(options, 0.05f, run > 0);
    game.RunUntil([&] { return game.Locator().CoinsController()->Coins() > 0; });
    auto world = TestGame::NewWorld();
    world->WorldData.GameType = GameType::Survival;
    // The stored world is read into the fresh one before the game enters it. Run 0 has nothing to
    // read yet.
    if (run > 0) game.Locator().SaveManager()->DeserializeWorld("Home$1", 1, *world, false);
    game.Enter(world);
    game.RunUntil([&] { return game.Locator().World()->IsWorldBuilded(); });
    if (run == 0) {
      // This save has to come before the purchases: it gives run 1 a world to load that knows
      // nothing of the torches.
      save(game);
      // The numbers are the torches held before each purchase. Waiting for more than 0 and then
      // for more than 32 lets the first purchase arrive before the second begins.
      for (const int before : {0, 32}) {
        game.Locator().CoinsController()->BuyProduct({.Id = 4, .ItemId = ItemId::Torch, .Count = 32, .Price = 30}, {},
                                                     {});
        game.RunUntil([&] { return torches(game) > before; });
      }
      // The disk fills up after the goods have reached the backpack, so it is the save at the end
      // of run 0 that fails.
      FullDisk::IsFull = true;
    }
    EXPECT_EQ(torches(game), 64) << "in run " << run;
    save(game);
    // The save of run 1 needs a working disk again, and so do later tests in the same process.
    FullDisk::IsFull = false;
  }
}

// The journal gets a task whose sole condition is a purchase in the shop. One purchase must
// complete it by the time the success callback has run.
TEST(OnlineGame, APurchaseCountsForTheTaskThatAsksForOne) {
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  game.RunUntil([&] { return game.Locator().CoinsController()->Coins() > 0; });
  const auto world = TestGame::NewWorld();
  world->WorldData.GameType = GameType::Survival;
  game.Enter(world);
  game.RunUntil([&] { return game.Locator().World()->IsWorldBuilded(); });
  IPlayerController& player = *game.Locator().Network()->PlayerManager().GetLocalPlayer();
  std::vector<std::unique_ptr<QuestCondition>> asked;
  asked.push_back(std::make_unique<QuestCondition>(
      QuestCondition::Definition{.ConditionType = KitloCore::ConditionType::BuyInShop}));
  // The test keeps its own shared pointer, so the status can be read at the end whatever the
  // journal does with a completed task.
  const auto task = std::make_shared<Quest>(1000, std::vector<int>(), std::move(asked), std::vector<QuestReward>());
  task->StartQuest(0);
  const_cast<std::vector<QuestPtr>&>(player.QuestsJournal()->ActiveQuests()).push_back(task);  // the game has none such
  bool isDone = false;
  game.Locator().CoinsController()->BuyProduct({.Id = 4, .ItemId = ItemId::Torch, .Count = 32, .Price = 30},
                                               [&] { isDone = true; }, {});
  game.RunUntil([&] { return isDone; });
  EXPECT_EQ(task->Status(), Status::Complete);
}

// The service takes the price, but its answer gets lost.
TEST(OnlineGame, PaidGoodsArriveWithoutAnAnswer) {
  using Trouble = Tools::OnlineService::Trouble;
  Tools::OnlineService service;
  const GameOptions options{.Server = service.Address()};
  const Testing::ExpectedLog lost("api/ItemsShop/Buy");
  // The trouble is set just before the purchase so that it strikes this call. isPaid decides
  // whether the service still takes the price although the answer is held up or cut off.
  const auto buy = [&](TestGame& game, Trouble trouble, bool isPaid = true) {
    service.Fail({.Kind = trouble, .Only = "POST /api/ItemsShop/Buy", .IsDone = isPaid});
    const ShopItem offer{.Id = 4, .ItemId = ItemId::Torch, .Count = 32, .Price = 30};
    game.Locator().CoinsController()->BuyProduct(offer, {}, {});
  };
  // Stacks are added up, not slots: two stacks of 32 count as 64.
  const auto torches = [](TestGame& game) {
    int count = 0;
    for (const ItemPtr& item : game.Locator().Network()->PlayerManager().GetLocalPlayer()->Backpack()->Items())
      if (item && item->ItemId == ItemId::Torch) count += item->StackCount();
    return count;
  };
  // Without a world the saved one is loaded, which is how a player comes back. The wait is for the
  // chunk around (8, 0, 8), and the test then reports the world as rendered, as nothing else in
  // this function does.
  const auto enter = [](TestGame& game, std::shared_ptr<GameData> world = nullptr) {
    if (!world) {
      world = std::make_shared<GameData>();
      game.Locator().SaveManager()->DeserializeWorld("Home$1", 1, *world, false);
    }
    game.Enter(world);
    game.RunUntil([&] { return game.Locator().World()->GetChunk(Vector3i(8, 0, 8)); });
    game.Locator().World()->WorldRendered();
  };
  int before = 0;
  {
    TestGame game(options);
    game.RunUntil([&] { return game.Locator().CoinsController()->Coins() > 0; });
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = GameType::Survival;
    enter(game, world);
    before = torches(game);
    buy(game, Trouble::CutOff);
    // The answer was cut off, yet the goods must come, because the service has taken the price.
    game.RunUntil([&] { return torches(game) == before + 32; });
    // Leaving and entering again goes through the save. A purchase still noted as open at this
    // point would hand out its torches a second time.
    game.Leave();
    enter(game);
    EXPECT_EQ(torches(game), before + 32) << "they come once";
    // 1300 frames come to more than a minute as long as a frame lasts over 60 / 1300, or about
    // 0.046 seconds.
    game.Run(1300);  // the next run begins more than a minute away from the purchase
    // The service now does what it is asked but sends no answer. The price of the second purchase
    // and the 20 granted coins both change the balance there, and the game hears of neither.
    service.Fail({.Kind = Trouble::Never, .Count = -1, .Only = "POST /api/", .IsDone = true});
    game.Locator().CoinsController()->BuyProduct({.Id = 4, .ItemId = ItemId::Torch, .Count = 32, .Price = 30}, {}, {});
    // The loop below waits for three requests: two purchases, counting the earlier one, and this
    // grant. It yields without running frames, so the game ends with both calls still open.
    game.Locator().CoinsController()->GrantCoins(20);
    while (service.Count("POST /api/ItemsShop/Buy") + service.Count("POST /api/Coins") < 3) std::this_thread::yield();
  }  // the program is killed
  // The repeated grant is answered 0.3 seconds late, so the next run has to settle the purchase
  // while the grant is still under way.
  service.Fail({.Kind = Trouble::Late, .Seconds = 0.3, .Only = "POST /api/Coins"});
  for (int run = 0; run < 2; ++run) {  // the first run is killed before the goods are saved, too
    TestGame game(options, 0.05f, true);
    game.RunUntil([&] { return game.Locator().CoinsController()->Coins() == service.Coins(); });
    enter(game);
    // 32 torches from each of the two paid purchases. The second run has to reach the same number,
    // neither losing them with the unsaved world nor adding 32 more.
    EXPECT_EQ(torches(game), before + 64);
  }
  // A round balance gives the waits below an exact mark: 1000 on the old account, less than that
  // on the new one.
  service.SetCoins(1000);
  {
    TestGame game(options, 0.05f, true);
    game.RunUntil([&] { return game.Locator().CoinsController()->Coins() == 1000; });
    enter(game);
    // This purchase is left open and unpaid: the service does not take the price and its answer is
    // late. The wait for the third purchase call makes sure that the request has really gone out
    // before the game ends.
    buy(game, Trouble::Late, false);
    game.RunUntil([&] { return service.Count("POST /api/ItemsShop/Buy") == 3; });
  }
  // The next login fails and the game goes on with another account. Its smaller balance could be
  // mistaken for a price that was taken, and the open purchase would then bring 32 torches nobody
  // paid for.
  service.ForgetAccounts();
  const Testing::ExpectedLog forgotten("Failed to login");
  TestGame game(options, 0.05f, true);
  game.RunUntil([&] { return game.Locator().CoinsController()->Coins() < 1000; });
  enter(game);
  EXPECT_EQ(torches(game), before + 64) << "another account has less, and has paid nothing";
}

// The answer is cut off twice, once after the service took the price and once without it. The game
// has to find out which it was, and call back with the price in the first case and with an error
// in the second.
TEST(OnlineGame, InstantBuildsArePaidOnceAlsoWithoutAnAnswer) {
  using Trouble = Tools::OnlineService::Trouble;
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  CoinsController& coins = *game.Locator().CoinsController();
  game.RunUntil([&] { return coins.Coins() > 0; });
  const Testing::ExpectedLog lost("BuyInstantBuild");
  for (const bool isTaken : {true, false}) {
    const int before = service.Coins();
    service.Fail({.Kind = Trouble::CutOff, .Only = "BuyInstantBuild", .IsDone = isTaken});
    // -1 means that no callback has come yet, so that 0 can stand for a refusal. The wait ends
    // with either of them.
    int paid = -1;
    coins.BuyInstantBuild([&](int32_t price) { paid = price; }, [&](int64_t, const ErrorViewModel&) { paid = 0; });
    game.RunUntil([&] { return paid >= 0; });
    // What the caller was told must match what the service took. If the balance there falls from
    // 100 to 90, paid has to be 10; if it stays, paid has to be 0.
    EXPECT_EQ(paid, before - service.Coins());
    EXPECT_EQ(paid > 0, isTaken);
    // The mark for a running purchase has to be cleared on both ways out, after success and after
    // an error.
    EXPECT_FALSE(coins.PurchaseInProgress());
  }
}

// The first round buys and quits at once, the second starts from the files it left and looks for
// the block. The sand can be there only if the callback ran before the world was saved and closed.
TEST(OnlineGame, AnInstantBuildIsSavedWhenItIsPaidWhileTheProgramQuits) {
  constexpr Vector3i PLACE(8, 20, 8);
  Tools::OnlineService service;
  const GameOptions options{.Server = service.Address()};
  for (const bool isQuitting : {true, false}) {
    TestGame game(options, 0.05f, !isQuitting);
    game.RunUntil([&] { return game.Locator().CoinsController()->Coins() > 0; });
    const auto world = TestGame::NewWorld();
    if (!isQuitting) game.Locator().SaveManager()->DeserializeWorld("Home$1", 1, *world, false);
    game.Enter(world);
    IWorld& land = *game.Locator().World();
    game.RunUntil([&] { return land.GetChunk(PLACE); });
    land.WorldRendered();
    // The second round just checks and leaves the loop, so that nothing is bought again.
    if (!isQuitting) {
      EXPECT_EQ(land.GetBlock(PLACE).ItemId(), ItemId::Sand);
      break;
    }
    // 0.3 seconds of delay make sure that the answer is still on its way when Quit is called.
    service.Fail({.Kind = Tools::OnlineService::Trouble::Late, .Seconds = 0.3, .Only = "BuyInstantBuild"});
    // The callback uses the world through a reference, so quitting has to keep the world until the
    // answer has been handled.
    game.Locator().CoinsController()->BuyInstantBuild(
        [&](int32_t) { land.SetBlock(PLACE, BlockDatas::SandBlock, true); }, {});
    game.Quit();
  }
}

// The service credits the gift, but the answer that carries the new balance is cut off. The game
// must learn the balance in another way, and end with the same number as the service.
TEST(OnlineGame, TheBalanceIsRightAgainWhenAGiftCameWithoutAnAnswer) {
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  CoinsController& coins = *game.Locator().CoinsController();
  UIManager& screens = UIManager::Instance();
  game.RunUntil([&] { return coins.Coins() > 0 && screens.ActivePanel(); });
  const int before = coins.Coins();
  screens.Show(PanelType::DailyRewardPanel);
  // The button is looked up anew at each call, because the active panel changes while the screen
  // opens.
  const auto claim = [&] { return Engine::FindPart(screens.ActivePanel()->Root(), "Claim")->Find<Engine::Button>(); };
  game.RunUntil([&] { return claim()->Object().IsActiveInTree(); });
  // The trouble is set after the button has appeared and before it is pressed, so it strikes the
  // claim itself.
  service.Fail({.Kind = Tools::OnlineService::Trouble::CutOff, .Only = "DailyReward/Claim", .IsDone = true});
  const Testing::ExpectedLog lost("DailyReward/Claim");
  claim()->Press();
  game.RunUntil([&] { return coins.Coins() > before; });
  EXPECT_EQ(coins.Coins(), service.Coins());
}

// The game waits for the end of an advert when it leaves a world or enters the menu.
TEST(OnlineGame, WhateverFollowsAnAdvertHappensOnce) {
  TestGame game;
  const auto ads = std::make_shared<Testing::RecordingAds>();
  // The recorder takes the place of the adverts before the controller is made, so that the
  // controller works with it from the start.
  game.App().Ports().Ads = ads;
  AdvertisingController adverts(game.Locator());
  int count = 0;
  // Whatever the game wants to do after an advert is stood for by a counter. It must rise by
  // exactly one for each request, however the advert ends: a game that waits would hang on none,
  // and go on twice on two.
  auto goOn = [&count] { ++count; };
  adverts.ShowWithTimeCheckInterstitial(true, goOn);
  EXPECT_EQ(count, 1) << "there is no network yet";
  adverts.Init(true, true, false, true);
  adverts.TurnOnInterstitial();
  // The network is not there right after Init. It comes up within the following frames.
  game.RunUntil([&] { return adverts.Advertising() != nullptr; });

  adverts.ShowWithTimeCheckInterstitial(true, goOn);
  EXPECT_EQ(count, 1) << "the advert is shown";
  ads->Happened.Raise(Kind::Interstitial, Sign::Shown);
  ads->Happened.Raise(Kind::Interstitial, Sign::Closed);
  // Closed is reported twice on purpose. The first one uses up the callback, so the count goes
  // from 1 to 2 and stays there.
  ads->Happened.Raise(Kind::Interstitial, Sign::Closed);
  EXPECT_EQ(count, 2);
  adverts.ShowWithTimeCheckInterstitial(false, goOn);
  EXPECT_EQ(count, 3) << "too soon for the next";
  // This call does not look at the time since the last advert, so it gets as far as the port,
  // where the advert then fails to appear.
  adverts.ShowInterstitial(goOn);
  ads->Happened.Raise(Kind::Interstitial, Sign::NotShown);
  EXPECT_EQ(count, 4);
  // Two more ways to get no advert: the port refuses to show it, or none is loaded. No sign
  // follows in either case, so the callback has to run within the call itself.
  ads->WillShow = false;
  adverts.ShowInterstitial(goOn);
  EXPECT_EQ(count, 5);
  ads->IsLoaded = false;
  adverts.ShowInterstitial(goOn);
  EXPECT_EQ(count, 6);
}

// The same steps with two countries must lead to two different networks. The region is set before
// Init, and a fresh game for each country keeps the first choice out of the second.
TEST(OnlineGame, AdvertsComeThroughTheNetworkOfTheRegionWhereTheServiceAllowsIt) {
  const Tools::OnlineService service;
  for (const auto& [country, network] :
       {std::pair("RU", AdvertisingType::Yandex), std::pair("AT", AdvertisingType::Appodeal)}) {
    TestGame game({.Server = service.Address()});
    game.App().Ports().Ads = std::make_shared<Testing::RecordingAds>();
    AdvertisingController adverts(game.Locator());
    adverts.SetRegion({country, ""});
    adverts.Init(true, true, false, true);
    game.RunUntil([&] { return adverts.Advertising() != nullptr; });
    EXPECT_EQ(adverts.Advertising()->AdvertisingType(), network) << country;
  }
}

// The purse has to open in the menu, and once more after a world has been entered and left.
TEST(OnlineGame, PurseIsThereAgainAfterAWorld) {
  const Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  const auto isShown = [] {
    // The panel may not exist yet, so the null check comes before the question whether it is open.
    const Panel* purse = UIManager::Instance().GetPanel(PanelType::CoinsPanel, false);
    return purse && purse->IsOpen();
  };
  game.RunUntil(isShown);
  game.Enter();
  game.Leave();
  game.RunUntil(isShown);
}

// Run it with the sanitizers too: answers come, or are dropped, when whoever asked has gone.
TEST(OnlineGame, CallsMayBeUnderWayWhenScreensWorldsAndTheProgramEnd) {
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  UIManager& screens = UIManager::Instance();
  const auto hasMenu = [&] {
    return screens.ActivePanel() && screens.ActivePanel()->Type() == PanelType::GameModePanel;
  };
  // The game is first allowed to register and to reach its menu, so that the slow service below
  // meets a player who is already known.
  game.RunUntil([&] { return game.Locator().UserData()->PlayerRegistered() && hasMenu(); });
  // Answers come 0.03 seconds late, which leaves calls open when a screen is left after two
  // frames.
  service.Fail({.Kind = Tools::OnlineService::Trouble::Late, .Seconds = 0.03, .Count = -1});
  // The calls made so far are thrown away, so that the count further down covers the visits and
  // the world alone.
  service.TakeCalls();
  const auto visit = [&] {
    // Answers kept from an earlier visit would spare the calls this test is about.
    game.Locator().RestApiClient()->InvalidateCache();
    for (const PanelType screen : {PanelType::DailyRewardPanel, PanelType::SkinsPanel, PanelType::MinigameModePanel}) {
      screens.Show(screen);
      game.Run(2);
      screens.RaiseBackClicked();
    }
  };
  visit();
  game.Enter();
  // This request belongs to no screen. Its answer may come while the world is being left, three
  // frames later.
  game.Locator().RestApiClient()->RequestCoins([](int64_t, const CoinsViewModel&) {}, {});
  game.Run(3);
  game.Leave();
  game.RunUntil(hasMenu);
  visit();
  // Proves that the screens did ask the service. Without calls under way the rest of the test
  // would show nothing.
  EXPECT_GT(service.TakeCalls().size(), 3u);
  // The last screen is still open with its questions asked when the program quits.
  screens.Show(PanelType::SkinsPanel);
  game.Run();
  game.Quit();
}

// A fall that does 100 damage kills the player, and the report has to name its reason. When the
// game is shared, Game_Type reads Peer_To_Peer although the world is still a Survival one.
TEST(OnlineGame, StatisticsHearHowThePlayerDied) {
  for (const bool isShared : {false, true}) {
    TestGame game;
    // The recorder is put in place before Init is called, so the reporter starts with it.
    const auto heard = std::make_shared<Testing::RecordingAnalytics>();
    game.App().Ports().Analytics = heard;
    game.Locator().AnalyticsReporter()->Init();
    const auto world = TestGame::NewWorld();
    world->WorldData.GameType = GameType::Survival;
    game.Enter(world);
    game.Locator().GameData()->IsPeer2PeerServer = isShared;
    IPlayerController* player = game.Locator().Network()->PlayerManager().GetLocalPlayer();
    player->PlayerStats()->ReceiveDamage(100, DamageType::Falling, EntityId::NotSet);
    const std::string start = std::string("Death_Reason Game_Type=") + (isShared ? "Peer_To_Peer" : "Survival");
    EXPECT_THAT(heard->Calls,
                testing::Contains(testing::AllOf(testing::StartsWith(start),
                                                 testing::HasSubstr("Reason_Name=Falling Sequence_Number=1"))));
  }
}

// An ingredient that is taken out again gives one report of a cancelled craft, and a finished brew
// gives one for each bottle. With two bottles this makes three reports, in that order.
TEST(OnlineGame, StatisticsHearOfEachBottleAndOfWhatIsGivenUp) {
  TestGame game;
  const auto heard = std::make_shared<Testing::RecordingAnalytics>();
  game.App().Ports().Analytics = heard;
  game.Locator().AnalyticsReporter()->Init();
  game.Enter();
  BrewingStand stand(game.Locator(), DimensionType::Upper, {0, 70, 0}, {}, "");
  for (auto slot : {BrewingStand::Left, BrewingStand::Right})
    ASSERT_EQ(stand.AddBottle(slot, ItemSet::GetItemClone(ItemId::Potion, 0)), 1);
  const ItemPtr wart = ItemSet::GetItemClone(ItemId::Nether_Wart_Item, 0);
  // Whatever was reported on entering the world and filling the stand is dropped, because the list
  // is compared as a whole at the end.
  heard->Calls.clear();
  stand.AddIngredient(wart, 1);
  // One tick gets the brewing under way, so that taking the ingredient out gives up something that
  // has begun.
  stand.OnTick(1);
  stand.TakeIngredient();
  stand.AddIngredient(wart, 1);
  // The full number of ticks is run from the start, as the tick before the cancellation must not
  // be relied on.
  for (int tick = 0; tick < BrewingStand::TickToBrew; ++tick) stand.OnTick(tick);
  using testing::AllOf, testing::HasSubstr, testing::Not, testing::StartsWith;
  const auto done = AllOf(StartsWith("Craft "), HasSubstr("Item_Type=Potion Craft_Type=Brewing_Stand"),
                          HasSubstr("Result=Completed"));
  // A cancelled brew has no product, so its report must come without an Item_Name.
  const auto givenUp = AllOf(StartsWith("Craft "), Not(HasSubstr("Item_Name")), HasSubstr("Result=Cancel"));
  EXPECT_THAT(heard->Calls, testing::ElementsAre(givenUp, done, done));
}

// Five unlock calls lead to a single report. One comes before Init and one after Reset, and a
// repeated unlock of the same achievement adds nothing either.
TEST(OnlineGame, AchievementsCountWhileThePlayerIsSignedIn) {
  TestGame game;
  const auto system = std::make_shared<Testing::RecordingGameServices>();
  game.App().Ports().GameServices = system;
  OnlineSettings settings;
  // The table turns the names used in the game into the ids of the system, which is why the report
  // speaks of wood and not of CollectWood.
  settings.GameServices.Achievements = {{"CollectWood", "wood"}, {"CreateAxe", ""}};
  AchievementsController achievements(settings);
  achievements.UnlockAchievement(AchievementName::CollectWood, false);
  achievements.Init();
  achievements.UnlockAchievement(AchievementName::CollectWood, true);
  achievements.UnlockAchievement(AchievementName::CreateAxe, false);
  achievements.UnlockAchievement(AchievementName::CollectWood, false, 7);
  achievements.Reset();
  achievements.UnlockAchievement(AchievementName::CollectWood, false);
  EXPECT_THAT(system->Calls, testing::ElementsAre("ReportProgress wood 100.000000"));
}

// A score that is refused stays marked as changed and is sent again, and one that is taken is not.
// The recorder notes refused scores too, so both attempts show up in its list.
TEST(OnlineGame, ScoresAreSentUntilTheServiceTakesThem) {
  TestGame game;
  const auto system = std::make_shared<Testing::RecordingGameServices>();
  game.App().Ports().GameServices = system;
  OnlineSettings settings;
  settings.GameServices.ScoreMask = 5;
  settings.GameServices.Leaderboards = {{"TopExperience", "levels"}};
  LeaderboardController scores(settings);
  scores.Init();
  scores.UpdateExpirience(7, false);
  // The system refuses for now: the update sends 7 in vain, and the direct call sends 3 without
  // touching the stored 7.
  system->TakesScores = false;
  scores.UpdateChangedScores();
  scores.SubmitScore(LeaderboardName::TopExperience, 3);  // changes nothing here
  system->TakesScores = true;
  // The first pass sends 7 again and is heard. The second must find nothing left to send, which is
  // why the list ends after three entries.
  for (int i = 0; i < 2; i++) scores.UpdateChangedScores();
  EXPECT_THAT(system->Calls,
              testing::ElementsAre("ReportScore levels 7", "ReportScore levels 3", "ReportScore levels 7"));
  // The preference holds the score in its encrypted form, so it has to be decrypted before it is
  // compared.
  EXPECT_EQ(scores.Decrypt(PrefsManager::I().ExperienceLeaderboardScore.Get()), 7);
}

// The first attempt to sign in finds no player. When the connection comes the system is asked
// again, succeeds, and OnConnect tells it once.
TEST(OnlineGame, SystemsThatSignInByThemselvesAreAskedAgainWithTheConnection) {
  TestGame game;
  const auto system = std::make_shared<Testing::RecordingGameServices>();
  system->SignsIn = true;
  game.App().Ports().GameServices = system;
  GameServices services(game.Locator());
  EXPECT_FALSE(services.Authenticated());
  // The player appears after the services were made, so the first SignIn fails and the second can
  // work.
  system->Player = "Rowan";
  std::string told;
  const auto connected = services.OnConnect.Subscribe([&](bool isOn) { told += isOn ? "on " : "off "; });
  game.Locator().NetRoot()->InternetConnectionStatusChanged.Raise(true);
  // The same status raised twice must cause neither another SignIn nor another "on", since the
  // player is signed in by then.
  game.Locator().NetRoot()->InternetConnectionStatusChanged.Raise(true);
  EXPECT_EQ(told, "on ");
  EXPECT_THAT(system->Calls, testing::ElementsAre("SignIn", "SignIn"));
}

TEST(OnlineGame, BridgedBannersAreLoadedAnew) {
  TestGame game;
  const auto ads = std::make_shared<Testing::RecordingAds>();
  // Sizes are given in units of 1/160 inch: 30 * 160 / 96 = 50, the height expected below.
  ads->BannerPixels = 30;  // 50/160 inch on a screen of 96 pixels to the inch
  game.App().Ports().Ads = ads;
  AdBridge bridge(ads);
  {
    // The expectation lives in its own block, so it covers just the question that is asked before
    // Init.
    const Testing::ExpectedLog tooEarly("not initialized");
    EXPECT_EQ(bridge.GetBannerWidthInPixels(), 0);
  }
  bridge.Init("key");
  EXPECT_EQ(bridge.GetBannerHeight(), 50);
  EXPECT_EQ(bridge.GetBannerWidth(), 300);
  // Refreshing is switched on before the banner is created, and the timing below counts from that
  // creation.
  bridge.EnableBannerRefresh = true;
  bridge.CreateBanner("small", AdPosition::Bottom, BANNER_320X50);
  ads->Calls.clear();
  // Frames are run until the clock of the engine has moved on by the given time, so the number of
  // frames does not matter.
  const auto run = [&](double seconds) {
    for (const double end = Engine::Time::Real() + seconds; Engine::Time::Real() < end;) game.Run();
  };
  // Nothing may happen within 59 seconds, and one reload must have come after 61. The interval
  // therefore lies between the two.
  run(59);
  EXPECT_TRUE(ads->Calls.empty());
  run(2);
  EXPECT_THAT(ads->Calls, testing::ElementsAre("Cache 3"));
  ads->Calls.clear();
  bridge.CreateBanner("small", AdPosition::Top, BANNER_728X90);
  EXPECT_THAT(ads->Calls, testing::ElementsAre("Create 3 small 0 728 90", "Cache 3")) << "the routine goes on";
  run(61);
  // Three calls are the two from creating the banner again and one reload. A second routine
  // started beside the first would have reloaded as well within these 61 seconds and made it four.
  EXPECT_EQ(ads->Calls.size(), 3u);
}

// An interstitial that failed to load, was closed or could not be shown is used up. Each of these
// signs has to destroy it, create another and load that one, in this order.
TEST(OnlineGame, BridgedInterstitialsAreReplacedWhenTheyAreOver) {
  TestGame game;
  const auto ads = std::make_shared<Testing::RecordingAds>();
  game.App().Ports().Ads = ads;
  OnlineSettings settings;
  settings.Ads.Interstitial = "full";
  BridgedAdNetwork network(settings);
  std::vector<AdEvent> heard;
  const auto happened = network.Happened.Subscribe([&](AdEvent event, bool) { heard.push_back(event); });
  network.Init(false, true, true);
  const auto fresh = testing::ElementsAre("Destroy 0", "Create 0 full 0 -1 -1", "Cache 0");
  for (const Sign sign : {Sign::NotLoaded, Sign::Closed, Sign::NotShown}) {
    // Going offline and online again gives each round the same start. The calls this causes are
    // cleared before the sign is raised.
    network.UpdateConnectionStatus(false);
    network.UpdateConnectionStatus(true);
    ads->Calls.clear();
    ads->Happened.Raise(Kind::Interstitial, sign);
    EXPECT_THAT(ads->Calls, fresh) << int(sign);
  }
  // Three signs give two events: a failed load concerns nobody who waits for an advert, so it is
  // not passed on.
  EXPECT_EQ(heard, (std::vector{AdEvent::InterstitialClosed, AdEvent::AdNotShown}));
}

// Whoever waits for an advert must hear one end of it, even when the connection goes first. Each
// case lists the signs that come before the loss and the single event expected from then on.
TEST(OnlineGame, BridgedInterstitialsEndWithTheConnection) {
  TestGame game;
  const auto ads = std::make_shared<Testing::RecordingAds>();
  game.App().Ports().Ads = ads;
  const OnlineSettings settings;
  BridgedAdNetwork network(settings);
  network.Init(false, true, false);
  // An advert that has not appeared ends as not shown, and one on the screen ends as closed. In
  // the last case it was closed already, and the loss must not report that a second time.
  const std::pair<std::vector<Sign>, AdEvent> cases[] = {
      {{}, AdEvent::AdNotShown},
      {{Sign::Shown}, AdEvent::InterstitialClosed},
      {{Sign::Shown, Sign::Closed}, AdEvent::InterstitialClosed},
  };
  for (const auto& [signs, end] : cases) {
    network.UpdateConnectionStatus(true);
    network.ShowInterstitial();
    // The list is declared before the subscription, so it is destroyed after it and the handler
    // cannot write to a list that is gone.
    std::vector<AdEvent> heard;
    const auto happened = network.Happened.Subscribe([&](AdEvent event, bool) {
      if (event != AdEvent::InterstitialOpened) heard.push_back(event);
    });
    for (const Sign sign : signs) ads->Happened.Raise(Kind::Interstitial, sign);
    network.UpdateConnectionStatus(false);
    EXPECT_EQ(heard, std::vector{end}) << signs.size();
  }
}

// The reward depends on time that counts from the moment the video appears. Eleven seconds of
// waiting pay nothing if it never did, while a video that did appear pays after them even if it is
// closed early.
TEST(OnlineGame, VideosThatNeverAppearedPayNothing) {
  TestGame game;
  IServiceLocator& services = game.Locator();
  const auto ads = std::make_shared<Testing::RecordingAds>();
  game.App().Ports().Ads = ads;
  // Init and Advertising are reached through the concrete class, so the interface from the locator
  // is cast down to it.
  auto& adverts = dynamic_cast<AdvertisingController&>(*services.AdvertisingController());
  adverts.Init(true, true, false, true);
  game.RunUntil([&] { return adverts.Advertising() != nullptr; });
  UIManager& screens = UIManager::Instance();
  screens.Register<RewardedVideoWatchPanel>(services);
  for (const bool hasAppeared : {false, true}) {
    int paid = 0;
    RewardedVideoWatchPanelOptions offer;
    offer.Watched = [&](const auto&) { ++paid; };
    screens.Show(PanelType::RewardedVideoWatchPanel, std::move(offer));
    dynamic_cast<RewardedVideoWatchPanel&>(*screens.ActivePanel()).ClickWatch();
    if (hasAppeared) ads->Happened.Raise(Kind::Rewarded, Sign::Shown);
    // The same eleven seconds pass in both rounds. The Shown sign before them and the sign after
    // them are what differs.
    for (const double end = Engine::Time::Real() + 11; Engine::Time::Real() < end;) game.Run();
    ads->Happened.Raise(Kind::Rewarded, hasAppeared ? Sign::ClosedEarly : Sign::NotShown);
    EXPECT_EQ(paid, int(hasAppeared));
  }
}

// The host is told how many seconds are left until an advert break. Without adverts there must be
// no countdown, and with them it has to repeat until the shared game ends.
TEST(OnlineGame, WhoeverHostsAnnouncesAdvertBreaksWhereThereAreAdverts) {
  TestGame game({}, 0.5f);
  game.Locator().SetGameData(TestGame::NewWorld());
  game.Locator().GameData()->IsPeer2PeerServer = true;
  AdvertisingController adverts(game.Locator());
  std::vector<int> told;
  const auto heard = adverts.CommercialBreakComes.Subscribe([&](int seconds) { told.push_back(seconds); });
  adverts.SetPeer2PeerGame(true);
  // At half a second a frame this is 1000 seconds, far more than a whole countdown of 60.
  game.Run(2000);
  EXPECT_TRUE(told.empty());
  adverts.SetPeer2PeerGame(false);

  // The shared game was switched off above and is switched on again after the port has changed, so
  // the countdown starts with adverts at hand.
  game.App().Ports().Ads = std::make_shared<Testing::RecordingAds>();
  adverts.SetPeer2PeerGame(true);
  game.RunUntil([&] { return told.size() == 14; });
  // Thirteen numbers make one countdown: 60, 30 and then 10 down to 0. The fourteenth is the 60
  // that opens the next one.
  EXPECT_EQ(told, (std::vector{60, 30, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0, 60}));
  adverts.SetPeer2PeerGame(false);
  // 100 frames are 50 seconds. A countdown still running would have told 30 within them.
  game.Run(100);
  EXPECT_EQ(told.size(), 14u);
}

// Owner, Admin and Write allow writing when the stored value is exactly one of them. Owner and
// Admin combined is a value of its own and is refused, just like Read and a key without an entry.
TEST(OnlineGame, WritingNeedsOneOfThreeRights) {
  using KitloCore::AccessMode;
  TestGame game;
  // The table of rights belongs to the concrete class, which the interface does not show.
  auto& root = dynamic_cast<WexlorRoot&>(*game.Locator().NetRoot());
  const std::pair<const char*, AccessMode> rights[] = {{"owner", AccessMode::Owner},
                                                       {"admin", AccessMode::Admin},
                                                       {"builder", AccessMode::Write},
                                                       {"guest", AccessMode::Read},
                                                       {"both", AccessMode::Owner | AccessMode::Admin}};
  for (const auto& [key, mode] : rights) root.Accesses.insert({{"", key}, mode});
  std::string allowed;
  for (const char* key : {"owner", "admin", "builder", "guest", "both", "stranger"})
    if (root.IsCanWrite(key)) allowed += std::string(key) + " ";
  EXPECT_EQ(allowed, "owner admin builder ");
}

// Encrypting and decrypting must give the score back, from 0 up to the largest 64-bit value. The
// text has 11 characters for each of the four scores, whatever their size.
TEST(OnlineGame, ScoresAreStoredInAFormThatCanBeRead) {
  OnlineSettings settings;
  settings.GameServices.ScoreMask = 0x1234'5678'9ABC'DEF;
  const LeaderboardController scores(settings);
  for (int64_t score : {int64_t(0), int64_t(1), int64_t(77'000), INT64_MAX}) {
    EXPECT_EQ(scores.Encrypt(score).size(), 11u);
    EXPECT_EQ(scores.Decrypt(scores.Encrypt(score)), score);
  }
  // Text that cannot be decrypted yields 0 and a line in the log, not an exception.
  const Testing::ExpectedLog damaged("Can not load (s) data");
  EXPECT_EQ(scores.Decrypt("?"), 0);
}

// When reading fails, the constructors have to throw. An object that started out empty instead
// could later store its emptiness over data that is still there.
TEST(OnlineGame, WhatCannotBeReadIsNotWrittenOver) {
  for (const char* name : {"preferences.txt", "transactions.json", "purchases.json"}) {
    const std::filesystem::path file = testing::TempDir() + "unreadable/" + name;
    // Folders left by an earlier run do no harm, since create_directories accepts those that
    // exist.
    std::filesystem::create_directories(file);  // a folder in place of the file makes every read fail
    const Testing::ExpectedLog failed(name);
    EXPECT_THROW(Engine::Preferences{file}, std::runtime_error);
    EXPECT_THROW(TransactionRepository{file}, std::runtime_error);
    EXPECT_THROW(PurchaseRepository{file}, std::runtime_error);
  }
}

// There is hardly anything to compare here: the test passes when screens and worlds get through
// four kinds of senseless answers.
TEST(OnlineGame, AnswersWithoutSenseBringNobodyDown) {
  using Trouble = Tools::OnlineService::Trouble;
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  UIManager& screens = UIManager::Instance();
  game.RunUntil([&] { return game.Locator().UserData()->PlayerRegistered() && screens.ActivePanel(); });
  const Testing::ExpectedLog refused("The answer lacks a time");
  for (int kind = 0; kind < 4; ++kind) {
    // For this trouble Status carries the kind of nonsense, from 0 to 3. Calls other than GET are
    // answered as usual.
    service.Fail({.Kind = Trouble::Senseless, .Status = kind, .Count = -1, .Only = "GET"});
    // Without this, a screen could live on an answer that was kept from the round before.
    game.Locator().RestApiClient()->InvalidateCache();
    for (const PanelType screen : {PanelType::DailyRewardPanel, PanelType::SkinsPanel, PanelType::MinigameModePanel,
                                   PanelType::PromoPanel, PanelType::NewsPanel}) {
      // Screens that are not registered are passed over, so the list may name more than the game
      // has.
      if (!screens.Has(screen)) continue;
      screens.Show(screen);
      game.Run(10);
      screens.RaiseBackClicked();
    }
    game.Enter();
    game.Run(20);
    game.Leave();
  }
}

// The chest is opened on two days in the same game. Its sparkles have to end in the same place
// both times, so the second opening may not start from where the first left them.
TEST(OnlineGame, TheChestOfEachDailyGiftOpensAlike) {
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  UIManager& screens = UIManager::Instance();
  game.RunUntil([&] { return game.Locator().UserData()->PlayerRegistered() && screens.ActivePanel(); });
  const auto part = [&](const char* name) { return Engine::FindPart(screens.ActivePanel()->Root(), name); };
  const auto waitFor = [&](const char* name, bool isShown = true) {
    game.RunUntil([&] { return part(name)->IsActiveInTree() == isShown; });
  };
  // Status 204 means success without content, so the screen gets an answer it can do nothing with.
  service.Fail({.Kind = Tools::OnlineService::Trouble::Status, .Status = 204, .Only = "GET /api/DailyReward"});
  screens.Show(PanelType::DailyRewardPanel);
  waitFor("NoConnection");  // an answer without gifts counts as none
  for (int day = 1; day <= 2; ++day) {
    // On the first day this leaves the screen without a connection, on the second the one with the
    // opened chest.
    screens.RaiseBackClicked();
    screens.Show(PanelType::DailyRewardPanel);
    waitFor("Claim");
    part("Claim")->Find<Engine::Button>()->Press();
    // The sparkle has to be seen before its vanishing is awaited. It is hidden at first, so the
    // second wait alone would end at once.
    waitFor("Sparkles/S1");
    waitFor("Sparkles/S1", false);
    EXPECT_NEAR(Engine::RectNode::Of(*part("Sparkles/S1")).AnchoredPosition().x, 260, 1) << "on day " << day;
    service.PassDay();
  }
}

// The countdown is watched through three changes, and each has to be a step of exactly one second.
// Frames of 0.03 seconds do not add up to whole seconds, so a remainder dropped at each step would
// in time skip one.
TEST(OnlineGame, TheTimeToTheNextGiftLosesNoSecond) {
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()}, 0.03f);  // a second is no whole number of frames
  UIManager& screens = UIManager::Instance();
  game.RunUntil([&] { return game.Locator().UserData()->PlayerRegistered() && screens.ActivePanel(); });
  bool isClaimed = false;
  // The gift is claimed without the screen, so that the screen shows the time to the next one as
  // soon as it opens.
  game.Locator().RestApiClient()->ClaimDailyReward([&](int64_t, const CoinsViewModel&) { isClaimed = true; }, {});
  game.RunUntil([&] { return isClaimed; });
  screens.Show(PanelType::DailyRewardPanel);
  // Reads the seconds from the last two characters of the label, so a text ending in 07 gives 7.
  // While the label is hidden or empty the result is -1.
  const auto second = [&] {
    const Engine::ObjectRef time = Engine::FindPart(screens.ActivePanel()->Root(), "TimeToNextReward");
    const std::string text = time->IsActiveInTree() ? time->Find<Engine::Label>()->Text() : "";
    return text.empty() ? -1 : std::stoi(text.substr(text.size() - 2));
  };
  game.RunUntil([&] { return second() >= 0; });
  for (int last = second(), i = 0; i < 3; ++i) {
    game.RunUntil([&] { return second() != last; });
    // Adding 59 and taking the rest by 60 steps back by one without going negative: 30 gives 29,
    // and 0 gives 59.
    EXPECT_EQ(second(), (last + 59) % 60);
    last = second();
  }
}

// The answer to a claim comes when its screen has been left and opened again, shortly before the next gift.
TEST(OnlineGame, AGiftThatIsPaidLateDoesNotBlockTheNext) {
  Tools::OnlineService service;
  TestGame game({.Server = service.Address()});
  UIManager& screens = UIManager::Instance();
  game.RunUntil([&] { return game.Locator().UserData()->PlayerRegistered() && screens.ActivePanel(); });
  const auto part = [&](const char* name) { return Engine::FindPart(screens.ActivePanel()->Root(), name); };
  const auto claim = [&] {
    game.RunUntil([&] { return part("Claim")->IsActiveInTree(); });
    part("Claim")->Find<Engine::Button>()->Press();
  };
  screens.Show(PanelType::DailyRewardPanel);
  const int before = service.Coins();
  // The loop after the claim runs no frames. The service has paid, but the game cannot handle the
  // answer until the screen has been closed and opened again.
  claim();
  while (service.Coins() == before) std::this_thread::yield();  // the game does not hear of it yet
  service.PassDay(5);
  screens.RaiseBackClicked();
  screens.Show(PanelType::DailyRewardPanel);
  // These frames bring the gifts to the new screen and give the late answer its chance to arrive
  // there.
  game.RunUntil([&] { return part("RewardsContainer")->IsActiveInTree(); });
  const int paid = service.Coins();
  service.PassDay();
  // Claim waits for its button to become active, so a screen still held up by the earlier claim
  // would not get past this.
  claim();
  game.RunUntil([&] { return service.Coins() > paid; });
}

// A file that can be read but holds broken JSON does not stop the game: the repository starts
// empty, logs it and can be written again.
TEST(OnlineGame, DamagedTransactionsAreSetAside) {
  const std::filesystem::path file = testing::TempDir() + "transactions.json";
  ASSERT_TRUE(Engine::Files::WriteText(file, "[{"));
  const Testing::ExpectedLog damaged("Cannot load transactions");
  TransactionRepository transactions(file);
  EXPECT_TRUE(transactions.GetAll().empty());
  transactions.Put({Transaction{.Amount = 5}, true});
  // A second repository reads the same file, which shows that Put has stored the transaction and
  // not just kept it in memory.
  const TransactionRepository again(file);
  ASSERT_EQ(again.GetAll().size(), 1u);
  // The transaction was made without naming an id, so both sides have to agree on the one that was
  // stored with it.
  EXPECT_EQ(again.GetAll()[0].TransactionId, transactions.GetAll()[0].TransactionId);
  EXPECT_TRUE(again.GetAll()[0].IsOpen);
}

}  // namespace
}  // namespace Qel::Quarvo
