/*
 * Turns drags, pinches and two-finger moves into events for rotation, zoom and pan. OnDrag only
 * stores a speed; the routine begun by Enable turns it into rotation in each frame and lets it
 * fade after release. Until OnPointerDown the routine spins evenly instead and ignores that speed.
 */
#include "input/camera/SwipeController.h"

#include <cmath>

#include "engine/base/Maths.h"
#include "engine/frame/Application.h"
#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/input/TouchHub.h"

namespace Qel::Quarvo {

using Engine::Vec2;

namespace {

constexpr float SPIN = 20;                   // degrees a second
constexpr float FASTEST = 100;               // pixels of a drag that count
constexpr float TURN = 15;                   // degrees a second for each of them
// From the fastest drag, 100, it takes 88 such frames to fall below SLOWEST, about 1.5 s.
constexpr float FADE = 0.9f;                 // of the speed, in each of 60 frames a second
constexpr float SLOWEST = 0.01f;             // below this it stands
constexpr float ZOOM = -0.1f, PAN = -0.01f;  // for each pixel

}  // namespace

void SwipeController::Enable() {
  // Enabling twice would otherwise subscribe twice and raise each zoom and pan double.
  Disable();
  _isSpinning = _canZoom = true;
  Engine::TouchHub& touches = Engine::Input::Touches();
  _touches.push_back(touches.Pinch.Subscribe([this](float pixels) { OnPinch(pixels); }));
  _touches.push_back(touches.DragMove.Subscribe([this](int finger, Vec2, Vec2 delta) { OnFinger(finger, delta); }));
  _touches.push_back(touches.Up.Subscribe([this](int finger, Vec2, float) { _fingers.erase(finger); }));
  _run = Engine::Application::Current().Routines().StartNextFrame(Run(), _life.Ref());
}

void SwipeController::Disable() {
  _run.Stop();
  _touches.clear();
  _fingers.clear();
  OnReset();
}

// Called alone it leaves the routine and the subscriptions, so drags still turn; zoom and pan wait
// for the next Enable.
void SwipeController::OnReset() {
  _isSpinning = _isDragged = _canZoom = false;
  _speed = Vec2(0);
}

void SwipeController::DisableZoom() { _canZoom = false; }

void SwipeController::OnPointerDown() { _isSpinning = false; }

void SwipeController::OnDrag(bool dragging, Vec2 delta) {
  _isDragged = dragging;
  // On release the last speed is kept, and Run carries on with it.
  if (dragging) _speed = glm::clamp(Vec2(-delta.x, delta.y), Vec2(-FASTEST), Vec2(FASTEST));
}

Engine::Routine SwipeController::Run() {
  for (;;) {
    const float delta = Engine::Time::Delta();
    const Vec2 turn = _isSpinning ? Vec2(SPIN * delta, 0) : _speed * (TURN * delta / _data.DpiFactor);
    if (turn != Vec2(0)) {
      VerticalRotationChanged.Raise(turn.y);
      HorizontalRotationChanged.Raise(turn.x);
    }
    // By time, not by frame: at 30 frames a second one step is 0.9^2 = 0.81.
    if (!_isDragged) _speed *= std::pow(FADE, 60 * delta);
    if (std::abs(_speed.x) < SLOWEST && std::abs(_speed.y) < SLOWEST) _speed = Vec2(0);
    co_await Engine::NextFrame();
  }
}

void SwipeController::OnPinch(float pixels) {
  if (_canZoom) ZoomChanged.Raise(ZOOM * pixels);
}

// Two fingers that go the same way move the whole.
void SwipeController::OnFinger(int finger, Vec2 delta) {
  _fingers[finger] = delta;
  // Waits for the finger with the higher number, so that a pair of moves pans once and not twice.
  if (!_canZoom || _fingers.size() != 2 || finger != _fingers.rbegin()->first) return;
  const Vec2 first = _fingers.begin()->second;
  // Moves of 4 and 6 pixels to the right pan by 10 * 0.5 * -0.01 = -0.05.
  if (glm::dot(first, delta) > 0) PanChanged.Raise((first + delta) * (0.5f * PAN));
}

}  // namespace Qel::Quarvo
