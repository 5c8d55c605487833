#include "ui/hud/Hud.h"

#include "ui/framework/UIManager.h"
#include "ui/hud/PlayerHUDPanel.h"

namespace Qel::Quarvo {

void RegisterHud(UIManager& screens, IServiceLocator&) { screens.Register<PlayerHUDPanel>(); }

}  // namespace Qel::Quarvo
