#include "ui/settings/Settings.h"

#include "engine/scene/Template.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/FPSDisplay.h"
#include "ui/settings/SettingsPanel.h"

namespace Qel::Quarvo {

void RegisterSettings(UIManager& screens, IServiceLocator& container) {
  Engine::RegisterComponent<FPSDisplay>("FPSDisplay");
  screens.Register<SettingsPanel>(container);
}

}  // namespace Qel::Quarvo
