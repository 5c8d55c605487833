// Lays screens out, draws them over the cameras' picture and hands them the touches. One at a time; made after the
// graphics, the input and the scenes.
#pragma once
#include <memory>

namespace Qel::Engine {

class FrameLoop;

class UiSystem {
 public:
  explicit UiSystem(FrameLoop& frames);
  ~UiSystem();
  UiSystem(const UiSystem&) = delete;

  void Reset();  // after the input has forgotten its listeners

  struct State;

 private:
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
