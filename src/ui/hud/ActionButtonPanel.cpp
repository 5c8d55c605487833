#include "ui/hud/ActionButtonPanel.h"

#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"

namespace Qel::Quarvo {

void ActionButtonPanel::OnCreate() {
  OnClick("Action", [this] {
    if (_action && _action->Action) std::function(_action->Action)();  // a copy: it may change what can be done
  });
}

void ActionButtonPanel::Open(PanelParams options) {
  Panel::Open(options);
  if (options) _action = As<ActionButtonPanelOptions>(options);
  if (_action)
    SetText("Action/Text", IServiceLocator::Instance->LocalizationController()->GetDescription(_action->UIElement));
}

}  // namespace Qel::Quarvo
