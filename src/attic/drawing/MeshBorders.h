// The box that a block fills inside its cell, in blocks. All zero: not given.
#pragma once

#include "engine/base/Vec.h"
#include "native/BlockData.h"

namespace Qel::Quarvo {

struct MeshBorders {
  bool Inited = false;
  float MinX = 0, MaxX = 0, MinY = 0, MaxY = 0, MinZ = 0, MaxZ = 0;

  static const MeshBorders Default;  // the whole cell

  constexpr MeshBorders() = default;
  constexpr explicit MeshBorders(float height) : MeshBorders(0, 1, 0, height, 0, 1) {}
  MeshBorders(Engine::Vec3 min, Engine::Vec3 max) : MeshBorders(min.x, max.x, min.y, max.y, min.z, max.z) {}
  constexpr MeshBorders(float minX, float maxX, float minY, float maxY, float minZ, float maxZ)
      : Inited(true), MinX(minX), MaxX(maxX), MinY(minY), MaxY(maxY), MinZ(minZ), MaxZ(maxZ) {}

  // What is not given becomes the whole cell up to the block's height.
  static constexpr MeshBorders InitMeshBorders(MeshBorders borders, BlockData block) {
    if (!borders.Inited) return MeshBorders(block.Height());
    if (borders.MaxY < borders.MinY) borders.MaxY = block.Height();
    return borders;
  }
  bool operator==(const MeshBorders&) const = default;
};
inline constexpr MeshBorders MeshBorders::Default{1.0f};

}  // namespace Qel::Quarvo
