// Which columns around a player are wanted, and which of them are seen first. Pure functions on corners (multiples of
// 16) and side sizes (half widths in columns).
#pragma once

#include <cstdint>

#include "engine/base/Maths.h"
#include "kitlo/enums/Direction.h"
#include "kitlo/enums/Enum.h"
#include "kitlo/math/Chunk2i.h"
#include "kitlo/math/Vector3i.h"

namespace Qel::Quarvo {

QEL_ENUM(ChunkInRangeResultType, int32_t, NotValid = 0, Visible = 1, Invisible = 2)

namespace OvalHelper {

// --- A player's view seen from above: x to his right, y ahead
struct LineFunc {  // y = k * x + b
  float k = 0, b = 0;
};

float ClampEulerRotation(float degrees);  // 0 <= result < 360
float ToRad(float degrees);               // -pi..pi
// Turns the axes so that the player looks along y, the long axis of the ellipse that he sees.
Engine::Vec2 ПоворотСистемиКоординатНаКутТакимЧиномЩобДовгаОсьЕліпсаБулаУздовжОсіZ(Engine::Vec2 point, float angle);
Engine::Vec2 TransformPoint(Engine::Vec2 point, Engine::Vec2 offset, float angle);  // `offset`: the player's place
// The right edge of a view of `fov` degrees from a point; the left one when not `positive`.
LineFunc GetLineFuncParams(float fov, Engine::Vec2 point, bool positive);
float FindX(const LineFunc& func, float y);  // minus infinity for a level line, NaN when that lies at `y`
Vector2i GetChunkCenterWithOffset(Vector2i chunkPos, Engine::Vec2 offset);
// Whether a corner of the column lies in the parabola y = k * x * x that opens ahead of the player.
bool CheckChunk(Vector2i chunkPos, float k, Engine::Vec2 offset, float angle);

// --- Ranges
float GetMinimalSideSize(int renderDistance);  // half width of the start area
int WorldSizeToSideSize(int worldSize);

// Whether a column lies inside the circle around the centre. The corners of the square are left out.
bool IsInCircle(int sideSize, const Chunk2i& center, const Chunk2i& chunkPos);
// The columns of the circle: those next to the player or in his view are Visible, the rest is Invisible. `worldPos` is
// the player's place, `fov` in degrees.
ChunkInRangeResultType IsChunkInRange(int sideSize, Engine::Vec3 worldPos, const Engine::Quat& rotation,
                                      const Chunk2i& center, const Chunk2i& chunkPos, float fov);
// IsChunkInRange for other shapes: an ellipse along the view, a cone around `forward`. Both end at the square.
bool IsChunkInRange2(int sideSize, const Engine::Quat& rotation, Vector2i center, Vector2i chunkPos, float fov);
bool IsChunkInRange3(int sideSize, Engine::Vec3 forward, Vector2i center, Vector2i chunkPos, float fov);
// How many columns of the square around a place lie in the circle, or outside it.
int GetChunksCount(bool insideCircle, int sideSize, Vector3i worldPos, const Engine::Quat& rotation, float fieldOfView,
                   DimensionType dimension);

Direction GetLookDirection(const Engine::Quat& rotation);

// Whether a column is farther than `dist` columns times the square root of 2, or in another dimension.
bool GreaterThen(const Chunk2i& centralPos, const Chunk2i& pos, float dist);

bool IsChunkContainedInMinimalStartOval(const Chunk2i& centralPos, const Chunk2i& pos, int renderDistance);
int GetChunksCountContainedInMinimalStartOval(int renderDistance);

}  // namespace OvalHelper
}  // namespace Qel::Quarvo
