/*
 * Makes the two screens for marked places known to the UI manager: the editor of one and the list
 * of them.
 */
#include "ui/markers/Markers.h"

#include "ui/framework/UIManager.h"
#include "ui/markers/PositionMarkerEditorPanel.h"
#include "ui/markers/PositionMarkerManagerPanel.h"

namespace Qel::Quarvo {

void RegisterMarkers(UIManager& screens, IServiceLocator& container) {
  screens.Register<PositionMarkerEditorPanel>(container);
  screens.Register<PositionMarkerManagerPanel>(container);
}

}  // namespace Qel::Quarvo
