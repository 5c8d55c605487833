/*
 * Adds the six faces of a torch to a mesh, either as an upright box or as a stick leaning from a
 * wall. The upright form passes a box and one set of borders per kind of face to MeshData. The
 * hanging form computes the corners for the West wall and turns them about the middle of the cell
 * to the wall in question.
 */
#include "attic/drawing/TorchMeshData.h"

namespace Qel::Quarvo::TorchMeshData {

namespace {

using Engine::Vec2;
using Engine::Vec3;

// The ends of a stick on the West wall, from the middle of the cell.
constexpr float TOP_OFFSET = -0.06f, TOP_HEIGHT = 0.1875f, FOOT_OFFSET = -0.4375f, FOOT_HEIGHT = -0.2525f;

// A quarter turn seen from above, with East at +x and North at +z: West (-1, 0, 0) becomes North
// (0, 0, 1).
Vec3 RotateClockwise(Vec3 v) { return {v.z, v.y, -v.x}; }

// Counts the quarter turns from West. Directions that are not horizontal get none and stay at the
// West wall.
Vec3 RotateDirection(Vec3 v, Direction direction) {
  const int turns = direction == Direction::South   ? 3
                    : direction == Direction::East  ? 2
                    : direction == Direction::North ? 1
                                                    : 0;
  for (int i = 0; i < turns; ++i) v = RotateClockwise(v);
  return v;
}

}  // namespace

void AddTorchBlockMeshData(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, float startX,
                           float finX, float startZ, float finZ, float height) {
  using enum Direction;
  const MeshBorders box(startX, finX, 0, height, startZ, finZ);
  // The centre at half the height makes a window as high as the face start at the tile's lower
  // edge: height 0.625 gives 0.3125 ± 0.3125, so 0 to 0.625.
  const UvBorders top(ScaleType::Sliced, Vec2(0.5f)), side(ScaleType::Sliced, {0.5f, height / 2});
  UvBorders bottom(ScaleType::UserScale, {startX, 0}, {finX, finZ - startZ});
  // Afterwards X runs from 0 to the depth of the box, and Y from startX to finX.
  bottom.SwitchXY();
  mesh.FaceDataUp(x, y, z, block, light, box, top, false, South, None);
  mesh.FaceDataDown(x, y, z, block, light, box, bottom, false, South, None);
  mesh.FaceDataNorth(x, y, z, block, light, box, side, false, false, South, None);
  mesh.FaceDataSouth(x, y, z, block, light, box, side, false, false, South, None);
  mesh.FaceDataEast(x, y, z, block, light, box, side, false, false, South, None);
  mesh.FaceDataWest(x, y, z, block, light, box, side, false, false, South, None);
}

void AddTorchBlockMeshDataDecor(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, float width,
                                float height) {
  using enum Direction;
  // Half the thickness: width 0.125 gives 0.0625, and the top shows 0.4375 to 0.5625 of the tile
  // both ways. The foot then reaches -0.4375 - 0.0625 = -0.5, the West edge of the cell.
  const float h = width / 2;
  const UvBorders top(ScaleType::UserScale, Vec2(0.5f - h), Vec2(0.5f + h)),
      side(ScaleType::UserScale, {0.5f - h, 0}, {0.5f + h, height});
  UvBorders bottom(ScaleType::UserScale, {0.5f - h, 0}, {0.5f + h, width});
  bottom.SwitchXY();

  // Both ends keep one height for all four corners, so they stay level while the sides slant.
  auto head = [&](float alongX, float alongZ) { return Vec3(TOP_OFFSET + alongX, TOP_HEIGHT, alongZ); };
  auto foot = [&](float alongX, float alongZ) { return Vec3(FOOT_OFFSET + alongX, FOOT_HEIGHT, alongZ); };
  // `corners` is a copy, so turning it in place leaves the caller's values alone.
  auto add = [&](Direction direction, std::array<Vec3, 4> corners, const UvBorders& uv) {
    for (Vec3& corner : corners) corner = RotateDirection(corner, block.OverlayDirection());
    mesh.FaceData(x, y, z, block, light, direction, corners, uv, false, South);
  };
  // Corners run clockwise as seen from outside the stick. Turning about the vertical axis keeps
  // that, but a changed order here would flip a face.
  add(Up, {head(-h, h), head(h, h), head(h, -h), head(-h, -h)}, top);
  add(Down, {foot(-h, -h), foot(h, -h), foot(h, h), foot(-h, h)}, bottom);
  add(North, {foot(h, h), head(h, h), head(-h, h), foot(-h, h)}, side);
  add(South, {foot(-h, -h), head(-h, -h), head(h, -h), foot(h, -h)}, side);
  add(East, {foot(h, -h), head(h, -h), head(h, h), foot(h, h)}, side);
  add(West, {foot(-h, h), head(-h, h), head(-h, -h), foot(-h, -h)}, side);
}

}  // namespace Qel::Quarvo::TorchMeshData
