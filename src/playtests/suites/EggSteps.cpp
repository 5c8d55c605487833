/*
 * Takes spawn eggs from the creative catalogue, from a survival backpack or into hotbar slots, and
 * checks that they arrive or give their creature. Both hatching routes go through HatchOne, which
 * uses the egg already in the hand and compares the number of creatures of that kind before and
 * after. The caller must have entered a suitable world first, since nothing here opens one.
 */
#include "playtests/suites/EggSteps.h"

#include <algorithm>

#include "entities/Entity.h"
#include "entities/lifecycle/SpawnEgg.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"

namespace Qel::Quarvo::PlayTests {

namespace {

// The index here is also the hotbar slot in FillHotbarFromCatalogue: Skeleton goes to 0, Pig to 1,
// Cow to 2.
constexpr EntityId HATCHED[] = {EntityId::Skeleton, EntityId::Pig, EntityId::Cow};

}  // namespace

int EggSteps::Count(EntityId id) {
  return int(std::ranges::count_if(IServiceLocator::Instance->EntityLifeCycleSystem()->GetEntities(),
                                   [&](const Entity* entity) { return entity->Id() == id; }));
}

void EggSteps::CheckInHand(ItemId itemId, uint8_t decorId) {
  const ItemPtr held = PlayTestUtils::Player().ItemInHand();
  Assert::IsTrue(held && held->ItemId == itemId && held->DecorId == decorId, "What was chosen is not in the hand");
}

// Only a rise is asked for, so creatures that already live there do no harm: with 2 pigs before, 3
// or more pass.
void EggSteps::HatchOne(EntityId id) const {
  CheckInHand(ItemId::Spawn_Egg, SpawnEgg::GetDecorId(id));
  const int before = Count(id);
  SimulatePlaceItemFromHand();
  Assert::IsTrue(Count(id) > before, "The egg has not given a " + ToString(id));
}

void EggSteps::HatchFromCatalogue() {
  for (EntityId id : HATCHED) {
    SelectItemFromInventory(InventoryTab::Others, ItemId::Spawn_Egg, SpawnEgg::GetDecorId(id));
    HatchOne(id);
    EmulatePlayerMove(Directions::RIGHT, 2);
  }
  WaitFrame();
}

void EggSteps::HatchFromBackpack() {
  EmulatePlayerMove(Directions::RIGHT, 2);
  // With nothing left over, the egg found on the page is the one put there in this round.
  ClearSurvivalInventory();
  for (EntityId id : {EntityId::Cow, EntityId::Skeleton}) {
    const uint8_t egg = SpawnEgg::GetDecorId(id);
    PlaceItemToSurvivalInventory(ItemSet::GetItemClone(ItemId::Spawn_Egg, egg));
    SelectItemFromInventory(InventoryTab::Items, ItemId::Spawn_Egg, egg);
    HatchOne(id);
    // Only the cow is followed by another egg; after the skeleton the loop ends.
    if (id != EntityId::Cow) continue;
    ClientPlayerController& player = PlayTestUtils::Player();
    player.PutLook(player.Camera()->GetLook() + 180, 0);  // the cow would be in the way of the next egg
    EmulatePlayerMove(Directions::FORWARD, 0.5);
  }
  WaitFrame();
}

void EggSteps::FillHotbarFromCatalogue() {
  for (int slot = 0; slot < int(std::size(HATCHED)); ++slot) {
    SelectItemInHotBar(slot);
    SelectItemFromInventory(InventoryTab::Others, ItemId::Spawn_Egg, SpawnEgg::GetDecorId(HATCHED[slot]));
  }
  // A second pass, so that a later choice which overwrote an earlier slot is noticed too.
  for (int slot = 0; slot < int(std::size(HATCHED)); ++slot) {
    const ItemPtr item = PlayTestUtils::Player().Hotbar()->GetItemInSlot(slot);
    Assert::IsTrue(item && item->ItemId == ItemId::Spawn_Egg && item->DecorId == SpawnEgg::GetDecorId(HATCHED[slot]),
                   "Slot " + std::to_string(slot) + " does not hold the egg that was chosen for it");
  }
  WaitFrame();
}

}  // namespace Qel::Quarvo::PlayTests
