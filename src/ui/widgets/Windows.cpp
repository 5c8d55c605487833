/*
 * Opens and closes windows by switching their own object on and off. Show and Hide both go through
 * Switch, which raises StateTriggered; Show then reports the window to the statistics.
 * DialogWindow adds three places for buttons, where place i links a button, its action and its
 * click subscription. Init fills the texts and actions, and a click looks up the action at that
 * moment, so a dialog can be filled again without new subscriptions.
 */
#include "ui/widgets/Windows.h"

#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"

namespace Qel::Quarvo {

namespace {

// The order gives the places: 0, 1 and 2 in the arrays of DialogWindow.
constexpr const char* BUTTONS[] = {"Left", "Middle", "Right"};

}  // namespace

void BaseWindow::OnCreate() {
  // A window that is active when created counts as open, though no event was raised for it.
  _isOpen = Object().IsActive();
  const Engine::ObjectRef back = Engine::FindPart(Engine::ObjectRef(&Object()), "Back");
  if (const auto button = back ? back->Find<Engine::Button>() : nullptr)
    _back = button->Clicked.Subscribe([this] { Hide(); });
}

void BaseWindow::Switch(bool on) {
  Object().SetActive(on);
  _isOpen = on;
  // Raised last, so handlers find both the object and IsOpen in the new state. It is raised even
  // if the window was in that state before.
  StateTriggered.Raise(on);
}

void BaseWindow::Show() {
  Switch(true);
  const IServiceLocator* services = IServiceLocator::Instance;
  // The window also opens without services or a reporter; then nothing is sent.
  if (IAnalyticsReporter* statistic = services ? services->AnalyticsReporter() : nullptr)
    statistic->SendWindowOpened(WindowName());
}
void BaseWindow::Hide() { Switch(false); }

std::string BaseWindow::WindowName() const {
  const std::string& name = Object().Name;
  // "Shop(Clone)" becomes "Shop". Without the suffix find returns npos, and substr keeps the whole
  // name.
  return name.substr(0, name.find("(Clone)"));
}

void DialogWindow::OnCreate() {
  BaseDialogWindow::OnCreate();
  for (int i = 0; i < 3; ++i) {
    const Engine::ObjectRef part = Engine::FindPart(Engine::ObjectRef(&Object()), BUTTONS[i]);
    if (part) SetButton(i, part->Find<Engine::Button>());
  }
}

void DialogWindow::SetButton(int place, const Engine::Ref<Engine::Button>& button) {
  _buttons[place] = button;
  // Ends the subscription to the former button, so it no longer triggers this place, even when the
  // new button is null.
  _clicks[place] = {};
  if (!button) return;
  _clicks[place] = button->Clicked.Subscribe([this, place] {
    const Action action = _actions[place];  // a copy: RaiseOnButtonClick may set other actions
    RaiseOnButtonClick();
    if (action) action();
  });
}

void DialogWindow::Label(int place, const std::string& text, Action action) {
  // Stored even if the place has no button yet: one that SetButton adds later will run it.
  _actions[place] = std::move(action);
  if (!_buttons[place]) return;
  Engine::SceneObject& button = _buttons[place]->Object();
  // A text that is not empty shows the button again, after an earlier Init had hidden it.
  button.SetActive(!text.empty());
  if (const auto label = button.Find<Engine::Label>(true)) label->SetText(text);
}

void DialogWindow::Init(const std::string& message, const std::string& leftText, Action leftAction,
                        const std::string& rightText, Action rightAction) {
  // The empty middle text hides "Middle". The call goes to the virtual form, so an override of
  // that one serves both.
  Init(message, leftText, std::move(leftAction), {}, {}, rightText, std::move(rightAction));
}

void DialogWindow::Init(const std::string& message, const std::string& leftText, Action leftAction,
                        const std::string& middleText, Action middleAction, const std::string& rightText,
                        Action rightAction) {
  Engine::Ref<Engine::Label> label;
  Engine::Bind(Engine::ObjectRef(&Object()), "Message", label);
  if (label) label->SetText(message);
  Label(0, leftText, std::move(leftAction));
  Label(1, middleText, std::move(middleAction));
  Label(2, rightText, std::move(rightAction));
}

}  // namespace Qel::Quarvo
