/*
 * Makes the item cells known to the engine, and the inventory and the screens of blocks to the UI
 * manager, in a single call.
 */
#include "ui/inventory/Inventory.h"

#include "engine/scene/Template.h"
#include "ui/framework/UIManager.h"
#include "ui/inventory/AnvilPanel.h"
#include "ui/inventory/BeaconPanel.h"
#include "ui/inventory/BrewingStandPanel.h"
#include "ui/inventory/ContainerPanels.h"
#include "ui/inventory/EnchantmentTablePanel.h"
#include "ui/inventory/FurnacePanel.h"
#include "ui/inventory/InventoryPanel.h"
#include "ui/inventory/SignPanel.h"
#include "ui/items/ItemViewers.h"
#include "ui/widgets/PooledBanner.h"

namespace Qel::Quarvo {

void RegisterInventory(UIManager& screens, IServiceLocator& container) {
  // These three cell kinds go to the engine by name. RecipeOutputItemViewer goes through its
  // PooledBanner instead, from which RecipeOutputItemsPanel takes its cells with TakeCell.
  Engine::RegisterComponent<CreativeItemViewer>("CreativeItemViewer");
  Engine::RegisterComponent<ItemViewer>("ItemViewer");
  Engine::RegisterComponent<SelectedItemViewer>("SelectedItemViewer");
  RegisterItemViewers(container);
  PooledBanner<RecipeOutputItemViewer>::Register(container);
  screens.Register<InventoryPanel>(container);
  screens.Register<ChestPanel>(container);
  screens.Register<DropperPanel>(container);
  screens.Register<DispenserPanel>(container);
  screens.Register<HopperPanel>(container);
  screens.Register<FurnacePanel>(container);
  screens.Register<BrewingStandPanel>(container);
  screens.Register<EnchantmentTablePanel>(container);
  screens.Register<AnvilPanel>(container);
  screens.Register<SignPanel>(container);
  screens.Register<BeaconPanel>(container);
}

}  // namespace Qel::Quarvo
