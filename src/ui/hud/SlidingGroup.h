// A part of the HUD that slides between two places. Main thread.
//
// Fingers do not wait for it: its buttons take touches where they will be, from the first picture on. A child named
// "Shield" keeps touches between them from the world behind, and all touches from buttons that slide away.
#pragma once

#include <functional>

#include "engine/base/Vec.h"
#include "engine/frame/RoutineRunner.h"
#include "engine/scene/Component.h"

namespace Qel::Quarvo {

class SlidingGroup final : public Engine::Component {
 public:
  float Speed = 1;  // the group arrives after 1 / Speed s, but the slide always ends after 1 s

  // Slides the group into sight, or out of it. A slide that is under way turns round at the same share of its way.
  // `done` runs on arrival.
  void Slide(Engine::Vec2 hidden, Engine::Vec2 shown, bool show, std::function<void()> done = {});
  void Stop();
  bool IsSliding() const { return _sliding.IsRunning(); }
  void Place(Engine::Vec2 position);

 private:
  void Cover(bool on) const;
  Engine::Routine Run(Engine::Vec2 hidden, Engine::Vec2 shown, bool show, std::function<void()> done);

  Engine::RunRef _sliding;
  float _step = 0;  // s since it began; 0: it rests
};

}  // namespace Qel::Quarvo
