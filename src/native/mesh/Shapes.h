// The geometry of every block that is no plain cube, as faces inside the block's cell. Meshes of the world and of
// single blocks are made from the same faces. Any thread.
//
// Shapes are described as if the block faced South and stood on a floor, and are then turned as a whole, pictures
// included. Pictures keep their natural size: a face shows the part of the tile that lies behind it, seen from outside,
// unless it says otherwise.
#pragma once

#include <array>
#include <vector>

#include "native/MeshBuffers.h"
#include "native/MeshTables.h"

namespace Qel::Native {

inline constexpr float LIQUID_SURFACE = 0.075f;  // a liquid ends that much below the cells it fills

struct ShapeFace {
  std::array<MeshPosition, 4> Corners;  // in blocks from the cell's low corner; clockwise as seen from the front
  std::array<MeshUv, 4> Uvs;            // in tiles; for liquids, fire and paintings in their own textures
  uint16_t Tile;
  uint8_t Palette;
  SubmeshID Submesh;
  Direction Side;         // where it looks, for light and shade; None: in no direction in particular
  Direction TileSide;     // which of the tile's six pictures
  bool Both = false;      // can be seen from behind
  bool OnBorder = false;  // lies in the cell's own side, so that a full neighbour hides it
};

struct ShapeBox {
  float MinX, MaxX, MinY, MaxY, MinZ, MaxZ;
};
std::array<MeshPosition, 4> CornersOf(const ShapeBox& box, Direction side);

// The cells around a block, for the few shapes that depend on them: index (dy + 1) * 9 + (dz + 1) * 3 + dx + 1.
using Around = std::array<BlockData, 27>;
constexpr int AroundIndex(int dx, int dy, int dz) { return (dy + 1) * 9 + (dz + 1) * 3 + dx + 1; }
constexpr bool ReadsAround(BlockType type) { return type == BlockType::Liquid || type == BlockType::Fire; }

// Adds the faces of `block`. Safe for any bytes: what makes no sense is drawn as the nearest thing that does, or not at
// all. `around` may be null, then nothing but air surrounds it. Blueprints are drawn as the kind they stand for.
void BuildShape(BlockData block, const Around* around, const MeshTables& tables, std::vector<ShapeFace>& out);

// Where a turned block shows which of its pictures: the picture on `side`, and by how many quarters it is turned
// clockwise as seen from outside.
struct TurnedSide {
  uint8_t TileSide, Quarters;
};
TurnedSide SideOf(Direction facing, Direction side);

// The part of the height that a full-sized, opaque box of the block fills; empty for all other shapes.
struct Filled {
  float Low = 0, High = 0;
};
Filled FilledBy(BlockData block, const MeshTables& tables);

}  // namespace Qel::Native
