// Arrows to where hits came from; each hit has its own. Main thread.
#pragma once

#include <vector>

#include "ui/framework/Panel.h"
#include "ui/hud/DamageIndicator.h"

namespace Qel::Quarvo {

class DamagePanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::DamagePanel;
  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }

  void Open(PanelParams options) override;  // DamagePanelOptions

 private:
  void OnDisposed(DamageIndicator& shown);

  std::vector<Engine::Ref<DamageIndicator>> _idle;
  std::vector<Engine::Subscription> _endings;  // of all indicators; they may outlive the panel
};

}  // namespace Qel::Quarvo
