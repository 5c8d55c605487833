/*
 * Registers the screens for building plans with the screen manager, handing the same service
 * locator to each of them.
 */
#include "ui/blueprints/Blueprints.h"

#include "ui/blueprints/BlueprintBuiltPanel.h"
#include "ui/blueprints/BlueprintPreviewPanels.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"
#include "ui/blueprints/MakeBlueprintPanel.h"
#include "ui/blueprints/PlaceBlueprintPanel.h"
#include "ui/blueprints/SetBlueprintNamePanel.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

// The preview and browser screens keep `container` as a reference, so it must outlive them.
void RegisterBlueprints(UIManager& screens, IServiceLocator& container) {
  screens.Register<BlueprintBuiltPanel>(container);
  screens.Register<BlueprintPreviewPanel>(container);
  screens.Register<BlueprintPreviewUnlockedPanel>(container);
  screens.Register<BlueprintsBannersPanel>(container);
  screens.Register<MakeBlueprintPanel>(container);
  screens.Register<PlaceBlueprintPanel>(container);
  screens.Register<SetBlueprintNamePanel>(container);
}

}  // namespace Qel::Quarvo
