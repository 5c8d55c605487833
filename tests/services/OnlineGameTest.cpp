// The whole game with an online service, and with adverts and statistics that only take notes.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/platform/Files.h"
#include "engine/platform/ports/SystemPorts.h"
#include "items/ItemSet.h"
#include "mechanics/stations/BrewingStand.h"
#include "player/stats/IPlayerStats.h"
#include "services/adverts/AdvertisingController.h"
#include "services/coins/TransactionRepository.h"
#include "services/games/LeaderboardController.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerController.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/ports/IRestApiClient.h"
#include "shell/ports/IUserData.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/TestGame.h"
#include "tools/standin/StandIn.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {
namespace {

using Sign = Engine::IAds::Sign;
using Kind = Engine::IAds::Kind;

TEST(OnlineGame, CoinsArriveOnceAlsoWhenThePlayerLeavesBeforeTheAnswerOrThereIsNone) {
  Tools::StandIn service;
  const GameOptions options{.Server = service.Address()};
  int expected = 0;
  {
    const Testing::ExpectedLog refused("api/Coins");
    TestGame game(options);
    CoinsController& coins = *game.Locator().CoinsController();
    game.Locator().RestApiClient()->RequestCoins(
        [&](int64_t, const CoinsViewModel& now) { coins.SyncCoinsAmount(now); }, {});
    game.RunUntil([&] { return coins.Coins() > 0; });
    expected = coins.Coins() + 30;
    service.Fail({.Kind = Tools::StandIn::Trouble::CutOff, .Only = "POST /api/Coins"});
    coins.GrantCoins(10);
    game.RunUntil([&] { return coins.Coins() == expected - 20; });
    coins.GrantCoins(20);
  }
  for (int run = 0; run < 2; ++run) {
    TestGame game(options, 0.05f, true);
    game.RunUntil([&] { return service.Coins() == expected; });
    game.Run(50);
    EXPECT_EQ(service.Coins(), expected);
    EXPECT_EQ(game.Locator().CoinsController()->Coins(), expected);
  }
}

// Leaving a world and entering the menu wait for this.
TEST(OnlineGame, WhateverFollowsAnAdvertHappensOnce) {
  TestGame game;
  const auto ads = std::make_shared<Testing::RecordingAds>();
  game.App().Ports().Ads = ads;
  AdvertisingController adverts(game.Locator());
  int count = 0;
  auto goOn = [&count] { ++count; };
  adverts.ShowWithTimeCheckInterstitial(true, goOn);
  EXPECT_EQ(count, 1) << "there is no network yet";
  adverts.Init(true, true, false, true);
  adverts.TurnOnInterstitial();
  game.RunUntil([&] { return adverts.Advertising() != nullptr; });

  adverts.ShowWithTimeCheckInterstitial(true, goOn);
  EXPECT_EQ(count, 1) << "the advert is shown";
  ads->Happened.Raise(Kind::Interstitial, Sign::Shown);
  ads->Happened.Raise(Kind::Interstitial, Sign::Closed);
  ads->Happened.Raise(Kind::Interstitial, Sign::Closed);
  EXPECT_EQ(count, 2);
  adverts.ShowWithTimeCheckInterstitial(false, goOn);
  EXPECT_EQ(count, 3) << "too soon for the next";
  adverts.ShowInterstitial(goOn);
  ads->Happened.Raise(Kind::Interstitial, Sign::NotShown);
  EXPECT_EQ(count, 4);
  ads->WillShow = false;
  adverts.ShowInterstitial(goOn);
  EXPECT_EQ(count, 5);
  ads->IsLoaded = false;
  adverts.ShowInterstitial(goOn);
  EXPECT_EQ(count, 6);
}

TEST(OnlineGame, PurseIsThereAgainAfterAWorld) {
  const Tools::StandIn service;
  TestGame game({.Server = service.Address()});
  const auto isShown = [] {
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
  Tools::StandIn service;
  TestGame game({.Server = service.Address()});
  UIManager& screens = UIManager::Instance();
  const auto hasMenu = [&] {
    return screens.ActivePanel() && screens.ActivePanel()->Type() == PanelType::GameModePanel;
  };
  game.RunUntil([&] { return game.Locator().UserData()->PlayerRegistered() && hasMenu(); });
  service.Fail({.Kind = Tools::StandIn::Trouble::Late, .Seconds = 0.03, .Count = -1});
  service.TakeCalls();
  const auto visit = [&] {
    game.Locator().RestApiClient()->InvalidateCache();
    for (const PanelType screen : {PanelType::DailyRewardPanel, PanelType::SkinsPanel, PanelType::MinigameModePanel}) {
      screens.Show(screen);
      game.Run(2);
      screens.RaiseBackClicked();
    }
  };
  visit();
  game.Enter();
  game.Locator().RestApiClient()->RequestCoins([](int64_t, const CoinsViewModel&) {}, {});
  game.Run(3);
  game.Leave();
  game.RunUntil(hasMenu);
  visit();
  EXPECT_GT(service.TakeCalls().size(), 3u);
  screens.Show(PanelType::SkinsPanel);
  game.Run();
  game.Quit();
}

TEST(OnlineGame, StatisticsHearHowThePlayerDied) {
  TestGame game;
  const auto heard = std::make_shared<Testing::RecordingAnalytics>();
  game.App().Ports().Analytics = heard;
  game.Locator().AnalyticsReporter()->Init();
  const auto world = TestGame::NewWorld();
  world->WorldData.GameType = GameType::Survival;
  game.Enter(world);
  IPlayerController* player = game.Locator().Network()->PlayerManager().GetLocalPlayer();
  player->PlayerStats()->ReceiveDamage(100, DamageType::Falling, EntityId::NotSet);
  EXPECT_THAT(heard->Calls,
              testing::Contains(testing::AllOf(testing::StartsWith("Death_Reason Game_Type=Survival"),
                                               testing::HasSubstr("Reason_Name=Falling Sequence_Number=1"))));
}

TEST(OnlineGame, StatisticsHearOfEachBottleAndOfWhatIsGivenUp) {
  TestGame game;
  const auto heard = std::make_shared<Testing::RecordingAnalytics>();
  game.App().Ports().Analytics = heard;
  game.Locator().AnalyticsReporter()->Init();
  game.Enter();
  BrewingStand stand(game.Locator(), DimensionType::Upper, {0, 70, 0}, "");
  for (auto slot : {BrewingStand::Left, BrewingStand::Right})
    ASSERT_EQ(stand.AddBottle(slot, ItemSet::GetItemClone(ItemId::Potion, 0), false), 1);
  const ItemPtr wart = ItemSet::GetItemClone(ItemId::Nether_Wart_Item, 0);
  heard->Calls.clear();
  stand.AddIngredient(wart, 1, false);
  stand.OnTick(1);
  stand.TakeIngredient(false);
  stand.AddIngredient(wart, 1, false);
  for (int tick = 0; tick < BrewingStand::TickToBrew; ++tick) stand.OnTick(tick);
  using testing::AllOf, testing::HasSubstr, testing::Not, testing::StartsWith;
  const auto done = AllOf(StartsWith("Craft "), HasSubstr("Item_Type=Potion Craft_Type=Brewing_Stand"),
                          HasSubstr("Result=Completed"));
  const auto givenUp = AllOf(StartsWith("Craft "), Not(HasSubstr("Item_Name")), HasSubstr("Result=Cancel"));
  EXPECT_THAT(heard->Calls, testing::ElementsAre(givenUp, done, done));
}

TEST(OnlineGame, ScoresAreStoredInAFormThatCanBeRead) {
  OnlineSettings settings;
  settings.GameServices.ScoreMask = 0x1234'5678'9ABC'DEF;
  const LeaderboardController scores(settings);
  for (int64_t score : {int64_t(0), int64_t(1), int64_t(77'000), INT64_MAX}) {
    EXPECT_EQ(scores.Encrypt(score).size(), 11u);
    EXPECT_EQ(scores.Decrypt(scores.Encrypt(score)), score);
  }
  const Testing::ExpectedLog damaged("Can not load (s) data");
  EXPECT_EQ(scores.Decrypt("?"), 0);
}

TEST(OnlineGame, DamagedTransactionsAreSetAside) {
  const std::filesystem::path file = testing::TempDir() + "transactions.json";
  ASSERT_TRUE(Engine::Files::WriteText(file, "[{"));
  const Testing::ExpectedLog damaged("Cannot load transactions");
  TransactionRepository transactions(file);
  EXPECT_TRUE(transactions.GetAll().empty());
  transactions.Put({Transaction{.Amount = 5}, true});
  const TransactionRepository again(file);
  ASSERT_EQ(again.GetAll().size(), 1u);
  EXPECT_EQ(again.GetAll()[0].TransactionId, transactions.GetAll()[0].TransactionId);
  EXPECT_TRUE(again.GetAll()[0].IsOpen);
}

}  // namespace
}  // namespace Qel::Quarvo
