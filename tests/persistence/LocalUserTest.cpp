// Who the player is to his worlds when the settings have been lost.
#include <gtest/gtest.h>

#include <algorithm>

#include "entities/LivingCreature.h"
#include "kitlo/records/PlayerData.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/GameData.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

TEST(LocalUser, BecomesWhoAloneHasPlayedAWorldWhenItsSettingsAreLost) {
  for (const bool hadCompany : {false, true}) {
    TestPlay play;
    const std::string id = play.Player().PlayerOfflineId();
    play.Give(ItemId::Torch, 5);
    if (hadCompany) play.Services().GameData()->GetPlayerData("friend");
    play.Save();
    PrefsManager::I().PlayerOfflineId.Set("new123");  // an id as a new player gets it
    play.Game().Run(2);
    play.Crash();
    EXPECT_EQ(play.Player().PlayerOfflineId() == id, !hadCompany);
    EXPECT_EQ(play.Carries(ItemId::Torch), hadCompany ? 0 : 5);
    play.ComeBack();
    EXPECT_EQ(play.Carries(ItemId::Torch), hadCompany ? 0 : 5);
  }
}

TEST(LocalUser, IsStillKnownWhereHeHadCompanyAfterHeBecameSomebodyElse) {
  TestPlay play;
  LocalUser user;
  GameData withFriend, ofAnother;
  withFriend.GetPlayerData(user.Id());
  withFriend.GetPlayerData("friend");
  ofAnother.GetPlayerData("other1");
  user.Adopt(ofAnother, nullptr);
  ASSERT_EQ(user.Id(), "other1");
  user.Adopt(withFriend, nullptr);
  EXPECT_TRUE(std::ranges::any_of(withFriend.GetPlayers(), [](const auto& one) { return one->PlayerId == "other1"; }));
}

TEST(LocalUser, KeepsHisIdInAWorldFromHisOtherDeviceWhoseAnimalsObeyHim) {
  TestPlay play;
  const std::string id = play.Player().PlayerOfflineId();
  const auto wolf = [&]() -> LivingCreature* {
    for (LivingCreature* creature : play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities())
      if (creature->Id() == EntityId::Wolf) return creature;
    return nullptr;
  };
  play.Spawn(EntityId::Wolf, {10, 6, 8});
  wolf()->OwnerId = "other1";
  play.Save();
  GameData ofOther;
  ofOther.GetPlayerData("other1");
  play.Services().Network()->User()->Adopt(ofOther, play.Services().DataCache());
  EXPECT_EQ(play.Player().PlayerOfflineId(), id);
  EXPECT_EQ(ofOther.GetPlayers().front()->PlayerId, id);
  play.ComeBack();
  ASSERT_TRUE(wolf());
  EXPECT_EQ(wolf()->OwnerId, id);

  wolf()->OwnerId = "other1";
  play.Services().GameData()->GetPlayerData("other1");  // it was a friend's world, and he plays here, too
  play.ComeBack();
  ASSERT_TRUE(wolf());
  EXPECT_EQ(wolf()->OwnerId, "other1");
}

}  // namespace
}  // namespace Qel::Quarvo
