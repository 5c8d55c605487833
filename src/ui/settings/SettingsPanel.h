// The player's settings, in pages behind tabs. Shown from the menu and over a world. Main thread.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/ui/Toggle.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class IServiceLocator;

class SettingsPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::SettingsPanel;
  explicit SettingsPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Image; }
  void Open(PanelParams options) override;  // SettingsPanelOptions; keeps the page in it
  void Close(bool bySystemButton) override;

  // For scripted play; pages by their place.
  void SwitchTab(int tabNumber);
  Panel& Page(int tabNumber) const { return *_settingsGroup[size_t(tabNumber)].Panel; }
  Panel& GetGameSettingsSubPanel() const { return Page(0); }
  Panel& GetControlSettingsSubPanel() const { return Page(1); }
  Panel& GetGraphicsSettingsSubPanel() const { return Page(2); }
  Panel& GeNetworkSettingsSubPanel() const { return Page(3); }

 protected:
  void OnCreate() override;

 private:
  struct SettingsGroup {
    Engine::Ref<Engine::Toggle> Toggle;
    std::unique_ptr<Quarvo::Panel> Panel;
  };
  using SettingsState = std::array<int, 18>;  // what statistics hear of, in their order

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
