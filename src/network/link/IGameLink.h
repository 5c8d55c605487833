// The connection from this game to the other players in its room, over a relay, or in memory for tests. The events and
// states that are sent over it are made by TesselNetwork. Main thread, unless a comment says otherwise.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/messages/ConnectionMessages.h"

namespace Qel::Quarvo {

// PreServer and PreClient: the relay has not let this player in yet, or the connection is lost.
QEL_ENUM(TesselNetworkAuthority, int32_t, PreServer = 0, PreClient = 1, Server = 2, Client = 3)

QEL_ENUM(LinkLoss, int32_t, Broken = 0, SentAway = 1, Silence = 2)  // SentAway: by the relay; Silence: of the host

class IGameLink {
 public:
  struct Room {
    int64_t UserId = 0;  // this player's, from CodePlayerId
    KitloCore::Guid RoomId;
    bool IsHost = false, IsRemote = false;  // IsRemote: over a relay on the internet
  };
  virtual ~IGameLink() = default;

  virtual void Start(const Room& room) = 0;
  virtual void Stop() = 0;                   // at once; no event follows
  virtual std::string Endpoint() const = 0;  // address to which the last Start connects
  virtual bool IsStarted() const = 0;        // from Start to Stop or Lost
  virtual bool IsConnected() const = 0;      // even if the relay has not let this player in yet
  virtual int64_t ConnectionId() const = 0;  // UserId of this player in the room; 0: not there yet
  virtual TesselNetworkAuthority Authority() const = 0;
  virtual int64_t HostId() const = 0;  // UserId of the player who decides about the world; 0: unknown

  // Sends a message; any thread. Messages keep their order. Receiver, or else Targets, decides who gets it. UserId is
  // filled in.
  virtual void Send(KitloCore::Peer2PeerMessage message) = 0;
  // Sets the function that returns the current states of this player's objects. It is called again and again, on a
  // thread of the connection.
  virtual void RepeatStates(std::function<std::vector<KitloCore::Peer2PeerMessage>()> states) = 0;

  Engine::Event<int64_t> Connected;                            // this player is in the room; with ConnectionId
  Engine::Event<const KitloCore::Peer2PeerMessage&> Received;  // in the order of arrival, also this player's own
  Engine::Event<int64_t> PlayerLeft;  // UserId of another player; also if he comes back at once
  Engine::Event<LinkLoss> Lost;       // the connection has ended, as after Stop
  // Another player in the room has the id of this one. Not raised for his own last connection, which the relay forgets
  // soon. The link goes on asking; a handler may start it with another id.
  Engine::Event<> IdTaken;
};

}  // namespace Qel::Quarvo
