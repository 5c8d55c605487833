/*
 * Shows a bar that fills while a block is dug and fades when the digging ends. A _duration above
 * zero means that digging goes on; OnUpdate reads it and either advances the fill or lets the
 * alpha sink. StartDig only places the bar and resets the time; the next update makes it visible.
 */
#include "ui/hud/PlayerFocus.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/ui/Image.h"
#include "engine/ui/Ui.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

void PlayerFocus::OnCreate() {
  Engine::Bind(Engine::ObjectRef(&Object()), "Bar", _bar);
  Engine::Bind(Engine::ObjectRef(&Object()), "Bar/Fill", _fill);
  ForceStopDig();
}

void PlayerFocus::StartDig(float duration, Engine::Vec2 point) {
  constexpr float BELOW = -32;  // units from the crosshair to the bar
  // Zero would mean that nobody digs, and OnUpdate divides by this value.
  _duration = std::max(duration, 0.01f);
  _time = 0;
  const bool isFinger = Engine::Input::ActiveDevice() == Engine::InputDevice::Touch;
  const Engine::RectNode& crosshair = Engine::RectNode::Of(Object());
  Engine::RectNode::Of(_bar->Object())
      .SetAnchoredPosition(isFinger ? AboveThumb(crosshair, point) : crosshair.ToLocal(point) + Engine::Vec2(0, BELOW));
}

void PlayerFocus::ForceStopDig() {
  _duration = _alpha = 0;
  Quarvo::SetEnabled(Engine::ObjectRef(&_bar->Object()), false);
}

void PlayerFocus::OnUpdate() {
  constexpr float FADE = 0.15f;  // s
  // A frame of 0.03 s takes 0.03 / 0.15 = 0.2 off the alpha.
  _alpha = _duration > 0 ? 1 : std::max(_alpha - Engine::Time::Delta() / FADE, 0.0f);
  Quarvo::SetEnabled(Engine::ObjectRef(&_bar->Object()), _alpha > 0);
  _bar->SetAlpha(_alpha);
  _fill->SetAlpha(_alpha);
  // While the bar fades it keeps the fill it had.
  if (_duration <= 0) return;
  _time += Engine::Time::Delta();
  _fill->SetFillAmount(std::min(_time / _duration, 1.0f));
}

}  // namespace Qel::Quarvo
