/*
 * Takes the password of the chat and acts on the present chat status: one path stores a new
 * password and switches the chat off, the other checks the entry and switches it on. Both finish
 * with a back click, after the status is stored, because Close copies that status to the caller's
 * switch. The options are kept for the whole opening and passed on again after a refusal.
 */
#include "ui/settings/PasswordCheckerPanel.h"

#include <stdexcept>

#include "engine/base/Utf8.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void PasswordCheckerPanel::OnCreate() {
  Bind("Password", _passwordField);
  Bind("Repeat", _repeatPasswordField);
  WhileThere(_passwordField->TextChanged.Subscribe([this](const std::string& text) { PasswordInput(text); }));
  OnClick("Cancel", [] { UIManager::Instance().RaiseBackClicked(); });
  OnClick("Confirm", [this] { ConfirmButtonSubscription(); });
}

void PasswordCheckerPanel::Open(PanelParams options) {
  _options = As<PasswordCheckerOptions>(options);
  // Thrown before the panel opens, so a wrong call leaves no half-opened screen.
  if (!_options) throw std::invalid_argument("The lock of the chat needs its switch");
  Panel::Open(std::move(options));
  Empty();
  SetShown("Repeat", _container.GameSettings()->ChatStatus() && PrefsManager::I().ChatPassword.Get().empty());
}

void PasswordCheckerPanel::Close(bool bySystemButton) {
  // Keeps the closing action from running twice, and _options from being used before a first
  // opening.
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  Empty();
  // This copy keeps the options alive while the callback runs, even if it opens the screen again
  // with others.
  const auto options = _options;
  if (options->Slider) options->Slider->SetSilently(_container.GameSettings()->ChatStatus());
  if (options->OnCloseAction) options->OnCloseAction();
}

void PasswordCheckerPanel::Empty() {
  _passwordField->SetSilently("");
  _repeatPasswordField->SetSilently("");
}

void PasswordCheckerPanel::PasswordInput(const std::string& password) {
  // Counts letters and not bytes, so 20 accented letters pass and the twenty-first is refused.
  if (Engine::CountLetters(password) > _maxPasswordLength) Refuse(UIElement::PasswordTooLong);
}

void PasswordCheckerPanel::ConfirmButtonSubscription() {
  _container.GameSettings()->ChatStatus() ? DisableChat() : EnableChat();
}

void PasswordCheckerPanel::DisableChat() {
  const std::string password = _passwordField->Text(), again = _repeatPasswordField->Text();
  if (password.empty() || again.empty()) return Refuse(UIElement::WrongPassword);
  if (password != again) return Refuse(UIElement::PasswordNotMatch);
  PrefsManager::I().ChatPassword.Set(password);
  _container.GameSettings()->SetChatStatus(false);
  UIManager::Instance().RaiseBackClicked();
}

void PasswordCheckerPanel::EnableChat() {
  LockPrefComponent& lock = PrefsManager::I().ChatPassword;
  const std::string password = _passwordField->Text();
  if (password.empty() || !lock.Check(password)) return Refuse(UIElement::WrongPassword);
  // The lock is used up by this, so the next switching off can set a new password.
  lock.Delete();
  _container.GameSettings()->SetChatStatus(true);
  UIManager::Instance().RaiseBackClicked();
}

// Shows why a password is refused. The message takes the place of this screen, and leads back to it.
void PasswordCheckerPanel::Refuse(UIElement why) {
  const ILocalizationController& texts = *_container.LocalizationController();
  OneButtonPanelOptions message;
  message.MessageText = texts.GetDescription(why);
  message.OkButtonText = texts.GetDescription(UIElement::ReEnterButton);
  // Holds the options themselves and not the panel, so the same switch and closing action return
  // with the screen.
  message.OkButtonAction = [options = _options] { UIManager::Instance().Show(TYPE, options); };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(message));
}

}  // namespace Qel::Quarvo
