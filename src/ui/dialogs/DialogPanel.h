// Asks the player something, over whatever is shown. Main thread.
#pragma once

#include "engine/ui/Button.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

// A screen that is used again for one question after another, so whatever Open sets for one of
// them must be set or cleared for the next.
class DialogPanel : public Panel, public IPlayTestDialogPanel {
 public:
  static constexpr PanelType TYPE = PanelType::DialogPanel;
  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }
  PanelLayer Layer() const override { return PanelLayer::Dialogs; }
  // Panel::Open asks this, so DialogPanel::Open sets _question before it calls the base. Before
  // the first question the answer is false.
  bool ComesByItself() const override { return _question && _question->ComesByItself; }

  void Open(PanelParams options) override;  // OneButtonPanelOptions or a type derived from it
  bool OnSystemBack() override;

  void ClickOk() override;
  void ClickCancel() override;

 protected:
  void OnCreate() override;

 private:
  void StandClear(const Engine::Button& ok) const;
  void Dismiss();

  std::shared_ptr<OneButtonPanelOptions> _question;
  // True from the first answer or dismissal until the next Open.
  bool _isAnswered = false;
};

class DialogWithImagePanel final : public DialogPanel {
 public:
  static constexpr PanelType TYPE = PanelType::DialogWithImagePanel;
  // The inherited click methods close the screen by Type(), so this override makes them close this
  // one and not a plain DialogPanel.
  PanelType Type() const override { return TYPE; }
  void Open(PanelParams options) override;  // DialogWithImagePanelOptions
};

}  // namespace Qel::Quarvo
