#include "ui/blueprints/Blueprints.h"

#include "ui/blueprints/BlueprintPreviewPanels.h"
#include "ui/blueprints/BlueprintsBannersPanel.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void RegisterBlueprints(UIManager& screens, IServiceLocator& container) {
  screens.Register<BlueprintPreviewPanel>(container);
  screens.Register<BlueprintPreviewUnlockedPanel>(container);
  screens.Register<BlueprintsBannersPanel>(container);
}

}  // namespace Qel::Quarvo
