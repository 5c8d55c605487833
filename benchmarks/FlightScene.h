// The real game in a new world, and a flight through it. The world lies in a temporary folder unless --data-dir names
// another one.
#pragma once
#include <functional>

#include "engine/frame/Routine.h"

namespace Qel::Quarvo {

class ClientPlayerController;
class FrameTimes;
struct CommandLine;

int RunWorld(const CommandLine& line);
// Starts the game and enters a world. `onBuilt` runs when everything in view stands; a picture is taken at its end.
// `enterSeconds`: from the menu until one could walk.
int PlayWorld(CommandLine line, const std::function<Engine::Routine(ClientPlayerController&, FrameTimes&)>& onBuilt,
              double* enterSeconds = nullptr);

// A lap leads straight out, back, and round, each over new land. At its end everything in view must be there, no error
// in the log, and not much more memory in use than after the first.
struct FlightPlan {
  int Laps = 1;
  double Leg = 20;  // s each of the three parts lasts
  std::function<void()> OnBegin = {};
};
int RunFlight(const CommandLine& line);  // a minute, or on the virtual clock an hour
int RunFlight(const CommandLine& line, const FlightPlan& plan);

}  // namespace Qel::Quarvo
