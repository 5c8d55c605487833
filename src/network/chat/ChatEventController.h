// Sends and receives the chat of a shared game. A private line is shown to its receiver only. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class ChatManager;
class Peer2PeerManager;

class ChatEventController final : public ILumvexMessageListener<ChatMessageEvent> {
 public:
  ChatEventController(Peer2PeerManager& manager, ChatManager& chat);
  ~ChatEventController() override;
  ChatEventController(const ChatEventController&) = delete;

  void Send(const std::string& message, ChatMessageType type, const std::string& recipient);  // no recipient: everybody

 private:
  void OnEvent(ChatMessageEvent& evnt) override;
  void ShowPlayerMessage(const ChatMessageEvent& evnt, bool isPrivate);
  void ShowSystemMessage(const ChatMessageEvent& evnt);

  Peer2PeerManager& _manager;
  ChatManager& _chat;
  Engine::Subscription _said;
};

}  // namespace Qel::Quarvo
