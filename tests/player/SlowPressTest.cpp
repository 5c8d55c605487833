// Slow hands press for 0.8 s, with a mouse, a pad or a finger. That does what a quick press does, and nothing else.
#include <gtest/gtest.h>

#include <unordered_set>

#include "blueprints/guides/BlueprintManager.h"
#include "blueprints/model/Blueprint.h"
#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"
#include "engine/platform/Window.h"
#include "entities/LivingCreature.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/buttons/MoveControlButtonsBase.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/records/LeadData.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/PressingHand.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

using Kind = Engine::RawEvent::Kind;

// With 20 ticks to the second this is 16 x 0.05 s. It lies beyond the 10 ticks up to which a
// finger still builds in the tests below, so a finger that presses this long counts as holding on.
constexpr int SLOW = 16;  // ticks

constexpr Vector3i PLACE = TestPlay::START + Vector3i(0, 0, 3);

// Hides the base's Press to give it defaults, and passes the values on unchanged. A call without
// numbers is one slow press with a pause of 3 ticks after it; tests about taps hand in their own
// ticks.
struct SlowHand : PressingHand {
  explicit SlowHand(KitloCore::GameType type) : PressingHand({.GameType = type}) {}
  void Press(Device device, bool digs, int ticks = SLOW, int pause = 3) {
    PressingHand::Press(device, digs, ticks, pause);
  }
};

// Each block is set with a quick tap and then used with a slow press while dirt is in hand. A
// press that counted twice would show: the door would be shut again, or dirt would lie somewhere.
TEST(SlowPressTest, UsesABlockAndBuildsNothing) {
  using enum ItemId;
  struct Case {
    ItemId Id;
    Engine::Vec3 Placed, Used;  // where he taps to place it, and where he presses; from the middle of its cell
  };
  // Offsets from the middle of the cell: y = -0.5 is the top of the block below, and z = 0.5 is
  // the near face of the block behind.
  constexpr Engine::Vec3 FLOOR(0, -0.5f, 0), WALL(0, 0, 0.5f);
  constexpr Case CASES[] = {{Wooden_door, FLOOR, {0, 0, 0}},
                            {Oak_fence_gate, FLOOR, {0, 0.2f, 0}},
                            {Wooden_Trapdoor, {0, 0.3f, 0.5f}, {0, 0.4f, 0}},
                            {Lever, WALL, {0, 0, 0.4f}},
                            {Stone_Button, WALL, {0, 0, 0.45f}},
                            {Chest, FLOOR, {0, 0, 0}}};
  for (const auto type : {KitloCore::GameType::Survival, KitloCore::GameType::Creative}) {
    SlowHand hand(type);
    TestPlay& play = hand.Play;
    for (const auto& [device, name] : DEVICES)
      for (const Case& c : CASES) {
        SCOPED_TRACE(std::string(name) + " " + ToString(c.Id));
        // Things that hang need a stone behind them. A case with Placed.z above 0 gets one, and
        // for the others the cell is emptied again, since one game runs through the whole list.
        play.Set(PLACE + Vector3i::Forward, c.Placed.z > 0 ? Stone : Air);
        play.Give(c.Id);
        play.Tap(ToV3(PLACE) + c.Placed);
        ASSERT_EQ(play.Id(PLACE), c.Id);
        // Dirt can be built with, so a press that went on to build after using the block would
        // leave a place in Changed.
        play.Give(Dirt);
        play.Tick(4);
        // Setting the block up has left its own traces, so both records are emptied after it and
        // before the press that counts.
        play.Screens.clear();
        hand.Changed.clear();
        const BlockData before = play.At(PLACE);
        play.Aim(ToV3(PLACE) + c.Used);
        hand.Press(device, false);
        // A chest keeps its bytes and shows its panel instead. For the rest the bytes must differ,
        // which also fails when one press switches a block on and off again.
        EXPECT_TRUE(!play.At(PLACE).SameBytes(before) || play.HasShown(PanelType::ChestPanel));
        EXPECT_EQ(hand.Changed.size(), 0u);
        // An open chest panel would still be there in the next case, so it is closed before the
        // cells are emptied. Two cells are cleared because a door is two high.
        UIManager::Instance().ReturnToMainPanel();
        play.Tick(2);
        play.Fill(PLACE, PLACE + Vector3i::Up, BlockData());
      }
  }
}

// Whatever he holds: he eats, shoots and throws only when he holds on.
TEST(SlowPressTest, AFingerUsesTheBlockBeforeTheThingInHand) {
  using enum ItemId;
  SlowHand hand(KitloCore::GameType::Survival);
  TestPlay& play = hand.Play;
  // A hungry player can eat, so the apple would really be gone if the finger used it instead of
  // the block.
  play.Player().PlayerStats()->SetHunger(10);
  for (const ItemId held : {Apple, Potion, Bow, Crossbow, Splash_Potion, Snowball, Fishing_Rod})
    for (const ItemId used : {Wooden_door, Chest, Crafting_Table}) {
      SCOPED_TRACE(ToString(held) + " " + ToString(used));
      play.Player().Backpack()->Clear(false);
      play.Give(used);
      play.Tap(ToV3(PLACE) - Engine::Vec3(0, 0.5f, 0));
      ASSERT_EQ(play.Id(PLACE), used);
      // Arrows come along in every round, so that a bow or crossbow could shoot if the press
      // reached it.
      play.Give(Arrow, 5);
      play.Give(held, held == Bow || held == Crossbow || held == Fishing_Rod ? 1 : 3);
      // The crossbow is drawn for 40 ticks beforehand, aimed six cells above the block, so that a
      // mere touch could fire it.
      if (held == Crossbow) play.Hold(PLACE + Vector3i::Up * 6, 40);
      // Counted after the crossbow has been drawn, so an arrow spent on loading is not taken for a
      // shot.
      const int count = play.Carries(held), arrows = play.Carries(Arrow);
      play.Tick(20);
      play.Screens.clear();
      const BlockData before = play.At(PLACE);
      play.Aim(ToV3(PLACE));
      // 9 ticks are 0.45 s, still within the time in which a finger builds and uses blocks.
      hand.Press(Device::Finger, false, 9);
      // Three kinds of block give three kinds of proof: the door has other bytes, and the chest
      // and the table each bring up a panel.
      EXPECT_TRUE(!play.At(PLACE).SameBytes(before) || play.HasShown(PanelType::ChestPanel) ||
                  play.HasShown(PanelType::InventoryPanel));
      EXPECT_EQ(play.Carries(held), count);
      EXPECT_EQ(play.Carries(Arrow), arrows);
      // Casting the rod would not change how many rods he carries, so the bobber is looked for as
      // well.
      EXPECT_FALSE(play.Player().Bobber());
      UIManager::Instance().ReturnToMainPanel();
      play.Tick(10);
      play.Fill(PLACE, PLACE + Vector3i::Up, BlockData());
    }
}

// One press throws one potion, however many ticks it lasts. The three lengths are 0.1 s, 0.35 s
// and 0.8 s.
TEST(SlowPressTest, ThrowsOnePotion) {
  SlowHand hand(KitloCore::GameType::Survival);
  TestPlay& play = hand.Play;
  // High and far away, so that no block within reach takes the press for itself.
  play.Aim(ToV3(PLACE) + Engine::Vec3(0, 8, 20));
  for (const auto& [device, name] : DEVICES)
    for (const int ticks : {2, 7, SLOW}) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(ticks));
      play.Give(ItemId::Splash_Potion, 3);
      // Potions left from earlier rounds pile up, so the count is taken anew after each gift and
      // compared with itself less one.
      const int before = play.Carries(ItemId::Splash_Potion);
      hand.Press(device, false, ticks, 20);
      EXPECT_EQ(play.Carries(ItemId::Splash_Potion), before - 1);
    }
}

// Ten taps of 3 to 10 ticks each set one stone, while a press of 12 ticks digs. The pauses between
// them go down to a single tick, so that quick taps must still count one by one.
TEST(SlowPressTest, AFingerBuildsForHalfASecondAndDigsLater) {
  constexpr int TAPS[] = {3, 10, 7, 6, 9, 5, 8, 7, 6, 10}, DIGS = 12;  // ticks
  for (const auto type : {KitloCore::GameType::Survival, KitloCore::GameType::Creative})
    for (const int pause : {1, 3, 8}) {
      SCOPED_TRACE(pause);
      SlowHand hand(type);
      TestPlay& play = hand.Play;
      play.Give(ItemId::Stone, 20);
      for (int i = 0; i < 10; ++i) {
        // Five columns in two rows: i = 0 gives (-2, 0), and i = 7 gives 7 % 5 - 2 = 0 and 7 / 5 =
        // 1, the stone above PLACE. The lower row must come first, since the upper stones are
        // tapped onto it.
        const Vector3i place = PLACE + Vector3i(i % 5 - 2, i / 5, 0);
        play.Aim(ToV3(place) - Engine::Vec3(0, 0.5f, 0));
        hand.Press(Device::Finger, false, TAPS[i], pause);
        EXPECT_EQ(play.Id(place), ItemId::Stone) << TAPS[i];
      }
      EXPECT_EQ(hand.Changed.size(), 10u);
      play.Give(ItemId::Torch, 5);
      // This is the near face of the stone at PLACE, so the torch lands in the cell before it, and
      // that is the eleventh place.
      play.Aim(ToV3(PLACE) - Engine::Vec3(0, 0, 0.5f));
      hand.Press(Device::Finger, false, 9, pause);
      EXPECT_EQ(play.Id(PLACE - Vector3i::Forward), ItemId::Torch);
      EXPECT_EQ(hand.Changed.size(), 11u);

      play.Aim(ToV3(PLACE + Vector3i::Up) - Engine::Vec3(0, 0, 0.5f));
      hand.Press(Device::Finger, true, DIGS);
      const bool isCreative = type == KitloCore::GameType::Creative;
      // Both presses last 12 ticks. In creative mode that breaks the stone, and in survival the
      // stone withstands so short a dig with a torch in hand.
      EXPECT_EQ(play.Id(PLACE + Vector3i::Up), isCreative ? ItemId::Air : ItemId::Stone);
      EXPECT_EQ(hand.Changed.size(), 11u);  // its place has changed before
    }
}

// A short touch strikes either creature. At 9 ticks the zombie is still struck, but the cow, for
// which he holds wheat, is already fed; at 16 ticks the zombie is left alone. Each case has a game
// of its own, so no creature is left over from the last one.
TEST(SlowPressTest, AFingerStrikesAFoeForHalfASecondAndFeedsACowLater) {
  struct Case {
    EntityId Id;
    int Ticks;
    bool IsHurt;
  };
  for (const Case& c : {Case{EntityId::Zombie, 3, true},
                        {EntityId::Zombie, 9, true},
                        {EntityId::Zombie, SLOW, false},
                        {EntityId::Cow, 3, true},
                        {EntityId::Cow, 9, false},
                        {EntityId::Cow, SLOW, false}}) {
    SCOPED_TRACE(ToString(c.Id) + " " + std::to_string(c.Ticks));
    SlowHand hand(KitloCore::GameType::Survival);
    TestPlay& play = hand.Play;
    // The cast to a reference throws if the creature is not a living one, so the test stops there
    // and does not read a wrong health.
    const auto& met = dynamic_cast<LivingCreature&>(*play.Spawn(c.Id, PLACE - Vector3i::Forward));
    play.Give(ItemId::Wheat, 2);
    play.Tick(10);
    play.Aim(met.RealBoundBox().Center());
    const float health = met.CurHealth();
    hand.Press(Device::Finger, false, c.Ticks);
    EXPECT_EQ(met.CurHealth() < health, c.IsHurt);
    // Of two pieces of wheat a fed cow takes one, and a struck cow or a zombie takes none.
    EXPECT_EQ(play.Carries(ItemId::Wheat), c.Id == EntityId::Cow && !c.IsHurt ? 1 : 2);
    EXPECT_EQ(hand.Changed.size(), 0u);
  }
}

// The cart stands on rails and he holds dirt, so a press that goes on after he has boarded could
// build or break something. Changed must stay empty.
TEST(SlowPressTest, BoardsACartAndLeavesTheRails) {
  for (const auto type : {KitloCore::GameType::Survival, KitloCore::GameType::Creative}) {
    SlowHand hand(type);
    TestPlay& play = hand.Play;
    for (const auto& [device, name] : DEVICES) {
      SCOPED_TRACE(name);
      // The ride may have carried him off, so for each device he is put back and the three rails
      // are laid again.
      play.Stand(TestPlay::START);
      play.Fill(PLACE - Vector3i(1, 0, 0), PLACE + Vector3i(1, 0, 0), BlockData(ItemId::Rail, 0));
      Entity* cart = play.Spawn(EntityId::Cart, PLACE);
      ASSERT_TRUE(cart);
      play.Give(ItemId::Dirt);
      play.Tick(20);
      hand.Changed.clear();
      play.Aim(cart->Position() + Engine::Vec3(0, 0.5f, 0));
      hand.Press(device, false);
      EXPECT_TRUE(play.Player().PlayerMob()->Vehicle());
      EXPECT_EQ(hand.Changed.size(), 0u);
      play.Player().UseEntity();
      play.Tick(20);
      // The next device spawns its own cart on the same cell, so this one has to be gone by then.
      cart->Dispose();
      play.Tick(2);
    }
  }
}

TEST(SlowPressTest, ReadsOnceThatCartsAndCreaturesRestAmongFriends) {
  struct Case {
    EntityId Id;
    ItemId Held;
    bool IsTold;         // by the key for actions, and by a finger that rests on it
    bool IsToldByPress;  // of the button that builds
    bool IsTied = false;
  };
  constexpr Case CASES[] = {
      {EntityId::Cart, ItemId::Air, true, true},        {EntityId::CartChest, ItemId::Dirt, true, true},
      {EntityId::Cow, ItemId::Wheat, true, true},       {EntityId::Cow, ItemId::Dirt, false, false},
      {EntityId::Chicken, ItemId::Wheat, false, false}, {EntityId::Horse, ItemId::Air, true, true},
      {EntityId::Horse, ItemId::Dirt, true, false},     {EntityId::Farmer, ItemId::Bow, true, false},
      {EntityId::Cow, ItemId::Air, true, true, true},   {EntityId::Cow, ItemId::Dirt, true, false, true},
      {EntityId::IronGolem, ItemId::Lead, true, true},  {EntityId::Creeper, ItemId::Flint_and_Steel, true, true},
      {EntityId::Zombie, ItemId::Wheat, false, false},  {EntityId::IronGolem, ItemId::Air, false, false}};
  SlowHand hand(KitloCore::GameType::Creative);
  TestPlay& play = hand.Play;
  // A wall of 7 x 3 stones just behind the creature. When a press does not concern the creature,
  // dirt can be built against this wall, and that shows in Changed.
  play.Fill(PLACE + Vector3i(-3, 0, 1), PLACE + Vector3i(3, 2, 1), BlockData(ItemId::Stone, 0));
  ShareGame(play.Services(), true);
  // Returns how often the notice was shown. Compared with a bool, true means exactly 1, so a
  // notice shown twice by one press fails too.
  const auto isRead = [&] {
    return std::ranges::count_if(play.Screens, [](const TestPlay::Screen& screen) {
      const auto notice = As<PopUpNotificationPanelOptions>(screen.Options);
      return notice && notice->UiElement == UIElement::RestsTogether;
    });
  };
  for (const Case& c : CASES) {
    // A case with Air stands for empty hands, so what the last case gave him must go.
    play.Player().Backpack()->Clear(false);
    if (c.Held != ItemId::Air) play.Give(c.Held);
    // These are char pointers, so the branches below compare them as string_view, by their text
    // and not by their address.
    for (const char* device : {"key", "mouse", "finger"}) {
      SCOPED_TRACE(ToString(c.Id) + " " + ToString(c.Held) + " " + device);
      Entity* met = play.Spawn(c.Id, PLACE);
      ASSERT_TRUE(met);
      // The player himself holds the lead. It makes the difference for a cow and dirt: untied she
      // gives no notice, tied she gives one to the key.
      if (c.IsTied)
        dynamic_cast<LivingCreature&>(*met).LeadKnot =
            std::make_shared<LeadData>(LeadData{play.Player().PlayerId(), {}});
      play.Tick(10);
      play.Aim(met->RealBoundBox().Center());
      play.Screens.clear();
      hand.Changed.clear();
      if (device == std::string_view("key")) {
        for (const auto what : {Kind::KeyDown, Kind::KeyUp}) {
          play.Game().App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::F)});
          play.Tick(SLOW);
        }
        EXPECT_EQ(isRead(), c.IsTold);
      } else if (device == std::string_view("mouse")) {
        hand.Press(Device::Mouse, false);
        EXPECT_EQ(isRead(), c.IsToldByPress);
        // Dirt is built when the press has not been told off: for a cow or a horse it is, for a
        // cart with a chest it is not.
        EXPECT_EQ(!hand.Changed.empty(), c.Held == ItemId::Dirt && !c.IsToldByPress) << "he builds behind it";
        // Walks over a copy, so the loop stays valid even if Set changes the set it came from.
        for (const Vector3i place : std::unordered_set(hand.Changed)) play.Set(place, ItemId::Air);
      } else {
        hand.Press(Device::Finger, false);
        const bool isFight = c.Held == ItemId::Bow || c.Id == EntityId::Creeper;
        EXPECT_EQ(isRead(), c.IsTold && !isFight) << "he draws a bow, or strikes";
      }
      play.Services().EntityLifeCycleSystem()->DisposeEntity(met->Chunk(), *met);
      play.Tick(2);
    }
  }
}

// Whoever rises by single presses stays in the air.
TEST(SlowPressTest, TakesOffByTwoSlowJumpsAndLandsByQuickOnes) {
  SlowHand hand(KitloCore::GameType::Creative);
  TestPlay& play = hand.Play;
  const auto buttons =
      UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel)->Root()->Find<MoveControlButtonsPlayer>(true);
  // A finger uses the buttons on the screen and a pad its A button. What remains, the mouse, goes
  // with the space key.
  const auto jump = [&](Device device, bool isDown) {
    if (device == Device::Finger) return isDown ? buttons->RaiseJumpDown() : buttons->RaiseJumpUp();
    Engine::RawEvent event{.What = isDown ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(Engine::Key::Space)};
    if (device == Device::Pad)
      event = {.What = isDown ? Kind::PadDown : Kind::PadUp, .Code = uint16_t(Engine::PadButton::A)};
    play.Game().App().Window()->Received.Raise(event);
  };
  struct Case {
    int Ticks;  // from the first press to the second
    bool Flies;
  };
  for (const auto& [device, name] : DEVICES)
    for (const Case& c : {Case{10, false}, {8, true}, {8, true}, {4, false}}) {
      SCOPED_TRACE(std::string(name) + " " + std::to_string(c.Ticks));
      // The first wait parts the two presses. The second, 30 ticks, is longer than the 10 that
      // already part them too far, so no press pairs with one of the next case.
      for (const int wait : {c.Ticks, 30}) {
        jump(device, true);
        play.Tick(2);
        jump(device, false);
        // The 2 ticks the button was down belong to the distance: for 8, that is 2 + 6 from press
        // to press.
        play.Tick(wait - 2);
      }
      EXPECT_EQ(play.Player().PlayerMob()->InSoarState(), c.Flies);
    }
}

// Whoever turns to the next block digs along a wall, and whoever holds on digs into it.
TEST(SlowPressTest, LeavesDiggingQuick) {
  SlowHand hand(KitloCore::GameType::Creative);
  TestPlay& play = hand.Play;
  const Vector3i wall = TestPlay::START + Vector3i(-3, 1, 3);
  // 7 wide and 13 deep, so that the dig into the wall has enough stone behind the first layer.
  play.Fill(wall, wall + Vector3i(6, 0, 12), BlockData(ItemId::Stone, 0));
  play.Tick(2);
  hand.Changed.clear();
  const auto send = [&](Kind what) { play.Game().App().Window()->Received.Raise({.What = what, .Code = 0}); };
  play.Aim(ToV3(wall));
  send(Kind::PointerDown);
  for (int x = 0; x < 7; ++x) {
    play.Aim(ToV3(wall + Vector3i(x, 0, 0)));
    play.Tick(5);
  }
  EXPECT_EQ(hand.Changed.size(), 7u);
  play.Aim(ToV3(wall + Vector3i(3, 0, 0)));
  play.Tick(20);
  EXPECT_GE(hand.Changed.size(), 10u);
  send(Kind::PointerUp);
}

// Behind the roof is another one.
TEST(SlowPressTest, DigsOneBlockOfARoof) {
  SlowHand hand(KitloCore::GameType::Creative);
  TestPlay& play = hand.Play;
  const Vector3i roof = TestPlay::START + Vector3i(0, 3, 2);
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    for (const int height : {0, 2}) {
      const Vector3i middle = roof + Vector3i(0, height, 0);
      // Filled anew for each device, which also mends the holes the last one made.
      play.Fill(middle - Vector3i(3, 0, 3), middle + Vector3i(3, 0, 3), BlockData(ItemId::Stone, 0));
    }
    play.Tick(2);
    hand.Changed.clear();
    for (const size_t press : {1, 2}) {
      // The same point both times: first the underside of the lower roof, then a hole through
      // which the second press meets the upper one.
      play.Aim({roof.x, float(roof.y) - 0.5f, roof.z});
      hand.Press(device, true);
      EXPECT_EQ(hand.Changed.size(), press);
    }
  }
}

// He holds dirt, yet each frame must get the block the plan names, and each slow press must fill
// one frame and leave its neighbours empty.
TEST(SlowPressTest, FillsTheFramesOfABuildingPlan) {
  SlowHand hand(KitloCore::GameType::Creative);
  TestPlay& play = hand.Play;
  BlueprintManager& guides = *play.Services().BlueprintManager();
  guides.SetShow(nullptr);
  const auto plan = std::make_shared<Blueprint>();
  plan->Size = {5, 2, 1};
  plan->Items.assign(5, BlockData(ItemId::Wooden_Planks, 0));
  // resize keeps the five planks and adds five slabs, so items 0 to 4 are the lower row and 5 to 9
  // the upper.
  plan->Items.resize(10, BlockData(ItemId::Stone_Slab, 0).WithHeight(7).WithAdditional(1));  // the upper halves
  plan->SetName("Wall");
  const Vector3i corner = TestPlay::START + Vector3i(-2, 0, 4);
  play.Give(ItemId::Dirt);
  for (const auto& [device, name] : DEVICES) {
    SCOPED_TRACE(name);
    guides.CreateBlueprintInstance(
        Blueprint::Build(play.Services(), plan, DimensionType::Upper, corner, false, Blueprint::Rotation::Degree0));
    play.Tick(5);
    hand.Changed.clear();
    for (size_t i = 0; i < 10; ++i) {
      // i = 0 is the frame at x = 4 below, and i = 9 the one at x = 0 above. The plan is compared
      // at i although x runs backwards, which works because each row holds one kind of block.
      const Vector3i frame = corner + Vector3i(4 - int(i) % 5, int(i) / 5, 0);  // away from the mark
      // 0.3 above the middle lies in the upper half of the cell, where the slabs of the second row
      // are.
      play.Aim({frame.x, float(frame.y) + 0.3f, frame.z});
      hand.Press(device, false);
      EXPECT_EQ(play.Id(frame), plan->Items[i].ItemId()) << frame;
      EXPECT_EQ(hand.Changed.size(), i + 1);
    }
    play.Fill(corner, corner + Vector3i(4, 1, 0), BlockData());
    play.Tick(5);
  }
}

}  // namespace
}  // namespace Qel::Quarvo
