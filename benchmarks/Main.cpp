// Without a scene's name the registered benchmarks run; their own options apply (--benchmark_filter=light).
#include <benchmark/benchmark.h>

#include <cstdio>
#include <string_view>

#include "app/Program.h"
#include "benchmarks/RelayScene.h"
#include "benchmarks/RoundScene.h"
#include "benchmarks/Scenes.h"
#include "benchmarks/WorldsScene.h"
#include "benchmarks/compare/CompareScene.h"
#include "benchmarks/screens/ScreensScene.h"
#include "kitlo/net/LocalNetwork.h"
#include "tools/LandMap.h"

namespace Qel::Quarvo {
namespace {

// The scenes come from two places: the table behind Scenes(), and six that main calls by name
// because they do not run through RunProgram there. One added to main in that way must be added
// here too, or the list leaves it out.
void PrintScenes(std::FILE* to) {
  const auto print = [to](const char* name, const char* help) { std::fprintf(to, "  %-12s %s\n", name, help); };
  for (const Scene& scene : Scenes()) print(scene.Name, scene.Help);
  print("compare", "says whether the land and its liquids are still those of an earlier run (--seed, --new)");
  print("map", "draws the land of a seed (--seed, --columns, --out)");
  print("relay", "eight players who exist only on the wire, and the relay between them");
  print("round", "rounds of made players on a server, and the game among seven of them");
  print("screens", "every screen in its samples, as pictures, and what is wrong with them");
  print("worlds", "the menu and its list with 300 saved worlds");
}

}  // namespace
}  // namespace Qel::Quarvo

// Tries the scenes with their own entry points, then the table, then its own options; what is left
// goes to the benchmark library.
int main(int argumentCount, char** arguments) {
  using namespace Qel::Quarvo;
  // Comes first, so that it holds for whatever runs below.
  Qel::KitloCore::LocalNetwork::KeepToThisMachine(true);
  std::string_view wanted = argumentCount > 1 ? arguments[1] : "";
  // Passes on what follows the name: "map --seed 5" hands over "--seed" and "5". Without more
  // arguments the range is empty.
  if (wanted == "compare") return RunCompare({arguments + 2, arguments + argumentCount});
  if (wanted == "map") return RunLandMap({arguments + 2, arguments + argumentCount});
  if (wanted == "screens") return RunScreens({arguments + 2, arguments + argumentCount});
  if (wanted == "relay") return RunRelay();
  if (wanted == "round") return RunRound();
  if (wanted == "worlds") return RunWorlds();
  for (const Scene& scene : Scenes())
    if (wanted == scene.Name) return RunProgram(argumentCount - 1, arguments + 1, scene.Run);
  if (wanted == "--list") {
    PrintScenes(stdout);
    return 0;
  }
  // A word without a leading dash can only be a mistyped scene. Options fall through to the
  // library.
  if (!wanted.empty() && wanted[0] != '-') {
    std::fprintf(stderr, "There is no scene \"%s\". These exist:\n", arguments[1]);
    PrintScenes(stderr);
    return 2;
  }
  if (wanted == "--help")
    std::puts(
        "./bench SCENE runs a scene that can also be looked at; ./bench --list names them all.\n"
        "Without a scene the small benchmarks run, with these options:\n");
  // Takes the options it knows out of the arguments, so the next line finds only those nobody
  // understood. With --help it prints its own options and exits.
  benchmark::Initialize(&argumentCount, arguments);
  if (benchmark::ReportUnrecognizedArguments(argumentCount, arguments)) return 2;
  benchmark::RunSpecifiedBenchmarks();
  return 0;
}
