/*
 * Drives the game clock frame by frame on a virtual clock and counts the ticks that come out. The
 * fixture is the service locator that the clock gets. A test first sets the flags of the world,
 * then calls Start with the length of a frame, and then runs frames through TicksIn. The last
 * tests cover handlers that throw, or that remove themselves or others during a run.
 */
#include "shell/VantorEvents.h"

#include <gtest/gtest.h>

#include "engine/frame/FrameLoop.h"
#include "engine/frame/Time.h"
#include "shell/GameData.h"
#include "shell/IServiceLocator.h"
#include "tests/support/ExpectedLog.h"

namespace Qel::Quarvo {
namespace {

using Engine::Delegate;

struct Driver : testing::Test, IServiceLocator {
  Driver() { _services.GameData = &World; }
  // The virtual clock is static state and would otherwise carry over into the tests that follow.
  ~Driver() { Engine::Time::UseVirtualClock(0); }

  void Start(float frame) {
    Engine::Time::UseVirtualClock(frame);
    Events.emplace(*this, Loop);
  }
  int TicksIn(int frames) {
    const int64_t start = Events->Time();
    for (int i = 0; i < frames; ++i) Loop.RunFrame();
    return int(Events->Time() - start);
  }

  Quarvo::GameData World;
  Engine::FrameLoop Loop;
  // Declared last and so destroyed first, while the loop and the world that it was given still
  // exist.
  std::optional<Quarvo::VantorEvents> Events;
};

TEST_F(Driver, TicksTwentyTimesASecondAtAnyRate) {
  struct Case {
    int Rate, Ticks;
  };
  // Ten seconds are run at each rate, which makes 200 ticks. At 5 frames a second there are just
  // 50 frames, and the clock gives one tick for each instead of making up the rest.
  for (Case c : {Case{30, 200}, {60, 200}, {120, 200}, {5, 50}}) {
    Events.reset();
    Start(1.0f / float(c.Rate));
    EXPECT_NEAR(TicksIn(10 * c.Rate), c.Ticks, 1) << c.Rate << " frames a second";
  }
}

TEST_F(Driver, MakesUpForAPauseTickByTick) {
  Start(0.02f);
  TicksIn(10);
  {
    const Engine::Hold sleeping = Events->Pause("sleep");
    Engine::Hold advert = Events->Pause("an advert");
    TicksIn(250);
    // Holds add up: the clock goes on when the last one is released, here at the end of the block.
    advert.Release();  // the sleeping player still holds the clock
    EXPECT_EQ(TicksIn(250), 0);
  }
  // The 500 paused frames of 0.02 s are 10 s, or 200 missed ticks. The next 100 frames are worth
  // 40 ticks by themselves, but while there is a backlog each frame runs one, hence 100.
  EXPECT_EQ(TicksIn(100), 100);
}

TEST_F(Driver, FriendsAreNotKeptWaitingByAnAdvert) {
  World.IsPeer2PeerServer = true;
  Start(0.02f);
  const Engine::Hold advert = Events->Pause("an advert");
  // 250 frames of 0.02 s are 5 s, or 100 ticks: with this flag set, the hold does not stop the
  // clock.
  EXPECT_NEAR(TicksIn(250), 100, 1);
}

TEST_F(Driver, AGuestFollowsHisHost) {
  struct Case {
    const char* Name;
    int64_t Host;
    int Ticks, Frames;  // ticks that the guest runs in so many frames
  };
  // A frame lasts exactly one tick here, so any other number is the guest's correction. He hurries
  // more the further he is behind, up to 11 ticks in a frame for 5000. Being 60 ahead changes
  // nothing, but at 300 ahead he runs one tick in three frames.
  for (Case c : {Case{"near enough", 1049, 1, 1},
                 {"60 behind", 1060, 2, 1},
                 {"250 behind", 1250, 4, 1},
                 {"5000 behind", 6000, 11, 1},
                 {"60 ahead", 940, 6, 6},
                 {"300 ahead", 700, 2, 6}}) {
    Events.reset();
    World.IsPeer2PeerClient = true;
    World.WorldData.Time = 1000;
    Start(0.05f);
    Events->SetServerTime(c.Host);
    Loop.RunFrame();  // the first tick is due in the next one
    // Puts the guest back to 1000, so that the distance to the host is the one in the table.
    Events->SetTime(1000);
    EXPECT_EQ(TicksIn(c.Frames), c.Ticks) << c.Name;
  }
}

TEST_F(Driver, AHostTellsItsGuestsEveryFiveSeconds) {
  World.IsPeer2PeerServer = true;
  World.WorldData.Time = 500;
  Start(0.05f);
  std::vector<int64_t> told;
  auto token = Events->SyncTimeSent.Subscribe([&](int64_t time) { told.push_back(time); });
  TicksIn(250);
  // 250 frames of 0.05 s bring the time from 500 to 750. The host speaks at the start and then
  // after every 100 ticks, which are five seconds.
  EXPECT_EQ(told, (std::vector<int64_t>{500, 600, 700}));
}

TEST_F(Driver, OneFailingListenerStopsNobody) {
  struct Listener {
    void Fail() { throw std::runtime_error("on purpose"); }
    void Leave() {
      ++Calls;
      // The handler is found by comparison: a newly bound delegate with the same method and object
      // equals the one that was added.
      Owner->OnUpdate.Remove(Delegate<>::Bind<&Listener::Leave>(this));
    }
    void Count() { ++Calls; }
    IVantorEvents* Owner;
    int Calls = 0;
  };
  Testing::ExpectedLog expected("on purpose");
  Start(0.05f);
  Listener first{&*Events}, second{&*Events}, third{&*Events};
  Events->OnUpdate.Add(Delegate<>::Bind<&Listener::Count>(&first));
  Events->OnUpdate.Add(Delegate<>::Bind<&Listener::Leave>(&second));
  Events->OnUpdate.Add(Delegate<>::Bind<&Listener::Fail>(&third));
  TicksIn(3);
  // Neither the exception nor the removal during the run costs the first listener a call.
  EXPECT_EQ(first.Calls, 3);
  EXPECT_EQ(second.Calls, 1);

  Events->StopEvents();
  EXPECT_EQ(TicksIn(3), 0);
  EXPECT_EQ(first.Calls, 3);
}

TEST_F(Driver, WhoRemovesAnotherRunsOnce) {
  struct Listener {
    void Run() {
      ++Calls;
      if (Victim) List->Remove(Delegate<>::Bind<&Listener::Run>(Victim));
    }
    FrameList* List;
    Listener* Victim = nullptr;
    int Calls = 0;
  };
  FrameList list;
  Listener victim{&list}, other{&list}, remover{&list, &victim};
  for (Listener* listener : {&victim, &other, &remover}) list.Add(Delegate<>::Bind<&Listener::Run>(listener));
  list.Run();
  // The victim was added first and the remover last, yet the victim is not called: the list runs
  // from the newest handler to the oldest, and a removal takes effect within the same run.
  EXPECT_EQ(victim.Calls, 0);
  // Taking out a neighbour in mid-run makes the list neither skip this handler nor call it twice.
  EXPECT_EQ(other.Calls, 1);
  EXPECT_EQ(remover.Calls, 1);
  EXPECT_EQ(list.Count(), 2);
}

}  // namespace
}  // namespace Qel::Quarvo
