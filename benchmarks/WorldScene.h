// The real game in a new world, seen from one place.
#pragma once

#include <memory>

#include "benchmarks/FrameTimes.h"

namespace Qel::Engine {
class Application;
}

namespace Qel::Quarvo {

class Game;
struct CommandLine;

class WorldScene {
 public:
  // `speed`: blocks a second, to the North-East as soon as everything in view is there. With a speed the times of the
  // frames are printed at the end.
  WorldScene(Engine::Application& app, const CommandLine& line, float speed = 0);
  ~WorldScene();
  WorldScene(const WorldScene&) = delete;

 private:
  void OnFrame();
  void Enter();
  void Fly();
  bool IsBuilt() const;

  Engine::Application& _app;
  const CommandLine& _line;
  std::unique_ptr<Game> _game;
  FrameTimes _times;
  float _speed;
  bool _hasEntered = false, _isFlying = false;
};

}  // namespace Qel::Quarvo
