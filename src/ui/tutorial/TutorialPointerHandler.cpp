/*
 * Passes the presses and clicks of its object's control on as its own events, and lifts that
 * control by adding a canvas to it.
 */
#include "ui/tutorial/TutorialPointerHandler.h"

#include "engine/scene/SceneObject.h"

namespace Qel::Quarvo {

namespace {

constexpr int HIGHEST = 32767;

}  // namespace

void TutorialPointerHandler::OnCreate() {
  const Engine::Ref<Engine::Control> control = Object().Find<Engine::Control>();
  _downs =
      control->Down.Subscribe([this](int finger, Engine::Vec2 pixel) { OnPointerDown.Raise(finger, pixel, *this); });
  _clicks = control->Clicked.Subscribe([this] { OnPointerClick.Raise(*this); });
}

// Otherwise the added canvas would outlive the handler.
void TutorialPointerHandler::OnDestroy() { SetLifted(false); }

void TutorialPointerHandler::SetLifted(bool on) {
  // _layer is also the state: it is set only for a canvas added here, so the control's own is
  // never destroyed.
  if (on == bool(_layer)) return;
  if (on) {
    if (Object().Find<Engine::Canvas>()) return;  // its own canvas decides what it lies above
    _layer = Object().Add<Engine::Canvas>();
    _layer->SortOrder = HIGHEST;
  } else {
    Engine::Destroy(Engine::Ref<Engine::Component>(_layer));
    _layer = nullptr;
  }
}

}  // namespace Qel::Quarvo
