/*
 * Turns an arrow towards the source of a hit, shows it fully, then fades it in a routine and
 * raises Disposed. A new Show stops the running fade and starts over.
 */
#include "ui/hud/DamageIndicator.h"

#include <cmath>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Image.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr float SHOWN = 0.5f, FADING = 0.5f;  // s; it fades from half to nothing

}  // namespace

void DamageIndicator::OnCreate() { ShowImage(false, 1); }

void DamageIndicator::ShowImage(bool on, float alpha) {
  const auto image = Object().Find<Engine::Image>();
  if (!image) return;
  image->SetTint({1, 1, 1, alpha});
  image->SetEnabled(on);
}

float DamageIndicator::GetHitAngle(Vec3 look, Vec3 incomingDir) {
  // The hit's direction is reversed to point at its source. Looking along +z, a hit going along -x
  // gives 90, from the right. The remainder wraps the difference: 170 minus -170 degrees becomes
  // -20, not 340.
  const float source = std::atan2(-incomingDir.x, -incomingDir.z), front = std::atan2(look.x, look.z);
  if (incomingDir.x == 0 && incomingDir.z == 0) return 0;
  return std::remainder(source - front, 2 * Engine::PI) * 180 / Engine::PI;
}

void DamageIndicator::Show(Vec3 look, Vec3 direction) {
  Object().Pose.SetLocalEuler({0, 0, -GetHitAngle(look, direction)});
  ShowImage(true, 1);
  _showing.Stop();
  _showing = StartRoutine(Fade());
}

Engine::Routine DamageIndicator::Fade() {
  co_await Engine::Seconds(SHOWN);
  // Alpha falls by one per second, so the starting value is also the duration.
  for (float alpha = FADING; alpha >= 0; alpha -= Engine::Time::Delta()) {
    ShowImage(true, alpha);
    co_await Engine::NextFrame();
  }
  Hide();
}

void DamageIndicator::Hide() {
  _showing.Stop();
  ShowImage(false, 1);
  Disposed.Raise(*this);
}

}  // namespace Qel::Quarvo
