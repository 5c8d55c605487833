/*
 * Builds the list of settings screens that can be opened one by one. A sample pairs a panel type,
 * a label and a place with a callback that opens the screen when it is run, so building the list
 * opens nothing. The samples of SettingsPanel share that type and differ in the page they ask for
 * and in their place.
 */
#include "benchmarks/screens/Samples.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"
#include "ui/settings/PasswordCheckerPanel.h"
#include "ui/settings/SetAgePanel.h"

namespace Qel::Quarvo {

namespace {

// The page is a template argument and not a capture, so each instance is a plain function that
// fits the same slot as the lambdas below.
template <PanelType PAGE>
void ShowPage(UIManager& screens, IServiceLocator&) {
  SettingsPanelOptions options;
  // The options name the page, while Show gets the type of the panel around it.
  options.PanelType = PAGE;
  screens.Show(PanelType::SettingsPanel, std::move(options));
}

}  // namespace

std::vector<Sample> SettingsSamples() {
  return {
      {PanelType::LanguagePanel, "languages", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.Show(PanelType::LanguagePanel); }},
      {PanelType::SettingsPanel, "game", Sample::Place::Menu, ShowPage<PanelType::GameSettingsSubPanel>},
      {PanelType::SettingsPanel, "controls", Sample::Place::Menu, ShowPage<PanelType::ControlSettingsSubPanel>},
      {PanelType::SettingsPanel, "graphics", Sample::Place::Menu, ShowPage<PanelType::GraphicsSettingsSubPanel>},
      {PanelType::SettingsPanel, "network", Sample::Place::Menu, ShowPage<PanelType::NetworkSettingsSubPanel>},
      {PanelType::SettingsPanel, "developer", Sample::Place::Menu, ShowPage<PanelType::DebugSettingsSubPanel>},
      {PanelType::PasswordCheckerPanel, "a new lock", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::PasswordCheckerPanel, PasswordCheckerOptions());
       }},
      {PanelType::SetAgePanel, "question", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator& services) {
         SetAgePanelOptions question;
         // Both texts are looked up when the sample is opened, so they come from the localization
         // as it is then.
         question.MessageText = services.LocalizationController()->GetDescription(UIElement::PlayerAge);
         question.OkButtonText = services.LocalizationController()->GetDescription(UIElement::ConfirmButton);
         screens.Show(PanelType::SetAgePanel, std::move(question));
       }},
      {PanelType::SettingsPanel, "in a world", Sample::Place::World, ShowPage<PanelType::GameSettingsSubPanel>},
  };
}

}  // namespace Qel::Quarvo
