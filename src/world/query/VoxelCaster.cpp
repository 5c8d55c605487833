/*
 * Works in fixed point, finding the point's own cell first and then the neighbours that the
 * circle's radius carries it into.
 */
#include "world/query/VoxelCaster.h"

namespace Qel::Quarvo {

void VoxelsQuad::MoveUp() {
  Main.GoUp();
  for (VoxelPtr* ptr : {&Horizontal, &Vertical, &Diagonal})
    if (ptr->HasValue()) ptr->GoUp();
}

void VoxelCaster::CirclecastSmall(Engine::Vec3 origin, float radius, VoxelsQuad& result, IWorld& world,
                                  DimensionType dimension) {
  // Half a block is added so that the shift floors to the right cell: 2.75 gives 2816 + 512 =
  // 3328, cell 3, remainder 256; -0.75 gives -256, cell -1, remainder 768.
  const int64_t x = int64_t(origin.x * 1024) + 512, y = int64_t(origin.y * 1024) + 512,
                z = int64_t(origin.z * 1024) + 512;
  result = {};
  result.Main = VoxelPtr(world, dimension, Vector3i(int32_t(x >> 10), int32_t(y >> 10), int32_t(z >> 10)));
  if (!result.Main.HasValue()) return;
  const int inX = int(x & 1023), inZ = int(z & 1023), r = int(radius * 1024);
  result.XMod = int16_t(inX);
  result.ZMod = int16_t(inZ);

  const int side = inX < r ? -1 : inX + r > 1024 ? 1 : 0;   // left, right
  const int depth = inZ < r ? -1 : inZ + r > 1024 ? 1 : 0;  // back, forward
  using enum Dir9;
  static constexpr Dir9 SIDES[3][3] = {
      {BackLeft, Back, BackRight}, {Left, Zero, Right}, {ForwardLeft, Forward, ForwardRight}};
  result.QuadDir = SIDES[depth + 1][side + 1];
  if (side) result.Horizontal = side < 0 ? result.Main.GetLeft() : result.Main.GetRight();
  if (depth) result.Vertical = depth < 0 ? result.Main.GetBack() : result.Main.GetForward();
  if (!side || !result.Vertical.HasValue()) return;

  const int dx = side < 0 ? inX : 1024 - inX, dz = depth < 0 ? inZ : 1024 - inZ;
  // The corner counts by distance: a radius of 0.3 is 307, so a point 200 from both sides reaches
  // it (80000 < 94249), one 250 from both does not.
  if (dx * dx + dz * dz < r * r) result.Diagonal = side < 0 ? result.Vertical.GetLeft() : result.Vertical.GetRight();
}

}  // namespace Qel::Quarvo
