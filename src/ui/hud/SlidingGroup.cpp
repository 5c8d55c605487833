#include "ui/hud/SlidingGroup.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/RectNode.h"
#include "engine/ui/Ui.h"

namespace Qel::Quarvo {

using Engine::Vec2;

void SlidingGroup::Place(Vec2 position) { Engine::RectNode::Of(Object()).SetAnchoredPosition(position); }

void SlidingGroup::Stop() {
  _sliding.Stop();
  _step = 0;
  Cover(false);
}

void SlidingGroup::Slide(Vec2 hidden, Vec2 shown, bool show, std::function<void()> done) {
  if (IsSliding()) {
    _sliding.Stop();
    _step = 1 - _step;
  }
  _sliding = StartRoutine(Run(hidden, shown, show, std::move(done)));
}

void SlidingGroup::Cover(bool on) const {
  if (const Engine::ObjectRef shield = Object().Child("Shield")) shield->SetActive(on);
}

Engine::Routine SlidingGroup::Run(Vec2 hidden, Vec2 shown, bool show, std::function<void()> done) {
  if (const Engine::ObjectRef shield = Object().Child("Shield"))
    shield->SetSiblingIndex(show ? 0 : Object().ChildCount());  // behind the buttons, or over them
  double last = Engine::Time::Now() - Engine::Time::Delta();
  while (_step < 1) {
    _step += float(Engine::Time::Now() - last);  // a slide that begins at the end of a frame misses the next one
    last = Engine::Time::Now();
    const float way = std::clamp(_step * Speed, 0.0f, 1.0f), share = show ? way : 1 - way;
    Cover(way < 1);
    Place(hidden + (shown - hidden) * share);
    co_await Engine::EndOfFrame();
    if (way < 1) {  // the picture is drawn: until the next one the group lies where touches look for it
      Place(shown);
      Engine::Ui::RebuildNow(Engine::RectNode::Of(Object()));
    }
    co_await Engine::NextFrame();
  }
  _step = 0;
  if (done) done();
}

}  // namespace Qel::Quarvo
