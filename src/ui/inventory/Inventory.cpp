#include "ui/inventory/Inventory.h"

#include "ui/framework/UIManager.h"
#include "ui/inventory/ContainerPanels.h"
#include "ui/inventory/FurnacePanel.h"
#include "ui/inventory/InventoryPanel.h"

namespace Qel::Quarvo {

void RegisterInventory(UIManager& screens, IServiceLocator& container) {
  screens.Register<InventoryPanel>(container);
  screens.Register<ChestPanel>(container);
  screens.Register<DropperPanel>(container);
  screens.Register<DispenserPanel>(container);
  screens.Register<HopperPanel>(container);
  screens.Register<FurnacePanel>(container);
}

}  // namespace Qel::Quarvo
