// The whole conversation, with a line to answer. Whoever is chosen in the list gets what is written alone; the line
// then begins with his name. Main thread.
#pragma once

#include <vector>

#include "engine/ui/InputField.h"
#include "engine/ui/ScrollView.h"
#include "ui/chat/ChatPlayerToggle.h"
#include "ui/framework/Panel.h"

namespace Qel::Quarvo {

class ChatLines;
class IServiceLocator;

class ChatPanel final : public Panel {
 public:
  static constexpr PanelType TYPE = PanelType::ChatPanel;
  explicit ChatPanel(IServiceLocator& container) : _container(container) {}

  PanelType Type() const override { return TYPE; }
  Quarvo::BackgroundType BackgroundType() const override { return Quarvo::BackgroundType::Transparent; }
  std::string_view OpeningAction() const override { return "Chat"; }
  void Open(PanelParams options) override;
  void Close(bool bySystemButton) override;

 protected:
  void OnCreate() override;

 private:
  void MakeFaces();
  void ShowFaces(bool on);
  void AddPlayerToggle(int64_t id, const SpectatorData& data);
  ChatPlayerToggle* FindToggle(int64_t id) const;
  void OnPlayerSelected(int64_t id, bool isOn);
  void OnEmojiButtonPressed(const std::string& shortcut);
  void OnEditEnded();
  void SendMessage();
  std::string MessageIn(const std::string& text) const;  // the text of the field without the chosen player's name
  std::string LineBegin() const;
  Engine::Routine TypeOn();

  IServiceLocator& _container;
  Engine::Ref<Engine::InputField> _inputField;
  Engine::Ref<Engine::ScrollView> _scrollRect;
  Engine::Ref<ChatLines> _chatText;
  Engine::ObjectRef _players, _faces;
  std::vector<Engine::Ref<ChatPlayerToggle>> _playerToggles;  // hidden toggles are kept for players who come later
  Engine::Ref<ChatPlayerToggle> _selectedPlayer;
  bool _endedByReturn = false;  // whether Return ended the last edit, so that typing goes on
};

}  // namespace Qel::Quarvo
