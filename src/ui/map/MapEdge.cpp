/*
 * Builds one mesh of upright walls where shown columns border on neighbours that are hidden or not
 * loaded. MakeMapEdge walks such sides block by block, asks Ground and the liquid height where
 * land and water end, and stacks up to three quads there with addWall: water, fading earth and a
 * transparent rest.
 */
#include "ui/map/MapEdge.h"

#include <algorithm>
#include <vector>

#include "blocks/Is.h"
#include "engine/base/Maths.h"
#include "engine/gfx/Mesh.h"
#include "helpers/values/Conversions.h"
#include "helpers/values/DirectionExtension.h"
#include "world/Chunk.h"
#include "world/IWorld.h"

namespace Qel::Quarvo {

using Engine::Vec3;

namespace {

constexpr Engine::Rgba8 EARTH{92, 66, 50, 255}, WATER{24, 62, 120, 255};
constexpr int FADING = 14;  // blocks

// The highest block of the land, below water and trees.
int Ground(const Chunk& column, int x, int z) {
  const auto isAbove = [](ItemId id) {
    return Is::Liquid(id) || Is::OneOf<ItemId::Air, ItemId::Leaves, ItemId::Wood, ItemId::SlopeWood>(id);
  };
  // The test of y comes first in the loop, so no block below 0 is asked for. A negative height
  // stays as it is, and MakeMapEdge skips that place unless it has water.
  int y = column.GetHeight(x, z);
  while (y > 0 && isAbove(column.GetBlock(x, y, z).ItemId())) --y;
  return y;
}

}  // namespace

Engine::MeshPtr MakeMapEdge(IWorld& world, const std::function<bool(const Chunk&)>& isShown) {
  std::vector<Vec3> corners;
  std::vector<Engine::Rgba8> colors;
  std::vector<uint32_t> indices;
  const auto addWall = [&](Vec3 middle, Vec3 right, float top, float bottom, Engine::Rgba8 high, Engine::Rgba8 low) {
    const auto first = uint32_t(corners.size());
    // The corners run lower left, upper left, upper right, lower right, and the colours below must
    // keep that order.
    for (const auto& [side, y] : {std::pair{-0.5f, bottom}, {-0.5f, top}, {0.5f, top}, {0.5f, bottom}})
      corners.push_back(Vec3(middle.x, y, middle.z) + right * side);
    colors.insert(colors.end(), {low, high, high, low});
    // Through clear water one sees the far walls from the inside.
    for (const uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u, 2u, 1u, 0u, 3u, 2u, 0u}) indices.push_back(first + corner);
  };
  for (Chunk* column : world.GetAllChunks()) {
    if (!isShown(*column)) continue;
    const Chunk2i place = column->WorldPos();
    for (const Direction side : All4) {
      const Vector3i out = ToV3i(side);
      const Chunk* next =
          world.GetChunk(place.Pos.x + out.x * Chunk::SIZE_X, place.Pos.z + out.z * Chunk::SIZE_Z, place.Dimension);
      if (next && isShown(*next)) continue;
      const Vec3 right = Engine::Cross(Engine::UP, -ToV3(out));
      for (int i = 0; i < Chunk::SIZE_X; ++i) {
        // The loop runs along the side on either axis, which relies on SIZE_X and SIZE_Z being
        // equal.
        const int x = out.x ? (out.x > 0 ? Chunk::SIZE_X - 1 : 0) : i,
                  z = out.z ? (out.z > 0 ? Chunk::SIZE_Z - 1 : 0) : i;
        const int ground = Ground(*column, x, z), water = column->GetLiquidHeight(x, z);
        if (std::max(ground, water) < 0) continue;  // islands in the sky have no land below them
        // Blocks are centred on whole coordinates, so the outer face of one at x = 15 lies at
        // 15.5.
        const Vec3 middle = Vec3(float(place.Pos.x + x), 0, float(place.Pos.z + z)) + ToV3(out) * 0.5f;
        const Engine::Rgba8 low{EARTH.R, EARTH.G, EARTH.B, 0};
        const float top = float(ground) + 0.5f;
        // With ground at 60 and water at 63, the water spans 63.5 to 60.5, the earth fades from
        // 60.5 to 46.5 and the transparent wall goes on to -14. Ground at 0 fades out at -13.5, so
        // that last wall still has some height.
        if (water > ground) addWall(middle, right, float(water) + 0.5f, top, WATER, WATER);
        addWall(middle, right, top, top - FADING, EARTH, low);
        addWall(middle, right, top - FADING, -FADING, low, low);  // no colour, but the caves behind it are hidden
      }
    }
  }
  Engine::MeshView walls{.Positions = corners, .Colors = colors, .Uvs = {}, .Submeshes = {}};
  walls.Submeshes[0] = indices;
  return Engine::Mesh::Create(walls);
}

}  // namespace Qel::Quarvo
