/*
 * Checks how an animator picks states from a graph and how their clips move bones, scene nodes and
 * pieces. `GRAPH` and `MakeShape()` supply the rules and a small body, `Body` puts both on a scene
 * object, and the fixture provides the material and a camera. Tests set parameters, run frames at
 * 30 a second and read the state, the bones or the colours. The last two tests parse graphs alone
 * and need no scene.
 */
#include "engine/anim/Animator.h"

#include <gtest/gtest.h>

#include <stdexcept>

#include "engine/assets/Resources.h"
#include "engine/gfx/Camera.h"
#include "engine/gfx/Material.h"
#include "engine/scene/SceneObject.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

// The order of the states is their rank: in each layer the first whose condition holds wins. So
// Death stands above Attack, Hurry above Move, whose condition it narrows, and Idle and None,
// which have no condition, come last. `layer` starts a second list that is played along with the
// first. Fear begins exactly at its limit of 0.5, so Run does not hold until it is raised.
constexpr const char* GRAPH = R"(
bool IsDead
bool IsRunning
bool FastRun
bool Haste
trigger Attack
float MoveMultiplier 1
float Fear 0.5
float Charge
state Death once when IsDead
state Attack once on Attack
state Run when FastRun & !IsRunning
state Run when Fear>0.5
state Hurry pace=MoveMultiplier speed=2 when IsRunning & Haste
state Move pace=MoveMultiplier speed=2 when IsRunning
state Idle
layer
state Aim time=Charge when Charge!=0
state None
clip Attack 0.6
  Arm pitch 0:0 0.5:90 1:0
clip Death 1
  Trunk roll 0:0 1:90
clip Move 1 loop
  Trunk y 0:0 0.5:16 1:0
clip Hurry 0.5 loop
clip Idle 2 loop
clip Aim 1
  Arm yaw 0:0 1:80
)";

// A trunk with an arm, each of one triangle, and a hidden third piece with a texture of its own.
BodyShapePtr MakeShape() {
  auto shape = std::make_shared<BodyShape>();
  // The arm drives the scene node called "Hand", which `Body` creates under that name.
  shape->Bones = {{.Name = "Trunk", .Node = {}}, {.Name = "Arm", .Node = "Hand", .Parent = 0, .Position = {1, 0, 0}}};
  shape->Pieces = {{"Body"}, {"Wool"}, {"Helmet", false, 1}};
  for (uint8_t piece : {0, 2}) {
    BodyShape::Surface& surface = shape->Surfaces.emplace_back();
    surface.Material = "Models/Test";
    // Pieces 0 and 2 give bones 0 and 1, the trunk and the arm. Piece 1, "Wool", has no surface.
    for (Vec3 at : {Vec3(0), Vec3(0, 1, 0), Vec3(1, 1, 0)})
      surface.Vertices.push_back({.Position = at, .Bone = uint8_t(piece / 2), .Piece = piece});
    surface.Indices = {0, 1, 2};
  }
  shape->Box = {Vec3(-2), Vec3(2)};
  // Returns what was written and read back, so whatever the stored form lost would be missing in
  // all tests with a body.
  return BodyShape::Read(shape->Write());
}

struct Body {
  explicit Body(Vec3 at = Vec3(0)) : View(SceneObject::Create("Body")) {
    View->Pose.SetPosition(at);
    Hand = SceneObject::Create("Hand", View);
    Look = View->Add<BodyRenderer>();
    Look->SetShape(MakeShape());
    Moves = View->Add<Animator>();
    Moves->SetGraph(AnimatorGraph::Parse(GRAPH));
  }
  ObjectRef View, Hand;
  Ref<BodyRenderer> Look;
  Ref<Animator> Moves;
};

class AnimatorTest : public Testing::Offscreen {
 protected:
  AnimatorTest() {
    // Provided before any body exists, under the name that the surfaces of the shape refer to.
    Resources::Provide<Material>("Models/Test", Material::Create("Figure"));
    const ObjectRef eye = SceneObject::Create("Eye");
    eye->Pose.SetPosition({0, 0, -10});
    eye->Add<Camera>();
  }
};

TEST_F(AnimatorTest, TheFirstStateWhoseConditionHoldsIsPlayed) {
  struct Case {
    const char* Name;
    std::vector<const char*> Set;
    const char* State;
  };
  // "both" is no Run, as that asks for !IsRunning. SetBool(true) also lifts Fear above 0.5 and
  // fires the trigger, and an unknown name changes nothing.
  const Case CASES[] = {{"nothing", {}, "Idle"},
                        {"walking", {"IsRunning"}, "Move"},
                        {"running", {"FastRun"}, "Run"},
                        {"both", {"FastRun", "IsRunning"}, "Move"},
                        {"above a limit", {"Fear", "IsRunning"}, "Run"},
                        {"a blow while walking", {"IsRunning", "Attack"}, "Attack"},
                        {"dead in the middle of a blow", {"Attack", "IsDead"}, "Death"},
                        {"what the graph does not know", {"Wings"}, "Idle"}};
  for (const Case& test : CASES) {
    // A new body for each case, since parameters keep their values.
    Body body;
    for (const char* name : test.Set) body.Moves->SetBool(Param(name), true);
    // Read before any frame has run: a change of parameters shows in State() immediately.
    EXPECT_EQ(body.Moves->State().Name, test.State) << test.Name << ", at once";
    App.RunFrame();
    EXPECT_EQ(body.Moves->State().Name, test.State) << test.Name;
  }
}

TEST_F(AnimatorTest, ABlowTakesItsTimeSeenAndUnseen) {
  // The eye is at z = -10 and sees the origin, so z = -500 lies behind it. The blow must run on
  // there too, or the body would be stuck in it until somebody looks.
  Body seen, unseen({0, 0, -500});
  App.RunFrame();
  for (Body* body : {&seen, &unseen}) body->Moves->SetTrigger(Param("Attack"));
  EXPECT_FLOAT_EQ(seen.Moves->State().Length, 0.6f);
  int frames[2] = {};
  for (int frame = 0; frame < 30; ++frame) {
    App.RunFrame();
    frames[0] += seen.Moves->State().Name == "Attack";
    frames[1] += unseen.Moves->State().Name == "Attack";
  }
  EXPECT_TRUE(seen.Look->IsSeen());
  EXPECT_FALSE(unseen.Look->IsSeen());
  EXPECT_EQ(frames[0], 18 - 1);  // an attack of 0.6 s at 30 frames a second; the last frame shows the next state
  EXPECT_EQ(frames[1], frames[0]);
}

TEST_F(AnimatorTest, LegsGoOnWithTheirStep) {
  Body body;
  struct Act {
    const char *Name, *Param;
    bool Value;
    int Frames;
    bool GoesOn;
  };
  // `GoesOn` says whether the step resumes at the share where the legs last were. A stop of 2
  // frames is bridged, one of 10 is not. Between Move and Hurry the share is kept although their
  // clips last 1 s and 0.5 s.
  const Act ACTS[] = {
      {"sets out", "IsRunning", true, 5, false},      {"stops for a moment", "IsRunning", false, 2, false},
      {"goes on", "IsRunning", true, 2, true},        {"walks faster", "Haste", true, 2, true},
      {"walks as before", "Haste", false, 2, true},   {"stops", "IsRunning", false, 10, false},
      {"sets out again", "IsRunning", true, 2, false}};
  App.RunFrame();
  float share = 0;
  for (const Act& act : ACTS) {
    body.Moves->SetBool(Param(act.Param), act.Value);
    // Taken before the frames run, so it holds the share at which the new state begins.
    const StateInfo begun = body.Moves->State();
    for (int i = 0; i < act.Frames; ++i) App.RunFrame();
    // Skipped only after the frames have passed. `share` stays that of the last steps, which is
    // what "goes on" is compared with.
    if (begun.Name == "Idle") continue;
    EXPECT_NEAR(begun.NormalizedTime, act.GoesOn ? share : 0, 0.001f) << act.Name;
    share = body.Moves->State().NormalizedTime;
  }
}

TEST_F(AnimatorTest, AClearedTriggerStartsNothing) {
  Body body;
  body.Moves->SetBool(Param("Attack"), true);
  // Cleared before a frame has run or State() has been read.
  body.Moves->SetBool(Param("Attack"), false);
  App.RunFrame();
  EXPECT_EQ(body.Moves->State().Name, "Idle");
}

TEST_F(AnimatorTest, BonesAndNodesFollowTheClipsOfAllLayers) {
  Body body;
  App.RunFrame();
  body.Moves->SetBool(Param("IsRunning"), true);
  body.Moves->SetFloat(Param("Charge"), 1);
  for (int i = 0; i < 8; ++i) App.RunFrame();  // past the blending
  // The trunk is lifted by Move in the first layer while Aim turns the arm in the second. Aim
  // takes its time from Charge, so 1 is the end of the clip: 80 degrees. The hand keeps the arm's
  // offset of 1, as no clip played here shifts it.
  EXPECT_GT(body.Look->BoneToBody(0)[3].y, 0.5f);
  EXPECT_NEAR(AngleBetween(body.Hand->Pose.LocalRotation() * NORTH, NORTH), 80, 0.5f);
  EXPECT_NEAR(body.Hand->Pose.LocalPosition().x, 1, 1e-4f);
}

TEST_F(AnimatorTest, ABodyFromAPoolKeepsNothingOfItsLastLife) {
  Body body;
  body.Moves->SetBool(Param("IsDead"), true);
  body.Look->Piece("Helmet").SetShown(true);
  body.Look->Piece().SetMainColor({0.5f, 0.5f, 0.5f});
  body.Look->Piece("Wool").SetColor({1, 0, 0});
  for (int i = 0; i < 10; ++i) App.RunFrame();
  // Two resets for two kinds of state: the renderer holds the colours and hidden pieces, the
  // animator the parameters and the pose.
  body.Look->Reset();
  body.Moves->Reset();
  App.RunFrame();
  EXPECT_EQ(body.Moves->State().Name, "Idle");
  // Exactly the rest pose: Idle moves no bone, so any blending out of the fall would show here.
  EXPECT_EQ(body.Look->BoneToBody(0), Mat4(1));
  EXPECT_FALSE(body.Look->Piece("Helmet").IsShown());
  EXPECT_EQ(body.Look->Piece("Wool").Color(), WHITE);
  EXPECT_EQ(body.Look->Piece("Wool").MainColor(), WHITE);
}

TEST_F(AnimatorTest, PiecesFollowTheFirstUntilTheyHaveTheirOwnColour) {
  Body one, other;
  const Color grey{0.4f, 0.4f, 0.4f}, red{1, 0, 0};
  // Piece() without a name is the first piece. The others show its colour until they get one of
  // their own, and setting theirs does not change the first.
  one.Look->Piece().SetMainColor(grey);
  EXPECT_EQ(one.Look->Piece("Wool").MainColor(), grey);
  EXPECT_EQ(one.Look->Piece("Helmet").MainColor(), grey);
  one.Look->Piece("Wool").SetMainColor(red);
  one.Look->Piece("Helmet").SetEnchantment(true);
  EXPECT_EQ(one.Look->Piece().MainColor(), grey);
  EXPECT_EQ(one.Look->Piece("Wool").MainColor(), red);
  for (const PieceRef& piece : other.Look->Pieces()) EXPECT_EQ(piece.MainColor(), WHITE) << piece.Name();
  // The enchanted helmet has a material that the other body does not share, so the effect cannot
  // spread to it.
  EXPECT_NE(one.Look->Piece("Helmet").Material(), other.Look->Piece("Helmet").Material());
}

TEST(AnimatorGraphTest, AMovementWithAPhaseIsThatMuchAhead) {
  const AnimatorGraphPtr graph = AnimatorGraph::Parse(R"(clip Move 1 loop
  LegLeft pitch 0:-30 0.5:30 0.75:6 1:-30
  LegRight pitch 0:-30 0.5:30 0.75:6 1:-30 phase 0.5)");
  const AnimatorGraph::Track &left = graph->Clips[0].Tracks[0], &right = graph->Clips[0].Tracks[1];
  // Shares below 0.5 keep share + 0.5 inside the clip. At 0.25 the right leg must give the left
  // one's key at 0.75, which is 6; the way down is bent there, so merely turning the sign would
  // not do.
  for (const float share : {0.0f, 0.25f, 0.4f}) {
    EXPECT_NEAR(right.At(share), left.At(share + 0.5f), 1e-3f) << share;
    EXPECT_NEAR(right.At(share + 0.5f), left.At(share), 1e-3f) << share;
  }
  EXPECT_FLOAT_EQ(left.At(1), -30);
  // The end of the clip is shifted as well: the right leg stands where the left one is at 0.5.
  EXPECT_FLOAT_EQ(right.At(1), 30);
}

TEST(AnimatorGraphTest, WhatMakesNoSenseIsNamedWithItsLine) {
  struct Case {
    const char *Text, *Line;
  };
  // In turn: a parameter that was not declared, a clip without a length, an unknown movement, and
  // keys whose times run backwards. The message has to begin with the line at fault, counted from
  // 1.
  const Case CASES[] = {{"state Move when IsRunning", "line 1"},
                        {"bool A\nclip Move", "line 2"},
                        {"clip Move 1\n Leg bend 3", "line 2"},
                        {"clip Move 1\n Leg pitch 0.5:1 0:2", "line 2"}};
  for (const Case& test : CASES) try {
      AnimatorGraph::Parse(test.Text);
      ADD_FAILURE() << test.Text;
    } catch (const std::runtime_error& error) {
      EXPECT_TRUE(std::string_view(error.what()).starts_with(test.Line)) << error.what();
    }
}

}  // namespace
}  // namespace Qel::Engine
