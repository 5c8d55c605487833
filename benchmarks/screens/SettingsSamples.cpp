#include "benchmarks/screens/Samples.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

template <PanelType PAGE>
void ShowPage(UIManager& screens, IServiceLocator&) {
  SettingsPanelOptions options;
  options.PanelType = PAGE;
  screens.Show(PanelType::SettingsPanel, std::move(options));
}

}  // namespace

std::vector<Sample> SettingsSamples() {
  return {
      {PanelType::SettingsPanel, "game", Sample::Place::Menu, ShowPage<PanelType::GameSettingsSubPanel>},
      {PanelType::SettingsPanel, "controls", Sample::Place::Menu, ShowPage<PanelType::ControlSettingsSubPanel>},
      {PanelType::SettingsPanel, "graphics", Sample::Place::Menu, ShowPage<PanelType::GraphicsSettingsSubPanel>},
      {PanelType::SettingsPanel, "network", Sample::Place::Menu, ShowPage<PanelType::NetworkSettingsSubPanel>},
      {PanelType::SettingsPanel, "in a world", Sample::Place::World, ShowPage<PanelType::GameSettingsSubPanel>},
  };
}

}  // namespace Qel::Quarvo
