/*
 * Checks how the time of day becomes a state, a light level and events. The manager listens to the
 * world clock, so the tests move that clock and then ask the manager. Real time and shown time are
 * kept apart: a picture by day changes what is seen, while the questions about night and daytime
 * go on following the clock. A stopped sun, by contrast, changes the time itself.
 */
#include "simulation/DayNightTimeManager.h"

#include <gtest/gtest.h>

#include <vector>

#include "shell/EventManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

using Manager = DayNightTimeManager;
using enum DayNightInterval;

class DayNightTest : public testing::Test {
 protected:
  struct Settings : IGameSettings {
    float Brightness() const override { return Night; }
    float Night = 0;
  };

  DayNightTest() {
    // The services are in place before the manager is made from them. The player is registered
    // last, through the event.
    World.Services.Set().GameSettings = &Choices;
    World.Services.Set().EventManager = &Events;
    World.Game.WorldData.GameType = GameType::Creative;
    Time = std::make_unique<Manager>(World.Services);
    Events.RaisePlayerRegistered(World.Player);
  }
  void At(int64_t tick) {
    // Sets the clock one short and ticks once, so that the manager gets the wanted time by way of
    // a real tick.
    World.Clock.SetTime(tick - 1);
    World.Clock.Tick();
  }

  TestWorld World{-1};
  Settings Choices;
  EventManager Events;
  // Declared last and so destroyed first, while the world, the settings and the events that it
  // uses are still there.
  std::unique_ptr<Manager> Time;
};

TEST_F(DayNightTest, EachTimeHasItsLight) {
  struct Case {
    int64_t Tick;
    DayNightInterval State;
    float Level, Brightened;  // without and with full night brightness
    // These two are not opposites: at dawn both are true, at dusk both are false.
    bool IsNight, IsDayTime;
  };
  // Light moves between 3 and 15 within 450 ticks, with midnight in the middle of dawn: 9 at tick
  // 0, and 3 + 12 x 449 / 450 = 14.9733 at tick 224. The brightened levels fit a factor that falls
  // from 2 at level 3 to 1 at level 15, with a cap of 15: 9 x 1.5 = 13.5, while 14.9733 x 1.0022
  // would exceed 15.
  constexpr Case CASES[] = {{0, Dawn, 9, 13.5f, true, true},     {224, Dawn, 14.9733f, 15, true, true},
                            {225, Day, 15, 15, false, true},     {11774, Day, 15, 15, false, true},
                            {11775, Dusk, 15, 15, false, false}, {12224, Dusk, 3.0267f, 6.0466f, false, false},
                            {12225, Night, 3, 6, true, false},   {23774, Night, 3, 6, true, false},
                            {23775, Dawn, 3, 6, true, true},     {24000 + 6000, Day, 15, 15, false, true}};
  for (const Case& c : CASES) {
    EXPECT_EQ(Manager::GetDayNightInterval(c.Tick), c.State) << c.Tick;
    for (float brightness : {0.0f, 1.0f}) {
      Choices.Night = brightness;
      Time->CancelSleep();
      At(c.Tick);
      EXPECT_EQ(Time->State(), c.State) << c.Tick;
      EXPECT_NEAR(Time->SkyLightLevel(), brightness == 0 ? c.Level : c.Brightened, 1e-3f) << c.Tick;
      EXPECT_EQ(Time->IsNight(), c.IsNight) << c.Tick;
      EXPECT_EQ(Time->IsDayTime(), c.IsDayTime) << c.Tick;
    }
  }
}

TEST_F(DayNightTest, DayAndNightBeginOnce) {
  std::vector<std::string> heard;
  Engine::Subscription day = Time->DayHasStarted.Subscribe([&] { heard.push_back("day"); });
  Engine::Subscription night = Time->NightHasStarted.Subscribe([&] { heard.push_back("night"); });
  for (int64_t tick : {300, 301, 6000, 13000, 13001, 24300}) At(tick);
  // 301, 6000 and 13001 stay within a running day or night and add nothing.
  EXPECT_EQ(heard, (std::vector<std::string>{"day", "night", "day"}));

  heard.clear();
  World.Player.Data.DimensionType = DimensionType::Nether;
  At(24301);
  // Day had already been announced at 24300. The change of dimension makes the manager announce it
  // once more.
  EXPECT_EQ(heard, std::vector<std::string>{"day"}) << "the light has another reason now";
  At(24000 + 13000);
  EXPECT_EQ(Time->SkyLightLevel(), 3);
  // In the Nether the night still lowers the level that the rules use, but not the one that is
  // seen.
  EXPECT_EQ(Time->VisualSkyLightLevel(), 15);
}

TEST_F(DayNightTest, TimeMayBeSetFromDuskAndDawn) {
  constexpr int64_t DAY = Manager::DayLength, NOON = 6000, DUSK = 12000, MIDNIGHT = 18000, DAWN = 23900;
  struct Case {
    int64_t Ticks[3];
    float Level;
  };
  // Each row breaks off a dusk or a dawn by a jump. The level must be that of the new time at
  // once, with nothing left over from the unfinished change: 15 at noon, 3 at midnight.
  for (const Case& c : {Case{{NOON, DUSK, DAY + NOON}, 15}, Case{{MIDNIGHT, DAWN, DAY + MIDNIGHT}, 3},
                        Case{{NOON, DAWN, DAY + NOON}, 15}}) {
    for (int64_t tick : c.Ticks) At(tick);
    EXPECT_EQ(Time->SkyLightLevel(), c.Level);
  }
}

// The map is such a picture. Villagers, beds, sensors and burning creatures go by the real hour meanwhile.
TEST_F(DayNightTest, APictureByDayOnlyChangesWhatIsSeen) {
  struct Case {
    int64_t Tick;
    float Level;
    bool IsNight, IsDayTime;
    const char* Sky;
  };
  // Holds the last event heard, which is what a sky that follows these events would be showing.
  std::string sky;
  Engine::Subscription events[] = {Time->DayHasStarted.Subscribe([&] { sky = "day"; }),
                                   Time->NightHasStarted.Subscribe([&] { sky = "night"; }),
                                   Time->DawnInProgress.Subscribe([&](float) { sky = "dawn"; }),
                                   Time->DuskInProgress.Subscribe([&](float) { sky = "dusk"; })};
  for (const Case& c : {Case{0, 9, true, true, "dawn"}, Case{3000, 15, false, true, "day"},
                        Case{12000, 9, false, false, "dusk"}, Case{18000, 3, true, false, "night"}}) {
    SCOPED_TRACE(c.Sky);
    At(c.Tick);
    for (const bool isPictured : {true, false}) {
      Time->ChangeAlwaysDayTmp(isPictured);
      // Several ticks are run because a dawn or dusk reports its progress as it goes on, and could
      // paint over the picture after the first one.
      for (int tick = 0; tick < 3; ++tick) {
        EXPECT_EQ(Time->Now(), c.Tick + tick);
        EXPECT_EQ(Time->IsNight(), c.IsNight);
        EXPECT_EQ(Time->IsDayTime(), c.IsDayTime);
        // In three ticks the level drifts by no more than 2 x 12 / 450 = 0.053, which the
        // tolerance covers.
        EXPECT_NEAR(Time->SkyLightLevel(), c.Level, 0.1f);
        EXPECT_NEAR(Time->VisualSkyLightLevel(), isPictured ? 15 : c.Level, 0.1f);
        EXPECT_EQ(Time->ShownTime(), isPictured ? 6000 : Time->Now());
        EXPECT_EQ(sky, isPictured ? "day" : c.Sky);
        World.Clock.Tick();
      }
      // The loop has moved the clock on by three ticks. The next round compares with the hour in
      // the table again.
      At(c.Tick);
    }
  }
  Time->ChangeAlwaysDayTmp(true);
  for (int64_t tick : {11000, 12000, 13000}) At(tick);
  EXPECT_EQ(sky, "day") << "night falls meanwhile";
  Time->ChangeAlwaysDayTmp(false);
  // Switching the picture off announces the night that fell behind it at once, without waiting for
  // a tick.
  EXPECT_EQ(sky, "night");
}

TEST_F(DayNightTest, FallingAsleepNeverBrightensANight) {
  Choices.Night = 1;
  At(13000);
  // Full night brightness doubles the night level of 3.
  EXPECT_EQ(Time->SkyLightLevel(), 6);
  for (int frame = 0; frame < 3; ++frame) Time->FallAsleep();
  EXPECT_LE(Time->SkyLightLevel(), 6);
}

TEST_F(DayNightTest, OnlyCreativeWorldsCanStopTheSun) {
  At(13000);
  Time->ChangeAlwaysDay(true);
  EXPECT_EQ(Time->Now(), 6000);
  Time->ChangeAlwaysDay(false);
  // The real time was kept while the sun stood still, and comes back unchanged.
  EXPECT_EQ(Time->Now(), 13000);
  World.Game.WorldData.GameType = GameType::Survival;
  Time->ChangeAlwaysDay(true);
  EXPECT_EQ(Time->Now(), 13000);
  // Unlike ChangeAlwaysDay this also works in a survival world.
  Time->EnableAlwaysDay();
  At(13001);
  EXPECT_EQ(Time->Now(), 6000) << "the kind of game wants it";
}

TEST(DayNight, IntervalsMayGoOnOverMidnight) {
  EXPECT_EQ(Manager::IntervalLength(12000, 0), 12000);
  // The interval runs over midnight: 24000 - 100 + 50 = 23950.
  EXPECT_EQ(Manager::IntervalLength(100, 50), 23950);
  EXPECT_TRUE(Manager::IsInInterval(23000, 12000, 0));
  EXPECT_FALSE(Manager::IsInInterval(500, 12000, 0));
  // The end does not belong to the interval.
  EXPECT_FALSE(Manager::IsInInterval(200, 100, 200));
}

}  // namespace
}  // namespace Qel::Quarvo
