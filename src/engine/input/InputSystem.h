// Turns window events into touches, pointer and actions. One at a time; without a window it only knows scripted
// touches.
#pragma once
#include <memory>

namespace Qel::Engine {

class FrameLoop;
class IWindow;

class InputSystem {
 public:
  InputSystem(FrameLoop& frames, IWindow* window);
  ~InputSystem();
  InputSystem(const InputSystem&) = delete;

  void Reset();  // nothing held, no listeners, nobody types; bindings stay

  struct State;

 private:
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
