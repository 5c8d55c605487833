// The game below main(): job system, stored settings, services and scenes. Made after the engine's modules, destroyed
// before them; another one can follow in the same process. Main thread.
//
//   Engine::Application app(options);
//   Engine::Modules modules(app);
//   Game game(app);
//   game.Start();
//   app.Run();
#pragma once

#include <memory>
#include <optional>

#include "app/ServiceTable.h"
#include "kitlo/enums/DevicePerformance.h"

namespace Qel::Engine {
class Application;
}

namespace Qel::Quarvo {

class ServiceLocator;

struct GameOptions {
  ServiceTable Services = StandardServices();
  std::optional<DevicePerformance> Device;  // none: it is measured
  int RenderDistance = 0;                   // columns; 0: as in the settings
  bool HasPlayer = false;                   // false: nobody can answer questions, as in tests
  std::string Server;                       // address of the online service; empty: as configured
  std::string Relay;                        // address of the relay for friends; empty: as configured
  std::string Rounds;                       // server of worlds and rounds; empty: it is searched for
};

class Game {
 public:
  explicit Game(Engine::Application& application, GameOptions options = {});
  ~Game();
  Game(const Game&) = delete;

  void Start();  // shows the start screen, then the menu
  ServiceLocator& Locator();

  void RegisterCommonComponents();  // rates the device and makes the services that live until the end

 private:
  void Close();

  struct State;
  std::unique_ptr<State> _state;
};

}  // namespace Qel::Quarvo
