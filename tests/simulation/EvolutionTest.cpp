// What random ticks do: the passes themselves, and each kind of change by itself.
#include "simulation/growth/EvolutionManager.h"

#include <gtest/gtest.h>

#include "native/BlockDatas.h"
#include "shell/ports/IInputController.h"
#include "simulation/AfterPass.h"
#include "simulation/growth/EvolutionStrategies.h"
#include "tests/support/game/TestPlay.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int GROUND = TestPlay::GROUND;

// One random tick of that place, with all that follows.
template <class Strategy>
void Evolve(TestPlay& play, Vector3i place) {
  AfterPass after;
  Strategy strategy(play.Services(), after);
  const BlockDataPosition at = play.World().GetBlockDataPosition(place);
  EvolvedBlocks evolved;
  strategy.Evolve(evolved, *at.Chunk, at.InChunkPos);
  play.World().RaiseUpdatedBlockEvents(evolved);
  after.Run();
  play.Tick();
}

}  // namespace

TEST(Evolution, PassesReachTheLandAroundThePlayerWhileHePlays) {
  TestPlay play;
  play.Fill({0, GROUND + 1, 16}, {15, GROUND + 1, 31}, BlockData(ItemId::Stone, 0));
  const auto turned = [&] {
    int count = 0;
    for (int x = 0; x < 16; ++x)
      for (int z = 16; z < 32; ++z) count += play.Id({x, GROUND, z}) == ItemId::Dirt;
    return count;
  };
  play.Tick(200);
  const int some = turned();
  EXPECT_GT(some, 8);  // of 256, each is picked once in 1365 ticks
  EXPECT_LT(some, 80);
  play.Services().InputController()->SetInGameplay(false);
  play.Tick(200);
  EXPECT_EQ(turned(), some);
}

TEST(Evolution, GrassUnderSomethingOpaqueTurnsToDirt) {
  TestPlay play;
  const struct {
    ItemId Above;
    ItemId Ground;
  } cases[] = {{ItemId::Stone, ItemId::Dirt},
               {ItemId::Glass, ItemId::Grass_Block},
               {ItemId::Leaves, ItemId::Grass_Block},
               {ItemId::Flowing_Water, ItemId::Grass_Block},
               {ItemId::Air, ItemId::Grass_Block}};
  for (const auto& [above, ground] : cases) {
    play.Set({4, GROUND, 4}, ItemId::Grass_Block);
    play.Set({4, GROUND + 1, 4}, above);
    play.Tick(2);
    Evolve<TurnToDirt>(play, {4, GROUND, 4});
    EXPECT_EQ(play.Id({4, GROUND, 4}), ground) << int(above);
  }
}

TEST(Evolution, IceAndSnowMeltBesideALightAndWhatStoodOnThemFalls) {
  TestPlay play;
  const Vector3i ice{4, GROUND + 1, 4}, snow{10, GROUND + 1, 4};
  play.Set(ice, ItemId::Ice);
  play.Set(snow, BlockDatas::SnowBlockThin);
  play.Tick(2);
  Evolve<Melting>(play, ice);
  Evolve<Melting>(play, snow);
  EXPECT_EQ(play.Id(ice), ItemId::Ice);  // by day, but without a light
  EXPECT_EQ(play.Id(snow), ItemId::Snow);

  play.Set(ice + Vector3i(1, 0, 0), ItemId::Torch);
  play.Set(snow + Vector3i(1, 0, 0), ItemId::Torch);
  play.Set(ice + Vector3i::Up, ItemId::Torch);
  play.Tick(2);
  Evolve<Melting>(play, ice);
  Evolve<Melting>(play, snow);
  EXPECT_EQ(play.Id(ice), ItemId::Flowing_Water);
  EXPECT_EQ(play.Id(snow), ItemId::Air);
  EXPECT_EQ(play.Id(ice + Vector3i::Up), ItemId::Air);
}

}  // namespace Qel::Quarvo
