/*
 * Shows a question or a short notice and runs the actions that came with its options. OnMade
 * connects the buttons once, while OnShow replaces texts and actions for each message, so the
 * handlers read the actions at the time of the click. A notice also goes by itself after NOTICE
 * seconds, unless a newer one restarts the time.
 */
#include "ui/screens/MessageScreens.h"

#include "engine/frame/Application.h"
#include "engine/input/Mouse.h"
#include "engine/ui/Button.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "shell/ports/PanelOptions.h"
#include "ui/UIManager.h"
#include "ui/screens/ScreenKeys.h"

namespace Qel::Quarvo {

namespace {

constexpr float NOTICE = 6;  // s

void SetText(const Engine::ObjectRef& root, const char* path, const std::string& text) {
  Engine::Ref<Engine::Label> label;
  Engine::Bind(root, path, label);
  label->SetText(text);
}

void Run(const std::function<void()>& action) {
  if (action) action();
}

}  // namespace

// --- Questions

void DialogScreen::OnMade() {
  Engine::Ref<Engine::Button> ok, cancel;
  Engine::Bind(Root(), "Frame/Buttons/Ok", ok);
  Engine::Bind(Root(), "Frame/Buttons/Cancel", cancel);
  // Runs a copy, because the action may show another question, and OnShow would then replace _onOk
  // while it is still running.
  _buttons.push_back(ok->Clicked.Subscribe([this] { Run(std::function(_onOk)); }));
  _buttons.push_back(cancel->Clicked.Subscribe([this] {
    // Copied before going back and run afterwards, so that a question shown by the action is not
    // the one that gets closed.
    const std::function<void()> action = _onCancel;
    UIManager::Instance().RaiseBackClicked();
    Run(action);
  }));
  Root()->Add<ScreenKeys>(*this)->SetMain(ok);
}

void DialogScreen::OnShow(const std::any& options) {
  // The pointer form of any_cast gives null for another type, which marks a message with one
  // button. The reference form below throws std::bad_any_cast if the options are neither of the
  // two.
  const auto* question = std::any_cast<TwoButtonPanelOptions>(&options);
  const OneButtonPanelOptions& message = question ? *question : std::any_cast<const OneButtonPanelOptions&>(options);
  _onOk = message.OkButtonAction;
  _onCancel = question ? question->CancelButtonAction : nullptr;
  SetText(Root(), "Frame/Message", message.MessageText);
  SetText(Root(), "Frame/Buttons/Ok/Text", message.OkButtonText);
  if (question) SetText(Root(), "Frame/Buttons/Cancel/Text", question->CancelButtonText);
  Root()->Child("Frame/Buttons/Cancel")->SetActive(question);
  Engine::Mouse::Capture(false);  // the world may rest already, and with it whoever holds the pointer
}

// --- Notices

void NotificationScreen::OnMade() {
  Engine::Ref<Engine::Button> frame;
  Engine::Bind(Root(), "Frame", frame);
  _click = frame->Clicked.Subscribe([this] {
    const std::function<void()> action = _onClick;
    Go();
    Run(action);
  });
}

void NotificationScreen::OnShow(const std::any& options) {
  const auto& notice = std::any_cast<const PopUpNotificationPanelOptions&>(options);
  _onClick = notice.ClickAction;
  SetText(Root(), "Frame/Text", notice.Text);
  // Ends the wait of the message before. A second notice after 4 s thus stays until second 10
  // instead of going at second 6.
  _life.End();
  _life.Begin();
  Engine::Application::Current().Routines().Start(GoLater(), _life.Ref());
}

Engine::Routine NotificationScreen::GoLater() {
  co_await Engine::Seconds(NOTICE);
  Go();
}

void NotificationScreen::Go() {
  // Going back concerns the active panel. If that is another one, the notice closes only itself.
  if (UIManager::Instance().ActivePanel() == this)
    UIManager::Instance().RaiseBackClicked();
  else
    Close();
}

}  // namespace Qel::Quarvo
