/*
 * Flies a waypoint controller along straight ways in an application that draws nothing and moves
 * its clock 0.05 seconds a frame. A test adds places, calls StartMove and then runs frames, so
 * that 20 frames at speed 10 cover about 10 units. What is expected thus follows from the number
 * of frames, not from the pace of the machine.
 */
#include <gtest/gtest.h>

#include "engine/Modules.h"
#include "engine/frame/Application.h"
#include "engine/scene/SceneObject.h"
#include "player/WaypointController.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;

class WaypointControllerTest : public testing::Test {
 protected:
  static Engine::ApplicationOptions Options() {
    Engine::ApplicationOptions options;
    options.Picture = Engine::ApplicationOptions::Output::None;
    options.VirtualStep = 0.05f;
    options.DataFolder = testing::TempDir() + "quarvo_waypoints";
    return options;
  }
  void Run(int frames) {
    for (int i = 0; i < frames; ++i) App.RunFrame();
  }

  // App has to come first, as Modules is built from it and Way is created after both. Members die
  // in reverse order, so App outlives them.
  Engine::Application App{Options()};
  Engine::Modules Modules{App};
  Engine::Ref<WaypointController> Way = Engine::SceneObject::Create("Way")->Add<WaypointController>();
};

TEST_F(WaypointControllerTest, TheWayLeadsThroughAllPlaces) {
  const std::vector<Vec3> places{{0, 0, 0}, {10, 0, 0}};
  // An open way has both places and 5 points between them, 7 in all. A closed one has two
  // stretches of 6 steps and repeats its start, which makes 13 and puts places[1] at index 6.
  EXPECT_EQ(Interpolate::NewCatmullRom(places, 5, false).size(), 7u);
  const auto closed = Interpolate::NewCatmullRom(places, 5, true);
  EXPECT_EQ(closed.size(), 13u);
  EXPECT_EQ(closed.back(), closed.front());
  EXPECT_EQ(closed[6], places[1]);
  EXPECT_TRUE(Interpolate::NewCatmullRom({places[0]}, 5, true).empty());
}

TEST_F(WaypointControllerTest, AFlightArrivesOnceAndCanBeEndedFromWithin) {
  EXPECT_FALSE(Way->StartMove({.CustomSpeed = {}}));
  Way->AddWaypoint({0, 0, 0}, Engine::NO_ROTATION);
  Way->AddWaypoint({10, 0, 0}, Engine::NO_ROTATION);
  Way->AddWaypoint({10, 0, 0}, Engine::NO_ROTATION);  // where two coincide nothing is divided by zero
  int laps = 0;
  const auto lap = Way->LapFinished.Subscribe([&] {
    ++laps;
    Way->StopMove();
  });
  ASSERT_TRUE(Way->StartMove({.CustomSpeed = 10}));
  Run(60);
  EXPECT_EQ(laps, 1);
  EXPECT_FALSE(Way->IsRunning());
  Way->UpdatePosition();
  EXPECT_NEAR(Way->TrPosition().x, 10, 0.5f);

  // The subscription still stops the flight at every LapFinished. 100 frames cover about 50 units,
  // more than two rounds, so a loop that raised it would no longer be running.
  ASSERT_TRUE(Way->StartMove({.Loop = true, .CustomSpeed = 10}));
  Run(100);
  EXPECT_TRUE(Way->IsRunning());
  EXPECT_EQ(laps, 1);
}

TEST_F(WaypointControllerTest, AFlightBeginsWithALookAlongTheWay) {
  Way->FollowPathRotation = false;
  Way->MaxRotationSpeed = 0;
  Way->AddWaypoint({0, 0, 0}, Engine::NO_ROTATION);
  Way->AddWaypoint({10, 0, 0}, Engine::NO_ROTATION);
  ASSERT_TRUE(Way->StartMove({.CustomSpeed = {}}));
  // No frame has run yet: StartMove itself has turned the object towards +x, a yaw of 90 degrees.
  EXPECT_NEAR(Engine::ToEuler(Way->TrRotation()).y, 90, 0.1f);
}

TEST_F(WaypointControllerTest, ALoopOfPlacesThatAreCloseTogetherTakesAStepAFrame) {
  Way->AddWaypoint({0, 0, 0}, Engine::NO_ROTATION);
  Way->AddWaypoint({0.2f, 0, 0}, Engine::NO_ROTATION);
  ASSERT_TRUE(Way->StartMove({.Loop = true, .CustomSpeed = {}}));
  Run(10);
  EXPECT_TRUE(Way->IsRunning());
}

}  // namespace
}  // namespace Qel::Quarvo
