// Where the player's head looks, what sways with his steps, and bodies that are driven from elsewhere.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "engine/anim/Animator.h"
#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/gfx/BodyRenderer.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Mesh.h"
#include "engine/gfx/MeshRenderer.h"
#include "engine/platform/Screen.h"
#include "engine/scene/SceneObject.h"
#include "entities/EntityDummyBehaviour.h"
#include "entities/LivingCreature.h"
#include "entities/ai/ICreatureController.h"
#include "entities/vehicles/Boat.h"
#include "entities/views/AnimProp.h"
#include "entities/views/AnimatorUser.h"
#include "entities/views/EntityGo.h"
#include "input/body/HeadController.h"
#include "input/body/PlayerGo.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "input/hands/HandsController.h"
#include "player/stats/IPlayerStats.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "world/VoxelPtr.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

// The lowest free cell above the ground. Cells have their middle at whole numbers, so the ground's
// top is at SOLES - 0.5.
constexpr int SOLES = TestPlay::GROUND + 1;

TEST(LookTest, AHeadTurnsAsFarAsANeckCan) {
  struct Case {
    const char* Name;
    Vec3 Camera;  // degrees: pitch, yaw
    bool IsInverse;
    Vec3 Head;
  };
  // Angles count from the body. A yaw of 300 is -60 and within reach; 120 is too far and stops at
  // 70. When the camera faces him, 170 turns by 180 to 350, which is -10, and the pitch changes
  // its sign.
  constexpr Case CASES[] = {
      {"ahead", {0, 0, 0}, false, {0, 0, 0}},
      {"down to the right", {30, 40, 0}, false, {30, 40, 0}},
      {"over the shoulder", {0, 300, 0}, false, {0, -60, 0}},
      {"behind", {0, 120, 0}, false, {0, 70, 0}},
      {"the camera faces him", {20, 170, 0}, true, {-20, -10, 0}},
  };
  TestPlay play;
  const Engine::ObjectRef body = Engine::SceneObject::Create("Body"), camera = Engine::SceneObject::Create("Camera");
  body->Pose.SetPosition({5, 5, 5});
  body->Pose.SetEuler({0, 90, 0});
  const Engine::ObjectRef neck = Engine::SceneObject::Create("Neck", body);
  const auto head = neck->Add<HeadController>(body);
  head->SetCamera(camera);
  for (const Case& c : CASES) {
    SCOPED_TRACE(c.Name);
    // The body itself is turned by 90, so the same is added here; a head that took the camera's
    // angles for its own would fail.
    camera->Pose.SetEuler(c.Camera + Vec3(0, 90, 0));
    head->SetInverseMode(c.IsInverse);
    head->Turn();
    EXPECT_LT(Engine::AngleBetween(neck->Pose.LocalRotation(), Engine::FromEuler(c.Head)), 0.1f);
  }
  // Without a camera the head looks at the position it was given. The body faces east, so North is
  // 90 degrees to its left and the neck stops at 70.
  head->SetCamera({});
  head->SetPosition({5, 5, 15});  // North, which is on its left
  head->Turn();
  EXPECT_NEAR(Engine::DeltaAngle(0, neck->Pose.LocalEuler().y), -70, 0.1f);
  EXPECT_EQ(head->LookAtPosition(), Vec3(5, 5, 15));
}

TEST(LookTest, OthersHearOfALookThatHasChanged) {
  struct Listener {
    int Count = 0;
    void Hear(Vec3) { ++Count; }
  } listener;
  TestPlay play;
  const Engine::ObjectRef body = Engine::SceneObject::Create("Body");
  const auto head = Engine::SceneObject::Create("Neck", body)->Add<HeadController>(body);
  head->SetProxy(IHeadController::Proxy::Bind<&Listener::Hear>(&listener));
  // Of five turns two are told: the first, and the step to 0.5. At ten blocks' distance a few
  // hundredths to the side are too little, and the last turn changes nothing.
  for (float x : {0.0f, 0.05f, 0.09f, 0.5f, 0.5f}) {
    head->SetPosition({x, 0, 10});
    head->Turn();
  }
  EXPECT_EQ(listener.Count, 2);
  // Setting the same proxy again makes the head forget what it has told, so the next turn is
  // reported though the look is the same.
  head->SetProxy(IHeadController::Proxy::Bind<&Listener::Hear>(&listener));
  head->Turn();
  EXPECT_EQ(listener.Count, 3) << "new listeners do not know it yet";
}

TEST(LookTest, HeLooksTheSameWayWhoeverSeesHim) {
  TestPlay play;
  play.Stand({8, SOLES, 8});
  CameraController& camera = *play.Player().Camera();
  const auto head = play.Player().PlayerMob()->PlayerGo()->HeadController;
  ASSERT_TRUE(head);
  for (CamType type : {CamType::FPC, CamType::TPC, CamType::SC}) {
    SCOPED_TRACE(int(type));
    play.Services().GameSettings()->SetCamType(int(type));
    play.Tick(2);
    ASSERT_EQ(camera.CamType(), type);
    EXPECT_EQ(head->InverseMode(), type == CamType::SC);
    // LookAtPosition is a point, so it is the way from the head to it that compares with the
    // camera's direction. A dot product of 0.999 allows about 2.6 degrees.
    const Vec3 look = Engine::Normalize(head->LookAtPosition() - head->Pose().Position());
    EXPECT_GT(Engine::Dot(look, camera.LookDirection()), 0.999f);
  }
}

// On an old computer the picture that shows it comes a tenth of a second later.
TEST(LookTest, AClickMeansWhatTheMouseHasJustTurnedTo) {
  for (const CamType view : {CamType::FPC, CamType::TPC}) {
    SCOPED_TRACE(int(view));
    TestPlay play({.Pictures = 10});
    play.EndTasks();
    play.Services().GameSettings()->SetCamType(int(view));
    play.Stand(TestPlay::START);
    play.Give(ItemId::Stone, 7);
    CameraController& camera = *play.Player().Camera();
    const Engine::PixelSize screen = Engine::Screen::Size();
    for (const int x : {3, -3, 2, -2, 1, -1, 0}) {  // a row, from its ends to its middle
      const Vector3i place = TestPlay::START + Vector3i(x, 0, 3);
      const Vec3 ahead = camera.Pose().Forward(),
                 back = play.Player().Head()->Pose.Position() - play.Player().CameraStart();
      // From behind, the camera swings around him as it turns, so a direction taken from where it
      // is now would miss. `away` is how far along its line it draws level with his head; the
      // point there serves as the pivot from which the angles are taken.
      const float away = std::hypot(back.x, back.z) / std::hypot(ahead.x, ahead.z);
      const Vec3 way = Vec3(place.x, float(place.y) - 0.5f, place.z) - (play.Player().CameraStart() + ahead * away);
      const Vec3 wanted = Engine::ToEuler(Engine::LookRotation(way));
      // The pitch grows downwards while Turn's second number counts upwards, hence the swapped
      // arguments: from 10 to 30 degrees it is -20.
      camera.Turn({Engine::DeltaAngle(camera.GetLook(), wanted.y), Engine::DeltaAngle(wanted.x, camera.Pitch())});
      // No tick runs between the turn and the click, so the block lands in its place only if
      // UseBlock works with the new angles and not with those of the last picture.
      play.Player().UseBlock(Engine::Vec2(screen.Width, screen.Height) * 0.5f);
      EXPECT_EQ(play.Id(place), ItemId::Stone) << x;
      play.Tick(10);
    }
  }
}

TEST(LookTest, WithSplitControlsAFingerTurnsAsFastAsElseAndFartherDown) {
  TestPlay play;
  CameraController& camera = *play.Player().Camera();
  std::vector<float> first, last;
  for (const bool isSplit : {false, true}) {
    play.Services().GameSettings()->SetSplitControls(isSplit);
    // The first round ends at its limit, so the second has to begin level again.
    camera.SetPitch(0);
    camera.Look({0, -3});
    first.push_back(camera.Pitch());
    for (int i = 0; i < 200; ++i) camera.Look({0, -3});
    last.push_back(camera.Pitch());
  }
  EXPECT_GT(first[0], 0);
  EXPECT_EQ(first[1], first[0]);
  EXPECT_EQ(last, (std::vector<float>{80, 89}));
}

// How far from his eyes the line to the crosshair passes.
float MissesEyes(TestPlay& play) {
  const Vec3 way = play.Player().Head()->Pose.Position() - play.Player().CameraStart();
  // Forward has length 1, so the cross product is as long as `way` times the sine of the angle
  // between them, which is the distance from the eyes to the line. Eyes 3 blocks ahead and 0.3
  // aside give 0.3.
  return Engine::Length(Engine::Cross(way, play.Player().Camera()->Pose().Forward()));
}

TEST(LookTest, FromBehindHeDoesNotCoverWhatHeAimsAt) {
  constexpr float HEAD = 0.27f;  // blocks from his eyes to the top of his head
  for (const int height : {0, 2, 3, 4}) {
    SCOPED_TRACE(height ? "in a room " + std::to_string(height) + " blocks high" : "outdoors");
    TestPlay play;
    if (height) {
      // A block of stone, then hollowed out: the walls are one block thick, the ceiling is at
      // SOLES + height, and `height` cells are free between it and the ground.
      play.Fill({5, SOLES, 5}, {11, SOLES + height, 11}, BlockData(ItemId::Stone, 0));
      play.Fill({6, SOLES, 6}, {10, SOLES + height - 1, 10}, BlockData());
    }
    play.Services().GameSettings()->SetCamType(int(CamType::TPC));
    play.Stand({8, SOLES, 8});
    // He aims at eight columns around him, three blocks off in x, in z or in both; in a room they
    // belong to its walls. y runs from the ground to three cells above it.
    for (int x = 5; x <= 11; x += 3)
      for (int z = 5; z <= 11; z += 3)
        for (int y = SOLES - 1; y <= SOLES + 2; ++y) {
          if (x == 8 && z == 8) continue;
          SCOPED_TRACE(std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z));
          play.Aim({x, y, z});
          play.Tick(10);
          EXPECT_EQ(play.Player().Camera()->CamType(), CamType::TPC);
          const EntityGo& view = *play.Player().PlayerMob()->View();
          const bool isFaint = view.EntityRenderers.front().Body()->Opacity() < 0.4f;
          // His body may be in the way only while it is faint, with an opacity below 0.4. Outdoors
          // the next check rules that out, so there the line has to pass him.
          EXPECT_TRUE(isFaint || MissesEyes(play) > HEAD);
          EXPECT_FALSE(isFaint && !height);
        }
  }
}

TEST(LookTest, WhatHePassesDoesNotMakeTheViewFromBehindFlicker) {
  constexpr int WALL = 12;
  struct Case {
    const char* Name;
    std::function<void(TestPlay&)> Build;
    Engine::Vec2 Way;
    bool Jumps;
  };
  const BlockData stone(ItemId::Stone, 0);
  const auto buildHouse = [&](TestPlay& play) {
    // Inside, three cells are free below the roof; the doorway is one wide and two high and lies
    // straight North of him, at x 8.
    play.Fill({2, SOLES, WALL}, {14, SOLES + 3, 30}, stone);
    play.Fill({3, SOLES, WALL + 1}, {13, SOLES + 2, 29}, BlockData());
    play.Fill({8, SOLES, WALL}, {8, SOLES + 1, WALL}, BlockData());
  };
  const Case cases[] = {
      {"a row of pillars",
       [&](TestPlay& play) {
         for (int x = 10; x <= 24; x += 3) play.Fill({x, SOLES, 7}, {x, SOLES + 3, 7}, stone);
       },
       {1, 0},
       false},
      {"a doorway", buildHouse, {0, 1}, false},
      {"an open door",
       [&](TestPlay& play) {
         buildHouse(play);
         play.Give(ItemId::Wooden_door);
         // The first tap meets the ground in the doorway and puts the door there; the second,
         // higher up, meets the door and opens it.
         for (const float up : {-0.5f, 1.0f}) play.Tap(Vec3(8, float(SOLES) + up, WALL));
       },
       {0, 1},
       false},
      {"a low ceiling, in jumps",
       [&](TestPlay& play) {
         play.Fill({2, SOLES + 3, 2}, {14, SOLES + 3, 14}, stone);
       },
       {0, 0},
       true},
  };
  for (const Case& c : cases)
    for (const int pictures : {60, 12}) {
      SCOPED_TRACE(std::string(c.Name) + " at " + std::to_string(pictures));
      TestPlay play({.Pictures = pictures});
      play.EndTasks();
      play.Stand({8, SOLES, 8});
      c.Build(play);
      play.Services().GameSettings()->SetCamType(int(CamType::TPC));
      play.Player().Camera()->SetPitch(15);
      // The switch to the view from behind has to be over before changes are counted.
      play.Tick(2);
      IControllable& controls = *play.Player().Controls();
      int changes = 0;
      const auto listener = play.Player().Camera()->CamTypeChanged.Subscribe([&](int) { ++changes; });
      // Each round is one picture, so that a change for a single picture is noticed, too. It takes
      // three seconds at either rate: 180 pictures or 36.
      for (int i = 0; i < 3 * pictures; ++i) {
        if (c.Jumps && !controls.InJumpState()) {
          controls.JumpRelease();
          controls.Jump();
        }
        if (c.Way != Engine::Vec2(0)) controls.Move(c.Way);
        play.Game().Run();
        // Without this a camera that slides into his head would pass, since its type need not
        // change there.
        const float away = Engine::Length(play.Player().CameraStart() - play.Player().Head()->Pose.Position());
        EXPECT_GT(away, 0.5f) << "inside his head";
      }
      EXPECT_EQ(changes, 0);
    }
}

TEST(LookTest, WhereTheViewFromBehindShowsNothingHeLooksWithHisOwnEyes) {
  const BlockData stone(ItemId::Stone, 0);
  TestPlay play;
  CameraController& camera = *play.Player().Camera();
  play.Services().GameSettings()->SetCamType(int(CamType::TPC));
  play.Stand({8, SOLES, 8});
  ASSERT_EQ(camera.CamType(), CamType::TPC);
  const std::pair<Vector3i, Vector3i> places[] = {{{4, SOLES, 7}, {12, SOLES + 3, 7}},      // a wall at his back
                                                  {{8, SOLES + 1, 8}, {8, SOLES + 1, 8}}};  // sand on his head
  for (const auto& [from, to] : places) {
    play.Fill(from, to, stone);
    // Twenty ticks each way: the view may take a while to change, but it must come back once there
    // is room.
    play.Tick(20);
    EXPECT_EQ(camera.CamType(), CamType::FPC);
    play.Fill(from, to, BlockData());
    play.Tick(20);
    EXPECT_EQ(camera.CamType(), CamType::TPC);
  }
  play.Fill({4, SOLES, 7}, {12, SOLES + 3, 7}, stone);
  // No tick is run after either Stand, so neither change may wait for one: not the one to his own
  // eyes, nor the one back when he is far from the wall.
  play.Stand({8, SOLES, 8});
  EXPECT_EQ(camera.CamType(), CamType::FPC) << "after a journey at once";
  play.Stand({8, SOLES, 20});
  EXPECT_EQ(camera.CamType(), CamType::TPC);
}

TEST(LookTest, OthersSeeTheArmOfWhoeverOpensAChest) {
  TestPlay play;
  play.Stand({8, SOLES, 8});
  play.Set({8, SOLES, 11}, ItemId::Chest);
  int here = 0, elsewhere = 0;
  // One click, two signals: the first must stay silent as the chest's panel opens, the second must
  // still be raised once, for the others.
  const auto own = play.Player().AnimationChanged.Subscribe([&](KitloCore::AnimantionType, bool) { ++here; });
  const auto sent = play.Player().BlockPut.Subscribe([&] { ++elsewhere; });
  play.Tap(Vector3i(8, SOLES, 11));
  ASSERT_TRUE(play.HasShown(PanelType::ChestPanel));
  EXPECT_EQ(here, 0) << "the screen covers it";
  EXPECT_EQ(elsewhere, 1);
}

TEST(LookTest, TheArmBeforeHisEyesBlinksRedWithHisBody) {
  TestPlay play;
  play.Stand(TestPlay::START);
  const auto arms = play.Player().Camera()->Object().Child("Hands")->Find<Engine::BodyRenderer>(true);
  constexpr Engine::Color RED{1, 0, 0, 1}, WHITE{1, 1, 1, 1};
  const auto look = [&] { return std::pair(arms->Piece().Color(), arms->Piece("Sleeves").Color()); };
  EXPECT_EQ(look(), std::pair(WHITE, WHITE));
  // The second blow shows that the first leaves nothing behind that keeps the arm from blinking
  // again.
  for (int blow = 0; blow < 2; ++blow) {
    play.Player().PlayerStats()->SetHealth(play.Player().PlayerStats()->Health() - 1);
    play.Tick(2);
    EXPECT_EQ(look(), std::pair(RED, RED));
    play.Tick(12);
    EXPECT_EQ(look(), std::pair(WHITE, WHITE));
  }
}

TEST(LookTest, NothingSwaysWithoutBobbing) {
  TestPlay play;
  play.Stand({8, SOLES, 8});
  const Engine::Transform& eyes = play.Player().Camera()->Pose();
  struct Sway {
    float Head = 0, Hand = 0;  // blocks from side to side
  };
  auto walk = [&](float direction) {
    float least[2] = {1e9f, 1e9f}, most[2] = {-1e9f, -1e9f};
    for (int i = 0; i < 40; ++i) {
      play.Player().Controls()->Move({0, direction});
      play.Tick();
      // He walks along z, so his head sways along the world's x. The hand is measured in the frame
      // of his eyes; otherwise the sway of the head would count for it, too.
      const float sides[2] = {eyes.Position().x,
                              eyes.InverseTransformPoint(play.Player().HandsController()->FpHand().HandItemPos()).x};
      if (i < 10) continue;  // bobbing sets in slowly
      for (int j = 0; j < 2; ++j) least[j] = std::min(least[j], sides[j]), most[j] = std::max(most[j], sides[j]);
    }
    return Sway{most[0] - least[0], most[1] - least[1]};
  };
  play.Services().GameSettings()->SetBobbing(true);
  const Sway on = walk(1);
  EXPECT_GT(on.Head, 0.04f);
  EXPECT_GT(on.Hand, 0.04f);
  play.Services().GameSettings()->SetBobbing(false);
  const Sway off = walk(-1);
  EXPECT_LT(off.Head, 0.001f);
  EXPECT_LT(off.Hand, 0.004f) << "it only breathes";
}

TEST(LookTest, AShieldInHisHandHangsAtHisSideAndStandsBeforeHimWhenHeRaisesIt) {
  TestPlay play;
  play.Stand({8, SOLES, 8});
  play.Give(ItemId::Shield);
  const auto body = play.Player().PlayerMob()->PlayerGo()->Object().Find<Engine::BodyRenderer>(true);
  // Looked up once, before the cases: the shield has to stay the same object while it is raised
  // and lowered.
  const Engine::ObjectRef shield = body->Object().Child("HandHolderR/HeldItem");
  ASSERT_TRUE(shield);
  struct Case {
    const char* Name;
    bool IsSneaking;
    Vec3 Face;  // where its front looks, as he stands
  };
  // Directions are in his own axes: x is to his right and z ahead. The last case is the first
  // again, so a shield that stays raised is found.
  constexpr Case CASES[] = {{"hanging", false, {1, 0, 0}}, {"raised", true, {0, 0, 1}}, {"again", false, {1, 0, 0}}};
  for (const Case& c : CASES) {
    play.Player().EnableSneaking(c.IsSneaking);
    play.Tick();
    // Letting go of a button must not lower a shield that sneaking holds up.
    play.Player().StopShooting();  // as whenever a button is let go
    play.Tick(10);
    const Engine::Quat turn = shield->Pose.Rotation();
    EXPECT_GT((turn * Engine::UP).y, 0.97f) << c.Name;
    EXPECT_GT(Engine::Dot(turn * Engine::NORTH, play.Player().TrRotation() * c.Face), 0.97f) << c.Name;
  }
}

TEST(LookTest, TheFishingLineBeginsAtTheEndOfTheRodThatIsSeen) {
  TestPlay play;
  play.Give(ItemId::Fishing_Rod);
  play.Tick(2);
  const auto eyes = play.Player().Camera()->MainCamera();
  const Engine::ObjectRef hands = eyes->Object().Child("Hands");
  const auto rod = hands->Find<Engine::MeshRenderer>(true);
  ASSERT_TRUE(rod && rod->Mesh());
  // The hands have a camera of their own, so the line's beginning can't be compared with the rod
  // in the world. The main camera takes it to the screen, there it becomes a share of the lens's
  // picture, and the lens takes it back at the same depth into the frame of the rod.
  const Vec3 seen = eyes->WorldToScreen(play.Player().HandsController()->FpHand().FishingRodPos());
  const auto lens = hands->Find<Engine::Camera>();  // draws the hands into the same picture
  const Engine::Vec2 point = (Engine::Vec2(seen) - lens->PixelRect().Min()) / lens->PixelRect().Size();
  const Vec3 tip = rod->Pose().InverseTransformPoint(lens->ViewportToWorld({point, seen.z}));
  const Engine::Bounds bounds = rod->Mesh()->LocalBounds();
  // The end of the rod is the top of its mesh. The next check keeps the point near the mesh in x
  // and z, too: a squared distance of 0.001 is about 0.03.
  EXPECT_NEAR(tip.y, bounds.Max.y, 0.02f);
  EXPECT_LT(bounds.SquaredDistance(tip), 0.001f);
}

TEST(LookTest, ABodyThatOnlyItsViewMovesStepsAsFastAsItGoes) {
  constexpr float WALKING = 4.3f;  // blocks a second
  TestPlay play;
  PlayerGo& view = *play.Player().PlayerMob()->PlayerGo();
  view.PlayWalkState();
  // The first call gives the view a position to measure from; each later one compares with the
  // call before it.
  view.CheckMoveAnimSpeed();
  // Moved in the time of one picture, this is twice walking speed along z. The block upwards must
  // not count, or the steps would be much too fast.
  view.Pose().SetPosition(view.Position() + Vec3(0, 1, 2 * WALKING * Engine::Time::Delta()));
  view.CheckMoveAnimSpeed();
  EXPECT_EQ(view.MoveState(), MoveAnimState::Walk);
  EXPECT_NEAR(view.Animator()->GetFloat(Engine::Param("MoveMultiplier")), 2, 0.01f);
  view.Pose().SetPosition(view.Position() - Vec3(0, 0, WALKING * Engine::Time::Delta()));
  view.CheckMoveAnimSpeed();
  EXPECT_NEAR(view.Animator()->GetFloat(Engine::Param("MoveMultiplier")), -1, 0.01f) << "his steps go backwards, too";
  view.Pose().SetPosition(view.Position() - Vec3(WALKING * Engine::Time::Delta(), 0, 0));
  view.CheckMoveAnimSpeed();
  EXPECT_EQ(view.Animator()->State().Name, "WalkLeft");
}

// One round of a clip is two steps, and each takes the body as far as a leg swings.
TEST(LookTest, FeetDoNotSlide) {
  TestPlay play;
  play.Stand({8, SOLES, 0});
  PlayerMob& body = *play.Player().PlayerMob();
  auto* child = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::TraderBaby, {10, SOLES, 6}));
  ASSERT_TRUE(child);
  struct Case {
    const char* Clip;
    LivingCreature& Who;
    float Leg, Swing;  // sixteenths of a block, degrees
    std::function<void()> Go;
  };
  const auto send = [&] { child->Move({0, 1}, false); };
  const auto walk = [&] { play.Player().Controls()->Move({0, 1}); };
  const Case CASES[] = {{"Move", *child, 3.4f, 48, send},
                        {"Walk", body, 11, 34, walk},
                        {"Run", body, 11, 48, [&] { play.Player().EnableRun(true), walk(); }},
                        {"Sneak", body, 11, 22, [&] { play.Player().EnableSneaking(true), walk(); }}};
  for (const Case& test : CASES) {
    const auto go = [&](int ticks) {
      const Vec3 from = test.Who.Position();
      for (int i = 0; i < ticks; ++i) test.Go(), play.Tick();
      return Engine::Length(test.Who.Position() - from) / (float(ticks) * IVantorEvents::TickInterval);
    };
    // The first ten ticks get him up to speed and are not measured.
    go(10);
    const float speed = go(10);
    test.Go();  // a creature that nobody sends on stands
    const Engine::StateInfo steps = test.Who.View()->Animator()->State();
    EXPECT_EQ(steps.Name, test.Clip);
    // A leg swings as far forwards as backwards, so a step is twice its length times the sine. For
    // walking, 2 * 11 / 16 * sin 34 degrees is about 0.77 blocks, and one round of the clip should
    // take him about 1.54.
    const float step = 2 * test.Leg / 16 * std::sin(test.Swing * Engine::DEGREES_TO_RADIANS);
    EXPECT_NEAR(speed * steps.Length, 2 * step, 0.1f * step) << test.Clip;
  }
}

TEST(LookTest, HisLegsFitTheSeat) {
  struct Case {
    EntityId Seat;
    MoveAnimState Pose;
  };
  for (const Case& test : {Case{EntityId::Horse, MoveAnimState::Ride},
                           {EntityId::Pig, MoveAnimState::Ride},
                           {EntityId::Elephant, MoveAnimState::RideBroad},
                           {EntityId::Cart, MoveAnimState::Sit}}) {
    TestPlay play;
    PlayerMob& body = *play.Player().PlayerMob();
    Entity* seat = play.Spawn(test.Seat, TestPlay::START + Vector3i(2, 0, 2));
    const auto* creature = dynamic_cast<LivingCreature*>(seat);
    // With an animal it is the controller that carries him; a cart is itself the vehicle.
    auto* vehicle = creature ? dynamic_cast<IVehicle*>(creature->Controller()) : dynamic_cast<IVehicle*>(seat);
    ASSERT_TRUE(vehicle);
    vehicle->AddCreature(body);
    play.Tick();
    EXPECT_EQ(body.PlayerGo()->MoveState(), test.Pose) << KitloCore::ToString(test.Seat);
  }
}

TEST(LookTest, OarsDipIntoTheWaterAndNeverStandUpright) {
  constexpr float BLADE = 15 / 16.0f;  // blocks from the rowlock
  TestPlay play;
  // Water takes the place of the ground's top layer, and the boat is spawned in the cell right
  // above it.
  play.Fill({0, TestPlay::GROUND, 0}, {15, TestPlay::GROUND, 15}, BlockData(ItemId::Flowing_Water, 0).WithHeight(15));
  auto* boat = dynamic_cast<Boat*>(play.Spawn(EntityId::Boat, {8, SOLES, 2}));
  ASSERT_TRUE(boat);
  boat->AddCreature(*play.Player().PlayerMob());
  const Engine::SceneObject& hull = boat->View()->EntityRenderers.front().Body()->Object();
  for (const char* name : {"PaddleL", "PaddleR"}) {
    const Engine::ObjectRef oar = hull.Child(name);
    ASSERT_TRUE(oar);
    float lowest = 1, highest = -1;  // of the blade, blocks above the rowlock
    for (int i = 0; i < 40; ++i) {
      play.Player().Controls()->Move({0, 1});
      play.Tick();
      // The oar's North points away from its blade, hence the minus: with North 30 degrees below
      // level the blade is 15/16 * 0.5, about 0.47 blocks, above the rowlock.
      const float height = -BLADE * (oar->Pose.Rotation() * Engine::NORTH).y;
      // The first six ticks, in which the rowing begins, are left out.
      if (i > 5) lowest = std::min(lowest, height), highest = std::max(highest, height);
    }
    EXPECT_LT(lowest, -0.2f) << name;
    EXPECT_LT(highest, 0.2f) << name;
  }
}

TEST(LookTest, AReplicaGoesWhereItWasLastHeardOf) {
  TestPlay play;
  auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, {12, SOLES, 12}));
  ASSERT_TRUE(cow);
  const Vec3 start = cow->Position();
  // Making the replica marks the cow as a dummy; from then on DummyUpdate takes it towards
  // NetTrPosition.
  EntityDummyBehaviour replica(*cow);
  EXPECT_TRUE(cow->IsDummy);
  // Returns whether the cow is away from its start, not whether it has moved in this call.
  auto hear = [&](float away) {
    cow->NetTrPosition = start + Vec3(away, 0, 0);
    replica.DummyUpdate();
    return cow->Position() != start;
  };
  // 0.3 blocks are too little to set out for, 0.4 are enough. By the later call with 0.3 it has
  // left its start and is near enough to stop.
  EXPECT_FALSE(hear(0.3f));
  const auto isWalking = [&] { return cow->AnimatorUser().Get()->GetFloat(AnimProp().WalkId) > 0; };
  EXPECT_TRUE(hear(0.4f)) << "it walks";
  EXPECT_TRUE(isWalking());
  hear(0.3f);
  EXPECT_FALSE(isWalking()) << "it has arrived";
  cow->SetCurHealth(0);
  hear(2);
  EXPECT_EQ(cow->Position(), start + Vec3(2, 0, 0)) << "the dead are there at once";

  play.Set({12, SOLES, 12}, BlockData(ItemId::Flowing_Water, 0).WithHeight(15));
  EXPECT_EQ(EntityDummyBehaviour::LitCell(*cow).WorldPos(), Vector3i(12, SOLES + 1, 12))
      << "light falls on it from above the water";
}

TEST(LookTest, AHostTellsWhereCreaturesGo) {
  TestPlay play;
  auto* cow = dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, {12, SOLES, 12}));
  ASSERT_TRUE(cow);
  int told = 0;
  const auto moves =
      play.Services().EntityLifeCycleSystem()->CreatureMoveSent.Subscribe([&](LivingCreature&, Vec3, bool) { ++told; });
  const Vec3 there = cow->Position() + Vec3(3, 0, 0);
  // The order is the same in all three calls. Before the flag is set nobody is told; after it the
  // first call is told, and the second, which says nothing new, is not.
  cow->MoveOnTarget(there, true, false, 1);
  EXPECT_EQ(told, 0) << "nobody is there to hear it";
  play.Services().GameData()->IsPeer2PeerServer = true;
  cow->MoveOnTarget(there, true, false, 1);
  cow->MoveOnTarget(there, true, false, 1);
  EXPECT_EQ(told, 1);
  play.Services().GameData()->IsPeer2PeerServer = false;
}

}  // namespace
}  // namespace Qel::Quarvo
