#include "ui/dialogs/DeathPanel.h"

#include <stdexcept>

#include "engine/input/Rest.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void DeathPanel::OnCreate() {
  OnClick("Ok", [this] { ClickOk(); });
  OnClick("Cancel", [this] { ClickCancel(); });
}

void DeathPanel::Open(PanelParams options) {
  _choice = As<TwoButtonPanelOptions>(options);
  if (!_choice) throw std::invalid_argument("The screen of a death needs its two buttons");
  _isAnswered = false;
  SetText("Message", _choice->MessageText);
  SetText("Ok/Text", _choice->OkButtonText);
  SetText("Cancel/Text", _choice->CancelButtonText);
  const bool isBack = options == Options();  // from below another screen
  SetInteractable("Cancel", isBack);
  Panel::Open(std::move(options));
  if (!isBack) StartRoutine(LetLeave());
}

// Whoever still fights may press where the way out of the world lies: it waits longer for his hands than Respawn.
Engine::Routine DeathPanel::LetLeave() {
  constexpr float LONGEST = 5;  // s
  co_await Engine::HandsRest(LONGEST);
  SetInteractable("Cancel", true);
}

void DeathPanel::ClickOk() {
  if (std::exchange(_isAnswered, true) || !_choice->OkButtonAction) return;
  std::function(_choice->OkButtonAction)();
}

void DeathPanel::ClickCancel() {
  if (std::exchange(_isAnswered, true) || !_choice->CancelButtonAction) return;
  std::function(_choice->CancelButtonAction)();
  // A question may come before the world is left. Who closes it is back here, and needs the buttons again.
  if (UIManager::Instance().ActivePanel() != this) _isAnswered = false;
}

}  // namespace Qel::Quarvo
