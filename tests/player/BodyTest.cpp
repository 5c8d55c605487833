// What the player's body does to the land around it, and what takes it over.
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "building/cursor/CubeCursor.h"
#include "building/kinds/BlockFence.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Scenes.h"
#include "entities/EntityPools.h"
#include "entities/IMovable.h"
#include "entities/LivingCreature.h"
#include "entities/movement/MovementController.h"
#include "entities/vehicles/Boat.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "player/ClientPlayerController.h"
#include "player/looks/PlayerMusic.h"
#include "player/quadcopter/QuadCopterControls.h"
#include "player/stats/IPlayerStats.h"
#include "shell/EventManager.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/LeadData.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"
#include "world/SurroundingBlock.h"
#include "world/query/AABBHelper.h"

namespace Qel::Quarvo {
namespace {

// The lowest free layer: a block here lies on the ground, and a body whose feet are at this height
// stands on it.
constexpr int FLOOR = TestPlay::GROUND + 1;

// All three ways take him off the plate without a step to the side, so the plate has to notice
// that he is gone although he never walked off it.
TEST(BodyTest, NobodyStandsOnAPlateThatHeHasLeft) {
  constexpr Vector3i PLATE{10, FLOOR, 10}, LAMP{10, FLOOR, 11};
  struct Case {
    const char* How;
    void (*Leave)(TestPlay&);
  };
  constexpr Case CASES[] = {
      {"he is put elsewhere",
       [](TestPlay& play) { play.Player().Teleportation()->TeleportTo(Vector3i(5, FLOOR, 5), true); }},
      {"he dies", [](TestPlay& play) { play.Player().PlayerStats()->SetHealth(0); }},
      {"he sits in a boat",
       [](TestPlay& play) {
         auto* boat = dynamic_cast<Boat*>(play.Spawn(EntityId::Boat, {5, FLOOR, 5}));
         // A fatal check in here returns only from the lambda; the test itself would go on to the
         // wait and the last check.
         ASSERT_TRUE(boat);
         play.Player().PlayerMob()->SetVehicle(boat);
       }},
  };
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.How);
    // Each case has a game of its own, since a dead or seated player would spoil the next one.
    TestPlay play;
    play.Set(LAMP, ItemId::Inactive_Redstone_Lamp);
    play.Set(PLATE, ItemId::Stone_Pressure_Plate);
    play.Stand(PLATE);
    play.Tick(20);
    // Without this check the last one would also pass for a plate that had never lit the lamp.
    ASSERT_EQ(play.Id(LAMP), ItemId::Active_Redstone_Lamp);
    c.Leave(play);
    play.Tick(30);
    EXPECT_EQ(play.Id(LAMP), ItemId::Inactive_Redstone_Lamp);
  }
}

// The pig burns in two ways at once, by its fire state and by a fire that lasts for a time, and
// the water has to end both.
TEST(BodyTest, WaterPutsOutWhoeverWasLitTwice) {
  constexpr Vector3i POOL{10, FLOOR, 10};
  TestPlay play;
  auto* pig = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Pig, POOL));
  ASSERT_TRUE(pig);
  pig->SetInFire(FireState::Burning);
  pig->SetFire(400);  // as a burning arrow does
  // The pool reaches three blocks to each side, 7 by 7 in all, so that the pig is still in water
  // if it walks a little.
  play.Fill(POOL - Vector3i(3, 0, 3), POOL + Vector3i(3, 0, 3), BlockData(ItemId::Flowing_Water, 0).WithHeight(15));
  play.Tick(2);
  // Health is read only after two ticks in the water, so harm done before that does not count;
  // from here on not even a small loss is allowed.
  const float health = pig->CurHealth();
  play.Tick(60);
  EXPECT_EQ(pig->CurHealth(), health);
}

// The plant fills the cell of his feet and so lies in the way of his view. The tap must pass it
// and reach the ground block beside him, on which the stone is then placed.
TEST(BodyTest, HeAimsPastPlantsInWhichHeStands) {
  using enum ItemId;
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const Vector3i feet = TestPlay::START;
  play.Stand(feet);
  const BlockData plants[] = {{Shrub, 1},        {Dandelion, 0}, {Flower, 0},
                              {Red_Mushroom, 0}, {Dead_Bush, 0}, {Sunflower, 2}};
  for (const BlockData plant : plants)
    for (const Vector3i side : Vector3i::Directions4) {
      play.Set(feet, plant);
      play.Give(Stone);
      // The middle of a column is at its whole coordinate, so his own ends 0.5 from there. With
      // 0.6 the point lies 0.1 inside the neighbouring column, and half a block below FLOOR it is
      // in the ground, not in the plant.
      play.Tap(Engine::Vec3(feet.x, FLOOR - 0.5f, feet.z) + ToV3(side) * 0.6f);
      EXPECT_EQ(play.Id(feet + side), Stone) << ToString(plant.ItemId());
      EXPECT_EQ(play.Id(feet), plant.ItemId());
      // Empties the cell again, or the stone of this round would stand in the way when the next
      // plant is tried on the same side.
      play.Fill(feet + side, feet + side, BlockData());
    }
}

// The counterpart of the test with the plants: these blocks share the cell of his feet too, but he
// must be able to hit them.
TEST(BodyTest, HeReachesWhatElseIsAroundHim) {
  using enum ItemId;
  TestPlay play({.GameType = KitloCore::GameType::Creative});
  const Vector3i feet = TestPlay::START;
  play.Set(feet - Vector3i(0, 1, 0), Bedrock);  // so that he does not dig on
  play.Stand(feet);
  const BlockData lever = BlockData(Lever, 0).WithHeight(7).WithFace(Direction::South).WithOverlay(Direction::Down);
  for (const BlockData block : {BlockData(Torch, 0), lever, BlockData(Rail, 0), BlockData(Crops, 7)}) {
    play.Set(feet, block);
    play.Tick(4);
    // The lever is used before it is dug, because a tap must switch it while holding must break
    // it.
    if (block == lever) {
      play.Tap(feet);
      play.Tick(4);
      EXPECT_TRUE(play.At(feet).RedstoneActive());
    }
    play.Hold(feet, 40);
    EXPECT_EQ(play.Id(feet), Air) << ToString(block.ItemId());
  }
}

// A slab 7 high lies in the cell of his feet itself, so the block that carries him is not the one
// below that cell.
TEST(BodyTest, HeMeetsTheSlabThatCarriesHimWhileItIsThere) {
  const Vector3i feet = TestPlay::START;
  TestPlay play;
  play.Stand(feet);
  play.Set(feet, BlockData(ItemId::Stone_Slab, 0).WithHeight(7));
  play.Tick(2);
  const Engine::Ray down{{feet.x, feet.y + 1.5f, feet.z}, {0, -1, 0}};
  // Collects the blocks anew at each call, so that the second call shows whether GetDigBlocks
  // still offers something from the first.
  const auto below = [&] {
    return AABBHelper::AABBGetNearestHit(down, play.Player().PlayerMob()->GetDigBlocks(down, 4)).SurroundingBlock;
  };
  ASSERT_EQ(below().Position(), feet);
  // No tick follows before the next question: the answer has to be right at once, not only after
  // the next update.
  play.World().SetBlock(DimensionType::Upper, feet, BlockData(), true, true);
  EXPECT_EQ(below().Position(), feet + Vector3i::Down) << "an answer does not outlive the block";
}

// One move crosses the border of a block and of a column together, from x = 15 to 16.2, which
// rounds to 16. Listeners rely on the order in which the three events then come.
TEST(BodyTest, ChangesOfPlaceComeInOrder) {
  TestPlay play;
  play.Stand({15, FLOOR, 8});
  play.Tick(5);
  // Declared before the subscriptions, which write into it, so that it is destroyed after them.
  std::string order;
  auto block = play.Player().OnPlayerWorldPosChange.Subscribe([&](auto&, Vector3i, Vector3i) { order += "block "; });
  auto column = play.Player().OnPlayerChunkPosChange.Subscribe([&](auto&, Vector3i, Vector3i) { order += "column "; });
  auto moved = play.Services().EventManager()->PlayerMoved.Subscribe(
      [&](IClientPlayerController&, Vector3i) { order += "moved "; });
  play.Player().PlayerMob()->SetPosition({16.2f, FLOOR, 8});
  play.Tick();
  EXPECT_EQ(order, "block moved column ");
}

// Creatures without habits, and those that are driven by other devices, stand there and do nothing.
TEST(BodyTest, KindsWithoutHabitsStandStill) {
  TestPlay play;
  play.Services().EntityPools()->InitEntityCache(EntityId::Turtle, nullptr, 1, false);
  auto* turtle = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Turtle, {12, FLOOR, 12}));
  ASSERT_TRUE(turtle);
  const Engine::Vec3 place = turtle->Position();
  // Read before the blow, so the comparison at the end shows that the 3 points of damage took
  // nothing.
  const float health = turtle->CurHealth();
  turtle->ProduceImpact(3, {1, 0, 0}, nullptr, DamageType::Player, play.Player().PlayerMob());
  play.Tick(60);
  // The blow pushes along x and sixty ticks follow, so neither the push nor walking may carry it
  // half a block away.
  EXPECT_LT(Engine::Length(turtle->Position() - place), 0.5f);
  EXPECT_EQ(turtle->CurHealth(), health);
}

// It also appears and goes with the land of the animals.
TEST(BodyTest, TheOneKnotOnAFenceIsHeardWhenItAppearsAndWhenItGoes) {
  constexpr Vector3i FENCE{10, FLOOR, 12};
  TestPlay play;
  // Counts down from the expected numbers, so zero means exactly as many sounds as wanted, neither
  // fewer nor more.
  const auto expect = [&](int leashes, int unleashes) {
    // Takes the record and leaves it empty, so each call judges only the sounds since the last
    // one.
    for (const auto& sound : std::exchange(play.Sounds.Played, {})) {
      leashes -= sound.Type == "Leash";
      unleashes -= sound.Type == "Unleash";
    }
    EXPECT_EQ(leashes, 0);
    EXPECT_EQ(unleashes, 0);
  };
  play.Set(FENCE, ItemId::Oak_Fence);
  for (const int x : {10, 11}) {
    auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, {x, FLOOR, 10}));
    ASSERT_TRUE(cow);
    // Both cows name the same place on the fence, so their two lines have to share one knot, and
    // tying the second one must be silent.
    cow->LeadKnot = std::make_shared<LeadData>(LeadData{.PlayerId = {}, .Pos = {10, FLOOR, 12}});
    cow->CreateLeadLine();
  }
  expect(1, 0);
  play.Unload(FENCE);
  play.Tick(2);
  expect(0, 1);
  play.Load();
  // The cows are fetched anew, because the pointers from before the unloading need not be valid
  // for the land that has come back.
  const auto& creatures = play.Services().EntityLifeCycleSystem()->GetLivingCreatureEntities();
  ASSERT_EQ(creatures.size(), 2u);
  expect(1, 0);
  // The other line still holds the knot, so nothing may be heard yet; only when the second one
  // goes does the knot go with it.
  creatures[0]->RemoveLeadLine(true);
  expect(0, 0);
  creatures[1]->RemoveLeadLine(true);
  expect(0, 1);
}

TEST(BodyTest, TheKnotIsWiderAroundTheThickPostOfAWall) {
  constexpr Vector3i POST{10, FLOOR, 12};
  TestPlay play;
  // Changes the post under a knot that is already there and measures the knot after a tick, so it
  // must adapt itself instead of being made anew.
  const auto width = [&](ItemId post) {
    play.Set(POST, post);
    play.Tick();
    return Engine::FindByPath("LeadKnot(Clone)")->Find<Engine::BodyRenderer>(true)->WorldBounds().Size().x;
  };
  BlockFence::AddLeadKnot({POST, DimensionType::Upper}, play.Services());
  const float aroundFence = width(ItemId::Oak_Fence);
  EXPECT_GT(width(ItemId::Cobblestone_Wall), 1.25f * aroundFence);
}

// --- A body wider than a block

struct AnyBody final : IMovable {
  // A body with nothing but a place and a size, to drive a MovementController without a creature
  // around it. Step hands the current place to the controller, which gives the new one back
  // through Moved, and the next Step starts from there.
  AnyBody(TestPlay& play, Engine::Vec3 place, Engine::Vec3 size, bool isFat)
      : Place(place),
        Size(size),
        Movement(*this,
                 {.IsAbleToClimb = true, .CanBouncing = true, .ClimbingSpeed = 2, .WalkSpeed = 4, .WaterSpeed = 2},
                 play.Services(), isFat) {}
  // The box is relative to the position and raised by half its height, so Place is the middle of
  // its underside: a body 2 high reaches from Place.y to Place.y + 2.
  Engine::Bounds BoundBox() const override { return Engine::Bounds::Around({0, Size.y / 2, 0}, Size); }
  Engine::Vec3 Position() const override { return Place; }
  DimensionType Dimension() const override { return DimensionType::Upper; }
  void GroundedChanged() override {}
  void Moved(Engine::Vec3 position, bool) override { Place = position; }
  // The second part of the direction is forward: with a yaw of 0, {0, 1} walks towards greater z.
  void Step(Engine::Vec2 direction, float yaw = 0) {
    const Engine::Quat look = Engine::FromEuler({0, yaw, 0});
    Facing = look * Engine::Vec3(0, 0, 1);
    Movement.Move({.Position = Place, .Forward = Facing, .Rotation = look, .Input = {direction.x, direction.y, 0}});
  }
  // The starting height counts as well, so a result equal to the start means that the body never
  // rose, even if it fell later.
  float Go(TestPlay& play, Engine::Vec2 direction, int frames) {  // gives its highest place on the way
    float highest = Place.y;
    for (; frames > 0; --frames) {
      Step(direction);
      play.Tick();
      highest = std::max(highest, Place.y);
    }
    return highest;
  }

  // Members are built in the order of their declaration. Movement has to stay last, because its
  // constructor is given this body and may ask for its place and box.
  Engine::Vec3 Place, Facing{0, 0, 1};
  const Engine::Vec3 Size;
  MovementController Movement;
};
constexpr Engine::Vec3 WIDE{3, 2, 3};

TEST(BodyTest, WideBodiesRestOnWhateverIsBelowThem) {
  TestPlay play;
  // The top of this block is at FLOOR + 3. The body covers 3.5 to 6.5 in x and z, so the block is
  // only under one corner of it and its middle hangs in the air; it must rest there all the same.
  play.Fill({4, FLOOR + 2, 4}, {4, FLOOR + 2, 4}, BlockData(ItemId::Stone, 0));
  AnyBody body(play, {5, FLOOR + 4.5f, 5}, WIDE, true);  // only one column of blocks reaches up to the body
  body.Go(play, {0, 0}, 60);
  EXPECT_NEAR(body.Place.y, FLOOR + 3, 0.01f);
}

TEST(BodyTest, ALongBodyThatFallsOntoAnEdgeLandsOnItsHindLegs) {
  TestPlay play;
  play.Fill({5, FLOOR, 5}, {5, FLOOR + 1, 5}, BlockData(ItemId::Stone, 0));
  // The block ends at z = 5.5 and the body reaches from 5.2 to 6.5. Only 0.3 of its back is above
  // the block while its middle is already past the edge, yet it must stay on top at FLOOR + 2 and
  // not slide down.
  AnyBody golem(play, {5, FLOOR + 3, 5.85f}, {1.3f, 2.4f, 1.3f}, false);
  golem.Go(play, {0, 0}, 60);
  EXPECT_NEAR(golem.Place.y, FLOOR + 2, 0.01f);
  EXPECT_EQ(golem.Movement.State(), StateKind::OnGround);
}

// The same wall, one block high, is walked against twice: first with free air above it, then with
// a block in the way of the climb.
TEST(BodyTest, WideBodiesStopAtWallsAndClimbWhereThereIsRoom) {
  TestPlay play;
  play.Fill({2, FLOOR, 14}, {14, FLOOR, 14}, BlockData(ItemId::Stone, 0));
  AnyBody body(play, {8, FLOOR, 8}, WIDE, true);
  EXPECT_NEAR(body.Go(play, {0, 1}, 60), FLOOR + 1, 0.01f) << "a step";

  // At FLOOR the body reaches up to FLOOR + 2 and just passes below this block; one step higher it
  // would reach FLOOR + 3. In x it covers 6.5 to 9.5, so column 9 is in its way.
  play.Set({9, FLOOR + 2, 13}, ItemId::Stone);  // it would hit this block if it climbed the step
  body.Place = {8, FLOOR, 8};
  // Place was changed from outside, so the controller has to be brought up to date before the next
  // walk.
  body.Movement.UpdateInPlace();
  EXPECT_NEAR(body.Go(play, {0, 1}, 60), FLOOR, 0.01f) << "no room for it";
  // The wall begins at z = 13.5 and half the body is 1.5 deep, so its middle should stop near 12.
  EXPECT_LT(body.Place.z, 13);
}

// Bodies of every width in a closed yard full of whatever one can walk on, into and through.
void WanderInYard(uint32_t seed) {
  // Fills the yard by chance, then lets all bodies walk, jump and be flung about in it. A body
  // fails if it gets out, or if it hardly moves from its place. The walls stand at 1 and 14, which
  // leaves 2 to 13 inside.
  constexpr int FROM = 1, TO = 14, FRAMES = 9'000;
  TestPlay play;
  // The same seed gives the same yard and the same pushes, so a failure can be repeated. The
  // remainder is taken by hand because the standard distributions may differ between libraries.
  std::mt19937 random(seed);
  auto draw = [&](int below) { return int(random() % uint32_t(below)); };
  for (int x = FROM; x <= TO; ++x)
    for (int z = FROM; z <= TO; ++z) {
      const bool isWall = x == FROM || x == TO || z == FROM || z == TO;
      if (isWall) play.Fill({x, FLOOR, z}, {x, FLOOR + 7, z}, BlockData(ItemId::Stone, 0));
      // The ceiling lies right on the walls, which end at FLOOR + 7, so there is no way out above
      // either.
      play.Set({x, FLOOR + 8, z}, ItemId::Stone);
      constexpr ItemId THINGS[] = {ItemId::Stone_Slab,    ItemId::Oak_Wood_Stairs, ItemId::Oak_Fence, ItemId::Stone,
                                   ItemId::Flowing_Water, ItemId::Wooden_Trapdoor, ItemId::Slime,     ItemId::Ladder};
      // About every fourth cell inside gets something; the rest stays free so that there are ways
      // between.
      if (!isWall && draw(4) == 0) {
        BlockData thing(THINGS[draw(8)], 0);
        thing.SetFaceDirection(Direction(draw(4)));
        thing.SetOverlayDirection(Direction(draw(4)));
        play.Set({x, FLOOR, z}, thing);
      }
    }
  struct Kind {
    Engine::Vec3 Size;
    bool IsFat;
  };
  constexpr Kind KINDS[] = {{{0.4f, 0.5f, 0.4f}, false}, {{0.6f, 1.8f, 0.6f}, false}, {{0.9f, 1.4f, 0.9f}, false},
                            {{1.2f, 1.6f, 1.2f}, false}, {{0.9f, 0.5f, 1.9f}, false}, {{1.3f, 2.4f, 1.3f}, false},
                            {{2, 2, 2}, true},           {{3, 2.4f, 3}, true}};
  // Each controller keeps to the body it was built with, so a body must not move in memory when
  // the vector grows; hence the pointers.
  std::vector<std::unique_ptr<AnyBody>> bodies;
  for (const Kind& kind : KINDS)
    bodies.push_back(std::make_unique<AnyBody>(play, Engine::Vec3(7, FLOOR + 4, 7), kind.Size, kind.IsFat));
  std::vector<std::set<std::pair<int, int>>> visited(bodies.size());
  for (int frame = 0; frame < FRAMES && !testing::Test::HasFailure(); ++frame) {
    // For 100 of every 1500 frames the land is gone while the bodies go on stepping, and they may
    // not fall out of the yard in that time either.
    if (frame % 1500 == 700) play.Unload({7, FLOOR, 7});
    if (frame % 1500 == 800) play.Load();
    // The bodies step in every frame but the world ticks only in every tenth, so the movement has
    // to hold between ticks too.
    if (frame % 10 == 0) play.Tick();
    for (size_t i = 0; i < bodies.size(); ++i) {
      AnyBody& body = *bodies[i];
      // 7919 is 359 more than a multiple of 360, so the yaw goes down by one every 40 frames: 0,
      // 359, 358. The bodies are one such turn apart, and each pushes for long against the same
      // walls.
      const int mood = (frame / 40 + int(i)) * 7919 % 360;
      if (draw(60) == 0) body.Movement.Jump(1);
      if (draw(20) == 0) body.Movement.JumpRelease();
      if (draw(200) == 0)
        body.Movement.InstantFly({float(draw(9) - 4), float(draw(4)), float(draw(9) - 4)}, 0.5f, body.Facing, 0.1f,
                                 false);
      body.Step({0, 1}, float(mood));
      const Engine::Vec3 place = body.Place;
      // The middle of a body may not even reach the middle of a wall. The small tolerance below
      // FLOOR is for rounding.
      ASSERT_TRUE(place.x > FROM && place.x < TO && place.z > FROM && place.z < TO && place.y >= FLOOR - 0.01f &&
                  place.y < FLOOR + 8)
          << "body " << i << " in frame " << frame << ": " << place.x << ' ' << place.y << ' ' << place.z;
      visited[i].emplace(Engine::RoundToInt(place.x), Engine::RoundToInt(place.z));
    }
  }
  // Staying inside would also be achieved by a body that is stuck, so each must have been in more
  // than eight different cells.
  for (size_t i = 0; i < bodies.size(); ++i) EXPECT_GT(visited[i].size(), 8u) << "body " << i << " hangs";
}

TEST(BodyTest, NobodyLeavesAYardHoweverHeIsPushed) {
  for (const uint32_t seed : {7, 14, 26}) {
    SCOPED_TRACE(seed);
    WanderInYard(seed);
  }
}

// --- Cameras and screens that take over view and input

TEST(BodyTest, ABuildingPlansCameraTakesViewAndInput) {
  TestPlay play;
  auto& player = dynamic_cast<ClientPlayerController&>(play.Player());
  play.Tick(2);
  QuadCopterControls others;
  const Engine::ObjectRef anchor = Engine::SceneObject::Create("Anchor");
  // From here on the anchor stands in for the player's own camera, which is switched off but must
  // be given back unchanged.
  player.AttachBlueprintCamera(others, anchor);
  EXPECT_EQ(player.CameraTr(), anchor);
  EXPECT_FALSE(player.Camera()->MainCamera()->IsEnabled());
  // Taken while the other camera is in charge; the player may not have moved when he gets his view
  // back after five ticks.
  const Engine::Vec3 place = player.TrPosition();
  play.Tick(5);
  player.DetachBlueprintCamera();
  EXPECT_EQ(player.CameraTr(), Engine::ObjectRef(&player.Camera()->Object()));
  EXPECT_TRUE(player.Camera()->MainCamera()->IsEnabled());
  EXPECT_EQ(player.TrPosition(), place);
  Engine::Destroy(anchor);
}

TEST(BodyTest, WhoIsOutOfARoundWatchesFromTheAir) {
  TestPlay play;
  play.Give(ItemId::Stone, 5);
  play.Player().EnterMinigameAfterDeathMode(true);
  EXPECT_TRUE(play.Player().PlayerMob()->InSoarState());
  // Entering this mode also takes away what he carries.
  EXPECT_EQ(play.Carries(ItemId::Stone), 0);
  play.Player().EnterMinigameAfterDeathMode(false);
  EXPECT_FALSE(play.Player().PlayerMob()->InSoarState());
  // Flying belonged to the mode alone: once he is back in play, asking for it must have no effect.
  play.Player().EnableFly(true);
  EXPECT_FALSE(play.Player().PlayerMob()->InSoarState()) << "who plays may not";
}

TEST(BodyTest, MusicOfRoundsComesBackWhenItIsTurnedOnAgain) {
  TestPlay play;
  PlayerBackgroundMusicController music(play.Services());
  play.Sounds.IsOff = true;
  // Nothing can be heard yet, but the wish to play has to be remembered, because Play is not
  // called again below.
  music.Play();
  EXPECT_FALSE(play.Sounds.Has("BackgroundMusic"));
  play.Sounds.IsOff = false;
  play.Services().GameSettings()->SetMusicVolume(0.5f);
  EXPECT_TRUE(play.Sounds.Has("BackgroundMusic"));
}

TEST(BodyTest, MusicOfALandBeginsWhereHeStandsWhenItIsTurnedOn) {
  TestPlay play;
  play.Services().GameSettings()->SetMusicVolume(0);
  // He changes his place while the music is off and does not move afterwards, so turning it on
  // must be enough to find the music of this place.
  play.Stand(TestPlay::START + Vector3i(16, 0, 0));
  constexpr int HALF_A_MINUTE = 620;  // ticks
  play.Tick(HALF_A_MINUTE);
  EXPECT_FALSE(play.Sounds.Has("BiomeMusic"));
  play.Services().GameSettings()->SetMusicVolume(0.5f);
  play.Tick(HALF_A_MINUTE);
  EXPECT_TRUE(play.Sounds.Has("BiomeMusic"));
}

TEST(BodyTest, RoundsHaveMusicWithoutAnEnd) {
  TestPlay play;
  PlayerBackgroundMusicController music(play.Services());
  play.Sounds.Played.clear();
  music.Play();
  // A second call while a track is running must not start another one over it.
  music.Play();
  auto tracks = [&] {
    return std::ranges::count(play.Sounds.Played, "BackgroundMusic", &RecordingSounds::Sound::Type);
  };
  ASSERT_EQ(tracks(), 1);
  // A copy of its own, because the next track is added to Played while this one is being stopped,
  // which may move the elements of the list.
  const auto first = play.Sounds.Played.back().Playing;
  // The end of a track starts the next one at once, without a tick in between.
  first->SetState(AudioSourceStateType::Stopped);
  EXPECT_EQ(tracks(), 2);
  music.Stop();
  // After Stop the same end of a track must not start anything, so the count stays at two.
  play.Sounds.Played.back().Playing->SetState(AudioSourceStateType::Stopped);
  EXPECT_EQ(tracks(), 2);
}

}  // namespace
}  // namespace Qel::Quarvo
