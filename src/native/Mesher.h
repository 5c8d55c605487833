// Turns one section of a column, or a free box of blocks, into triangles. Reads snapshots only, never waits; any
// thread.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "native/BlockTraits.h"
#include "native/Section.h"

namespace Qel::Native {

struct MeshPosition {
  float X, Y, Z;
};
struct MeshColor {
  uint8_t R, G, B, A;  // palette index, block light, sky light, 255
};
struct MeshUv {
  float U, V;
};

// Receives the triangles. Positions are local to the section (0..16) or box. Clear() keeps the capacity.
struct MeshBuffers {
  std::vector<MeshPosition> Positions;
  std::vector<MeshColor> Colors;
  std::vector<MeshUv> Uvs;
  std::array<std::vector<uint32_t>, MAX_SUBMESH_COUNT> Indices;
  uint32_t VisibilityMask = 0;  // which faces of the section see each other through it, 21 bits

  void Clear();
  bool IsEmpty() const { return Positions.empty(); }
};

// The tables of the game's look, built once at start-up; see render/tables. Valid for as long as meshes are made.
struct MeshTables;

struct SectionMeshInput {
  ColumnNeighbourhood Columns;  // cells and light; a missing neighbour counts as opaque
  int Section = 0;              // 0..7
  bool SmoothLight = true;
  bool HasSky = true;      // the second dimension has none
  bool OnlyLight = false;  // colours alone are wanted; the geometry is known to be the same
};

struct CustomMesh;  // a player-made model, drawn by the blocks that carry its id
using CustomMeshes = std::vector<std::shared_ptr<const CustomMesh>>;  // by id

void MeshSection(const SectionMeshInput& input, const MeshTables& tables, const CustomMeshes* custom, MeshBuffers& out);

// `blocks` has sizeX * sizeY * sizeZ cells, index (y * sizeX + x) * sizeZ + z. What lies outside counts as air, light
// as full day with each face in its own shade.
void MeshBox(std::span<const BlockData> blocks, int sizeX, int sizeY, int sizeZ, const MeshTables& tables,
             MeshBuffers& out);

// Walks from section to section through faces that see each other. `masks` holds size * size * 8 masks of a square of
// columns, index (x * size + z) * 8 + y; bit 31 is set where something may be seen from the middle column.
void FilterVisible(std::span<uint32_t> masks, int size, int startSection);

}  // namespace Qel::Native
