/*
 * Flies a carried player through a whole game by raising key events at its window, and checks
 * where he ends up. Flight starts the game and waits until the world is built and settled; from
 * then on a test raises keys, runs frames and compares positions. The last test uses TestPlay
 * instead and holds the same Carried object for itself. In both set-ups that object has to live as
 * long as the flight is watched.
 */
#include <gtest/gtest.h>

#include "engine/platform/Window.h"
#include "player/ClientPlayerController.h"
#include "player/FreeCamera.h"
#include "player/stats/IPlayerStats.h"
#include "shell/ports/INetworkContainer.h"
#include "shell/ports/IPlayerManager.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {
namespace {

using Engine::Key;
using Engine::RawEvent;
using Engine::Vec3;

// A free camera high above an endless plain, looking down.
class Flight {
 public:
  // The length of a frame is chosen here, so a test has to work out how many frames make up a
  // time. The world must be built before it can settle, hence two waits in this order.
  explicit Flight(float frame) : Game({}, frame, false, TestGame::Output::Offscreen) {
    Game.Enter();
    Game.RunUntil([this] { return Game.Locator().World()->IsWorldBuilded(); });
    Game.RunUntil([this] { return Game.Locator().World()->IsSettled(); });
  }
  ClientPlayerController& Player() {
    return dynamic_cast<ClientPlayerController&>(*Game.Locator().Network()->PlayerManager().GetLocalPlayer());
  }
  void Raise(RawEvent::Kind kind, uint16_t code) { Game.App().Window()->Received.Raise({.What = kind, .Code = code}); }

  // Members are made in the order of their declaration and destroyed in reverse, so Carried is
  // there before the game starts and until it has ended.
  const Quarvo::Carried Carried;
  TestGame Game;
};

TEST(FreeCamera, TheWayDoesNotDependOnTheLengthOfFrames) {
  auto fly = [](float frame) {
    Flight flight(frame);
    flight.Player().PutLook(90, 0);
    flight.Game.Run(2);
    const Vec3 start = flight.Player().TrPosition();
    flight.Raise(RawEvent::Kind::KeyDown, uint16_t(Key::W));
    flight.Raise(RawEvent::Kind::KeyDown, uint16_t(Key::Space));
    // Half a second at either rate: 10 frames of 0.05 s or 50 of 0.01 s. Adding 0.5 rounds to the
    // nearest whole number. The second that follows lets the flight come to rest before it is
    // measured.
    flight.Game.Run(int(0.5f / frame + 0.5f));
    flight.Raise(RawEvent::Kind::KeyUp, uint16_t(Key::W));
    flight.Raise(RawEvent::Kind::KeyUp, uint16_t(Key::Space));
    flight.Game.Run(int(1 / frame));
    return flight.Player().TrPosition() - start;
  };
  const Vec3 slow = fly(0.05f), fast = fly(0.01f);
  EXPECT_GT(slow.x, 4) << "East";
  EXPECT_GT(slow.y, 4);
  EXPECT_NEAR(slow.z, 0, 0.01);
  EXPECT_LT(glm::length(slow - fast), 0.2f);
}

TEST(FreeCamera, MarksStayWhileItFliesAlongThem) {
  Flight flight(0.05f);
  const auto press = [&](Key key) {
    flight.Raise(RawEvent::Kind::KeyDown, uint16_t(key));
    flight.Game.Run();
    flight.Raise(RawEvent::Kind::KeyUp, uint16_t(key));
    flight.Game.Run();
  };
  const Vec3 start = flight.Player().TrPosition();
  press(Key::Insert);
  // The marks are set 10 blocks apart, one before this move and one after it.
  flight.Player().CarryEyesTo(flight.Player().Eyes() + Vec3(10, 0, 0));
  press(Key::Insert);
  press(Key::Home);
  // Delete comes twice, as often as there are marks, while the flight is under way. He must still
  // reach the second one, 10 blocks from the start.
  press(Key::Delete);
  press(Key::Delete);
  EXPECT_LT(flight.Player().TrPosition().x, start.x + 8) << "on the way from the first mark";
  flight.Game.Run(60);
  EXPECT_NEAR(flight.Player().TrPosition().x, start.x + 10, 0.5f);
}

TEST(FreeCamera, WhomItCarriesNeitherStarvesNorDrowns) {
  TestPlay play;
  const Quarvo::Carried carried;
  play.Fill(TestPlay::START - Vector3i(1, 0, 1), TestPlay::START + Vector3i(1, 3, 1),
            BlockData(ItemId::Flowing_Water, 0).WithHeight(15));
  play.Player().Teleportation()->TeleportTo(TestPlay::START, true);
  IPlayerStats& stats = *play.Player().PlayerStats();
  // No food is left and water stands over his head. In the 200 ticks, 10 s, that follow, health
  // and oxygen must both stay full.
  stats.SetHunger(0);
  play.Tick(200);
  EXPECT_EQ(stats.Health(), 20);
  EXPECT_EQ(stats.Oxygen(), 20);
}

}  // namespace
}  // namespace Qel::Quarvo
