// The quadcopter: steered from afar, and never lost.
#include <gtest/gtest.h>

#include "entities/drops/DropableItem.h"
#include "entities/vehicles/QuadCopter.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/IDropManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Plays out the life of a quadcopter in a test world and counts it after events that could lose or
// double it. SetDown gives the player one and taps it onto GROUND, the tests then steer, park or
// recall it through QuadCoptersManager, and Count sums the places where it can be. Travel and
// GoAwayAndComeBack take the player through dimensions and wait until the world is built. Each
// test, and each case of the table, starts its own TestPlay, so a count of one holds for that
// world alone.
constexpr Vector3i GROUND = TestPlay::START + Vector3i(0, -1, 3);

QuadCoptersManager& Copters(TestPlay& play) { return *play.Services().QuadCoptersManager(); }

QuadCopter& SetDown(TestPlay& play) {
  play.Give(ItemId::QuadCopter);
  play.Tap(GROUND);
  // A failure throws here because the ASSERT macros of gtest return without a value, which a
  // function that returns a reference cannot do.
  if (!Copters(play).GetActiveCopter()) throw std::runtime_error("It was not set down");
  return *Copters(play).GetActiveCopter();
}

// Counts quadcopters: flying, lying on the ground, and in the backpack.
int Count(TestPlay& play) {
  int count = play.Carries(ItemId::QuadCopter);
  // A drop may be a stack, so its StackCount is added and not one for each drop.
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == ItemId::QuadCopter) count += item->StackCount();
  for (const Entity* entity : play.Services().EntityLifeCycleSystem()->GetEntities())
    count += entity->Id() == EntityId::QuadCopter;
  return count;
}

void Travel(TestPlay& play, DimensionType dimension) {
  bool hasArrived = false;
  play.Player().TeleportToAnotherDimension(dimension, [&] { hasArrived = true; });
  // The callback writes to a local by reference, so this wait also has to outlast the arrival.
  play.TickUntil([&] { return hasArrived && play.World().IsWorldBuilded(); });
}

// Takes the player through the other dimension, and back to where he was.
void GoAwayAndComeBack(TestPlay& play) {
  Travel(play, DimensionType::Nether);
  EXPECT_FALSE(Copters(play).IsViewOnQuadCopter());
  Travel(play, DimensionType::Upper);
  play.Player().Teleportation()->TeleportTo(TestPlay::START, false);
  // Count looks at drops and entities in the world, so the chunk at START has to be there again
  // before anybody counts.
  play.TickUntil([&] { return play.World().IsWorldBuilded() && play.World().GetChunk(TestPlay::START); });
}

TEST(QuadCopter, IsFlownWhileHisBodyStandsStill) {
  TestPlay play;
  QuadCopter& copter = SetDown(play);
  QuadCoptersManager& copters = Copters(play);
  EXPECT_TRUE(copters.IsViewOnActiveQuadCopter()) << "it is steered at once";
  EXPECT_EQ(play.Carries(ItemId::QuadCopter), 0);
  IControllable& controls = copters.QuadCopterControls();
  EXPECT_TRUE(controls.InSoarState());
  const Engine::Vec3 body = play.Player().TrPosition();
  for (int i = 0; i < 20; ++i) controls.MoveVertical(1, InputEventType::Pressed), play.Tick();
  EXPECT_GT(copter.Position().y, float(GROUND.y) + 4);
  const float height = copter.Position().y;
  play.Tick(20);
  EXPECT_NEAR(copter.Position().y, height, 1.5f) << "it hovers";

  // Two hundred ticks of backing away push it against FlyRadius. The two bounds below then show
  // that it got there and that it was stopped.
  for (int i = 0; i < 200; ++i) controls.Move({0, -1}), play.Tick();  // it looks at him: backwards is away
  const float away = Engine::Length(copter.Position() - body);
  EXPECT_GT(away, copters.FlyRadius() - 3);
  EXPECT_LT(away, copters.FlyRadius() + 2);
  EXPECT_EQ(play.Player().TrPosition(), body);
  for (int i = 0; i < 20; ++i) controls.Move({0, 1}), play.Tick();
  EXPECT_LT(Engine::Length(copter.Position() - body), away - 3) << "only the way back is free";
}

TEST(QuadCopter, ItIsParkedSentUpAndRecalled) {
  TestPlay play;
  QuadCopter& copter = SetDown(play);
  QuadCoptersManager& copters = Copters(play);
  play.Give(ItemId::QuadCopter);
  // This tap, two blocks beside the first, must set nothing down. The second item therefore stays
  // in the backpack and makes two with the recalled one at the end.
  play.Tap(GROUND + Vector3i(2, 0, 0));
  EXPECT_EQ(copters.InstancesCount(), 1) << "one at a time";
  copters.SwitchBetweenQuadCopters();
  EXPECT_FALSE(copters.IsViewOnQuadCopter());
  copters.ActivateAutoPilot();
  play.Tick(100);
  EXPECT_GT(copter.Position().y, float(GROUND.y) + 10);
  copters.ReturnActiveCopterToPlayerInventory();
  EXPECT_EQ(copters.InstancesCount(), 0);
  EXPECT_EQ(play.Carries(ItemId::QuadCopter), 2);
}

TEST(QuadCopter, ThereIsAlwaysExactlyOne) {
  struct Case {
    const char* Name;
    void (*Run)(TestPlay&, QuadCopter&);
  };
  const Case cases[] = {
      {"a hit", [](TestPlay&, QuadCopter& copter) { copter.ProduceImpact(20, {}, nullptr, DamageType::Mob, nullptr); }},
      {"water",
       [](TestPlay& play, QuadCopter&) {
         play.Fill(GROUND + Vector3i(-1, 1, -1), GROUND + Vector3i(1, 2, 1), BlockData(ItemId::Flowing_Water, 0));
       }},
      {"death", [](TestPlay& play, QuadCopter&) { play.Player().PlayerStats()->SetHealth(0); }},
      {"leaving", [](TestPlay& play, QuadCopter&) { play.ComeBack(); }},
      {"a crash", [](TestPlay& play, QuadCopter&) { play.Save(), play.Crash(); }},
      {"a crash after it has flown into other columns",
       [](TestPlay& play, QuadCopter& copter) {
         play.Save();
         const Vector3i from = copter.VoxelPosition();
         // The first save has it near GROUND and the second more than 16 blocks away, since the
         // squared distance exceeds 256. If the older place came back too, Count would give two.
         for (int i = 0; i < 100; ++i) Copters(play).QuadCopterControls().Move({0, -1}), play.Tick();
         EXPECT_GT(Vector3i::SqrDistance(copter.VoxelPosition(), from), 16 * 16);
         play.Save(), play.Crash();
       }},
      {"a crash after it has come back",
       [](TestPlay& play, QuadCopter&) {
         play.Save();
         // The save has it set down while the backpack now holds it. A mixture of both states
         // after the crash would give two or none.
         Copters(play).ReturnActiveCopterToPlayerInventory();
         play.Crash();
       }},
      {"a crash after it has come back and that was saved",
       [](TestPlay& play, QuadCopter&) {
         play.Save();
         Copters(play).ReturnActiveCopterToPlayerInventory();
         play.Save(), play.Crash();
       }},
      {"a portal",
       [](TestPlay& play, QuadCopter&) {
         Copters(play).SwitchToPlayer();
         GoAwayAndComeBack(play);
       }},
      {"a portal while he steers it", [](TestPlay& play, QuadCopter&) { GoAwayAndComeBack(play); }},
      {"walking away",
       [](TestPlay& play, QuadCopter&) {
         Copters(play).SwitchToPlayer(), play.Stand(TestPlay::START - Vector3i(0, 0, 30));
       }},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    QuadCopter& copter = SetDown(play);
    EXPECT_EQ(Count(play), 1);
    // Several cases take the copter out of the world, so its reference must not be used after this
    // call. The checks below ask the manager and Count instead.
    c.Run(play, copter);
    play.Tick(20);
    EXPECT_EQ(Count(play), 1);
    EXPECT_FALSE(Copters(play).IsViewOnQuadCopter());
  }
}

TEST(QuadCopter, WhenItsColumnLeavesTheViewReturns) {
  TestPlay play;
  SetDown(play);
  play.Unload(GROUND);
  play.Tick();
  EXPECT_EQ(Copters(play).InstancesCount(), 0);
  EXPECT_FALSE(Copters(play).IsViewOnQuadCopter());
  EXPECT_EQ(play.Carries(ItemId::QuadCopter), 0) << "it lies in the save";
  play.Load();
  play.Tick(5);
  // Count does not care in which form it comes back, just that loading the column yields one and
  // not a copy.
  EXPECT_EQ(Count(play), 1);
}

}  // namespace
}  // namespace Qel::Quarvo
