#include "ui/screens/LoadingView.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "ui/LoadingScreenPanel.h"

namespace Qel::Quarvo {

namespace {

constexpr float PAUSE = 0.1f;  // s in which more steps may come
constexpr float FADE = 0.3f;   // s
constexpr float EASE = 0.12f;  // s in which the bar follows most of the way

}  // namespace

void LoadingView::OnCreate() {
  const Engine::ObjectRef root(&Object());
  _canvas = Object().Find<Engine::Canvas>();
  Engine::Bind(root, "Progress/Bar/Fill", _fill);
  Engine::Bind(root, "Progress/Text", _text);
  Engine::Bind(root, "Progress/Hint", _hint);
  _canvas->Enabled = false;
}

void LoadingView::OnLateUpdate() {
  const float delta = Engine::Time::Delta();
  if (_screen.Pending() > 0) {
    if (!_canvas->Enabled) _shown = 0;
    _idle = 0;
    _text->SetText(_screen.Text());
    _hint->SetText(_screen.Hint());
  } else {
    _idle += delta;
  }
  _canvas->Alpha = 1 - Engine::Clamp01((_idle - PAUSE) / FADE);
  _canvas->Enabled = _canvas->Alpha > 0;
  _canvas->BlocksInput = _idle <= PAUSE;
  if (!_canvas->Enabled) return;
  const float goal = _screen.Pending() > 0 ? _screen.Progress() : 1;
  _shown = goal < _shown ? goal : goal + (_shown - goal) * std::exp(-delta / EASE);
  _fill->SetFillAmount(_shown);
}

}  // namespace Qel::Quarvo
