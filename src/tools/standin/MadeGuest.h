// A player of a world on a server who exists only on the wire: he greets, walks and builds as he is told, and notes
// what he hears. Tests and benchmarks use him in tens.
//
//   MadeGuest guest({.Port = server.Port(), .UserId = 2, .WorldId = 7});
//   guest.Wait([&] { return guest.IsInRoom(); });
//   guest.Put({3, 20, 5}, stone);
//
// One thread at a time; his connection has its own.
#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "engine/base/Vec.h"
#include "kitlo/messages/ConnectionMessages.h"
#include "kitlo/messages/PlayerMessages.h"
#include "kitlo/messages/ServerSearch.h"
#include "kitlo/messages/WorldMessages.h"
#include "kitlo/net/MultiplayerTcpClient.h"

namespace Qel::Tools {

class MadeGuest {
 public:
  static constexpr uint8_t VERSION = 5;

  struct Options {
    std::string Host = "127.0.0.1";
    int Port = KitloCore::ServerSearch::PORT;
    int64_t UserId = 2, WorldId = 0;
    std::string Name = "Made guest";
    KitloCore::MultiplayerType Type = KitloCore::MultiplayerType::Spectator;
    std::vector<uint8_t> Init;  // first message of a round, with the records of its map; empty: he visits a world
    KitloCore::Vector3i Start;  // of that world
    KitloCore::Guid RoomId;     // as if his game had been in that room and lost its line
    int BytesPerSecond = 0;     // how much he reads; 0: all there is
  };

  explicit MadeGuest(Options options);  // connects and greets
  ~MadeGuest();

  void Update();  // handles the messages that have been received
  bool Wait(const std::function<bool()>& test, std::chrono::milliseconds longest = std::chrono::seconds(60));
  template <class Message>
  void Send(const Message& message) {
    SendRaw(message.Serialize(VERSION));
  }
  void SendRaw(std::span<const uint8_t> payload) {
    _sent += FRAME + int64_t(payload.size());
    _client.Send(payload);
  }

  void Walk(Engine::Vec3 place);
  void Put(KitloCore::Vector3i place, KitloCore::MinigameBlockData block);
  void Watch(KitloCore::Vector3i place);  // asks for the changes of that place's column
  void Leave();                           // says goodbye
  void Vanish() { _client.Close(); }

  bool IsInRoom() const { return _isInRoom; }
  int64_t BytesReceived() const { return _received; }
  int64_t BytesSent() const { return _sent; }

  // --- What he knows of the world
  std::map<int64_t, KitloCore::HelloMessage> Others;
  std::map<int64_t, Engine::Vec3> Places;
  std::unordered_map<KitloCore::Vector3i, KitloCore::MinigameBlock> Blocks;  // changed blocks of the upper dimension
  std::map<KitloCore::MessageType, int> Counts;                              // of messages, by type
  std::function<void(std::span<const uint8_t>)> OnMessage;                   // all but pings, as they are taken

 private:
  static constexpr int64_t FRAME = 5;  // bytes around a message

  void Hear(std::span<const uint8_t> message);

  const Options _options;
  std::mutex _lock;
  std::vector<std::vector<uint8_t>> _waiting;  // messages from the connection's thread, under the lock
  Engine::Subscription _messages;
  bool _isInRoom = false;
  std::atomic<int64_t> _received = 0, _sent = 0;
  KitloCore::MultiplayerTcpClient _client;  // last, since its destructor waits for threads that use the members above
};

}  // namespace Qel::Tools
