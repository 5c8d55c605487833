// The connection to the server of a world: sends messages in batches, and delivers received ones in order without
// decoding them. Main thread; no function waits for the network.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "engine/base/Event.h"
#include "kitlo/math/Chunk2i.h"

namespace Qel::KitloCore {
struct PlayerDataMessage;
}

namespace Qel::Quarvo {

class IMultiplayerClient {
 public:
  static constexpr uint8_t Version = 5;  // of the protocol

  virtual ~IMultiplayerClient() = default;

  // --- Events, which are raised by Deliver
  Engine::Event<std::span<const uint8_t>> MessageReceived;
  Engine::Event<> ErrorOccurred;     // the connection failed; Close must follow
  Engine::Event<> ReconnectStarted;  // the owner must connect again

  virtual void Init(const std::string& host, int port, int sendInterval, int64_t userId) = 0;  // milliseconds
  virtual void Start() = 0;
  virtual void Close() = 0;                            // drops messages that still arrive
  virtual void Stop() = 0;                             // at the end of the program: waits a moment for the last message
  virtual void Reconnect(bool withSleep) = 0;          // after 15 s, or at once; does nothing if it is started
  virtual double SecondsSinceLastMessage() const = 0;  // a very large number before the first message

  virtual void Push() = 0;        // every frame: sends waiting messages when the interval is over
  virtual void PushAtOnce() = 0;  // before the player leaves; what the server does not take at once follows later
  virtual void Deliver() = 0;     // every frame: raises events for received messages

  virtual void AddGlobalMessageToSendQueue(std::vector<uint8_t> message) = 0;
  virtual void SendMessageImmediately(std::span<const uint8_t> message) = 0;
  virtual void UpdateMovementData(const KitloCore::PlayerDataMessage& data) = 0;  // only the newest is sent

  // Subscribes to changes of a column, once.
  virtual void AddSubscription(int64_t userId, const Chunk2i& place) = 0;
  virtual void RemoveSubscription(int64_t userId, const Chunk2i& place) = 0;
  virtual void ClearSubscriptions() = 0;  // after the server has forgotten them
};

}  // namespace Qel::Quarvo
