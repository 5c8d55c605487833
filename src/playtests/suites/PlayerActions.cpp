// Turning the view, reaching a village, rockets; and the job system that all of it stands on.
#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>

#include "core/jobs/ThreadProcessor.h"
#include "engine/gfx/Camera.h"
#include "entities/explosions/Rocket.h"
#include "input/camera/CameraController.h"
#include "items/ItemSet.h"
#include "persistence/worlds/WorldHelper.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IGenerator.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Vec3;
using Utils = PlayTestUtils;

class PlayerActionTests final : public PlayTestBase {
 public:
  void LoadingScreenCreativeFlat() {
    // World kind 0 and seed 666 are fixed, so each run starts from the same conditions.
    ClientPlayerController& player = EnterNewWorld(0, 666);
    Utils::Sleep({}, 1);
    const auto yaw = [&] { return Engine::ToEuler(player.Camera()->MainCamera()->Pose().Rotation()).y; };
    const float before = yaw();
    // One cell along both x and z at the player's own height, so the gesture has to turn the view
    // sideways.
    const Vector3i target = player.CurrentPosWorld() + Vector3i(1, 0, 1);
    Utils::LookAtWithGesture({}, Vec3(target.x, target.y, target.z), &player, 16);
    // remainder() folds the difference into -180 to 180, so a turn across the zero mark counts by
    // its short way: from 350 to 10 the raw difference is -340, which becomes 20. abs() then
    // accepts either direction.
    const float turn = std::abs(std::remainder(yaw() - before, 360.0f));
    Assert::IsTrue(turn >= 5, "The view has turned by " + std::to_string(turn) + " degrees only");
  }

  void VillageCheck() {
    constexpr int RADIUS = 250, HEIGHT = 90;
    ClientPlayerController& player = EnterNewWorld(2, 42);
    Utils::Sleep({}, 1);
    const Vector3i here = player.CurrentPosWorld();
    // The search works on the horizontal plane, hence x and z only, and returns an empty optional
    // when no village lies within RADIUS. The optional is dereferenced only after the assertion
    // below.
    const auto village = WorldHelper::FindNearestVillage(*Services().Generator()->Land(), {here.x, here.z}, RADIUS);
    Assert::IsTrue(village.has_value(), "Couldn't find nearest village!");
    // Flying must be on before the trip, as the destination is in the air at HEIGHT and not on the
    // ground.
    player.EnableFly(true);
    Utils::Sleep({}, 2);
    Utils::TryGetToLocation({}, {village->x, HEIGHT, village->z}, player);
    Utils::Sleep({}, 2);
    const Vector3i there = player.CurrentPosWorld();
    // Only x and z are compared, and they must match exactly; the height at which the player ends
    // up does not matter.
    Assert::AreEqual(*village, Vector2i(there.x, there.z), "Player is not in village!");
  }

  // Each pass launches one rocket, picks it out among the world's entities and waits for its burst
  // before the next kind is tried.
  void RocketTakeoff() {
    ClientPlayerController& player = EnterNewWorld(0, 42);
    Utils::Sleep({}, 1);
    for (int decor : {2, 19, 36}) {  // light, medium, heavy
      // A reference, so that the search after the tap sees entities added since; the copy on the
      // next line keeps the state before it.
      const std::vector<Entity*>& entities = Services().EntityLifeCycleSystem()->GetEntities();
      const std::vector<Entity*> before = entities;
      Utils::TakeItemInHand(ItemSet::GetItemClone(ItemId::Rocket, decor), player);
      LookAt(player.TrPosition() + Vec3(0, 0, 1));
      Tap();
      Utils::Sleep({}, 0.25);
      const auto rocket = std::ranges::find_if(entities, [&](Entity* entity) {
        // An entity counts as the new rocket only if its pointer was not in the earlier copy, so a
        // rocket left from a former pass is not mistaken for it.
        return entity->Id() == EntityId::Rocket && std::ranges::count(before, entity) == 0;
      });
      Assert::IsTrue(rocket != entities.end(), "No rocket has taken off");
      bool hasBurst = false;
      // The handler writes to hasBurst by reference. The subscription is declared after the flag
      // and so is destroyed before it, and it stays in scope for the whole wait.
      const Engine::Subscription end =
          dynamic_cast<Rocket&>(**rocket).ExplosionFinished.Subscribe([&] { hasBurst = true; });
      Utils::WaitForConditionTrue(
          {}, [&] { return hasBurst; }, 15);
    }
  }
};

// Suites without tests.
class PlayerAssetsTests final : public PlayTestBase {};
class PromoTests final : public PlayTestBase {};

class ThreadProcessorTests final : public PlayTestBase {
 public:
  // Queues one job for each priority value and checks that all of them have run, so that no
  // priority is left unserved.
  void ThreadProcessorTest1() {
    using Core::Priority;
    // Undefined is itself included: were its value 4, COUNT would be 5 and the loops would cover 0
    // to 4.
    constexpr int COUNT = int(Priority::Undefined) + 1;
    Utils::Clear();
    Core::ThreadProcessor jobs(PlaySession::Current().App().Frames(), PlaySession::Current().App().Routines());
    jobs.StarPool();
    std::mutex lock;
    // The braces set all flags to false, so a job that never runs is found by the last loop.
    std::array<bool, COUNT> succes{};
    for (int priority = 0; priority < COUNT; ++priority)
      jobs.AddTask(
          [&, priority] {
            // priority is captured by value because the loop changes it while jobs may still be
            // waiting; the flags and the lock are shared by reference.
            Core::DebugQel::Log("---- " + std::to_string(priority));
            std::lock_guard guard(lock);
            succes[size_t(priority)] = true;
          },
          Priority(priority));
    Utils::Sleep({}, 1);
    // Stopping comes before the flags are read, as the loop below takes no lock. It must also come
    // before the function ends: succes and lock are declared after jobs and so are destroyed
    // before it.
    jobs.StopPool();
    for (int priority = 0; priority < COUNT; ++priority)
      Assert::IsTrue(succes[size_t(priority)], "A job of priority " + std::to_string(priority) + " has not run");
  }
};

}  // namespace

Suite PlayerActionSuite() {
  using S = PlayerActionTests;
  // A test belongs to the suite only through its entry here; a new method must be added to this
  // list as well.
  return MakeSuite<S>("PlayerActionTests", {{"LoadingScreenCreativeFlat", &S::LoadingScreenCreativeFlat},
                                            {"VillageCheck", &S::VillageCheck},
                                            {"RocketTakeoff", &S::RocketTakeoff}});
}
Suite PlayerAssetsSuite() { return MakeSuite<PlayerAssetsTests>("PlayerAssetsTests", {}); }
Suite PromoSuite() { return MakeSuite<PromoTests>("PromoTests", {}); }
Suite ThreadProcessorSuite() {
  using S = ThreadProcessorTests;
  return MakeSuite<S>("ThreadProcessorTests", {{"ThreadProcessorTest1", &S::ThreadProcessorTest1}});
}

}  // namespace Qel::Quarvo::PlayTests
