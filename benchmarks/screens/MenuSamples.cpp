#include "benchmarks/screens/Samples.h"
#include "engine/scene/Scenes.h"
#include "engine/ui/Button.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

std::vector<Sample> MenuSamples() {
  return {
      {PanelType::GameModePanel, "no worlds", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::GameModePanel); }},
      {PanelType::GameModePanel, "a world", Sample::Place::MenuAgain, [](UIManager&, IServiceLocator&) {}},
      {PanelType::WorldSettingsPanel, "new world", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::WorldSettingsPanel); }},
      {PanelType::WorldSettingsPanel, "new creative world", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::WorldSettingsPanel);
         Engine::FindPart(Engine::FindByPath("WorldSettingsPanel"), "Creative")->Find<Engine::Button>()->Press();
       }},
  };
}

}  // namespace Qel::Quarvo
