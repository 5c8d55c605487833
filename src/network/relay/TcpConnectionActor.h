// One connection to a relay: cuts received bytes into messages for its player, and sends his messages.
#pragma once

#include <deque>
#include <unordered_map>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "network/relay/ByteString.h"
#include "network/relay/RelayContext.h"
#include "network/relay/RelayMessages.h"

namespace Qel::Quarvo::Relay {

class TcpConnectionActor : public std::enable_shared_from_this<TcpConnectionActor> {
 public:
  enum class State : int32_t { WaitConnection = 0, Initialize = 1, Work = 2 };

  struct TcpReceived {
    std::span<const uint8_t> Data;
  };
  struct ProcessMessage {};
  struct CheckDisconnectByTimeout {};
  struct CheckSlowLink {};

  TcpConnectionActor(RelayContext& relay, TcpServerActor& server);

  void OnMessage(const RawConnect& message);
  void OnMessage(const BindPlayerToConnection& message);
  void OnMessage(const NetworkByteMessage& message);  // sends a message
  void OnMessage(const ProcessMessage&);
  void OnMessage(const CheckDisconnectByTimeout&);
  void OnMessage(const CheckSlowLink&);

  const std::string& Address() const { return _address; }
  bool HasBeenSilentFor(std::chrono::milliseconds time) const;
  void AllowFrames(int32_t largest) { _socketStream.SetLargest(largest); }
  void TrustHost();                     // the room's owner may send larger messages, and is read first
  size_t Waiting() const;               // bytes that the other side has not taken yet
  size_t CountedWaiting = 0;            // the part of Waiting() that the server has added to its sum
  void Close(std::string_view reason);  // closes the connection

 private:
  using Time = std::chrono::steady_clock::time_point;

  void SessionOnReceive(std::span<const uint8_t> bytes);
  void SessionOnClose();
  void SessionOnError(const std::string& exception);
  void OnMessageReceived(const TcpReceived& received);
  void OnConnectionClosed(std::string_view eventName, std::string_view message);
  void TakeApart(std::span<const uint8_t> bytes);
  void Subscribe();
  void Unsubscribe();
  void Stop();
  void StartCheckDisconnectByTimeout();
  void WatchSlowLink();
  bool TakesFrom(const Player* guest, size_t bytes);
  template <class Check>
  Scheduler::Cancellation Schedule(std::chrono::milliseconds timeout, Check check);

  RelayContext& _relay;
  TcpServerActor& _server;
  KitloCore::MultiplayerSocketStream _socketStream{false};
  std::shared_ptr<KitloCore::ITcpSessionAsync> _session;  // null before and after the connection
  std::shared_ptr<Player> _player;
  State _state = State::WaitConnection;
  std::string _address;
  ByteString _tail = ByteString::Empty;         // bytes that came before the state was Work
  std::deque<std::vector<uint8_t>> _messages1;  // messages that wait for the state Work
  Time _lastMessageTime{};
  Scheduler::Cancellation _disconnectByTimeoutToken, _slowLinkToken;
  uint64_t _sent = 0, _taken = 0;  // bytes given to the session; bytes that it has sent
  Time _takenTime{};               // time of the last progress in sending

  struct Words {
    const Player* Guest;
    size_t Bytes;
    uint64_t End;  // as `_sent` counts
  };
  std::deque<Words> _ofGuests;  // messages of guests that may still wait to be sent
  std::unordered_map<const Player*, size_t> _bytesOf;
  size_t _guestBytes = 0;  // of all of them

  std::vector<Engine::Subscription> _subscriptions;
};

}  // namespace Qel::Quarvo::Relay
