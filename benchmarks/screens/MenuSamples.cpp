#include "benchmarks/screens/Samples.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

std::vector<Sample> MenuSamples() {
  return {
      {PanelType::GameModePanel, "no worlds", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::GameModePanel); }},
      {PanelType::WorldSettingsPanel, "new world", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::WorldSettingsPanel); }},
  };
}

}  // namespace Qel::Quarvo
