// The lanes of the job system and the order of work inside its parallel lane.
#pragma once

#include <cstdint>

namespace Qel::Core {

// A lower value is more urgent. Every worker lane but Undefined is serial: first in, first out, one job at a time.
enum class Priority : int32_t {
  MainThread = 0,     // main thread, within the frame's budget
  MainThreadLow = 1,  // main thread, while no MainThread job waits
  ExtraHigh = 2,      // actions only
  High = 3,
  Medium = 4,
  Spawn = 5,  // actions only
  Low = 6,
  Caching = 7,
  Undefined = 8,  // the parallel lane: threads of its own, no order between jobs, actions only
};

enum class TaskType : int32_t {
  Simple = 0,      // runs once
  Enumerator = 1,  // a routine, one step per dispatch
};

// What a job of the parallel lane is for. Earlier classes go first.
enum class WorkClass : uint8_t {
  Edited,  // what the player just changed
  Near,    // what is near the player
  Mesh,
  Terrain,
  Packing,
};

// Where a job stands in the parallel lane: by class, then nearest to the focus first, then oldest first.
struct WorkKey {
  WorkClass Class = WorkClass::Packing;
  bool HasPlace = false;  // work without a place counts as standing at the focus
  int32_t X = 0, Z = 0;   // blocks

  WorkKey() = default;
  WorkKey(WorkClass workClass) : Class(workClass) {}
  WorkKey(WorkClass workClass, int32_t x, int32_t z) : Class(workClass), HasPlace(true), X(x), Z(z) {}
};

}  // namespace Qel::Core
