// The players of one world: introduces them to each other, passes on what they say, and tells who leaves.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "kitlo/enums/WorldTypes.h"
#include "network/relay/RelayContext.h"
#include "network/relay/RelayMessages.h"

namespace Qel::Quarvo::Relay {

struct SubscriberData {
  std::shared_ptr<Player> Subscriber;    // the member's present link
  KitloCore::HelloMessage HelloMessage;  // with which it came
};

class SubscribersRepository {
 public:
  // The link that the user had before; none if he is new.
  std::shared_ptr<Player> AddOrUpdate(int64_t id, const std::shared_ptr<Player>& subscriber,
                                      const KitloCore::HelloMessage& helloMessage);
  bool Remove(int64_t id, const std::shared_ptr<Player>& subscriber);  // false for a link that has been replaced
  const SubscriberData* GetSubscriber(int64_t id) const;
  std::vector<SubscriberData> GetAllSubscribers() const;  // a copy, because members may leave while one tells them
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

  void OnMessage(const Hello& message);  // its subscriber comes in
  void OnMessage(const StopPlayer& message);
  void OnMessage(const Peer2Peer& message, Player& sender);
  void OnMessage(const Poison&) { _stopped = true; }

  // A user who is a member already comes in through a second link only from the same address, or when the first has
  // fallen silent: nobody proves who he is, and whoever took the host's place would rule the world.
  bool MayJoin(int64_t userId, const Player& subscriber) const;
  bool HasMember(const std::shared_ptr<Player>& player) const { return _subscribers.IsActive(player); }
  bool TryGetPlayerData(int64_t userId, PlayerState& state) const;

  void SendToAllSubscribers(const Hello& message);
  void SendToAllSubscribers(const Disconnect& message);
  void SendToAllSubscribers(const Peer2Peer& message);
  void SendToSingleUser(const Peer2Peer& message, int64_t userId);
  void SendToTargets(const Peer2Peer& message, const Player* exclude);
  void Close();  // tells every member that his link ends

 protected:
  virtual void AddPlayerToWorld(KitloCore::HelloMessage message, const std::shared_ptr<Player>& subscriber);

 private:
  void RetrieveHelloAboutMe(const KitloCore::HelloMessage& message);
  void RetrieveHelloAboutOther(const KitloCore::HelloMessage& message, Player& subscriber);

  RelayContext& _relay;
  SubscribersRepository _subscribers;
  std::unordered_map<int64_t, PlayerState> _players;
  const std::shared_ptr<Player> _owner;  // whose Hello made the room
  bool _stopped = false;
};

}  // namespace Qel::Quarvo::Relay
