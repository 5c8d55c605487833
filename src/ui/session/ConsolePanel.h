// The console, where commands are typed: a line with a button, hints and answers below it, and what was entered before.
// It shows what the console of the world says, and understands no command itself. Main thread.
#pragma once

#include <string>
#include <vector>

#include "core/signals/Subscriptions.h"
#include "engine/ui/InputField.h"
#include "engine/ui/ScrollView.h"
#include "ui/framework/Panel.h"
#include "ui/framework/PlayTests.h"

namespace Qel::Quarvo {

class IServiceLocator;

class ConsolePanel final : public Panel, public IPlayConsolePanelTest {
 public:
  static constexpr PanelType TYPE = PanelType::ConsolePanel;
  explicit ConsolePanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

  // For scripted play.
  void WriteMessage(const std::string& text) override { _inputField->SetText(text); }
  void SendMessage() override { PressPart("Send"); }
  void ClickExit() override { PressPart("Back"); }

 protected:
  void OnCreate() override;
  void OnDestroy() override { _subscriptions.Clear(); }

 private:
  static constexpr size_t MAX_COMMANDS_COUNT = 15;

  void OnCommandInitiated();
  void OnEditEnded(const std::string& text);
  void OnConsoleUpdate(const std::string& text);
  void OnConsoleClearAndPrint(const std::string& text);
  void OnConsoleClear() { OnConsoleClearAndPrint(""); }
  void OnCommandsUpdate(const std::string& text);
  void EmergencyExit();
  void PrintHelp();
  Engine::Routine CheckKeyboard();

  IServiceLocator& _container;
  Engine::Ref<Engine::InputField> _inputField;
  Engine::Ref<Engine::ScrollView> _commandsScroll;
  std::string _hintText;
  bool _isAnswerShown = false;  // to the last command; it stays until the next is typed
  std::vector<std::string> _commands;  // the oldest first
  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
