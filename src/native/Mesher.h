// Turns one section of a column, or a free box of blocks, into triangles. Reads snapshots only, never waits; any
// thread.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "native/MeshBuffers.h"
#include "native/Section.h"

namespace Qel::Native {

// The tables of the game's look, built once at start-up; see blocks/looks. Valid for as long as meshes are made.
struct MeshTables;

// Greedy merges equal faces side by side, which then repeat their tile. OpenGL ES 2 cannot draw that; the game needs 3.
enum class MeshBuilderType { Legacy = 0, Greedy = 1 };
constexpr MeshBuilderType GetMeshBuilderType() { return MeshBuilderType::Greedy; }
inline constexpr bool IsGreedyMeshingSupported = GetMeshBuilderType() == MeshBuilderType::Greedy;

struct SectionMeshInput {
  ColumnNeighbourhood Columns;  // cells and light; a missing neighbour counts as opaque
  int Section = 0;              // 0..7
  bool SmoothLight = true;
  bool HasSky = true;  // the second dimension has none
};

// A player-made model, drawn by the furniture blocks that carry its id. Fills the cell of a block that faces South.
struct CustomMesh {
  MeshBuffers Mesh;
};
using CustomMeshes = std::vector<std::shared_ptr<const CustomMesh>>;  // by id; may have gaps

// Makes the mesh of a section, which replaces what `out` holds.
void MeshSection(const SectionMeshInput& input, const MeshTables& tables, const CustomMeshes* custom, MeshBuffers& out);

// `blocks` has sizeX * sizeY * sizeZ cells, index (y * sizeX + x) * sizeZ + z; any other number gives an empty mesh.
// What lies outside counts as air, light as full day with each face in its own shade.
void MeshBox(std::span<const BlockData> blocks, int sizeX, int sizeY, int sizeZ, const MeshTables& tables,
             MeshBuffers& out, const CustomMeshes* custom = nullptr);

// How a model lies in its cell: a grid of `BoxSize` small blocks a side, in which it is mirrored along x, then turned,
// then moved. Its front is the side that looked South among the blocks that it was made of, as long as Angle is 3.
struct CustomPlace {
  int BoxSize = 16, OffsetX = 0, OffsetZ = 0;
  int Angle = 0;  // quarter turns
  bool Flip = false;
};
std::shared_ptr<const CustomMesh> MakeCustomMesh(std::span<const BlockData> blocks, int sizeX, int sizeY, int sizeZ,
                                                 const CustomPlace& place, const MeshTables& tables);

// Which faces of a section see each other through cells that are not opaque. The faces are 0 back (-z), 1 front,
// 2 left (-x), 3 right, 4 bottom, 5 top; the bit of faces i <= j is 6 * i - i * (i - 1) / 2 + j - i.
inline constexpr uint32_t ALL_VISIBLE = 0x1FFFFF;
constexpr int VisibilityBit(int i, int j) { return 6 * i - i * (i - 1) / 2 + j - i; }

// The second also leaves out what no straight line of sight leads to, which takes a camera inside the world.
enum class CullingAlgorithms { SphericalWaveCulling = 0, SphericalWaveAndFiltering = 1 };

// Walks from section to section through faces that see each other, never back towards the camera. `masks` holds
// size * size * 8 masks of a square of columns, index (x * size + z) * 8 + y. The walk starts in the middle column.
// Sets bit 31 where something may be seen and clears it elsewhere; bits 24 to 29 are the faces through which it was
// reached.
void FilterVisible(CullingAlgorithms algorithm, std::span<uint32_t> masks, int size, int startSection);

}  // namespace Qel::Native
