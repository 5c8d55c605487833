/*
 * Works out the whole look of the loading screen anew in each late update, from the steps that
 * LoadingScreenPanel still has pending and from whether a screen is open. The time without
 * anything to wait for, _idle, drives the fade and the blocking of input. While steps are pending,
 * their texts and progress are shown, and a click on Cancel goes back to LoadingScreenPanel.
 */
#include "ui/screens/LoadingView.h"

#include <cmath>
#include <string>

#include "engine/base/Maths.h"
#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Image.h"
#include "engine/ui/Label.h"
#include "engine/ui/Ui.h"
#include "ui/framework/UIManager.h"

namespace Qel::Quarvo {

namespace {

constexpr float PAUSE = 0.1f;  // s in which more steps may come
constexpr float FADE = 0.3f;   // s
// After 0.12 s about 63% of the gap is closed, after 0.24 s about 86%.
constexpr float EASE = 0.12f;  // s in which the bar follows most of the way

}  // namespace

void LoadingView::OnCreate() {
  const Engine::ObjectRef root(&Object());
  _canvas = Object().Find<Engine::Canvas>();
  Engine::Bind(root, "Progress", _progress);
  Engine::Bind(root, "Progress/Bar/Fill", _fill);
  Engine::Bind(root, "Progress/Text", _text);
  Engine::Bind(root, "Progress/Hint", _hint);
  Engine::Bind(root, "Dots", _dots);
  Engine::Bind(root, "Cancel", _cancel);
  Engine::Bind(root, "Progress/Bar", _bar);
  Engine::ObjectRef sign;
  Engine::Bind(root, "Progress/Wait", sign);
  _wait = sign->Add<Spinner>();
  _click = _cancel->Clicked.Subscribe([this] { _screens.LoadingScreenPanel.Cancel(); });
  _progress->SetActive(false);
  _quietSince = Engine::Time::Real();
}

void LoadingView::OnLateUpdate() {
  const LoadingScreenPanel& steps = _screens.LoadingScreenPanel;
  const float delta = Engine::Time::Delta();
  const bool isCounting = steps.Pending() > 0;
  _idle = isCounting || !_screens.ActivePanel() ? 0 : _idle + delta;
  // Up to PAUSE the clamp keeps the screen opaque. An _idle of 0.25 s gives an alpha of 0.5, and
  // 0.4 s gives 0.
  _canvas->Alpha = 1 - Engine::Clamp01((_idle - PAUSE) / FADE);
  _canvas->Enabled = _canvas->Alpha > 0;
  _canvas->BlocksInput = _idle <= PAUSE;
  // The progress stays until the fade has ended, so the bar can still run to its end meanwhile.
  if (!_canvas->Enabled) _progress->SetActive(false);
  const bool canCancel = isCounting && steps.Cancelling() != CancelStrategy::None;
  if (_cancel->Object().IsActive() != canCancel) _cancel->Object().SetActive(canCancel);
  if (isCounting) {
    // Starts the bar from zero only if the progress was hidden. Steps that come during the pause
    // or the fade carry on with the same bar.
    if (!_progress->IsActive()) _shown = 0;
    _progress->SetActive(true);
    _text->SetText(steps.Text());
    _hint->SetText(steps.Hint());
    if (_bar->IsActive() != steps.IsCounting()) {
      _bar->SetActive(steps.IsCounting());
      _wait->SetState(!steps.IsCounting());
      _wait->Rotate();
    }
  }
  // While the program starts there are no steps yet. A dot each second tells that it goes on.
  const double now = Engine::Time::Real();
  if (_progress->IsActive() || _screens.ActivePanel()) _quietSince = now;
  // The cast cuts to whole seconds: 3.7 s give three dots, and a _quietSince just set to now gives
  // none.
  _dots->SetText(std::string(size_t(now - _quietSince), '.'));
  if (!_progress->IsActive()) return;
  const float goal = isCounting ? steps.Progress() : 1;
  // A lower goal is taken at once, a higher one is approached. The exponent makes the speed
  // independent of the frame rate: from 0 towards 1, a frame of 0.12 s leads to about 0.63.
  _shown = goal < _shown ? goal : goal + (_shown - goal) * std::exp(-delta / EASE);
  _fill->SetFillAmount(_shown);
}

}  // namespace Qel::Quarvo
