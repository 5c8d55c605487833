// The button for what the player can do just now, pressed as people press buttons: twice.
#include <gtest/gtest.h>

#include "entities/LivingCreature.h"
#include "entities/species/tame/Wolf.h"
#include "input/body/PlayerMob.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

constexpr Vector3i BEFORE_HIM = TestPlay::START + Vector3i(0, 0, 2);

Entity& Meet(TestPlay& play, EntityId id, bool isHis, std::vector<int32_t> words = {}) {
  play.Stand(TestPlay::START);
  Entity* met = play.Spawn(id, BEFORE_HIM, std::move(words));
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
    const Entity& met = Meet(play, id, true, std::vector<int32_t>(id == EntityId::Horse ? 4 : 0));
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

}  // namespace
}  // namespace Qel::Quarvo
