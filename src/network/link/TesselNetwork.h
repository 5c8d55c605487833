// The network side of a shared game: sends and receives events, and keeps a body for each player.
//
//   TesselNetwork network(link, frames);
//   network.PlayerTemplate = ...;                          // an object with a NetworkPlayer
//   network.RegisterEventListener<SyncTimeEvent>(this);
//   network.StartClient(userId, roomId, false);
//
// Players can only speak for themselves: a state or token must belong to the sender's own body, and IsWorldOwner is
// only accepted from the host. Main thread, except SendEventMessage.
//
// What a guest moves between a chest and his backpack takes two messages: an operation on the contents of a block, and
// his state. They arrive whole: his states wait from the operation until SendStates, and the host takes over both in
// one call.
#pragma once

#include <deque>
#include <map>
#include <mutex>

#include "core/signals/Subscriptions.h"
#include "engine/scene/Template.h"
#include "network/link/GlobalEventListener.h"
#include "network/link/IGameLink.h"
#include "network/link/NetworkObject.h"
#include "network/link/TesselNetworkObject.h"
#include "network/wire/LumvexListeners.h"

namespace Qel::Quarvo {

class TesselNetwork final : public LumvexListeners, public IEventSender {
 public:
  TesselNetwork(IGameLink& link, Engine::FrameLoop& frames);
  ~TesselNetwork() override;

  // `userId`: the id of a player, as CodePlayerId takes it. Throws std::invalid_argument for another text.
  void StartServer(const std::string& userId, const Guid& roomId, bool remote);
  void StartClient(const std::string& userId, const Guid& roomId, bool remote);
  void Shutdown();            // sends the last states; the bodies are detached in the next frame
  void RestartLocalServer();  // starts the host's own relay anew; its guests lose their connection and may come again

  bool IsRunning() const { return _link.IsStarted(); }
  bool IsConnected() const { return _link.IsConnected(); }
  TesselNetworkAuthority Authority() const { return _link.Authority(); }
  bool HasToBeServer() const;
  bool HasToBeClient() const { return !HasToBeServer(); }  // also without a shared game
  int64_t ConnectionId() const { return _link.ConnectionId(); }
  int64_t HostId() const { return _link.HostId(); }

  void RegisterGlobalEventListener(Quarvo::GlobalEventListener* listener) { _globalEventListener = listener; }
  Quarvo::GlobalEventListener* GlobalEventListener() const { return _globalEventListener; }
  Engine::Event<int64_t> PlayerLeft;  // another player, whose body is detached already
  Engine::Event<LinkLoss> Lost;       // all bodies are detached in the next frame
  // For the host: an operation of a guest who has left before his state came. It was not done here, but other guests
  // have heard of it.
  Engine::Event<const UpdateTileEntityEvent&> OperationDropped;

  void SendEventMessage(GlobalTargets targets, ReliabilityModes reliabilityMode, int64_t receiver,
                        std::vector<uint8_t> payload) override;

  // --- Bodies of players

  Engine::TemplatePtr PlayerTemplate;  // for bodies of other players

  // Makes a body. This player's is attached at once, another one's with its first state. Null if the id is known
  // already.
  Engine::Ref<NetworkPlayer> Instantiate(const Engine::Template& source, PlayerInitialSetting settings,
                                         Engine::Vec3 position, const Engine::Quat& rotation, const Guid& networkId,
                                         bool isOwner);
  void DeserializePlayer(const Guid& networkId, std::span<const uint8_t> rawData);  // does nothing for an unknown id
  void SendStates();  // of this player's bodies, behind all events so far; the link repeats them by itself, but later
  void HoldStates();  // until SendStates, so that nobody gets half of what changes together
  bool HoldsStates();
  void DetachAll();  // at once, also those that wait for the next frame
  Engine::Ref<NetworkPlayer> FindPlayer(const Guid& networkId) const;
  size_t PlayersCount() const { return _players.size(); }

 private:
  enum class Kind : uint8_t { Event = 0, State = 1, CreateData = 2, CreateRequest = 3 };

  struct Body {
    Engine::Ref<NetworkPlayer> Object;  // null after it was detached; its id stays known
    int64_t UserId = 0;                 // the player to whom the body belongs
  };
  struct OwnBody {  // a body of this player, for the sending thread
    Guid NetworkId;
    std::vector<uint8_t> Token;
    std::weak_ptr<PlayerState> State;
    bool IsAskedFor = false;
    double Answered = -1;  // s, when its whole state was last sent
  };

  struct KeptEvents {  // messages of a guest that wait for his next state, after he moved items in a container
    std::vector<KitloCore::Peer2PeerMessage> Messages;
    size_t Bytes = 0;
  };

  void Start(const std::string& userId, const Guid& roomId, bool isHost, bool remote);
  void Connect();
  void OnConnected(int64_t connectionId);
  void OnReceived(const KitloCore::Peer2PeerMessage& message);
  void OnEvent(const KitloCore::Peer2PeerMessage& message);
  bool HasBody(int64_t userId) const;
  void TakeOverKept(int64_t userId, bool hasState);
  void OnPlayerLeft(int64_t userId);
  void OnLost(LinkLoss loss);
  void OnState(int64_t userId, const std::vector<uint8_t>& data);
  void OnCreateData(int64_t userId, const std::vector<uint8_t>& data);
  void OnCreateRequest(const std::vector<uint8_t>& data);
  std::vector<KitloCore::Peer2PeerMessage> States(bool isRepeated);  // any thread
  void DetachLater();
  void DetachNext();
  static void Detach(Body& body);

  IGameLink& _link;
  TesselNetworkObject _object;
  Quarvo::GlobalEventListener* _globalEventListener = nullptr;
  int64_t _userId = 0;
  IGameLink::Room _room;
  bool _isConnecting = false;  // not in the room yet
  std::map<Guid, Body> _players;
  std::deque<Body> _leaving;  // bodies of an ended game, until the next frame
  double _askTimeout = 0;
  std::map<int64_t, KeptEvents> _kept;  // by guest
  LogLimit _keptLog;

  std::mutex _lock;  // guards _own and _holdsStates
  std::vector<OwnBody> _own;
  bool _holdsStates = false;

  Core::Subscriptions _subscriptions;
};

}  // namespace Qel::Quarvo
