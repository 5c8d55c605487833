// One of the eight cubes of a column: the unit of meshes and of random ticks. Lives as long as its column object.
// Main thread.
#pragma once

#include <cstdint>
#include <string>

#include "kitlo/math/Vector3i.h"

namespace Qel::Native {
struct MeshBuffers;
}

namespace Qel::Quarvo {

class Chunk;
class IChunkletGo;

class Chunklet {
 public:
  static constexpr int SIZE_X = 16, SIZE_Y = 16, SIZE_Z = 16, BLOCKS_COUNT = 4096;
  static constexpr uint8_t WAVE_SEEN = 0x80;
  static constexpr uint8_t SIZE_X_BITS = 4, SIZE_Y_BITS = 4, SIZE_Z_BITS = 4;

  Quarvo::Chunk& Chunk() const { return *_chunk; }
  int Index() const { return _index; }
  Vector3i WorldPos() const;  // of its lowest corner

  // What random ticks have to look for here: blocks that change by themselves, flowing lava, fire. Flags are only
  // raised while the column is in use.
  bool CanEvolve() const;
  bool HasFlowingLava() const;
  bool HasFire() const;
  void SetHasFlowingLava();
  void SetHasFire();

  void SetChunkletDirty();  // its light changed: wants a new mesh as soon as none is being built

  // Whoever starts a build takes a number for it. Results that were overtaken by a newer one are not shown.
  uint32_t StartBuild() { return ++_lastBuild; }
  // The end of a build. Without a mesh it has failed and is asked for again. `dataValid` false: nothing was built
  // because nothing is drawn.
  void RenderChunklet(const Native::MeshBuffers* mesh, uint32_t build, bool dataValid);

  IChunkletGo* ChunkletGo() const { return _go; }
  void DetachGo();
  void ResetChunklet();  // when the column leaves its place

  std::string ToString() const;

  // Results of the culler and the mesher, kept here for them.
  uint32_t VisibilityMask = 0;
  uint8_t WaveMask = 0;  // bits 0 to 5: the faces through which the culler came; WAVE_SEEN
  bool CanChangeRenderState = true;
  double MeshUpdatedTime = 0;  // game clock, s

 private:
  friend class Quarvo::Chunk;

  Quarvo::Chunk* _chunk = nullptr;
  IChunkletGo* _go = nullptr;
  uint32_t _lastBuild = 0, _shownBuild = 0;
  uint32_t _firstBuild = 0;  // the first build for the column that this object stands for
  uint8_t _index = 0;
};

}  // namespace Qel::Quarvo
