#include "ui/inventory/SignPanel.h"

#include <algorithm>
#include <stdexcept>

#include "engine/input/Input.h"
#include "mechanics/fixtures/Sign.h"
#include "shell/IServiceLocator.h"
#include "shell/UIElement.h"
#include "shell/localization/FillText.h"
#include "shell/ports/GamePanelOptions.h"
#include "ui/framework/UIManager.h"
#include "ui/widgets/RectExtensions.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

void SignPanel::OnCreate() {
  constexpr int LINES = 4;
  Bind("Text", _input);
  _input->Validator = [](const std::string& text, int index, char32_t added) {
    const bool isTooLong = added == U'\n' && std::ranges::count(text, '\n') >= LINES - 1;
    return isTooLong ? U'\0' : OnlyPlainLetters(text, index, added);
  };
  OnClick("Ok", [this] { OnSignTextIsReady(); });
}

void SignPanel::Open(PanelParams options) {
  const auto record = As<SignPanelOptions>(options);
  const std::shared_ptr<Sign> sign = record ? record->Sign.lock() : nullptr;
  if (!sign || !record->Player) throw SubjectGone("There is no sign to write on");
  ItemsScreen::Open(std::move(options));
  _isSignGone = false;
  ShowTitle({}, UIElement::Sign);
  WhileOpen(sign->Disposed.Subscribe([this] { OnSignDisposed(); }));
  WhileOpen(_container.World()->PreSaveHook.Subscribe([this] { Write(); }));  // the program may be about to end
  KeepNear(*record->Player, sign->WorldPos());
  _input->SetSilently("");
  // Escape closes the screen at once. A phone's back key puts its keyboard away first.
  Engine::Input::ActiveDevice() == Engine::InputDevice::Touch ? _input->Focus() : _input->FocusUnasked();
}

void SignPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  _input->EndEdit();  // an input method may still hold the last word
  Write();
  _input->SetSilently("");
  ItemsScreen::Close(bySystemButton);
}

void SignPanel::OnSignTextIsReady() {
  if (!_isSignGone) UIManager::Instance().CloseIfActive(TYPE);
}

void SignPanel::Write() const {
  const std::shared_ptr<Sign> sign = As<SignPanelOptions>(Options())->Sign.lock();
  if (sign && !_isSignGone && sign->Text() != _input->Text()) sign->ChangeText(_input->Text());
}

void SignPanel::OnSignDisposed() {
  if (!std::exchange(_isSignGone, true)) StartRoutine(Leave());
}

// Closes the screen when its sign has gone, but a frame later, since the sign is just being removed. What was typed is
// lost.
Engine::Routine SignPanel::Leave() {
  co_await Engine::NextFrame();
  OneButtonPanelOptions notice;
  notice.MessageText = FillText(Text(UIElement::TileEntityDestroyed), {Text(UIElement::Sign)});
  notice.OkButtonText = Text(UIElement::ConfirmButton);
  UIManager& screens = UIManager::Instance();
  const bool isWorldLeft = _container.IsSwitching();
  screens.TakeAway(TYPE);  // and with it this routine
  if (!isWorldLeft) screens.Show(PanelType::DialogPanel, std::move(notice));
}

}  // namespace Qel::Quarvo
