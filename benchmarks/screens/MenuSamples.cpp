#include "benchmarks/screens/Samples.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

std::vector<Sample> MenuSamples() {
  return {
      {PanelType::GameModePanel, "no worlds", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::GameModePanel); }},
      {PanelType::GameModePanel, "a world", Sample::Place::MenuAgain, [](UIManager&, IServiceLocator&) {}},
      {PanelType::WorldSettingsPanel, "new world", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::WorldSettingsPanel); }},
  };
}

}  // namespace Qel::Quarvo
