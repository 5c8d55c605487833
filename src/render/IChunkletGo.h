// What shows the mesh of one chunklet. Made and pooled by the renderer; attached to one chunklet at a time. Main
// thread.
#pragma once

#include "kitlo/math/Vector3i.h"

namespace Qel::Native {
struct MeshBuffers;
}

namespace Qel::Quarvo {

class Chunklet;

class IChunkletGo {
 public:
  virtual void Attach() = 0;
  virtual void Init(Vector3i worldPos, Chunklet& chunklet) = 0;
  virtual void RenderMesh(const Native::MeshBuffers& mesh, bool empty) = 0;  // copies what it needs
  virtual void Detach() = 0;                                                 // goes back to its pool

 protected:
  ~IChunkletGo() = default;
};

}  // namespace Qel::Quarvo
