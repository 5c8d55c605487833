/*
 * Keeps the players of a room in step over links of different speed. A message comes in through
 * Receive(), which checks that the link is still the player's own, and goes on to Handle(), which
 * passes it to the others, changes the world, or notes which columns the player wants. A wanted
 * column waits in Wanted until SendLand() moves it to Columns, and from then on SendToColumn()
 * reports changes in it. The bytes that wait in a link's session decide what is held back: first
 * movements, then land, and in the end the link is closed. Enter() must come first for a player,
 * and SendLand() needs a CanSendLand() that was true just before.
 */
#include "tools/standin/RoundsRoom.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Utf8.h"
#include "engine/text/WrittenText.h"
#include "kitlo/Utils.h"
#include "kitlo/bytes/ByteReader.h"
#include "kitlo/messages/SetupMessages.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "kitlo/net/TcpServerAsync.h"

namespace Qel::Tools {

using namespace KitloCore;

namespace {

// From 64 KiB to 4 MiB, in rising order: above the first, movements stay back; from the second on,
// no land is sent; above the third, the next message closes the link. The order matters, since
// what can best wait has to give way first.
constexpr size_t SLOW_LINK = 64 << 10, LAND_AHEAD = 256 << 10, HOPELESS_LINK = 4 << 20;  // bytes that wait for a link
// The text limit counts bytes, not letters. The column limit is for one player and covers those he
// has and those he waits for together.
constexpr size_t LONGEST_TEXT = 1 << 10, MOST_COLUMNS = 4096, MOST_LINES = 30;
// Stays below 2^31 = 2147483648, so a coordinate that passes still fits a 32-bit integer.
constexpr float FARTHEST_STEP = 2e9f;

template <class Message>
Message Read(std::span<const uint8_t> bytes) {
  Message message;
  message.Deserialize(bytes);
  return message;
}

void CheckText(const std::string& text) {
  if (text.size() > LONGEST_TEXT) throw RecordError("a text is too long");
}

// Comparisons with NaN are false, so NaN and infinite positions fail without a test of their own.
// The yaw has no bounds and therefore needs isfinite().
bool IsPlace(const PlayerDataMessage& m) {
  return std::abs(m.PosX) <= FARTHEST_STEP && std::abs(m.PosY) <= FARTHEST_STEP && std::abs(m.PosZ) <= FARTHEST_STEP &&
         std::isfinite(m.Yaw);
}

}  // namespace

// --- RoundsLink

void RoundsLink::SendBytes(std::span<const uint8_t> message) {
  // The test comes before the message is added, so the one that finds too much waiting is dropped
  // together with the link.
  if (_session->Waiting() > HOPELESS_LINK) return Close();
  const std::vector<uint8_t> frame = MultiplayerSocketStream::PackMessage(message);
  // Whatever goes to the session must be counted here and in Tick(), or CountPing() works out a
  // wrong number of bytes taken.
  _sent += frame.size();
  _session->Send(frame);
}

bool RoundsLink::HasRoomForLand() const { return _session->Waiting() < LAND_AHEAD; }

// A slow link may answer late because much is queued before the ping. Progress in the queue then
// counts as hearing from it: with 100000 bytes sent and 60000 waiting, 40000 are taken, and if it
// was 30000 last time, the link is alive. With nothing waiting, progress is not counted.
void RoundsLink::CountPing() {
  const size_t waiting = _session->Waiting(), taken = _sent - waiting;
  if (waiting > 0 && taken > _taken) Hear();
  _taken = taken;
  ++_unanswered;
}

void RoundsLink::Tick() {
  // On a slow link the movements stay in the map for a later tick.
  if (_movements.empty() || _session->Waiting() > SLOW_LINK) return;
  std::vector<uint8_t> frames;
  // The exchange empties the map at once, and its result lives until the loop ends. All frames
  // then leave in a single send.
  for (const auto& [id, data] : std::exchange(_movements, {}))
    MultiplayerSocketStream::PackMessage(data.Serialize(RoundsWorld::VERSION), frames);
  _sent += frames.size();
  _session->Send(frames);
}

void RoundsLink::Close() { _session->Close(); }
const std::string& RoundsLink::Address() const { return _session->Address(); }

// --- Players who come and go

RoundsRoom::RoundsRoom(const HelloMessage& hello, std::span<const uint8_t> init)
    : Founder(hello), Init(init.begin(), init.end()) {}

bool RoundsRoom::Fits(const HelloMessage& hello, std::span<const uint8_t> init) const {
  return hello.MultiplayerType == Founder.MultiplayerType && hello.WorldId == Founder.WorldId && IsSameMap(init);
}

// Compares what follows the heads, which may differ. The min() keeps subspan() within bounds when
// a message is shorter than a head; nothing is left of it then.
bool RoundsRoom::IsSameMap(std::span<const uint8_t> init) const {
  return std::ranges::equal(init.subspan(std::min(init.size(), Message::HEAD_SIZE)),
                            std::span(Init).subspan(std::min(Init.size(), Message::HEAD_SIZE)));
}

// Null for a user who is not in the room. The pointer is good until Remove() erases him.
RoundsPlayer* RoundsRoom::Find(int64_t userId) {
  const auto found = _players.find(userId);
  return found == _players.end() ? nullptr : &found->second;
}

bool RoundsRoom::Enter(const HelloMessage& hello, std::shared_ptr<RoundsLink> link) {
  // Before the entry is made, so that a text that is too long leaves no empty player behind.
  CheckText(hello.NickName);
  RoundsPlayer& player = _players[hello.UserId];
  if (const std::shared_ptr<RoundsLink> old = player.Link) {
    // A link that is still heard from gives way only to the same game at the same address. A
    // silent one gives way to whoever comes with this user id.
    if (!old->IsSilent() && (old->Address() != link->Address() || !IsSameGame(hello))) {
      HelloMessage refusal = hello;
      refusal.ResponseCode = HelloMessage::ID_TAKEN;
      link->Send(refusal);
      return false;
    }
    // Cleared before the old link closes, so that a Lose() for the old link no longer matches and
    // does nothing.
    player.Link = nullptr;
    old->Close();
  }
  // Asked before the new hello replaces the old one below.
  const bool isSameGame = IsSameGame(hello);
  // One who comes back keeps his team; ChooseTeam() decides just for those who have none yet.
  const Team team = player.Hello.Team == Team::None ? ChooseTeam() : player.Hello.Team;
  player.UserId = hello.UserId;
  player.Hello = hello;
  player.Hello.RoomId = Id;
  player.Hello.Team = team;
  player.Hello.NickName = FreeName(hello.UserId, hello.NickName);
  player.Link = std::move(link);
  // The new link has received no land, so the player has to subscribe again.
  player.Columns.clear();
  player.Wanted.clear();
  SendInit(player);
  player.Link->Send(player.Hello);
  if (IsShown(player)) SendToAll(player.Hello, player.UserId);
  for (const auto& [id, other] : _players)
    if (id != player.UserId && other.Link && IsShown(other)) SendLooks(other, *player.Link);
  OnEntered(player, isSameGame);
  // Not earlier, because OnEntered() can still see here what he wore.
  if (!isSameGame) player.Worn.clear();
  return true;
}

// The name that nobody else has here, as games show it: "Thistle 2" for the second Thistle, "#1" for a player who has
// chosen none.
std::string RoundsRoom::FreeName(int64_t userId, const std::string& written) const {
  const std::string chosen = Engine::CleanName(written);
  for (int number = 1;; ++number) {
    const std::string end = (chosen.empty() ? "#" : " ") + std::to_string(number);
    // The name is cut so that the ending fits within the limit: " 2" takes two letters from it, "
    // 10" three. The ending is plain ASCII, so its bytes are its letters.
    const int most = Engine::MOST_LETTERS_OF_NAME - int(end.size());
    const std::string name =
        number == 1 && !chosen.empty() ? chosen : std::string(Engine::FirstLetters(chosen, most)) + end;
    // His own entry does not count, or he could not keep his name when he comes back.
    const auto hasIt = [&](const auto& entry) { return entry.first != userId && entry.second.Hello.NickName == name; };
    if (std::ranges::none_of(_players, hasIt)) return name;
  }
}

void RoundsRoom::SendLooks(const RoundsPlayer& of, RoundsLink& to) const {
  to.Send(of.Hello);
  for (const auto& [type, worn] : of.Worn) to.Send(worn);
  if (of.Place) to.Send(*of.Place);
}

// The player stays in the room without a link, with his name and team, and can come back through
// Enter(). The loss of a link that was replaced meanwhile is ignored.
void RoundsRoom::Lose(int64_t userId, const RoundsLink& link) {
  RoundsPlayer* player = Find(userId);
  if (!player || player->Link.get() != &link) return;
  player->Link = nullptr;
  OnLost(*player);
}

// Erases first, so the farewell goes to those who remain. References to the player are invalid
// afterwards; a second call does nothing.
void RoundsRoom::Remove(int64_t userId) {
  if (_players.erase(userId) == 0) return;
  SendToAll(DisconnectMessage{.UserId = userId});
  OnRemoved(userId);
}

// --- Messages. A link speaks only for its own player.

void RoundsRoom::Receive(int64_t userId, const RoundsLink& link, std::span<const uint8_t> message) {
  if (RoundsPlayer* player = Find(userId); player && player->Link.get() == &link) Handle(*player, message);
}

void RoundsRoom::Handle(RoundsPlayer& player, std::span<const uint8_t> bytes) {
  const int64_t self = player.UserId;
  const auto relay = [&](const auto& message) {
    if (message.UserId == self) SendToAll(message, self);
  };
  switch (MessageType(bytes[1])) {
    case MessageType::PlayerData: {
      const auto data = Read<PlayerDataMessage>(bytes);
      if (data.UserId != self || !IsPlace(data)) return;
      // Kept for SendLooks(), which shows newcomers where he is.
      player.Place = data;
      for (auto& [id, other] : _players)
        if (id != self && other.Link) other.Link->SendMovement(data);
      return;
    }
    case MessageType::RequestHello: {
      const RoundsPlayer* other = Find(Read<RequestHelloMessage>(bytes).RequestId);
      if (other && other->Link && IsShown(*other) && player.Link) SendLooks(*other, *player.Link);
      return;
    }
    case MessageType::Disconnect:
      if (Read<DisconnectMessage>(bytes).UserId == self) {
        // Remove() destroys the player and his pointer to the link, so a copy is needed to close
        // it. `player` must not be touched after that.
        const std::shared_ptr<RoundsLink> link = player.Link;
        Remove(self);
        if (link) link->Close();
      }
      return;
    case MessageType::UpdateNickname: {
      auto name = Read<UpdateNicknameMessage>(bytes);
      CheckText(name.Nickname);
      if (name.UserId != self) return;
      // The message goes out with the name that was really given, which may be cut or numbered.
      player.Hello.NickName = name.Nickname = FreeName(self, name.Nickname);
      return SendToAll(name);
    }
    case MessageType::UpdateEquipment: {
      const auto worn = Read<UpdateEquipmentMessage>(bytes);
      // The bound on the type keeps the map small whatever numbers arrive. The last piece of each
      // type is kept for those who enter later.
      if (worn.UserId == self && worn.ArmorType <= ArmorType::Shield) player.Worn[worn.ArmorType] = worn;
      return relay(worn);
    }
    case MessageType::PlayAnimation:
      return relay(Read<PlayAnimationMessage>(bytes));
    case MessageType::Shoot: {
      const auto shot = Read<ShootMessage>(bytes);
      return shot.IsFinite() ? relay(shot) : void();
    }
    case MessageType::Chat: {
      const auto chat = Read<ChatMessage>(bytes);
      CheckText(chat.Message);
      if (chat.UserId != self) return;
      if (!chat.IsPrivate) return SendToAll(chat);
      if (player.Link) player.Link->Send(chat);
      // One who writes to himself has had his copy from the line above and gets no second one.
      if (RoundsPlayer* to = Find(chat.ReceiverId); to && to->Link && to != &player) to->Link->Send(chat);
      return;
    }
    case MessageType::Subscribe: {
      const auto wanted = Read<SubscribeMessage>(bytes);
      const auto [x, z] = LongToDoubleInt(wanted.Filter);
      // Clearing the low four bits rounds down to a multiple of 16, also below zero: 37 becomes
      // 32, and -5 becomes -16.
      const Chunk2i column(x & ~15, z & ~15, DimensionType(wanted.Dimension));
      if (!RoundsWorld::IsPlace({x, 0, z}, column.Dimension) || !player.Link) return;
      if (player.Columns.size() + player.Wanted.size() >= MOST_COLUMNS) throw RecordError("too many columns");
      // A column is in Columns or in Wanted, not in both. Who asks again hears of no changes in it
      // until it is sent anew, and then it contains them.
      player.Columns.erase(column);
      if (std::ranges::find(player.Wanted, column) == player.Wanted.end()) player.Wanted.push_back(column);
      return;
    }
    case MessageType::Unsubscribe: {
      const auto unwanted = Read<UnsubscribeMessage>(bytes);
      const auto [x, z] = LongToDoubleInt(unwanted.Filter);
      const Chunk2i column(x & ~15, z & ~15, DimensionType(unwanted.Dimension));
      // It may have been sent or still be waiting, so both are cleared; a column that is in
      // neither does no harm.
      player.Columns.erase(column);
      std::erase(player.Wanted, column);
      return;
    }
    case MessageType::SetBlock:
      return Change(player, Read<SetBlockMessage>(bytes));
    case MessageType::UpdateChest: {
      const auto change = Read<UpdateChestMessage>(bytes);
      // UpdateChest() tells whether the change was made, so the item below goes back just when the
      // chest did not take it.
      if (change.UserId != self || UpdateChest(player, change) || !player.Link) return;
      if (change.Operation == UpdateChestMessage::OperationType::Add && change.Items.size() == 1)  // returns the item
        player.Link->Send(ReceiveItemMessage{.Item = change.Items.front(), .UserId = self});
      return;
    }
    default:
      return;
  }
}

// Whoever changes the same few cells all the time would end the links of all who have slow lines. They get such columns
// anew, as they are when there is room again. In rounds that would not do: a column does not tell what was picked up.
void RoundsRoom::SendToColumn(const std::vector<uint8_t>& message, const Chunk2i& column, int64_t except) {
  for (auto& [id, player] : _players) {
    if (id == except || !player.Link || !player.Columns.contains(column)) continue;
    if (!SendsColumnsAnew() || player.Link->HasRoomForLand()) {
      player.Link->SendBytes(message);
      continue;
    }
    // Moves the column back to the queue, so its total with the others stays the same. Further
    // changes in it are skipped for this player until SendLand() sends it whole.
    player.Columns.erase(column);
    player.Wanted.push_back(column);
    player.IsBehind = true;
  }
}

// Who enters where much was built asks for megabytes at once. All of it together would end his link, or hold back what
// he needs to hear meanwhile.
bool RoundsRoom::CanSendLand(int64_t userId) const {
  const auto player = _players.find(userId);
  return player != _players.end() && player->second.Link && !player->second.Wanted.empty() &&
         player->second.Link->HasRoomForLand();
}

// He hears of changes in a column from the moment when it is sent.
void RoundsRoom::SendLand(int64_t userId) {
  // Throws for an unknown player, and the queue must not be empty; CanSendLand() rules out both.
  RoundsPlayer& player = _players.at(userId);
  const Chunk2i column = player.Wanted.front();
  player.Wanted.pop_front();
  player.Columns.insert(column);
  player.Link->Send(World.Diff(column));
  if (player.IsBehind) player.Corrected = RoundsClock::now();  // he may have moved things in its chests meanwhile
  // He is behind until the queue is empty. With three columns waiting, all three sendings renew
  // Corrected, and the third ends it.
  player.IsBehind &= !player.Wanted.empty();
}

// Changes a chest for a player. One who was corrected a moment ago is told its contents again: he may have made this
// change before he heard of the last correction, which then hides it from him.
bool RoundsRoom::UpdateChest(RoundsPlayer& player, const UpdateChestMessage& change, bool isAllowed) {
  const bool isDone = isAllowed && World.Apply(change);
  // Not to the player himself, who has already made the change on his side.
  if (isDone) SendToColumn(change, RoundsWorld::ColumnOf(change.WorldPos, change.Dimension), player.UserId);
  const RoundsClock::time_point now = RoundsClock::now();
  if (isDone && now - player.Corrected > 2 * std::chrono::seconds(SILENCE)) return true;
  // Each refill starts the time anew, so one who keeps moving things is corrected until he pauses
  // for longer than twice SILENCE. A change that is not allowed also gets here, without touching
  // the world.
  player.Corrected = now;
  if (const auto refill = World.Refill(change.WorldPos, change.Dimension); refill && player.Link)
    player.Link->Send(*refill);
  return isDone;
}

// With the spawn at x = 100, x from 94 to 106 is protected and 107 is free: a square of 13 by 13
// blocks, at any height. The differences are taken in 64 bits, since those of far coordinates
// would overflow an int.
bool RoundsRoom::IsProtected(const SetBlockMessage& change, Vector3i spawn) {
  constexpr int64_t SIDE = 7;  // from there to the edge of the square
  return change.Dimension == DimensionType::Upper && std::abs(int64_t(change.WorldPos.x) - spawn.x) < SIDE &&
         std::abs(int64_t(change.WorldPos.z) - spawn.z) < SIDE;
}

// Changes a block. All players hear of changes in the same order, also the one who made them.
void RoundsRoom::Change(RoundsPlayer& player, const SetBlockMessage& change) {
  if (change.UserId != player.UserId) return;
  // MayChange() comes first, so the world stays untouched when the rules of the room forbid the
  // change.
  if (MayChange(player, change) && World.Set(change)) {
    if (change.CurrentBlock.BlockData && ItemId(change.CurrentBlock.BlockData->ItemId) == ItemId::Chest)
      for (auto& [id, other] : _players)  // they may still move things in a chest that stood there before
        if (id != player.UserId) other.Corrected = RoundsClock::now();
    const Chunk2i column = RoundsWorld::ColumnOf(change.WorldPos, change.Dimension);
    SendToColumn(change, column);
    // The one who made the change hears of it even without the column, or when SendToColumn() has
    // just put the column off.
    if (!player.Columns.contains(column) && player.Link) player.Link->Send(change);
    OnChanged(player, change);
  } else if (const auto word = World.Word(change); word && player.Link) {
    player.Link->Send(*word);
  }
}

// --- RoundsVisit

bool RoundsVisit::Fits(const HelloMessage& hello, std::span<const uint8_t> init) const {
  if (hello.MultiplayerType != MultiplayerType::Spectator || hello.WorldId != Founder.WorldId) return false;
  const Vector3i start = SpawnOf(init);
  // The height of the spawn does not matter here.
  return (start.x == _spawn.x && start.z == _spawn.z) || IsSameGame(hello);
}

Vector3i RoundsVisit::SpawnOf(std::span<const uint8_t> init) { return Read<InitSpectatorMessage>(init).SpawnPos; }

void RoundsVisit::SendInit(RoundsPlayer& player) {
  // Works on a fresh copy, so Init stays as the founder sent it, and Fits() of later players is
  // not affected.
  InitSpectatorMessage init = Read<InitSpectatorMessage>(Init);
  init.ReconnectTimeoutInSec = SILENCE;
  player.Link->Send(init);
}

void RoundsVisit::Handle(RoundsPlayer& player, std::span<const uint8_t> bytes) {
  if (MessageType(bytes[1]) == MessageType::ChatRequest && player.Link)
    for (const ChatResponseMessage& line : _lines) player.Link->Send(line);
  if (MessageType(bytes[1]) == MessageType::Chat) {
    const auto chat = Read<ChatMessage>(bytes);
    // The length is tested here too, since the room's own check comes after the line would be
    // stored.
    if (chat.UserId == player.UserId && !chat.IsPrivate && chat.Message.size() <= LONGEST_TEXT)
      _lines.push_back({.UserId = chat.UserId,
                        .WorldId = Founder.WorldId,
                        .NickName = player.Hello.NickName,
                        .Message = chat.Message});
    // At most one line was added, so removing the oldest one is enough.
    if (_lines.size() > MOST_LINES) _lines.erase(_lines.begin());
  }
  // Must be last: a Disconnect erases the player that `player` refers to.
  RoundsRoom::Handle(player, bytes);
}

}  // namespace Qel::Tools
