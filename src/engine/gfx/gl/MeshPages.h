// Where the triangles of meshes lie: large buffers shared by many, because thousands of small ones are slow to bind.
#pragma once
#include <cstdint>
#include <span>

#include "engine/base/Color.h"
#include "engine/base/Vec.h"

namespace Qel::Engine::Gl {

struct MeshPlace {
  uint32_t Page = 0;  // 0 = none
  uint32_t FirstVertex = 0, VertexCount = 0;
  uint32_t FirstIndex = 0, IndexCount = 0;
};

// `indices` count from the mesh's first vertex and must lie inside it.
MeshPlace PlaceMesh(std::span<const Vec3> positions, std::span<const Rgba8> colors, std::span<const Vec2> uvs,
                    std::span<const std::span<const uint32_t>> submeshes);
void SetMeshColors(const MeshPlace& place, std::span<const Rgba8> colors);
void FreeMesh(const MeshPlace& place);  // the space is used again some frames later, when nothing reads it any more

void StartPages();
void StopPages();
void NextPageFrame();

bool BindPage(uint32_t page);  // false when it is gone

struct IndexRange {
  uint32_t First, Count;
};
inline constexpr size_t MOST_PARTS = 16;                           // of one draw
void DrawParts(uint32_t page, std::span<const IndexRange> parts);  // of the bound page, with one call
void DrawInstances(uint32_t page, IndexRange part, uint32_t count);

// Draw calls, triangles and memory of one frame.
struct DrawFigures {
  int Draws = 0;
  int64_t Triangles = 0;
  size_t UploadedBytes = 0;  // of meshes
  size_t PageBytes = 0;      // memory of all mesh buffers
};
DrawFigures LastFrame();

// What differs between copies of one mesh drawn in one call.
struct Instance {
  Vec4 Rows[3];  // of the pose
  Vec4 Tint, Custom;
};
void SetPageInstances(uint32_t page, std::span<const Instance> instances);  // until the next call for that page

}  // namespace Qel::Engine::Gl
