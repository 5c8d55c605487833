/*
 * Fills the shared dialog with a question about a named thing and the two actions that answer it,
 * then shows it through UIManager.
 */
#include "ui/dialogs/AskToDelete.h"

#include "engine/text/TextLayout.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void AskToDelete(UIElement question, const std::string& name, std::function<void()> run, std::function<void()> stay,
                 UIElement yes) {
  const ILocalizationController& texts = *IServiceLocator::Instance->LocalizationController();
  // Made plain so that marks in a name show as text. The loop below reads only the question, so a
  // % in the name stays.
  const std::string shown = Engine::PlainInRichText(name);
  TwoButtonPanelOptions options;
  for (const char letter : texts.GetDescription(question))
    letter == '%' ? options.MessageText += shown : options.MessageText += letter;
  options.OkButtonText = texts.GetDescription(yes);
  options.OkButtonStyle = DialogButtonStyleType::Alert;
  options.IsDeletion = question == UIElement::DeleteText || question == UIElement::DeleteTextWorld;
  // Closing comes first, so that a dialog opened by `run` is not closed at once. `run` must not be
  // empty: calling an empty std::function throws.
  options.OkButtonAction = [run = std::move(run)] {
    UIManager::Instance().CloseIfActive(PanelType::DialogPanel);
    run();
  };
  options.CancelButtonText = texts.GetDescription(UIElement::CancelButton);
  options.CancelButtonAction = std::move(stay);
  UIManager::Instance().Show(PanelType::DialogPanel, std::move(options));
}

}  // namespace Qel::Quarvo
