#include "ui/menu/Menu.h"

#include "ui/framework/UIManager.h"
#include "ui/menu/GameModePanel.h"
#include "ui/menu/MainMenuPanel.h"
#include "ui/menu/SingleplayerModePanel.h"
#include "ui/menu/WorldPreviewPanel.h"
#include "ui/menu/WorldSettingsPanel.h"
#include "ui/menu/WorldsBannersPanel.h"

namespace Qel::Quarvo {

void RegisterMenu(UIManager& screens, IServiceLocator& container) {
  screens.Register<GameModePanel>(container);
  screens.Register<MainMenuPanel>(container);
  screens.Register<SingleplayerModePanel>(container);
  screens.Register<WorldPreviewPanel>(container);
  screens.Register<WorldSettingsPanel>(container);
  screens.Register<WorldsBannersPanel>(container);
}

}  // namespace Qel::Quarvo
