// All suites of play tests. A new one is declared here, listed in the source file, and made by a file of its own.
#pragma once

#include <span>

#include "playtests/framework/PlayTest.h"

namespace Qel::Quarvo::PlayTests {

std::span<const Suite> AllSuites();

Suite ApiExampleSuite();
Suite BlockDestructionSuite();
Suite BlueprintScreensSuite();
Suite BobberSuite();
Suite BuildingSuite();
Suite ButtonsSuite();
Suite ConcretePowderSuite();
Suite ConsoleSuite();
Suite EveningSuite();
Suite FirstDaySuite();
Suite FrameworkSuite();
Suite GameStepsSuite();
Suite HudSuite();
Suite InventorySuite();
Suite ItemDurabilitySuite();
Suite ItemRenderQueueSuite();
Suite JourneyByFingersSuite();
Suite JourneyByPadSuite();
Suite JourneySuite();
Suite MainMenuSuite();
Suite MenuPathsSuite();
Suite MonkeySuite();
Suite MonkeysTogetherSuite();
Suite MovesSuite();
Suite ParticleSuite();
Suite PlayerActionSuite();
Suite PlayerAssetsSuite();
Suite PromoSuite();
Suite QuadCopterSuite();
Suite RateUsSuite();
Suite RegressionSuite();
Suite ReleaseSuite();
Suite RoundsSuite();
Suite SharingSuite();
Suite SlowFriendSuite();
Suite TalkingSuite();
Suite ThreadProcessorSuite();
Suite TogetherSuite();
Suite TwoGamesSuite();
Suite VisitsSuite();
Suite WalkingSuite();
Suite WorldSaveSuite();
Suite WorldTypeChangeSuite();

}  // namespace Qel::Quarvo::PlayTests
