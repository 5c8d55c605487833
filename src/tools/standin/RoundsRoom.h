// The players of one world on the server, and what they hear of each other. This class relays and keeps the server's
// copy of the world; each sort of round derives from it and adds its rules. One thread at a time.
#pragma once

#include <atomic>
#include <chrono>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_set>
#include <vector>

#include "kitlo/enums/ItemTypes.h"
#include "kitlo/messages/ConnectionMessages.h"
#include "kitlo/messages/PlayerMessages.h"
#include "tools/standin/RoundsWorld.h"

namespace Qel::KitloCore {
class ITcpSessionAsync;
}

namespace Qel::Tools {

using RoundsClock = std::chrono::steady_clock;

// One connection. Movements go out together, twenty times a second; while the player's game reads too slowly they wait,
// and only the newest of each player is kept.
class RoundsLink {
 public:
  explicit RoundsLink(std::shared_ptr<KitloCore::ITcpSessionAsync> session) : _session(std::move(session)) {}

  template <class Message>
  void Send(const Message& message) {
    SendBytes(message.Serialize(RoundsWorld::VERSION));
  }
  void SendBytes(std::span<const uint8_t> message);
  void SendMovement(const KitloCore::PlayerDataMessage& data) { _movements[data.UserId] = data; }
  bool HasRoomForLand() const;
  void Tick();
  void Hear() { _unanswered = 0; }  // bytes have arrived; from any thread
  void CountPing();                 // called before each ping, once a second
  // Whether the player has answered none of the last pings. On a slow line his answers come late behind the land that
  // was sent to him, so it also counts that he takes what waits.
  bool IsSilent() const { return _unanswered > MOST_UNANSWERED; }
  void Close();  // the room hears of it later
  const std::string& Address() const;

 private:
  static constexpr int MOST_UNANSWERED = 5;

  std::atomic<int> _unanswered = 0;  // pings
  std::shared_ptr<KitloCore::ITcpSessionAsync> _session;
  std::map<int64_t, KitloCore::PlayerDataMessage> _movements;
  size_t _sent = 0, _taken = 0;  // bytes sent; those that had left the queue at the last ping
};

struct RoundsPlayer {
  int64_t UserId = 0;
  KitloCore::HelloMessage Hello;
  std::shared_ptr<RoundsLink> Link;  // null: he has lost it, and may come back
  std::optional<KitloCore::PlayerDataMessage> Place;
  std::map<KitloCore::ArmorType, KitloCore::UpdateEquipmentMessage> Worn;
  std::unordered_set<KitloCore::Chunk2i> Columns;  // columns whose changes he hears of
  std::deque<KitloCore::Chunk2i> Wanted;           // columns for which he waits
  bool IsBehind = false;                           // some of the wanted columns are sent to him again
  RoundsClock::time_point Corrected{};             // when he was last told the contents of a chest
};

class RoundsRoom {
 public:
  static constexpr uint8_t SILENCE = 5;  // s without a message after which both sides give up a link

  // `init`: the message with the records of the first player's map.
  RoundsRoom(const KitloCore::HelloMessage& hello, std::span<const uint8_t> init);
  virtual ~RoundsRoom() = default;

  // Whether a player may come into this room: he must have the same map.
  virtual bool Fits(const KitloCore::HelloMessage& hello, std::span<const uint8_t> init) const;
  bool Knows(int64_t userId) const { return _players.contains(userId); }
  bool IsSameGame(const KitloCore::HelloMessage& hello) const { return hello.RoomId == Id; }  // it was in this room
  // A second link of a player takes over only from the same address and for the same game, or when the first is lost:
  // games whose folders are copies have one id.
  bool Enter(const KitloCore::HelloMessage& hello, std::shared_ptr<RoundsLink> link);
  // A player who has another link by now is not heard on this one: his game has taken over what the server knew of him.
  void Receive(int64_t userId, const RoundsLink& link, std::span<const uint8_t> message);  // throws RecordError
  void Lose(int64_t userId, const RoundsLink& link);  // the link has closed; he may have another one
  virtual void Tick(RoundsClock::time_point) {}       // about twenty times a second
  bool CanSendLand(int64_t userId) const;             // whether he waits for columns, and his line does not
  void SendLand(int64_t userId);                      // the next column
  virtual bool IsOver() const { return _players.empty(); }

  RoundsWorld World;

 protected:
  virtual void SendInit(RoundsPlayer& player) = 0;  // answers the records of his map
  // Called when a player has entered and knows of all others. `isSameGame`: his program has been in this room, and
  // remembers it.
  virtual void OnEntered(RoundsPlayer& player, bool isSameGame) = 0;
  virtual void OnLost(RoundsPlayer& player) = 0;  // his link is lost; one who leaves by choice is removed instead
  virtual void OnRemoved(int64_t) {}
  virtual bool IsSameMap(std::span<const uint8_t> init) const;
  virtual KitloCore::Team ChooseTeam() const { return KitloCore::Team::None; }  // the team of a newcomer
  virtual bool IsShown(const RoundsPlayer&) const { return true; }              // whether the others see him
  virtual bool SendsColumnsAnew() const { return false; }  // to players whose lines are too slow for all changes
  virtual bool MayChange(const RoundsPlayer&, const KitloCore::SetBlockMessage&) { return true; }
  virtual void OnChanged(const RoundsPlayer&, const KitloCore::SetBlockMessage&) {}
  virtual void Handle(RoundsPlayer& player, std::span<const uint8_t> message);

  // Changes a chest. When it returns false, the player was told its contents instead.
  bool UpdateChest(RoundsPlayer& player, const KitloCore::UpdateChestMessage& change, bool isAllowed = true);
  // Whether a block is too close to where players begin: games neither dig nor build there.
  static bool IsProtected(const KitloCore::SetBlockMessage& change, KitloCore::Vector3i spawn);

  std::map<int64_t, RoundsPlayer>& Players() { return _players; }
  RoundsPlayer* Find(int64_t userId);
  void Remove(int64_t userId);  // the others see him leave
  template <class Message>
  void SendToAll(const Message& message, int64_t except = 0) {
    const std::vector<uint8_t> bytes = message.Serialize(RoundsWorld::VERSION);
    for (auto& [id, player] : _players)
      if (id != except && player.Link) player.Link->SendBytes(bytes);
  }
  template <class Message>
  void SendToColumn(const Message& message, const KitloCore::Chunk2i& column, int64_t except = 0) {
    SendToColumn(message.Serialize(RoundsWorld::VERSION), column, except);
  }

  const KitloCore::HelloMessage Founder;
  const std::vector<uint8_t> Init;
  const KitloCore::Guid Id = KitloCore::Guid::NewGuid();

 private:
  void SendToColumn(const std::vector<uint8_t>& message, const KitloCore::Chunk2i& column, int64_t except);
  std::string FreeName(int64_t userId, const std::string& written) const;
  void SendLooks(const RoundsPlayer& of, RoundsLink& to) const;
  void Change(RoundsPlayer& player, const KitloCore::SetBlockMessage& change);

  std::map<int64_t, RoundsPlayer> _players;
};

// A world that people visit to build in it. Its changes are kept, and so are the last lines of its chat.
class RoundsVisit final : public RoundsRoom {
 public:
  using RoundsRoom::RoundsRoom;

  bool IsRead = false;  // whether its file was read; nobody enters or changes the world before
  RoundsClock::time_point Saved = RoundsClock::now();  // when its file was last written
  bool HasFailed = false;  // the last save failed: the next try waits as long as a usual save

  int64_t WorldId() const { return Founder.WorldId; }
  KitloCore::Vector3i Start() const { return _spawn; }  // the land around it is protected
  // The first visitor says where the start is. Whoever names another one is in a world of his own, so that nobody can
  // wall in the real one. The height does not count, because a game may move the start down to the ground.
  bool Fits(const KitloCore::HelloMessage& hello, std::span<const uint8_t> init) const override;

 protected:
  void SendInit(RoundsPlayer& player) override;
  void OnEntered(RoundsPlayer&, bool) override {}
  void OnLost(RoundsPlayer& player) override { Remove(player.UserId); }
  bool SendsColumnsAnew() const override { return true; }
  bool MayChange(const RoundsPlayer&, const KitloCore::SetBlockMessage& change) override {
    return !IsProtected(change, _spawn);
  }
  void Handle(RoundsPlayer& player, std::span<const uint8_t> message) override;

 private:
  static KitloCore::Vector3i SpawnOf(std::span<const uint8_t> init);

  const KitloCore::Vector3i _spawn = SpawnOf(Init);
  std::vector<KitloCore::ChatResponseMessage> _lines;
};

}  // namespace Qel::Tools
