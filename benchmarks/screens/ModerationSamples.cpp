/*
 * Lists the samples of the panels that publish or edit shared worlds, furniture bundles and
 * blueprints. Each entry names a template instance as its Show: the edit mode, and for replacing
 * even the opener itself, are template arguments, so plain functions fill the std::function
 * without captures. The openers fill an options object and move it into the UIManager, while
 * ShowReplacing runs an opener first and then works the panel through its own controls.
 */
#include "benchmarks/screens/Samples.h"
#include "blueprints/files/GamePlans.h"
#include "engine/ui/Button.h"
#include "engine/ui/InputField.h"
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
  // A copy, so that setting the id below leaves the plan that All hands out as it was. front()
  // needs at least one plan.
  const auto plan = std::make_shared<Blueprint>(*GamePlans::All(KitloCore::SystemLanguage::English).front());
  if (MODE == EditSharedDataMode::Edit) plan->SharedInfo.UniqeId = "1000";
  options.Blueprint = plan;
  options.EditMode = MODE;
  screens.Show(PanelType::EditSharedBlueprintPanel, std::move(options));
}

// Publishes something in the place of what the catalogue has.
template <void (*SHOW)(UIManager&, IServiceLocator&)>
void ShowReplacing(UIManager& screens, IServiceLocator& services) {
  SHOW(screens, services);
  // The opener has to run first, since the active panel is taken to be the one it has just shown.
  const Engine::ObjectRef screen = screens.ActivePanel()->Root();
  // Parts are found by path and used without a check, so renaming TargetId/Input or LoadTarget in
  // a panel breaks its replace sample.
  Engine::FindPart(screen, "TargetId/Input")->Find<Engine::InputField>()->SetText("7");
  // Pressed last, when the id already stands in the field.
  Engine::FindPart(screen, "LoadTarget")->Find<Engine::Button>()->Press();
}

}  // namespace

std::vector<Sample> ModerationSamples() {
  using enum EditSharedDataMode;
  return {{PanelType::EditSharedWorldPanel, "publish", Sample::Place::Menu, ShowWorld<Create>},
          {PanelType::EditSharedWorldPanel, "replace", Sample::Place::Menu, ShowReplacing<ShowWorld<Create>>},
          {PanelType::EditSharedWorldPanel, "edit", Sample::Place::Menu, ShowWorld<Edit>},
          {PanelType::EditFurnitureBundlePanel, "publish", Sample::Place::Menu, ShowPack<Create>},
          {PanelType::EditFurnitureBundlePanel, "edit", Sample::Place::Menu, ShowPack<Edit>},
          {PanelType::EditSharedBlueprintPanel, "publish", Sample::Place::World, ShowPlan<Create>},
          {PanelType::EditSharedBlueprintPanel, "replace", Sample::Place::World, ShowReplacing<ShowPlan<Create>>},
          {PanelType::EditSharedBlueprintPanel, "edit", Sample::Place::World, ShowPlan<Edit>}};
}

}  // namespace Qel::Quarvo
