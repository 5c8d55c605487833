/*
 * Runs the full chat screen: history, list of players, emojis and the line to write. The parts and
 * the emoji buttons are made once in OnCreate(), while Open() subscribes to the chat and fills the
 * list. The chosen toggle decides both the name at the start of the field and whether
 * SendMessage() speaks to one player or to all. Since the name stands in the same field as the
 * message, sending and counting letters both go through MessageIn().
 */
#include "ui/chat/ChatPanel.h"

#include <algorithm>
#include <utility>

#include "engine/assets/Resources.h"
#include "engine/base/Utf8.h"
#include "engine/gfx/Sprite.h"
#include "engine/input/Input.h"
#include "engine/scene/Template.h"
#include "engine/text/WrittenText.h"
#include "engine/ui/Ui.h"
#include "network/chat/ChatManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"
#include "ui/chat/ChatLines.h"
#include "ui/chat/EmojiButton.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

void ChatPanel::OnCreate() {
  Bind("Input", _inputField);
  Bind("History", _scrollRect);
  Bind("Players/Content", _players);
  Bind("Faces", _faces);
  Engine::ObjectRef lines;
  Bind("Lines", lines);
  _chatText = lines->Add<ChatLines>(*_container.Network(), ChatLines::Extent::All);
  _players->Add<Engine::ToggleGroup>()->AllowNone = true;
  // Returning 0 refuses the letter. The text does not contain the added letter yet, hence "less
  // than" the limit; the chosen player's name is not counted. Characters from 0x10000 on are
  // refused as well, so such emojis come in only as shortcuts.
  _inputField->Validator = [this](const std::string& text, int, char32_t added) {
    return added < 0x10000 && Engine::CountLetters(MessageIn(text)) < Engine::MOST_LETTERS_OF_LINE ? added : 0;
  };
  OnClick("Send", [this] { SendMessage(); });
  Engine::Ref<Engine::Control> showFaces;
  Bind("ShowFaces", showFaces);
  OnClick("ShowFaces", [this, showFaces] {
    if (showFaces->Repeat() == 1) ShowFaces(!_faces->IsActive());  // a double press would hide them again
  });
  WhileThere(_inputField->EditEnded.Subscribe([this](const std::string&) { OnEditEnded(); }));
  // Only after the layout is the new height known, so scrolling waits for Changed instead of for
  // the message.
  WhileThere(_chatText->Changed.Subscribe([this] { _scrollRect->ShowBottom(); }));
  MakeFaces();
}

// Called once, from OnCreate(), so the buttons and their subscriptions last as long as the panel
// and not just while it is open.
void ChatPanel::MakeFaces() {
  const auto source = Engine::Resources::Load<Engine::Template>("UI/EmojiButton");
  for (const auto& [resource, shortcut] : LoadEmojis().ToResourceShortcutDictionary()) {
    const auto button = Engine::Instantiate(*source, _faces)->Add<EmojiButton>();
    button->Init(shortcut, Engine::Resources::Load<Engine::Sprite>("Emoji/EmojiOne/" + resource));
    WhileThere(button->EmojiButtonPressed.Subscribe([this](const std::string& text) { OnEmojiButtonPressed(text); }));
  }
}

void ChatPanel::Open(PanelParams options) {
  Panel::Open(std::move(options));
  // The chat may be switched off while this screen is open; then the screen goes away by itself.
  WhileOpen(_container.GameSettings()->OnChatStatusChange.Subscribe([this] {
    if (!_container.GameSettings()->ChatStatus()) UIManager::Instance().TakeAway(TYPE);
  }));
  // With a pad the emojis are open, since nothing can be typed.
  const Engine::InputDevice device = Engine::Input::ActiveDevice();
  ShowFaces(device == Engine::InputDevice::Pad);
  if (device == Engine::InputDevice::Keyboard) _inputField->Focus();
  // Any press takes the cursor from the field, also the second half of a double one. Whoever uses the mouse types on.
  WhileOpen(Engine::Ui::Clicked.Subscribe([this](Engine::Control&) {
    if (Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard && !UIManager::Instance().HasSeenMark())
      StartRoutine(TypeOn());
  }));
  _chatText->Refresh();
  ChatManager* chat = _container.Network()->ChatManager();
  // Without a chat the screen still opens, with an empty list and nothing to subscribe to.
  if (!chat) return;
  std::vector<int64_t> ids;
  for (const auto& [id, data] : chat->Players) ids.push_back(id);
  // Sorted by name for the opening only: players who join later are put at the end.
  std::ranges::sort(ids, {}, [&](int64_t id) { return chat->Players.at(id).NickName; });
  for (const int64_t id : ids) AddPlayerToggle(id, chat->Players.at(id));
  WhileOpen(chat->PlayerAdded.Subscribe([this](int64_t id, const SpectatorData& data) { AddPlayerToggle(id, data); }));
  WhileOpen(chat->PlayerRemoved.Subscribe([this](int64_t id) {
    // If the chosen player leaves, freeing his toggle also deselects him. OnPlayerSelected() then
    // empties the field, so a line meant for him alone does not go to everybody.
    if (ChatPlayerToggle* toggle = FindToggle(id)) toggle->Disable();
  }));
  WhileOpen(chat->PlayerRenamed.Subscribe([this](int64_t id, const std::string& nickname) {
    if (ChatPlayerToggle* toggle = FindToggle(id)) toggle->Rename(nickname);
  }));
  WhileOpen(chat->MessageReceived.Subscribe([this] { _chatText->Refresh(); }));
}

void ChatPanel::Close(bool bySystemButton) {
  if (!IsOpen()) return;
  // Freed toggles have id 0, so the next Open() can fill them anew without making more.
  for (const auto& toggle : _playerToggles)
    if (toggle->IsUsed()) toggle->Disable();
  // Done after the toggles, since deselecting a player writes to the field too. This also drops a
  // draft that was addressed to nobody in particular.
  _inputField->SetSilently("");
  Panel::Close(bySystemButton);
}

// --- The list of players

ChatPlayerToggle* ChatPanel::FindToggle(int64_t id) const {
  const auto found = std::ranges::find_if(_playerToggles, [&](const auto& toggle) { return toggle->PlayerId == id; });
  return found == _playerToggles.end() ? nullptr : found->Get();
}

void ChatPanel::AddPlayerToggle(int64_t id, const SpectatorData& data) {
  // A player has one toggle at most; a second report of the same id changes nothing.
  if (FindToggle(id)) return;
  // Id 0 marks a free toggle, so this looks for one to reuse before another is made.
  ChatPlayerToggle* toggle = FindToggle(0);
  if (!toggle) {
    const auto source = Engine::Resources::Load<Engine::Template>("UI/ChatPlayerToggle");
    const auto made = Engine::Instantiate(*source, _players)->Add<ChatPlayerToggle>();
    WhileThere(made->PlayerSelected.Subscribe([this](int64_t player, bool isOn) { OnPlayerSelected(player, isOn); }));
    _playerToggles.push_back(made);
    toggle = made.Get();
  }
  // A reused toggle would otherwise keep the place of the player who left. The index lies past
  // those of all toggles, which puts the newcomer last.
  toggle->Object().SetSiblingIndex(int(_playerToggles.size()));
  toggle->Init(id, data);
}

void ChatPanel::OnPlayerSelected(int64_t id, bool isOn) {
  if (isOn) {
    _selectedPlayer = FindToggle(id);
  } else {
    // When the choice moves from one player to another, the first one's "off" may arrive after the
    // second one's "on". It must not clear the new choice, so only the toggle that is still chosen
    // counts.
    if (!_selectedPlayer || _selectedPlayer->PlayerId != id) return;
    _selectedPlayer = {};
  }
  // Replaces the whole line: whatever was typed for the former addressee is dropped.
  _inputField->SetText(LineBegin());
  if (IsOpen() && Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard) StartRoutine(TypeOn());
}

// --- The message that is written

std::string ChatPanel::LineBegin() const { return _selectedPlayer ? _selectedPlayer->Nickname() + ":" : ""; }

// With "Ann" chosen, "Ann:hi" gives "hi". "Ann" alone, its colon deleted, gives an empty message,
// and a text without her name at the start is returned whole. The choice itself does not depend on
// the text: the message still goes to her.
std::string ChatPanel::MessageIn(const std::string& text) const {
  if (!_selectedPlayer) return text;
  const std::string begin = LineBegin();
  if (text.starts_with(begin)) return text.substr(begin.size());
  return text == _selectedPlayer->Nickname() ? "" : text;
}

void ChatPanel::SendMessage() {
  ChatManager* chat = _container.Network()->ChatManager();
  const std::string text = MessageIn(_inputField->Text());
  const bool isSent = chat && (_selectedPlayer ? chat->SayTo(_selectedPlayer->PlayerId, text) : chat->Say(text));
  // After a failure the text stays in the field for another try. After success the name is put
  // back, so the next line goes to the same player.
  if (isSent) _inputField->SetText(LineBegin());
  // The exchange stands first so that it runs each time: the mark of OnEditEnded() holds for one
  // message, and a later press of the button by finger does not bring the field back.
  const bool goesOn =
      std::exchange(_endedByReturn, false) || Engine::Input::ActiveDevice() == Engine::InputDevice::Keyboard;
  if (IsOpen() && goesOn) _inputField->Focus();
}

// Return sends the message, since it presses the main button of the screen, and one goes on typing, also on a phone.
// Escape leaves the chat at once: with keys one always types here.
void ChatPanel::OnEditEnded() {
  _endedByReturn = Engine::Input::EnterPressed();
  if (IsOpen() && Engine::Input::WentKeyDown(Engine::Key::Escape)) UIManager::Instance().CloseIfActive(TYPE);
}

void ChatPanel::OnEmojiButtonPressed(const std::string& shortcut) {
  const std::string text = _inputField->Text() + " " + shortcut + " ";
  // Here the text already contains the shortcut and its two spaces, so it may reach the limit
  // exactly, unlike in the validator. A shortcut that does not fit is left out whole, not cut.
  if (Engine::CountLetters(MessageIn(text)) <= Engine::MOST_LETTERS_OF_LINE) _inputField->SetText(text);
}

void ChatPanel::ShowFaces(bool on) {
  _faces->SetActive(on);
  // A pad needs a marked control to start from, so the first emoji gets the mark.
  if (on && Engine::Input::ActiveDevice() == Engine::InputDevice::Pad && _faces->ChildCount() > 0)
    UIManager::Instance().MarkControl(_faces->ChildAt(0)->Find<Engine::Control>());
}

Engine::Routine ChatPanel::TypeOn() {
  co_await Engine::NextFrame();  // first the pressed control does what it is for
  _inputField->Focus();
}

}  // namespace Qel::Quarvo
