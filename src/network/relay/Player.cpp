/*
 * Turns the bytes of one connection into calls on the rooms, and the rooms' messages back into
 * bytes. A Hello fixes the player's id and goes to the world manager, or to his room if he is a
 * member already. Until a room answers with CompleteSubscriptionToWorld, his other messages wait
 * in a bounded queue, which is then delivered in order. After StopPlayer he neither reads nor
 * sends.
 */
#include "network/relay/Player.h"

#include "core/DebugQel.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/enums/PeerTypes.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "network/relay/TcpConnectionActor.h"
#include "network/relay/TcpServerActor.h"
#include "network/relay/WorldManager.h"

namespace Qel::Quarvo::Relay {

using KitloCore::GlobalTargets;
using KitloCore::MessageType;

// Whether only one player hears a message of a guest: the one whom it names, or the host.
static bool IsForOne(std::span<const uint8_t> message) {
  if (MessageType(message[1]) != MessageType::Peer2Peer) return false;
  KitloCore::ByteReader in(message);
  in.Skip(KitloCore::Message::HEAD_SIZE);
  KitloCore::Peer2PeerMessage to;  // only the header fields: the payload is not copied
  in(to.UserId, to.Peer2PeerMessageType, to.Targets, to.ReliabilityMode, to.Receiver);
  // A named receiver counts before the targets, as in Room, which also looks at Receiver first.
  return to.Receiver != 0 || GlobalTargets(to.Targets) == GlobalTargets::OnlyServer;
}

// Needs the world manager, so ResolveDependency must have come before. The player starts without
// id or room; his Hello brings both.
void PlayerManager::OnMessage(const CreateNewClient& message, TcpServerActor& sender) {
  const auto player = std::make_shared<Player>(_relay, message.Connection, *_worldManager);
  sender.OnMessage(BindPlayerToConnection{player, message.Connection});
}

// --- Messages from the player's game

void Player::OnMessage(const NetworkByteMessage& message) {
  if (_stopped) return;
  try {
    if (message.Message.size() < 2)
      throw std::runtime_error("a message of " + std::to_string(message.Message.size()) + " bytes");
    const auto type = static_cast<MessageType>(message.Message[1]);
    // A Disconnect is not counted, so that a guest who has used up his budget can still leave. The
    // test is inside the try, so an exception while it reads the header drops just this message.
    if (type != MessageType::Disconnect && SaysTooMuch(message.Message)) return;
    switch (type) {
      case MessageType::Hello:  // the relay repeats it to all who join later
        if (message.Message.size() > size_t(_relay.Limits.FrameBeforeHello))
          throw std::runtime_error("a long greeting");
        return ProcessHello(KitloCore::HelloMessage().Deserialize(message.Message));
      case MessageType::Disconnect:
        return OnMessage(StopPlayer{});
      case MessageType::Peer2Peer:
        return TellToWorld(KitloCore::Peer2PeerMessage().Deserialize(message.Message));
      default:
        return;
    }
  } catch (const std::exception& failure) {  // this message is dropped; only the first few faults are logged
    constexpr int LOGGED = 8;
    if (_faults++ < LOGGED) Core::DebugQel::LogError(std::string(failure.what()) + " at Relay::Player");
  }
}

// Everything counts that a guest says in his room. If he greets again, all others hear that, too.
bool Player::SaysTooMuch(std::span<const uint8_t> message) {
  // The owner is not limited, and neither is a player without a room, whose messages TellToWorld
  // bounds instead.
  if (!_world || _world->IsOwnedBy(*this)) return false;
  // The fixed cost keeps many tiny messages from being nearly free: 10 bytes count as 266.
  if (!_said.Spend(_userId, message.size() + MESSAGE_COST)) return true;
  // These budgets belong to the address, so its connections share them. In a room of 5, a message
  // to one takes 1 from ToOne, any other takes 5 from Passed.
  return IsForOne(message) ? !_relay.ToOne.Spend(Address(), 1) : !_relay.Passed.Spend(Address(), _world->Members());
}

void Player::ProcessHello(const KitloCore::HelloMessage& message) {
  // The first Hello sets the id. A later one with another id is ignored as a whole, so that the
  // room's entries keep matching this player.
  if (std::exchange(_isKnown, true) && message.UserId != _userId) return;  // a player cannot change his id
  _userId = message.UserId;
  _worldId = message.WorldId;
  _serializerVersion = message.Version;
  // Only outside a room, so that a repeated greeting does not touch what TrustHost has allowed the
  // owner.
  if (const auto connection = _connection.lock(); connection && !_world)
    connection->AllowFrames(_relay.Limits.FrameBeforeRoom);
  const Hello hello{shared_from_this(), message};
  if (const auto world = _world;
      world && world->HasMember(shared_from_this()))  // unless another connection has taken his place
    world->OnMessage(hello);
  else
    _worldManager.OnMessage(hello, shared_from_this());
}

void Player::TellToWorld(KitloCore::Peer2PeerMessage message) {
  // The copy keeps the room alive during the call: a failing send can close this connection and so
  // reset _world.
  if (const auto world = _world) {
    world->OnMessage(Peer2Peer{message}, *this);
    return;
  }
  _deferredBytes += message.RawMessage.size();
  _defferedWorldMessages.push_back(std::move(message));
  // Checked after adding, so with the default limits the 257th waiting message closes the
  // connection, or the one that takes the sum above 1 MiB.
  if (_defferedWorldMessages.size() <= _relay.Limits.WaitingMessages && _deferredBytes <= _relay.Limits.WaitingBytes)
    return;
  if (const auto connection = _connection.lock()) connection->Close("talks without being in a room");
}

// --- Messages from the room to the player's game

void Player::OnMessage(const UpdateRoom& message) {
  if (!_stopped) _roomId = message.HelloMessage.RoomId;
}

void Player::OnMessage(const CompleteSubscriptionToWorld& message) {
  if (_stopped) return;
  _world = message.World;
  if (const auto connection = _connection.lock(); connection && _world->IsOwnedBy(*this)) connection->TrustHost();
  // The queue is emptied before delivery, because a send that fails can stop this player, which
  // clears the member. For the same reason the loop uses message.World instead of _world.
  const auto waiting = std::exchange(_defferedWorldMessages, {});
  for (const KitloCore::Peer2PeerMessage& each : waiting) message.World->OnMessage(Peer2Peer{each}, *this);
}

void Player::OnMessage(const StopPlayer&) {
  // Set before the world manager is told, so that a second call does nothing and messages that
  // come back while he leaves are not sent.
  if (std::exchange(_stopped, true)) return;
  _worldManager.OnMessage(StopPlayer{shared_from_this(), _userId, _worldId, _roomId});
  _world.reset();
  _defferedWorldMessages.clear();
}

void Player::OnMessage(const Hello& message) { Tell(message.Message, message.Guest); }
void Player::OnMessage(const Disconnect& message) { Tell(message.Message); }
void Player::OnMessage(const Peer2Peer& message) { Tell(message.Message, message.Guest); }

template <class Record>
void Player::Tell(const Record& record, const Player* guest) {
  // Written in the version that this receiver's own Hello named, so one record may be serialized
  // differently for each member. The temporary bytes live until Send returns, as
  // NetworkByteMessage's span requires.
  if (!_stopped) Send(record.Serialize(_serializerVersion), guest);
}

void Player::Send(std::span<const uint8_t> bytes, const Player* guest) {
  if (bytes.empty()) return;
  // The player holds his connection weakly; once it is gone, messages to him are dropped silently.
  if (const auto connection = _connection.lock()) connection->OnMessage(NetworkByteMessage{bytes, guest});
}

std::string Player::Address() const {
  const auto connection = _connection.lock();
  return connection ? connection->Address() : "";
}

bool Player::HasBeenSilentFor(std::chrono::milliseconds time) const {
  const auto connection = _connection.lock();
  return !connection || connection->HasBeenSilentFor(time);
}

}  // namespace Qel::Quarvo::Relay
