// Rotations, matrices and interpolation. Angles are in degrees.
// Yaw 0 looks North (+z), 90 East (+x); a positive pitch looks down.
#pragma once
#include <glm/ext/matrix_float4x4.hpp>
#include <glm/ext/quaternion_float.hpp>

#include "engine/base/Vec.h"

namespace Qel::Engine {

using Quat = glm::quat;
using Mat4 = glm::mat4;

inline constexpr float PI = 3.14159265358979f;
inline constexpr float DEGREES_TO_RADIANS = PI / 180, RADIANS_TO_DEGREES = 180 / PI;
inline const Quat NO_ROTATION{1, 0, 0, 0};
inline constexpr Vec3 EAST{1, 0, 0}, UP{0, 1, 0}, NORTH{0, 0, 1};

inline float Clamp01(float t) { return t < 0 ? 0 : t > 1 ? 1 : t; }
inline float Lerp(float a, float b, float t) { return a + (b - a) * Clamp01(t); }  // t is clamped to 0..1
inline Vec2 Lerp(Vec2 a, Vec2 b, float t) { return a + (b - a) * Clamp01(t); }
inline Vec3 Lerp(Vec3 a, Vec3 b, float t) { return a + (b - a) * Clamp01(t); }
inline Vec4 Lerp(Vec4 a, Vec4 b, float t) { return a + (b - a) * Clamp01(t); }
float Repeat(float value, float length);  // 0 <= result < length, for negative values too
float DeltaAngle(float from, float to);   // the short way, -180..180
float LerpAngle(float from, float to, float t);

float Length(Vec2 v);
float Length(Vec3 v);
float Distance(Vec3 a, Vec3 b);
float Dot(Vec2 a, Vec2 b);
float Dot(Vec3 a, Vec3 b);
Vec3 Cross(Vec3 a, Vec3 b);
Vec2 Normalize(Vec2 v);  // zero when v is shorter than 1e-5
Vec3 Normalize(Vec3 v);
Quat Normalize(const Quat& q);
float AngleBetween(Vec3 a, Vec3 b);  // 0..180; 0 when one of them has no length

Quat FromEuler(Vec3 degrees);  // about the fixed axes z, then x, then y
Vec3 ToEuler(const Quat& q);   // each 0..360
Quat AxisAngle(float degrees, Vec3 axis);
Quat FromTo(Vec3 from, Vec3 to);                // the shortest turn between two directions
Quat LookRotation(Vec3 forward, Vec3 up = UP);  // no rotation when forward has no length
float AngleBetween(const Quat& a, const Quat& b);
Quat Nlerp(const Quat& a, const Quat& b, float t);  // the short way, t clamped
Quat RotateTowards(const Quat& from, const Quat& to, float maxDegrees);

float MoveTowards(float current, float target, float maxStep);
Vec3 MoveTowards(Vec3 current, Vec3 target, float maxStep);
float MoveTowardsAngle(float current, float target, float maxStep);

// Follows a target like a critically damped spring and never overshoots it. `velocity` is kept by the caller between
// frames, `time` is about how long it takes to arrive, `delta` the length of the frame.
float SmoothDamp(float current, float target, float& velocity, float time, float delta, float maxSpeed = 1e30f);

Mat4 Pose(Vec3 position, const Quat& rotation, Vec3 scale = Vec3(1));  // scales, then turns, then moves
Vec3 TransformPoint(const Mat4& m, Vec3 p);
Mat4 Inverse(const Mat4& m);

}  // namespace Qel::Engine
