// What bodies step onto, fly over and climb out of.
#include "entities/movement/MovementController.h"

#include <gtest/gtest.h>

#include "entities/LivingCreature.h"
#include "entities/projectiles/ProjectileHelper.h"
#include "entities/species/tame/Horse.h"
#include "input/body/PlayerMob.h"
#include "items/ItemSet.h"
#include "shell/ports/IControllable.h"
#include "tests/support/game/RoughHand.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

// The first layer above the ground; a body standing on the bare ground has its feet at this
// height.
constexpr int FLOOR = TestPlay::GROUND + 1;
constexpr BlockData STONE(ItemId::Stone, 0), FENCE(ItemId::Oak_Fence, 0), WATER(ItemId::Flowing_Water, 0);
constexpr BlockData SLAB = BlockData(ItemId::Stone_Slab, 0).WithHeight(7);
constexpr BlockData CARPET = BlockData(ItemId::Carpet, 0).WithHeight(1);

// A refused spawn gives null and dynamic_cast keeps it null, so that and an entity of another kind
// both end in the exception, which fails the test at once.
LivingCreature& Spawn(TestPlay& play, EntityId id, Vector3i place, std::vector<int32_t> words = {}) {
  auto* creature = dynamic_cast<LivingCreature*>(play.Spawn(id, place, std::move(words)));
  if (!creature) throw std::runtime_error("It was refused");
  return *creature;
}

void Ride(TestPlay& play, LivingCreature& horse) {
  // The cast to a reference throws std::bad_cast if the controller is not a Horse's, so a wrong id
  // in a table can't pass unnoticed.
  dynamic_cast<Horse&>(*horse.Controller()).SetRider(*play.Player().PlayerMob());
}

// Walks North, whatever it would like to do.
Vec3 WalkNorth(LivingCreature& creature, int frames = 40) {
  // The moves go straight to the movement controller with no tick of the play between them, so the
  // creature gets no turn to follow its own wishes. The position is read again for each move.
  for (; frames > 0; --frames)
    creature.MovementController()->Move({.Position = creature.Position(), .Input = {0, 1, 0}});
  return creature.Position();
}

TEST(Movement, LowAnimalsClimbABlockFromWhateverLiesOnTheGround) {
  const BlockData trapdoor = BlockData(ItemId::Wooden_Trapdoor, 0).WithHeight(2).WithAdditional(2);
  const BlockData repeater = BlockData(ItemId::Redstone_Repeater_inactive, 0).WithHeight(2);
  TestPlay play;
  // This is the block to climb, one high, with its front edge at z = 9.5.
  play.Fill({6, FLOOR, 10}, {10, FLOOR, 14}, STONE);
  for (const BlockData& floor : {BlockData(), CARPET, repeater, trapdoor})
    for (const bool isTunnel : {false, true}) {  // one block high
      play.Fill({6, FLOOR, 6}, {10, FLOOR, 9}, floor);
      // In the tunnel this layer also covers the block ahead, which leaves no room on top of it.
      // Otherwise the layer is emptied of the stone from the round before.
      play.Fill({6, FLOOR + 1, 6}, {10, FLOOR + 1, 14}, isTunnel ? STONE : BlockData());
      for (const EntityId id :
           {EntityId::Wolf, EntityId::Ocelot, EntityId::Spider, EntityId::Chicken, EntityId::Rabbit}) {
        SCOPED_TRACE(ToString(id) + " on " + ToString(floor.ItemId()) + (isTunnel ? ", in a tunnel" : ""));
        const Vec3 end = WalkNorth(Spawn(play, id, {8, FLOOR, 8}));
        // Past z = 10 and with its feet near FLOOR + 1 it stands on the block. In the tunnel the
        // same condition must fail.
        EXPECT_EQ(end.z > 10 && end.y > FLOOR + 0.9f, !isTunnel);
      }
    }
}

TEST(Movement, AStepBesideAFenceHelpsLivestockNotOverIt) {
  struct Case {
    EntityId Id;
    BlockData Step, Barrier;
    bool Passes, IsRidden = false;
  };
  constexpr BlockData GATE(ItemId::Oak_fence_gate, 0), WALL(ItemId::Cobblestone_Wall, 0), HAY(ItemId::Hay_Bale, 0);
  using enum KitloCore::EntityId;
  // The rows work in pairs. The zombie, the wolf and the ridden horse get over the fence from a
  // slab but not from bare ground, and the same slab doesn't help a horse without a rider. The cow
  // passes the gate only in its other state.
  const Case cases[] = {
      {Cow, {}, FENCE, false},         {Cow, SLAB, FENCE, false},   {Cow, HAY, FENCE, false},
      {Cow, HAY, WALL, false},         {Cow, HAY, GATE, false},     {Cow, {}, GATE.WithAdditional(1), true},
      {Sheep, SLAB, FENCE, false},     {Pig, SLAB, FENCE, false},   {Chicken, HAY, FENCE, false},
      {Horse, SLAB, FENCE, false},     {Zombie, SLAB, FENCE, true}, {Zombie, {}, FENCE, false},
      {Wolf, SLAB, FENCE, true},       {Wolf, {}, FENCE, false},    {Horse, SLAB, FENCE, true, true},
      {Horse, {}, FENCE, false, true},
  };
  TestPlay play;
  for (const Case& c : cases) {
    SCOPED_TRACE(ToString(c.Id) + " on " + ToString(c.Step.ItemId()) + " before " + ToString(c.Barrier.ItemId()));
    // Both strips are filled again for every case, so nothing of the previous step or barrier
    // remains.
    play.Fill({5, FLOOR, 6}, {11, FLOOR, 9}, c.Step);
    play.Fill({5, FLOOR, 10}, {11, FLOOR, 10}, c.Barrier);
    // With any step the creature starts one block up, so that it doesn't appear inside it; from a
    // slab's height it then drops a little.
    LivingCreature& creature = Spawn(play, c.Id, {8, FLOOR + (c.Step != BlockData()), 8}, {0, 0, 0, 0});
    if (c.IsRidden) Ride(play, creature);
    EXPECT_EQ(WalkNorth(creature).z > 10, c.Passes);
  }
}

TEST(Movement, LivestockWalksDownFromAFenceOntoWhichItWasPut) {
  TestPlay play;
  play.Fill({5, FLOOR, 10}, {11, FLOOR, 10}, FENCE);
  LivingCreature& cow = Spawn(play, EntityId::Cow, {8, FLOOR + 1, 10});
  for (int i = 0; i < 40; ++i) {
    const float before = cow.Position().z;
    // Moving a single frame at a time shows a sudden push, which the position after 40 frames
    // would hide.
    EXPECT_LT(WalkNorth(cow, 1).z - before, 0.1f) << "the fence throws it off";
  }
  // Past z = 11 it has left the fence's cell, which ends at 10.5, and the next line wants it back
  // on the ground.
  EXPECT_GT(cow.Position().z, 11);
  EXPECT_NEAR(cow.Position().y, FLOOR, 0.01f);
}

TEST(Movement, AHerdStaysInAPenOnASlope) {
  constexpr int FROM = 1, TO = 12;
  // Each comparison adds one block: the ground lies at FLOOR for (4, 5), at FLOOR + 1 for (7, 5)
  // and at FLOOR + 3 for (10, 7).
  const auto ground = [](int x, int z) { return FLOOR + (x > 4) + (x > 8) + (z > 6); };
  TestPlay play;
  for (int x = FROM; x <= TO; ++x)
    for (int z = FROM; z <= TO; ++z) {
      const int y = ground(x, z);
      play.Fill({x, FLOOR, z}, {x, y - 1, z}, BlockData(ItemId::Grass_Block, 0));
      // The fence follows the ground, so where the slope rises, its neighbouring posts stand at
      // different heights.
      if (x == FROM || x == TO || z == FROM || z == TO)
        play.Set({x, y, z}, FENCE);
      else if (z == TO - 1 || x == FROM + 1)
        play.Set({x, y, z}, x % 4 == 0 ? BlockData(ItemId::Hay_Bale, 0) : SLAB);  // beside the fence
    }
  std::vector<const LivingCreature*> herd;
  for (const EntityId id : {EntityId::Cow, EntityId::Sheep, EntityId::Pig, EntityId::Chicken, EntityId::Horse})
    for (const int x : {4, 7, 10}) herd.push_back(&Spawn(play, id, {x, ground(x, 5), 5}));
  // These 3600 ticks let the animals wander by themselves, unlike the tests that drive them with
  // WalkNorth.
  play.Tick(3 * 60 * 20);
  for (const LivingCreature* animal : herd) {
    const Vec3 place = animal->Position();
    // The bounds are the middles of the fence's cells, so an animal pressed against the fence
    // still counts as inside.
    EXPECT_TRUE(place.x > FROM && place.x < TO && place.z > FROM && place.z < TO)
        << ToString(animal->Id()) << " at " << place.x << ' ' << place.y << ' ' << place.z;
  }
}

TEST(Movement, WhatIsShotFliesOverAllThatLooksLower) {
  struct Case {
    BlockData Block;
    // The height that the block appears to have, though the tests above show that a fence stops
    // walkers who stand a whole block up.
    float Top;  // blocks
  };
  const Case cases[] = {{FENCE, 1},
                        {BlockData(ItemId::Cobblestone_Wall, 0), 1},
                        {BlockData(ItemId::Oak_fence_gate, 0), 1},
                        {STONE, 1},
                        {CARPET, 2 / 16.0f}};
  TestPlay play;
  for (const ItemId id : {ItemId::Arrow, ItemId::Trident, ItemId::Ender_Pearl})
    for (const Case& c : cases)
      for (const bool isOver : {false, true}) {
        SCOPED_TRACE(ToString(id) + (isOver ? " over " : " at ") + ToString(c.Block.ItemId()));
        play.Fill({9, FLOOR, 11}, {9, FLOOR, 13}, c.Block);
        // The shot starts 0.2 above the visible top or 0.1 below it. For the carpet, whose top is
        // at 0.125, that is 0.325 or 0.025 above the ground.
        const Vec3 start(7, ToCentred(FLOOR + c.Top + (isOver ? 0.2f : -0.1f)), 12);
        const auto shot = ProjectileHelper::GetProjectile(*ItemSet::GetItemClone(id, 0), DimensionType::Upper, start,
                                                          play.Services());
        // The callback fills this in during a tick, and its having a value is what ends the wait
        // below.
        std::optional<int> end;
        const auto landed = shot->OnFlyFinish.Subscribe([&](bool, Entity*, Vector3i block) { end = block.x; });
        shot->Shoot(60, {0, 90, 0}, {1, 0, 0}, false, nullptr, nullptr, false, true, 0, true);
        play.TickUntil([&] { return end.has_value(); });
        // The row stands at x = 9, so a block further East means that the shot has flown over it.
        EXPECT_EQ(*end > 9, isOver) << *end;
      }
}

// --- Low ceilings

TEST(Movement, APassageTwoBlocksHighLetsPlayersThrough) {
  // The same slab moved to the upper half of its cell, so it leaves half a block more room below.
  const BlockData upper = SLAB.WithAdditional(1), plate = BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2),
                  repeater = BlockData(ItemId::Redstone_Repeater_inactive, 0).WithHeight(2);
  struct Case {
    const char* Name;
    std::vector<BlockData> Profile;  // from the floor up
    BlockData Thing;                 // lies on the way
    bool Passes = true;
  };
  // What counts is the clear height. Between slabs it runs from 0.5 to 2.5, which is two blocks,
  // so he passes; a slab below full blocks leaves 1.5 and stops him. A plate, a repeater or a
  // carpet takes away so little that he still gets through.
  const Case cases[] = {
      {"between slabs", {SLAB, {}, upper}, SLAB}, {"slabs on the ground below blocks", {SLAB, {}, STONE}, SLAB, false},
      {"below upper slabs", {{}, {}, upper}, {}}, {"a plate", {{}, {}, STONE}, plate},
      {"a repeater", {{}, {}, STONE}, repeater},  {"a carpet", {{}, {}, STONE}, CARPET},
      {"a slab", {{}, {}, STONE}, SLAB, false},   {"upper slabs at head height", {{}, upper}, {}, false},
  };
  for (const Case& c : cases)
    for (const bool jumps : {false, true}) {
      SCOPED_TRACE(std::string(c.Name) + (jumps ? ", jumping" : ""));
      // A fresh play for each run, since profiles differ in their number of layers and would leave
      // blocks behind.
      TestPlay play;
      for (size_t i = 0; i < c.Profile.size(); ++i)
        play.Fill({6, FLOOR + int(i), 9}, {10, FLOOR + int(i), 13}, c.Profile[i]);
      // This comes after the profile and replaces its lowest layer in the middle row.
      play.Fill({6, FLOOR, 11}, {10, FLOOR, 11}, c.Thing);
      play.Stand({8, FLOOR, 7});
      IControllable& controls = *play.Player().Controls();
      for (int i = 0; i < 60; ++i) {
        // Releasing first makes each tick a new press, so he tries to jump all the way, under the
        // low ceiling too.
        if (jumps) controls.JumpRelease(), controls.Jump();
        controls.Move({0, 1});
        play.Tick();
      }
      // He has to come from z = 7 to the last row of the passage within the 60 ticks.
      EXPECT_EQ(play.Player().PlayerMob()->Position().z > 13, c.Passes)
          << play.Player().PlayerMob()->Position().z << " " << play.Player().PlayerMob()->Position().y;
    }
}

TEST(Movement, WhoeverHoldsJumpGetsIntoAPassageTwoBlocksHigh) {
  const BlockData plate = BlockData(ItemId::Stone_Pressure_Plate, 0).WithHeight(2);
  // The picture rate shifts where in his jump he meets the edge of the ceiling, so several rates
  // are tried.
  for (const int pictures : {20, 30, 60})
    for (const BlockData& before : {BlockData(), CARPET})
      for (const BlockData& sill : {BlockData(), CARPET, plate}) {
        SCOPED_TRACE(std::to_string(pictures) + " pictures, " + ToString(before.ItemId()) + ", " +
                     ToString(sill.ItemId()));
        TestPlay play({.Pictures = pictures});
        play.Fill({3, FLOOR, 5}, {13, FLOOR, 15}, before);
        play.Fill({3, FLOOR + 2, 10}, {13, FLOOR + 2, 15}, STONE);
        // The sill replaces the ground cover exactly below the ceiling's edge. An empty sill after
        // a carpet thus makes a small dip there.
        play.Fill({3, FLOOR, 10}, {13, FLOOR, 10}, sill);
        play.Stand({8, FLOOR, 7});
        RoughHand hand(play, 1);
        // The aim lies at z = 24, well behind the passage, which ends at 15.5, so he keeps his
        // direction until he is out at 17.
        EXPECT_TRUE(hand.Hold({.Way = {0, 1}, .Jumps = true}, {8, FLOOR + 1.5f, 24}, 4,
                              [&] { return play.Player().PlayerMob()->Position().z > 17; }));
      }
}

TEST(Movement, StairsTwoBlocksBelowUpperSlabsLeadUpAndDown) {
  const BlockData upper = SLAB.WithAdditional(1);
  TestPlay play;
  for (int i = 0; i < 4; ++i) {
    // Stone first fills the column up to the step, then the stairs replace its top block. For i =
    // 2 the step is at FLOOR + 2 and the slab above it at FLOOR + 5.
    play.Fill({6, FLOOR, 9 + i}, {10, FLOOR + i, 9 + i}, STONE);
    play.Fill({6, FLOOR + i, 9 + i}, {10, FLOOR + i, 9 + i},
              BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(Direction::South));
    play.Fill({6, FLOOR + i + 3, 9 + i}, {10, FLOOR + i + 3, 9 + i}, upper);
  }
  // The landing continues at the height of the last step, so he stands on it at FLOOR + 4, where
  // the way down begins.
  play.Fill({6, FLOOR, 13}, {10, FLOOR + 3, 15}, STONE);
  IControllable& controls = *play.Player().Controls();
  // Move pushes forward relative to the view, so the yaw alone decides: 0 leads North and up, 180
  // South and down.
  auto walk = [&](Vector3i from, float yaw) {
    play.Stand(from, yaw);
    for (int i = 0; i < 60; ++i) {
      controls.Move({0, 1});
      play.Tick();
    }
    return play.Player().PlayerMob()->Position();
  };
  EXPECT_GT(walk({8, FLOOR, 7}, 0).z, 13);
  EXPECT_LT(walk({8, FLOOR + 4, 14}, 180).z, 8);
}

// --- Out of the water

constexpr int NEAR = 4, FAR = 12;  // the rim of a pool in the ground

// The order matters: a stone basin goes into the ground, each layer of the rim is laid as a full
// plate, the inside is cut out so that a ring remains, and the liquid is poured in last. Three
// layers are cut out, so a rim of more than three would leave a lid over the pool.
void DigPool(TestPlay& play, int depth, const std::vector<BlockData>& rim, BlockData liquid = WATER) {
  play.Fill({NEAR, FLOOR - depth - 1, NEAR}, {FAR, FLOOR - 1, FAR}, STONE);
  for (size_t i = 0; i < rim.size(); ++i) play.Fill({NEAR, FLOOR + int(i), NEAR}, {FAR, FLOOR + int(i), FAR}, rim[i]);
  play.Fill({NEAR + 1, FLOOR, NEAR + 1}, {FAR - 1, FLOOR + 2, FAR - 1}, BlockData());
  play.Fill({NEAR + 1, FLOOR - depth, NEAR + 1}, {FAR - 1, FLOOR - 1, FAR - 1}, liquid);
}

void SwimAhead(TestPlay& play, int ticks, bool holdsJump) {
  IControllable& controls = *play.Player().Controls();
  // Jump is pressed once and stays held until the release at the end, so that the next swim starts
  // with the key up. The direction, by contrast, is given again for each tick.
  if (holdsJump) controls.Jump();
  for (; ticks > 0; --ticks) {
    controls.Move({0, 1});
    play.Tick();
  }
  controls.JumpRelease();
}

bool IsOut(const LivingCreature& creature) {
  const Vec3 place = creature.Position();
  // The water ends 3.5 from the middle, at 11.5 or 4.5, so beyond 3.6 he is over the rim, on
  // whichever side he left. InLiquid rules out that he still hangs in the water.
  return std::max(std::abs(place.x - 8), std::abs(place.z - 8)) > 3.6f && !creature.InLiquid();
}

TEST(Movement, WhoHoldsJumpGetsOutOfAPool) {
  struct Case {
    const char* Name;
    std::vector<BlockData> Rim;
    bool HoldsJump, GetsOut;
    int Depth = 2;
  };
  // The limit lies between a block with a carpet, which he still manages, and a block and a half.
  // The fence looks no higher than a block but holds him all the same.
  const Case cases[] = {
      {"level", {}, true, true},
      {"a slab", {SLAB}, true, true},
      {"a block", {STONE}, true, true},
      {"a block, deep water", {STONE}, true, true, 5},
      {"a block with a carpet", {STONE, CARPET}, true, true},
      {"a block, without jumping", {STONE}, false, false},
      {"a block and a half", {STONE, SLAB}, true, false},
      {"a fence", {FENCE}, true, false},
  };
  for (const Case& c : cases) {
    TestPlay play;
    DigPool(play, c.Depth, c.Rim);
    for (const float yaw : {0.0f, 90.0f, 180.0f, 270.0f}) {
      SCOPED_TRACE(std::string(c.Name) + ", " + std::to_string(int(yaw)) + " degrees");
      // Standing him on the bottom again lets the four directions share one pool.
      play.Stand({8, FLOOR - c.Depth, 8}, yaw);
      SwimAhead(play, 80, c.HoldsJump);
      EXPECT_EQ(IsOut(*play.Player().PlayerMob()), c.GetsOut);
    }
  }
}

TEST(Movement, HighRimsKeepOnlyAnimalsAndFoesInThePool) {
  struct Case {
    EntityId Id;
    bool GetsOut, IsRidden = false;
    BlockData Liquid = WATER;
  };
  using enum KitloCore::EntityId;
  // The horse needs a rider to get out, and the golem still water; the block-high rim is the same
  // for all.
  const Case cases[] = {
      {Farmer, true},      {Trader, true},
      {IronGolem, true},   {IronGolem, false, false, WATER.WithAdditional(1)},  // a stream
      {Horse, true, true}, {Horse, false},
      {Cow, false},        {Zombie, false},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(ToString(c.Id) + (c.IsRidden ? ", ridden" : ""));
    TestPlay play;
    DigPool(play, 2, {STONE}, c.Liquid);
    // It starts at z = 10, one cell from the northern edge of the water, so that the way to the
    // rim is short.
    LivingCreature& creature = Spawn(play, c.Id, {8, FLOOR - 2, 10}, {0, 0, 0, 0});
    if (c.IsRidden) Ride(play, creature);
    // Two walks make 80 moves, as many as the ticks the player has in the test above.
    WalkNorth(creature), WalkNorth(creature);
    EXPECT_EQ(IsOut(creature), c.GetsOut);
  }
}

TEST(Movement, ALadderThatEndsAtTheWaterLeadsOut) {
  constexpr int HEIGHT = 3;
  struct Case {
    Direction Wall;
    Vector3i Step;
    float Yaw;
  };
  for (const Case& c : {Case{Direction::North, {0, 0, 1}, 0},
                        {Direction::East, {1, 0, 0}, 90},
                        {Direction::South, {0, 0, -1}, 180},
                        {Direction::West, {-1, 0, 0}, 270}})
    for (const int gap : {0, 1}) {  // blocks between the water and the last rung
      SCOPED_TRACE(c.Yaw);
      TestPlay play;
      // The parentheses matter: they make three layers of stone. Such a rim is too high to get
      // over without the ladder.
      DigPool(play, 2, std::vector(HEIGHT, STONE));
      BlockData ladder(ItemId::Ladder, 0);
      ladder.SetOverlayDirection(c.Wall);
      // Three steps from the middle is the outermost cell above the water, at 11 or 5, so the
      // rungs hang on the inner face of the rim.
      const Vector3i foot = Vector3i(8, FLOOR, 8) + c.Step * 3;
      // A gap of 1 leaves out the lowest rung: the ladder then covers FLOOR + 1 and FLOOR + 2
      // instead of all three layers.
      play.Fill(foot + Vector3i(0, gap, 0), foot + Vector3i(0, HEIGHT - 1, 0), ladder);
      play.Stand({8, FLOOR - 2, 8}, c.Yaw);
      SwimAhead(play, 100, true);
      // Hanging on the rungs is not enough, as their cell lies 3 from the middle and IsOut asks
      // for more than 3.6.
      EXPECT_EQ(IsOut(*play.Player().PlayerMob()), gap == 0);
    }
}

}  // namespace
}  // namespace Qel::Quarvo
