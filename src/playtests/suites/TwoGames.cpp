// Two games in one test: each has its own player, worlds and folder.
#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <cerrno>
#include <cmath>
#include <csignal>

#include "engine/base/Log.h"
#include "engine/frame/Time.h"
#include "kitlo/net/Socket.h"
#include "network/link/lan/LanWorldsController.h"
#include "network/session/Peer2PeerManager.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/OtherGame.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Time::Real;
using Utils = PlayTestUtils;

// The other game is steered by the names of steps. Those that only this suite needs, such as Clock
// and OpenWorld, are registered in TwoGamesSuite below, so a name must be changed in both places.
class TwoGamesTests final : public PlayTestBase {
 public:
  // What the other game has saved is there after its sudden death.
  void DeathOfTheOther() {
    OtherGame& other = StartOtherGame("other");
    other.Run("EnterNewWorld", 0, 42);
    const Vector3i place = other.Ask<Vector3i>("Place") + Vector3i(2, 0, 2);
    other.Run("SetBlock", place, "glass");
    other.Run("SaveWorld");
    // Asked before the death, too, so that a block that was never placed is not taken for one that
    // was not saved.
    Assert::AreEqual(ItemId::Glass, other.Ask<ItemId>("BlockAt", place), "It is not there");
    other.Kill();
    other.Start();
    other.Run("EnterLastWorld", true);
    Assert::AreEqual(ItemId::Glass, other.Ask<ItemId>("BlockAt", place), "It has not been saved");
  }

  // A world that the other game opens is found by itself, and is gone after that game's sudden death.
  void OpenWorlds() {
    Utils::StartGame({});
    OtherGame& host = StartOtherGame("host");
    host.Run("EnterNewWorld", 0, 42);
    LanWorldsController& worlds = *Services().Network()->LanWorlds();
    // The count must be met exactly: one world that is listed twice fails the wait just like one
    // that is missing.
    const auto wait = [&](int count, double limit, const std::string& what) {
      PlaySession::Current().RunUntil([&] { return worlds.GetAllWorldsCount() == count; }, limit, what);
    };
    worlds.StartClient();
    Utils::Sleep({}, 6);
    Assert::AreEqual(0, worlds.GetAllWorldsCount(), "Nobody has opened it");
    host.Run("OpenWorld");
    wait(1, 2, "the open world");
    Assert::AreEqual(std::string("127.0.0.1"), worlds.GetAllWorlds()[0].Host, "It is elsewhere");
    // The first wait was for somebody who already listened when the world was opened. This second
    // start is for somebody who begins to look only afterwards.
    worlds.StopListening();
    worlds.StartClient();
    wait(1, 6, "the world that was opened before");
    host.Kill();
    wait(0, 20, "the world to be gone");
    worlds.StopListening();
  }

  // Both clocks go in step; a game that is halted finds that time has passed.
  void Clocks() {
    if (!Engine::Time::IsVirtual()) return;  // the real one counts from the start of each program
    OtherGame& other = StartOtherGame("other");
    const auto difference = [&] { return std::abs(other.Ask<double>("Clock") - Real()); };
    Utils::Sleep({}, 1);
    Assert::IsTrue(difference() < 0.05, "The clocks differ");
    // The halt of 3 is sixty times the allowed difference of 0.05, so a clock that stood still
    // meanwhile is found out.
    other.Halt();
    Utils::Sleep({}, 3);
    other.GoOn();
    // The game that goes on gets a moment to catch up before it is asked for its clock.
    Utils::Sleep({}, 0.1);
    Assert::IsTrue(difference() < 0.05, "The clocks differ after a halt");
  }

  // Whatever goes wrong in the other game fails the test.
  void Troubles() {
    // Step is what the other game runs and also the name it is started under; Says is a part of
    // the failure that must come of it here.
    struct Case {
      const char *Step, *Says;
    };
    constexpr Case CASES[] = {
        {"Fail", "on purpose"}, {"LogError", "An error in the log: by a test"}, {"Die", "Killed"}};
    for (const Case& c : CASES) {
      OtherGame& other = StartOtherGame(c.Step);
      std::string failure;
      // The sleep belongs into the block, since a trouble may be noticed only after the step
      // itself has returned. If nothing is thrown, `failure` stays empty and the check below
      // fails.
      try {
        other.Run(c.Step);
        Utils::Sleep({}, 0.1);
      } catch (const AssertionFailed& thrown) {
        failure = thrown.what();
      }
      other.Kill();
      Assert::IsTrue(failure.find(c.Says) != failure.npos, std::string(c.Step) + " gives: " + failure);
    }
  }

  // A service as a program of its own, over a line that is slow, silent, cut and mended.
  void Lines() {
    OtherProgram& service = StartProgram("standin");
    const std::string address = service.FirstLine();
    Forwarder line({.To = std::stoi(address.substr(address.rfind(':') + 1))});
    const std::string call = "GET /nothing HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n";
    std::string heard;
    KitloCore::Socket caller;
    // Each call makes a new socket in place of the last one, so an answer still on its way to an
    // earlier socket is not mistaken for the new one.
    const auto connect = [&] {
      const sockaddr_in there = KitloCore::ResolveAddress("127.0.0.1", line.Port());
      caller = KitloCore::Socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
      return ::connect(caller.Handle(), reinterpret_cast<const sockaddr*>(&there), sizeof there) == 0;
    };
    const auto answer = [&] {  // false: none yet; throws when the line has broken
      char bytes[4096];
      // Without waiting, so that the frames go on between two looks. A length of 0 means that the
      // peer has closed; EAGAIN means that nothing has come so far, which is no failure.
      const ssize_t length = recv(caller.Handle(), bytes, sizeof bytes, MSG_DONTWAIT);
      if (length > 0) heard.append(bytes, size_t(length));
      if (length == 0 || (length < 0 && errno != EAGAIN)) throw AssertionFailed("broken");
      return length > 0;
    };
    const auto ask = [&](double limit) {  // gives how long it took
      const double start = Real();
      Assert::IsTrue(connect(), "There is no line");
      // MSG_NOSIGNAL makes a broken line an error of this call; otherwise SIGPIPE could end the
      // whole test program.
      send(caller.Handle(), call.data(), call.size(), MSG_NOSIGNAL);
      PlaySession::Current().RunUntil(answer, limit, "an answer");
      return Real() - start;
    };
    // Only a failed assertion counts as the expected failure. Any other exception passes through
    // and is not hidden.
    const auto fails = [&](auto&& act) {
      try {
        act();
      } catch (const AssertionFailed&) {
        return true;
      }
      return false;
    };

    ask(10);
    Assert::IsTrue(heard.starts_with("HTTP/1.1"), "The answer is " + heard);
    line.Slow(0.5);
    // The delay holds for both directions: 0.5 for the question and 0.5 for the answer make 1.
    Assert::IsTrue(ask(10) >= 1, "The line is not slow");
    line.Slow(0, 100);
    // The question has 42 bytes, which at 100 a second take 0.42 by themselves, more than the 0.3
    // asked for here.
    Assert::IsTrue(ask(20) >= 0.3, "The line is not narrow");
    line.Slow(0);
    // The announced length is 100,000 letters and the 5 of "Yours", so the letter is complete only
    // with the second send.
    const std::string head = "POST /nothing HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: 100005\r\n\r\n",
                      letter = head + std::string(100'000, 'x');
    Assert::IsTrue(connect(), "There is no line for a letter");
    send(caller.Handle(), letter.data(), letter.size(), MSG_NOSIGNAL);
    Utils::Sleep({}, 0.5);
    // The line is narrowed after the bulk has had time to pass. If those 100,000 bytes counted
    // against the new rate of 1000, the last five would wait about 100, far beyond the limit of
    // 10.
    line.Slow(0, 1000);
    send(caller.Handle(), "Yours", 5, MSG_NOSIGNAL);
    PlaySession::Current().RunUntil(answer, 10, "an answer over a line that has become slow");
    line.Silence();
    Assert::IsTrue(fails([&] { ask(2); }), "The line is not silent");
    line.Mend();
    // No new question is asked: the one sent into the silence is still on its connection, and must
    // be passed on and answered now.
    PlaySession::Current().RunUntil(answer, 10, "the answer of before");
    service.Halt();
    Assert::IsTrue(fails([&] { ask(2); }), "The service is not halted");
    service.GoOn();
    PlaySession::Current().RunUntil(answer, 10, "an answer after the halt");
    Assert::IsTrue(connect(), "There is no line after the halt");
    Utils::Sleep({}, 0.1);
    line.Cut();
    // The order matters: `answer` looks at the connection that was open during the cut, and
    // connect() then replaces it to try a new one.
    Assert::IsTrue(fails(answer) && !connect(), "The line is not cut");
    line.Mend();
    ask(10);
    service.Kill();
    // It is enough that ask fails in any way: by no connection, a broken one or no answer in time.
    Assert::IsTrue(fails([&] { ask(10); }), "The service is still there");
  }

  void Datagrams() {
    // Port 0 lets the system choose a free one, which getsockname tells below. The socket does not
    // block, so `takes` returns at once when nothing is there.
    const auto bound = [](int port) {
      const sockaddr_in here = KitloCore::ResolveAddress("127.0.0.1", port);
      KitloCore::Socket made(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
      Assert::IsTrue(bind(made.Handle(), reinterpret_cast<const sockaddr*>(&here), sizeof here) == 0, "No socket");
      return made;
    };
    const KitloCore::Socket here = bound(0), there = bound(0);
    sockaddr_in from{};
    socklen_t size = sizeof from;
    getsockname(there.Handle(), reinterpret_cast<sockaddr*>(&from), &size);
    Forwarder line({.To = ntohs(from.sin_port)});
    const sockaddr_in gate = KitloCore::ResolveAddress("127.0.0.1", line.Port());
    const auto send = [](const KitloCore::Socket& socket, const sockaddr_in& to, char letter) {
      sendto(socket.Handle(), &letter, 1, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    };
    // This takes a datagram out of the socket even if its letter is another one, and leaves its
    // sender in `from`. The size is set anew because recvfrom overwrites it.
    const auto takes = [&](const KitloCore::Socket& socket, char letter) {
      char heard = 0;
      size = sizeof from;
      return recvfrom(socket.Handle(), &heard, 1, 0, reinterpret_cast<sockaddr*>(&from), &size) == 1 && heard == letter;
    };
    line.Silence();
    send(here, gate, 'a');
    Utils::Sleep({}, 0.2);
    line.Mend();
    line.Slow(0.5);
    send(here, gate, 'b');
    // After 0.4 of a delay of 0.5 the letter must still be on its way.
    Utils::Sleep({}, 0.4);
    Assert::IsFalse(takes(there, 'b'), "It is too early");
    PlaySession::Current().RunUntil([&] { return takes(there, 'b'); }, 5, "the second datagram, without the first");
    // `from` now holds the address that 'b' came from, so the answer goes back the same way, and
    // the line must know whom to give it to.
    send(there, from, 'c');
    PlaySession::Current().RunUntil([&] { return takes(here, 'c'); }, 5, "the answer");
  }
};

void Fail() { Assert::IsTrue(false, "on purpose"); }
void LogError() { Engine::Log::Error("by a test"); }
void OpenWorld() { Services().Network()->Peer2PeerManager()->SetShared(true); }
// SIGKILL cannot be caught, so the game ends without any tidying up.
void Die() { std::raise(SIGKILL); }

}  // namespace

Suite TwoGamesSuite() {
  using S = TwoGamesTests;
  Suite suite = MakeSuite<S>("TwoGamesTests",
                             {{"DeathOfTheOther", &S::DeathOfTheOther},
                              {"OpenWorlds", &S::OpenWorlds},
                              {"Clocks", &S::Clocks},
                              {"Troubles", &S::Troubles},
                              {"Lines", &S::Lines},
                              {"Datagrams", &S::Datagrams}},
                             {MakeStep("Clock", &Real), MakeStep("Fail", &Fail), MakeStep("LogError", &LogError),
                              MakeStep("Die", &Die), MakeStep("OpenWorld", &OpenWorld)});
  // OpenWorlds expects exactly 0 and then 1 world in the network; a world that somebody else has
  // opened there would spoil both counts.
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
