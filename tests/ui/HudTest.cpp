// The screen over the world, used with fingers: what is touched, what moves, what is shown.
#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

#include "building/shapes/SpecialBuildManager.h"
#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/input/Mouse.h"
#include "engine/platform/Device.h"
#include "engine/platform/Key.h"
#include "engine/platform/Screen.h"
#include "engine/platform/Window.h"
#include "engine/ui/Button.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/Ui.h"
#include "entities/Entity.h"
#include "entities/effects/IEffectManager.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "items/EnchantSet.h"
#include "items/Hotbar.h"
#include "items/ItemSet.h"
#include "kitlo/records/PlayerData.h"
#include "mechanics/markers/PositionMarkerManager.h"
#include "mechanics/portals/PortalManager.h"
#include "mechanics/potions/PotionSet.h"
#include "mechanics/quests/QuestCondition.h"
#include "mechanics/quests/QuestSet.h"
#include "mechanics/quests/QuestsJournal.h"
#include "player/ClientPlayerController.h"
#include "player/quadcopter/QuadCoptersManager.h"
#include "player/stats/IPlayerStats.h"
#include "shell/IVantorEvents.h"
#include "shell/ports/GamePanelOptions.h"
#include "shell/ports/IClientPlayerController.h"
#include "shell/ports/IEntityLifeCycleSystem.h"
#include "shell/ports/IInputController.h"
#include "shell/records/EntityData.h"
#include "shell/settings/IGameSettings.h"
#include "shell/settings/PrefsManager.h"
#include "tests/support/TestGame.h"
#include "tests/ui/SurvivalTest.h"
#include "ui/framework/UIManager.h"
#include "ui/hud/CompassViewer.h"
#include "ui/hud/HotbarPanel.h"
#include "ui/hud/PlayerHUDPanel.h"
#include "ui/session/EffectsPanel.h"
#include "ui/settings/SetAgePanel.h"
#include "world/IWorld.h"
#include "world/SharedGame.h"

namespace Qel::Quarvo {
namespace {

using Kind = Engine::RawEvent::Kind;

// Plays a running test game through its window: raw touch, key, wheel and pad events are raised on
// the window, frames are run so that the game takes them in, and then the tests read the player,
// the world or the open panels. The helpers turn a named part of a screen into the pixel to press,
// so the tests go on working when the layout changes. Twenty frames make a second of game time, so
// the counts given to Run are waits for holds, slides and countdowns. Later tests use the creative
// fixture, which counts blocks around the player to see whether a touch went through the screen to
// the world.
class HudTest : public SurvivalTest {
 protected:
  using SurvivalTest::SurvivalTest;
  // The cast to a reference throws std::bad_cast when the panel is of another type, so a wrong
  // pairing of T and type ends the test here and not in a later check.
  template <class T>
  static T& Screen(PanelType type) {
    return dynamic_cast<T&>(*UIManager::Instance().GetPanel(type));
  }
  static Engine::Vec2 Middle(const Panel& screen, std::string_view part) {
    const Engine::RectNode& node = Engine::RectNode::Of(*Engine::FindPart(screen.Root(), part));
    // Corners 0 and 2 lie opposite each other, so half their sum is the centre: (10, 20) and (30,
    // 60) give (20, 40). The result is used directly as the position of a touch.
    const auto corners = node.WorldCorners();
    return Engine::Vec2((corners[0] + corners[2]) / 2.0f);
  }
  // Each touch has the same Id, so a down, the moves and the up that follow count as one finger.
  // The game runs after each event, so the next one meets a screen that has already answered.
  // Whoever sends a TouchDown has to send the TouchUp too, or the finger stays on the screen for
  // the rest of the test.
  void Touch(Kind what, Engine::Vec2 place) {
    Game.App().Window()->Received.Raise({.What = what, .Id = 1, .Position = place});
    Game.Run();
  }
  // The press and the lift arrive in separate runs of the game. Two taps in a row without a Run
  // between them are therefore a quick double tap, which several tests rely on.
  void Tap(Engine::Vec2 place) {
    Touch(Kind::TouchDown, place);
    Touch(Kind::TouchUp, place);
  }
  // Sends the press and the release of a pad button with a run after each, as Touch does for
  // fingers. It also makes the pad the device in use, which changes the key names on the screen.
  void Press(Engine::PadButton button) {
    for (const Kind what : {Kind::PadDown, Kind::PadUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(button)});
      Game.Run();
    }
  }
};

TEST_F(HudTest, AThumbMovesThePlayerAndLetsHimStand) {
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  Tap({160, 60});  // fingers are in use: the pad shows
  const PlayerMob& body = *Player().PlayerMob();
  Engine::Vec3 start = body.Position();
  // The finger stays down after this, so the 20 frames are one second of walking. Forward is
  // towards greater z, and right towards greater x.
  Touch(Kind::TouchDown, Middle(hud, "Forward"));
  Game.Run(20);
  EXPECT_GT(body.Position().z, start.z + 2);

  start = body.Position();
  Touch(Kind::TouchMove, Middle(hud, "Right"));  // it slides from one button to the next
  Game.Run(20);
  EXPECT_GT(body.Position().x, start.x + 2);

  Touch(Kind::TouchUp, Middle(hud, "Right"));
  Game.Run(10);
  start = body.Position();
  // Half the sum of two middles is the seam between the two pictures. Both arrows lead forward, so
  // z has to grow whichever of them takes the touch.
  Touch(Kind::TouchDown, (Middle(hud, "Forward") + Middle(hud, "UpRight")) / 2.0f);
  Game.Run(20);
  EXPECT_GT(body.Position().z, start.z + 2) << "between two arrows";

  Touch(Kind::TouchUp, Middle(hud, "Forward"));
  // He gets half a second to come to rest before the place is noted, since the check below allows
  // a drift of only a thousandth over the next ten frames.
  Game.Run(10);
  start = body.Position();
  Game.Run(10);
  EXPECT_NEAR(glm::distance(body.Position(), start), 0, 1e-3f);

  Touch(Kind::TouchDown, Middle(hud, "JumpButton"));
  // Three frames are 0.15 s, short enough to meet him on his way up. After a longer wait he could
  // already be back on the ground.
  Game.Run(3);
  EXPECT_GT(body.Position().y, start.y + 0.5f);
  Touch(Kind::TouchUp, Middle(hud, "JumpButton"));
  Game.Run(20);
  // Unlike the arrows, this button is a switch: the first tap turns sneaking on and it lasts after
  // the lift, and the second turns it off.
  Tap(Middle(hud, "Sneak"));
  EXPECT_TRUE(body.IsSneaking());
  Tap(Middle(hud, "Sneak"));
  EXPECT_FALSE(body.IsSneaking());
}

// Two phones, each as dense for its size as it is: 1560x720 at 267 dpi, and 1280x592 at 320.
TEST_F(HudTest, EachPartOfAnArrowMovesThePlayer) {
  Tap({160, 60});
  // Both phones have nearly this shape: 1280x592 divided by 4 is 320x148, and 1560x720 at a width
  // of 320 is 148 high when rounded. One window therefore serves for both, and only the density
  // changes below.
  Game.App().Window()->SetSize({320, 148});
  Game.Run();
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  IGameSettings& settings = *Game.Locator().GameSettings();
  // A share of the size of a picture, added on each side: a picture 100 pixels wide is tested over
  // 110, from 5 pixels before it to 5 after it.
  constexpr float HALF_A_GAP = 0.05f;
  // Of 15 by 15 places on the picture of `part`, and on this share of its size around it, those that belong to
  // something else than `control`.
  const auto lost = [](const Panel& screen, std::string_view part, const char* control, float around = 0) {
    constexpr int PLACES = 15;
    Engine::Rect picture = Engine::RectNode::Of(*Engine::FindPart(screen.Root(), part)).PixelRect();
    const Engine::Vec2 more = picture.Size() * around;
    // The corner moves out by the margin once, but the size grows by it twice, so that the picture
    // stays in the middle of the larger rectangle.
    picture = {picture.X - more.x, picture.Y - more.y, picture.Width + 2 * more.x, picture.Height + 2 * more.y};
    std::string others;
    for (int i = 0; i < PLACES * PLACES; ++i) {
      // The remainder is the column and the quotient the row, and the half moves the point to the
      // middle of its cell. For i = 17 that is column 2, row 1, so (2.5 / 15, 1.5 / 15) of the
      // size. No point lies exactly on the border, where two neighbours might both claim it.
      const Engine::Vec2 share = (Engine::Vec2(i % PLACES, i / PLACES) + 0.5f) / float(PLACES);
      const auto pressed = Engine::Ui::ControlPressedAt(picture.Min() + share * picture.Size());
      // No control at a point means that the touch would go to the world. Names are gathered
      // instead of counted, so that a failed check prints what took the touches; an empty string
      // means that the control got all 225 points.
      if (!pressed || pressed->Object().Name != control) others += (pressed ? pressed->Object().Name : "world") + " ";
    }
    return others;
  };
  // The densities shrink with the window, so that a button keeps its size in inches relative to
  // the screen: 267 dpi at 320 of 1560 pixels becomes about 55, and 320 dpi at 320 of 1280 becomes
  // 80.
  for (const float pixelsPerInch : {267 * 320 / 1560.0f, 320 * 320 / 1280.0f})
    for (const float size : {75, 50})
      for (const bool isLeftHanded : {false, true}) {
        SCOPED_TRACE(testing::Message() << pixelsPerInch << " dpi, size " << size << ", left hand " << isLeftHanded);
        settings.SetControlsSize(size);
        settings.SetLeftHand(isLeftHanded);
        Engine::DeviceInfo device = Engine::Device::Info();
        device.PixelsPerInch = pixelsPerInch;
        // The record is read, changed in one field and put back whole, so the other properties of
        // the device stay as they were. The two frames after it let the layout follow the density
        // and both settings before places are measured.
        Engine::Device::Replace(device);
        Game.Run(2);
        // The six arrows are pictures on one control named Pad, so that is the name looked for,
        // and the part only says where to look. They are tested with a margin, because a thumb
        // that slides from one to the next must not lose the pad in the gap.
        for (const char* arrow : {"Pad/UpLeft", "Pad/Forward", "Pad/UpRight", "Pad/Left", "Pad/Right", "Pad/Back"})
          EXPECT_EQ(lost(hud, arrow, "Pad", HALF_A_GAP), "") << arrow;
        for (const char* button : {"Sneak", "JumpButton"}) EXPECT_EQ(lost(hud, button, button), "");
        for (const char* button : {"Slot1", "Slot8", "Backpack"}) EXPECT_EQ(lost(hotbar, button, button), "");
      }
}

TEST_F(HudTest, ADoubleTapThatClosesAScreenBuildsNothing) {
  Player().Backpack()->Add(ItemSet::GetItemClone(ItemId::Dirt, 0), 10, false);
  // An empty hand counts as 0, so the check still gives a number when the last block has been used
  // up.
  const auto count = [&] { return Player().ItemInHand() ? Player().ItemInHand()->StackCount() : 0; };
  // He has to look at the ground. Otherwise the taps would have nothing to build on, and the first
  // check below would pass for the wrong reason.
  dynamic_cast<ClientPlayerController&>(Player()).PutLook(0, 45);
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  Game.Run(10);
  // The place is kept because the button is gone after the first tap. The later taps at this place
  // then meet the world behind it.
  const Engine::Vec2 resume = Middle(*UIManager::Instance().GetPanel(PanelType::GameMenuPanel), "Frame/Resume");
  Tap(resume);
  ASSERT_TRUE(UIManager::Instance().IsInGameplay());
  // This is the second half of the double tap, sent with no wait after the menu has closed. It
  // must not reach the world, so the stack keeps its 10 blocks.
  Tap(resume);
  EXPECT_EQ(count(), 10);
  Game.Run(10);
  Tap(resume);
  EXPECT_EQ(count(), 9) << "a later one builds";
  // This tap follows the last one without a pause, but 120 pixels to the side. It shows that the
  // protection does not slow down ordinary building: 9 becomes 8.
  Tap(resume + Engine::Vec2(120, 0));
  EXPECT_EQ(count(), 8) << "the next one, too, at once";
}

TEST_F(HudTest, OnlyATapOnTheJoystickSneaks) {
  Game.Locator().GameSettings()->SetUseJoystick(true);
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  UIManager::Instance().RaiseBackClicked();
  Tap({160, 60});
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const PlayerMob& body = *Player().PlayerMob();
  const Engine::Rect stick = Engine::RectNode::Of(*Engine::FindPart(hud.Root(), "Stick")).PixelRect();
  const Engine::Vec2 middle = stick.Center();
  const float start = body.Position().z;
  // The edge of the stick is at 0.5 of its height from the middle, so 0.45 is just inside it: with
  // a height of 100 the finger lies 45 pixels up. That is a full push forward without any
  // TouchMove.
  Touch(Kind::TouchDown, middle + Engine::Vec2(0, stick.Height * 0.45f));  // a thumb that lies still
  Game.Run(20);
  EXPECT_GT(body.Position().z, start + 2);
  Touch(Kind::TouchUp, middle + Engine::Vec2(0, stick.Height * 0.45f));
  // The finger was lifted on the stick, yet after a second of steering that is not a tap, so he
  // must not sneak.
  EXPECT_FALSE(body.IsSneaking());

  Touch(Kind::TouchDown, middle);
  // Three pixels are little enough that the touch still counts as a tap when it is lifted, but the
  // stick must already lean. Both are checked, since a dead zone for taps could easily delay the
  // steering.
  Touch(Kind::TouchMove, middle + Engine::Vec2(3, 0));
  const auto buttons = hud.Root()->Find<MoveControlButtonsPlayer>(true);
  EXPECT_GT(buttons->Stick().x, 0) << "it follows at once";
  Touch(Kind::TouchUp, middle + Engine::Vec2(3, 0));
  EXPECT_TRUE(body.IsSneaking());
  // After the lift the stick has to be back in the middle, or he would walk on without a finger.
  EXPECT_EQ(buttons->Stick(), Engine::Vec2(0));
}

// The same fixture in a creative world, where jumping twice starts a flight. Its two counts tell
// what a touch did to the world: a block that was set raises Stones, and one that was dug raises
// Holes.
struct CreativeHudTest : HudTest {
  CreativeHudTest() : HudTest(GameType::Creative) {}

  // Looks through 17 by 9 by 17 blocks, from the height of the player's own block upwards, so the
  // ground below him is left out. The box moves with him, so two counts can be compared only when
  // no other stone has come into it or left it meanwhile. Tests therefore compare with a count
  // taken before and expect no fixed number.
  int Stones() {  // around the player
    constexpr int REACH = 8;
    int count = 0;
    for (int x = -REACH; x <= REACH; ++x)
      for (int y = 0; y <= REACH; ++y)
        for (int z = -REACH; z <= REACH; ++z)
          count += Game.Locator().World()->GetBlock(Player().CurrentPosWorld() + Vector3i(x, y, z)).ItemId() ==
                   ItemId::Stone;
    return count;
  }
  // Counts air in the one layer below him, 17 by 17 places. Zero means unbroken ground, which
  // works only where the ground is level: a slope would count as holes without any digging.
  int Holes() {  // in the ground around him
    int count = 0;
    for (int x = -8; x <= 8; ++x)
      for (int z = -8; z <= 8; ++z)
        count +=
            Game.Locator().World()->GetBlock(Player().CurrentPosWorld() + Vector3i(x, -1, z)).ItemId() == ItemId::Air;
    return count;
  }
};

TEST_F(CreativeHudTest, EscDropsALineThatWasBegunBeforeItOpensTheMenu) {
  // In line mode a shape needs two points. The ProcessUp below gives the first one, and the game
  // then waits for the second, which is the state that Esc has to end.
  Game.Locator().GameSettings()->SetBuildMode(int(BuildMode::Line));
  Player().Camera()->SetPitch(60);
  SpecialBuildManager& shapes = *Player().SpecialBuildManager();
  shapes.ProcessUp(Player().InputController()->PointerPosition());
  ASSERT_TRUE(shapes.IsFirstPointSet());
  // The order of the two panels is the point of the test: the first Esc only drops the line and
  // stays in play, and the second, with nothing left to drop, opens the menu.
  for (const PanelType next : {PanelType::PlayerHUDPanel, PanelType::GameMenuPanel}) {
    Game.App().Window()->Received.Raise({.What = Kind::KeyDown, .Code = uint16_t(Engine::Key::Escape)});
    Game.App().Window()->Received.Raise({.What = Kind::KeyUp, .Code = uint16_t(Engine::Key::Escape)});
    Game.Run(2);
    EXPECT_FALSE(shapes.IsFirstPointSet());
    EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), next);
  }
}

TEST_F(CreativeHudTest, AButtonThatHidesUnderAFingerKeepsIt) {
  // With a stone in hand and the view turned down, a touch that reaches the world leaves a trace,
  // because it would set this stone.
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Stone, 0)->Clone(), 1, false);
  Player().Camera()->SetPitch(80);
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  Tap({160, 60});
  // Two taps on jump start the flight, and only then does the button FlyUp have a place on the
  // screen to be measured.
  for (int i = 0; i < 2; ++i) Tap(Middle(hud, "JumpButton"));
  Game.Run(20);
  ASSERT_TRUE(Player().PlayerMob()->InSoarState());
  const Engine::Vec2 up = Middle(hud, "FlyUp");
  const int before = Stones();
  Tap(up);
  // The second press ends the flight and so hides the button while the finger is still on it. The
  // lift that follows must still belong to the button. If it went to whatever is there now, the
  // world would see a tap and the stone would be set.
  Tap(up);  // ends the flight
  Game.Run(10);
  EXPECT_FALSE(Player().PlayerMob()->InSoarState());
  EXPECT_EQ(Stones(), before) << "the world has taken the touch for its own";
}

TEST_F(CreativeHudTest, AThumbThatMissesAButtonAndAHandAtTheEdgeBuildNothing) {
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Stone, 0)->Clone(), 10, false);
  Player().Camera()->SetPitch(80);
  Tap({160, 60});
  Game.Run(20);
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  // An inch is 25.4 mm, so at 96 pixels per inch a millimetre is about 3.8 pixels. Thumbs miss by
  // a distance on the glass, and that distance stays the same on a denser screen.
  const float mm = Game.App().Window()->PixelsPerInch() / 25.4f, height = Player().PlayerMob()->Position().y;
  const Engine::Rect jump = Engine::RectNode::Of(*Engine::FindPart(hud.Root(), "JumpButton")).PixelRect();
  const int before = Stones();
  // One millimetre above the upper edge of the button still has to count as a jump, and must not
  // set a block.
  Tap({jump.Center().x, jump.Max().y + mm});
  Game.Run(2);
  EXPECT_GT(Player().PlayerMob()->Position().y, height + 0.5f);
  // He has to land first, since Stones and Holes look around the place where he is.
  Game.Run(30);
  // Two millimetres from the left edge, a little above half the height, is where the hand that
  // holds a phone touches the glass.
  const Engine::Vec2 edge(2 * mm, Game.App().Window()->Size().Height * 0.6f);
  Tap(edge);
  EXPECT_EQ(Stones(), before);
  const float yaw = Player().Camera()->GetLook();
  Touch(Kind::TouchDown, edge);
  // Two seconds of holding would dig in the open part of the screen. Here the touch must neither
  // set a block nor dig one.
  Game.Run(40);
  EXPECT_EQ(Holes(), 0);
  // The same finger, still down, now moves. The edge is deaf to taps and holds only: a drag that
  // begins there still has to turn the view.
  Touch(Kind::TouchMove, edge + Engine::Vec2(60, 0));
  Touch(Kind::TouchUp, edge + Engine::Vec2(60, 0));
  EXPECT_NE(Player().Camera()->GetLook(), yaw) << "it can turn the view";
  // Four millimetres from the edge the screen is open again, and one tap sets exactly one stone.
  // So the deaf strip ends somewhere between 2 and 4 mm.
  Tap(edge + Engine::Vec2(2 * mm, 0));
  EXPECT_EQ(Stones(), before + 1);
}

TEST_F(CreativeHudTest, AThumbThatStaysOnJumpRises) {
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  Tap({160, 60});
  const Engine::Vec2 thumb = Middle(hud, "JumpButton");
  const auto height = [this] { return Player().PlayerMob()->Position().y; };
  // This is only the first half of a double tap. The TouchDown in the first round of the loop is
  // the second half, so the flight begins with the thumb already down and has to rise without a
  // new press.
  Tap(thumb);
  for (const char* what : {"from the second tap on", "pressed anew"}) {
    const float start = height();
    Touch(Kind::TouchDown, thumb);
    Game.Run(20);
    EXPECT_GT(height(), start + 2) << what;
    Touch(Kind::TouchUp, thumb);
    // The first second lets him slow down after the lift, and the second one measures. He has to
    // hover in it, neither rising further nor sinking by more than a tenth of a block.
    Game.Run(20);
    const float end = height();
    Game.Run(20);
    EXPECT_NEAR(height(), end, 0.1f) << what;
  }
}

TEST_F(CreativeHudTest, AThumbThatEndsTheFlightOnTheGroundSneaksUntilItIsLifted) {
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const PlayerMob& body = *Player().PlayerMob();
  Tap({160, 60});
  for (int i = 0; i < 2; ++i) Tap(Middle(hud, "JumpButton"));
  Game.Run(20);
  const Engine::Vec2 thumb = Middle(hud, "FlyDown");
  // The same hold of two seconds is made twice. After the first he still flies and does not sneak;
  // in the second the flight has ended, and the same finger on the same place now makes him sneak.
  // The two states exclude each other in both rounds.
  for (const bool flies : {true, false}) {
    Touch(Kind::TouchDown, thumb);
    Game.Run(40);
    EXPECT_EQ(body.InSoarState(), flies);
    EXPECT_EQ(body.IsSneaking(), !flies);
    Touch(Kind::TouchUp, thumb);
    Game.Run(20);
    // Sneaking that came from this hold ends with the lift, unlike sneaking from a tap on the
    // button Sneak, which stays on.
    EXPECT_FALSE(body.IsSneaking());
  }
}

// This takes 96 pixels to the inch, which gives 48. If the tests ran at another density, this
// number would have to change with it.
constexpr float THUMB = 96 * 0.5f;  // pixels: a thumb hides half an inch above its touch

TEST_F(HudTest, HowFarADigIsStandsOverTheFinger) {
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const Engine::SceneObject& bar = *Engine::FindPart(hud.Root(), "Crosshair/Bar");
  Player().Camera()->SetPitch(60);
  const Engine::PixelSize size = Engine::Screen::Size();
  // Away from the middle on purpose, so that a bar that stays at the crosshair fails. On a screen
  // of 320 by 180 the finger is at (192, 72), and the bar has to begin between 120 and 168, above
  // the thumb but still near it.
  const Engine::Vec2 finger(float(size.Width) * 0.6f, float(size.Height) * 0.4f);
  Touch(Kind::TouchDown, finger);
  // The bar appears only when the hold has become digging, so the test waits for it and does not
  // count on a number of frames.
  Game.RunUntil([&] { return bar.IsActive(); });
  const Engine::Rect place = bar.Find<Engine::RectNode>()->PixelRect();
  EXPECT_NEAR(place.X + place.Width / 2, finger.x, 1);
  EXPECT_GT(place.Y, finger.y + THUMB);
  EXPECT_LT(place.Y, finger.y + 2 * THUMB);
  Touch(Kind::TouchUp, finger);
  Game.Run(20);
  EXPECT_FALSE(bar.IsActive());
}

TEST_F(HudTest, HowMuchIsThrownAwayStandsOverTheThumb) {
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Stone, 0)->Clone(), 9, false);
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  const Engine::ObjectRef slot = Engine::FindPart(hotbar.Root(), "Slot1");
  // Looked up anew each time and checked for null, because the sign need not exist before the
  // first hold.
  const auto sign = [&] { return Engine::FindPart(slot, "HoldSign"); };
  const Engine::Vec2 thumb = Middle(hotbar, "Slot1");
  Touch(Kind::TouchDown, thumb);
  Game.RunUntil([&] { return sign() && sign()->IsActive(); });
  EXPECT_GT(sign()->Find<Engine::RectNode>()->PixelRect().Y, thumb.y + THUMB);
  Touch(Kind::TouchUp, thumb);
  // Checked directly after the lift with no further wait, so the sign has to go at once.
  EXPECT_FALSE(sign()->IsActive());
}

// Whoever digs at his feet holds his thumb there.
TEST_F(HudTest, AHoldJustBesideAQuickSlotThrowsNothingAway) {
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Stone, 0)->Clone(), 9, false);
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  const Engine::Rect slot = Engine::RectNode::Of(*Engine::FindPart(hotbar.Root(), "Slot1")).PixelRect();
  const float mm = Game.App().Window()->PixelsPerInch() / 25.4f;
  // The distance is added to the upper edge of the slot. One millimetre above it the hold belongs
  // to the world and the 9 stones stay; one millimetre below it the finger is on the slot and
  // after three seconds all are gone. The harmless case has to come first, since the other one
  // empties the slot.
  for (const auto& [away, left] : {std::pair(mm, 9), std::pair(-mm, 0)}) {
    const Engine::Vec2 thumb(slot.Center().x, slot.Max().y + away);
    Touch(Kind::TouchDown, thumb);
    Game.Run(60);
    Touch(Kind::TouchUp, thumb);
    // An empty slot gives no item, which counts as 0 here.
    const ItemPtr item = Player().Hotbar()->SelectedItem();
    EXPECT_EQ(item ? item->StackCount() : 0, left) << away;
  }
}

TEST_F(HudTest, OneQuickSlotIsChosen) {
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  // Draws the bar as text with one sign for each slot, so a single comparison finds a missing mark
  // as well as a second one that was left behind.
  const auto marked = [&] {
    std::string slots;
    for (int i = 0; i < Player().Hotbar()->Size(); ++i) slots += hotbar.IsSlotActive(i) ? '#' : '.';
    return slots;
  };
  EXPECT_EQ(marked(), "#.......");
  // The choice is made in the hotbar itself and no frame runs before the check, so the mark has to
  // follow the change directly.
  Player().Hotbar()->Select(3);
  EXPECT_EQ(marked(), "...#....");
  Tap(Middle(hotbar, "Slot6"));
  EXPECT_EQ(marked(), ".....#..");
  // The names of the slots on the screen count from 1 and the hotbar counts from 0, so Slot6 is
  // number 5.
  EXPECT_EQ(Player().Hotbar()->SelectedSlot(), 5);
}

// On a laptop with a touch screen. For fingers the slots grow, and what the finger meets must not move away below it.
TEST_F(HudTest, TheFirstTouchAfterTheMouseChoosesTheSlotThatItMeets) {
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  const auto width = [&] { return Engine::RectNode::Of(*Engine::FindPart(hotbar.Root(), "Slot8")).PixelRect().Width; };
  // Measured before the first touch, this is the width for the mouse. Each round compares with it
  // to see which of the two layouts is shown.
  const float narrow = width();
  for (int slot = 7; slot >= 0; --slot) {
    Game.App().Window()->Received.Raise({.What = Kind::Wheel, .Delta = {0, 1}});  // the mouse is in use again
    Game.Run(2);
    // If the bar had not shrunk again, the touch below would not be the first one after the mouse,
    // and the round would prove nothing.
    ASSERT_EQ(width(), narrow);
    // Measured on the narrow bar and used for the lift as well. A bar that grew while the finger
    // is down would push another slot to this place, and the wrong one would be chosen.
    const Engine::Vec2 place = Middle(hotbar, "Slot" + std::to_string(slot + 1));
    Touch(Kind::TouchDown, place);
    Game.Run(3);
    Touch(Kind::TouchUp, place);
    EXPECT_EQ(Player().Hotbar()->SelectedSlot(), slot);
    Game.Run(2);
    // After the lift the bar may grow. This also shows that the round really went through the
    // change between the two layouts.
    EXPECT_GT(width(), narrow);
  }
}

TEST_F(HudTest, WhatNoSlotShowsFliesToTheBackpack) {
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  // Adds one thing and tells whether a picture now flies over the bar. The picture may not exist
  // yet, which also means no.
  const auto find = [&](ItemId id) {
    Player().Backpack()->Add(ItemSet::GetItem(id, 0)->Clone(), 1, false);
    const Engine::ObjectRef flying = Engine::FindPart(hotbar.Root(), "FlyingSpriteView(Clone)");
    return flying && flying->IsActive();
  };
  // Eight different things fill the eight quick slots, and the second Stone joins the stack of the
  // first. All of them are seen in the bar, so nothing has to fly. Bread is the ninth kind and
  // finds no slot, so it goes to the backpack unseen unless something shows it.
  for (const ItemId id : {ItemId::Stone, ItemId::Dirt, ItemId::Sand, ItemId::Gravel, ItemId::Coal, ItemId::Stick,
                          ItemId::Torch, ItemId::Apple, ItemId::Stone})
    EXPECT_FALSE(find(id)) << ToString(id);
  EXPECT_TRUE(find(ItemId::Bread));
}

TEST_F(HudTest, WhatIsPointedAtTellsItsName) {
  const auto send = [this](Engine::RawEvent event) {
    Game.App().Window()->Received.Raise(event);
    Game.Run();
  };
  // Moves the pointer to a place, lets it rest there for so many frames and returns what the
  // banner says. A banner that is closed or was not made yet gives an empty string.
  const auto told = [this](Engine::Vec2 place, int frames) {
    Game.App().Window()->Received.Raise({.What = Kind::PointerMove, .Position = place, .Delta = {1, 1}});
    Game.Run(frames);
    const Panel* banner = UIManager::Instance().GetPanel(PanelType::AlertPanel);
    return banner && banner->IsOpen() ? Engine::FindPart(banner->Root(), "Text")->Find<Engine::Label>()->ShownText()
                                      : std::string();
  };
  const ItemPtr bread = ItemSet::GetItem(ItemId::Bread, 0)->Clone();
  // A name that a player has given must be shown letter by letter, also when it begins with a sign
  // such as @. The item is a clone, so the Bread that the set hands out keeps its own name.
  bread->ItemName = "@GameMenu";
  Player().Backpack()->Add(bread, 1, false);
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  EXPECT_TRUE(Engine::Mouse::IsCaptured());
  send({.What = Kind::KeyDown, .Code = uint16_t(Engine::Key::Tab)});
  send({.What = Kind::KeyUp, .Code = uint16_t(Engine::Key::Tab)});
  EXPECT_FALSE(Engine::Mouse::IsCaptured()) << "Tab frees the pointer";
  // Two frames are a tenth of a second, too short to count as pointing. The next line stays on the
  // same slot for three seconds, and then the name is there.
  EXPECT_EQ(told(Middle(hotbar, "Slot1"), 2), "") << "passing by";
  EXPECT_EQ(told(Middle(hotbar, "Slot1"), 60), "@GameMenu") << "as its owner wrote it";
  EXPECT_EQ(told({400, 400}, 2), "");
  EXPECT_EQ(told(Middle(hotbar, "Backpack"), 60), "Backpack");
  // Ten seconds is far longer than a short message stays by itself, about two seconds in the test
  // of reading times below. So the resting pointer has to keep the banner open.
  EXPECT_EQ(told(Middle(hotbar, "Backpack"), 200), "Backpack") << "for as long as the pointer rests";
}

TEST_F(HudTest, NamesLeaveTheButtonOfTheMomentInSight) {
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Bread, 0)->Clone(), 1, false);
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Fishing_Rod, 0)->Clone(), 1, false);
  const auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  Tap(Middle(hotbar, "Slot4"));  // for fingers the slots grow
  Game.Run(2);
  // Bread has no button of its own and the fishing rod has one. The first slot shows where the
  // name stands without a button, and the second that it makes room for one.
  for (const char* slot : {"Slot1", "Slot2"}) {
    Tap(Middle(hotbar, slot));
    Game.Run(2);
    const Panel *name = UIManager::Instance().GetPanel(PanelType::AlertPanel),
                *button = UIManager::Instance().GetPanel(PanelType::ActionButtonPanel);
    ASSERT_TRUE(name && name->IsOpen()) << slot;
    const auto placeOf = [](const Panel& panel, const char* part) {
      return Engine::RectNode::Of(*Engine::FindPart(panel.Root(), part)).PixelRect();
    };
    const Engine::Rect plate = placeOf(*name, "Toast");
    const bool isFishing = slot == std::string_view("Slot2");
    ASSERT_EQ(button && button->IsOpen(), isFishing);
    if (isFishing) {
      // Only the rod can be tested for this, since without a button there is no rectangle to
      // compare with.
      EXPECT_FALSE(plate.Overlaps(placeOf(*button, "Action")));
    }
    // In both cases the name has to lie wholly above the slot that was tapped, so that it does not
    // hide what was chosen.
    EXPECT_GT(plate.Y, placeOf(hotbar, slot).Max().y);
  }
}

TEST_F(HudTest, NamesOfEnchantedThingsAndPotionsShowAllOfTheirLines) {
  const ItemPtr pickaxe = ItemSet::GetItem(ItemId::Diamon_Pickaxe, 0)->Clone();
  for (const EnchantmentType type :
       {EnchantmentType::Efficiency, EnchantmentType::Unbreaking, EnchantmentType::Fortune})
    EnchantSet::EnchantItem(*pickaxe, type, 3);
  Player().Backpack()->Add(pickaxe, 1, false);
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Potion, 1)->Clone(), 1, false);
  auto& hotbar = Screen<HotbarPanel>(PanelType::HotbarPanel);
  Tap({400, 400});  // fingers are in use
  for (const char* slot : {"Slot1", "Slot2"}) {
    SCOPED_TRACE(slot);
    Tap(Middle(hotbar, slot));
    Game.Run(2);
    const Engine::ObjectRef text =
        Engine::FindPart(UIManager::Instance().GetPanel(PanelType::AlertPanel)->Root(), "Text");
    const auto label = text->Find<Engine::Label>();
    EXPECT_NE(label->ShownText().find('\n'), std::string::npos);
    EXPECT_GE(Engine::RectNode::Of(*text).LocalRect().Height, label->PreferredSize(0).y) << label->ShownText();
  }
  // Drop
  hotbar.ClickInventory();  // between the backpack and the quick slots there is room for one line
  Tap(Middle(hotbar, "Slot1"));
  Game.Run(2);
  const Panel* alert = UIManager::Instance().GetPanel(PanelType::AlertPanel);
  EXPECT_EQ(Engine::FindPart(alert->Root(), "Text")->Find<Engine::Label>()->ShownText(),
            "Diamond Pickaxe  Efficiency 3, Sturdy 3, Fortune 3");
}

TEST_F(HudTest, TheKeyThatOpensAScreenClosesIt) {
  const auto after = [this](Engine::Key key) {
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp})
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(key)}), Game.Run(2);
    return UIManager::Instance().ActivePanel()->Type();
  };
  after(Engine::Key::E);  // opening the inventory is the first task
  UIManager::Instance().ReturnToMainPanel();
  Game.RunUntil([] { return UIManager::Instance().ActivePanel()->Type() != PanelType::PlayerHUDPanel; });  // its notice
  ASSERT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::QuestCompletedPanel);
  UIManager::Instance().ReturnToMainPanel();
  const std::pair<Engine::Key, PanelType> cases[] = {{Engine::Key::E, PanelType::InventoryPanel},
                                                     {Engine::Key::J, PanelType::QuestJournalPanel},
                                                     {Engine::Key::M, PanelType::MinimapPanel}};
  for (const auto& [key, screen] : cases)
    for (const Engine::Key closing : {key, Engine::Key::E}) {
      EXPECT_EQ(after(key), screen);
      EXPECT_EQ(after(closing), PanelType::PlayerHUDPanel) << ToString(screen);
    }
  after(Engine::Key::J);
  QuestDescriptionPanelOptions task;
  task.Quest = Player().QuestsJournal()->ActiveQuests().front();
  UIManager::Instance().Show(PanelType::QuestDescriptionPanel, std::move(task));
  EXPECT_EQ(after(Engine::Key::J), PanelType::PlayerHUDPanel) << "also from a single task";
}

TEST_F(HudTest, QuickSlotsAreAsWideBelowTheStickAsBesideTheLowestArrow) {
  IGameSettings& settings = *Game.Locator().GameSettings();
  settings.SetControlsSize(100);
  Game.App().Window()->SetSize({320, 148});
  const auto rectOf = [](const Panel& screen, std::string_view part) {
    return Engine::RectNode::Of(*Engine::FindPart(screen.Root(), part)).PixelRect();
  };
  Engine::Rect slots[2];
  for (const bool isStick : {false, true}) {
    settings.SetUseJoystick(!isStick);
    settings.SetUseJoystick(isStick);
    Game.Run(2);
    Tap({160, 100});
    Game.Run(2);
    slots[isStick] = rectOf(Screen<HotbarPanel>(PanelType::HotbarPanel), "Slot1");
  }
  EXPECT_EQ(slots[false].Width, slots[true].Width);
  const Engine::Vec2 edge(slots[true].Center().x, slots[true].Max().y);
  const float gap = rectOf(Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel), "Stick").Min().y - edge.y;
  const auto pressed = [&](float share) {
    const auto control = Engine::Ui::ControlPressedAt(edge + Engine::Vec2(0, share * gap));
    return control ? control->Object().Name : "world";
  };
  EXPECT_EQ(pressed(0.25f), "Slot1") << "a thumb that comes down a little too high still chooses it";
  EXPECT_EQ(pressed(0.75f), "Stick");
}

TEST_F(HudTest, ATaskNamesTheDeviceInUseAlsoWhenThatChanges) {
  QuestDescriptionPanelOptions task;
  task.Quest = QuestSet::GetQuestById(0);
  UIManager::Instance().Show(PanelType::QuestDescriptionPanel, std::move(task));
  const Panel& screen = *UIManager::Instance().ActivePanel();
  const auto begins = [&](const std::string& words) {
    const std::string text = Engine::FindPart(screen.Root(), "Description")->Find<Engine::Label>()->Text();
    EXPECT_EQ(text.substr(0, words.size()), words);
  };
  Touch(Kind::TouchDown, Middle(screen, "Description"));
  begins("Press the backpack at the end of the bar at the bottom. ");
  Touch(Kind::TouchUp, Middle(screen, "Description"));
  Press(Engine::PadButton::Up);
  begins("Press Y to open it. ");
  Game.App().Window()->Received.Raise({.What = Kind::Wheel, .Delta = {0, 1}});
  Game.Run();
  begins("Press E to open it. ");
}

TEST_F(HudTest, TheBarsFollowThePlayer) {
  const IPlayTestPlayerStatsPanel& bars = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel).Stats();
  Player().PlayerStats()->SetHealth(5);
  Player().PlayerStats()->SetHunger(10);
  EXPECT_FLOAT_EQ(bars.HealthFillAmount(), 0.25f);
  EXPECT_FLOAT_EQ(bars.HungerFillAmount(), 0.5f);
}

TEST_F(HudTest, ANoticeIsAsWideAsItsTextAndLeavesTheBarsFree) {
  const auto part = [](const char* name) {
    return Engine::FindPart(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->Root(), name);
  };
  const auto placeOf = [](const Engine::ObjectRef& object) { return Engine::RectNode::Of(*object).PixelRect(); };
  for (const char* text : {"This land belongs to the village, and its golem sees whoever builds here.", "Not here"}) {
    PopUpNotificationPanelOptions notice;
    notice.Text = text;
    UIManager::Instance().Show(PanelType::PopUpNotificationPanel, std::move(notice));
  }
  float width = 0;
  for (const Engine::PixelSize size : {Engine::PixelSize{320, 180}, {240, 180}}) {  // the second one while it is shown
    Game.App().Window()->SetSize(size);
    Game.Run(3);
    const Engine::ObjectRef bar = Engine::FindPart(Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel).Root(), "Health");
    width = placeOf(part("Message")).Width;
    EXPECT_GT(placeOf(part("Message")).X, placeOf(bar).Max().x) << size.Width;
    EXPECT_TRUE(part("Text")->Find<Engine::Label>()->FitsIn()) << size.Width;
  }
  part("Press")->Find<Engine::Control>()->Clicked.Raise();
  Game.Run(20);
  EXPECT_LT(placeOf(part("Message")).Width, width / 2);
}

TEST_F(HudTest, MessagesStayAsLongAsTheyTakeToRead) {
  const auto isOpen = [](PanelType type) { return UIManager::Instance().GetPanel(type)->IsOpen(); };
  const auto say = [](PanelType type, std::string text) {
    if (type == PanelType::AlertPanel) return UIManager::Instance().Show(type, AlertPanelOptions(std::move(text)));
    PopUpNotificationPanelOptions notice;
    notice.Text = std::move(text);
    UIManager::Instance().Show(type, std::move(notice));
  };
  struct Case {
    PanelType Where;
    std::string Text;
    double Seconds;
  };
  const Case cases[] = {
      {PanelType::AlertPanel, "Stone", 2},
      {PanelType::AlertPanel, std::string(50, 'a'), 7},
      {PanelType::AlertPanel, std::string(300, 'a'), 10},
      {PanelType::AlertPanel, "你好世界你好世界你好", 4},
      {PanelType::PopUpNotificationPanel, "Not here", 5},
      {PanelType::PopUpNotificationPanel, std::string(50, 'b'), 7},
  };
  for (const auto& [where, text, seconds] : cases) {
    say(where, text);
    const double start = Engine::Time::Now();
    Game.RunUntil([&, type = where] { return !isOpen(type); });
    EXPECT_NEAR(Engine::Time::Now() - start, seconds, 0.7) << text;
  }
  say(PanelType::PopUpNotificationPanel, std::string(50, 'c'));
  say(PanelType::PopUpNotificationPanel, "Next");
  const auto text = Engine::FindPart(UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->Root(), "Text")
                        ->Find<Engine::Label>();
  const double start = Engine::Time::Now();
  Game.RunUntil([&] { return text->ShownText() == "Next"; });
  EXPECT_LT(Engine::Time::Now() - start, 4.5) << "one that waits is not kept longer than before";
}

TEST_F(HudTest, AnEffectTellsTheTimeOfAPotionOnlyWhenItLastsAsLong) {
  IEffectManager& effects = *Player().PlayerMob()->Effects();
  EffectsPanelOptions options;
  options.Effects = &effects;
  UIManager::Instance().Show(PanelType::EffectsPanel, std::move(options));
  const auto banner = [&](PotionPtr effect) {
    effects.ResetPotionEffects(true);
    effects.AddPotion(std::move(effect));
    return Screen<EffectsPanel>(PanelType::EffectsPanel).Root()->Find<EffectBanner>(true)->GetDescription();
  };
  EXPECT_EQ(banner(PotionSet::GetPotion(PotionType::Poison, 0)), "Potion of Poison\n(0:45)");
  EXPECT_EQ(banner(PotionSet::GetPotion(PotionType::Poison, 0, true)), "Potion of Poison") << "of an arrow";
  EXPECT_EQ(banner(PotionSet::GetFood(ItemId::Spider_Eye).front()), "Potion of Poison") << "of food";
}

// Each portal is near the place where he came through, but not near the other portal: whichever is taken, both stay.
TEST_F(HudTest, TheCompassPointsToOneOfTwoPortals) {
  PlayerData& record = Player().PlayerData();
  record.DimensionType = DimensionType::Nether;
  record.PortalPosition = {0, -1000, 0};  // the portal by which he came is gone
  for (const int x : {-100, 100}) {
    PortalData portal;
    portal.DimensionType = DimensionType::Nether;
    portal.Position = {x, 40, 0};
    Game.Locator().GameData()->WorldData.Portals.push_back(portal);
  }
  const Engine::ObjectRef sign =
      Engine::FindPart(Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel).Root(), "Compass/Strip/Portal");
  EXPECT_FALSE(sign->Find<Engine::Image>()->IsEnabled());
  Game.Locator().PortalManager()->PortalsCountChanged.Raise();
  EXPECT_TRUE(sign->Find<Engine::Image>()->IsEnabled());
  EXPECT_EQ(Game.Locator().PortalManager()->Portals().size(), 2u);
}

TEST_F(HudTest, NamesStayBelowTheCompass) {
  const Engine::ObjectRef compass =
      Engine::FindPart(Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel).Root(), "Compass");
  const auto viewer = compass->Find<CompassViewer>();
  CompassPlayerViewer& friendly = viewer->Player(0);
  friendly.UpdateNick("Somebody else");
  friendly.DisplayNick(true);
  const float end = viewer->Width() / 2;
  const Engine::ObjectRef name = friendly.Object().Child("Nick");
  const float half = name->Find<Engine::Label>()->PreferredWidth() / 2;
  for (const float place : {-end, -end / 3, end}) {
    friendly.UpdatePosition(place, viewer->Width());
    const float middle = place + Engine::RectNode::Of(*name).AnchoredPosition().x;
    EXPECT_LE(std::abs(middle) + half, end + 0.5f);
    EXPECT_LE(std::abs(middle - place), half + 0.5f) << "it is no longer at its flag";
  }
}

TEST_F(HudTest, AFoundVillageStaysOnTheCompassUntilTheNextTask) {
  const auto village =
      Engine::FindPart(Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel).Root(), "Strip/Quest")->Find<Engine::Image>();
  const auto complete = [this](KitloCore::ConditionType sought) {
    for (const QuestPtr& quest : QuestSet::GetAllQuests())
      if (quest->QuestConditions.back()->ConditionType() == sought)
        return Player().QuestsJournal()->QuestCompleted.Raise(quest);
    ADD_FAILURE() << "no such task";
  };
  village->SetEnabled(true);
  complete(KitloCore::ConditionType::FindVillage);
  EXPECT_TRUE(village->IsEnabled());
  complete(KitloCore::ConditionType::GoToPosition);
  EXPECT_FALSE(village->IsEnabled());
}

// Stand-ins for screens that only come in games with others: they note what they are told.
std::string told;

template <PanelType TYPE_>
struct CompanyPanel : Panel {
  static constexpr PanelType TYPE = TYPE_;
  PanelType Type() const override { return TYPE; }
  bool IsInnerPanel() const override { return true; }
  void Open(PanelParams options) override {
    Panel::Open(options);
    if (const auto stats = As<MinigameStatsPanelOptions>(options))
      told += "stats " + std::to_string(int(stats->State)) + ", ";
    else
      told += TYPE == PanelType::TeamsPanel ? "teams, " : "chat, ";
  }
};

TEST_F(HudTest, WhatBelongsToCompanyComesWithIt) {
  UIManager& screens = UIManager::Instance();
  screens.Register<CompanyPanel<PanelType::TeamsPanel>>();
  screens.Register<CompanyPanel<PanelType::MinigameStatsPanel>>();
  screens.Register<CompanyPanel<PanelType::MiniChatPanel>>();
  const struct {
    MultiplayerType Type;
    bool Chats;
    const char* Told;
  } cases[] = {{MultiplayerType::None, true, ""},
               {MultiplayerType::Spectator, false, ""},
               {MultiplayerType::Spectator, true, "chat, "},
               {MultiplayerType::Peer2Peer, false, "chat, "},
               {MultiplayerType::SkyWars, false, "teams, stats 0, chat, "}};
  for (const auto& c : cases) {
    screens.Show(PanelType::GameMenuPanel);
    Game.Locator().GameData()->WorldData.MultiplayerType = c.Type;
    Game.Locator().GameSettings()->SetChatStatus(c.Chats);
    c.Type == MultiplayerType::None ? Game.Locator().Network()->EndChat() : Game.Locator().Network()->StartChat();
    told.clear();
    screens.RaiseBackClicked();
    Game.Run(5);
    EXPECT_EQ(told, c.Told) << int(c.Type);
  }
  screens.Show(PanelType::GameMenuPanel);
  EXPECT_TRUE(told.ends_with("stats 1, ")) << "a covered HUD hides them";
  EXPECT_FALSE(screens.GetPanel(PanelType::MiniChatPanel)->IsOpen());
  Game.Locator().GameData()->WorldData.MultiplayerType = MultiplayerType::None;
  screens.RaiseBackClicked();
  Game.Run(5);
  EXPECT_TRUE(screens.GetPanel(PanelType::MiniChatPanel)->IsOpen());
  Game.Locator().Network()->EndChat();
  EXPECT_FALSE(screens.GetPanel(PanelType::MiniChatPanel)->IsOpen()) << "it ends with the shared game";
}

// A world that friends are in may cease to be shared by itself, when the relay is gone.
TEST_F(HudTest, TheButtonForPlansComesBackWhenTheWorldIsNoLongerShared) {
  auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const auto hasPlans = [&] { return Engine::FindPart(hud.Root(), "Blueprints")->IsActive(); };
  Game.Locator().GameData()->WorldData.GameType = GameType::Creative;
  for (const bool isShared : {true, false}) {
    ShareGame(Game.Locator(), isShared);
    EXPECT_EQ(hasPlans(), !isShared);
  }
}

// A second press at the same place would set down a block, if they moved away.
TEST_F(HudTest, TheMenuStaysWhereItIsWhenThePanelBesideItUnfolds) {
  auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const Engine::Vec2 arrow = Middle(hud, "StateToggle"), menu = Middle(hud, "Menu");
  for (const bool isOut : {true, false}) {
    Tap(arrow);
    Game.Run(30);  // the slide takes a second
    EXPECT_EQ(Engine::FindPart(hud.Root(), "Common")->IsActive(), isOut);
    EXPECT_EQ(Middle(hud, "StateToggle"), arrow);
    EXPECT_EQ(Middle(hud, "Menu"), menu);
  }
}

// A quick tap for a button that still slides in would else set the forest on fire, or press another that passes there.
TEST_F(CreativeHudTest, ButtonsThatSlideTakeTouchesWhereTheyWillBe) {
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  UIManager& screens = UIManager::Instance();
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Stone, 0)->Clone(), 1, false);
  Player().Camera()->SetPitch(80);
  const Engine::Vec2 arrow = Middle(hud, "StateToggle");
  const auto fold = [&] {
    Tap(arrow);
    Game.Run(30);  // the slide takes a second
  };
  fold();
  const Engine::Vec2 map = Middle(hud, "Map"), wiki = Middle(hud, "Wiki"), plans = Middle(hud, "Blueprints");
  const Engine::Vec2 noButton(wiki.x, plans.y);
  fold();
  const int before = Stones();
  for (const auto& [place, screen] :
       {std::pair(map, PanelType::MinimapPanel), {wiki, PanelType::WikiPanel}, {noButton, PanelType::PlayerHUDPanel}}) {
    SCOPED_TRACE(int(screen));
    Tap(arrow);
    Tap(place);
    EXPECT_EQ(screens.ActivePanel()->Type(), screen);
    if (screen != PanelType::PlayerHUDPanel) screens.RaiseBackClicked();
    Game.Run(30);
    Tap(arrow);
    Tap(place);
    EXPECT_EQ(screens.ActivePanel()->Type(), PanelType::PlayerHUDPanel) << "it slides away";
    Game.Run(30);
  }
  EXPECT_EQ(Stones(), before);
  Tap(map);
  EXPECT_GT(Stones(), before) << "folded, it leaves its place to the world";
}

TEST_F(HudTest, TheArrowNamesTheKeyThatFreesThePointer) {
  const Engine::ObjectRef hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel).Root();
  const Engine::ObjectRef key = Engine::FindPart(Engine::FindPart(hud, "StateToggle"), "Key");
  for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
    Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::W)});
    Game.Run();
  }
  EXPECT_TRUE(key->IsActive());
  EXPECT_EQ(key->Find<Engine::Label>(true)->Text(), "Tab");
  Tap({160, 60});
  EXPECT_FALSE(key->IsActive()) << "fingers press the arrow itself";
  Press(Engine::PadButton::B);
  EXPECT_TRUE(key->IsActive());
  EXPECT_EQ(key->Find<Engine::Label>(true)->Text(), "Back");
  EXPECT_EQ(Engine::FindPart(Engine::FindPart(hud, "Quests"), "Key")->Find<Engine::Label>(true)->Text(), "↑")
      << "as it is printed on pads in every language";
}

// The same buttons open screens in play.
TEST_F(HudTest, TheCrossOfAPadMovesTheMarkOverTheButtonsThatBackHasChosen) {
  UIManager& screens = UIManager::Instance();
  for (const Engine::PadButton way : {Engine::PadButton::Up, Engine::PadButton::Right, Engine::PadButton::Left,
                                      Engine::PadButton::Down, Engine::PadButton::Up}) {
    Press(Engine::PadButton::Back);
    ASSERT_TRUE(screens.HasSeenMark());
    for (int i = 0; i < 3; ++i) {
      Press(way);
      EXPECT_EQ(screens.ActivePanel()->Type(), PanelType::PlayerHUDPanel);
      EXPECT_TRUE(screens.HasSeenMark());
    }
    Press(Engine::PadButton::Back);
    EXPECT_FALSE(screens.HasSeenMark());
  }
  Press(Engine::PadButton::Up);
  EXPECT_EQ(screens.ActivePanel()->Type(), PanelType::QuestJournalPanel);
}

// In games with others there is no switch that would unfold the buttons.
TEST_F(HudTest, TheButtonsOfAVisitorComeBackAfterAFlight) {
  auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const auto areOut = [&] { return Engine::FindPart(hud.Root(), "Common")->IsActive(); };
  Game.Locator().GameData()->WorldData.MultiplayerType = MultiplayerType::Spectator;
  hud.ToggleRightPanel(true);
  Game.Run(30);
  EXPECT_TRUE(areOut());

  QuadCoptersManager& copters = *Game.Locator().QuadCoptersManager();
  SpawnQuadCopter::Spawn(
      Player(), Player().CurrentPosWorld() + Vector3i(0, 0, 2), Vector3i::Up, [] {}, Game.Locator());
  Game.Run();
  ASSERT_TRUE(copters.IsViewOnQuadCopter());
  EXPECT_FALSE(areOut());
  copters.SwitchToPlayer();
  Game.Run();
  EXPECT_TRUE(areOut());
}

// Afterwards the keys would steer the player's body, unseen.
TEST_F(HudTest, FromAQuadcopterNoPlansOpen) {
  Game.Locator().GameData()->WorldData.GameType = GameType::Creative;
  QuadCoptersManager& copters = *Game.Locator().QuadCoptersManager();
  SpawnQuadCopter::Spawn(
      Player(), Player().CurrentPosWorld() + Vector3i(0, 0, 2), Vector3i::Up, [] {}, Game.Locator());
  Game.Run();
  const auto afterKey = [this] {
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::B)});
      Game.Run(2);
    }
    return UIManager::Instance().ActivePanel()->Type();
  };
  ASSERT_TRUE(copters.IsViewOnQuadCopter());
  EXPECT_EQ(afterKey(), PanelType::PlayerHUDPanel);
  copters.SwitchToPlayer();
  Game.Run();
  EXPECT_EQ(afterKey(), PanelType::BlueprintsBannersPanel);
}

TEST_F(CreativeHudTest, AtTheLowestGraphicsQualityOneReadsWhyNoPlansOpen) {
  Game.Locator().GameSettings()->SetPerformance(DevicePerformance::ExtraLow);
  for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
    Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::B)});
    Game.Run(2);
  }
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::PlayerHUDPanel);
  const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  ASSERT_TRUE(notice && notice->IsOpen());
  EXPECT_EQ(As<PopUpNotificationPanelOptions>(notice->Options())->UiElement, UIElement::BlueprintsNeedQuality);
}

TEST_F(HudTest, FromAQuadcopterSignsStandWhereTheirPlacesAreSeen) {
  SpawnQuadCopter::Spawn(
      Player(), Player().CurrentPosWorld() + Vector3i(0, 0, 2), Vector3i::Up, [] {}, Game.Locator());
  Game.Run(20);
  const Engine::Camera& camera = *Engine::Camera::Main();
  const Engine::Vec3 ahead = camera.Pose().Position() + camera.Pose().Forward() * 12.0f;
  const Vector3i place(int(ahead.x), int(ahead.y), int(ahead.z));
  Game.Locator().PositionMarkerManager()->Add(
      DimensionType::Upper, std::make_shared<PositionMarker>(PositionMarker{.Position = place, .MustBeShown = true}));
  Game.Run(2);
  const auto& hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel);
  const Engine::RectNode& sign = Engine::RectNode::Of(*Engine::FindPart(hud.Root(), "Markers")->ChildAt(0));
  const Engine::Vec2 shown = sign.AnchoredPosition() * UIManager::Instance().ScaleFactor();
  const Engine::Vec3 seen = camera.WorldToScreen({place.x, place.y, place.z});
  EXPECT_NEAR(shown.x, seen.x, 1);
  EXPECT_NEAR(shown.y, seen.y, 1);
}

TEST_F(HudTest, TheWordsOfAPlaceCanBeReadAsLongAsItsIconIsInView) {
  constexpr int PLACES = 15;
  std::vector<std::shared_ptr<PositionMarker>> places;
  for (int i = 0; i < PLACES; ++i) {
    places.push_back(
        std::make_shared<PositionMarker>(PositionMarker{.Name = "Ici, tu as perdu la vie", .MustBeShown = true}));
    Game.Locator().PositionMarkerManager()->Add(DimensionType::Upper, places.back());
  }
  Player().PlayerStats()->SetOxygen(5);  // all bars
  const Engine::ObjectRef hud = Screen<PlayerHUDPanel>(PanelType::PlayerHUDPanel).Root();
  Engine::FindPart(hud, "CompassToggle")->Find<Engine::Toggle>()->Press();
  const Engine::ObjectRef slots = Screen<HotbarPanel>(PanelType::HotbarPanel).Root();
  const auto rectOf = [](const Engine::ObjectRef& parent, std::string_view part) {
    return Engine::RectNode::Of(*Engine::FindPart(parent, part)).PixelRect();
  };
  for (const Engine::PixelSize size : {Engine::PixelSize{320, 180}, {240, 180}, {320, 144}}) {
    Game.App().Window()->SetSize(size);
    Game.Run(20);
    const Engine::Rect covers[] = {rectOf(hud, "TopLeft"), rectOf(hud, "Corner"), rectOf(hud, "Compass"),
                                   rectOf(slots, "Row")};
    ASSERT_LT(covers[2].Y, float(size.Height));
    const auto isCovered = [&](const Engine::Rect& part) {
      return std::ranges::any_of(covers, [&](const Engine::Rect& cover) { return cover.Overlaps(part); });
    };
    for (int y = 0; y <= size.Height; y += 6) {
      for (int i = 0; i < PLACES; ++i) {
        const Engine::Vec2 pixel(size.Width * i / (PLACES - 1), y);
        const Engine::Vec3 far = Engine::Camera::Main()->ScreenRay(pixel).At(1000);
        places[size_t(i)]->Position = Vector3i(int(far.x), int(far.y), int(far.z));
      }
      Game.Run();
      for (int i = 0; i < PLACES; ++i) {
        const Engine::ObjectRef sign = Engine::FindPart(hud, "Markers")->ChildAt(i);
        const Engine::Rect icon = rectOf(sign, "Icon"), words = rectOf(sign, "Back");
        EXPECT_FALSE(covers[3].Overlaps(icon)) << "hidden by the quick slots, at " << icon.X << " " << icon.Y;
        const bool isInView = words.X >= 0 && words.Y >= 0 && words.Max().x <= float(size.Width) &&
                              words.Max().y <= float(size.Height) && !isCovered(words);
        EXPECT_TRUE(isInView || isCovered(icon))
            << size.Width << ": words at " << words.X << " " << words.Y << ", icon at " << icon.X << " " << icon.Y;
      }
    }
  }
}

// Where the world is shared, the menu has more buttons at once.
TEST_F(HudTest, TheMenuStaysInTheMiddleWhenItGrows) {
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  Game.Run(3);
  const Panel& menu = *UIManager::Instance().GetPanel(PanelType::GameMenuPanel);
  const Engine::Vec2 before = Middle(menu, "Frame");
  for (const char* part : {"Invitation", "Respawn"}) Engine::FindPart(menu.Root(), part)->SetActive(true);
  Game.Run(3);
  EXPECT_NEAR(Middle(menu, "Frame").y, before.y, 1);
}

TEST_F(HudTest, ASurvivalWorldSaysWhyItIsNotShared) {
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  Game.Run(3);
  const Panel& menu = *UIManager::Instance().GetPanel(PanelType::GameMenuPanel);
  const Engine::ObjectRef together = Engine::FindPart(menu.Root(), "Together");
  ASSERT_TRUE(together->IsActive());
  together->Find<Engine::Toggle>()->Press();
  Game.Run(3);
  EXPECT_FALSE(together->Find<Engine::Toggle>()->IsOn());
  EXPECT_FALSE(Game.Locator().GameData()->IsPeer2Peer());
  const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  ASSERT_TRUE(notice && notice->IsOpen());
  EXPECT_EQ(As<PopUpNotificationPanelOptions>(notice->Options())->UiElement, UIElement::OnlyCreativeIsOpened);
  Game.Leave();
  Game.Run(15);
  const Panel* left = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  EXPECT_FALSE(left && left->IsOpen()) << "it would lie over the title";
}

TEST_F(CreativeHudTest, WhoeverHitsTogetherByMistakeGoesBackFromTheQuestionForHisAge) {
  const auto goBack = [this] {
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp})
      Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::Escape)});
    Game.Run(3);
    return UIManager::Instance().ActivePanel()->Type();
  };
  UIManager::Instance().Show(PanelType::GameMenuPanel);
  Game.Run(3);
  const auto together =
      Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Together")->Find<Engine::Toggle>();
  together->Press();
  Game.Run(3);
  EXPECT_EQ(UIManager::Instance().ActivePanel()->Type(), PanelType::SetAgePanel);
  EXPECT_EQ(goBack(), PanelType::GameMenuPanel);
  EXPECT_FALSE(together->IsOn());
  EXPECT_FALSE(Game.Locator().GameData()->IsPeer2Peer());
  EXPECT_FALSE(PrefsManager::I().PlayerAge.HasKey());

  AskAgeBeforeCompany(Game.Locator(), UIManager::Instance().Area(), [] {});
  EXPECT_EQ(goBack(), PanelType::SetAgePanel) << "before a game with others he has to answer";
}

TEST_F(HudTest, WhoeverHasAKeyboardNamesANewPlaceAtOnce) {
  const auto send = [&](Engine::RawEvent event) {
    Game.App().Window()->Received.Raise(event);
    Game.Run(2);
  };
  const auto press = [&](Engine::Key key) {
    for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) send({.What = what, .Code = uint16_t(key)});
  };
  PositionMarkerManagerPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::PositionMarkerManagerPanel, std::move(options));
  press(Engine::Key::Down);
  const Panel& list = *UIManager::Instance().GetPanel(PanelType::PositionMarkerManagerPanel);
  for (const char* name : {"Hut", "Mine"}) {
    Engine::FindPart(list.Root(), "Add")->Find<Engine::Button>()->Press();
    Game.Run(3);
    send({.What = Kind::Text, .Text = name});
    press(Engine::Key::Return);
    EXPECT_EQ(UIManager::Instance().ActivePanel(), &list);
  }
  const auto& places = Game.Locator().PositionMarkerManager()->Markers(DimensionType::Upper);
  ASSERT_EQ(places.size(), 2u);
  EXPECT_EQ(places[0]->Name + " " + places[1]->Name, "Hut Mine");
}

TEST_F(HudTest, APlaceWithANameIsNotRemovedUnasked) {
  PositionMarkerManager& places = *Game.Locator().PositionMarkerManager();
  const auto add = [&](const char* name) {
    places.Add(DimensionType::Upper, std::make_shared<PositionMarker>(PositionMarker{.Name = name}));
  };
  add("New place");  // as the game has called it
  add("Hut");
  PositionMarkerManagerPanelOptions options;
  options.Player = &Player();
  UIManager::Instance().Show(PanelType::PositionMarkerManagerPanel, std::move(options));
  auto& list = dynamic_cast<IPlayTestPositionMarkerPanel&>(*UIManager::Instance().ActivePanel());
  const auto names = [&] {
    std::string all;
    for (const auto& place : places.Markers(DimensionType::Upper)) all += place->Name + " ";
    return all;
  };
  list.ClickRemove(0);
  EXPECT_EQ(names(), "Hut ");
  for (const bool isSure : {false, true}) {
    list.ClickRemove(0);
    EXPECT_EQ(names(), "Hut ");
    auto& question = dynamic_cast<IPlayTestDialogPanel&>(*UIManager::Instance().ActivePanel());
    isSure ? question.ClickOk() : question.ClickCancel();
    Game.Run(2);
  }
  EXPECT_EQ(names(), "");
}

TEST_F(HudTest, WhoeverWaitsToComeBackMayUseOtherScreensMeanwhile) {
  UIManager& screens = UIManager::Instance();
  auto offer = std::make_shared<MinigameResurrectPanelOptions>();
  offer->IsSelfInflictedDeath = true;
  offer->ResurrectTimeout = 10;
  int returns = 0;
  offer->ResurrectActivated = [&] { ++returns; };
  const auto show = [&] {
    screens.Show(PanelType::MinigameResurrectPanel, offer);
    Game.Run();
    const Engine::ObjectRef panel = screens.GetPanel(PanelType::MinigameResurrectPanel)->Root();
    return Engine::FindPart(panel, "Resurrect/Text")->Find<Engine::Label>()->Text();
  };
  EXPECT_EQ(show(), "10");
  screens.Show(PanelType::GameMenuPanel);
  Game.Run(60);  // 3 s
  screens.RaiseBackClicked();
  EXPECT_EQ(show(), "7");

  const Engine::ObjectRef button =
      Engine::FindPart(screens.GetPanel(PanelType::MinigameResurrectPanel)->Root(), "Resurrect");
  Game.Run(150);
  const std::string offered = show();
  button->Find<Engine::Button>()->Press();
  EXPECT_EQ(returns, 1);
  EXPECT_FALSE(button->IsActive());
  offer = std::make_shared<MinigameResurrectPanelOptions>(*offer);
  EXPECT_EQ(show(), "10") << "he has died again";
  EXPECT_TRUE(button->IsActive());
  Game.Run(210);
  EXPECT_EQ(show(), offered);
}

bool IsTold(UIElement text) {
  const Panel* notice = UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel);
  const auto told = notice && notice->IsOpen() ? As<PopUpNotificationPanelOptions>(notice->Options()) : nullptr;
  return told && told->UiElement == text;
}

// What a shared world does not offer says so.
TEST_F(HudTest, AHostIsToldWhyHeNeitherSleepsNorBuildsPlansNorMakesFurniture) {
  Game.Locator().GameData()->WorldData.GameType = GameType::Creative;
  ShareGame(Game.Locator(), true);
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Bed, 0)->Clone(), 1, false);
  Player().Camera()->SetPitch(50);
  Game.Run(5);
  Tap({160, 90});  // sets up the bed
  Game.Run(5);
  EXPECT_FALSE(IsTold(UIElement::CantSleepTogether));
  Tap({160, 90});
  EXPECT_TRUE(IsTold(UIElement::CantSleepTogether));
  Game.RunUntil([] { return !UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen(); });
  for (const Kind what : {Kind::KeyDown, Kind::KeyUp}) {
    Game.App().Window()->Received.Raise({.What = what, .Code = uint16_t(Engine::Key::B)});
    Game.Run(2);
  }
  EXPECT_TRUE(IsTold(UIElement::CannotBuildInSpectatorMode));
  Game.RunUntil([] { return !UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen(); });
  Player().Backpack()->Clear(false);
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Hammer, 0)->Clone(), 1, false);
  Player().Camera()->SetPitch(88);  // looks at the ground at his feet, not at the bed
  Game.Run(5);
  Tap({160, 90});
  EXPECT_TRUE(IsTold(UIElement::CannotBuildInSpectatorMode));
}

TEST_F(HudTest, AHostIsToldThatPortalsAndBoatsRest) {
  Game.Locator().GameData()->WorldData.GameType = GameType::Creative;
  IWorld& world = *Game.Locator().World();
  const Vector3i feet = Player().PlayerMob()->VoxelPosition();
  const auto set = [&](Vector3i place, ItemId block) {
    world.Apply(BlockChangedDataItem(world.GetBlockDataPosition(place), BlockData(block, 0)));
  };
  const auto readsOnce = [&] {
    const bool isTold = IsTold(UIElement::RestsTogether);
    Game.RunUntil([] { return !UIManager::Instance().GetPanel(PanelType::PopUpNotificationPanel)->IsOpen(); });
    Game.Run(60);
    return isTold && !IsTold(UIElement::RestsTogether);
  };
  set(feet + Vector3i::Down, ItemId::Obsidian);
  ShareGame(Game.Locator(), true);
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Flint_and_Steel, 0)->Clone(), 1, false);
  Player().Camera()->SetPitch(88);
  Game.Run(5);
  Tap({160, 90});
  EXPECT_TRUE(readsOnce()) << "he lights a frame";
  set(feet, ItemId::Portal);
  Game.Run(5);
  EXPECT_TRUE(readsOnce()) << "he stands in a portal";
  set(feet, ItemId::Air);
  Game.Run(5);
  EXPECT_FALSE(IsTold(UIElement::RestsTogether));
  Player().Backpack()->Clear(false);
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Boat, 0)->Clone(), 1, false);
  Player().Camera()->SetPitch(50);
  Game.Run(5);
  Tap({160, 90});
  const auto& entities = Game.Locator().EntityLifeCycleSystem()->GetEntities();
  const auto boat = std::ranges::find(entities, EntityId::Boat, &Entity::Id);
  ASSERT_NE(boat, entities.end());
  (*boat)->DoUsableAction(nullptr, &Player());
  EXPECT_FALSE(IsTold(UIElement::RestsTogether)) << "the second half of a double press";
  Game.Run(60);
  (*boat)->DoUsableAction(nullptr, &Player());
  EXPECT_TRUE(readsOnce()) << "he boards a boat";
  EXPECT_FALSE(Player().PlayerMob()->Vehicle());
}

TEST_F(HudTest, ANightIsSleptThrough) {
  IVantorEvents& clock = *Game.Locator().VantorEvents();
  clock.AddTime(14000 - clock.Time() % 24000);
  Player().Backpack()->Add(ItemSet::GetItem(ItemId::Bed, 0)->Clone(), 1, false);
  Player().Camera()->SetPitch(50);
  Game.Run(5);
  Tap({160, 90});  // sets up the bed
  Game.Run(5);
  Tap({160, 90});  // lies down in it
  const auto active = [] { return UIManager::Instance().ActivePanel()->Type(); };
  EXPECT_EQ(active(), PanelType::SleepPanel);
  const auto press = [this](Kind down, Kind up, auto what) {
    Game.App().Window()->Received.Raise({.What = down, .Code = uint16_t(what), .Id = 1});
    Game.Run(2);
    Game.App().Window()->Received.Raise({.What = up, .Code = uint16_t(what), .Id = 1});
    Game.Run(5);
  };
  press(Kind::KeyDown, Kind::KeyUp, Engine::Key::Down);
  press(Kind::KeyDown, Kind::KeyUp, Engine::Key::Return);
  EXPECT_EQ(active(), PanelType::PlayerHUDPanel) << "the arrow keys reach the button";
  Tap({160, 90});
  EXPECT_EQ(active(), PanelType::SleepPanel) << "he had got up";
  press(Kind::KeyDown, Kind::KeyUp, Engine::Key::Space);
  press(Kind::PadDown, Kind::PadUp, Engine::PadButton::A);
  EXPECT_EQ(active(), PanelType::SleepPanel) << "what one presses by habit does not end the sleep";
  Game.RunUntil([&] { return active() == PanelType::PlayerHUDPanel; }, 400);
  EXPECT_LT(clock.Time() % 24000, 1000) << "it is morning";
  EXPECT_TRUE(Game.Locator().InputController()->InGameplay());
}

TEST_F(HudTest, TheResultsOfARoundBeginWithTheWinnersAndWhoEarnedMost) {
  MinigameResultsPanelOptions results;
  for (const auto& [name, reward, isWinner] : {std::tuple("third", 5, false), {"second", 9, false}, {"first", 1, true}})
    results.PlayerResultDatas.push_back({.Reward = reward, .IsWinner = isWinner, .NickName = name});
  UIManager::Instance().Show(PanelType::MinigameResultsPanel, std::move(results));
  std::string names;
  const Engine::ObjectRef grid = Engine::FindPart(UIManager::Instance().ActivePanel()->Root(), "Grid");
  for (int i = 0; i < 3; ++i)
    names += Engine::FindPart(grid->ChildAt(i), "Nickname")->Find<Engine::Label>()->Text() + " ";
  EXPECT_EQ(names, "first second third ");
}

}  // namespace
}  // namespace Qel::Quarvo
