/*
 * The menu that leads to the modes for one player and for several, and to the choice of language.
 * It also holds the window for restoring worlds, which OnCreate attaches and Open uses.
 */
#include "ui/menu/GameModePanel.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/framework/UIManager.h"
#include "ui/menu/RestoreWorldsWindow.h"

namespace Qel::Quarvo {

void GameModePanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel, PanelType::MainMenuPanel});
  OnClick("Singleplayer", [this] {
    UIManager::Instance().Show(PanelType::SingleplayerModePanel);
    _container.AnalyticsReporter()->SendButtonType(Analytics::MainButtons::SinglePlayer);
  });
  SetText("Singleplayer/Text", "@SingleplayerButton");
  OnClick("Multiplayer", [this] {
    UIManager::Instance().Show(PanelType::MultiplayerModePanel);
    _container.AnalyticsReporter()->SendButtonType(Analytics::MainButtons::MultiPlayer);
  });
  OnClickShow("Language", PanelType::LanguagePanel);
  Engine::ObjectRef window;
  Bind("RestoreWorlds", window);
  _restoreWorlds = window->Add<RestoreWorldsWindow>();
}

void GameModePanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  // The exchange returns the old value, so the window is asked to show itself at the first opening
  // of this panel and not at later ones.
  if (!std::exchange(_wasOffered, true)) _restoreWorlds->Show();
}

}  // namespace Qel::Quarvo
