// The line from this game to the others in its room, whatever carries it: a relay, or memory in tests. What is said
// over it, events and the states of players, is made above it. Main thread, except where a line says otherwise.
#pragma once

#include <functional>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/messages/ConnectionMessages.h"

namespace Qel::Quarvo {

// "Pre": before the relay has let this player in, and when the line is lost.
QEL_ENUM(TesselNetworkAuthority, int32_t, PreServer = 0, PreClient = 1, Server = 2, Client = 3)

QEL_ENUM(LinkLoss, int32_t, Broken = 0, SentAway = 1, Silence = 2)  // by the relay; no word from the host

class IGameLink {
 public:
  struct Room {
    int64_t UserId = 0;  // this player, as CodePlayerId gives him
    KitloCore::Guid RoomId;
    bool IsHost = false, IsRemote = false;  // IsRemote: over a relay on the internet
  };
  virtual ~IGameLink() = default;

  virtual void Start(const Room& room) = 0;
  virtual void Stop() = 0;                   // at once; nothing is raised after it
  virtual bool IsStarted() const = 0;        // since Start, until Stop or Lost
  virtual bool IsConnected() const = 0;      // there is a line, even if the relay has not let this player in yet
  virtual int64_t ConnectionId() const = 0;  // this player's UserId, once he is in the room; else 0
  virtual TesselNetworkAuthority Authority() const = 0;
  virtual int64_t HostId()
      const = 0;  // UserId of the one whose room it is: his word about the world counts; 0: unknown

  // Any thread; in this order. Who gets it follows from Receiver, or else from Targets. The link fills in UserId.
  virtual void Send(KitloCore::Peer2PeerMessage message) = 0;
  // Gives what is said again each time that a state is due. Called on a thread of the link's own.
  virtual void RepeatStates(std::function<std::vector<KitloCore::Peer2PeerMessage>()> states) = 0;

  Engine::Event<int64_t> Connected;                            // to the room, with the ConnectionId
  Engine::Event<const KitloCore::Peer2PeerMessage&> Received;  // in the order of arrival; one's own, too
  Engine::Event<int64_t> PlayerLeft;  // UserId of another one; also when he comes back before he was missed
  Engine::Event<LinkLoss> Lost;       // the end of this game, as after Stop
};

}  // namespace Qel::Quarvo
