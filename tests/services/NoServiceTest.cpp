#include <gtest/gtest.h>

#include <filesystem>

#include "engine/frame/Application.h"
#include "services/NoRestApiClient.h"
#include "services/UserData.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {
namespace {

struct NoService : testing::Test {
  static Engine::ApplicationOptions Options() {
    Engine::ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "noservice";
    std::filesystem::remove_all(options.DataFolder);
    options.VirtualStep = 0.05f;
    return options;
  }
  Engine::Application App{Options()};
  PrefsManager Prefs;
};

TEST_F(NoService, CallsFailInTheNextFrameOnce) {
  NoRestApiClient client;
  std::vector<int64_t> ends;
  auto failed = [&](int64_t status, const ErrorViewModel&) { ends.push_back(status); };
  client.RequestCoins({}, failed);
  RestRequest cancelled = client.RequestSkins({}, failed, false);
  EXPECT_TRUE(ends.empty());
  cancelled->Cancel();
  App.RunFrame();
  App.RunFrame();
  EXPECT_EQ(ends, (std::vector<int64_t>{IRestApiClient::AbortedErrorCode, IRestApiClient::HttpErrorCode}));
}

TEST_F(NoService, PlayerKeepsHisNameAndKeys) {
  UserData user;
  EXPECT_FALSE(user.PlayerRegistered());
  std::string heard;
  auto subscription = user.OnNickNameChange.Subscribe([&](const std::string& name) { heard = name; });
  user.SetNickName("Ada");
  user.SetPlayerKeys("public", "private");
  EXPECT_EQ(heard, "Ada");
  EXPECT_TRUE(UserData().PlayerRegistered());
  EXPECT_EQ(UserData().NickName(), "Ada");
}

}  // namespace
}  // namespace Qel::Quarvo
