// What shows the mesh of one chunklet. Made and pooled by the renderer; attached to one chunklet at a time. Main
// thread.
#pragma once

#include <cstdint>

#include "kitlo/math/Vector3i.h"

namespace Qel::Native {
struct MeshBuffers;
}

namespace Qel::Quarvo {

class Chunklet;

class IChunkletGo {
 public:
  virtual void Attach() = 0;  // first thing after it was taken from its pool
  virtual void Init(Vector3i worldPos, Chunklet& chunklet) = 0;
  virtual void RenderMesh(const Native::MeshBuffers& mesh, bool empty) = 0;  // copies what it needs
  virtual void Detach() = 0;                                                 // goes back to its pool

  // What the culler found at tick `tick`. Shown at once, hidden only when it stays so for a while.
  virtual void Judge(bool /*isVisible*/, int64_t /*tick*/) {}

 protected:
  ~IChunkletGo() = default;
};

}  // namespace Qel::Quarvo
