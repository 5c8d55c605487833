#include "ui/settings/NetworkSettingsSubPanel.h"

#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IGameServicesController.h"
#include "shell/ports/INetRoot.h"
#include "shell/ports/IUserData.h"
#include "shell/settings/BuildSettings.h"

namespace Qel::Quarvo {

void NetworkSettingsSubPanel::OnCreate() {
  IGameServicesController& services = *_container.GameServicesController();
  OnClick("Reset", [this] { _container.ResetGameSettings(); });
  OnClick("SignIn", [&] { services.SignIn(true); });
  OnClick("SignOut", [&] { services.SignOut(); });
  OnClick("Achievements", [&] { services.ShowAchievements(); });
  OnClick("Leaderboards", [&] { services.ShowLeaderboards(); });
}

void NetworkSettingsSubPanel::Open(PanelParams options) {
  SettingsSubPanel::Open(std::move(options));
  const bool hasService = _container.NetRoot()->HasService();
  SetShown("PublicKey", hasService);
  if (hasService) {
    Engine::Ref<Engine::Label> key;
    Bind("PublicKey", key);
    key->SetPlainText(_container.UserData()->PlayerPublicKey());
  }
  SetText("Version", BuildSettings::Instance().FormattedVersion());
  SetShown("Reset", !_container.GameInjected());
  IGameServicesController& services = *_container.GameServicesController();
  WhileOpen(services.OnConnect.Subscribe([this](bool connected) { OnGameServiceConnectChanged(connected); }));
  OnGameServiceConnectChanged(services.Authenticated());
}

void NetworkSettingsSubPanel::OnGameServiceConnectChanged(bool connected) {
  const bool isAvailable = _container.GameServicesController()->IsAvailable();
  SetShown("SignIn", isAvailable && !connected);
  for (const char* row : {"SignOut", "Achievements", "Leaderboards"}) SetShown(row, isAvailable && connected);
}

}  // namespace Qel::Quarvo
