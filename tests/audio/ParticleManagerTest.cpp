/*
 * Checks how the real ParticleManager shares, ends and reuses its effects within a TestPlay.
 * Showing an effect gives a handle, IsActive tells whether that use still lasts, and MadeCount
 * shows whether a new effect had to be made. Time passes only through play.Tick, so durations are
 * tested by ticking beyond them. Showing the same kind at the same place again gives the handle
 * already there, which some tests use to get hold of effects they did not start themselves.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "app/ServiceLocator.h"
#include "app/ServiceTable.h"
#include "audio/particles/ParticleManager.h"
#include "engine/fx/ParticleSystem.h"
#include "engine/scene/Scenes.h"
#include "input/body/PlayerMob.h"
#include "player/ClientPlayerController.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

class ParticleManagerTest : public testing::Test {
 protected:
  static TestPlay::Options WithEffects() {
    TestPlay::Options options;
    options.Services = [](ServiceTable& table) {
      table.Replace("ParticleManager", Service<ParticleManager>(&IServiceLocator::Services::ParticleManager));
    };
    return options;
  }
  // The cast holds only because WithEffects puts a ParticleManager into the service table.
  ParticleManager& Effects() { return static_cast<ParticleManager&>(*play.Services().ParticleManager()); }

  TestPlay play{WithEffects()};
};

TEST_F(ParticleManagerTest, BurstsEndAndAreUsedAgain) {
  const ParticleHandle splash = Effects().ShowParticles(Vec3(8, 7, 8), ParticleType::WaterSplash, {.Duration = 2});
  EXPECT_TRUE(Effects().IsActive(splash));
  play.Tick(45);
  EXPECT_FALSE(Effects().IsActive(splash)) << "two seconds are over";

  size_t made = 0;
  for (int i = 0; i < 1000; ++i) {
    Effects().ShowTNT(Vec3(i % 10, 9, 8));
    if (i % 10 == 9) play.Tick(8);
    // Read after the fiftieth group of ten and its 8 ticks. The other 500 bursts come in the same
    // rhythm and must manage with the effects made by then.
    if (i == 499) made = Effects().MadeCount();
  }
  EXPECT_EQ(Effects().MadeCount(), made) << "the pool has stopped growing";
}

TEST_F(ParticleManagerTest, OneOfAKindAtAPlace) {
  const ParticleHandle first = Effects().ShowParticles(Vec3(2.5f, 7, 2), ParticleType::EggHit, {.Duration = 3});
  EXPECT_EQ(Effects().ShowParticles(Vec3(1.6f, 7, 2), ParticleType::EggHit, {.Duration = 3}), first)
      << "both lie in block 2: halves go to the even one";
  // 3.5 goes to the even 4, so this is another block. The next line keeps block 2 and changes only
  // the kind.
  EXPECT_NE(Effects().ShowParticles(Vec3(3.5f, 7, 2), ParticleType::EggHit, {.Duration = 3}), first);
  EXPECT_NE(Effects().ShowParticles(Vec3(2, 7, 2), ParticleType::SnowballHit, {.Duration = 3}), first);

  const ParticleHandle smoke = Effects().ShowSignalSmoke(Vec3(4, 7, 4), 10);
  play.Tick(200);
  EXPECT_TRUE(Effects().IsActive(smoke)) << "it has no time of its own";
  Effects().HideParticle({4, 7, 4}, ParticleType::SignalSmoke);
  EXPECT_FALSE(Effects().IsActive(smoke));
  EXPECT_EQ(Effects().ShowSignalSmoke(Vec3(4, 7, 4), 10), smoke) << "what is hidden keeps its place";
  // Unlike HideParticle, this also gives up the entry for the place and kind, so the next smoke
  // gets a new handle.
  Effects().RemoveParticleFromActive({4, 7, 4}, ParticleType::SignalSmoke);
  EXPECT_NE(Effects().ShowSignalSmoke(Vec3(4, 7, 4), 10), smoke);
}

TEST_F(ParticleManagerTest, ChipsFlyOnlyWhileABlockIsStruck) {
  // Searches anew at each call, so systems made in the meantime are counted.
  const auto systems = [] { return Engine::FindByPath("ParticleManager")->FindAll<Engine::ParticleSystem>(true); };
  const auto playing = [&] {
    return std::ranges::count_if(systems(), [](const auto& system) { return system->IsAlive(); });
  };
  const BlockData stone(ItemId::Stone, 0);
  const size_t before = systems().size();
  for (int x = 0; x < 5; ++x) {
    Effects().ShowBlockHitParticles({x, 6, 4}, stone);
    play.Tick(10);
    // Exactly one may play: chips of the block before must no longer count once the next is
    // struck.
    EXPECT_EQ(playing(), 1);
    Effects().StopShowingBlockHitParticles({x, 6, 4});
  }
  EXPECT_EQ(systems().size(), before + 1) << "the same chips serve for every block";
  // Chips already in the air may outlive the stop; these ticks let them run out.
  play.Tick(40);
  EXPECT_EQ(playing(), 0);
}

TEST_F(ParticleManagerTest, WhoKeepsAHandleCannotStopTheNextUse) {
  Entity& body = *play.Player().PlayerMob();
  const ParticleHandle hearts = Effects().ShowParticles(body, ParticleType::Love, "InLove", 1);
  play.Tick(25);
  EXPECT_FALSE(Effects().IsActive(hearts));
  // Taken after the first hearts have ended, so an equal count below proves that their effect was
  // reused.
  const size_t made = Effects().MadeCount();
  const ParticleHandle again = Effects().ShowParticles(body, ParticleType::Love, "InLove", 60);
  EXPECT_EQ(Effects().MadeCount(), made) << "the same effect serves again";
  // This handle stands for the use that is over. Hiding by it must not touch the new use, although
  // both share one effect.
  Effects().Hide(hearts);
  EXPECT_TRUE(Effects().IsActive(again));
}

TEST_F(ParticleManagerTest, BeamsOfABeaconGoWithTheLowest) {
  const Vector3i low{5, 7, 5}, high{5, 12, 5};
  Effects().ShowBeaconBeam(
      low, {.BeamDatas = {{.StartPos = low, .Length = 5, .IsMain = true}, {.StartPos = high, .Length = 20}}});
  const auto beamAt = [&](Vector3i place) {  // gives the beam that is shown there already
    return Effects().ShowParticles(Vec3(place.x, place.y, place.z), ParticleType::BeaconBeam, {});
  };
  // Must be fetched before the hiding. If ShowBeaconBeam had shown nothing at the upper place,
  // this would start a beam of its own that hiding the low one does not end, and the test would
  // fail.
  const ParticleHandle upper = beamAt(high);
  Effects().HideBeaconBeam(low);
  EXPECT_FALSE(Effects().IsActive(upper));
}

TEST_F(ParticleManagerTest, TorchesFollowTheirState) {
  Effects().ShowTorchEffect({6, 6, 6}, ItemId::Redstone_Torch_active, {});
  // Gets the sparks that the active torch already shows at 6, 6, 6, to watch them end when its
  // state changes.
  const ParticleHandle sparks = Effects().ShowParticles(Vec3(6), ParticleType::TorchElectrium, {});
  EXPECT_TRUE(Effects().IsActive(sparks));
  Effects().ShowTorchEffect({6, 6, 6}, ItemId::Redstone_Torch_inactive, {});
  EXPECT_FALSE(Effects().IsActive(sparks));
}

}  // namespace
}  // namespace Qel::Quarvo
