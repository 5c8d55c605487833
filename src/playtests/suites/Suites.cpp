/*
 * Calls the factory function of each suite and keeps the results in one list, of which callers get
 * a read-only view.
 */
#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

// The list is a local static, so the factories run at the first call and not again, and the span
// stays valid until the program ends. A suite that is declared in the header but not listed here
// is not in the span.
std::span<const Suite> AllSuites() {
  // clang-format off
  static const std::vector<Suite> suites = {
      ApiExampleSuite(),
      BlockDestructionSuite(),
      BlueprintScreensSuite(),
      BobberSuite(),
      BuildingSuite(),
      ButtonsSuite(),
      ConcretePowderSuite(),
      ConsoleSuite(),
      EveningSuite(),
      FirstDaySuite(),
      FrameworkSuite(),
      GameStepsSuite(),
      HudSuite(),
      InventorySuite(),
      ItemDurabilitySuite(),
      ItemRenderQueueSuite(),
      JourneyByFingersSuite(),
      JourneyByPadSuite(),
      JourneySuite(),
      MainMenuSuite(),
      MenuPathsSuite(),
      MonkeySuite(),
      MonkeysTogetherSuite(),
      MovesSuite(),
      ParticleSuite(),
      PlayerActionSuite(),
      PlayerAssetsSuite(),
      PromoSuite(),
      QuadCopterSuite(),
      RateUsSuite(),
      RegressionSuite(),
      ReleaseSuite(),
      RoundsSuite(),
      SharingSuite(),
      SlowFriendSuite(),
      TalkingSuite(),
      ThreadProcessorSuite(),
      TogetherSuite(),
      TwoGamesSuite(),
      VisitsSuite(),
      WalkingSuite(),
      WorldSaveSuite(),
      WorldTypeChangeSuite(),
  };
  // clang-format on
  return suites;
}

}  // namespace Qel::Quarvo::PlayTests
