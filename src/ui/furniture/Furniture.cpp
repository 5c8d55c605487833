#include "ui/furniture/Furniture.h"

#include "ui/framework/UIManager.h"
#include "ui/furniture/FurnitureBannersPanel.h"
#include "ui/furniture/FurnitureBundlePreviewPanel.h"

namespace Qel::Quarvo {

void RegisterFurniture(UIManager& screens, IServiceLocator& container) {
  screens.Register<FurnitureBannersPanel>(container);
  screens.Register<FurnitureBundlePreviewPanel>(container);
}

}  // namespace Qel::Quarvo
