// Survival or creative. The first press of all, and one without any world of that kind, leads straight into a world;
// later ones lead to the list. Main thread.
#pragma once

#include "kitlo/enums/WorldTypes.h"
#include "persistence/worlds/DataCache.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

class SingleplayerModePanel final : public Panel, public IPlayTestSinglePlayerModePanel {
 public:
  static constexpr PanelType TYPE = PanelType::SingleplayerModePanel;
  explicit SingleplayerModePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }
  void Open(PanelParams options) override;

  // For scripted play: always to the list.
  void ClickCreative() override { PressForList("Creative"); }
  void ClickSurvival() override { PressForList("Survival"); }
  void ClickWorlds() override { PressForList("Worlds"); }

 protected:
  void OnCreate() override;

 private:
  DataCache::WorldList OwnWorlds(bool survival, bool creative) const;
  void ShowWayToLastWorld();
  void QuickStart(KitloCore::GameType type);
  void TellOfOthers(KitloCore::GameType type) const;
  void PressForList(const char* button);

  IServiceLocator& _container;
  bool _createWorldClicked = false;  // since it opened
  bool _playTestExecuting = false;
};

}  // namespace Qel::Quarvo
