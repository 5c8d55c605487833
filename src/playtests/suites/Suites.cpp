#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

std::span<const Suite> AllSuites() {
  static const std::vector<Suite> suites = {
      ApiExampleSuite(),
      BlockDestructionSuite(),
      BobberSuite(),
      BuildingSuite(),
      ButtonsSuite(),
      ConcretePowderSuite(),
      ConsoleSuite(),
      FrameworkSuite(),
      HudSuite(),
      InventorySuite(),
      ItemDurabilitySuite(),
      ItemRenderQueueSuite(),
      JourneyByFingersSuite(),
      JourneySuite(),
      MainMenuSuite(),
      MenuPathsSuite(),
      MonkeySuite(),
      ParticleSuite(),
      PlayerActionSuite(),
      PlayerAssetsSuite(),
      PromoSuite(),
      QuadCopterSuite(),
      RateUsSuite(),
      RegressionSuite(),
      ReleaseSuite(),
      ThreadProcessorSuite(),
      WalkingSuite(),
      WorldSaveSuite(),
      WorldTypeChangeSuite(),
  };
  return suites;
}

}  // namespace Qel::Quarvo::PlayTests
