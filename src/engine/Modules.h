// Everything of the engine that stands on its frames: scenes, graphics, input, screens. Made after the application,
// destroyed before it. A program without any of them needs only the application.
#pragma once
#include <memory>

namespace Qel::Engine {

class Application;

class Modules {
 public:
  explicit Modules(Application& application);
  ~Modules();
  Modules(const Modules&) = delete;

 private:
  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Engine
