/*
 * Leads from the multiplayer screen to friends, shared worlds or mini-games, and reports the last
 * two choices. The request for a list of worlds is built in one static method, which the mini-game
 * banners use too.
 */
#include "ui/menu/MultiplayerModePanel.h"

#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void MultiplayerModePanel::OnCreate() {
  AddInnerPanels({PanelType::CoinsPanel, PanelType::MainMenuPanel});
  OnClickShow("Friends", PanelType::FriendWorldsPanel);
  OnClick("Worlds", [this] {
    OnWorldsClicked(GameMode::Multiplayer, SharedWorldSortType::EditorsChoice);
    _container.AnalyticsReporter()->SendButtonType(Analytics::MainButtons::MultilayerWorlds);
  });
  OnClick("Minigames", [this] {
    UIManager::Instance().Show(PanelType::MinigameModePanel);
    _container.AnalyticsReporter()->SendButtonType(Analytics::MainButtons::MiniGames);
  });
}

// Static, so that it can be called without this panel being open.
void MultiplayerModePanel::OnWorldsClicked(GameMode mode, SharedWorldSortType list) {
  WorldsPanelOptions worlds;
  worlds.GameMode = mode;
  // The category travels as text, so the enum value is turned into its name here.
  worlds.SharedWorlds.Category = KitloCore::ToString(list);
  worlds.SharedWorlds.PageStartIndex = 1;
  worlds.SharedWorlds.PageEndIndex = 100;
  UIManager::Instance().Show(PanelType::WorldsBannersPanel, std::move(worlds));
}

}  // namespace Qel::Quarvo
