/*
 * Runs a real relay on the loopback address and lets made players join it, talk, fall silent,
 * misbehave and leave. The fixture owns both; its waiting loop moves the players forward on the
 * test's own thread, so they do their work only while a test waits or updates them itself. Most
 * tests let players enter, drain the introductions, provoke something and then compare what each
 * player heard. The fixtures derived from the first one differ only in the limits they give the
 * relay, mostly set so that one limit decides and the others stay out of the way.
 */
#include <gmock/gmock.h>

#include <map>
#include <random>
#include <ranges>
#include <thread>

#include "engine/base/Sanitized.h"
#include "network/relay/Host.h"
#include "tests/support/ExpectedLog.h"
#include "tools/standin/MadePlayer.h"
#include "tools/standin/Relay.h"

namespace Qel::Quarvo {
namespace {

using namespace std::chrono_literals;
using KitloCore::GlobalTargets;
using KitloCore::Guid;
using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using Tools::MadePlayer;

const Guid ROOM("00112233-4455-6677-8899-aabbccddeeff");

struct RelayFixture : testing::Test {
  // Port 0 lets the system choose a free one, which Join asks the relay for.
  explicit RelayFixture(const Relay::RelayLimits& limits = {}) : Relay(limits) { Relay.Start("127.0.0.1", 0); }

  // Only begins to connect; Enter waits until the player is in the room. The reference stays good
  // while Players grows, because the vector holds pointers, but ends when that player is erased.
  MadePlayer& Join(MadePlayer::Options options) {
    options.Port = Relay.Port();
    options.IsWalking = false;
    if (options.RoomId == Guid::Empty) options.RoomId = ROOM;
    Players.push_back(std::make_unique<MadePlayer>(options));
    return *Players.back();
  }
  MadePlayer& Host(int64_t id) { return Enter(Join({.UserId = id, .IsHost = true})); }
  MadePlayer& Guest(int64_t id) { return Enter(Join({.UserId = id})); }
  MadePlayer& Enter(MadePlayer& player) {
    EXPECT_TRUE(Until([&] { return player.IsInRoom(); })) << "the relay does not let him in";
    return player;
  }

  // Updates all players and then asks the condition, again and again, until it holds or the
  // patience ends. The condition runs many times, so it may collect what it takes from a player on
  // each turn, but must not do anything that should happen once.
  template <class Condition>
  bool Until(Condition condition, std::chrono::milliseconds patience = 60s) {
    for (const auto end = std::chrono::steady_clock::now() + patience; std::chrono::steady_clock::now() < end;) {
      for (const auto& player : Players) player->Update();
      if (condition()) return true;
      std::this_thread::sleep_for(100us);
    }
    return false;
  }

  // Collects what all players hear, until it has been quiet for a while. Quiet counts only while the relay passes on
  // what the first player says: on a busy machine its threads may have to wait.
  std::vector<std::vector<std::string>> Listen() {
    constexpr const char* PULSE = "(pulse)";
    std::vector<std::vector<std::string>> heard(Players.size());
    for (const auto& player : Players) player->SendRaw({5, 99});  // ignored; only wakes the connection
    // Player 0 says a pulse to everyone and sends the next only when the last has come back to
    // him. Each returned pulse counts as one step of calm, and any other line sets the count back
    // to 0. The flag starts as true, so the first turn sends the first pulse, and the wait ends
    // when the count reaches 101. This needs Players[0] to be in a room.
    const auto settled = [&, calm = 0, isPassedOn = true]() mutable {
      for (size_t i = 0; i < Players.size(); ++i)
        for (const std::string& line : Players[i]->TakeHeard())
          if (line.ends_with(PULSE)) {
            // The others hear the pulse too, but it is dropped there without counting.
            isPassedOn |= i == 0;
          } else {
            calm = 0;
            heard[i].push_back(line);
          }
      // The flag is cleared as it is read, so one returned pulse counts once.
      if (!std::exchange(isPassedOn, false)) return false;
      if (++calm > 100) return true;
      Players[0]->Say(PULSE, GlobalTargets::Everyone);
      return false;
    };
    EXPECT_TRUE(Until(settled));
    return heard;
  }

  // Declared before the players, so they are destroyed while the relay still runs.
  Relay::Host Relay;
  std::vector<std::unique_ptr<MadePlayer>> Players;
};
using RelayRoom = RelayFixture;

TEST_F(RelayRoom, IntroducesItsPlayersAndTellsWhoLeaves) {
  Host(1);
  Guest(2);
  Guest(3);
  // The lists stand in the order of Players, not of ids. The third test for a list leaves the
  // order open.
  EXPECT_THAT(Listen(),
              ElementsAre(ElementsAre("1 is here, the host", "2 is here", "3 is here"),
                          ElementsAre("2 is here", "1 is here, the host", "3 is here"),
                          AllOf(Contains("3 is here"), Contains("1 is here, the host"), Contains("2 is here"))));
  // He stays in Players after his goodbye, so there are still three lists, and his own is empty.
  Players[1]->Leave();
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("2 is gone"), IsEmpty(), ElementsAre("2 is gone")));
  Players.pop_back();  // his connection ends without a goodbye
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("3 is gone"), IsEmpty()));
}

TEST_F(RelayRoom, PassesOnWhatIsSaidByTargetAndReceiver) {
  Host(1);
  Guest(2);
  Guest(3);
  // Drains the introductions, so that each case below sees only its own line.
  Listen();
  struct Case {
    const char* Text;
    int Speaker;
    GlobalTargets Targets;
    int64_t Receiver;
    std::vector<int> Hearers;
  };
  // The host is user 1. A receiver other than 0 narrows the targets: Everyone with receiver 3
  // reaches only 3. AllClients leaves out the host even when he speaks himself, but includes a
  // guest who speaks.
  const Case CASES[] = {
      {"everyone", 2, GlobalTargets::Everyone, 0, {1, 2, 3}},
      {"only the host", 2, GlobalTargets::OnlyServer, 0, {1}},
      {"only himself", 1, GlobalTargets::OnlyServer, 0, {1}},
      {"all guests", 2, GlobalTargets::AllClients, 0, {2, 3}},
      {"all guests from the host", 1, GlobalTargets::AllClients, 0, {2, 3}},
      {"others", 2, GlobalTargets::Others, 0, {1, 3}},
      {"one", 1, GlobalTargets::Everyone, 3, {3}},
      {"somebody who is not there", 1, GlobalTargets::Everyone, 4, {}},
      {"an unknown target", 1, static_cast<GlobalTargets>(4), 0, {}},
  };
  for (const Case& c : CASES) {
    Players[size_t(c.Speaker - 1)]->Say(c.Text, c.Targets, c.Receiver);
    const auto heard = Listen();
    for (int id = 1; id <= 3; ++id) {
      const bool isHearer = std::ranges::count(c.Hearers, id) > 0;
      const std::string expected = std::to_string(c.Speaker) + " says " + c.Text;
      // Comparing whole lists also catches a line that arrives twice or reaches the wrong player.
      EXPECT_EQ(heard[size_t(id - 1)], isHearer ? std::vector{expected} : std::vector<std::string>{}) << c.Text;
    }
  }
}

TEST_F(RelayRoom, AGuestWaitsForTheHostAndWhatHeSaysWaitsWithHim) {
  MadePlayer& guest = Join({.UserId = 2});
  guest.Update();
  guest.Say("early");
  // The list lives inside the condition, so lines taken on earlier turns still count.
  EXPECT_TRUE(Until([&, heard = std::vector<std::string>()]() mutable {
    for (auto& each : guest.TakeHeard()) heard.push_back(each);
    return std::ranges::count(heard, "refused") > 0;
  }));
  Host(1);
  Enter(guest);
  // The guest joined first, so index 1 is the host. He gets the early word although it was said
  // before he came, and even before the guest is introduced.
  EXPECT_THAT(Listen()[1], ElementsAre("1 is here, the host", "2 says early", "2 is here"));
}

TEST_F(RelayRoom, AnAddressIsEnoughWhereThereIsOneRoom) {
  Host(1);
  MadePlayer& guest = Enter(Join({.UserId = 2, .RoomId = Guid::Empty}));
  EXPECT_EQ(guest.RoomId(), ROOM);
}

TEST_F(RelayRoom, NobodyBecomesTheHostByPretendingToBe) {
  Host(1);
  MadePlayer& guest = Guest(2);
  Listen();
  guest.Hello(1);  // a link keeps the name of its first greeting
  guest.Say("I am the host");
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("2 says I am the host"), IsEmpty()));

  // He gets in, but as a guest: he is introduced without "the host", and what is meant for the
  // server still goes to user 1.
  Enter(Join({.UserId = 3, .IsHost = true}));  // the room has a host already
  EXPECT_THAT(Listen()[0], ElementsAre("3 is here"));
  Players[1]->Say("who?", GlobalTargets::OnlyServer);
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("2 says who?"), IsEmpty(), IsEmpty()));
}

TEST_F(RelayRoom, WhoeverGreetsAgainForAnotherWorldIsStillSeenToLeave) {
  Host(1);
  Guest(2);
  // Sent as raw payload, so that the greeting can name another world than the player's own. His
  // link then ends without a goodbye, and the host must still be told.
  KitloCore::HelloMessage hello{.UserId = 2, .WorldId = 7, .RoomId = ROOM};
  hello.MultiplayerType = KitloCore::MultiplayerType::Peer2Peer;
  hello.Peer2PeerClientType = 1;
  Players[1]->SendRaw(hello.Serialize(5));
  Listen();
  Players.pop_back();
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("2 is gone")));
}

// Whoever comes later hears all greetings first.
TEST_F(RelayRoom, NobodyGreetsAtLength) {
  const Testing::ExpectedLog refused("a long greeting");
  Host(1);
  Guest(2);
  KitloCore::HelloMessage hello{.UserId = 2, .WorldId = -1, .RoomId = ROOM};
  hello.NickName = std::string(500'000, 'x');
  Players[1]->SendRaw(hello.Serialize(5));
  Listen();
  Guest(3);
  EXPECT_THAT(Listen()[2], Contains("2 is here"));
  // The long name alone has 500,000 bytes, so a newcomer who got that greeting would be far above
  // this bound.
  EXPECT_LT(Players[2]->BytesReceived(), 10'000);
}

// One is killed, one comes back through a second link, one has a slow line and one takes nothing.
TEST_F(RelayRoom, TroublesOfSomeDoNotReachTheOthers) {
  // The first four players are the calm ones, and only what they hear from each other is checked.
  constexpr int CALM = 4, WORDS = 150;
  std::map<std::pair<int64_t, int64_t>, std::vector<int>> heard;  // by speaker and hearer
  const auto join = [&](MadePlayer::Options options) {
    MadePlayer& player = Enter(Join(options));
    player.OnHeard = [&heard, id = options.UserId](const KitloCore::Peer2PeerMessage& message) {
      // The number ends at the first dot, so "7...." is read as 7 and the thousand dots are only
      // load.
      heard[{message.UserId, id}].push_back(
          std::stoi(std::string(message.RawMessage.begin(), message.RawMessage.end())));
    };
  };
  join({.UserId = 1, .IsHost = true});
  for (int id = 2; id <= 6; ++id) join({.UserId = id});
  join({.UserId = 7, .Delay = 300ms, .BytesPerSecond = 20'000});
  join({.UserId = 8, .BytesPerSecond = 1'000'000});
  Players.back()->TakeNothing();
  std::vector<int> all;
  for (int word = 0; word < WORDS; ++word) {
    all.push_back(word);
    for (const auto& player : Players) player->Say(std::to_string(word) + std::string(1000, '.'));
    // Index 4 is user 5 at word 50. With him gone, the same index is user 6 at word 75, who comes
    // back at once through a new link.
    if (word == WORDS / 3) Players.erase(Players.begin() + 4);
    if (word == WORDS / 2) Players.erase(Players.begin() + 4), join({.UserId = 6});
    // The condition never holds, so this just keeps the players running for 5 ms between words.
    Until([] { return false; }, 5ms);
  }
  for (int speaker = 1; speaker <= CALM; ++speaker)
    for (int hearer = 1; hearer <= CALM; ++hearer) {
      if (speaker == hearer) continue;
      // The reference stays good while more words arrive, since a map does not move its values.
      // The comparison wants all 150 words, in order and without gaps or doubles.
      const std::vector<int>& words = heard[{speaker, hearer}];
      EXPECT_TRUE(Until([&] { return words.size() >= all.size(); }));
      EXPECT_EQ(words, all) << speaker << " to " << hearer;
    }
}

TEST_F(RelayRoom, EndsWithEverythingAndCanBeginAgain) {
  Host(1);
  Guest(2);
  Listen();
  // Asked before the stop, so that the relay can begin again on the same port.
  const int port = Relay.Port();
  Relay.Stop();
  EXPECT_TRUE(Until([&] { return !Players[0]->IsConnected() && !Players[1]->IsConnected(); }, 3s));
  EXPECT_THAT(Players[1]->TakeHeard(), Contains("2 is gone"));
  Players.clear();

  Relay.Start("127.0.0.1", port);
  ASSERT_TRUE(Relay.IsListening());
  Host(1);
  EXPECT_EQ(Relay.Links(), 1);
}

TEST(RelayService, SaysWhatToTypeInOrderToMeetThere) {
  const Tools::RelayService service(0);
  const std::string line = service.WhatToType();
  ASSERT_TRUE(line.starts_with("  ./play --relay 127.0.0.1:")) << line;
  // The first colon of the line is the one before the port, and stoi stops at whatever follows the
  // digits.
  MadePlayer player({.Port = std::stoi(line.substr(line.find(':') + 1)), .RoomId = ROOM, .IsHost = true});
  // There is no fixture here to move the player, so the loop updates him itself, at most 10,000
  // times.
  for (int i = 0; i < 10'000 && !player.IsInRoom(); ++i, std::this_thread::sleep_for(1ms)) player.Update();
  EXPECT_TRUE(player.IsInRoom());
}

// --- Connections from outside

struct SmallRelay : RelayFixture {
  SmallRelay() : RelayFixture({.Links = 6, .LinksOfOneAddress = 5, .RebindTimeout = 50ms}) {}
};

TEST_F(SmallRelay, WhoeverBreaksALimitLosesHisLinkAndNobodyElseNotices) {
  Enter(Join({.UserId = 1, .IsHost = true})).Say("x");
  struct Case {
    const char* Name;
    std::function<void(MadePlayer&)> Misbehave;
  };
  const Case CASES[] = {
      {"a long frame before the Hello", [](MadePlayer& p) { p.SendRaw(std::vector<uint8_t>(2000)); }},
      {"an endless frame",
       [](MadePlayer& p) {
         p.SendBytes({0, 0xFF, 0xFF, 0xFF, 0x7F});
       }},
      {"a frame of less than nothing",
       [](MadePlayer& p) {
         // Read as a signed 32-bit number, four bytes of 0xFF are -1.
         p.SendBytes({0, 0xFF, 0xFF, 0xFF, 0xFF});
       }},
      {"too much talk outside",
       [](MadePlayer& p) {
         for (int i = 0; i < 300; ++i) p.Say("hello?");
       }},
  };
  for (const Case& c : CASES) {
    // A fresh room id keeps him out of the host's room, so he talks from outside.
    MadePlayer& bad = Join({.UserId = 9, .RoomId = Guid::NewGuid()});
    c.Misbehave(bad);
    EXPECT_TRUE(Until([&] { return !bad.IsConnected(); })) << c.Name;
    Players.pop_back();
  }
  // The host already holds one of the 5 links of this address, so the last of these five is one
  // too many.
  for (int i = 0; i < 5; ++i) Join({.UserId = 10 + i});
  EXPECT_TRUE(Until([&] { return !Players.back()->IsConnected(); })) << "too many links from one address";
  // Five links are left, and this one is the sixth and last that fits. The next comes from an
  // address of its own, so only the total can refuse it.
  Join({.From = "127.0.0.2", .UserId = 20});
  Join({.From = "127.0.0.3", .UserId = 21});
  EXPECT_TRUE(Until([&] { return !Players.back()->IsConnected(); })) << "too many links";
  EXPECT_TRUE(Players[Players.size() - 2]->IsConnected());
  EXPECT_TRUE(Players[0]->IsInRoom());
}

struct QuietRelay : RelayFixture {
  QuietRelay() : RelayFixture({.NewLinks = 5}) {}
};

TEST_F(QuietRelay, WhoeverComesAndGoesWithoutPauseIsNotLetIn) {
  Host(1);
  bool isRefused = false;
  // Each round waits until he is either in or cut off, then drops him and comes back at once. One
  // refusal within 200 rounds is enough, and guest 3, who does not come from that address, must
  // still get in.
  for (int i = 0; i < 200 && !isRefused; ++i) {
    MadePlayer& restless = Join({.From = "127.0.0.2", .UserId = 2});
    EXPECT_TRUE(Until([&] { return restless.IsInRoom() || !restless.IsConnected(); }));
    isRefused = !restless.IsConnected();
    Players.pop_back();
  }
  EXPECT_TRUE(isRefused);
  Guest(3);
}

// Only the host has something so large to say: the land.
TEST_F(RelayRoom, OnlyTheHostSpeaksAtLength) {
  Host(1);
  Guest(2);
  Guest(3);
  Listen();
  size_t heard = 0;
  // Keeps only the size of the latest message, so the last check shows that the refused one was
  // not passed on.
  Players[1]->OnHeard = [&](const KitloCore::Peer2PeerMessage& message) { heard = message.RawMessage.size(); };
  Players[0]->Send(std::vector<uint8_t>(5'000'000));
  EXPECT_TRUE(Until([&] { return heard == 5'000'000; }));
  Players[2]->Send(std::vector<uint8_t>(1'000'000));  // 50,000 changes of blocks
  EXPECT_TRUE(Until([&] { return heard == 1'000'000; }));
  // The limit for a guest lies between this size and the 1,000,000 bytes that passed before.
  Players[2]->Send(std::vector<uint8_t>(1'100'000));
  EXPECT_TRUE(Until([&] { return !Players[2]->IsConnected(); }));
  EXPECT_EQ(heard, 1'000'000u);
}

struct NarrowRelay : RelayFixture {
  // Half the room of the flood below, with an hour of patience, so that what waits decides and not
  // how long.
  NarrowRelay() : RelayFixture({.AllSlowBytes = 30 << 20, .SlowTime = 1h}) {}
};

// Somebody fills the relay through many links that take nothing, while another one's line is poor.
TEST_F(NarrowRelay, WhoeverLeavesMostWaitingLosesHisFullestLink) {
  MadePlayer& host = Host(1);
  MadePlayer& slow = Enter(Join({.From = "127.0.0.2", .UserId = 2, .BytesPerSecond = 1'000'000}));
  // With the host and the slow friend these make 6 links. Each of the four could leave up to 18
  // MiB waiting, 72 MiB together, against 30 MiB allowed for all.
  for (int i = 0; i < 4; ++i) Enter(Join({.From = "127.0.0.3", .UserId = 3 + i, .BytesPerSecond = 1'000'000}));
  for (size_t i = 2; i < Players.size(); ++i) Players[i]->TakeNothing();
  for (int i = 0; i < 18; ++i) host.Send(std::vector<uint8_t>(1 << 20));
  // Fewer than 6 links means that one was cut. The shift binds tighter than the comparison, so the
  // host must have sent more than 18 MiB.
  EXPECT_TRUE(Until([&] { return Relay.Links() < 6 && host.BytesSent() > 18 << 20; })) << "too much waits";
  EXPECT_TRUE(host.Others().contains(2));
  EXPECT_TRUE(slow.IsConnected());
}

struct ShallowRelay : RelayFixture {
  ShallowRelay() : RelayFixture({.SlowBytes = 8 << 20}) {}
};

// His line carries less than the flood, and more than one guest may say.
TEST_F(ShallowRelay, AGuestWhoTalksWithoutPauseThrowsNobodyOut) {
  MadePlayer &host = Host(1), &flood = Guest(2);
  MadePlayer& slow = Enter(Join({.From = "127.0.0.2", .UserId = 3, .BytesPerSecond = 3'000'000}));
  // These 30 MB would take the slow line about ten seconds at 3 MB a second, and far more than the
  // 8 MiB of SlowBytes.
  for (int i = 0; i < 30; ++i) flood.Send(std::vector<uint8_t>(1'000'000, 'x'));
  EXPECT_TRUE(Until([&] { return flood.BytesSent() > 30'000'000; }));
  host.Say("hello");
  // Ends also when he is cut off, so a failure shows at once and the next check names it.
  EXPECT_TRUE(Until([&] { return !slow.IsConnected() || std::ranges::count(slow.TakeHeard(), "1 says hello") > 0; }));
  EXPECT_TRUE(slow.IsConnected());
}

struct TalkativeRelay : RelayFixture {
  // The limit on what is said in a second is set so high that it does not hold the loud guests
  // back; only the slow line's 8 MiB matter.
  TalkativeRelay() : RelayFixture({.SaidInASecond = 1 << 30, .SlowBytes = 8 << 20, .Timeout = 1h}) {}
};

// Together they say far more than his line carries, and only they are not heard then.
TEST_F(TalkativeRelay, LoudGuestsNeitherThrowOutASlowFriendNorKeepTheWordsOfOthersFromHim) {
  MadePlayer &host = Host(1), &calm = Guest(2);
  MadePlayer& slow = Enter(Join({.From = "127.0.0.2", .UserId = 3, .BytesPerSecond = 5'000'000}));
  for (int i = 0; i < 5; ++i) {
    MadePlayer& loud = Guest(4 + i);
    // Five guests with 10 MB each make 50 MB, about ten seconds of the slow line.
    for (int k = 0; k < 100; ++k) loud.Send(std::vector<uint8_t>(100'000, 'x'));
  }
  EXPECT_TRUE(Until([&] {
    // Skips the host, the calm guest and the slow one, who joined before the loud guests.
    return std::ranges::all_of(Players | std::views::drop(3),
                               [](const auto& loud) { return loud->BytesSent() > 10'000'000; });
  }));
  host.Say("hello");
  calm.Say("hello");
  int greetings = 0;
  EXPECT_TRUE(Until([&] {
    // Adds 1 for each greeting, so 2 means that both the host and the calm guest were heard.
    for (const std::string& line : slow.TakeHeard()) greetings += line.ends_with("says hello");
    return greetings == 2 || !slow.IsConnected();
  }));
  EXPECT_TRUE(slow.IsConnected());
}

struct TightRelay : RelayFixture {
  TightRelay()
      : RelayFixture({.SaidInASecond = 1 << 30, .SlowBytes = 1 << 20, .SlowGuestBytes = 256 << 10, .Timeout = 1h}) {}
};

TEST_F(TightRelay, AGuestWhoGreetsWithoutPauseThrowsNobodyOut) {
  MadePlayer &host = Host(1), &greeter = Guest(2);
  MadePlayer& slow = Enter(Join({.From = "127.0.0.2", .UserId = 3, .BytesPerSecond = 200'000}));
  // Measured after he is in, so only what he sends from here on counts.
  const int64_t begin = greeter.BytesSent();
  for (int i = 0; i < 40'000; ++i) greeter.Hello(2);
  // All greet him back each time. If he hears that too slowly, he throws himself out.
  EXPECT_TRUE(Until([&] { return !greeter.IsConnected() || greeter.BytesSent() > begin + 2'000'000; }));
  host.Say("hello");
  EXPECT_TRUE(Until([&] { return !slow.IsConnected() || std::ranges::count(slow.TakeHeard(), "1 says hello") > 0; }));
  EXPECT_TRUE(slow.IsConnected());
}

struct BusyRelay : RelayFixture {
  BusyRelay() : RelayFixture({.PassedInASecond = 40}) {}
};

TEST_F(BusyRelay, ManyTalkersOfOneAddressLeaveTimeForOthers) {
  MadePlayer &host = Host(1), &loud = Guest(2), &louder = Guest(3);
  MadePlayer& calm = Enter(Join({.From = "127.0.0.2", .UserId = 4}));
  // A thousand lines of noise from one address wait before the calm guest speaks from another.
  // With 40 passed on in a second, he would wait long if all were served in turn.
  for (int i = 0; i < 500; ++i) loud.Say("noise"), louder.Say("noise");
  calm.Say("hello");
  int noise = 0;
  bool isHeard = false;
  EXPECT_TRUE(Until([&] {
    for (const std::string& line : host.TakeHeard())
      line == "4 says hello" ? isHeard = true : noise += line.ends_with("noise");
    return isHeard && loud.BytesSent() > 10'000 && louder.BytesSent() > 10'000;
  }));
  EXPECT_LT(noise, 500);
}

// The line of a school class pauses, and what its pupils have built meanwhile comes all at once.
TEST_F(BusyRelay, WhatComesAfterAPauseOfALineIsPassedOnWhole) {
  MadePlayer &host = Host(1), &pupil = Guest(2), &neighbour = Guest(3);
  constexpr int BLOCKS = 6;  // of each; 36 of the 40 messages that may be passed on in a second
  for (int i = 0; i < BLOCKS; ++i) pupil.Say("a block"), neighbour.Say("a block");
  // Said last by each and only to the host, so once both have arrived, all blocks that will come
  // have come.
  pupil.Say("that is all", GlobalTargets::OnlyServer);
  neighbour.Say("that is all", GlobalTargets::OnlyServer);
  std::map<std::string, int> heard;
  EXPECT_TRUE(Until([&] {
    for (const std::string& line : host.TakeHeard()) ++heard[line];
    return heard["2 says that is all"] + heard["3 says that is all"] == 2;
  }));
  EXPECT_EQ(heard["2 says a block"] + heard["3 says a block"], 2 * BLOCKS);
}

// Whoever comes in asks the host for hundreds of columns, while his neighbours build.
TEST_F(BusyRelay, WhatOnlyOnePlayerHearsKeepsNobodyQuiet) {
  MadePlayer &host = Host(1), &newcomer = Guest(2), &neighbour = Guest(3);
  Guest(4);
  // A hundred messages, well over the 40 of a second, but each has a single hearer. None may be
  // lost, and the neighbour's word must get through as well.
  for (int i = 0; i < 50; ++i) {
    newcomer.Say("land", GlobalTargets::OnlyServer);
    newcomer.Say("hello", GlobalTargets::Others, 3);
  }
  neighbour.Say("a house");
  std::map<std::string, int> heard;
  EXPECT_TRUE(Until([&] {
    for (MadePlayer* player : {&host, &neighbour})
      for (const std::string& line : player->TakeHeard()) ++heard[line];
    return heard["2 says land"] == 50 && heard["2 says hello"] == 50 && heard["3 says a house"] == 1;
  })) << heard["2 says land"];
}

struct HastyRelay : RelayFixture {
  HastyRelay() : RelayFixture({.SlowTime = 1s}) {}
};

TEST_F(HastyRelay, APoorLineThatTakesALittleAllTheTimeDoesNotEnd) {
  MadePlayer& host = Host(1);
  MadePlayer& slow = Enter(Join({.From = "127.0.0.2", .UserId = 2, .BytesPerSecond = 1'000'000}));
  // These 12 MB keep the slow line busy for about 12 seconds.
  for (int i = 0; i < 120; ++i) host.Send(std::vector<uint8_t>(100'000));
  // More than 4 MB at 1 MB a second takes several times the SlowTime of one second, so a link that
  // was judged by its backlog alone would have ended by then.
  EXPECT_TRUE(Until([&] { return slow.BytesReceived() > 4'000'000 || !slow.IsConnected(); }));
  EXPECT_TRUE(slow.IsConnected());
}

struct ImpatientRelay : RelayFixture {
  // With sanitizers all three times are tripled, such as 1500 ms to 4500 ms, which keeps their
  // order.
  static constexpr int SLOWER = Engine::IS_SANITIZED ? 3 : 1;  // and a busy machine may stand still for a second
  ImpatientRelay()
      : RelayFixture({.SlowTime = SLOWER * 1500ms, .Timeout = SLOWER * 3000ms, .TakeOverTime = SLOWER * 2000ms}) {}
};

TEST_F(ImpatientRelay, SilentAndStuckLinksEnd) {
  MadePlayer& host = Enter(Join({.UserId = 1, .IsHost = true}));
  MadePlayer& stuck = Enter(Join({.UserId = 2, .BytesPerSecond = 20'000'000}));
  Join({.UserId = 3}).Leave();
  // Keeps the host and the stuck player sending on each turn, so neither can end for being silent.
  const auto untilTalking = [&](auto condition) {
    return Until([&] {
      host.SendRaw({5, 99});
      stuck.SendRaw({5, 99});
      return condition();
    });
  };
  ASSERT_TRUE(untilTalking([&] { return host.Others().contains(2) && Relay.Links() == 3; }));
  EXPECT_TRUE(untilTalking([&] { return Relay.Links() == 2; })) << "silent";
  // He still talks but no longer reads, so it is what waits for him that must end his link.
  stuck.TakeNothing();
  for (int i = 0; i < 100; ++i) host.Send(std::vector<uint8_t>(100'000));
  EXPECT_TRUE(untilTalking([&] { return host.Others().empty(); })) << "stuck";
  EXPECT_TRUE(host.IsInRoom());
  // Plain Until sends nothing for the host, so now his own silence ends him.
  EXPECT_TRUE(Until([&] { return Relay.Links() == 0; })) << "the host, who has talked for long";
}

struct ForgetfulRelay : RelayFixture {
  ForgetfulRelay() : RelayFixture({.TakeOverTime = 100ms}) {}
};

TEST_F(ForgetfulRelay, ANewLinkOfAUserTakesOverFromTheOld) {
  Host(1);
  Guest(2);
  Listen();
  // Nobody is updated meanwhile, so the old link is silent for twice the TakeOverTime.
  std::this_thread::sleep_for(200ms);
  Guest(2);
  // The host hears a second introduction and no goodbye, while the old link is told that its user
  // is gone.
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("2 is here"), ElementsAre("2 is gone"), Contains("2 is here")));
  Players.erase(Players.begin() + 1);
  Listen();
  // The old link of user 2 was erased before, so afterwards index 0 is his new link.
  Players.erase(Players.begin());  // the host; the room is as long as somebody is in it
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("1 is gone")));
  Players[0]->Say("still there?", GlobalTargets::Everyone);
  EXPECT_THAT(Listen(), ElementsAre(ElementsAre("2 says still there?")));
}

// Nobody throws another one out, also where both are behind one address.
TEST_F(ImpatientRelay, OneTakesOverOnlyFromTheSilent) {
  MadePlayer& host = Enter(Join({.UserId = 1, .IsHost = true}));
  MadePlayer& thief = Join({.UserId = 1, .IsHost = true});
  std::vector<std::string> heard;
  EXPECT_TRUE(Until([&] {
    // The host talks on each turn, so the same id from the same address is refused again and
    // again.
    host.SendRaw({5, 99});
    for (auto& each : thief.TakeHeard()) heard.push_back(each);
    return heard.size() >= 3;
  }));
  EXPECT_THAT(heard, Each("refused"));
  // The host sends nothing more here, and after the TakeOverTime the other may take his place.
  EXPECT_TRUE(Until([&] { return thief.IsInRoom(); })) << "the host has fallen silent";

  // Empties the list, so that the next line he hears comes after his new greeting. The roles are
  // now reversed: the replaced one asks, and the other keeps talking.
  host.TakeHeard();
  host.Hello(1);
  EXPECT_TRUE(Until([&] {
    thief.SendRaw({5, 99});
    return !host.TakeHeard().empty();
  }));
  EXPECT_TRUE(thief.IsInRoom()) << "whoever was replaced needs a silence, too";
}

TEST_F(SmallRelay, APortThatIsTakenIsTriedAgain) {
  Relay::Host second({.RebindTimeout = 50ms});
  second.Start("127.0.0.1", Relay.Port());
  // A port that is taken does not make Start fail; the relay just does not listen yet, and gets
  // the port once the first one stops.
  EXPECT_FALSE(second.IsListening());
  Relay.Stop();
  EXPECT_TRUE(Until([&] { return second.IsListening(); }));
}

TEST_F(RelayRoom, SurvivesNonsense) {
  const Testing::ExpectedLog nonsense("at Relay::Player");
  MadePlayer &host = Host(1), &guest = Guest(2);
  // A fixed seed, so each run sends the same nonsense.
  std::mt19937 random(7);
  const std::vector<uint8_t> models[] = {KitloCore::HelloMessage{}.Serialize(5),
                                         KitloCore::DisconnectMessage{}.Serialize(5), [] {
                                           KitloCore::Peer2PeerMessage message;
                                           message.UserId = 2;
                                           message.RawMessage.resize(40);
                                           return message.Serialize(5);
                                         }()};
  for (int round = 0; round < 300; ++round) {
    MadePlayer& bad = Join({.UserId = 100 + round});
    for (int i = 0; i < 20; ++i) {
      std::vector<uint8_t> payload = models[random() % 3];
      // Damages up to three bytes of a good message and then cuts it to a length from 0 to the
      // whole.
      for (int k = 0; k < 3; ++k) payload[random() % payload.size()] = uint8_t(random());
      payload.resize(random() % (payload.size() + 1));
      bad.SendRaw(payload);
    }
    std::vector<uint8_t> noise(random() % 200);
    for (uint8_t& byte : noise) byte = uint8_t(random());
    // These bytes go out without a frame around them, so even the head of the frame is noise.
    bad.SendBytes(noise);
    for (const auto& player : Players) player->Update();
    // Keeps the host and the guest, who stand first, and drops the rest before the links become
    // too many.
    if (Players.size() > 20) Players.erase(Players.begin() + 2, Players.end());
  }
  Players.resize(2);
  // Sends each true beginning of a good message, from no bytes to all but the last. The guest must
  // survive this, as he is a member of the room.
  for (size_t size = 0; size < models[2].size(); ++size)  // of somebody in the room
    guest.SendRaw({models[2].begin(), models[2].begin() + ptrdiff_t(size)});
  Listen();
  EXPECT_TRUE(host.IsInRoom() && guest.IsInRoom());
  host.Say("alive");
  EXPECT_THAT(Listen()[1], ElementsAre("1 says alive"));
  // The relay may notice the ended links a little later, so the count is waited for.
  EXPECT_TRUE(Until([&] { return Relay.Links() == 2; }));
}

}  // namespace
}  // namespace Qel::Quarvo
