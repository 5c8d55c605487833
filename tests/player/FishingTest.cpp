// Casting, waiting, and what comes out of the water.
#include <gtest/gtest.h>

#include "entities/LivingCreature.h"
#include "entities/drops/DropableItem.h"
#include "entities/projectiles/Bobber.h"
#include "items/ItemSet.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/IDropManager.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

// The middle of the water in most of the tests that need some: one block below the floor on which
// he stands and five ahead.
constexpr Vector3i POND = TestPlay::START + Vector3i(0, -1, 5);

// Bobber::All is shared by whoever looks at it, so this finds the bobber without asking the
// player. It gives null when no line is out, and the tests check that before they read from it.
const Bobber* Out() { return Bobber::All.empty() ? nullptr : Bobber::All.front(); }

// The rod works in turns: a use with the line out pulls it in, so there must be no bobber when
// this is called. The 40 ticks, two seconds, let the bobber come down.
void Cast(TestPlay& play, Engine::Vec3 at) {
  play.Aim(at);
  play.Player().UseFishingRod();
  play.Tick(40);
}

TEST(Fishing, AFishIsCaughtWhileItBites) {
  TestPlay play;
  play.Fill(POND - Vector3i(3, 3, 2), POND + Vector3i(3, 0, 4), BlockData(ItemId::Flowing_Water, 0));
  const ItemPtr rod = play.Give(ItemId::Fishing_Rod);
  Cast(play, {POND.x, POND.y, POND.z});
  ASSERT_TRUE(Out());
  EXPECT_TRUE(Out()->IsInWater);
  // The bobber has to float near the surface. One that sinks or hangs in the air is off by more
  // than 0.3.
  EXPECT_NEAR(Out()->ViewPosition().y, float(POND.y) + 0.45f, 0.3f) << "it swims";

  play.Player().UseFishingRod();  // pulls in the line too early
  EXPECT_FALSE(Out());
  EXPECT_TRUE(play.Services().DropManager()->Items().empty());

  Cast(play, {POND.x, POND.y, POND.z});
  // The wait may last up to 4000 ticks, or 200 s. The bobber must be out all the while, since the
  // condition reads from it.
  play.TickUntil([] { return Out()->CanCatch; }, 4000);
  // Taken after the bite and before the pull, so the pull alone has to cost exactly one.
  const float durability = rod->ItemProperties.Durability();
  play.Player().UseFishingRod();
  EXPECT_EQ(play.Services().DropManager()->Items().size(), 1u);
  EXPECT_GT(play.Player().PlayerStats()->TotalExperience(), 0);
  EXPECT_EQ(rod->ItemProperties.Durability(), durability - 1);
  play.Tick(60);
  EXPECT_TRUE(play.Services().DropManager()->Items().empty()) << "the catch flies to him";
}

TEST(Fishing, TheBobberFallsIntoTheSmallPoolAtWhichHeAims) {
  for (const bool isFenced : {false, true})  // as on a pier
    for (const int distance : {4, 6, 8}) {
      SCOPED_TRACE(std::to_string(distance) + (isFenced ? " behind a fence" : ""));
      TestPlay play;
      // He stands 4 behind START and the pool begins at distance - 4 from START, so distance is
      // what lies between them: for 6, from -4 to 2.
      play.Stand(TestPlay::START - Vector3i(0, 0, 4));
      const Vector3i pool = TestPlay::START + Vector3i(0, -1, distance - 4);
      play.Fill(pool - Vector3i::Up, pool + Vector3i(1, 0, 1), BlockData(ItemId::Flowing_Water, 0));
      // One cell ahead of him and five wide, so the line has to go over it.
      const Vector3i fence = TestPlay::START - Vector3i(0, 0, 3);
      if (isFenced) play.Fill(fence - Vector3i(2, 0, 0), fence + Vector3i(2, 0, 0), BlockData(ItemId::Oak_Fence, 0));
      play.Give(ItemId::Fishing_Rod);
      // The pool is 2 by 2, and half a block from the middle of its first cell is the point where
      // the four meet. A throw that is a little short or long ends on land.
      Cast(play, {float(pool.x) + 0.5f, float(pool.y) + 0.4f, float(pool.z) + 0.5f});
      ASSERT_TRUE(Out());
      EXPECT_TRUE(Out()->IsInWater);
    }
}

// The other water lies 16 blocks away, in the same cell of the neighbouring column, and stands
// five blocks higher. A bobber that asked the wrong column would be carried at the wrong height.
TEST(Fishing, OnlyTheWaterOfItsOwnPlaceCarriesTheBobber) {
  constexpr Vector3i FAR_POND = POND + Vector3i(0, 0, 7), SAME_CELL_OF_THE_NEXT_COLUMN = FAR_POND - Vector3i(0, 0, 16);
  constexpr Vector3i WEST = {-3, 0, -2}, EAST = {3, 0, 4};
  TestPlay play;
  play.Stand(TestPlay::START + Vector3i(0, 0, 7));
  const BlockData water(ItemId::Flowing_Water, 0);
  play.Fill(FAR_POND + WEST, FAR_POND + EAST, water);
  play.Fill(SAME_CELL_OF_THE_NEXT_COLUMN + WEST, SAME_CELL_OF_THE_NEXT_COLUMN + EAST + Vector3i(0, 5, 0), water);
  play.Give(ItemId::Fishing_Rod);
  Cast(play, {FAR_POND.x, FAR_POND.y, FAR_POND.z});
  ASSERT_TRUE(Out());
  EXPECT_TRUE(Out()->IsInWater);
  EXPECT_NEAR(Out()->ViewPosition().y, float(FAR_POND.y) + 0.45f, 0.3f);
}

// The lure leaves a wait of 5 s, or 100 ticks, and the roof doubles it. So both bounds for the
// roofed pond are 100 higher: 220 for 120 and 300 for 200.
TEST(Fishing, FishTakeTwiceAsLongToFindABobberUnderARoof) {
  struct Case {
    const char* Name;
    Vector3i Pond;
    bool HasRoof;
    int Least, Most;  // ticks until it is hooked
  };
  constexpr Vector3i HIGH = {POND.x, 120, POND.z};
  // The third pond lies high up without a roof and has the bounds of the open one: the end of the
  // world above it must not count as a roof.
  for (const Case& c : {Case{"open", POND, false, 120, 200}, Case{"below a roof", POND, true, 220, 300},
                        Case{"close to the top of the world", HIGH, false, 120, 200}}) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    // A basin of stone comes first and the water is let into it. At a height of 120 it is also
    // what holds the water and what he stands on, 5 cells before the middle.
    play.Fill(c.Pond - Vector3i(4, 2, 6), c.Pond + Vector3i(4, 0, 5), BlockData(ItemId::Stone, 0));
    play.Fill(c.Pond - Vector3i(3, 1, 2), c.Pond + Vector3i(3, 0, 4), BlockData(ItemId::Flowing_Water, 0));
    const Vector3i roof = c.Pond + Vector3i(0, 6, 0);
    if (c.HasRoof) play.Fill(roof - Vector3i(4, 0, 3), roof + Vector3i(4, 0, 5), BlockData(ItemId::Stone, 0));
    play.Stand(c.Pond + Vector3i(0, 1, -5));
    play.Give(ItemId::Fishing_Rod)->ItemProperties.Enchantment.Enchantments = {{9, EnchantmentType::Lure}};  // 5 s
    Cast(play, {c.Pond.x, c.Pond.y, c.Pond.z});
    ASSERT_TRUE(Out() && Out()->IsInWater);
    // Cast has already let 40 ticks pass, and they belong to the wait.
    int ticks = 40;
    for (; !Out()->CanCatch && ticks < c.Most; ++ticks) play.Tick();
    EXPECT_TRUE(Out()->CanCatch);
    EXPECT_GE(ticks, c.Least);
  }
}

TEST(Fishing, APaintingThatTheBobberHitsFalls) {
  TestPlay play;
  const Vector3i wall = TestPlay::START + Vector3i(0, 1, 4);
  play.Set(wall, ItemId::Stone);
  play.Give(ItemId::Painting);
  play.Tap(wall);
  const Vector3i painting = wall - Vector3i(0, 0, 1);
  ASSERT_EQ(play.Id(painting), ItemId::Painting);
  play.Give(ItemId::Fishing_Rod);
  Cast(play, {painting.x, painting.y, painting.z});
  EXPECT_EQ(play.Id(painting), ItemId::Air);
  // The painting may lie on the ground or have been picked up while Cast waited, so both places
  // are added. One in all means that it was neither lost nor doubled.
  int fallen = 0;
  for (const auto& item : play.Services().DropManager()->Items())
    if (item->ItemId == ItemId::Painting) fallen += item->StackCount();
  EXPECT_EQ(fallen + play.Carries(ItemId::Painting), 1);
}

TEST(Fishing, ItEndsByItself) {
  struct Case {
    const char* Name;
    void (*Run)(TestPlay&, Entity&);
  };
  // Each way to end it runs while the line is out at a pig 4 ahead of START. Standing 36 behind
  // START puts 40 blocks between him and the pig.
  const Case cases[] = {
      {"another thing in hand", [](TestPlay& play, Entity&) { play.Give(ItemId::Stone); }},
      {"too far", [](TestPlay& play, Entity&) { play.Stand(TestPlay::START - Vector3i(0, 0, 36)); }},
      {"death", [](TestPlay& play, Entity&) { play.Player().PlayerStats()->SetHealth(0); }},
      {"whom it has hooked dies",
       [](TestPlay&, Entity& pig) { pig.ProduceImpact(100, {}, nullptr, DamageType::Mob, nullptr); }},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    Entity* pig = play.Spawn(EntityId::Pig, TestPlay::START + Vector3i(0, 0, 4));
    ASSERT_TRUE(pig);
    play.Give(ItemId::Fishing_Rod);
    Cast(play, pig->Position());
    ASSERT_TRUE(Out());
    c.Run(play, *pig);
    play.Tick(30);
    EXPECT_FALSE(Out());
    // The bobber has to vanish. It may not turn into a thing that he carries or that lies about.
    EXPECT_EQ(play.Carries(ItemId::Bobber), 0);
    for (const auto& item : play.Services().DropManager()->Items()) EXPECT_NE(item->ItemId, ItemId::Bobber);
  }
}

TEST(Fishing, WhateverIsHookedIsPulledToThePlayer) {
  for (const EntityId id : {EntityId::Pig, EntityId::Boat, EntityId::Cart}) {
    SCOPED_TRACE(KitloCore::ToString(id));
    TestPlay play;
    Entity* hooked = play.Spawn(id, TestPlay::START + Vector3i(0, 0, 6));
    play.Give(ItemId::Fishing_Rod);
    Cast(play, hooked->Position());
    ASSERT_TRUE(Out());
    play.Player().UseFishingRod();
    play.Tick(5);
    // It was 6 blocks away. One pull and a quarter of a second must bring it within 3.
    EXPECT_LT(Engine::Length(hooked->Position() - play.Player().TrPosition()), 3);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
