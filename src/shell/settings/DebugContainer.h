// Switches for developers, off in every game until somebody sets one. They are not saved. Main thread.
#pragma once

namespace Qel::Quarvo {

struct DebugContainer {
  static inline bool SpawnDisabled = false;       // no creature comes by itself
  static inline bool EvolutionDisabled = false;   // nothing grows, burns or melts; read when a world is entered
  static inline bool SocketStatsEnabled = false;  // counts what a shared game sends
  static inline bool DrawPlayerChunkBoundsEnabled = false;
  static inline bool DebugPoolsEnabled = false;     // pools write what they do into the log
  static inline bool RedstoneSignsEnabled = false;  // parts of circuits that are made from now on show their power
};

}  // namespace Qel::Quarvo
