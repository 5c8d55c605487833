// The button for what the player can do just now, pressed as people press buttons: twice.
#include <gtest/gtest.h>

#include "engine/frame/Application.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"
#include "engine/platform/Window.h"
#include "entities/LivingCreature.h"
#include "entities/species/tame/Wolf.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/Hotbar.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {
namespace {

using Engine::RawEvent;
using enum Engine::RawEvent::Kind;

// Two blocks ahead of the place where the player is put.
constexpr Vector3i BEFORE_HIM = TestPlay::START + Vector3i(0, 0, 2);

// Puts the player at START with the creature before him and in the middle of his view. The owner
// is set for living creatures only, so isHis changes nothing for a boat or a cart. The words are
// zeros handed to Spawn as the creature's data. The last tick lets the game take in the new aim
// before a test presses anything.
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
    // A wolf answers by sitting, the other three by carrying the player, so one check covers both
    // kinds of deed.
    const auto isDone = [&] {
      if (id != EntityId::Wolf) return play.Player().PlayerMob()->Vehicle() != nullptr;
      return dynamic_cast<const Tameable&>(*dynamic_cast<const LivingCreature&>(met).Controller()).IsSitting();
    };
    const auto press = [&] {
      play.Player().RunActionButton();
      play.Tick(2);
    };
    // The first round boards or makes the wolf sit, the second undoes it. A second press two ticks
    // after the first must change nothing, while six ticks after it, two from press and four here,
    // the button counts again.
    for (const bool after : {true, false}) {
      press();
      EXPECT_EQ(isDone(), after);
      press();
      EXPECT_EQ(isDone(), after) << "the second press";
      play.Tick(4);
    }
  }
}

// The button passes on to the dog in view when the cow has eaten.
TEST(ActionButton, LetsNoDogSitWithTheSecondOfTwoPressesAtACow) {
  TestPlay play;
  const auto& cow = dynamic_cast<const LivingCreature&>(Meet(play, EntityId::Cow, false));
  // The wolf stands behind the cow and a little to the side, and it is his, so that a press that
  // reaches it would make it sit.
  auto& wolf = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Wolf, BEFORE_HIM + Vector3i(1, 0, 2)));
  wolf.OwnerId = play.Player().PlayerOfflineId();
  // Returns whether the wolf sits after the press, which is what must not happen too early.
  const auto press = [&] {
    play.Player().RunActionButton();
    play.Tick(2);
    return dynamic_cast<const Tameable&>(*wolf.Controller()).IsSitting();
  };
  play.Give(ItemId::Wheat);
  play.Aim(cow.RealBoundBox().Center() + Engine::Vec3(0, 1, 0));
  play.Tick();
  EXPECT_FALSE(press());
  EXPECT_TRUE(cow.IsInLove());
  // The cow has been fed and no longer needs the button, yet this press comes two ticks after the
  // first and must not go on to the wolf. After six more ticks the same aim makes it sit.
  EXPECT_FALSE(press());
  play.Tick(6);
  EXPECT_TRUE(press());
}

// The right button of a mouse boards, too, and builds.
TEST(ActionButton, BuildsNothingWithTheSecondOfTwoClicksOnABoat) {
  TestPlay play;
  Meet(play, EntityId::Boat, true);
  play.Give(ItemId::Stone, 9);
  // Returns how many stones have been used since the start, not just by this call. UseBlock takes
  // a place on the screen, so the point on the ground is projected through the camera after
  // aiming.
  const auto build = [&] {
    const Engine::Vec3 ground = ToV3(BEFORE_HIM + Vector3i(0, -1, 3));
    play.Aim(ground);
    play.Player().UseBlock(Engine::Vec2(play.Player().Camera()->MainCamera()->WorldToScreen(ground)));
    play.Tick();
    return 9 - play.Carries(ItemId::Stone);
  };
  play.Player().UseEntity();
  ASSERT_TRUE(play.Player().PlayerMob()->Vehicle());
  // The click follows the boarding without a tick in between and must place nothing. Once some
  // ticks have gone by, the same click uses one stone.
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
    // Presses once each time TickUntil asks, as long as the wolf has no owner. Unlike boarding,
    // these presses must not be swallowed for following each other closely.
    if (!wolf.HasOwner()) play.Player().RunActionButton(), ++presses;
    return wolf.HasOwner();
  });
  EXPECT_GT(presses, 1);
  // One bone for each press: a swallowed press would leave more bones than this, a doubled one
  // fewer.
  EXPECT_EQ(play.Carries(ItemId::Bone), 64 - presses);
  // The habit of pressing once more must not spoil the result: the wolf has to be sitting after
  // it.
  play.Player().RunActionButton();
  EXPECT_TRUE(dynamic_cast<const Tameable&>(*wolf.Controller()).IsSitting()) << "a press too many";
}

// A press of F, of the right button of a mouse, and of a pad.
const std::pair<RawEvent, RawEvent> USES[] = {
    {{.What = KeyDown, .Code = uint16_t(Engine::Key::F)}, {.What = KeyUp, .Code = uint16_t(Engine::Key::F)}},
    {{.What = PointerDown, .Code = 2}, {.What = PointerUp, .Code = 2}},
    {{.What = PadDown, .Code = uint16_t(Engine::PadButton::X)},
     {.What = PadUp, .Code = uint16_t(Engine::PadButton::X)}}};

// Sends the press and the release through the window's input event instead of calling the player
// directly, so the game must have been made with HasWindow. The key is held for the given ticks,
// and one more tick lets the release be handled.
void Press(TestPlay& play, const std::pair<RawEvent, RawEvent>& use, int ticks) {
  play.Game().App().Window()->Received.Raise(use.first);
  play.Tick(ticks);
  play.Game().App().Window()->Received.Raise(use.second);
  play.Tick(1);
}

// Each deed a fifth of a second after the one before.
TEST(ActionButton, HearsTheNextDeedAtOnce) {
  for (const auto& use : USES) {
    SCOPED_TRACE(int(use.first.What));
    TestPlay play({.HasWindow = true});
    play.EndTasks();
    play.Stand(TestPlay::START);
    // Two ticks held and one after the release make three from one deed to the next.
    const auto press = [&](const Entity& whom) {
      play.Aim(whom.RealBoundBox().Center());
      Press(play, use, 2);
    };
    Entity& cow = *play.Spawn(EntityId::Cow, BEFORE_HIM);
    Entity& pig = *play.Spawn(EntityId::Pig, BEFORE_HIM + Vector3i(2, 0, 0), {0});
    Entity& boat = *play.Spawn(EntityId::Boat, BEFORE_HIM - Vector3i(3, 0, 0));
    play.Give(ItemId::Bucket);
    play.Give(ItemId::Wheat, 2);
    play.Tick(10);
    press(cow);
    EXPECT_EQ(play.Carries(ItemId::Wheat), 1);
    // The bucket was given before the wheat and lies one slot to the left of it. The same cow is
    // then milked right after it was fed.
    play.Player().Hotbar()->Select(play.Player().Hotbar()->SelectedSlot() - 1);
    press(cow);
    EXPECT_EQ(play.Carries(ItemId::Milk_Bucket), 1);
    play.Give(ItemId::Saddle);
    // The pig starts without a saddle: the first press puts it on, and the second mounts.
    press(pig);
    press(pig);
    // A pig is ridden through its controller, whereas a boat is itself the vehicle, hence the
    // different casts here and at the end.
    EXPECT_EQ(play.Player().PlayerMob()->Vehicle(),
              dynamic_cast<IVehicle*>(dynamic_cast<LivingCreature&>(pig).Controller()));
    play.Tick(20);
    play.Player().UseEntity();
    ASSERT_FALSE(play.Player().PlayerMob()->Vehicle());
    // The ride may have moved him, and the remaining targets were placed around START.
    play.Stand(TestPlay::START);
    play.Tick(20);
    // The first cow has already eaten, so a fresh one is needed for a press that feeds. The next
    // press goes to another target and must board at once.
    Entity& calf = *play.Spawn(EntityId::Cow, BEFORE_HIM);
    play.Give(ItemId::Wheat);
    press(calf);
    press(boat);
    EXPECT_EQ(play.Player().PlayerMob()->Vehicle(), dynamic_cast<IVehicle*>(&boat));
  }
}

// Many hold each half of a double press for longer than others take for both.
TEST(ActionButton, BoardsOnceHoweverLongEachPressLasts) {
  for (const auto& use : USES)
    for (const int ticks : {1, 5, 20}) {
      // Held for 20 ticks, the second press begins 21 ticks after the first went down. A wait
      // counted from that moment would be over, and he would step out again.
      SCOPED_TRACE(std::to_string(int(use.first.What)) + " " + std::to_string(ticks));
      TestPlay play({.HasWindow = true});
      play.EndTasks();
      const Entity& boat = Meet(play, EntityId::Boat, false);
      const auto* aboard = dynamic_cast<const IVehicle*>(&boat);
      for (int i = 0; i < 2; ++i) {
        Press(play, use, ticks);
        EXPECT_EQ(play.Player().PlayerMob()->Vehicle(), aboard) << i;
      }
      play.Tick(8);
      // After a real pause a press gets him off, and F does so whichever button brought him
      // aboard.
      Press(play, USES[0], ticks);
      EXPECT_FALSE(play.Player().PlayerMob()->Vehicle());
    }
}

// From aboard he looks at the other one.
TEST(ActionButton, BoardsOneOfTwoBoatsByADoublePress) {
  TestPlay play;
  const Entity& first = Meet(play, EntityId::Boat, false);
  ASSERT_TRUE(play.Spawn(EntityId::Boat, BEFORE_HIM + Vector3i(0, 0, 2)));
  // The presses begin at ticks 0, 3 and 6. Neither of the later two may take him out or move him
  // to the boat he now looks at.
  for (int press = 0; press < 3; ++press) {
    play.Player().RunActionButton();
    play.Tick(3);
    EXPECT_EQ(play.Player().PlayerMob()->Vehicle(), dynamic_cast<const IVehicle*>(&first));
  }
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
    // Fills the eight cells around the hen two blocks high and leaves hers free. The nearest ones
    // stand between her and the player.
    for (int x = -1; x <= 1; ++x)
      for (int z = -1; z <= 1; ++z)
        if (x != 0 || z != 0) play.Fill(hen + Vector3i(x, 0, z), hen + Vector3i(x, 1, z), c.Fence);
    auto& one = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Chicken, hen));
    play.Give(ItemId::Seeds, 5);
    // The hen can move in these ticks, so the aim is taken afterwards from where she is then.
    play.Tick(10);
    play.Aim(one.RealBoundBox().Center());
    play.Tick();
    play.Player().RunActionButton();
    EXPECT_EQ(one.IsInLove(), c.IsFed);
  }
}

TEST(ActionButton, PassesAFedHenForAHungryOneByARoughLook) {
  TestPlay play;
  play.Stand(TestPlay::START);
  auto& fed = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Chicken, BEFORE_HIM - Vector3i(1, 0, 0)));
  auto& hungry = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Chicken, BEFORE_HIM + Vector3i(1, 0, 1)));
  play.Give(ItemId::Seeds, 5);
  for (LivingCreature* hen : {&fed, &hungry}) {
    // The aim goes above the middle of each hen, so the choice between them has to allow for a
    // near miss. The fed one must not claim the second press, which comes a single tick later.
    play.Aim(hen->RealBoundBox().Center() + Engine::Vec3(0, 0.8f, 0));
    play.Tick();
    play.Player().RunActionButton();
    EXPECT_TRUE(hen->IsInLove());
  }
  // One seed for each hen, out of five.
  EXPECT_EQ(play.Carries(ItemId::Seeds), 3);
}

TEST(ActionButton, FeedsTheHenAheadAndNotHisDogBesideHim) {
  TestPlay play;
  play.Stand(TestPlay::START);
  auto& dog = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Wolf, TestPlay::START + Vector3i(1, 0, 1), {0}));
  auto& hen = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Chicken, BEFORE_HIM + Vector3i(0, 0, 1)));
  dog.OwnerId = play.Player().PlayerOfflineId();
  play.Give(ItemId::Seeds, 5);
  const auto press = [&](Engine::Vec3 point) {
    play.Aim(point);
    play.Tick();
    play.Player().RunActionButton();
  };
  const auto isSitting = [&] { return dynamic_cast<const Tameable&>(*dog.Controller()).IsSitting(); };
  // The look misses the middle of the hen by 0.4 to the side away from the dog, which stands
  // nearer to him than she does.
  press(hen.RealBoundBox().Center() + Engine::Vec3(-0.4f, 0.2f, 0));
  EXPECT_TRUE(hen.IsInLove());
  EXPECT_FALSE(isSitting());
  // This press also follows closely on another, but after a new aim at the dog, so it has to
  // count.
  press(dog.RealBoundBox().Center() + Engine::Vec3(0.4f, 0.5f, 0));
  EXPECT_TRUE(isSitting());
}

}  // namespace
}  // namespace Qel::Quarvo
