// A player of a shared world who exists only on the wire: he greets, walks in circles, says things and notes what he
// hears. Tests, benchmarks and scenes use him in tens. The bytes are spelled out here once more, so that a fault in
// those of the game shows.
//
//   MadePlayer host({.Port = relay.Port(), .UserId = 1, .RoomId = room, .IsHost = true});
//   while (!host.IsInRoom()) host.Update();   // sends and takes what is due; never waits
//   host.Say("hello");
//   host.TakeHeard();                         // "1 is here, the host", "1 says hello"
//
// One thread at a time.
#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <set>
#include <string>
#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/enums/PeerTypes.h"
#include "kitlo/messages/ConnectionMessages.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "kitlo/net/Socket.h"

namespace Qel::Tools {

class MadePlayer {
 public:
  using Clock = std::chrono::steady_clock;
  using Bytes = std::vector<uint8_t>;

  struct Options {
    std::string Host = "127.0.0.1";
    int Port = 7755;
    std::string From;  // an address of this machine, such as 127.0.0.2; empty: any that leads there
    int64_t UserId = 1;
    KitloCore::Guid RoomId;  // Empty: the only one that the relay has
    bool IsHost = false;
    std::string PlayerId = "MADE", Name = "Made player";  // as the game writes them; the first stands for UserId
    int Skin = 0;
    bool IsWalking = true;  // tells where he is, eight times a second
    Engine::Vec3 Center{0, 0, 0};
    float Radius = 4, Speed = 4;         // blocks, blocks a second
    std::chrono::milliseconds Delay{0};  // how much later he hears, and is heard
    int BytesPerSecond = 0;              // how much he reads; 0: all there is, -1: nothing
  };

  explicit MadePlayer(const Options& options);  // connects; throws std::runtime_error when nobody listens there

  void Update();

  bool IsConnected() const { return bool(_socket); }
  bool IsInRoom() const { return _isInRoom; }
  const KitloCore::Guid& RoomId() const { return _options.RoomId; }
  Engine::Vec3 Position() const;

  // An event of the game begins with its number as eight bytes; among themselves made players say whatever they like.
  void Send(Bytes event, KitloCore::GlobalTargets targets = KitloCore::GlobalTargets::Others, int64_t receiver = 0);
  void Say(std::string_view text, KitloCore::GlobalTargets targets = KitloCore::GlobalTargets::Others,
           int64_t receiver = 0) {
    Send(Bytes(text.begin(), text.end()), targets, receiver);
  }
  void SendRaw(Bytes payload);                          // sends a framed message, whatever it holds
  void SendBytes(const Bytes& unframed);                // sends bytes without a frame
  void TakeNothing() { _options.BytesPerSecond = -1; }  // stops reading, as if his game hung
  void Leave();                                         // says goodbye; the link stays
  void Hello(int64_t userId);                           // greets again, as if he were this player

  std::vector<std::string> TakeHeard();                             // all events but those that tell where others are
  std::function<void(const KitloCore::Peer2PeerMessage&)> OnHeard;  // events, as they arrive
  std::function<void(const KitloCore::Peer2PeerMessage&)> OnState;  // the id of a body and its state
  const std::set<int64_t>& Others() const { return _others; }       // players in the room, as far as he heard
  int64_t BytesReceived() const { return _received; }
  int64_t BytesSent() const { return _sent; }

 private:
  struct Later {
    Clock::time_point Due;
    Bytes Data;
  };

  void SendMessage(uint8_t kind, Bytes raw, KitloCore::GlobalTargets targets, int64_t receiver);
  void SendState(bool isWhole);
  void Receive(Clock::time_point now);
  void Flush(Clock::time_point now);
  void Hear(std::span<const uint8_t> payload);
  void Hear(const KitloCore::HelloMessage& hello);
  void Hear(const KitloCore::Peer2PeerMessage& message);

  Options _options;
  KitloCore::Socket _socket;
  KitloCore::MultiplayerSocketStream _stream{false};
  std::deque<Later> _outgoing, _incoming;
  const Clock::time_point _begun = Clock::now();
  Clock::time_point _nextState{}, _nextHello{}, _lastRead = _begun;
  double _mayRead = 0;  // bytes
  bool _isInRoom = false, _isWanted = true, _isAskedForAll = true;
  KitloCore::Guid _networkId = KitloCore::Guid::NewGuid();
  std::set<int64_t> _others;
  std::vector<std::string> _heard;
  int64_t _received = 0, _sent = 0;
};

}  // namespace Qel::Tools
