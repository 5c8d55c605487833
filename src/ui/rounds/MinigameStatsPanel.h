// Health and armour of the player in a round, and his air while he is short of it. Main thread.
#pragma once

#include "ui/framework/Panel.h"

namespace Qel::Engine {
class Image;
class Label;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class IServiceLocator;

class MinigameStatsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::MinigameStatsPanel;
  explicit MinigameStatsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  void Open(PanelParams options) override;  // MinigameStatsPanelOptions

 protected:
  void OnCreate() override;

 private:
  void OnHealthChanged(float current, float max);
  void OnArmorChanged(int current, int max);
  void OnOxygenChanged(int current, int max);

  IServiceLocator& _container;
  Engine::Ref<Engine::Image> _healthBar, _armourBar, _oxygenBar;
  Engine::Ref<Engine::Label> _healthText;
};

}  // namespace Qel::Quarvo
