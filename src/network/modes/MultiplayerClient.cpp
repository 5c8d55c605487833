#include "network/modes/MultiplayerClient.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <limits>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "core/DebugQel.h"
#include "kitlo/Utils.h"
#include "kitlo/messages/ConnectionMessages.h"
#include "kitlo/messages/WorldMessages.h"
#include "kitlo/net/MultiplayerTcpClient.h"

namespace Qel::Quarvo {

using KitloCore::MessageType;

namespace {

// How long a server may take to read the last messages of a player who leaves, and how long the end of the program
// waits for that: longer when many messages wait, and hardly for a server that says nothing any more.
constexpr std::chrono::milliseconds FAREWELL{2'000}, LONGEST_FAREWELL{5'000}, WITHOUT_ANSWER{200};
constexpr double SILENCE = 2.5;  // s; servers ask every second whether the player is there
// Limits below those of servers, which end a connection with more than 600 messages a second, or 4,000 at once. A large
// box of blocks takes that many.
constexpr double MESSAGES_A_SECOND = 550, MOST_AT_ONCE = 3700;
constexpr size_t MOST_TOGETHER = 200;  // messages; whoever throws all that he carries away sends half as many
// What has arrived and waits for the main thread, also while the program is paused. An honest round sends a tenth of it
// in two minutes.
constexpr size_t LARGEST_BACKLOG = 64 << 20, MESSAGE_COST = 64;  // bytes, and how many each message counts more

template <class Message>
std::vector<uint8_t> ForColumn(int64_t userId, const Chunk2i& place) {
  return Message{
      .UserId = userId, .Filter = KitloCore::MakeLong(place.Pos.x, place.Pos.z), .Dimension = uint8_t(place.Dimension)}
      .Serialize(IMultiplayerClient::Version);
}

}  // namespace

// A connection with its thread, which connects and closes because both may take long. The thread keeps this object
// alive.
struct MultiplayerClient::Connection {
  Connection(const std::string& host, int port, int64_t userId) : UserId(userId), Client(host, port, false) {
    Messages = Client.OnMessage.Subscribe([this](std::span<const uint8_t> message) { OnMessage(message); });
    Errors = Client.OnError.Subscribe([this](const std::string& what, const std::string& details) {
      const std::lock_guard lock(Lock);
      Failure = what + "\n" + details;
    });
  }

  void OnMessage(std::span<const uint8_t> message) {
    LastMessage = Clock::now().time_since_epoch().count();
    if (message.size() < 2) return;
    if (MessageType(message[1]) == MessageType::Ping)
      return Client.Send(KitloCore::PingMessage{.UserId = UserId}.Serialize(Version));
    const std::lock_guard lock(Lock);
    if (IsEnding) return;
    if ((Backlog += message.size() + MESSAGE_COST) > LARGEST_BACKLOG)
      throw std::runtime_error("too much has come at once");
    Received.emplace_back(message.begin(), message.end());
  }

  static void Run(const std::shared_ptr<Connection>& self) {
    self->Client.Connect();
    std::unique_lock lock(self->Lock);
    for (;;) {
      self->Changed.wait(lock, [&] { return self->IsEnding || !self->LastWords.empty(); });
      if (self->LastWords.empty()) break;
      const Together messages = self->LastWords.front();
      lock.unlock();
      std::this_thread::sleep_for(std::chrono::duration<double>(double(messages.size()) / MESSAGES_A_SECOND));
      self->Client.SendTogether(messages);
      lock.lock();
      self->LastWords.pop_front();
    }
    lock.unlock();
    self->Client.Finish(FAREWELL);
    lock.lock();
    self->HasEnded = true;
    self->Changed.notify_all();
  }

  void End() {
    const std::lock_guard lock(Lock);
    IsEnding = true;
    Changed.notify_all();
  }

  const int64_t UserId;
  std::atomic<Clock::rep> LastMessage = 0;  // 0: there was none

  std::mutex Lock;  // guards all members below
  std::condition_variable Changed;
  std::vector<std::vector<uint8_t>> Received;
  size_t Backlog = 0;              // bytes in `Received`
  std::deque<Together> LastWords;  // last messages of a player who leaves, sent as fast as servers allow
  std::string Failure;
  bool IsEnding = false, HasEnded = false;

  Engine::Subscription Messages, Errors;
  KitloCore::MultiplayerTcpClient Client;  // the last member: its destructor waits for threads that use the others
};

MultiplayerClient::MultiplayerClient() = default;
MultiplayerClient::~MultiplayerClient() { Close(); }

// --- The connection

void MultiplayerClient::Init(const std::string& host, int port, int sendInterval, int64_t userId) {
  if (_socket) _socket->End();
  _socket = std::make_shared<Connection>(host, port, userId);
  _sendInterval = std::chrono::milliseconds(sendInterval);
  _nextPush = {};
}

void MultiplayerClient::Start() {
  if (std::exchange(_started, true)) return;
  _reconnectAt.reset();
  std::thread([connection = _socket] { Connection::Run(connection); }).detach();
}

void MultiplayerClient::Close() {
  _started = false;
  if (_socket) _socket->End();
  _socket = nullptr;
}

void MultiplayerClient::Stop() {
  const std::shared_ptr<Connection> ending = _started ? _socket : nullptr;
  const bool isAnswered = SecondsSinceLastMessage() < SILENCE;
  Close();
  if (!ending) return;
  std::unique_lock lock(ending->Lock);
  const std::chrono::milliseconds patience = !isAnswered                 ? WITHOUT_ANSWER
                                             : ending->LastWords.empty() ? FAREWELL
                                                                         : LONGEST_FAREWELL;
  ending->Changed.wait_for(lock, patience, [&] { return ending->HasEnded; });
}

void MultiplayerClient::Reconnect(bool withSleep) {
  if (!_started) _reconnectAt = Clock::now() + (withSleep ? PauseBeforeReconnecting : std::chrono::milliseconds(0));
}

double MultiplayerClient::SecondsSinceLastMessage() const {
  const Clock::rep last = _socket ? _socket->LastMessage.load() : 0;
  if (last == 0) return std::numeric_limits<double>::max();
  return std::chrono::duration<double>(Clock::now().time_since_epoch() - Clock::duration(last)).count();
}

// --- Messages

void MultiplayerClient::Push() {
  const Clock::time_point now = Clock::now();
  _isNewFrame = true;
  if (!_started || now < _nextPush) return;
  _nextPush = now + _sendInterval;
  const std::chrono::duration<double> since = now - std::exchange(_counted, now);
  _allowance = std::min(_allowance + since.count() * MESSAGES_A_SECOND, MOST_AT_ONCE);
  for (; !_globalMessageQueue.empty(); _globalMessageQueue.pop_front()) {
    const Together& messages = _globalMessageQueue.front();
    if (_allowance < double(messages.size())) break;
    _allowance -= double(messages.size());
    _socket->Client.SendTogether(messages);
  }
  if (_movementData) _socket->Client.Send(_movementData->Serialize(Version));
  _movementData.reset();
}

void MultiplayerClient::PushAtOnce() {
  _nextPush = {};
  Push();
  if (!_started) return;
  const std::lock_guard lock(_socket->Lock);
  std::ranges::move(std::exchange(_globalMessageQueue, {}), std::back_inserter(_socket->LastWords));
  _socket->Changed.notify_all();
}

void MultiplayerClient::Deliver() {
  if (_reconnectAt && Clock::now() >= *_reconnectAt) {
    _reconnectAt.reset();
    _globalMessageQueue.clear();
    ReconnectStarted.Raise();
  }
  const std::shared_ptr<Connection> from = _socket;  // a copy, because a listener may close the connection
  if (!from) return;
  std::vector<std::vector<uint8_t>> received;
  std::string failure;
  {
    const std::lock_guard lock(from->Lock);
    received.swap(from->Received);
    from->Backlog = 0;
    failure.swap(from->Failure);
  }
  for (const std::vector<uint8_t>& message : received) {
    if (_socket != from) return;
    try {
      MessageReceived.Raise(message);
    } catch (...) {  // the other messages are still delivered
      if (_log.Allows())
        Core::DebugQel::LogCaught("A message of the type " + KitloCore::ToString(MessageType(message[1])));
    }
  }
  if (failure.empty() || _socket != from) return;
  Core::DebugQel::Log("Error on socket: " + failure);
  ErrorOccurred.Raise();
}

void MultiplayerClient::AddGlobalMessageToSendQueue(std::vector<uint8_t> message) {
  if (std::exchange(_isNewFrame, false) || _globalMessageQueue.empty() ||
      _globalMessageQueue.back().size() == MOST_TOGETHER)
    _globalMessageQueue.emplace_back();
  _globalMessageQueue.back().push_back(std::move(message));
}

void MultiplayerClient::SendMessageImmediately(std::span<const uint8_t> message) {
  if (!_socket) return;
  const std::lock_guard lock(_socket->Lock);
  if (_socket->LastWords.empty()) return _socket->Client.Send(message);
  _socket->LastWords.emplace_back().emplace_back(message.begin(), message.end());
}

// --- Subscriptions

void MultiplayerClient::AddSubscription(int64_t userId, const Chunk2i& place) {
  if (!_socket || !_subscriptions.insert(place).second) return;
  AddGlobalMessageToSendQueue(ForColumn<KitloCore::SubscribeMessage>(userId, place));
  _nextPush = {};  // sends at once, because the column waits for the answer
}

void MultiplayerClient::RemoveSubscription(int64_t userId, const Chunk2i& place) {
  if (_socket && _subscriptions.erase(place) > 0)
    AddGlobalMessageToSendQueue(ForColumn<KitloCore::UnsubscribeMessage>(userId, place));
}

}  // namespace Qel::Quarvo
