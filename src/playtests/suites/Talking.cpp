// Friends talk in a shared world: the test's own game is the host, the others are guests.
#include "helpers/game/PlayerCodes.h"
#include "network/chat/ChatManager.h"
#include "network/session/Peer2PeerManager.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/settings/IGameSettings.h"

namespace Qel::Quarvo::PlayTests {

namespace {

// Dereferences the manager without a check. FriendsTalk finds it null once sharing has ended, so
// this and the helpers built on it need a world that is shared or joined.
ChatManager& Talk() { return *Services().Network()->ChatManager(); }
std::string Heard() { return Talk().GetMessages(100); }
std::string OwnId() { return Services().Network()->UserId(); }
// The player himself is counted: a host with one guest gives 2 in both games, and 1 when the guest
// has gone.
int Listeners() { return int(Talk().Players.size()); }
void Say(std::string text) { Assert::IsTrue(Talk().Say(text), "It was not sent"); }
// The receiver is the text that OwnId gives in the other game. A text that yields no player id is
// passed on as 0.
void Whisper(std::string receiver, std::string text) {
  Assert::IsTrue(Talk().SayTo(CodePlayerId(receiver).value_or(0), text), "It was not sent");
}
void LockChat(bool isLocked) { Services().GameSettings()->SetChatStatus(!isLocked); }
// Join only says whether the address was accepted. The world comes later, so the step ends when it
// is loaded and the next step can rely on it.
void JoinFriends(std::string address) {
  Assert::IsTrue(Services().Network()->Peer2PeerManager()->Join(address), "That is no address");
  PlayTestUtils::WaitForWorldLoaded({}, 30);
}

// The host acts by direct calls, the guests by step names, which must match those registered in
// TalkingSuite.
class TalkingTests final : public PlayTestBase {
 public:
  void FriendsTalk() {
    EnterNewWorld(2, 42);
    Services().Network()->Peer2PeerManager()->SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    guest.Run("JoinFriends", "127.0.0.1");
    const auto reads = [&](const char* part) {
      return guest.Ask<std::string>("Heard").find(part) != std::string::npos;
    };
    const auto hear = [](const char* part) { return Heard().find(part) != std::string::npos; };
    // Nothing is said before both lists are full, so that a line missing later cannot be put down
    // to a guest who was still joining.
    WaitUntil([&] { return Listeners() == 2 && guest.Ask<int>("Listeners") == 2; }, "both in the lists");

    guest.Run("Say", "hello_:D");
    // The typed :D must arrive as a sprite tag at the host's. Of the guest only the plain part is
    // asked.
    WaitUntil([&] { return hear("hello_<sprite=4>") && reads("hello_"); }, "the guest's line in both games");
    Whisper(guest.Ask<std::string>("OwnId"), "secret");
    // Both ends are checked: the receiver gets a line with an arrow in it, and the sender sees his
    // own whisper too.
    WaitUntil([&] { return reads("->") && hear("secret"); }, "what the host whispers");
    // The numbers run from 0 to 29. The ninth line must come through, and when it has, the last
    // one must not be there.
    for (int i = 0; i < 30; ++i) guest.Run("Say", "line" + std::to_string(i) + ".");
    WaitUntil([&] { return hear("line8."); }, "the first lines of a flood");
    Assert::IsTrue(!hear("line29."), "A guest floods the chat");

    guest.Run("LeaveWorld");
    WaitUntil([&] { return hear("disconnected") && Listeners() == 1; }, "the guest to be gone");
    // Sharing ends only after the guest has left by himself, so the check of his farewell line
    // still has a chat to read.
    Services().Network()->Peer2PeerManager()->SetShared(false);
    Assert::IsTrue(!Services().Network()->ChatManager(), "The chat outlives the shared game");
  }

  // What two say to each other alone never reaches the third. Whoever is killed and comes back talks on. A locked chat
  // is silent, and late lines come once and in order.
  void ThreeTalk() {
    EnterNewWorld(2, 42);
    Services().Network()->Peer2PeerManager()->SetShared(true);
    // Ben joins through this forwarder and hears and speaks late, while Anna has a direct line. So
    // the two guests differ in delay.
    Forwarder slow({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    slow.Slow(0.3);
    OtherGame &anna = StartOtherGame("anna"), &ben = StartOtherGame("ben");
    for (OtherGame* guest : {&anna, &ben}) guest->Run("StartGame");
    anna.Run("JoinFriends", "127.0.0.1");
    ben.Run("JoinFriends", "127.0.0.2");
    const auto reads = [](OtherGame& game, const char* part) {
      return game.Ask<std::string>("Heard").find(part) != std::string::npos;
    };
    const auto areAllListed = [&] {
      return Listeners() == 3 && anna.Ask<int>("Listeners") == 3 && ben.Ask<int>("Listeners") == 3;
    };
    WaitUntil(areAllListed, "all three in the lists");
    for (const auto& [id, player] : Talk().Players) Assert::IsTrue(!player.NickName.empty(), "Somebody has no name");
    anna.Run("Whisper", ben.Ask<std::string>("OwnId"), "secret");
    WaitUntil([&] { return reads(ben, "secret"); }, "what is whispered to him");
    for (const char* line : {"one.", "two.", "three."}) ben.Run("Say", line);
    const auto haveAllHeard = [&] { return reads(anna, "three.") && Heard().find("three.") != std::string::npos; };
    WaitUntil(haveAllHeard, "what he says to all");
    const std::string heard = Heard();
    Assert::IsTrue(heard.find("secret") == std::string::npos, "The third hears what two whisper");
    const size_t one = heard.find("one."), two = heard.find("two."), three = heard.find("three.");
    // A line that was not found has the position npos, the greatest value, so a missing first or
    // second line fails here as well. Comparing find with rfind shows that the third came once.
    Assert::IsTrue(one < two && two < three && three == heard.rfind("three."),
                   "Late lines are out of order, or doubled");

    anna.Run("LockChat", true);
    Say("after");
    WaitUntil([&] { return reads(ben, "after"); }, "the host's line");
    // Ben, on the slower line, already has the new line, so Anna has had time to get it. Her lock
    // must also hide what came before it, such as "one.".
    Assert::IsTrue(!reads(anna, "after") && !reads(anna, "one."), "A locked chat shows what players say");
    anna.Run("LockChat", false);

    ben.Kill();
    // The old entry has to go before he starts again. Otherwise the later wait for exactly three
    // could be met by it, or fail with four.
    WaitUntil([&] { return Listeners() == 2; }, "the one who was killed to be gone");
    ben.Start();
    ben.Run("StartGame");
    ben.Run("JoinFriends", "127.0.0.2");
    WaitUntil(areAllListed, "him to be listed again, once");
    ben.Run("Say", "back");
    WaitUntil([&] { return reads(anna, "back"); }, "what he says when he is back");
  }

 private:
  // Keeps the game running until the condition holds, with a limit of 15. The text names what was
  // awaited.
  static void WaitUntil(const std::function<bool()>& condition, const std::string& what) {
    PlaySession::Current().RunUntil(condition, 15, what);
  }
};

}  // namespace

Suite TalkingSuite() {
  Suite suite = MakeSuite<TalkingTests>(
      "TalkingTests", {{"FriendsTalk", &TalkingTests::FriendsTalk}, {"ThreeTalk", &TalkingTests::ThreeTalk}},
      {MakeStep("JoinFriends", &JoinFriends), MakeStep("Say", &Say), MakeStep("Whisper", &Whisper),
       MakeStep("Heard", &Heard), MakeStep("OwnId", &OwnId), MakeStep("Listeners", &Listeners),
       MakeStep("LockChat", &LockChat)});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
