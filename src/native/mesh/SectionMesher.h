// Makes the mesh of 16 x 16 x 16 cells out of what lies around them. Shared inside this folder.
#pragma once

#include <algorithm>
#include <vector>

#include "native/Mesher.h"
#include "native/mesh/Looks.h"
#include "native/mesh/Shapes.h"

namespace Qel::Native {

// The section with one more cell on every side: row (y + 1) * 18 + x + 1, and in it z + 1.
inline constexpr int WIDE = 18, ROWS = WIDE * WIDE, CELLS = ROWS * WIDE;
constexpr int RowOf(int x, int y) { return (y + 1) * WIDE + x + 1; }
constexpr int CellOf(int x, int y, int z) { return RowOf(x, y) * WIDE + z + 1; }

enum Axis { X, Y, Z };
inline constexpr int STRIDES[] = {WIDE, ROWS, 1};  // between cells, along each axis
inline constexpr Axis AXIS_OF[] = {Z, X, Z, X, Y, Y};
inline constexpr int SIGN_OF[] = {-1, 1, 1, -1, 1, -1};  // by Direction

// How far right and up of the section's corner a face begins, as its picture is seen. Only the place among the four
// blocks of a wide picture counts.
struct PicturePlace {
  uint8_t Right, Up;
};
constexpr PicturePlace PlaceOn(Direction side, int x, int y, int z, int width, int height) {
  int right = x, up = y;
  if (side == Direction::East) right = z;
  if (side == Direction::North) right = -x - width;
  if (side == Direction::West) right = -z - width;
  if (side == Direction::Up) up = z;
  if (side == Direction::Down) up = -z - height;
  return {uint8_t(right & (WIDE_CELLS - 1)), uint8_t(up & (WIDE_CELLS - 1))};
}

struct Neighbourhood {
  const BlockData* Middle[ROWS];  // z = 0..15
  BlockData Ends[ROWS][2];        // z = -1 and 16
  // There is room for whole vectors below the first cell and above the last.
  static constexpr int BEFORE = 384, ROOM = BEFORE + (CELLS + 31) / 32 * 32;
  alignas(32) uint8_t LightRoom[ROOM] = {};
  uint8_t* const Light = LightRoom + BEFORE;

  BlockData At(int x, int y, int z) const {
    int row = RowOf(x, y);
    return z < 0 ? Ends[row][0] : z > 15 ? Ends[row][1] : Middle[row][z];
  }
};

inline constexpr int LUMINANCE[] = {220, 190, 220, 190, 255, 95, 240, 240};  // by Direction

// What colours a corner by its light: palette index 0, block light, sky light, 255.
//
// Where there is no sky, the upper half of a light byte tells of the shape instead: ALL_OPEN for a cell that no cube
// fills, so less in corners, and a little more along edges that one may fall down.
struct Shades {
  struct Range {
    float Base, Top;  // brightness in the dark and in full light
    float Reach = 0;  // how much brighter it is half way between them
  };
  static constexpr int ALL_OPEN = 13;

  const bool HasSky;
  MeshColor Colors[8][256];

  Shades(Range sky, Range block, bool hasSky = true) : HasSky(hasSky) {
    for (int side = 0; side < 8; ++side) {
      for (int light = 0; light < 256; ++light) {
        const int high = light >> 4;
        const float shape = hasSky             ? 1
                            : high <= ALL_OPEN ? 0.58f + 0.42f * float(high) / ALL_OPEN
                                               : 1 + 0.22f * float(high - ALL_OPEN);
        Colors[side][light] = {0, Shade(block, side, light & 15, shape), Shade(sky, side, hasSky ? high : 0, shape),
                               255};
      }
    }
  }
  // The brightness of a corner: never darker than the base, but for a little shade by side, without which dark caverns
  // would have no edges.
  static uint8_t Shade(Range range, int side, int level, float shape) {
    const float shade = float(LUMINANCE[side]) / 255, base = range.Base * shape;
    const float light = float(level) / 15, seen = light * (1 + range.Reach * (1 - light));
    const float value = (base + (range.Top - base) * seen) * shade;
    return uint8_t(std::clamp(value, base * (0.5f + 0.5f * shade), 255.0f));
  }
};

struct Rows {
  uint32_t Occludes[ROWS], Water[ROWS], Lava[ROWS], LowLiquid[ROWS], Leaves[ROWS];  // bit z + 1
  uint16_t Cubes[256], Shapes[256], HideSame[256];                                  // bit z, by y * 16 + x
  uint8_t Numbers[4096];                                                            // of the cubes' looks
  bool HasShapes, HasHideSame, HasLiquid, HasLeaves;
};

// Keeps its memory from section to section: one for each thread.
class SectionMesher {
 public:
  void Run(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
           const CustomMeshes* custom, MeshBuffers& out);
  Neighbourhood Cells;  // room for the caller to fill
  // True for the land, whose cut-outs are drawn from both sides. In other meshes, faces that are seen from behind have
  // triangles there, too.
  bool IsLand = true;

 private:
  struct CubeFace {
    uint8_t Side, Look, Width, Height;  // along the picture's right and upper edge
    uint8_t X, Y, Z;                    // lowest cell
    PicturePlace Place;
    uint32_t Light;  // of the corners, as the picture is seen: left low, left high, right high, right low
  };

  void ReadCells(const Neighbourhood& cells);
  void LightByShape(uint8_t* light) const;
  void DimLeaves(uint8_t* light) const;
  void AverageCorners(const uint8_t* light);
  void BrightenEdges();
  template <Direction SIDE>
  void FindFaces(const Neighbourhood& cells, bool smooth);
  template <Direction SIDE>
  void MergePlane(int depth, uint16_t* plane, const uint8_t* light, bool smooth);
  void WriteCubes(const Shades& shades, MeshBuffers& out);
  void WriteStill(const Neighbourhood& cells, const uint32_t* liquid, const MeshTables& tables, const Shades& shades,
                  bool smooth, MeshBuffers& out);
  void WriteShapes(const Neighbourhood& cells, const MeshTables& tables, const Shades& shades, bool smooth,
                   const CustomMeshes* custom, MeshBuffers& out);
  void WriteShape(const Neighbourhood& cells, int x, int y, int z, const MeshTables& tables, const Shades& shades,
                  bool smooth, MeshBuffers& out);
  static void WriteCustom(const Neighbourhood& cells, int x, int y, int z, const CustomMeshes& custom,
                          const Shades& shades, MeshBuffers& out);

  Looks _looks;
  Rows _rows;
  // Mean light around a cell's low corner, for faces across each axis.
  static constexpr int CORNER_ROOM = (ROWS + CELLS + 63) / 32 * 32;
  alignas(32) uint8_t _corners[3][CORNER_ROOM];
  std::vector<CubeFace> _faces;
  std::vector<ShapeFace> _shape;
};

}  // namespace Qel::Native
