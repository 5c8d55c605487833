#include "benchmarks/Scenes.h"

#include "app/Program.h"

namespace Qel::Quarvo {

namespace {

int RunEmpty(const CommandLine& line) { return Program(line).Run(); }

constexpr Scene SCENES[] = {
    // one line a scene, sorted by name
    {"empty", "frames in which nothing happens", RunEmpty},
};

}  // namespace

std::span<const Scene> Scenes() { return SCENES; }

}  // namespace Qel::Quarvo
