// Plays as the command line says: enters a world, puts the player somewhere, sets blocks, waits until everything in
// view is there, writes down times, and leaves. Without such switches the start screen waits for the player. Made
// before the game starts, destroyed before it is.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <vector>

#include "app/CommandLine.h"
#include "app/FrameTimes.h"
#include "engine/base/Event.h"
#include "engine/frame/Life.h"
#include "engine/frame/Routine.h"
#include "engine/scene/Ref.h"
#include "kitlo/math/Vector3i.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class ExporterBlockData;
class Game;
class GameData;
class Program;
class ServiceLocator;

class AutoPlay {
 public:
  AutoPlay(Program& program, Game& game, const CommandLine& line);  // throws std::invalid_argument for bad edits
  AutoPlay(const AutoPlay&) = delete;

  // Runs when everything in view is there. Without it the program leaves then.
  std::function<Engine::Routine(ClientPlayerController&, FrameTimes&)> OnBuilt;
  double EnterSeconds() const { return _enterSeconds; }  // from the menu until the player can walk

 private:
  struct Edit {
    Vector3i Place;
    BlockData Block;
  };
  struct Failure;  // ends the program with a sentence and exit code 1

  static std::vector<Edit> ReadEdits(const std::filesystem::path& file);
  Engine::Routine Run();
  Engine::Routine Play();
  std::shared_ptr<GameData> ChooseWorld();
  void PutPlayer(GameData& world);
  void BeginPlaying(ClientPlayerController* player);  // once the player can walk
  std::string FindMissing();                          // what still loads, or was not drawn yet; empty: nothing
  void ApplyEdits() const;
  void RunCommands();
  void RunCommand(size_t line);  // and those after it, each when the one before has done all its work
  void PrepareTemplates();
  void UseTemplates() const;
  void WriteStats() const;
  double SecondsSinceEntering() const;

  Program& _program;
  ServiceLocator& _container;
  const CommandLine& _line;
  const std::vector<Edit> _edits;
  std::vector<Engine::Subscription> _answers;  // to the console's events, because filling a box takes a while
  size_t _commandsDone = 0;
  FrameTimes _times;
  Engine::Ref<ExporterBlockData> _templates;
  std::chrono::steady_clock::time_point _entered;
  bool _needsFloor = false;  // in the second dimension the player needs a floor under the roof
  double _enterSeconds = 0, _rangeSeconds = 0;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
