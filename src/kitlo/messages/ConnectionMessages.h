// Opening, keeping and closing a connection, chat, and the tunnel of peer-to-peer games through the relay.
#pragma once

#include <map>

#include "kitlo/Guid.h"
#include "kitlo/enums/AccountTypes.h"
#include "kitlo/enums/CloneId.h"
#include "kitlo/enums/MinigameTypes.h"
#include "kitlo/enums/WorldTypes.h"
#include "kitlo/messages/Message.h"

namespace Qel::KitloCore {

struct HelloMessage : MessageOf<HelloMessage> {
  static constexpr auto TYPE = MessageType::Hello;
  static constexpr uint8_t NO_ROOM = 1, ID_TAKEN = 2;  // ResponseCode; 0: the player is let in

  KitloCore::Provider Provider = KitloCore::Provider::None;
  KitloCore::CloneId CloneId = KitloCore::CloneId::Undefined;
  int64_t UserId = 0;
  int64_t WorldId = 0;  // -1 in peer-to-peer games
  Guid RoomId;
  uint8_t Gender = 0, Skin = 0;
  std::string NickName;
  KitloCore::MultiplayerType MultiplayerType = KitloCore::MultiplayerType::None;
  KitloCore::Team Team = KitloCore::Team::None;
  uint8_t SystemLanguage = 0;
  uint8_t Peer2PeerClientType = 0;  // 0: host, 1: guest
  uint8_t ResponseCode = 0;
};

struct SystemMessage : MessageOf<SystemMessage> {  // a text for the player
  static constexpr auto TYPE = MessageType::System;

  std::string Message;
};

struct ChatMessage : MessageOf<ChatMessage> {
  static constexpr auto TYPE = MessageType::Chat;

  int64_t UserId = 0, WorldId = 0;
  int64_t ReceiverId = 0;  // of a private line
  bool IsPrivate = false;
  std::string Message;
};

// Asks for the Hello of RequestId. Whoever reads their own id in UserId sends theirs again.
struct RequestHelloMessage : MessageOf<RequestHelloMessage> {
  static constexpr auto TYPE = MessageType::RequestHello;

  int64_t UserId = 0, RequestId = 0;
};

struct PingMessage : MessageOf<PingMessage> {
  static constexpr auto TYPE = MessageType::Ping;

  int64_t UserId = 0;
};

struct DisconnectMessage : MessageOf<DisconnectMessage> {
  static constexpr auto TYPE = MessageType::Disconnect;

  int64_t UserId = 0;  // who leaves
};

struct ChatRequestMessage : MessageOf<ChatRequestMessage> {  // asks for the history of a world
  static constexpr auto TYPE = MessageType::ChatRequest;

  int64_t UserId = 0, WorldId = 0;
};

struct ChatResponseMessage : MessageOf<ChatResponseMessage> {  // one line of the history
  static constexpr auto TYPE = MessageType::ChatResponse;

  int64_t UserId = 0, WorldId = 0;
  std::string NickName, Message;
};

struct Peer2PeerMessage : MessageOf<Peer2PeerMessage> {
  static constexpr auto TYPE = MessageType::Peer2Peer;

  int64_t UserId = 0;
  uint8_t Peer2PeerMessageType = 0;
  uint8_t Targets = 0;          // GlobalTargets
  uint8_t ReliabilityMode = 0;  // ReliabilityModes
  int64_t Receiver = 0;
  std::vector<uint8_t> RawMessage;
};

struct ServerShowMessages : MessageOf<ServerShowMessages> {  // counters of the server
  static constexpr auto TYPE = MessageType::ShowMessages;

  std::map<MessageType, int32_t> Messages;
  std::map<uint8_t, int32_t> Blocks;  // by the low byte of the ItemId
};

}  // namespace Qel::KitloCore
