// What lies over the world: the crosshair while it is played, and the menu in which the player rests. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "ui/screens/TemplatePanel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class HudScreen final : public TemplatePanel {
 public:
  HudScreen() : TemplatePanel("UI/HudScreen") {}

  PanelType Type() const override { return PanelType::PlayerHUDPanel; }
  bool PlayerCanMoveWhileOpen() const override { return true; }
};

class GameMenuScreen final : public TemplatePanel {
 public:
  explicit GameMenuScreen(IServiceLocator& container) : TemplatePanel("UI/GameMenuScreen"), _container(container) {}

  PanelType Type() const override { return PanelType::GameMenuPanel; }

 protected:
  void OnMade() override;

 private:
  IServiceLocator& _container;
  std::vector<Engine::Subscription> _buttons;
};

}  // namespace Qel::Quarvo
