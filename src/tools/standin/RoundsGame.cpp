#include "tools/standin/RoundsGame.h"

#include <algorithm>
#include <cmath>

#include "kitlo/bytes/ByteReader.h"

namespace Qel::Tools {

using namespace KitloCore;

namespace {

constexpr double AFTER_THE_LAST = 20, AFTER_THE_SECOND = 60, AFTER_THE_EIGHTH = 5;  // s until the round starts
constexpr double TO_COME_BACK = 60, AFTER_THE_END = 60;
constexpr int LAST_SECONDS = 60;  // of a round's time, when players are told that it is limited
constexpr float HARDEST_HIT = 30, MOST_HEALING = 8;
constexpr size_t MOST_LYING = 3000, STACKS_AT_SOURCE = 4;
constexpr size_t MOST_ENCHANTMENTS = 40;  // on one item; there are 36

void Check(const MinigameItem& item) {  // limits the memory that the items of a round take
  if (item.Enchants.size() > MOST_ENCHANTMENTS) throw RecordError("an item has too many enchantments");
}

template <class Message>
Message ReadAs(std::span<const uint8_t> bytes) {
  Message message;
  message.Deserialize(bytes);
  if constexpr (requires { message.Item; }) Check(message.Item);
  if constexpr (requires { message.Items; }) std::ranges::for_each(message.Items, Check);
  return message;
}

struct StartOfGame {  // a message without fields of its own
  static std::vector<uint8_t> Serialize(uint8_t version) {
    std::vector<uint8_t> bytes = SystemMessage().Serialize(version);
    bytes.resize(Message::HEAD_SIZE);
    bytes[1] = uint8_t(MessageType::StartGame);
    return bytes;
  }
};

}  // namespace

MinigameItem RoundsGame::Things(ItemId kind, int count, uint8_t decor) {
  MinigameItem item;
  item.ItemId = kind;
  item.DecorId = decor;
  item.SetStackCount(count);
  return item;
}

// --- Players who come and go

bool RoundsGame::Fits(const HelloMessage& hello, std::span<const uint8_t> init) const {
  if (!RoundsRoom::Fits(hello, init)) return false;
  if (const auto known = _fighters.find(hello.UserId); known != _fighters.end() && Knows(hello.UserId))
    return _state != WorldState::GameEnded && (known->second.Plays() || IsSameGame(hello));
  const auto here = std::ranges::count_if(_fighters, [](const auto& entry) { return !entry.second.HasLeft; });
  return _state == WorldState::Pending && here < ROOM_SIZE;
}

Team RoundsGame::SmallestTeam(Team except) const {
  std::map<Team, int> sizes;
  for (const auto& [team, place] : _spawns) sizes[team] = 0;
  for (const auto& [user, fighter] : _fighters)
    if (!fighter.HasLeft) ++sizes[fighter.Team];
  sizes.erase(except);
  return std::ranges::min_element(sizes, {}, [](const auto& entry) { return entry.second; })->first;
}

void RoundsGame::OnEntered(RoundsPlayer& player, bool isSameGame) {
  const auto [entry, isNew] = _fighters.try_emplace(player.UserId);
  Fighter& fighter = entry->second;
  fighter.UserId = player.UserId;
  fighter.Team = player.Hello.Team;
  fighter.Name = player.Hello.NickName;
  if (isNew || fighter.IsLost) SendToAll(SystemMessage{.Message = fighter.Name + " connected"});
  fighter.IsLost = false;
  if (isNew) _lastCame = _now;
  if (!IsRunning()) return;
  player.Link->Send(StartOfGame());
  OnCameBack(player);
  if (fighter.Health <= 0)  // the greeting lets him seem alive to the others
    SendToAll(UpdateHealthMessage{.UserId = player.UserId, .MaxHealth = FULL_HEALTH}, player.UserId);
  for (const auto& [user, other] : _fighters)
    if (other.Plays())
      player.Link->Send(UpdateHealthMessage{.UserId = user, .Health = other.Health, .MaxHealth = FULL_HEALTH});
  TakeOff(player, fighter, isSameGame);
  if (!isSameGame) {  // a program that was started anew has no quick slots
    for (const MinigameItem& item : fighter.Backpack.TakeAll())
      player.Link->Send(ReceiveItemMessage{.Item = item, .UserId = player.UserId});
    return;
  }
  const auto worn = [&](ArmorType type) {
    const auto piece = player.Worn.find(type);
    return piece == player.Worn.end() ? MinigameItem() : piece->second.Item;
  };
  player.Link->Send(UpdateInventoryMessage{.UserId = player.UserId,
                                           .Helmet = worn(ArmorType::Helmet),
                                           .Chestplate = worn(ArmorType::Chestplate),
                                           .Leggings = worn(ArmorType::Leggings),
                                           .Boots = worn(ArmorType::Boots),
                                           .Items = fighter.Backpack.PutInOrder()});
}

// Puts into the backpack what the player wore and cannot get back on his body: a program that was started anew wears
// nothing, and the message with the inventory has no place for the shield on the left arm.
void RoundsGame::TakeOff(RoundsPlayer& player, Fighter& fighter, bool isSameGame) {
  for (auto& [type, worn] : player.Worn) {
    const bool isOff = type == ArmorType::Shield || (!isSameGame && type != ArmorType::InHand);
    if (isOff && worn.Item.ItemId != ItemId::Air) fighter.Backpack.Give(std::exchange(worn.Item, {}));
  }
}

// A player who has lost his link vanishes for the others, but his place waits for a while. So does that of whoever is
// out and watches; but if he starts his game anew, he wants to play.
void RoundsGame::OnLost(RoundsPlayer& player) {
  if (_state == WorldState::GameEnded) return Remove(player.UserId);
  Fighter& fighter = _fighters[player.UserId];
  fighter.IsLost = true;
  fighter.LostAt = _now;
  SendToAll(DisconnectMessage{.UserId = player.UserId});
  SendToAll(SystemMessage{.Message = fighter.Name + " disconnected"});
}

void RoundsGame::OnRemoved(int64_t userId) {
  Fighter& fighter = _fighters[userId];
  if (!fighter.IsLost) SendToAll(SystemMessage{.Message = fighter.Name + " disconnected"});
  if (_state == WorldState::Pending) return void(_fighters.erase(userId));
  if (fighter.Plays()) fighter.OutAt = fighter.LastHereAt(_now);
  fighter.HasLeft = true;
  fighter.Backpack = {};
}

RoundsGame::Fighter* RoundsGame::FindFighter(int64_t userId) {
  const auto found = _fighters.find(userId);
  return found == _fighters.end() ? nullptr : &found->second;
}

bool RoundsGame::IsShown(const RoundsPlayer& player) const {
  const auto fighter = _fighters.find(player.UserId);
  return fighter == _fighters.end() || fighter->second.Plays();
}

bool RoundsGame::IsOver() const {
  return RoundsRoom::IsOver() || (_state == WorldState::GameEnded && _now - _ended > AFTER_THE_END);
}

// --- The round, from the first player to the results

void RoundsGame::Tick(RoundsClock::time_point now) {
  const std::chrono::duration<double> since = now - _lastTick.value_or(now);
  _lastTick = now;
  _now += since.count() * _haste;
  std::vector<int64_t> gone;
  for (const auto& [user, fighter] : _fighters)
    if (fighter.IsLost && !fighter.HasLeft && _now - fighter.LostAt > TO_COME_BACK) gone.push_back(user);
  for (const int64_t user : gone) Remove(user);
  if (_state == WorldState::Pending) Wait();
  if (!IsRunning()) return;
  Run();
  if (PlayedFor() > _longest - LAST_SECONDS && !std::exchange(_isEndTold, true))
    SendToAll(SystemMessage{.Message = std::to_string(LAST_SECONDS)});
  if (TeamsThatPlay().size() < 2 || PlayedFor() > _longest) return End();
  TellWhoIsAlone();
}

// All foes of one team have lost their links, and the round ends when the last of them has not come back in time. Those
// who stand alone on the map hear when that is.
void RoundsGame::TellWhoIsAlone() {
  const std::set<Team> here = TeamsThatAreHere();
  double end = 0;
  for (const auto& [user, fighter] : _fighters)
    if (fighter.Plays() && !here.contains(fighter.Team)) end = std::max(end, fighter.LostAt + TO_COME_BACK);
  const bool isAlone = here.size() == 1 && end > 0;
  if (std::exchange(_isAloneTold, isAlone) || !isAlone) return;
  SendToAll(SystemMessage{.Message = std::to_string(int(std::ceil(std::min(end, _began + _longest) - _now)))});
}

std::set<Team> RoundsGame::TeamsThatPlay() const {
  std::set<Team> teams;
  for (const auto& [user, fighter] : _fighters)
    if (fighter.Plays()) teams.insert(fighter.Team);
  return teams;
}

std::set<Team> RoundsGame::TeamsThatAreHere() const {
  std::set<Team> teams;
  for (const auto& [user, fighter] : _fighters)
    if (fighter.Plays() && !fighter.IsLost) teams.insert(fighter.Team);
  return teams;
}

void RoundsGame::Wait() {
  std::set<Team> teams;
  int here = 0;
  for (const auto& [user, fighter] : _fighters) {
    if (fighter.IsLost) continue;
    teams.insert(fighter.Team);
    ++here;
  }
  if (teams.size() < 2) {
    _haveFoes = -1;
    _told = 0;
    return here > 1 ? ChangeSides() : void();
  }
  if (_haveFoes < 0) _haveFoes = _lastCame = _now;
  double start = std::min(_lastCame + AFTER_THE_LAST, _haveFoes + AFTER_THE_SECOND);
  if (here == ROOM_SIZE) start = std::min(start, _lastCame + AFTER_THE_EIGHTH);
  const int left = int(std::ceil(start - _now));
  if (left <= 0) return Start();
  const bool isRound = left <= 5 || left == 10 || left % 20 == 0;
  if (std::exchange(_told, left) != left && isRound) SendToAll(SystemMessage{.Message = std::to_string(left)});
}

// All who wait are of one team, because the others have left: one of them goes to another.
void RoundsGame::ChangeSides() {
  for (auto& [user, fighter] : _fighters) {
    if (fighter.IsLost) continue;
    RoundsPlayer& player = *Find(user);
    player.Hello.Team = fighter.Team = SmallestTeam(fighter.Team);
    SendToAll(DisconnectMessage{.UserId = user}, user);  // games take a known player's new team only after he has left
    return SendToAll(player.Hello);
  }
}

// Each player is greeted anew, which puts him on his place and renews his land.
void RoundsGame::Start() {
  _state = WorldState::InGame;
  _began = _now;
  Begin();
  for (auto& [user, player] : Players()) {
    player.IsBehind = !player.Columns.empty();
    player.Columns.clear();
    player.Wanted.clear();
    if (player.Link) player.Link->Send(player.Hello);
  }
  SendToAll(StartOfGame());
  for (auto& [user, fighter] : _fighters) SetHealth(fighter, FULL_HEALTH);
  for (auto& [user, fighter] : _fighters) {
    fighter.Backpack = {};
    Equip(fighter);
  }
}

// When the time is up, only those win who are still there.
void RoundsGame::End() {
  _state = WorldState::GameEnded;
  _ended = _now;
  std::set<Team> winners = TeamsThatAreHere();
  if (winners.empty()) winners = TeamsThatPlay();
  EndGameMessage end;
  for (const auto& [user, fighter] : _fighters)
    end.Results.push_back({.UserId = user,
                           .Team = fighter.Team,
                           .IsWinner = !fighter.HasLeft && winners.contains(fighter.Team),
                           .NickName = fighter.Name});
  std::ranges::stable_sort(end.Results, [this](const PlayerResultData& a, const PlayerResultData& b) {
    if (a.IsWinner != b.IsWinner) return a.IsWinner;
    const Fighter &first = _fighters.at(a.UserId), &second = _fighters.at(b.UserId);
    if (first.Plays() != second.Plays()) return first.Plays();
    return first.Plays() ? first.Health > second.Health : first.OutAt > second.OutAt;
  });
  SendToAll(end);
}

// --- Health

void RoundsGame::SetHealth(Fighter& fighter, float health) {
  fighter.Health = std::clamp(health, 0.0f, FULL_HEALTH);
  SendToAll(UpdateHealthMessage{.UserId = fighter.UserId, .Health = fighter.Health, .MaxHealth = FULL_HEALTH});
}

void RoundsGame::Harm(Fighter& fighter, float harm) {
  if (!fighter.Plays() || fighter.Health <= 0) return;
  SetHealth(fighter, fighter.Health - harm);
  if (fighter.Health > 0) return;
  fighter.DiedAt = _now;
  OnDied(fighter);
}

void RoundsGame::PutOut(Fighter& fighter) {
  if (!fighter.Plays()) return;
  fighter.IsOut = true;
  fighter.OutAt = fighter.LastHereAt(_now);
  if (IsRunning() && TeamsThatPlay().size() < 2) End();  // at once: the last one may fall before the next tick
}

void RoundsGame::PutOut(Team team) {
  for (auto& [user, fighter] : _fighters)
    if (fighter.Team == team) PutOut(fighter);
}

// Harm without another player is told to the victim alone, or the others would take it for a blow.
void RoundsGame::Hit(RoundsPlayer& player, Fighter& from, const HitMessage& told) {
  HitMessage hit = told;
  hit.Damage = hit.TargetId == 0 ? hit.Damage : HarmOf(hit);
  if (hit.UserId != player.UserId || !from.Plays() || !hit.IsFinite() || hit.Damage < 0) return;
  if (hit.TargetId == 0) {
    if (player.Link) player.Link->Send(hit);
    return Harm(from, hit.Damage);
  }
  Fighter* target = FindFighter(hit.TargetId);
  if (!target || !target->Plays() || target->IsLost || target->Health <= 0) return;
  if (target->Team == from.Team || from.Health <= 0) return;
  std::array<double, 2>& last = from.Hits.try_emplace(hit.TargetId, std::array{-1.0, -1.0}).first->second;
  if (_now - last[0] < 1) return;  // at most two blows a second
  last = {last[1], _now};
  hit.Damage = std::min(hit.Damage, HARDEST_HIT);
  SendToAll(hit);
  Harm(*target, hit.Damage);
}

// --- Items

void RoundsGame::Give(Fighter& fighter, MinigameItem item) {
  const RoundsPlayer* player = Find(fighter.UserId);
  if (player && player->Link) player->Link->Send(ReceiveItemMessage{.Item = item, .UserId = fighter.UserId});
  fighter.Backpack.Give(std::move(item));
}

KitloCore::Guid RoundsGame::Lay(DropItemMessage drop) {
  drop.Guid = KitloCore::Guid::NewGuid();
  if (World.LyingCount() >= MOST_LYING || !World.Drop(drop)) return {};
  SendToColumn(drop, RoundsWorld::ColumnOf(drop.WorldPos, drop.Dimension));
  return drop.Guid;
}

void RoundsGame::Pour(Source& source) {
  if (source.Item.StackCount() < 1 || _now < source.Next) return;
  source.Next = std::max(source.Next + source.Interval, _now);
  std::erase_if(source.Lying, [this](const KitloCore::Guid& guid) { return !World.Lies(guid); });
  DropItemMessage drop{.WorldPos = source.Place, .Item = source.Item};
  int lying = 0;
  for (const KitloCore::Guid& guid : source.Lying) lying += World.CountOf(guid);
  if (lying + source.Item.StackCount() > source.Most) return;
  if (source.Lying.size() >= STACKS_AT_SOURCE) {
    const KitloCore::Guid first = source.Lying.front();
    drop.Item.SetStackCount(World.Take(first)->Item.StackCount() + drop.Item.StackCount());
    SendToColumn(CollectItemMessage{.Guid = first}, RoundsWorld::ColumnOf(source.Place, drop.Dimension));
    source.Lying.erase(source.Lying.begin());
  }
  source.Lying.push_back(Lay(std::move(drop)));
}

void RoundsGame::Drop(Fighter& by, DropItemMessage drop) {
  if (drop.UserId != by.UserId || drop.Item.StackCount() < 1 || drop.Item.StackCount() > 64) return;
  if (drop.FromBackpack)
    drop.Item.SetStackCount(drop.Item.StackCount() - by.Backpack.CountFalse(drop.Item, false));
  else
    by.Backpack.Decline(drop.Item);  // he may have had no room for it
  if (drop.Item.StackCount() < 1) return;
  Lay(std::move(drop));
}

// Gives a lying item to the first who asks for it. Nobody gets one that has fallen out of the world.
void RoundsGame::Collect(Fighter& by, const CollectItemMessage& wanted) {
  const bool isLost = wanted.UserId == 0;
  if (!isLost && (wanted.UserId != by.UserId || !by.Plays() || by.Health <= 0)) return;
  const std::optional<DropItemMessage> taken = World.Take(wanted.Guid);
  if (!taken) return;
  const Chunk2i column = RoundsWorld::ColumnOf(taken->WorldPos, taken->Dimension);
  if (isLost) return SendToColumn(wanted, column);
  SendToColumn(wanted, column, by.UserId);
  if (const RoundsPlayer* player = Find(by.UserId); player && player->Link) player->Link->Send(wanted);
  by.Backpack.Give(taken->Item);
}

// Moves items in and out of a chest. When two reach into it at the same time, the later one gives back what he has not
// got.
void RoundsGame::Move(RoundsPlayer& player, Fighter& by, UpdateChestMessage change) {
  using enum UpdateChestMessage::OperationType;
  if (change.UserId != by.UserId || change.Items.size() != 1 || change.Operation == Refill) return;
  MinigameItem& moved = change.Items.front();
  if (change.Operation == Add) moved.SetStackCount(moved.StackCount() - by.Backpack.CountFalse(moved, true));
  if (UpdateChest(player, change, IsRunning() && by.Plays() && moved.StackCount() > 0)) return;
  if (change.Operation == Add && moved.StackCount() > 0) return Give(by, moved);
  if (change.Operation == Remove && player.Link) TakeBack(by, by.Backpack.ReclaimGain(moved));
}

void RoundsGame::TakeBack(const Fighter& fighter, const std::vector<MinigameItem>& items) {
  const RoundsPlayer* player = Find(fighter.UserId);
  if (!player || !player->Link) return;
  for (const MinigameItem& item : items)
    player->Link->Send(KitloCore::RemoveFromInventory{.UserId = fighter.UserId, .Item = item});
}

// An item leaves a slot. Without a slot, his game tells how many of the pieces that he must give back it has taken out.
void RoundsGame::Lose(Fighter& fighter, const MinigameItem& item) {
  if (item.BackpackId() >= 0) return fighter.Backpack.Lose(item);
  if (auto own = fighter.Backpack.Return(item.StackCount())) Give(fighter, std::move(*own));
  TakeBack(fighter, fighter.Backpack.ReclaimRest());
}

// --- Messages

bool RoundsGame::IsAlive(const RoundsPlayer& player) {
  const Fighter* fighter = FindFighter(player.UserId);
  return IsRunning() && fighter && fighter->Plays() && fighter->Health > 0;
}

bool RoundsGame::MayChange(const RoundsPlayer& player, const SetBlockMessage& change) {
  return IsAlive(player) &&
         std::ranges::none_of(_spawns, [&](const auto& team) { return IsProtected(change, team.second); });
}

void RoundsGame::Handle(RoundsPlayer& player, std::span<const uint8_t> bytes) {
  Fighter* fighter = FindFighter(player.UserId);
  if (!fighter) return;
  switch (MessageType(bytes[1])) {
    case MessageType::Hit:
      return IsRunning() ? Hit(player, *fighter, ReadAs<HitMessage>(bytes)) : void();
    case MessageType::UpdateHealth: {
      const float more = ReadAs<UpdateHealthMessage>(bytes).ChangeHealth;
      if (IsRunning() && fighter->Plays() && fighter->Health > 0 && more > 0 && more <= MOST_HEALING)
        SetHealth(*fighter, fighter->Health + more);
      return;
    }
    case MessageType::DropItem:
      return IsRunning() ? Drop(*fighter, ReadAs<DropItemMessage>(bytes)) : void();
    case MessageType::CollectItem:
      return IsRunning() ? Collect(*fighter, ReadAs<CollectItemMessage>(bytes)) : void();
    case MessageType::ReceiveItem:
      return fighter->Backpack.Gain(ReadAs<ReceiveItemMessage>(bytes).Item);
    case MessageType::RemoveFromInventory:
      return Lose(*fighter, ReadAs<KitloCore::RemoveFromInventory>(bytes).Item);
    case MessageType::UpdateChest:
      return Move(player, *fighter, ReadAs<UpdateChestMessage>(bytes));
    case MessageType::UpdateNickname:
      RoundsRoom::Handle(player, bytes);
      fighter->Name = player.Hello.NickName;
      return;
    default:
      return RoundsRoom::Handle(player, bytes);
  }
}

}  // namespace Qel::Tools
