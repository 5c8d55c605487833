// The game's line to others over a real relay, with players who exist only on the wire.
#include "network/link/RelayLink.h"

#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <random>
#include <ranges>

#include "engine/frame/Time.h"
#include "engine/platform/Device.h"
#include "engine/scene/Scenes.h"
#include "helpers/game/PlayerCodes.h"
#include "kitlo/enums/PeerTypes.h"
#include "kitlo/net/TcpServerAsync.h"
#include "network/link/TesselNetwork.h"
#include "network/relay/Host.h"
#include "tests/support/ExpectedLog.h"
#include "tools/standin/MadePlayer.h"

namespace Qel::Quarvo {
namespace {

using namespace std::chrono_literals;
using KitloCore::GlobalTargets;
using KitloCore::Peer2PeerMessage;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using Tools::MadePlayer;

const Guid ROOM("00112233-4455-6677-8899-aabbccddeeff"), OTHER_ROOM("10112233-4455-6677-8899-aabbccddeeff");

// A free port that the system gives to nobody by itself, and that tests in other programs do not try either.
int FreePort() {
  // Programs start 64 numbers apart for neighbouring process ids, and the counter moves on with
  // each try. Process 1000 begins at 64,000, which gives port 14,000.
  static int next = getpid() * 64;
  for (;;) {
    const int port = 10'000 + next++ % 20'000;
    // A relay is started as a trial. It ends when this scope is left, so the port is free again
    // for the caller.
    Relay::Host relay;
    relay.Start("127.0.0.1", port);
    if (relay.IsListening()) return port;
  }
}

// Listing the descriptors opens one itself. It is counted in every call alike, so two results can
// still be compared.
std::pair<int64_t, int64_t> ThreadsAndFiles() {
  const auto count = [](const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), std::filesystem::directory_iterator());
  };
  return {count("/proc/self/task"), count("/proc/self/fd")};
}

Peer2PeerMessage Saying(std::string_view text, int64_t receiver = 0) {
  return {.Targets = uint8_t(GlobalTargets::Others), .Receiver = receiver, .RawMessage = {text.begin(), text.end()}};
}

struct Game {  // notes what its link tells
  Game(Engine::FrameLoop& frames, int port) : Link(frames, port) {
    using std::to_string;
    _all.push_back(Link.Connected.Subscribe([this](int64_t id) { Heard.push_back("in as " + to_string(id)); }));
    _all.push_back(Link.Received.Subscribe([this](const Peer2PeerMessage& message) {
      // Messages of other types are left out, so that Heard holds spoken text and the link's own
      // events.
      if (message.Peer2PeerMessageType == 0)
        Heard.push_back(to_string(message.UserId) + " says " +
                        std::string(message.RawMessage.begin(), message.RawMessage.end()));
    }));
    _all.push_back(Link.PlayerLeft.Subscribe([this](int64_t id) { Heard.push_back(to_string(id) + " is gone"); }));
    _all.push_back(Link.Lost.Subscribe([this](LinkLoss loss) { Heard.push_back("lost: " + ToString(loss)); }));
  }
  bool HasHeard(std::string_view what) const { return std::ranges::count(Heard, what) > 0; }

  std::vector<std::string> Heard;
  RelayLink Link;

 private:
  // Declared after Link and Heard, so the subscriptions end before the things their handlers use.
  std::vector<Engine::Subscription> _all;
};

struct RelayLinkTest : testing::Test {
  RelayLinkTest() { Engine::Device::SetNetworkUse(true); }  // other tests play without
  // Port and room are set here, whatever the options say. It throws if no relay answers on the
  // port. The reference stays valid while Players grows, because the vector holds pointers, and
  // ends when the player is removed.
  MadePlayer& Join(MadePlayer::Options options) {
    options.Port = Port;
    options.RoomId = ROOM;
    Players.push_back(std::make_unique<MadePlayer>(options));
    return *Players.back();
  }
  // Runs a frame, updates the players in Players and then asks the condition, so at least one
  // frame has passed before the first answer. The patience is real time, even under the virtual
  // clock. A player taken out of Players is no longer updated here and falls silent with his line
  // still open.
  template <class Condition>
  bool Until(Condition condition, std::chrono::milliseconds patience = 60s) {
    for (const auto end = std::chrono::steady_clock::now() + patience; std::chrono::steady_clock::now() < end;) {
      Frames.RunFrame();
      for (const auto& player : Players) player->Update();
      if (condition()) return true;
      std::this_thread::sleep_for(200us);
    }
    return false;
  }

  const int Port = FreePort();
  Engine::FrameLoop Frames;
  std::vector<std::unique_ptr<MadePlayer>> Players;
};

TEST_F(RelayLinkTest, AHostBringsHisOwnRelayAndTakesItAwayAgain) {
  // Taken before the host exists, as the number to which threads and files must return.
  const auto before = ThreadsAndFiles();
  Game host(Frames, Port);
  EXPECT_EQ(host.Link.Authority(), TesselNetworkAuthority::PreClient);
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  // He counts as PreServer until the relay has let him in.
  EXPECT_EQ(host.Link.Authority(), TesselNetworkAuthority::PreServer);
  ASSERT_TRUE(Until([&] { return host.Link.Authority() == TesselNetworkAuthority::Server; }));
  MadePlayer& guest = Join({.UserId = 2});
  ASSERT_TRUE(Until([&] { return guest.IsInRoom(); }));

  guest.Say("hello");
  ASSERT_TRUE(Until([&] { return host.HasHeard("2 says hello"); }));
  EXPECT_THAT(host.Heard, ElementsAre("in as 1", "2 says hello"));
  for (int i = 0; i < 100; ++i) host.Link.Send(Saying("line " + std::to_string(i)));
  host.Link.Stop();  // events that were sent still arrive before he is gone
  // TakeHeard empties the player's list, so the lines of many frames are gathered here.
  std::vector<std::string> heard;
  ASSERT_TRUE(Until([&] {
    for (std::string& line : guest.TakeHeard()) heard.push_back(std::move(line));
    return std::ranges::count(heard, "1 is gone") > 0;
  }));
  // His departure must come straight after the last of the hundred lines. Together with the count
  // below, this shows that Stop cuts nothing off.
  EXPECT_EQ(*std::prev(std::ranges::find(heard, "1 is gone")), "1 says line 99");
  EXPECT_EQ(std::ranges::count_if(heard, [](auto& line) { return line.starts_with("1 says"); }), 100);

  // The guest has a socket of his own, which would spoil the comparison. The host's link still
  // exists, but it has stopped.
  Players.clear();
  EXPECT_TRUE(Until([&] { return ThreadsAndFiles() == before; })) << "something goes on after the game";
  EXPECT_THROW(Join({.UserId = 3}), std::runtime_error) << "the port is still open";
}

TEST_F(RelayLinkTest, WithoutNetworkNothingBegins) {
  // The fixture's constructor switches the network on again for the next test.
  Engine::Device::SetNetworkUse(false);
  Game host(Frames, Port);
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  EXPECT_TRUE(Until([&] { return !host.Link.IsStarted(); }));
  // Start reports the failure as a loss and opens no relay, which is why joining fails below.
  EXPECT_THAT(host.Heard, ElementsAre("lost: Broken"));
  EXPECT_THROW(Join({.UserId = 3}), std::runtime_error);
}

TEST_F(RelayLinkTest, TwoHostsOfOneMachineShareARelay) {
  Game first(Frames, Port), second(Frames, Port);
  first.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return first.HasHeard("in as 1"); }));
  second.Link.Start({.UserId = 2, .RoomId = OTHER_ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return second.HasHeard("in as 2"); }));
  // The second finds the port taken and joins the relay that is already there.
  EXPECT_TRUE(first.Link.HasOwnRelay() && !second.Link.HasOwnRelay());
  first.Link.Stop();  // his relay ends with him
  // Heard is not empty here, because "in as 2" was awaited above.
  ASSERT_TRUE(Until([&] { return second.Heard.back().starts_with("lost"); }));
  second.Link.Start({.UserId = 2, .RoomId = OTHER_ROOM, .IsHost = true});
  EXPECT_TRUE(Until([&] { return second.Link.ConnectionId() == 2; })) << "he brings his own now";
}

// Another program has the port. It accepts connections, and never answers.
TEST_F(RelayLinkTest, AHostWhomNobodyLetsInGivesUp) {
  KitloCore::Socket stranger(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  const sockaddr_in here = KitloCore::ResolveAddress("127.0.0.1", Port);
  ASSERT_EQ(bind(stranger.Handle(), reinterpret_cast<const sockaddr*>(&here), sizeof here), 0);
  // The system completes connections to a listening socket by itself, so the host gets a line on
  // which no answer comes.
  ASSERT_EQ(listen(stranger.Handle(), 4), 0);
  Game host(Frames, Port);
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  // From here a frame counts as 0.02 seconds, however short it was. With pauses of 0.2 ms in
  // Until, waiting passes up to a hundred times faster than in real time.
  Engine::Time::UseVirtualClock(0.02f);
  EXPECT_TRUE(Until([&] { return !host.Link.IsStarted(); }));
  // The clock is shared by the whole program and must be given back before the next test.
  Engine::Time::UseVirtualClock(0);
  EXPECT_THAT(host.Heard, ElementsAre("lost: Silence"));
  stranger = {};  // closes it, or the link would wait for its answer
}

TEST_F(RelayLinkTest, AHostCanStartHisRelayAnew) {
  Engine::SceneSystem scene(Frames);
  RelayLink link(Frames, Port);
  TesselNetwork host(link, Frames);
  host.StartServer("hoster", ROOM, false);
  ASSERT_TRUE(Until([&] { return host.ConnectionId() != 0; }));
  EXPECT_TRUE(link.HasOwnRelay());
  const MadePlayer& before = Join({.UserId = 2});
  ASSERT_TRUE(Until([&] { return before.IsInRoom(); }));

  // The connection ends at once and comes back in later frames. The earlier guest hung on the old
  // relay and is cut off with it.
  host.RestartLocalServer();
  EXPECT_EQ(host.ConnectionId(), 0);
  ASSERT_TRUE(Until([&] { return host.ConnectionId() != 0 && !before.IsConnected(); }));
  MadePlayer& after = Join({.UserId = 3});
  ASSERT_TRUE(Until([&] { return after.IsInRoom(); }));
  Peer2PeerMessage message = Saying("whole");
  // SendRawMessage takes finished bytes, so the speaker's id is filled in by hand.
  message.UserId = host.ConnectionId();
  link.SendRawMessage(message.Serialize(5));
  EXPECT_TRUE(Until(
      [&] { return std::ranges::count(after.TakeHeard(), std::to_string(host.ConnectionId()) + " says whole") > 0; }));
}

TEST_F(RelayLinkTest, AHostGoesOnWhenTheRelayElsewhereComesBack) {
  Relay::Host relay;
  relay.Start("127.0.0.1", Port);
  Game host(Frames, FreePort());
  // The link was made with another port; the relay it shall use is given by the settings.
  host.Link.SetNetworkSettings({.Port = Port});
  // Each round lets him in, ends the relay, waits until he has noticed and starts the relay again
  // at the same port. The second round shows that the same link can be used again after a loss.
  for (const Guid& room : {ROOM, OTHER_ROOM}) {
    host.Link.Start({.UserId = 1, .RoomId = room, .IsHost = true, .IsRemote = true});
    ASSERT_TRUE(Until([&] { return host.Link.ConnectionId() == 1; }));
    relay.Stop();
    // Three seconds instead of the usual minute: the loss has to be noticed soon after the relay
    // has closed.
    EXPECT_TRUE(Until([&] { return !host.Link.IsStarted(); }, 3s));
    relay.Start("127.0.0.1", Port);
  }
}

// A host's old room lives as long as somebody is in it, and there he would be one among others.
TEST_F(RelayLinkTest, AHostWhoComesBackWaitsUntilHisOldRoomHasClosed) {
  // The relay belongs to the test and not to the host, so it and the room outlive his Stop.
  Relay::Host relay;
  relay.Start("127.0.0.1", Port);
  Game host(Frames, Port);
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return host.Link.ConnectionId() == 1; }));
  MadePlayer& guest = Join({.UserId = 2});
  ASSERT_TRUE(Until([&] { return guest.IsInRoom(); }));
  host.Link.Stop();
  ASSERT_TRUE(Until([&] { return guest.Others().empty(); }));

  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return !guest.Others().empty(); }));
  // The guest already sees him again, but his own link does not count him as connected yet. Once
  // the guest has left, the room closes and he gets in as its host.
  EXPECT_EQ(host.Link.ConnectionId(), 0);
  Players.clear();
  EXPECT_TRUE(Until([&] { return host.Link.Authority() == TesselNetworkAuthority::Server; }));
}

TEST_F(RelayLinkTest, AGuestNeedsOnlyTheAddress) {
  Game host(Frames, Port), guest(Frames, Port);
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return host.Link.IsConnected(); }));
  // No room is given. The link learns it, and who the host is, from the relay.
  guest.Link.Start({.UserId = 2});
  ASSERT_TRUE(Until([&] { return guest.Link.HostId() != 0; }));
  EXPECT_EQ(guest.Link.RoomId(), ROOM);
  EXPECT_EQ(guest.Link.HostId(), 1);
  EXPECT_EQ(guest.Link.Authority(), TesselNetworkAuthority::Client);
}

TEST_F(RelayLinkTest, AGuestGivesUpWithoutTheHostsWord) {
  Relay::Host relay;
  relay.Start("127.0.0.1", Port);
  Game guest(Frames, Port);
  guest.Link.Start({.UserId = 3, .RoomId = ROOM});
  Join({.UserId = 1, .IsHost = true});
  Join({.UserId = 2});
  ASSERT_TRUE(Until([&] { return guest.Link.HostId() == 1; }));

  // Takes the host out and puts the guest in his place: {1, 2} becomes {2, null}, and pop_back
  // removes the null. The host is kept alive here, so his line stays open, but he is not updated
  // any more.
  const std::unique_ptr<MadePlayer> silentHost = std::exchange(Players.front(), std::move(Players.back()));
  Players.pop_back();
  Engine::Time::UseVirtualClock(0.02f);
  int frames = 0;
  // The answer is not looked at before frame 51, which is a little over one second of the virtual
  // clock. Guest 2 goes on being updated, but it is the host's silence that counts.
  EXPECT_TRUE(Until([&] { return ++frames > 50 && !guest.Link.IsStarted(); })) << "the other guest keeps him";
  Engine::Time::UseVirtualClock(0);
  EXPECT_TRUE(guest.HasHeard("lost: Silence"));
}

// In a pause of the line it would be lost with it.
TEST_F(RelayLinkTest, WhatAGuestSaysToASilentHostWaits) {
  Relay::Host relay;
  relay.Start("127.0.0.1", Port);
  // The host joins last here, so that he can be taken from the back while the other guest stays in
  // front.
  Join({.UserId = 2});
  Join({.UserId = 1, .IsHost = true});
  Game guest(Frames, Port);
  guest.Link.Start({.UserId = 3, .RoomId = ROOM});
  MadePlayer& other = *Players.front();
  ASSERT_TRUE(Until([&] { return guest.Link.HostId() == 1 && other.IsInRoom(); }));
  const std::unique_ptr<MadePlayer> host = std::move(Players.back());
  Players.pop_back();
  std::vector<std::string> heard;
  // Gathers what the other guest has heard and asks for exactly one such line, so a line that came
  // twice would not pass either.
  const auto isSaid = [&](const std::string& what) {
    for (std::string& line : other.TakeHeard()) heard.push_back(std::move(line));
    return std::ranges::count(heard, "3 says " + what) == 1;
  };
  // Lets frames run for a span of real time, during which the virtual clock goes much further.
  const auto passes = [&](std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    return Until([&] { return std::chrono::steady_clock::now() > end; });
  };

  // The host was in touch a moment ago, so this goes out without waiting.
  guest.Link.Send(Saying("at once"));
  EXPECT_TRUE(Until([&] { return isSaid("at once"); }));
  Engine::Time::UseVirtualClock(0.02f);
  ASSERT_TRUE(passes(1s));  // the guest's clock runs faster
  guest.Link.Send(Saying("later"));
  ASSERT_TRUE(passes(200ms));
  EXPECT_FALSE(isSaid("later"));
  EXPECT_TRUE(Until([&] {
    // A sign of life from the host is enough to release the line that was held back.
    host->Update();
    return isSaid("later");
  }));

  ASSERT_TRUE(passes(1s));
  // This line outlasts the link that is given up next. It is sent after the following Start, once
  // the guest is back in the same room.
  guest.Link.Send(Saying("over the next line"));
  EXPECT_TRUE(Until([&] { return !guest.Link.IsStarted(); }));
  EXPECT_FALSE(isSaid("over the next line"));
  guest.Link.Start({.UserId = 3});  // he knows only the address
  EXPECT_TRUE(Until([&] { return isSaid("over the next line"); }));
  Engine::Time::UseVirtualClock(0);
}

TEST_F(RelayLinkTest, WhatNobodyCouldHearWaitsForTheSameRoom) {
  // Held by a pointer, so that a relay can be ended in the middle of the test and a new one put in
  // its place.
  auto relay = std::make_unique<Relay::Host>();
  relay->Start("127.0.0.1", Port);
  Join({.UserId = 1, .IsHost = true});
  Game guest(Frames, Port);
  guest.Link.Start({.UserId = 2, .RoomId = ROOM});
  ASSERT_TRUE(Until([&] { return guest.Link.ConnectionId() == 2; }));
  relay.reset();
  ASSERT_TRUE(Until([&] { return !guest.Link.IsStarted(); }, 3s));
  Players.clear();

  for (const Guid& room : {ROOM, OTHER_ROOM}) {
    // Said while there is no line. In the first round the guest returns to the room he lost, and
    // it is delivered. In the second he enters another room, and it is dropped.
    guest.Link.Send(Saying("block"));
    relay = std::make_unique<Relay::Host>();
    relay->Start("127.0.0.1", Port);
    // Not made with Join, which would put him into ROOM in both rounds.
    Players.push_back(std::make_unique<MadePlayer>(MadePlayer::Options{.Port = Port, .RoomId = room, .IsHost = true}));
    guest.Link.Start({.UserId = 2, .RoomId = room});
    ASSERT_TRUE(Until([&] { return guest.Link.ConnectionId() == 2; }));
    guest.Link.Send(Saying("now"));
    std::vector<std::string> heard;
    ASSERT_TRUE(Until([&] {
      for (std::string& line : Players[0]->TakeHeard())
        if (line.find("says") != line.npos) heard.push_back(std::move(line));
      // "now" was said last and the order is kept, so a line that had waited would have come
      // before it.
      return !heard.empty() && heard.back() == "2 says now";
    }));
    // "block" and "now" in the same room make two, "now" alone in the other makes one.
    EXPECT_EQ(heard.size(), room == ROOM ? 2u : 1u);
    // Ends guest, host and relay, so that the next round begins without a line again.
    guest.Link.Stop();
    Players.clear();
    relay.reset();
  }
}

// One of eight is killed, one comes back over a second line, one is far away on a slow line, and one hangs. The other
// four, a game among them, miss nothing and hear nothing twice.
TEST_F(RelayLinkTest, NobodyNoticesWhatBecomesOfOthers) {
  // Players 1 to STEADY are those whose hearing is checked; the game is one of them.
  enum : int64_t { GAME = 1, STEADY = 4, KILLED = 5, BACK = 6, SLOW = 7, STUCK = 8 };
  constexpr int ROUNDS = 200;
  Game game(Frames, Port);
  game.Link.Start({.UserId = GAME, .RoomId = ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return game.Link.ConnectionId() == GAME; }));

  std::map<int64_t, std::unique_ptr<MadePlayer>> players;
  std::map<int64_t, std::map<int64_t, std::vector<int>>> heard;  // numbers by listener and speaker
  // stoi stops at the blanks with which a line is filled up.
  const auto number = [](const Peer2PeerMessage& m) {
    return std::stoi(std::string(m.RawMessage.begin(), m.RawMessage.end()));
  };
  const auto join = [&](MadePlayer::Options options) {
    options.Port = Port, options.RoomId = ROOM;
    auto player = std::make_unique<MadePlayer>(options);
    // The id is captured by value, because options ends with this call.
    player->OnHeard = [&, id = options.UserId](const Peer2PeerMessage& m) { heard[id][m.UserId].push_back(number(m)); };
    // The new player is built before the assignment destroys an earlier one with the same id, so
    // for BACK the second line opens while the first still exists.
    players[options.UserId] = std::move(player);
  };
  const auto ofGame = game.Link.Received.Subscribe([&](const Peer2PeerMessage& m) {
    if (m.Peer2PeerMessageType == 0) heard[GAME][m.UserId].push_back(number(m));
  });
  // These players are kept by id outside Players, so Until does not update them and it is done
  // here.
  const auto update = [&](auto condition) {
    return Until([&] {
      for (const auto& [id, player] : players) player->Update();
      return condition();
    });
  };
  for (int64_t id = 2; id < SLOW; ++id) join({.UserId = id});
  // Seven others say 500 bytes in rounds of at least 5 ms, up to 700,000 bytes a second. This line
  // takes 20,000, so much has to wait for him.
  join({.UserId = SLOW, .Delay = 300ms, .BytesPerSecond = 20'000});
  join({.UserId = STUCK});
  ASSERT_TRUE(update([&] { return std::ranges::all_of(players, [](auto& p) { return p.second->IsInRoom(); }); }));
  // He reads nothing from here on but still speaks, and the four hearers must get his lines too.
  players[STUCK]->TakeNothing();

  for (int round = 0; round < ROUNDS; ++round) {
    // The number comes first and is all that is compared; the blanks add weight.
    const std::string line = std::to_string(round) + std::string(500, ' ');
    game.Link.Send(Saying(line));
    for (const auto& [id, player] : players) player->Say(line);
    // Player 5 goes after round 66, and player 6 is replaced after round 100.
    if (round == ROUNDS / 3) players.erase(KILLED);
    if (round == ROUNDS / 2) join({.UserId = BACK});
    const auto next = std::chrono::steady_clock::now() + 5ms;
    update([&] { return std::chrono::steady_clock::now() >= next; });
  }
  // True once the four hearers have number 199 as the latest from everybody but themselves and the
  // killed one, who did not get that far.
  const auto hasAll = [&] {
    for (int64_t hearer = GAME; hearer <= STEADY; ++hearer)
      for (int64_t id = GAME; id <= STUCK; ++id)
        if (id != hearer && id != KILLED && (heard[hearer][id].empty() || heard[hearer][id].back() != ROUNDS - 1))
          return false;
    return true;
  };
  EXPECT_TRUE(update(hasAll));
  for (int64_t hearer = GAME; hearer <= STEADY; ++hearer) {
    for (const auto& [id, numbers] : heard[hearer]) {
      // With less_equal, equal neighbours count as unsorted too, so this demands strictly rising
      // numbers and finds a line that came twice.
      EXPECT_TRUE(std::ranges::is_sorted(numbers, std::less_equal())) << id << " to " << hearer;
      // The numbers begin at 0, so without a gap the last one, 199, makes 200 lines. He who came
      // back is exempt, since lines may be missing around his change.
      EXPECT_TRUE(id == BACK || numbers.size() == size_t(numbers.back() + 1)) << id << " to " << hearer;
    }
  }
}

TEST_F(RelayLinkTest, UnderTheVirtualClockTheFrameSends) {
  Engine::Time::UseVirtualClock(0.02f);
  Game host(Frames, Port), guest(Frames, Port);
  // The link asks this function for states whenever it wants to send them; the test does not send
  // "state" itself.
  guest.Link.RepeatStates([] { return std::vector{Saying("state")}; });
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  EXPECT_TRUE(Until([&] { return host.Link.ConnectionId() == 1; }));
  guest.Link.Start({.UserId = 2, .RoomId = ROOM});
  EXPECT_TRUE(Until([&] { return guest.Link.ConnectionId() == 2; }));
  guest.Link.Send(Saying("now"));
  std::this_thread::sleep_for(150ms);  // without a frame nothing is sent
  EXPECT_FALSE(host.HasHeard("2 says state"));
  EXPECT_TRUE(Until([&] { return host.HasHeard("2 says now") && host.HasHeard("2 says state"); }));
  Engine::Time::UseVirtualClock(0);
}

TEST_F(RelayLinkTest, ALineThatNobodyAnswersIsLost) {
  Game guest(Frames, Port);
  guest.Link.Start({.UserId = 2, .RoomId = ROOM});
  // Start returns before anything is decided. That no relay is there is told later, through Lost.
  EXPECT_FALSE(guest.Link.IsConnected());
  EXPECT_TRUE(Until([&] { return !guest.Link.IsStarted(); }));
  EXPECT_THAT(guest.Heard, ElementsAre("lost: Broken"));
}

// A body with a NetworkPlayer and nothing else.
Engine::TemplatePtr Bodies() {
  return Engine::Template::FromCode("Body", [](Engine::ObjectRef parent) {
    Engine::ObjectRef object = Engine::SceneObject::Create("Body", parent);
    object->Add<NetworkPlayer>();
    return object;
  });
}

TEST_F(RelayLinkTest, ABodyMovesOnOtherDevicesToo) {
  Engine::SceneSystem scene(Frames);
  RelayLink hostLink(Frames, Port), guestLink(Frames, Port);
  TesselNetwork host(hostLink, Frames), guest(guestLink, Frames);
  // The guest builds the copy himself and needs a template for it, while the host names his in
  // Instantiate.
  guest.PlayerTemplate = Bodies();
  host.StartServer("hoster", ROOM, false);
  ASSERT_TRUE(Until([&] { return host.ConnectionId() != 0; }));
  guest.StartClient("guests", ROOM, false);

  const Guid id = Guid::NewGuid();
  const Engine::Ref<NetworkPlayer> body =
      host.Instantiate(*Bodies(), {"hoster", "Mira", 0, 0, true}, Engine::Vec3(0), Engine::NO_ROTATION, id, true);
  const Engine::ObjectRef object = &body->Object();
  PlayerState::SetTransforms(body->State().PlayerTransform, object, true);
  Engine::Ref<NetworkPlayer> copy;
  ASSERT_TRUE(Until([&] {
    // The id given to Instantiate travels with the body, and by it the guest finds his copy.
    copy = guest.FindPlayer(id);
    return copy && copy->IsAttached();
  }));
  EXPECT_TRUE(copy->Settings.IsWorldOwner);
  int steps = 0;
  EXPECT_TRUE(Until([&] {
    // From here on the test moves the object alone, one unit a frame, and the position must reach
    // the copy through PlayerTransform.
    object->Pose.SetPosition({float(++steps), 0, 0});
    body->State().Nickname.SetValue("Mira " + std::to_string(steps));
    // The copy lags behind, so it has to be past 300 when the original is past 500, or soon after.
    return steps > 500 && copy->State().PlayerTransform.Value().Position.x > 300;
  }));
  // The nickname changes in each frame, so which number arrived last is left open.
  EXPECT_THAT(copy->State().Nickname.Value(), testing::StartsWith("Mira "));
}

// Broken lines belong to these tests, so the server's errors are swallowed.
struct QuietLogger : KitloCore::ITcpLogger {
  void LogError(const std::string&) override {}
};

template <class Event>
struct Ear : ILumvexMessageListener<Event> {
  void OnEvent(Event&) override {}
};

// Accepts a connection and hands its session to the test, which then writes the relay's part byte
// by byte. Port 0 lets the system choose one.
class FalseRelay {
 public:
  using Session = std::shared_ptr<KitloCore::ITcpSessionAsync>;

  FalseRelay() {
    _connected = _server.OnConnect.Subscribe([this](const Session& newcomer) {
      newcomer->StartListening();
      // The handler may run on a thread of the server while the test takes the session.
      std::lock_guard guard(_lock);
      _session = newcomer;
    });
    _server.RegisterLogger(std::make_shared<QuietLogger>());
    _server.StartListening();
  }
  int Port() const { return _server.Port(); }
  Session TakeSession() {  // null: nobody has connected since
    std::lock_guard guard(_lock);
    // Hands a session out once, so a waiting test cannot mistake the connection of an earlier
    // round for a new one.
    return std::exchange(_session, nullptr);
  }
  static std::vector<uint8_t> HelloOf(int64_t id, bool isHost) {
    KitloCore::HelloMessage hello;
    hello.UserId = id;
    hello.RoomId = ROOM;
    hello.Peer2PeerClientType = !isHost;
    return hello.Serialize(5);
  }

 private:
  std::mutex _lock;
  Session _session;
  KitloCore::TcpServerAsync _server{"127.0.0.1", 0};
  // Declared last, so it ends before the server, the session and the lock that its handler uses.
  Engine::Subscription _connected;
};

// While one frame of the host takes long, a guest sends more than the host's link keeps. Only he is not heard then.
TEST_F(RelayLinkTest, AFloodOfOneGuestEndsNobodysGame) {
  Relay::Host relay({.SaidInASecond = 1 << 30});  // a relay elsewhere may pass on everything
  relay.Start("127.0.0.1", Port);
  Game host(Frames, Port);
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return host.HasHeard("in as 1"); }));
  // Below, calm takes whatever he hears as the end of the flood, so nothing else may reach him;
  // hence nobody walks.
  MadePlayer &flood = Join({.UserId = 2, .IsWalking = false}), &calm = Join({.UserId = 3, .IsWalking = false});
  ASSERT_TRUE(Until([&] { return flood.IsInRoom() && calm.IsInRoom(); }));
  const std::vector<uint8_t> large(1'000'000, 'x');
  for (int i = 0; i < 90; ++i) flood.Send(large, GlobalTargets::OnlyServer);
  // Updates the sender alone. No frame runs, so the host takes nothing while the 90 MB go out.
  for (const auto end = std::chrono::steady_clock::now() + 60s; std::chrono::steady_clock::now() < end;) {
    flood.Update();
    if (flood.BytesSent() > 90'000'000) break;
  }
  bool isOver = false;  // set by the last message, which the relay forwards after all others
  calm.OnHeard = [&](const Peer2PeerMessage&) { isOver = true; };
  flood.Send({'.'}, GlobalTargets::Others);
  // Still without a frame of the host. With pauses of 0.1 ms, 600,000 turns are at least a minute,
  // after which the wait is given up.
  for (int i = 0; i < 600'000 && !isOver; ++i, std::this_thread::sleep_for(100us)) flood.Update(), calm.Update();
  calm.Say("still here");
  EXPECT_TRUE(Until([&] { return host.HasHeard("3 says still here"); }));
  EXPECT_TRUE(host.Link.IsConnected());
  EXPECT_TRUE(Until([&] {
    // Repeated in each frame, because what he says before the host has caught up may be dropped.
    flood.Say("sorry");
    return host.HasHeard("2 says sorry");
  })) << "he is heard again";
  // Removes flood, who joined first; his reference must not be used after this.
  Players.erase(Players.begin());
  EXPECT_TRUE(Until([&] { return host.HasHeard("2 is gone"); }));
}

TEST_F(RelayLinkTest, ManyLoudGuestsAreHeardLittleMoreThanOne) {
  Relay::Host relay({.SaidInASecond = 1 << 30});
  relay.Start("127.0.0.1", Port);
  Game host(Frames, Port);
  host.Link.Start({.UserId = 1, .RoomId = ROOM, .IsHost = true});
  ASSERT_TRUE(Until([&] { return host.HasHeard("in as 1"); }));
  constexpr int LOUD = 8, CALM = 10, MESSAGES = 6;
  // Ids 2 to 10 stand at places 0 to 8. The first eight are loud, and the last one, id 10, is
  // calm.
  for (int id = 2; id <= CALM; ++id) Join({.UserId = id, .IsWalking = false});
  ASSERT_TRUE(
      Until([&] { return std::ranges::all_of(Players, [](const auto& player) { return player->IsInRoom(); }); }));

  const auto begin = std::chrono::steady_clock::now();
  for (int i = 0; i < LOUD * MESSAGES; ++i)
    Players[size_t(i % LOUD)]->Send(std::vector<uint8_t>(1'000'000, 'x'), GlobalTargets::OnlyServer);
  ASSERT_TRUE(Until([&] {
    // Framing adds bytes to each message, so more than 6 MB means that all six are out.
    return std::ranges::all_of(Players | std::views::take(LOUD),
                               [](const auto& loud) { return loud->BytesSent() > MESSAGES * 1'000'000; });
  }));
  const std::string house(150'000, 'h');  // 7,500 blocks
  Players.back()->Say(house);
  EXPECT_TRUE(Until([&] { return host.HasHeard("10 says " + house); }));
  const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - begin;
  // Only the large messages make lines this long; the house with its 150,000 bytes does not count.
  const auto heard = std::ranges::count_if(host.Heard, [](const std::string& line) { return line.size() > 1'000'000; });
  EXPECT_GT(heard, 0);
  // A line is about one MB, so the count is the amount. After 3 seconds at most 10 of the 48 may
  // have been heard: two a second, with two seconds to spare.
  EXPECT_LE(double(heard), 2 * (seconds.count() + 2));  // MB
}

TEST_F(RelayLinkTest, ASecondGreetingByTheRelayCountsForNothing) {
  FalseRelay relay;
  Game guest(Frames, relay.Port());
  guest.Link.Start({.UserId = 2, .RoomId = ROOM});
  FalseRelay::Session session;
  ASSERT_TRUE(Until([&] { return (session = relay.TakeSession()) != nullptr; }));
  // Greets the guest twice and then names the host. The order is kept, so once the host is known,
  // the second greeting has been read as well.
  for (int64_t id : {2, 2, 1})
    session->Send(KitloCore::MultiplayerSocketStream::PackMessage(FalseRelay::HelloOf(id, id == 1)));
  ASSERT_TRUE(Until([&] { return guest.Link.HostId() == 1; }));
  EXPECT_THAT(guest.Heard, ElementsAre("in as 2"));
}

TEST_F(RelayLinkTest, AFalseRelayCannotFillTheWorldWithPlayers) {
  FalseRelay relay;
  Engine::SceneSystem scene(Frames);
  RelayLink link(Frames, relay.Port());
  TesselNetwork network(link, Frames);
  network.PlayerTemplate = Bodies();
  int gone = 0;
  const auto left = network.PlayerLeft.Subscribe([&](int64_t) { ++gone; });
  const Testing::ExpectedLog tooMany("too many");

  network.StartClient("myself", ROOM, false);
  FalseRelay::Session session;
  ASSERT_TRUE(Until([&] { return (session = relay.TakeSession()) != nullptr; }));
  // Everything is packed into one buffer and sent at once, so the game gets it without a pause.
  std::vector<uint8_t> stream;
  const auto say = [&](const std::vector<uint8_t>& message) {
    KitloCore::MultiplayerSocketStream::PackMessage(message, stream);
  };
  const int64_t last = *CodePlayerId("lastly");
  for (int i = 0; i < 1000; ++i) {
    const std::string player = "player" + std::to_string(i);
    const int64_t id = *CodePlayerId(player);
    UdpPacket token;
    PlayerInitialSetting(player, "", 0, 0, false).Write(token);
    UdpPacket data;
    data.Write(Guid::NewGuid());
    // A message that brings a body is its Guid followed by the player's settings.
    Peer2PeerMessage body{.UserId = id, .Peer2PeerMessageType = 2, .RawMessage = data.Take()};
    body.RawMessage.insert(body.RawMessage.end(), token.ReadAlldata().begin(), token.ReadAlldata().end());
    say(FalseRelay::HelloOf(id, false));
    say(body.Serialize(5));
  }
  // Goodbyes for all thousand, though only 256 were let in; the other 744 must not raise
  // PlayerLeft.
  for (int i = 0; i < 1000; ++i)
    say(KitloCore::DisconnectMessage{.UserId = *CodePlayerId("player" + std::to_string(i))}.Serialize(5));
  // This greeting stands at the end of the stream, so once the host is known, all before it has
  // been handled.
  say(FalseRelay::HelloOf(last, true));
  session->Send(stream);
  EXPECT_TRUE(Until([&] { return link.HostId() == last; }));
  EXPECT_EQ(network.PlayersCount(), 256u);
  EXPECT_EQ(gone, 256);
}

// A false relay says whatever it likes, cut anywhere and over and over; the game goes on and takes no harm.
TEST_F(RelayLinkTest, AFalseRelayDoesNoHarm) {
  const int64_t me = *CodePlayerId("myself"), host = *CodePlayerId("hoster");
  FalseRelay relay;
  Engine::SceneSystem scene(Frames);
  RelayLink link(Frames, relay.Port());
  TesselNetwork network(link, Frames);
  network.PlayerTemplate = Bodies();
  AllLumvexEvents::Each<Ear> ears;  // so that every event is read
  // Registers one listener for each kind of event in the tuple.
  std::apply([&](auto&... ear) { (network.RegisterEventListener(&ear), ...); }, ears);
  Testing::ExpectedLog broken("Message of another player"), unknown("Can't find listener of event");

  // A fixed seed repeats the same choices in every run; the Guids are not drawn from it.
  std::mt19937 random(7);
  // True once in "of" times on average.
  const auto chance = [&](int of) { return random() % unsigned(of) == 0; };
  for (int round = 0; round < 30; ++round) {
    network.StartClient("myself", ROOM, false);
    FalseRelay::Session session;
    ASSERT_TRUE(Until([&] { return (session = relay.TakeSession()) != nullptr; }));
    std::vector<uint8_t> stream;
    const auto say = [&](const std::vector<uint8_t>& message) {
      KitloCore::MultiplayerSocketStream::PackMessage(message, stream);
    };
    // Both are introduced properly first, so that the messages below come from players the game
    // knows.
    for (int64_t id : {me, host}) say(FalseRelay::HelloOf(id, id == host));
    const Guid body = Guid::NewGuid();
    for (int i = 0; i < 300; ++i) {
      Peer2PeerMessage message{.UserId = chance(5) ? me : host, .Peer2PeerMessageType = uint8_t(random() % 5)};
      UdpPacket packet;
      // An event begins with a number from 0 to 23, other messages with a Guid. In eight of nine
      // cases that is the round's own body, so that many messages concern the same object.
      if (message.Peer2PeerMessageType == 0) packet.Write(int64_t(random() % 24));
      if (message.Peer2PeerMessageType != 0) packet.Write(chance(9) ? Guid::NewGuid() : body);
      if (chance(3)) PlayerInitialSetting("hoster", "Host", 0, 0, true).Write(packet);
      message.RawMessage = packet.Take();
      for (size_t left = random() % 80; left > 0; --left) message.RawMessage.push_back(uint8_t(random() >> 3));
      std::vector<uint8_t> bytes = message.Serialize(5);
      // The cut may leave nothing, which is why the next line asks for bytes before it changes
      // one.
      if (chance(4)) bytes.resize(random() % bytes.size());
      if (chance(4) && !bytes.empty()) bytes[random() % bytes.size()] = uint8_t(random());
      // The damage is done before packing, so the length in front is right and the next message is
      // still found.
      say(bytes);
    }
    // Comes last in the stream, since nothing behind it could be told apart any more.
    if (chance(2)) stream.insert(stream.end(), {0, 0xFF, 0xFF, 0xFF, 0x7F});  // a frame of two gigabytes
    session->Send(stream);
    // The condition is never met; this just lets frames run for 10 ms.
    Until([] { return false; }, 10ms);
    // Whatever Guids arrive, the settings written above name one player, "hoster", so no second
    // one may be counted.
    EXPECT_LE(network.PlayersCount(), 1u);
    network.Shutdown();
    session->Close();
  }
}

}  // namespace
}  // namespace Qel::Quarvo
