#include "benchmarks/screens/Samples.h"
#include "shell/ports/PanelOptions.h"
#include "ui/UIManager.h"

namespace Qel::Quarvo {

std::vector<Sample> DialogSamples() {
  auto question = [](std::string message, std::string ok, std::string cancel) {
    return [=](UIManager& screens, IServiceLocator&) {
      TwoButtonPanelOptions options;
      options.MessageText = message;
      options.OkButtonText = ok;
      options.CancelButtonText = cancel;
      screens.Show(PanelType::DialogPanel, options);
    };
  };
  return {
      {PanelType::DialogPanel, "question", Sample::Place::Menu, question("Leave the game?", "Yes", "Cancel")},
      {PanelType::DialogPanel, "longest", Sample::Place::Menu,
       question(
           "Not everything could be saved, because the disk is full. Make room and try again, or leave without what "
           "has changed since " +
               LONG_NAME + " was saved for the last time.",
           "Leave without saving", "Try to save it again")},
      {PanelType::DialogPanel, "one button", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         OneButtonPanelOptions options;
         options.MessageText = "The world has been copied.";
         options.OkButtonText = "Done";
         screens.Show(PanelType::DialogPanel, options);
       }},
      {PanelType::PopUpNotificationPanel, "message", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         PopUpNotificationPanelOptions options;
         options.Text = "This world cannot be opened. " + LONG_NAME;
         screens.Show(PanelType::PopUpNotificationPanel, options);
       }},
  };
}

}  // namespace Qel::Quarvo
