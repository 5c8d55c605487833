// The lock of the chat. While the chat is on, a password that is typed twice switches it off; afterwards only the same
// one switches it on again. Main thread.
#pragma once

#include <functional>

#include "engine/ui/InputField.h"
#include "engine/ui/Toggle.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

struct PasswordCheckerOptions : PanelOptions {
  Engine::Ref<Engine::Toggle> Slider;  // the switch of the chat, which is set when this screen closes
  std::function<void()> OnCloseAction;
};

class PasswordCheckerPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::PasswordCheckerPanel;
  explicit PasswordCheckerPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundEffectType BackgroundEffectType() const override { return Quarvo::BackgroundEffectType::Blur; }
  bool CanOverlay() const override { return true; }
  bool AddToOpeningHistory() const override { return false; }
  void Open(PanelParams options) override;  // PasswordCheckerOptions
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  static constexpr int _maxPasswordLength = 20;

  void PasswordInput(const std::string& password);
  void ConfirmButtonSubscription();
  void DisableChat();
  void EnableChat();
  void Refuse(UIElement why);
  void Empty();

  IServiceLocator& _container;
  std::shared_ptr<PasswordCheckerOptions> _options;
  Engine::Ref<Engine::InputField> _passwordField, _repeatPasswordField;
};

}  // namespace Qel::Quarvo
