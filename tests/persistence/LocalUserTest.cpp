// Who the player is to his worlds: to those that have come from another device, and when the settings have been lost.
#include <gtest/gtest.h>

#include <map>

#include "entities/LivingCreature.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/records/WorldSerializer.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/GameData.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

TEST(LocalUser, IsStillKnownInHisWorldsWhenTheSettingsAreLost) {
  for (const bool hadCompany : {false, true}) {
    TestPlay play({.GameType = hadCompany ? KitloCore::GameType::Creative : KitloCore::GameType::Survival});
    play.Give(ItemId::Torch, 5);
    if (hadCompany) play.Services().GameData()->GetPlayerData("friend");
    play.Save();
    // The id changes after the save, so the record on disk was written under the old one. The
    // torches must still reach the player under the new id.
    PrefsManager::I().PlayerOfflineId.Set("new123");  // an id as a new player gets it
    play.Game().Run(2);
    play.Crash();
    EXPECT_EQ(play.Player().PlayerOfflineId(), "new123");
    EXPECT_EQ(play.Carries(ItemId::Torch), 5);
  }
}

// The players of one world, each with a device of his own. The experience tells whose record somebody has.
struct Travels : testing::Test {
  // The id has to be in the settings before each LocalUser is made; so one process can play four
  // devices. Users are found by their first letter, which lets a journey be written as a word.
  Travels() {
    for (const char* name : {"anna", "ben", "cleo", "dora"}) {
      PrefsManager::I().PlayerOfflineId.Set(name);
      Users[name[0]] = std::make_unique<LocalUser>();
    }
  }
  static float& Things(GameData& world, const std::string& who) { return world.GetPlayerData(who)->TotalExperience; }
  // The world goes through its stored bytes before Adopt, so the next opener sees what a save
  // keeps and nothing more.
  void Open(GameData& world, char who) const {  // reads it from the disk
    GameData read;
    WorldSerializer::Deserialize(WorldSerializer::Serialize(world), read);
    Users.at(who)->Adopt(read);
    world = read;
  }

  TestGame Game;
  std::map<char, std::unique_ptr<LocalUser>> Users;
};

TEST_F(Travels, WhoeverOpensAWorldHasItsOwnersThingsAndGuestsKeepTheirs) {
  // Each letter opens the world in turn. In "ba" Ben opens Anna's world first: he then has her 1,
  // and Dora keeps her 4. Anna visits and has 8. When Anna opens it herself she has 1 again, and
  // Ben is back at his own 2.
  for (const std::string journey : {"a", "b", "ba", "bb", "bca", "cba", "cbcba", "bcdbda"}) {
    SCOPED_TRACE(journey);
    GameData world;
    world.WorldData.GameType = GameType::Creative;
    Things(world, "anna") = 1;
    Things(world, "ben") = 2;
    Things(world, "dora") = 4;
    for (const char opener : journey) {
      Open(world, opener);
      EXPECT_EQ(Things(world, Users.at(opener)->Id()), 1);
      EXPECT_EQ(Things(world, "ben"), opener == 'b' ? 1 : 2);
      EXPECT_EQ(Things(world, "dora"), opener == 'd' ? 1 : 4);
      if (opener != 'a') Things(world, "anna") = 8;  // she visits it there
    }
  }
}

TEST_F(Travels, WhoHadARecordOfHisOwnInEarlierVersionsKeepsIt) {
  for (const bool isDownloaded : {false, true}) {
    GameData world;
    world.WorldData.GameType = isDownloaded ? GameType::Creative : GameType::Survival;
    if (isDownloaded) world.WorldData.SharedInfo.UniqeId = "7";
    Things(world, "anna") = 1;
    Things(world, "ben") = 2;
    // Ben and Anna open the world by turns and nothing is swapped, unlike in the test above: each
    // has a record and keeps it.
    for (const char opener : {'b', 'a', 'b', 'a'}) {
      Open(world, opener);
      EXPECT_EQ(Things(world, "anna"), 1);
      EXPECT_EQ(Things(world, "ben"), 2);
    }
    Open(world, 'c');
    EXPECT_EQ(Things(world, "cleo"), 1) << "what Anna has left, who opened it last";
  }
}

TEST_F(Travels, AGuestTakesNothingOfHisHost) {
  GameData world;
  world.IsPeer2PeerClient = true;
  Things(world, "anna") = 1;
  // A guest's world belongs to somebody else, so Adopt must leave the first record with Anna. An
  // animal without an owner stays without one.
  Users['b']->Adopt(world);
  EXPECT_EQ(world.GetPlayers().front()->PlayerId, "anna");
  EXPECT_NE(Users['b']->OwnerOfAnimal("ben", world), "ben") << "the host has the world from him";
  EXPECT_EQ(Users['b']->OwnerOfAnimal("", world), "");
}

TEST(LocalUser, HasTheAnimalsOfAWorldThatCameFromAnother) {
  TestPlay play;
  const auto wolf = [&]() -> LivingCreature* {
    for (LivingCreature* creature : play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities())
      if (creature->Id() == EntityId::Wolf) return creature;
    return nullptr;
  };
  play.Spawn(EntityId::Wolf, {10, 6, 8});
  ASSERT_TRUE(wolf());
  // A wolf without an owner stays without one; an id from elsewhere becomes the player's. The wolf
  // is looked up again after ComeBack, as the pointer from before may no longer be valid.
  for (const char* last : {"", "other1"}) {
    wolf()->OwnerId = last;
    play.ComeBack();
    ASSERT_TRUE(wolf());
    EXPECT_EQ(wolf()->OwnerId, *last ? play.Player().PlayerOfflineId() : "");
  }
}

}  // namespace
}  // namespace Qel::Quarvo
