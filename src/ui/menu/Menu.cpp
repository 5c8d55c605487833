/*
 * Makes the menu's screens known to the UI manager, which can then show them by their PanelType.
 * It also hands the manager a hook that opens the comics when they are due and tells the caller
 * whether it did.
 */
#include "ui/menu/Menu.h"

#include "ui/framework/UIManager.h"
#include "ui/menu/ComicsPanel.h"
#include "ui/menu/FriendWorldsPanel.h"
#include "ui/menu/GameModePanel.h"
#include "ui/menu/MainMenuPanel.h"
#include "ui/menu/MinigameModePanel.h"
#include "ui/menu/MultiplayerModePanel.h"
#include "ui/menu/SingleplayerModePanel.h"
#include "ui/menu/SkinsPanel.h"
#include "ui/menu/WorldPreviewPanel.h"
#include "ui/menu/WorldSettingsPanel.h"
#include "ui/menu/WorldsBannersPanel.h"

namespace Qel::Quarvo {

namespace {

bool ShowComicsIfDue(UIManager& screens) {
  // False means that nothing was opened, so the caller has to show a screen itself.
  if (!ComicsPanel::CanShow()) return false;
  ComicsPanelOptions story;
  // Runs when the story is closed: the game mode screen comes first, then the sign-in on top of
  // it, if one has been set.
  story.OnComicsClosed = [&screens] {
    screens.Show(PanelType::GameModePanel);
    if (screens.MenuEntry.SignIn) screens.MenuEntry.SignIn();
  };
  screens.Show(PanelType::ComicsPanel, std::move(story));
  return true;
}

}  // namespace

void RegisterMenu(UIManager& screens, IServiceLocator& container) {
  // The hook refers to the manager that holds it, so the manager must stay at its address.
  screens.MenuEntry.ShowComicsIfDue = [&screens] { return ShowComicsIfDue(screens); };
  PooledBanner<SkinBanner>::Register(container);
  screens.Register<ComicsPanel>(container);
  screens.Register<FriendWorldsPanel>(container);
  screens.Register<GameModePanel>(container);
  screens.Register<MainMenuPanel>(container);
  screens.Register<MinigameModePanel>(container);
  screens.Register<MultiplayerModePanel>(container);
  screens.Register<SingleplayerModePanel>(container);
  screens.Register<SkinsPanel>(container);
  screens.Register<WorldPreviewPanel>(container);
  screens.Register<WorldSettingsPanel>(container);
  screens.Register<WorldsBannersPanel>(container);
}

}  // namespace Qel::Quarvo
