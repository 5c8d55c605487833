// The line to the other players over a relay: one elsewhere, or one that the host runs within his game, on port 7755.
//
// A host begins his own relay and connects to it; where that port is taken, another game of this machine hosts, and its
// relay serves both. A guest connects to the host's address. Nothing here waits for the network: a thread of its own
// ("PusherLoop") connects, sends and hangs up. It is gone, with socket, relay and the step in the frame, soon after
// Stop, when everything that was said has been sent.
//
// Under the virtual clock the frame does the sending, so that play tests repeat.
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
  int32_t PlayerStateFps = 4;  // nobody goes by it: a state is due in one round of six
};

// Those of OnlineSettings::Relay ("relay.example.org:7777"); nothing when it names no relay.
std::optional<TesselNetworkSettings> ReadRelaySettings(std::string_view address);

class RelayLink final : public IGameLink {
 public:
  static constexpr int LocalPort = 7755;

  explicit RelayLink(Engine::FrameLoop& frames, int localPort = LocalPort);
  ~RelayLink() override;  // waits until everything has been sent, 2 s at most

  void SetLocalHost(std::string host) { _localHost = std::move(host); }  // whose relay guests on this network join
  void SetNetworkSettings(TesselNetworkSettings settings) { _settings = std::move(settings); }  // a relay elsewhere

  void Start(const Room& room) override;
  void Stop() override;
  bool IsStarted() const override { return _isStarted; }
  bool IsConnected() const override;
  int64_t ConnectionId() const override { return _isHelloApproved ? _room.UserId : 0; }
  TesselNetworkAuthority Authority() const override;
  int64_t HostId() const override { return _hostId; }
  const KitloCore::Guid& RoomId() const {
    return _room.RoomId;
  }                          // of whoever joined by an address alone: once he is in
  bool HasOwnRelay() const;  // so that its address alone leads to this host

  void Send(KitloCore::Peer2PeerMessage message) override;
  void SendRawMessage(std::vector<uint8_t> bytes);  // already serialized, its sender included; any thread
  void RepeatStates(std::function<std::vector<KitloCore::Peer2PeerMessage>()> states) override;

 private:
  class Line;

  // All are called in the jobs step of the frame, and only for the present line.
  void OnFrame();
  void OnMessage(const std::vector<uint8_t>& bytes);
  void OnHello(const KitloCore::HelloMessage& hello);
  void OnDisconnect(int64_t userId);
  void OnError(const std::string& failure);
  void Lose(LinkLoss loss);
  void WatchSilence();
  void EndSilence();
  void PostFrom(uint64_t line, std::function<void()> action);  // any thread
  void SetApproved(bool isApproved);
  void SendVirtualRounds();

  const int _localPort;
  std::string _localHost = "127.0.0.1";
  TesselNetworkSettings _settings;

  Room _room;
  bool _isStarted = false, _isHelloApproved = false;
  int64_t _hostId = 0;
  std::vector<int64_t> _others;         // in the room, as far as the relay has told
  double _silence = 0, _lastFrame = 0;  // s without a word from the host
  std::chrono::steady_clock::time_point _silentSince;
  int64_t _lastPart = 0;  // of a long message
  double _nextRound = 0;  // by the virtual clock

  // What is said while nobody can hear it waits for the next line to the same room.
  struct Queue {
    std::mutex Lock;
    int64_t UserId = 0;
    KitloCore::Guid RoomId;
    std::deque<std::vector<uint8_t>> Messages;
    size_t Bytes = 0;
    bool IsOpen = false;  // the line takes all there is

    void Add(std::vector<uint8_t> message);
  } _queue;
  std::mutex _statesLock;  // held while they are asked for
  std::function<std::vector<KitloCore::Peer2PeerMessage>()> _states;

  SocketStats _stats;
  std::shared_ptr<Line> _line;  // the present one, or the last, until its thread has ended
  std::thread _thread;          // its
  uint64_t _lineNumber = 0;
  TesselNetworkObject _object;
};

}  // namespace Qel::Quarvo
