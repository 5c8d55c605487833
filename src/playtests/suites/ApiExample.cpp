// Short visits that show how a test drives the game: walking, digging, the inventory, and eggs that hatch.
#include <algorithm>

#include "entities/Entity.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/PlayTestAPI.h"
#include "playtests/suites/Suites.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using enum MoveButton;

class PlayTestAPIExample final : public PlayTestAPI {
 public:
  void TestCreativePlayerMovable() {
    EnterCreative();
    const auto cycle = [this] {
      LookAndDig();
      EmulatePlayerJump();
    };
    cycle();
    for (MoveButton direction : {Forward, Left, Right, Back}) {
      Walk(direction, 1);
      cycle();
    }
    WaitFrame();
  }

  void TestSurvivalPlayerMovable() {
    EnterSurvival();
    LookAndDig();
    for (MoveButton direction : {Forward, Left, Right, Back}) {
      Walk(direction, 2);
      EmulatePlayerJump();
      LookAndDig();
    }
    WaitFrame();
  }

  void TestSelectCreativeInventoryTabs() {
    EnterCreative();
    ShowInventory();
    for (const char* tab : {"Others", "Mechanisms", "Food", "Equipment", "Decor", "Blocks"}) {
      SwitchInventoryTab(tab);
      WaitForSeconds(1);
    }
    CloseActivePanel();
    EnsuresPanelNotExists(PanelType::InventoryPanel);
  }

  void TestSelectItemFromCreativeInventory() {
    EnterCreative();
    for (EntityId id : {EntityId::Skeleton, EntityId::Pig, EntityId::Cow}) {
      SelectItemFromInventory("Others", ItemId::Spawn_Egg, SpawnEgg::GetDecorId(id));
      HatchOne(id);
      EmulatePlayerMove(Right, 2);
    }
    WaitFrame();
  }

  void TestSelectItemFromSurvivalInventory() {
    EnterSurvival();
    EmulatePlayerMove(Right, 2);
    ClearSurvivalInventory();
    for (EntityId id : {EntityId::Cow, EntityId::Skeleton}) {
      const uint8_t egg = SpawnEgg::GetDecorId(id);
      PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Spawn_Egg, egg));
      SelectItemFromInventory("Backpack", egg);
      HatchOne(id);
      if (id == EntityId::Cow) EmulatePlayerMove(Forward, 0.5);
    }
    WaitFrame();
  }

  void TestSelectItemInHotBarFromCreativeInventory() {
    EnterCreative();
    constexpr EntityId KINDS[] = {EntityId::Skeleton, EntityId::Pig, EntityId::Cow};
    for (int slot = 0; slot < 3; ++slot) {
      SelectItemInHotBar(slot);
      SelectItemFromInventory("Others", ItemId::Spawn_Egg, SpawnEgg::GetDecorId(KINDS[slot]));
    }
    for (int slot = 0; slot < 3; ++slot) {
      const ItemPtr item = PlayTestUtils::Player().Hotbar()->GetItemInSlot(slot);
      Assert::IsTrue(item && item->ItemId == ItemId::Spawn_Egg && item->DecorId == SpawnEgg::GetDecorId(KINDS[slot]),
                     "Slot " + std::to_string(slot) + " does not hold the egg that was chosen for it");
    }
    WaitFrame();
  }

  void TestSpawnMobsFromEggInCreative() {
    constexpr int EGGS = 20;
    EnterCreative();
    SelectItemFromInventory("Others", ItemId::Spawn_Egg, SpawnEgg::GetDecorId(EntityId::Cow));
    const int before = Count(EntityId::Cow);
    for (int i = 0; i < EGGS; ++i) {
      SimulatePlaceItemFromHand();
      EmulatePlayerMove(Back, 0.3);
    }
    // Some may break on a cow that is in the way.
    Assert::IsTrue(Count(EntityId::Cow) > before + EGGS / 2, "The eggs have given too few cows");
    WaitFrame();
  }

 private:
  void EnterCreative() {
    CreateDefaultEnvironment();
    PlayCreativeMode(666, LevelDifficulty::Normal, WorldType::Flat, false, false, false);
  }
  void EnterSurvival() {
    CreateDefaultEnvironment();
    PlaySurvivalMode(-1, LevelDifficulty::Normal);
  }

  void LookAndDig() const {
    SimulateSwipeDown();
    SimulateDigBlock();
    SimulateSwipeUp();
  }

  void Walk(MoveButton direction, double seconds) {
    const Engine::Vec3 start = PlayTestUtils::Player().TrPosition();
    EmulatePlayerMove(direction, seconds);
    Assert::IsTrue(glm::length(PlayTestUtils::Player().TrPosition() - start) > 0.5f, "The player has not moved");
  }

  void SelectItemFromInventory(std::string_view tab, uint8_t egg) {
    PlayTestAPI::SelectItemFromInventory(tab, ItemId::Spawn_Egg, egg);
  }
  using PlayTestAPI::SelectItemFromInventory;

  static int Count(EntityId id) {
    return int(std::ranges::count_if(IServiceLocator::Instance->EntityLifeCycleSystem()->GetEntities(),
                                     [&](const Entity* entity) { return entity->Id() == id; }));
  }
  void HatchOne(EntityId id) const {
    const int before = Count(id);
    SimulatePlaceItemFromHand();
    Assert::IsTrue(Count(id) > before, "The egg has not given a " + ToString(id));
  }
};

}  // namespace

Suite ApiExampleSuite() {
  using S = PlayTestAPIExample;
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
