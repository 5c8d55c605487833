/*
 * Registers the three moderator screens with the UI manager and passes the service locator along
 * for each; another screen needs its own line here.
 */
#include "ui/moderation/Moderation.h"

#include "ui/framework/UIManager.h"
#include "ui/moderation/EditPanels.h"
#include "ui/moderation/EditSharedBlueprintPanel.h"

namespace Qel::Quarvo {

void RegisterModeration(UIManager& screens, IServiceLocator& container) {
  screens.Register<EditFurnitureBundlePanel>(container);
  screens.Register<EditSharedBlueprintPanel>(container);
  screens.Register<EditSharedWorldPanel>(container);
}

}  // namespace Qel::Quarvo
