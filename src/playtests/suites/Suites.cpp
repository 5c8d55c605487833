#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

std::span<const Suite> AllSuites() {
  static const std::vector<Suite> suites = {
      ApiExampleSuite(), BlockDestructionSuite(), BobberSuite(),         ConcretePowderSuite(),
      HudSuite(),        InventorySuite(),        ItemDurabilitySuite(), ItemRenderQueueSuite(),
      JourneySuite(),    MonkeySuite(),           ParticleSuite(),       PlayerActionSuite(),
      RegressionSuite(), ThreadProcessorSuite(),  WorldSaveSuite(),      WorldTypeChangeSuite(),
  };
  return suites;
}

}  // namespace Qel::Quarvo::PlayTests
