// The player dies, is asked, and comes back or goes.
#include <gtest/gtest.h>

#include "engine/platform/Window.h"
#include "entities/drops/DropableItem.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/potions/PotionSet.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IBuildManager.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/ISaveManager.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/dialogs/DeathPanel.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Kills the player and waits until he is asked what to do. He stays dead until the caller runs
// OkButtonAction of the result, so a test can change things in between.
std::shared_ptr<const DeathPanelOptions> Die(TestPlay& play) {
  play.Player().PlayerStats()->SetHealth(0);
  play.TickUntil([&] { return play.HasShown(PanelType::DeathPanel); });
  return As<DeathPanelOptions>(play.Screens.back().Options);
}

TEST(DeathTest, HeWakesWhereHeBegan) {
  TestPlay play;
  const Vector3i home = play.Player().PlayerData().RespawnPosition;
  // Away from home, so that waking at home cannot be mistaken for having stayed where he died.
  play.Stand(home + Vector3i(12, 0, 3));
  play.Give(ItemId::Torch, 5);
  play.Player().PlayerStats()->SetTotalExperience(100);

  const auto death = Die(play);
  // The only thing dropped is his experience; the torches must not lie there, since he keeps them.
  ASSERT_EQ(play.Services().DropManager()->Items().size(), 1u);
  EXPECT_GT(play.Services().DropManager()->Items()[0]->ExperienceCount, 0);
  IEffectManager& effects = *play.Player().PlayerMob()->Effects();
  // Given after the death, so clearing the effects at the moment of death is not enough; they have
  // to be cleared when he wakes.
  effects.AddPotion(PotionSet::GetPotion(PotionType::Slowness, 0));  // as a beacon does
  death->OkButtonAction();
  play.TickUntil([&] { return !play.Player().PlayerStats()->IsDead(); });
  EXPECT_TRUE(effects.Potions().empty()) << "what met him after his death";
  play.Tick(20);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), home);
  EXPECT_EQ(play.Player().PlayerStats()->Health(), 20);
  EXPECT_EQ(play.Player().PlayerStats()->Hunger(), 20);
  EXPECT_EQ(play.Player().PlayerStats()->TotalExperience(), 0);
  EXPECT_EQ(play.Carries(ItemId::Torch), 5) << "he keeps what he carries";
}

// Visitors of a server's map fly when they come. This map begins among trees, with free ground beside its start.
TEST(DeathTest, AVisitorStandsOnTheGroundAfterRespawn) {
  constexpr Vector3i START{-243, 126, 303};
  for (const GameType rules : {GameType::Creative, GameType::Survival}) {
    TestPlay play({.GameType = rules, .WorldType = KitloCore::WorldType::Endless, .World = [START](GameData& game) {
                     game.WorldData.MultiplayerType = MultiplayerType::Spectator;
                     game.WorldData.RandomSeed = 77;
                     game.WorldData.GeneratorData.UseDecorations = true;
                     game.WorldData.WorldSpawnPosition = START;
                   }});
    // The place is copied now, at his first arrival, while the rest is taken by reference. Each
    // later return is compared with this first place.
    const auto standsThere = [&, home = play.Player().PlayerMob()->VoxelPosition()] {
      play.Tick(2);
      play.TickUntil([&] { return play.World().IsWorldBuilded(); });
      play.Tick(20);
      return play.Player().PlayerMob()->VoxelPosition() == home;
    };
    // Once the land around the start is already there, and once he is 800 blocks away and it has
    // to be built again before he can stand on it.
    for (const Vector3i from : {START, START + Vector3i(800, -20, 0)}) {
      SCOPED_TRACE(KitloCore::ToString(rules) + " from " + from.ToString());
      // He is flying when he is brought back, so the return itself has to put him on the ground.
      play.Player().EnableFly(true);
      play.Player().Teleportation()->TeleportTo(from, false);
      play.TickUntil([&] { return play.World().IsWorldBuilded(); });
      play.Player().Resurrect({});
      EXPECT_TRUE(standsThere());
      EXPECT_TRUE(play.Player().PlayerMob()->IsGrounded());
    }
    // He leaves while flying, and that must not carry over into his next visit.
    play.Player().EnableFly(true);
    play.ComeBack();
    EXPECT_TRUE(standsThere()) << "his next visit begins where the first one did";
  }
}

TEST(DeathTest, WhoeverHasBuiltOrPouredLavaOverHisBedWakesBesideIt) {
  for (const ItemId block : {ItemId::Stone, ItemId::Flowing_Lava}) {
    SCOPED_TRACE(KitloCore::ToString(block));
    TestPlay play;
    const Vector3i home = play.Player().PlayerData().RespawnPosition;
    play.Stand(home + Vector3i(12, 0, 3));
    // Fills 5 by 5 columns, three blocks high, with home in the lowest layer. Neither home nor a
    // cell within two blocks of it is free, so a place further out has to be found.
    play.Fill(home - Vector3i(2, 0, 2), home + Vector3i(2, 2, 2), BlockData(block, 0));
    Die(play)->OkButtonAction();
    play.TickUntil([&] { return !play.Player().PlayerStats()->IsDead(); });
    play.Tick(40);
    // Forty ticks have passed, so a place in which he would choke or burn would also show in his
    // health below.
    EXPECT_EQ(play.Id(play.Player().PlayerMob()->VoxelPosition()), ItemId::Air);
    EXPECT_EQ(play.Player().PlayerStats()->Health(), 20);
  }
}

TEST(DeathTest, TheLandComesWithHim) {
  TestPlay play;
  const Vector3i home = play.Player().PlayerData().RespawnPosition, far = home + Vector3i(800, 0, 0);
  play.Player().Teleportation()->TeleportTo(far, false);
  // Waits for the column at the far place as well, because the world may still count as built from
  // before the journey.
  play.TickUntil([&] { return play.World().IsWorldBuilded() && play.World().GetChunk(DimensionType::Upper, far); });
  play.Tick(20);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), far);

  Die(play)->OkButtonAction();
  play.TickUntil([&] { return !play.Player().PlayerStats()->IsDead() && play.World().IsWorldBuilded(); });
  play.Tick(20);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), home);
  EXPECT_TRUE(play.World().GetChunk(DimensionType::Upper, home));
  // The land he left must be gone again, not only the land at home be back.
  EXPECT_FALSE(play.World().GetChunk(DimensionType::Upper, far));
}

TEST(DeathTest, InTheOtherDimensionHeStandsOnGroundWithoutAPortalToo) {
  // Different heights to start from, so that finding ground on the other side does not depend on
  // one lucky height.
  for (const int height : {34, 50, 70, 100}) {
    TestPlay play;
    play.Stand({TestPlay::START.x, height, TestPlay::START.z});
    bool hasLeft = false;
    play.Player().TeleportToAnotherDimension(DimensionType::Nether, [&] { hasLeft = true; });
    // The callback is awaited too: before it has come, a finished world may still be the one he is
    // leaving.
    play.TickUntil([&] { return hasLeft && play.World().IsWorldBuilded(); });
    // Taken right after his arrival. If he had been put into the air or into something harmful,
    // his place or his health would change in the next ticks.
    const Vector3i place = play.Player().PlayerMob()->VoxelPosition();
    play.Tick(20);
    EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), place) << height;
    EXPECT_EQ(play.Player().PlayerStats()->Health(), 20) << height;
  }
}

TEST(DeathTest, HeWakesAlsoWhenHeLeavesWhileHeIsDead) {
  TestPlay play;
  const Vector3i home = play.Player().PlayerData().RespawnPosition;
  play.Stand(home + Vector3i(12, 0, 3));
  // The question is left unanswered, so nothing but coming back can wake him.
  Die(play);
  play.ComeBack();
  play.Tick(20);
  EXPECT_FALSE(play.Player().PlayerStats()->IsDead());
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), home);
}

TEST(DeathTest, WhoDiesInTheLowerDimensionWakesAboveAlsoAfterACrash) {
  // Both ways out of the same death: he answers the question, or the game ends before he can.
  // Either has to lead from the lower dimension to his home above.
  for (const bool isKilled : {false, true}) {
    SCOPED_TRACE(isKilled);
    TestPlay play;
    const Vector3i home = play.Player().PlayerData().RespawnPosition;
    bool hasLeft = false;
    play.Player().TeleportToAnotherDimension(DimensionType::Nether, [&] { hasLeft = true; });
    play.TickUntil([&] { return hasLeft && play.World().IsWorldBuilded(); });
    const auto death = Die(play);
    if (isKilled) {
      play.Crash();
    } else {
      death->OkButtonAction();
      play.TickUntil([&] { return !play.Player().PlayerStats()->IsDead() && play.World().IsWorldBuilded(); });
    }
    play.Tick(20);
    EXPECT_EQ(play.World().CurrentDimension(), DimensionType::Upper);
    EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), home);
  }
}

// The sand is in the air, and so in no cell of the land, when the save is made. It must be saved
// nonetheless and be found on the ground later.
TEST(DeathTest, WhatFallsDuringADeathOrAJourneyIsThereAfterACrash) {
  struct Case {
    const char* Name;
    std::function<void(TestPlay&)> Begin;  // starts the death or journey, which ends with a save
  };
  constexpr Vector3i TOP = TestPlay::START + Vector3i(4, 110, 4);  // sand takes longer from there
  for (const Case& c : {Case{"death", [](TestPlay& play) { play.Player().PlayerStats()->SetHealth(0); }},
                        Case{"journey", [](TestPlay& play) {
                               play.Player().Teleportation()->TeleportTo(TestPlay::START + Vector3i(800, 0, 0), false);
                             }}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Set(TOP, ItemId::Stone);
    play.Set(TOP + Vector3i::Up, ItemId::Sand);
    // Takes away the stone that carries the sand, which starts the fall.
    play.Services().GeneralBuildManager()->Dig(DimensionType::Upper, TOP, nullptr, false);
    bool isSaved = false;
    // Tells when a save is complete, so that the crash comes right after it and not at some chance
    // moment.
    auto saved = play.Services().SaveManager()->RoundEnded.Subscribe([&](int64_t, bool) { isSaved = true; });
    c.Begin(play);
    play.TickUntil([&] { return isSaved; });
    saved = {};

    play.Crash();
    // In one case he was 800 blocks away when the game ended, so he is brought back in both, or
    // the column with the sand might not be loaded.
    play.Player().Teleportation()->TeleportTo(TestPlay::START, false);
    play.TickUntil([&] { return play.World().IsWorldBuilded() && play.World().GetChunk(DimensionType::Upper, TOP); });
    EXPECT_EQ(play.Id({TOP.x, TestPlay::GROUND + 1, TOP.z}), ItemId::Sand);
  }
}

TEST(DeathTest, TheDeadUseNoScreens) {
  TestPlay play({.HasWindow = true});
  const auto shown = [] { return UIManager::Instance().ActivePanel()->Type(); };
  const Vector3i chest = TestPlay::START + Vector3i(0, 0, 2);
  play.Set(chest, ItemId::Chest);
  play.Tap(chest);
  ASSERT_EQ(shown(), PanelType::ChestPanel);
  // Far more than his full health of 20, so he dies with the chest still open.
  play.Player().PlayerStats()->ReceiveDamage(100, DamageType::Hunger, EntityId::NotSet);
  // The chest has to close with the death itself; no tick runs in between.
  EXPECT_EQ(shown(), PanelType::PlayerHUDPanel);
  // Sends a real key press through the window, so the whole way of the input is tested and the
  // dead player must not open a screen with it.
  play.Game().App().Window()->Received.Raise(
      {.What = Engine::RawEvent::Kind::KeyDown, .Code = uint16_t(Engine::Key::E)});
  play.Tick(2);
  EXPECT_EQ(shown(), PanelType::PlayerHUDPanel);
}

// A downloaded world asks whether it was liked before it is left, and closing that question keeps the player in it.
TEST(DeathTest, TheButtonsWorkAgainWhenHeDoesNotLeaveAfterAll) {
  TestPlay play({.HasWindow = true, .HasPlayer = true, .World = [](GameData& world) {
                   world.WorldData.SharedInfo.UniqeId = "17";
                   world.WorldData.SharedInfo.NeedReview = true;
                 }});
  const auto active = [] { return UIManager::Instance().ActivePanel(); };
  play.Player().PlayerStats()->SetHealth(0);
  play.TickUntil([&] { return active()->Type() == PanelType::DeathPanel; });
  auto& death = dynamic_cast<DeathPanel&>(*active());
  const IEffectManager& effects = *play.Player().PlayerMob()->Effects();
  // Meets him after his death, so it must be gone by the time he chooses a button.
  play.Player().PlayerMob()->Effects()->AddPotion(PotionSet::GetPotion(PotionType::Poison, 0));
  // Twice, because the first question, once closed, must leave the button ready for another press.
  for (int i = 0; i < 2; ++i) {
    death.ClickCancel();
    ASSERT_EQ(active()->Type(), PanelType::DialogPanel) << i;
    EXPECT_TRUE(effects.Potions().empty()) << "he would wake with what met him after his death";
    UIManager::Instance().RaiseBackClicked(true);
    // The very same panel has to be on top again, not a new one, as the reference to it is used
    // further on.
    ASSERT_EQ(active(), &death);
  }
  // After two refusals to leave, the other button must still wake him.
  death.ClickOk();
  play.TickUntil([&] { return !play.Player().PlayerStats()->IsDead(); });
}

}  // namespace
}  // namespace Qel::Quarvo
