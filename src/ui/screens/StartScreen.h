// The first screen: saved worlds, a new one, or the way out. Main thread.
#pragma once

#include <vector>

#include "engine/base/Event.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class GameData;
class IServiceLocator;

class StartScreen final : public Panel {
 public:
  explicit StartScreen(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return PanelType::GameModePanel; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Clip; }
  void Open(PanelParams options) override;

 protected:
  void OnCreate() override;

 private:
  void AddWorld(const Engine::ObjectRef& list, const std::shared_ptr<GameData>& world);

  IServiceLocator& _container;
  std::vector<Engine::Subscription> _worlds;
};

}  // namespace Qel::Quarvo
