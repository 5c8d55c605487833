/*
 * Fills the hub with one manager for each kind of block entity listed here. Every manager is built
 * with the same service locator and handed over as a unique_ptr under a single ItemId, so
 * ownership leaves this function at once. The sequence of the calls matters as much as their
 * content, because it sets the order of the tick.
 */
#include "mechanics/tiles/TileEntityKinds.h"

#include "mechanics/containers/ChestManager.h"
#include "mechanics/containers/Dispenser.h"
#include "mechanics/containers/Hopper.h"
#include "mechanics/fixtures/Bed.h"
#include "mechanics/fixtures/Door.h"
#include "mechanics/fixtures/ItemFrame.h"
#include "mechanics/fixtures/MobSpawner.h"
#include "mechanics/fixtures/Sign.h"
#include "mechanics/fixtures/Torch.h"
#include "mechanics/pistons/PistonManager.h"
#include "mechanics/stations/Anvil.h"
#include "mechanics/stations/BrewingStand.h"
#include "mechanics/stations/Campfire.h"
#include "mechanics/stations/Cauldron.h"
#include "mechanics/stations/CraftingTable.h"
#include "mechanics/stations/EnchantmentTable.h"
#include "mechanics/stations/Furnace.h"
#include "world/tiles/TileEntityManager.h"

namespace Qel::Quarvo {

// A new kind needs its line here, at the point where its turn in the tick belongs; swapping two
// lines changes which of them sees the other's work within the same tick.
void AddTileEntityManagers(TileEntityManager& hub, IServiceLocator& container) {
  hub.Add(ItemId::Hopper, std::make_unique<HopperManager>(container));
  hub.Add(ItemId::Dropper, std::make_unique<DropperManager>(container));
  hub.Add(ItemId::Dispenser, std::make_unique<DispenserManager>(container));
  hub.Add(ItemId::Chest, std::make_unique<ChestManager>(container));
  hub.Add(ItemId::Crafting_Table, std::make_unique<CraftingTableManager>(container));
  hub.Add(ItemId::Furnace, std::make_unique<FurnaceManager>(container));
  hub.Add(ItemId::Enchantment_Table, std::make_unique<EnchantmentTableManager>(container));
  hub.Add(ItemId::Anvil, std::make_unique<AnvilManager>(container));
  hub.Add(ItemId::Campfire, std::make_unique<CampfireManager>(container));
  hub.Add(ItemId::Cauldron, std::make_unique<CauldronManager>(container));
  hub.Add(ItemId::Brewing_stand, std::make_unique<BrewingStandManager>(container));
  // One id stands for the kind: signs go by Wall_Sign, although Standing_Sign is an id too.
  hub.Add(ItemId::Wall_Sign, std::make_unique<SignManager>(container));
  hub.Add(ItemId::Item_Frame, std::make_unique<ItemFrameManager>(container));
  hub.Add(ItemId::Monster_Spawner, std::make_unique<MobSpawnerManager>(container));
  hub.Add(ItemId::Torch, std::make_unique<TorchManager>(container));
  hub.Add(ItemId::Wooden_door, std::make_unique<DoorManager>(container));
  hub.Add(ItemId::Bed, std::make_unique<BedManager>(container));
  // Comes last, so pistons have their turn after the other kinds have had theirs.
  hub.Add(ItemId::Piston, std::make_unique<PistonManager>(container));
}

}  // namespace Qel::Quarvo
