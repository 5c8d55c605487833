// The card of the tutorial with the sentence of the step that runs, in the words of the device that is in use, and the
// arrow. It lies over the HUD and over the screen in which that step is done, and is hidden under any other. On the
// tutorial's root object. Main thread.
#pragma once

#include "engine/base/Event.h"
#include "engine/scene/SceneObject.h"
#include "shell/ports/PanelType.h"
#include "ui/hud/TutorialArrowIcon.h"

namespace Qel::Quarvo {

class TutorialStepBase;

class TutorialCard final : public Engine::Component {
 public:
  void Show(TutorialStepBase& step);
  void Hide(const TutorialStepBase& step);  // does nothing when the card shows another step by now
  static bool IsCovered(PanelType screen);  // steps in a covered screen have to wait
  static float Top();                       // units from the lower edge that lessons take, also between two cards
  TutorialArrowIcon& Arrow() const { return *_arrow; }
  void SetCover(bool on) { _cover->SetActive(on); }  // over all that is not the card or a lifted control

 protected:
  void OnCreate() override;
  void OnUpdate() override;

 private:
  void Refresh();
  void Look();

  Engine::Ref<TutorialStepBase> _step;
  Engine::Ref<TutorialArrowIcon> _arrow;
  Engine::ObjectRef _card, _cover;
  Engine::Subscription _device;
};

}  // namespace Qel::Quarvo
