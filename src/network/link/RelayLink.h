// The connection to the other players of a shared game over a relay: one elsewhere, or one that the host runs in his
// game, on port 7755.
//
// A host starts his own relay and connects to it. If the port is taken, another game on this machine is a host, and its
// relay serves both. A guest connects to the host's address. Nothing here waits for the network: a thread
// ("PusherLoop") connects, sends and disconnects. Soon after Stop, when all messages were sent, the thread, the socket
// and the relay are gone.
#pragma once

#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "network/link/IGameLink.h"
#include "network/link/SocketStats.h"
#include "network/link/TesselNetworkObject.h"

namespace Qel::Quarvo {

struct TesselNetworkSettings {
  std::string Host = "127.0.0.1";
  int32_t Port = 7777;
  int32_t NetworkFps = 20;     // ms between two rounds of sending
  int32_t PlayerStateFps = 4;  // not used: every sixth round sends a state
};

// Reads the address of OnlineSettings::Relay, such as "relay.example.org:7777". None: the text names no relay.
std::optional<TesselNetworkSettings> ReadRelaySettings(std::string_view address);

class RelayLink final : public IGameLink {
 public:
  static constexpr int LocalPort = 7755;
  static constexpr int StateSteps = 5;          // rounds of sending between two states
  static constexpr double SilenceTimeout = 15;  // s without a word from the host, until a guest gives up
  // s of that silence in which a guest speaks on. What he says later would be lost with his line, so it waits until the
  // host is heard again, or for the next connection to the same room.
  static constexpr double SpeaksOn = 2;
  static constexpr double OldLineForgotten = 8;  // s, after which a relay has noticed that a player's last line is lost

  explicit RelayLink(Engine::FrameLoop& frames, int localPort = LocalPort);
  ~RelayLink() override;  // waits at most 3 s until all messages were sent

  void SetLocalHost(std::string host) { _localHost = std::move(host); }  // the address of the host in the local network
  void SetNetworkSettings(TesselNetworkSettings settings) { _settings = std::move(settings); }
  const std::string& RemoteHost() const { return _settings.Host; }  // the relay elsewhere
  int RemotePort() const { return _settings.Port; }

  void Start(const Room& room) override;
  void Stop() override;
  std::string Endpoint() const override { return _endpoint; }
  bool IsStarted() const override { return _isStarted; }
  bool IsConnected() const override;
  int64_t ConnectionId() const override { return _isHelloApproved ? _room.UserId : 0; }
  TesselNetworkAuthority Authority() const override;
  int64_t HostId() const override { return _hostId; }
  const KitloCore::Guid& RoomId() const { return _room.RoomId; }  // if joined by address: known once in the room
  bool HasOwnRelay() const;                                       // guests only need this host's address

  void Send(KitloCore::Peer2PeerMessage message) override;
  void SendRawMessage(std::vector<uint8_t> bytes);  // an encoded message with its sender; any thread
  void RepeatStates(std::function<std::vector<KitloCore::Peer2PeerMessage>()> states) override;

 private:
  class Line;

  // Called in the jobs step of the frame, and only for the present connection.
  void OnFrame();
  void OnMessage(const std::vector<uint8_t>& bytes);
  void OnHello(const KitloCore::HelloMessage& hello);
  void OnDisconnect(int64_t userId);
  void OnError(const std::string& failure);
  void Lose(LinkLoss loss);
  void WatchSilence();
  bool IsSilentFor(double limit) const;  // s
  void EndSilence();
  void EndWaiting();
  void PostFrom(uint64_t line, std::function<void()> action);  // any thread
  void SetApproved(bool isApproved);
  void SendVirtualRounds();

  const int _localPort;
  std::string _localHost = "127.0.0.1", _endpoint;
  TesselNetworkSettings _settings;

  Room _room;
  bool _isStarted = false, _isHelloApproved = false;
  int64_t _hostId = 0;
  bool _isWaiting = false;              // what this guest says waits for the host's next word
  std::vector<int64_t> _others;         // other players in the room
  double _silence = 0, _lastFrame = 0;  // s since the host's last message; time of the last frame
  std::chrono::steady_clock::time_point _silentSince;
  int64_t _lastPart = 0;  // of a long message, as PartOfMessage gives it
  double _nextRound = 0;  // time of the next round of sending, by the virtual clock

  // Messages that wait for the next connection to the same room.
  struct Queue {
    std::mutex Lock;
    int64_t UserId = 0;
    KitloCore::Guid RoomId;
    std::deque<std::vector<uint8_t>> Messages;
    size_t Bytes = 0;
    bool IsOpen = false;  // the connection sends messages at once

    void Add(std::vector<uint8_t> message);
    void Clear() { Messages.clear(), Bytes = 0; }
  } _queue;
  std::mutex _statesLock;  // held while `_states` is called
  std::function<std::vector<KitloCore::Peer2PeerMessage>()> _states;

  SocketStats _stats;
  std::shared_ptr<Line> _line;  // the present or last connection, until its thread has ended
  std::thread _thread;          // that of `_line`
  uint64_t _lineNumber = 0;
  TesselNetworkObject _object;
};

}  // namespace Qel::Quarvo
