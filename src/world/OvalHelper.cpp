/*
 * Decides by plain geometry on x and z which columns are wanted and which are in view.
 * IsChunkInRange() goes from cheap to dear: the circle, then the ring next to the centre, then a
 * parabola in the player's own axes. The other range tests share its helpers but draw other
 * shapes. Nothing is kept between calls.
 */
#include "world/OvalHelper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <stdexcept>

namespace Qel::Quarvo::OvalHelper {

using Engine::Vec2;

namespace {

// 16 is already the corner of the next column, so a column is tested with its full outline.
constexpr std::array<Vector2i, 4> CORNERS = {{{0, 0}, {16, 0}, {16, 16}, {0, 16}}};

Vec2 ToVec2(Vector2i v) { return {float(v.x), float(v.z)}; }
Vec2 Truncated(Vec2 v) { return {std::trunc(v.x), std::trunc(v.y)}; }

}  // namespace

float ClampEulerRotation(float degrees) { return Engine::Repeat(degrees, 360); }

float ToRad(float degrees) {
  // Angles above 180 become negative: 270 gives -90 degrees, about -1.57.
  degrees = ClampEulerRotation(degrees);
  return (degrees > 180 ? degrees - 360 : degrees) * Engine::DEGREES_TO_RADIANS;
}

// At 90 degrees the point (1, 0) goes to (0, 1): what lay along x is now straight ahead.
Vec2 ПоворотСистемиКоординатНаКутТакимЧиномЩобДовгаОсьЕліпсаБулаУздовжОсіZ(Vec2 point, float angle) {
  const float r = ToRad(angle), c = std::cos(r), s = std::sin(r);
  return {c * point.x - s * point.y, s * point.x + c * point.y};
}

Vec2 TransformPoint(Vec2 point, Vec2 offset, float angle) {
  // The offset goes first, so that the turn is around the player and not around the origin of the
  // world.
  return ПоворотСистемиКоординатНаКутТакимЧиномЩобДовгаОсьЕліпсаБулаУздовжОсіZ(point - offset, angle);
}

LineFunc GetLineFuncParams(float fov, Vec2 point, bool positive) {
  // A narrower view has a steeper edge: 90 degrees give a slope of 1, 60 degrees about 1.73. b is
  // chosen so that the line passes through the point.
  const float slope = std::tan(ToRad(90 - fov / 2)), k = positive ? slope : -slope;
  return {.k = k, .b = point.y - k * point.x};
}

float FindX(const LineFunc& func, float y) {
  constexpr float SMALLEST = std::numeric_limits<float>::denorm_min();
  if (std::abs(func.k) > SMALLEST) return (y - func.b) / func.k;
  return std::abs(y - func.b) <= SMALLEST ? NAN : -INFINITY;
}

// Gives the spot in this column that matches the player's spot in his own, cut to whole blocks
// towards zero: corner 16 with offset 5.7 gives 21.
Vector2i GetChunkCenterWithOffset(Vector2i chunkPos, Vec2 offset) {
  const Vec2 center = Truncated(ToVec2(chunkPos) + offset);
  return {int(center.x), int(center.y)};
}

bool CheckChunk(Vector2i chunkPos, float k, Vec2 offset, float angle) {
  return std::ranges::any_of(CORNERS, [&](Vector2i corner) {
    const Vec2 point = TransformPoint(ToVec2(chunkPos + corner), offset, angle);
    return point.y >= k * point.x * point.x;
  });
}

// Starts at 1 and gains one for each bound reached: 9 gives 1, 10 gives 2, 16 gives 4, and 24 or
// more gives 7.
float GetMinimalSideSize(int renderDistance) {
  constexpr int BOUNDS[] = {10, 12, 16, 18, 22, 24};
  int size = 1;
  for (int bound : BOUNDS) size += renderDistance >= bound;
  return float(size);
}

// Leaves out the middle column and halves the rest, rounding down: 9 and 10 both give 4.
int WorldSizeToSideSize(int worldSize) { return (worldSize - 1) / 2; }

bool IsInCircle(int sideSize, const Chunk2i& center, const Chunk2i& chunkPos) {
  if (center.Dimension != chunkPos.Dimension) return false;
  // In 64 bits, because a difference of 50000 blocks already has a square beyond int.
  const int64_t dx = int64_t(center.Pos.x) - chunkPos.Pos.x, dz = int64_t(center.Pos.z) - chunkPos.Pos.z;
  const int ring = sideSize < 2 ? 16 : 32;
  // The ring next to the centre is in whatever the circle says. The rest compares squares in
  // blocks: side size 4 allows 4096, so a column at (48, 32) with 3328 is in and one at (48, 48)
  // with 4608 is out.
  return (std::abs(dx) <= ring && std::abs(dz) <= ring) || dx * dx + dz * dz <= int64_t(sideSize) * sideSize * 256;
}

ChunkInRangeResultType IsChunkInRange(int sideSize, Engine::Vec3 worldPos, const Engine::Quat& rotation,
                                      const Chunk2i& center, const Chunk2i& chunkPos, float fov) {
  using enum ChunkInRangeResultType;
  if (!IsInCircle(sideSize, center, chunkPos)) return NotValid;
  // The same ring as in IsInCircle(). These columns skip the view test, so turning around does not
  // make them Invisible.
  const int ring = sideSize < 2 ? 16 : 32;
  if (std::abs(center.Pos.x - chunkPos.Pos.x) <= ring && std::abs(center.Pos.z - chunkPos.Pos.z) <= ring)
    return Visible;

  const Vec2 player(worldPos.x, worldPos.z), offset = player - ToVec2(center.Pos);
  const float yaw = Engine::ToEuler(rotation).y;
  const Vec2 own = TransformPoint(ToVec2(GetChunkCenterWithOffset(center.Pos, offset)), player, yaw);
  const Vec2 there = TransformPoint(ToVec2(GetChunkCenterWithOffset(chunkPos.Pos, offset)), player, yaw);
  if (there.y < own.y) return Invisible;  // behind him

  // The visible columns lie in a parabola that opens ahead and meets the edge of his view at the edge of the circle.
  const LineFunc edge = GetLineFuncParams(fov, own, true);
  // The parabola has to pass through the point where the edge reaches y = 16 * sideSize. With the
  // player near the origin of his axes, y / (x * x) is the same as k / x. For 90 degrees and side
  // size 4 that is 1 / 64, which gives y 64 at x 64.
  const float bend = edge.k / FindX(edge, float(16 * sideSize));
  return CheckChunk(chunkPos.Pos, bend, player, yaw) ? Visible : Invisible;
}

bool IsChunkInRange2(int sideSize, const Engine::Quat& rotation, Vector2i center, Vector2i chunkPos, float fov) {
  if (center == chunkPos) return true;
  const Vec2 columns(float((chunkPos.x - center.x) / 16), float((chunkPos.z - center.z) / 16));
  if (std::abs(columns.x) > float(sideSize) || std::abs(columns.y) > float(sideSize)) return false;
  // Half a column more, so that the column straight ahead at the full side size is inside. Side
  // size 4 and 90 degrees make both half axes 4.5.
  const float length = float(sideSize) + 0.5f, width = length * std::tan(ToRad(fov / 2));
  const Vec2 seen = TransformPoint(columns, {}, Engine::ToEuler(rotation).y);
  const float ahead = seen.y / length, aside = seen.x / width;
  // The small negative limit keeps columns right beside the player that the turn puts slightly
  // behind him.
  return seen.y >= -0.49f && ahead * ahead + aside * aside <= 1;
}

bool IsChunkInRange3(int sideSize, Engine::Vec3 forward, Vector2i center, Vector2i chunkPos, float fov) {
  if (center == chunkPos) return true;
  if (std::abs(center.x - chunkPos.x) / 16 > sideSize || std::abs(center.z - chunkPos.z) / 16 > sideSize) return false;
  return std::ranges::any_of(CORNERS, [&](Vector2i corner) {
    // Measured from the middle of the centre column. The way is level, so a forward that points up
    // or down narrows the cone.
    const Vector2i way = chunkPos + corner - center - Vector2i(8, 8);
    return Engine::AngleBetween(forward, {float(way.x), 0, float(way.z)}) < fov / 2;
  });
}

int GetChunksCount(bool insideCircle, int sideSize, Vector3i worldPos, const Engine::Quat& rotation, float fieldOfView,
                   DimensionType dimension) {
  // The mask rounds down for negative places too: -1 belongs to the column at -16.
  const Chunk2i center(worldPos.x & ~15, worldPos.z & ~15, dimension);
  const Engine::Vec3 place(float(center.Pos.x), 0, float(center.Pos.z));
  int count = 0;
  for (int i = -sideSize; i <= sideSize; ++i)
    for (int j = -sideSize; j <= sideSize; ++j) {
      const Chunk2i column(center.Pos + Vector2i(i * 16, j * 16), dimension);
      const bool isInside =
          IsChunkInRange(sideSize, place, rotation, center, column, fieldOfView) != ChunkInRangeResultType::NotValid;
      // Only NotValid matters here, and the circle alone decides that, so rotation and field of
      // view do not change the count.
      count += isInside == insideCircle;
    }
  return count;
}

Direction GetLookDirection(const Engine::Quat& rotation) {
  const float yaw = Engine::ToEuler(rotation).y;
  // Written as a negation so that NaN throws as well.
  if (!(yaw >= 0 && yaw <= 360)) throw std::out_of_range("rotation");
  // North wraps around 0, so it needs two tests. A border belongs to the quarter below it: 45 is
  // North, 135 is East.
  if (yaw > 315 || yaw <= 45) return Direction::North;
  return yaw <= 135 ? Direction::East : yaw <= 225 ? Direction::South : Direction::West;
}

bool GreaterThen(const Chunk2i& centralPos, const Chunk2i& pos, float dist) {
  if (centralPos.Dimension != pos.Dimension) return true;
  const double dx = double(pos.Pos.x) - centralPos.Pos.x, dz = double(pos.Pos.z) - centralPos.Pos.z;
  // 512 is 2 * 16 * 16, which avoids the root. For dist 2 the limit is 2048: a column at (32, 32)
  // is not farther, one at (48, 0) with 2304 is.
  return double(dist) * double(dist) * 512 < dx * dx + dz * dz;
}

bool IsChunkContainedInMinimalStartOval(const Chunk2i& centralPos, const Chunk2i& pos, int renderDistance) {
  if (centralPos.Dimension != pos.Dimension) return false;
  const int64_t reach = int64_t(GetMinimalSideSize(renderDistance)) * 16;
  return std::abs(int64_t(pos.Pos.x) - centralPos.Pos.x) <= reach &&
         std::abs(int64_t(pos.Pos.z) - centralPos.Pos.z) <= reach;
}

int GetChunksCountContainedInMinimalStartOval(int renderDistance) {
  // The square of the start area is cut by a circle of half the render distance: 3 gives size 1
  // and side 1, so 5 of 9 columns count. At 10 all 25 do.
  const int size = int(GetMinimalSideSize(renderDistance)), side = WorldSizeToSideSize(renderDistance);
  int count = 0;
  for (int a = -size; a <= size; ++a)
    for (int c = -size; c <= size; ++c) count += a * a + c * c <= side * side;
  return count;
}

}  // namespace Qel::Quarvo::OvalHelper
