/*
 * Checks how GameSettings limits, stores, announces and forgets what the player chooses, and how
 * the class of the device shapes defaults and limits. The fixture runs an application with its own
 * data folder, and its Start builds preferences, device and settings anew over the same store,
 * which imitates a restart of the program. Tests change settings through setters or write to the
 * store directly, then read them back at once or after another Start. The last test rates devices
 * by memory and cores without the fixture.
 */
#include "shell/settings/GameSettings.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <optional>

#include "core/jobs/ThreadProcessor.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/platform/Preferences.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/DeviceAnalyzer.h"
#include "shell/settings/PrefsManager.h"

namespace Qel::Quarvo {
namespace {

using enum DevicePerformance;

// The fixture is also the service locator that GameSettings is given, so a test can put a world or
// game data into _services and have the settings see it.
struct Settings : testing::Test, IServiceLocator {
  static Engine::ApplicationOptions Options() {
    Engine::ApplicationOptions options;
    options.DataFolder = testing::TempDir() + "settings";
    // Each test builds its own App from these options, so it begins with an empty folder and no
    // settings of an earlier test.
    std::filesystem::remove_all(options.DataFolder);
    options.VirtualStep = 0.05f;
    return options;
  }

  // A start of the program on such a device.
  Quarvo::GameSettings& Start(DevicePerformance device = High) {
    // The old objects go in the reverse order of their making, since the settings refer to the
    // others. References from an earlier Start end here, too.
    Game.reset();
    Device.reset();
    Prefs.reset();
    Prefs.emplace();
    // A stored class stands for the player's choice, so no measured one is passed then, and the
    // argument of Start has no effect.
    Device.emplace(Prefs->Performance.HasKey() ? std::nullopt : std::optional(device));
    return Game.emplace(*this);
  }
  Engine::Preferences& Store() { return App.Settings(); }

  // Declared before the rest so that it is built first and destroyed last; the preferences and
  // settings need its store.
  Engine::Application App{Options()};
  std::optional<PrefsManager> Prefs;
  std::optional<DeviceAnalyzer> Device;
  std::optional<Quarvo::GameSettings> Game;
  Quarvo::GameData Loaded;
};

TEST_F(Settings, KeepWhatIsChosenWithinTheirLimits) {
  using S = Quarvo::GameSettings;
  struct Case {
    const char* Key;
    // Set is what the setter gets and Now what the getter answers right after it, which differs
    // where a limit applies: a volume of 1.5 becomes 1, and a field of view of 20 becomes 30.
    float Default, Set, Now, Later;  // Later: after the next start
    float (*Get)(const S&);
    void (*Put)(S&, float);
  };
// Makes the getter and setter of a row from one name. The getter's result type is used to turn the
// float back into the bool, enum or number that the setter takes.
#define SETTING(Name) \
  [](const S& s) { return float(s.Name()); }, [](S& s, float v) { s.Set##Name(decltype(s.Name())(v)); }
  // DebugProfiler and CreativeInventoryInSurvival are back at 0 after a restart, although their
  // keys are stored. The defaults hold for a High device, the one Start takes if none is named.
  const Case cases[] = {
      {"Volume", 1, 1.5f, 1, 1, SETTING(SoundVolume)},
      {"MusicVolume", 0.5f, 0.25f, 0.25f, 0.25f, SETTING(MusicVolume)},
      {"CamType", 0, 5, 2, 2, SETTING(CamType)},
      {"Sensitivity", 0.5f, 0, 0.1f, 0.1f, SETTING(Sensivity)},
      {"ControlsSize", 75, 20, 50, 50, SETTING(ControlsSize)},
      {"FieldOfView", 60, 20, 30, 30, SETTING(FieldOfView)},
      {"NightLight", 0, 3, 1, 1, SETTING(Brightness)},
      {"Gender", 1, 0, 0, 0, SETTING(Gender)},
      {"Difficulty", 1, 3, 3, 3, SETTING(Difficulty)},
      {"BuildMode", 0, 2, 2, 2, SETTING(BuildMode)},
      {"QuadCopterFlyDistance", 1, 2.5f, 2.5f, 2.5f, SETTING(QuadCopterFlyDistance)},
      {"ShowHands", 1, 0, 0, 0, SETTING(ShowHands)},
      {"AutoJump", 1, 0, 0, 0, SETTING(AutoJump)},
      {"Bobbing", 1, 0, 0, 0, SETTING(Bobbing)},
      {"BlockDestructionIndicator", 1, 0, 0, 0, SETTING(BlockDestructionIndicator)},
      {"ItemDurability", 1, 0, 0, 0, SETTING(ItemDurability)},
      {"CHAT_STATUS", 1, 0, 0, 0, SETTING(ChatStatus)},
      {"UseJoystick", 0, 1, 1, 1, SETTING(UseJoystick)},
      {"InversionY", 0, 1, 1, 1, SETTING(InversionY)},
      {"LeftHand", 0, 1, 1, 1, SETTING(LeftHand)},
      {"SplitControls", 0, 1, 1, 1, SETTING(SplitControls)},
      {"Fps", 0, 1, 1, 1, SETTING(FPSIndicator)},
      {"AlwaysDay", 0, 1, 1, 1, SETTING(AlwaysDay)},
      {"QuadCopterBuildWorld", 0, 1, 1, 1, SETTING(QuadCopterBuildWorld)},
      {"Fps60_2", 1, 0, 0, 0, SETTING(FPS60Enabled)},
      {"DebugProfiler", 0, 1, 1, 0, SETTING(DebugProfiler)},
      {"CreativeInventoryInSurvival", 0, 1, 1, 0, SETTING(CreativeInventoryInSurvival)},
      {"RenderDistance", 17, 12, 13, 13, SETTING(RenderDistance)},
  };
#undef SETTING
  for (const Case& c : cases) {
    Quarvo::GameSettings& settings = Start();
    // The store is not emptied between rows, so this also shows that no start and no earlier row
    // wrote this key.
    EXPECT_FALSE(Store().Has(c.Key)) << c.Key;
    EXPECT_EQ(c.Get(settings), c.Default) << c.Key;
    c.Put(settings, c.Set);
    EXPECT_EQ(c.Get(settings), c.Now) << c.Key;
    EXPECT_TRUE(Store().Has(c.Key)) << c.Key;
    EXPECT_EQ(c.Get(Start()), c.Later) << c.Key;
  }
}

TEST_F(Settings, AnEditedFileCannotLeaveTheLimits) {
  // Values written past the setters are checked as well: an infinite number gives the default 0.5,
  // 5000 is cut to the largest view of 100, and a build mode of 7 falls back to 0.
  Store().Set("Sensitivity", INFINITY);
  Store().Set("FieldOfView", 5000.0f);
  Store().Set("BuildMode", 7);
  const Quarvo::GameSettings& settings = Start();
  EXPECT_EQ(settings.Sensivity(), 0.5f);
  EXPECT_EQ(settings.FieldOfView(), 100);
  EXPECT_EQ(settings.BuildMode(), 0);
}

TEST_F(Settings, SuitTheDevice) {
  struct Case {
    DevicePerformance Device;
    int Min, Start, Max, Blueprint;
    bool IsSmooth;
  };
  for (Case c : {Case{ExtraLow, 9, 9, 11, 16, false},
                 {Low, 9, 9, 11, 16, false},
                 {Medium, 11, 11, 15, 24, false},
                 {High, 11, 17, 25, 32, true}}) {
    // A class kept in the store would make Start ignore c.Device, so each round begins with an
    // empty one.
    Store().DeleteAll();
    const Quarvo::GameSettings& settings = Start(c.Device);
    EXPECT_EQ(settings.MinRenderDistance(), c.Min);
    EXPECT_EQ(settings.RenderDistance(), c.Start);
    EXPECT_EQ(settings.MaxWorldSize(), c.Max);
    EXPECT_EQ(settings.MaxBlueprintSizeXZ(), c.Blueprint);
    EXPECT_EQ(settings.FPS60Enabled(), c.IsSmooth);
    EXPECT_EQ(settings.Brightness(), c.Device < Medium ? 1 : 0);
  }
}

TEST_F(Settings, WhatTheClassOfTheDeviceDecidesCannotBeSet) {
  Quarvo::GameSettings& settings = Start(Low);
  // The 7 is given for the first class alone. The key carries the name of the current class, so a
  // change to Medium leads to a value that was never given, and reading it throws.
  const PrefsWrapper<int> onlyLow(settings, "Size", 7);
  settings.SetMaxBlueprintSizeY(99);
  EXPECT_EQ(settings.MaxBlueprintSizeY(), 16);
  EXPECT_FALSE(Store().Has("MaxBlueprintSizeY"));
  EXPECT_EQ(onlyLow.Key(), "Size:Low");
  EXPECT_EQ(onlyLow.GetValue(), 7);
  settings.SetPerformance(Medium);
  EXPECT_EQ(settings.MaxBlueprintSizeY(), 24);
  EXPECT_EQ(onlyLow.Key(), "Size:Medium");
  EXPECT_THROW(onlyLow.GetValue(), std::out_of_range);
}

TEST_F(Settings, TheRenderDistanceFollowsTheClassOfTheDevice) {
  Quarvo::GameSettings& settings = Start(High);
  settings.SetRenderDistance(21);
  std::vector<std::pair<int, int>> changes;
  auto token = settings.OnRenderDistanceChange.Subscribe([&](int old, int now) { changes.emplace_back(old, now); });
  settings.SetPerformance(Low);
  // The chosen 21 is cut to 11, the largest distance of a Low device. Followers hear 9 as the old
  // value, which is where such a device starts, not 21.
  EXPECT_EQ(settings.RenderDistance(), 11);
  EXPECT_EQ(changes, (std::vector<std::pair<int, int>>{{9, 11}}));
  EXPECT_EQ(Start().Performance(), Low);  // the player's choice beats the measured value

  Store().DeleteAll();
  Quarvo::GameSettings& usual = Start(High);
  changes.clear();
  // Start has built new settings, so the earlier subscription does not reach them.
  token = usual.OnRenderDistanceChange.Subscribe([&](int old, int now) { changes.emplace_back(old, now); });
  usual.SetPerformance(Medium);
  // Without a choice of the player the distance goes from the start value of High, 17, to that of
  // Medium, 11.
  EXPECT_EQ(changes, (std::vector<std::pair<int, int>>{{17, 11}}));
}

TEST_F(Settings, DayAndNightExcludeEachOtherAndBelongToTheWorld) {
  Quarvo::GameSettings& settings = Start();
  std::string order;
  auto day = settings.OnAlwaysDayChange.Subscribe([&](bool on) { order += on ? "D" : "d"; });
  auto night = settings.OnAlwaysNightChange.Subscribe([&](bool on) { order += on ? "N" : "n"; });
  settings.SetAlwaysNight(true);
  settings.SetAlwaysDay(true);
  settings.SetAlwaysNight(true);
  // Switching one on first switches the other off: after N, day gives n and D, and the next night
  // gives d and N.
  EXPECT_EQ(order, "NnDdN");

  int world = 0;  // settings only ask whether there is a world
  _services.World = reinterpret_cast<IWorld*>(&world);
  _services.GameData = &Loaded;
  // While a world is loaded, the setter writes to the record of that world.
  Loaded.WorldData.AlwaysDay = true;
  settings.SetAlwaysDay(false);
  EXPECT_FALSE(Loaded.WorldData.AlwaysDay);
}

TEST_F(Settings, AGuestPlaysAsHardAsHisHost) {
  _services.GameData = &Loaded;
  Quarvo::GameSettings& settings = Start();
  Loaded.IsPeer2PeerClient = true;
  settings.SetDifficulty(LevelDifficulty::Hard);
  EXPECT_EQ(settings.Difficulty(), LevelDifficulty::Hard);
  // What was set as a guest does not touch the player's own choice, which is still the default
  // once he is no guest.
  Loaded.IsPeer2PeerClient = false;
  EXPECT_EQ(settings.Difficulty(), LevelDifficulty::Easy);
}

// Values are asked from the store each time, so deleting everything there brings back the defaults
// without a restart.
TEST_F(Settings, AnEmptiedStoreIsNotRememberedByTheRunningGame) {
  Quarvo::GameSettings& settings = Start();
  settings.SetFieldOfView(90);
  Prefs->NickName.Set("Robin");
  Store().DeleteAll();
  EXPECT_EQ(settings.FieldOfView(), 60);
  EXPECT_EQ(Prefs->NickName.Get(), "");
  EXPECT_FALSE(Prefs->NickName.HasKey());
}

TEST_F(Settings, ResetForgetsAllButTheLockedChat) {
  struct Case {
    const char *Name, *Password;
    int Age;  // 0: nobody has asked
    bool IsLocked;
  };
  // The chat is locked by a password or by an age below 12; an unknown age does not lock it.
  for (const Case& c : {Case{"new player", "", 0, false},
                        {"password", "secret", 0, true},
                        {"youngest who may chat", "", 12, false},
                        {"too young", "", 11, true}}) {
    Store().DeleteAll();
    Quarvo::GameSettings& settings = Start();
    settings.SetFieldOfView(90);
    settings.SetChatStatus(false);
    Prefs->ChatPassword.Set(c.Password);
    if (c.Age > 0) Prefs->PlayerAge.Set(c.Age);
    settings.Reset();
    EXPECT_EQ(settings.FieldOfView(), 60);
    EXPECT_EQ(settings.ChatStatus(), !c.IsLocked) << c.Name;
    EXPECT_EQ(Start().FieldOfView(), 60);
    EXPECT_EQ(Game->ChatStatus(), !c.IsLocked) << c.Name;
    // With the status gone, it has to be worked out again from password and age, which shows that
    // Reset keeps what locks the chat.
    Store().Delete("CHAT_STATUS");
    EXPECT_EQ(Start().ChatStatus(), !c.IsLocked) << c.Name << ": the stored status is lost";
  }
}

TEST_F(Settings, ResetIsHeardByThoseWhoFollowASetting) {
  Quarvo::GameSettings& settings = Start();
  settings.SetMusicVolume(0.1f);
  settings.SetFieldOfView(90);
  settings.SetDifficulty(LevelDifficulty::Hard);
  settings.SetCreativeInventoryInSurvival(true);
  // These start with the values just set, so they can reach the defaults only if Reset tells the
  // followers.
  float volume = 0.1f, view = 90;
  LevelDifficulty difficulty = LevelDifficulty::Hard;
  bool isCreative = true;
  const Engine::Subscription followers[] = {
      settings.OnMusicVolumeChange.Subscribe([&](float, float now) { volume = now; }),
      settings.OnFieldOfViewChange.Subscribe([&](float now) { view = now; }),
      settings.OnDifficultyChanged.Subscribe([&](LevelDifficulty now) { difficulty = now; }),
      settings.OnCreativeInventoryInSurvivalChange.Subscribe([&](bool now) { isCreative = now; })};
  settings.Reset();
  EXPECT_EQ(volume, 0.5f);
  EXPECT_EQ(view, 60);
  EXPECT_EQ(difficulty, LevelDifficulty::Easy);
  EXPECT_FALSE(isCreative);
  // Reset removes the key; it does not store the default under it.
  EXPECT_FALSE(Prefs->MusicVolume.HasKey());
}

TEST(DeviceAnalyzer, RatesByMemoryAndCores) {
  struct Case {
    int Mb;
    DevicePerformance Rating;
  };
  // The numbers lie on both sides of each border: 1499 MB is still Low, 1500 to 2048 is Medium and
  // 2049 is High.
  for (Case c : {Case{900, ExtraLow}, {1499, Low}, {1500, Medium}, {2048, Medium}, {2049, High}})
    EXPECT_EQ(DeviceAnalyzer::GetMemoryPerformance(c.Mb), c.Rating) << c.Mb;
  for (Case c : {Case{256, Low}, {257, Medium}, {512, Medium}, {513, High}})
    EXPECT_EQ(DeviceAnalyzer::GetGraphicsPerformance(c.Mb), c.Rating) << c.Mb;
  // Here Mb holds the number of cores, not a size.
  for (Case c : {Case{2, Low}, {3, Medium}, {4, High}})
    EXPECT_EQ(DeviceAnalyzer::GetCPUPerformanceBasedOnCoresCount(c.Mb), c.Rating) << c.Mb;
}

}  // namespace
}  // namespace Qel::Quarvo
