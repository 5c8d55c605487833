// What a guest moves between a chest and his backpack is in one of them, whatever breaks in that moment.
#include <algorithm>
#include <chrono>
#include <map>
#include <thread>

#include "core/signals/Subscriptions.h"
#include "engine/base/Random.h"
#include "entities/drops/DropableItem.h"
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

constexpr int APPLES = 200;

Peer2PeerManager& Sharing() { return *Services().Network()->Peer2PeerManager(); }
Chest* ChestAt(Vector3i place) { return Services().TileEntityManager()->GetChest(DimensionType::Upper, place); }
bool IsApple(const Item& item) { return item.ItemId == ItemId::Apple; }

// All apples of the world as the host would save it now: in the chest, on the ground and in everybody's record.
int ApplesOfTheWorld(Vector3i place) {
  int count = 0;
  if (const Chest* chest = ChestAt(place)) count += chest->GetItemsCount(&IsApple);
  for (const auto& lying : Services().DropManager()->Items()) count += IsApple(*lying) ? lying->StackCount() : 0;
  for (const auto& record : Services().GameData()->GetPlayers())
    for (const ItemData& item : record->InventoryItems) count += item.ItemId == ItemId::Apple ? item.StackCount : 0;
  return count;
}

int ApplesHere(Vector3i place) {  // at a guest's
  const Chest* chest = ChestAt(place);
  return (chest ? chest->GetItemsCount(&IsApple) : 0) + Utils::Player().Backpack()->GetItemsCount(&IsApple);
}

// Moves apples to and fro in nearly every frame, as long as he is in the host's world. Then he may leave in that frame.
void MoveApples(Vector3i place, double seconds, int seed, bool leaves) {
  Engine::Random chance{uint64_t(seed)};
  const double end = Engine::Time::Real() + seconds;
  const auto isThere = [] { return Services().GameInjected() && Sharing().IsGuest(); };
  for (; isThere() && Engine::Time::Real() < end; PlaySession::Current().RunFrame()) {
    Chest* chest = ChestAt(place);
    if (!chest || chance.Next(0, 8) == 0) continue;
    ItemsHolder<Item>* from = chest;
    ItemsHolder<Item>* to = Utils::Player().Backpack();
    if (chance.Next(0, 2)) std::swap(from, to);
    for (int slot = 0; slot < from->Size(); ++slot) {
      const ItemPtr item = from->GetByIndex(slot);
      if (item && IsApple(*item) && MoveItems(*from, slot, *to, chance.Next(1, 20)) > 0) break;
    }
    if (leaves && Engine::Time::Real() + 0.03 > end) {
      Services().LoadMenu();
      return Utils::WaitForConditionTrue(
          {}, [] { return Services().MenuInjected(); }, 60);
    }
  }
}

Vector3i SetUpChest() {
  const Vector3i place = Utils::Player().CurrentPosWorld() + Vector3i(2, 0, 2);
  Command("/setblock " + ToWord(place) + " chest");
  for (int left = APPLES; left > 0; left -= 50)
    ChestAt(place)->Add(ItemSet::GetItemClone(ItemId::Apple, 0, 50), 50, false);
  return place;
}

// Saves again and again, until the world is left.
void SaveAlways() {
  struct Saver {
    void OnTick(int64_t) {
      if (std::exchange(*IsSaving, true)) return;
      Services().World()->SaveWorld([saving = IsSaving] { *saving = false; });
    }
    std::shared_ptr<bool> IsSaving = std::make_shared<bool>(false);
    Core::Subscriptions Ticks;
  };
  static std::unique_ptr<Saver> saver;
  saver = std::make_unique<Saver>();
  saver->Ticks.Add<&Saver::OnTick>(Services().VantorEvents()->OnTick, saver.get());
}

// Kills a game in the midst of a frame.
struct Killer final : FrameCompanion {
  Killer(OtherGame& victim, int delay) : Victim(victim), Delay(delay) { PlaySession::Current().Add(*this); }
  ~Killer() override { PlaySession::Current().Remove(*this); }
  void BeforeFrame() override {
    if (std::exchange(IsDone, true)) return;
    std::this_thread::sleep_for(std::chrono::microseconds(Delay));
    Victim.Kill();
  }
  OtherGame& Victim;
  const int Delay;  // us
  bool IsDone = false;
};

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
        Moves += std::exchange(Last, held) != held;
        Wrong += ApplesOfTheWorld(Place) != APPLES;
      }
      const Vector3i Place;
      int Moves = 0, Wrong = 0, Last = 0;
      Core::Subscriptions Frames;
    } watcher(chest);
    guest.Run("MoveApples", chest, 20, 1, false);
    Utils::Sleep({}, 1);
    watcher.Frames.Clear();
    Assert::IsTrue(watcher.Moves > 100, "He has hardly moved anything");
    Assert::AreEqual(0, watcher.Wrong, "Frames in which apples were missing or there twice");
  }

  // However the host or the guest goes, and however the guest comes back.
  void SurviveAllEnds() { Endure(false); }
  void SurviveAllEndsAtARelay() { Endure(true); }

 private:
  void Endure(bool isRemote) {
    constexpr const char* RELAY = "127.0.0.1:7777";
    const int rounds = PlaySession::Current().Wishes().Minutes * 10;
    const int port = isRemote ? 7777 : 7755;
    Forwarder line({.To = port, .At = "127.0.0.2", .Port = port});
    OtherProgram* relay = nullptr;
    const auto startRelay = [&] {
      relay = &StartProgram("standin", {"--relay", "7777", "--loopback"});
      relay->FirstLine();
    };
    if (isRemote) startRelay();
    Utils::StartGame({});
    OtherGame &host = StartOtherGame("host"), &guest = StartOtherGame("guest");
    const auto prepare = [&](OtherGame& game, const char* address) {
      if (isRemote) game.Run("UseRelay", address);
    };
    prepare(host, RELAY);
    host.Run("EnterNewWorld", 2, 42);
    const auto chest = host.Ask<Vector3i>("SetUpChest");
    prepare(guest, "127.0.0.2:7777");
    guest.Run("StartGame");
    Engine::Random chance{uint64_t(PlaySession::Current().Wishes().Seed)};
    std::string invitation;
    const auto open = [&] {
      host.Run("OpenForFriends");
      host.Run("SaveAlways");
      if (isRemote) invitation = host.Ask<std::string>("Invitation");
    };
    open();
    int wrong = 0;
    std::map<std::string, int> ends;
    for (int i = 0; i < rounds; ++i) {
      std::string how = "invited";
      if (isRemote) {
        guest.Run("Join", invitation);
      } else if (chance.Next(0, 2)) {
        how = "from the list";
        guest.Run("JoinFromList");
      } else {
        how = "by address";
        guest.Run("Join", "127.0.0.2");
      }
      const int atHost = host.Ask<int>("ApplesOfTheWorld", chest), atGuest = guest.Ask<int>("ApplesHere", chest);
      const int end = chance.Next(0, how == "from the list" ? 4 : 5);
      const double time = double(chance.Next(100, 3000)) / 1000;
      guest.Begin("MoveApples", chest, end == 3 ? time : 60, i, end == 3);
      if (end != 3) Utils::Sleep({}, time);
      const char* const ENDS[] = {"the host leaves", "the host is killed", "the guest is killed", "the guest leaves",
                                  "the line is cut"};
      if (end == 0) {
        host.Run("LeaveWorld");
        host.Run("EnterLastWorld", true);
        guest.Finish();
        open();
      } else if (end == 1) {
        Killer killer(host, chance.Next(0, 3000));
        Utils::Sleep({}, 0.1);
        host.Start();
        prepare(host, RELAY);
        host.Run("EnterLastWorld", true);
        guest.Finish();
        open();
      } else if (end == 2) {
        Killer killer(guest, chance.Next(0, 3000));
        Utils::Sleep({}, 0.1);
        guest.Start();
        prepare(guest, "127.0.0.2:7777");
        guest.Run("StartGame");
      } else if (end == 3) {
        guest.Finish();
      } else {
        line.Cut();
        guest.Finish();
        line.Mend();
      }
      PlaySession::Current().RunUntil([&] { return guest.Ask<bool>("IsInMenu"); }, 60, "the guest in his menu");
      PlaySession::Current().RunUntil([&] { return host.Ask<int>("Players") == 1; }, 60, "the guest to be gone");
      const int after = host.Ask<int>("ApplesOfTheWorld", chest);
      ++ends[how + ", " + ENDS[end]];
      if (atHost != APPLES || atGuest != APPLES || after != APPLES) {
        ++wrong;
        std::printf("%d: %s, %s: came %d at the host's, %d at the guest's; afterwards %d\n", i, how.c_str(), ENDS[end],
                    atHost, atGuest, after);
        std::fflush(stdout);
      }
    }
    for (const auto& [what, count] : ends) std::printf("%4d %s\n", count, what.c_str());
    Assert::AreEqual(0, wrong, "Ends that have lost or doubled apples");
  }
};

}  // namespace
}  // namespace MoveCases

Suite MovesSuite() {
  using namespace MoveCases;
  using S = MoveTests;
  constexpr TestTraits ENDLESS{.Limit = 100'000, .OnlyWhenNamed = true};
  Suite suite = MakeSuite<S>("MoveTests",
                             {{"ArriveWhole", &S::ArriveWhole},
                              {"SurviveAllEnds", &S::SurviveAllEnds, ENDLESS},
                              {"SurviveAllEndsAtARelay", &S::SurviveAllEndsAtARelay, ENDLESS}},
                             {MakeStep("MoveApples", &MoveApples), MakeStep("ApplesHere", &ApplesHere),
                              MakeStep("ApplesOfTheWorld", &ApplesOfTheWorld), MakeStep("SetUpChest", &SetUpChest),
                              MakeStep("SaveAlways", &SaveAlways),
                              MakeStep(
                                  "Invitation", +[] { return Sharing().Invitation(); })});
  suite.HasOwnNetwork = true;
  return suite;
}

}  // namespace Qel::Quarvo::PlayTests
