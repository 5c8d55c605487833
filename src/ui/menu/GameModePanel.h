// The first screen of the menu: alone or together. Main thread.
#pragma once

#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;
class RestoreWorldsWindow;

// Code that has just the class reads TYPE, code that has an instance calls Type(); both give the
// same value, so the two cannot disagree.
class GameModePanel final : public Panel, public IPlayTestGameModePanel {
 public:
  static constexpr PanelType TYPE = PanelType::GameModePanel;
  // Keeps a reference, not a copy: the locator must outlive the panel.
  explicit GameModePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }
  void Open(PanelParams options) override;

  // For scripted play.
  void ClickSinglePlayer() override { PressPart("Singleplayer"); }
  // Goes by the part's name, so the string must match the name in the layout.
  void ClickMultiPlayer() override { PressPart("Multiplayer"); }
  void ClickLanguages() override { PressPart("Language"); }

 protected:
  void OnCreate() override;

 private:
  IServiceLocator& _container;
  Engine::Ref<RestoreWorldsWindow> _restoreWorlds;
  bool _wasOffered = false;
};

}  // namespace Qel::Quarvo
