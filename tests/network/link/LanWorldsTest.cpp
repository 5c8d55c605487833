/*
 * Checks how worlds on the local network are announced, heard and forgotten. The first tests take
 * the data format and the choice of address by themselves. The others use a Seeker, whose
 * controller keeps a table of worlds and reports additions, updates and removals, which the Seeker
 * notes as short strings. Some tests put announcements straight into that table with
 * UpdateMessage; others let a second controller or a bare socket send to the same port. Time
 * passes through Wait, which runs frames of the test game.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "engine/platform/Device.h"
#include "kitlo/net/UdpSocket.h"
#include "network/link/lan/LanWorldsController.h"
#include "network/link/lan/VantorBroadcast.h"
#include "network/session/Peer2PeerManager.h"
#include "shell/ports/IUserData.h"
#include "tests/support/ExpectedLog.h"
#include "tests/support/TestGame.h"
#include "tests/support/TestWorld.h"

namespace Qel::Quarvo {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::IsEmpty;

// A port for this process alone: all programs on a port hear all announcements there, and the same tests may run
// beside.
const int LAN_PORT = 10'000 + getpid() % 20'000;

LanWorldData SomeWorld(const std::string& id = "4711") {
  return {.WorldId = id,
          .WorldName = "Home \"sweet\"",
          .GameType = KitloCore::GameType::Creative,
          .WorldType = KitloCore::WorldType::Flat,
          .Owner = {"Ada", "ada"},
          .Host = "192.168.0.7"};
}

TEST(LanWorldData, IsOneLineOfJsonInBase64) {
  const std::string json = ToJson(SomeWorld());
  EXPECT_EQ(json, R"({"WorldId":"4711","WorldName":"Home \"sweet\"","GameType":"Creative","WorldType":"Flat",)"
                  R"("Owner":{"Name":"Ada","PublicKey":"ada"},"WorldStatus":"Online","Provider":1,)"
                  R"("ProtocolVersion":"5.1.3","Host":"192.168.0.7"})");
  LanWorldData read;
  FromJson(json, read);
  EXPECT_EQ(ToJson(read), json);

  // The four digits count the Base64 characters that follow: "hello" has 5 bytes and becomes 8
  // characters. Whatever stands behind them is ignored.
  EXPECT_EQ(VantorBroadcast::Pack("hello"), "0008aGVsbG8=");
  EXPECT_EQ(VantorBroadcast::Unpack("0008aGVsbG8=and more"), "hello");
  // In turn: nothing, less than a whole length, a letter in the length, a negative length, one
  // character more than there is, and characters that are not Base64.
  for (const char* bad : {"", "12", "12a4aGVsbG8=", "-001aGVsbG8=", "0009aGVsbG8=", "0008????????"})
    EXPECT_ANY_THROW(VantorBroadcast::Unpack(bad)) << bad;
  EXPECT_ANY_THROW(FromJson("{}", read)) << "nobody's world";
}

TEST(LocalIpAddress, IsThatOfTheHomeNetwork) {
  using LocalIpAddressExtension::GetLocalIpAddress;
  // An address beginning with 192.168 is preferred even when another comes first, and an empty
  // list gives the loopback address.
  EXPECT_EQ(GetLocalIpAddress({"10.0.0.5", "192.168.0.7"}), "192.168.0.7");
  EXPECT_EQ(GetLocalIpAddress({"172.20.1.1"}), "172.20.1.1");
  EXPECT_EQ(GetLocalIpAddress({}), "127.0.0.1");
}

struct Seeker {  // a player on this network who looks for worlds
  // The members are built before this body runs, so Worlds exists before Services knows the
  // network. The controller's constructor must therefore not need it.
  Seeker() { Services.Set().Network = &Network; }
  void OnUpdated(const std::string& id, UpdateState state) {
    Heard.push_back(std::string(state == UpdateState::Add ? "+" : state == UpdateState::Update ? "=" : "-") + id);
  }
  // Empties the list, so that the next check sees just what came after this one.
  std::vector<std::string> TakeHeard() { return std::exchange(Heard, {}); }

  TestNetwork Network;
  TestServices Services;
  LanWorldsController Worlds{Services, LAN_PORT};
  std::vector<std::string> Heard;
  // Declared last and so destroyed first, while Worlds and Heard still exist.
  Core::Subscriptions Subscriptions;
};

struct LanWorlds : testing::Test {
  LanWorlds() {
    Engine::Device::SetNetworkUse(true);
    Seeker.Subscriptions.Add<&Seeker::OnUpdated>(Seeker.Worlds.LanWorldsUpdated, &Seeker);
  }
  // One frame stands for 0.05 seconds, so Wait(2) runs 40 frames.
  void Wait(double seconds) { Game.Run(int(seconds / 0.05)); }

  TestGame Game;
  // The word struct names the type, because the member has the same name within this class.
  struct Seeker Seeker;
};

TEST_F(LanWorlds, TheTableFollowsTheAnnouncements) {
  const auto announce = [&](LanWorldData world) { Seeker.Worlds.UpdateMessage(world, world.WorldId); };
  Seeker.Worlds.StartClient();
  Seeker.Worlds.StopMulticast();  // stops announcing, but not listening
  announce(SomeWorld("a"));
  announce(SomeWorld("b"));
  Wait(6);
  announce(SomeWorld("a"));
  EXPECT_THAT(Seeker.TakeHeard(), ElementsAre("+a", "+b", "=a"));
  // World "a" was renewed at second 6 and "b" was not. At second 12 "b" has been silent for 12
  // seconds and is gone, while "a" with 6 seconds stays.
  Wait(6);
  EXPECT_THAT(Seeker.TakeHeard(), ElementsAre("-b"));
  EXPECT_EQ(Seeker.Worlds.GetAllWorldsCount(), 1);
  EXPECT_TRUE(Seeker.Worlds.GetWorld("a"));
  EXPECT_FALSE(Seeker.Worlds.GetWorld("b"));

  // Three reasons to ignore a world: its owner is the listener himself, its protocol version
  // differs, or its owner has no key.
  LanWorldData own = SomeWorld("c"), old = own, nobodys = own;
  own.Owner.PublicKey = Seeker.Network.Id;
  old.ProtocolVersion = "5.1.2";
  nobodys.Owner.PublicKey.clear();
  for (const LanWorldData& ignored : {own, old, nobodys}) announce(ignored);
  EXPECT_THAT(Seeker.TakeHeard(), IsEmpty());

  // The text serves as the address and as the beginning of the ids, so a hundred announcements
  // come from one host.
  const auto announceMany = [&](std::string from) {
    for (int i = 0; i < 100; ++i) {
      LanWorldData world = SomeWorld(from + std::to_string(i));
      world.Host = from;
      announce(world);
    }
  };
  announceMany("10.0.0.7");
  // The 1 is world "a", which came from another address and does not count towards this one's
  // limit.
  EXPECT_EQ(Seeker.Worlds.GetAllWorldsCount(), 1 + LanWorldsController::MostOfOneAddress);
  // A hundred more addresses would pass their own limits, but the table as a whole stops at
  // LARGEST.
  for (int i = 0; i < 100; ++i) announceMany("10.0.1." + std::to_string(i));
  EXPECT_EQ(Seeker.Worlds.GetAllWorldsCount(), LanWorldsController::LARGEST);
  Seeker.Worlds.StopListening();
  EXPECT_EQ(Seeker.Worlds.GetAllWorldsCount(), 0);
}

TEST_F(LanWorlds, AnOpenWorldIsFoundWhileItIsOpen) {
  Game.Enter();
  GameData& game = *Game.Locator().GameData();
  LanWorldsController host(Game.Locator(), LAN_PORT);
  const std::string id = game.Peer2PeerId;
  Seeker.Worlds.StartClient();
  host.StartMulticast();
  Wait(2);
  // StartMulticast was called before the world was opened. Whether to announce is decided later,
  // as the flag set below takes effect without another start.
  EXPECT_FALSE(Seeker.Worlds.GetWorld(id)) << "nobody has opened it";

  game.IsPeer2PeerEnabled = true;
  Wait(2);
  const LanWorldData* found = Seeker.Worlds.GetWorld(id);
  ASSERT_TRUE(found);
  EXPECT_EQ(found->Host, "127.0.0.1") << "from where it was heard";
  EXPECT_EQ(found->WorldName, "Home") << "as the player wrote it";
  EXPECT_NE(found->Owner.Name, "") << "a nickname has been drawn";
  EXPECT_EQ(found->Owner.Name, Game.Locator().UserData()->NickName()) << "and kept";
  // This is longer than the 12 seconds after which a silent world has gone in the test above, so
  // its presence shows that announcements are repeated.
  Wait(20);
  EXPECT_TRUE(Seeker.Worlds.GetWorld(id)) << "announced again and again";

  game.IsPeer2PeerEnabled = false;
  Wait(12);
  EXPECT_FALSE(Seeker.Worlds.GetWorld(id));
}

// The folder of one game is a copy of the other's.
TEST_F(LanWorlds, WhoHearsHisOwnIdFromAnotherBecomesSomebodyElse) {
  INetworkContainer& network = *Game.Locator().Network();
  IUserData& user = *Game.Locator().UserData();
  LanWorldsController worlds(Game.Locator(), LAN_PORT);
  user.SetNickName("Ada");
  PrefsManager::I().NickNameEntered.Set(true);
  LanWorldData copy = SomeWorld();
  copy.Owner.PublicKey = network.UserId();
  // Without an account the id can simply be changed. The controller takes a new one and a new
  // nickname first, and then enters the world, which now belongs to somebody else.
  worlds.UpdateMessage(copy, copy.WorldId);
  EXPECT_NE(network.UserId(), copy.Owner.PublicKey);
  EXPECT_NE(user.NickName(), "Ada");
  EXPECT_FALSE(PrefsManager::I().NickNameEntered.Get()) << "he is asked for it";
  EXPECT_TRUE(worlds.GetWorld(copy.WorldId));

  PrefsManager::I().PublicKey.Set("account");  // of an online service, which knows him by it
  copy.Owner.PublicKey = "account";
  // With an account key the id has to stay, so the world counts as the player's own and is
  // ignored.
  worlds.UpdateMessage(copy, "another");
  EXPECT_EQ(network.UserId(), "account");
  EXPECT_FALSE(worlds.GetWorld("another"));
}

// The threads of this program by name, and its sockets by number.
std::multiset<std::string> ThreadsAndSockets() {
  using std::filesystem::directory_iterator;
  // A multiset, because several threads may bear the same name and their number matters.
  std::multiset<std::string> found;
  std::error_code gone;  // a thread may end meanwhile
  for (const auto& thread : directory_iterator("/proc/self/task")) {
    std::string name;
    // If the thread has ended, the file cannot be opened and the name stays empty. Callers that
    // wait for equality simply take the next listing.
    std::getline(std::ifstream(thread.path() / "comm"), name);
    found.insert(name);
  }
  for (const auto& file : directory_iterator("/proc/self/fd"))
    if (const auto target = read_symlink(file.path(), gone).string(); target.starts_with("socket"))
      found.insert(target);
  return found;
}

TEST_F(LanWorlds, AfterASharedGameNothingOfItGoesOn) {
  Game.Enter();
  Peer2PeerManager& sharing = *Game.Locator().Network()->Peer2PeerManager();
  const auto before = ThreadsAndSockets();
  // The pause in each frame gives real time to the other threads, on which connecting and closing
  // depend.
  const auto waitFor = [&](auto condition) {
    Game.RunUntil([&] {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      return condition();
    });
  };
  // The second round shows that sharing can begin again after it has been ended completely.
  for (int game = 0; game < 2; ++game) {
    waitFor([&] {
      sharing.SetShared(true);  // needed again when the relay was that of another program, which has ended
      return sharing.Network().ConnectionId() != 0;
    });
    EXPECT_GE(ThreadsAndSockets().size(), before.size() + 4);
    sharing.SetShared(false);
    waitFor([&] { return ThreadsAndSockets() == before; });
  }
  sharing.SetShared(true);  // the test ends while it is shared, as the program may
}

TEST_F(LanWorlds, AnAnnouncementThatIsTooLongIsNotMade) {
  const Testing::ExpectedLog tooLong("cannot be announced");
  VantorBroadcast host(Game.App().Routines());
  host.Init(LAN_PORT, 5000, Seeker.Worlds);
  Seeker.Worlds.StartClient();
  // 900 bytes become 1200 characters of Base64. The announcement is logged and left out, and the
  // same broadcast then sends the short one.
  const std::string id(900, 'x');  // in Base64 a third more
  for (const std::string& each : {id, std::string("short")}) {
    host.StartServer(SomeWorld(each));
    Wait(1);
  }
  EXPECT_THAT(Seeker.TakeHeard(), ElementsAre("+short"));
}

TEST_F(LanWorlds, NonsenseOnThePortIsDropped) {
  const Testing::ExpectedLog nonsense("Received data"), reason("no length");
  Seeker.Worlds.StartClient();
  const std::string text = "something else", payload = VantorBroadcast::Pack(ToJson(SomeWorld("after")));
  KitloCore::UdpSocket sender;
  // The address reaches listeners on the loopback network. The first text fails because "some" is
  // no length, and the listener must go on to read the second.
  for (const std::string& each : {text, payload})
    sender.Send({reinterpret_cast<const uint8_t*>(each.data()), each.size()}, "127.255.255.255", LAN_PORT);
  Wait(1);
  EXPECT_TRUE(Seeker.Worlds.GetWorld("after"));
}

}  // namespace
}  // namespace Qel::Quarvo
