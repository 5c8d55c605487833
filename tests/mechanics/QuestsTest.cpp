// The tasks: what counts, what is paid, and that the chain never breaks.
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/frame/Application.h"
#include "engine/platform/Preferences.h"
#include "engine/platform/Window.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/ui/Control.h"
#include "engine/ui/Ui.h"
#include "entities/Entity.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/quests/QuestCondition.h"
#include "mechanics/quests/QuestSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ILocalizationController.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {
namespace {

// Must be the id of a task that pays coins; the test on coins checks that they grow when it is
// finished.
constexpr int FIRST_WITH_COINS = 4;

// The id of the first active task, or -1 when there is none.
int ActiveId(TestPlay& play) {
  const auto& quests = play.Player().QuestsJournal()->ActiveQuests();
  return quests.empty() ? -1 : quests.front()->Id;
}

// Goes on from wherever the chain stands and does nothing if it is already at id or beyond. The
// tasks are marked as complete directly, so nothing that they ask for is really done or given.
void Reach(TestPlay& play, int id) {  // completes all tasks before this one
  QuestsJournal& journal = *play.Player().QuestsJournal();
  for (int i = ActiveId(play); i < id; ++i) {
    ASSERT_EQ(ActiveId(play), i);
    for (const QuestPtr& quest : journal.ActiveQuests()) quest->SetComplete();
    journal.CompleteQuest();
  }
}

TEST(Quests, EachFollowsTheOneBeforeAndPaysOnce) {
  TestPlay play;
  QuestsJournal& journal = *play.Player().QuestsJournal();
  ASSERT_EQ(ActiveId(play), 0);
  // Another screen than the one asked for must leave the task open.
  journal.ProcessOpenPanel(PanelType::WikiPanel);
  EXPECT_EQ(journal.ActiveQuests().front()->Status(), Status::Active);
  journal.ProcessOpenPanel(PanelType::InventoryPanel);
  // The reward is paid at once, without a tick; the next task follows within two ticks, and only
  // the notice waits longer.
  EXPECT_EQ(play.Player().PlayerStats()->TotalExperience(), 3);
  play.Tick(2);
  EXPECT_EQ(ActiveId(play), 1) << "what he does meanwhile counts";
  EXPECT_FALSE(play.HasShown(PanelType::QuestCompletedPanel));
  play.Tick(25);
  EXPECT_TRUE(play.HasShown(PanelType::QuestCompletedPanel));

  // Leaving and coming back must neither repeat the task nor pay for it a second time.
  play.ComeBack();
  EXPECT_EQ(ActiveId(play), 1);
  EXPECT_EQ(play.Player().PlayerStats()->TotalExperience(), 3);
  play.Give(ItemId::Wood);
  // A single log finishes task 1 and pays 3 more: 3 + 3 = 6.
  EXPECT_EQ(play.Player().PlayerStats()->TotalExperience(), 6);
}

TEST(Quests, WhatIsDoneIsToldInAQuietMoment) {
  TestPlay play;
  play.Player().PlayerStats()->ReceiveDamage(1, KitloCore::DamageType::Falling, KitloCore::EntityId::NotSet);
  play.Player().QuestsJournal()->ProcessOpenPanel(PanelType::InventoryPanel);
  play.Tick(90);  // 4.5 s after the hit
  EXPECT_FALSE(play.HasShown(PanelType::QuestCompletedPanel));
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  // With these 60 ticks, 7.5 s have passed since the hit, so now it is the open menu that holds
  // the notice back.
  play.Tick(60);
  EXPECT_FALSE(play.HasShown(PanelType::QuestCompletedPanel)) << "over another screen";
  UIManager::Instance().ReturnToMainPanel();
  // The quiet time starts anew when the menu closes: after 15 ticks, 0.75 s, there is nothing yet;
  // after 25, 1.25 s, the notice is there.
  play.Tick(15);
  EXPECT_FALSE(play.HasShown(PanelType::QuestCompletedPanel)) << "at once";
  play.Tick(10);
  EXPECT_TRUE(play.HasShown(PanelType::QuestCompletedPanel));
}

TEST(Quests, TheNextOneIsToldAtOnceAndADoublePressDoesNotTakeItAwayUnread) {
  const auto collect = [] {
    Engine::Ui::PressKey(
        Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Collect")->Find<Engine::Control>());
    Engine::Ui::ReleaseKey();
  };
  // Both ways of closing a notice, the back key and its own button, have to keep the same rule.
  for (const bool byEscape : {false, true}) {
    SCOPED_TRACE(byEscape ? "Escape" : "Collect");
    TestPlay play({.HasWindow = true});
    play.Player().QuestsJournal()->ProcessOpenPanel(PanelType::InventoryPanel);
    play.Tick(2);
    // Finishes the second task before the first has been told, so that two notices are waiting.
    play.Give(ItemId::Wood);
    // Counts how often a notice was shown, which tells the second from the first although both are
    // the same screen.
    const auto told = [&] {
      return std::ranges::count(play.Screens, PanelType::QuestCompletedPanel, &TestPlay::Screen::Type);
    };
    play.TickUntil([&] { return told() == 1; });
    // A second passes, so that the first notice may be closed by a press.
    play.Tick(20);
    const auto isOpen = [] { return UIManager::Instance().ActivePanel()->Type() == PanelType::QuestCompletedPanel; };
    const auto leave = [&] {
      byEscape ? UIManager::Instance().RaiseBackClicked(true) : collect();
      play.Tick(2);
    };
    leave();
    EXPECT_EQ(told(), 2);
    // This press comes only two ticks after the second notice appeared and must not close it.
    // After 20 more ticks the same press does.
    leave();
    ASSERT_TRUE(isOpen());
    play.Tick(20);
    leave();
    EXPECT_FALSE(isOpen());
  }
}

TEST(Quests, NothingIsToldWhileAFoeIsNear) {
  struct Case {
    const char* Name;
    KitloCore::EntityId Who;
    // Blocks between him and the creature. 5 and 11 lie on either side of the distance at which a
    // foe counts.
    int Away;
    bool Waits;
  };
  const Case cases[] = {{"a zombie", KitloCore::EntityId::Zombie, 5, true},
                        {"a zombie far away", KitloCore::EntityId::Zombie, 11, false},
                        {"a cow", KitloCore::EntityId::Cow, 5, false}};
  for (const Case& c : cases)
    for (const bool goes : {true, false}) {
      TestPlay play;
      const Vector3i cage = TestPlay::START + Vector3i(0, 0, c.Away), corner(1, 2, 1);
      // A stone box of 3 by 4 by 3 with a hollow of one by two: the creature can neither come
      // nearer nor hit him, so only its distance and its kind matter.
      play.Fill(cage - Vector3i(1, 1, 1), cage + corner, BlockData(ItemId::Stone, 0));
      play.Fill(cage, cage + Vector3i(0, 1, 0), BlockData());
      Entity* creature = play.Spawn(c.Who, cage);
      ASSERT_TRUE(creature) << c.Name;
      play.Player().QuestsJournal()->ProcessOpenPanel(PanelType::InventoryPanel);
      play.Tick(100);
      EXPECT_EQ(play.HasShown(PanelType::QuestCompletedPanel), !c.Waits) << c.Name;
      if (goes) play.Services().EntityLifeCycleSystem()->DisposeEntity(creature->Chunk(), *creature);
      // Once the foe is gone, two ticks are enough, as the rest of the quiet time is long over. If
      // it stays, the notice must still come in the end: 100 + 550 ticks are 32.5 s.
      play.Tick(goes ? 2 : 550);
      EXPECT_TRUE(play.HasShown(PanelType::QuestCompletedPanel)) << c.Name << (goes ? " that is gone" : " in a cage");
    }
}

TEST(Quests, WhoeverDiesIsToldWhenHeIsBack) {
  TestPlay play;
  play.Player().QuestsJournal()->ProcessOpenPanel(PanelType::InventoryPanel);
  // Far more than his 20 points of health, so he dies with the notice still waiting.
  play.Player().PlayerStats()->ReceiveDamage(100, KitloCore::DamageType::Falling, KitloCore::EntityId::NotSet);
  play.TickUntil([&] { return play.HasShown(PanelType::DeathPanel); });
  EXPECT_FALSE(play.HasShown(PanelType::QuestCompletedPanel));
  // He comes back the way a player does, through the button of the death screen, which is the last
  // one shown.
  As<DeathPanelOptions>(play.Screens.back().Options)->OkButtonAction();
  play.TickUntil([&] { return play.HasShown(PanelType::QuestCompletedPanel); });
  EXPECT_FALSE(play.Player().PlayerStats()->IsDead());
}

TEST(Quests, NothingIsToldWhileHeLooksAround) {
  TestPlay play({.HasWindow = true});
  play.Player().QuestsJournal()->ProcessOpenPanel(PanelType::InventoryPanel);
  // Three seconds with a movement in each tick, more than twice the 25 ticks after which a notice
  // comes when he is still.
  for (int i = 0; i < 60; ++i) {
    play.Game().App().Window()->Received.Raise({.What = Engine::RawEvent::Kind::PointerMove, .Delta = {3, 0}});
    play.Tick();
  }
  EXPECT_FALSE(play.HasShown(PanelType::QuestCompletedPanel));
  play.Tick(25);
  EXPECT_TRUE(play.HasShown(PanelType::QuestCompletedPanel));
}

TEST(Quests, NothingIsToldBetweenTheTapsOfAThumb) {
  TestPlay play({.HasWindow = true});
  play.Player().QuestsJournal()->ProcessOpenPanel(PanelType::InventoryPanel);
  const auto touch = [&](Engine::RawEvent::Kind what) {
    play.Game().App().Window()->Received.Raise({.What = what, .Id = 1, .Position = {300, 200}});
    // A tap lasts 2 ticks and the pause after it 10, so five taps take 60 ticks, or 3 s. No pause
    // reaches the second of quiet that a notice needs.
    play.Tick(what == Engine::RawEvent::Kind::TouchDown ? 2 : 10);
  };
  for (int tap = 0; tap < 5; ++tap) {
    touch(Engine::RawEvent::Kind::TouchDown);
    touch(Engine::RawEvent::Kind::TouchUp);
  }
  EXPECT_FALSE(play.HasShown(PanelType::QuestCompletedPanel));
  play.Tick(25);
  EXPECT_TRUE(play.HasShown(PanelType::QuestCompletedPanel));
}

TEST(Quests, OneThatWasHalfDoneAtLeavingPaysOnce) {
  TestPlay play;
  Reach(play, 4);  // sticks and planks
  // Half of the task is done before he leaves. The planks alone must finish it afterwards, which
  // shows that the stick was remembered.
  play.Give(ItemId::Stick);
  play.ComeBack();
  ASSERT_EQ(ActiveId(play), 4);
  const int before = play.Player().PlayerStats()->TotalExperience();
  play.Give(ItemId::Wooden_Planks);
  const int paid = play.Player().PlayerStats()->TotalExperience() - before;
  EXPECT_EQ(paid, 5);
  play.Give(ItemId::Stick);  // the game tells once more of things that he has done before
  play.Give(ItemId::Wooden_Planks);
  EXPECT_EQ(play.Player().PlayerStats()->TotalExperience() - before, paid);
}

TEST(Quests, CoinsComeOnceAlsoWhenTheProgramIsKilledBeforeTheWorldIsSaved) {
  TestPlay play;
  Reach(play, FIRST_WITH_COINS);
  // The state that each crash falls back to: the task still open, its coins not yet paid.
  play.Save();
  const auto coins = [&] { return play.Services().CoinsController()->Coins(); };
  const auto finish = [&] {
    // Raises every condition of the task, so that it finishes in the regular way and pays, unlike
    // in Reach.
    for (const auto& condition : play.Player().QuestsJournal()->ActiveQuests().front()->QuestConditions)
      condition->RaiseCondition();
  };
  const int before = coins();
  finish();
  const int paid = coins();
  EXPECT_GT(paid, before);
  // The world forgets the finished task but the coins stay, so doing it again must add nothing.
  // The second round shows that the payment is still remembered after the task was repeated once.
  for (int times = 0; times < 2; ++times) {
    play.Crash();
    ASSERT_EQ(ActiveId(play), FIRST_WITH_COINS);
    EXPECT_EQ(coins(), paid);
    finish();
    EXPECT_EQ(coins(), paid);
  }
  play.ComeBack();
  EXPECT_EQ(Engine::Application::Current().Settings().Get("PaidTasks", ""), "") << "the world knows it now";
}

TEST(Quests, WhatHeHoldsCountsWhenATaskBegins) {
  for (const auto& [leather, status] : {std::pair(12, Status::Complete), std::pair(8, Status::Active)}) {
    SCOPED_TRACE(leather);
    TestPlay play;
    // Given while task 0 is active, long before the leather is asked for. 12 pieces finish task 15
    // as it begins; 8 are too few and leave it open.
    play.Give(ItemId::Leather, leather);
    Reach(play, 15);
    ASSERT_EQ(ActiveId(play), 15);
    EXPECT_EQ(play.Player().QuestsJournal()->ActiveQuests().front()->Status(), status);
  }
}

TEST(Quests, DamagedRecordsLeaveAChainThatGoesOn) {
  TestPlay play;
  KitloCore::PlayerData& record = play.Player().PlayerData();
  for (const QuestPtr& quest : play.Player().QuestsJournal()->ActiveQuests()) quest->SetComplete();
  play.Player().QuestsJournal()->CompleteQuest();
  // 999 and -3 belong to no task and are dropped, so two of the four remain.
  record.CompletedQuests = {0, 7, 999, -3};
  QuestsJournal journal(play.Player(), play.Services());
  EXPECT_EQ(journal.CompletedQuests().size(), 2u);
  const Testing::ExpectedLog expected("Wrong conditions count");
  // Task 12 comes without the data of its conditions, and 1234 is no task at all. Neither may
  // become active.
  record.ActiveQuests = {{.Id = 12, .ConditionDatas = {}}, {.Id = 1234}};
  QuestsJournal damaged(play.Player(), play.Services());
  EXPECT_TRUE(damaged.ActiveQuests().empty());
  damaged.Start();
  ASSERT_EQ(damaged.ActiveQuests().size(), 1u);
  // The chain goes on after the highest finished task, 7, and does not go back to fill the gap
  // from 1 to 6.
  EXPECT_EQ(damaged.ActiveQuests().front()->Id, 8);
}

TEST(Quests, TheRemoteConfigurationCanSwitchThemOff) {
  TestPlay play;
  const auto config = std::make_shared<Testing::RecordingRemoteConfig>();
  // Replaced while the game runs; the journal asks for the value whenever GetQuestsStatus is
  // called, so no new journal is needed.
  Engine::Application::Current().Ports().RemoteConfig = config;
  QuestsJournal& journal = *play.Player().QuestsJournal();
  journal.GetQuestsStatus();  // the configuration has no value for quests yet
  // A missing value leaves the tasks on; only an explicit one switches them off.
  EXPECT_TRUE(journal.QuestsEnabled());
  config->Values["quests_enabled"] = "false";
  journal.GetQuestsStatus();
  EXPECT_FALSE(journal.QuestsEnabled());
}

TEST(Quests, EveryOneHasItsTextsAndItsReward) {
  TestPlay play;
  const std::vector<QuestPtr> all = QuestSet::GetAllQuests();
  // The chain has the ids 0 to 59. A new task needs a name and a reward here, and a deed in the
  // test that plays them all.
  ASSERT_EQ(all.size(), 60u);
  for (const QuestPtr& quest : all) {
    EXPECT_FALSE(play.Services().LocalizationController()->GetQuestName(quest->Id).empty()) << quest->Id;
    EXPECT_FALSE(quest->QuestRewards.empty()) << quest->Id;
  }
}

}  // namespace
}  // namespace Qel::Quarvo
