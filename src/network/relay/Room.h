// The players of one world: tells them of each other, passes on their messages, and tells who has left.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "kitlo/enums/WorldTypes.h"
#include "network/relay/RelayContext.h"
#include "network/relay/RelayMessages.h"

namespace Qel::Quarvo::Relay {

struct SubscriberData {
  std::shared_ptr<Player> Subscriber;    // the player behind the member's present connection
  KitloCore::HelloMessage HelloMessage;  // his greeting
};

class SubscribersRepository {
 public:
  // Returns the player of the user's last connection; null if the user is new.
  std::shared_ptr<Player> AddOrUpdate(int64_t id, const std::shared_ptr<Player>& subscriber,
                                      const KitloCore::HelloMessage& helloMessage);
  bool Remove(int64_t id, const std::shared_ptr<Player>& subscriber);  // false: another connection has taken its place
  const SubscriberData* GetSubscriber(int64_t id) const;
  std::vector<SubscriberData> GetAllSubscribers() const;  // a copy, because members may leave during a loop
  bool IsActive(const std::shared_ptr<Player>& subscriber) const { return _activeActors.contains(subscriber); }

 private:
  std::unordered_map<int64_t, SubscriberData> _subscribers;
  std::unordered_set<std::shared_ptr<Player>> _activeActors;
};

struct PlayerState {
  int64_t UserId;
  bool Active = true;
};

class Room : public std::enable_shared_from_this<Room> {
 public:
  Room(RelayContext& relay, Relay::WorldManager& worldManager, KitloCore::MultiplayerType type, int64_t worldId,
       const KitloCore::Guid& roomId, std::shared_ptr<Player> owner);
  virtual ~Room() = default;

  Relay::WorldManager& WorldManager;
  const KitloCore::MultiplayerType MultiplayerType;
  const int64_t WorldId;
  const KitloCore::Guid RoomId;

  void OnMessage(const Hello& message);  // the player joins
  void OnMessage(const StopPlayer& message);
  void OnMessage(const Peer2Peer& received, Player& sender);
  void OnMessage(const Poison&) { _stopped = true; }

  // Whether a user may join. A member may only come again after his old connection has fallen silent: nobody proves who
  // he is, a stranger in the host's place could change the world, and games whose folders are copies have one id.
  bool MayJoin(int64_t userId) const;
  bool HasMember(const std::shared_ptr<Player>& player) const { return _subscribers.IsActive(player); }
  size_t Members() const { return _players.size(); }
  bool IsOwnedBy(const Player& player) const { return _owner.get() == &player; }
  bool TryGetPlayerData(int64_t userId, PlayerState& state) const;

  void SendToAllSubscribers(const Hello& message);
  void SendToAllSubscribers(const Disconnect& message);
  void SendToAllSubscribers(const Peer2Peer& message);
  void SendToSingleUser(const Peer2Peer& message, int64_t userId);
  void SendToTargets(const Peer2Peer& message, const Player* exclude);
  void Close();  // tells all members that their connections end

 protected:
  virtual void AddPlayerToWorld(KitloCore::HelloMessage message, const std::shared_ptr<Player>& subscriber);

 private:
  void RetrieveHelloAboutMe(const KitloCore::HelloMessage& message, const Player* guest);
  void RetrieveHelloAboutOther(const KitloCore::HelloMessage& message, Player& subscriber);

  RelayContext& _relay;
  SubscribersRepository _subscribers;
  std::unordered_map<int64_t, PlayerState> _players;
  const std::shared_ptr<Player> _owner;  // the player who opened the room
  bool _stopped = false;
};

}  // namespace Qel::Quarvo::Relay
