/*
 * Checks the arithmetic of the noise layers, their dependence on the seed, and when the generator
 * of tiles reports a flat world as finished. The layers are called directly with fixed numbers;
 * the generator needs a TestWorld whose frames let its event arrive.
 */
#include "attic/world/NoiseLayers.h"

#include <gtest/gtest.h>

#include <limits>
#include <memory>

#include "attic/world/NoiseGenManager.h"
#include "core/signals/Subscriptions.h"
#include "shell/EventManager.h"
#include "shell/GameData.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

TEST(NoiseLayers, NoiseIsSpreadOverTheWholeRangeAndStaysInIt) {
  struct Case {
    float Noise;
    int Around, FromZero;
  };
  // Around maps -1 to 1 onto 35 to 120: noise 0 lies at 77.5 and becomes 78. FromZero maps 0 to 1:
  // 0.01 lies at 35.85 and becomes 36. Noise outside the range is held at its ends.
  for (const Case& c : {Case{-1, 35, 35}, {0, 78, 35}, {0.01f, 78, 36}, {1, 120, 120}, {5, 120, 120}, {-5, 35, 35}}) {
    EXPECT_EQ(BaseLayerGen::ConvertNoiseToVal11(c.Noise, 35, 120), c.Around) << c.Noise;
    EXPECT_EQ(BaseLayerGen::ConvertNoiseToVal01(c.Noise, 35, 120), c.FromZero) << c.Noise;
  }
}

TEST(NoiseLayers, OctavesWithoutWeightGiveAPlainLevel) {
  const BaseLayerGen layer({.Seed = -300});
  EXPECT_EQ(layer.GetSixOctaveNoise(7, 9, 0, 100, 0, 0.1f, {}, 2), 45);
  EXPECT_FLOAT_EQ(BaseLayerGen::PowNoise(-1, 3), -1);
  EXPECT_FLOAT_EQ(BaseLayerGen::PowNoise(1, 3), 1);
}

TEST(NoiseLayers, TheSameSeedGivesTheSameLayersAtTheEndOfTheWorldToo) {
  TestWorld world;
  // 5 << 32 changes the upper half of the seed alone, so equal results mean that the lower 32 bits
  // decide.
  const NoiseGenManager a(1, 42, world.Services), b(1, 42 + (int64_t(5) << 32), world.Services);
  constexpr int FAR = std::numeric_limits<int>::max();
  for (const int x : {0, 1000, FAR, -FAR}) {
    EXPECT_EQ(a.Terrain.GetBedrockHeight(x, 5), b.Terrain.GetBedrockHeight(x, 5));
    EXPECT_EQ(a.Tree.GetTreeType(x, 60, x, 1), 0);
    const int turns = a.Tree.GetTreeRotation(x, 60, x);
    EXPECT_TRUE(turns >= 0 && turns <= 3) << turns;
    const float chance = a.Decoration.GetDecorationChance(x, 60, x);
    EXPECT_TRUE(chance >= 0 && chance <= 1) << chance;
  }
  EXPECT_EQ(a.Terrain.GetHeightMap(0, 0, 2, 3), std::vector<int>(6, 36));
}

TEST(SphericalGenerator, FlatWorldsAreToldOfUnlessItHasGone) {
  struct {
    int Count = 0;
    void OnFinished() { ++Count; }
  } told;
  // Count is not reset between the passes, so their order matters: 0 after the generator was
  // destroyed early, then exactly 1.
  for (const bool isKept : {false, true}) {
    TestWorld world;
    EventManager events;
    world.Services.Set().EventManager = &events;
    // Declared after events and so destroyed before it: the subscription ends while the event
    // manager still lives.
    Core::Subscriptions life;
    life.Add<&decltype(told)::OnFinished>(events.WorldPreGenerationFinished, &told);
    world.Services.GameData()->WorldData.WorldType = WorldType::Flat;
    auto tiles = std::make_unique<SphericalGenerator>(world.Services);
    EXPECT_FLOAT_EQ(tiles->Tile().HeightValue, 0.01f);
    if (!isKept) tiles.reset();
    for (int i = 0; i < 3; ++i) world.Frame();
    EXPECT_EQ(told.Count, isKept);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
