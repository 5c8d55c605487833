/*
 * Builds a fire's faces from the blocks around it. AddFireBlockMeshData decides which sides burn
 * and passes the matching face function to AddTwice, which calls it with invNorm off and on. The
 * four wall functions only supply directions to AddWall, which computes the corners. No state is
 * kept between calls; the result goes into the given MeshData.
 */
#include "attic/drawing/FireMeshData.h"

#include "blocks/Block.h"

namespace Qel::Quarvo::FireMeshData {

namespace {

using Engine::Vec3;
using Plane = void (*)(MeshData&, int, int, int, BlockData, LightData, bool);

// Adds a sheet of flame that leans from near its wall towards the middle. `out` points to the wall, `along` to the
// first corner's end of it.
void AddWall(MeshData& mesh, Vector3i at, BlockData block, LightData light, bool invNorm, Direction side, Vec3 out,
             Vec3 along) {
  // For the North wall the first sheet runs from z 0.45 at the foot to 0.1 at the head, the second
  // from 0.35 to 0.25, so the second stands steeper.
  constexpr float LEANS[][2] = {{0.45f, 0.1f}, {0.35f, 0.25f}};  // from the middle, at the bottom and at the top
  const Vec3 up(0, 0.5f, 0);
  for (auto [low, high] : LEANS) {
    const Vec3 foot = out * low - up, head = out * high + up;
    mesh.FaceData(at.x, at.y, at.z, block, light, side, {foot + along, head + along, head - along, foot - along},
                  UvBorders::Default, invNorm, Direction::South);
  }
}

void AddTwice(Plane plane, MeshData& mesh, Vector3i at, BlockData block, LightData light) {
  for (bool invNorm : {false, true}) plane(mesh, at.x, at.y, at.z, block, light, invNorm);
}

}  // namespace

// Fire counts as open, so one flame never serves as floor, wall or ceiling for another.
bool IsAirFire(ItemId id) { return id == ItemId::Air || id == ItemId::Fire; }

// The four wall functions are quarter turns of one another: `out` and `along` must turn together,
// or the corners would wind the other way round.
void FaceDataNorthFire(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, bool invNorm) {
  AddWall(mesh, {x, y, z}, block, light, invNorm, Direction::North, {0, 0, 1}, {0.5f, 0, 0});
}

void FaceDataSouthFire(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, bool invNorm) {
  AddWall(mesh, {x, y, z}, block, light, invNorm, Direction::South, {0, 0, -1}, {-0.5f, 0, 0});
}

void FaceDataEastFire(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, bool invNorm) {
  AddWall(mesh, {x, y, z}, block, light, invNorm, Direction::East, {1, 0, 0}, {0, 0, -0.5f});
}

void FaceDataWestFire(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, bool invNorm) {
  AddWall(mesh, {x, y, z}, block, light, invNorm, Direction::West, {-1, 0, 0}, {0, 0, 0.5f});
}

void FaceDataUpFire(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, bool invNorm) {
  auto add = [&](float left, float right, Direction turn) {
    mesh.FaceData(
        x, y, z, block, light, Direction::Up,
        {Vec3(-0.5f, left, 0.5f), Vec3(0.5f, right, 0.5f), Vec3(0.5f, right, -0.5f), Vec3(-0.5f, left, -0.5f)},
        UvBorders::Default, invNorm, turn);
  };
  // The two sheets slope in opposite directions and cross in the middle of the cell at height 0.3.
  add(0.45f, 0.15f, Direction::South);
  add(0.15f, 0.45f, Direction::North);
}

void AddFireBlockMeshData(MeshData& mesh, int x, int y, int z, BlockData block, LightData light, BlockData top,
                          BlockData bottom, BlockData forward, BlockData backward, BlockData right, BlockData left) {
  const struct {
    BlockData Neighbor;
    Plane Add;
  } walls[] = {
      {forward, FaceDataNorthFire}, {backward, FaceDataSouthFire}, {right, FaceDataEastFire}, {left, FaceDataWestFire}};
  const bool stands = !IsAirFire(bottom.ItemId());
  if (stands) {
    for (bool invNorm : {false, true}) {
      mesh.FaceDataDown(x, y, z, block, light, {}, {}, invNorm, Direction::South, Direction::None);
    }
  }
  // Stays true only with nothing solid below or at the four sides. One solid neighbour clears it,
  // whether it burns or not.
  bool isFree = !stands;
  for (const auto& [neighbor, add] : walls) {
    const bool isOpen = IsAirFire(neighbor.ItemId());
    isFree = isFree && isOpen;
    // A fire on a floor gets all four sides whatever its neighbours are; one without a floor needs
    // a solid, flammable wall at that side.
    if (stands || (!isOpen && neighbor.Block().Flammability() > 0)) AddTwice(add, mesh, {x, y, z}, block, light);
  }
  if (isFree && !IsAirFire(top.ItemId())) AddTwice(FaceDataUpFire, mesh, {x, y, z}, block, light);
}

}  // namespace Qel::Quarvo::FireMeshData
