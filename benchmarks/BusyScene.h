// The whole game at once, and what it may take.
#pragma once

#include <memory>

#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

struct CommandLine;

// Prints what it measured beside the budgets. Without drawing (--headless) those of time and memory, since nobody can
// tell the game's share from a driver's; else those of what is drawn.
int RunBusy(const CommandLine& line);

// What goes on in the busy world: circuits, water, creatures, dropped items, and a blast each second.
class Bustle {
 public:
  explicit Bustle(KitloCore::Vector3i here);
  ~Bustle();

  void GoOn();  // to be called once a second
  void StopWater();
  int CircuitParts() const;
  int Flowing() const;

 private:
  struct Parts;
  std::unique_ptr<Parts> _parts;
};
CommandLine BusyWorld(const CommandLine& line);  // the options of the world in which that happens

}  // namespace Qel::Quarvo
