/*
 * Carries lines between the ChatManager and the network of a shared game. What the chat raises
 * through ToFriends goes to Send, which makes a network event of it. OnEvent checks who an
 * arriving event is for and who sent it, then passes it by type to one of the two show methods,
 * which hand it to the ChatManager.
 */
#include "network/chat/ChatEventController.h"

#include "helpers/game/PlayerCodes.h"
#include "network/chat/ChatManager.h"
#include "network/players/DummyPlayerController.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"

namespace Qel::Quarvo {

ChatEventController::ChatEventController(Peer2PeerManager& manager, ChatManager& chat)
    : _manager(manager), _chat(chat) {
  manager.Network().RegisterEventListener<ChatMessageEvent>(this);
  _said = chat.ToFriends.Subscribe([this](const std::string& text, bool isOfHost, const std::string& receiver) {
    Send(text, isOfHost ? ChatMessageType::System : ChatMessageType::Player, receiver);
  });
}

// Takes the listener back, so that the network keeps no pointer to a destroyed object. The manager
// must therefore outlive this controller.
ChatEventController::~ChatEventController() { _manager.Network().RegisterEventListener<ChatMessageEvent>(nullptr); }

// Sends a line in order and without loss, because a conversation with gaps makes no sense.
void ChatEventController::Send(const std::string& message, ChatMessageType type, const std::string& recipient) {
  if (!_manager.Network().IsConnected()) return;
  const bool isPrivate = !recipient.empty();
  auto evnt = ChatMessageEvent::Create(GlobalTargets::Everyone, ReliabilityModes::ReliableOrdered);
  evnt.Message = message;
  evnt.MessageType = type;
  evnt.Sender = _manager.UserId();
  evnt.Recipient = recipient;
  if (isPrivate) evnt.Receiver = CodePlayerId(recipient).value_or(0);
  if (isPrivate && evnt.Receiver == 0) return;
  if (!isPrivate || recipient != evnt.Sender) evnt.Send(_manager.Network());
  // OnEvent drops lines addressed to somebody else, so the sender's own copy is shown here. For a
  // line to oneself, which is not sent, it is the only one.
  if (isPrivate) _chat.HandleMessage(CodePlayerId(evnt.Sender).value_or(0), evnt.Receiver, true, message);
}

// Refuses lines whose sender is not the one that they name, and system messages that do not come from the host.
void ChatEventController::OnEvent(ChatMessageEvent& evnt) {
  const bool isPrivate = evnt.Recipient == _manager.UserId();
  // An id without a code gives an empty optional, which equals no number, so such a sender is
  // refused too.
  if ((!evnt.Recipient.empty() && !isPrivate) || CodePlayerId(evnt.Sender) != evnt.RaisedBy) return;
  if (evnt.MessageType == ChatMessageType::Player) ShowPlayerMessage(evnt, isPrivate);
  if (evnt.MessageType == ChatMessageType::System) ShowSystemMessage(evnt);
}

void ChatEventController::ShowSystemMessage(const ChatMessageEvent& evnt) {
  // Lines of the host do not count against MayTalk.
  if (evnt.RaisedBy == _manager.Network().HostId()) _chat.HandleMessage(evnt.Message);
}

void ChatEventController::ShowPlayerMessage(const ChatMessageEvent& evnt, bool isPrivate) {
  // Each call uses up one line of the sender's allowance, so it is made once per line.
  if (!_chat.MayTalk(evnt.RaisedBy)) return;
  _chat.HandleMessage(evnt.RaisedBy, CodePlayerId(evnt.Recipient).value_or(0), isPrivate, evnt.Message);
  INetworkPlayer* sender = _manager.Container().Network()->PlayerManager().GetPlayer(evnt.Sender);
  // The cast gives null both for an id that is not listed and for a player of another class;
  // neither shows the line over a head.
  if (auto* elsewhere = dynamic_cast<DummyPlayerController*>(sender)) elsewhere->ShowMessage(evnt.Message);
}

}  // namespace Qel::Quarvo
