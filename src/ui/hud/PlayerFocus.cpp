#include "ui/hud/PlayerFocus.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/ui/Image.h"
#include "engine/ui/Ui.h"
#include "ui/widgets/RectExtensions.h"

namespace Qel::Quarvo {

void PlayerFocus::OnCreate() {
  Engine::Bind(Engine::ObjectRef(&Object()), "Bar", _bar);
  Engine::Bind(Engine::ObjectRef(&Object()), "Bar/Fill", _fill);
  ForceStopDig();
}

void PlayerFocus::StartDig(float duration) {
  _duration = std::max(duration, 0.01f);
  _time = 0;
}

void PlayerFocus::ForceStopDig() {
  _duration = 0;
  Quarvo::SetEnabled(_bar, false);
}

void PlayerFocus::OnUpdate() {
  Quarvo::SetEnabled(_bar, _duration > 0);  // the next block of a hold begins within the frame
  if (_duration <= 0) return;
  _time += Engine::Time::Delta();
  _fill->SetFillAmount(std::min(_time / _duration, 1.0f));
}

}  // namespace Qel::Quarvo
