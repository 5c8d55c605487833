// The button for what the player can do just now, pressed as people press buttons: twice.
#include <gtest/gtest.h>

#include "engine/gfx/Camera.h"
#include "entities/LivingCreature.h"
#include "entities/species/tame/Wolf.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

constexpr Vector3i BEFORE_HIM = TestPlay::START + Vector3i(0, 0, 2);

Entity& Meet(TestPlay& play, EntityId id, bool isHis, size_t words = 0) {
  play.Stand(TestPlay::START);
  Entity* met = play.Spawn(id, BEFORE_HIM, std::vector<int32_t>(words));
  if (!met) throw std::runtime_error("The creature was refused");
  if (auto* creature = dynamic_cast<LivingCreature*>(met); creature && isHis)
    creature->OwnerId = play.Player().PlayerOfflineId();
  play.Aim(met->RealBoundBox().Center());
  play.Tick();
  return *met;
}

TEST(ActionButton, DoesOnceWhatIsPressedTwiceByHabit) {
  for (const EntityId id : {EntityId::Boat, EntityId::Cart, EntityId::Horse, EntityId::Wolf}) {
    SCOPED_TRACE(ToString(id));
    TestPlay play;
    const Entity& met = Meet(play, id, true, id == EntityId::Horse ? 4 : 0);
    const auto isDone = [&] {
      if (id != EntityId::Wolf) return play.Player().PlayerMob()->Vehicle() != nullptr;
      return dynamic_cast<const Tameable&>(*dynamic_cast<const LivingCreature&>(met).Controller()).IsSitting();
    };
    const auto press = [&] {
      play.Player().RunActionButton();
      play.Tick(2);
    };
    for (const bool after : {true, false}) {
      press();
      EXPECT_EQ(isDone(), after);
      press();
      EXPECT_EQ(isDone(), after) << "the second press";
      play.Tick(4);
    }
  }
}

// The right button of a mouse boards, too, and builds.
TEST(ActionButton, BuildsNothingWithTheSecondOfTwoClicksOnABoat) {
  TestPlay play;
  Meet(play, EntityId::Boat, true);
  play.Give(ItemId::Stone, 9);
  const auto build = [&] {
    const Engine::Vec3 ground = ToV3(BEFORE_HIM + Vector3i(0, -1, 3));
    play.Aim(ground);
    play.Player().UseBlock(Engine::Vec2(play.Player().Camera()->MainCamera()->WorldToScreen(ground)));
    play.Tick();
    return 9 - play.Carries(ItemId::Stone);
  };
  play.Player().UseEntity();
  ASSERT_TRUE(play.Player().PlayerMob()->Vehicle());
  EXPECT_EQ(build(), 0);
  play.Tick(6);
  EXPECT_EQ(build(), 1);
}

TEST(ActionButton, TamesAsFastAsItIsPressed) {
  TestPlay play;
  auto& wolf = dynamic_cast<LivingCreature&>(Meet(play, EntityId::Wolf, false));
  play.Give(ItemId::Bone, 64);
  play.Tick();
  int presses = 0;
  play.TickUntil([&] {
    if (!wolf.HasOwner()) play.Player().RunActionButton(), ++presses;
    return wolf.HasOwner();
  });
  EXPECT_GT(presses, 1);
  EXPECT_EQ(play.Carries(ItemId::Bone), 64 - presses);
  play.Player().RunActionButton();
  EXPECT_TRUE(dynamic_cast<const Tameable&>(*wolf.Controller()).IsSitting()) << "a press too many";
}

TEST(ActionButton, FeedsHensFromOutsideTheirPen) {
  struct Case {
    const char* Name;
    BlockData Fence;
    bool IsFed;
  };
  const Case cases[] = {{"a fence", BlockData(ItemId::Oak_Fence, 0), true},
                        {"a gate", BlockData(ItemId::Oak_fence_gate, 0), true},
                        {"a wall", BlockData(ItemId::Cobblestone_Wall, 0), false},
                        {"stone", BlockData(ItemId::Stone, 0), false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.Name);
    TestPlay play;
    play.Stand(TestPlay::START);
    const Vector3i hen = TestPlay::START + Vector3i(0, 0, 2);
    for (int x = -1; x <= 1; ++x)
      for (int z = -1; z <= 1; ++z)
        if (x != 0 || z != 0) play.Fill(hen + Vector3i(x, 0, z), hen + Vector3i(x, 1, z), c.Fence);
    auto& one = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Chicken, hen));
    play.Give(ItemId::Seeds, 5);
    play.Tick(10);
    play.Aim(one.RealBoundBox().Center());
    play.Tick();
    play.Player().RunActionButton();
    EXPECT_EQ(one.IsInLove(), c.IsFed);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
