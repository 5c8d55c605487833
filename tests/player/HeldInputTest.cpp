// Held keys and buttons are let go when input ends, and a short click is a click.
#include <gtest/gtest.h>

#include "building/BuildManager.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/base/Maths.h"
#include "engine/input/Mouse.h"
#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/RectNode.h"
#include "entities/LivingCreature.h"
#include "entities/species/tame/Horse.h"
#include "entities/vehicles/ArmorStand.h"
#include "entities/vehicles/IVehicle.h"
#include "helpers/values/Conversions.h"
#include "input/body/PlayerMob.h"
#include "input/buttons/MakeBlueprintControlButtons.h"
#include "input/camera/CameraController.h"
#include "input/devices/CompositeInputController.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "player/life/PlayerTeleportationController.h"
#include "player/stats/IArmor.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IControllable.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "ui/framework/UIManager.h"
#include "ui/items/ItemViewers.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

// Input ends while a finger is on the button, so nobody reports that it is lifted. Both the run
// and the button itself have to be reset by the input.
TEST(HeldInputTest, ButtonsOnTheScreenAreLetGo) {
  TestPlay play;
  auto& input = dynamic_cast<CompositeInputController&>(*play.Player().InputController());
  const Engine::ObjectRef object = Engine::SceneObject::Create("Buttons");
  const auto buttons = object->Add<MoveControlButtonsPlayer>();
  input.Subscribe(*buttons);
  play.Tick(2);
  ASSERT_TRUE(input.Acts());

  // Down, up and down again before one tick is the double tap that makes him run. The last down
  // stays without its up.
  buttons->RaiseDown(MoveButton::Forward);
  buttons->RaiseUp(MoveButton::Forward);
  buttons->RaiseDown(MoveButton::Forward);
  play.Tick();
  const PlayerMob& body = *play.Player().PlayerMob();
  EXPECT_TRUE(body.IsRunning());

  input.SetInGameplay(false);
  play.Tick(2);
  EXPECT_FALSE(body.IsRunning()) << "the next step would be a run";
  EXPECT_FALSE(buttons->IsDown(MoveButton::Forward));
  // The buttons are still needed for this call, so it has to come before their object is
  // destroyed.
  input.Unsubscribe(*buttons);
  Engine::Destroy(object);
}

// The stick makes him run when it has been at its end for some time. Once he runs, a weaker push
// keeps him running.
TEST(HeldInputTest, TheStickRunsOnlyAfterAWhileAtItsEnd) {
  TestPlay play;
  const Panel& hud = *UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel);
  const auto buttons = hud.Root()->Find<MoveControlButtonsPlayer>(true);
  const PlayerMob& body = *play.Player().PlayerMob();
  // Nothing is reset between calls: the stick stays where it was put and he goes on as he was. The
  // order of the checks below is therefore part of the test.
  const auto runsAfter = [&](float push, int ticks) {
    buttons->SetStick({0, push});
    play.Tick(ticks);
    return body.IsRunning();
  };
  // 4 ticks at the end are too short and 14 are enough. After that 0.7 keeps the run alive, though
  // 20 ticks of the same push had not started it, and 0.4 ends it.
  EXPECT_FALSE(runsAfter(1, 4));
  EXPECT_FALSE(runsAfter(0.7f, 20)) << "it was there for a moment only";
  EXPECT_TRUE(runsAfter(1, 14));
  EXPECT_TRUE(runsAfter(0.7f, 14));
  EXPECT_FALSE(runsAfter(0.4f, 2));

  // Who sneaks does not start to run, even after 20 ticks at the end, longer than the 14 that were
  // enough before.
  play.Player().EnableSneaking(true);
  EXPECT_FALSE(runsAfter(1, 20));
  EXPECT_TRUE(body.IsSneaking());
}

TEST(HeldInputTest, AClickWithinOneFrameCounts) {  // as pads of laptops send it, or slow frames make it
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  play.Give(ItemId::Dirt, 2);
  // Two cells ahead, on the floor. The aim below is half a block under its middle, which is the
  // top of the ground.
  const Vector3i place = TestPlay::START + Vector3i(0, 0, 2);
  play.Aim(Engine::Vec3(place.x, float(place.y) - 0.5f, place.z));
  const Engine::PixelSize screen = Engine::Screen::Size();
  const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
  // Both events are raised before the one tick, so when the frame looks at the button it is
  // already up again. The click must come from the events.
  for (const RawEvent::Kind what : {RawEvent::Kind::PointerDown, RawEvent::Kind::PointerUp})
    play.Game().App().Window()->Received.Raise({.What = what, .Code = 2, .Position = middle});
  play.Tick();
  EXPECT_EQ(play.Id(place), ItemId::Dirt);
  // A button that was still thought to be down would place the second block in this second.
  play.Tick(20);
  EXPECT_EQ(play.Carries(ItemId::Dirt), 1) << "it is let go, too";
}

TEST(HeldInputTest, AClickAtTheAirMovesTheArm) {
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  // 20 blocks up and 3 ahead there is nothing to hit, so the arm has to move for the click alone.
  play.Aim(Engine::Vec3(TestPlay::START.x, TestPlay::START.y + 20, TestPlay::START.z + 3));
  int strikes = 0;
  const auto seen = play.Player().AnimationChanged.Subscribe(
      [&](KitloCore::AnimantionType type, bool) { strikes += type == KitloCore::AnimantionType::Attack; });
  for (const RawEvent::Kind what : {RawEvent::Kind::PointerDown, RawEvent::Kind::PointerUp}) {
    play.Game().App().Window()->Received.Raise({.What = what, .Code = 0});
    play.Tick(5);
  }
  EXPECT_EQ(strikes, 1);
}

// Holds the button that builds and uses, for a good half second if nothing else is said.
void HoldBuild(TestPlay& play, int ticks = 12) {
  using Engine::RawEvent;
  const Engine::PixelSize screen = Engine::Screen::Size();
  const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
  // The same number of ticks passes after each event, so the default is 0.6 s down and then 0.6 s
  // up. When the call returns, the press is over and its effects can be checked at once.
  for (const RawEvent::Kind what : {RawEvent::Kind::PointerDown, RawEvent::Kind::PointerUp}) {
    play.Game().App().Window()->Received.Raise({.What = what, .Code = 2, .Position = middle});
    play.Tick(ticks);
  }
}

// Finds by the number of blocks where a click ends and a hold begins, and how fast a hold goes on.
TEST(HeldInputTest, ASlowClickPlacesOneBlockAndAHoldMore) {
  struct Case {
    int Ticks, Placed;  // 1/20 s
  };
  // Up to 11 ticks, 0.55 s, a press is one click. By 14 there is a second block, by 18 a third and
  // by 22 a fourth, so a hold adds one about every 4 ticks.
  for (const Case& c : {Case{1, 1}, {11, 1}, {14, 2}, {16, 2}, {18, 3}, {22, 4}}) {
    // Each case has a new game, so the count starts from ten blocks and the place is empty.
    TestPlay play{{.HasWindow = true}};
    play.Stand(TestPlay::START);
    play.Give(ItemId::Dirt, 10);
    play.Aim(Engine::Vec3(TestPlay::START.x, float(TestPlay::START.y) - 0.5f, TestPlay::START.z + 4));
    HoldBuild(play, c.Ticks);
    EXPECT_EQ(10 - play.Carries(ItemId::Dirt), c.Placed) << c.Ticks << " ticks";
  }
}

TEST(HeldInputTest, WithAFullBackpackAHorseIsTamedByMouseAndKeys) {  // that needs an empty hand
  TestPlay play{{.HasWindow = true}};
  ItemsHolder<Item>& backpack = *play.Player().Backpack();
  while (backpack.FreeSlots() > 0) backpack.Add(ItemSet::GetItemClone(ItemId::Stone_Axe, 0), 1, false);
  // There is no free slot left to put the thing in hand into. The number of axes, taken before the
  // key is pressed, shows that emptying the hand costs none.
  const int axes = play.Carries(ItemId::Stone_Axe);
  ASSERT_TRUE(play.Player().ItemInHand());
  for (const auto what : {Engine::RawEvent::Kind::KeyDown, Engine::RawEvent::Kind::KeyUp}) {
    // This key empties the hand.
    play.Game().App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::Digit0)});
    play.Tick();
  }
  EXPECT_FALSE(play.Player().ItemInHand());
  EXPECT_EQ(play.Carries(ItemId::Stone_Axe), axes);
  const auto& horse = dynamic_cast<LivingCreature&>(*play.Spawn(EntityId::Horse, TestPlay::START + Vector3i(0, 0, 3)));
  // Not every attempt succeeds, so he tries up to 60 times and stops as soon as the horse has an
  // owner.
  for (int attempt = 0; attempt < 60 && horse.OwnerId.empty(); ++attempt) {
    // The horse walks about and may have carried him along, so he is put 3 blocks before it and
    // aims at it anew for each attempt.
    play.Stand(ToV3i(horse.Position()) - Vector3i(0, 0, 3));
    play.Aim(horse.Position() + Engine::Vec3(0, 1, 0));
    HoldBuild(play, 1);
    play.Tick(20);
  }
  EXPECT_EQ(horse.OwnerId, play.Player().PlayerOfflineId());
}

// The lever takes the whole press. What he holds must not be thrown as well, neither at once nor
// while the button stays down.
TEST(HeldInputTest, APressOnALeverThrowsNoSnowball) {
  TestPlay play{{.HasWindow = true}};
  const Vector3i wall = TestPlay::START + Vector3i(0, 1, 4), lever = wall - Vector3i(0, 0, 1);
  play.Stand(TestPlay::START);
  play.Set(wall, ItemId::Stone);
  play.Give(ItemId::Lever);
  play.Tap(wall);
  ASSERT_EQ(play.Id(lever), ItemId::Lever);
  play.Give(ItemId::Snowball, 5);
  play.Tick(10);  // else the next press is the second half of a double one
  // The lever hangs on the wall behind its cell, so the aim is 0.3 further in z than the middle.
  play.Aim(Engine::Vec3(lever.x, lever.y, float(lever.z) + 0.3f));
  HoldBuild(play);
  EXPECT_EQ(play.At(lever).AdditionalData(), 1) << "it is on";
  EXPECT_EQ(play.Carries(ItemId::Snowball), 5);
  // The counterpart: the same press at the empty sky does throw, so the 5 snowballs above were
  // left because of the lever.
  play.Aim(Engine::Vec3(wall.x, wall.y + 20, wall.z));
  HoldBuild(play);
  EXPECT_LT(play.Carries(ItemId::Snowball), 5);
}

// Dressing swaps what he holds for what the stand wears, so a press that repeated while held would
// swap the two helmets again and again.
TEST(HeldInputTest, APressDressesAnArmorStandOnce) {
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  const Entity* stand = play.Spawn(EntityId::ArmorStand, TestPlay::START + Vector3i(0, 0, 3));
  ASSERT_TRUE(stand);
  play.Tick(10);
  // Asks the stand anew at each call, since the helmet it wears changes during the test.
  const auto worn = [&] { return dynamic_cast<const ArmorStand&>(*stand).Armor()->Helmet(); };
  for (const char* name : {"first", "second"}) {
    // The names are the only difference between the two helmets, and they tell which one the stand
    // wears after 30 ticks of holding.
    play.Give(ItemId::Iron_Helmet)->ItemName = name;
    play.Aim(stand->Position() + Engine::Vec3(0, 1, 0));
    HoldBuild(play, 30);
    ASSERT_TRUE(worn());
    EXPECT_EQ(worn()->ItemName, name) << "it is not changed back while the button is held";
  }
  // He now has an empty hand, with which a press takes the helmet off. The first helmet, which he
  // got back in the swap, is gone as well, so the one counted at the end is the second.
  play.Player().ClearInventory();
  play.Aim(stand->Position() + Engine::Vec3(0, 1.2f, 0));
  HoldBuild(play, 30);
  EXPECT_FALSE(worn());
  EXPECT_EQ(play.Carries(ItemId::Iron_Helmet), 1);
}

TEST(HeldInputTest, ABucketIsEmptiedOnceAPress) {
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  play.Give(ItemId::Water_Bucket);
  play.Aim(Engine::Vec3(TestPlay::START.x, float(TestPlay::START.y) - 0.5f, TestPlay::START.z + 3));
  // The water lies where he aims as soon as it is poured. If the held button used the bucket once
  // more, it would be full again.
  HoldBuild(play);
  EXPECT_EQ(play.Carries(ItemId::Bucket), 1) << "it has scooped up the water again";
}

TEST(HeldInputTest, WhatIsPlacedIsNotUsedByTheSamePress) {
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  const Vector3i place = TestPlay::START + Vector3i(0, 0, 3);
  // All four react to a press once they stand: a chest opens, a lever and a gate switch, a cake is
  // eaten.
  for (const ItemId id : {ItemId::Chest, ItemId::Lever, ItemId::Oak_fence_gate, ItemId::Cake_Block}) {
    play.Give(id, 2);
    play.Aim(Engine::Vec3(place.x, float(place.y) - 0.5f, place.z));
    HoldBuild(play);
    EXPECT_EQ(play.Id(place), id);
    // Both numbers are 0 right after placing, so their sum shows with one comparison whether the
    // held button has used the thing.
    EXPECT_EQ(play.At(place).DecorId() + play.At(place).AdditionalData(), 0) << ToString(id) << " is as it was placed";
    EXPECT_EQ(play.Carries(id), 1);
    // Frees the place for the next thing, which is put on the same floor.
    play.Set(place, ItemId::Air);
  }
  // Asked at the end, because a chest that opened during its press might have been covered or
  // closed again since.
  EXPECT_FALSE(play.HasShown(PanelType::ChestPanel));
}

TEST(HeldInputTest, APressNamesOneCornerOfALineOrABox) {
  TestPlay play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
  play.Stand(TestPlay::START);
  const auto press = [&](Vector3i place) {
    play.Aim(Engine::Vec3(place.x, float(place.y) - 0.5f, place.z));
    // Held for a second, longer than the 14 ticks after which a hold places a second block. If it
    // repeated here, it would name the second corner in the same place.
    HoldBuild(play, 20);
  };
  for (const BuildMode mode : {BuildMode::Line, BuildMode::Rectangle}) {
    play.Services().GameSettings()->SetBuildMode(int(mode));
    play.Give(ItemId::Stone);
    // The line takes x from -3 to -1 and the box from 1 to 3, so the second mode finds its cells
    // empty. Both corners have the same z, which makes the box a row of three, too.
    const Vector3i from = TestPlay::START + Vector3i(mode == BuildMode::Line ? -3 : 1, 0, 3),
                   to = from + Vector3i(2, 0, 0);
    press(from);
    // The first press sets a point and builds nothing. The second uses the point up and fills the
    // row.
    EXPECT_TRUE(play.Player().SpecialBuildManager()->IsFirstPointSet()) << int(mode);
    EXPECT_EQ(play.Id(from), ItemId::Air) << int(mode);
    press(to);
    EXPECT_FALSE(play.Player().SpecialBuildManager()->IsFirstPointSet()) << int(mode);
    for (int x = from.x; x <= to.x; ++x)
      EXPECT_EQ(play.Id({x, from.y, from.z}), ItemId::Stone) << int(mode) << " " << x;
  }
}

TEST(HeldInputTest, ABucketIsNotFilledByThePressThatDrankItsMilk) {
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  const Vector3i water = TestPlay::START + Vector3i(0, -1, 2);
  play.Fill(water - Vector3i(1, 0, 0), water + Vector3i(1, 0, 2), BlockData(ItemId::Flowing_Water, 0));
  play.Give(ItemId::Milk_Bucket);
  play.Aim(Engine::Vec3(water.x, water.y, water.z));
  // Four seconds, long enough to finish the milk with the button still down. The empty bucket is
  // then in his hand and he looks at water, but filling it takes a new press.
  HoldBuild(play, 80);
  EXPECT_EQ(play.Carries(ItemId::Bucket), 1);
}

TEST(HeldInputTest, TwoClicksWithinASlowFrameAreTwo) {
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  play.Give(ItemId::Dirt, 5);
  play.Aim(Engine::Vec3(TestPlay::START.x, float(TestPlay::START.y) - 0.5f, TestPlay::START.z + 3));
  const Engine::PixelSize screen = Engine::Screen::Size();
  const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
  // Only raises the event. How many of them fall into one frame is decided by the ticks between
  // the calls below.
  const auto send = [&](RawEvent::Kind what) {
    play.Game().App().Window()->Received.Raise({.What = what, .Code = 2, .Position = middle});
  };
  send(RawEvent::Kind::PointerDown);
  play.Tick();
  // Up and down reach the same frame, so the button is down in the frame before and in this one.
  // Comparing the two states would show one long press; the events show two clicks.
  send(RawEvent::Kind::PointerUp);
  send(RawEvent::Kind::PointerDown);
  play.Tick();
  send(RawEvent::Kind::PointerUp);
  play.Tick(10);
  // Two clicks have taken 2 of the 5 blocks.
  EXPECT_EQ(play.Carries(ItemId::Dirt), 3);
}

// At ten pictures a second one frame hears of all that.
TEST(HeldInputTest, AClickUsesTheThingThatWasChosenBeforeIt) {
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true, .Pictures = 10}};
  play.EndTasks();
  play.Stand(TestPlay::START);
  // What is given comes into his hand, so the selected slot afterwards is where it lies. The test
  // needs these numbers to press the right digit.
  const auto slotOf = [&](ItemId id, int count) {
    play.Give(id, count);
    return play.Player().Hotbar()->SelectedSlot();
  };
  const auto send = [&](RawEvent event) { play.Game().App().Window()->Received.Raise(event); };
  const auto choose = [&](int slot) {
    for (const auto what : {RawEvent::Kind::KeyDown, RawEvent::Kind::KeyUp})
      send({.What = what, .Code = uint16_t(int(Engine::Key::Digit1) + slot)});
  };
  const auto press = [&](bool isDown) {
    send({.What = isDown ? RawEvent::Kind::PointerDown : RawEvent::Kind::PointerUp, .Code = 2});
  };
  const int stone = slotOf(ItemId::Stone, 9), snow = slotOf(ItemId::Snowball, 9), bow = slotOf(ItemId::Bow, 1);
  play.Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Arrow, 0), 9, false);
  // Each round puts five things into one frame: stone is chosen, the button goes down and up, and
  // snowballs are chosen. The click belongs to the stone, although the snowballs are in hand when
  // the frame ends.
  for (int x = -2; x <= 2; ++x) {
    const Vector3i place = TestPlay::START + Vector3i(x, 0, 3);
    play.Aim(Engine::Vec3(place.x, float(place.y) - 0.5f, place.z));
    choose(stone);
    press(true);
    press(false);
    choose(snow);
    play.Tick();
    EXPECT_EQ(play.Id(place), ItemId::Stone);
    play.Tick();
    EXPECT_EQ(play.Player().Hotbar()->SelectedSlot(), snow);
  }
  // A click that was handled after the last choice would have thrown one.
  EXPECT_EQ(play.Carries(ItemId::Snowball), 9);

  choose(bow);
  press(true);
  play.Tick(10);
  // Letting go and choosing stone fall into one frame. The bow has to shoot before it is put away,
  // which takes one of the 9 arrows.
  press(false);
  choose(stone);
  play.Tick(2);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 8) << "he has let go before he took another thing";

  choose(snow);
  // Choosing a slot and emptying the hand come in one frame as well. Had the key been handled
  // first, the stone would have been taken away.
  send({.What = RawEvent::Kind::KeyDown, .Code = uint16_t(Engine::Key::Digit0)});
  play.Tick();
  EXPECT_TRUE(play.Player().Hotbar()->GetItemInSlot(stone));
  EXPECT_FALSE(play.Player().Hotbar()->GetItemInSlot(snow)) << "the slot that he has just chosen is emptied";
}

// Ten pictures a second. What he does has its own time, whenever a frame may hear of it.
struct OldComputer {
  // The time between two frames at ten pictures a second. The tests shift their events through it
  // in steps of 10 ms.
  static constexpr int FRAME = 100;  // ms

  OldComputer() {
    Play.EndTasks();
    Play.Stand(TestPlay::START);
  }
  void Wait(int time) {  // ms
    // What is left over is kept for the next call. With Now at 70, Wait(80) makes 150: one frame
    // runs and 50 remain. An event sent between two calls is therefore heard by the next frame
    // that is due.
    for (Now += time; Now >= FRAME; Now -= FRAME) Play.Game().Run();
  }
  void Send(Engine::RawEvent event) { Play.Game().App().Window()->Received.Raise(event); }
  // Whether a frame falls between down and up depends on Now. A click of 80 ms that starts at 0 is
  // over before the next frame; one that starts at 30 has a frame before it ends.
  void Click(int time) {
    Send({.What = Engine::RawEvent::Kind::PointerDown, .Code = 2});
    Wait(time);
    Send({.What = Engine::RawEvent::Kind::PointerUp, .Code = 2});
  }

  TestPlay Play{{.HasWindow = true, .Pictures = 10}};
  // A test may set it to choose where between two frames its first event falls.
  int Now = 0;  // ms since the last frame
};

TEST(HeldInputTest, OnAnOldComputerALeverGoesBackWithTheNextPressAndNotWithADoubleOne) {
  OldComputer computer;
  TestPlay& play = computer.Play;
  const Vector3i wall = TestPlay::START + Vector3i(0, 1, 4), lever = wall - Vector3i(0, 0, 1);
  play.Set(wall, ItemId::Stone);
  play.Give(ItemId::Lever);
  play.Tap(wall);
  play.Aim(Engine::Vec3(lever.x, lever.y, float(lever.z) + 0.3f));
  // Each pause is tried from ten starting points between two frames, since the answer may not
  // depend on when a frame happens to run.
  for (const int pause : {100, 200, 350, 500})
    for (int start = 0; start < OldComputer::FRAME; start += 10) {
      const int before = play.At(lever).AdditionalData();
      computer.Now = start;
      computer.Click(80);
      computer.Wait(pause);
      computer.Click(80);
      // A second of rest, so that the first click of the next round is not taken for a second
      // half.
      computer.Wait(1000);
      // Two presses that both count bring the lever back to where it was, a double one leaves it
      // switched. The first is expected for 350 and 500 ms, the second for 100 and 200.
      EXPECT_EQ(play.At(lever).AdditionalData() == before, pause > 300) << pause << " " << start;
    }
}

TEST(HeldInputTest, OnAnOldComputerARowStandsWhereHeAimed) {
  using Engine::RawEvent;
  constexpr ItemId BLOCKS[] = {ItemId::Stone, ItemId::Dirt, ItemId::Wooden_Planks};
  // One block takes 200 + 40 + 30 + 70 = 340 ms. That is no multiple of a frame, so each block
  // falls 40 ms later between two frames than the one before.
  constexpr int TURN = 200, REST = 40, CHOOSE = 30, CLICK = 70;  // ms
  OldComputer computer;
  TestPlay& play = computer.Play;
  // One start uses 3 of the first kind and 2 of each other, so ten starts need at most 30 of the
  // 64.
  for (const ItemId id : BLOCKS) play.Give(id, 64);
  const Hotbar& hotbar = *play.Player().Hotbar();
  CameraController& camera = *play.Player().Camera();
  const float turn = 0.25f * play.Services().GameSettings()->Sensivity();  // degrees a pixel
  for (int start = 0; start < OldComputer::FRAME; start += 10) {
    SCOPED_TRACE(start);
    play.Stand(TestPlay::START);
    play.Aim(Engine::Vec3(TestPlay::START.x - 4, float(TestPlay::START.y) - 0.5f, TestPlay::START.z + 4));
    computer.Now = start;
    // The yaw is in x and the pitch in y. The test keeps its own account of where he should look,
    // because the camera learns of the moves at the next frame only and would give an old answer.
    Engine::Vec2 look(camera.GetLook(), camera.Pitch());
    for (int x = -3; x <= 3; ++x) {
      // The kinds take turns along the row: x = -3 is stone, -2 dirt, -1 planks, 0 stone again. A
      // click that used the block chosen before or after it shows at once.
      const ItemId id = BLOCKS[(x + 3) % 3];
      const Engine::Vec3 way =
          Engine::Vec3(TestPlay::START.x + x, float(TestPlay::START.y) - 0.5f, TestPlay::START.z + 4) -
          play.Player().Head()->Pose.Position();
      const Engine::Vec3 wanted = Engine::ToEuler(Engine::LookRotation(way));
      // The way to turn, in degrees. The pitch has its two angles the other way round than the
      // yaw, since it goes against the movement of the mouse.
      const Engine::Vec2 by(Engine::DeltaAngle(look.x, wanted.y), Engine::DeltaAngle(wanted.x, look.y));
      look = {wanted.y, wanted.x};
      for (int i = 0; i < TURN / 10; ++i) {
        // The turn is spread over 20 moves of 10 ms. Dividing by the degrees a pixel makes pixels
        // of it.
        computer.Send({.What = RawEvent::Kind::PointerMove, .Delta = by / turn / float(TURN / 10)});
        computer.Wait(10);
      }
      computer.Wait(REST);
      // Looks up the slot by what lies in it. The search has no end of its own and relies on the
      // three kinds having been given above.
      int slot = 0;
      while (!hotbar.GetItemInSlot(slot) || hotbar.GetItemInSlot(slot)->ItemId != id) ++slot;
      computer.Send({.What = RawEvent::Kind::KeyDown, .Code = uint16_t(int(Engine::Key::Digit1) + slot)});
      computer.Wait(CHOOSE);
      computer.Click(CLICK);
      // The digit stays down during the click and is released after it, as fingers do when they
      // work fast.
      computer.Send({.What = RawEvent::Kind::KeyUp, .Code = uint16_t(int(Engine::Key::Digit1) + slot)});
    }
    // Lets frames run for the last events, which may still be waiting.
    play.Tick(3);
    for (int x = -3; x <= 3; ++x) {
      EXPECT_EQ(play.Id(TestPlay::START + Vector3i(x, 0, 4)), BLOCKS[(x + 3) % 3]) << x;
      // A click that used the aim of a block already placed could set its own on top of that one,
      // so the row above must be empty.
      EXPECT_EQ(play.Id(TestPlay::START + Vector3i(x, 1, 4)), ItemId::Air) << x;
    }
    // The next start builds the same row and needs the floor free.
    play.Fill(TestPlay::START + Vector3i(-5, 0, 0), TestPlay::START + Vector3i(5, 3, 6), BlockData());
  }
}

// He clicks ten times where one click would do, and has not looked yet at what comes below. Who is attacked means it.
TEST(HeldInputTest, ClicksThatGoOnAfterOneHasClosedAScreenStrikeButDigNothing) {
  using Engine::RawEvent;
  // In the creative game one click is enough to dig, so each click that gets through shows in the
  // ground.
  TestPlay play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
  play.Stand(TestPlay::START);
  const Vector3i ground = TestPlay::START + Vector3i(0, -1, 2);
  const auto send = [&](RawEvent event) { play.Game().App().Window()->Received.Raise(event); };
  // The ticks pass after down and again after up, so a click takes twice as many: with 1 it is 2
  // ticks, ten clicks a second.
  const auto click = [&](int ticks) {
    for (const auto what : {RawEvent::Kind::PointerDown, RawEvent::Kind::PointerUp}) {
      send({.What = what, .Position = Engine::Mouse::Position()});
      play.Tick(ticks);
    }
  };
  // 0.45 above the middle of the block is just under its upper face, so the aim is at this block
  // and not at the air over it.
  const auto aim = [&] { play.Aim(Engine::Vec3(ground.x, float(ground.y) + 0.45f, ground.z)); };
  // He clicks on without a break, looks around first, waits first, or finds a cow in front of him.
  enum { ClicksOn, Aims, Waits, IsAttacked };
  for (const int ticks : {1, 2, 3})  // 10, 5 and 3 clicks a second
    for (const int how : {ClicksOn, Aims, Waits, IsAttacked}) {
      SCOPED_TRACE(std::to_string(ticks) + " " + std::to_string(how));
      // Two of the four ways dig the block away, so each round begins by putting it back.
      play.Set(ground, ItemId::Grass_Block);
      aim();
      UIManager::Instance().Show(PanelType::GameMenuPanel);
      play.Tick(10);
      const Engine::ObjectRef resume = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Resume");
      // The pointer goes to the middle of the button that closes the menu, and the click after it
      // is the first of the ten.
      send({.What = RawEvent::Kind::PointerMove, .Position = Engine::RectNode::Of(*resume).PixelRect().Center()});
      click(ticks);
      ASSERT_TRUE(Engine::Mouse::IsCaptured());
      // The cow appears once the menu has closed, on the very block he looks at, so the further
      // clicks meet it first.
      const auto* cow =
          how == IsAttacked ? dynamic_cast<LivingCreature*>(play.Spawn(EntityId::Cow, ground + Vector3i::Up)) : nullptr;
      const float health = cow ? cow->CurHealth() : 0;
      if (how == Waits) play.Tick(8);
      if (how == Aims) {
        // Moving the mouse is what shows that he has looked. The aim is then set back to the same
        // block, so the target does not differ from the other rounds.
        send({.What = RawEvent::Kind::PointerMove, .Delta = {0, 80}});
        play.Tick();
        aim();
      }
      for (int i = 0; i < 9; ++i) click(ticks);
      // The ground is dug after he has aimed or waited. It stays when he merely clicks on, and
      // also when the clicks go to the cow.
      EXPECT_EQ(play.Id(ground), how == Aims || how == Waits ? ItemId::Air : ItemId::Grass_Block);
      EXPECT_TRUE(!cow || cow->CurHealth() < health);
      play.Tick(10);
    }
}

// The pause is for clicks that have closed a screen. Here a key has, at once or after a rest.
TEST(HeldInputTest, EachClickDigsWhenAKeyHasClosedTheScreen) {
  using Engine::RawEvent;
  TestPlay play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
  play.Stand(TestPlay::START);
  const Vector3i ground = TestPlay::START + Vector3i(0, -1, 2);
  const auto send = [&](RawEvent event) { play.Game().App().Window()->Received.Raise(event); };
  // The other keys are pressed and released both to open and to close. Alt frees the mouse as long
  // as it is held, so opening is its down alone and closing its up alone.
  const auto press = [&](Engine::Key key, bool opens) {
    for (const auto what : {RawEvent::Kind::KeyDown, RawEvent::Kind::KeyUp}) {
      if (key == Engine::Key::LeftAlt && opens != (what == RawEvent::Kind::KeyDown)) continue;  // held meanwhile
      send({.What = what, .Code = uint16_t(key)});
      play.Tick();
    }
  };
  const auto click = [&] {  // three times a second, which is slow enough for a block each
    for (const auto what : {RawEvent::Kind::PointerDown, RawEvent::Kind::PointerUp}) {
      send({.What = what, .Position = Engine::Mouse::Position()});
      play.Tick(3);
    }
  };
  // Each key is tried with clicks that follow at once and with half a second of rest before them.
  for (const Engine::Key key : {Engine::Key::E, Engine::Key::Escape, Engine::Key::Tab, Engine::Key::LeftAlt})
    for (const int rest : {0, 10}) {
      SCOPED_TRACE(std::to_string(int(key)) + " " + std::to_string(rest));
      play.Aim(Engine::Vec3(ground.x, float(ground.y) + 0.45f, ground.z));
      play.Tick(10);
      press(key, true);
      play.Tick(10);
      ASSERT_FALSE(Engine::Mouse::IsCaptured());
      // He clicks while the screen is open, but the click does not close it. It must not start the
      // pause either.
      click();
      press(key, false);
      play.Tick(rest);
      ASSERT_TRUE(Engine::Mouse::IsCaptured());
      for (int i = 0; i < 5; ++i) {
        // The block is put back before each click, so all five have to dig for themselves. One
        // that was swallowed would leave the grass.
        play.Set(ground, ItemId::Grass_Block);
        click();
        EXPECT_EQ(play.Id(ground), ItemId::Air) << i;
      }
    }
}

TEST(HeldInputTest, TheFirstClickAfterATouchBuildsNothingAndDigsWhenItIsHeld) {
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  const Vector3i ground = TestPlay::START + Vector3i(0, -1, 2);
  const Engine::PixelSize screen = Engine::Screen::Size();
  const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
  // Takes the two kinds of event as arguments, so the same press can come from a finger or from
  // the mouse.
  const auto press = [&](RawEvent::Kind down, RawEvent::Kind up, int ticks) {
    play.Game().App().Window()->Received.Raise({.What = down, .Position = middle});
    play.Tick(ticks);
    play.Game().App().Window()->Received.Raise({.What = up, .Position = middle});
    play.Tick(3);
  };
  for (const bool isHeld : {false, true}) {
    play.Player().Hotbar()->Select(8);
    play.Aim(Engine::Vec3(ground.x, float(ground.y) + 0.5f, ground.z));
    // A short touch first, so that the click after it comes while the game is being played by
    // touch.
    press(RawEvent::Kind::TouchDown, RawEvent::Kind::TouchUp, 1);
    play.Give(ItemId::Dirt, 2);
    // 2 ticks are a click and 60, three seconds, a hold. The click does nothing at all, and the
    // hold digs the grass away.
    press(RawEvent::Kind::PointerDown, RawEvent::Kind::PointerUp, isHeld ? 60 : 2);
    // Dirt here would mean that the click was taken for the tap of a finger, which builds.
    EXPECT_EQ(play.Id(ground + Vector3i::Up), ItemId::Air);
    EXPECT_EQ(play.Id(ground), isHeld ? ItemId::Air : ItemId::Grass_Block);
  }
}

// Before he looks around, his thumb rests on the glass for a moment.
struct RestingThumb {
  // A second passes before the test begins, so nothing from the start of the game mixes with the
  // first touch.
  explicit RestingThumb(KitloCore::GameType type) : Play({.GameType = type, .HasWindow = true, .Pictures = 30}) {
    Play.EndTasks();
    Play.Stand(TestPlay::START);
    Play.Tick(20);
  }
  // The finger is given by its distance in pixels from the middle of the screen, to the right if x
  // is above 0. All its events bear the same Id, which makes them one finger.
  void Send(Engine::RawEvent::Kind what, float x) {
    const Engine::PixelSize screen = Engine::Screen::Size();
    const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
    Play.Game().App().Window()->Received.Raise({.What = what, .Id = 1, .Position = middle + Engine::Vec2(x, 0)});
  }
  // Rounds to whole frames at 30 a second. 0.033 s gives 0.99 and so one frame; cut off instead of
  // rounded, it would be none.
  void Rest(float seconds) { Play.Game().Run(int(std::lround(seconds * 30))); }
  // Rests, drags until the view has turned by so many degrees, and rests again.
  void Look(float rest, float degrees, float restAfter, float pixels = 4) {  // a frame
    CameraController& camera = *Play.Player().Camera();
    const float before = camera.GetLook();
    Send(Engine::RawEvent::Kind::TouchDown, 0);
    Rest(rest);
    // The first move goes 5 pixels and each one after it as many more as the call says: 5, 9, 13
    // for 4 pixels. The loop ends when the view has turned far enough, whatever the sensitivity,
    // so it needs a view that does turn.
    for (float x = 5; std::abs(Engine::DeltaAngle(before, camera.GetLook())) < degrees; x += pixels) {
      Send(Engine::RawEvent::Kind::TouchMove, x);
      Rest(0.033f);
    }
    Rest(restAfter);
    Send(Engine::RawEvent::Kind::TouchUp, 0);
    // A few frames after the finger is lifted, so that what its end sets off has happened before
    // the test looks.
    Rest(0.1f);
  }

  TestPlay Play;
};

TEST(HeldInputTest, AThumbThatRestsBeforeItLooksAroundDoesNothingElse) {
  RestingThumb thumb(KitloCore::GameType::Survival);
  TestPlay& play = thumb.Play;
  const Vector3i ground = TestPlay::START + Vector3i(0, -1, 3);
  // Each of these is gone after one use, so a single one in the backpack shows whether the thumb
  // did more than look.
  for (const ItemId id : {ItemId::Dirt, ItemId::Lava_Bucket, ItemId::Splash_Potion}) {
    play.Player().Backpack()->Clear(false);
    play.Give(id);
    // The rests include 0.35 s, which with hardly any movement is a slow tap that uses the thing,
    // and longer ones. The 8 degrees or more that follow make a look of them.
    for (const float rest : {0.2f, 0.32f, 0.35f, 0.4f, 0.45f})
      for (const float degrees : {8.0f, 20.0f, 60.0f})
        for (const float pixels : {1.0f, 4.0f}) {
          play.Aim(Engine::Vec3(ground.x, float(ground.y) + 0.5f, ground.z));
          // The slow drag ends as soon as the view has turned. After the fast one the thumb stays
          // on the glass for another 0.7 s, and this rest must not count as a hold.
          thumb.Look(rest, degrees, pixels > 1 ? 0.7f : 0, pixels);
          ASSERT_EQ(play.Carries(id), 1) << ToString(id) << " " << rest << " " << degrees << " " << pixels;
        }
  }
}

// The counterpart of the test before: 3 degrees are only the thumb rolling, so a tap stays a tap
// and a hold a hold. Once a bow is drawn, even a wide turn belongs to the aiming.
TEST(HeldInputTest, AThumbThatRollsDigsAndBuildsAndOneThatHasDrawnABowAims) {
  const Vector3i ground = TestPlay::START + Vector3i(0, -1, 3);
  const Engine::Vec3 top(ground.x, float(ground.y) + 0.5f, ground.z);
  RestingThumb thumb(KitloCore::GameType::Survival);
  TestPlay& play = thumb.Play;
  for (const ItemId id : {ItemId::Dirt, ItemId::Splash_Potion}) {
    play.Give(id);
    play.Aim(top);
    // Rests 0.35 s, rolls by 3 degrees and is lifted at once.
    thumb.Look(0.35f, 3, 0);
    EXPECT_EQ(play.Carries(id), 0) << "a slow tap";
  }
  EXPECT_EQ(play.Id(ground + Vector3i::Up), ItemId::Dirt);
  // The dirt from the slow tap lies over the ground that is to be dug next.
  play.Set(ground + Vector3i::Up, ItemId::Air);

  play.Aim(top);
  // The same small roll, but now the thumb stays for 3 s, which is enough to dig the block.
  thumb.Look(0.4f, 3, 3);
  EXPECT_EQ(play.Id(ground), ItemId::Air) << "he digs";

  play.Give(ItemId::Bow);
  play.Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Arrow, 0), 2, false);
  // He has begun to draw within the 0.4 s before the turn. Turning by 40 degrees only aims, and
  // lifting the thumb shoots one of the 2 arrows.
  thumb.Look(0.4f, 40, 0.5f);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 1);
}

TEST(HeldInputTest, AFingerThatIsLiftedAsAScreenOpensIsLetGo) {
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true}};
  const Vector3i wall = TestPlay::START + Vector3i(0, 1, 2);
  play.Stand(TestPlay::START);
  play.Set(wall, ItemId::Stone);
  play.Aim(Engine::Vec3(wall.x, wall.y, wall.z));
  int digs = 0;
  // Hears when digging ends. The block itself would not tell whether he has stopped or is just not
  // through the stone yet.
  const Engine::Subscription ended = play.Player().BuildManager()->OnDigStop.Subscribe([&] { ++digs; });
  const Engine::PixelSize screen = Engine::Screen::Size();
  const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
  for (const bool eats : {false, true}) {
    if (eats) play.Give(ItemId::Apple, 2);
    play.Game().App().Window()->Received.Raise({.What = RawEvent::Kind::TouchDown, .Id = 1, .Position = middle});
    // 12 ticks are a hold, so he is digging or eating when the screen opens.
    play.Tick(12);
    // Ends that were counted before the screen opened are of no interest.
    digs = 0;
    InventoryPanelOptions options;
    options.Player = &play.Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    // The finger goes up when the screen already lies over the game, so this event alone cannot be
    // what stops him.
    play.Game().App().Window()->Received.Raise({.What = RawEvent::Kind::TouchUp, .Id = 1, .Position = middle});
    // Three seconds, in which he would eat the apple if the finger still counted as down.
    play.Tick(60);
    EXPECT_TRUE(eats || digs > 0);
    UIManager::Instance().ReturnToMainPanel();
    play.Tick(2);
  }
  EXPECT_EQ(play.Carries(ItemId::Apple), 2) << "he has stopped eating";
}

// The second press falls on what the screen has in that place: the button that crafts, or diamonds, which would go into
// the chest.
TEST(HeldInputTest, ABlockThatIsPressedTwiceOnlyOpens) {
  using Engine::RawEvent;
  struct Case {
    ItemId Block;
    PanelType Screen;
    RawEvent::Kind Down, Up;
    uint16_t Button;
  };
  // The table is tapped with a finger and the chest pressed with the mouse button that uses
  // things, so both kinds of press are covered.
  constexpr Case CASES[] = {
      {ItemId::Crafting_Table, PanelType::InventoryPanel, RawEvent::Kind::TouchDown, RawEvent::Kind::TouchUp, 0},
      {ItemId::Chest, PanelType::ChestPanel, RawEvent::Kind::PointerDown, RawEvent::Kind::PointerUp, 2}};
  for (const Case& c : CASES) {
    SCOPED_TRACE(KitloCore::ToString(c.Block));
    TestPlay play{{.HasWindow = true}};
    play.EndTasks();
    play.Stand(TestPlay::START);
    const Vector3i wall = TestPlay::START + Vector3i(0, 0, 2);
    // A wall of 9 by 4 of the same block fills the view. A press at the place of the button, away
    // from the middle, therefore still meets a block that opens the screen.
    for (int x = -4; x <= 4; ++x)
      for (int y = 0; y < 4; ++y) play.Set(wall + Vector3i(x, y, 0), c.Block);
    play.Aim(Engine::Vec3(wall.x, wall.y + 1, wall.z));
    play.Give(ItemId::Diamond, 4);
    play.Tick(20);
    const auto press = [&](Engine::Vec2 place) {
      for (const RawEvent::Kind what : {c.Down, c.Up}) {
        play.Game().App().Window()->Received.Raise({.What = what, .Code = c.Button, .Position = place});
        play.Tick(2);
      }
    };
    const Engine::PixelSize size = Engine::Screen::Size();
    // The screen is opened once just to learn where on it a press would do something. Then it is
    // closed again and the real test begins.
    press({float(size.Width) / 2, float(size.Height) / 2});
    play.Tick(20);
    const Panel& screen = *UIManager::Instance().ActivePanel();
    ASSERT_EQ(screen.Type(), c.Screen);
    // The inventory has the button that crafts. If there is none, as in the chest, the first cell
    // that holds something is taken.
    Engine::ObjectRef below = Engine::FindPart(screen.Root(), "CraftPage/Craft");
    for (const auto& cell : screen.Root()->FindAll<BaseItemViewer>(false))
      if (!below && cell->Item()) below = Engine::ObjectRef(&cell->Object());
    const Engine::Vec2 place = Engine::RectNode::Of(*below).PixelRect().Center();
    UIManager::Instance().ReturnToMainPanel();
    play.Tick(20);

    // The first press opens the screen. The second comes 2 ticks after its release, in the same
    // place, and must not reach the button or the cell that lies there now.
    press(place);
    press(place);
    EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), c.Screen);
    EXPECT_EQ(play.Carries(ItemId::Diamond), 4);
    play.Tick(20);
    // The same press after a second of rest takes diamonds. So the place was the right one, and
    // the 4 above were kept because the press came too early.
    press(place);
    EXPECT_LT(play.Carries(ItemId::Diamond), 4) << "later it counts";
  }
}

TEST(HeldInputTest, AFingerThatTheSystemTakesAwayDoesNothing) {  // a call comes, or he goes to another program
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  const Vector3i place = TestPlay::START + Vector3i(0, 0, 2);
  // The finger goes down and no event ever says that it is lifted. Instead the window is left and
  // comes back, and then the game has 5 ticks in which it could still act.
  const auto hold = [&](int ticks) {
    play.Aim(Engine::Vec3(place.x, float(place.y) - 0.5f, place.z));
    const Engine::PixelSize screen = Engine::Screen::Size();
    const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
    play.Game().App().Window()->Received.Raise({.What = RawEvent::Kind::TouchDown, .Id = 1, .Position = middle});
    play.Tick(ticks);
    for (const auto what :
         {RawEvent::Kind::Minimized, RawEvent::Kind::FocusLost, RawEvent::Kind::Restored, RawEvent::Kind::FocusGained})
      play.Game().App().Window()->Received.Raise({.What = what});
    play.Tick(5);
  };
  play.Give(ItemId::Dirt, 2);
  // 2 ticks would have been a tap that places the block, if they had ended with the finger lifted.
  hold(2);
  EXPECT_EQ(play.Id(place), ItemId::Air);
  play.Give(ItemId::Arrow, 2);
  // The bow is given after the arrows, so it is the one in his hand.
  play.Give(ItemId::Bow);
  // After 20 ticks the bow is drawn. Losing the finger must not count as letting go of the string.
  hold(20);
  EXPECT_EQ(play.Carries(ItemId::Arrow), 2);
}

// The jump begins on land and its release comes aboard, where the body does not steer itself. It
// must be noted all the same.
TEST(HeldInputTest, AJumpButtonThatIsLetGoAboardIsLetGo) {
  TestPlay play;
  play.Stand(TestPlay::START);
  auto& boat = dynamic_cast<IVehicle&>(*play.Spawn(EntityId::Boat, TestPlay::START + Vector3i(0, 0, 2)));
  PlayerMob& body = *play.Player().PlayerMob();
  IControllable& controls = *play.Player().Controls();
  controls.Jump();
  boat.AddCreature(body);
  play.Tick(2);
  controls.JumpRelease();
  boat.RemoveCreature(body);
  play.Tick(20);
  // The state is read right after the call. A jump that still counted as held from before the boat
  // would not begin anew.
  controls.Jump();
  EXPECT_TRUE(body.InJumpState()) << "it would still count as held, and he would rise in water";
}

// Opening a screen drops the strength that the horse has gathered, whether it came from the button
// on the screen or from the key.
TEST(HeldInputTest, AHorseThatGathersStrengthDoesNotJumpWhenAScreenOpens) {
  using Engine::RawEvent;
  TestPlay play{{.HasWindow = true}};
  play.Stand(TestPlay::START);
  auto& horse = dynamic_cast<LivingCreature&>(
      *play.Spawn(EntityId::Horse, TestPlay::START + Vector3i(2, 0, 2), std::vector<int32_t>{0, 0, 0, 1}));
  // The owner is set directly, which spares the taming. The saddle comes next, and the use with an
  // empty hand after it is what makes him mount.
  horse.OwnerId = play.Player().PlayerOfflineId();
  horse.DoUsableAction(play.Give(ItemId::Saddle), &play.Player());
  horse.DoUsableAction(nullptr, &play.Player());
  ASSERT_TRUE(play.Player().PlayerMob()->Vehicle());
  const auto buttons =
      UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel)->Root()->Find<MoveControlButtonsPlayer>(true);
  const auto key = [&](RawEvent::Kind what) {
    play.Game().App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::Space)});
  };
  for (const bool isKey : {false, true}) {
    // The height is measured against the ground, so the horse must have landed first.
    play.TickUntil([&] { return horse.IsGrounded(); });
    const float ground = horse.Position().y;
    isKey ? key(RawEvent::Kind::KeyDown) : buttons->RaiseJumpDown();
    play.Tick(8);
    // Without any strength gathered the rest of the test would prove nothing.
    ASSERT_GT(dynamic_cast<Horse&>(*horse.Controller()).JumpStrength(), 0) << isKey;
    InventoryPanelOptions options;
    options.Player = &play.Player();
    UIManager::Instance().Show(PanelType::InventoryPanel, std::move(options));
    float highest = 0;
    // The height is looked at after each tick, since a jump could be over again by the end of the
    // second.
    for (int i = 0; i < 20; ++i) {
      play.Tick();
      highest = std::max(highest, horse.Position().y - ground);
    }
    EXPECT_LT(highest, 0.1f) << isKey;
    // A strength that was kept would be a jump waiting for the screen to close.
    EXPECT_EQ(dynamic_cast<Horse&>(*horse.Controller()).JumpStrength(), 0) << isKey;
    key(RawEvent::Kind::KeyUp);
    UIManager::Instance().ReturnToMainPanel();
    play.Tick(2);
  }
}

// What leads the player forward, as the window tells of it.
enum class Walker { Key, PadStick, Finger };

// Presses or releases whatever leads him forward. He keeps going until the same walker is
// released, so the calls come in pairs.
void HoldForward(TestPlay& play, Walker by, bool on) {
  using Engine::RawEvent;
  using Kind = RawEvent::Kind;
  // The event is made for the key and replaced for the other two.
  RawEvent event{.What = on ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(Engine::Key::W)};
  // A stick has no up or down: its release is a move back to 0.
  if (by == Walker::PadStick)
    event = {.What = Kind::PadMove, .Code = uint16_t(Engine::PadAxis::LeftY), .Id = 1, .Value = on ? 1.0f : 0.0f};
  if (by == Walker::Finger) {
    const Engine::ObjectRef stick =
        Engine::FindPart(UIManager::Instance().GetPanel(PanelType::PlayerHUDPanel)->Root(), "Stick");
    const Engine::Rect place = Engine::RectNode::Of(*stick).PixelRect();
    event = {.What = on ? Kind::TouchDown : Kind::TouchUp, .Id = 1};
    // 0.4 of the height above the middle is close to the upper edge of the stick, a full push
    // forward. The finger is lifted in the same place.
    event.Position = place.Center() + Engine::Vec2(0, place.Height * 0.4f);
  }
  play.Game().App().Window()->Received.Raise(event);
  play.Game().Run();  // on a journey no ticks pass
}

// A press from before the portal or from the journey itself must not move him on the other side,
// where he could step into something unseen. Each walker is tried with both.
TEST(HeldInputTest, WhoHoldsOnThroughAPortalStandsBehindItUntilHePressesAnew) {
  for (const Walker by : {Walker::Key, Walker::PadStick, Walker::Finger})
    for (const bool isPressedOnTheWay : {false, true}) {
      SCOPED_TRACE(std::to_string(int(by)) + (isPressedOnTheWay ? " pressed on the way" : " held from before"));
      TestPlay play{{.HasWindow = true}};
      play.Services().GameSettings()->SetUseJoystick(true);
      const Vector3i corner = TestPlay::START + Vector3i(0, -1, 2);
      // Only the rim of 4 by 5 is set, which leaves an opening of 2 by 3. Its lowest row is sunk
      // into the floor, so he can walk straight in. The fire inside opens the portal.
      for (int x = 0; x < 4; ++x)
        for (int y = 0; y < 5; ++y)
          if (x == 0 || x == 3 || y == 0 || y == 4) play.Set(corner + Vector3i(x, y, 0), ItemId::Obsidian);
      play.Set(corner + Vector3i(1, 1, 0), ItemId::Fire);
      play.Tick(2);
      const PlayerMob& body = *play.Player().PlayerMob();
      // How far he gets in so many ticks, in any direction.
      const auto way = [&](int ticks) {
        const Engine::Vec3 from = body.Position();
        play.Tick(ticks);
        return glm::length(body.Position() - from);
      };
      for (const bool on : {true, false}) HoldForward(play, by, on);  // the first touch only shows the touch buttons
      // One to the side, before the first column of the opening; at x = 0 he would run against the
      // rim.
      play.Stand(TestPlay::START + Vector3i(1, 0, 0));
      HoldForward(play, by, true);
      // He walks two blocks until the portal takes him, with 40 ticks as the limit.
      play.TickUntil([&] { return play.Player().IsEnteringPortal(); }, 40);
      if (isPressedOnTheWay) {
        HoldForward(play, by, false);
        HoldForward(play, by, true);
      }
      play.TickUntil([&] { return !play.Player().IsEnteringPortal(); });
      // Within a whole second he stays where he is, also when he has pressed anew on the way. That
      // press does not count here, unlike one behind an open screen.
      EXPECT_LT(way(20), 0.1f);
      HoldForward(play, by, false);
      HoldForward(play, by, true);
      // 4 ticks after a fresh press he has moved, so the input was waiting and not dead.
      EXPECT_GT(way(4), 0.3f);
    }
}

TEST(HeldInputTest, WhoHoldsOnWhileAScreenIsOpenStandsBehindItUntilHePressesAnew) {
  for (const Walker by : {Walker::Key, Walker::PadStick}) {  // a screen covers what fingers press
    TestPlay play{{.HasWindow = true}};
    const PlayerMob& body = *play.Player().PlayerMob();
    // Both rounds share one game, so the second starts with a new Stand and relies on the release
    // at the end of the first.
    for (const bool isPressedMeanwhile : {false, true}) {
      SCOPED_TRACE(std::to_string(int(by)) + (isPressedMeanwhile ? " pressed meanwhile" : " held from before"));
      play.Stand(TestPlay::START);
      HoldForward(play, by, true);
      UIManager::Instance().Show(PanelType::GameMenuPanel);
      play.Tick(2);
      // This new press comes while the menu is still open. It is meant for the time after it, so
      // he walks as soon as the menu closes.
      if (isPressedMeanwhile) {
        HoldForward(play, by, false);
        HoldForward(play, by, true);
      }
      UIManager::Instance().ReturnToMainPanel();
      play.Tick(2);
      const float from = body.Position().z;
      play.Tick(8);
      // One comparison for both rounds: he has moved on exactly when he pressed anew.
      EXPECT_EQ(body.Position().z > from + 0.5f, isPressedMeanwhile);
      HoldForward(play, by, false);
    }
  }
}

// Unlike a portal, a pearl does not interrupt him: the press from before the throw goes on to
// count when the new surroundings are there.
TEST(HeldInputTest, WhoIsCarriedFarByAPearlWalksOn) {
  for (const Walker by : {Walker::Key, Walker::PadStick, Walker::Finger}) {
    TestPlay play{{.HasWindow = true}};
    play.Services().GameSettings()->SetUseJoystick(true);
    for (const bool on : {true, false}) HoldForward(play, by, on);  // the first touch only shows the touch buttons
    HoldForward(play, by, true);
    play.Player().Teleportation()->TeleportTo(TestPlay::START + Vector3i(0, 0, 40), false);
    // First the world has to notice that he is far away and must be built anew. Without this wait
    // the next one could end at once, with the old place still counting as built.
    play.TickUntil([&] { return !play.World().IsWorldBuilded(); }, 5);
    play.TickUntil([&] { return play.World().IsWorldBuilded(); });
    const float from = play.Player().PlayerMob()->Position().z;
    // He is not pressed anew before this, so the half block that he covers comes from the old
    // press.
    play.Tick(8);
    EXPECT_GT(play.Player().PlayerMob()->Position().z, from + 0.5f) << int(by);
  }
}

// A release that never comes must not become a shot, and the next draw has to work as usual.
TEST(HeldInputTest, ADrawnWeaponIsLetGoWhenTheWindowIsLeft) {  // without focus no frames run
  using Engine::RawEvent;
  for (const ItemId weapon : {ItemId::Bow, ItemId::Trident}) {
    TestPlay play{{.HasWindow = true}};
    play.Stand(TestPlay::START);
    play.Give(ItemId::Arrow, 2);
    play.Give(weapon);
    int shots = 0;
    const auto seen = play.Player().Shooted.Subscribe([&](const auto&...) { ++shots; });
    const auto send = [&](RawEvent::Kind what) {
      play.Game().App().Window()->Received.Raise({.What = what, .Code = 2});
    };
    send(RawEvent::Kind::PointerDown);
    play.Tick(30);
    // The button is never reported as released. Just the window tells that it was left and entered
    // again.
    for (const auto what :
         {RawEvent::Kind::Minimized, RawEvent::Kind::FocusLost, RawEvent::Kind::Restored, RawEvent::Kind::FocusGained})
      send(what);
    play.Tick(5);
    EXPECT_EQ(shots, 0) << ToString(weapon);
    // A whole new draw of 30 ticks with its release gives one shot. It would give none if the
    // weapon still counted as drawn or the button as down.
    send(RawEvent::Kind::PointerDown);
    play.Tick(30);
    send(RawEvent::Kind::PointerUp);
    play.Tick(5);
    EXPECT_EQ(shots, 1) << ToString(weapon);
  }
}

TEST(HeldInputTest, TwoQuickPressesFlyHoweverSlowTheFramesAre) {
  using Engine::RawEvent;
  struct Case {
    const char* Name;
    // Each inner list holds what happens between two frames, true for down and false for up.
    // {true}, {false, true}, {false} is two presses in three frames.
    std::vector<std::vector<bool>> Frames;  // the key goes down, or up
  };
  const Case cases[] = {{"each in a frame of its own", {{true}, {false}, {true}, {false}}},
                        {"let go and pressed within a frame", {{true}, {false, true}, {false}}},
                        {"both presses within a frame", {{true, false, true}, {false}}}};
  for (const Case& c : cases) {
    TestPlay play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
    const IControllable& controls = *play.Player().Controls();
    play.Stand(TestPlay::START);
    // Two quick presses start the flight, and two more end it, so each pattern has to work in both
    // directions.
    for (const bool flies : {true, false}) {
      for (const std::vector<bool>& frame : c.Frames) {
        // All events of a frame are raised before its single tick, which is how a slow frame gets
        // them.
        for (const bool isDown : frame)
          play.Game().App().Window()->Received.Raise(
              {.What = isDown ? RawEvent::Kind::KeyDown : RawEvent::Kind::KeyUp, .Code = uint16_t(Engine::Key::Space)});
        play.Tick();
      }
      EXPECT_EQ(controls.InSoarState(), flies) << c.Name;
      // Half a second, so that the last press of one pair does not make a pair with the first of
      // the next.
      play.Tick(10);
    }
  }
}

// Pressing lets 30 ticks pass, enough to come down the 3 blocks of the test below and stand. It
// does not release the key; that takes a second call.
void HoldShift(TestPlay& play, bool on) {
  using Kind = Engine::RawEvent::Kind;
  play.Game().App().Window()->Received.Raise(
      {.What = on ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(Engine::Key::LeftShift)});
  play.Tick(on ? 30 : 5);
}

// A flight ends by a new press while he stands, not by reaching the ground with the key still
// held.
TEST(HeldInputTest, WhoHasComeDownEndsHisFlightByPressingDownOnceMore) {
  TestPlay play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
  const PlayerMob& body = *play.Player().PlayerMob();
  const Vector3i place = TestPlay::START;
  // The kinds differ in how high their upper side is and in how they are walked on: a slab and a
  // carpet are lower than a block, a fence is higher. He has to count as standing on each.
  for (const ItemId ground : {ItemId::Grass_Block, ItemId::Stone_Slab, ItemId::Carpet, ItemId::Soul_Sand_Block,
                              ItemId::Oak_Fence, ItemId::Bed, ItemId::Hopper, ItemId::Slime, ItemId::Ice}) {
    SCOPED_TRACE(ToString(ground));
    play.Set(place, ground);
    play.Stand(place + Vector3i(0, 3, 0));
    // Each round ends on his feet, so the flight is switched on again.
    play.Player().EnableFly(true);
    HoldShift(play, true);
    EXPECT_TRUE(body.InSoarState()) << "the ground alone ends nothing";
    HoldShift(play, false);
    // This press begins when he already stands. It ends the flight, and since it goes on, it makes
    // him sneak as well.
    HoldShift(play, true);
    EXPECT_FALSE(body.InSoarState());
    EXPECT_TRUE(body.IsSneaking());
    HoldShift(play, false);
    EXPECT_FALSE(body.IsSneaking());
  }
}

// The counterpart of the test before: standing still on the ground is needed to end a flight, and
// each case lacks a part of that.
TEST(HeldInputTest, PressingDownEndsNoFlightInTheAirInWaterOrOnTheWay) {
  struct Case {
    const char* Name;
    int Height;
    bool IsInWater, IsMoving;
  };
  // From a height of 12 he does not get down to the ground within the 30 ticks of the press. The
  // other two begin at the bottom, one in water and one on the move.
  for (const Case& c :
       {Case{"in the air", 12, false, false}, {"in water", 0, true, false}, {"moving", 0, false, true}}) {
    TestPlay play{{.GameType = KitloCore::GameType::Creative, .HasWindow = true}};
    if (c.IsInWater) play.Fill(TestPlay::START, TestPlay::START + Vector3i(0, 2, 0), {ItemId::Flowing_Water, 0});
    play.Stand(TestPlay::START + Vector3i(0, c.Height, 0));
    play.Player().EnableFly(true);
    play.Tick(2);
    HoldForward(play, Walker::Key, c.IsMoving);
    HoldShift(play, true);
    EXPECT_TRUE(play.Player().PlayerMob()->InSoarState()) << c.Name;
  }
}

// A finger on a thing that is thrown has no gap between tap and hold: each length throws at least
// once, unless the press was used up by a gate.
TEST(HeldInputTest, AFingerThrowsHoweverLongItPresses) {
  using Engine::RawEvent;
  struct Case {
    const char* Name;
    int Ticks, Thrown;
    ItemId Ahead = ItemId::Air;
  };
  // The lengths are 0.1, 0.25 and 0.9 s. The last throws twice while held, and its end must not
  // add a third. With a gate ahead the finger opens it and throws nothing.
  constexpr Case CASES[] = {{"a tap", 2, 1},
                            {"too long for a tap, too short for a hold", 5, 1},
                            {"a hold throws every quarter of a second, and not when it ends", 18, 2},
                            {"a tap that opens a door", 2, 0, ItemId::Oak_fence_gate},
                            {"a long one that opens a door", 5, 0, ItemId::Oak_fence_gate}};
  for (const ItemId thing : {ItemId::Snowball, ItemId::Egg, ItemId::Splash_Potion})
    for (const Case& c : CASES) {
      TestPlay play{{.HasWindow = true}};
      play.Stand(TestPlay::START);
      const Vector3i ahead = TestPlay::START + Vector3i(0, 1, 2);
      // Sets air as well as the gate. Through air the throw goes on, and a gate takes the press.
      play.Set(ahead, c.Ahead);
      play.Aim(Engine::Vec3(ahead.x, ahead.y, ahead.z));
      play.Give(thing, 5);
      const Engine::PixelSize screen = Engine::Screen::Size();
      const Engine::Vec2 middle(float(screen.Width) / 2, float(screen.Height) / 2);
      for (const auto what : {RawEvent::Kind::TouchDown, RawEvent::Kind::TouchUp}) {
        play.Game().App().Window()->Received.Raise({.What = what, .Id = 1, .Position = middle});
        // The ticks after the finger is lifted give a throw at the end of the press time to show.
        play.Tick(c.Ticks);
      }
      // A potion can be thrown once a second at most, so for it the long hold expects min(2, 1) =
      // 1.
      const int most = thing == ItemId::Splash_Potion ? 1 : 5;  // in a second
      EXPECT_EQ(5 - play.Carries(thing), std::min(c.Thrown, most)) << c.Name << ", " << ToString(thing);
    }
}

// A second down without an up between them is the same press and must not change the size again.
TEST(HeldInputTest, APlanGrowsOnceAPress) {
  MakeBlueprintControlButtons buttons;
  Vector3i size(4, 4, 4);
  const Engine::Subscription listener = buttons.ChangeSizeDown.Subscribe([&](Vector3i step) { size = size + step; });
  // Down, down, up, twice over: two presses, so the height goes from 4 to 6 and not to 8.
  for (int press = 0; press < 2; ++press) {
    buttons.RaiseDown(SizeButton::IncreaseHeight);
    buttons.RaiseDown(SizeButton::IncreaseHeight);
    buttons.RaiseUp(SizeButton::IncreaseHeight);
  }
  // One press without its release takes the depth from 4 to 3. It counts when it goes down, and
  // the width stays 4.
  buttons.RaiseDown(SizeButton::DecreaseDepth);
  EXPECT_EQ(size, Vector3i(4, 6, 3));
}

}  // namespace
}  // namespace Qel::Quarvo
