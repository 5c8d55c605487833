// The player behind one connection: reads the messages that his game sends to the relay, and passes on those of others.
#pragma once

#include <vector>

#include "core/Budgets.h"
#include "network/relay/RelayContext.h"
#include "network/relay/RelayMessages.h"

namespace Qel::Quarvo::Relay {

class Player : public std::enable_shared_from_this<Player> {
 public:
  Player(RelayContext& relay, const std::shared_ptr<TcpConnectionActor>& connection, WorldManager& worldManager)
      : _relay(relay), _connection(connection), _worldManager(worldManager) {}

  void OnMessage(const NetworkByteMessage& message);  // from his game
  void OnMessage(const StopPlayer&);                  // his connection has ended
  void OnMessage(const UpdateRoom& message);
  void OnMessage(const CompleteSubscriptionToWorld& message);
  void OnMessage(const Hello& message);  // the next three are sent to his game
  void OnMessage(const Disconnect& message);
  void OnMessage(const Peer2Peer& message);

  int64_t UserId() const { return _userId; }
  std::string Address() const;                                  // empty: the connection has ended
  bool HasBeenSilentFor(std::chrono::milliseconds time) const;  // true also if the connection has ended

 private:
  bool SaysTooMuch(std::span<const uint8_t> message);
  void ProcessHello(const KitloCore::HelloMessage& message);
  void TellToWorld(KitloCore::Peer2PeerMessage message);
  template <class Record>
  void Tell(const Record& record, const Player* guest = nullptr);
  void Send(std::span<const uint8_t> bytes, const Player* guest);

  RelayContext& _relay;
  const std::weak_ptr<TcpConnectionActor> _connection;
  WorldManager& _worldManager;
  std::shared_ptr<Room> _world;  // null: he is in no room
  bool _isKnown = false;         // he has sent a Hello
  int64_t _userId = 0, _worldId = 0;
  KitloCore::Guid _roomId;
  bool _stopped = false;
  uint8_t _serializerVersion = 0;
  std::vector<KitloCore::Peer2PeerMessage> _defferedWorldMessages;  // that he sent before he was in a room
  size_t _deferredBytes = 0;
  Core::Budgets _said{_relay.Limits.SaidInASecond, 1, Core::Budgets::MachineClock};  // limits his bytes in a second
  int _faults = 0;
};

class PlayerManager {
 public:
  explicit PlayerManager(RelayContext& relay) : _relay(relay) {}
  void OnMessage(const ResolveDependency& message) { _worldManager = &message.WorldManager; }
  void OnMessage(const CreateNewClient& message, TcpServerActor& sender);

 private:
  RelayContext& _relay;
  WorldManager* _worldManager = nullptr;
};

}  // namespace Qel::Quarvo::Relay
