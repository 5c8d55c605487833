// A pooled object with a mesh that others can collide with: out of sight until somebody fills it. Main thread.
#pragma once

#include <thread>

#include "core/jobs/Priority.h"
#include "engine/base/Vec.h"
#include "engine/gfx/Mesh.h"

namespace Qel::Quarvo {

class MeshColliderGO {
 public:
  static constexpr Engine::Vec3 CachedPos{0, -10000, 0}, ZeroPos{0, 0, 0};

  void OnGetFromPool() {
    Position = ZeroPos;
    if (!MeshCollider) MeshCollider = Engine::Mesh::Create();
  }
  void OnPutToPool() { Dispose(); }
  void Dispose() {  // the mesh stays, for the next use
    Layer = 0;
    if (MeshCollider) MeshCollider->Clear();
    Position = CachedPos;
  }

  Engine::MeshPtr MeshCollider;
  Engine::Vec3 Position = CachedPos;
  int Layer = 0;
  Core::Priority PoolPriority{};
  std::thread::id PoolThread;
};

}  // namespace Qel::Quarvo
