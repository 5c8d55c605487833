/*
 * Shows the account, the version and the game service, and offers only the rows that fit the
 * present state. Switching the chat on leads past the stored age and the password, and switching
 * it off first asks about a lock. The answers arrive later through callbacks of other screens, so
 * the switch can differ from the stored chat status until one of them brings the two together.
 */
#include "ui/settings/NetworkSettingsSubPanel.h"

#include "engine/ui/Button.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/BenchmarkController.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/BuildSettings.h"
#include "shell/settings/Developer.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/PasswordCheckerPanel.h"
#include "ui/settings/SetAgePanel.h"

namespace Qel::Quarvo {

void NetworkSettingsSubPanel::OnCreate() {
  // The button callbacks keep this reference, so the service controller must outlive them.
  IGameServicesController& services = *_container.GameServicesController();
  _chatActivator = AddSwitch(
      "Chat", [this] { return _container.GameSettings()->ChatStatus(); },
      [this](bool on) { OnChatActivatorSelected(on); });
  Bind("Benchmark", _benchmarkButton);
  Bind("Reset", _resetButton);
  OnClick("Benchmark", [this] { RunBenchmark(); });
  // Captures the container and not the panel, so the answer does not depend on the panel still
  // being there.
  OnClick("Reset", [&container = _container] {
    AskToDelete(UIElement::ResetButton, {}, [&container] { container.ResetGameSettings(); }, {}, UIElement::Reset);
  });
  OnClick("SignIn", [&] { services.SignIn(true); });
  OnClick("SignOut", [&] { services.SignOut(); });
  OnClick("Achievements", [&] { services.ShowAchievements(); });
  OnClick("Leaderboards", [&] { services.ShowLeaderboards(); });
}

void NetworkSettingsSubPanel::Open(PanelParams options) {
  SettingsSubPanel::Open(std::move(options));
  const bool hasService = _container.NetRoot()->HasService();
  SetShown("PublicKey", hasService);
  if (hasService) SetPlainText("PublicKey", _container.UserData()->PlayerPublicKey());
  SetPlainText("Version", BuildSettings::Instance().FormattedVersion());
  SetShown("Reset", !_container.GameInjected());
  SetShown("Benchmark", Developer::IsOn && hasService && _container.MenuInjected());
  // During a game the row needs a chat manager; outside a game it is always offered.
  SetShown("Chat", !_container.GameInjected() || _container.Network()->ChatManager());
  IGameServicesController& services = *_container.GameServicesController();
  WhileOpen(services.OnConnect.Subscribe([this](bool connected) { OnGameServiceConnectChanged(connected); }));
  // The event reports only later changes, so the present state is applied by hand.
  OnGameServiceConnectChanged(services.Authenticated());
}

void NetworkSettingsSubPanel::OnGameServiceConnectChanged(bool connected) {
  const bool isAvailable = _container.GameServicesController()->IsAvailable();
  // SignIn and the three rows below exclude each other; without an available service all four are
  // hidden.
  SetShown("SignIn", isAvailable && !connected);
  for (const char* row : {"SignOut", "Achievements", "Leaderboards"}) SetShown(row, isAvailable && connected);
}

void NetworkSettingsSubPanel::RunBenchmark() {
  if (BenchmarkController* runner = _container.Network()->BenchmarkController()) runner->RunBenchmark();
}

// --- The switch of the chat: it needs the player's age, and the password if one was set

void NetworkSettingsSubPanel::OnChatActivatorSelected(bool on) {
  // A stored age that is high enough leads to the password if there is one, or else straight to
  // the chat. A lower age brings up the question for the age.
  const PrefsManager& prefs = PrefsManager::I();
  if (!on) return AskForLock();
  if (prefs.PlayerAge.Get() >= SetAgePanel::EnableChatAge) {
    if (!prefs.ChatPassword.Get().empty()) return ShowPassword();
    return _container.GameSettings()->SetChatStatus(true);
  }
  const ILocalizationController& texts = *_container.LocalizationController();
  SetAgePanelOptions question;
  question.MessageText = texts.GetDescription(UIElement::PlayerAge);
  question.OkButtonText = texts.GetDescription(UIElement::ConfirmButton);
  // The answer can come after this panel is gone. The captured root tells whether it is still
  // there before the panel is used.
  question.OkButtonAction = [this, self = Root()] {
    if (self) OnAgeConfirmed();
  };
  question.CanChangeChatStatus = true;
  UIManager::Instance().Show(PanelType::SetAgePanel, std::move(question));
}

// Reads the age from the preferences, so it must have been stored before this runs. With a
// password set, the password screen takes over and no back click is raised. Otherwise the chat
// goes on if the age allows it, and the switch is set to match.
void NetworkSettingsSubPanel::OnAgeConfirmed() {
  const PrefsManager& prefs = PrefsManager::I();
  const bool isOldEnough = prefs.PlayerAge.Get() >= SetAgePanel::EnableChatAge;
  if (isOldEnough && !prefs.ChatPassword.Get().empty()) return ShowPassword();
  if (isOldEnough) _container.GameSettings()->SetChatStatus(true);
  // Silent, because a normal change would run OnChatActivatorSelected again and open another
  // question.
  _chatActivator->SetSilently(isOldEnough);
  UIManager::Instance().RaiseBackClicked();
}

// The chat stays on until the question is answered. Yes leads to the password screen, which
// switches it off itself; No switches it off at once.
void NetworkSettingsSubPanel::AskForLock() {
  const ILocalizationController& texts = *_container.LocalizationController();
  TwoButtonPanelOptions question;
  question.MessageText = texts.GetDescription(UIElement::PasswordMessage);
  question.OkButtonText = texts.GetDescription(UIElement::YesButton);
  question.OkButtonAction = [this, self = Root()] {
    if (self) ShowPassword();
  };
  question.CancelButtonText = texts.GetDescription(UIElement::No);
  question.CancelButtonAction = [&container = _container] {
    PrefsManager::I().ChatPassword.Set("");
    container.GameSettings()->SetChatStatus(false);
  };
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(question));
}

void NetworkSettingsSubPanel::ShowPassword() {
  PasswordCheckerOptions options;
  // Hands over the switch so that the password screen can set it to the real chat status on
  // closing, even after a cancel.
  options.Slider = _chatActivator;
  UIManager::Instance().Show(PanelType::PasswordCheckerPanel, std::move(options));
}

}  // namespace Qel::Quarvo
