/*
 * Runs tweens on a scene object in virtual frames of a tenth of a second and reads pose and
 * callbacks in between. A tween starts as soon as it is made and moves on with App's frames, so
 * the number of frames run stands for elapsed time. Callbacks write to locals of the test that
 * made them.
 */
#include "engine/anim/Tween.h"

#include <string>

#include "engine/frame/Application.h"
#include "engine/scene/SceneObject.h"
#include "tests/support/Offscreen.h"

namespace Qel::Engine {
namespace {

class TweenTest : public Testing::Offscreen {
 protected:
  TweenTest() : Offscreen(Slow()) {}
  static ApplicationOptions Slow() {
    ApplicationOptions options = Options(64, 64);
    options.VirtualStep = 0.1f;
    return options;
  }
  void Run(int frames) {
    for (int i = 0; i < frames; ++i) App.RunFrame();
  }
  ObjectRef Thing = SceneObject::Create("Thing");
};

TEST_F(TweenTest, TakesItsTimeAndReportsOnce) {
  int completed = 0;
  Tween way = MoveTo(Thing, {10, 0, 0}, 1).OnComplete([&] { ++completed; });
  // Five steps of 0.1 s are half of the second, so x is 5; seven more pass the end, where x must
  // be exactly 10.
  Run(5);
  EXPECT_NEAR(Thing->Pose.LocalPosition().x, 5, 0.01f);
  EXPECT_TRUE(way.IsPlaying());
  Run(7);
  EXPECT_EQ(Thing->Pose.LocalPosition().x, 10);
  EXPECT_FALSE(way.IsPlaying());
  way.Kill(true);
  EXPECT_EQ(completed, 1);
  way = MoveTo(Thing, {5, 0, 0}, 1).SetRelative().OnComplete([&] { ++completed; });
  Run(2);
  way.Kill();
  EXPECT_LT(Thing->Pose.LocalPosition().x, 12);
  EXPECT_EQ(completed, 1);
}

TEST_F(TweenTest, DiesWithItsObject) {
  int steps = 0, completed = 0;
  MoveTo(Thing, {1, 0, 0}, 1).OnComplete([&] { ++completed; });
  // Follow is given no object, so SetOwner ties it to Thing; the steps must stop with Thing
  // although 20 more frames are run.
  Follow(0, 1, 1, [&](float) { ++steps; }).SetOwner(Thing);
  Run(2);
  const int before = steps;
  EXPECT_GT(before, 0);
  Destroy(Thing);
  Run(20);
  EXPECT_EQ(steps, before);
  EXPECT_EQ(completed, 0);
}

TEST_F(TweenTest, PartsOfASequenceFollowEachOther) {
  std::string seen;
  auto part = [&](const char* name) {
    return Follow(0, 1, 0.3f, [](float) {}).OnComplete([&seen, name] { seen += name; });
  };
  Tween all;
  // One round takes 0.3 s for a and b together, 0.2 s of delay and 0.3 s for c, so two rounds of
  // 0.8 s end at 1.6 s.
  all.Append(part("a")).Join(part("b")).Delay(0.2f).Append(part("c")).SetLoops(2).OnComplete([&] { seen += "!"; });
  Run(5);
  EXPECT_EQ(seen, "ab");
  Run(5);
  EXPECT_EQ(seen, "abc");
  Run(10);
  EXPECT_EQ(seen, "abcabc!");
}

TEST_F(TweenTest, YoyoComesBackAndPunchesEndWhereTheyBegan) {
  Tween swing = ScaleTo(Thing, Vec3(3), 0.5f).SetLoops(2, LoopMode::Yoyo);
  Run(6);
  EXPECT_GT(Thing->Pose.LocalScale().x, 2.5f);
  Run(6);
  EXPECT_EQ(Thing->Pose.LocalScale(), Vec3(1));
  PunchScale(Thing, Vec3(0.5f), 0.4f, 3);
  Run(2);
  EXPECT_NE(Thing->Pose.LocalScale(), Vec3(1));
  Run(5);
  EXPECT_NEAR(Thing->Pose.LocalScale().x, 1, 1e-4f);
}

TEST_F(TweenTest, EasesKeepTheirEnds) {
  // OutBounce has to stay the last value of Ease, or those after it go untested.
  for (int ease = 0; ease <= int(Ease::OutBounce); ++ease) {
    EXPECT_NEAR(Eased(Ease(ease), 0), 0, 1e-5f) << ease;
    EXPECT_NEAR(Eased(Ease(ease), 1), 1, 1e-5f) << ease;
    EXPECT_GT(Eased(Ease(ease), 0.9f), 0.7f) << ease;
  }
}

}  // namespace
}  // namespace Qel::Engine
