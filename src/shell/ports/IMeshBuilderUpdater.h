// Builds the meshes of chunklets. It takes a snapshot of the column and its neighbours for each, builds on the parallel
// lane, and ends every build, also a failed, empty or overtaken one, with Chunklet::RenderChunklet. Main thread.
#pragma once

#include <cstdint>

namespace Qel::Quarvo {

class Chunk;
class IChunkletGo;

class IMeshBuilderUpdater {
 public:
  virtual ~IMeshBuilderUpdater() = default;

  // Requests of one frame are merged; the more urgent one stays. High priority: what the player just changed.
  virtual void AddChunkletToRender(Chunk& chunk, int chunkletIndex, bool isHighPriority, bool onlyLight) = 0;
  virtual void StopRunning() = 0;  // for the rest of this game

  virtual IChunkletGo* GetChunkletGo() = 0;  // from the pool; null when nothing is drawn in this run

  virtual bool IsSettled() const { return true; }  // nothing asked for, under way or fading in
};

}  // namespace Qel::Quarvo
