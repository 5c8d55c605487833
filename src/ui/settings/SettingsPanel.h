// The player's settings, in pages behind tabs. Shown from the menu and over a world. Main thread.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/ui/Toggle.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

class SettingsPanel final : public Panel, public IPlayTestSettingsPanel {
 public:
  static constexpr PanelType TYPE = PanelType::SettingsPanel;
  explicit SettingsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;  // SettingsPanelOptions; keeps the page in it
  void Close(bool bySystemButton) override;

  // For scripted play; pages by their place.
  void SwitchTab(int tabNumber) override;
  Panel& Page(int tabNumber) const { return *_settingsGroup[size_t(tabNumber)].Panel; }
  IPlayTestGameSettingsSubPanel& GetGameSettingsSubPanel() const override;
  IPlayTestControlsSettingsSubPanel& GetControlSettingsSubPanel() const override;
  IPlayTestGraphicsSettingsSubPanel& GetGraphicsSettingsSubPanel() const override;
  IPlayTestNetworkSettingsSubPanel& GeNetworkSettingsSubPanel() const override;

 protected:
  void OnCreate() override;

 private:
  struct SettingsGroup {
    Engine::Ref<Engine::Toggle> Toggle;
    std::unique_ptr<Quarvo::Panel> Panel;
  };
  using SettingsState = std::array<int, 18>;  // values for statistics, in their order

  void AddGroup(const char* tab, std::unique_ptr<Quarvo::Panel> page);
  void OnTabChanged(size_t group, bool on);
  SettingsState GetSettingsState() const;
  void SendSettingsChanges();

  IServiceLocator& _container;
  std::vector<SettingsGroup> _settingsGroup;
  std::shared_ptr<SettingsPanelOptions> _options;
  SettingsState _onOpenSettingsState{};
};

}  // namespace Qel::Quarvo
