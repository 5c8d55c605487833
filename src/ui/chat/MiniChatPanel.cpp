#include "ui/chat/MiniChatPanel.h"

#include <stdexcept>

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/Mouse.h"
#include "engine/ui/Label.h"
#include "network/chat/ChatManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"
#include "ui/chat/Chat.h"
#include "ui/chat/ChatLines.h"
#include "ui/chat/ResizeChatButton.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/HudButtons.h"

namespace Qel::Quarvo {

void MiniChatPanel::OnCreate() {
  Engine::ObjectRef lines, handle;
  Bind("Box", _box);
  Bind("Lines", lines);
  Bind("Handle", handle);
  _chatText = lines->Add<ChatLines>(*_container.Network(), ChatLines::Extent::WhatFits);
  _resizeChatButton = handle->Add<Quarvo::ResizeChatButton>();
  for (const char* part : {"Ground", "Sign"}) OnClick(part, [this] { OpenChat(_container); });
  WhileThere(_chatText->Changed.Subscribe([this] { OnLines(); }));
  WhileThere(_container.Network()->ChatChanged.Subscribe([this] { _newest = 0; }));
}

void MiniChatPanel::Open(PanelParams options) {
  const auto chat = As<MiniChatPanelOptions>(options);
  if (!chat) throw std::invalid_argument("The small chat needs its place");
  Panel::Open(std::move(options));
  _box->SetAnchoredPosition(chat->Offset);
  _resizeChatButton->SetPlayer(chat->Player);
  _resizeChatButton->CheckBanner();
  _chatText->Refresh();
  if (ChatManager* manager = _container.Network()->ChatManager())
    WhileOpen(manager->MessageReceived.Subscribe([this] { _chatText->Refresh(); }));
  StartRoutine(Watch());
}

// Old lines are laid out anew whenever a screen closes. Only a new one brings the ground back.
void MiniChatPanel::OnLines() {
  if (_chatText->Newest() > _newest) {
    _newest = _chatText->Newest();
    _newestSince = Engine::Time::Now();
  }
  ShowGround();
}

// Shows the dark ground behind the lines while the newest is new, or a finger or a free pointer could press it.
void MiniChatPanel::ShowGround() {
  constexpr double TIME = 15;  // s
  const bool isNew = Engine::Time::Now() - _newestSince < TIME;
  SetShown("Ground", _chatText->Count() > 0 && (isNew || !Engine::Mouse::IsCaptured()));
}

// Shows the handle for resizing while a finger or a free pointer can take it, and the key that opens the chat.
Engine::Routine MiniChatPanel::Watch() {
  for (;; co_await Engine::NextFrame()) {
    ShowGround();
    const Engine::InputDevice device = Engine::Input::ActiveDevice();
    const bool isTouched = device == Engine::InputDevice::Touch;
    SetShown("Handle", _chatText->Count() > 0 &&
                           (isTouched || (device == Engine::InputDevice::Keyboard && !Engine::Mouse::IsCaptured())));
    const std::string key = KeyFor("Chat");
    SetShown("Key", !key.empty() && _container.GameSettings()->ChatStatus());
    if (!key.empty()) SetText("Key/Text", key);
  }
}

}  // namespace Qel::Quarvo
