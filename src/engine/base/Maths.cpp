/*
 * Implements the angle, vector, rotation and smoothing functions on top of glm. Angles come in and
 * go out in degrees and are turned into radians only around the trigonometric calls. Directions
 * pass through Normalize, which gives zero for very short vectors, and the rotation builders test
 * for that zero or are built so that it yields no rotation.
 */
#include "engine/base/Maths.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>

namespace Qel::Engine {

namespace {

constexpr float SHORTEST = 1e-5f;

// One step of a SmoothDamp. `difference` is current - target; returns the new difference.
float Damp(float difference, float& velocity, float time, float delta) {
  // The floor on time avoids a division by zero. `decay` below approximates exp(-x) and stays
  // between 0 and 1 for any positive x, so long frames do not make the spring blow up.
  float omega = 2 / std::max(time, 1e-4f);
  float x = omega * delta;
  float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);
  float step = (velocity + omega * difference) * delta;
  velocity = (velocity - omega * step) * decay;
  return (difference + step) * decay;
}

float To360(float degrees) {
  float angle = Repeat(degrees, 360);
  return angle > 359.9999f ? 0 : angle;  // a rounding error just below 0 gives 0, not 360
}

}  // namespace

float Repeat(float value, float length) {
  // Rounding down, not towards zero, handles negative values: -30 with length 360 gives -30 + 360
  // = 330.
  float rest = value - std::floor(value / length) * length;
  return rest < 0 || rest >= length ? 0 : rest;
}
float DeltaAngle(float from, float to) {
  // From 350 to 10 the difference -340 repeats to 20; from 10 to 350 it is 340, which becomes -20.
  // Exactly half a turn stays +180.
  float delta = Repeat(to - from, 360);
  return delta > 180 ? delta - 360 : delta;
}
// The result is not wrapped: from 350 to 10 with t = 1 it is 370.
float LerpAngle(float from, float to, float t) { return from + DeltaAngle(from, to) * Clamp01(t); }

float Length(Vec2 v) { return std::sqrt(SquaredLength(v)); }
float Length(Vec3 v) { return std::sqrt(SquaredLength(v)); }
float Distance(Vec3 a, Vec3 b) { return Length(a - b); }
float Dot(Vec2 a, Vec2 b) { return a.x * b.x + a.y * b.y; }
float Dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
Vec3 Cross(Vec3 a, Vec3 b) { return glm::cross(a, b); }
Vec2 Normalize(Vec2 v) {
  float length = Length(v);
  return length > SHORTEST ? v / length : Vec2(0);
}
Vec3 Normalize(Vec3 v) {
  float length = Length(v);
  return length > SHORTEST ? v / length : Vec3(0);
}
Quat Normalize(const Quat& q) { return glm::normalize(q); }
float AngleBetween(Vec3 a, Vec3 b) {
  a = Normalize(a), b = Normalize(b);
  if (a == Vec3(0) || b == Vec3(0)) return 0;
  // atan2 of sine and cosine stays accurate near 0 and 180 degrees, where an arc cosine loses
  // precision.
  return std::atan2(Length(Cross(a, b)), Dot(a, b)) * RADIANS_TO_DEGREES;
}

Quat AxisAngle(float degrees, Vec3 axis) {
  axis = Normalize(axis);
  return axis == Vec3(0) ? NO_ROTATION : glm::angleAxis(degrees * DEGREES_TO_RADIANS, axis);
}
Quat FromEuler(Vec3 degrees) {
  // The rightmost factor turns first. ToEuler relies on this order.
  return AxisAngle(degrees.y, UP) * AxisAngle(degrees.x, EAST) * AxisAngle(degrees.z, NORTH);
}
Vec3 ToEuler(const Quat& q) {
  Vec3 forward = q * NORTH, right = q * EAST, up = q * UP;
  // Looking up gives a negative pitch, so 30 degrees up comes out as 330. The clamp keeps a
  // rounding error beyond 1 from making asin return NaN.
  float pitch = std::asin(std::clamp(-forward.y, -1.0f, 1.0f)), yaw, roll = 0;
  if (std::abs(forward.y) < 0.999999f) {
    yaw = std::atan2(forward.x, forward.z);
    roll = std::atan2(right.y, up.y);
  } else {  // straight up or down: yaw and roll turn about the same axis
    // Roll stays 0 and yaw takes the whole turn, read from `right` because `forward` has no usable
    // horizontal part here.
    yaw = std::atan2(-right.z, right.x);
  }
  return {To360(pitch * RADIANS_TO_DEGREES), To360(yaw * RADIANS_TO_DEGREES), To360(roll * RADIANS_TO_DEGREES)};
}
Quat FromTo(Vec3 from, Vec3 to) {
  from = Normalize(from), to = Normalize(to);
  float cosine = Dot(from, to);
  // Here the formula below would normalize a quaternion of almost no length. UP serves to find an
  // axis across, or EAST when `from` itself is vertical.
  if (cosine < -0.99999f) {  // opposite: any axis across will do
    Vec3 axis = Cross(UP, from);
    return AxisAngle(180, SquaredLength(axis) < 1e-6f ? Cross(EAST, from) : axis);
  }
  Vec3 axis = Cross(from, to);
  // Proportional to the cosine and sine of half the angle, so normalizing is enough: for 90
  // degrees, w = 1 and an axis of length 1 both become about 0.707.
  return glm::normalize(Quat(1 + cosine, axis.x, axis.y, axis.z));
}
Quat LookRotation(Vec3 forward, Vec3 up) {
  forward = Normalize(forward);
  if (forward == Vec3(0)) return NO_ROTATION;
  Vec3 right = Normalize(Cross(up, forward));
  // `forward` runs along `up` or `up` has no length, so no sideways axis exists; the shortest turn
  // from NORTH is used.
  if (right == Vec3(0)) return FromTo(NORTH, forward);
  return glm::quat_cast(glm::mat3(right, Cross(forward, right), forward));
}
float AngleBetween(const Quat& a, const Quat& b) {
  Quat turn = glm::conjugate(a) * b;
  // q and -q are the same rotation; dropping the sign of w measures the shorter turn, 0..180.
  return 2 * std::atan2(Length(Vec3(turn.x, turn.y, turn.z)), std::abs(turn.w)) * RADIANS_TO_DEGREES;
}
Quat Nlerp(const Quat& a, const Quat& b, float t) {
  t = Clamp01(t);
  // Negating b's share when the two lie in opposite halves keeps the blend on the short way.
  return glm::normalize(a * (1 - t) + b * (glm::dot(a, b) < 0 ? -t : t));
}
Quat RotateTowards(const Quat& from, const Quat& to, float maxDegrees) {
  float angle = AngleBetween(from, to);
  return angle <= maxDegrees || angle == 0 ? to : glm::slerp(from, to, maxDegrees / angle);
}

float MoveTowards(float current, float target, float maxStep) {
  float way = target - current;
  return std::abs(way) <= maxStep ? target : current + std::copysign(maxStep, way);
}
Vec3 MoveTowards(Vec3 current, Vec3 target, float maxStep) {
  float way = Length(target - current);
  return way <= maxStep || way == 0 ? target : current + (target - current) / way * maxStep;
}
float MoveTowardsAngle(float current, float target, float maxStep) {
  // Not wrapped on the way: from 350 towards 10, a step of 15 gives 365, while a step of 25
  // arrives and returns 10.
  float way = DeltaAngle(current, target);
  return std::abs(way) <= maxStep ? target : current + std::copysign(maxStep, way);
}

float SmoothDamp(float current, float target, float& velocity, float time, float delta, float maxSpeed) {
  if (delta <= 0) return current;
  // Caps the speed by shortening the gap the spring sees: with maxSpeed 10 and time 0.5, a gap of
  // 20 counts as 5.
  float reach = maxSpeed * std::max(time, 1e-4f);
  float before = std::clamp(current - target, -reach, reach);
  float result = current - before + Damp(before, velocity, time, delta);
  // True when the result has passed the target: from 0 towards 10, a result of 10.2 becomes 10,
  // and the velocity is dropped so that the next frame starts at rest.
  if ((target > current) == (result > target)) {
    result = target;
    velocity = 0;
  }
  return result;
}

Mat4 Pose(Vec3 position, const Quat& rotation, Vec3 scale) {
  glm::mat3 axes = glm::mat3_cast(rotation);
  // Each column is a turned axis times its scale, and the last is the position.
  return {Vec4(axes[0] * scale.x, 0), Vec4(axes[1] * scale.y, 0), Vec4(axes[2] * scale.z, 0), Vec4(position, 1)};
}
Vec3 TransformPoint(const Mat4& m, Vec3 p) { return Vec3(m * Vec4(p, 1)); }
Mat4 Inverse(const Mat4& m) { return glm::inverse(m); }

}  // namespace Qel::Engine
