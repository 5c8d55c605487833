// On a control that a lesson points at, as long as it does: lifts it above everything else, so that it is seen and can
// be touched over what covers the screen, and tells when it is pressed. Main thread.
#pragma once

#include "engine/ui/Canvas.h"
#include "engine/ui/Control.h"

namespace Qel::Quarvo {

class TutorialPointerHandler final : public Engine::Component {
 public:
  // A press on the control, with finger and pixel; a click has none.
  Engine::Event<int, Engine::Vec2, TutorialPointerHandler&> OnPointerDown;
  Engine::Event<TutorialPointerHandler&> OnPointerClick;

  void SetLifted(bool on);  // another screen may lie over the control for a while

 protected:
  void OnCreate() override;
  void OnDestroy() override;

 private:
  Engine::Ref<Engine::Canvas> _layer;  // of the control alone
  Engine::Subscription _downs, _clicks;
};

}  // namespace Qel::Quarvo
