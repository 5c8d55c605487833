// See IMultiplayerClient.
#pragma once

#include <chrono>
#include <deque>
#include <memory>
#include <optional>
#include <unordered_set>

#include "kitlo/messages/PlayerMessages.h"
#include "network/modes/IMultiplayerClient.h"
#include "network/wire/LogLimit.h"

namespace Qel::Quarvo {

class MultiplayerClient final : public IMultiplayerClient {
 public:
  static inline std::chrono::milliseconds PauseBeforeReconnecting{15'000};  // shorter in tests

  MultiplayerClient();
  ~MultiplayerClient() override;

  void Init(const std::string& host, int port, int sendInterval, int64_t userId) override;
  void Start() override;
  void Close() override;
  void Stop() override;
  void Reconnect(bool withSleep) override;
  double SecondsSinceLastMessage() const override;
  void Push() override;
  void PushAtOnce() override;
  void Deliver() override;
  void AddGlobalMessageToSendQueue(std::vector<uint8_t> message) override;
  void SendMessageImmediately(std::span<const uint8_t> message) override;
  void UpdateMovementData(const KitloCore::PlayerDataMessage& data) override { _movementData = data; }
  void AddSubscription(int64_t userId, const Chunk2i& place) override;
  void RemoveSubscription(int64_t userId, const Chunk2i& place) override;
  void ClearSubscriptions() override { _subscriptions.clear(); }

 private:
  using Clock = std::chrono::steady_clock;  // real time, like the server's
  struct Connection;
  using Together = std::vector<std::vector<uint8_t>>;  // messages of one frame, which the server heeds all or none

  std::shared_ptr<Connection> _socket;  // its thread keeps it alive, too
  bool _started = false;                // from Start to Close
  std::chrono::milliseconds _sendInterval{0};
  Clock::time_point _nextPush{};
  std::optional<Clock::time_point> _reconnectAt;
  std::optional<KitloCore::PlayerDataMessage> _movementData;  // not sent yet
  std::deque<Together> _globalMessageQueue;
  bool _isNewFrame = true;  // the next message begins a group of its own
  double _allowance = 0;    // number of messages that may be sent now
  Clock::time_point _counted{};
  std::unordered_set<Chunk2i> _subscriptions;
  LogLimit _log;
};

}  // namespace Qel::Quarvo
