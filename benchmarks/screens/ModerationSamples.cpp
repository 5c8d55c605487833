#include "benchmarks/screens/Samples.h"
#include "blueprints/files/GamePlans.h"
#include "shell/ports/IUIManager.h"
#include "ui/framework/UIManager.h"
#include "ui/moderation/ModerationOptions.h"

namespace Qel::Quarvo {

namespace {

template <EditSharedDataMode MODE>
void ShowWorld(UIManager& screens, IServiceLocator&) {
  EditSharedWorldOptions options;
  options.WorldId = 1000;
  options.WorldName = LONG_NAME;
  options.EditMode = MODE;
  screens.Show(PanelType::EditSharedWorldPanel, std::move(options));
}

template <EditSharedDataMode MODE>
void ShowPack(UIManager& screens, IServiceLocator&) {
  EditFurnitureBundleOptions options;
  options.FurnitureId = 1000;
  options.FurnitureName = LONG_NAME;
  options.EditMode = MODE;
  screens.Show(PanelType::EditFurnitureBundlePanel, std::move(options));
}

template <EditSharedDataMode MODE>
void ShowPlan(UIManager& screens, IServiceLocator&) {
  EditSharedBlueprintPanelOptions options;
  const auto plan = std::make_shared<Blueprint>(*GamePlans::All(KitloCore::SystemLanguage::English).front());
  if (MODE == EditSharedDataMode::Edit) plan->SharedInfo.UniqeId = "1000";
  options.Blueprint = plan;
  options.EditMode = MODE;
  screens.Show(PanelType::EditSharedBlueprintPanel, std::move(options));
}

}  // namespace

std::vector<Sample> ModerationSamples() {
  using enum EditSharedDataMode;
  return {{PanelType::EditSharedWorldPanel, "publish", Sample::Place::Menu, ShowWorld<Create>},
          {PanelType::EditSharedWorldPanel, "edit", Sample::Place::Menu, ShowWorld<Edit>},
          {PanelType::EditFurnitureBundlePanel, "publish", Sample::Place::Menu, ShowPack<Create>},
          {PanelType::EditFurnitureBundlePanel, "edit", Sample::Place::Menu, ShowPack<Edit>},
          {PanelType::EditSharedBlueprintPanel, "publish", Sample::Place::World, ShowPlan<Create>},
          {PanelType::EditSharedBlueprintPanel, "edit", Sample::Place::World, ShowPlan<Edit>}};
}

}  // namespace Qel::Quarvo
