// Switches for developers, off in every game until somebody sets one, in a debugger or a test. They are not saved. Main
// thread.
#pragma once

#include <atomic>
#include <memory>

#include "core/pools/PoolLog.h"
#include "kitlo/math/Vector2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

class BeaconInfo;

struct GenerateFurnitureOptions {
  bool Enabled = false;
  int Count = 1;
  bool VantorRandomMode = true;
};

struct DebugContainer {
  static constexpr bool ProfileEntitiesLockEnabled = false;

  static inline bool SpawnDisabled = false;         // no creature comes by itself
  static inline bool EvolutionDisabled = false;     // nothing grows, burns or melts; read when a world is entered
  static inline bool RedstoneSignsEnabled = false;  // a text over each part of a circuit tells its power
  static inline bool DrawPlayerChunkBoundsEnabled = false;  // lines along the edges of the column that he stands in
  static constexpr std::atomic<bool>& DebugPoolsEnabled = Core::DebugPoolsEnabled;  // pools log what they do
  static inline std::atomic<bool> SocketStatsEnabled = false;  // any thread: traffic with other players is logged

  // Nothing in the game reads these: they are for code that is being tried out.
  static inline bool PlayerGodMode = false, DebugBlockEnabled = false, SpawnChunkEnabled = false;
  static inline bool CubeCursorPosChanged = false;
  static inline KitloCore::Vector2i DebugChunkPos, SpawnChunkPos;
  static inline KitloCore::Vector3i DebugBlockPos, CubeCursorPos;
  static inline int SpawnChunkRadius = 0;
  static inline std::shared_ptr<Quarvo::BeaconInfo> BeaconInfo;
  static inline GenerateFurnitureOptions GenerateFurniture;
};

}  // namespace Qel::Quarvo
