// The account, the version of the game, the chat and its lock, the game service of the player's system, and the way
// back to the settings of a first start. Main thread.
#pragma once

#include "ui/framework/PlayTests.h"
#include "ui/settings/SettingsSubPanel.h"

namespace Qel::Quarvo {

class NetworkSettingsSubPanel final : public SettingsSubPanel, public IPlayTestNetworkSettingsSubPanel {
 public:
  explicit NetworkSettingsSubPanel(IServiceLocator& container) : SettingsSubPanel(container) {}
  PanelType Type() const override { return PanelType::NetworkSettingsSubPanel; }
  void Open(PanelParams options) override;

  // For scripted play.
  const ToggleRef& GetChatActivatorSlider() const override { return _chatActivator; }
  const Engine::Ref<Engine::Button>& GetBenchmarkButton() const override { return _benchmarkButton; }  // never shown
  const Engine::Ref<Engine::Button>& GetResetButton() const override { return _resetButton; }

 protected:
  void OnCreate() override;

 private:
  void OnGameServiceConnectChanged(bool connected);
  void OnChatActivatorSelected(bool on);
  void AskForLock();
  void OnAgeConfirmed();
  void ShowPassword();
  void RunBenchmark();

  ToggleRef _chatActivator;
  Engine::Ref<Engine::Button> _benchmarkButton, _resetButton;
};

}  // namespace Qel::Quarvo
