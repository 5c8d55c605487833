// Meshes of single blocks, put together face by face. The game itself draws with the mesher (native/mesh), which is
// faster and knows more shapes. Cells are centred on whole coordinates; y counts from the bottom of the world and ends
// up within its section. One thread at a time.
#pragma once

#include <array>

#include "attic/drawing/MeshBorders.h"
#include "attic/drawing/UvBorders.h"
#include "native/BlockData.h"
#include "native/MeshBuffers.h"
#include "world/BlockHelper.h"

namespace Qel::Quarvo {

class Chunk;

// Heights of the liquid around a cell, in blocks; forward is North, right is East.
struct LiquidNeighbors {
  bool Inited = false;
  float ForwardUp = 0, BackwardUp = 0, RightUp = 0, LeftUp = 0;
  float ForwardRightUp = 0, ForwardLeftUp = 0, BackwardRightUp = 0, BackwardLeftUp = 0;
  float ForwardDown = 0, BackwardDown = 0, RightDown = 0, LeftDown = 0;
  float ForwardRightDown = 0, ForwardLeftDown = 0, BackwardRightDown = 0, BackwardLeftDown = 0;
  bool IsDown = false;  // the lower edge towards air sinks below the cell
  bool IsForwardAir = false, IsBackwardAir = false, IsRightAir = false, IsLeftAir = false;
};

class MeshData {
 public:
  static constexpr float W = 0.075f;  // a liquid's surface lies that much lower
  static constexpr int SubMeshCount = Native::MAX_SUBMESH_COUNT;
  static constexpr SubmeshID BlueprintSubmeshDefaultId = SubmeshID::Blueprint;  // liquids and such have their own

  bool OnlyLight = false;                // colours alone are added
  const Quarvo::Chunk* Chunk = nullptr;  // whose light is looked up; none: full daylight

  const Native::MeshBuffers& Buffers() const { return _buffers; }
  void Clear();

  // Borders and window that are not given mean the whole face and the whole tile. `invNorm`: seen from inside.
  // `tileDirection` turns the picture, `faceDirection` is the block's facing; None: its own. Anything but the four
  // horizontal tile directions is an std::invalid_argument, and nothing is added.
  void FaceDataUp(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders, UvBorders uv,
                  bool invNorm, Direction tileDirection, Direction faceDirection) {
    Face(Direction::Up, {x, y, z}, blockData, lightData, borders, uv, invNorm, false, tileDirection, faceDirection);
  }
  void FaceDataDown(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders, UvBorders uv,
                    bool invNorm, Direction tileDirection, Direction faceDirection) {
    Face(Direction::Down, {x, y, z}, blockData, lightData, borders, uv, invNorm, false, tileDirection, faceDirection);
  }
  void FaceDataNorth(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders, UvBorders uv,
                     bool invNorm, bool invTile, Direction tileDirection, Direction faceDirection) {
    Face(Direction::North, {x, y, z}, blockData, lightData, borders, uv, invNorm, invTile, tileDirection,
         faceDirection);
  }
  void FaceDataSouth(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders, UvBorders uv,
                     bool invNorm, bool invTile, Direction tileDirection, Direction faceDirection) {
    Face(Direction::South, {x, y, z}, blockData, lightData, borders, uv, invNorm, invTile, tileDirection,
         faceDirection);
  }
  void FaceDataEast(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders, UvBorders uv,
                    bool invNorm, bool invTile, Direction tileDirection, Direction faceDirection) {
    Face(Direction::East, {x, y, z}, blockData, lightData, borders, uv, invNorm, invTile, tileDirection, faceDirection);
  }
  void FaceDataWest(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders, UvBorders uv,
                    bool invNorm, bool invTile, Direction tileDirection, Direction faceDirection) {
    Face(Direction::West, {x, y, z}, blockData, lightData, borders, uv, invNorm, invTile, tileDirection, faceDirection);
  }
  // A face between four points, relative to the middle of the cell.
  void FaceData(int x, int y, int z, BlockData blockData, LightData lightData, Direction direction,
                const std::array<Engine::Vec3, 4>& points, UvBorders uv, bool invNorm, Direction tileDirection);
  // A box with all its six sides. It turns with the block unless `fixedFaceRotation`, in which case it looks South.
  // With `cut` each side shows the part of the tile that lies behind it, else all of it.
  void AddSimpleCubeMeshData(int x, int y, int z, BlockData blockData, LightData lightData, const MeshBorders& borders,
                             bool fixedFaceRotation, bool cut);
  // One face of a liquid, whose surface follows the heights around it.
  void FaceDataLiquid(Direction side, int x, int y, int z, BlockData blockData, LightData lightData,
                      MeshBorders borders, bool invNorm, const LiquidNeighbors& neighbors);
  void FaceDataUpLiquid(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders,
                        bool invNorm, const LiquidNeighbors& neighbors) {
    FaceDataLiquid(Direction::Up, x, y, z, blockData, lightData, borders, invNorm, neighbors);
  }
  void FaceDataDownLiquid(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders,
                          bool invNorm, const LiquidNeighbors& neighbors) {
    FaceDataLiquid(Direction::Down, x, y, z, blockData, lightData, borders, invNorm, neighbors);
  }
  void FaceDataNorthLiquid(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders,
                           bool invNorm, const LiquidNeighbors& neighbors) {
    FaceDataLiquid(Direction::North, x, y, z, blockData, lightData, borders, invNorm, neighbors);
  }
  void FaceDataSouthLiquid(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders,
                           bool invNorm, const LiquidNeighbors& neighbors) {
    FaceDataLiquid(Direction::South, x, y, z, blockData, lightData, borders, invNorm, neighbors);
  }
  void FaceDataEastLiquid(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders,
                          bool invNorm, const LiquidNeighbors& neighbors) {
    FaceDataLiquid(Direction::East, x, y, z, blockData, lightData, borders, invNorm, neighbors);
  }
  void FaceDataWestLiquid(int x, int y, int z, BlockData blockData, LightData lightData, MeshBorders borders,
                          bool invNorm, const LiquidNeighbors& neighbors) {
    FaceDataLiquid(Direction::West, x, y, z, blockData, lightData, borders, invNorm, neighbors);
  }

  // A block of any shape but a cube. Kinds whose shape is not known here, such as levers and rails, add the mesh that
  // their Block holds, which so far is none.
  // Doors, beds and boxes that turn are refused like single faces when their block looks up or down.
  void NonCubeData(int x, int y, int z, BlockData blockData, LightData lightData, BlockData top, BlockData bottom,
                   BlockData forward, BlockData backward, BlockData right, BlockData left);

  // The plant in a flower pot with these additional data.
  void BuildFlowerOnFlowerPot(int x, int y, int z, LightData lightData, uint8_t additionalData);

  static SubmeshID GetSubmeshId(BlockData blockData, Direction direction);

 private:
  struct Cell {
    Vector3i At;
    BlockData Block;
    LightData Light;
  };
  // Turns a box that looks South about the middle of its cell.
  static MeshBorders RotateMeshBorders(const MeshBorders& box, Direction facing);
  static UvBorders Window(const MeshBorders& box, Direction side);  // the part of the tile that lies behind it
  void AddBox(const Cell& cell, const MeshBorders& box, bool isFixed = true, bool isCut = true);
  bool AddOwnLight(const Cell& cell, size_t corners);
  void AddSheet(const Cell& cell, const std::array<Native::MeshPosition, 4>& corners,
                const UvBorders& uv = UvBorders::Default, bool isMirrored = false);

  void BuildCrossBlock(const Cell& cell, float floor = 0);
  void BuildFlowerPot(const Cell& cell);
  void BuildFlatBlock(const Cell& cell);
  void BuildLilyPadBlock(const Cell& cell);
  void BuildFlatInMiddleBlock(const Cell& cell);
  void BuildCocoa(const Cell& cell);
  void BuildDoor(const Cell& cell);
  void BuildBed(const Cell& cell);
  void BuildTrapdoor(const Cell& cell);
  void BuildBackfaceBlock(const Cell& cell);
  void BuildStoneFence(const Cell& cell);
  void BuildOakFence(const Cell& cell);
  void BuildGlassPaneOrIronBars(const Cell& cell);
  void BuildFenceGate(const Cell& cell);
  void BuildSign(const Cell& cell, bool isWall);
  void BuildPaining(const Cell& cell);
  void BuildItemFrame(const Cell& cell);
  void BuildPistonHead(const Cell& cell);
  void BuildCustomMesh(const Cell& cell);

  void Face(Direction side, Vector3i at, BlockData block, LightData light, MeshBorders borders, UvBorders uv,
            bool invNorm, bool invTile, Direction tileDirection, Direction faceDirection);
  bool AddLight(Direction side, LightData light, Vector3i at);  // true: split the quad along the other diagonal
  void AddVertex(Vector3i at, Native::MeshPosition corner);     // in blocks from the cell's low corner
  void AddQuadTriangles(bool invNormal, bool swapped, SubmeshID submesh);
  void AddFaceUVs(Direction side, ExtendedDirection tileDirection, BlockData block, const UvBorders& uv, bool invTile,
                  Direction faceDirection);

  Native::MeshBuffers _buffers;
};

}  // namespace Qel::Quarvo
