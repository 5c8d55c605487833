/*
 * Checks how typed preferences are laid down in the plain key-value store, when they get there,
 * and what is kept out of it. A fixture starts an application on an empty folder, and the tests
 * write through a component and read the raw store, or the other way round. Values set on a worker
 * thread reach the store when the main thread runs a frame.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "engine/platform/Credentials.h"
#include "engine/platform/Files.h"
#include "engine/platform/Paths.h"
#include "engine/platform/Preferences.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {
namespace {

struct Prefs : testing::Test {
  static Engine::ApplicationOptions Options() {
    Engine::ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "prefs";
    // Files of an earlier run would give keys a value where the tests expect none. This must
    // happen before App opens the folder, hence in the function that makes its options.
    std::filesystem::remove_all(options.DataFolder);
    options.VirtualStep = 0.05f;
    return options;
  }
  Engine::Preferences& Store() { return App.Settings(); }

  Engine::Application App{Options()};
};

TEST_F(Prefs, HaveFixedFormsInTheStore) {
  UintPrefComponent crc("Crc");
  EXPECT_EQ(crc.Get(), 0u);
  crc.Set(0);
  // The store holds signed numbers, so an unsigned one is moved down by 2147483648: 0 becomes the
  // lowest int and 4294967295 the highest.
  EXPECT_EQ(Store().Get("Crc", 1), -2147483647 - 1);
  crc.Set(4294967295u);
  EXPECT_EQ(Store().Get("Crc", 1), 2147483647);
  crc.Increment();
  // Incrementing the highest value wraps round to 0. A second component of the same name reads it
  // back from what the first one wrote.
  EXPECT_EQ(UintPrefComponent("Crc").Get(), 0u);

  LongPrefComponent("Long").Set((int64_t(1) << 32) + 2);
  // A long is split into two ints, the low half under L and the high half under R: 2 and 1 for
  // 4294967296 + 2.
  EXPECT_EQ(Store().Get("LongL", 0), 2);
  EXPECT_EQ(Store().Get("LongR", 0), 1);
  LongPrefComponent("Long").Set(-5);
  EXPECT_EQ(LongPrefComponent("Long").Get(), -5);

  const PrefDate date{637135742450000000};  // 2 January 2020, 15:04:05
  DatePrefComponent("Date").Set(date);
  EXPECT_EQ(Store().Get("Date", ""), "1/2/2020 3:04:05 PM");
  EXPECT_EQ(DatePrefComponent("Date").Get(), date);

  Store().Set("NICK", 2);
  // A stored 2 is read as false, although the default is true: it is neither taken for a set flag
  // nor treated as missing.
  EXPECT_FALSE(BoolPrefComponent("NICK", true).Get());
}

TEST_F(Prefs, ForgetWhatIsDeletedAndAnnounceEveryChange) {
  IntPrefComponent count("Count", -1);
  int announced = 0;
  auto token = count.ValueChanged.Subscribe([&](int) { ++announced; });
  count.Increment();
  count.Set(0);
  // Increment already went from -1 to 0, so Set(0) changes nothing and is announced all the same.
  EXPECT_EQ(announced, 2);
  EXPECT_EQ(IntPrefComponent("Count", -1).Get(), 0);
  count.Delete();
  EXPECT_FALSE(count.HasKey());
  EXPECT_EQ(count.Get(), -1);
}

TEST_F(Prefs, AWorkersValueIsReadableAtOnceAndStoredByTheMainThread) {
  Core::ThreadProcessor jobs(App.Frames(), App.Routines());
  jobs.StarPool();
  IntPrefComponent count("Count");
  std::thread([&] {
    count.Set(7);
    EXPECT_EQ(count.Get(), 7);
  }).join();
  // The worker has ended, and its value is readable but not yet in the store. Running a frame
  // writes it.
  EXPECT_FALSE(count.HasKey());
  App.RunFrame();
  EXPECT_EQ(Store().Get("Count", 0), 7);
}

TEST_F(Prefs, SecretsDoNotLieInTheOpen) {
  // Both values are stored in plain form before the manager exists, as settings it has to take
  // over.
  Store().Set("PrivateKey", "from before");
  Store().Set("ChatPassword", "1234");
  PrefsManager prefs;
  EXPECT_EQ(prefs.PrivateKey.Get(), "from before");
  // The key has moved out of the open store without losing its value.
  EXPECT_FALSE(Store().Has("PrivateKey"));
  const auto access = std::filesystem::status(Engine::Paths::Data() / "credentials").permissions();
  EXPECT_EQ(access & (std::filesystem::perms::group_all | std::filesystem::perms::others_all),
            std::filesystem::perms::none);

  // Get returns a form without the plain digits in it, so a password is compared through Check.
  EXPECT_EQ(prefs.ChatPassword.Get().find("1234"), std::string::npos);
  EXPECT_TRUE(prefs.ChatPassword.Check("1234"));
  EXPECT_FALSE(prefs.ChatPassword.Check("12345"));
  EXPECT_FALSE(prefs.ChatPassword.Check(""));
  prefs.ChatPassword.Set("");
  // An empty password stays an empty string and is not turned into such a form.
  EXPECT_EQ(prefs.ChatPassword.Get(), "");
}

}  // namespace
}  // namespace Qel::Quarvo
