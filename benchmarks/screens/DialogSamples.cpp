/*
 * Builds the list of samples for dialogs, alerts, the death screen and pop-up notices, each a
 * named state of a screen with a function that puts it on show. Building the list shows nothing:
 * options, textures and translated texts are made only when such a function runs with the
 * UIManager and services it is given. A function fills an options object and hands it to Show with
 * the panel type, or calls AskToDelete or ShowNotice, which take a UIElement instead. The
 * functions keep no state between them.
 */
#include "benchmarks/screens/Samples.h"
#include "engine/assets/Resources.h"
#include "engine/gfx/Texture.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/dialogs/AskToDelete.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

std::vector<Sample> DialogSamples() {
  // The inner function captures the three strings by value, since it runs after question has
  // returned and its parameters are gone; references would then point to dead strings.
  auto question = [](std::string message, std::string ok, std::string cancel) {
    return [=](UIManager& screens, IServiceLocator&) {
      TwoButtonPanelOptions options;
      options.MessageText = message;
      options.OkButtonText = ok;
      options.CancelButtonText = cancel;
      screens.Show(PanelType::DialogPanel, options);
    };
  };
  // In the longest message the adjacent literals are joined before LONG_NAME is added, so the
  // blank at the end of the first one is what parts its last word from the next. The deletion
  // sample hands AskToDelete an empty callback, so that callback removes nothing.
  return {
      {PanelType::DialogPanel, "question", Sample::Place::Menu, question("Leave the game?", "Yes", "Cancel")},
      {PanelType::DialogPanel, "longest", Sample::Place::Menu,
       question(
           "Not everything could be saved, because the disk is full. Make room and try again, or leave without what "
           "has changed since " +
               LONG_NAME + " was saved for the last time.",
           "Leave without saving", "Try to save it again")},
      {PanelType::DialogPanel, "deletion", Sample::Place::Menu,
       [](UIManager&, IServiceLocator&) { AskToDelete(UIElement::DeleteTextWorld, LONG_NAME, [] {}); }},
      {PanelType::DialogPanel, "one button", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         OneButtonPanelOptions options;
         options.MessageText = "The world has been copied.";
         options.OkButtonText = "Done";
         screens.Show(PanelType::DialogPanel, options);
       }},
      {PanelType::DialogWithImagePanel, "picture", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         DialogWithImagePanelOptions options;
         options.MessageText = "Send this picture with your world?";
         options.OkButtonText = "Yes";
         options.CancelButtonText = "Cancel";
         // The texture is loaded when the sample is shown, so building the list needs no picture.
         options.ImageTexture = Engine::Resources::Load<Engine::Texture>("Art/Ulbran/Backdrop");
         options.ImageLabel = LONG_NAME;
         screens.Show(PanelType::DialogWithImagePanel, options);
       }},
      {PanelType::AlertPanel, "name of an item", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::AlertPanel, AlertPanelOptions("Iron Sword of " + LONG_NAME));
       },
       true},
      {PanelType::AlertPanel, "name of an enchanted thing", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         screens.Show(PanelType::AlertPanel,
                      AlertPanelOptions("Diamond Pickaxe\nEfficiency 5\nUnbreaking 3\nFortune 3"));
       },
       true},
      {PanelType::AlertPanel, "made with a full backpack", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         screens.Show(
             PanelType::AlertPanel,
             AlertPanelOptions(services.LocalizationController()->GetDescription(UIElement::ProductLiesInFront)));
       },
       true},
      {PanelType::InventoryPanel, "with a name above the slots", Sample::Place::World,
       [](UIManager& screens, IServiceLocator& services) {
         // Two screens are shown in turn, the inventory first and then the alert, so that the name
         // is put up while the slots are already open.
         InventoryPanelOptions options;
         options.Player = Player(services);
         screens.Show(PanelType::InventoryPanel, std::move(options));
         screens.Show(PanelType::AlertPanel, AlertPanelOptions("Iron Sword"));
       },
       true},
      {PanelType::DeathPanel, "fallen", Sample::Place::World,
       [](UIManager& screens, IServiceLocator&) {
         DeathPanelOptions options;
         options.MessageText = "You fell too far";
         options.OkButtonText = "Try again";
         options.CancelButtonText = "Main menu";
         screens.Show(PanelType::DeathPanel, options);
       }},
      {PanelType::PopUpNotificationPanel, "the rules of egg wars", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.ShowNotice(UIElement::EggWarsInfo); }},
      {PanelType::PopUpNotificationPanel, "the rules of bed wars", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) { screens.ShowNotice(UIElement::BedWarsInfo); }},
      {PanelType::PopUpNotificationPanel, "message", Sample::Place::Menu,
       [](UIManager& screens, IServiceLocator&) {
         for (const char* end : {"", "!"}) {  // two notices, so that one is still there when the picture is taken
           // Each pass makes its own options, and the ending makes the two texts differ.
           PopUpNotificationPanelOptions options;
           options.Text = "This world cannot be opened. " + LONG_NAME + end;
           screens.Show(PanelType::PopUpNotificationPanel, options);
         }
       }},
  };
}

}  // namespace Qel::Quarvo
