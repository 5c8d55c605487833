// Plays as the command line asks: enters a world, stands somewhere, sets blocks, waits for the whole view, writes down
// what it took, and leaves. Without such wishes the start screen is the player's. Made before the game starts; goes
// before it does.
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

  // Runs when the whole view is there, instead of leaving at once.
  std::function<Engine::Routine(ClientPlayerController&, FrameTimes&)> OnBuilt;
  double EnterSeconds() const { return _enterSeconds; }  // from the menu until one could walk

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
  void BeginPlaying(ClientPlayerController* player);  // once he can walk
  std::string FindMissing();                          // of what is to be seen; empty: nothing
  void ApplyEdits() const;
  void RunCommands();
  void PrepareTemplates();
  void UseTemplates() const;
  void WriteStats() const;
  double SecondsSinceEntering() const;

  Program& _program;
  ServiceLocator& _container;
  const CommandLine& _line;
  const std::vector<Edit> _edits;
  std::vector<Engine::Subscription> _answers;  // of the console; filling a box takes a while
  FrameTimes _times;
  Engine::Ref<ExporterBlockData> _templates;
  std::chrono::steady_clock::time_point _entered;
  bool _needsFloor = false;  // the second dimension has no ground under the sky
  double _enterSeconds = 0, _rangeSeconds = 0;
  Engine::Life _life;
};

}  // namespace Qel::Quarvo
