// Building plans with the screens: marked out, named, placed, built at once, and interrupted at every point.
#include <gtest/gtest.h>

#include <algorithm>

#include "blueprints/camera/BlueprintAnimation.h"
#include "blueprints/camera/BlueprintPanelOptions.h"
#include "blueprints/camera/IBlueprintCameraController.h"
#include "blueprints/camera/IBlueprintMarker.h"
#include "blueprints/files/BlueprintHelper.h"
#include "blueprints/guides/BlueprintEntity.h"
#include "blueprints/guides/BlueprintManager.h"
#include "building/shapes/SpecialBuildManager.h"
#include "engine/gfx/Camera.h"
#include "engine/platform/Files.h"
#include "engine/platform/ports/SystemPorts.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Label.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "entities/Entity.h"
#include "helpers/paths/PathHelper.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/CoinsController.h"
#include "shell/ports/IAnalyticsReporter.h"
#include "shell/ports/IControllable.h"
#include "shell/ports/IInputController.h"
#include "shell/ports/ISaveManager.h"
#include "shell/settings/IGameSettings.h"
#include "tests/support/RecordingPorts.h"
#include "tests/support/game/TestPlay.h"
#include "tests/ui/Hands.h"
#include "tools/standin/OnlineService.h"
#include "ui/framework/PlayTests.h"
#include "ui/framework/UIManager.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Tools::OnlineService;

// The box has 3 * 4 * 3 = 36 cells. Four posts of four blocks fill 16 of them, which is the count
// that a finished tower must show.
constexpr Vector3i SIZE{3, 4, 3};

// Four posts of planks.
BlueprintPtr Tower() {
  auto plan = std::make_shared<Blueprint>(std::vector<BlockData>(size_t(SIZE.x * SIZE.y * SIZE.z)),
                                          std::vector<uint8_t>(), SIZE);
  // The two bits of corner choose the side: bit 0 gives x, bit 1 gives z. So 0 to 3 become (0, 0),
  // (2, 0), (0, 2) and (2, 2), and the middle of the box stays empty for tests that put something
  // there.
  for (int y = 0; y < SIZE.y; ++y)
    for (int corner = 0; corner < 4; ++corner)
      plan->Items[plan->IndexOf(corner & 1 ? 2 : 0, y, corner & 2 ? 2 : 0)] = BlockData(ItemId::Wooden_Planks, 0);
  plan->SetName("Tower");
  return plan;
}

// Starts a creative world with a window for each test. PaidPlans hands in the address of its own
// service.
struct Plans : testing::Test {
  explicit Plans(const std::string& server = {})
      : Play({.GameType = KitloCore::GameType::Creative, .HasWindow = true, .Server = server}) {}

  IBlueprintCameraController& Camera() { return *Play.Services().BlueprintCamera(); }
  static UIManager& Screens() { return UIManager::Instance(); }
  template <class T>
  static T& Active() {
    // A cast of a null panel gives null as well, so both no screen and a wrong one end in the
    // exception, which names the screen that was expected.
    auto* screen = dynamic_cast<T*>(Screens().ActivePanel());
    if (!screen) throw std::runtime_error("Another screen is open than " + ToString(T::TYPE));
    return *screen;
  }
  static bool IsActive(PanelType type) { return Screens().ActivePanel() && Screens().ActivePanel()->Type() == type; }

  // Opens the screen that places the tower. Gives its corner.
  Vector3i Aim() {
    // The ticks give the new screen time to set its box before the corner is read. Later checks
    // count blocks from this corner, so the box must not be moved in between unless it is read
    // again.
    Screens().Show(PanelType::PlaceBlueprintPanel, PlaceBlueprintOptions(Tower()));
    Play.Tick(10);
    return Camera().Marker().StartBlock();
  }
  int Planks(Vector3i corner) {
    int count = 0;
    // Splits i into x, then z, then y: 14 becomes x 2, y 1, z 1. The literal 3 and 9 are the width
    // and the area of SIZE and have to change with it.
    for (int i = 0; i < SIZE.x * SIZE.y * SIZE.z; ++i)
      count += Play.Id(corner + Vector3i(i % 3, i / 9, i / 3 % 3)) == ItemId::Wooden_Planks;
    return count;
  }
  // The callback writes to a local variable, so this must not return before it has run. The
  // arrival alone is not enough either: blocks can be counted once the world is built and settled.
  void GoTo(KitloCore::DimensionType dimension) {
    bool isThere = false;
    Play.Player().TeleportToAnotherDimension(dimension, [&] { isThere = true; });
    Play.TickUntil([&] { return isThere && Play.World().IsWorldBuilded() && Play.World().IsSettled(); });
  }
  void Travel() {  // to the other dimension and back
    GoTo(KitloCore::DimensionType::Nether);
    GoTo(KitloCore::DimensionType::Upper);
  }
  // The player must have his view, input and HUD back.
  void ExpectToPlay(const char* what) {
    EXPECT_FALSE(Camera().Enabled()) << what;
    EXPECT_TRUE(IsActive(PanelType::PlayerHUDPanel)) << what;
    // CameraTr must lead to the player's own camera object again; that this camera is active would
    // not prove it.
    EXPECT_EQ(Play.Player().CameraTr(), Engine::ObjectRef(&Play.Player().Camera()->Object())) << what;
    EXPECT_TRUE(Play.Player().Camera()->IsActive()) << what;
    EXPECT_TRUE(Play.Player().InputController()->InGameplay()) << what;
    EXPECT_FALSE(Play.Services().BlueprintManager()->IsFlyingAroundBlueprint()) << what;
  }

  TestPlay Play;
};

TEST_F(Plans, AreBuiltBlockByBlockThoughBoxesWereLeftOn) {
  Active<IPlayTestPlayerHUDPanel>().BuildModePanel().ToggleRect(true);
  // Taken before Aim opens another screen, because the toggle is looked up in the HUD while the
  // HUD may not be the active panel.
  const Engine::ObjectRef hud = Screens().ActivePanel()->Root();
  Aim();
  Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();
  // Accepting a plan has to put the mode back to single blocks, in the settings and on the HUD
  // toggle alike, or the two would disagree.
  EXPECT_EQ(Play.Services().GameSettings()->BuildMode(), int(BuildMode::SingleBlock));
  EXPECT_TRUE(Engine::FindPart(hud, "BuildMode/Single")->Find<Engine::Toggle>()->IsOn());
  const Panel* notice = Screens().GetPanel(PanelType::PopUpNotificationPanel);
  ASSERT_TRUE(notice && notice->IsOpen());
  EXPECT_EQ(As<PopUpNotificationPanelOptions>(notice->Options())->UiElement, UIElement::TutorialBuild)
      << "which button builds";
}

TEST_F(Plans, AreMarkedOutNamedAndPlacedAgain) {
  // The wall is 3 wide, 2 high and 1 deep, one cell in front of the player: the 6 solid blocks
  // counted at the end.
  const Vector3i corner = TestPlay::START + Vector3i(-1, 0, 1);
  Play.Fill(corner, corner + Vector3i(2, 1, 0), BlockData(ItemId::Cobblestone, 0));
  Screens().Show(PanelType::MakeBlueprintPanel);
  Play.Tick();
  // The box still covers just the player's own cell, which is empty, so accepting raises an alert
  // and the screen stays open.
  Active<IPlayTestMakeBlueprintPanel>().ClickAccept();
  EXPECT_TRUE(Screens().GetPanel(PanelType::AlertPanel) && IsActive(PanelType::MakeBlueprintPanel))
      << "there is nothing in the box";

  auto& make = dynamic_cast<IPlayTestMakeBlueprintPanel&>(*Screens().GetPanel(PanelType::MakeBlueprintPanel));
  // A press and its release widen the box by one cell along that axis. Two rounds over three axes
  // take it from 1 x 1 x 1 to 3 x 3 x 3.
  for (int i = 0; i < 2; ++i)
    for (const Engine::Vec3 way : {Engine::Vec3(1, 0, 0), Engine::Vec3(0, 1, 0), Engine::Vec3(0, 0, 1)})
      for (const bool isDown : {true, false}) make.RecizeBlueprint(way, isDown);
  Play.Tick(2);
  const IBlueprintMarker& box = Camera().Marker();
  EXPECT_EQ(box.Size(), Vector3i(3, 3, 3));
  // Sideways the box has grown to both sides of the player, upwards just from his feet: x and z
  // begin one cell lower, y does not.
  EXPECT_EQ(box.StartBlock(), TestPlay::START - Vector3i(1, 0, 1)) << "it begins in the cell of his feet";
  EXPECT_TRUE(box.Valid());

  make.ClickAccept();
  Play.Tick(5);
  auto& name = Active<IPlayTestSetBlueprintNamePanel>();
  name.ClickAcceptScreenshot();
  // The outer spaces go and the colon turns into a space, which leaves two spaces in "My  wall".
  name.ChangeBluePrintName("  My: wall ");
  // The first click just shows the cleaned name. It takes the second one below to save the plan
  // and close the screen.
  name.ClickAcceptName();
  Play.Tick();
  EXPECT_TRUE(IsActive(PanelType::SetBlueprintNamePanel)) << "he is shown the name that it will have";
  name.ClickAcceptName();
  Play.TickUntil([] { return !IsActive(PanelType::SetBlueprintNamePanel); });
  const BlueprintHelper::PlanList saved = BlueprintHelper::GetBlueprints(true);
  // An assertion, because the lines below read the first entry of the list.
  ASSERT_EQ(saved.size(), 1u);
  EXPECT_TRUE(Engine::Files::Exists(
      PathHelper::BlueprintExtraFilePath("icon.jpg", saved.begin()->first, PathHelper::PathType::Screenshot)))
      << "the list that opens next shows its picture";
  Play.Tick(5);
  ExpectToPlay("named");

  const BlueprintPtr plan = BlueprintHelper::GetLocalBlueprintById(saved.begin()->first);
  EXPECT_EQ(plan->Name(), "My  wall");
  EXPECT_EQ(plan->GetSolidBlocksCount(), 6);
  // The box begins one cell behind the player and the wall stands one cell in front of him, so it
  // fills z = 2 of the plan. This is the middle of its upper row.
  EXPECT_EQ(plan->Items[plan->IndexOf(1, 1, 2)].ItemId(), ItemId::Cobblestone);
}

TEST_F(Plans, WhoCannotBuildOnWaterReadsWhatHelps) {
  const Vector3i corner = Aim();
  // Turns the three layers below the whole box into water, so that no solid ground is left under
  // any post.
  Play.Fill(corner - Vector3i(0, 3, 0), corner + Vector3i(2, -1, 2), BlockData(ItemId::Flowing_Water, 0));
  Play.Tick(10);
  Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();
  Play.Tick(2);
  EXPECT_TRUE(IsActive(PanelType::PlaceBlueprintPanel));
  // A panel that has not been opened yet may be null, hence the check before IsOpen.
  const auto isShown = [](PanelType type) { return Screens().GetPanel(type) && Screens().GetPanel(type)->IsOpen(); };
  EXPECT_TRUE(isShown(PanelType::AlertPanel));
  EXPECT_TRUE(isShown(PanelType::PopUpNotificationPanel));

  Screens().ReturnToMainPanel();
  // The stone lies under the middle of the box, where the tower has no post, and this one block is
  // enough to make the place acceptable.
  Play.Set(corner + Vector3i(1, -1, 1), ItemId::Stone);  // puts a block below the plan, as the notice demands
  Aim();
  Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();
  EXPECT_FALSE(IsActive(PanelType::PlaceBlueprintPanel));
}

TEST_F(Plans, ArePlacedAsGuidesAndTurned) {
  Aim();
  auto& screen = Active<IPlayTestPlaceBluePrintsPanel>();
  // Four quarter turns have to end where they began.
  for (int i = 0; i < 4; ++i) screen.ClickRotate();
  EXPECT_EQ(Camera().Marker().Rotation(), Blueprint::Rotation::Degree0);
  const Vector3i before = Camera().Marker().StartBlock();
  // The call with true starts a movement that goes on by itself, and the one with false ends it.
  // The test does not care which way the camera faces, so it adds up the distance in x and z.
  screen.MoveBluePrint({0, 1, 0}, true);
  Play.Tick(20);
  screen.MoveBluePrint({0, 1, 0}, false);
  const Vector3i moved = Camera().Marker().StartBlock() - before;
  EXPECT_GE(std::abs(moved.x) + std::abs(moved.z), 3);
  screen.ClickRotate();
  Play.Tick(10);
  // Read again after the turn, since turning may move the corner.
  const Vector3i start = Camera().Marker().StartBlock();
  screen.ClickAccept();
  Play.Tick(2);
  ExpectToPlay("placed");
  const auto& guides = Play.Services().BlueprintManager()->Guides();
  ASSERT_EQ(guides.size(), 1u);
  // Once turned by a quarter, the guide's Pos lies SIZE.x - 1 = 2 cells lower in z than the
  // StartBlock of the box. The two corners are not interchangeable for a turned plan.
  EXPECT_EQ(guides[0]->Pos, start - Vector3i(0, 0, SIZE.x - 1));
  EXPECT_EQ(guides[0]->InitialBlockCount(), 16);
}

TEST_F(Plans, VillagersDoNotWaitForWhoPlaces) {
  const Entity& villager = *Play.Spawn(EntityId::Cleric, TestPlay::START + Vector3i(0, 0, 3));
  Play.Tick(10);
  const Engine::Vec3 before = villager.Position();
  // First shows that he stands still while the player is near and no plan is open. Otherwise his
  // walk during the placing would prove nothing.
  Play.Tick(100);
  EXPECT_LT(Engine::Length(villager.Position() - before), 0.1f);
  Aim();
  Play.TickUntil([&] { return Engine::Length(villager.Position() - before) > 1; });
}

TEST_F(Plans, ArePlacedWithEveryDevice) {
  WithEachHand(Play.Game(), [&](Hand& hand) {
    Aim();
    hand.ReachForHud();
    hand.Press(Engine::FindPart(Screens().ActivePanel()->Root(), "Accept"));
    hand.LeaveHud();
    Play.Tick(2);
    BlueprintManager& manager = *Play.Services().BlueprintManager();
    ASSERT_EQ(manager.Guides().size(), 1u);
    // Removes the guide, so that the next device starts without one and a count of 1 means its own
    // press worked.
    manager.WipeBlueprintBlocks(manager.Guides()[0]->Guid);
    ExpectToPlay("placed");
  });
}

// The pad's stick moves the box, A and B raise and lower it, and X puts the building there. Then he fills it.
TEST_F(Plans, APadBuildsAWholePlan) {
  // One event, one tick: the game handles a press before its release arrives, and a stick position
  // before the next one.
  const auto send = [&](Engine::RawEvent event) {
    Play.Game().App().Window()->Received.Raise(event);
    Play.Tick();
  };
  const auto press = [&](Engine::PadButton button) {
    send({.What = Kind::PadDown, .Code = uint16_t(button)});
    send({.What = Kind::PadUp, .Code = uint16_t(button)});
  };
  Aim();
  press(Engine::PadButton::Left);
  Play.Tick(2);
  // Read after the first press, so that the change checked below comes from the stick.
  const Vector3i before = Camera().Marker().StartBlock();
  // The second value lets the stick go again; otherwise the box could still be drifting when the
  // buttons are tried.
  for (const float value : {1.0f, 0.0f}) {
    send({.What = Kind::PadMove, .Code = uint16_t(Engine::PadAxis::LeftY), .Value = value});
    Play.Tick(20);
  }
  EXPECT_NE(Camera().Marker().StartBlock(), before);
  press(Engine::PadButton::B);
  EXPECT_TRUE(IsActive(PanelType::PlaceBlueprintPanel)) << "B does not lead back";
  press(Engine::PadButton::X);
  EXPECT_EQ(Play.Services().BlueprintManager()->Guides().size(), 1u);

  // He looks at the mark with the right stick, walks round obstacles with the left one, and builds with a trigger.
  const auto push = [&](Engine::PadAxis axis, float value) {
    send({.What = Kind::PadMove, .Code = uint16_t(axis), .Value = value});
  };
  // Nudges the view for one tick and lets go. The push grows with the error, held between 0.3 and
  // 1: 6 degrees give 0.5, 30 degrees give the full 1. Below 3 degrees the aim is good enough and
  // it returns false; true means that the caller must measure again.
  const auto turn = [&](Engine::PadAxis axis, float degrees) {
    if (std::abs(degrees) < 3) return false;
    push(axis, std::copysign(std::clamp(std::abs(degrees) / 12, 0.3f, 1.0f), degrees));
    push(axis, 0);
    return true;
  };
  // A reference to the live list, which shrinks as blocks are built. Both loops check for empty
  // before they take its front.
  const auto& marks = BlueprintEntity::ActiveEntities();
  int taps = 0;
  // The limit of 200 taps turns a plan that cannot be finished into a failed expectation with the
  // number of taps.
  for (; taps < 200 && !marks.empty(); ++taps) {
    for (bool isTurning = true; isTurning && !marks.empty();) {
      const Vector3i at = marks.front()->WorldSelectionPos();
      // Puts the mark into the camera's own space, where x is to the right, y up and z ahead. A
      // mark at (1, 0, 1) is thus 45 degrees to the right, and one straight ahead gives 0 for both
      // angles.
      const Engine::Vec3 way = Play.Player().CameraTr()->Pose.InverseTransformPoint({at.x, at.y, at.z});
      isTurning = turn(Engine::PadAxis::RightX, std::atan2(way.x, way.z) / Engine::DEGREES_TO_RADIANS);
      // The operator evaluates its right side even if the first turn returned true, so both axes
      // are corrected in the same round. A short-circuiting || would leave the height until the
      // sideways aim was done.
      isTurning |=
          turn(Engine::PadAxis::RightY, std::atan2(way.y, std::hypot(way.x, way.z)) / Engine::DEGREES_TO_RADIANS);
    }
    push(Engine::PadAxis::LeftTrigger, 1);
    push(Engine::PadAxis::LeftTrigger, 0);
    // A step sideways after five taps changes the angle, in case something hides the mark from
    // where he stands.
    if (taps % 5 == 4) {
      push(Engine::PadAxis::LeftX, 1);
      Play.Tick(5);
      push(Engine::PadAxis::LeftX, 0);
    }
  }
  EXPECT_TRUE(marks.empty()) << "taps: " << taps;
  EXPECT_TRUE(IsActive(PanelType::BlueprintBuiltPanel));
}

TEST_F(Plans, TheHudFinishesAGuideOrTakesItAway) {
  auto& hud = dynamic_cast<IPlayTestPlayerHUDPanel&>(*Screens().GetPanel(PanelType::PlayerHUDPanel));
  // Looks in the HUD by its type, as another screen can be the active one when this is called.
  const auto part = [](const char* name) {
    return Engine::FindPart(Screens().GetPanel(PanelType::PlayerHUDPanel)->Root(), name);
  };
  // Removal comes first because it leaves the place empty. The second round then finds the same
  // free ground, and its 16 planks are its own.
  for (const bool isTakenAway : {true, false}) {
    const Vector3i corner = Aim();
    Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();
    Play.Tick(2);
    const Engine::ObjectRef progress = part("BlueprintsProgress/Frame");
    EXPECT_TRUE(progress->IsActive());
    EXPECT_EQ(part("BlueprintsProgress/Frame/Count")->Find<Engine::Label>()->Text(), "0/16");
    isTakenAway ? hud.BlueprintsProgress().ClickRemove() : hud.BlueprintsProgress().ClickBuy();
    Play.Tick(2);
    // Buying opens the screen of the finished building before the blocks stand; removing opens
    // nothing.
    EXPECT_EQ(IsActive(PanelType::BlueprintBuiltPanel), !isTakenAway);
    // Long enough for the flight around the building, which puts its blocks down more than 180
    // ticks after it starts.
    Play.Tick(230);
    EXPECT_EQ(Planks(corner), isTakenAway ? 0 : 16);
    EXPECT_FALSE(progress->IsActive());
    EXPECT_TRUE(Play.Services().BlueprintManager()->Guides().empty());
  }
  ExpectToPlay("finished by the HUD");
}

// The box of a plan takes all with it, so the HUD asks when more than ghosts stands there.
TEST_F(Plans, WhatWasBuiltInTheirBoxIsNotDeletedWithoutAQuestion) {
  auto& hud = dynamic_cast<IPlayTestPlayerHUDPanel&>(*Screens().GetPanel(PanelType::PlayerHUDPanel));
  const Vector3i corner = Aim();
  Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();
  Play.Tick(2);
  // The tower leaves this cell empty, so the chest belongs to the player and not to the plan,
  // though it stands in the box.
  Play.Set(corner + Vector3i(1, 0, 1), ItemId::Chest);
  // Cancelling comes first, since a confirmed deletion takes the guide away and leaves nothing to
  // ask about.
  for (const bool isSure : {false, true}) {
    hud.BlueprintsProgress().ClickRemove();
    ASSERT_TRUE(IsActive(PanelType::DialogPanel));
    EXPECT_EQ(Play.Id(corner + Vector3i(1, 0, 1)), ItemId::Chest);
    isSure ? Active<IPlayTestDialogPanel>().ClickOk() : Active<IPlayTestDialogPanel>().ClickCancel();
    Play.Tick(5);
    EXPECT_EQ(Play.Id(corner + Vector3i(1, 0, 1)), isSure ? ItemId::Air : ItemId::Chest);
  }
  EXPECT_TRUE(Play.Services().BlueprintManager()->Guides().empty());
  ExpectToPlay("deleted");
}

TEST_F(Plans, AskBeforeTheyTakeThePlaceOfAHouse) {
  using Screen = IPlayTestPlaceBluePrintsPanel;
  // One cell wide and seven deep, so that a quarter turn covers quite different ground. A square
  // plan could not tell whether the check follows the turn.
  constexpr Vector3i LONG{1, 3, 7};
  const std::vector<BlockData> planks(size_t(LONG.x * LONG.y * LONG.z), BlockData(ItemId::Wooden_Planks, 0));
  const auto hall = std::make_shared<Blueprint>(planks, std::vector<uint8_t>(), LONG);
  // The two buttons share the whole course of the test, called through pointers to members, and
  // differ just in what stands there at the end.
  for (const auto press : {&Screen::ClickAccept, &Screen::ClickInstantPlace}) {
    Screens().Show(PanelType::PlaceBlueprintPanel, PlaceBlueprintOptions(hall));
    Play.Tick(10);
    Active<Screen>().ClickRotate();
    const IBlueprintMarker& box = Camera().Marker();
    // The world position of the plan's far end, cell (0, 1, 6), as the turned box has it now.
    const Vector3i wall = Blueprint::ToWorld(box.StartBlock(), box.Rotation(), 0, 1, LONG.z - 1);
    Play.Set(wall, ItemId::Cobblestone);
    (Active<Screen>().*press)();
    ASSERT_TRUE(IsActive(PanelType::DialogPanel));
    // After a refusal the block is untouched, no guide exists and the placing screen is still
    // open, so the same button can be pressed again below.
    Active<IPlayTestDialogPanel>().ClickCancel();
    Play.Tick(2);
    EXPECT_EQ(Play.Id(wall), ItemId::Cobblestone);
    EXPECT_TRUE(Play.Services().BlueprintManager()->Guides().empty());

    (Active<Screen>().*press)();
    Active<IPlayTestDialogPanel>().ClickOk();
    Play.Tick(250);
    // A guide clears its place and shows ghosts, so the cobblestone becomes air. Building at once
    // puts the plank there instead.
    EXPECT_EQ(Play.Id(wall), press == &Screen::ClickInstantPlace ? ItemId::Wooden_Planks : ItemId::Air);
    ExpectToPlay("built");
    BlueprintManager& manager = *Play.Services().BlueprintManager();
    // Clears what ClickAccept has left, because the second round expects to start without guides.
    if (!manager.Guides().empty()) manager.WipeBlueprintBlocks(manager.Guides().front()->Guid);
  }
}

TEST_F(Plans, OfAnUnknownCategoryAreReportedWithoutOne) {
  const auto heard = std::make_shared<Testing::RecordingAnalytics>();
  // The recorder must be in place before Init is called on the reporter, or the calls might go to
  // the port that was there before.
  Play.Game().App().Ports().Analytics = heard;
  Play.Services().AnalyticsReporter()->Init();
  // A copy of the tower with an id but no category, put into the world without any screen.
  auto plan = std::make_shared<Blueprint>(*Tower());
  plan->SharedInfo.UniqeId = "17";
  Play.Services().BlueprintManager()->CreateBlueprintInstance(
      Blueprint::Build(Play.Services(), plan, KitloCore::DimensionType::Upper, TestPlay::START + Vector3i(6, 0, 6),
                       false, Blueprint::Rotation::Degree0));
  Play.Tick(2);
  dynamic_cast<IPlayTestPlayerHUDPanel&>(*Screens().GetPanel(PanelType::PlayerHUDPanel))
      .BlueprintsProgress()
      .ClickRemove();
  const auto isDeletion = [](const std::string& call) {
    // The space at the end closes the id: "170" would not pass for "17".
    return call.starts_with("Blueprint_Deleted Blueprint_Type=NoInfo Blueprint_Id=17 ");
  };
  EXPECT_EQ(std::ranges::count_if(heard->Calls, isDeletion), 1);
}

// Looking straight down leaves rounding errors in the camera's angles, which must not count as a view from below.
TEST_F(Plans, TheCameraLooksAsItDidWhenItWasSwitchedOff) {
  // The first round tips the camera straight down and the later ones turn it by 7 degrees each.
  // The camera is switched off and on between them, so an error that piles up would show within
  // the 273 degrees of turning.
  for (int i = 0; i < 40; ++i) {
    Camera().StartPlace(Tower());
    Camera().Controls().Turn({i == 0 ? 0.0f : 7.0f, i == 0 ? -90.0f : 0.0f});
    Play.Tick(2);
    // Below -0.99 the view is within about 8 degrees of straight down.
    EXPECT_LT(Camera().Camera().Pose().Forward().y, -0.99f) << i;
    Camera().Disable();
  }
}

// To place one shows the land from above, whatever the last view was in which one was marked out.
TEST_F(Plans, AreMarkedOutWhereThePlayerLooks) {
  // Gives the view that placing settles on, and switches the camera off again so that the next
  // start has to set it up.
  const auto place = [&] {
    Camera().StartPlace(Tower());
    Play.Tick(20);
    const Engine::Vec3 view = Camera().Camera().Pose().Forward();
    Camera().Disable();
    return view;
  };
  const Engine::Vec3 fromAbove = place();
  for (const float yaw : {0.0f, 120.0f}) {
    Play.Stand(TestPlay::START, yaw);
    Camera().StartMake();
    Play.Tick(20);
    const Engine::Vec3 view = Camera().Camera().Pose().Forward(), look = Play.Player().TrForward();
    // The tilt is taken out before the comparison: the camera may look down at the ground as long
    // as its compass direction is the player's.
    EXPECT_GT(Engine::Dot(Engine::Normalize(Engine::Vec3(view.x, 0, view.z)), look), 0.99f) << yaw;
    // Leaves the marking view turned well away, so that the last check would fail if placing took
    // it over.
    Camera().Controls().Turn({70, 0});
    Camera().Disable();
  }
  EXPECT_GT(Engine::Dot(place(), fromAbove), 0.99f);
}

// From above a building the box holds its whole height; above open land or a floor it is one block on the ground.
TEST_F(Plans, OfWhoIsAboveABuildingBeginWithItsWholeHeight) {
  // The floor is a single cell level with the land, six cells off, so that the roof does not cover
  // it.
  const Vector3i ground = TestPlay::START, floor = ground + Vector3i(0, -1, 6);
  // The roof covers 3 x 3 cells at height 4. With the ridge at 5, the expected height of 7 reaches
  // from 0 to 6, one cell above the ridge.
  Play.Fill(ground + Vector3i(-1, 4, -1), ground + Vector3i(1, 4, 1), BlockData(ItemId::Wooden_Planks, 0));
  Play.Set(ground + Vector3i(1, 5, 0), ItemId::Stone);  // the ridge lies beside him
  // Water under the building must not pull the box down: it still has to begin at ground.y.
  Play.Set(ground - Vector3i::Up, ItemId::Flowing_Water);
  Play.Set(floor, ItemId::Wooden_Planks);
  struct Case {
    const char* Name;
    Vector3i Place;
    bool IsFlying;
    int Height;
  };
  // A plank set into the ground is no building, so the box above it stays one block high, just as
  // above bare land.
  const Case cases[] = {{"above the roof", {ground.x, 40, ground.z}, true, 7},
                        {"on the roof", ground + Vector3i(0, 5, 0), false, 7},
                        {"above the land", {ground.x + 5, 40, ground.z}, true, 1},
                        {"above a floor", {floor.x, 40, floor.z}, true, 1},
                        {"on the floor", floor + Vector3i::Up, false, 1}};
  for (const Case& c : cases) {
    // Set before he is moved, since three of the places are high in the air and he would drop from
    // there.
    Play.Player().EnableFly(c.IsFlying);
    Play.Stand(c.Place);
    Screens().Show(PanelType::MakeBlueprintPanel);
    Play.Tick(60);
    EXPECT_EQ(Camera().Marker().StartBlock(), Vector3i(c.Place.x, ground.y, c.Place.z)) << c.Name;
    EXPECT_EQ(Camera().Marker().Size(), Vector3i(1, c.Height, 1)) << c.Name;
    Screens().ReturnToMainPanel();
    Play.Tick();
    ExpectToPlay(c.Name);
    // Opening and leaving the screen must not change whether he flies.
    EXPECT_EQ(Play.Player().PlayerMob()->InSoarState(), c.IsFlying) << c.Name;
  }
}

TEST_F(Plans, WhatWasMarkedOutIsStillThereOnTheWayBack) {
  Screens().Show(PanelType::MakeBlueprintPanel);
  Play.Tick();
  // The same marker is used across all the screens below, so the reference stays good while they
  // change.
  IBlueprintMarker& box = Camera().Marker();
  for (int wider = 4; wider > 2; --wider) {  // even and odd sizes, seen from two sides
    Camera().Controls().Turn({100, 0});
    for (int i = 0; i < 20; ++i) {
      Camera().Controls().Move({0.5f, 1});
      Play.Tick();
    }
    // The rounds give 4 by 5 and then 3 by 4, so an even side and an odd one occur together.
    box.SizeXZ(wider, true);
    box.SizeXZ(wider + 1, false);
    box.SizeY(wider);
    Camera().VerticalMove(-1);  // into the ground: there must be blocks in it
    // The box and the camera have to come to rest before their values are kept as the ones to
    // return to.
    Play.Tick(60);
    const Vector3i start = box.StartBlock(), size = box.Size();
    const Engine::Vec3 view = Camera().Camera().Pose().Forward();
    for (const bool hasPicture : {false, true}) {
      Active<IPlayTestMakeBlueprintPanel>().ClickAccept();
      Play.Tick(20);
      auto& naming = Active<IPlayTestSetBlueprintNamePanel>();
      if (hasPicture) naming.ClickAcceptScreenshot();
      // Turns the view away while the plan is being named. Without this, going back would have
      // nothing to restore.
      Camera().Controls().Turn({40, 10});
      // Back leads to the marking screen and not to the game; the next round asks for that screen
      // and would throw otherwise.
      Screens().RaiseBackClicked();
      Play.Tick(60);
      EXPECT_EQ(box.StartBlock(), start) << hasPicture;
      EXPECT_EQ(box.Size(), size) << hasPicture;
      EXPECT_TRUE(box.Valid()) << hasPicture;
      EXPECT_GT(Engine::Dot(Camera().Camera().Pose().Forward(), view), 0.99f) << hasPicture;
    }
  }
  // Leaving for the main screen gives the plan up, in contrast to the way back above.
  Screens().ReturnToMainPanel();
  Screens().Show(PanelType::MakeBlueprintPanel);
  EXPECT_EQ(box.Size(), Vector3i(1, 1, 1)) << "another plan begins anew";
}

// A floor that the player has chosen holds until he moves the box on.
TEST_F(Plans, ABoxGoesFromFloorToFloor) {
  const Vector3i ground = Aim();
  Play.Fill(ground + Vector3i(-9, 8, -9), ground + Vector3i(9, 8, 9), BlockData(ItemId::Stone, 0));
  // Moves the box and gives its height above the ground where it began.
  const auto floor = [&](int direction) {
    if (direction != 0) Camera().VerticalMove(direction);
    Play.Tick(20);
    return Camera().Marker().StartBlock().y - ground.y;
  };
  // The stone lies 8 above the ground, so a box on top of it begins at 9. When a plan is placed,
  // one step leads to the next floor, however far that is.
  EXPECT_EQ(floor(1), 9);
  // A tower standing on this layer would fill 124 to 127, up to the topmost row, so the step is
  // refused and the box stays at 9.
  Play.Fill({ground.x - 9, 123, ground.z - 9}, {ground.x + 9, 123, ground.z + 9}, BlockData(ItemId::Stone, 0));
  EXPECT_EQ(floor(1), 9) << "the next one is too near to the top of the world";
  EXPECT_EQ(floor(-1), 0);
  // There is no floor further down, so a second step leaves the box where it is.
  EXPECT_EQ(floor(-1), 0);

  Screens().Show(PanelType::MakeBlueprintPanel);
  Play.Tick();
  // When a plan is marked out, a step is one cell and floors do not matter. Large steps stop at
  // the limits of the world, 127 and 0.
  EXPECT_EQ(floor(1), 1);
  EXPECT_EQ(floor(500), 127 - ground.y) << "the top of the world";
  EXPECT_FALSE(Camera().Marker().Valid());
  EXPECT_EQ(floor(-500), -ground.y);
}

// A box around the player himself would be red, and nothing on an open meadow tells him why.
TEST_F(Plans, OpenBesideThePlayerWhereverHeLooks) {
  for (const Vector3i size : {Vector3i(2, 3, 2), Vector3i(3, 3, 6), Vector3i(6, 3, 6), Vector3i(4, 3, 10)}) {
    const std::vector<BlockData> planks(size_t(size.x * size.y * size.z), BlockData(ItemId::Wooden_Planks, 0));
    const auto house = std::make_shared<Blueprint>(planks, std::vector<uint8_t>(), size);
    // Sixteen steps of 22.5 degrees make a full circle, so the slanted directions are tried as
    // well as the straight ones.
    for (int turn = 0; turn < 16; ++turn) {
      Play.Stand(TestPlay::START, 22.5f * float(turn));
      Camera().StartPlace(house);
      Play.Tick(2);
      // The test looks first and turns afterwards, so it sees the plan as it opens and after one,
      // two and three turns. None of these may reach the player, even when a long side swings
      // round.
      for (int quarter = 0; quarter < 4; ++quarter) {
        EXPECT_TRUE(Camera().Marker().Valid()) << size.x << " x " << size.z << ", " << turn << ", " << quarter;
        Camera().Marker().Rotate();
      }
      // Switched off so that the next StartPlace chooses a place for the new direction.
      Camera().Disable();
    }
  }
}

TEST_F(Plans, ABoxThatReachesAboveTheWorldComesDownAgain) {
  constexpr Vector3i HIGH{1, 32, 1};
  const std::vector<BlockData> pole(size_t(HIGH.y), BlockData(ItemId::Stone, 0));
  // The block filled below is 19 cells wide and reaches up to 126, so the box has to climb on top
  // of it.
  const Vector3i ground = Aim(), low = ground - Vector3i(9, 0, 9), high(ground.x + 9, 126, ground.z + 9);
  Camera().StartPlace(std::make_shared<Blueprint>(pole, std::vector<uint8_t>(), HIGH));
  const auto height = [&](ItemId id) {
    Play.Fill(low, high, BlockData(id, 0));
    Play.Tick(20);
    return Camera().Marker().StartBlock().y;
  };
  // Standing at 127, a pole of 32 would end far above the world. The box shows this height all the
  // same and is marked as not valid.
  EXPECT_EQ(height(ItemId::Stone), high.y + 1);
  EXPECT_FALSE(Camera().Marker().Valid());
  // With the stone gone the box must fall back to the ground, although it was not valid a moment
  // ago.
  EXPECT_EQ(height(ItemId::Air), ground.y);
}

TEST_F(Plans, AnOccupiedPlaceIsRefused) {
  const Vector3i corner = Aim();
  // The tower needs no block in this cell, yet bedrock anywhere in the box forbids the place. No
  // tick runs before the click, so accepting has to look at the world itself.
  Play.Set(corner + Vector3i(1, 0, 1), ItemId::Bedrock);
  Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();  // the box would change its colour a little later
  EXPECT_TRUE(Play.Services().BlueprintManager()->Guides().empty());
  EXPECT_FALSE(Camera().Marker().Valid());
}

TEST_F(Plans, ABuildingGrowsUntilTheFlightEnds) {
  const Vector3i corner = Aim();
  Active<IPlayTestPlaceBluePrintsPanel>().ClickInstantPlace();
  EXPECT_TRUE(IsActive(PanelType::BlueprintBuiltPanel));
  EXPECT_FALSE(Camera().Enabled());
  // The blocks are put down near the end of the flight: none after 180 ticks, all 16 after 40
  // more.
  Play.Tick(180);
  EXPECT_EQ(Planks(corner), 0);

  // Other buildings that are finished meanwhile stand at once; the same building does not come twice.
  int others = 0, again = 0;
  // Both calls have to come while the flight is still running. The first one's callback runs at
  // once; the second has the name and the position of the building on show, so it is dropped and
  // its callback is not called.
  Camera().Animation().Build({.Name = "Other", .Placement = {.EntityPos = corner + Vector3i(9, 0, 0)}}, {},
                             [&] { ++others; });
  Camera().Animation().Build({.Name = "Tower", .Placement = {.EntityPos = corner}}, {}, [&] { ++again; });
  EXPECT_EQ(others, 1);
  EXPECT_EQ(again, 0);

  Play.Tick(40);
  EXPECT_EQ(Planks(corner), 16);
  ExpectToPlay("shown");
}

// He reaches for "Skip", and the flight has just ended.
TEST_F(Plans, ASkipThatComesTooLateChangesNothing) {
  // The ground block two cells ahead, which he will be aiming at when the tap arrives.
  const Vector3i ground = TestPlay::START + Vector3i(0, -1, 2);
  const auto around = [&] {
    std::vector<ItemId> blocks;
    // Lists the 7 x 7 x 3 cells around him, from one below his feet to one above: i = 146 is the
    // last, at (3, 1, 3).
    for (int i = 0; i < 7 * 7 * 3; ++i)
      blocks.push_back(Play.Id(TestPlay::START + Vector3i(i % 7 - 3, i / 49 - 1, i / 7 % 7 - 3)));
    return blocks;
  };
  // With a block in his hand a stray tap would place something, which makes it visible in the
  // comparison.
  Play.Give(ItemId::Dirt);
  for (const bool isMouse : {true, false})
    for (const int late : {5, 12}) {  // ticks
      SCOPED_TRACE((isMouse ? "mouse " : "finger ") + std::to_string(late));
      const Vector3i corner = Aim();
      Active<IPlayTestPlaceBluePrintsPanel>().ClickInstantPlace();
      Play.Tick(2);
      // The place of the button has to be taken while its screen is open, as it is gone when the
      // tap is sent.
      const Vec2 skip =
          Engine::RectNode::Of(*Engine::FindPart(Screens().ActivePanel()->Root(), "Skip")).PixelRect().Center();
      Play.TickUntil([&] { return !IsActive(PanelType::BlueprintBuiltPanel); });
      Play.Stand(TestPlay::START);
      Play.Aim(Engine::Vec3(ground.x, float(ground.y) + 0.5f, ground.z));
      // The press goes out two ticks before late and the release at late, counted from the end of
      // the flight.
      Play.Tick(late - 2);
      const std::vector<ItemId> before = around();
      for (const Kind what :
           {isMouse ? Kind::PointerDown : Kind::TouchDown, isMouse ? Kind::PointerUp : Kind::TouchUp}) {
        Play.Game().App().Window()->Received.Raise({.What = what, .Id = 1, .Position = skip});
        Play.Tick(2);
      }
      // At 5 ticks the tap still counts as one meant for "Skip" and changes no block. At 12 it is
      // an ordinary tap again and must do something, so the pause may not last too long.
      EXPECT_EQ(around() == before, late < 10);
      // Puts back what the later tap may have changed, and clears the tower for the next round.
      Play.Set(ground, ItemId::Dirt);
      Play.Fill(corner, corner + SIZE - Vector3i(1, 1, 1), BlockData());
    }
}

TEST_F(Plans, AnInterruptedShowLeavesOneBuilding) {
  struct Case {
    const char* Name;
    // The lambdas capture nothing, so they fit a plain function pointer and the table can be
    // constexpr. They reach the fixture through the argument.
    void (*Do)(Plans& test);
  };
  constexpr Case CASES[] = {
      {"skipped", [](Plans&) { Active<IPlayTestBluePrintBuildPanel>().ClickSkip(); }},
      {"saved", [](Plans& test) { test.Play.Save(); }},
      {"another screen", [](Plans&) { Screens().ReturnToMainPanel(); }},
      {"gone to the other dimension", [](Plans& test) { test.Travel(); }},
      {"left", [](Plans& test) { test.Play.ComeBack(); }},
      {"closed", [](Plans& test) { test.Play.Close(); }},
  };
  for (const Case& c : CASES) {
    const Vector3i corner = Aim();
    Active<IPlayTestPlaceBluePrintsPanel>().ClickInstantPlace();
    // Well before the blocks would come by themselves, so planks found shortly afterwards are due
    // to the interruption.
    Play.Tick(30);
    c.Do(*this);
    Play.Tick(2);
    EXPECT_EQ(Planks(corner), 16) << c.Name;
    // Lets the time of the whole flight pass, in case a part of it was still going on and would
    // take the view away again.
    Play.Tick(220);
    ExpectToPlay(c.Name);
    Play.Fill(corner, corner + SIZE - Vector3i(1, 1, 1), BlockData());
  }
}

TEST_F(Plans, LeavingAnyOfTheirScreensGivesTheViewBack) {
  const auto leave = [&](PanelType screen, auto& how, const char* name) {
    // Aim returns a corner, and both branches must have the same type, so its result is cast to
    // void.
    screen == PanelType::PlaceBlueprintPanel ? void(Aim()) : Screens().Show(screen);
    Play.Tick(3);
    how();
    Play.Tick(3);
    ExpectToPlay(name);
  };
  const auto goBack = [] { Screens().RaiseBackClicked(true); };
  const auto comeBack = [&] { Play.ComeBack(); };
  const auto travel = [&] { Travel(); };
  for (const PanelType screen : {PanelType::MakeBlueprintPanel, PanelType::PlaceBlueprintPanel}) {
    leave(screen, goBack, "the back button");
    leave(screen, travel, "he travels");
    leave(screen, comeBack, "the world is left");
  }
}

// --- Plans that cost coins

struct PaidPlans : Plans {
  // The base is built before the member, so the address is read while service still holds its
  // pointer; the move comes after.
  explicit PaidPlans(std::shared_ptr<OnlineService> service = std::make_shared<OnlineService>())
      : Plans(service->Address()), Service(std::move(service)) {
    // The service and the game keep separate counts. Both are set, so that they agree before the
    // first purchase.
    Service->SetCoins(120);
    Play.Services().CoinsController()->SetCoins(120);
  }
  int Coins() { return Play.Services().CoinsController()->Coins(); }
  bool IsPaying() { return Play.Services().CoinsController()->PurchaseInProgress(); }

  std::shared_ptr<OnlineService> Service;
};

TEST_F(PaidPlans, ABuildingStandsWhereItWasBoughtFor) {
  struct Case {
    const char* Name;
    OnlineService::Trouble Trouble;
    void (*Meanwhile)(Plans& test);
    int Coins, Planks;
  };
  // The order matters, as the coins carry over: a building costs 50, so 120 becomes 70, stays 70
  // after the refusal, and becomes 20. That remainder is what the last purchase fails on.
  constexpr Case CASES[] = {
      {"answered", OnlineService::Trouble::None, [](Plans&) {}, 70, 16},
      {"refused", OnlineService::Trouble::Status, [](Plans&) {}, 70, 0},
      {"answered after the screen has gone", OnlineService::Trouble::Late, [](Plans&) { Screens().RaiseBackClicked(); },
       20, 16},
  };
  for (const Case& c : CASES) {
    const Vector3i corner = Aim();
    Service->Fail({.Kind = c.Trouble, .Seconds = 0.3, .Only = "BuyInstantBuild"});
    auto& screen = Active<IPlayTestPlaceBluePrintsPanel>();
    // Clicking twice must pay once: the first case ends with 70 coins and not with 20.
    screen.ClickInstantPlace();
    screen.ClickInstantPlace();
    EXPECT_TRUE(IsPaying()) << c.Name;
    c.Meanwhile(*this);
    Play.TickUntil([&] { return !IsPaying(); }, 100'000);
    EXPECT_EQ(Coins(), c.Coins) << c.Name;
    Play.Tick(250);
    EXPECT_EQ(Planks(corner), c.Planks) << c.Name;
    // After a refusal the placing screen may still be open, so it is closed before the next case.
    Screens().ReturnToMainPanel();
    Play.Fill(corner, corner + SIZE - Vector3i(1, 1, 1), BlockData());
  }
  Aim();
  Active<IPlayTestPlaceBluePrintsPanel>().ClickInstantPlace();
  EXPECT_FALSE(IsPaying()) << "20 coins do not pay for it";
  EXPECT_TRUE(IsActive(PanelType::GoldShopPanel));
}

TEST_F(PaidPlans, TheBoxStandsStillUntilTheAnswer) {
  const Vector3i corner = Aim();
  auto& screen = Active<IPlayTestPlaceBluePrintsPanel>();
  // The movement stays switched on throughout. The box stands still while held and moves on when
  // released, without a new press.
  screen.MoveBluePrint({1, 0, 0}, true);
  Camera().HoldBox(true);
  Play.Tick(20);
  EXPECT_EQ(Camera().Marker().StartBlock(), corner);
  Camera().HoldBox(false);
  Play.Tick(20);
  EXPECT_NE(Camera().Marker().StartBlock(), corner);
  screen.MoveBluePrint({1, 0, 0}, false);

  screen.ClickInstantPlace();
  ASSERT_TRUE(IsPaying());
  // Neither turning nor accepting may work while a payment is open, since the building was bought
  // for this place and this rotation.
  screen.ClickRotate();
  screen.ClickAccept();
  EXPECT_EQ(Camera().Marker().Rotation(), Blueprint::Rotation::Degree0);
  EXPECT_TRUE(Play.Services().BlueprintManager()->Guides().empty());
  Play.TickUntil([&] { return !IsPaying(); }, 100'000);
}

// The player has gone to the other dimension when the service answers, and may leave the world there, or lose it to a
// crash.
TEST_F(PaidPlans, ABuildingWaitsForItsLand) {
  struct Case {
    const char* Name;
    bool IsGuide;  // a guide is finished; else a plan is built at once
    void (*Meanwhile)(TestPlay& play);
  };
  constexpr Case CASES[] = {
      {"he comes back", false, [](TestPlay&) {}},
      {"he leaves the world", false, [](TestPlay& play) { play.ComeBack(); }},
      {"a guide", true, [](TestPlay& play) { play.ComeBack(); }},
      {"a crash", false,
       [](TestPlay& play) {
         play.Save();
         play.Crash();
       }},
  };
  for (const Case& c : CASES) {
    // Filled up again on both sides, so that each case pays from 120 and ends at 70.
    Service->SetCoins(120);
    Play.Services().CoinsController()->SetCoins(120);
    const Vector3i corner = Aim();
    // The delay lets him set off for the other dimension before the answer is there.
    Service->Fail({.Kind = OnlineService::Trouble::Late, .Seconds = 0.5, .Only = "BuyInstantBuild"});
    if (c.IsGuide) {
      Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();
      Play.Tick(2);
      dynamic_cast<IPlayTestPlayerHUDPanel&>(*Screens().ActivePanel()).BlueprintsProgress().ClickBuy();
    } else {
      Active<IPlayTestPlaceBluePrintsPanel>().ClickInstantPlace();
    }
    GoTo(KitloCore::DimensionType::Nether);
    // The payment is completed while he is away, and nothing may be shown there: the view must
    // still be his after the meanwhile step.
    Play.TickUntil([&] { return !IsPaying(); }, 100'000);
    Play.Tick(5);
    EXPECT_EQ(Coins(), 70) << c.Name;
    c.Meanwhile(Play);
    ExpectToPlay(c.Name);
    // The show starts once he is back where the building belongs, and its blocks come at the end
    // of it as usual.
    GoTo(KitloCore::DimensionType::Upper);
    Play.Tick(20);
    EXPECT_TRUE(IsActive(PanelType::BlueprintBuiltPanel)) << c.Name;
    EXPECT_EQ(Engine::FindPart(Screens().ActivePanel()->Root(), "Name")->Find<Engine::Label>()->Text(), "Tower")
        << c.Name << ": its plan has no file";
    Play.Tick(230);
    EXPECT_EQ(Planks(corner), 16) << c.Name;
    EXPECT_TRUE(Play.Services().BlueprintManager()->Guides().empty()) << c.Name;
    Play.Fill(corner, corner + SIZE - Vector3i(1, 1, 1), BlockData());
  }
}

TEST_F(PaidPlans, ABuildingIsNotLostWhenTheProgramIsKilledSoonAfterThePayment) {
  for (const bool isGuide : {false, true}) {
    Service->SetCoins(120);
    Play.Services().CoinsController()->SetCoins(120);
    const Vector3i corner = Aim();
    if (isGuide) {
      Active<IPlayTestPlaceBluePrintsPanel>().ClickAccept();
      Play.Tick(2);
      dynamic_cast<IPlayTestPlayerHUDPanel&>(*Screens().ActivePanel()).BlueprintsProgress().ClickBuy();
    } else {
      Active<IPlayTestPlaceBluePrintsPanel>().ClickInstantPlace();
    }
    Play.TickUntil([&] { return !IsPaying(); }, 100'000);
    Play.Tick(2);
    // The test does not save by itself, so the purchase has to trigger it. Waiting until no save
    // is running lets that one finish before the crash.
    Play.WaitFor([&] { return !Play.Services().SaveManager()->IsSaving(); });
    Play.Crash();
    // Time for a show that may have to start over after the restart.
    Play.Tick(250);
    EXPECT_EQ(Planks(corner), 16) << isGuide;
    EXPECT_TRUE(Play.Services().BlueprintManager()->Guides().empty()) << isGuide;
    Play.Fill(corner, corner + SIZE - Vector3i(1, 1, 1), BlockData());
  }
}

TEST_F(PaidPlans, LeavingTheWorldWaitsForTheAnswer) {
  const Vector3i corner = Aim();
  Service->Fail({.Kind = OnlineService::Trouble::Late, .Seconds = 0.5, .Only = "BuyInstantBuild"});
  Active<IPlayTestPlaceBluePrintsPanel>().ClickInstantPlace();
  Play.ComeBack();
  // Checked without a tick in between: by the time the player is back, the payment has been
  // answered and the whole tower stands.
  EXPECT_EQ(Planks(corner), 16);
  EXPECT_EQ(Coins(), 70);
}

}  // namespace
}  // namespace Qel::Quarvo
