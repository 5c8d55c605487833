/*
 * Makes the map's screen known to the UI manager, with the services it needs.
 */
#include "ui/map/Map.h"

#include "ui/framework/UIManager.h"
#include "ui/map/MinimapPanel.h"

namespace Qel::Quarvo {

void RegisterMap(UIManager& screens, IServiceLocator& container) { screens.Register<MinimapPanel>(container); }

}  // namespace Qel::Quarvo
