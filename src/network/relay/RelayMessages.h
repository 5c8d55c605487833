// Messages between the parts of a relay. Sending one means to call the receiver's OnMessage, under the relay's lock.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>

#include "kitlo/Guid.h"
#include "kitlo/messages/ConnectionMessages.h"

namespace Qel::KitloCore {
class ITcpSessionAsync;
}

namespace Qel::Quarvo::Relay {

class Player;
class PlayerManager;
class Room;
class TcpConnectionActor;
class TcpServerActor;
class WorldManager;

struct ResolveDependency {
  Relay::TcpServerActor& TcpServer;
  Relay::PlayerManager& PlayerManager;
  Relay::WorldManager& WorldManager;
};

// --- Listening

struct Bind {
  int Port;
};
struct TcpBound {
  std::optional<int> EndPoint;  // the port; none: it is taken
};
struct TcpServerError {
  std::string Exception;
};
struct ExceptionMessage {
  std::string Exception;
};
struct Rebind {};

// --- Links

struct RawConnect {
  std::shared_ptr<KitloCore::ITcpSessionAsync> Session;
};
struct TcpClientConnected {
  std::shared_ptr<TcpConnectionActor> Client;
};
struct CreateNewClient {
  std::shared_ptr<TcpConnectionActor> Connection;
};
struct BindPlayerToConnection {
  std::shared_ptr<Relay::Player> Player;
  std::shared_ptr<TcpConnectionActor> Connection;
};
struct NetworkByteMessage {  // a message of the network in either direction; valid during the call
  std::span<const uint8_t> Message;
  const Player* Guest = nullptr;  // who says it to the player; null: the owner of the room, or the relay
};

// --- Rooms

struct Hello {
  std::shared_ptr<Player> Subscriber;  // the player who wants to join; null: the message goes to a player
  KitloCore::HelloMessage Message;
  const Player* Guest = nullptr;  // a guest who repeats his greeting; null: a first greeting, or the owner's
};
struct Peer2Peer {
  const KitloCore::Peer2PeerMessage& Message;
  const Player* Guest = nullptr;  // the sender, unless he owns the room
};
struct Disconnect {
  KitloCore::DisconnectMessage Message;
};
struct UpdateRoom {
  const KitloCore::HelloMessage& HelloMessage;  // with the room's values
};
struct CompleteSubscriptionToWorld {
  std::shared_ptr<Room> World;
};
struct StopPlayer {  // the connection has ended; it sends this with empty members
  std::shared_ptr<Relay::Player> Player;
  int64_t UserId = 0, WorldId = 0;
  KitloCore::Guid RoomId;
};
struct Poison {};  // the world is closed

}  // namespace Qel::Quarvo::Relay
