// Where a player stands when he comes into his world.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <optional>

#include "app/ServiceTable.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/potions/PotionSet.h"
#include "player/ClientPlayerController.h"
#include "player/PlayerDataReaderController.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/ports/INetRoot.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/NoRestApiClient.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// The first return, with the cell free, shows that he comes back to where he stood. The second,
// with stone in that cell, must put him elsewhere.
TEST(StartTest, WhoStandsInABlockIsPutBesideIt) {
  constexpr Vector3i PLACE{10, TestPlay::GROUND + 1, 10};
  TestPlay play;
  play.Stand(PLACE);
  play.Tick(10);
  play.ComeBack();
  play.Tick(10);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), PLACE);

  play.Set(PLACE, ItemId::Stone);  // the stone fills only the cell of his feet
  play.ComeBack();
  play.Tick(10);
  const Vector3i beside = play.Player().PlayerMob()->VoxelPosition();
  EXPECT_NE(beside, PLACE);
  EXPECT_EQ(play.Services().GameData()->WorldData.WorldSpawnPosition, beside) << "the world's start moves along";
}

// A door fills the cell he stands in, much as the stone does in the test before, but it must not
// count as being buried: neither he nor the world's start moves.
TEST(StartTest, WhoStandsInADoorwayStaysThere) {
  constexpr Vector3i PLACE{10, TestPlay::GROUND + 1, 10};
  TestPlay play;
  const Vector3i start = play.Services().GameData()->WorldData.WorldSpawnPosition;
  play.Give(ItemId::Wooden_door);
  // Half a cell below the middle of PLACE is the top of the ground, so the door is set into PLACE
  // itself.
  play.Tap(Engine::Vec3(PLACE.x, PLACE.y - 0.5f, PLACE.z));
  ASSERT_EQ(play.Id(PLACE), ItemId::Wooden_door);
  play.Stand(PLACE);
  play.Tick(10);
  play.ComeBack();
  play.Tick(10);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), PLACE);
  EXPECT_EQ(play.Services().GameData()->WorldData.WorldSpawnPosition, start);
}

// Also on one that somebody has put where he stood.
TEST(StartTest, WhoHasALowBlockUnderHimStandsOnIt) {
  constexpr Vector3i PLACE{10, TestPlay::GROUND + 1, 10};
  constexpr std::pair<ItemId, uint8_t> CASES[] = {
      {ItemId::Stone_Slab, 8}, {ItemId::Carpet, 1}, {ItemId::Oak_Wood_Stairs, 8}, {ItemId::Oak_Fence, 16}};
  TestPlay play;
  for (const auto& [id, height] : CASES) {
    // The block of the last case goes first, so that he stands on the ground when the next one is
    // put into his cell.
    play.Set(PLACE, ItemId::Air);
    play.Stand(PLACE);
    play.Tick(10);
    play.Set(PLACE, BlockData(id, 0).WithHeight(height));
    // In the first round he was saved on the ground and the block came afterwards. In the second
    // he was saved on top of it, where the drop of the first round had left him.
    for (const char* when : {"it was put there", "he has left on it"}) {
      play.ComeBack();
      play.Tick(20);
      const float lies = play.Player().TrPosition().y;
      // 1.2 above the cell's middle is clear of the block, so he falls onto it freely.
      play.Player().Teleportation()->TeleportTo(Engine::Vec3(PLACE.x, PLACE.y + 1.2f, PLACE.z), true);
      play.Tick(20);
      EXPECT_NEAR(lies, play.Player().TrPosition().y, 0.01f) << ToString(id) << ": " << when;
    }
  }
}

// The counterpart of the first test: he is freed from the stone in the same way, but on a map of
// this multiplayer type the world's start must not follow him.
TEST(StartTest, TheStartOfAServersMapStaysWhereABuriedPlayerIsFreed) {
  constexpr Vector3i PLACE{10, TestPlay::GROUND + 1, 10};
  TestPlay play;
  WorldData& world = play.Services().GameData()->WorldData;
  const Vector3i start = world.WorldSpawnPosition;
  play.Stand(PLACE);
  play.Set(PLACE, ItemId::Stone);
  // The callback is called directly here, without leaving the world, so the place has to be
  // written into his record by hand.
  play.Player().PlayerData().SpawnPosition = PLACE;
  world.MultiplayerType = KitloCore::MultiplayerType::WeaponFight;
  dynamic_cast<ClientPlayerController&>(play.Player()).WorldBuildedPostCallback();
  // The type is needed for the callback alone and is set back before the checks, so the rest of
  // the game's life runs as a single player's world.
  world.MultiplayerType = KitloCore::MultiplayerType::None;
  EXPECT_NE(play.Player().PlayerMob()->VoxelPosition(), PLACE);
  EXPECT_EQ(world.WorldSpawnPosition, start);
}

// He stands on a lone stone high in the air. Coming back must neither bring him down to the ground
// nor touch the place of his bed.
TEST(StartTest, WhoStandsAboveEverythingStaysThere) {
  constexpr Vector3i TOP{10, 125, 10};
  TestPlay play;
  play.Set(TOP, ItemId::Stone);
  play.Player().PlayerData().RespawnPosition = {3, TestPlay::GROUND + 1, 3};
  play.Player().Teleportation()->TeleportTo(TOP + Vector3i::Up, true);
  play.Tick(10);
  play.ComeBack();
  play.Tick(10);
  EXPECT_GE(play.Player().TrPosition().y, 125);
  EXPECT_EQ(play.Player().PlayerData().RespawnPosition, Vector3i(3, TestPlay::GROUND + 1, 3)) << "his bed stays his";
}

// The height he had reached by flying must not kill him once flying is gone. That mercy covers the
// first fall alone, which the second, shorter one of 10 blocks proves.
TEST(StartTest, WhoFlewInWhatIsNowASurvivalWorldComesDownUnharmed) {
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  play.Player().EnableFly(true);
  play.Player().Teleportation()->TeleportTo(TestPlay::START + Vector3i(0, 60, 0), true);
  play.Services().GameData()->WorldData.GameType = KitloCore::GameType::Survival;  // as the settings of the world do
  play.ComeBack();
  // Returns the health lost, counted from a full 20. This holds for the second fall too, because
  // the first has cost nothing.
  const auto fall = [&] {
    // He may still count as grounded from before the teleport. Without these ticks the wait below
    // could end before he has begun to fall.
    play.Tick(5);
    play.TickUntil([&] { return play.Player().PlayerMob()->IsGrounded(); });
    play.Tick(5);
    return 20 - play.Player().PlayerStats()->Health();
  };
  EXPECT_EQ(fall(), 0);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), TestPlay::START);
  play.Player().Teleportation()->TeleportTo(TestPlay::START + Vector3i(0, 10, 0), true);
  EXPECT_GT(fall(), 0) << "the next fall hurts";
}

// Neither the depth nor the roof of earth above him may be taken for a fault in his record. His
// bed is once up on the ground and once in the cellar itself, and stays put in both cases.
TEST(StartTest, WhoLeavesOnTheBedrockOfHisCellarComesBackThere) {
  constexpr Vector3i CELLAR{10, 1, 10};
  for (const Vector3i bed : {Vector3i(3, TestPlay::GROUND + 1, 3), CELLAR}) {
    TestPlay play;
    const Vector3i start = play.Services().GameData()->WorldData.WorldSpawnPosition;
    // Hollows out 2 x 3 x 2 cells, starting at y = 1, so that the layer at y = 0 stays as his
    // floor.
    play.Fill(CELLAR, CELLAR + Vector3i(1, 2, 1), BlockData());
    play.Player().PlayerData().RespawnPosition = bed;
    play.Stand(CELLAR);
    play.Tick(10);
    // The second return starts from what the first has written, so a record spoiled on the way
    // would show here.
    for (int i = 0; i < 2; ++i) {
      play.ComeBack();
      play.Tick(10);
      EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), CELLAR);
      EXPECT_EQ(play.Player().PlayerData().RespawnPosition, bed);
      EXPECT_EQ(play.Services().GameData()->WorldData.WorldSpawnPosition, start);
    }
  }
}

// A height of 0 in the record means that only x and z are known. He must then arrive on top of the
// ground in that column, at 0 + GROUND + 1.
TEST(StartTest, WhoseHeightIsNotKnownComesBackOnTheGroundAndKeepsHisBed) {
  constexpr Vector3i UNKNOWN{10, 0, 10}, BED{3, TestPlay::GROUND + 1, 3};
  TestPlay play({.World = [UNKNOWN, BED](GameData& game) {
    // The record is read as that of a world played before, not filled in as for a new one.
    game.WorldData.IsNew = false;
    game.GetPlayerData(GameData::LocalPlayerId)->SpawnPosition = UNKNOWN;
    game.GetPlayerData(GameData::LocalPlayerId)->RespawnPosition = BED;
  }});
  play.Tick(10);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), UNKNOWN + Vector3i(0, TestPlay::GROUND + 1, 0));
  EXPECT_EQ(play.Player().PlayerData().RespawnPosition, BED);
}

// The ground is looked for in the dimension he is in. What is found there may correct the place
// where he stands, but his bed and the world's start belong to the upper one and keep their
// values.
TEST(StartTest, GroundOfTheLowerDimensionSettlesNothingInTheUpperOne) {
  constexpr Vector3i ABOVE{10, 126, 10};  // nobody has looked for ground there yet
  TestPlay play;
  bool isThere = false;
  play.Player().TeleportToAnotherDimension(DimensionType::Nether, [&] { isThere = true; });
  // The flag is needed besides the two questions to the world, since both could already be true
  // for the world he is leaving.
  play.TickUntil([&] { return isThere && play.World().IsWorldBuilded() && play.World().IsSettled(); });
  Vector3i& worldStart = play.Services().GameData()->WorldData.WorldSpawnPosition;
  KitloCore::PlayerData& record = play.Player().PlayerData();
  // All three places get the same value, so whichever of them is moved can be told from the other
  // two.
  record.SpawnPosition = record.RespawnPosition = worldStart = ABOVE;
  // Empties 3 x 5 x 3 cells, from three below to one above, so that nothing near the place can
  // pass for ground.
  play.Fill(ABOVE - Vector3i(1, 3, 1), ABOVE + Vector3i(1, 1, 1), BlockData());  // he does not stand there
  play.Player().Teleportation()->TeleportTo(ABOVE, true);
  dynamic_cast<ClientPlayerController&>(play.Player()).WorldBuildedPostCallback();
  EXPECT_NE(record.SpawnPosition, ABOVE);
  EXPECT_EQ(record.RespawnPosition, ABOVE);
  EXPECT_EQ(worldStart, ABOVE);
}

// A place at the very bottom, shut in on every side, is still a good one as long as his two cells
// are free. With a stone in the lower one he must be moved, yet the world's start stays.
TEST(StartTest, WhoStandsAtTheBottomOfTheLowerDimensionStaysThere) {
  TestPlay play;
  bool isThere = false;
  play.Player().TeleportToAnotherDimension(DimensionType::Nether, [&] { isThere = true; });
  play.TickUntil([&] { return isThere && play.World().IsWorldBuilded() && play.World().IsSettled(); });
  Vector3i place = play.Player().PlayerMob()->VoxelPosition();
  place.y = 1;
  // The box of bedrock is 3 x 4 x 3 cells, from y = 0 to y = 3. The two cells for his body are cut
  // out afterwards; the other way round they would be filled again.
  play.Fill(place - Vector3i(1, 1, 1), place + Vector3i(1, 2, 1), BlockData(ItemId::Bedrock, 0));
  play.Fill(place, place + Vector3i::Up, BlockData());
  play.Stand(place);
  play.Tick(10);
  play.ComeBack();
  play.Tick(10);
  EXPECT_EQ(play.Player().PlayerMob()->VoxelPosition(), place);

  const Vector3i start = play.Services().GameData()->WorldData.WorldSpawnPosition;
  play.Set(place, ItemId::Stone);
  play.ComeBack();
  play.Tick(10);
  EXPECT_NE(play.Player().PlayerMob()->VoxelPosition(), place);
  EXPECT_EQ(play.Services().GameData()->WorldData.WorldSpawnPosition, start) << "nobody starts in this dimension";
}

// Everything set before Save must be there after Crash, and what he did between the two must be
// gone: the other place, the other look and the other slot.
TEST(StartTest, AKilledGameGoesOnFromItsLastSave) {
  constexpr Vector3i PLACE{11, TestPlay::GROUND + 1, 12};
  TestPlay play;
  play.Give(ItemId::Stone, 3);
  play.Player().Hotbar()->Select(2);
  play.Player().PlayerStats()->SetHunger(9);  // too little to heal
  play.Player().PlayerStats()->SetHealth(14);
  play.Player().PlayerMob()->Effects()->AddPotion(PotionSet::GetPotion(PotionType::Slowness, 1, false, 6000, 6000));
  play.Player().PlayerMob()->SetFire(1000);
  play.Stand(PLACE, 70);
  play.Player().Camera()->SetPitch(20);
  play.Tick(5);
  play.Save();
  // These changes come after the save on purpose. Without them the checks below would pass even if
  // nothing had been read back.
  play.Stand({3, TestPlay::GROUND + 1, 3}, 200);
  play.Player().Hotbar()->Select(0);
  play.Tick(5);
  play.Crash();
  // Asked for again after the crash, so that the checks look at the player of the new game.
  IClientPlayerController& player = play.Player();
  EXPECT_EQ(player.PlayerMob()->VoxelPosition(), PLACE);
  EXPECT_NEAR(player.Camera()->GetLook(), 70, 0.1f);
  EXPECT_NEAR(player.Camera()->Pitch(), 20, 0.1f);
  EXPECT_EQ(play.Carries(ItemId::Stone), 3);
  EXPECT_EQ(player.Hotbar()->SelectedSlot(), 2);
  EXPECT_NEAR(player.PlayerStats()->Health(), 14, 2);  // he burns
  EXPECT_EQ(player.PlayerMob()->Effects()->Potions().size(), 1u);
  // He was set alight for 1000 ticks, and a few have passed around the save, so a little less is
  // allowed.
  EXPECT_GT(player.PlayerMob()->GetFireDuration(), 900);
  EXPECT_NE(player.PlayerMob()->InFire(), FireState::None);
}

// For one tick an ended effect is still in the list. Saved in that state, it must not be given
// back to him.
TEST(StartTest, AnEffectThatHasJustEndedDoesNotComeBack) {
  TestPlay play;
  const IEffectManager& effects = *play.Player().PlayerMob()->Effects();
  play.Player().PlayerMob()->Effects()->AddPotion(PotionSet::GetPotion(PotionType::Slowness, 1, false, 20, 6000));
  // The wait has to stop at this very tick: one later the list would be empty, and at(0) would
  // throw.
  play.TickUntil([&] { return effects.Potions().at(0)->Disposed(); });  // it has ended, and the next tick removes it
  play.ComeBack();
  EXPECT_TRUE(play.Player().PlayerMob()->Effects()->Potions().empty());
}

// Whatever the player's record says, he can play.
TEST(StartTest, ABrokenRecordGivesAPlayerWhoCanPlay) {
  using Record = KitloCore::PlayerData;
  constexpr float NOT_A_NUMBER = std::numeric_limits<float>::quiet_NaN();
  // Break spoils a fresh record. Complaint is a text expected in the log, or null where the reader
  // has to cope without one. Plain function pointers suffice, since the lambdas capture nothing.
  struct Case {
    const char* What;
    void (*Break)(Record&);
    const char* Complaint = nullptr;
  };
  constexpr Case CASES[] = {
      {"no numbers",
       [](Record& r) {
         r.HealthLevel = r.ExhaustionLevel = r.SaturationLevel = r.Absorption = r.TotalExperience = NOT_A_NUMBER;
         r.PlayerRotation = {NOT_A_NUMBER, NOT_A_NUMBER, 0};
       }},
      {"huge numbers",
       [](Record& r) {
         r.HealthLevel = r.Absorption = r.TotalExperience = 1e30f;
         r.FoodLevel = r.OxygenLevel = r.ArmorLevel = INT32_MAX;
       }},
      {"unknown things in slots that are not there",
       [](Record& r) {
         r.InventoryItems = {ItemData::Undefined, ItemData::Undefined, ItemData::Undefined};
         // An id that no item has. The same piece is used further down to fill 40 places for
         // armour.
         r.InventoryItems[0].ItemId = ItemId(9999);
         r.InventoryItems[1].ItemId = ItemId::Stone;
         // This slot and the -7 below lie outside the backpack on either side, though the item
         // itself is a good one.
         r.InventoryItems[1].BackpackId = 4000;
         r.InventoryItems[2].ItemId = ItemId::Stone;
         r.InventoryItems[2].BackpackId = -7;
         // Thirteen entries, the first three pointing to no real slot, and the chosen slot is
         // negative as well.
         r.HotbarIds = {-5, 4000, 99, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
         r.SelectedId = -3;
         r.ArmorItems.assign(40, r.InventoryItems[0]);
       },
       "Cant find item with id - 9999"},
      {"unknown effects",
       [](Record& r) {
         r.Effects = {{KitloCore::PotionType(200), 77, -5, -5}, {KitloCore::PotionType::Haste, -9, 1, 1}};
       },
       "A saved effect"},
  };
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.What);
    TestPlay play;
    auto& player = dynamic_cast<ClientPlayerController&>(play.Player());
    c.Break(player.PlayerData());
    std::optional<Testing::ExpectedLog> complaint;
    // Lives until the end of the round, so it covers both the reading and the ticks after it.
    if (c.Complaint) complaint.emplace(c.Complaint);
    // Reads the spoiled record straight into the running player, without a save in between that
    // might mend it.
    PlayerDataReaderController(play.Services(), player).ReadPlayerData();
    play.Tick(40);
    const IPlayerStats& stats = *player.PlayerStats();
    // Comparisons with a number that is none are false, so this catches NaN as well as 0 and
    // values above 20.
    EXPECT_TRUE(stats.Health() > 0 && stats.Health() <= 20) << stats.Health();
    EXPECT_TRUE(std::isfinite(player.Camera()->GetLook()) && std::isfinite(player.TrPosition().y));
    play.Give(ItemId::Stone, 3);
    // Taken after the gift, because the spoiled record may have brought him stones of its own.
    const int had = play.Carries(ItemId::Stone);
    play.Stand({8, TestPlay::GROUND + 1, 8});
    play.Tap(Vector3i(8, TestPlay::GROUND, 10));
    EXPECT_EQ(play.Carries(ItemId::Stone), had - 1) << "he can build";
  }
}

// 11.6 must become 12; merely cutting off the fraction would give 11.
TEST(StartTest, ExperienceBecomesTheNearestWholeNumber) {
  TestPlay play;
  auto& player = dynamic_cast<ClientPlayerController&>(play.Player());
  player.PlayerData().TotalExperience = 11.6f;
  PlayerDataReaderController(play.Services(), player).ReadPlayerData();
  EXPECT_EQ(player.PlayerStats()->TotalExperience(), 12);
}

// Answers both questions, about the service and about the connection, with the same value, so a
// test chooses between fully online and fully offline. The settings are a member because a
// reference to them is handed out.
template <bool HAS_SERVICE>
struct Net : INetRoot {
  bool HasService() const override { return HAS_SERVICE; }
  bool HasInternetConnection() const override { return HAS_SERVICE; }
  const OnlineSettings& Settings() const override { return _settings; }
  const OnlineSettings _settings;
};

// Reports the first visit of a downloaded world, after which the player is asked whether he liked it.
template <bool HAS_SERVICE>
void VisitDownload() {
  // Both services are replaced while the table is being set up, and the world gets an id of a
  // shared one, so the game starts with them and the visit happens without further steps.
  TestPlay play({.Services =
                     [](ServiceTable& table) {
                       table.Replace("NetRoot", Service<Net<HAS_SERVICE>>(&IServiceLocator::Services::NetRoot));
                       table.Replace("RestApiClient",
                                     Service<NoRestApiClient>(&IServiceLocator::Services::RestApiClient));
                     },
                 .World = [](GameData& game) { game.WorldData.SharedInfo.UniqeId = "17"; }});
  const ClientSharedWorldInfo& shared = play.Services().GameData()->WorldData.SharedInfo;
  // With a service the visit is noted as reported and the question is due. Without one both stay
  // false.
  EXPECT_EQ(shared.IsReviewed, HAS_SERVICE);
  EXPECT_EQ(shared.NeedReview, HAS_SERVICE);
}

TEST(StartTest, TheFirstVisitOfASharedWorldIsReportedOnce) { VisitDownload<true>(); }
TEST(StartTest, WithoutAServiceNobodyAsksWhetherADownloadedWorldWasLiked) { VisitDownload<false>(); }

}  // namespace
}  // namespace Qel::Quarvo
