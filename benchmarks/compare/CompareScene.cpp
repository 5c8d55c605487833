/*
 * Compares generated land and settled liquids with files from an earlier run, or writes those
 * files. RunCompare takes its own switch out of the arguments and RunProgram calls PlayAtOrigin,
 * which sets up a game without a picture. Once the world is built, CompareLand does the work and
 * leaves its verdict in a global that becomes the exit code.
 */
#include "benchmarks/compare/CompareScene.h"

#include <algorithm>
#include <cstdio>
#include <string_view>
#include <vector>

#include "app/AutoPlay.h"
#include "app/Game.h"
#include "app/Program.h"
#include "app/ServiceLocator.h"
#include "benchmarks/TemporaryFolder.h"
#include "core/DebugQel.h"
#include "core/signals/Subscriptions.h"
#include "player/ClientPlayerController.h"
#include "shell/GameData.h"
#include "shell/IVantorEvents.h"
#include "shell/settings/IGameSettings.h"
#include "ui/developer/WorldReferences.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

namespace {

constexpr int64_t COMPARED_SEED = 42;
constexpr double REST = 60;  // s after which no liquid flows any more
// The low corners of the four chunks that meet at the origin; with 16 blocks a side they cover -16
// to 15 in x and z.
constexpr Vector2i CORNERS[] = {{-16, -16}, {-16, 0}, {0, -16}, {0, 0}};

// Globals carry these between functions whose signatures have no room for them: the first from
// RunCompare to CompareLand, the second from CompareLand to PlayAtOrigin.
bool isWrittenAnew = false, hasDifferences = false;

// Keeps the land as it was generated until it is compared: nothing grows, and nobody eats the grass.
struct Stillness {
  explicit Stillness(IServiceLocator& game) : Game(game) {
    Subscriptions.Add<&Stillness::OnInjectedMenu>(Game.InjectedMenu, this);
    Subscriptions.Add<&Stillness::OnInjectedGame>(Game.InjectedGame, this);
  }
  void OnInjectedMenu() { Game.GameSettings()->SetSpawnAnimalOnGen(0); }
  void OnInjectedGame() { Game.World()->TurnOffEvolution(); }

  IServiceLocator& Game;
  Core::Subscriptions Subscriptions;
};

Engine::Routine CompareLand(ClientPlayerController&, FrameTimes&) {
  IServiceLocator& game = *IServiceLocator::Instance;
  const std::filesystem::path folder =
      std::filesystem::path("build/compare") / std::to_string(game.GameData()->WorldData.RandomSeed);
  Core::DebugQel::SetLevel(Core::DebugQel::LogLevel::All);  // differences are written to the log
  IWorld& world = *game.World();
  // The lava file is written last, so finding it means that an earlier save got through to the
  // end.
  const bool isNew = isWrittenAnew || !std::filesystem::exists(folder / "lava.xml");
  bool isAlike = true;
  // The chunks are handled before the wait below, as liquids that flow meanwhile would change
  // their blocks.
  for (const Vector2i corner : CORNERS) {
    if (isNew)
      GeneratorTester::SaveChunk(world, corner, folder);
    else
      isAlike &= GeneratorTester::CheckChunk(world, corner, folder);
  }
  // The wait is counted in ticks of the game, not in seconds of the clock.
  const int64_t end = game.VantorEvents()->Time() + int64_t(REST * IVantorEvents::TicksInSeconds);
  while (game.VantorEvents()->Time() < end) co_await Engine::NextFrame();
  if (isNew) {
    LiquidChecker::SaveWaterBlocks(world, folder);
    LiquidChecker::SaveLavaBlocks(world, folder);
    std::printf("Written into %s.\n", folder.c_str());
    // A run that writes leaves hasDifferences false, so it ends with 0 if the program does.
    co_return;
  }
  isAlike &= LiquidChecker::CheckWater(world, folder);
  isAlike &= LiquidChecker::CheckLava(world, folder);
  if (isAlike) std::printf("Generators are match!\n");
  hasDifferences = !isAlike;
}

int PlayAtOrigin(const CommandLine& wish) {
  const TemporaryFolder data("compare");
  CommandLine line = wish;
  line.Application.DataFolder = data.Path();
  line.Application.Picture = Engine::ApplicationOptions::Output::None;
  line.Application.VirtualStep = 0.05f;
  line.UntilBuilt = true;
  line.World.NewName = "Compare";
  // A seed from the command line wins; it also names the folder of the files, so each seed has a
  // set of its own.
  if (!line.World.Seed) line.World.Seed = COMPARED_SEED;
  line.World.Start = {{0, 110, 0}};
  Program program(line);
  Game game(program.App(), {.Device = KitloCore::DevicePerformance::High, .RenderDistance = 7});
  AutoPlay play(program, game, line);
  play.OnBuilt = CompareLand;
  game.Start();
  // Has to live until Run returns, since its handlers point to it.
  const Stillness stillness(game.Locator());
  const int result = program.Run();
  // A failure of the program goes before the verdict of the comparison.
  return result != 0 ? result : hasDifferences ? 1 : 0;
}

}  // namespace

int RunCompare(std::span<char* const> arguments) {
  char name[] = "compare";
  // RunProgram gets arguments shaped like those of main, with a name in front. `--new` is taken
  // out here and not passed on.
  std::vector<char*> rest{name};
  for (char* argument : arguments)
    if (std::string_view(argument) == "--new")
      isWrittenAnew = true;
    else
      rest.push_back(argument);
  return RunProgram(int(rest.size()), rest.data(), PlayAtOrigin);
}

}  // namespace Qel::Quarvo
