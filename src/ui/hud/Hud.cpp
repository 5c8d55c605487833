/*
 * Tells the UI manager of the panels that lie over the running world; HotbarPanel keeps a
 * reference to the service container, which must therefore outlive it.
 */
#include "ui/hud/Hud.h"

#include "ui/framework/UIManager.h"
#include "ui/hud/ActionButtonPanel.h"
#include "ui/hud/DamagePanel.h"
#include "ui/hud/HotbarPanel.h"
#include "ui/hud/PlayerHUDPanel.h"
#include "ui/hud/QuadCopterPreviewPanel.h"

namespace Qel::Quarvo {

void RegisterHud(UIManager& screens, IServiceLocator& container) {
  screens.Register<ActionButtonPanel>();
  screens.Register<DamagePanel>();
  screens.Register<HotbarPanel>(container);
  screens.Register<PlayerHUDPanel>(container);
  screens.Register<QuadCopterPreviewPanel>(container);
}

}  // namespace Qel::Quarvo
