/*
 * Runs the parts that deal with the service while there is none: requests that fail, and player
 * keys kept in credentials on disk. Each test gets an emptied data folder and its own Application.
 * Further UserData objects are made on purpose, since a new one reads what an earlier one stored.
 * Several tests put a folder where a credentials file belongs, or a file where the folder belongs,
 * to make reading or writing fail.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "engine/frame/Application.h"
#include "engine/platform/Credentials.h"
#include "engine/platform/Paths.h"
#include "services/UserData.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/game/NoRestApiClient.h"

namespace Qel::Quarvo {
namespace {

struct NoService : testing::Test {
  static Engine::ApplicationOptions Options() {
    Engine::ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "noservice";
    // Removed before the Application starts, so that keys of an earlier test cannot be read.
    std::filesystem::remove_all(options.DataFolder);
    options.VirtualStep = 0.05f;
    return options;
  }
  // Declared before Prefs, so the folder is set when Prefs is built, and the Application is
  // destroyed after it.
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
  // A second frame shows that a failure is not reported again.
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

TEST_F(NoService, AnAccountIsNeverMadeOfTwo) {
  UserData().SetPlayerKeys("A", "a");
  UserData().SetPlayerKeys("B", "b");
  EXPECT_EQ(UserData().PlayerPublicKey(), "B");
  // Either mixture must lead back to A with its key a, the account kept when B took its place.
  for (const auto& [publicKey, privateKey] : {std::pair("A", "b"), std::pair("B", "a")}) {
    Prefs.PublicKey.Set(publicKey);  // keys of two accounts, as after a crash while the account changed
    Prefs.PrivateKey.Set(privateKey);
    const UserData user;
    EXPECT_EQ(user.PlayerPublicKey() + user.PlayerPrivateKey(), "Aa");
  }
}

TEST_F(NoService, ADamagedListOfFormerAccountsCostsNoAccount) {
  std::filesystem::create_directories(Engine::Paths::Data() / "credentials" / "FormerAccounts");
  const Testing::ExpectedLog expected("it is not a file");
  UserData().SetPlayerKeys("A", "a");
  UserData().SetPlayerKeys("B", "b");
  // Its key must be found although the list under the usual name cannot be used.
  Prefs.PublicKey.Set("A");  // the service knows the first one again
  EXPECT_EQ(UserData().PlayerPrivateKey(), "a");
}

TEST_F(NoService, ANewAccountIsStoredAsSoonAsTheFormerOneCanBeKept) {
  const std::filesystem::path lists = Engine::Paths::Data() / "credentials";
  UserData user;
  user.SetPlayerKeys("A", "a");
  // Blocks the names from FormerAccounts to FormerAccounts20, so that A cannot be kept in a list
  // and must stay in the Prefs.
  for (int number = 1; number <= 20; ++number)
    std::filesystem::create_directories(lists / ("FormerAccounts" + (number > 1 ? std::to_string(number) : "")));
  {
    const Testing::ExpectedLog expected("is not stored until"), unreadable("it is not a file");
    user.SetPlayerKeys("B", "b");
    user.SetPlayerKeys("C", "c");
  }
  EXPECT_EQ(user.PlayerPublicKey() + user.PlayerPrivateKey(), "Cc") << "coins and logins must be of one account";
  EXPECT_EQ(Prefs.PublicKey.Get() + Prefs.PrivateKey.Get(), "Aa");
  for (const auto& list : std::filesystem::directory_iterator(lists))
    if (list.is_directory()) std::filesystem::remove(list);
  // Storing is tried again while frames run; 500 steps of 0.05 add up to 25 at most.
  for (int frame = 0; frame < 500 && Prefs.PublicKey.Get() == "A"; ++frame) App.RunFrame();
  EXPECT_EQ(Prefs.PublicKey.Get() + Prefs.PrivateKey.Get(), "Cc");
  // B never got into the Prefs, but is kept all the same.
  EXPECT_EQ(Engine::Credentials::Get("FormerAccounts"), "A a\nB b\n");
}

TEST_F(NoService, AnAccountThatCouldNotBeStoredIsTriedAgainAtTheEnd) {
  const std::filesystem::path folder = Engine::Paths::Data() / "credentials";
  {
    UserData user;
    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "in the way";
    const Testing::ExpectedLog expected("is not stored until"), noFolder("Creating the folder");
    user.SetPlayerKeys("A", "a");
    EXPECT_EQ(user.PlayerPublicKey() + user.PlayerPrivateKey(), "Aa");
    // Clears the way before user goes out of scope, where storing is tried for the last time.
    std::filesystem::remove(folder);
  }
  for (const auto* key : {&Prefs.PublicKey, &Prefs.PrivateKey})
    EXPECT_EQ(Engine::Credentials::Get(key->GetKey()), key->Get());
}

TEST_F(NoService, KeysThatCannotBeReadAreNotTakenForMissing) {
  std::filesystem::create_directories(Engine::Paths::Data() / "credentials" / "PublicKey");
  const Testing::ExpectedLog expected("it is not a file");
  // An empty answer would look like a missing key, so a read that fails has to throw.
  EXPECT_THROW(Engine::Credentials::Get("PublicKey"), std::runtime_error);
}

}  // namespace
}  // namespace Qel::Quarvo
