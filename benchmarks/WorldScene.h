// The real game in a new world, seen from one place.
#pragma once

#include <memory>

namespace Qel::Engine {
class Application;
}

namespace Qel::Quarvo {

class Game;
struct CommandLine;

class WorldScene {
 public:
  WorldScene(Engine::Application& app, const CommandLine& line);
  ~WorldScene();
  WorldScene(const WorldScene&) = delete;

 private:
  void OnFrame();
  void Enter();
  bool IsBuilt() const;

  Engine::Application& _app;
  const CommandLine& _line;
  std::unique_ptr<Game> _game;
  bool _hasEntered = false;
};

}  // namespace Qel::Quarvo
