// Games with others: the worlds that players share, or mini-games. Main thread.
#pragma once

#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"
#include "ui/menu/MenuOptions.h"

namespace Qel::Quarvo {

class IServiceLocator;

class MultiplayerModePanel final : public Panel, public IPlayTestMultiPlayerModePanel {
 public:
  static constexpr PanelType TYPE = PanelType::MultiplayerModePanel;
  explicit MultiplayerModePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }

  static void OnWorldsClicked(GameMode mode, KitloCore::SharedWorldSortType list);  // shows those worlds

  // For scripted play.
  void ClickWorlds() override { PressPart("Worlds"); }
  void ClickMiniGames() override { PressPart("Minigames"); }

 protected:
  void OnCreate() override;

 private:
  IServiceLocator& _container;
};

}  // namespace Qel::Quarvo
