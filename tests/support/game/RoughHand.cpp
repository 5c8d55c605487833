/*
 * Steers the player through his controls with a look that is a little off. Hold() renews the keys
 * in each pass and takes a new look from Beside() every half second.
 */
#include "tests/support/game/RoughHand.h"

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "player/ClientPlayerController.h"
#include "shell/ports/IControllable.h"
#include "tests/support/TestGame.h"
#include "tests/support/game/TestPlay.h"

namespace Qel::Quarvo {

using Engine::Vec3;

bool RoughHand::Hold(const HeldKeys& keys, Vec3 meant, float seconds, const std::function<bool()>& isDone) {
  constexpr float CORRECTED = 0.5f;  // s
  const auto ends = [&] { return isDone && isDone(); };
  IControllable& controls = *_play.Player().Controls();
  controls.EnableSneaking(keys.Sneaks);
  // Starts at the limit, so that the first pass aims at once.
  float sinceLook = CORRECTED;
  for (; seconds > 0 && !ends(); seconds -= Engine::Time::Delta()) {
    controls.EnableRun(keys.Runs);  // walls end it
    if (keys.Way != Engine::Vec2(0)) controls.Move(glm::normalize(keys.Way));
    if (keys.Jumps && !controls.InJumpState()) {
      controls.JumpRelease();
      controls.Jump();
    }
    // Each pass must run the game, or no time would go by: Aim() does so itself, the other branch
    // has to.
    if (sinceLook >= CORRECTED) {
      _play.Aim(Beside(meant));
      sinceLook = 0;
    } else {
      _play.Game().Run();
    }
    sinceLook += Engine::Time::Delta();
  }
  controls.JumpRelease();
  controls.EnableRun(false);
  controls.EnableSneaking(false);
  return ends();
}

Vec3 RoughHand::Beside(Vec3 meant) {
  // The remainder is 0 to 999, so 0 to 4.995 degrees are added to 3.
  const float degrees = 3 + float(_random() % 1000) / 200;
  const float side = _random() % 2 ? 1 : -1;
  const Vec3 eyes = dynamic_cast<ClientPlayerController&>(_play.Player()).Eyes();
  // Turns the line of sight about the upright axis through his eyes, which keeps distance and
  // height.
  return eyes + Engine::AxisAngle(side * degrees, Engine::UP) * (meant - eyes);
}

}  // namespace Qel::Quarvo
