// Short visits that show how a test drives the game: walking, digging, the inventory, and eggs that hatch.
#include "entities/lifecycle/SpawnEgg.h"
#include "player/ClientPlayerController.h"
#include "playtests/suites/EggSteps.h"
#include "playtests/suites/Suites.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using namespace Directions;

// Each test enters creative or survival mode as its first step and then acts as a player would, by
// swipes, jumps, walks and taps. The few checks look at what came of it: a walk must cover ground,
// a closed inventory must be gone, and the eggs must give cows.
class PlayTestAPIExample final : public EggSteps {
 public:
  void TestCreativePlayerMovable() {
    EnterCreative();
    const auto cycle = [this] {
      LookAndDig();
      EmulatePlayerJump();
    };
    cycle();
    // Left and right undo each other, as do forward and back, so on open ground he ends about
    // where he began. With the cycle before the loop he digs and jumps five times.
    for (Engine::Vec3 direction : {FORWARD, LEFT, RIGHT, BACK}) {
      Walk(direction, 1);
      cycle();
    }
    WaitFrame();
  }

  void TestSurvivalPlayerMovable() {
    EnterSurvival();
    LookAndDig();
    for (Engine::Vec3 direction : {FORWARD, LEFT, RIGHT, BACK}) {
      Walk(direction, 2);
      EmulatePlayerJump();
      LookAndDig();
    }
    WaitFrame();
  }

  void TestSelectCreativeInventoryTabs() {
    using enum InventoryTab;
    EnterCreative();
    ShowInventory();
    for (InventoryTab tab : {Others, Mechanisms, Food, Equipment, Decor, Blocks, Furniture}) {
      SwitchInventoryTab(tab);
      WaitForSeconds(1);
    }
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::InventoryPanel);
  }

  void TestSelectItemFromCreativeInventory() {
    EnterCreative();
    HatchFromCatalogue();
  }
  void TestSelectItemFromSurvivalInventory() {
    EnterSurvival();
    HatchFromBackpack();
  }
  void TestSelectItemInHotBarFromCreativeInventory() {
    EnterCreative();
    FillHotbarFromCatalogue();
  }

  void TestSpawnMobsFromEggInCreative() {
    constexpr int EGGS = 20;
    EnterCreative();
    // All spawn eggs share one item id; the decor id picks the creature that hatches.
    SelectItemFromInventory(InventoryTab::Others, ItemId::Spawn_Egg, SpawnEgg::GetDecorId(EntityId::Cow));
    // Counted before the first egg, so that cows already living here do not help the test to pass.
    const int before = Count(EntityId::Cow);
    for (int i = 0; i < EGGS; ++i) {
      SimulatePlaceItemFromHand();
      // A short step back after each egg gives the next one a fresh spot.
      EmulatePlayerMove(BACK, 0.3);
    }
    // Some eggs may break on a cow that is in the way.
    Assert::IsTrue(Count(EntityId::Cow) > before + EGGS / 2, "The eggs have given too few cows");
    WaitFrame();
  }

 private:
  // Looks down first, so that the dig meets the ground, and raises the view again for whatever
  // follows.
  void LookAndDig() const {
    SimulateSwipeDown();
    SimulateDigBlock();
    SimulateSwipeUp();
  }

  // Compares the straight distance between start and end, so the start must be read before the
  // move.
  void Walk(Engine::Vec3 direction, double seconds) {
    const Engine::Vec3 start = PlayTestUtils::Player().TrPosition();
    EmulatePlayerMove(direction, seconds);
    Assert::IsTrue(glm::length(PlayTestUtils::Player().TrPosition() - start) > 0.5f, "The player has not moved");
  }
};

}  // namespace

Suite ApiExampleSuite() {
  using S = PlayTestAPIExample;
  // One set of traits serves all rows, so a new limit here changes every test of the suite.
  constexpr TestTraits TRAITS{.Limit = 120, .IsMarked = true};
  return MakeSuite<S>(
      "PlayTestAPIExample",
      {{"TestCreativePlayerMovable", &S::TestCreativePlayerMovable, TRAITS},
       {"TestSurvivalPlayerMovable", &S::TestSurvivalPlayerMovable, TRAITS},
       {"TestSelectCreativeInventoryTabs", &S::TestSelectCreativeInventoryTabs, TRAITS},
       {"TestSelectItemFromCreativeInventory", &S::TestSelectItemFromCreativeInventory, TRAITS},
       {"TestSelectItemFromSurvivalInventory", &S::TestSelectItemFromSurvivalInventory, TRAITS},
       {"TestSelectItemInHotBarFromCreativeInventory", &S::TestSelectItemInHotBarFromCreativeInventory, TRAITS},
       {"TestSpawnMobsFromEggInCreative", &S::TestSpawnMobsFromEggInCreative, TRAITS}});
}

}  // namespace Qel::Quarvo::PlayTests
