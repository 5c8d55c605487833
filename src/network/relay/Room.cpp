/*
 * Keeps the members of one world and carries messages between them. The repository maps each user
 * id to the player of his present connection, so a user who comes back replaces his old connection
 * instead of appearing twice. Joining registers the player, releases the messages he had waiting,
 * and then exchanges greetings between him and the others. Messages from a player are checked
 * against his id and sent on by receiver or target. A send may make a member leave at once, so
 * loops run over copies.
 */
#include "network/relay/Room.h"

#include "core/DebugQel.h"
#include "kitlo/enums/PeerTypes.h"
#include "network/relay/Player.h"

namespace Qel::Quarvo::Relay {

using KitloCore::GlobalTargets;

// --- SubscribersRepository

std::shared_ptr<Player> SubscribersRepository::AddOrUpdate(int64_t id, const std::shared_ptr<Player>& subscriber,
                                                           const KitloCore::HelloMessage& helloMessage) {
  // Creates an empty entry for a new id; `previous` is then null, and erasing null from the set
  // does nothing.
  SubscriberData& entry = _subscribers[id];
  std::shared_ptr<Player> previous = std::move(entry.Subscriber);
  _activeActors.erase(previous);
  entry = {subscriber, helloMessage};
  _activeActors.insert(subscriber);
  return previous;
}

bool SubscribersRepository::Remove(int64_t id, const std::shared_ptr<Player>& subscriber) {
  // A replaced player is no longer in _activeActors, so the late StopPlayer of his old connection
  // gives false and leaves the new one in place. With a null subscriber, the id alone decides.
  if (subscriber && _activeActors.erase(subscriber) == 0) return false;
  _subscribers.erase(id);
  return true;
}

// The pointer leads into the map and is dangling once the member is removed, so it must not be
// used after a send.
const SubscriberData* SubscribersRepository::GetSubscriber(int64_t id) const {
  const auto found = _subscribers.find(id);
  return found == _subscribers.end() ? nullptr : &found->second;
}

std::vector<SubscriberData> SubscribersRepository::GetAllSubscribers() const {
  std::vector<SubscriberData> all;
  all.reserve(_subscribers.size());
  for (const auto& [id, data] : _subscribers) all.push_back(data);
  return all;
}

// --- Players join and leave

Room::Room(RelayContext& relay, Relay::WorldManager& worldManager, KitloCore::MultiplayerType type, int64_t worldId,
           const KitloCore::Guid& roomId, std::shared_ptr<Player> owner)
    : WorldManager(worldManager),
      MultiplayerType(type),
      WorldId(worldId),
      RoomId(roomId),
      _relay(relay),
      _owner(std::move(owner)) {}

bool Room::MayJoin(int64_t userId) const {
  const SubscriberData* member = _subscribers.GetSubscriber(userId);
  // A new id may always join. For a known one, an ended connection also counts as silent, so he
  // need not wait for TakeOverTime then.
  return !member || member->Subscriber->HasBeenSilentFor(_relay.Limits.TakeOverTime);
}

void Room::OnMessage(const Hello& message) {
  if (!_stopped) AddPlayerToWorld(message.Message, message.Subscriber);
}

void Room::AddPlayerToWorld(KitloCore::HelloMessage message, const std::shared_ptr<Player>& subscriber) {
  message.RoomId = RoomId;
  message.Peer2PeerClientType = subscriber == _owner ? 0 : 1;  // 0: the host, whom guests trust about the world
  // Comes first, so that if he stops during the steps below, his StopPlayer already names this
  // room.
  subscriber->OnMessage(UpdateRoom{message});
  const auto previous = _subscribers.AddOrUpdate(message.UserId, subscriber, message);
  // Follows the registration, because it delivers his waiting messages at once, and those for
  // everyone should reach him, too.
  subscriber->OnMessage(CompleteSubscriptionToWorld{shared_from_this()});
  // The old connection is told only after it has been replaced, so that its end cannot remove the
  // new member.
  if (previous && previous != subscriber) previous->OnMessage(Disconnect{{.UserId = message.UserId}});
  // Keeps the state of a user who is already known.
  _players.try_emplace(message.UserId, PlayerState{message.UserId});
  // A guest is named only if the same connection greets again. A first greeting, a takeover and
  // the owner's greetings pass null.
  RetrieveHelloAboutMe(message, previous == subscriber && !IsOwnedBy(*subscriber) ? subscriber.get() : nullptr);
  RetrieveHelloAboutOther(message, *subscriber);
}

bool Room::TryGetPlayerData(int64_t userId, PlayerState& state) const {
  const auto found = _players.find(userId);
  if (found == _players.end()) return false;
  state = found->second;
  return true;
}

void Room::RetrieveHelloAboutMe(const KitloCore::HelloMessage& message, const Player* guest) {
  // He is a member by now and gets his own greeting back as well, with the room's id and his
  // client type filled in.
  if (PlayerState state; TryGetPlayerData(message.UserId, state) && state.Active)
    SendToAllSubscribers(Hello{nullptr, message, guest});
}

// The other half of the exchange: if user 3 joins users 1 and 2, he hears the greetings of 1 and 2
// here, while they have heard his above.
void Room::RetrieveHelloAboutOther(const KitloCore::HelloMessage& message, Player& subscriber) {
  for (const SubscriberData& other : _subscribers.GetAllSubscribers())
    if (PlayerState state; other.HelloMessage.UserId != message.UserId &&
                           TryGetPlayerData(other.HelloMessage.UserId, state) && state.Active)
      subscriber.OnMessage(Hello{nullptr, other.HelloMessage});
}

void Room::OnMessage(const StopPlayer& message) {
  // Both maps must lose the user together, since Members() counts _players while messages go to
  // _subscribers.
  if (_stopped || !_subscribers.Remove(message.UserId, message.Player)) return;
  _players.erase(message.UserId);
  SendToAllSubscribers(Disconnect{{.UserId = message.UserId}});
}

void Room::Close() {
  // Each member gets a Disconnect with his own id, not those of the others. Nobody is removed
  // here.
  for (const SubscriberData& member : _subscribers.GetAllSubscribers())
    member.Subscriber->OnMessage(Disconnect{{.UserId = member.HelloMessage.UserId}});
}

// --- Passing on messages

void Room::OnMessage(const Peer2Peer& received, Player& sender) {
  // Player passes no guest, so the sender is filled in here; receivers thus know whether the owner
  // or a guest speaks.
  const Peer2Peer message{received.Message, IsOwnedBy(sender) ? nullptr : &sender};
  // A message must carry the id from its sender's Hello; with any other it is dropped without a
  // log entry.
  if (_stopped || message.Message.UserId != sender.UserId()) return;
  if (message.Message.Receiver != 0) return SendToSingleUser(message, message.Message.Receiver);
  switch (static_cast<GlobalTargets>(message.Message.Targets)) {
    case GlobalTargets::Everyone:
      return SendToTargets(message, nullptr);
    case GlobalTargets::OnlyServer:
      return _owner->OnMessage(message);
    case GlobalTargets::AllClients:
      // Leaves out only the owner, so a guest who sends this hears it himself; Others leaves out
      // the sender instead.
      return SendToTargets(message, _owner.get());
    case GlobalTargets::Others:
      return SendToTargets(message, &sender);
  }
  Core::DebugQel::LogWarning("Unknown targets " + std::to_string(message.Message.Targets) + " at Relay::Room");
}

void Room::SendToSingleUser(const Peer2Peer& message, int64_t userId) {
  if (const SubscriberData* member = _subscribers.GetSubscriber(userId))
    return std::shared_ptr(member->Subscriber)->OnMessage(message);
  Core::DebugQel::LogWarning("A message to " + std::to_string(userId) + ", who has left, at Relay::Room");
}

// Compares players, not user ids; null excludes nobody.
void Room::SendToTargets(const Peer2Peer& message, const Player* exclude) {
  for (const SubscriberData& member : _subscribers.GetAllSubscribers())
    if (member.Subscriber.get() != exclude) member.Subscriber->OnMessage(message);
}

void Room::SendToAllSubscribers(const Hello& message) {
  for (const SubscriberData& member : _subscribers.GetAllSubscribers()) member.Subscriber->OnMessage(message);
}
void Room::SendToAllSubscribers(const Disconnect& message) {
  for (const SubscriberData& member : _subscribers.GetAllSubscribers()) member.Subscriber->OnMessage(message);
}
void Room::SendToAllSubscribers(const Peer2Peer& message) { SendToTargets(message, nullptr); }

}  // namespace Qel::Quarvo::Relay
