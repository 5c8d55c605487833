#include "world/OvalHelper.h"

#include <cmath>
#include <cstdlib>
#include <stdexcept>

namespace Qel::Quarvo::OvalHelper {

using Engine::Vec2;

namespace {

constexpr float TO_RADIANS = 0.017453292f;

float ToRad(float degrees) {  // -pi..pi
  degrees = Engine::Repeat(degrees, 360);
  return (degrees > 180 ? degrees - 360 : degrees) * TO_RADIANS;
}

// A point as the player sees it: x to his right, y ahead.
Vec2 TransformPoint(Vec2 point, Vec2 player, float yaw) {
  const float r = ToRad(yaw), c = std::cos(r), s = std::sin(r);
  point -= player;
  return {c * point.x - s * point.y, s * point.x + c * point.y};
}

Vec2 Truncated(Vec2 v) { return {std::trunc(v.x), std::trunc(v.y)}; }

}  // namespace

float GetMinimalSideSize(int renderDistance) {
  constexpr int BOUNDS[] = {10, 12, 16, 18, 22, 24};
  int size = 1;
  for (int bound : BOUNDS) size += renderDistance >= bound;
  return float(size);
}

int WorldSizeToSideSize(int worldSize) { return (worldSize - 1) / 2; }

bool IsInCircle(int sideSize, const Chunk2i& center, const Chunk2i& chunkPos) {
  if (center.Dimension != chunkPos.Dimension) return false;
  const int64_t dx = int64_t(center.Pos.x) - chunkPos.Pos.x, dz = int64_t(center.Pos.z) - chunkPos.Pos.z;
  const int ring = sideSize < 2 ? 16 : 32;
  return (std::abs(dx) <= ring && std::abs(dz) <= ring) || dx * dx + dz * dz <= int64_t(sideSize) * sideSize * 256;
}

ChunkInRangeResultType IsChunkInRange(int sideSize, Engine::Vec3 worldPos, const Engine::Quat& rotation,
                                      const Chunk2i& center, const Chunk2i& chunkPos, float fov) {
  using enum ChunkInRangeResultType;
  if (!IsInCircle(sideSize, center, chunkPos)) return NotValid;
  const int ring = sideSize < 2 ? 16 : 32;
  if (std::abs(center.Pos.x - chunkPos.Pos.x) <= ring && std::abs(center.Pos.z - chunkPos.Pos.z) <= ring)
    return Visible;

  const Vec2 player(worldPos.x, worldPos.z), middle(float(center.Pos.x), float(center.Pos.z));
  const Vec2 corner(float(chunkPos.Pos.x), float(chunkPos.Pos.z)), offset = player - middle;
  const float yaw = Engine::ToEuler(rotation).y;
  const Vec2 own = TransformPoint(Truncated(offset + middle), player, yaw);
  if (TransformPoint(Truncated(offset + corner), player, yaw).y < own.y) return Invisible;  // behind him

  // The visible columns lie in a parabola that opens ahead and meets the edge of his view at the edge of the circle.
  const float slope = std::tan(ToRad(90 - fov / 2)), edge = float(16 * sideSize);
  const float x = (edge - (own.y - slope * own.x)) / slope;
  const float bend = slope / x;
  for (Vec2 step : {Vec2(0, 0), Vec2(16, 0), Vec2(16, 16), Vec2(0, 16)}) {
    const Vec2 point = TransformPoint(corner + step, player, yaw);
    if (point.y >= bend * point.x * point.x) return Visible;
  }
  return Invisible;
}

int GetChunksCount(bool insideCircle, int sideSize, Vector3i worldPos, const Engine::Quat& rotation, float fieldOfView,
                   DimensionType dimension) {
  const Chunk2i center(worldPos.x & ~15, worldPos.z & ~15, dimension);
  const Engine::Vec3 place(float(center.Pos.x), 0, float(center.Pos.z));
  int count = 0;
  for (int i = -sideSize; i <= sideSize; ++i)
    for (int j = -sideSize; j <= sideSize; ++j) {
      const Chunk2i column(center.Pos + Vector2i(i * 16, j * 16), dimension);
      const bool isInside =
          IsChunkInRange(sideSize, place, rotation, center, column, fieldOfView) != ChunkInRangeResultType::NotValid;
      count += isInside == insideCircle;
    }
  return count;
}

Direction GetLookDirection(const Engine::Quat& rotation) {
  const float yaw = Engine::ToEuler(rotation).y;
  if (!(yaw >= 0 && yaw <= 360)) throw std::out_of_range("rotation");
  if (yaw > 315 || yaw <= 45) return Direction::North;
  return yaw <= 135 ? Direction::East : yaw <= 225 ? Direction::South : Direction::West;
}

bool GreaterThen(const Chunk2i& centralPos, const Chunk2i& pos, float dist) {
  if (centralPos.Dimension != pos.Dimension) return true;
  const double dx = double(pos.Pos.x) - centralPos.Pos.x, dz = double(pos.Pos.z) - centralPos.Pos.z;
  return double(dist) * double(dist) * 512 < dx * dx + dz * dz;
}

bool IsChunkContainedInMinimalStartOval(const Chunk2i& centralPos, const Chunk2i& pos, int renderDistance) {
  if (centralPos.Dimension != pos.Dimension) return false;
  const int64_t reach = int64_t(GetMinimalSideSize(renderDistance)) * 16;
  return std::abs(int64_t(pos.Pos.x) - centralPos.Pos.x) <= reach &&
         std::abs(int64_t(pos.Pos.z) - centralPos.Pos.z) <= reach;
}

int GetChunksCountContainedInMinimalStartOval(int renderDistance) {
  const int size = int(GetMinimalSideSize(renderDistance)), side = WorldSizeToSideSize(renderDistance);
  int count = 0;
  for (int a = -size; a <= size; ++a)
    for (int c = -size; c <= size; ++c) count += a * a + c * c <= side * side;
  return count;
}

}  // namespace Qel::Quarvo::OvalHelper
