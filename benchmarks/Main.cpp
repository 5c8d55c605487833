// Without a scene's name the registered benchmarks run; their own options apply (--benchmark_filter=light).
#include <benchmark/benchmark.h>

#include <cstdio>
#include <string_view>

#include "app/Program.h"
#include "benchmarks/Scenes.h"
#include "tools/LandMap.h"

int main(int argumentCount, char** arguments) {
  using namespace Qel::Quarvo;
  std::string_view wanted = argumentCount > 1 ? arguments[1] : "";
  if (wanted == "map") return RunLandMap({arguments + 2, arguments + argumentCount});
  for (const Scene& scene : Scenes())
    if (wanted == scene.Name) return RunProgram(argumentCount - 1, arguments + 1, scene.Run);
  if (!wanted.empty() && wanted[0] != '-') {
    std::fprintf(stderr, "There is no scene \"%s\". These exist:\n", arguments[1]);
    for (const Scene& scene : Scenes()) std::fprintf(stderr, "  %-12s %s\n", scene.Name, scene.Help);
    std::fprintf(stderr, "  %-12s %s\n", "map", "draws the land of a seed (--seed, --columns, --out)");
    return 2;
  }
  benchmark::Initialize(&argumentCount, arguments);
  if (benchmark::ReportUnrecognizedArguments(argumentCount, arguments)) return 2;
  benchmark::RunSpecifiedBenchmarks();
  return 0;
}
