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
  static inline std::chrono::milliseconds PauseBeforeReconnecting{15'000};  // tests can't wait

  MultiplayerClient();
  ~MultiplayerClient() override;

  void Init(const std::string& host, int port, int sendInterval, int64_t userId) override;
  void Start() override;
  void Close() override;
  void Stop() override;
  void Reconnect(bool withSleep) override;
  double SecondsSinceLastMessage() const override;
  void Push() override;
  void Deliver() override;
  void AddGlobalMessageToSendQueue(std::vector<uint8_t> message) override;
  void SendMessageImmediately(std::span<const uint8_t> message) override;
  void UpdateMovementData(const KitloCore::PlayerDataMessage& data) override { _movementData = data; }
  void AddSubscription(int64_t userId, const Chunk2i& place) override;
  void RemoveSubscription(int64_t userId, const Chunk2i& place) override;
  void ClearSubscriptions() override { _subscriptions.clear(); }

 private:
  using Clock = std::chrono::steady_clock;  // the other side's, whatever the game's clock does
  struct Connection;

  std::shared_ptr<Connection> _socket;  // shared with its threads, which may need it longer
  bool _started = false;                // Start has run, and Close has not
  std::chrono::milliseconds _sendInterval{0};
  Clock::time_point _nextPush{};
  std::optional<Clock::time_point> _reconnectAt;
  std::optional<KitloCore::PlayerDataMessage> _movementData;  // unsent
  std::deque<std::vector<uint8_t>> _globalMessageQueue;
  double _allowance = 0;  // messages that may be sent now
  Clock::time_point _counted{};
  std::unordered_set<Chunk2i> _subscriptions;
  LogLimit _log;
};

}  // namespace Qel::Quarvo
