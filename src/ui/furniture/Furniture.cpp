/*
 * Makes the furniture screens known to the manager, which can then build each by its type.
 */
#include "ui/furniture/Furniture.h"

#include "ui/framework/UIManager.h"
#include "ui/furniture/CreateFurnitureBundlePanel.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurnitureBundlePreviewPanel.h"
#include "ui/furniture/FurniturePanel.h"
#include "ui/furniture/SharedFurnitureReplacementPanel.h"

namespace Qel::Quarvo {

// Builds no screen yet: the factories keep a reference to the container, which must therefore
// outlive them.
void RegisterFurniture(UIManager& screens, IServiceLocator& container) {
  screens.Register<CreateFurnitureBundlePanel>(container);
  screens.Register<FurnitureBannersPanel>(container);
  screens.Register<FurnitureBundlePreviewPanel>(container);
  screens.Register<FurniturePanel>(container);
  screens.Register<SharedFurnitureReplacementPanel>();
}

}  // namespace Qel::Quarvo
