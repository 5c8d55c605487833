// What a guest moves between a chest and his backpack is in one of them, whatever breaks in that moment.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <thread>

#include "core/signals/Subscriptions.h"
#include "engine/base/Random.h"
#include "entities/drops/DropableItem.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/containers/Chest.h"
#include "network/session/Peer2PeerManager.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/Forwarder.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/framework/Routes.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "ui/items/ItemMoves.h"
#include "world/ITileEntityManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace MoveCases {
namespace {

using Utils = PlayTestUtils;

// SetUpChest fills the chest with this many in stacks of 50, so it has to be a multiple of 50.
// With 210 the chest would get 250, and the checks against this total would fail.
constexpr int APPLES = 200;

Peer2PeerManager& Sharing() { return *Services().Network()->Peer2PeerManager(); }
// The counting functions take a null chest as zero apples, so they can also be asked about a place
// where the chest has been dug up.
Chest* ChestAt(Vector3i place) { return Services().TileEntityManager()->GetChest(DimensionType::Upper, place); }
int PlayersCount() { return Services().Network()->PlayerManager().Count(); }
bool IsApple(const Item& item) { return item.ItemId == ItemId::Apple; }
// Adds up the stacks' counts and not the drops, so a heap of 3 counts as much as three single
// apples.
int ApplesLying() {
  int count = 0;
  for (const auto& lying : Services().DropManager()->Items()) count += IsApple(*lying) ? lying->StackCount() : 0;
  return count;
}

// All apples of the world as the host would save it now: in the chest, on the ground and in everybody's record.
int ApplesOfTheWorld(Vector3i place) {
  int count = ApplesLying();
  if (const Chest* chest = ChestAt(place)) count += chest->GetItemsCount(&IsApple);
  // These are the host's records of the players, not the live backpacks that ApplesHere reads. An
  // apple that has left the chest but is not yet in a record is therefore missing here.
  for (const auto& record : Services().GameData()->GetPlayers())
    for (const ItemData& item : record->InventoryItems) count += item.ItemId == ItemId::Apple ? item.StackCount : 0;
  return count;
}

int ApplesHere(Vector3i place) {  // in the chest, on the ground and in the backpack, as this game knows them
  const Chest* chest = ChestAt(place);
  return (chest ? chest->GetItemsCount(&IsApple) : 0) + ApplesLying() +
         Utils::Player().Backpack()->GetItemsCount(&IsApple);
}

// Takes from the first slot with apples. A negative slot means there are none, and then nothing
// moves.
void MoveSomeApples(ItemsHolder<Item>& from, ItemsHolder<Item>& to, int count) {
  const int slot = from.GetFirstIndexWithSameItem(&IsApple);
  if (slot >= 0) MoveItems(from, slot, to, count);
}

// Moves apples to and fro in each frame, as long as he is in the host's world. Then he may leave in the same frame.
void MoveApples(Vector3i place, double seconds, int seed, bool leaves) {
  // The same seed draws the same moves again. Endure passes the number of its round.
  Engine::Random chance{uint64_t(seed)};
  const double end = Engine::Time::Real() + seconds;
  // The loop also ends when the shared game does, long before the time is up. Endure relies on
  // this: it asks for 1000 s and then breaks the game from outside.
  while (Services().GameInjected() && Sharing().IsGuest()) {
    // Looked up anew in each frame, since the chest may not be there.
    if (Chest* chest = ChestAt(place)) {
      ItemsHolder<Item>& backpack = *Utils::Player().Backpack();
      const int count = chance.Next(1, 20);
      chance.Next(0, 2) ? MoveSomeApples(*chest, backpack, count) : MoveSomeApples(backpack, *chest, count);
    }
    const bool isOver = Engine::Time::Real() >= end;
    // The last move was made just above with no frame in between, so he leaves while it may still
    // be on its way.
    if (isOver && leaves) Services().LoadMenu();
    if (isOver) return;
    PlaySession::Current().RunFrame();
  }
}

// He gets so many apples, and throws some of them away, one by one.
void ThrowApples(int count, int thrown) {
  ClientPlayerController& player = Utils::Player();
  // Emptied first, so that the new apples are in slot 0, from where they go into the selected
  // slot. With 5 and 3, three end on the ground and two stay with him.
  player.Backpack()->Clear(true);
  player.Backpack()->Add(ItemSet::GetItemClone(ItemId::Apple, 0), count, true);
  player.Hotbar()->SetInSelectedSlot(player.Backpack()->GetByIndex(0));
  for (; thrown > 0; --thrown) {
    player.Hotbar()->ThrowOutFromSlot(player.Hotbar()->SelectedSlot(), 1);
    Utils::Sleep({}, 1);
  }
}

Vector3i SetUpChest() {
  // He does not collect what lies there, also when a dozen stacks have scattered.
  const Vector3i place = Utils::Player().CurrentPosWorld() + Vector3i(6, 0, 6);
  // The chest must stand as soon as the command returns, because the loop below fills it without a
  // check for null.
  Command("/setblock " + ToWord(place) + " chest");
  for (int left = APPLES; left > 0; left -= 50)
    ChestAt(place)->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 50), 50, true);
  return place;
}

// Saves again and again, until the world is left.
void SaveAlways() {
  struct Saver {
    void OnTick(int64_t) {
      // One save at a time: ticks that come while the last one is still running do nothing.
      if (std::exchange(*IsSaving, true)) return;
      // The callback holds the flag itself and not the Saver, which may have been replaced by the
      // time the save is done.
      Services().World()->SaveWorld([saving = IsSaving] { *saving = false; });
    }
    std::shared_ptr<bool> IsSaving = std::make_shared<bool>(false);
    Core::Subscriptions Ticks;
  };
  // Static, since the ticks go on after this step has returned. A second call, in the next world,
  // puts a new Saver with a flag of its own in place of the old one, so an unfinished save cannot
  // hold it up.
  static std::unique_ptr<Saver> saver;
  saver = std::make_unique<Saver>();
  saver->Ticks.Add<&Saver::OnTick>(Services().VantorEvents()->OnTick, saver.get());
}

// Kills a game in the midst of a frame.
struct Killer final : FrameCompanion {
  // The session keeps a reference to this object until the destructor takes it out again, so it
  // must stay where it was made.
  Killer(OtherGame& victim, int delay) : Victim(victim), Delay(delay) { PlaySession::Current().Add(*this); }
  ~Killer() override { PlaySession::Current().Remove(*this); }
  void BeforeFrame() override {
    // Several frames may pass before the Killer is removed, but it strikes in the first one.
    if (std::exchange(IsDone, true)) return;
    // The victim is a program of its own and runs on while this thread sleeps, so another delay
    // hits another point of its work.
    std::this_thread::sleep_for(std::chrono::microseconds(Delay));
    Victim.Kill();
  }
  OtherGame& Victim;
  const int Delay;  // us
  bool IsDone = false;
};

// In the first three tests this game is the host itself and can look at the world in its own
// frames. Endure plays host and guest in two other programs, since there the host gets killed as
// well.
class MoveTests final : public PlayTestBase {
 public:
  // The host may save or end his world after any of his frames.
  void ArriveWhole() {
    EnterNewWorld(2, 42);
    const Vector3i chest = SetUpChest();
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    guest.Run("Join", "127.0.0.1");
    struct Watcher {
      explicit Watcher(Vector3i place) : Place(place) {
        Frames.Add<&Watcher::OnLateUpdate>(Services().VantorEvents()->OnLateUpdate, this);
      }
      void OnLateUpdate() {
        const int held = ChestAt(Place)->GetItemsCount(&IsApple);
        // Counts the frames in which the chest's content has changed. The first one counts too, as
        // Last starts at 0 and the chest holds 200.
        Moves += std::exchange(Last, held) != held;
        // If he takes 7, the chest holds 193, and his record must show the 7 in the same frame.
        Wrong += ApplesOfTheWorld(Place) != APPLES;
      }
      const Vector3i Place;
      int Moves = 0, Wrong = 0, Last = 0;
      Core::Subscriptions Frames;
    } watcher(chest);
    guest.Run("MoveApples", chest, 20, 1, false);
    Utils::Sleep({}, 1);
    watcher.Frames.Clear();
    // Without moves no frame could be wrong, and the test would prove nothing.
    Assert::IsTrue(watcher.Moves > 100, "He has hardly moved anything");
    Assert::AreEqual(0, watcher.Wrong, "Frames in which apples were missing or there twice");
  }

  // What was in a chest that a guest digs up lies where he is. When he goes, in whatever way, the rest lies at the
  // host's.
  void FallWhereTheyAreDug() {
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    EnterNewWorld(2, 42);
    Sharing().SetShared(true);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    // Without an End the guest stays and must hold the apples himself; with one they are looked
    // for in the host's world after he has gone.
    const struct {
      const char* How;
      double Delay;  // s, of his line
      int Taken;     // by the host meanwhile
      std::function<void()> End;
    } CASES[] = {{"alone", 0, 0, {}},
                 {"while the host takes some", 0, 30, {}},
                 {"the same over a slow line", 0.3, 30, {}},
                 {"before he leaves", 0, 0, [&] { guest.Run("LeaveWorld"); }},
                 {"before he is killed", 0, 0,
                  [&] {
                    guest.Start();
                    guest.Run("StartGame");
                  }},
                 {"before his line is cut", 0, 0, [&] {
                    line.Cut();
                    // He is settled in the menu before the line is mended, over which the next
                    // join would go.
                    guest.Run("StayInMenu");
                    line.Mend();
                  }}};
    for (const auto& [how, delay, taken, end] : CASES) {
      // After a case without an End he is still here and must not join again.
      if (PlayersCount() == 1) guest.Run("Join", "127.0.0.2");
      // What he has from earlier cases counts as well. If he still holds 200, `all` is 400, and
      // once the host has taken 30 he must end with 370.
      const int all = guest.Ask<int>("ApplesHere", Vector3i()) + APPLES;
      const Vector3i chest = SetUpChest();
      // He must know the full chest before he digs, or a wrong sum would say nothing about the
      // digging.
      WaitUntil([&] { return guest.Ask<int>("ApplesHere", chest) == all; }, "the chest at the guest's");
      // Set for each case, so that the 0.3 s of one do not last into the next, which sets 0.
      line.Slow(delay);
      guest.Begin("Dig", chest);
      // Follows Begin at once, while the chest still stands at the host's. Over the slow line the
      // host's taking and the guest's digging cross.
      ChestAt(chest)->RemoveAny(ItemSet::GetItemClone(ItemId::Apple, 0), taken, true);
      guest.Finish();
      if (end) {
        Utils::Sleep({}, 0.3);
        end();
      }
      const auto isRight = [&] {
        // The host's world includes the guest's record, so what he carried is counted although he
        // is gone.
        if (end) return PlayersCount() == 1 && ApplesOfTheWorld(chest) == all;
        return ApplesLying() == 0 && guest.Ask<int>("ApplesHere", chest) == all - taken;
      };
      WaitUntil(isRight, std::string("all apples, dug up ") + how);
      // The sum must also hold later, in case something arrives a second time after it was right.
      Utils::Sleep({}, 3);
      Assert::IsTrue(isRight(), std::string("The apples change again, dug up ") + how);
      // The next case expects bare ground at the host's.
      Services().DropManager()->RemoveAllItems();
    }
  }

  // What a guest throws away lies where he is, and at the host's when the shared game ends, in whatever way.
  void FallWhereTheyAreThrown() {
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    EnterNewWorld(2, 42);
    OtherGame& guest = StartOtherGame("guest");
    guest.Run("StartGame");
    // The cut line has to stay the last of these, since nothing here mends it for another round.
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"the host no longer shares the world", [] { Sharing().SetShared(false); }},
        {"the host leaves",
         [] {
           // The host goes back into a world, because ApplesHere below needs one to count in.
           LeaveWorld({});
           Utils::PlayDefaultWorld({}, true);
           Utils::WaitForWorldLoaded({});
         }},
        {"he leaves", [&] { guest.Run("LeaveWorld"); }},
        {"he is killed",
         [&] {
           guest.Start();
           guest.Run("StartGame");
         }},
        {"his line is cut", [&] { line.Cut(); }}};
    for (const auto& [how, end] : ends) {
      Sharing().SetShared(true);
      WaitUntil([] { return Sharing().Network().ConnectionId() != 0; }, "the host's relay");
      guest.Run("Join", "127.0.0.2");
      guest.Run("ThrowApples", 5, 3);
      Assert::AreEqual(3, guest.Ask<int>("ApplesLying"), "Apples on the guest's ground");
      // The host's ground is not cleared between rounds, so the check is relative: with 6 apples
      // before, there must be 9 afterwards. The two that the guest keeps are in his backpack,
      // which ApplesHere does not see at the host's.
      const int before = ApplesHere({});
      end();
      WaitUntil([&] { return guest.Ask<bool>("IsInMenu") && PlayersCount() <= 1; }, "the guest in his menu");
      Utils::Sleep({}, 3);
      Assert::AreEqual(before + 3, ApplesHere({}), std::string("The host's apples, when ") + how);
      Sharing().SetShared(false);
    }
  }

  // However the host or the guest goes while apples move, and however the guest comes back.
  void SurviveAllEnds() {
    Forwarder line({.To = 7755, .At = "127.0.0.2", .Port = 7755});
    Endure(line, false,
           {{"from the list", [](OtherGame& guest) { guest.Run("JoinFromList"); }, false},
            {"by address", [](OtherGame& guest) { guest.Run("Join", "127.0.0.2"); }}});
  }
  void SurviveAllEndsAtARelay() {
    StartProgram("standin", {"--relay", "7777", "--loopback"}).FirstLine();
    // Just the guest goes through this address; the host reaches the relay at 127.0.0.1. A cut
    // therefore parts the guest from the relay and leaves the host connected.
    Forwarder line({.To = 7777, .At = "127.0.0.2", .Port = 7777});
    // Asked for at each coming, since the host may have restarted in the meantime. Endure sets
    // _host before it calls this.
    Endure(line, true,
           {{"by invitation", [this](OtherGame& guest) { guest.Run("Join", _host->Ask<std::string>("Invitation")); }}});
  }

 private:
  struct Coming {
    const char* How;
    std::function<void(OtherGame&)> Come;
    bool UsesLine = true;  // whether he connects through the Forwarder, which can cut the connection
  };

  // In each round the guest comes in some way, moves apples, and is interrupted by some ending.
  // The apples are counted at the guest's after he has come and at the host's after he has gone,
  // and both must be 200.
  void Endure(Forwarder& line, bool hasRelay, const std::vector<Coming>& comings) {
    Utils::StartGame({});
    _host = &StartOtherGame("host");
    OtherGame &host = *_host, &guest = StartOtherGame("guest");
    const auto begin = [&](OtherGame& game, const char* step, const auto&... arguments) {
      // The relay is set before the first step of a program, and so again after a kill, when the
      // program is a new one.
      if (hasRelay) game.Run("UseRelay", &game == &host ? "127.0.0.1:7777" : "127.0.0.2:7777");
      game.Run(step, arguments...);
    };
    // Needed after each return of the host, since SaveAlways lasts no longer than the world it was
    // called in.
    const auto open = [&] {
      host.Run("OpenForFriends");
      host.Run("SaveAlways");
    };
    begin(host, "EnterNewWorld", 2, 42);
    begin(guest, "StartGame");
    const auto chest = host.Ask<Vector3i>("SetUpChest");
    open();

    Engine::Random chance{uint64_t(PlaySession::Current().Wishes().Seed)};
    const auto kill = [&](OtherGame& game) {
      // Up to 3 ms into a frame. The sleep below runs the frames in which the Killer does its
      // work, and then the program is started anew.
      Killer killer(game, chance.Next(0, 3000));
      Utils::Sleep({}, 0.1);
      game.Start();
    };
    // The order matters: the loop below knows 0 and 1 by their numbers, and the cut line must be
    // last, to be left out for a guest who does not use the line.
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"he leaves", [] {}},
        {"he is killed",
         [&] {
           kill(guest);
           begin(guest, "StartGame");
         }},
        {"the host leaves",
         [&] {
           host.Run("LeaveWorld");
           host.Run("EnterLastWorld", true);
           open();
         }},
        {"the host is killed",
         [&] {
           kill(host);
           begin(host, "EnterLastWorld", true);
           open();
         }},
        {"the line is cut", [&] {
           line.Cut();
           WaitUntil([&] { return host.Ask<int>("Players") == 1; }, "the guest to be gone");
         }}};
    std::string wrong;
    for (int i = 0; i < 10 * PlaySession::Current().Wishes().Minutes; ++i) {
      const Coming& coming = comings[size_t(chance.Next(0, int(comings.size())))];
      // The upper bound is excluded. Of five endings the draw gives 0 to 4, or 0 to 3 when he
      // comes without the line.
      const int number = chance.Next(0, int(std::size(ends)) - !coming.UsesLine);
      const auto& [ending, end] = ends[number];
      coming.Come(guest);
      const int before = guest.Ask<int>("ApplesHere", chest);
      const double time = double(chance.Next(100, 3000)) / 1000;
      // In ending 0 the guest leaves by himself when his time is over, which is why its function
      // is empty. In the others he would go on for 1000 s, and the ending stops him.
      guest.Begin("MoveApples", chest, number == 0 ? time : 1000, i, number == 0);
      Utils::Sleep({}, time);
      end();
      if (number != 1) guest.Finish(120);  // number 1 kills his program, and with it the step
      guest.Run("StayInMenu");
      line.Mend();
      // The host is asked for the sum only when he has seen the guest go.
      WaitUntil([&] { return host.Ask<int>("Players") == 1; }, "the guest to be gone");
      const int after = host.Ask<int>("ApplesOfTheWorld", chest);
      std::printf("%d: he comes %s, %s\n", i, coming.How, ending);
      std::fflush(stdout);
      // A wrong round is noted and the test goes on in the same world, so a lost apple shows in
      // later rounds too: "200, then 199" is followed by "199, then 199". The first line tells
      // where it happened.
      if (before != APPLES || after != APPLES)
        wrong += "\n" + std::to_string(i) + ": " + std::to_string(before) + ", then " + std::to_string(after);
    }
    Assert::AreEqual(std::string(), wrong, "Apples were lost or doubled");
  }
  static void WaitUntil(const std::function<bool()>& condition, const std::string& what) {
    PlaySession::Current().RunUntil(condition, 120, what);
  }

  // Set by Endure, for the invitation that a guest needs at a relay.
  OtherGame* _host = nullptr;
};

}  // namespace
}  // namespace MoveCases

// The other programs are told by name what to run, so the names of the steps must match those
// given to Run, Begin and Ask.
Suite MovesSuite() {
  using namespace MoveCases;
  using S = MoveTests;
  constexpr TestTraits ENDLESS{.Limit = 100'000, .OnlyWhenNamed = true};
  Suite suite = MakeSuite<S>("MoveTests",
                             {{"ArriveWhole", &S::ArriveWhole},
                              {"FallWhereTheyAreDug", &S::FallWhereTheyAreDug},
                              {"FallWhereTheyAreThrown", &S::FallWhereTheyAreThrown},
                              {"SurviveAllEnds", &S::SurviveAllEnds, ENDLESS},
                              {"SurviveAllEndsAtARelay", &S::SurviveAllEndsAtARelay, ENDLESS}},
                             {MakeStep("MoveApples", &MoveApples), MakeStep("ApplesHere", &ApplesHere),
                              MakeStep("ApplesOfTheWorld", &ApplesOfTheWorld), MakeStep("SetUpChest", &SetUpChest),
                              MakeStep("ApplesLying", &ApplesLying), MakeStep("ThrowApples", &ThrowApples),
                              MakeStep("SaveAlways", &SaveAlways),
                              MakeStep(
                                  "Invitation", +[] { return Sharing().Invitation(); })});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
