// The weather by itself and by choice, and what rain does.
#include "simulation/weather/WeatherController.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "engine/fx/ParticleBlocker.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Scenes.h"
#include "entities/LivingCreature.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/VectorExtension.h"
#include "native/BlockDatas.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/settings/IGameSettings.h"
#include "simulation/weather/WeatherViewController.h"
#include "tests/support/game/TestPlay.h"
#include "world/ITileEntityManager.h"

namespace Qel::Quarvo {

namespace {

using Type = KitloCore::WeatherType;
// Moves a flat world through its weather and checks what follows for blocks, creatures, the view
// and the sound. Weather begins either when the clock is set to the planned time or when a
// creative world chooses it. Effects need ticks to show, so the tests set up blocks, start the
// weather, let ticks pass and then look. This height is that of the topmost ground block, so
// things stand one above it.
constexpr int TURF = TestPlay::GROUND;

// Creative by default, since choosing the weather has no effect in survival; tests of the plan or
// of damage ask for survival.
struct RainyPlay : TestPlay {
  explicit RainyPlay(GameType type = GameType::Creative)
      : TestPlay({.GameType = type, .Device = DevicePerformance::High}) {}
};

// Looked up at each call, so that a test that has left and come back does not hold on to an
// earlier controller.
WeatherController& WeatherOf(TestPlay& play) { return *play.Services().WeatherController(); }

}  // namespace

TEST(Weather, ComesAndGoesByItselfAlsoWhenOneSleptThroughIt) {
  RainyPlay play(GameType::Survival);
  WeatherController& weather = WeatherOf(play);
  for (int round = 0; round < 3; ++round) {
    // A copy, as the controller makes a new plan while this one is still needed.
    const WeatherData plan = weather.WeatherData();
    EXPECT_EQ(weather.WeatherType(), Type::WaitForEvent);
    EXPECT_GE(plan.TimeWhenEndWeatherEvent - plan.TimeWhenStartWeatherEvent, 2000);
    // Jumps over the whole event. The controller has to drop the missed one and plan another that
    // lies ahead, rather than start it late.
    play.Services().VantorEvents()->SetTime(plan.TimeWhenEndWeatherEvent + 100);  // as after a night's sleep
    play.Tick(3);
    EXPECT_EQ(weather.WeatherType(), Type::WaitForEvent);
    EXPECT_GT(weather.WeatherData().TimeWhenStartWeatherEvent, play.Services().VantorEvents()->Time());
    // Now the clock stands exactly at the start, so this time the event must begin.
    play.Services().VantorEvents()->SetTime(weather.WeatherData().TimeWhenStartWeatherEvent);
    play.Tick(3);
    EXPECT_NE(weather.WeatherType(), Type::WaitForEvent);
    // The end is reached here, but its effect is checked at the top of the next round, which
    // expects to be waiting again.
    play.Services().VantorEvents()->SetTime(weather.WeatherData().TimeWhenEndWeatherEvent);
    play.Tick(3);
  }
}

TEST(Weather, IsTheSameAfterLeavingAndReturning) {
  RainyPlay play(GameType::Survival);
  // Brings a real event about first; comparing two idle states would show little.
  play.Services().VantorEvents()->SetTime(WeatherOf(play).WeatherData().TimeWhenStartWeatherEvent);
  play.Tick(3);
  const WeatherData before = WeatherOf(play).WeatherData();
  EXPECT_NE(before.WeatherType, Type::WaitForEvent);
  play.ComeBack();
  // Compares the whole record with its times, not only the type.
  EXPECT_EQ(WeatherOf(play).WeatherData(), before);
}

TEST(Weather, IsChosenInCreativeWorldsOnly) {
  {
    // The braces end this play before the creative one begins.
    RainyPlay survival(GameType::Survival);
    WeatherOf(survival).SetCreativeWeather(Type::Rain);
    EXPECT_EQ(WeatherOf(survival).WeatherType(), Type::WaitForEvent);
  }
  RainyPlay creative;
  int strikes = 0;
  const auto counting = WeatherOf(creative).OnLightning.Subscribe([&](LightningType, Vector3i, bool) { ++strikes; });
  WeatherOf(creative).SetCreativeWeather(Type::Rain);
  EXPECT_EQ(WeatherOf(creative).WeatherType(), Type::Rain);
  EXPECT_FALSE(WeatherOf(creative).CanSleep());
  WeatherOf(creative).SetCreativeWeather(Type::Lightning);
  // Lightning is a single stroke and not a state: it is announced within the call, without a tick,
  // and the rain goes on.
  EXPECT_EQ(strikes, 1);
  EXPECT_EQ(WeatherOf(creative).WeatherType(), Type::Rain);
  WeatherOf(creative).SetCreativeWeather(Type::WaitForEvent);
  EXPECT_EQ(WeatherOf(creative).WeatherType(), Type::WaitForEvent);
  // Even when the planned start is reached, a creative world stays dry after the choice to stop.
  creative.Services().VantorEvents()->SetTime(WeatherOf(creative).WeatherData().TimeWhenStartWeatherEvent);
  creative.Tick(3);
  EXPECT_EQ(WeatherOf(creative).WeatherType(), Type::WaitForEvent) << "it does not come back by itself";
}

TEST(Weather, RainStopsAtARoofWithinTwentyBlocks) {
  RainyPlay play;
  WeatherOf(play).SetCreativeWeather(Type::Rain);
  const Vector3i place{4, TURF + 1, 4};
  // The edges of the range: a block 1 or 20 above keeps the place dry, one 21 above no longer
  // does. 0 stands for no roof. Glass counts as a roof too.
  const struct {
    int Above;
    bool IsWet;
  } cases[] = {{0, true}, {1, false}, {20, false}, {21, true}};
  for (const auto& [above, isWet] : cases) {
    if (above) play.Set(place + Vector3i(0, above, 0), ItemId::Glass);
    EXPECT_EQ(WeatherOf(play).IsBlockUnderRain(DimensionType::Upper, place), isWet) << above;
    // Takes the roof away again, else it would shelter the place in the next row.
    if (above) play.Set(place + Vector3i(0, above, 0), ItemId::Air);
  }
  WeatherOf(play).SetCreativeWeather(Type::Snow);
  EXPECT_FALSE(WeatherOf(play).IsBlockUnderRain(DimensionType::Upper, place));
}

TEST(Weather, RainPutsOutFiresInTheOpenAlsoThoseThatWereAway) {
  RainyPlay play;
  const Vector3i open{4, TURF + 1, 4}, roofed{8, TURF + 1, 4}, forEver{12, TURF + 1, 4};
  // Fire on netherrack goes on burning in the rain, although it is in the open like the first one.
  play.Set(forEver + Vector3i::Down, ItemId::Netherrack);
  play.Set(roofed + Vector3i(0, 3, 0), ItemId::Stone);
  for (Vector3i fire : {open, roofed, forEver}) play.Set(fire, ItemId::Fire);
  // Leaving before the rain starts means that the fires are loaded from the saved world, so they
  // must be found without having been seen placed.
  play.ComeBack();
  WeatherOf(play).SetCreativeWeather(Type::Rain);
  play.Tick(300);
  EXPECT_EQ(play.Id(open), ItemId::Air);
  EXPECT_EQ(play.Id(roofed), ItemId::Fire);
  EXPECT_EQ(play.Id(forEver), ItemId::Fire);
}

TEST(Weather, RainAlsoPutsOutFiresThatItHasNotSeenBegin) {
  RainyPlay play;
  WeatherOf(play).SetCreativeWeather(Type::Rain);
  // Both places share a column, as 4 and 8 lie between 0 and 15.
  for (int x : {4, 8}) {  // the second fire begins after the rain has searched the column
    play.Set({x, TURF + 1, 4}, ItemId::Fire);
    play.Tick(300);
    EXPECT_EQ(play.Id({x, TURF + 1, 4}), ItemId::Air) << x;
  }
}

TEST(Weather, RainFillsACauldron) {
  RainyPlay play;
  const Vector3i open{4, TURF + 1, 4}, roofed{8, TURF + 1, 4};
  for (Vector3i place : {open, roofed}) {
    play.Set(place, ItemId::Cauldron);
    play.Services().TileEntityManager()->RegisterTileEntity(DimensionType::Upper, ItemId::Cauldron, place, "");
  }
  play.Set(roofed + Vector3i(0, 3, 0), ItemId::Stone);
  WeatherOf(play).SetCreativeWeather(Type::Rain);
  // The level is checked exactly, so this wait and the 2 below belong together.
  play.Tick(1010);
  EXPECT_EQ(play.At(open).AdditionalData(), 2);
  EXPECT_EQ(play.At(roofed).AdditionalData(), 0);
}

// --- What the player sees

TEST(WeatherView, RainFallsWhereThePlayerIsButNotUnderWaterAndStopsAtWhatIsBuilt) {
  RainyPlay play;
  const WeatherViewController& view = *play.Player().WeatherView();
  WeatherOf(play).SetCreativeWeather(Type::Rain);
  EXPECT_TRUE(view.IsRaining());
  EXPECT_TRUE(view.IsRainShown());
  EXPECT_FALSE(view.IsSnowShown());

  const Vector3i place = TestPlay::START + Vector3i(3, 0, 0);
  // Blocks are centred on whole numbers, so the top face of the ground lies half a block above its
  // height.
  EXPECT_FLOAT_EQ(view.Roofs().HeightAt(place), TURF + 0.5f);
  play.Set(place + Vector3i(0, 5, 0), ItemId::Glass);
  play.Tick();
  // The glass is at TURF + 6, and its top face half a block higher.
  EXPECT_FLOAT_EQ(view.Roofs().HeightAt(place), TURF + 6.5f);
  play.Set(place, ItemId::Flowing_Water);
  play.Set(place + Vector3i(0, 5, 0), ItemId::Air);
  play.Tick();
  // Water stops the rain as well: it lies at TURF + 1, so the height is TURF + 1.5 and not that of
  // the ground.
  EXPECT_FLOAT_EQ(view.Roofs().HeightAt(place), TURF + 1.5f);

  play.Fill(TestPlay::START - Vector3i(1, 0, 1), TestPlay::START + Vector3i(1, 3, 1), BlockData(ItemId::Glass, 0));
  // Replaces the middle of the glass block, which leaves walls that hold the water in. Filling in
  // the other order would overwrite the water.
  play.Fill(TestPlay::START, TestPlay::START + Vector3i(0, 3, 0), BlockDatas::WaterBlock);
  play.Tick(15);
  EXPECT_FALSE(view.IsRainShown());
  // Only the picture is hidden under water; the weather itself goes on.
  EXPECT_TRUE(view.IsRaining());
  play.Fill(TestPlay::START, TestPlay::START + Vector3i(0, 3, 0), BlockData());
  play.Tick(15);
  EXPECT_TRUE(view.IsRainShown());
  WeatherOf(play).SetCreativeWeather(Type::WaitForEvent);
  EXPECT_FALSE(view.IsRainShown());
}

TEST(WeatherView, WhatFallsBeginsTwentyBlocksAboveThePlayer) {
  RainyPlay play;
  Engine::ParticleBlocker head(uint8_t(Engine::Layers::Find("Ground")));
  // A flat plate at the player's height, wide enough to catch what falls around, which reports the
  // first hit.
  head.SetBox(Engine::Bounds::Around(ToV3(TestPlay::START), Engine::Vec3(200, 1, 200)));
  bool hasArrived = false;
  const auto hits = head.Hit.Subscribe([&](std::string_view) { hasArrived = true; });
  // The speeds are in blocks per second. Rain comes second time round to show that it begins at
  // the top again after snow.
  for (const auto& [type, speed] : {std::pair(Type::Rain, 20), {Type::Snow, 7}, {Type::Rain, 20}}) {
    hasArrived = false;
    WeatherOf(play).SetCreativeWeather(type);
    int ticks = 0;
    // The limit makes the test fail instead of running forever when nothing arrives.
    for (; !hasArrived && ticks < 400; ++ticks) play.Tick();
    // With 20 ticks in a second, 57 ticks of snow at speed 7 make 57 * 7 / 20 = 19.95 blocks; rain
    // at speed 20 needs about 20 ticks.
    EXPECT_NEAR(ticks * speed / 20.0, 20, 2) << speed;
    WeatherOf(play).SetCreativeWeather(Type::WaitForEvent);
  }
}

TEST(WeatherView, RainIsHeardWhenTheSoundIsSwitchedOnWhileItFalls) {
  RainyPlay play;
  // The rain begins in silence, so a sound that is started only at that moment would be missed.
  play.Sounds.IsOff = true;
  WeatherOf(play).SetCreativeWeather(Type::Rain);
  play.Sounds.IsOff = false;
  play.Tick(11);
  EXPECT_TRUE(play.Sounds.Has("Raining"));
}

TEST(Lightning, StrikesFromTheSkyAndLightsAFire) {
  RainyPlay play;
  const Vector3i ground{14, TURF, 4}, pool{14, TURF, 12};
  play.Set(pool, ItemId::Flowing_Water);
  const auto strike = [&](Vector3i place) { WeatherOf(play).ShowLighting(LightningType::LinkToBlock, place, true); };
  strike(ground);
  play.Tick();
  EXPECT_EQ(play.Id(ground + Vector3i::Up), ItemId::Air);  // the lightning is on its way
  strike(pool);
  play.Tick(70);
  EXPECT_EQ(play.Id(ground + Vector3i::Up), ItemId::Fire);
  // Water does not catch fire, though it was struck in the same way.
  EXPECT_EQ(play.Id(pool + Vector3i::Up), ItemId::Air);

  // Nothing is expected afterwards; it is enough that the ticks pass without a failure.
  strike(ground + Vector3i(64, 0, 0));  // nothing is loaded there
  play.Tick(70);
}

TEST(Lightning, HurtsWhoeverStandsOnTheStruckBlock) {
  RainyPlay play(GameType::Survival);
  play.Stand(TestPlay::START);
  const float health = play.Player().PlayerStats()->Health();
  // Strikes the block under the feet, so the fire would have to appear where the player stands.
  WeatherOf(play).ShowLighting(LightningType::LinkToBlock, TestPlay::START + Vector3i::Down, true);
  play.Tick(70);
  EXPECT_LT(play.Player().PlayerStats()->Health(), health);
  EXPECT_EQ(play.Id(TestPlay::START), ItemId::Air) << "no fire";
}

TEST(Lightning, TurnsVillagersIntoWitchesOnlyUnderTheOpenSky) {
  for (const bool hasRoof : {false, true}) {
    RainyPlay play(GameType::Survival);
    play.Services().GameSettings()->SetDifficulty(KitloCore::LevelDifficulty::Normal);
    // The post is struck in place of the villager, who stands one block beside it and two lower.
    // The optional roof is two above the villager, level with the post.
    const Vector3i post{14, TURF + 3, 4}, place{13, TURF + 1, 4};
    play.Set(post, ItemId::Stone);
    if (hasRoof) play.Set(place + Vector3i(0, 2, 0), ItemId::Stone);
    ASSERT_TRUE(play.Spawn(EntityId::Farmer, place));
    WeatherOf(play).ShowLighting(LightningType::LinkToBlock, post, true);
    play.Tick(70);
    const auto& all = play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
    // The flag counts as 0 or 1: without a roof there is one witch and no farmer, with a roof it
    // is the reverse.
    EXPECT_EQ(std::ranges::count(all, EntityId::Witch, &LivingCreature::Id), !hasRoof);
    EXPECT_EQ(std::ranges::count(all, EntityId::Farmer, &LivingCreature::Id), hasRoof);
  }
}

TEST(Lightning, MayStrikeAtTheHeightWhereItBegins) {
  RainyPlay play;
  WeatherOf(play).ShowLighting(LightningType::LinkToBlock, {14, 127, 4}, true);
  play.Tick(3);
  const Engine::Bounds streak = Engine::FindByPath("Lightning")->Find<Engine::MeshRenderer>()->WorldBounds();
  // A size that is not a number fails here too, since every comparison with it is false.
  EXPECT_GT(streak.Size().z, 0.1f);  // 0 would mean that its vertices are not finite
}

}  // namespace Qel::Quarvo
