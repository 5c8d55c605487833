#include "ui/hud/SlidingGroup.h"

#include <algorithm>

#include "engine/frame/Time.h"
#include "engine/scene/SceneObject.h"
#include "engine/ui/RectNode.h"

namespace Qel::Quarvo {

using Engine::Vec2;

void SlidingGroup::Place(Vec2 position) { Engine::RectNode::Of(Object()).SetAnchoredPosition(position); }

void SlidingGroup::Stop() {
  _sliding.Stop();
  _step = 0;
}

void SlidingGroup::Slide(Vec2 from, Vec2 to, std::function<void()> done) {
  if (IsSliding()) {
    _sliding.Stop();
    _step = 1 - _step;
  }
  _sliding = StartRoutine(Run(from, to, std::move(done)));
}

Engine::Routine SlidingGroup::Run(Vec2 from, Vec2 to, std::function<void()> done) {
  while (_step < 1) {
    _step += Engine::Time::Delta();
    Place(from + (to - from) * std::clamp(_step * Speed, 0.0f, 1.0f));
    co_await Engine::NextFrame();
  }
  _step = 0;
  if (done) done();
}

}  // namespace Qel::Quarvo
