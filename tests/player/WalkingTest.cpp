// A body on an endless plain, moved by what input would say.
#include <gtest/gtest.h>

#include <cmath>

#include "engine/gfx/Camera.h"
#include "engine/input/Mouse.h"
#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"
#include "engine/platform/Window.h"
#include "entities/movement/MovementController.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/ItemSet.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec2;
using Engine::Vec3;

// Runs a whole game offscreen with a fixed frame length and measures how the body and its camera
// move. Walk enters the game, waits for the world to be built and settled, and notes the ground
// height. Tests then change blocks with Set, place him with Put and let Go or Game.Run pass
// frames. Many repeat the same way with short and long frames and compare distance, height or
// time, since movement must not depend on the frame rate. The last tests send raw window events
// through Hands instead of calling Controls, so the path from mouse and keys is tested too.
class Walk {
 public:
  // Game is declared before Frame and so is built first; it has to be given the parameter, as the
  // member has no value yet.
  explicit Walk(float frame = 1 / 60.0f) : Game({}, frame, false, TestGame::Output::Offscreen), Frame(frame) {
    Game.Enter();
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([this] { return Game.Locator().World()->IsSettled(); });
    Game.Run(5);
    // Valid only once he stands on the plain, which is why the waits and five more frames come
    // first. The block below his feet is the top one.
    Ground = Body().VoxelPosition().y - 1;
  }
  ClientPlayerController& Player() {
    return dynamic_cast<ClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  PlayerMob& Body() { return *Player().PlayerMob(); }
  IControllable& Controls() { return *Player().Controls(); }
  void Set(Vector3i place, BlockData block) {
    EvolvedBlocks batch;
    IWorld& world = *Game.Locator().World();
    IWorld::AddUpdatedBlock(batch, BlockChangedData(BlockChangedDataItem(world.GetBlockDataPosition(place), block)));
    world.UpdateBlockWithRender(batch, true, true);
  }
  // The look is set to pitch 0, so a test that wants another calls PutLook afterwards. The tenth
  // of a second without input lets him settle, and in the air he already falls during it.
  void Put(Vec3 place, float yaw = 0) {
    Player().Teleportation()->TeleportTo(place, true);
    Player().PutLook(yaw, 0);
    Go({0, 0}, 0.1f);
  }
  void Go(Vec2 direction, float seconds) {
    // Rounds to whole frames, because a division that ends just below a whole number would lose
    // one: 0.1 s at 1/30 is 3 frames even if it comes out as 2.9999. With no direction the frames
    // just pass.
    for (int i = int(seconds / Frame + 0.5f); i > 0; --i) {
      if (direction != Vec2(0)) Controls().Move(direction);
      Game.Run();
    }
  }

  TestGame Game;
  const float Frame;
  int Ground = 0;  // height of the top block
};

constexpr float FRAMES[] = {1 / 30.0f, 1 / 60.0f, 1 / 144.0f};

TEST(Walking, TheWayIsTheSameAtEveryFrameRate) {
  for (float frame : FRAMES) {
    Walk walk(frame);
    const float soles = float(walk.Ground + 1);
    walk.Put({8, soles, 8});
    EXPECT_NEAR(walk.Body().Position().y, soles, 1e-4) << "he stands";
    const Vec3 start = walk.Body().Position();
    walk.Go({0, 1}, 1);
    EXPECT_NEAR(walk.Body().Position().z - start.z, 4.3f, 0.05f) << frame;
    EXPECT_NEAR(walk.Body().Position().x, start.x, 1e-3f);

    // The height is seen only once a frame, so long frames can miss the very top; the tolerance of
    // 0.02 leaves room for that.
    float highest = soles;
    walk.Controls().Jump();
    for (int i = int(1 / frame); i > 0; --i) {
      walk.Game.Run();
      highest = std::max(highest, walk.Body().Position().y);
    }
    walk.Controls().JumpRelease();
    EXPECT_NEAR(highest - soles, 1.308f, 0.02f) << frame;
    EXPECT_NEAR(walk.Body().Position().y, soles, 1e-3f);
  }
}

TEST(Walking, WallsStopHimAndStepsLiftHim) {
  Walk walk;
  const int y = walk.Ground + 1;
  for (int x = 6; x <= 10; ++x) {
    walk.Set({x, y, 12}, BlockData(ItemId::Stone, 0));
    walk.Set({x, y + 1, 12}, BlockData(ItemId::Stone, 0));
    walk.Set({x, y, 4}, BlockData(ItemId::Stone, 0));
  }
  walk.Game.Run(3);
  walk.Put({8, float(y), 10});
  walk.Go({0, 1}, 1);
  const float resting = walk.Body().Position().z;
  // Blocks are centred on whole numbers, so the wall at 12 begins at 11.5. His body reaches 0.3
  // from its middle, which leaves him at 11.2.
  EXPECT_NEAR(resting, 12 - 0.5f - 0.3f, 0.02f);
  for (int i = 0; i < 30; ++i) {
    walk.Go({0, 1}, walk.Frame);
    EXPECT_EQ(walk.Body().Position().z, resting) << "he does not tremble";
  }
  const BlockData open = BlockData(ItemId::Wooden_Trapdoor, 0).WithWidth(2).WithAdditional(1);
  walk.Set({3, y, 12}, open.WithOverlay(KitloCore::Direction::South));
  walk.Put({3, float(y), 10});
  walk.Go({0, 1}, 1);
  EXPECT_NEAR(walk.Body().Position().z, resting, 0.02f) << "the panel of an open trapdoor";
  // At yaw 180 he walks towards -z. Half a second takes him about 2.15 blocks, from 6 to 3.85 and
  // so onto the row at 4; the second after it takes him down again.
  walk.Put({8, float(y), 6}, 180);
  walk.Go({0, 1}, 0.5f);
  EXPECT_NEAR(walk.Body().Position().y, y + 1, 1e-3f) << "one block is a step";
  walk.Go({0, 1}, 1);
  EXPECT_NEAR(walk.Body().Position().y, y, 1e-3f);

  walk.Put({8, float(y + 1), 4}, 180);
  walk.Controls().EnableSneaking(true);
  walk.Go({0, 1}, 3);
  EXPECT_NEAR(walk.Body().Position().y, y + 1, 1e-3f) << "who sneaks does not fall";
  // The block ends at 3.5 and his middle may hang out by 0.288, to 3.212. That is just under the
  // 0.3 of his body, so a narrow strip still carries him.
  EXPECT_NEAR(walk.Body().Position().z, 4 - 0.5f - 0.288f, 0.06f);
}

TEST(Walking, WhoSneaksAlongARimStaysOnItWhereItSinksByASlab) {
  Walk walk;
  const int y = walk.Ground + 1;
  for (int x = 4; x <= 14; ++x) {
    walk.Set({x, y, 4}, BlockData(ItemId::Stone, 0));
    // The top lies at y + 2 up to x 7.5 and at y + 1.5 from there on. Sneaking has to allow this
    // half block down while it still holds him back at the sides.
    walk.Set({x, y + 1, 4}, BlockData(x < 8 ? ItemId::Stone : ItemId::Stone_Slab, 0));
  }
  walk.Game.Run(3);
  for (const float side : {-0.5f, 0.5f}) {
    walk.Put({5, float(y + 2), 4}, 90);
    walk.Controls().EnableSneaking(true);
    walk.Go({side, 1}, 4);
    EXPECT_GT(walk.Body().Position().x, 8.6f);
    EXPECT_NEAR(walk.Body().Position().y, float(y) + 1.5f, 0.01f);
  }
}

// Each of these stairs sinks by half a block towards the next one, whose high half is a wall beside him then.
TEST(Walking, WhoSneaksAlongARowOfStairsStaysOnIt) {
  Walk walk;
  const int y = walk.Ground + 2;
  for (int x = 4; x <= 14; ++x) walk.Set({x, y, 4}, BlockData(ItemId::Oak_Wood_Stairs, 0).WithFace(KitloCore::Direction::East));
  walk.Game.Run(3);
  for (const float side : {-0.3f, -0.1f, 0.1f, 0.3f}) {
    // Starts him 0.3 off the middle on the side he pushes to: z 3.7 for a side of -0.1 and 4.3 for
    // 0.3. The guard at the rim therefore works from the first step.
    walk.Put({13, float(y + 1), 4 + std::copysign(0.3f, side)});
    walk.Controls().EnableSneaking(true);
    walk.Go({-1, side}, 3);
    EXPECT_LT(walk.Body().Position().x, 11);
    // The low half of a stair carries him at y + 0.5, whereas a fall would end at y - 1.
    EXPECT_GT(walk.Body().Position().y, float(y) + 0.4f) << side;
  }
}

TEST(Walking, LooseGroundGivesWayBelowHim) {
  Walk walk;
  const Vector3i sand(5, walk.Ground + 4, 8);
  walk.Set(sand, BlockData(ItemId::Sand, 0));
  walk.Go({0, 0}, 0.5f);
  auto at = [&] { return walk.Game.Locator().World()->GetBlock(sand).ItemId(); };
  ASSERT_EQ(at(), ItemId::Sand) << "nobody has stepped on it";
  walk.Put({5, float(sand.y + 1), 8});
  walk.Go({0, 0}, 0.5f);
  EXPECT_EQ(at(), ItemId::Air);
}

TEST(Walking, WhoJumpsOnFieldsTramplesThem) {
  Walk walk;
  const Vector3i soil(5, walk.Ground, 8);
  auto at = [&](Vector3i place) { return walk.Game.Locator().World()->GetBlock(place).ItemId(); };
  walk.Set(soil, BlockData(ItemId::Farmland, 0));
  walk.Set(soil + Vector3i::Up, BlockData(ItemId::Crops, 0));
  walk.Go({0, 0}, 0.5f);
  ASSERT_EQ(at(soil + Vector3i::Up), ItemId::Crops);
  // Two blocks above the field's surface, so he lands on it from a fall and not from a step.
  walk.Put({5, float(soil.y + 3), 8});
  walk.Go({0, 0}, 1.5f);
  EXPECT_EQ(at(soil), ItemId::Dirt);
  EXPECT_EQ(at(soil + Vector3i::Up), ItemId::Air);
}

TEST(Walking, WaterTakesHimGently) {
  Walk walk;
  const int y = walk.Ground + 1;
  for (int x = 3; x < 8; ++x)
    for (int z = 6; z < 11; ++z)
      for (int depth = 1; depth <= 3; ++depth) walk.Set({x, y - depth, z}, BlockData(ItemId::Flowing_Water, 0));
  walk.Put({5, float(y - 2), 8});
  // The key is not released before the second Put, so he also holds it while he drops into the
  // water.
  walk.Controls().Jump();  // he holds the key
  walk.Go({0, 0}, 3);
  ASSERT_TRUE(walk.Body().InLiquid());
  walk.Put({5, float(y + 2), 8});
  float deepest = 0;
  for (int i = 0; i < 90; ++i) {
    const float before = walk.Body().Position().y;
    walk.Game.Run();
    deepest = std::max(deepest, before - walk.Body().Position().y);
  }
  ASSERT_TRUE(walk.Body().InLiquid());
  EXPECT_LT(deepest, 0.3f) << "he is drawn under in one frame";
}

// With both keys held, whether he looks at the water, at the bank or at its ground.
TEST(Walking, WhoSwimsUpAndForwardComesOutAtTheBank) {
  for (const float frame : {1 / 12.0f, 1 / 60.0f}) {
    Walk walk(frame);
    const int bottom = walk.Ground + 1, top = bottom + 5;  // a basin above the ground, six blocks deep
    for (int x = 3; x <= 13; ++x)
      for (int z = 3; z <= 13; ++z)
        for (int y = bottom; y <= top; ++y) {
          const bool isWall = x <= 4 || x >= 12 || z <= 4 || z >= 12;
          walk.Set({x, y, z}, BlockData(isWall ? ItemId::Stone : ItemId::Flowing_Water, 0));
        }
    walk.Game.Run(3);
    for (const float pitch : {-20.0f, 0.0f, 20.0f}) {
      SCOPED_TRACE(std::to_string(pitch) + " degrees, " + std::to_string(frame) + " s a frame");
      walk.Put({8, float(bottom), 8});
      // Has to follow Put, which sets the pitch back to 0.
      walk.Player().PutLook(0, pitch);
      walk.Controls().Jump();
      walk.Go({0, 1}, 4);
      walk.Controls().JumpRelease();
      EXPECT_FALSE(walk.Body().InLiquid());
      // The bank begins at 11.5, so beyond it he stands over the wall and has not merely leapt out
      // of the water.
      EXPECT_GT(walk.Body().Position().z, 11.5f);
    }
  }
}

// What Measure finds: Slide, Climb and Bounce in blocks, Fall in seconds.
struct Course {
  float Slide = 0, Climb = 0, Bounce = 0, Fall = 0;
};

// Measures a body on ice, a ladder, slime, in water and in a fall.
Course Measure(float frame) {
  Walk walk(frame);
  const int y = walk.Ground + 1;
  for (int z = 0; z < 16; ++z)
    for (int x = 0; x < 3; ++x) walk.Set({x, y - 1, z}, BlockData(ItemId::Ice, 0));
  for (int i = 0; i < 8; ++i) {
    walk.Set({8, y + i, 12}, BlockData(ItemId::Stone, 0));
    BlockData ladder(ItemId::Ladder, 0);
    ladder.SetOverlayDirection(KitloCore::Direction::North);  // where its wall is
    walk.Set({8, y + i, 11}, ladder);
  }
  for (int x = 11; x < 14; ++x)
    for (int z = 2; z < 5; ++z) walk.Set({x, y - 1, z}, BlockData(ItemId::Slime, 0));
  walk.Game.Run(3);
  Course course;

  walk.Put({1, float(y), 1});
  walk.Go({0, 1}, 1);
  const float let = walk.Body().Position().z;
  walk.Go({0, 0}, 2);
  course.Slide = walk.Body().Position().z - let;

  walk.Put({8, float(y), 10.5f});
  walk.Go({0, 1}, 1.5f);
  course.Climb = walk.Body().Position().y - float(y);

  walk.Put({12, float(y + 6), 3});
  float highest = 0;
  bool hasLanded = false;
  for (int i = int(3 / frame); i > 0; --i) {
    walk.Game.Run();
    const float height = walk.Body().Position().y - float(y);
    // Heights count only after he has touched the slime, or the six blocks from which he drops
    // would be the highest of all.
    hasLanded |= height < 0.3f;
    if (hasLanded) highest = std::max(highest, height);
  }
  course.Bounce = highest;

  walk.Put({5, float(y + 8), 8});
  // Time is counted in whole frames, so at 1/30 it can be off by 0.033, which the tolerance of
  // 0.04 allows. The tenth of a second that Put lets pass is not counted.
  while (!walk.Body().IsGrounded()) {
    walk.Game.Run();
    course.Fall += frame;
  }
  return course;
}

TEST(Walking, TheCourseIsTheSameAtEveryFrameRate) {
  const Course usual = Measure(1 / 60.0f);
  // These bounds make sure that something happened at all; a body that stayed where it was would
  // be the same at every frame rate.
  EXPECT_GT(usual.Slide, 0.5f);
  EXPECT_GT(usual.Climb, 1.5f);
  EXPECT_GT(usual.Bounce, 2);
  EXPECT_GT(usual.Fall, 0.5f);
  for (float frame : {1 / 30.0f, 1 / 144.0f}) {
    const Course other = Measure(frame);
    EXPECT_NEAR(other.Slide, usual.Slide, 0.05f * usual.Slide) << frame;
    EXPECT_NEAR(other.Climb, usual.Climb, 0.1f) << frame;
    EXPECT_NEAR(other.Bounce, usual.Bounce, 0.1f) << frame;
    EXPECT_NEAR(other.Fall, usual.Fall, 0.04f) << frame;
  }
}

TEST(Walking, HisViewFollowsAPushSmoothly) {
  for (float frame : FRAMES) {
    SCOPED_TRACE(frame);
    Walk walk(frame);
    const Engine::Transform& view = walk.Player().Camera()->MainCamera()->Pose();
    const float before = view.Position().x;
    walk.Body().Propel({1, 0, 0}, 1.5f);
    ASSERT_NEAR(walk.Body().Position().x, before + 1.5f, 0.01f);
    walk.Go({0, 0}, 0.1f);
    // The view closes a fifth of the gap in each sixtieth of a second. After six of them 0.8^6, or
    // 0.262, of it is left, so it has covered about 1.107 of 1.5.
    EXPECT_NEAR(view.Position().x, before + 1.5f * (1 - std::pow(0.8f, 6.0f)), 0.01f);
    walk.Go({0, 0}, 0.5f);
    EXPECT_NEAR(view.Position().x, before + 1.5f, 0.01f);
  }
}

TEST(Walking, HisViewGlidesUpSteps) {
  for (const float frame : {1 / 12.0f, 1 / 30.0f, 1 / 60.0f}) {
    Walk walk(frame);
    const int y = walk.Ground + 1;
    for (int x = 6; x <= 10; ++x) {
      walk.Set({x, y, 11}, BlockData(ItemId::Stone_Slab, 0));
      for (int z = 12; z < 20; ++z) walk.Set({x, y, z}, BlockData(ItemId::Stone, 0));
    }
    walk.Game.Run(3);
    walk.Put({8, float(y), 8});
    const Engine::Transform& view = walk.Player().Camera()->MainCamera()->Pose();
    float most = 0;
    for (int i = int(1.5f / frame); i > 0; --i) {
      const float before = view.Position().y;
      walk.Go({0, 1}, frame);
      // Takes the greatest rise within one frame. The body goes up half a block at the slab and
      // again at the stone, and the view must spread this even over frames of 1/12 s.
      most = std::max(most, view.Position().y - before);
    }
    ASSERT_NEAR(walk.Body().Position().y, y + 1, 0.01f);
    EXPECT_LT(most, 0.4f) << "at once, with " << frame << " s a frame";
  }
}

TEST(Walking, ATurnInStepsTakesAsLongAtEveryFrameRate) {  // fliers turn like that
  const auto turnIn = [](float frame) {
    Walk walk(frame);
    Engine::Quat rotation = Engine::NO_ROTATION;
    for (int i = int(0.2f / frame + 0.5f); i > 0; --i) {
      walk.Game.Run();
      // Puts back the rotation reached so far, so that the turn goes on from there whatever the
      // frame has done to it.
      walk.Body().SetRotation(rotation);
      walk.Body().LookAtTarget(walk.Body().Position() + Vec3(10, 0, 0), 0.075f);
      rotation = walk.Body().Rotation();
    }
    return walk.Body().Yaw();
  };
  const float usual = turnIn(1 / 60.0f);
  // He turns towards yaw 90 and must still be on his way, since a finished turn would look the
  // same at every frame rate.
  EXPECT_GT(usual, 30);
  EXPECT_LT(usual, 80);
  for (float frame : {1 / 30.0f, 1 / 144.0f}) EXPECT_NEAR(turnIn(frame), usual, 3) << frame;
}

// --- Mouse and keys, as the window reports them

struct Hands {
  explicit Hands(Walk& walk) : Body(walk) {}
  // Goes in where the window hands out its events, so that the game treats it like real input.
  void Raise(const Engine::RawEvent& event) { Body.Game.App().Window()->Received.Raise(event); }
  void Key(Engine::Key key, bool on) { Raise({.What = on ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(key)}); }
  void Button(int button, bool on) {
    Raise({.What = on ? Kind::PointerDown : Kind::PointerUp, .Code = uint16_t(button)});
  }
  using Kind = Engine::RawEvent::Kind;

  Walk& Body;
};

TEST(Walking, WhatHisHandsDoIsInTheSameFrame) {
  for (float frame : FRAMES) {
    Walk walk(frame);
    Hands hands(walk);
    ASSERT_TRUE(Engine::Mouse::IsCaptured());
    const Engine::Transform& view = walk.Player().Camera()->MainCamera()->Pose();
    auto turnOf = [&](float pixels) {
      const float before = Engine::ToEuler(view.Rotation()).y;
      hands.Raise({.What = Hands::Kind::PointerMove, .Delta = {pixels, 0}});
      walk.Game.Run();
      // Takes the difference across the turn from 360 to 0 into account.
      return Engine::DeltaAngle(before, Engine::ToEuler(view.Rotation()).y);
    };
    const float sensivity = walk.Game.Locator().GameSettings()->Sensivity();
    // A pixel turns him by a quarter of a degree times the setting: 40 pixels make 10, and -8 make
    // -2.
    EXPECT_NEAR(turnOf(40), 10 * sensivity, 0.01f) << frame;
    EXPECT_NEAR(turnOf(-8), -2 * sensivity, 0.01f) << frame;

    walk.Player().PutLook(0, 0);
    const float z = walk.Body().Position().z;
    hands.Key(Engine::Key::W, true);
    walk.Game.Run();
    // Asks for 3 blocks a second in the very first frame, which is 0.1 at 1/30.
    EXPECT_GT(walk.Body().Position().z, z + 3 * frame) << "a key moves him in its frame";
    EXPECT_NEAR(view.Position().z, walk.Body().Position().z, 0.01f) << "and his eyes with him";
  }
}

TEST(Walking, WhoseInputEndsLetsGoOfEverything) {
  for (bool isScreen : {true, false}) {
    SCOPED_TRACE(isScreen ? "a screen opens" : "another window is in front");
    Walk walk;
    Hands hands(walk);
    walk.Player().TakeItemInHand(ItemSet::GetItemClone(ItemId::Stone, 0, 5));
    // He looks down at the ground with stone in his hand, so a press can dig and a short one could
    // build.
    walk.Player().PutLook(0, 60);
    hands.Key(Engine::Key::W, true);
    hands.Key(Engine::Key::LeftCtrl, true);
    walk.Game.Run(10);
    ASSERT_TRUE(walk.Body().IsRunning());
    hands.Button(0, true);  // he digs
    walk.Game.Run(3);
    if (isScreen)
      hands.Key(Engine::Key::E, true);
    else
      hands.Raise({.What = Hands::Kind::FocusLost});
    walk.Game.Run(2);
    EXPECT_FALSE(Engine::Mouse::IsCaptured());
    EXPECT_FALSE(walk.Body().IsRunning());
    const Vec3 place = walk.Body().Position();
    // The release arrives when his input has already ended. It must not pass for a tap, which
    // would set a stone on the ground before him; the loop below looks for one.
    hands.Button(0, false);
    walk.Game.Run(30);
    EXPECT_LT(Engine::Length(walk.Body().Position() - place), 0.3f) << "he walks on";
    for (int z = 8; z < 20; ++z)
      EXPECT_EQ(walk.Game.Locator().World()->GetBlock({8, walk.Ground + 1, z}).ItemId(), ItemId::Air) << "he has built";
  }
}

}  // namespace
}  // namespace Qel::Quarvo
