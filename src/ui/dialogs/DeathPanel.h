// Tells the player that he has died, of what, and how it can go on. Only its buttons close it: whatever is shown over
// it leads back here. Main thread.
#pragma once

#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class DeathPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::DeathPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool SystemBackButtonEnabled() const override { return false; }
  bool ComesByItself() const override { return true; }
  float LongestRest() const override { return 2; }  // whoever clicks on Respawn again and again means it

  void Open(PanelParams options) override;  // DeathPanelOptions

  void ClickOk();
  void ClickCancel();

 protected:
  void OnCreate() override;

 private:
  Engine::Routine LetLeave();

  std::shared_ptr<TwoButtonPanelOptions> _choice;
  bool _isAnswered = false;
};

}  // namespace Qel::Quarvo
