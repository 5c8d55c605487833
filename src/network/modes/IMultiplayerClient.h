// The connection of a world on a server: whole messages go out in batches and come in one by one, in the order of
// arrival. It decodes none of them. Main thread; nothing here waits for the network.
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

  // --- Raised inside Deliver
  Engine::Event<std::span<const uint8_t>> MessageReceived;
  Engine::Event<> ErrorOccurred;     // the connection failed; it stays started until it is closed
  Engine::Event<> ReconnectStarted;  // now the owner connects anew

  virtual void Init(const std::string& host, int port, int sendInterval, int64_t userId) = 0;  // milliseconds
  virtual void Start() = 0;
  virtual void Close() = 0;                            // what still arrives of this connection is dropped
  virtual void Stop() = 0;                             // when the program ends: gives the last message a moment
  virtual void Reconnect(bool withSleep) = 0;          // after 15 s, or at once; not while it is started
  virtual double SecondsSinceLastMessage() const = 0;  // of any kind; very many before the first

  virtual void Push() = 0;     // every frame: hands over what waits when the interval is over
  virtual void Deliver() = 0;  // what has come since the last call

  virtual void AddGlobalMessageToSendQueue(std::vector<uint8_t> message) = 0;
  virtual void SendMessageImmediately(std::span<const uint8_t> message) = 0;
  virtual void UpdateMovementData(const KitloCore::PlayerDataMessage& data) = 0;  // only the newest is sent

  // To the changes of a column; each is asked for once.
  virtual void AddSubscription(int64_t userId, const Chunk2i& place) = 0;
  virtual void RemoveSubscription(int64_t userId, const Chunk2i& place) = 0;
  virtual void ClearSubscriptions() = 0;  // the server has forgotten them
};

}  // namespace Qel::Quarvo
