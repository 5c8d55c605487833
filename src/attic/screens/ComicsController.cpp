/*
 * Plays a ComicsStory on its own object, moved on by time and by the "Next" button. Reaching the
 * end either way counts as watched, while "Skip" and the back key count as skipped; all of them
 * lead to End. The advertising banner is hidden from the start until the object is destroyed.
 */
#include "attic/screens/ComicsController.h"

#include "engine/frame/Time.h"
#include "engine/input/Input.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/Button.h"
#include "engine/ui/Ui.h"
#include "shell/IServiceLocator.h"
#include "shell/ports/IAdvertisingController.h"

namespace Qel::Quarvo {

void ComicsController::OnCreate() {
  const Engine::ObjectRef self(&Object());
  Engine::Ref<Engine::Button> skip, next;
  Engine::Bind(self, "Skip", skip);
  Engine::Bind(self, "Next", next);
  _clicks.push_back(skip->Clicked.Subscribe([this] { End(ComicsSkiped); }));
  _clicks.push_back(next->Clicked.Subscribe([this] {
    if (!_story.Next()) End(ComicsWatched);
  }));
  _clicks.push_back(Engine::Input::BackPressed.Subscribe([this] { End(ComicsSkiped); }));
  _story.Begin(self);
}

void ComicsController::OnStart() { IServiceLocator::Instance->AdvertisingController()->HideBanner(true); }

void ComicsController::OnUpdate() {
  _story.Advance(Engine::Time::Delta());
  if (_story.IsOver()) End(ComicsWatched);
}

void ComicsController::OnDestroy() {
  // Also runs when the object goes without End, for example with its scene, and the locator may be
  // gone by then.
  if (IServiceLocator::Instance) IServiceLocator::Instance->AdvertisingController()->ShowBanner(true);
}

void ComicsController::End(Engine::Event<>& how) {
  // Lets the first ending win, so a click and the timer cannot both raise an event.
  if (std::exchange(_isOver, true)) return;
  // Taken before the event, because a handler may destroy this object; the reference is then empty
  // and no member is touched afterwards.
  const Engine::ObjectRef self(&Object());
  how.Raise();
  if (self) Engine::Destroy(self);
}

}  // namespace Qel::Quarvo
