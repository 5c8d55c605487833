// Who the player is to his worlds when the settings have been lost.
#include <gtest/gtest.h>

#include <algorithm>

#include "kitlo/records/PlayerData.h"
#include "persistence/worlds/LocalUser.h"
#include "shell/GameData.h"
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
  user.Adopt(ofAnother);
  ASSERT_EQ(user.Id(), "other1");
  user.Adopt(withFriend);
  EXPECT_TRUE(std::ranges::any_of(withFriend.GetPlayers(), [](const auto& one) { return one->PlayerId == "other1"; }));
}

}  // namespace
}  // namespace Qel::Quarvo
