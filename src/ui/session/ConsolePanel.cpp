/*
 * Passes typed commands to the ConsoleController and shows what comes back through its events.
 * Hint, help and answers all go through OnConsoleClearAndPrint, which keeps the text unchanged in
 * _hintText, so that OnConsoleUpdate can append to it. _isAnswerShown decides whether an empty
 * line may bring the help back over an answer.
 */
#include "ui/session/ConsolePanel.h"

#include "engine/base/Words.h"
#include "engine/input/Input.h"
#include "services/console/ConsoleController.h"
#include "shell/ILocalizationController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void ConsolePanel::OnCreate() {
  Bind("Input", _inputField);
  Bind("Commands", _commandsScroll);
  OnClick("Send", [this] { OnCommandInitiated(); });
  ConsoleController& console = *_container.ConsoleController();
  WhileThere(_inputField->TextChanged.Subscribe([this, &console](const std::string& text) {
    _isAnswerShown = false;
    if (!text.empty()) console.DescriptionOnValueChanged(text);
  }));
  WhileThere(_inputField->EditEnded.Subscribe([this](const std::string& text) { OnEditEnded(text); }));
  // These last until OnDestroy and not just until Close, so the hint and the history also follow a
  // console that works while the panel is closed.
  _subscriptions.Add<&ConsolePanel::OnConsoleUpdate>(console.ConsoleUpdate, this);
  _subscriptions.Add<&ConsolePanel::OnConsoleClearAndPrint>(console.ConsoleClearAndPrint, this);
  _subscriptions.Add<&ConsolePanel::EmergencyExit>(console.HideConsole, this);
  _subscriptions.Add<&ConsolePanel::OnCommandsUpdate>(console.CommandsUpdate, this);
  _subscriptions.Add<&ConsolePanel::OnConsoleClear>(console.ClearConsole, this);
}

void ConsolePanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  PrintHelp();
  StartRoutine(CheckKeyboard());
  if (Engine::Input::ActiveDevice() != Engine::InputDevice::Touch) _inputField->FocusUnasked();
}

void ConsolePanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  Panel::Close(bySystemButton);
  OnConsoleClear();
  _inputField->SetSilently("");
  // CheckKeyboard may have hidden the list; the next opening has to begin with it visible.
  _commandsScroll->Object().SetActive(true);
}

// --- Typing a command

// Return also presses the main button of the screen, which sends the command.
void ConsolePanel::OnEditEnded(const std::string& text) {
  // Sending empties the line, so the end of the edit often finds it empty. Without the flag the
  // help would then replace the answer that has just come.
  if (IsOpen() && text.empty() && !_isAnswerShown) PrintHelp();
}

void ConsolePanel::OnCommandInitiated() {
  const std::string text = _inputField->Text();
  _inputField->SetSilently("");
  if (!Engine::IsBlank(text)) {  // a second Return leaves the answer to the first
    // The flag is set after the call, since typing has cleared it. If the command raises
    // HideConsole, EmergencyExit closes the panel within this call, hence the IsOpen test before
    // the focus is taken.
    const bool isDone = _container.ConsoleController()->CommandExecute(text);
    _container.AnalyticsReporter()->SendConsoleCommand(isDone, text);
    _isAnswerShown = true;
  }
  if (IsOpen() && Engine::Input::ActiveDevice() != Engine::InputDevice::Touch) _inputField->FocusUnasked();
}

// Hides the earlier commands while a keyboard on the screen needs the room.
Engine::Routine ConsolePanel::CheckKeyboard() {
  for (;; co_await Engine::NextFrame()) {
    const bool isCovered = _inputField->IsKeyboardOpen() && Engine::Input::ActiveDevice() == Engine::InputDevice::Touch;
    // Equal values mean the list is in the wrong state, visible while covered or hidden while
    // free, so SetActive runs on a change and not in each frame.
    if (_commandsScroll->Object().IsActive() == isCovered) _commandsScroll->Object().SetActive(!isCovered);
  }
}

// --- Hints and answers

void ConsolePanel::PrintHelp() {
  _isAnswerShown = false;
  OnConsoleClearAndPrint(_container.LocalizationController()->GetDescription(UIElement::EnterHelp));
}

void ConsolePanel::OnConsoleUpdate(const std::string& text) { OnConsoleClearAndPrint(_hintText + text + "\n"); }

void ConsolePanel::OnConsoleClearAndPrint(const std::string& text) {
  _hintText = text;
  std::string shown = text;  // shows red words in green, since red would look like an error
  constexpr std::string_view RED = "<color=red>", MARKED = "<color=#35663A>";
  // The search goes on behind the inserted tag, which has 15 characters in place of 11.
  for (size_t at = 0; (at = shown.find(RED, at)) != shown.npos; at += MARKED.size())
    shown.replace(at, RED.size(), MARKED);
  // Only the shown copy loses its line break. _hintText keeps it, so "a\n" followed by "b" becomes
  // "a\nb\n" and the lines stay apart.
  if (shown.ends_with('\n')) shown.pop_back();  // takes the room of a line
  SetText("Hint", shown);
}

void ConsolePanel::EmergencyExit() {
  _inputField->SetSilently("");
  OnConsoleClear();
  UIManager::Instance().CloseIfActive(TYPE);
}

void ConsolePanel::OnCommandsUpdate(const std::string& text) {
  if (text.empty()) return;
  // The sixteenth command pushes out the first. Close does not touch the list, so the history is
  // still there at the next opening.
  if (_commands.size() >= MAX_COMMANDS_COUNT) _commands.erase(_commands.begin());
  _commands.push_back(text);
  std::string all;
  for (const std::string& command : _commands) all += command + "\n";
  SetPlainText("History", all);
  _commandsScroll->ShowBottom();
}

}  // namespace Qel::Quarvo
