/*
 * Checks the surroundings of a player in numbers and in drawn pictures: fog in air, water and
 * lava, the paths of sun and moon, and where the sky gives way to darkness. The fixture builds a
 * small world with a column of water and a block of lava, and moves the player's eyes about in it.
 * The manager takes in a new position or hour on a clock tick, so tests tick before they look. The
 * tests with a camera then judge the brightness near the middle of the picture.
 */
#include "simulation/environment/EnvironmentManager.h"

#include "engine/base/Maths.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Fog.h"
#include "engine/scene/SceneObject.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "mechanics/potions/PotionSet.h"
#include "shell/EventManager.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/Offscreen.h"
#include "tests/support/TestWorld.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

class EnvironmentTest : public Testing::Offscreen {
 protected:
  // A player whose position can be set freely, without a body or physics.
  struct Diver : TestPlayer {
    Engine::Vec3 TrPosition() const override { return Eyes; }
    Engine::Vec3 Eyes{8, 30, 8};
  };

  EnvironmentTest() {
    World.Services.Set().GameSettings = &Settings;
    World.Services.Set().EventManager = &Events;
    World.Services.Set().DayNightTime = &Time;
    Events.RaisePlayerRegistered(World.Player);
    World.Clock.SetTime(6000);
    // Everything that the services hand out has to be set before this signal, and the environment
    // is made after it.
    World.Services.InjectedGame.Fire();
    Around = std::make_unique<EnvironmentManager>(World.Services, Player);
    // The column fills the heights 10 to 19, with open air above.
    for (int y = 10; y < 20; ++y) World.Set({8, y, 8}, BlockDatas::WaterBlock);
    World.Set({9, 10, 9}, BlockDatas::LavaBlock);
  }
  Engine::Fog::Range FogAt(Engine::Vec3 eyes) {
    Player.Eyes = eyes;
    World.Clock.Tick();
    // Returns a copy, so a later tick cannot change the range under comparison.
    return *Engine::Fog::Current();
  }

  TestWorld World{0};
  IGameSettings Settings;
  EventManager Events;
  // Members are initialised before the constructor's body runs, so the lambda enters the services
  // that Time needs here already. Events and Settings must therefore stay declared above it.
  DayNightTimeManager Time{[this]() -> IServiceLocator& {
    World.Services.Set().EventManager = &Events;
    World.Services.Set().GameSettings = &Settings;
    return World.Services;
  }()};
  Diver Player;
  // Holds on to the services and the player, and as the last member it is destroyed before them.
  std::unique_ptr<EnvironmentManager> Around;
};

TEST_F(EnvironmentTest, FogFollowsTheEyes) {
  struct Case {
    const char* Name;
    Engine::Vec3 Eyes;
    float Start, End;
    Engine::Rgba8 Color;
  };
  // The surface lies between 19.4 and 19.45, within the top block of water. A step of 0.05 thus
  // switches range and colour together, with no mixture of the two.
  const Case CASES[] = {{"open air", {8, 30, 8}, 56, 112, {175, 204, 253, 255}},
                        {"deep in water", {8, 12, 8}, 0, 15, {17, 101, 176, 255}},
                        {"just below the surface", {8, 19.4f, 8}, 0, 15, {17, 101, 176, 255}},
                        {"just above it", {8, 19.45f, 8}, 56, 112, {175, 204, 253, 255}},
                        {"lava", {9, 10, 9}, 0, 2, {175, 60, 40, 255}}};
  for (const Case& c : CASES) {
    const Engine::Fog::Range fog = FogAt(c.Eyes);
    EXPECT_NEAR(fog.Start, c.Start, 0.01f) << c.Name;
    EXPECT_NEAR(fog.End, c.End, 0.01f) << c.Name;
    EXPECT_EQ(Around->GetFogColor().ToRgba8(), c.Color) << c.Name;
  }
}

TEST_F(EnvironmentTest, TheSunGoesFromEastToWest) {
  struct Case {
    int64_t Time;
    Engine::Vec3 Sun;
  };
  // A quarter of a turn takes 6000 ticks, beginning at sunrise with the sun at positive x. The
  // moon always stands opposite, which is why its expected direction is the negated one.
  const Case CASES[] = {{0, {1, 0, 0}}, {6000, {0, 1, 0}}, {12000, {-1, 0, 0}}, {18000, {0, -1, 0}}};
  for (const Case& c : CASES) {
    Around->Sun.Processed(c.Time);
    Around->Moon.Processed(c.Time);
    EXPECT_LT(Engine::Distance(Around->Sun.Direction(), c.Sun), 1e-3f) << c.Time;
    EXPECT_LT(Engine::Distance(Around->Moon.Direction(), -c.Sun), 1e-3f) << c.Time;
  }
}

TEST_F(EnvironmentTest, NightAndRainDarkenTheFog) {
  World.Clock.SetTime(13000);
  World.Clock.Tick();
  // By night even the alpha is 0, not just the colour.
  EXPECT_EQ(Around->GetFogColor().ToRgba8(), (Engine::Rgba8{0, 0, 0, 0}));
  Around->SetNightVison(true);
  // Night vision brings back the colour that the open air has at noon. Full rain then replaces it
  // with grey in spite of night vision. Both take effect without a tick.
  EXPECT_EQ(Around->GetFogColor().ToRgba8(), (Engine::Rgba8{175, 204, 253, 255}));
  Around->OnRainUpdated(1);
  EXPECT_EQ(Around->GetFogColor().ToRgba8(), (Engine::Rgba8{128, 128, 128, 255}));
}

TEST_F(EnvironmentTest, AHiddenMoonStaysAwayAfterADive) {
  const auto camera = Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  camera->Pose().SetPosition(Player.Eyes);
  // A negative pitch looks up, here straight at the midnight moon.
  camera->Pose().SetRotation(Engine::FromEuler({-90, 0, 0}));
  const auto isSeen = [&] { return Draw().At(240, 130).G > 60; };
  World.Clock.SetTime(18000);
  World.Clock.Tick();
  EXPECT_TRUE(isSeen());
  Around->Moon.Hide();
  // Going under water and coming up again changes the surroundings twice, and neither change may
  // bring the hidden moon back.
  FogAt({8, 12, 8});
  FogAt({8, 30, 8});
  EXPECT_FALSE(isSeen());
}

TEST_F(EnvironmentTest, OnlyCavesEndInTheDark) {
  const Engine::Vec3 dark(8, 3, 8);  // no daylight comes there
  const auto camera = Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  camera->Pose().SetPosition(dark);
  Player.Eyes = dark;
  struct Case {
    const char* Name;
    WorldType Type;
    bool IsDark;
  };
  const Case CASES[] = {{"in a cave", WorldType::Endless, true}, {"in a room on flat land", WorldType::Flat, false}};
  // Both worlds run on the same fixture, the flat one second, so it must also get out of the
  // darkness that the cave left behind.
  for (const Case& c : CASES) {
    World.Game.WorldData.WorldType = c.Type;
    for (int i = 0; i < 40; ++i) {
      World.Clock.Tick();
      World.Clock.Late();
      App.RunFrame();
    }
    const Engine::Rgba8 horizon = Draw().At(240, 130);
    // The comparison works both ways: a cave that is too bright fails, and so does a room that is
    // too dark.
    EXPECT_EQ(horizon.B < 10, c.IsDark) << c.Name << ": " << int(horizon.B);
  }
}

// A short view ends within a large cave. What is missing there is rock, as far up as the land seems to reach.
TEST_F(EnvironmentTest, ACaveLargerThanTheViewHasNoSkyInItsWalls) {
  struct Case {
    const char* Name;
    int Columns;  // of the view
    float Pitch;  // degrees up
    bool IsDark;
  };
  // At 40 degrees a line of sight climbs about 0.84 blocks for each one it goes outwards. It
  // therefore ends much lower in a view of 9 columns than in one of 17, and the same pitch meets
  // rock in the first case and sky in the second.
  constexpr Case CASES[] = {{"level", 9, 0, true},
                            {"below the land at the end of a short view", 9, 40, true},
                            {"up a shaft", 9, 80, false},
                            {"above the land at the end of a long view", 17, 40, false}};
  const Engine::Vec3 dark(8, 3, 8);
  const auto camera = Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  camera->Pose().SetPosition(dark);
  Player.Eyes = dark;
  // Noon shows that the sky's light stays out of the rock, midnight that stars do too.
  for (const int64_t time : {6000, 18000})
    for (const Case& c : CASES) {
      World.Clock.SetTime(time);
      Around->FogController.UpdateSize(c.Columns);
      camera->Pose().SetRotation(Engine::FromEuler({-c.Pitch, 30, 0}));
      for (int i = 0; i < 40; ++i) {
        World.Clock.Tick();
        World.Clock.Late();
        App.RunFrame();
      }
      const Engine::Bitmap picture = Draw();
      int brightest = 0;  // of the middle; by night it may be a star
      // The maximum over an area serves both answers: darkness must hold at all of its points,
      // while a single star is enough to prove open sky.
      for (int x = 160; x < 320; ++x)
        for (int y = 125; y < 145; ++y) brightest = std::max<int>(brightest, picture.At(x, y).B);
      EXPECT_EQ(brightest < 10, c.IsDark) << c.Name << " at " << time << ": " << brightest;
    }
}

TEST_F(EnvironmentTest, NoSkyIsBehindWhatStandsInAScreen) {
  const auto camera = Engine::SceneObject::Create("Camera")->Add<Engine::Camera>();
  // Far below the world, so that no block gets into the picture.
  camera->Pose().SetPosition({0, -4000, 0});
  const auto seen = [&] {
    World.Clock.Tick();
    return Draw().At(240, 130);
  };
  // The colour is black in both cases and the alpha alone makes the difference: with 0 the
  // background stays empty, with 1 the sky is drawn.
  camera->Background = {0, 0, 0, 0};
  EXPECT_EQ(seen().B, 0);
  camera->Background = {0, 0, 0, 1};
  EXPECT_GT(seen().B, 100) << "it looks at the world";
}

TEST(Environment, APotionClearsTheWaterAroundADiver) {
  TestPlay play;
  play.Services().VantorEvents()->SetTime(6000);
  play.Fill(TestPlay::START - Vector3i(1, 0, 1), TestPlay::START + Vector3i(1, 3, 1), BlockData(ItemId::Glass, 0));
  // The water replaces the middle of the glass block filled just before, and the glass around it
  // keeps it from flowing away. In the other order the glass would overwrite the water.
  play.Fill(TestPlay::START, TestPlay::START + Vector3i(0, 3, 0), BlockDatas::WaterBlock);
  play.Stand(TestPlay::START);
  play.Tick(3);
  // The usual range under water, which is also the starting point for the comparison below.
  EXPECT_NEAR(Engine::Fog::Current()->End, 15, 0.01f);
  play.Player().PlayerMob()->Effects()->AddPotion(
      PotionSet::GetPotion(KitloCore::PotionType::WaterBreathing, 1, false, 600, 600));
  // The effect reaches the fog by way of ticks, so some must pass before the longer range can be
  // seen.
  play.Tick(3);
  EXPECT_NEAR(Engine::Fog::Current()->End, 20, 0.01f);
}

}  // namespace
}  // namespace Qel::Quarvo
