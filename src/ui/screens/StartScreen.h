// The first screen: saved worlds, a new one, or the way out. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "ui/screens/TemplatePanel.h"

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

class StartScreen final : public TemplatePanel {
 public:
  explicit StartScreen(IServiceLocator& container) : TemplatePanel("UI/StartScreen"), _container(container) {}

  PanelType Type() const override { return PanelType::GameModePanel; }

 protected:
  void OnMade() override;
  void OnShow(const std::any& options) override;

 private:
  void AddWorld(const Engine::ObjectRef& list, const std::shared_ptr<GameData>& world);
  std::string LastPlayed(const GameData& world) const;

  IServiceLocator& _container;
  std::vector<Engine::Subscription> _buttons, _worlds;
};

}  // namespace Qel::Quarvo
