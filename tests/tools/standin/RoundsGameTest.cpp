// The rules of rounds. The test turns their clock, and reads what players are told without any connection.
#include "tools/standin/RoundsGame.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "kitlo/Utils.h"
#include "kitlo/messages/SetupMessages.h"
#include "kitlo/net/MultiplayerSocketStream.h"
#include "kitlo/net/TcpServerAsync.h"

namespace Qel::Tools {
namespace {

using namespace KitloCore;

constexpr Vector3i HOME{0, 6, 0}, THEIRS{64, 6, 64}, CHEST{32, 6, 32}, EGG{48, 6, 48};

// Stands for a player's connection. Send gets the frames of the game as the network would, takes
// the messages out of them and keeps them, and Heard decodes those of one kind, in the order in
// which they came. A new Ear has heard nothing.
class Ear final : public ITcpSessionAsync {
 public:
  void StartListening() override {}
  void Close() override {}
  void ComeFirst() override {}
  const std::string& Address() const override { return _address; }
  size_t Waiting() override { return 0; }
  void Send(std::span<const uint8_t> frames) override {
    std::span<const uint8_t> message;
    // One call may bring several messages. TryReceive moves the offset on until no whole message
    // is left, and each is copied, as the span does not own its bytes.
    for (size_t offset = 0; _stream.TryReceive(frames, offset, message);)
      _heard.emplace_back(message.begin(), message.end());
  }

  template <class Message>
  std::vector<Message> Heard() const {
    std::vector<Message> all;
    for (const std::vector<uint8_t>& message : _heard)
      if (MessageType(message[1]) == Message::TYPE) all.emplace_back().Deserialize(message);
    return all;
  }

 private:
  const std::string _address = "127.0.0.1";
  MultiplayerSocketStream _stream{false};
  std::vector<std::vector<uint8_t>> _heard;
};

// Runs a game without a network. Open makes it, Come links a player to a fresh Ear, and Say sends
// a message through the link which Links has for its UserId. Wait moves the clock by hand, so
// minutes pass at once; it runs on from one Begin to the next within a test.
class RoundsGameTest : public testing::Test {
 protected:
  // Any sort but SkyWars and SnowballFight gets the message of EggWars, BedWars too. Only Team 2
  // has an egg.
  void Open(MultiplayerType sort) {
    const std::map<Team, Vector3i> spawns = {{Team::Team_1, HOME}, {Team::Team_2, THEIRS}};
    const HelloMessage hello{.UserId = 1, .MultiplayerType = sort};
    Game = RoundsGame::Make(
        hello,
        sort == MultiplayerType::SkyWars
            ? InitSkyWarsMessage{.TeamSpawnPoints = spawns, .Chests = Chests, .MultiplayerType = sort}.Serialize(5)
        : sort == MultiplayerType::SnowballFight
            ? InitSnowballFightMessage{.TeamSpawnPoints = spawns}.Serialize(5)
            : InitEggWarsMessage{.Eggs = {{Team::Team_2, EGG}}, .TeamSpawnPoints = spawns, .MultiplayerType = sort}
                  .Serialize(5),
        1);
    Ears.clear();
  }
  // Replaces the player's Ear, so Heard starts anew with each return. Without a room he counts as
  // one who has started his game afresh; the RoomId of an earlier HelloMessage shows that he comes
  // back.
  void Come(int64_t user, const std::string& name = "Thistle", KitloCore::Guid room = {}) {
    Ears[user] = std::make_shared<Ear>();
    Links[user] = std::make_shared<RoundsLink>(Ears[user]);
    Game->Enter({.UserId = user, .RoomId = room, .NickName = name}, Links[user]);
  }
  // The first tick starts the countdown of 20 seconds, the second ends it. A health message for
  // each player then shows that the round is on. Odd numbers play against even ones.
  void Begin(MultiplayerType sort, int players = 2) {
    Open(sort);
    for (int64_t user = 1; user <= players; ++user) Come(user);
    Game->Tick(_now);
    Wait(20);
    ASSERT_EQ(Ears[1]->Heard<UpdateHealthMessage>().size(), size_t(players));
  }
  // Cuts the link without a word from the player, unlike a DisconnectMessage, which he sends
  // himself.
  void Lose(int64_t user) { static_cast<RoundsRoom&>(*Game).Lose(user, *Links[user]); }
  void Wait(int seconds) { Game->Tick(_now += std::chrono::seconds(seconds)); }
  template <class Message>
  void Say(const Message& message) {
    Game->Receive(message.UserId, *Links[message.UserId], message.Serialize(5));
  }
  void PutApple(int64_t user, int slot) {
    MinigameItem apple;
    apple.ItemId = ItemId::Apple;
    apple.SetStackCount(1);
    apple.SetBackpackId(slot);
    Say(UpdateChestMessage{.UserId = user, .WorldPos = CHEST, .Items = {apple}});
  }
  std::vector<MinigameItem> ChestAt(Vector3i place) {
    const auto chest = Game->World.Refill(place, DimensionType::Upper);
    return chest ? chest->Items : std::vector<MinigameItem>();
  }
  float HealthOf(int64_t user) {
    float last = -1;
    for (const auto& health : Ears[user]->Heard<UpdateHealthMessage>())
      if (health.UserId == user) last = health.Health;
    return last;
  }

  std::vector<int64_t> Places() const {  // the players in the order of the results
    // at(0) throws if no EndGameMessage has come, so the tests that call this also show that the
    // round is over.
    const EndGameMessage end = Ears.at(1)->Heard<EndGameMessage>().at(0);
    std::vector<int64_t> order;
    for (const PlayerResultData& result : end.Results) order.push_back(result.UserId);
    return order;
  }

  std::unordered_map<Vector3i, ChestRarity> Chests = {{CHEST, ChestRarity::Middle}};
  std::shared_ptr<RoundsGame> Game;
  std::map<int64_t, std::shared_ptr<Ear>> Ears;
  std::map<int64_t, std::shared_ptr<RoundsLink>> Links;

 private:
  RoundsClock::time_point _now{};
};

TEST_F(RoundsGameTest, ChestsAreFilledAnewAroundWhatLiesThere) {
  Begin(MultiplayerType::SkyWars);
  const auto chest = [&] {
    std::map<int, ItemId> kinds;
    for (const MinigameItem& item : ChestAt(CHEST)) kinds[item.BackpackId()] = item.ItemId;
    return kinds;
  };
  // Fills slot after slot until 25 are taken, so that two stay free for the refill after 250
  // seconds, which must add to the chest and not replace its things.
  for (int slot = 0; chest().size() < 25; ++slot) PutApple(1, slot);
  const auto before = chest();
  Wait(250);
  const auto now = chest();
  EXPECT_EQ(now.size(), 27u);
  EXPECT_TRUE(std::ranges::includes(now, before));
  PutApple(2, 40);
  EXPECT_EQ(Ears[2]->Heard<UpdateChestMessage>().size(), 1u) << "he may have put it there before he heard";
}

// The column that is on its way to him when the round begins does not hold them, and takes the place of what he sees.
TEST_F(RoundsGameTest, WhoPutsThingsIntoAChestAtOnceStillSeesThemThere) {
  Open(MultiplayerType::SkyWars);
  for (const int64_t user : {1, 2}) Come(user);
  const auto watch = [&] {
    Say(SubscribeMessage{.UserId = 1, .Filter = MakeLong(CHEST.x, CHEST.z)});
    Game->SendLand(1);
  };
  watch();
  Wait(0);
  Wait(20);
  watch();
  PutApple(1, 40);
  const auto told = Ears[1]->Heard<UpdateChestMessage>();
  ASSERT_FALSE(told.empty());
  EXPECT_EQ(told.back().Items.back().ItemId, ItemId::Apple);
}

TEST_F(RoundsGameTest, NobodyGetsTntWhichNothingLights) {
  // Has to happen before Begin, which hands the chests over to the game. CHEST lies in the row
  // too, at i = 32, so there are 200 chests, half of each rarity.
  for (int i = 0; i < 200; ++i) Chests[{i, 6, 32}] = i % 2 ? ChestRarity::Middle : ChestRarity::High;
  Begin(MultiplayerType::SkyWars);
  int64_t found = 0;
  for (const auto& [place, rarity] : Chests)
    found += std::ranges::count(ChestAt(place), ItemId::TNT, &MinigameItem::ItemId);
  EXPECT_EQ(found, 0);
  Begin(MultiplayerType::EggWars);
  const auto goods = Ears[1]->Heard<InitEggWarsMessage>().at(0).Goods;
  EXPECT_FALSE(goods.empty());
  EXPECT_EQ(std::ranges::count(goods, ItemId::TNT, &MinigameShopItem::ItemId), 0);
}

// Games draw names from a short list for those who have chosen none.
TEST_F(RoundsGameTest, NoTwoHaveOneName) {
  Open(MultiplayerType::SkyWars);
  for (const int64_t user : {1, 2, 3}) Come(user);
  // He comes back under the same name and must get his "Thistle 2" again, not a new number.
  Lose(2);
  Come(2);
  const auto names = [&](int64_t user) {
    std::map<int64_t, std::string> all;
    for (const auto& hello : Ears[user]->Heard<HelloMessage>()) all[hello.UserId] = hello.NickName;
    for (const auto& renamed : Ears[user]->Heard<UpdateNicknameMessage>()) all[renamed.UserId] = renamed.Nickname;
    return all;
  };
  using Names = std::map<int64_t, std::string>;
  for (const int64_t user : {1, 2, 3})
    EXPECT_EQ(names(user), (Names{{1, "Thistle"}, {2, "Thistle 2"}, {3, "Thistle 3"}})) << user;
  Say(UpdateNicknameMessage{.UserId = 3, .Nickname = "Birch"});
  Say(UpdateNicknameMessage{.UserId = 1, .Nickname = "Birch"});
  for (const int64_t user : {1, 2, 3})
    EXPECT_EQ(names(user), (Names{{1, "Birch 2"}, {2, "Thistle 2"}, {3, "Birch"}})) << user;
  std::string longest, cut;  // players see the first 25 letters of a name
  // 23 letters go into `cut` and two into `longest`, which has 25 once `cut` is added. An ü is one
  // letter but two bytes in UTF-8, so names must be cut by letters. With " 2" behind it, `cut` has
  // 25 as well.
  for (int i = 0; i < 25; ++i) (i < 23 ? cut : longest) += "ü";
  longest += cut;
  for (const int64_t user : {1, 2})
    Say(UpdateNicknameMessage{.UserId = user, .Nickname = longest + " is a name that reads like a line of the server"});
  EXPECT_EQ(names(3), (Names{{1, longest}, {2, cut + " 2"}, {3, "Birch"}}));
}

TEST_F(RoundsGameTest, AllReadWhoHasComeAndGone) {
  // Gives only the lines since its last call, as `seen` stays in the lambda. "disconnected" ends
  // with "connected", so one comparison finds both.
  auto read = [&, seen = size_t(0)]() mutable {
    std::string news;
    const auto lines = Ears[1]->Heard<SystemMessage>();
    for (; seen < lines.size(); ++seen)
      if (lines[seen].Message.ends_with("connected")) news += lines[seen].Message + ", ";
    return news;
  };
  Open(MultiplayerType::SkyWars);
  Come(1, "Fern");
  Come(2, "Moss");
  Say(DisconnectMessage{.UserId = 2});
  EXPECT_EQ(read(), "Fern connected, Moss connected, Moss disconnected, ") << "before the start";
  Come(2, "Moss");
  Come(3, "Ivy");
  Game->Tick({});
  Wait(20);
  read();
  Say(UpdateNicknameMessage{.UserId = 2, .Nickname = "Reed"});
  Lose(2);
  Come(2, "Reed");
  Lose(2);
  Wait(61);
  EXPECT_EQ(read(), "Reed disconnected, Reed connected, Reed disconnected, ") << "not again when his place is given up";
}

TEST_F(RoundsGameTest, SnowballsHarm) {
  // Of 20 a snowball takes 3 in a SnowballFight and 1 elsewhere. The server must work this out
  // itself, since the message has no damage.
  constexpr std::pair<MultiplayerType, float> CASES[] = {{MultiplayerType::SnowballFight, 17},
                                                         {MultiplayerType::EggWars, 19},
                                                         {MultiplayerType::BedWars, 19},
                                                         {MultiplayerType::SkyWars, 19}};
  for (const auto& [sort, left] : CASES) {
    Begin(sort);
    Say(HitMessage{.UserId = 1, .TargetId = 2, .DirectionX = 1});  // games report no damage for them
    EXPECT_EQ(HealthOf(2), left) << ToString(sort);
  }
}

// He vanishes for the others, and a blow at him comes from no honest game.
TEST_F(RoundsGameTest, NobodyStrikesWhoHasLostHisLink) {
  Begin(MultiplayerType::SkyWars);
  const HitMessage blow{.UserId = 1, .TargetId = 2, .DirectionX = 1, .Damage = 5};
  Lose(2);
  Say(blow);
  EXPECT_TRUE(Ears[1]->Heard<HitMessage>().empty());
  Come(2);
  EXPECT_EQ(HealthOf(2), 20);
  Say(blow);
  EXPECT_EQ(HealthOf(2), 15);
}

// His game has taken over what the server knew of him, and has forgotten what else it said on the old link.
TEST_F(RoundsGameTest, WhoHasANewLinkIsNotHeardOnTheOldOne) {
  Begin(MultiplayerType::SkyWars);
  const size_t before = ChestAt(CHEST).size();
  const std::shared_ptr<RoundsLink> old = Links[2];
  Come(2, "Thistle", Ears[2]->Heard<HelloMessage>().front().RoomId);
  // Puts the old link back into Links, so that the next apple is sent through it, and keeps the
  // new one for the second try.
  const std::shared_ptr<RoundsLink> now = std::exchange(Links[2], old);
  PutApple(2, 40);
  EXPECT_EQ(ChestAt(CHEST).size(), before);
  Links[2] = now;
  PutApple(2, 40);
  EXPECT_EQ(ChestAt(CHEST).size(), before + 1);
}

TEST_F(RoundsGameTest, AMinuteBeforeTheEndOfItsTimeAllHearOfIt) {
  constexpr std::pair<MultiplayerType, int> CASES[] = {
      {MultiplayerType::SnowballFight, 8}, {MultiplayerType::EggWars, 25}, {MultiplayerType::SkyWars, 12}};
  for (const auto& [sort, minutes] : CASES) {
    SCOPED_TRACE(ToString(sort));
    Begin(sort);
    std::map<int64_t, size_t> before;  // who has come, and the countdown to the start
    for (const int64_t user : {1, 2}) before[user] = Ears[user]->Heard<SystemMessage>().size();
    // With 8 minutes: 419 seconds pass in silence, at 421 the "60" comes, at 441 and 479 nothing
    // more, and at 481 the round is over.
    Wait(60 * (minutes - 1) - 1);
    EXPECT_EQ(Ears[2]->Heard<SystemMessage>().size(), before[2]);
    for (const int seconds : {2, 20, 38}) Wait(seconds);
    for (const int64_t user : {1, 2}) {
      const auto told = Ears[user]->Heard<SystemMessage>();
      ASSERT_EQ(told.size(), before[user] + 1);
      EXPECT_EQ(told.back().Message, "60");
      EXPECT_TRUE(Ears[user]->Heard<EndGameMessage>().empty());
    }
    Wait(2);
    EXPECT_EQ(Ears[1]->Heard<EndGameMessage>().size(), 1u);
  }
}

// The last foe has closed his window, or his line is broken: he has a minute to come back.
TEST_F(RoundsGameTest, WhoIsLeftAloneHearsHowLongTheRoundLasts) {
  const auto told = [&] {
    std::vector<std::string> numbers;
    for (const auto& line : Ears[1]->Heard<SystemMessage>())
      if (!line.Message.ends_with("connected")) numbers.push_back(line.Message);
    return numbers;
  };
  using Numbers = std::vector<std::string>;
  Begin(MultiplayerType::SkyWars);
  Numbers all = told();
  // Twice, since each loss must start a new minute. The tick after Lose lets the game see who is
  // left. After 59 seconds he may still return, and 5 more then bring no end.
  for (int i = 0; i < 2; ++i) {
    Lose(2);
    Wait(0);
    all.push_back("60");
    EXPECT_EQ(told(), all);
    Wait(59);
    Come(2);
    Wait(5);
    EXPECT_EQ(told(), all);
  }
  EXPECT_TRUE(Ears[1]->Heard<EndGameMessage>().empty()) << "he is back";

  Begin(MultiplayerType::SkyWars, 4);
  all = told();
  Lose(2);
  Wait(30);
  EXPECT_EQ(told(), all) << "his mate fights on";
  // A hit without a target falls on the player who sends it, so 4 is out. Now the others wait only
  // for 2, who has been gone for 30 of his 60 seconds: 30 are left. At 59 the round still runs, at
  // 61 it is over.
  Say(HitMessage{.UserId = 4, .Damage = 20});
  Wait(0);
  all.push_back("30");
  EXPECT_EQ(told(), all);
  Wait(29);
  EXPECT_TRUE(Ears[1]->Heard<EndGameMessage>().empty());
  Wait(2);
  EXPECT_EQ(Places(), (std::vector<int64_t>{1, 3, 4, 2})) << "who closed his window first is last";
}

TEST_F(RoundsGameTest, WhoClosedHisWindowDoesNotWinWhenTheTimeIsUp) {
  Begin(MultiplayerType::SkyWars);
  // Leaves player 1 with 15 against 20, so health would put 2 first. He loses his link at 700 of
  // 720 seconds, and at 721 the time is up while his minute still runs.
  Say(HitMessage{.UserId = 1, .Damage = 5});
  Wait(700);
  Lose(2);
  Wait(21);
  const auto ends = Ears[1]->Heard<EndGameMessage>();
  ASSERT_EQ(ends.size(), 1u);
  EXPECT_EQ(Places(), (std::vector<int64_t>{1, 2}));
  EXPECT_FALSE(ends[0].Results[1].IsWinner);
}

TEST_F(RoundsGameTest, WhoWasGoneBeforeTheirEggBrokeStandsBehindHisMates) {
  Begin(MultiplayerType::EggWars, 6);
  Say(DisconnectMessage{.UserId = 2});
  Wait(10);
  Lose(4);
  Wait(30);
  // Breaking the egg ends the round, though 6 is still there. 4 has been gone for 30 seconds, less
  // than his minute, and yet comes after 6, and 2, who left first, after both.
  SetBlockMessage broken{.UserId = 1, .WorldPos = EGG};
  broken.CurrentBlock.BlockData.emplace();
  Say(broken);
  EXPECT_EQ(Places(), (std::vector<int64_t>{1, 3, 5, 6, 4, 2}));
}

TEST_F(RoundsGameTest, TheCountdownBeginsAnewWithANewFoe) {
  Open(MultiplayerType::SkyWars);
  Come(1);
  Game->Tick({});
  // Each time the second player leaves, the tick a second later finds player 1 alone and the
  // countdown is dropped, so the next arrival starts it at 20 again.
  for (size_t times = 1; times <= 3; ++times) {
    Come(2);
    Wait(0);
    EXPECT_EQ(std::ranges::count(Ears[1]->Heard<SystemMessage>(), "20", &SystemMessage::Message), times);
    Say(DisconnectMessage{.UserId = 2});
    Wait(1);
  }
}

// He is out, watches, and loses his link for a while.
TEST_F(RoundsGameTest, WhoWatchesComesBackUnseenUnlessHeStartsAnew) {
  Begin(MultiplayerType::SkyWars, 3);
  Say(HitMessage{.UserId = 3, .Damage = 20});
  HelloMessage hello{.UserId = 3, .MultiplayerType = MultiplayerType::SkyWars};
  const std::vector<uint8_t> init =
      InitSkyWarsMessage{.TeamSpawnPoints = {{Team::Team_1, HOME}, {Team::Team_2, THEIRS}}, .Chests = Chests}.Serialize(
          5);
  Lose(3);
  Wait(30);
  EXPECT_FALSE(Game->Fits(hello, init)) << "he has started anew, and wants to play";
  hello.RoomId = Ears[3]->Heard<HelloMessage>().front().RoomId;
  EXPECT_TRUE(Game->Fits(hello, init));
  const size_t heard = Ears[1]->Heard<HelloMessage>().size();
  // For the others he stays unseen, as he is out: player 1 must get no further greeting. The end
  // of the round reaches him as well.
  Come(3, "Thistle", hello.RoomId);
  EXPECT_EQ(Ears[1]->Heard<HelloMessage>().size(), heard);
  EXPECT_EQ(Ears[3]->Heard<HelloMessage>().size(), 3u) << "he sees the others";
  Say(HitMessage{.UserId = 2, .Damage = 20});
  EXPECT_EQ(Ears[3]->Heard<EndGameMessage>().size(), 1u);
}

TEST_F(RoundsGameTest, TheHealthiestWinnerStandsFirst) {
  Begin(MultiplayerType::SkyWars, 3);
  // Player 1 is left with 15 and his mate 3 with 20. When 2, the only foe, falls, health decides
  // between the two winners.
  Say(HitMessage{.UserId = 1, .Damage = 5});
  Say(HitMessage{.UserId = 2, .Damage = 20});
  EXPECT_EQ(Places(), (std::vector<int64_t>{3, 1, 2}));
}

}  // namespace
}  // namespace Qel::Tools
