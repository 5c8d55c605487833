// Named scenes: what they measure can also be looked at. `./bench NAME [options of the game]`
#pragma once
#include <span>

namespace Qel::Quarvo {

struct CommandLine;

struct Scene {
  const char* Name;
  const char* Help;
  int (*Run)(const CommandLine& line);  // gives the exit code
};

std::span<const Scene> Scenes();

}  // namespace Qel::Quarvo
