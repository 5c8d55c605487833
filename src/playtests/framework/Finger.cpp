/*
 * Plays a gesture as touch events of finger 0: down, then one event for each frame, then up. The
 * caller's runFrame moves the clock on and gets `time` by reference, so the loops compare with its
 * latest value.
 */
#include "playtests/framework/Finger.h"

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"

namespace Qel::Quarvo::PlayTests {

using Engine::Vec2;

void Finger::Hold(Vec2 position, double time, RunFrame runFrame) {
  Engine::TouchHub& touches = Engine::Input::Touches();
  const double start = Engine::Time::Now();
  touches.Down.Raise(0, position);
  for (double held = 0; held < time; held = Engine::Time::Now() - start) {
    touches.Stationary.Raise(0, position, float(held));
    runFrame(time);
  }
  touches.Up.Raise(0, position, float(time));
}

void Finger::Drag(Vec2 start, Vec2 end, double time, RunFrame runFrame) {
  Engine::TouchHub& touches = Engine::Input::Touches();
  const double begin = Engine::Time::Now();
  // Pixels per second, so time must not be zero: 300 pixels in 0.5 s give 600, or 12 for a frame
  // of 0.02 s.
  const Vec2 velocity = (end - start) / float(time);
  touches.Down.Raise(0, start);
  touches.DragBegin.Raise(0, start + velocity * Engine::Time::Delta(), start);
  double held = 0;
  for (Vec2 position = start; held < time; held = Engine::Time::Now() - begin) {
    const Vec2 step = velocity * Engine::Time::Delta();
    touches.DragMove.Raise(0, position, step);
    position += step;
    runFrame(time);
  }
  touches.Up.Raise(0, end, float(held));
  touches.DragEnd.Raise(0, end);
}

}  // namespace Qel::Quarvo::PlayTests
