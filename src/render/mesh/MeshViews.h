// The mesher's buffers as the engine reads them.
#pragma once

#include "engine/gfx/Mesh.h"
#include "native/MeshBuffers.h"

namespace Qel::Quarvo {

// ViewOf writes one submesh for each index list without a check of its own; with fewer places in
// the view it would write past the end.
static_assert(Engine::MAX_SUBMESHES >= Native::MAX_SUBMESH_COUNT);

inline Engine::MeshView ViewOf(const Native::MeshBuffers& mesh) {  // valid while the buffers are
  // The arrays are read in place, not copied, so the elements must match in size. The order of
  // their fields must match too, which this does not test.
  static_assert(sizeof(Engine::Vec3) == sizeof(Native::MeshPosition) &&
                sizeof(Engine::Vec2) == sizeof(Native::MeshUv) && sizeof(Engine::Rgba8) == sizeof(Native::MeshColor));
  Engine::MeshView view{
      .Positions = {reinterpret_cast<const Engine::Vec3*>(mesh.Positions.data()), mesh.Positions.size()},
      .Colors = {reinterpret_cast<const Engine::Rgba8*>(mesh.Colors.data()), mesh.Colors.size()},
      .Uvs = {reinterpret_cast<const Engine::Vec2*>(mesh.Uvs.data()), mesh.Uvs.size()},
      .Submeshes = {}};
  for (size_t i = 0; i < mesh.Indices.size(); ++i) view.Submeshes[i] = mesh.Indices[i];
  view.Sides = mesh.Sides;
  // Without a digest, Low and High are not used and the view keeps its default box.
  if (mesh.Digest)
    view.Box = Engine::Bounds{{mesh.Low.X, mesh.Low.Y, mesh.Low.Z}, {mesh.High.X, mesh.High.Y, mesh.High.Z}};
  return view;
}

}  // namespace Qel::Quarvo
