/*
 * Makes the settings known to the rest of the program: components under the names that templates
 * use, the pooled banner for languages, and the screens with the container they work with. A
 * screen has to be registered here before the UIManager can be asked to show it by its type.
 */
#include "ui/settings/Settings.h"

#include "engine/scene/Template.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/BlocksTexturesSelectorPanel.h"
#include "ui/settings/FPSDisplay.h"
#include "ui/settings/LanguagePanel.h"
#include "ui/settings/PasswordCheckerPanel.h"
#include "ui/settings/SafeAreaOverlay.h"
#include "ui/settings/SetAgePanel.h"
#include "ui/settings/SettingsPanel.h"

namespace Qel::Quarvo {

void RegisterSettings(UIManager& screens, IServiceLocator& container) {
  Engine::RegisterComponent<BlocksTexturesSelectorPanel>("BlocksTexturesSelectorPanel");
  Engine::RegisterComponent<BlockTextureSet>("BlockTextureSet");
  Engine::RegisterComponent<FPSDisplay>("FPSDisplay");
  RegisterSafeAreaOverlay();
  PooledBanner<LanguageBanner>::Register(container);
  screens.Register<LanguagePanel>(container);
  screens.Register<PasswordCheckerPanel>(container);
  screens.Register<SetAgePanel>(container);
  screens.Register<SettingsPanel>(container);
}

}  // namespace Qel::Quarvo
