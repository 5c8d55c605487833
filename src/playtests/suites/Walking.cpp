// A way through everything that a body can do, by keys, by fingers and by a pad, and seen from all sides.
#include <cmath>

#include "engine/frame/Time.h"
#include "engine/gfx/Camera.h"
#include "engine/input/Input.h"
#include "engine/platform/Key.h"
#include "engine/platform/RawEvent.h"
#include "engine/platform/Window.h"
#include "engine/ui/RectNode.h"
#include "input/body/PlayerMob.h"
#include "input/camera/CameraController.h"
#include "player/ClientPlayerController.h"
#include "playtests/framework/Assert.h"
#include "playtests/framework/PlaySession.h"
#include "playtests/framework/PlayTestBase.h"
#include "playtests/framework/PlayTestUtils.h"
#include "playtests/suites/Suites.h"
#include "playtests/suites/WorldSteps.h"
#include "shell/IServiceLocator.h"
#include "shell/settings/IGameSettings.h"
#include "world/EvolvedBlocks.h"
#include "world/IWorld.h"

namespace Qel::Quarvo::PlayTests {

namespace {

using Engine::Vec2;
using Engine::Vec3;
using Utils = PlayTestUtils;
using Kind = Engine::RawEvent::Kind;

// Decides which raw events Limbs raises for the same intent, so that one round of feats serves
// keys, touches and a pad alike.
enum class Device { Keys, Fingers, Pad };

// The keys, buttons or sticks that a player holds. Fingers lie on the buttons of the screen.
class Limbs {
 public:
  // The pad announces itself before it sends buttons or axes. PadConnected and the later pad
  // events carry the same Id, 1.
  explicit Limbs(Device device) : _device(device) {
    if (device == Device::Pad) Raise({.What = Kind::PadConnected, .Id = 1});
  }
  // Holds until it is called with false: a key or a finger stays down, and the stick stays at 1.
  // Each limb on the screen has its own finger (1 forward, 2 jump, 3 sneak, 4 turning), so that
  // touches can overlap.
  void Forward(bool on) {
    if (_device == Device::Keys)
      Key(Engine::Key::W, on);
    else if (_device == Device::Fingers)
      Finger(1, on, "Movement/Buttons/Pad/Forward");
    else
      Raise({.What = Kind::PadMove, .Code = uint16_t(Engine::PadAxis::LeftY), .Id = 1, .Value = on ? 1.0f : 0.0f});
  }
  // Press, release and press lie in separate frames, so that the game can see two presses and not
  // one. Forward stays held at the end, and a pad's stick button too, until RestAll.
  void Run() {  // forward, for the second time
    Forward(true);
    PlaySession::Current().RunFrame();
    Forward(false);
    PlaySession::Current().RunFrame();
    Forward(true);
    if (_device == Device::Pad) Button(Engine::PadButton::LeftStick, true);
  }
  void Jump(bool on) {
    // Read at the moment of the press, since a flying player rises by another button of the
    // screen. A release names the jump button in either case; what ends the touch is the same
    // finger, 2.
    const bool flies = Utils::Player().PlayerMob()->InSoarState();
    if (_device == Device::Keys)
      Key(Engine::Key::Space, on);
    else if (_device == Device::Fingers)
      Finger(2, on, !on || !flies ? "Jump/JumpButton" : "Jump/Fly/FlyUp");
    else
      Button(Engine::PadButton::A, on);
  }
  void Sneak(bool on) {
    if (_device == Device::Keys) return Key(Engine::Key::LeftShift, on);
    if (_device == Device::Pad) return Button(Engine::PadButton::B, on);
    // On the screen sneaking is switched by a tap, while a key or a pad button is held. A tap in
    // the wrong state would turn it round, so RestAll would make a standing player sneak without
    // this check.
    if (on == Utils::Player().PlayerMob()->IsSneaking()) return;
    Finger(3, true, "Movement/Buttons/Sneak");
    PlaySession::Current().RunFrame();
    Finger(3, false, "Movement/Buttons/Sneak");
  }
  // Keys send the whole delta with the pointer. The pad takes just the sign of x: {60, 0} pushes
  // its stick fully to the right for one frame. A finger drags from (700, 500) to (760, 500) while
  // finger 1 may still hold forward.
  void Turn(Vec2 pixels) {  // turns while he goes on with all the rest
    const Vec2 place(700, 500);
    if (_device == Device::Keys) return Raise({.What = Kind::PointerMove, .Position = place, .Delta = pixels});
    if (_device == Device::Pad) {
      const auto axis = uint16_t(Engine::PadAxis::RightX);
      Raise({.What = Kind::PadMove, .Code = axis, .Id = 1, .Value = pixels.x > 0 ? 1.0f : -1.0f});
      PlaySession::Current().RunFrame();
      // An axis keeps its last value, so the stick has to be let go by an event of its own.
      return Raise({.What = Kind::PadMove, .Code = axis, .Id = 1, .Value = 0});
    }
    Raise({.What = Kind::TouchDown, .Id = 4, .Position = place});
    PlaySession::Current().RunFrame();
    Raise({.What = Kind::TouchMove, .Id = 4, .Position = place + pixels, .Delta = pixels});
    PlaySession::Current().RunFrame();
    Raise({.What = Kind::TouchUp, .Id = 4, .Position = place + pixels});
  }
  // Ends a feat whatever was held, so releases are raised for idle limbs too. The last frame lets
  // the game take them in before the next feat starts.
  void RestAll() {
    Forward(false);
    Jump(false);
    Sneak(false);
    if (_device == Device::Pad) Button(Engine::PadButton::LeftStick, false);
    PlaySession::Current().RunFrame();
  }

 private:
  static void Raise(const Engine::RawEvent& event) { PlaySession::Current().App().Window()->Received.Raise(event); }
  static void Key(Engine::Key key, bool on) {
    Raise({.What = on ? Kind::KeyDown : Kind::KeyUp, .Code = uint16_t(key)});
  }
  static void Button(Engine::PadButton button, bool on) {
    Raise({.What = on ? Kind::PadDown : Kind::PadUp, .Code = uint16_t(button), .Id = 1});
  }
  static void Finger(int finger, bool on, const std::string& button) {
    const Engine::ObjectRef part = Utils::Find("PlayerHUDPanel/Controls/" + button);
    // A press needs its button, but a release may come when the button has gone from the screen.
    // It is then raised at (0, 0), so that the finger does not stay down.
    if (on) Assert::IsTrue(bool(part), "There is no button " + button);
    const Vec2 place = part ? Engine::RectNode::Of(*part).PixelRect().Center() : Vec2(0);
    Raise({.What = on ? Kind::TouchDown : Kind::TouchUp, .Id = finger, .Position = place});
  }

  const Device _device;
};

// Each test enters a world of its own, where Enter builds a course around the player and GoRound
// sends him through it. The three views of ByKeys share one course, which works because GoRound
// puts him in place before each feat and changes no blocks.
class WalkingTests final : public PlayTestBase {
 public:
  void ByKeys() {
    Enter(Device::Keys);
    for (int view : {1, 2, 0}) {
      Services().GameSettings()->SetCamType(view);
      GoRound(Device::Keys);
    }
  }
  void ByFingers() {
    Enter(Device::Fingers);
    GoRound(Device::Fingers);
  }
  void ByPad() {
    Enter(Device::Pad);
    GoRound(Device::Pad);
  }

 private:
  void Enter(Device) {
    _corner = EnterNewWorld(0, 42).CurrentPosWorld();
    Utils::Sleep({}, 1);
    EvolvedBlocks blocks;
    // Gathers a change without touching the world yet. The air has to be queued before the course,
    // as both name the same cells: (0, 0, 5) becomes air first, then stone.
    const auto set = [&](int x, int y, int z, BlockData block) {
      IWorld& world = *Services().World();
      IWorld::AddUpdatedBlock(blocks, BlockChangedData(BlockChangedDataItem(
                                          world.GetBlockDataPosition(_corner + Vector3i(x, y, z)), block)));
    };
    const BlockData stone(ItemId::Stone, 0), air;
    for (int x = -8; x <= 12; ++x)
      for (int z = -8; z <= 12; ++z)
        for (int y = 0; y < 12; ++y) set(x, y, z, air);
    for (int x = -1; x <= 1; ++x) set(x, 0, 5, stone);  // a step
    // A wall five wide and three high with a hole at x = -3, one wide and two high, under the
    // stone at y = 2.
    for (int y = 0; y < 3; ++y)                         // a doorway
      for (int x : {-5, -4, -2, -1}) set(x, y, -2, stone);
    set(-3, 2, -2, stone);
    for (int y = 0; y < 6; ++y) {  // a ladder on its wall
      set(5, y, 3, stone);
      BlockData ladder(ItemId::Ladder, 0);
      ladder.SetOverlayDirection(KitloCore::Direction::North);
      set(5, y, 2, ladder);
    }
    // Five by five cells and three deep; its top layer, y = -1, is level with the ground around
    // it.
    for (int x = 7; x <= 11; ++x)  // a pond
      for (int z = 0; z <= 4; ++z)
        for (int y = -3; y < 0; ++y) set(x, y, z, BlockData(ItemId::Flowing_Water, 0));
    // Ice and slime replace the ground itself at y = -1, so he stands on them at height 0 as
    // elsewhere.
    for (int z = -8; z <= 8; ++z) set(-6, -1, z, BlockData(ItemId::Ice, 0));
    for (int x = 3; x <= 5; ++x)  // slime, which throws him back
      for (int z = -7; z <= -5; ++z) set(x, -1, z, BlockData(ItemId::Slime, 0));
    for (int x = -8; x <= -7; ++x) set(x, 3, 10, stone);  // a ledge
    // Puts the gathered changes into the world in one go; the sleep after it gives them time to
    // settle.
    Services().World()->UpdateBlockWithRender(blocks, true, true);
    Utils::Sleep({}, 1);
  }

  // Turns a place of the course into one of the world. Place() goes the other way, so the checks
  // in GoRound read in the same numbers as Enter.
  Vec3 At(float x, float y, float z) const {
    return Vec3(float(_corner.x) + x, float(_corner.y) + y, float(_corner.z) + z);
  }
  // The look is reset to zero, which makes forward lead towards greater z in every feat. Call it
  // with the limbs at rest, or he walks off during the wait.
  void Put(Vec3 place) {
    ClientPlayerController& player = Utils::Player();
    player.Teleportation()->TeleportTo(place, true);
    player.PutLook(0, 0);
    Wait(0.3);
  }
  // Waits, and gives how high above the ground he has come. The view stays out of blocks.
  float Wait(double seconds) {
    const ClientPlayerController& player = Utils::Player();
    // Lower than he gets on this course, so the first frame replaces it. The height counts for
    // this call alone, and a peak between two checks is not missed.
    float highest = -100;
    for (const double end = Engine::Time::Now() + seconds; Engine::Time::Now() < end;) {
      PlaySession::Current().RunFrame();
      highest = std::max(highest, player.TrPosition().y - float(_corner.y));
      const Vec3 eye = player.CameraStart();
      const BlockData block = BlockAt({eye.x, eye.y, eye.z});
      // Checked after each frame, whatever the feat. Just stone counts, so an eye in water or at
      // the ladder passes.
      Assert::IsFalse(block.ItemId() == ItemId::Stone, "The view has entered a block");
    }
    return highest;
  }
  Vec3 Place() const { return Utils::Player().TrPosition() - At(0, 0, 0); }

  // Each feat puts him at its start, holds some limbs, waits and checks where he came. Flying is
  // switched off first, as the feats up to the last need a body that falls.
  void GoRound(Device device) {
    Limbs limbs(device);
    ClientPlayerController& player = Utils::Player();
    player.EnableFly(false);

    Put(At(-2, 0, 0));
    limbs.Forward(true);
    Wait(1);
    const float walked = Place().z;
    // One second from z = 0 must bring him to between 3.8 and 4.8. The lane at x = -2 passes
    // beside the step. The same distance is the measure for running: after 4.3 walked, more than
    // 5.1 must be run.
    Assert::IsTrue(std::abs(walked - 4.3f) < 0.5f, "He has walked " + std::to_string(walked) + " blocks");
    limbs.RestAll();
    Put(At(-2, 0, 0));
    limbs.Run();
    Wait(1);
    Assert::IsTrue(Place().z > walked + 0.8f, "He has run " + std::to_string(Place().z) + " blocks");
    const float yaw = player.Camera()->GetLook();
    limbs.Turn({60, 0});
    Wait(0.1);
    // The remainder takes the short way round the circle: from 359.8 to 0 is a turn of 0.2, not of
    // 359.8, and does not pass as a look.
    Assert::IsTrue(std::abs(std::remainder(player.Camera()->GetLook() - yaw, 360)) > 1, "He cannot look while he runs");
    limbs.RestAll();

    Put(At(-2, 0, 0));
    limbs.Jump(true);
    Assert::IsTrue(Wait(0.5) > 1.2f, "He does not jump");
    limbs.RestAll();

    Put(At(0, 0, 3));
    limbs.Forward(true);
    // Jump is not pressed here, so he has to mount the block by walking alone.
    Assert::IsTrue(Wait(0.6) > 0.9f, "A step stops him");
    limbs.RestAll();

    Put(At(-3, 0, -4));
    limbs.Forward(true);
    Wait(1);
    Assert::IsTrue(Place().z > -1, "He does not pass the doorway");
    limbs.RestAll();

    Put(At(-7.5f, 4, 10));
    limbs.Sneak(true);
    limbs.Forward(true);
    Wait(2);
    // The middle of a cell has whole coordinates, so the ledge at z = 10 ends at 10.5. He must
    // come past that edge and still keep his height of 4, held by sneaking. Forward stays pressed
    // through the next check, where a body pushed to and fro would move.
    Assert::IsTrue(Place().y > 3.9f && Place().z > 10.5f, "He falls from the ledge, or does not come to its edge");
    const Vec3 resting = Place();
    Wait(0.2);
    Assert::IsTrue(Engine::Length(Place() - resting) < 0.001f, "He trembles at the edge");
    limbs.RestAll();

    Put(At(5, 0, 1.8f));
    limbs.Forward(true);
    Assert::IsTrue(Wait(4) > 5.5f, "He does not climb the ladder");
    limbs.RestAll();

    Put(At(9, 0, -1));
    limbs.Forward(true);
    Wait(1.5);
    Assert::IsTrue(player.PlayerMob()->InLiquid(), "He does not swim");
    limbs.Forward(false);
    Wait(2);
    Assert::IsTrue(Place().y < -1.5f, "He does not sink");
    // Jump brings him up from the bottom, and stays held while forward takes him over the bank.
    limbs.Jump(true);
    Wait(2);
    limbs.Forward(true);
    Wait(2.5);
    Assert::IsFalse(player.PlayerMob()->InLiquid(), "He does not get out of the water");
    limbs.RestAll();

    Put(At(-6, 0, -7));
    limbs.Forward(true);
    Wait(1);
    limbs.Forward(false);
    // Taken as soon as forward is released, so the block he must still cover comes from the ice.
    const float slide = Place().z;
    Wait(0.5);
    Assert::IsTrue(Place().z > slide + 1, "He does not slide");
    limbs.RestAll();

    Put(At(4, 0, -6));
    player.Teleportation()->TeleportTo(At(4, 6, -6), true);
    // This wait covers the fall, and its result is dropped because it would hold the 6 he starts
    // from. The next one measures the rebound.
    Wait(0.8);
    Assert::IsTrue(Wait(0.8) > 2, "He is not thrown back");
    Wait(3);

    Put(At(0, 0, 0));
    // Two quick taps of jump start flying; a frame after each change keeps them apart. The press
    // that follows finds him flying, so a finger takes the button for rising.
    limbs.Jump(true);
    PlaySession::Current().RunFrame();
    limbs.Jump(false);
    PlaySession::Current().RunFrame();
    limbs.Jump(true);
    PlaySession::Current().RunFrame();
    limbs.Jump(false);
    PlaySession::Current().RunFrame();
    Assert::IsTrue(player.PlayerMob()->InSoarState(), "He does not fly");
    limbs.Jump(true);
    Assert::IsTrue(Wait(1) > 3, "He does not rise");
    limbs.RestAll();
    player.EnableFly(false);
  }

  // Enter must set it before At, Put, Wait or Place is used, as they count from it.
  Vector3i _corner;  // where his feet stood when he came into the world
};

}  // namespace

Suite WalkingSuite() {
  return MakeSuite<WalkingTests>(
      "WalkingTests",
      {{"ByKeys", &WalkingTests::ByKeys}, {"ByFingers", &WalkingTests::ByFingers}, {"ByPad", &WalkingTests::ByPad}});
}

}  // namespace Qel::Quarvo::PlayTests
