/*
 * Plays two tweaks of different length under one controller, forwards and then backwards, and
 * checks the alpha and scale they reach. The group is driven only through its controller, and
 * frames are run by hand between the checks.
 */
#include <gtest/gtest.h>

#include "engine/scene/SceneObject.h"
#include "engine/scene/Template.h"
#include "engine/ui/Image.h"
#include "tests/support/TestGame.h"
#include "ui/widgets/Tweaks.h"

namespace Qel::Quarvo {
namespace {

TEST(Tweaks, AGroupPlaysTogetherAndSaysOnceThatItHasEnded) {
  TestGame game;
  const auto screen = Engine::Template::FromXml("Stars", R"(<Node name="Stars">
    <Component type="TweakController"/>
    <Image name="Star"><Component type="AlphaTweak" startAlpha="0.2" targetAlpha="0.8" duration="1"/></Image>
    <Node name="Sky"><Component type="ScaleTweak" startScale="0.5" targetScale="2 3 1" duration="0.5"/></Node>
  </Node>)");
  const Engine::ObjectRef stars = Engine::Instantiate(*screen);
  const auto group = stars->Find<TweakController>();
  int ends = 0;
  const auto ended = group->TweakCompleted.Subscribe([&] { ++ends; });
  const auto alpha = [&] { return stars->Child("Star")->Find<Engine::Image>()->TweenAlpha(); };
  group->Tweak(false);
  game.Run(2);
  // Two frames in, alpha must still be near its start of 0.2, which shows that it glides and does
  // not jump.
  EXPECT_LT(alpha(), 0.4f);
  game.Run(30);
  EXPECT_NEAR(alpha(), 0.8f, 0.01f);
  const Engine::Vec3 sky = stars->Child("Sky")->Pose.LocalScale();
  EXPECT_NEAR(sky.x, 2, 0.01f);
  EXPECT_NEAR(sky.y, 3, 0.01f);
  group->Tweak(true);
  game.Run(30);
  EXPECT_NEAR(alpha(), 0.2f, 0.01f);
  // The counter runs through both plays, with two tweaks each, and must still stand at one.
  EXPECT_EQ(ends, 1);
}

}  // namespace
}  // namespace Qel::Quarvo
