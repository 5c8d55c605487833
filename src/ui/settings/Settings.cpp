#include "ui/settings/Settings.h"

#include "ui/framework/UIManager.h"
#include "ui/settings/SettingsPanel.h"

namespace Qel::Quarvo {

void RegisterSettings(UIManager& screens, IServiceLocator& container) { screens.Register<SettingsPanel>(container); }

}  // namespace Qel::Quarvo
