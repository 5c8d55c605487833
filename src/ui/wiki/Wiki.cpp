/*
 * Makes the three encyclopedia screens known to the screen manager, passing the same service
 * container along with each screen type.
 */
#include "ui/wiki/Wiki.h"

#include "ui/framework/UIManager.h"
#include "ui/wiki/WikiDescriptionPanel.h"
#include "ui/wiki/WikiPanel.h"
#include "ui/wiki/WikiRecipePanel.h"

namespace Qel::Quarvo {

void RegisterWiki(UIManager& screens, IServiceLocator& container) {
  screens.Register<WikiDescriptionPanel>(container);
  screens.Register<WikiPanel>(container);
  screens.Register<WikiRecipePanel>(container);
}

}  // namespace Qel::Quarvo
