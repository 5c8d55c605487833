// Lets a screen be used without the mouse: the arrow keys and Tab go from control to control, Return presses the marked
// one, or the main one while none is marked.
#pragma once

#include "engine/scene/Component.h"

namespace Qel::Engine {
class Button;
class Control;
}  // namespace Qel::Engine

namespace Qel::Quarvo {

class Panel;

class ScreenKeys final : public Engine::Component {
 public:
  explicit ScreenKeys(const Panel& screen) : _screen(screen) {}  // which owns the object
  void SetMain(Engine::Ref<Engine::Button> button) { _main = button; }

 protected:
  void OnEnable() override { Mark({}); }
  void OnUpdate() override;

 private:
  void Step(int by);
  void Mark(Engine::Ref<Engine::Control> control);

  const Panel& _screen;
  Engine::Ref<Engine::Button> _main;
  Engine::Ref<Engine::Control> _marked;
  Engine::ObjectRef _frame;
};

}  // namespace Qel::Quarvo
