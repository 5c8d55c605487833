/*
 * Runs the action given on opening when the button is clicked. The key hint is renewed on each
 * opening and whenever the input device changes, since the key depends on it.
 */
#include "ui/hud/ActionButtonPanel.h"

#include "engine/input/Input.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "ui/hud/HudButtons.h"

namespace Qel::Quarvo {

void ActionButtonPanel::OnCreate() {
  OnClick("Action", [this] {
    if (_action && _action->Action) std::function(_action->Action)();  // a copy: the call may replace _action
  });
  WhileThere(Engine::Input::DeviceChanged.Subscribe([this](Engine::InputDevice) { ShowKey(); }));
}

void ActionButtonPanel::Open(PanelParams options) {
  Panel::Open(options);
  // Null options keep the action of the previous opening.
  if (options) _action = As<ActionButtonPanelOptions>(options);
  if (_action)
    SetText("Action/Text", IServiceLocator::Instance->LocalizationController()->GetDescription(_action->UIElement));
  ShowKey();
}

void ActionButtonPanel::ShowKey() {
  const std::string key = KeyFor("Action");
  // Without a key the whole hint is hidden.
  SetShown("Action/Key", !key.empty());
  SetText("Action/Key/Text", key);
}

}  // namespace Qel::Quarvo
