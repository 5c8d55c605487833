#include "benchmarks/screens/Samples.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

std::vector<Sample> SessionSamples() {
  return {
      {PanelType::GameMenuPanel, "menu", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::GameMenuPanel); }},
      {PanelType::PlayerHUDPanel, "walking", Sample::Place::World, [](UIManager&, IServiceLocator&) {}},
  };
}

}  // namespace Qel::Quarvo
