// Many people press everything twice, 0.1 to 0.25 s apart, and hold each half for a while. That does what one press
// does, and nothing else.
#include <gtest/gtest.h>

#include "blocks/BlockBox.h"
#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/Blueprint.h"
#include "building/shapes/SpecialBuildManager.h"
#include "entities/LivingCreature.h"
#include "helpers/values/Conversions.h"
#include "items/Hotbar.h"
#include "shell/records/LeadData.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/game/PressingHand.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Vec3;
using KitloCore::GameType;

// Both times are in seconds, but the game moves in ticks. DoublePress::In rounds them to whole
// ticks, so the same rhythm takes fewer ticks at 10 pictures a second than at 20.
struct Rhythm {
  float Held, Pause;  // s
};
// At 20 ticks a second QUICK is 1 tick down and 2 up, SLOW_HALVES 4 and 5, SINGLE 2 and 20. At 10
// ticks QUICK is 1 and 1, SLOW_HALVES 2 and 2. SwitchesOnce tells SINGLE from the others by its
// pause of a whole second.
constexpr Rhythm QUICK{0.05f, 0.1f}, SLOW_HALVES{0.2f, 0.25f}, SINGLE{0.1f, 1};
// The slow rhythm goes with the coarse frames and the quick one with the fine ones, which gives 2
// and 2 ticks at 10 pictures and 1 and 2 ticks at 60.
constexpr std::pair<int, Rhythm> PACES[] = {{10, SLOW_HALVES}, {60, QUICK}};  // pictures a second

// Adds rhythms in seconds to the hand that presses. The tests hold it for one game, reach that
// game through Play, and read from Changed what has been built.
struct DoublePress : PressingHand {
  explicit DoublePress(GameType type, int pictures)
      : PressingHand({.GameType = type, .Pictures = pictures}), Ticks(std::min(pictures, 20)) {}

  // Two presses are the default, so a call that names no number is a double press. The pause is
  // handed over with the last press as well, which sets the distance to whatever the test presses
  // next.
  void Press(Device device, const Rhythm& rhythm, int times = 2) {
    for (int i = 0; i < times; ++i) PressingHand::Press(device, false, In(rhythm.Held), In(rhythm.Pause));
  }
  // He aims once, before the first half, so the second half goes the same way even if the first
  // has moved or removed what was there. The second that passes at the end keeps the next call
  // from counting as a further half.
  void PressAt(Vec3 point, Device device, const Rhythm& rhythm, int times = 2) {
    Play.Aim(point);
    Press(device, rhythm, times);
    Play.Tick(Ticks);
  }
  // The 0.01 makes up for a product that falls a hair below a whole number. At 10 ticks, 0.05 s
  // gives 0.51, which is cut to 0 and raised to 1, for a press must last at least a tick; 0.25 s
  // gives 2.51 and so 2.
  int In(float seconds) const { return std::max(1, int(seconds * float(Ticks) + 0.01f)); }

  // It is 10 at ten pictures a second, but stays 20 at 60 pictures, so Play.Tick(Ticks) lets a
  // second go by at either rate.
  const int Ticks;  // a second
  // Whole coordinates are the middle of a cell: half a block below Spot is the floor, half a block
  // further in z the face of the block behind it.
  const Vector3i Spot = TestPlay::START + Vector3i(0, 0, 3);
};

// For each device and frame rate a thing is placed, pressed again at once, and after a rest
// switched six times: there and back in each of three rhythms.
TEST(DoublePressTest, SwitchesOnce) {
  using enum ItemId;
  struct Case {
    ItemId Id;
    Vec3 Placed;  // where he taps to place it
  };
  // A y of -0.5 is a tap on the floor, a z of 0.5 a tap on a wall behind the cell. The test puts
  // up that wall just where z is above 0.
  constexpr Case CASES[] = {{Wooden_door, {0, -0.5f, 0}},
                            {Oak_fence_gate, {0, -0.5f, 0}},
                            {Wooden_Trapdoor, {0, 0.3f, 0.5f}},
                            {Lever, {0, 0, 0.5f}}};
  for (const int pictures : {10, 60}) {
    // One game serves the devices and things of this rate in turn, so each round has to leave the
    // cell and the backpack empty for the next.
    DoublePress hand(GameType::Survival, pictures);
    TestPlay& play = hand.Play;
    for (const auto& [device, name] : DEVICES)
      for (const Case& c : CASES) {
        SCOPED_TRACE(std::string(name) + " " + ToString(c.Id) + " " + std::to_string(pictures));
        // The air matters as much as the stone: the lever, last in the list, leaves its wall
        // standing, and the next device begins with the door.
        play.Set(hand.Spot + Vector3i::Forward, c.Placed.z > 0 ? Stone : Air);
        play.Give(c.Id);
        play.Aim(ToV3(hand.Spot) + c.Placed);
        hand.Press(device, SLOW_HALVES, 1);
        const BlockData placed = play.At(hand.Spot);
        ASSERT_EQ(placed.ItemId(), c.Id);
        // This is the second half of the press that placed the thing. It is a call of its own, so
        // that the state between the two halves can be kept in placed and compared byte for byte.
        hand.Press(device, SLOW_HALVES, 1);
        EXPECT_TRUE(play.At(hand.Spot).SameBytes(placed));
        // With potions in hand, a half that the door or lever does not take would show as a
        // missing one.
        play.Give(Splash_Potion, 5);
        play.Tick(hand.Ticks);
        // The placing is forgotten here, so the count of 0 below speaks of the switching presses
        // alone.
        hand.Changed.clear();
        for (const Rhythm& rhythm : {QUICK, SLOW_HALVES, SINGLE})
          for (const char* way : {"there", "and back"}) {
            // It is read anew for each press, because an open door fills another part of its cell
            // than a shut one and the aim follows its box. It also exposes a double press that
            // counts twice: there and back would give the same bytes.
            const BlockData before = play.At(hand.Spot);
            hand.PressAt(ToV3(hand.Spot) + before.GetBoundBox().Center, device, rhythm, rhythm.Pause < 1 ? 2 : 1);
            EXPECT_FALSE(play.At(hand.Spot).SameBytes(before)) << way << " " << rhythm.Pause;
          }
        EXPECT_EQ(hand.Changed.size(), 0u);
        EXPECT_EQ(play.Carries(Splash_Potion), 5);
        play.Player().Backpack()->Clear(false);
        // A door is two blocks high, so the cell above is emptied, too.
        play.Fill(hand.Spot, hand.Spot + Vector3i::Up, BlockData());
      }
  }
}

// Both deeds undo themselves when done twice: a bucket that has scooped up water would pour it
// back, and a cow that has just been tied would be dealt with again at the post.
TEST(DoublePressTest, FillsAndEmptiesABucketAndTiesACow) {
  using enum ItemId;
  for (const auto& [pictures, rhythm] : PACES)
    for (const auto& [device, name] : DEVICES) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(pictures));
      DoublePress hand(GameType::Survival, pictures);
      TestPlay& play = hand.Play;
      // The pond is a single block of water let into the ground, one cell nearer than Spot. The
      // post stands two cells to the side, out of its way.
      const Vector3i pond = hand.Spot + Vector3i(0, -1, -1), post = hand.Spot + Vector3i(2, 0, 0);
      play.Set(pond, BlockData(Flowing_Water, 0));
      play.Set(post, Oak_Fence);
      play.Give(Bucket);
      play.Tick(5);
      // If both halves counted, the second would empty the bucket again and the pond would be
      // back.
      hand.PressAt(ToV3(pond) + Vec3(0, 0.3f, 0), device, rhythm);
      EXPECT_EQ(play.Carries(Water_Bucket), 1);
      EXPECT_EQ(play.Id(pond), Air);
      // The hole holds no water to aim at now, so he aims at its far wall, 0.5 behind the middle.
      // What is poured against that face lands in the hole.
      hand.PressAt(ToV3(pond) + Vec3(0, 0.2f, 0.5f), device, rhythm);
      EXPECT_EQ(play.Carries(Bucket), 1);
      EXPECT_EQ(play.Id(pond), Flowing_Water);

      auto& cow = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Cow, post + Vector3i(1, 0, 2)));
      // The lead is put on by a direct call, so the double press below has just the tying to do.
      cow.DoUsableAction(play.Give(Lead), &play.Player());
      ASSERT_TRUE(cow.LeadKnot);
      hand.PressAt(ToV3(post), device, rhythm);
      ASSERT_TRUE(cow.LeadKnot);
      EXPECT_EQ(cow.LeadKnot->PlayerId, "") << "a post holds it";
    }
}

// Two double presses with a second between them: the first gives the helmet away and leaves 0 in
// the backpack, the next takes it back and leaves 1. Halves that both counted would give 1 after
// the first.
TEST(DoublePressTest, LeavesTheHelmetOnItsStand) {
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    DoublePress hand(GameType::Survival, 20);
    TestPlay& play = hand.Play;
    const Entity& stand = *play.Spawn(EntityId::ArmorStand, hand.Spot - Vector3i::Forward);
    play.Give(ItemId::Iron_Helmet);
    play.Tick(hand.Ticks);
    for (const int left : {0, 1}) {  // and back into the empty hand
      hand.PressAt(stand.RealBoundBox().Center() + Vec3(0, 0.5f, 0), device, QUICK);
      EXPECT_EQ(play.Carries(ItemId::Iron_Helmet), left);
    }
  }
}

// Four double presses name four corners and so make two boxes. Were both halves corners, each
// double press would finish a box of a single cell, and 4 blocks would stand instead of 18.
TEST(DoublePressTest, NamesOneCornerOfABox) {
  for (const auto& [pictures, rhythm] : PACES)
    for (const auto& [device, name] : DEVICES) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(pictures));
      DoublePress hand(GameType::Creative, pictures);
      TestPlay& play = hand.Play;
      play.Services().GameSettings()->SetBuildMode(int(BuildMode::Rectangle));
      play.Give(ItemId::Stone);
      play.Tick(hand.Ticks);
      hand.Changed.clear();
      for (const Vector3i corner : {Vector3i(-3, 0, 0), {-1, 0, 2}, {1, 0, 0}, {3, 0, 2}})
        hand.PressAt(ToV3(hand.Spot + corner) - Vec3(0, 0.5f, 0), device, rhythm);
      // The boxes cover x from -3 to -1 and from 1 to 3. The row at x = 0 between them stays empty
      // unless the second corner of one box is taken for the first of the next.
      for (int x = -3; x <= 3; ++x)
        for (int z = 0; z <= 2; ++z)
          EXPECT_EQ(play.Id(hand.Spot + Vector3i(x, 0, z)), x == 0 ? ItemId::Air : ItemId::Stone) << x << " " << z;
      // Two boxes of 3 by 3. The loop above looks at this patch of floor only; the count finds
      // blocks that went elsewhere.
      EXPECT_EQ(hand.Changed.size(), 18u);
    }
}

// He holds dirt in front of a planned wall of planks. The first half of each press sets the
// planned block; dirt from the second half would make the count exceed 15.
TEST(DoublePressTest, BuildsNothingBesidesAPlan) {
  constexpr int WIDTH = 5, HEIGHT = 3;
  const auto plan = std::make_shared<Blueprint>();
  plan->Size = {WIDTH, HEIGHT, 1};
  // The list is flat and needs one entry for each cell of Size: 5 * 3 * 1 = 15.
  plan->Items.assign(WIDTH * HEIGHT, BlockData(ItemId::Wooden_Planks, 0));
  plan->SetName("Wall");
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    DoublePress hand(GameType::Creative, 20);
    TestPlay& play = hand.Play;
    BlueprintManager& guides = *play.Services().BlueprintManager();
    guides.SetShow(nullptr);
    // Two to the side of Spot, so that the wall of five has its middle there.
    const Vector3i corner = hand.Spot + Vector3i(-2, 0, 1);
    guides.CreateBlueprintInstance(
        Blueprint::Build(play.Services(), plan, DimensionType::Upper, corner, false, Blueprint::Rotation::Degree0));
    play.Give(ItemId::Dirt);
    play.Tick(5);
    hand.Changed.clear();
    for (int i = 0; i < WIDTH * HEIGHT; ++i) {
      // The lowest row comes first, from high x to low: i = 0 is x 4 in row 0, and i = 7 is x 4 -
      // 2 = 2 in row 1.
      const Vector3i cell = corner + Vector3i(WIDTH - 1 - i % WIDTH, i / WIDTH, 0);  // away from the mark
      // He aims near an upper corner of the front of the cell, on alternating sides, where a
      // slight error would already hit a neighbour.
      play.Aim(ToV3(cell) + Vec3(i % 2 ? 0.4f : -0.4f, 0.4f, -0.4f));
      // There is no second of rest as in PressAt. The next cell is pressed 2 ticks after this one
      // and must count all the same, because it is another cell.
      hand.Press(device, QUICK);
      EXPECT_EQ(play.Id(cell), ItemId::Wooden_Planks) << cell;
    }
    EXPECT_EQ(hand.Changed.size(), WIDTH * HEIGHT);
  }
}

// The first half opens the door, and the same aim can then reach the zombie behind it. The second
// half must not throw the potion there.
TEST(DoublePressTest, ThrowsNothingAtTheZombieInTheDoorway) {
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    DoublePress hand(GameType::Survival, 20);
    TestPlay& play = hand.Play;
    play.Give(ItemId::Wooden_door);
    play.Tap(ToV3(hand.Spot) - Vec3(0, 0.5f, 0));
    play.Give(ItemId::Splash_Potion, 5);
    const auto& foe = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Zombie, hand.Spot + Vector3i::Forward));
    play.Tick(10);
    hand.PressAt(ToV3(hand.Spot), device, QUICK);
    EXPECT_EQ(play.Carries(ItemId::Splash_Potion), 5);
    // Two truths are compared: a finger must have hurt the zombie, and the other devices must not
    // have.
    EXPECT_EQ(foe.CurHealth() < foe.MaxHealth(), device == Device::Finger) << "a tap strikes it, too";
  }
}

// The other side: quick presses that are meant, one for each thing.
TEST(DoublePressTest, CountsEachOfSeveralThings) {
  using enum ItemId;
  constexpr int COUNT = 4;
  for (const int pictures : {10, 60})
    for (const auto& [device, name] : DEVICES) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(pictures));
      DoublePress hand(GameType::Survival, pictures);
      TestPlay& play = hand.Play;
      // Gives one quick press to each of the four cells from x = -1 to 2. With a pause of 0.1 s
      // they follow each other as fast as the halves of a double press; what tells them apart is
      // the place.
      const auto each = [&](Vec3 offset) {
        for (int i = 0; i < COUNT; ++i) {
          play.Aim(ToV3(hand.Spot + Vector3i(i - 1, 0, 1)) + offset);
          hand.Press(device, QUICK, 1);
        }
      };
      // Adds up the truths, so it tells in how many of the same four cells the condition holds.
      const auto count = [&](auto fits) {
        int found = 0;
        for (int i = 0; i < COUNT; ++i) found += fits(hand.Spot + Vector3i(i - 1, 0, 1));
        return found;
      };
      // The wall reaches from x = -1 to 4, wider than the four levers need, because a torch is set
      // at x = 3 later on.
      play.Fill(hand.Spot + Vector3i(-1, 0, 2), hand.Spot + Vector3i(COUNT, 2, 2), BlockData(Stone, 0));
      play.Give(Lever, COUNT);
      play.Tick(hand.Ticks);
      each({0, 0.2f, 0.5f});
      EXPECT_EQ(count([&](Vector3i at) { return play.Id(at) == Lever; }), COUNT);
      // The first round aimed at the wall itself, 0.5 behind the middle of the cell. This one
      // stops 0.1 short of it, at the levers that now hang there, and switches each on.
      each({0, 0.1f, 0.4f});
      EXPECT_EQ(count([&](Vector3i at) { return play.At(at).AdditionalData() == 1; }), COUNT) << "a code of levers";
      play.Fill(hand.Spot + Vector3i(-1, 0, 1), hand.Spot + Vector3i(COUNT, 0, 1), BlockData());

      // COUNT - 2 is 2, so there are four blocks of water, one for each bucket. The aim at -0.7
      // below is 0.2 under the upper rim of their cells.
      play.Fill(hand.Spot + Vector3i(-1, -1, 1), hand.Spot + Vector3i(COUNT - 2, -1, 1), BlockData(Flowing_Water, 0));
      play.Give(Bucket, COUNT);
      each({0, -0.7f, 0});
      EXPECT_EQ(play.Carries(Water_Bucket), COUNT);

      play.Give(Torch, 2);
      for (const int side : {-1, 3}) {
        // The aim is the front of the wall one block up, so the torch belongs in the cell before
        // it, at z = 1. The two places are four cells apart.
        play.Aim(ToV3(hand.Spot + Vector3i(side, 1, 2)) - Vec3(0, 0, 0.5f));
        hand.Press(device, QUICK, 1);
        EXPECT_EQ(play.Id(hand.Spot + Vector3i(side, 1, 1)), Torch);
      }
    }
}

TEST(DoublePressTest, CountsWhatIsMeant) {
  using enum ItemId;
  DoublePress hand(GameType::Survival, 20);
  TestPlay& play = hand.Play;
  const Vector3i left = hand.Spot, right = left + Vector3i(1, 0, 0);
  // A shut door is thin in z, an open one thin in x. The box tells this for both leaves, whichever
  // way each one turns.
  const auto isOpen = [&](Vector3i door) {
    return play.At(door).GetBoundBox().Size.x < play.At(door).GetBoundBox().Size.z;
  };
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    for (const Vector3i door : {left, right}) {
      play.Give(Wooden_door);
      play.Tap(ToV3(door) - Vec3(0, 0.5f, 0));
      ASSERT_EQ(play.Id(door), Wooden_door);
    }
    play.Give(Dirt);
    play.Tick(10);
    // Both leaves of a double door, where they meet.
    for (const float side : {0.4f, 0.6f}) {
      // The doors meet at 0.5: 0.4 is still the left leaf, 0.6 already the right one. The aims are
      // a mere 0.2 apart, yet each press has a door of its own and counts.
      play.Aim(ToV3(left) + Vec3(side, 0, 0));
      hand.Press(device, QUICK, 1);
    }
    EXPECT_TRUE(isOpen(left) && isOpen(right));
    play.Tick(20);
    // Somebody comes: he shuts it in a hurry.
    for (const bool opens : {false, true, false}) {
      play.Aim(ToV3(left) + play.At(left).GetBoundBox().Center);
      // A pause of 0.35 s is 7 ticks, longer than the halves of a double press are apart, so three
      // presses on the same leaf shut, open and shut it.
      hand.Press(device, {0.05f, 0.35f}, 1);
      EXPECT_EQ(isOpen(left), opens);
    }
    // Both halves of both doors go, so that the next device can place its own.
    for (const Vector3i door : {left, right}) play.Fill(door, door + Vector3i::Up, BlockData());
  }
}

// Whoever holds a press means it: 0.2 s after he has opened a door, he draws his bow or eats.
TEST(DoublePressTest, UsesTheThingInHandWhenTheSecondPressLasts) {
  using enum ItemId;
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    DoublePress hand(GameType::Survival, 20);
    TestPlay& play = hand.Play;
    play.Give(Wooden_door);
    play.Tap(ToV3(hand.Spot) - Vec3(0, 0.5f, 0));
    play.Give(Arrow, 2);
    // The bow spends an arrow, the apple itself. That is why the count before is taken after the
    // thing has been given.
    for (const auto& [held, spent] : {std::pair{Bow, Arrow}, {Golden_Apple, Golden_Apple}}) {
      play.Give(held);
      const int before = play.Carries(spent);
      play.Tick(hand.Ticks);
      play.Aim(ToV3(hand.Spot) + play.At(hand.Spot).GetBoundBox().Center);
      hand.Press(device, {0.1f, 0.2f}, 1);
      // Kept after the door has been opened, for the long press that follows may use the thing in
      // hand but must leave the door as it is.
      const BlockData door = play.At(hand.Spot);
      // Held for 60 ticks. It begins 4 ticks after the press on the door, soon enough to be a
      // second half, and its length alone shows that it is meant.
      hand.Press(device, {3, 1}, 1);
      EXPECT_EQ(play.Carries(spent), before - 1);
      EXPECT_TRUE(play.At(hand.Spot).SameBytes(door));
      hand.PressAt(ToV3(hand.Spot) + door.GetBoundBox().Center, device, SINGLE, 1);  // shuts it
    }
  }
}

// From afar its ends are 4 degrees apart.
TEST(DoublePressTest, CountsBothEndsOfAShortLine) {
  // From z = 4 to z = 7, both ends counted, a line is 4 blocks long.
  constexpr Vector3i LINE(0, 0, 3);
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    DoublePress hand(GameType::Creative, 20);
    TestPlay& play = hand.Play;
    play.Services().GameSettings()->SetBuildMode(int(BuildMode::Line));
    play.Give(ItemId::Stone);
    play.Tick(hand.Ticks);
    hand.Changed.clear();
    for (const int x : {-2, 0, 2})
      for (const Vector3i end : {Vector3i(x, 0, 4), Vector3i(x, 0, 4) + LINE}) {
        play.Aim(ToV3(hand.Spot + end) - Vec3(0, 0.5f, 0));
        // The ends are pressed 4 ticks apart, in the time of a double press. The small turn
        // between them has to be enough to make them two presses.
        hand.Press(device, {0.1f, 0.2f}, 1);
        // After the first end nothing may stand there yet, since it only names a point. After the
        // second, the one with z above 4, the line is built.
        EXPECT_EQ(play.Id(hand.Spot + end), end.z > 4 ? ItemId::Stone : ItemId::Air) << x;
      }
    // Three lines of 4 blocks.
    EXPECT_EQ(hand.Changed.size(), 12u);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
